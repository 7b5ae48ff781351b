; The clouds of a giant from near by. The constants are those of land.vsh, what the pixels get is that of Gigant.vsh.
vs_1_1
dcl_position v0
dcl_normal v1
dcl_texcoord0 v2
dcl_texcoord1 v3
dcl_texcoord2 v4
def c20, 0, 1, 0.0001, 0.01
; how often the billows are repeated
def c21, 211, 1747, 12229, 0
sub r5.xyz, v0, c4
mov r5.w, c20.y
m4x4 oPos, r5, c0
mov oT0.xy, v2
; floats are too coarse for them on all of the map: c12 and c13 say where they begin near by
mad oT4.xy, v4, c21.x, c12
mad oT4.zw, v4.xyxy, c21.y, c12
mad oT5.xy, v4, c21.z, c13
mul oT3.xyz, r5, c6.z
; up
mad r4.xyz, v0, c6.z, c8
mov oT2.xyz, r4
dp3 r1.x, r4, r4
rsq r1.x, r1.x
mul r4.xyz, r4, r1.x
; east
mov r0.x, -r4.z
mov r0.y, c20.x
mov r0.z, r4.x
dp3 r3.w, r0, r0
add r1.x, r3.w, c20.z
rsq r1.x, r1.x
mul r0.xyz, r0, r1.x
; north
mul r2.xyz, r0.zxy, r4.yzx
mad r2.xyz, r0.yzx, r4.zxy, -r2
dp3 r3.x, r0, c5
dp3 r3.y, r2, c5
dp3 r3.z, r4, c5
mov oT1, r3
; the haze, as in land.vsh
dp3 r5.w, r5, r5
rsq r6.x, r5.w
mul r5.w, r5.w, r6.x
mul r5.xyz, r5, r6.x
max r7.x, v3.x, c20.x
mul r7.x, r7.x, c9.y
sub r7.y, r7.x, c9.z
max r7.y, r7.y, -r7.y
max r7.y, r7.y, c20.w
min r7.x, r7.x, c9.z
exp r7.z, -r7.x
exp r7.w, -r7.y
sub r7.w, c20.y, r7.w
mul r7.z, r7.z, r7.w
rcp r7.w, r7.y
mul r7.z, r7.z, r7.w
sub r7.w, r5.w, c9.w
max r7.w, r7.w, c20.x
mul r7.z, r7.z, r7.w
mul r7.z, r7.z, c9.x
exp r7.z, r7.z
dp3 r6.x, r5, c5
max r6.x, r6.x, c20.x
mul r6.x, r6.x, r6.x
mul r6.x, r6.x, r6.x
mad r6.xyz, c11, r6.x, c10
mov oD0.xyz, r6
sub oD0.w, c20.y, r7.z
