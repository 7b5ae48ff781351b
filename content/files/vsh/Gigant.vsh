; A globe of gas: Planet.vsh and Small.vsh in one. There is no haze before it.
; c0-c3: into the picture; c4: the camera; c6: towards the sun
vs_1_1
dcl_position v0
dcl_texcoord v1
def c20, 0, 1, 0.0001, 0
; how often the billows are repeated
def c21, 211, 1747, 12229, 0
m4x4 oPos, v0, c0
mov oT0.xy, v1
mul oT4.xy, v1, c21.x
mul oT4.zw, v1.xyxy, c21.y
mul oT5.xy, v1, c21.z
mov oT2.xyz, v0
mov oD0, c20.x
sub oT3.xyz, v0, c4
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
