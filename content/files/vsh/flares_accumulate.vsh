; Lights of an object: dots where they are, which carry their state on. The first half of the dots (alpha 0)
; stands before everything and lets the state sink, the second half is at its true depth and lets it rise.
; c0-c3: from the lights into the picture; c29 on: the lights
vs_1_1
dcl_color v0
mul r0.x, v0.z, c6.w
mov a0.x, r0.x
mov r1, c[a0.x + 29]
mov r1.w, c4.x
m4x4 r2, r1, c0
rcp r3.w, r2.w
mul r3.xy, r2, r3.w
mad r3.xy, r3, c6, c6.x
mov oT0, r3
mul r2.z, r2.z, v0.w
mov oPos, r2
; the state before times x, plus y, minus z; w: at once
mov r4, c4.y
mov r4.x, c4.x
mul r4.y, v0.w, c7.w
sub r5.x, c4.x, v0.w
mul r4.z, r5.x, c7.w
mov r4.w, v0.w
mov oD0, r4
