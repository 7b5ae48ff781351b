; The ground once more, to darken it. Its places must be those of land.vsh to the last digit.
; c0-c3: from the camera into the picture   c4-c6: into that of the shadow, -1 to 1 each way, and how deep
; c7: the camera
vs_1_1
dcl_position v0
def c20, 0.5, -0.5, 1, 0
sub r0.xyz, v0, c7
mov r0.w, c20.z
m4x4 oPos, r0, c0
dp4 r0.x, v0, c4
dp4 r0.y, v0, c5
dp4 r0.z, v0, c6
mad r0.xyz, r0, c20, c20.xxww
mov oT0.xyz, r0
