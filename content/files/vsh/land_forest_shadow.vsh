; Shadows of trees: whatever they are made of, moved away from the sun until it lies on the ground. Metres from
; their grove's origin.
; c0-c3: into the picture   c4: the origin from the camera   c5: how they fade with the distance, and one
; c6: what turns whole numbers into coordinates and into directions (two), and how high the shadows lie
; c7: towards the sun, and how low it is for the longest of them   c8: how far they come nearer
; c9: up, and how much of an upright picture the sun sees at least: of two that cross each other one is enough
vs_1_1
dcl_position v0
dcl_texcoord0 v1
dcl_texcoord1 v2
dcl_texcoord3 v4
mad r1.xyz, v4, c6.y, c6.z
mul r2.xyz, v1, c6.x
dp3 r3.x, r2, r1
mul r6.xyz, v1.yzx, c9.zxy
mad r6.xyz, -v1.zxy, c9.yzx, r6
dp3 r6.w, r6, r6
dp3 r6.x, r6, c7
mul r6.x, r6.x, r6.x
mul r6.w, r6.w, c9.w
sge r6.x, r6.x, r6.w
sub r3.x, r3.x, c6.w
dp3 r3.y, r1, c7
max r3.y, r3.y, c7.w
rcp r3.y, r3.y
mul r3.x, r3.x, r3.y
mad r2.xyz, -c7, r3.x, r2
mul r2.xyz, r2, r6.x
add r2.xyz, r2, v0
add r4.xyz, r2, c4
dp3 r4.w, r4, r4
rsq r5.x, r4.w
mul r4.w, r4.w, r5.x
mad r5.x, r4.w, c5.x, c5.y
mad r2.xyz, r4, -c8.x, r2
mov r2.w, c5.w
m4x4 oPos, r2, c0
mul oT0.xy, v2, c6.x
mov oT1.x, r5.x
