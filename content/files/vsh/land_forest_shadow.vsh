; Shadows of trees: their pictures, laid on the ground away from the sun. Metres from their grove's origin.
; c0-c3: into the picture   c4: across the sun's way   c5: along it, for a metre of height
; c6: the origin from the camera, and how far everything comes nearer, so that the ground doesn't cover it
; c7: how they fade with the distance, how high they lie, and one   c8: up
vs_1_1
dcl_position v0
dcl_texcoord0 v1
dcl_texcoord2 v2
mul r0.xyz, c4, v1.x
mad r0.xyz, c5, v1.y, r0
dp3 r1.x, r0, v2
add r1.x, r1.x, c7.z
add r0.xyz, r0, v0
mad r0.xyz, c8, r1.x, r0
add r2.xyz, r0, c6
dp3 r2.w, r2, r2
rsq r3.x, r2.w
mul r2.w, r2.w, r3.x
mad r3.x, r2.w, c7.x, c7.y
mad r0.xyz, r2, -c6.w, r0
mov r0.w, c7.w
m4x4 oPos, r0, c0
mov oT0.xy, v1.zwzw
mov oT1.x, r3.x
