#include "player/ship_tarn.h"

#include "app/end_game_screen.h"
#include "app/game_app.h"
#include "app/input/input_system.h"
#include "engine/core/ini_cache.h"
#include "engine/core/random.h"
#include "engine/gui/system.h"
#include "engine/render/device.h"
#include "engine/script/vectors.h"
#include "engine/script/vm.h"
#include "hudmenus/hud.h"
#include "objects/physics/body_frame.h"
#include "player/on_board_computer.h"
#include "ships/cannon.h"
#include "ships/ship_parts.h"
#include "universe/location.h"
#include "world/location.h"
#include "world/selection.h"
#include "world/world.h"

#include <algorithm>
#include <cmath>
#include <numbers>

ShipTarn::ShipTarn(GameApp& game)
    : Ship(game)
    , views(*this)
    , sight(*this)
    , triggers(*this)
    , sounds(*this) {}

// Loading ends before its parts go.
ShipTarn::~ShipTarn() { Unload(); }

// ---- A frame. The ship itself moves in the middle: what the player asked for comes before, what he sees
// after it.

void ShipTarn::Update() {
    const float time = app.clock.frameTime;
    views.Look(time);
    if (destroyed)
        return;
    if (!IsLoaded())
        return Ship::Update();
    TakeSeat();
    triggers.Change();
    sight.Aim(time);
    triggers.Fire(sight);
    DieNearPoles();
    Ship::Update();
    if (destroyed)
        return;
    sounds.Update();
    MoveGear();
    views.Settle(time);
    Steer();
    alarmTime = std::max(alarmTime - time, 0.0f);
}

void ShipTarn::UpdateSprings(float step) {
    Ship::UpdateSprings(step);
    views.FollowSpeed(step);
}

// A number that a saved game left among the script's variables, once.
static void TakeGlobal(N5cVM& vm, const char* name, int& value) {
    const N5cHandle globals = vm.GetGlobalTable();
    if (!globals.HasMember(name))
        return;
    value = static_cast<int>(globals.Member(name).GetNumber());
    globals->RemoveMember(*N5cHandle::New<N5cString>(name));
}

void ShipTarn::TakeSeat() {
    if (std::exchange(seated, true))
        return;
    if (const Prototype* type = GetType()) {
        views.Load(type->file);
        IniGetVector(cockpitPlace, type->file, "CABIN", "CabinaDisplacement");
    }
    sounds.Load();
    TakeGlobal(*app.vm, "ManualSwitchViewMode", manualSwitchViewMode);
    TakeGlobal(*app.vm, "ObserverType", observerType);
    TakeGlobal(*app.vm, "ViewMode", viewMode);
    TakeGlobal(*app.vm, "Behaviour", behaviour);
    TakeGlobal(*app.vm, "CurrentTowerIndex", currentTowerIndex);
    if (observerType != FromShip && !GetMannedCannon())
        LeaveTower();
    views.Reset();
}

// ---- Steering

void ShipTarn::Steer() {
    const bool joystick = app.primaryInput == 1;
    if (GetAI().GetTaskCount() > 0 || GetCollidable())
        return SetSteeringInput(0, 0, 0);
    if (!joystick && views.IsOrbit())
        return SetSteeringInput(0, 0, 0);

    N5mVector turn;
    if (joystick)
        turn = {ShapeSteering(50 * joystickYaw, 1, 1), ShapeSteering(50 * joystickPitch, 1, 1),
                ShapeSteering(50 * joystickRoll, 1, 1)};
    else if (mouseSteers)
        turn = sight.GetSteering();
    if (Cannon* cannon = GetMannedCannon()) {
        const float time = app.clock.frameTime;
        cannon->TurnTower(turn.x * time);
        cannon->TurnBarrel(turn.y * time);
        turn = {};
    }
    SetSteeringInput(turn.x, turn.y, turn.z);
}

void ShipTarn::MoveMouse(const N5mVector& by) {
    if (views.ShowsFilm())
        return;
    if (views.ShowsWreck() || (views.IsOrbit() && !app.IsPaused()))
        return views.Turn(by);
    if (mouseSteers)
        sight.Move(by);
}

void ShipTarn::CenterCursor() {
    sight.Centre();
    if (app.hud && app.hud->menu)
        if (N5wSystem* windows = app.hud->menu->GetMenuSystem())
            windows->SetCursorPosition(50, 50);
}

void ShipTarn::ToggleAutoMouseMode() {
    mouseSteers = !mouseSteers;
    if (!mouseSteers)
        CenterCursor();
    else if (observerType == FromShip && IsCockpitView())
        views.observeCentre = true;
}

bool ShipTarn::MayFire() const { return !destroyed && views.IsLookingAhead() && !views.IsOrbit(); }

// The gear comes down by itself over the ground, and goes up above it.
void ShipTarn::MoveGear() {
    const float gear = GetGearPosition();
    if (GetSpeed() < 20 && altitude < 300 && gear == 1)
        ToggleLandingGear();
    else if (altitude > 300 && altitude < 400 && gear == 0)
        ToggleLandingGear();
}

// No ship can stand the storms there.
void ShipTarn::DieNearPoles() {
    const dmLocation* location = app.starSystem ? app.starSystem->GetDescription() : nullptr;
    if (!location || location->kind == LocationKind::Asteroid)
        return;
    const TVector<double> place = GetPosition();
    const double fromCentre = place.Length();
    if (fromCentre <= 0)
        return;
    constexpr double storms = 25 * std::numbers::pi / 180, height = 100; // kilometres
    const double fromPole = std::acos(std::min(std::abs(place.y) / fromCentre, 1.0));
    if (fromPole < storms && fromCentre * 0.001 - app.starSystem->Radius() < height)
        OnDestroyed();
}

// ---- Towers

Ship::Cannon* ShipTarn::GetMannedCannon() const {
    return observerType == FromTower ? const_cast<ShipTarn*>(this)->GetCannon(currentTowerIndex) : nullptr;
}

bool ShipTarn::EnterNextTower() {
    const Weapons& weapons = GetWeapons();
    bool works = false;
    for (int i = 0; i < weapons.Count(); ++i)
        works |= weapons[i].kind == Weapon::Special && weapons[i].IsEnabled();
    if (!works || !GetCannon(0))
        return false;
    if (Cannon* left = GetMannedCannon())
        left->SetTowerShown(true);
    currentTowerIndex = GetCannon(currentTowerIndex + 1) ? currentTowerIndex + 1 : 0;
    observerType = FromTower;
    GetMannedCannon()->SetTowerShown(false);
    return true;
}

void ShipTarn::LeaveTower() {
    if (Cannon* left = GetMannedCannon())
        left->SetTowerShown(true);
    observerType = FromShip;
}

// ---- Drawing

void ShipTarn::RenderCockpit(const N5mMatrix& matrix) {
    if (destroyed || !IsVisible())
        return;
    DevPushWorldMatrix(matrix, 1);
    if (observerType == FromShip && IsCockpitView())
        GetWeapons().DrawAll(0, {}); // the pilot sees what he fires, not his hull
    else
        Render(0, {});
    DevPopWorldMatrix();
}

void ShipTarn::RenderOverlay() {
    if (destroyed || views.ShowsFilm() || !app.hud)
        return;
    HUD& hud = *app.hud;
    if (!views.IsOrbit() && !app.innerObject)
        hud.Draw(HUD::Steering);
    hud.Draw(HUD::Arrows);
    if (!app.innerObject)
        hud.Draw(HUD::Squares);
    if (!views.IsOrbit() && views.IsLookingAhead())
        DrawTowerHud();
}

void ShipTarn::DrawTowerHud() {
    if (app.hud)
        app.hud->DrawSight(*this);
}

// ---- What happens to it

bool ShipTarn::IsEnemy(const StaticObject& other) const {
    const dmLocationObject *record = other.GetDescription(), *own = GetDescription();
    if (&other == this || !record)
        return false;
    return record->Hostility == Enemy || (own && own->Hostility == Enemy && record->Hostility != Neutral);
}

void ShipTarn::OnDestroyed() {
    if (std::exchange(destroyed, true))
        return;
    SetPhysicsEnabled(false);
    Ship::Explode();
    views.LoseShip();
    if (app.endGameScreen && !app.session)
        app.endGameScreen->Start();
    sounds.Silence();
}

void ShipTarn::Repair() {
    Ship::Repair();
    destroyed = false;
    views.shake = 0;
    views.RegainShip();
}

void ShipTarn::PlaceOnGround() {
    Ship::PlaceOnGround();
    views.Reset();
}

void ShipTarn::ReloadWeapons() {
    Ship::ReloadWeapons();
    triggers.ChooseAtStart();
}

void ShipTarn::OnHit(const WeaponHit& hit) {
    Ship::OnHit(hit);
    if (hit.attacker == this)
        sight.ShowHit();
}

bool ShipTarn::OnCollision(const N5mVector& impactVelocity, const RayHit& hit) {
    const bool goesOn = Ship::OnCollision(impactVelocity, hit);
    constexpr float soft = 2; // metres per second
    if (!destroyed && impactVelocity.Length() * hit.impactFactor > soft)
        sounds.Play(SeatSounds::Collision);
    return goesOn;
}

void ShipTarn::OnShieldHit() {
    sounds.Play(RandomFraction() > 0.5f ? SeatSounds::ShieldHit : SeatSounds::ShieldHit2);
}

void ShipTarn::OnAttached() { sounds.Play(SeatSounds::Landing); }

void ShipTarn::ShowSystemDamage(int system, bool on) {
    if (on)
        sounds.Play(SeatSounds::SystemDamage);
    Ship::ShowSystemDamage(system, on);
}

// ---- Saved games

void ShipTarn::SaveView(Storage& storage) const {
    const std::pair<const char*, int> values[] = {{"ManualSwitchViewMode", manualSwitchViewMode},
                                                  {"ObserverType", observerType},
                                                  {"ViewMode", viewMode},
                                                  {"Behaviour", behaviour},
                                                  {"CurrentTowerIndex", currentTowerIndex}};
    for (const auto& [name, value] : values)
        storage.WriteText("var ").WriteText(name).WriteText(" = ").WriteDouble(value).WriteText(";\n");
    if (const dmLocationObject* object = GetSelectedWorldObject()) {
        storage.WriteText("var SelectedObject = ").WriteQuoted(object->Name, '"', true).WriteText(";\n");
    } else if (const SelectedWorldPoint* point = GetSelectedWorldPoint()) {
        storage.WriteText("var SelectedPoint = { 'Point' => vector(").WriteDouble(point->position.x);
        storage.WriteText(", ").WriteDouble(point->position.y).WriteText(", ").WriteDouble(point->position.z);
        storage.WriteText("), 'Radius' => ").WriteDouble(point->radius).WriteText(", 'Name' => ");
        storage.WriteQuoted(point->name, '"', true)
            .WriteText(", 'Hostility' => ")
            .WriteDouble(point->hostility);
        storage.WriteText(" };\n");
    }
}

void ShipTarn::LoadSelection() {
    const N5cHandle globals = app.vm->GetGlobalTable();
    const auto take = [&](const char* name) {
        const N5cHandle value = globals.HasMember(name) ? globals.Member(name) : N5cHandle();
        if (value)
            globals->RemoveMember(*N5cHandle::New<N5cString>(name));
        return value;
    };
    if (const N5cHandle object = take("SelectedObject"))
        SelectWorldObject(app.world->FindObject(object.GetString()));
    else if (const N5cHandle point = take("SelectedPoint"))
        if (const N5cVector* place = GetScriptVector(point.Member("Point")))
            SelectWorldPoint(place->vector, static_cast<float>(point.Member("Radius").GetNumber()),
                             point.Member("Name").GetString(),
                             static_cast<int>(point.Member("Hostility").GetNumber()));
}
