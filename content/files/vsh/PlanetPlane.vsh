; A globe of radius 1, on which planes show what lies below the camera. c0-c3: into the picture; c4: the camera
; c5: repeats of the fine texture; c7, c8: where a place lies on the planes; c9, c10: how far it is from below the camera
vs_1_1
dcl_position v0
dcl_texcoord v1
m4x4 oPos, v0, c0
mov oT0.xy, v1
mul oT1.xy, v1, c5
mov oT2.xyz, v0
sub oT3.xyz, v0, c4
dp4 oT4.x, v0, c7
dp4 oT4.y, v0, c8
dp4 oT4.z, v0, c9
dp4 oT4.w, v0, c10
