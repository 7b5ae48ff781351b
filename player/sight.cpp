/*
 * Turns mouse movement into a cursor and the cursor into steering, and works out where the weapons
 * aim. Once a frame Aim finds the post from which the player fights and casts a ray ahead for the
 * far target; the predicted place of an enemy near the cursor may then replace it as the weapons'
 * target. The enemy held and its place last from one frame to the next, which steadies the choice
 * and lets its speed be measured. A hudMode of 0 lets the sight follow the cursor; otherwise it
 * stays in the middle.
 */
#include "player/sight.h"

#include "engine/core/ini_cache.h"
#include "game/input/mouse_settings.h"
#include "game/profile.h"
#include "game/running_game.h"
#include "objects/multitarget_object.h"
#include "objects/physics/body_frame.h"
#include "objects/physics/physical_object.h"
#include "player/gun_post.h"
#include "player/ship_tarn.h"
#include "ships/cannon.h"
#include "stations/port.h"
#include "stations/weapon_tower.h"
#include "weaponry/weapons.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr float Farthest = 15000; // metres: without anything ahead
// Per cent of the screen from the middle: the limit of the cursor's circle, and the input at which
// ShapeSteering reaches full strength.
constexpr float MostLead = 50;

// What stands on the ground has its position there: from low, a shot at that would meet the ground before it.
TVector<double> FindMiddle(const LiveObject& object) {
    TVector<double> middle = object.GetPosition();
    double radius = 0;
    if (const auto* body = dynamic_cast<const Collidable*>(&object))
        body->GetBounds(middle, radius);
    return middle;
}

} // namespace

// Solves |way + velocity * t| = shotSpeed * t for the time t. With way 400 ahead, velocity 30
// sideways and shots at 50, a is 1600, b 0 and c 160000: t is 10, and the place is 400 ahead and
// 300 aside, 500 away, just as far as the shot flies.
bool PredictHit(const N5mVector& way, const N5mVector& velocity, float shotSpeed, N5mVector& place) {
    const double speed = std::max(shotSpeed, 0.000001f);
    const double a = speed * speed - velocity.LengthSquared(), b = velocity.DotWith(way),
                 c = way.LengthSquared();
    double time;
    if (std::abs(a) < 0.000001) { // as fast as the shot: it must come closer by itself
        if (b >= 0)
            return false;
        time = -c / (2 * b);
    } else {
        const double root = b * b + a * c;
        if (root < 0)
            return false;
        // If the target is faster than the shot, a is negative: when it approaches, this root is
        // the earlier of two meetings; when it draws away, time comes out negative and is refused
        // below.
        time = (b + std::sqrt(root)) / a;
    }
    if (!(time >= 0))
        return false;
    place = way + velocity * static_cast<float>(time);
    return true;
}

float FadeLead(float lead, bool isInReach, float time) {
    // The power makes the fade independent of the frame rate: 30% of the way is left after each
    // 0.07 seconds, so a lead of 0 in reach becomes 0.7, then 0.91.
    const float kept = std::pow(0.3f, time / 0.07f), wanted = isInReach ? 1.0f : 0.0f;
    return wanted + (lead - wanted) * kept;
}

bool IsFighter(const LiveObject& object) {
    const dmLocationObject* const record = object.GetDescription();
    return record && (record->kind == ObjectKind::Ship || record->kind == ObjectKind::GroundMateriel ||
                      record->kind == ObjectKind::SpaceMine || dynamic_cast<const WeaponTower*>(&object));
}

void Sight::Load() {
    const std::string& file = ship.app.settingsPath;
    // Keys ending in New serve the sight that stays in the middle, those ending in Old the one
    // that moves.
    IniGetFloat(radii.usual, file, "SETTINGS", "autoSightRadiusNew");
    IniGetFloat(radii.whileItMoves, file, "SETTINGS", "autoSightRadiusOld");
    IniGetFloat(radii.held, file, "SETTINGS", "bigAutoSightRadius");
    IniGetFloat(radii.sight, file, "SETTINGS", "smallSightRadiusVerNew");
    IniGetFloat(radii.sightWhileItMoves, file, "SETTINGS", "smallSightRadiusVerOld");
    IniGetFloat(radii.mouse, file, "SETTINGS", "mouseSightRadius");
}

// ---- The cursor

void Sight::Move(const N5mVector& by) {
    cursor += by;
    cursor.x = std::clamp(cursor.x, 0.0f, 99.0f);
    cursor.y = std::clamp(cursor.y, 0.0f, 99.0f);
    if (mouseSettings.hudMode != 0)
        return;
    // Keeps the cursor in a circle: 90 and 90 lie 56.6 from the middle, so both become about 85.4.
    const N5mVector lead = cursor - N5mVector{50, 50, 0};
    if (lead.Length() > MostLead)
        cursor = N5mVector{50, 50, 0} + WithLength(lead, MostLead);
}

float ShapeSteering(float input, float zone, float power, float strength) {
    // Steering grows from 0 at the zone's edge, without a jump. With zone 10, power 2 and strength
    // 1, an input of -27.5 gives 22.5 / 45 = 0.5, squared 0.25, and copysign makes it -0.25.
    const float part = std::max(std::abs(input) - zone / 2, 0.0f) / (MostLead - zone / 2);
    return std::copysign(std::pow(part, power) * strength, input);
}

N5mVector Sight::GetSteering() const {
    const auto shape = [](float lead) {
        return ShapeSteering(lead, mouseSettings.safeZone, mouseSettings.powerCoeff,
                             mouseSettings.rotatePower);
    };
    return {shape(cursor.x - 50), shape(cursor.y - 50), 0};
}

N5mVector Sight::GetScreenPlace() const {
    if (mouseSettings.hudMode != 0)
        return {50, 50, 0};
    constexpr float part = 0.2f;
    // The sight goes a fifth of the cursor's way. 4 / 3 makes equal steps look equal on a 4:3
    // screen: a cursor at 80 and 80 puts it at 56 and 58.
    return {50 + (cursor.x - 50) * part, 50 + (cursor.y - 50) * part * 4 / 3, 0};
}

float Sight::GetWidth() const {
    return (mouseSettings.hudMode != 0 ? radii.sight : radii.sightWhileItMoves) * 0.02f;
}

// ---- The aim

ScreenView::Place Sight::Post::Project(const TVector<double>& position) const {
    // Subtracts while still in doubles, since floats would lose precision far from the location's
    // origin.
    return view.Project(ToBody(ship->GetOrientation(), (position - ship->GetPosition()).ToFloat()));
}

Sight::Post Sight::FindPost() const {
    const ScreenView view = ship.GetScreenView();
    if (const GunPost* tower = FindGunPost(ship.app.innerObject))
        return {&ship, view, tower->GetPlace(), {}, tower->GetPort(), tower->GetGun(), false};
    Post post{&ship, view, ship.GetPosition(), ship.GetVelocity(), &ship, ship.triggers.GetGun()};
    if (const Ship::Cannon* const turret = ship.GetMannedCannon()) {
        post.place += Widen(ToWorld(ship.GetOrientation(), turret->GetAimPoint()));
        post.isHelm = false;
    }
    return post;
}

void Sight::Aim(float time) {
    hitTime = std::max(hitTime - time, 0.0f);
    const Post post = FindPost();
    AimAhead(post);
    // The fallback, which AimAtEnemy overwrites only if it finds someone; so it must come after
    // AimAhead and before that.
    target = farTarget;
    fall = FindFall();
    if (post.weapon && !ship.views.ShowsFilm())
        AimAtEnemy(post, time);
    else
        held = nullptr;
    constexpr float speed = 2; // radians per second
    const bool hasTarget = onTarget || !held.IsNull();
    turn = hasTarget ? std::fmod(turn + speed * time, 2 * std::numbers::pi_v<float>) : 0;
}

std::optional<TVector<double>> Sight::FindFall() const {
    Weapons& weapons = ship.GetWeapons();
    for (int i = 0; i < weapons.Count() && ship.observerType == ShipTarn::FromShip; ++i)
        if (weapons[i].kind == Weapon::Secondary && weapons[i].IsActivated())
            return weapons[i].FindFall();
    return {};
}

// At the helm, as far as the first launcher reaches. Bombs and decoys have no range.
static float FindReach(const Sight::Post& post) {
    const Weapons& weapons = post.ship->GetWeapons();
    for (int i = 0; i < weapons.Count() && post.isHelm; ++i)
        if (weapons[i].kind == Weapon::Secondary && weapons[i].GetRange() > 0)
            return weapons[i].GetRange();
    // With a reach of 0 nothing ahead counts as on target.
    return post.weapon ? post.weapon->GetRange() : 0;
}

void Sight::AimAhead(const Post& post) {
    const N5mVector place = GetScreenPlace();
    const bool straightOn = (SteersByJoystick(ship.app) && post.isHelm) || ship.views.ShowsFilm();
    const N5mVector ray =
        straightOn ? N5mVector{0, 0, 1} : post.view.GetRay(place.x * 0.01f, place.y * 0.01f);
    const TVector<double> to = post.place + Widen(ToWorld(ship.GetOrientation(), ray) * Farthest);
    RayHit hit;
    const bool met = Collidable::RayCastAll(post.place, to, hit, post.own, AllCollisionKinds);
    farTarget = ShotTarget(met ? hit.point : to);
    onTarget = met && (hit.point - post.place).Length() < FindReach(post);
}

void Sight::AimAtEnemy(const Post& post, float time) {
    const Weapon& weapon = *post.weapon;
    const TVector<double> from = post.place;
    const N5mVector besideShip = (from - ship.GetPosition()).ToFloat();
    const float radius = mouseSettings.hudMode != 0 ? radii.usual : radii.whileItMoves;
    LiveObject* const before = held;
    held = nullptr;
    N5mVector aim;
    float nearest = 0;
    const auto consider = [&](LiveObject& object, const TVector<double>& at, const N5mVector& velocity) {
        const N5mVector way = (at - from).ToFloat();
        N5mVector lead = way; // of beams, which meet at once
        if (way.Length() > weapon.GetRange() ||
            (weapon.GetShotSpeed() > 0 &&
             !PredictHit(way, velocity - post.velocity, weapon.GetShotSpeed(), lead)))
            return;
        const ScreenView::Place place = post.view.Project(ToBody(ship.GetOrientation(), besideShip + lead));
        // Measures from the cursor to the lead, not to the enemy itself. A lead at 58 and 58 with
        // the cursor in the middle is hypot(8, 6) = 10 away: too far for a new enemy at the
        // default radii, but near enough to keep the one held before, so the aim doesn't flicker
        // at the edge.
        const float away = std::hypot(place.x * 100 - cursor.x, (place.y * 100 - cursor.y) * 0.75f);
        if (place.depth <= 0 || away >= (&object == before ? radii.held : radius) ||
            (!held.IsNull() && away >= nearest))
            return;
        held = &object;
        heldPlace = at;
        aim = lead;
        nearest = away;
    };
    // What drives or flies without the solver has no velocity that one could ask for.
    const TVector<double> placeBefore = heldPlace;
    const auto measure = [&](const LiveObject& object, const TVector<double>& at) {
        // An enemy not held in the last frame counts as standing still; without time passed there
        // is nothing to divide by.
        return &object == before && time > 0 ? ((at - placeBefore) * (1. / time)).ToFloat() : N5mVector();
    };
    for (std::uint32_t i = 0; i < AllCollection<LiveObject>::Array.Count(); ++i) {
        LiveObject& object = *AllCollection<LiveObject>::Array[i];
        if (!ship.IsEnemy(object) || !object.IsInScene())
            continue;
        if (object.GetDescription()->kind == ObjectKind::Station)
            ForEachPart(object, [&](int, const MultitargetObject::TargetPoint& part) {
                if (!part.destroyed)
                    consider(object, part.position, {});
            });
        else if (const auto* body = dynamic_cast<const PhysicalObject*>(&object))
            consider(object, object.GetPosition(), body->GetVelocity());
        else if (IsFighter(object))
            consider(object, FindMiddle(object), measure(object, FindMiddle(object)));
    }
    if (held.IsNull())
        return;
    target = ShotTarget(from + Widen(aim));
}
