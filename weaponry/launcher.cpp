/*
 * Launches missiles, moves them, finds what they hit, and explodes and draws them. Fire and Update
 * lead to Launch, which builds a Missile and puts it into the list; derived classes give it its
 * flight through Begin and Fly. Each frame MoveMissiles flies them all, looks for hits along the
 * way since the last look, and hands those that end to Explode. Requests to detonate only mark a
 * missile, which then goes in the next update. Its smoke moves to oldTrails and fades there.
 * Others can shoot a missile only through its proxy, and indices into the list hold only until a
 * missile leaves it.
 */
#include "weaponry/launcher.h"

#include "effects/effect_scene.h"
#include "effects/mega_explosion.h"
#include "engine/core/random.h"
#include "engine/render/resource_cache.h"
#include "engine/script/vm.h"
#include "objects/flight/dynamic_ship.h"
#include "objects/game_scene.h"
#include "objects/location.h"
#include "objects/object_value.h"
#include "weaponry/flying_frame.h"
#include "weaponry/splash.h"
#include "weaponry/weapons.h"

#include <algorithm>

void Launcher::Load(ShipWeapon& slot, const dmWeaponInfo& type, bool withSound) {
    Weapon::Load(slot, type, withSound);
    pack.Load(type);
    range = type.MaxLength;
    speed = type.Speed;
    canBeShot = type.Collidable;
    smoke = LoadEffectTexture(type.TextureName.CharPtr());
    // Held until the destructor releases it.
    if (!type.Model.IsEmpty())
        body = ResourceCache::Instance().AcquireModel(type.Model.CharPtr());
    if (withSound)
        LoadSounds(type);
}

void Launcher::LoadSounds(const dmWeaponInfo& type) {
    launchSounds.Load(GetOwner(), type.Sound, launchesHeard, {300, 3000});
    flightSounds.Load(GetOwner(), type.Sound2, true);
}

Launcher::~Launcher() {
    if (body)
        ResourceCache::Instance().ReleaseModel(body);
}

TVector<double> Launcher::GetMuzzle() const {
    return GetOwner().GetPosition() + Widen(ToWorld(GetOwner().GetOrientation(), GetMuzzlePoint()));
}

void Launcher::TellScripts(const char* type) const {
    const N5cHandle event = MakeEvent(type);
    event.Member("owner").Set(MakeObjectValue(GetOwner().GetDescription()));
    N5cVM::Instance()->PostEvent(event);
}

// ---- Firing

bool Launcher::Refuses(Refusal reason) {
    // The reason can be read through GetRefusal as long as the state is Refused.
    if (reason == Refusal::None)
        return false;
    refusal = reason;
    SetStateFor(Refused, 0.6f);
    return true;
}

bool Launcher::Fire(const ShotTarget& target) {
    if (!Weapon::Fire(target))
        return false;
    if (GetAmmo() <= 0) {
        ComplainEmpty(Empty);
        return false;
    }
    // Set before FindRefusal, which judges what is aimed at. Update launches at the same aim while
    // the trigger stays held.
    aim = ChooseTarget(target);
    // Refused, yet true is returned; the trigger isn't set by this call.
    if (Refuses(FindRefusal()))
        return true;
    trigger = true;
    if (pack.IsReady())
        Launch();
    return true;
}

// Skips the choice of a target, the refusals and the wait for the pack. Launch still keeps to the
// greatest number in flight.
void Launcher::FireRemote(const ShotTarget& target) {
    aim = target;
    Launch();
}

void Launcher::Launch() {
    // A remote launcher fires whatever its ammo says.
    if (GetAmmo() <= 0 && !IsRemote()) {
        return ComplainEmpty(Empty);
    }
    if (missiles.size() >= GetMost()) {
        Refuses(Refusal::TooMany);
        return;
    }
    pack.TakeShot();
    NotifyFired();

    Missile missile = MakeMissile();
    // By this number EndRocket finds it, and TellOfEnd reports it.
    missile.shot = shotCount;
    // Remembered from the launch, so that HasPeace ends only those fired at an enemy, not those
    // fired at a friend.
    missile.seeksEnemy = aim.object && GetOwner().Fights(*aim.object);
    // 0 to 2. Spreads the hit tests of many missiles over three frames.
    missile.phase = RandomNumber() % 3;
    if (smoke)
        missile.trail = std::make_unique<RocketTrace>(smoke);
    // PredictFall calls Begin as well, with a missile that has only what MakeMissile gave it and
    // is never launched.
    Begin(missile);
    if (canBeShot && ShowsAll())
        missile.proxy = std::make_unique<RocketProxy>(GetWeapons(), true);
    ShowToOthers(missile);
    launchSounds.Play(missile.place);
    missile.sound = flightSounds.Start(missile.place);
    // The local one is empty after this, so its proxy, place and sound are all set before.
    missiles.push_back(std::move(missile));

    OnFired(); // which counts it
    SetState(Reloading);
    SetStateFor(JustFired, 0.6f);
    // Read after OnFired has counted the shot, so the owner hears of it with the last one.
    if (GetAmmo() == 0 && !IsRemote())
        GetOwner().OnWeaponEmptied(*this);
    OnLaunched();
}

// Shared by Launch and PredictFall, so that a predicted bomb starts just as a real one does.
Launcher::Missile Launcher::MakeMissile() const {
    Missile missile;
    // The first hit test runs from lookedAt to place, so both have to begin at the muzzle.
    missile.place = missile.lookedAt = missile.start = GetMuzzle();
    missile.direction = ToWorld(GetOwner().GetOrientation(), GetMount().direction);
    if (const auto* carrier = dynamic_cast<const PhysicalObject*>(&GetOwner()))
        missile.drift = carrier->GetVelocity();
    missile.target = aim;
    return missile;
}

// In steps that are short while it is lit, and near the ground.
std::optional<TVector<double>> Launcher::PredictFall() {
    TarnLocation* const location = GetOwner().game.starSystem.get();
    constexpr float weightless = 0.01f;
    // Compared with the squared length: gravity weaker than 0.1 counts as none, and nothing would
    // fall.
    if (!location || location->Gravity(GetMuzzle()).LengthSquared() < weightless || GetAmmo() <= 0 ||
        FindRefusal() != Refusal::None)
        return {};
    constexpr float longest = 60, lit = 2; // seconds
    Missile missile = MakeMissile();
    Begin(missile);
    float height = location->SurfaceDistance(missile.place, nullptr);
    while (height > 0 && missile.age < longest && missile.travelled < range) {
        // After the first two seconds a height of 800 gives steps of 0.2, and anything below 200
        // the shortest, 0.05.
        const float step = std::clamp(height / 4000, 0.05f, missile.age < lit ? 0.1f : 0.5f);
        const TVector<double> before = missile.place;
        missile.age += step;
        Fly(missile, step);
        const TVector<double> way = missile.place - before;
        missile.travelled += static_cast<float>(way.Length());
        const float next = location->SurfaceDistance(missile.place, nullptr);
        // Finds the ground between the last two places: from 30 above to 10 below, it lies 30 / 40
        // or 0.75 of the step onwards.
        if (next <= 0)
            return before + way * static_cast<double>(height / (height - next));
        height = next;
    }
    // No ground was met within the longest time or the range, or it began below the surface.
    return {};
}

// ---- On their way

bool Launcher::LookForHit(Missile& missile, RayHit& hit) {
    auto* self = dynamic_cast<Collidable*>(&GetOwner());
    // The time since the last look, as the ray covers all the way flown since then and not just
    // this frame's.
    hit.duration = std::exchange(missile.unseen, 0.0f);
    if (GetWeapons().TestShotCollision(missile.lookedAt, missile.place, hit, self, missile.target.object,
                                       AllCollisionKinds)) {
        // Put back to where it hit, so that it explodes there and not beyond.
        missile.place = hit.point;
        GetWeapons().ApplyHit(*this, hit, missile.lookedAt, 1);
        return true;
    }
    // Explode reads the hit even when the missile ends by itself, so nothing may be left in it.
    hit = {};
    // Asked before lookedAt moves on, since it judges the way from there.
    const bool passed = HasPassedEnemy(missile);
    missile.lookedAt = missile.place;
    return passed;
}

void Launcher::TellOfEnd(const Missile& gone) {
    // For a remote launcher, only a missile whose proxy was hit is reported. Those with number 0
    // are never reported.
    const bool isCertain = !IsRemote() || (gone.proxy && gone.proxy->IsHit());
    if (gone.shot && isCertain && GetWeapons().events)
        GetWeapons().events->OnRocketGone(GetWeapons(), *this, gone.shot);
}

// It is out of the list before its splash hits others: what explodes there may ask for it.
void Launcher::Explode(std::size_t index, const RayHit& hit) {
    Missile gone = std::move(missiles[index]);
    // The last one fills the gap, which changes the order. The test keeps the last from being
    // moved onto itself.
    if (index + 1 < missiles.size())
        missiles[index] = std::move(missiles.back());
    missiles.pop_back();
    TellOfEnd(gone);
    OnGone(gone);
    if (gone.trail && gone.trail->CountSegments() > 0)
        oldTrails.push_back(std::move(gone.trail));
    // With nothing struck, the explosion drifts on with what the carrier gave the missile.
    MegaExplosion::Start(GetOwner().game, gone.place, GetExplosionSize(),
                         hit.collidable ? hit.surfaceVelocity : gone.drift, MegaExplosion::OfCharge);
    if (HasPeace(gone)) // it was ended without its charge
        return;
    // Its charge isn't live at first: a stray shot that meets it beside its carrier would end him.
    constexpr float safe = 2; // seconds
    // Shot down at 1.5 seconds it spares its carrier, at 2.5 it doesn't.
    const bool sparesCarrier = gone.proxy && gone.proxy->IsHit() && gone.age < safe;
    const auto* const carrier = dynamic_cast<const Collidable*>(&GetOwner());
    // The missile is still held here, so its proxy can be compared, and its own charge doesn't hit
    // it.
    SplashDamage(*this, gone.place, [&](const Collidable& near) {
        return &near == gone.proxy.get() || (sparesCarrier && &near == carrier) ||
               Spares(near, hit.collidable);
    });
}

// With whom it was fired at: then its owner ends it. Whoever shows a ship of another machine is told.
bool Launcher::HasPeace(const Missile& missile) const {
    // Asked twice: MoveMissiles ends the missile by it, and Explode then leaves out the splash.
    const LiveObject* const target = missile.target.object;
    return missile.seeksEnemy && target && target->IsWhole() && GetOwner().GetDescription() && !IsRemote() &&
           !GetOwner().Fights(*target);
}

void Launcher::MoveMissiles(float time) {
    for (std::size_t i = 0; i < missiles.size();) {
        Missile& missile = missiles[i];
        RayHit hit;
        // Marks and hits that came since the last update take effect here, before it flies on.
        if (missile.isOver || HasPeace(missile) || (missile.proxy && missile.proxy->IsHit())) {
            Explode(i, hit);
            // The index stays, because another missile may have taken this place. The reference to
            // the old one must not be used any more.
            continue;
        }
        missile.age += time;
        missile.unseen += time;
        missile.target.KeepPlace();
        const TVector<double> before = missile.place;
        const bool flies = Fly(missile, time);
        const N5mVector way = (missile.place - before).ToFloat();
        const float length = way.Length();
        missile.travelled += length;
        // Takes back what goes beyond the range: from 990 to 1030 with a range of 1000, 30 of the
        // last 40 metres. The test also keeps the length from being zero.
        if (const float beyond = missile.travelled - range; beyond > 0 && beyond < length)
            missile.place -= Widen(way * (beyond / length));
        // A frame without time keeps the last velocity instead of dividing by zero.
        if (time > 0)
            missile.velocity = way * (1 / time);
        const bool ends = !flies || missile.travelled > range;
        // One that ends looks in any case, or it would miss what it met since its last look. The
        // others look every third frame, by their phase.
        const bool looks = ends || LooksAlways(missile) ||
                           GetOwner().game.clock.ticks % 3 == static_cast<std::uint32_t>(missile.phase);
        if ((looks && LookForHit(missile, hit)) || ends) {
            Explode(i, hit);
            continue;
        }
        ShowToOthers(missile);
        FlightSounds::Move(missile.sound, missile.place);
        ++i;
    }
}

void Launcher::Update() {
    Weapon::Update();
    const float time = GetFrameTime();
    pack.Update(time);
    // Before any launch, so a new missile stays at the muzzle with age 0 until the next update. It
    // also goes on while the pack reloads.
    MoveMissiles(time);
    UpdateTrails(time);
    if (!pack.IsReady())
        return;
    if (!trigger) {
        pack.Rest();
        SetState(Idle);
    } else if (!Refuses(FindRefusal())) {
        // The refusal is asked for anew in each update, so a held trigger fires as soon as the
        // reason is gone.
        Launch();
    }
}

float Launcher::GetSmoke(const Missile& missile) const {
    constexpr float clear = 100; // metres from the carrier
    // Nothing for the first 100 metres, full from 200 on if it is fast enough: at 150 metres and a
    // speed of 300 it is 0.5.
    return std::clamp(std::min(missile.speed, missile.travelled - clear) * 0.01f, 0.0f, 1.0f);
}

void Launcher::UpdateTrails(float time) {
    for (const Missile& missile : missiles) {
        if (!missile.trail)
            continue;
        missile.trail->AddPoint(missile.place - Widen(missile.direction * smokeBehind), GetSmoke(missile));
        missile.trail->Update(time);
    }
    // These get no new points, they only age until their last segment is gone.
    for (const auto& trail : oldTrails)
        trail->Update(time);
    std::erase_if(oldTrails, [](const auto& trail) { return trail->CountSegments() == 0; });
}

// ---- As others see them

float Launcher::GetBodyRadius() const {
    constexpr float most = 2;
    // Also the size of what has no model.
    return body ? std::min(body->radius, most) : most;
}

void Launcher::ShowToOthers(Missile& missile) const {
    if (missile.proxy)
        missile.proxy->Follow(missile.place, missile.velocity, GetBodyRadius());
}

// Null for an index out of range, for a type that can't be shot, and for one that isn't selected
// when only the selected one is shown.
LiveObject* Launcher::GetRocket(int index) const {
    return index >= 0 && index < GetLiveRocketCount() ? missiles[static_cast<std::size_t>(index)].proxy.get()
                                                      : nullptr;
}

bool Launcher::GetRocketPose(int index, TVector<double>& position, float& radius) const {
    // Checked against all missiles, not just those that can be shot, so this answers for any in
    // flight.
    if (index < 0 || index >= static_cast<int>(missiles.size()))
        return false;
    position = missiles[static_cast<std::size_t>(index)].place;
    radius = GetBodyRadius();
    return true;
}

bool Launcher::GetRocketVelocity(int index, N5mVector& velocity) const {
    if (index < 0 || index >= GetLiveRocketCount())
        return false;
    velocity = missiles[static_cast<std::size_t>(index)].velocity;
    return true;
}

void Launcher::DetonateRocket(int index) {
    // Only marks it: the list stays as it is while a caller goes through it.
    if (index >= 0 && index < GetLiveRocketCount())
        missiles[static_cast<std::size_t>(index)].isOver = true;
}

// What began and ended during a pause isn't shown: all of it would explode at the muzzle afterwards.
void Launcher::EndRocket(std::uint32_t shot) {
    if (GetOwner().game.clock.StandsStill())
        std::erase_if(missiles, [&](const Missile& each) { return each.shot == shot && each.age == 0; });
    // Adds to an earlier mark and never takes one away.
    for (Missile& missile : missiles)
        missile.isOver |= missile.shot == shot;
}

// Points into the list, so it holds only until a missile is added or removed.
const Launcher::Missile* Launcher::FindSelected() const {
    const auto found = std::ranges::find(missiles, true, &Missile::isSelected);
    return found != missiles.end() ? &*found : nullptr;
}

LiveObject* Launcher::SelectRocket(int index, bool select) {
    Missile* selected = nullptr;
    for (std::size_t i = 0; i < missiles.size(); ++i) {
        Missile& missile = missiles[i];
        // At most one stays selected. An index out of range, or select being false, clears them
        // all.
        missile.isSelected = select && static_cast<int>(i) == index;
        if (missile.isSelected)
            selected = &missile;
        else if (!ShowsAll())
            missile.proxy.reset();
    }
    if (!selected)
        return nullptr;
    // Made on demand, while the loop above has dropped the proxies of the others. The missile owns
    // it, so the returned pointer ends with it.
    if (!ShowsAll() && !selected->proxy)
        selected->proxy = std::make_unique<RocketProxy>(GetWeapons(), false);
    ShowToOthers(*selected);
    return selected->proxy.get();
}

bool Launcher::GetSelectedRocketPose(TVector<double>& position, float& radius) const {
    const Missile* selected = FindSelected();
    // The distance from the start of the list is its index.
    return selected && GetRocketPose(static_cast<int>(selected - missiles.data()), position, radius);
}

bool Launcher::GetSelectedRocketVelocity(N5mVector& velocity) const {
    const Missile* selected = FindSelected();
    if (selected)
        velocity = selected->velocity;
    return selected != nullptr;
}

void Launcher::DetonateSelectedRocket() {
    for (Missile& missile : missiles)
        missile.isOver |= missile.isSelected;
}

// ---- Drawing, in the owner's frame

void Launcher::Draw(const Missile& missile) const {
    const N5mMatrix frame = GetFlyingFrame(GetOwner(), missile.place, missile.direction);
    // For models built along Y: their Y axis is laid along the flight. The minus keeps the frame
    // from being mirrored.
    const WorldPlace place(fliesAlongY ? N5mMatrix{frame.x, frame.z, -frame.y, frame.t} : frame);
    body->Draw();
}

void Launcher::Draw(DWORD, DrawExtra) {
    auto* ship = dynamic_cast<DynamicShip*>(&GetOwner());
    for (const Missile& missile : missiles) {
        if (ship && flashBehind)
            ship->AddFlash(missile.place - Widen(missile.direction * *flashBehind), 1, 4);
        if (body)
            Draw(missile);
    }
    N5mMatrix turn, back;
    // The points of a trail are in the location; the inverse of the owner's orientation, with his
    // position as origin, brings them into his frame.
    N5mMatrix::Inverse(back, GetOwner().GetOrientation().ToMatrix(turn));
    const auto draw = [&](RocketTrace& trail) {
        trail.origin = GetOwner().GetPosition();
        trail.frame = back;
        trail.Render();
    };
    for (const Missile& missile : missiles)
        if (missile.trail)
            draw(*missile.trail);
    for (const auto& trail : oldTrails)
        draw(*trail);
}
