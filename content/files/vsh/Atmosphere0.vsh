; Air beside the ground. A vertex names the registers of its level, and the direction round the way down.
; c0-c3: into the picture; c4: the sun in the same axes, and a half; c5, c6: the haze's colour, and what it has more of
; towards the sun; how much darker it is where the sun is lower than here; from c10 on two registers for each level
vs_1_1
dcl_position v0
def c7, 0, 1, 0, 0
mov a0.x, v0.x
mov r0, c[a0.x + 10]
mov r1, c[a0.x + 11]
mul r2.x, v0.y, r0.x
mov r2.y, r0.y
mul r2.z, v0.z, r0.x
dp3 r3.x, r2, c0
dp3 r3.y, r2, c1
dp3 r3.z, r2, c2
dp3 r3.w, r2, c3
add r3.z, r3.z, c2.w
mov oPos, r3
; the sun's height where the air is densest
mul r4.x, v0.y, c4.x
mad r4.x, v0.z, c4.z, r4.x
mul r4.x, r4.x, r1.y
mad r4.x, r1.x, c4.y, r4.x
mad r5.y, r4.x, c4.w, c4.w
mov r5.x, r0.z
mov oT0.xy, r5
sub r5.x, r4.x, c4.y
mad r5.x, r5.x, c5.w, c7.y
max r5.x, r5.x, c7.x
min r5.x, r5.x, c7.y
; the haze before the air
dp3 r4.x, r2, c4
max r4.x, r4.x, c7.x
mul r4.x, r4.x, r4.x
mul r4.x, r4.x, r4.x
mad r4.xyz, c6, r4.x, c5
mul oD0.xyz, r4, r5.x
mov oD0.w, r0.w
