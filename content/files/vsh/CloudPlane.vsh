; Clouds from high above, on pictures that show what lies below the camera. The constants are those of land.vsh. A vertex
; has the part of them that is seen there.
; c12, c13: the sun's colour, twice the light without it   c15, c16: where a place lies on the new picture; c17, c18: on the
; one before
vs_1_1
dcl_position v0
dcl_texcoord0 v2
dcl_texcoord1 v3
def c20, 0, 1, 4, 0
sub r10.xyz, v0, c4
mov r10.w, c20.y
m4x4 oPos, r10, c0
mov r7.xyz, v0
mov r7.w, c20.y
dp4 oT0.x, r7, c15
dp4 oT0.y, r7, c16
dp4 oT0.z, r7, c17
dp4 oT0.w, r7, c18
; the air on the way: by its density at both ends and in the middle
mul r1.x, v3.x, c6.x
exp r1.x, r1.x
mul r1.y, r1.x, c4.w
rsq r1.z, r1.y
mul r1.y, r1.y, r1.z
mad r1.x, r1.y, c20.z, r1.x
add r1.x, r1.x, c4.w
dp3 r2.w, r10, r10
rsq r3.x, r2.w
mul r2.w, r2.w, r3.x
mul r1.x, r1.x, r2.w
mul r1.x, r1.x, c6.y
exp r1.x, r1.x
sub r4.x, c20.y, r1.x
; the sun's height there
dp3 r4.y, r7, c5
mad r4.y, r4.y, c6.z, c5.w
mad r4.y, r4.y, c6.w, c6.w
; and by the way up
mad r5.xyz, r7, c6.z, c8
dp3 r1.x, r5, r5
rsq r1.x, r1.x
mul r5.xyz, r5, r1.x
dp3 r4.z, r5, c5
mov r4.w, v2.z
mov oT1, r4
mov oT2, c12
mov oT3, c13
