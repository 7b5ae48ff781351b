; Pieces of a ring. v0: where one is in a cube that is repeated; v1: its corner, and its place in the picture
; c0-c3: from the camera into the picture   c4: the camera in its cube, and its height   c5, c6: right and up
; c7: the cube's side, a half, how thick the ring is, and how softly it ends   c8: how far pieces are seen
; c9: towards the sun, which lights what is seen away from it; c5, c6 hold how much   c10: from where on they are
vs_2_0
dcl_position v0
dcl_texcoord v1
sub r0.xyz, v0, c4
frc r0.xyz, r0
sub r0.xyz, r0, c7.y
mul r0.xyz, r0, c7.x
; none above the ring and below it, none far away or very near
add r1.x, r0.y, c4.w
abs r1.x, r1.x
mad r1.x, r1.x, -c7.w, c7.z
max r1.x, r1.x, c8.w
min r1.x, r1.x, c8.z
dp3 r1.y, r0, r0
rsq r1.z, r1.y
mul r1.w, r1.y, r1.z
mad r1.y, r1.w, -c8.x, c8.y
max r1.y, r1.y, c8.w
min r1.y, r1.y, c8.z
mul r1.x, r1.x, r1.y
mad r1.y, r1.w, c10.x, c10.y
max r1.y, r1.y, c8.w
min r1.y, r1.y, c8.z
mul r1.x, r1.x, r1.y
dp3 r1.y, r0, c9
mul r1.y, r1.y, r1.z
mad r2, r1.y, c5.w, c6.w
mov r2.w, r1.x
mov oD0, r2
mad r0.xyz, v1.x, c5, r0
mad r0.xyz, v1.y, c6, r0
mov r0.w, c8.z
m4x4 oPos, r0, c0
mov oT0.xy, v1.zwzw
