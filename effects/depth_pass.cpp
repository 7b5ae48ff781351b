/*
 * Draws meshes into a texture's alpha as an amount of blur that depends on their distance. The
 * constructor makes a vertex shader for each number of bones, and Begin sets the slopes and
 * weights for the whole picture. The callback that Begin returns then gives each mesh its matrix
 * and shader, until End.
 */
#include "effects/depth_pass.h"

#include "effects/bone_shader.h"
#include "effects/screen_pass.h"
#include "engine/render/device.h"

#include <cmath>
#include <string>

namespace {

std::string DepthShader(int bones) {
    return "vs_2_0\ndcl_position v0\n" + MoveByBones(bones) +
           "dp4 oPos.x, r5, c0\n"
           "dp4 oPos.y, r5, c1\n"
           "dp4 oPos.z, r5, c2\n"
           "dp4 r6, r5, c3\n"
           "mov oPos.w, r6.w\n"
           "mad oT0.xyz, r6.x, c4.xyyy, c4.zwww\n";
}

// The pixel shader multiplies by the weight again, so dividing here makes alpha change by the
// angle's tangent per unit of distance. A weight of 0 gives a flat line instead of a division by
// zero.
float Slope(float angle, float weight) { return weight == 0 ? 0 : std::tan(angle) / weight; }

} // namespace

DepthPass::DepthPass()
    : pixelShader(MakePixelShader("ps_1_1\ntexcoord t0\ndp3 r0, t0, c0\n"))
    , callback([this](N5tNode& node, int code, int) { return Draw(node, code); }) {
    for (int bones = 0; bones <= MostBones; ++bones)
        vertexShaders[std::size_t(bones)] = MakeVertexShader(DepthShader(bones));
}

const DrawCallback* DepthPass::Begin(IDirect3DTexture9& texture, const DofParameters& dof, float focus,
                                     float range) {
    IDirect3DDevice9& device = *DevGetDevice();
    kept.emplace();
    DevClear(ClearDepth, 0);
    const float far = Slope(dof.farAngle, dof.farWeight), near = Slope(dof.nearAngle, dof.nearWeight);
    // Each line crosses zero at an edge of the focused range: with focus 100 and range 20, the far
    // one at 110 and the near one at 90.
    const float slopes[4] = {far, near, -(focus + range / 2) * far, -(focus - range / 2) * near};
    const float weights[4] = {dof.farWeight, dof.nearWeight, 0, 0};
    DevSetVertexShaderConstants(4, slopes, 1);
    DevSetPixelShaderConstants(0, weights, 1);

    device.SetRenderState(D3DRS_COLORWRITEENABLE, D3DCOLORWRITEENABLE_ALPHA);
    device.SetRenderState(D3DRS_ALPHABLENDENABLE, 0);
    DevSetDepthTest(1);
    DrawInto(texture);
    device.SetPixelShader(pixelShader.Get());
    return &callback;
}

int DepthPass::Draw(N5tNode& node, int code) {
    if (code != 2)
        return code == 0;
    N5mMatrix world, view, projection;
    int perspective = 0;
    DevGetTransform(TransformWorld, world);
    DevGetTransform(TransformView, view);
    DevGetTransform(TransformProjection, projection, &perspective);
    D3DMATRIX toScreen = DevExpandMatrix(world * view), last = DevExpandMatrix(projection, perspective);
    D3DXMatrixMultiply(&toScreen, &toScreen, &last);
    // The shader's dp4 needs a column of the matrix in each register.
    D3DXMatrixTranspose(&toScreen, &toScreen);
    DevSetVertexShaderConstants(0, &toScreen.m[0][0], 4);
    DevGetDevice()->SetVertexShader(vertexShaders[std::size_t(CountBones(node))].Get());
    return 0;
}
