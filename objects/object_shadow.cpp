#include "objects/object_shadow.h"

#include "engine/render/device.h"
#include "engine/render/material_matrices.h"
#include "engine/render/node.h"
#include "engine/render/render_target_scope.h"
#include "engine/render/scene_lights.h"
#include "objects/static_object.h"

#include <algorithm>
#include <numbers>

namespace {

constexpr UINT pictureSize = 256;
constexpr DWORD pictureFormat = 21;

// Draws a mesh with an effect that places it by three columns of a matrix.
DrawCallback DrawWith(N5xEffect& effect, const N5mMatrix& fromWorld) {
    return [&effect, &fromWorld](N5tNode&, int code, int pass) -> int {
        if (code == 1) {
            effect.End();
            return 0;
        }
        if (code == 2)
            return effect.Pass(static_cast<unsigned>(pass));
        N5mMatrix place;
        DevGetTransform(TransformWorld, place);
        place.MultiplySelf(fromWorld);
        effect.SetVector("vec0", MatrixColumn(place, 0));
        effect.SetVector("vec1", MatrixColumn(place, 1));
        effect.SetVector("vec2", MatrixColumn(place, 2));
        return static_cast<int>(effect.Begin());
    };
}

N5mVector CrossUnit(const N5mVector& a, const N5mVector& b) {
    N5mVector out;
    a.Cross(out, b);
    return N5mVector::Normalize(out, out);
}

// From around a ball into a square view of it, along the light: depth 0.5 lies in the ball's middle.
N5mMatrix LookWithLight(const N5mVector& centre, float radius, const N5mVector& light) {
    const N5mVector other = std::abs(light.x) < 0.7f ? N5mVector{1, 0, 0} : N5mVector{0, 1, 0};
    const N5mVector up = CrossUnit(CrossUnit(light, other), light);
    const N5mVector eye = centre - light * (2 * radius);
    N5mMatrix view, projection;
    N5mMatrix::LookAt(view, eye, eye + light, up);
    return view * N5mMatrix::Orthographic(projection, 2 * radius, 1, 0, 4 * radius);
}

N5mMatrix OrientationMatrix(const StaticObject& object) {
    N5mMatrix matrix;
    return object.GetOrientation().ToMatrix(matrix);
}

// Without a depth surface: the screen's may be smaller than the picture.
class NoDepthScope {
public:
    NoDepthScope() {
        DevGetDevice()->GetDepthStencilSurface(&before);
        DevGetDevice()->SetDepthStencilSurface(nullptr);
        DevSetDepthTest(0);
    }
    ~NoDepthScope() {
        DevSetDepthTest(1);
        DevGetDevice()->SetDepthStencilSurface(before);
        if (before)
            before->Release();
    }
    NoDepthScope(const NoDepthScope&) = delete;
    NoDepthScope& operator=(const NoDepthScope&) = delete;

private:
    IDirect3DSurface9* before = nullptr;
};

} // namespace

ObjectShadow::ObjectShadow()
    : casting(LoadEffect("ShipShadow"))
    , receiving(LoadEffect("ShipShadowRender")) {}

ObjectShadow::~ObjectShadow() {
    if (target)
        ReleaseRenderTargets(target);
}

void ObjectShadow::Draw(StaticObject& caster, StaticObject& receiver, const N5mVector& light,
                        float strength) {
    const N5tNode* model = caster.GetModelNode();
    if (!model || !casting || !receiving)
        return;
    if (!target) {
        const DeviceScope scope("ObjectShadow");
        target = AcquireRenderTargets(pictureSize, pictureSize, pictureFormat, 0, 1);
        if (!target)
            return;
    }

    // Everything is seen from the caster's place, where floats are exact.
    const N5mMatrix casterPlace = OrientationMatrix(caster);
    N5mVector centre;
    model->centre.TransformPoint(centre, casterPlace);
    lightView = LookWithLight(centre, model->radius, light);

    N5mMatrix world, toReceiver;
    DevGetTransform(TransformWorld, world);
    N5mMatrix::Inverse(toReceiver, world);
    N5mMatrix receiverPlace = OrientationMatrix(receiver);
    receiverPlace.t = (receiver.GetPosition() - caster.GetPosition()).ToFloat();

    DevPushWorldMatrix(casterPlace, 0);
    DrawPicture(caster);
    DevPopWorldMatrix();
    Darken(receiver, toReceiver * receiverPlace * lightView, strength);
}

void ObjectShadow::DrawPicture(StaticObject& caster) {
    const NoDepthScope noDepth;
    const RenderTargetScope scope(*target->Shared(0));
    DevClear(ClearTarget, 0);
    const float detail = CurrentSceneLights().progressiveMeshDetail;
    SetProgressiveMeshDetailFactor(0);
    const DrawCallback callback = DrawWith(*casting, lightView);
    caster.Render(DrawWithCallback | DrawUnculled, &callback);
    SetProgressiveMeshDetailFactor(detail);
}

void ObjectShadow::Darken(StaticObject& receiver, const N5mMatrix& toPicture, float strength) {
    receiving->SetTexture("texture0", target->Shared(0));
    receiving->SetFloat("fStrength", strength);
    const DrawCallback callback = DrawWith(*receiving, toPicture);
    receiver.GetModelNode()->Draw(DrawWithCallback, &callback);
}

ShadowLight BendShadowLight(const N5mVector& light, const N5mVector& up) {
    constexpr double pi = std::numbers::pi;
    ShadowLight result{light};
    const double height = std::clamp(-light.DotWith(up), -1.0f, 1.0f);
    N5mVector axis;
    up.Cross(axis, light);
    if (axis.Length() > 0.00001f && height > 0) {
        N5mVector::Normalize(axis, axis);
        const double angle = std::acos(height) * (2 / pi) * (pi / 16);
        N5mMatrix turn;
        turn.RotationAxisAt(0, 0, 0, axis.x, axis.y, axis.z, angle);
        light.TransformDirection(result.direction, turn);
    }
    result.factor =
        std::clamp(static_cast<float>(-result.direction.DotWith(up) / std::sin(pi / 8)), 0.0f, 1.0f);
    return result;
}
