/*
 * Draws the caster into a picture as the light sees it, then the receiver again with that picture
 * as a texture. Without the effect, the caster's model or the picture, nothing is drawn.
 * BendShadowLight works apart from this, on directions alone.
 */
#include "objects/object_shadow.h"

#include "engine/render/device.h"
#include "objects/damage_system.h"
#include "objects/live_object.h"

#include <algorithm>
#include <cmath>
#include <numbers>

ObjectShadow::ObjectShadow()
    : receiving(LoadEffect("ShipShadowRender")) {}

void ObjectShadow::Draw(LiveObject& caster, LiveObject& receiver, const N5mVector& light, float strength) {
    if (!receiving || !caster.GetModelNode())
        return;
    N5mMatrix world, toReceiver;
    DevGetTransform(TransformWorld, world);
    N5mMatrix::Inverse(toReceiver, world);
    const ShadowPicture::Cast cast(caster, light);
    IDirect3DTexture9* const shadow = picture.Draw({&cast, 1});
    if (!shadow)
        return;
    N5mMatrix place = OrientationMatrix(receiver);
    // Subtracted as doubles, so that little is lost in the floats far from the origin.
    place.t = (receiver.GetPosition() - caster.GetPosition()).ToFloat();
    receiving->SetTexture("texture0", shadow);
    receiving->SetFloat("fStrength", strength);
    // Leads from the world matrix's space into the receiver's own, then to places relative to the
    // caster, then into the picture.
    const DrawCallback callback = DrawWithShadowEffect(*receiving, toReceiver * place * cast.toPicture);
    const DamageSystem::Shape shape(receiver);
    receiver.GetModelNode()->Draw(DrawWithCallback, &callback);
}

ShadowLight BendShadowLight(const N5mVector& light, const N5mVector& up) {
    constexpr double pi = std::numbers::pi;
    ShadowLight result{light};
    const double height = std::clamp(-light.DotWith(up), -1.0f, 1.0f);
    N5mVector axis;
    up.Cross(axis, light);
    // Light along the axis gives nothing to turn about; light from below stays as it is and gets
    // factor 0.
    if (axis.Length() > 0.00001f && height > 0) {
        N5mVector::Normalize(axis, axis);
        // An eighth of the angle between axis and light: 60 degrees give 7.5, and the most is
        // 11.25.
        const double angle = std::acos(height) * (2 / pi) * (pi / 16);
        N5mMatrix turn;
        turn.RotationAxisAt(0, 0, 0, axis.x, axis.y, axis.z, angle);
        light.TransformDirection(result.direction, turn);
    }
    // Full from 22.5 degrees above the horizon; at 11.25 it is 0.195 / 0.383, about 0.51.
    result.factor =
        std::clamp(static_cast<float>(-result.direction.DotWith(up) / std::sin(pi / 8)), 0.0f, 1.0f);
    return result;
}
