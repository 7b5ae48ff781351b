; The sprites of lights and flashes. The first colour holds the corner in red and green and the light in blue,
; the second one chooses the edges of the effect's cell: left, right, top, bottom in red, green, blue, alpha.
; c0-c3: from the lights into the picture; c8: fades with the distance; c9 on: effects; c29 on: lights
vs_1_1
dcl_color0 v0
dcl_color1 v1
mul r0.x, v0.z, c6.w
mov a0.x, r0.x
mov r1, c[a0.x + 29]
; the effect's number and a tenth of the size in one
frc r2.x, r1.w
sub r2.y, r1.w, r2.x
add r2.y, r2.y, c6.x
mul r2.x, r2.x, c5.y
mov a0.x, r2.y
mov r3, c[a0.x + 9]
frc r4.xy, r3
sub r5.xy, r3, r4
mul r5.xy, r5, c5.x
mul r4.xy, r4, c5.y
mul r6.x, v1.x, r5.x
mad r6.x, v1.y, r4.x, r6.x
mul r6.y, v1.z, r5.y
mad r6.y, v1.w, r4.y, r6.y
mov oT1.xy, r6
mov r1.w, c4.x
m4x4 r8, r1, c0
rcp r7.w, r8.w
mul r7.xy, r8, r7.w
mad r7.xy, r7, c6, c6.x
mov oT0.xy, r7
; the corner, turned to the eye
mad r9.xy, v0, c4.w, c4.z
mul r9.xy, r9, r3.zwzw
mul r9.xy, r9, r2.x
dp3 r10.x, c0, c0
rsq r10.z, r10.x
mul r10.x, r10.x, r10.z
dp3 r10.y, c1, c1
rsq r10.z, r10.y
mul r10.y, r10.y, r10.z
mad r8.xy, r9, r10, r8
mov oPos, r8
dp4 r11.x, r1, c8
mov oD0, r11.x
