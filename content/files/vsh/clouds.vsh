; Clouds from near by. The constants are those of land.vsh. The pixels get the sun's direction as Small.vsh gives it,
; the air before them as land.vsh does, and where they are round the planet's centre. A vertex has the part of them that
; is seen there, and how high they swell.
; c12: how much of that is seen, one over the metres in which they come out before the camera, and how the relief fades
; by the square of the way from below it
; c13: how often the two largest layers of details are repeated   c14: how much each of the four counts
; c15, c16: the sun's colour and how steep slopes look, light without it and whether this is seen from above. Pixels get
; them from here, as their own constants cost software renderers more
vs_1_1
dcl_position v0
dcl_normal v1
dcl_texcoord0 v2
dcl_texcoord1 v3
def c20, 0, 1, 4, 0.0001
def c21, 0.01, 12, 0.006, 0
sub r2.xyz, v0, c4
dp3 r2.w, r2, c8
mad r2.xyz, c8, -r2.w, r2
dp3 r2.w, r2, r2
mad r2.w, r2.w, -c12.w, c12.z
max r2.w, r2.w, c20.x
min r2.w, r2.w, c20.y
mul r9.y, v2.w, c12.x
mul r9.y, r9.y, r2.w
mad r7.xyz, c8, r9.y, v0
sub r10.xyz, r7, c4
mov r10.w, c20.y
m4x4 oPos, r10, c0
mov oT0.xy, v2
; up
mad r4.xyz, r7, c6.z, c8
dp3 r1.x, r4, r4
rsq r1.x, r1.x
mul r4.xyz, r4, r1.x
; east
mov r0.x, -r4.z
mov r0.y, c20.x
mov r0.z, r4.x
dp3 r3.w, r0, r0
add r1.x, r3.w, c20.w
rsq r1.x, r1.x
mul r0.xyz, r0, r1.x
; north
mul r2.xyz, r0.zxy, r4.yzx
mad r2.xyz, r0.yzx, r4.zxy, -r2
dp3 r3.x, r0, c5
dp3 r3.y, r2, c5
dp3 r3.z, r4, c5
mov oT1, r3
; towards the poles the map is stretched
mul oT5, v2.xyxy, c13.xxyy
mul oT7, c14, r3.w
mov oT6, c15
mov oT2, c16
; the air on the way: by its density at both ends and in the middle
max r1.x, v3.x, c20.x
mul r1.x, r1.x, c6.x
exp r1.x, r1.x
mul r1.y, r1.x, c4.w
rsq r1.z, r1.y
mul r1.y, r1.y, r1.z
mad r1.x, r1.y, c20.z, r1.x
add r1.x, r1.x, c4.w
sub r2.xyz, r7, c4
dp3 r2.w, r2, r2
rsq r3.x, r2.w
mul r2.w, r2.w, r3.x
mul r5.x, r2.w, c12.y
min r5.x, r5.x, c20.y
mul r9.x, r5.x, v2.z
mul r1.x, r1.x, r2.w
mul r1.x, r1.x, c6.y
exp r1.x, r1.x
sub r4.x, c20.y, r1.x
; the sun's height there
dp3 r4.y, r7, c5
mad r4.y, r4.y, c6.z, c5.w
mad r4.y, r4.y, c6.w, c6.w
mov oT4, r4
mul r2.xyz, r2, r3.x
; where the look only touches what swells, it is thin
dp3 r5.x, v1, r2
mul r5.y, r9.y, c21.z
min r5.y, r5.y, c20.y
sub r5.y, c20.y, r5.y
mul r5.x, r5.x, c21.y
mov oT3.xy, r5
mov oT0.zw, r9.x
; the haze, by what lies between the heights of both ends
max r5.x, v3.x, c20.x
mul r5.x, r5.x, c9.y
sub r5.y, r5.x, c9.z
max r5.y, r5.y, -r5.y
max r5.y, r5.y, c21.x
min r5.x, r5.x, c9.z
exp r5.z, -r5.x
exp r5.w, -r5.y
sub r5.w, c20.y, r5.w
mul r5.z, r5.z, r5.w
rcp r5.w, r5.y
mul r5.z, r5.z, r5.w
sub r5.w, r2.w, c9.w
max r5.w, r5.w, c20.x
mul r5.z, r5.z, r5.w
mul r5.z, r5.z, c9.x
exp r5.z, r5.z
dp3 r6.x, r2, c5
max r6.x, r6.x, c20.x
mul r6.x, r6.x, r6.x
mul r6.x, r6.x, r6.x
mad r6.xyz, c11, r6.x, c10
mov oD0.xyz, r6
sub oD0.w, c20.y, r5.z
