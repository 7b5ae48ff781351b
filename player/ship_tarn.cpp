#include "player/ship_tarn.h"

#include "ai/ai_ship.h"
#include "effects/speed_tunnel.h"
#include "engine/core/ini_cache.h"
#include "engine/core/random.h"
#include "engine/core/string_table.h"
#include "engine/gui/system.h"
#include "engine/render/scene.h"
#include "engine/script/globals.h"
#include "game/end_game_screen.h"
#include "game/hud.h"
#include "game/input/action_bindings.h"
#include "game/input/input_system.h"
#include "game/profile.h"
#include "game/running_game.h"
#include "objects/location.h"
#include "objects/physics/body_frame.h"
#include "objects/scenario.h"
#include "people/phone.h"
#include "player/button_cabin.h"
#include "player/hologram_cabin.h"
#include "player/scopes.h"
#include "player/ship_loss.h"
#include "player/target_keys.h"
#include "ships/cannon.h"
#include "ships/ship_docking.h"
#include "stations/meteors.h"
#include "stations/station_kinds.h"
#include "weaponry/weapons.h"
#include "world/location.h"
#include "world/ship.h"

#include <algorithm>
#include <memory>
#include <utility>

ShipTarn::ShipTarn(RunningGame& game)
    : SpeakingShip(game)
    , views(*this)
    , sight(*this)
    , triggers(*this)
    , warnings(*this)
    , hints(*this)
    , sounds(*this)
    , strain(*this)
    , beginsGame(!game.inGame && !game.vm->GetGlobalTable().HasMember("ViewMode"))
    , mentionsPanel(beginsGame) {
    IniGetFloat(armourCoef, game.settingsPath, "ShipDebug", "ArmourCoef");
    IniGetFloat(damageCoef, game.settingsPath, "ShipDebug", "DamageCoef");
}

// Loading ends before its parts go.
ShipTarn::~ShipTarn() { Unload(); }

// ---- A frame. The ship itself moves in the middle: what the player asked for comes before, what he sees
// after it.

void ShipTarn::Update() {
    const float time = app.clock.frameTime;
    if (app.scenario)
        app.scenario->pager.Update(time);
    views.Look(time);
    LeaveBrokenTower();
    if (!IsLoaded())
        return Ship::Update();
    if (destroyed)
        return GetWeapons().Update();
    TakeSeat();
    triggers.Change();
    if (SteersByJoystick(app))
        sight.Centre(); // a mouse that is pushed aside would take his aim with it, unseen
    SelectByCursor();
    sight.Aim(time);
    triggers.Fire(sight);
    Ship::Update();
    CoolDown(time);
    if (!destroyed)
        warnings.Update(time);
    if (destroyed)
        return;
    hints.Update(time);
    sounds.Update();
    strain.Update(time);
    MoveGear();
    views.Settle(time);
    if (ShowsCabin())
        cabin->Update(time, strain.GetStrength());
    ShakeStick();
    Steer();
    if (!mouseSteers && !triggers.IsHeld() && !(app.hudMenu && app.hudMenu->HoldsPointer()))
        views.LookAtEdge(pointer, time);
    LoseDisplay();
}

void ShipTarn::UpdateSprings(float step) {
    views.FollowSpeed(step); // before its velocity becomes a force
    Ship::UpdateSprings(step);
}

void ShipTarn::MakeCabin(const std::string& shipFile) {
    constexpr int withHologram = 0, withButtons = 1; // any other number: without a cockpit
    constexpr int withRadar = 1;
    int version = 0, type = 0;
    std::string model, images = "Models\\Cabin";
    IniGetInt(version, shipFile, "CABIN", "CabinaVersion");
    IniGetInt(type, shipFile, "CABIN", "CabinaType");
    IniGetString(model, shipFile, "CABIN", "CabinaModel");
    IniGetString(images, shipFile, "CABIN", "CabinaImages");
    if (version == withHologram && !model.empty())
        cabin = std::make_unique<CabinaGolo>(*this, CabinaGolo::Kind{model, images, type == withRadar});
    else if (version == withButtons && !model.empty())
        cabin = std::make_unique<CabinaHud>(*this, model, images);
    const dmShip* const record = GetShipRecord();
    if (cabin && record)
        for (const dmCabinaElement& element : record->CabinaRenderElements)
            cabin->AddScene(element.FileName);
}

void ShipTarn::TakeSeat() {
    if (!IsLoaded() || std::exchange(seated, true))
        return;
    std::string cabinSounds, tunnel;
    if (const Prototype* type = GetType()) {
        views.Load(type->file);
        warnings.Load(type->file);
        IniGetVector(cockpitPlace, type->file, "CABIN", "CabinaDisplacement");
        if (float heat = 0; IniGetFloat(heat, type->file, "CABIN", "ExplosionTemperature"))
            SetExplosionTemperature(heat);
        IniGetString(cabinSounds, type->file, "CABIN", "CabinaSounds");
        IniGetString(tunnel, type->file, "CABIN", "ParticlesModel");
        MakeCabin(std::string(type->file));
    }
    sight.Load();
    caller.Load();
    sounds.Load(cabinSounds);
    if (auto* const ofLastShip = app.FindTask<SpeedTunnel>())
        app.RemoveTask(ofLastShip);
    if (!tunnel.empty())
        app.AddTask(new SpeedTunnel(tunnel.c_str()));
    if (!app.FindTask<Meteors>())
        app.AddTask(new Meteors(app));
    if (!app.onBoardComputer)
        app.onBoardComputer = std::make_unique<OnBoardComputer>();
    app.onBoardComputer->Reset(); // what was said while it loaded is old
    RestoreView();
    if (beginsGame)
        ShowHelpKey();
}

// Who has never played finds everything else from there.
void ShipTarn::ShowHelpKey() const {
    const char* const input =
        app.actionBindings ? app.actionBindings->GetInputName(Action::HUDHelp) : nullptr;
    if (input && app.scenario)
        app.scenario->pager.Add(FillIn(Localise("pager_help_key"), input));
}

// ---- Steering

N5mVector ShipTarn::GetWantedTurn() const {
    constexpr float restsIn = 10; // per cent of a stick's way round its middle
    const auto shape = [](float stick) { return ShapeSteering(50 * stick, restsIn, 1, 1); };
    if (SteersByJoystick(app))
        return {shape(joystickYaw), shape(joystickPitch), shape(joystickRoll)};
    return mouseSteers && !views.IsOrbit() ? sight.GetSteering() : N5mVector();
}

// Whoever sits in a tower turns that, also while the autopilot flies.
int ShipTarn::FindSteered() const {
    if (views.ShowsFilm() || app.IsCutScene())
        return SteersNothing;
    if (observerType != FromShip)
        return observerType == FromTower ? currentTowerIndex : SteersTowerOutside;
    return GetAI().GetTaskCount() > 0 ? SteersNothing : SteersShip;
}

void ShipTarn::Steer() {
    // His mouse is where he has pushed it for what he had before: that would turn the ship into the ground.
    if (const int now = FindSteered(); std::exchange(steered, now) != now && now != SteersNothing) {
        sight.Centre();
        KeepCursor(); // also for whoever goes round his ship meanwhile
    }
    const N5mVector turn = GetWantedTurn();
    Cannon* const cannon = GetMannedCannon();
    if (cannon) {
        cannon->TurnTower(turn.x * app.clock.frameTime);
        cannon->TurnBarrel(turn.y * app.clock.frameTime);
    }
    if (observerType == FromExternTower)
        views.Turn(turn * app.clock.frameTime);
    if (steered != SteersShip || GetCollidable())
        SetSteeringInput(0, 0, 0);
    else
        SetSteeringInput(turn.x, turn.y, turn.z);
}

void ShipTarn::MoveMouse(const N5mVector& by) {
    if (views.ShowsFilm())
        return;
    if (views.ShowsWreck() || (views.IsOrbit() && !app.IsPaused()))
        return views.Turn(by);
    if (mouseSteers)
        return sight.Move(by);
    constexpr float end = 99;
    pointer = {std::clamp(pointer.x + by.x, 0.0f, end), std::clamp(pointer.y + by.y, 0.0f, end), 0};
}

void ShipTarn::CenterCursor() {
    sight.Centre();
    pointer = {50, 50, 0};
    if (app.hudMenu)
        if (N5wSystem* windows = app.hudMenu->GetSystem())
            windows->SetCursorPosition(50, 50);
}

// Now he has something to do, and the panel shows where.
void ShipTarn::OnCallEnded() {
    if (!destroyed && !app.innerObject && std::exchange(mentionsPanel, false))
        ShowOnPager("pager_panel");
}

void ShipTarn::ToggleAutoMouseMode() {
    mentionsPanel = false;
    mouseSteers = !mouseSteers;
    if (!mouseSteers)
        CenterCursor();
}

void ShipTarn::SelectByCursor() {
    if (selectsByCursor == Parts)
        SelectPartByCursor(*this);
    else if (selectsByCursor == Objects)
        SelectTargetByCursor(*this);
}

// Towers on the ground fire by themselves.
bool ShipTarn::MayFire() const {
    return !destroyed && observerType != FromExternTower && views.IsLookingAhead();
}

// The gear comes down by itself over the ground, and goes up above it.
void ShipTarn::MoveGear() {
    const float gear = GetGearPosition(), height = GetLandingHeight();
    if (GetSpeed() < 20 && height < 300 && gear == 1)
        ToggleLandingGear();
    else if (height > 300 && height < 400 && gear == 0)
        ToggleLandingGear();
}

// ---- What wears the ship out

void ShipTarn::AccumulateAlert(float strength) { overheat += strength * app.clock.frameTime; }

void ShipTarn::CoolDown(float time) {
    overheat = std::max(overheat - 0.01f * time, 0.0f);
    if (overheat > 1)
        ApplyOverheatDamage((overheat - 1) * time);
}

void ShipTarn::InitFromDescription(dmLocationObject* record) {
    Ship::InitFromDescription(record);
    if (const dmShip* ship = GetShipRecord())
        overheat = ship->Overheat;
    LookAround();
    // Its throttles are those of the model by which it flew. He may have chosen another one since.
    const bool simulated = TakeGlobalNumber(*app.vm, "FlightModel", static_cast<int>(GetPhysicsMode())) ==
                           static_cast<int>(PhysicsMode::Simulator);
    SetPhysicsMode(simulated ? PhysicsMode::Simulator : PhysicsMode::Arcade);
}

void ShipTarn::SaveToDescription() {
    Ship::SaveToDescription();
    if (dmShip* ship = GetShipRecord())
        ship->Overheat = overheat;
}

// Without its radar the ship shows where others are, and no more.
void ShipTarn::LoseDisplay() {
    if (app.hud)
        app.hud->ShowFramesOnly(!IsSystemWorking(NavigationSystem));
}

// ---- What the hand feels

bool ShipTarn::HasForceFeedback() const { return app.profile.useForceFeedback && SteersByJoystick(app); }

void ShipTarn::ShakeStick() {
    if (HasForceFeedback())
        app.inputSystem->PlayForceFeedback(1, views.shake > 0.001f, 0.2f * views.shake);
}

void ShipTarn::OnWeaponFired(Weapon& weapon) {
    Ship::OnWeaponFired(weapon);
    strain.OnWeaponFired();
    if (weapon.kind == Weapon::Secondary && HasForceFeedback())
        app.inputSystem->PlayForceFeedback(0, true, 1);
}

// ---- Towers

Ship::Cannon* ShipTarn::GetMannedCannon() const {
    return observerType == FromTower ? const_cast<ShipTarn*>(this)->GetCannon(currentTowerIndex) : nullptr;
}

bool ShipTarn::HasTowerWeapons() const {
    const Weapons& weapons = GetWeapons();
    for (int i = 0; i < weapons.Count(); ++i)
        if (weapons[i].kind == Weapon::Special && weapons[i].IsEnabled())
            return true;
    return false;
}

void ShipTarn::LeaveBrokenTower() {
    if (observerType == FromTower && !HasTowerWeapons())
        views.Next();
}

bool ShipTarn::EnterNextTower() {
    if (!HasTowerWeapons() || !GetCannon(0))
        return false;
    FreeTower();
    ManTower(GetCannon(currentTowerIndex + 1) ? currentTowerIndex + 1 : 0);
    return true;
}

void ShipTarn::ManTower(int index) {
    currentTowerIndex = index;
    observerType = FromTower;
    GetMannedCannon()->SetTowerShown(false);
    EnableTowerAI(index, false);
}

void ShipTarn::FreeTower() {
    Cannon* const left = GetMannedCannon();
    if (!left)
        return;
    left->SetTowerShown(true);
    EnableTowerAI(currentTowerIndex, true);
}

void ShipTarn::LeaveTower() {
    FreeTower();
    observerType = FromShip;
}

void ShipTarn::NextRadarRange() {
    radarRange = (radarRange + 1) % static_cast<int>(std::size(RadarBall::Ranges));
}

// ---- What happens to it

bool ShipTarn::IsEnemy(const LiveObject& other) const {
    const dmLocationObject *record = other.GetDescription(), *own = GetDescription();
    if (&other == this || !record)
        return false;
    return record->Hostility == Enemy || (own && own->Hostility == Enemy && record->Hostility != Neutral);
}

bool ShipTarn::KnowsHeight() const {
    const dmLocation* const place = app.starSystem ? app.starSystem->GetDescription() : nullptr;
    return nearSurface || (place && place->kind == LocationKind::Planet);
}

void ShipTarn::OnDestroyed() {
    if (std::exchange(destroyed, true))
        return;
    SetPhysicsEnabled(false);
    LeaveTower(); // he sees his wreck from outside
    Ship::Explode();
    views.LoseShip();
    if (app.scenario)
        app.scenario->pager.MakeRoom(); // it is soon dark
    TellWhyItIsLost(*this);
    if (app.endGameScreen && !app.multiplayer.session) {
        app.endGameScreen->Start();
        ShowOnPager("pager_ship_lost");
    }
    sounds.Silence();
    warnings.Silence();
    if (app.onBoardComputer)
        app.onBoardComputer->Reset();
    if (app.phone)
        app.phone->HangUp();
}

void ShipTarn::Repair() {
    Ship::Repair();
    if (std::exchange(destroyed, false)) { // nothing drives him on that did so before his end
        GetAI().CancelAllTasks();
        Stop();
        hovers = !HasCollidable();
        sight.Centre(); // nor turns him
        HeedHandsAnew();
    }
    views.shake = 0;
    views.RegainShip();
    if (app.hud)
        app.hud->Reset();
}

void ShipTarn::PlaceOnGround() {
    Ship::PlaceOnGround();
    views.Reset();
}

void ShipTarn::ReloadWeapons() {
    Ship::ReloadWeapons();
    triggers.ChooseAtStart();
}

void ShipTarn::SilenceAlarms() {
    sounds.SilenceAlarms();
    warnings.Silence();
}

void ShipTarn::OnShotLanded() { sight.ShowHit(); }

bool ShipTarn::OnCollision(const N5mVector& impactVelocity, const RayHit& hit) {
    const bool goesOn = Ship::OnCollision(impactVelocity, hit);
    constexpr float soft = 2; // metres per second
    const bool isLoud =
        impactVelocity.Length() * hit.impactFactor > soft || dynamic_cast<const Ship*>(hit.collidable);
    if (!destroyed && isLoud)
        sounds.Play(SeatSounds::Collision);
    return goesOn;
}

void ShipTarn::OnShieldHit() {
    sounds.Play(RandomFraction() > 0.5f ? SeatSounds::ShieldHit : SeatSounds::ShieldHit2);
}

void ShipTarn::OnAttached() {
    SpeakingShip::OnAttached();
    constexpr double again = 1; // seconds: engines that press it on lift it off and set it down in turn
    const double now = app.clock.gameTime;
    if (now - std::exchange(landedAt, now) < again)
        return;
    const bool isDock = dynamic_cast<const PortBase*>(GetCollidable()); // not the hull of a station
    sounds.Play(isDock ? SeatSounds::LandingAtPort : SeatSounds::Landing);
    if (!isDock && app.inGame) // a saved game keeps the line
        ShowWayOut("pager_landed", Action::Up);
}

void ShipTarn::OnDocked() {
    SpeakingShip::OnDocked();
    HeedHandsAnew();
    sounds.Play(SeatSounds::LandingAtPort);
}

// He sees his ship from outside.
void ShipTarn::OnTakingOff() {
    LeaveTower();
    SetBehaviour(Views::Chase);
    SetViewMode(OutsideView);
    app.SetPause(false);
    HeedHandsAnew();
}

void ShipTarn::OnPowerSystemCharge() {
    SpeakingShip::OnPowerSystemCharge();
    sounds.Play(SeatSounds::EnergyEmpty);
}

void ShipTarn::OnAutopilotReleased() {
    SteerByMouse(true);
    SetAfterburner(false); // it may have broken in the middle of its way
    SpeakingShip::OnAutopilotReleased();
    HeedHandsAnew();
}

void ShipTarn::OnAutopilotEngaged() {
    SpeakingShip::OnAutopilotEngaged();
    HeedHandsAnew();
}

// A lever that was left at full would push it off the deck, or ram what he has been flown to.
void ShipTarn::HeedHandsAnew() {
    joystickYaw = joystickPitch = joystickRoll = 0;
    for (const int channel : {FwdPlanetary, FwdOrbital})
        GetEngine(channel).followsCommanded = false;
    if (app.actionBindings)
        app.actionBindings->OnShipGivenBack();
}

void ShipTarn::ShowSystemDamage(int system, bool on) {
    if (on && IsLoaded())
        sounds.Play(SeatSounds::SystemDamage);
    Ship::ShowSystemDamage(system, on);
}

bool IsPointing(const RunningGame& game) {
    const ShipTarn* const ship = game.playerShip;
    return ship && !ship->UsesMouseSteering() && !game.innerObject;
}
