#include "ai/ai_ship.h"
#include "app/autopilot_orders.h"
#include "app/equipment_keys.h"
#include "app/game_app.h"
#include "app/refusals.h"
#include "app/wide_screen.h"
#include "engine/core/string_table.h"
#include "engine/gui/console.h"
#include "engine/script/vm.h"
#include "engine/sound/sound_system.h"
#include "game/hud.h"
#include "game/input/action_bindings.h"
#include "game/menu_commands.h"
#include "game/profile.h"
#include "interiors/interior.h"
#include "interiors/room.h"
#include "interiors/subtitles.h"
#include "mainmenu/menu.h"
#include "mainmenu/save_list.h"
#include "objects/scenario.h"
#include "people/phone.h"
#include "platform/files.h"
#include "player/aimed_part.h"
#include "player/gun_post.h"
#include "player/on_board_computer.h"
#include "player/ship_tarn.h"
#include "player/target_keys.h"
#include "ships/ship.h"
#include "ships/ship_docking.h"
#include "weaponry/weapons.h"
#include "world/item.h"
#include "world/location.h"
#include "world/physics_flags.h"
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
    // A stick or a lever, which tells how far it is moved.
    bool IsLever() const {
        return (flags & (ActionAxisMoved | ActionPressed | ActionReleased)) == ActionAxisMoved;
    }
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
bool HasShipOrWreck(const Call& call) { return call.game.playerShip; } // round which he may look
bool IsAtGunPost(const Call& call) { return FindGunPost(call.game.innerObject); }
// In a room he would change what he doesn't see.
bool IsOnBoard(const Call& call) { return HasShip(call) && !IsInRoom(call.game); }
// A film gives him back the view that he had.
bool ChoosesView(const Call& call) {
    return IsOnBoard(call) && !IsAtGunPost(call) && !call.Ship().views.ShowsFilm();
}
bool HasPhone(const Call& call) { return call.game.phone != nullptr; }
bool HasHud(const Call& call) { return call.game.hud != nullptr; }
// What several play together can't be saved, and no key ends it: the menu asks first.
bool PlaysAlone(const Call& call) { return !call.game.multiplayer.session; }

bool IsOutside(const Call& call) {
    return HasShip(call) && !IsInRoom(call.game) && !IsAtGunPost(call) && !call.game.IsCutScene();
}
bool Fires(const Call& call) { return IsOutside(call) && !call.game.GetCurrentInterior() && !call.IsLever(); }
bool CommandsAutopilot(const Call& call) {
    return IsOutside(call) && call.Ship().observerType == ShipTarn::FromShip &&
           !call.Ship().GetDocking().IsOnItsWay(); // a dock that takes the ship in ends each order
}

// The player has the stick. An autopilot leaves him the key for the throttle, and all keys while it lands.
bool Flies(const Call& call) {
    if (!CommandsAutopilot(call) || call.game.multiplayer.IsFurtherMonitor())
        return false;
    const AIShip& pilot = call.Ship().GetAI();
    return pilot.GetTaskCount() == 0 ||
           (!call.IsLever() && (pilot.FindAutoLanding() || call.action == Action::Engine_Fwd));
}
// One of his ship's, or of a port's.
bool AimsTower(const Call& call) {
    return IsAtGunPost(call) ? HasShip(call) && !call.game.IsCutScene()
                             : IsOutside(call) && call.Ship().observerType != ShipTarn::FromShip;
}
bool Steers(const Call& call) { return call.IsLever() ? HasShip(call) : Flies(call); }
// At the guns of a tower there is nothing to choose. The wheel moves the eye while it circles the ship.
bool ChoosesWeapons(const Call& call) {
    return IsOnBoard(call) && !AimsTower(call) && !call.Ship().views.IsOrbit();
}

// ---- Engines

// A stick that nobody heeds counts as let go: else the ship would turn on by what it heard last.
void Steer(const Call& call, EngineChannel channel, float ShipTarn::*axis, float direction) {
    if (!call.IsLever())
        return call.Ship().RequestEngine(channel, call.IsDown());
    const bool isHeeded = Flies(call) || AimsTower(call);
    call.Ship().*axis = isHeeded ? direction * call.value : 0;
    if (!isHeeded)
        call.game.actionBindings->PressLater(call.action);
}

template <EngineChannel Channel>
void Push(const Call& call) {
    call.Ship().RequestEngine(Channel, call.IsDown());
}

// One lever for both engines. The orbital one heeds it until it has stood at rest.
void MoveThrottle(const Call& call) {
    constexpr float rest = 0.01f; // of a pad's trigger, which nobody pulls while he flies with the keys
    ShipEngine &planetary = call.Ship().GetEngine(FwdPlanetary), &orbital = call.Ship().GetEngine(FwdOrbital);
    const float before = planetary.followsCommanded ? planetary.commanded : 0;
    if (before == 0 && call.value < rest)
        return;
    planetary.followsCommanded = true;
    orbital.followsCommanded =
        call.HasModifier() || orbital.current > 1 || (orbital.followsCommanded && before > 0);
    planetary.commanded = orbital.commanded = call.value < rest ? 0 : call.value;
    if (orbital.followsCommanded)
        call.Ship().GetAI().ClearListChanged();
}

// A key pushes as long as it is held.
void Throttle(const Call& call) {
    if (call.IsLever())
        return MoveThrottle(call);
    ShipTarn& ship = call.Ship();
    const int channel = call.HasModifier() ? FwdOrbital : FwdPlanetary;
    if (call.IsDown()) {
        if (channel == FwdOrbital && !ship.IsSystemWorking(OrbitalEngines))
            ship.Answer("pager_orbital_broken");
        ship.GetAI().EndAutoLanding();
        ship.GetAI().ClearListChanged();
        for (const int driven : {FwdPlanetary, FwdOrbital}) // by a lever
            ship.GetEngine(driven).followsCommanded = false;
    }
    ship.RequestEngine(FwdPlanetary, call.IsDown() && channel == FwdPlanetary);
    ship.RequestEngine(FwdOrbital, call.IsDown() && channel == FwdOrbital);
}

void Reverse(const Call& call) {
    call.Ship().RequestEngine(RevPlanetary, call.IsDown() && !call.HasModifier());
    call.Ship().RequestEngine(RevOrbital, call.IsDown() && call.HasModifier());
}

// Help for as long as the key is held; then what the player has chosen in the menu is in force again. Alone
// the key levels the ship at any speed. An autopilot flies by its own rules, also while the key is let go.
void HelpPilot(const Call& call) {
    if (call.Ship().GetAI().GetTaskCount() > 0)
        return;
    const bool isModified = call.HasModifier() || call.flags & ActionSecondModifier;
    const int help = FilterVelocity | (isModified ? +LevelWings : HoldLevel | LevelNow);
    call.Ship().SetPhysicsFlags(
        static_cast<std::uint8_t>(GetGlobalPhysicsFlags() | (call.IsDown() ? help : 0)));
}

// Also when the other key came first.
void ModifyHelp(const Call& call) { call.game.actionBindings->PressLater(Action::Physics_Special_Key); }

// Whoever brakes already needn't let go to end the orbital drive, nor to brake on after it.
void Modify(const Call& call) {
    call.Ship().GetWeapons().fireAllPrimary = call.IsDown();
    ModifyHelp(call);
    if (call.Ship().GetEngine(FwdOrbital).current > 1 || call.Ship().GetEngine(RevOrbital).request)
        call.game.actionBindings->PressLater(Action::Engine_Rev);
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

template <void (*Give)(GameApp&)>
void Order(const Call& call) {
    Give(call.game);
}

// ---- Weapons

template <Weapon::Kind Kind>
void PullTrigger(const Call& call) {
    if (call.IsDown() && call.Ship().views.IsOrbit())
        call.Ship().Answer("pager_other_view");
    call.Ship().triggers.Hold(Kind, call.IsDown());
}

template <int Step>
void ChooseWeapon(const Call& call) {
    Triggers& triggers = call.Ship().triggers;
    const std::vector<const Weapon*> before = triggers.ListWeapons();
    call.HasModifier() ? triggers.ChooseSecondary(Step) : triggers.ChoosePrimary(Step);
    if (triggers.ListWeapons() == before)
        call.Ship().Answer("pager_no_other_weapon");
}

// ---- Targets

void Select(const Call& call, TargetKey key) {
    if (SelectTarget(call.Ship(), key))
        return;
    const bool isFriend = key == TargetKey::FriendlyDock || key == TargetKey::WingLeader;
    call.Ship().Answer(isFriend ? "pager_no_friend" : "pager_no_enemy");
}
template <TargetKey Key>
void SelectNearest(const Call& call) {
    Select(call, Key);
}

void SelectEnemy(const Call& call) {
    const bool other = call.flags & ActionSecondModifier;
    if (call.HasModifier())
        Select(call, other ? TargetKey::EnemyCruiser : TargetKey::EnemyPart);
    else
        Select(call, other ? TargetKey::Attacker : TargetKey::Enemy);
}

template <PartStep Step>
void AimAt(const Call& call) {
    if (!AimAtPart(Step))
        call.Ship().Answer("pager_no_parts");
}

// As long as the key is held, whatever comes under the cursor is selected.
void SelectByMouse(const Call& call) {
    ShipTarn& ship = call.Ship();
    ship.selectsByCursor = ShipTarn::Nothing;
    if (!call.IsDown())
        return;
    if (call.flags & ActionSecondModifier)
        return Select(call, call.HasModifier() ? TargetKey::WingLeader : TargetKey::FriendlyDock);
    ship.selectsByCursor = call.HasModifier() ? ShipTarn::Parts : ShipTarn::Objects;
    const dmLocationObject* const chosen = GetSelectedWorldObject();
    const bool isFighting = chosen && chosen->Hostility == Enemy; // who misses the next one keeps his
    if (call.HasModifier())
        SelectPartByCursor(ship);
    else if (!SelectTargetByCursor(ship) && !isFighting)
        SelectGoalByCursor(ship);
    if (!GetSelectedWorldObject() && !GetSelectedWorldPoint())
        ship.Answer("pager_nothing_there");
}

// Picks up, goes on (also with who stands there), gives up. With nobody on the line it shows whom one can
// call.
void UsePhone(const Call& call) {
    const Interior* const interior = call.game.GetCurrentInterior();
    InteriorRoom* const room = interior ? interior->GetCurrentRoom() : nullptr;
    if (room && (!room->IsHidden() || room->talk.IsTalking()))
        return room->talk.PassLine();
    PlayerClient& phone = *call.game.phone;
    HudMenu* const menu = call.game.hudMenu.get();
    if (phone.HasJustEnded()) // he wanted to hear the next line
        return;
    if (phone.GetLine() != Client::Line::Idle || phone.IsBusy() || !menu || !HasShip(call))
        return phone.TakeKey();
    if (phone.GetPhoneBook().empty() && !menu->IsOn(HudCommand::OpenPhone))
        return call.Ship().Answer("pager_nobody_calls");
    menu->Send(menu->IsOn(HudCommand::OpenPhone) ? HudCommand::ClosePhone : HudCommand::OpenPhone);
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

// ---- The game

void SwitchRadar(const Call& call) {
    if (call.HasModifier())
        call.Ship().showsRadar = !call.Ship().showsRadar;
    else
        SwitchRadarRange(call.game);
}

// Whoever is tired of a film or of waiting presses once too often: he still wants to steer.
bool SkipsWhatIsOver(const GameApp& game) {
    const bool barsWithdraw = game.wideScreen && game.wideScreen->GetOffset() > 0;
    return game.hearsLate || barsWithdraw;
}

void SkipOrSwitchMouse(const Call& call) {
    const Interior* const interior = call.game.GetCurrentInterior();
    if (InteriorRoom* room = interior ? interior->GetCurrentRoom() : nullptr) {
        room->Skip();
    } else if (call.game.IsCutScene()) {
        const N5cHandle event = MakeEvent("FilmSkip");
        call.game.vm->PostEvent(event);
        if (call.game.playerShip)
            call.Ship().GetDocking().SkipFilm();
    } else if (interior || SkipsWhatIsOver(call.game)) {
        return; // in a dock the mouse points anyway: he would notice only behind it
    } else if (HasShip(call) && call.Ship().views.IsOrbit()) {
        call.Ship().Answer("pager_other_view"); // the mouse turns the eye there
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
    if (call.game.hudMenu)
        call.game.hudMenu->ShowMissionTasks();
    call.game.SelectActiveGuiSystem();
}

void QuickSave(const Call& call) {
    call.game.SaveGame(call.HasModifier() ? SaveOrder() : SaveOrder{.name = "QuickSave", .quick = true});
}

// Whoever has lost his ship goes on with what was saved last, however that was saved.
void QuickLoad(const Call& call) {
    if (!call.game.WaitForSaves()) // nobody loses the game that he wanted to keep
        return;
    std::string file = call.game.profile.GetFolder() + "QuickSave.n5c";
    if (call.game.playerShip && call.Ship().destroyed)
        file = FindNewestSave(call.game.profile.GetFolder(), call.game.world.get());
    const std::string refusal = FileExists(file)
                                    ? FindObstacle(file, call.game.world.get())
                                    : call.game.actionBindings->NameInputs(Localise("pager_no_quick_save"));
    if (!refusal.empty()) { // the game that he is in goes on
        if (call.game.scenario)
            call.game.scenario->pager.AddAtOnce(refusal);
        return;
    }
    call.game.requests.startScript = file;
    call.game.requests.returnToMenu = call.game.requests.startWorld = true;
}

void OpenMenu(const Call& call) {
    if (N5sSystem* sounds = N5sSystem::Get())
        sounds->PauseCategories({SOUND_SPEECH, SOUND_EFFECTS, SOUND_ENGINES});
    call.game.menu = MakeMenu(call.game, MenuEscape);
    call.game.ReleaseHeldActions();
    call.game.SelectActiveGuiSystem();
}

void OpenConsole(const Call& call) {
    if (!call.game.console)
        return;
    call.game.ReleaseHeldActions(); // the keys are the console's now
    call.game.console->Activate(true);
}

// What is held is pressed again anyway. Whoever presses a key twice because nothing happens means it once.
void RememberInFilm(const Call& call) {
    std::vector<int>& actions = call.game.requests.afterFilm;
    if (!call.IsDown() || !call.game.IsCutScene() ||
        call.game.actionBindings->GetActionFlags(call.action) & TakesRelease)
        return;
    std::erase(actions, call.action);
    actions.push_back(call.action);
}

struct Row {
    int action;
    bool (*isAllowed)(const Call&);
    void (*run)(const Call&);
};

const Row Rows[] = {
    {Action::YawLeft, Steers, [](const Call& c) { Steer(c, YawLeft, &ShipTarn::joystickYaw, -1); }},
    {Action::YawRight, Steers, [](const Call& c) { Steer(c, YawRight, &ShipTarn::joystickYaw, 1); }},
    {Action::PitchUp, Steers, [](const Call& c) { Steer(c, PitchUp, &ShipTarn::joystickPitch, -1); }},
    {Action::PitchDown, Steers, [](const Call& c) { Steer(c, PitchDown, &ShipTarn::joystickPitch, 1); }},
    {Action::RollLeft, Steers, [](const Call& c) { Steer(c, RollLeft, &ShipTarn::joystickRoll, -1); }},
    {Action::RollRight, Steers, [](const Call& c) { Steer(c, RollRight, &ShipTarn::joystickRoll, 1); }},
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
    {Action::Physics_Special_Key, Flies, HelpPilot},
    {Action::ModifyKey, Flies, Modify},
    {Action::ModifyKey_LAlt, Flies, ModifyHelp},

    {Action::AutopilotFree, CommandsAutopilot, Order<TakeStick>},
    {Action::AutoLanding, CommandsAutopilot, Order<LandHere>},
    {Action::AutopilotFlyToObject, CommandsAutopilot, Order<FlyToSelected>},
    {Action::AutopilotFlyInto, CommandsAutopilot, Order<FlyIntoSelected>},
    {Action::AutopilotWing, CommandsAutopilot, Order<JoinSelectedWing>},
    {Action::SelectWingLeader, IsOnBoard, SelectNearest<TargetKey::WingLeader>},
    {Action::Shassi, Flies, Order<ToggleLandingGear>},
    {Action::UseShield, IsOutside, Order<ToggleShield>},
    {Action::Stealth, IsOutside, Order<ToggleStealth>},
    {Action::ExtinguishFire, HasShip, Order<PutOutFires>},
    {Action::Geo_Mode, IsOnBoard, Order<ToggleGeoScanner>},
    {Action::Geo_Up, IsOnBoard, Order<LookDeeper>},
    {Action::Geo_Down, IsOnBoard, Order<LookLessDeep>},

    {Action::PrimaryFire, Fires, PullTrigger<Weapon::Primary>},
    {Action::SecondaryFire, Fires, PullTrigger<Weapon::Secondary>},
    {Action::FireAllLasers, Fires, [](const Call& c) { c.Ship().triggers.allLasers = c.IsDown(); }},
    {Action::FireAllKinetics, Fires, [](const Call& c) { c.Ship().triggers.allKinetics = c.IsDown(); }},
    {Action::FireAllEnergy, Fires, [](const Call& c) { c.Ship().triggers.allEnergy = c.IsDown(); }},
    {Action::NextWeapon, ChoosesWeapons, ChooseWeapon<1>},
    {Action::PrevWeapon, ChoosesWeapons, ChooseWeapon<-1>},
    {Action::CounterMissile, Flies, Order<FireDecoy>},

    {Action::SelectByMouse, IsOnBoard, SelectByMouse},
    {Action::SelectEnemy, IsOnBoard, SelectEnemy},
    {Action::SelectAttackEnemy, IsOnBoard, SelectNearest<TargetKey::Attacker>},
    {Action::SelectEnemyCruiser, IsOnBoard, SelectNearest<TargetKey::EnemyCruiser>},
    {Action::SelectFriendCruiser, IsOnBoard, SelectNearest<TargetKey::FriendlyDock>},

    {Action::NextCruiserSystem, IsOnBoard, AimAt<PartStep::Next>},
    {Action::PrevCruiserSystem, IsOnBoard, AimAt<PartStep::Previous>},
    {Action::NextLevelCruiserSystem, IsOnBoard, AimAt<PartStep::Inner>},
    {Action::PrevLevelCruiserSystem, IsOnBoard, AimAt<PartStep::Outer>},
    {Action::ShowPager, HasShip, ShowPager},
    {Action::Phone, HasPhone, UsePhone},

    {Action::ShowMissionTasks, MayShowTasks, ShowMissionTasks},
    {Action::NextHudMode, HasHud, [](const Call& c) { c.game.hud->NextHudMode(); }},
    {Action::PrevHudMode, HasHud, [](const Call& c) { c.game.hud->PrevHudMode(); }},
    {Action::RenderSiluettes, HasHud, [](const Call& c) { c.game.hud->ToggleSilhouettes(); }},
    {Action::HudHeightRenderType, HasHud, [](const Call& c) { c.game.hud->ToggleHeightRenderType(); }},
    {Action::HUDHelp, Always, [](const Call& c) { c.game.showsHudHelp = c.IsDown(); }},
    {Action::ShowSubtitles, Always,
     [](const Call& c) {
         if (!c.game.subtitles)
             return;
         c.game.subtitles->visible = !c.game.subtitles->visible;
         if (c.game.playerShip)
             c.Ship().Answer(c.game.subtitles->visible ? "pager_subtitles_on" : "pager_subtitles_off");
     }},
    {Action::AutoMouseMode, Always, SkipOrSwitchMouse},

    {Action::RadarMode, IsOnBoard, SwitchRadar},
    {Action::NextViewMode, ChoosesView,
     [](const Call& c) {
         c.Ship().views.Next();
         c.game.camera.cut = true;
     }},
    {Action::NextViewTowerMode, ChoosesView, Order<TakeNextTurret>},
    {Action::CameraObserve_Up, HasShipOrWreck, Observe<1, 0>},
    {Action::CameraObserve_Up_Right, HasShipOrWreck, Observe<1, 1>},
    {Action::CameraObserve_Right, HasShipOrWreck, Observe<0, 1>},
    {Action::CameraObserve_Down_Right, HasShipOrWreck, Observe<-1, 1>},
    {Action::CameraObserve_Down, HasShipOrWreck, Observe<-1, 0>},
    {Action::CameraObserve_Down_Left, HasShipOrWreck, Observe<-1, -1>},
    {Action::CameraObserve_Left, HasShipOrWreck, Observe<0, -1>},
    {Action::CameraObserve_Up_Left, HasShipOrWreck, Observe<1, -1>},
    {Action::CameraObserve_Center, HasShipOrWreck,
     [](const Call& c) { c.Ship().views.observeCentre = c.IsDown(); }},

    {Action::QuickSave, PlaysAlone, QuickSave},
    {Action::QuickLoad, PlaysAlone, QuickLoad},
    {Action::MainMenu, Always, OpenMenu},
    {Action::ScreenShot, Always, [](const Call& c) { c.game.requests.screenshot = true; }},
    {Action::MouseX, HasShipOrWreck,
     [](const Call& c) {
         c.Ship().MoveMouse({c.GetMove(), 0, 0});
     }},
    {Action::MouseY, HasShipOrWreck,
     [](const Call& c) {
         c.Ship().MoveMouse({0, c.GetMove(), 0});
     }},
    {Action::MouseWheel, HasShipOrWreck,
     [](const Call& c) {
         c.Ship().MoveMouse({0, 0, c.GetMove()});
     }},
    {Action::Pause, Always, [](const Call& c) { c.game.SetPause(!c.game.IsPaused()); }},
    {Action::OpenConsole, Always, OpenConsole},
};

} // namespace

void GameApp::Act(int action) { OnAction(action, ActionPressed, 0, 0, this); }

void GameApp::OnAction(int action, std::uint32_t flags, float value, int, void* context) {
    const Call call{*static_cast<GameApp*>(context), action, flags, value};
    const Row* row = std::ranges::find(Rows, action, &Row::action);
    if (row == std::end(Rows))
        return;
    // What was pressed can be let go, whatever has happened since.
    const bool letsGo = (flags & ActionReleased) && call.game.playerShip;
    const bool isIdleStick = (flags & ActionAxisMoved) && !SteersByJoystick(call.game);
    if (letsGo || (!isIdleStick && row->isAllowed(call)))
        return row->run(call);
    RememberInFilm(call);
    if (flags & (ActionPressed | ActionAxisMoved)) {
        call.game.actionBindings->PressLater(action);
        if ((flags & (ActionPressed | ActionAgain)) == ActionPressed)
            ExplainRefusal(call.game, action);
    }
}
