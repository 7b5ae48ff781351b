; A globe of rock. As Planet.vsh, but the pixels get the sun's direction as the ground sees it: east, north, up; and
; their place seen from above, with parts of half a round for lengths, and its height over the equator.
; c0-c3: into the picture; c6: towards the sun
vs_1_1
dcl_position v0
dcl_texcoord v1
def c20, 0, 1, 0.0001, 0.31830989
m4x4 oPos, v0, c0
mov oT0.xy, v1
mov oT2.xy, c20.x
mul r0.xy, v0.xzzw, c20.w
mov r0.z, v0.y
mov oT3.xyz, r0
mov r0.x, -v0.z
mov r0.y, c20.x
mov r0.z, v0.x
mov r0.w, c20.x
dp3 r3.w, r0, r0
add r1.x, r3.w, c20.z
rsq r1.x, r1.x
mul r0, r0, r1.x
; north
mul r2.xyz, r0.zxy, v0.yzx
mad r2.xyz, r0.yzx, v0.zxy, -r2
dp3 r3.x, r0, c6
dp3 r3.y, r2, c6
dp3 r3.z, v0, c6
mov oT1, r3
