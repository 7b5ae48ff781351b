; A globe of radius 1, on which pictures show what lies below the camera. c0-c3: into the picture; c4: the camera; c6: towards the sun
; c7, c8: where a place lies on the new one; c9, c10: on the one before
vs_1_1
dcl_position v0
dcl_texcoord v1
m4x4 oPos, v0, c0
mov oT2.xyz, v0
sub r0.xyz, v0, c4
mov oT3.xyz, r0
; how far the sun stands to the place, and to the way there from the camera
dp3 oT1.z, v0, c6
dp3 oT1.w, r0, c6
dp4 oT0.x, v0, c7
dp4 oT0.y, v0, c8
dp4 oT0.z, v0, c9
dp4 oT0.w, v0, c10
