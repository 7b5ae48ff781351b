/*
 * Fills the depth buffer with chosen meshes and leaves the colours alone, so that what lies behind
 * them can fail the depth test later. Draw sets the states and hands a callback to the caller's
 * drawing function. For each mesh the callback first decides whether it takes part, then sets
 * matrix and shaders for its pass.
 */
#include "effects/depth_cover.h"

#include "effects/screen_pass.h"
#include "engine/render/device.h"
#include "engine/render/material.h"
#include "engine/render/material_matrices.h"
#include "engine/render/state_scope.h"

static bool HidesAll(const N5tMaterial* material) {
    return material && (material->name == "COVERING" || material->name == "COVERING_CABIN");
}

// Every pixel must be one that the mesh will cover: its vertices come to their places by the same sums.
DepthCover::DepthCover(float depth, Choice isWorthIt)
    : depth(depth)
    , isWorthIt(isWorthIt)
    , vertexShader(MakeVertexShader("vs_1_1\n"
                                    "dcl_position v0\n"
                                    "dp4 oPos.x, v0, c0\n"
                                    "dp4 oPos.y, v0, c1\n"
                                    "dp4 oPos.z, v0, c2\n"
                                    "dp4 oPos.w, v0, c3\n"))
    , pixelShader(MakePixelShader("ps_2_0\n"
                                  "def c0, 0, 0, 0, 0\n"
                                  "mov oC0, c0\n")) {}

void DepthCover::Draw(const std::function<void(const DrawCallback& callback)>& drawAll) const {
    StateScope states;
    states.SetDepth(StateScope::DepthWritten);
    states.Render(D3DRS_COLORWRITEENABLE, 0);
    states.Render(D3DRS_ALPHABLENDENABLE, 0);
    states.Render(D3DRS_FOGENABLE, 0);
    states.Render(D3DRS_CULLMODE, D3DCULL_CW);
    drawAll([this](N5tNode& mesh, int code, int) { return DrawMesh(mesh, code); });
    // Later drawing without shaders of its own would otherwise still use the last mesh's.
    DevGetDevice()->SetVertexShader(nullptr);
    DevGetDevice()->SetPixelShader(nullptr);
}

int DepthCover::DrawMesh(N5tNode& mesh, int code) const {
    if (code == 1)
        return 0;
    // The answer to code 0 is the number of passes, so 0 leaves the mesh out. Without isWorthIt
    // the material alone decides.
    if (code == 0)
        return HidesAll(mesh.GetMaterial()) && (!isWorthIt || isWorthIt(mesh));
    const MaterialMatrices place;
    D3DXVECTOR4 columns[4];
    for (unsigned i = 0; i < 4; ++i)
        columns[i] = place.ToScreenColumn(i);
    // Z is scaled but not W, so the mesh keeps its place on the screen while its depth changes: a
    // factor of 1.5 turns 0.4 into 0.6.
    D3DXVECTOR4& away = columns[2];
    away = {away.x * depth, away.y * depth, away.z * depth, away.w * depth};
    DevSetVertexShaderConstants(0, &columns[0].x, 4);
    DevGetDevice()->SetVertexShader(vertexShader.Get());
    DevGetDevice()->SetPixelShader(pixelShader.Get());
    return 0;
}
