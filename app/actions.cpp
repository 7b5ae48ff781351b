#include "app/game_app.h"
#include "app/input/action_bindings.h"
#include "app/refusal.h"
#include "engine/core/string_table.h"
#include "engine/gui/console.h"
#include "engine/script/vm.h"
#include "engine/sound/sound_system.h"
#include "hudmenus/hud.h"
#include "interiors/interior.h"
#include "interiors/room.h"
#include "interiors/subtitles.h"
#include "mainmenu/menu.h"
#include "mission/scenario.h"
#include "platform/files.h"
#include "player/on_board_computer.h"
#include "player/phone.h"
#include "player/ship_tarn.h"
#include "player/target_keys.h"
#include "ships/ship_parts.h"
#include "world/item.h"
#include "world/location.h"
#include "world/selection.h"
#include "world/ship.h"

#include <algorithm>

// What each action does, and when the game lets it: one row for each.

namespace {

struct Call {
    GameApp& game;
    int action;
    std::uint32_t flags;
    float value;

    bool IsDown() const { return flags & ActionPressed; }
    bool HasModifier() const { return flags & ActionModifier; }
    float GetMove() const { return flags & ActionNegative ? -value : value; }
    ShipTarn& Ship() const { return *game.playerShip; } // behind a gate that asks for it
};

// ---- Gates

bool IsInRoom(const GameApp& game) {
    const Interior* interior = game.GetCurrentInterior();
    return interior && interior->IsRoomActive();
}

bool Always(const Call&) { return true; }
bool HasShip(const Call& call) { return call.game.playerShip && !call.Ship().destroyed; }
// The wheel that changes weapons moves the eye while it circles the ship.
bool ChoosesWeapons(const Call& call) {
    return HasShip(call) && !(call.Ship().observerType == ShipTarn::FromShip &&
                              !call.Ship().IsCockpitView() && call.Ship().behaviour == Views::HorizonOrbit);
}
bool HasPhone(const Call& call) { return call.game.phone && !IsInRoom(call.game); }
bool HasHud(const Call& call) { return call.game.hud != nullptr; }

// The player has the stick: an autopilot gives it back to whoever pushes the throttle.
bool Flies(const Call& call) {
    return HasShip(call) && !IsInRoom(call.game) && !call.game.IsCutScene() &&
           !call.game.IsFurtherMonitor() && call.Ship().observerType == ShipTarn::FromShip &&
           (call.Ship().GetAI().GetTaskCount() == 0 || call.action == Action::Engine_Fwd);
}
bool Fires(const Call& call) { return HasShip(call) && !IsInRoom(call.game) && !call.game.IsCutScene(); }
bool CommandsAutopilot(const Call& call) {
    return Fires(call) && call.Ship().observerType == ShipTarn::FromShip;
}

// ---- Engines

void Steer(const Call& call, EngineChannel channel, float ShipTarn::*axis, float direction) {
    if (call.flags & ActionAxisMoved) {
        if (call.game.primaryInput == 1)
            call.Ship().*axis = direction * call.value;
        return;
    }
    call.Ship().RequestEngine(channel, call.IsDown());
}

template <EngineChannel Channel>
void Push(const Call& call) {
    if (!(call.flags & ActionAxisMoved))
        call.Ship().RequestEngine(Channel, call.IsDown());
}

// A throttle stands where it is left; a key pushes as long as it is held.
void Throttle(const Call& call) {
    ShipTarn& ship = call.Ship();
    if (call.flags & ActionAxisMoved) {
        ShipEngine& engine = ship.GetEngine(call.HasModifier() ? FwdOrbital : FwdPlanetary);
        engine.followsCommanded = true;
        engine.commanded = call.value;
        return;
    }
    if (call.IsDown()) {
        if (ship.GetAI().GetTaskCount() > 0)
            ship.GetAI().CancelAllTasks();
        ship.GetAI().ClearListChanged();
    }
    const int channel = call.HasModifier() ? FwdOrbital : FwdPlanetary;
    if (call.IsDown())
        ship.GetEngine(channel).followsCommanded = false;
    ship.RequestEngine(FwdPlanetary, call.IsDown() && channel == FwdPlanetary);
    ship.RequestEngine(FwdOrbital, call.IsDown() && channel == FwdOrbital);
}

void Reverse(const Call& call) {
    call.Ship().RequestEngine(RevPlanetary, call.IsDown() && !call.HasModifier());
    call.Ship().RequestEngine(RevOrbital, call.IsDown() && call.HasModifier());
}

// ---- Looking round: which way each key turns the eye

template <int Pitch, int Yaw>
void Observe(const Call& call) {
    Views& views = call.Ship().views;
    if (Pitch != 0)
        views.observePitch = call.IsDown() ? Pitch : 0;
    if (Yaw != 0)
        views.observeYaw = call.IsDown() ? Yaw : 0;
}

// ---- The autopilot, which goes to what the player has selected

StaticObject* GetSelectedObject() {
    const dmLocationObject* record = GetSelectedWorldObject();
    return record ? dynamic_cast<StaticObject*>(record->events) : nullptr;
}

void FlyToSelected(const Call& call) {
    AIShip& pilot = call.Ship().GetAI();
    const StaticObject* object = GetSelectedObject();
    const SelectedWorldPoint* point = GetSelectedWorldPoint();
    if (object ? !pilot.StartFollow(*object) : !point || !pilot.FlyToPoint(point->position))
        PlayRefusal();
}

void LandHere(const Call& call) {
    if (!call.Ship().GetAI().StartAutoLanding())
        PlayRefusal();
}

void FlyIntoSelected(const Call& call) {
    const StaticObject* object = GetSelectedObject();
    if (!object || !call.Ship().GetAI().StartApproach(*object))
        PlayRefusal();
}

void JoinSelectedWing(const Call& call) {
    const auto* leader = dynamic_cast<const ::Ship*>(GetSelectedObject());
    if (!leader || !call.Ship().GetAI().JoinWingOf(*leader))
        PlayRefusal();
}

void SelectWingLeader(const Call& call) { SelectTarget(call.Ship(), TargetKey::WingLeader); }

// ---- Targets

void SelectEnemy(const Call& call) {
    const bool other = call.flags & ActionSecondModifier;
    if (call.HasModifier())
        SelectTarget(call.Ship(), other ? TargetKey::EnemyCruiser : TargetKey::EnemyPart);
    else
        SelectTarget(call.Ship(), other ? TargetKey::Attacker : TargetKey::Enemy);
}

void SelectByMouse(const Call& call) {
    if (!call.IsDown())
        return;
    if (call.flags & ActionSecondModifier)
        call.HasModifier() ? SelectWingLeader(call) : SelectTarget(call.Ship(), TargetKey::FriendlyDock);
    else if (call.HasModifier())
        SelectPartByCursor(call.Ship());
    else
        SelectTargetByCursor(call.Ship());
}

void ShowPager(const Call& call) {
    if (!call.game.scenario)
        return;
    Pager& pager = call.game.scenario->pager;
    if (call.HasModifier())
        pager.visible = !pager.visible;
    else
        pager.ShowAgain();
}

// ---- The ship

void ToggleStealth(const Call& call) {
    if (const dmShip* record = call.Ship().GetShipRecord())
        for (const dmItem& item : record->Upgrades)
            if (item.typeRecord && item.typeRecord->Name == "Stealth")
                call.Ship().SetStealth(!call.Ship().IsStealthed());
}

void TogglePhysicsFlag(const Call& call) {
    constexpr std::uint8_t first = 1, second = 2, third = 4;
    const std::uint8_t others = call.Ship().GetPhysicsFlags() & ~(first | second | third);
    call.Ship().SetPhysicsFlags(call.IsDown() ? others | first | (call.HasModifier() ? second : third)
                                              : others);
}

// What lies in the ground is seen from above only.
void ToggleGeoScanner(const Call& call) {
    constexpr float lowest = 500; // metres
    dmLocationObject* const record = call.Ship().GetDescription();
    const dmLocation* const location = record ? record->location : nullptr;
    if (!location)
        return;
    if (location->kind != LocationKind::Asteroid && call.Ship().altitude < lowest) {
        call.game.scenario->pager.Add(Localise("pager_scanner_cannot_enable"));
        return PlayRefusal();
    }
    record->SetGeoScanner(!record->HasGeoScanner());
    if (call.game.onBoardComputer)
        call.game.onBoardComputer->Say(record->HasGeoScanner() ? OnBoardComputer::ScannerOn
                                                               : OnBoardComputer::ScannerOff);
    call.game.geoViewMode = 0;
}

// ---- The game

void SkipOrSwitchMouse(const Call& call) {
    constexpr int space = 57;
    const Interior* const interior = call.game.GetCurrentInterior();
    if (interior && interior->GetCurrentRoom()) {
        interior->GetCurrentRoom()->OnInput(KeyDown, space, 1);
    } else if (call.game.IsCutScene()) {
        const N5cHandle event = N5cHandle::New<N5cTable>();
        event.Member("type").Set("FilmSkip");
        call.game.vm->PostEvent(event);
        if (call.game.playerShip)
            call.Ship().GetDocking().SkipFilm();
    } else if (call.game.playerShip) {
        call.Ship().ToggleAutoMouseMode();
    }
    call.game.SelectActiveGuiSystem();
}

// From where the player looks out of his ship, not in the middle of a film.
bool MayShowTasks(const Call& call) {
    if (!HasShip(call) || call.game.IsCutScene())
        return false;
    const ShipTarn& ship = call.Ship();
    return ship.IsCockpitView() || ship.observerType == ShipTarn::FromTower ||
           (ship.observerType == ShipTarn::FromShip && ship.behaviour == Views::Chase);
}

void ShowMissionTasks(const Call& call) {
    if (call.game.hud && call.game.hud->menu)
        call.game.hud->menu->ShowMissionTasks();
    call.game.SelectActiveGuiSystem();
}

void QuickSave(const Call& call) {
    const bool named = !call.HasModifier();
    call.game.SaveGame(false, named, named ? "QuickSave" : nullptr, nullptr, GameApp::SaveAsConfigured);
}

void QuickLoad(const Call& call) {
    const std::string file = call.game.GetProfileFolder() + "QuickSave.n5c";
    if (!FileExists(file))
        return;
    call.game.startScript = file;
    call.game.requests.returnToMenu = call.game.requests.startWorld = true;
}

void OpenMenu(const Call& call) {
    if (N5sSystem* sounds = N5sSystem::Get()) {
        sounds->PauseCategory(SOUND_SPEECH);
        sounds->PauseCategory(SOUND_EFFECTS);
        sounds->PauseCategory(SOUND_ENGINES);
    }
    call.game.ReleaseHeldActions();
    call.game.menu = MakeMenu(call.game, MenuEscape);
    call.game.SelectActiveGuiSystem();
}

void OpenConsole(const Call& call) {
    if (call.game.console)
        call.game.console->Activate(true);
}

struct Row {
    int action;
    bool (*isAllowed)(const Call&);
    void (*run)(const Call&);
};

const Row Rows[] = {
    {Action::YawLeft, Flies, [](const Call& c) { Steer(c, YawLeft, &ShipTarn::joystickYaw, -1); }},
    {Action::YawRight, Flies, [](const Call& c) { Steer(c, YawRight, &ShipTarn::joystickYaw, 1); }},
    {Action::PitchUp, Flies, [](const Call& c) { Steer(c, PitchUp, &ShipTarn::joystickPitch, -1); }},
    {Action::PitchDown, Flies, [](const Call& c) { Steer(c, PitchDown, &ShipTarn::joystickPitch, 1); }},
    {Action::RollLeft, Flies, [](const Call& c) { Steer(c, RollLeft, &ShipTarn::joystickRoll, -1); }},
    {Action::RollRight, Flies, [](const Call& c) { Steer(c, RollRight, &ShipTarn::joystickRoll, 1); }},
    {Action::Up, Flies, Push<EngineUp>},
    {Action::Down, Flies,
     [](const Call& c) {
         c.Ship().SetLandingMode(c.IsDown() && c.HasModifier());
         Push<EngineDown>(c);
     }},
    {Action::Left, Flies, Push<EngineLeft>},
    {Action::Right, Flies, Push<EngineRight>},
    {Action::Booster, Flies, [](const Call& c) { c.Ship().SetAfterburner(c.IsDown()); }},
    {Action::Engine_Fwd, Flies, Throttle},
    {Action::Engine_Rev, Flies, Reverse},
    {Action::Physics_Special_Key, Flies, TogglePhysicsFlag},
    {Action::ModifyKey, HasShip, [](const Call& c) { c.Ship().GetWeapons().fireAllPrimary = c.IsDown(); }},

    {Action::AutopilotFree, CommandsAutopilot, [](const Call& c) { c.Ship().GetAI().CancelAllTasks(); }},
    {Action::AutoLanding, CommandsAutopilot, LandHere},
    {Action::AutopilotFlyToObject, CommandsAutopilot, FlyToSelected},
    {Action::AutopilotFlyInto, CommandsAutopilot, FlyIntoSelected},
    {Action::AutopilotWing, CommandsAutopilot, JoinSelectedWing},
    {Action::SelectWingLeader, HasShip, SelectWingLeader},
    {Action::Shassi, Flies, [](const Call& c) { c.Ship().ToggleLandingGear(); }},
    {Action::UseShield, Fires, [](const Call& c) { c.Ship().SetShieldOn(!c.Ship().IsShieldOn()); }},
    {Action::Stealth, Fires, ToggleStealth},
    {Action::ExtinguishFire, HasShip, [](const Call& c) { c.Ship().GetParts().hullFire.PutOut(); }},
    {Action::Geo_Mode, HasShip, ToggleGeoScanner},
    {Action::Geo_Up, HasShip, [](const Call& c) { c.game.SetNextViewMode(); }},
    {Action::Geo_Down, HasShip, [](const Call& c) { c.game.SetPreviousViewMode(); }},

    {Action::PrimaryFire, Fires, [](const Call& c) { c.Ship().triggers.Hold(Weapon::Primary, c.IsDown()); }},
    {Action::SecondaryFire, Fires,
     [](const Call& c) { c.Ship().triggers.Hold(Weapon::Secondary, c.IsDown()); }},
    {Action::FireAllLasers, Fires, [](const Call& c) { c.Ship().triggers.allLasers = c.IsDown(); }},
    {Action::FireAllKinetics, Fires, [](const Call& c) { c.Ship().triggers.allKinetics = c.IsDown(); }},
    {Action::FireAllEnergy, Fires, [](const Call& c) { c.Ship().triggers.allEnergy = c.IsDown(); }},
    {Action::NextWeapon, ChoosesWeapons,
     [](const Call& c) {
         c.HasModifier() ? c.Ship().triggers.ChooseSecondary(1) : c.Ship().triggers.ChoosePrimary(1);
     }},
    {Action::PrevWeapon, ChoosesWeapons,
     [](const Call& c) {
         c.HasModifier() ? c.Ship().triggers.ChooseSecondary(-1) : c.Ship().triggers.ChoosePrimary(-1);
     }},
    {Action::CounterMissile, Flies, [](const Call& c) { c.Ship().triggers.FireCounterMissile(); }},

    {Action::SelectByMouse, HasShip, SelectByMouse},
    {Action::SelectEnemy, HasShip, SelectEnemy},
    {Action::SelectAttackEnemy, HasShip, [](const Call& c) { SelectTarget(c.Ship(), TargetKey::Attacker); }},
    {Action::SelectEnemyCruiser, HasShip,
     [](const Call& c) { SelectTarget(c.Ship(), TargetKey::EnemyCruiser); }},
    {Action::SelectFriendCruiser, HasShip,
     [](const Call& c) { SelectTarget(c.Ship(), TargetKey::FriendlyDock); }},

    {Action::NextCruiserSystem, HasHud, [](const Call& c) { c.game.hud->ChoosePart(HUD::PartStep::Next); }},
    {Action::PrevCruiserSystem, HasHud,
     [](const Call& c) { c.game.hud->ChoosePart(HUD::PartStep::Previous); }},
    {Action::NextLevelCruiserSystem, HasHud,
     [](const Call& c) { c.game.hud->ChoosePart(HUD::PartStep::Inner); }},
    {Action::PrevLevelCruiserSystem, HasHud,
     [](const Call& c) { c.game.hud->ChoosePart(HUD::PartStep::Outer); }},
    {Action::ShowPager, HasShip, ShowPager},
    {Action::Phone, HasPhone, [](const Call& c) { c.game.phone->TakeKey(); }},

    {Action::ShowMissionTasks, MayShowTasks, ShowMissionTasks},
    {Action::NextHudMode, HasHud, [](const Call& c) { c.game.hud->NextHudMode(); }},
    {Action::PrevHudMode, HasHud, [](const Call& c) { c.game.hud->PrevHudMode(); }},
    {Action::RenderSiluettes, HasHud, [](const Call& c) { c.game.hud->ToggleSilhouettes(); }},
    {Action::HudHeightRenderType, HasHud, [](const Call& c) { c.game.hud->ToggleHeightRenderType(); }},
    {Action::HUDHelp, Always, [](const Call& c) { c.game.showsHudHelp = c.IsDown(); }},
    {Action::ShowSubtitles, Always,
     [](const Call& c) {
         if (c.game.subtitles)
             c.game.subtitles->visible = !c.game.subtitles->visible;
     }},
    {Action::AutoMouseMode, Always, SkipOrSwitchMouse},

    {Action::RadarMode, HasShip,
     [](const Call& c) {
         const dmShip* const record = c.Ship().GetShipRecord();
         if (record && record->HasSuperRadar())
             c.Ship().NextRadarRange();
     }},
    {Action::NextViewMode, HasShip,
     [](const Call& c) {
         c.Ship().views.Next();
         c.game.cameraCut = true;
     }},
    {Action::NextViewTowerMode, HasShip, [](const Call& c) { c.Ship().views.NextTower(); }},
    {Action::CameraObserve_Up, HasShip, Observe<1, 0>},
    {Action::CameraObserve_Up_Right, HasShip, Observe<1, 1>},
    {Action::CameraObserve_Right, HasShip, Observe<0, 1>},
    {Action::CameraObserve_Down_Right, HasShip, Observe<-1, 1>},
    {Action::CameraObserve_Down, HasShip, Observe<-1, 0>},
    {Action::CameraObserve_Down_Left, HasShip, Observe<-1, -1>},
    {Action::CameraObserve_Left, HasShip, Observe<0, -1>},
    {Action::CameraObserve_Up_Left, HasShip, Observe<1, -1>},
    {Action::CameraObserve_Center, HasShip, [](const Call& c) { c.Ship().views.observeCentre = c.IsDown(); }},

    {Action::QuickSave, Always, QuickSave},
    {Action::QuickLoad, Always, QuickLoad},
    {Action::MainMenu, Always, OpenMenu},
    {Action::ScreenShot, Always, [](const Call& c) { c.game.requests.screenshot = true; }},
    {Action::MouseX, HasShip,
     [](const Call& c) {
         c.Ship().MoveMouse({c.GetMove(), 0, 0});
     }},
    {Action::MouseY, HasShip,
     [](const Call& c) {
         c.Ship().MoveMouse({0, c.GetMove(), 0});
     }},
    {Action::MouseWheel, HasShip,
     [](const Call& c) {
         c.Ship().MoveMouse({0, 0, c.GetMove()});
     }},
    {Action::Pause, Always, [](const Call& c) { c.game.SetPause(!c.game.IsPaused()); }},
    {Action::OpenConsole, Always, OpenConsole},
};

} // namespace

void GameApp::OnAction(int action, std::uint32_t flags, float value, int, void* context) {
    const Call call{*static_cast<GameApp*>(context), action, flags, value};
    const Row* row = std::ranges::find(Rows, action, &Row::action);
    if (row == std::end(Rows))
        return;
    // What was pressed can be let go, whatever has happened since.
    const bool letsGo = (flags & ActionReleased) && call.game.playerShip;
    if (letsGo || row->isAllowed(call))
        row->run(call);
}
