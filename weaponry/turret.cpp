/*
 * Steers a gun towards a target and fires it. Attack works out the two angles that are wanted and
 * orders the weapons to fire or to stop; Turn then brings the real angles closer, and GetBarrel
 * tells from them where the gun looks. Pose puts the angles into the model and the mounts, and
 * Unpose takes them out of the model again. FindTarget only picks a target and keeps nothing.
 */
#include "weaponry/turret.h"

#include "effects/drawing.h"
#include "engine/render/node.h"
#include "objects/physics/body_frame.h"
#include "objects/physics/physical_object.h"
#include "weaponry/weapons.h"
#include "world/location_object.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float Cone = 0.2094395f; // radians round the barrels in which it fires
constexpr float Fastest = 1;       // radians per second

} // namespace

LiveObject* FindSavedTarget(const N5String& name) {
    if (name.IsEmpty())
        return nullptr;
    for (LiveObject* object : AllCollection<LiveObject>::Array)
        if (object->GetDescription() && object->GetDescription()->Name == name && !object->IsBeingRemoved())
            return object;
    return nullptr;
}

void TurretAxis::Turn(float time, float low, float high) {
    const float pull = std::min(haste, 1 / time); // in a long frame it would turn too far, and back again
    // The speed wanted falls with the way that is left, and the real one nears it step by step.
    // With a haste of 4 and a frame of 1/60 second, a way of 1 radian asks for 4, is held to 1,
    // and an axis at rest reaches 0.13.
    velocity += (std::clamp(pull * (wanted - angle), -Fastest, Fastest) - velocity) *
                std::min(2 * haste * time, 1.0f);
    angle = std::clamp(angle + velocity * time, low, high);
}

void Turret::Turn(float time) {
    azimuth.Turn(time, limits.left, limits.right);
    elevation.Turn(time, limits.lowest, limits.highest);
}

N5mVector Turret::GetBarrel() const {
    const float level = std::cos(elevation.angle);
    return {level * std::sin(azimuth.angle), -level * std::cos(azimuth.angle), std::sin(elevation.angle)};
}

float Turret::GetRange() const {
    const Weapon* const weapon = weapons.GetCurrent();
    return weapon ? weapon->GetRange() : 0;
}

LiveObject* Turret::FindTarget(float reach, const std::function<bool(LiveObject&)>& accepts) const {
    const N5mVector barrel = ToWorld(owner.GetOrientation(), GetBarrel());
    LiveObject* found = nullptr;
    float least = 0;
    for (LiveObject* object : AllCollection<LiveObject>::Array) {
        const N5mVector way = (object->GetPosition() - owner.GetPosition()).ToFloat();
        const float distance = way.Length();
        if (object == &owner || distance >= reach || !accepts(*object))
            continue;
        // This is the distance times 2 minus the cosine of the turn: 100 metres cost 100 straight
        // ahead, 200 to the side and 300 behind.
        const float cost = distance * 2 - barrel.DotWith(way);
        if (found && cost >= least)
            continue;
        found = object;
        least = cost;
    }
    return found;
}

// Where the target will be when the shot gets there.
TVector<double> Turret::AimAhead(const LiveObject& target, float distance) const {
    TVector<double> place = target.GetPosition() + Widen(SignedRandomVector() * missFactor);
    const auto* moving = dynamic_cast<const PhysicalObject*>(&target);
    // Attack has made sure that there is a current weapon. At 900 metres and a shot speed of 600,
    // the target is led by 1.5 seconds of its velocity; a speed of 0 hits at once and needs no
    // lead.
    const float speed = weapons.GetCurrent()->GetShotSpeed();
    if (moving && speed != 0)
        place += Widen(moving->GetVelocity() * (distance / speed));
    return place;
}

void Turret::Attack(const LiveObject& target) {
    const N5mVector way =
        ToBody(owner.GetOrientation(), (target.GetPosition() - owner.GetPosition()).ToFloat());
    const float distance = way.Length();
    if (distance < 0.001f || !weapons.GetCurrent())
        return weapons.StopAll();
    const N5mVector direction = way * (1 / distance);
    constexpr float circle = 2 * std::numbers::pi_v<float>;
    const auto beyond = [this](float angle) {
        return std::max({angle - limits.right, limits.left - angle, 0.0f});
    };
    // The short way round, as long as there is room for it; else as near to it as it gets.
    azimuth.wanted =
        azimuth.angle + std::remainder(std::atan2(direction.x, -direction.y) - azimuth.angle, circle);
    // At 9.2 radians with the limit at 9.42, a wanted 10 lies 0.58 beyond it; a full circle less,
    // 3.72, is within, so the gun turns back the long way.
    for (const float other : {azimuth.wanted - circle, azimuth.wanted + circle})
        if (beyond(other) < beyond(azimuth.wanted))
            azimuth.wanted = other;
    elevation.wanted = std::asin(std::clamp(direction.z, -1.0f, 1.0f));
    // The barrels follow the target itself and the lead is left to the shot, so an aim within Cone
    // is enough. The clamp keeps rounding from pushing acos out of its domain.
    if (std::acos(std::clamp(direction.DotWith(GetBarrel()), -1.0f, 1.0f)) < Cone &&
        distance < SafeRange * GetRange())
        weapons.Fire(ShotTarget(AimAhead(target, distance)), Weapon::Primary);
    else
        weapons.StopAll();
}

void Turret::Pose(N5tNode& model) {
    base.node = model.FindByName(MountNode);
    barrels.node = model.FindByName("VerticalRotation00");
    base.Apply(RotationZMatrix(azimuth.angle));
    weapons.BindToModel(&model);
    // Taken when the base has turned but the barrels haven't risen, so that rise holds the lift
    // alone. Binding resets the mounts and has to come before MoveMount.
    const N5mMatrix level = ComputeNodeWorldTransform(barrels.node);
    barrels.Apply(RotationZMatrix(elevation.angle));
    const N5mMatrix rise = Inverse(level) * ComputeNodeWorldTransform(barrels.node);
    for (int i = 0; i < weapons.Count(); ++i)
        if (weapons[i].kind == Weapon::Primary)
            weapons[i].MoveMount(rise);
}

void Turret::Unpose() {
    barrels.Restore();
    base.Restore();
}
