#include "universe/hull_cover.h"

#include "effects/screen_pass.h"
#include "engine/render/device.h"
#include "engine/render/material.h"
#include "engine/render/material_matrices.h"
#include "engine/render/state_scope.h"
#include "objects/artificial_object.h"
#include "objects/artificial_object_list.h"

namespace {

// Smaller ones take longer than what they hide. Parts of their distance.
constexpr float LeastObject = 0.4f, LeastMesh = 0.1f;

bool HidesAll(const N5tMaterial* material) { return material && material->name == "COVERING"; }

} // namespace

// Every pixel must be one that the mesh will cover: its vertices come to their places by the same sums.
HullCover::HullCover()
    : vertexShader(MakeVertexShader("vs_1_1\n"
                                    "dcl_position v0\n"
                                    "dp4 oPos.x, v0, c0\n"
                                    "dp4 oPos.y, v0, c1\n"
                                    "dp4 oPos.z, v0, c2\n"
                                    "dp4 oPos.w, v0, c3\n"))
    , pixelShader(MakePixelShader("ps_2_0\n"
                                  "def c0, 0, 0, 0, 0\n"
                                  "mov oC0, c0\n")) {}

bool HullCover::Draw(const ArtificialObjectList& objects, const TVector<double>& camera) const {
    const DrawCallback callback = [this](N5tNode& mesh, int code, int) { return DrawMesh(mesh, code); };
    StateScope states;
    states.SetDepth(StateScope::DepthWritten);
    states.Render(D3DRS_COLORWRITEENABLE, 0);
    states.Render(D3DRS_ALPHABLENDENABLE, 0);
    states.Render(D3DRS_FOGENABLE, 0);
    states.Render(D3DRS_CULLMODE, D3DCULL_CW);
    bool isAny = false;
    for (int i = 0; i < objects.Count(); ++i) {
        ArtificialObject& object = *objects.ListAt(i);
        // Others are moved once more before they are drawn.
        const bool isFree = !object.IsOnGround() && object.GetAsteroidIndex() == ArtificialObject::NoAsteroid;
        const double distance = (object.GetPosition() - camera).Length();
        const bool isLeaving = object.flags & N5aTask::Deleting; // before it is drawn
        if (!isFree || isLeaving || !object.GetModelNode() || distance >= object.GetViewDistance() ||
            object.GetRadius() <= LeastObject * distance)
            continue;
        object.RenderAt(camera, DrawWithCallback, &callback);
        isAny = true;
    }
    DevGetDevice()->SetVertexShader(nullptr);
    DevGetDevice()->SetPixelShader(nullptr);
    return isAny;
}

int HullCover::DrawMesh(N5tNode& mesh, int code) const {
    if (code == 1)
        return 0;
    const MaterialMatrices place;
    if (code == 0) {
        N5mVector centre;
        mesh.centre.TransformPoint(centre, place.world);
        return HidesAll(mesh.GetMaterial()) && mesh.radius > LeastMesh * (centre - place.eye).Length();
    }
    D3DXVECTOR4 columns[4];
    for (unsigned i = 0; i < 4; ++i)
        columns[i] = place.ToScreenColumn(i);
    constexpr float before = 1e-6f; // everything, but not before the near plane
    D3DXVECTOR4& depth = columns[2];
    depth = {depth.x * before, depth.y * before, depth.z * before, depth.w * before};
    DevSetVertexShaderConstants(0, &columns[0].x, 4);
    DevGetDevice()->SetVertexShader(vertexShader.Get());
    DevGetDevice()->SetPixelShader(pixelShader.Get());
    return 0;
}
