#include "ai/ai_ship.h"
#include "engine/gui/console.h"
#include "engine/script/vm.h"
#include "hudmenus/hud.h"
#include "interiors/subtitles.h"
#include "mission/scenario.h"
#include "player/phone.h"
#include "ships/ship_docking.h"
#include "ships/ship_parts.h"
#include "stations/station_kinds.h"
#include "tests/games/pilot.h"
#include "universe/location.h"
#include "world/selection.h"
#include "world/ship.h"
#include "world/world.h"

namespace {

GameApp& Game() { return Pilot::Game(); }
ShipTarn& MyShip() { return Pilot::Ship(); }

enum Situation : unsigned { Flight = 1, Autopilot = 2, Docking = 4, Film = 8, Always = 15 };

// What a key of its own changes, and in which situations.
struct Row {
    Action::Id action;
    unsigned works;
    int (*look)();
    bool withModifier = false;
};

template <EngineChannel Channel>
int Pushes() {
    return MyShip().GetEngine(Channel).request;
}

// The first letter of what the autopilot does.
int GetOrder() {
    const AIShipTask* const task = MyShip().GetAI().GetTask(0);
    return task ? task->GetTypeName()[0] : 0;
}

constexpr const char* Picture = "screenshots/photo0000.bmp";

const Row Rows[] = {
    {Action::PitchUp, Flight, Pushes<PitchUp>},
    {Action::PitchDown, Flight, Pushes<PitchDown>},
    {Action::YawLeft, Flight, Pushes<YawLeft>},
    {Action::YawRight, Flight, Pushes<YawRight>},
    {Action::RollLeft, Flight, Pushes<RollLeft>},
    {Action::RollRight, Flight, Pushes<RollRight>},
    {Action::Up, Flight, Pushes<EngineUp>},
    {Action::Down, Flight, Pushes<EngineDown>},
    {Action::Left, Flight, Pushes<EngineLeft>},
    {Action::Right, Flight, Pushes<EngineRight>},
    {Action::Engine_Fwd, Flight | Autopilot, Pushes<FwdPlanetary>},
    {Action::Engine_Fwd, Flight | Autopilot, Pushes<FwdOrbital>, true},
    {Action::Engine_Rev, Flight, Pushes<RevPlanetary>},
    {Action::Engine_Rev, Flight, Pushes<RevOrbital>, true},
    {Action::Booster, Flight, [] { return int(MyShip().IsAfterburnerOn()); }},
    {Action::ModifyKey, Flight, [] { return int(MyShip().GetWeapons().fireAllPrimary); }},
    {Action::Physics_Special_Key, Flight, [] { return int(MyShip().GetPhysicsFlags()); }, true},
    {Action::Shassi, Flight | Docking,
     [] { return int(MyShip().GetGearPosition() * 1000000); }}, // docks need it

    {Action::AutopilotFree, Autopilot, GetOrder},
    {Action::AutopilotFlyToObject, Flight | Autopilot, GetOrder},
    {Action::AutopilotFlyInto, Flight | Autopilot, GetOrder},

    {Action::PrimaryFire, Flight | Autopilot | Docking, [] { return int(MyShip().triggers.IsHeld()); }},
    {Action::SecondaryFire, Flight | Autopilot | Docking, [] { return int(MyShip().triggers.IsHeld()); }},
    {Action::FireAllLasers, Flight | Autopilot | Docking, [] { return int(MyShip().triggers.allLasers); }},
    {Action::FireAllKinetics, Flight | Autopilot | Docking,
     [] { return int(MyShip().triggers.allKinetics); }},
    {Action::FireAllEnergy, Flight | Autopilot | Docking, [] { return int(MyShip().triggers.allEnergy); }},
    {Action::UseShield, Flight | Autopilot | Docking, [] { return int(MyShip().IsShieldOn()); }},
    {Action::ExtinguishFire, Always, [] { return int(MyShip().GetParts().hullFire.IsBurning()); }},
    {Action::SelectEnemy, Always, [] { return int(GetSelectedWorldObject()->Hostility); }},

    {Action::ShowPager, Always, [] { return int(Game().scenario->pager.visible); }, true},
    {Action::ShowSubtitles, Always, [] { return int(Game().subtitles->visible); }},
    {Action::HUDHelp, Always, [] { return int(Game().showsHudHelp); }},
    {Action::AutoMouseMode, Flight | Autopilot | Docking, [] { return int(MyShip().UsesMouseSteering()); }},
    {Action::NextViewMode, Always, [] { return MyShip().viewMode * 10 + MyShip().behaviour; }},
    {Action::ShowMissionTasks, Flight | Autopilot | Docking,
     [] { return int(Game().hud->menu->IsMenuActive()); }},

    {Action::Pause, Always, [] { return int(Game().IsPaused()); }},
    {Action::OpenConsole, Always, [] { return int(Game().console->IsOpen()); }},
    {Action::MainMenu, Always, [] { return int(Game().menu != nullptr); }},
    {Action::ScreenShot, Always, [] { return int(FileExists(Picture)); }},
    {Action::QuickSave, Flight | Autopilot, [] { return int(FileExists(Pilot::SaveNamed("QuickSave"))); }},
};

// ---- Situations

Exterior& FindHarbour() {
    for (Exterior* exterior : AllCollection<Exterior>::Array)
        if (exterior->GetDescription() && exterior->GetDescription()->Name == "Harbour")
            return *exterior;
    throw std::runtime_error("there is no harbour");
}

void FlyIntoDock(Player& player) {
    Exterior& harbour = FindHarbour();
    player.WaitUntil([&] { return harbour.IsLoaded(); });
    MyShip().GetAI().FlyToPoint({}); // of a pilot only the speed counts
    for (const Exterior::CheckPoint& point : harbour.GetCheckPoints()) {
        if (MyShip().GetDocking().HoldsShip())
            return;
        MyShip().SetPosition(harbour.ToLocation(point.position));
        MyShip().SetVelocity({});
        player.Wait();
    }
}

// Time hardly passes, so nothing but the keys changes anything.
void Prepare(Player& player, unsigned situation) {
    Game().clock.fixedStepMode = true;
    Game().clock.fixedStep = 0.001f;
    Game().phone->HangUp();                                     // its answers have keys, too
    player.WaitUntil([] { return !Game().console->IsOpen(); }); // it takes the keys until it has slid out
    if (situation == Docking && !MyShip().GetDocking().IsOnItsWay())
        FlyIntoDock(player);
    if (situation != Docking)
        MyShip().GetAI().CancelAllTasks();
    if (situation == Autopilot)
        Game().vm->RunString("scenario.playerShip.ai.setTask('TempShip');"); // which leaves the engines alone
    situation == Film ? Game().ShowLetterbox() : Game().HideLetterbox();
    MyShip().SetBehaviour(Views::Chase);
    MyShip().GetParts().hullFire.Ignite();
    SelectWorldObject(Game().world->FindObject("Terna Gate"));
    for (const std::string& file : {std::string(Picture), Pilot::SaveNamed("QuickSave")})
        DeleteFile(file);
}

void Hold(Player& player, int action, bool down) {
    const ActionBindings& bindings = *Game().actionBindings;
    const int key = bindings.FindKeyForAction(action), button = bindings.FindMouseEventForAction(action);
    InjectInput(key >= 0 ? InputKind::Keyboard : InputKind::Mouse,
                std::uint32_t(key >= 0 ? key : 12 + button), down ? InputPressed : 0);
    player.Wait(2);
}

bool Changes(Player& player, const Row& row) {
    const int before = row.look();
    if (row.withModifier)
        Hold(player, Action::ModifyKey, true);
    Hold(player, row.action, true);
    const bool changes = row.look() != before;
    Hold(player, row.action, false);
    if (changes && row.look() != before) { // pressed once more it goes back
        Hold(player, row.action, true);
        Hold(player, row.action, false);
    }
    if (row.withModifier)
        Hold(player, Action::ModifyKey, false);
    return changes;
}

void MoveStick(float way) {
    constexpr std::uint32_t x = AxisEvent;
    ActionBindings& bindings = *Game().actionBindings;
    bindings.GetDispatchFunction()(x, 0, way, &bindings);
}

} // namespace

// Each as it is bound when nobody has changed it.
TEST(Keys, DoWhatTheirNamesSayWhereTheyMay) {
    EXPECT_EQ(PlayTarn([&](Player& player) {
                  Pilot pilot(player);
                  pilot.StartNewGame();
                  player.WaitUntil([] { return MyShip().IsLoaded(); });
                  for (const unsigned situation : {Flight, Autopilot, Film, Docking})
                      for (const Row& row : Rows) {
                          Prepare(player, situation);
                          EXPECT_EQ(Changes(player, row), (row.works & situation) != 0)
                              << "action " << row.action << " in situation " << situation;
                      }

                  // What was pressed before a film can be let go in it.
                  MyShip().GetDocking().LetGo();
                  Hold(player, Action::Engine_Fwd, true);
                  Game().ShowLetterbox();
                  Hold(player, Action::Engine_Fwd, false);
                  EXPECT_FALSE(Pushes<FwdPlanetary>());
              }),
              0);
}

TEST(Sticks, SteerTheShipAndItsTowers) {
    EXPECT_EQ(PlayTarn([&](Player& player) {
                  Pilot pilot(player);
                  pilot.StartNewGame();
                  MoveStick(0.5f);
                  EXPECT_EQ(MyShip().joystickYaw, 0) << "the mouse steers";
                  Game().primaryInput = 1;
                  MoveStick(0.5f);
                  EXPECT_EQ(MyShip().joystickYaw, 0.5f);
                  Game().ShowLetterbox();
                  MoveStick(0.4f);
                  EXPECT_EQ(MyShip().joystickYaw, 0) << "in a film";
                  Game().HideLetterbox();
                  MyShip().observerType = ShipTarn::FromTower;
                  MoveStick(-0.5f);
                  EXPECT_EQ(MyShip().joystickYaw, -0.5f);
                  MyShip().observerType = ShipTarn::FromShip;
              }),
              0);
}
