; Stars that something hides are gone at once: only what the sky still shows carries its state on.
vs_1_1
dcl_texcoord0 v0
dcl_texcoord1 v1
dp3 r0.x, v0, c0
dp3 r0.y, v0, c1
dp3 r0.w, v0, c3
mul r0.z, r0.w, v1.x
mov oPos, r0
rcp r1.w, r0.w
mul r1.xy, r0, r1.w
mad r1.xy, r1, c6, c6.x
mov oT0, r1
mov r2, c4.y
mov r2.x, v1.x
mov oD0, r2
