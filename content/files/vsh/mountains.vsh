; Bare ground from near by. The constants are those of land.vsh, what the pixels get is that of Small.vsh.
; c8: up, and how high the globe is, into which the ground passes from high up; c12, c13: along the lattice's lines
vs_1_1
dcl_position v0
dcl_normal v1
dcl_texcoord0 v2
dcl_texcoord1 v3
def c20, 0, 1, 0.0001, 0.31830989
mov oT0.xy, v2
; the lattice's lines run to the west and to the north
mul r0.xy, v2.zwzw, c7.y
mov r0.x, -r0.x
mul r0.z, v3.x, c7.y
dp3 r0.w, v1, c13
mov oT2, r0
; up
mad r4.xyz, v0, c6.z, c8
dp3 r1.x, r4, r4
rsq r1.x, r1.x
mul r4.xyz, r4, r1.x
sub r5.x, v3.x, c8.w
mul r5.x, r5.x, c7.z
mad r5.xyz, -r4, r5.x, v0
sub r5.xyz, r5, c4
mov r5.w, c20.y
m4x4 oPos, r5, c0
mul r0.xy, r4.xzzw, c20.w
mov r0.z, r4.y
mov oT3.xyz, r0
; east
mov r0.x, -r4.z
mov r0.y, c20.x
mov r0.z, r4.x
dp3 r3.w, r0, r0
add r1.x, r3.w, c20.z
rsq r1.x, r1.x
mul r0.xyz, r0, r1.x
; north
mul r2.xyz, r0.zxy, r4.yzx
mad r2.xyz, r0.yzx, r4.zxy, -r2
dp3 r3.x, r0, c5
dp3 r3.y, r2, c5
dp3 r3.z, r4, c5
dp3 r3.w, v1, c12
mov oT1, r3
