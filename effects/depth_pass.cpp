#include "effects/depth_pass.h"

#include "effects/screen_pass.h"
#include "engine/render/device.h"
#include "engine/render/material.h"

#include <algorithm>
#include <cmath>
#include <string>

namespace {

// Where a vertex is after up to eight bones have moved it. Each takes three registers from c20 on; the last
// four have weights and numbers of their own.
std::string MoveByBones(int bones) {
    std::string text = "def c11, 3, 0, 0, 1\ndcl_blendweight0 v1\ndcl_blendindices0 v2\n";
    if (bones > 4)
        text += "dcl_blendweight1 v3\ndcl_blendindices1 v4\n";
    text += "mul r0, v2, c11.x\n";
    if (bones > 4)
        text += "mul r1, v4, c11.x\n";
    for (int bone = 0; bone < bones; ++bone) {
        const std::string part(1, "xyzw"[bone % 4]), numbers = bone < 4 ? "r0." : "r1.",
                                                     weight = std::string(bone < 4 ? "v1." : "v3.") + part;
        text += "mov a0.x, " + numbers + part + "\n";
        for (int row = 0; row < 3; ++row) {
            const std::string to = "r" + std::to_string(2 + row),
                              from = "c[a0.x + " + std::to_string(20 + row) + "]";
            if (bones == 1)
                text += "mov " + to + ", " + from + "\n";
            else if (bone == 0)
                text += "mul " + to + ", " + from + ", " + weight + "\n";
            else
                text += "mad " + to + ", " + from + ", " + weight + ", " + to + "\n";
        }
    }
    return text + "dp4 r5.x, v0, r2\ndp4 r5.y, v0, r3\ndp4 r5.z, v0, r4\nmov r5.w, c11.w\n";
}

std::string DepthShader(int bones) {
    return "vs_2_0\ndcl_position v0\n" + (bones > 0 ? MoveByBones(bones) : "mov r5, v0\n") +
           "dp4 oPos.x, r5, c0\n"
           "dp4 oPos.y, r5, c1\n"
           "dp4 oPos.z, r5, c2\n"
           "dp4 r6, r5, c3\n"
           "mov oPos.w, r6.w\n"
           "mad oT0.xyz, r6.x, c4.xyyy, c4.zwww\n";
}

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
    D3DXMatrixTranspose(&toScreen, &toScreen);
    DevSetVertexShaderConstants(0, &toScreen.m[0][0], 4);
    const N5tMaterial* material = node.GetMaterial();
    const int bones = material ? std::clamp(material->variant, 0, MostBones) : 0;
    DevGetDevice()->SetVertexShader(vertexShaders[std::size_t(bones)].Get());
    return 0;
}
