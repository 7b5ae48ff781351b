; Trees. Metres from their grove's origin.
; c0-c3: into the picture   c4: aside   c5: up   c6: the origin from the camera   c7: how they grow with nearness
vs_1_1
dcl_position v0
dcl_texcoord0 v1
dcl_texcoord1 v2
add r0.xyz, v0, c6
dp3 r0.w, r0, r0
rsq r1.x, r0.w
mul r0.w, r0.w, r1.x
mad r1.x, r0.w, c7.x, c7.y
max r1.x, r1.x, c7.z
min r1.x, r1.x, c7.w
mul r1.yz, v1.xxyy, r1.x
mad r2.xyz, c4, r1.y, v0
mad r2.xyz, c5, r1.z, r2
mov r2.w, c7.w
m4x4 oPos, r2, c0
mov oT0.xy, v1.zwzw
mov oD0, v2.x
