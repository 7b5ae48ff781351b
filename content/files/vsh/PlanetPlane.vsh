; A globe of radius 1, on which planes show what lies below the camera. c0-c3: into the picture; c4: the camera
; c7, c8: where a place lies on the planes; c9, c10: how far it is from below the camera; c11-c15: for each plane its
; scale, and where it begins in their picture
vs_1_1
dcl_position v0
dcl_texcoord v1
m4x4 oPos, v0, c0
mov oT2.xyz, v0
sub oT3.xyz, v0, c4
dp4 r0.x, v0, c7
dp4 r0.y, v0, c8
mad oT0.xy, r0, c11.x, c11.yzzz
mad oT0.zw, r0.xyxy, c12.x, c12.yzyz
mad oT1.xy, r0, c13.x, c13.yzzz
mad oT1.zw, r0.xyxy, c14.x, c14.yzyz
mad oT4.xy, r0, c15.x, c15.yzzz
dp4 oT4.z, v0, c9
dp4 oT4.w, v0, c10
