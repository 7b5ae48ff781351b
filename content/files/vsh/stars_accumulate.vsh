; Stars that something hides are gone at once: black dots, drawn only where they are hidden.
vs_1_1
dcl_texcoord0 v0
dcl_texcoord1 v1
dp3 r0.x, v0, c0
dp3 r0.y, v0, c1
dp3 r0.w, v0, c3
mul r0.z, r0.w, v1.x
mov oPos, r0
mov oT0, c4.y
mov oD0, c4.y
