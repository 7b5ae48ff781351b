; Flashes: a dot each, white where it is seen. See flares_accumulate.vsh.
vs_1_1
dcl_color v0
mul r0.x, v0.z, c6.w
mov a0.x, r0.x
mov r1, c[a0.x + 29]
mov r1.w, c4.x
m4x4 r2, r1, c0
mul r2.z, r2.z, v0.w
mov oPos, r2
mov oD0, v0.w
