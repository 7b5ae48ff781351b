; A globe of radius 1. c0-c3: into the picture; c4: the camera; c5: repeats of the fine texture; c6: towards the sun
vs_1_1
dcl_position v0
dcl_texcoord v1
m4x4 oPos, v0, c0
mov oT0.xy, v1
mul oT1.xy, v1, c5
mov oT2.xyz, v0
sub r0.xyz, v0, c4
mov oT3.xyz, r0
; how far the sun stands to the place, and to the way there from the camera
dp3 oT1.z, v0, c6
dp3 oT1.w, r0, c6
