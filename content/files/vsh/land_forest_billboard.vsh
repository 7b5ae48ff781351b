; Crowns from above, and leaves that look at the camera. Metres from their grove's origin.
; c0-c3: into the picture   c4: the origin from the camera   c5: how they grow with nearness, none and all
; c6: what turns whole numbers into coordinates, into directions (two), and into light   c7: towards the sun
; c8: how the light falls, and how their edges get stronger with the distance   c9, c10: the sun's colour, and the sky's
; c11: how all of them end with the distance, and how much lighter they get   c12: down
; c13: how much of them there is by the steepness of the look   c14, c15: the picture's sides, to the right and up
; c16: the level way to what is to be seen behind them, for its part that a place has behind it, and how soon they give way
; c17: this way, and how far they are from it   c18: half of the haze's colour, and how it gets denser with the distance
vs_1_1
dcl_position v0
dcl_texcoord0 v1
dcl_texcoord1 v2
dcl_texcoord2 v3
; the distance, and how steep the look is
add r0.xyz, v0, c4
dp3 r0.w, r0, r0
rsq r1.x, r0.w
mul r0.w, r0.w, r1.x
dp3 r5.x, r0, c12
mul r5.x, r5.x, r1.x
mad r5.x, r5.x, c13.x, c13.y
max r5.x, r5.x, c5.z
min r5.x, r5.x, c13.z
; they grow when one comes near
rcp r1.y, v1.w
mul r1.y, r0.w, r1.y
mad r1.y, r1.y, c5.x, c5.y
mad r1.w, r0.w, c11.x, c11.y
min r1.y, r1.y, r1.w
; and make way for what is to be seen: by their distance from the line to it, across
dp3 r1.w, r0, c16
max r1.w, r1.w, c5.z
min r1.w, r1.w, c5.w
mad r6.xyz, -c17, r1.w, r0
dp3 r6.w, r6, r6
dp3 r6.x, r6, c12
mad r6.w, -r6.x, r6.x, r6.w
mad r6.w, r6.w, c16.w, c17.w
min r1.y, r1.y, r6.w
max r1.y, r1.y, c5.z
min r1.y, r1.y, c5.w
mul r1.y, r1.y, r5.x
mul r1.z, r1.y, c6.x
mad r2.xyz, v1, r1.z, v0
mad r5.xy, v2.zwzw, c6.y, c6.z
mul r5.xy, r5, r1.y
mad r2.xyz, c14, r5.x, r2
mad r2.xyz, c15, r5.y, r2
mov r2.w, c5.w
m4x4 oPos, r2, c0
mul oT0.xy, v2, c6.x
; the side that looks to the sun is lighter
mad r3.xyz, v3, c6.y, c6.z
dp3 r3.w, r3, c7
mad r3.w, r3.w, c8.x, c8.y
max r3.w, r3.w, c5.z
mul r4.xyz, c9, r3.w
add r4.xyz, r4, c10
mul r3.w, v3.w, c6.w
mad r3.w, r0.w, c11.z, r3.w
mul r4.xyz, r4, r3.w
min r4.xyz, r4, c5.w
; the haze before them
dp4 r7.x, r2, c3
mul r7.x, r7.x, c18.w
exp r7.x, r7.x
mul oD0.xyz, r4, r7.x
sub r7.x, c5.w, r7.x
mul oD1.xyz, c18, r7.x
mad oD0.w, r0.w, c8.z, c8.w
