/*
 * Draws an object relative to the camera, with its fog, the player's shadow on it and its outline.
 * The functions ending in At and AtWithMatrix push a world matrix, call the plain drawing method
 * and pop the matrix again. The outline and FindSeenDistance read that matrix back from the
 * device, so they need it in place when they are called. How near the player is, measured in radii
 * of the object, decides whether a shadow is drawn and how strong it is.
 */
#include "engine/render/device.h"
#include "engine/render/material.h"
#include "engine/render/node.h"
#include "objects/damage_system.h"
#include "objects/draw_in_air.h"
#include "objects/flight/dynamic_ship.h"
#include "objects/game_scene.h"
#include "objects/live_object.h"
#include "objects/location.h"
#include "objects/object_shadow.h"
#include "objects/seen_distance.h"

#include <algorithm>
#include <cmath>

namespace {

N5mMatrix PlaceBefore(const TVector<double>& camera, const LiveObject& object) {
    N5mMatrix place;
    object.GetOrientation().ToMatrix(place);
    // Subtracted in doubles and only then made float: near 10,000,000 a float moves in steps of 1,
    // which would make the object jitter.
    place.t = (object.GetPosition() - camera).ToFloat();
    return place;
}

template <class Draw>
void DrawWithin(const N5mMatrix& place, Draw draw) {
    DevPushWorldMatrix(place, 1);
    draw();
    DevPopWorldMatrix();
}

} // namespace

// The length of the offset in world times view is the distance from the camera to the object's
// origin. Zooming in shortens it: with a projection scale of twice the usual, 900 counts as 450. A
// wider view than usual leaves it at 900.
float FindSeenDistance() {
    const float usual = std::sqrt(3.0f); // the scale of a projection over 60 degrees
    N5mMatrix world, view, projection;
    DevGetTransform(TransformWorld, world);
    DevGetTransform(TransformView, view);
    DevGetTransform(TransformProjection, projection);
    return (world * view).t.Length() * usual / std::max(projection.x.x, usual);
}

// ---- The places

void LiveObject::RenderAt(const TVector<double>& camera, DWORD flags, DrawExtra extra) {
    DrawWithin(PlaceBefore(camera, *this), [&] { Render(flags, extra); });
}
void LiveObject::RenderAtWithMatrix(const TVector<double>& camera, const N5mMatrix& matrix, DWORD flags,
                                    DrawExtra extra) {
    // In the order used here, as in world times view, the extra matrix acts after the placing, on
    // coordinates measured from the camera.
    DrawWithin(PlaceBefore(camera, *this) * matrix, [&] { Render(flags, extra); });
}

void LiveObject::RenderEffectsAt(const TVector<double>& camera) {
    DrawWithin(PlaceBefore(camera, *this), [&] { RenderEffects(); });
}
void LiveObject::RenderEffectsAtWithMatrix(const TVector<double>& camera, const N5mMatrix& matrix) {
    DrawWithin(PlaceBefore(camera, *this) * matrix, [&] { RenderEffects(); });
}

void LiveObject::RenderTransparentAt(const TVector<double>& camera, int kind) {
    DrawWithin(PlaceBefore(camera, *this), [&] { RenderTransparent(kind); });
}
void LiveObject::RenderTransparentAtWithMatrix(const TVector<double>& camera, const N5mMatrix& matrix,
                                               int kind) {
    DrawWithin(PlaceBefore(camera, *this) * matrix, [&] { RenderTransparent(kind); });
}

// ---- The model and the shadow of the player's ship on it

void LiveObject::Render(DWORD flags, DrawExtra extra) {
    N5tNode* node = model;
    if (!node || !visible)
        return;
    DrawInAir(*this, *node, flags, extra);
    // IsNearCamera has to come before the question to the player: without a player the distance is
    // infinite, so the test ends there and the null pointer isn't followed.
    if (!(flags & DrawWithCallback) && !IsBeingRemoved() && !IsInstantiating() && shadow && IsNearCamera() &&
        !game.GetPlayer()->IsLost())
        DrawShadow();
}

// A callback that draws by itself doesn't want to see its colours.
void DrawInAir(const LiveObject& object, N5tNode& model, DWORD flags, DrawExtra extra) {
    TarnLocation* const location = object.game.starSystem.get();
    const bool hazy = location && !(flags & DrawWithCallback);
    if (hazy)
        location->ApplyAltitudeFog(object.GetPosition());
    model.Draw(flags, extra);
    // Fog is a state of the device and would otherwise carry over to whatever is drawn next.
    if (hazy)
        DevSetFogEnabled(0);
}

void LiveObject::DrawShadow() {
    const float strength = GetShadowStrength();
    if (strength <= 0.001f)
        return;
    const dmLocationObject* record = GetDescription();
    const bool isPort = record && record->kind == ObjectKind::Port;
    N5mVector light;
    N5mVector::Normalize(light, game.light.sunDirection);
    N5mQuaternion back;
    // BendShadowLight gets the light in the object's own axes, with Z as the special axis for a
    // port and Y for the rest. The bent direction is turned back before the shadow is drawn.
    orientation.Inverse(back).RotateVector(light, light);
    const ShadowLight bent = BendShadowLight(light, isPort ? N5mVector{0, 0, 1} : N5mVector{0, 1, 0});
    if (bent.factor > 0)
        shadow->Draw(*game.GetPlayer(), *this, orientation.RotateVector(light, bent.direction),
                     strength * bent.factor);
}

// Counted in radii between the centres: a player 300 from the centre of an object with radius 200
// is at 1.5. No player or hardly any radius gives infinity, which means no shadow.
float LiveObject::GetPlayerDistance() const {
    const float own = GetRadius();
    if (!game.GetPlayer() || own < 0.001f)
        return std::numeric_limits<float>::infinity();
    return static_cast<float>((position - game.GetPlayer()->GetPosition()).Length()) / own;
}

bool LiveObject::IsNearCamera() const { return GetPlayerDistance() < 1.5f; }

float LiveObject::GetShadowStrength() const {
    const float distance = GetPlayerDistance();
    // Fades out without a jump: 0.4 up to one radius, 0.2 at 1.25 radii and 0 from 1.5, where
    // IsNearCamera ends too.
    return distance < 1 ? 0.4f : std::max(0.0f, (1.5f - distance) * 0.8f);
}

void LiveObject::CreateShadow() {
    if (HasShadow())
        shadow = std::make_unique<ObjectShadow>();
}

void LiveObject::ReleaseShadow() { shadow.reset(); }

// ---- The outline: the model once more, a little larger, inverting what is behind it. The caller keeps it
// off the model itself.

void LiveObject::RenderTransparent(int) {
    constexpr float far = 600; // metres
    N5tNode* node = FindSeenDistance() > far ? GetActiveModel() : model.load();
    if (!node || node->radius <= 0)
        return;
    IDirect3DDevice9& device = *DevGetDevice();
    N5mMatrix world, view;
    DevGetTransform(TransformWorld, world);
    DevGetTransform(TransformView, view);
    N5mVector centre;
    node->centre.TransformPoint(centre, world * view);
    // The rim grows with the distance, so it looks about equally wide from anywhere: radius 10 at
    // distance 500 gives a scale of 1.5, a rim of 5, or 1% of the distance. The check for a radius
    // above 0 keeps this division valid.
    const float scale = 1 + 0.01f * centre.Length() / node->radius;

    // Code 0 opens a mesh and pushes the enlarged matrix, code 1 closes it and pops that matrix,
    // and other codes set up one pass. Push and pop must stay paired, or later meshes are drawn
    // with the wrong matrix.
    const DrawCallback callback = [&](N5tNode& mesh, int code, int pass) -> int {
        N5tMaterial& material = *mesh.GetMaterial();
        if (code == 0) {
            DevPushWorldMatrix(N5mMatrix().Scaling(scale, scale, scale), 1);
            return material.Begin() > 0;
        }
        if (code == 1) {
            material.EndEffect();
            DevPopWorldMatrix();
            return 0;
        }
        material.ApplyPass(static_cast<unsigned>(pass), &mesh);
        // These states must follow ApplyPass, which could set its own over them. Without a pixel
        // shader the texture stages decide the colour, and here they yield just the constant
        // factor, white.
        device.SetPixelShader(nullptr);
        for (const auto operation : {D3DTSS_COLOROP, D3DTSS_ALPHAOP})
            device.SetTextureStageState(0, operation, D3DTOP_SELECTARG1);
        for (const auto argument : {D3DTSS_COLORARG1, D3DTSS_ALPHAARG1})
            device.SetTextureStageState(0, argument, D3DTA_TFACTOR);
        for (const auto operation : {D3DTSS_COLOROP, D3DTSS_ALPHAOP})
            device.SetTextureStageState(1, operation, D3DTOP_DISABLE);
        device.SetRenderState(D3DRS_ALPHABLENDENABLE, 1);
        // Subtract takes the target from the source, so white over a background of 0.2 leaves 0.8.
        device.SetRenderState(D3DRS_BLENDOP, D3DBLENDOP_SUBTRACT);
        device.SetRenderState(D3DRS_SRCBLEND, D3DBLEND_ONE);
        device.SetRenderState(D3DRS_DESTBLEND, D3DBLEND_ONE);
        return 0;
    };
    device.SetRenderState(D3DRS_TEXTUREFACTOR, 0xFFFFFFFF);
    const DamageSystem::Shape shape(*this);
    node->Draw(DrawWithCallback, &callback);
    // Puts back additive alpha blending factors for the drawing that follows, since the device
    // keeps its states.
    device.SetRenderState(D3DRS_BLENDOP, D3DBLENDOP_ADD);
    device.SetRenderState(D3DRS_SRCBLEND, D3DBLEND_SRCALPHA);
    device.SetRenderState(D3DRS_DESTBLEND, D3DBLEND_INVSRCALPHA);
}
