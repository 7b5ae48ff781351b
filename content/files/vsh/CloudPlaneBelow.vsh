; Clouds on a picture of them, for whoever is below. The constants are those of CloudPlane.vsh, and the haze is worked out
; as clouds.vsh does. Pixels get the colour of what is thinnest, and what the thickest has more or less of each: between them
; it changes evenly.
vs_1_1
dcl_position v0
dcl_texcoord0 v2
dcl_texcoord1 v3
def c20, 0, 1, 4, 0.01
def c21, 6, 0.55, 3, 0
def c22, 1, 0.54, 0.42, 0
def c23, 0.15, 0.19, 0.28, 0
def c24, 0.95, -0.55, 0.7225, -0.3025
sub r10.xyz, v0, c4
mov r10.w, c20.y
m4x4 oPos, r10, c0
mov r7.xyz, v0
mov r7.w, c20.y
dp4 oT0.x, r7, c15
dp4 oT0.y, r7, c16
dp4 oT0.z, r7, c17
dp4 oT0.w, r7, c18
; what the air on the way leaves of them: by its density at both ends and in the middle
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
mul r2.xyz, r10, r3.x
mul r1.x, r1.x, r2.w
mul r1.x, r1.x, c6.y
exp r1.x, r1.x
; and the haze, by what lies between the heights of both ends
mul r5.x, v3.x, c9.y
sub r5.y, r5.x, c9.z
max r5.y, r5.y, -r5.y
max r5.y, r5.y, c20.w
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
mul r1.x, r1.x, r5.z
dp3 r6.x, r2, c5
max r6.x, r6.x, c20.x
mul r6.x, r6.x, r6.x
mul r6.x, r6.x, r6.x
mad r6.xyz, c11, r6.x, c10
; the sun's height there: a low one is red
mad r4.xyz, r7, c6.z, c8
dp3 r1.y, r4, r4
rsq r1.y, r1.y
dp3 r4.x, r4, c5
mul r4.x, r4.x, r1.y
mad r4.y, r4.x, c21.x, c21.y
mul r4.x, r4.x, c21.z
max r4.xy, r4, c20.x
min r4.xy, r4, c20.y
sub r3.xyz, c20.y, c22
mad r3.xyz, r3, r4.x, c22
mul r3.xyz, r3, c12
mul r3.xyz, r3, r4.y
; the thinner, the more of it comes through
mul r8.xyz, r3, c24.x
mad r8.xyz, c23, r4.y, r8
mad r8.xyz, c13, c24.z, r8
sub r8.xyz, r8, r6
mad oT1.xyz, r8, r1.x, r6
mov oT1.w, v2.z
mul r9.xyz, r3, c24.y
mad r9.xyz, c13, c24.w, r9
mul oT2.xyz, r9, r1.x
mov oT2.w, c20.x
