; c0-c3: into the picture   c4: where this sheet of it lies
vs_1_1
dcl_position v0
dcl_texcoord v1
add r0, v0, c4
m4x4 oPos, r0, c0
mov oT0.xyz, r0
mov oT1.xy, v1
