; Ground from near by. Metres, in the planet's axes.
; c0-c3: from the camera into the picture   c4: the camera, and the air's density there   c5: towards the sun, and its height
; c6: how the density falls with the height, the air's depth, 1 / radius, a half
; c7: repeats of the ground in a metre (y), how much lower hills are drawn, and how much slopes are shaded   c8: up
; c9: the haze: how dense it is, how it falls with the height, the camera's height in it, and where it begins
; c10, c11: its colour, and what it has more of towards the sun; the air's depth, and how much it is that of the globe
; c12: how the layers lie far away, turned against those near by; in y how much higher than usual snow begins   c13, c14: repeats of the relief, coarse and fine
; c15, c16: where a place lies on the new picture from above   c17, c18: on the one before
; c19: how dark the haze gets where the sun is lower than at the camera
; v4: on the relief, how rough it is there, and how green   v5: how wintry, how much of its slopes the relief has, and how
; far east on that a way north leads   v6: the land's colour from space
vs_1_1
dcl_position v0
dcl_normal v1
dcl_texcoord0 v2
dcl_texcoord1 v3
dcl_texcoord2 v4
dcl_texcoord3 v5
dcl_color0 v6
def c20, 0, 1, 4, 0.01
def c21, 0.15, 0.037, 0.984, 0.992
def c22, 2.2, 0.45, 0.25, 3.674
def c23, 1000, 0, 0, 0
; from high up hills are lower: the globe has none. Their height follows from the place alone, not from v3, which is
; another one at coasts and by the size of cells: where these meet there would be cracks
mad r7.xyz, v0, c6.z, c8
dp3 r8.x, r7, r7
sub r8.x, r8.x, c20.y
max r8.x, r8.x, c20.x
mul r8.x, r8.x, c7.z
rcp r8.y, c6.z
mul r8.y, r8.y, c6.w
mul r8.x, r8.x, r8.y
mad r8.xyz, -r7, r8.x, v0
sub r8.xyz, r8, c4
mov r8.w, c20.y
m4x4 oPos, r8, c0
mov oT0.xy, v2
mov oT1.xy, v6
mov oT1.z, v4.z
mov oT1.w, v5.z
mul oT2.xy, v2.zwzw, c7.y
mul r0, v2.zwzw, c12.x
mad oT2.zw, v2.wzwz, c12, r0
mad oT6, v4.xyxy, c13, c14
; the sun's height there: a low one lights slopes less
dp3 r9.y, v0, c5
mad r9.y, r9.y, c6.z, c5.w
mad r9.x, r9.y, c22.x, c22.y
max r9.x, r9.x, c22.z
min r9.x, r9.x, c20.y
mov oD1, r9.x
mov oD1.z, v6.z
mul r9.x, r9.x, c7.w
; the normal, and how high it is
sub r0.xyz, r7, v1
mad r0.xyz, r0, v5.y, v1
sub r0.xyz, r0, r7
mad r0.xyz, r0, r9.x, r7
; mountains count as so much lower, the land below a kilometre doesn't
sub r0.w, v3.x, c12.y
min r9.w, v3.x, c23.x
max r0.w, r0.w, r9.w
mov oT3, r0
; and how high the sun stands over the slope, as 0 to 1
dp3 r9.z, r0, c5
mad oD1.y, r9.z, c6.w, c6.w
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
mad r4.y, r9.y, c6.w, c6.w
; how steep the ground is
dp3 r4.z, v1, c8
; and the look
mul r2.xyz, r2, r3.x
dp3 r4.w, r2, c8
; from high up the air is that of the globe, by the steepness of the look alone; pictures end in the middles of pixels
dp3 r9.x, r2, r7
max r5.x, -r9.x, c20.x
add r5.x, r5.x, c21.y
rcp r5.x, r5.x
mul r5.x, r5.x, c10.w
exp r5.x, r5.x
mad r5.x, r5.x, -c21.z, c21.w
sub r5.x, r5.x, r4.x
mad r4.x, r5.x, c11.w, r4.x
mov oT4, r4
; the haze, by what lies between the heights of both ends; a flat look stays in it for longer, as the ground is bent
max r5.x, v3.x, c20.x
mul r5.x, r5.x, c9.y
sub r5.y, r5.x, c9.z
max r5.y, r5.y, -r5.y
max r5.y, r5.y, c20.w
min r5.x, r5.x, c9.z
exp r5.z, -r5.x
exp r5.w, -r5.y
sub r5.w, c20.y, r5.w
mul r5.z, r5.z, r5.w
rcp r5.w, r5.y
sub r5.y, r2.w, c9.w
max r5.y, r5.y, c20.x
mul r5.w, r5.w, r5.y
mul r9.w, r5.y, r3.x
rcp r5.y, c9.y
mul r9.y, r5.y, c6.z
mul r9.y, r9.y, c22.w
mad r9.y, r9.x, r9.x, r9.y
rsq r9.z, r9.y
mul r9.y, r9.y, r9.z
max r9.x, r9.x, -r9.x
add r9.x, r9.x, r9.y
rcp r9.x, r9.x
add r5.y, r5.y, r5.y
mul r9.x, r9.x, r5.y
mul r9.x, r9.x, r9.w
max r5.w, r5.w, r9.x
mul r5.z, r5.z, r5.w
mul r5.z, r5.z, c9.x
exp r5.z, r5.z
dp3 r6.x, r2, c5
max r6.x, r6.x, c20.x
mul r6.x, r6.x, r6.x
mul r6.x, r6.x, r6.x
mad r6.xyz, c11, r6.x, c10
mad r6.w, r4.y, c19.x, c19.y
max r6.w, r6.w, c20.x
min r6.w, r6.w, c20.y
mul oD0.xyz, r6, r6.w
sub oD0.w, c20.y, r5.z
mov oT0.z, r2.w
mov oT0.w, v5.x
; between the camera and the sun, for its light on the water; a low one draws a way up to the horizon
sub r2.xyz, c5, r2
mad r2.xyz, c8, c21.x, r2
mov r2.w, v4.w
mov oT5, r2
dp4 oT7.x, v0, c15
dp4 oT7.y, v0, c16
dp4 oT7.z, v0, c17
dp4 oT7.w, v0, c18
