; The sprites of the stars: a direction, and the corner with its texture coordinate.
vs_1_1
dcl_texcoord0 v0
dcl_texcoord1 v1
dcl_texcoord2 v2
dp3 r0.x, v0, c0
dp3 r0.y, v0, c1
dp3 r0.w, v0, c3
mov r0.z, r0.w
rcp r1.w, r0.w
mul r1.xy, r0, r1.w
mad r1.xy, r1, c6, c6.x
mov oT0.xy, r1
mov oT1.xy, v2.zwzw
dp3 r2.x, c0, c0
rsq r2.z, r2.x
mul r2.x, r2.x, r2.z
dp3 r2.y, c1, c1
rsq r2.z, r2.y
mul r2.y, r2.y, r2.z
mad r0.xy, v2, r2, r0
mov oPos, r0
mov oD0, c4.x
