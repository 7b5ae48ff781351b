; The gas of a burst star, from within. Z leads to the star.
; c0-c3: into the picture
; c4, c5: for both looks at the streams: how often they are repeated around and along, and how far they have flown; how
; much of the gas there is
; c6-c8: what is between the threads, everywhere, round the star and close to it   c9, c10: the threads, everywhere and
; round the star
vs_1_1
dcl_position v0
dcl_texcoord v1
def c11, 0.5, 1, 25, 0
m4x4 oPos, v0, c0
mul oT0.x, v1.x, c4.x
mad oT0.y, v1.y, c4.y, c4.z
mul oT1.x, v1.x, c5.x
mad oT1.y, v1.y, c5.y, c5.z
; from 0 opposite the star to 1
mad r0.x, v0.z, c11.x, c11.x
mul r0.y, r0.x, r0.x
mul r0.z, r0.y, r0.y
mul r0.z, r0.z, r0.z
mul r0.z, r0.z, r0.z
; where all streams meet far ahead there is nothing to tell apart
mul r0.w, r0.x, c11.z
min r0.w, r0.w, c11.y
mul r0.w, r0.w, c4.w
mov r1, c6
mad r1, c7, r0.y, r1
mad r1, c8, r0.z, r1
mul oD0, r1, r0.w
mov r2, c9
mad r2, c10, r0.y, r2
mul oD1, r2, r0.w
