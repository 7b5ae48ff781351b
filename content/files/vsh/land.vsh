; Ground from near by. Metres, in the planet's axes.
; c0-c3: into the picture   c4: the camera, and the air's density there   c5: towards the sun, and its height
; c6: how the density falls with the height, the air's depth, 1 / radius, a half
; c7: repeats of the bumps on the map and of the ground in a metre, and how much slopes are shaded   c8: up
vs_1_1
dcl_position v0
dcl_normal v1
dcl_texcoord0 v2
dcl_texcoord1 v3
def c20, 0, 1, 4, 0.5
m4x4 oPos, v0, c0
mov oT0.xy, v2
mul oT1.xy, v2, c7.x
mul oT2.xy, v2.zwzw, c7.y
; the normal, and how high it is
sub r0.xyz, v1, c8
mad r0.xyz, r0, c7.w, c8
mov r0.w, v3.x
mov oT3, r0
; the air on the way: by its density at both ends and in the middle
max r1.x, v3.x, c20.x
mul r1.x, r1.x, c6.x
exp r1.x, r1.x
mul r1.y, r1.x, c4.w
rsq r1.z, r1.y
mul r1.y, r1.y, r1.z
mad r1.x, r1.y, c20.z, r1.x
add r1.x, r1.x, c4.w
sub r2.xyz, v0, c4
dp3 r2.w, r2, r2
rsq r3.x, r2.w
mul r2.w, r2.w, r3.x
mul r1.x, r1.x, r2.w
mul r1.x, r1.x, c6.y
exp r1.x, r1.x
sub r4.x, c20.y, r1.x
; the sun's height there
dp3 r4.y, v0, c5
mad r4.y, r4.y, c6.z, c5.w
mad r4.y, r4.y, c6.w, c6.w
; how steep the ground is
dp3 r4.z, v1, c8
; and the look
mul r2.xyz, r2, r3.x
dp3 r4.w, r2, c8
mov oT4, r4
; towards the camera, for the sun on the water
sub r2.xyz, c5, r2
mov oT5.xyz, r2
