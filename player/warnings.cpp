/*
 * Runs the checks that Update makes on the player's ship in a frame and turns what they find into
 * spoken lines, pager texts and two tones. The checks look ahead by rays, by a short simulated
 * flight or by comparing the air and the place with limits. Timers and the list of attackers carry
 * over between frames, so that an alarm begins once and advice isn't repeated at once. Storms and
 * crushing pressure don't just warn: they explode the ship.
 */
#include "player/warnings.h"

#include "ai/ai_ship.h"
#include "engine/core/ini_cache.h"
#include "game/running_game.h"
#include "objects/location.h"
#include "objects/physics/body_frame.h"
#include "objects/physics/collidable.h"
#include "objects/storms.h"
#include "player/ship_tarn.h"
#include "ships/ship_docking.h"
#include "weaponry/rockets.h"
#include "weaponry/weapons.h"

#include <algorithm>
#include <cmath>

void Warnings::Load(std::string_view shipFile) {
    IniGetFloat(limits.dangerTemperature, shipFile, "CABIN", "DangerTemperature");
    IniGetFloat(limits.dangerDensity, shipFile, "CABIN", "DangerDensity");
    IniGetFloat(limits.maxDensity, shipFile, "CABIN", "MaxDensity");
    lockTone.Load();
    attackTone.Load();
}

// As long as its navigation works, the ship puts it out by itself.
static void WatchFire(const ShipTarn& ship) {
    // The test is used here and also handed on with the text and the voice. Its capture refers to
    // the ship itself, not to this function's parameter, so it outlives the call.
    const auto burns = [&ship] { return !ship.IsSystemWorking(NavigationSystem) && ship.HasBurningFire(); };
    if (!burns() || !ship.CanSay(OnBoardComputer::BortSystemDamages))
        return;
    ship.ShowOnPager("pager_fire", burns);
    ship.Say(OnBoardComputer::BortSystemDamages, burns);
}

void Warnings::Update(float time) {
    WatchFire(ship);
    WatchNeighbours();
    WatchCrash(time);
    WatchSupplies();
    SoundLock(time);
    SoundAttack(time);
    WatchPoles(); // last: what may destroy the ship silences the others
    WatchPressure();
}

// Attackers and timers stay as they are, so the next Update goes on from them.
void Warnings::Silence() {
    for (Buzzer* tone : {&lockTone, &attackTone}) {
        tone->SetPause(Buzzer::Silent);
        tone->Update(0);
    }
}

// ---- Attackers

void Warnings::AddAttacker(LiveObject& attacker) {
    if (!IsAttacker(attacker))
        attackers.emplace_back(&attacker);
}

void Warnings::RemoveAttacker(const LiveObject& attacker) {
    // Does nothing for an object that isn't in the list.
    std::erase_if(attackers, [&](const LiveObjectPointer& known) { return known == &attacker; });
}

bool Warnings::IsAttacker(const LiveObject& object) const {
    return std::ranges::any_of(attackers, [&](const LiveObjectPointer& known) { return known == &object; });
}

bool Warnings::HasAttackers() const {
    // A pointer whose object is gone stays in the list until the next SoundAttack, so null is
    // tested before looking at the object.
    return std::ranges::any_of(
        attackers, [](const LiveObjectPointer& known) { return !known.IsNull() && !known->IsExploded(); });
}

// Hidden in the first half of the tone: at a played part of 0.3 the marks are gone, at 0.7 they
// are back.
bool Warnings::HidesAttackers() const { return attackTone.IsHeard() && attackTone.GetPlayedPart() < 0.5f; }

// An attack after a calm time is an alarm.
void Warnings::SoundAttack(float time) {
    // Must come first: a list with nothing but vanished attackers would otherwise still count as
    // an attack.
    std::erase_if(attackers, [](const LiveObjectPointer& attacker) { return attacker.IsNull(); });
    alarm = std::max(alarm - time, 0.0f);
    calm += time;
    // calm is reset in each frame with attackers, so the alarm starts only in the first one. If
    // they return after 12 seconds there is no new alarm, after 21 there is. As calm starts at its
    // limit, the very first attack is an alarm too.
    if (!attackers.empty() && std::exchange(calm, 0.0f) > Calm)
        alarm = AlarmLength;
    // The exchange stands on the left so that the flag is cleared even while the tone is
    // suppressed. The tone goes on only if OnAimedAt is called again before the next frame.
    const bool isHeard = std::exchange(aimedAt, false) && !ship.app.innerObject; // else he walks about
    attackTone.SetPause(isHeard ? Buzzer::Endless : Buzzer::Silent);
    attackTone.Update(time);
}

bool Warnings::IsAlarmed() const { return ship.HasGuidedMissiles() || alarm > 0; }

// ---- Others who fly the same way

void Warnings::WatchNeighbours() {
    const bool sayBehind = ship.CanSay(OnBoardComputer::BackwardSemisphereAttack),
               sayClose = ship.CanSay(OnBoardComputer::DangerClose);
    if (ship.app.IsCutScene() || (!sayBehind && !sayClose))
        return;
    constexpr float near = 500, close = 50; // metres
    for (std::uint32_t i = 0; i < AllCollection<DynamicShip>::Array.Count(); ++i) {
        const DynamicShip& other = *AllCollection<DynamicShip>::Array[i];
        if (&other == &ship || !other.GetDescription())
            continue;
        // The difference is taken in doubles and only then narrowed, which keeps metres exact far
        // from the origin. In the ship's frame a negative z lies behind.
        const N5mVector way =
            ToBody(ship.GetOrientation(), (other.GetPosition() - ship.GetPosition()).ToFloat());
        // The cosine between the two noses: above 0.5 they differ by less than 60 degrees. At 45
        // degrees it is 0.71 and the other counts, at 90 it is 0 and he is passed over.
        const float course =
            ToBody(ship.GetOrientation(), ToWorld(other.GetOrientation(), N5mVector{0, 0, 1})).z;
        if (way.Length() >= near || course <= 0.5f)
            continue;
        if (way.z < 0 && IsAttacker(other) && other.GetDescription()->Hostility == Enemy)
            ship.Say(OnBoardComputer::BackwardSemisphereAttack);
        // Two ships without a group have equal values too, so NoGroup must be excluded or they
        // would count as companions.
        const bool together = ship.GetPhysicalGroup() != PhysicalObject::NoGroup &&
                              ship.GetPhysicalGroup() == other.GetPhysicalGroup();
        if (way.Length() < close && !together)
            ship.Say(OnBoardComputer::DangerClose);
    }
}

// ---- Places

Warnings::Storm Warnings::FindStorm() const {
    constexpr double near = 5, warningHeight = 180; // degrees, and kilometres
    const TarnLocation* const place = ship.app.starSystem.get();
    if (!place)
        return Storm::Far;
    const TVector<double> position = ship.GetPosition();
    // The position is in metres from the centre, the radius in kilometres: 6,500,000 metres over a
    // radius of 6400 give a height of 100.
    const double height = position.Length() * 0.001 - place->Radius();
    if (height < StormHeight && HasStormsBelow(*place, position))
        return Storm::Here;
    return height < warningHeight && HasStormsBelow(*place, position, near) ? Storm::Near : Storm::Far;
}

void Warnings::WatchPoles() {
    const Storm storm = FindStorm();
    if (storm == Storm::Here)
        return ship.Explode();
    if (storm == Storm::Far || !ship.CanSay(OnBoardComputer::DangerPole))
        return;
    ship.ShowDanger("pager_pole_danger");
    // Asks anew instead of keeping the storm found above, which holds for this frame only.
    ship.Say(OnBoardComputer::DangerPole, [this] { return FindStorm() != Storm::Far; });
}

bool Warnings::HitsSomethingWithin(float distance) const {
    // The rays follow the velocity, not the nose, and start at every collision point, since a ray
    // from the centre would miss a rock that only a wing touches. Other ships aren't among the
    // kinds asked for.
    const TVector<double> way = Widen(WithLength(ship.GetVelocity(), distance));
    return std::ranges::any_of(ship.GetCollisionPoints(), [&](const N5mVector& point) {
        const TVector<double> here = ship.GetPosition() + Widen(ToWorld(ship.GetOrientation(), point));
        RayHit hit;
        return Collidable::RayCastAll(here, here + way, hit, &ship,
                                      CollidesAsAsteroids | CollidesAsFreeObject);
    });
}

bool Warnings::IsCrashNear() const {
    constexpr float near = 10, slow = 30; // seconds; metres per second: nobody dies of that
    // At 100 metres per second it looks 1000 metres ahead. Sinking at 40 with 350 metres left is
    // near, as 400 would be covered in that time.
    return ship.GetSpeed() > slow &&
           (HitsSomethingWithin(ship.GetSpeed() * near) ||
            (ship.HasWeight() && GetSinkingSpeed() > slow && GetSinkingSpeed() * near >= ship.altitude));
}

bool Warnings::IsInOwnBlast() const {
    // The cast gives null for no launcher and for other weapons, so the answer is false for both.
    const auto* const launcher = dynamic_cast<const Torpedo*>(ship.triggers.GetLauncher());
    const dmWeaponInfo* const type = launcher ? launcher->GetInfo() : nullptr;
    if (!type || launcher->GetAmmo() <= 0 || !ship.MayFire() || ship.HasCollidable() ||
        ship.GetDocking().HoldsShip())
        return false;
    constexpr float unpowered = 1; // second, until its engine is lit
    const float its = launcher->GetShotSpeed(), own = ship.GetSpeed();
    // The torpedo flies at both speeds together but gains only its own on the ship that follows.
    // With a radius of 300, a ship at 100 and a shot speed of 400, a lead of 400 metres takes one
    // second, in which it covers 500.
    const float reach = (type->AreaDamageMaxRadius + own * unpowered) * (its + own) / its;
    const N5mVector ahead = ToWorld(ship.GetOrientation(), {0, 0, reach});
    constexpr CollisionKinds solid = ~(CollidesAsShip | CollidesAsMeteor);
    RayHit hit;
    return Collidable::RayCastAll(ship.GetPosition(), ship.GetPosition() + Widen(ahead), hit, &ship, solid);
}

N5mVector Warnings::GetStick() const {
    const auto press = [this](int channel) { return ship.GetEngine(channel).request ? 1.0f : 0.0f; };
    // Keys are added to the stick: opposite keys cancel each other, and the sum isn't clamped.
    return ship.GetSteeringInput() +
           N5mVector{press(YawRight) - press(YawLeft), press(PitchDown) - press(PitchUp), 0};
}

void Warnings::WatchStick(float time) {
    constexpr float trembling = 0.05f;
    sinceSteered += time;
    const N5mVector now = GetStick();
    // Compared with the last position kept, not with the last frame, so a slow movement adds up:
    // at 0.02 a frame the third one counts.
    if ((now - stick).Length() < trembling)
        return;
    stick = now;
    sinceSteered = 0;
}

void Warnings::WatchCrash(float time) {
    sinceCrash += time;
    // Before the returns below, so that the time since steering stays right while no advice is
    // given.
    WatchStick(time);
    if (ship.GetAI().GetTaskCount() > 0 || ship.app.IsCutScene() || sinceCrash < CrashPause)
        return;
    const char* const rocks = FindRocksAhead();
    // Rocks take precedence; the ground is examined only without them.
    const char* const advice = rocks ? rocks : FindGroundAhead();
    if (!advice)
        return;
    sinceCrash = 0;
    ship.ShowDanger(advice);
    ship.Say(OnBoardComputer::Danger);
}

// He sees rocks too late when he is fast, and against the dark sky those that the sun lights from behind; and
// whoever shoots at a cruiser looks at her turrets. What he is told ends his flight before the first one:
// there are others beside his way, but none where he comes from. Whoever does it already needs no time to
// read, and hears nothing more as long as it is enough.
const char* Warnings::FindRocksAhead() const {
    constexpr float reading = 3.5f, quickReading = 3; // seconds before he does what he has read
    constexpr float slow = 95;                        // metres per second
    const float speed = ship.GetSpeed();
    if (speed < slow)
        return nullptr;
    // Three ways to stop outside arcade: drifting without the velocity filter, turning back at low
    // speed, or braking by engine. The first two exclude each other.
    const bool isArcade = ship.GetPhysicsMode() == PhysicsMode::Arcade, isOrbital = RunsOrbitalDrive(),
               drifts = !isArcade && !(ship.GetPhysicsFlags() & FilterVelocity),
               turnsBack = !isArcade && !drifts && !isOrbital && speed < DynamicShip::SlowestOrbitalSpeed;
    // In the ship's frame a negative z means that it flies tail first.
    const bool looksBack = ToBody(ship.GetOrientation(), ship.GetVelocity()).z < 0;
    if (looksBack && (turnsBack || isOrbital || ship.GetEngine(FwdOrbital).request))
        return nullptr; // nothing brakes better
    // Whoever brakes already gets no reading time below, so he is warned only if the bare stopping
    // distance is blocked.
    const bool brakes =
        !drifts && !turnsBack && ship.GetEngine(isArcade && !isOrbital ? RevPlanetary : RevOrbital).request;
    const float margin = drifts ? 1.5f : 1; // braking pushes him aside, towards other rocks
    // Turning back at 200 metres per second looks 700 metres ahead plus the turning distance. A
    // drifting ship that needs 1000 metres to stop, reading included, looks 1500 ahead.
    if (!HitsSomethingWithin(turnsBack ? speed * reading + ship.GetTurningDistance()
                                       : ship.GetStoppingDistance(brakes ? 0 : reading) * margin))
        return nullptr;
    // Half a second less than above, so the milder advice has a short window before this one.
    // While he brakes both distances are equal, and it is late at once.
    const bool isLate =
        (!isArcade || isOrbital) && HitsSomethingWithin(ship.GetStoppingDistance(brakes ? 0 : quickReading));
    // The order matters: by the third case, being late is left only for arcade flight with the
    // orbital drive.
    return turnsBack                         ? "pager_rocks_ahead_back"
           : drifts || (isLate && !isArcade) ? "pager_rocks_ahead_thrust"
           : isLate                          ? "pager_rocks_ahead_late"
           : isOrbital                       ? "pager_rocks_ahead_fast"
                                             : "pager_rocks_ahead";
}

// Brakes don't save him there: he would fall. Whoever moves his stick looks where he flies, and would hear of
// each hill that he flies over.
const char* Warnings::FindGroundAhead() const {
    constexpr float reading = 3.5f, quickReading = 1.5f; // seconds until he pulls
    constexpr float obeying = 0.7f;                      // until the ship turns
    constexpr float idle = 0.1f;                         // of the throttle: with less it falls
    const bool pullsUp = GetStick().y < -0.5f;
    // Together with obeying this gives 4.2 seconds, or 2.2 if he has just moved his stick; when he
    // already pulls up, the delay is 0.
    const float pulls = sinceSteered < Watchful ? quickReading : reading;
    if (!ship.HasWeight() || !ship.nearSurface || ship.HasCollidable() || ship.GetDocking().HoldsShip() ||
        !HitsGround(pullsUp ? 0 : pulls + obeying))
        return nullptr;
    const bool falls = !RunsOrbitalDrive() && ship.GetEngine(FwdPlanetary).GetThrustFraction() < idle;
    return falls ? "pager_ground_ahead_falling" : "pager_ground_ahead";
}

// Flies the path ahead in steps: straight on until the delay is over, then pulling up at the
// ship's turning speed, with the height over the surface measured after each step.
bool Warnings::HitsGround(float delay) const {
    constexpr float step = 0.25f, near = 20, hard = 30; // seconds, metres, metres per second: less is a bump
    constexpr float steep = 0.35f;                      // radians: hills are hardly steeper
    const N5mVector up = ship.GetLocalUp();
    const float speed = ship.GetSpeed();
    if (speed < hard)
        return false;
    // The sine of the climb angle: sinking at 50 with a speed of 100 gives -0.5. Rounding could
    // leave the range of asin, hence the clamp.
    const float rise = std::clamp(ship.GetVelocity().DotWith(up) / speed, -1.0f, 1.0f);
    const N5mVector level = ship.GetVelocity() - up * (rise * speed),
                    top = ToWorld(ship.GetOrientation(), {0, 1, 0});
    // In a nearly vertical flight there is no level direction, so the ship's top tells where it
    // will pull out.
    const N5mVector ahead = WithLength(level.Length() > 1 ? level : top - up * top.DotWith(up), 1);
    const float turn = ship.GetTurningSpeed() * step;
    TVector<double> place = ship.GetPosition();
    float height = ship.altitude, climb = std::asin(rise);
    // Ends once the path climbs more steeply than hills do. From -0.52 radians with 0.1 a step,
    // that takes nine steps after the delay.
    for (float time = 0; climb < steep; time += step) {
        if (time >= delay)
            climb += turn;
        place += Widen((ahead * std::cos(climb) + up * std::sin(climb)) * (ship.GetSpeedAfter(time) * step));
        const float before = std::exchange(height, ship.app.starSystem->SurfaceDistance(place, nullptr));
        // Close to the ground and losing more than 7.5 metres in a step: from 25 to 15 is a crash,
        // from 18 to 14 a bump. Rising ground counts like sinking.
        if (height < near && before - height > hard * step)
            return true;
    }
    return false;
}

float Warnings::GetPressure() const {
    const FlightEnvironment& space = ship.GetEnvironment();
    const float reference = space.dragCoefficients.Length();
    // Without drag coefficients there is nothing to compare with, and the pressure is 0.
    return reference > 0 ? space.airResistance.Length() / reference : 0;
}

bool Warnings::IsHot() const {
    return ship.GetAtmosphereHeat() > limits.dangerTemperature || GetPressure() > limits.dangerDensity;
}

// Whoever sinks into one is stopped by nothing else.
bool Warnings::IsDeepInGiant() const {
    const TarnLocation* const place = ship.app.starSystem.get();
    const auto* const planet = dynamic_cast<const dmPlanet*>(place ? place->GetDescription() : nullptr);
    // Half the limit leaves time to climb: with the default of 1.2 the warning starts at 0.6.
    return planet && planet->Type == dmPlanet::Gigant && GetPressure() >= limits.maxDensity / 2;
}

void Warnings::WatchPressure() {
    // Holds in any air, whereas the warning below is for giants.
    if (GetPressure() > limits.maxDensity)
        return ship.Explode();
    if (!IsDeepInGiant() || !ship.CanSay(OnBoardComputer::LoweringNotRecomended))
        return;
    // The orbital drive makes him so fast in this air that he burns.
    ship.ShowDanger(RunsOrbitalDrive() ? "pager_pressure_danger_fast" : "pager_pressure_danger");
    ship.Say(OnBoardComputer::LoweringNotRecomended, [this] { return IsDeepInGiant(); });
}

// Negative while climbing, so comparisons with a least speed fail then.
float Warnings::GetSinkingSpeed() const { return -ship.GetVelocity().DotWith(ship.GetLocalUp()); }

// Asks what the engine does, not what is requested, so it stays true while the drive runs down.
bool Warnings::RunsOrbitalDrive() const { return ship.GetEngine(FwdOrbital).current > 1; }

void Warnings::WatchSupplies() {
    const auto isEmpty = [this] { return ship.GetFuel() < 0.00001f; };
    const auto isChased = [this] { return ship.HasGuidedMissiles(); };
    if (isEmpty())
        ship.Say(OnBoardComputer::FuelEmpty, isEmpty);
    if (isChased())
        ship.Say(OnBoardComputer::Rocket, isChased);
}

// ---- The player's own missile: faster and faster, then for a moment without a pause

void Warnings::SoundLock(float time) {
    const Weapon* const launcher = ship.triggers.GetGuidedLauncher();
    // Without a lock in progress everything is missing, which the first case below turns into
    // silence.
    const float missing = launcher && launcher->IsLocking() ? 1 - launcher->GetLockProgress() : 1;
    constexpr float complete = 0.00001f, completeTime = 2;
    if (missing >= 1) {
        locking = false;
        lockTone.SetPause(Buzzer::Silent);
    } else if (missing >= complete) {
        locking = true;
        // The pause shrinks with what is missing: 0.35 at half, 0.07 at a tenth.
        lockTone.SetPause(missing * 0.7f);
    } else {
        // The two seconds start only in the first complete frame after an incomplete one, then run
        // down. OnLockReleased ends them early.
        lockedTime = std::exchange(locking, false) ? completeTime : std::max(lockedTime - time, 0.0f);
        lockTone.SetPause(lockedTime > 0 ? Buzzer::Endless : Buzzer::Silent);
    }
    lockTone.Update(time);
}
