; Clouds for whoever is below them. The constants are those of clouds.vsh, and the air and the haze on the way are worked out
; as there. How light they are changes evenly with how thick they are: pixels get the colour of what is thinnest, and what
; the thickest has more or less of each.
; c17, c18: where a place lies on the new picture of them; c19, c20: on the one before
vs_1_1
dcl_position v0
dcl_texcoord0 v2
dcl_texcoord1 v3
def c21, 0, 1, 4, 0.01
def c22, 6, 0.55, 3, 0.0001
def c23, 1, 0.54, 0.42, 0
def c24, 0.15, 0.19, 0.28, 0
def c25, 0.95, -0.55, 1.445, -0.605
sub r10.xyz, v0, c4
mov r10.w, c21.y
m4x4 oPos, r10, c0
mov oT0, v2
mov r7.xyz, v0
mov r7.w, c21.y
dp4 oT3.x, r7, c17
dp4 oT3.y, r7, c18
dp4 oT3.z, r7, c19
dp4 oT3.w, r7, c20
; what the air on the way leaves of them: by its density at both ends and in the middle
mul r1.x, v3.x, c6.x
exp r1.x, r1.x
mul r1.y, r1.x, c4.w
rsq r1.z, r1.y
mul r1.y, r1.y, r1.z
mad r1.x, r1.y, c21.z, r1.x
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
max r5.y, r5.y, c21.w
min r5.x, r5.x, c9.z
exp r5.z, -r5.x
exp r5.w, -r5.y
sub r5.w, c21.y, r5.w
mul r5.z, r5.z, r5.w
rcp r5.w, r5.y
mul r5.z, r5.z, r5.w
sub r5.w, r2.w, c9.w
max r5.w, r5.w, c21.x
mul r5.z, r5.z, r5.w
mul r5.z, r5.z, c9.x
exp r5.z, r5.z
mul r1.x, r1.x, r5.z
dp3 r6.x, r2, c5
max r6.x, r6.x, c21.x
mul r6.x, r6.x, r6.x
mul r6.x, r6.x, r6.x
mad r6.xyz, c11, r6.x, c10
min r6.xyz, r6, c21.y
; up: towards the poles the map is stretched
mad r4.xyz, v0, c6.z, c8
dp3 r1.y, r4, r4
rsq r1.y, r1.y
mul r4.xyz, r4, r1.y
mul r9.w, r4.x, r4.x
mad r9.w, r4.z, r4.z, r9.w
; the sun's height there: a low one is red
dp3 r4.x, r4, c5
mad r4.y, r4.x, c22.x, c22.y
mul r4.x, r4.x, c22.z
max r4.xy, r4, c21.x
min r4.xy, r4, c21.y
sub r3.xyz, c21.y, c23
mad r3.xyz, r3, r4.x, c23
mul r3.xyz, r3, c15
mul r3.xyz, r3, r4.y
; the thinner, the more of it comes through
mul r8.xyz, r3, c25.x
mad r8.xyz, c24, r4.y, r8
mad r8.xyz, c16, c25.z, r8
sub r8.xyz, r8, r6
mad oT1.xyz, r8, r1.x, r6
mov oT1.w, v2.z
mul r9.xyz, r3, c25.y
mad r9.xyz, c16, c25.w, r9
mul r9.xyz, r9, r1.x
mov oT2, r9
