/*
 * Works keys, mouse and controller and checks what the ship and the game make of them. The first
 * test walks a table: for a situation and a row, Prepare sets the state, and Changes presses the
 * input and compares what the row looks at before and during the press. The other tests follow
 * single inputs through pauses, films, gates, menus and the autopilot. Most input goes through
 * Hold and MoveStick, which inject it and then let a frame pass, so that the game can heed it
 * before the next check.
 */
#include "ai/ai_ship.h"
#include "app/game_start.h"
#include "app/loading_screen.h"
#include "app/wide_screen.h"
#include "engine/core/string_table.h"
#include "engine/gui/console.h"
#include "engine/script/vm.h"
#include "game/hud.h"
#include "game/menu_commands.h"
#include "interiors/subtitles.h"
#include "mission/live_objects.h"
#include "objects/location.h"
#include "objects/multitarget_object.h"
#include "objects/scenario.h"
#include "people/phone.h"
#include "platform/clock.h"
#include "player/aimed_part.h"
#include "ships/ship_docking.h"
#include "ships/ship_parts.h"
#include "stations/station_kinds.h"
#include "tests/games/pilot.h"
#include "world/selection.h"
#include "world/ship.h"
#include "world/world.h"

namespace {

// One bit for a situation, so that a row can name several: Flight | Docking is 1 + 4 = 5. Always
// is the sum of the four, 1 + 2 + 4 + 8 = 15.
enum Situation : unsigned { Flight = 1, Autopilot = 2, Docking = 4, Film = 8, Always = 15 };
enum Modifier : unsigned { Ctrl = 1, Alt = 2 };

// What an input changes as it is bound when nobody has changed it, and in which situations.
struct Row {
    Action::Id action;
    // A bit that isn't set is a demand as well: in that situation the input has to change nothing.
    unsigned works;
    // A plain function pointer, which can't carry a value of its own. That is why the functions
    // below take their letter, channel or direction as a template argument.
    int (*look)();
    unsigned modifiers = 0;
};

// What the display is asked to show; how it looks is tried elsewhere.
class NotedDisplay : public HUD {
public:
    bool Accepts(LiveObject&, int&) override { return false; }
    void Draw(Pass) override {}
    void BeginStencilMark() override {}
    void EndStencilMark() override {}
    void NextHudMode() override { asked = 'n'; }
    void PrevHudMode() override { asked = 'p'; }
    void ToggleSilhouettes() override { asked = 's'; }
    void ToggleHeightRenderType() override { asked = 'h'; }
    // Letter of the last request, or 0. Prepare sets it back, since the same request made twice
    // would otherwise show no change.
    int asked = 0;
};

template <int Letter>
int IsDisplayAsked() {
    // The cast isn't checked at run time: it holds because BeginGame has put a NotedDisplay in the
    // place of the game's own display.
    return static_cast<NotedDisplay&>(*Game().hud).asked == Letter;
}

template <EngineChannel Channel>
int Pushes() {
    return MyShip().GetEngine(Channel).request;
}

template <int Pitch, int Yaw>
int LooksTowards() {
    return MyShip().views.observePitch == Pitch && MyShip().views.observeYaw == Yaw;
}

// The first letter of what the autopilot does.
int GetOrder() {
    // Gives 0 without a task. Replacing one task by another shows as a change if their first
    // letters differ, so a new row for the autopilot needs a task whose letter isn't that of the
    // one set by Prepare.
    const AIShipTask* const task = MyShip().GetAI().GetTask(0);
    return task ? task->GetTypeName()[0] : 0;
}

template <int Letter>
int IsSelected() {
    // Nothing selected counts as no match. The first letter of the name suffices because the
    // letters asked for (I, R, T, H and G) differ from one another and from the L of the Landing
    // Beacon, which Prepare selects.
    const dmLocationObject* const record = GetSelectedWorldObject();
    return record && record->Name.CharPtr()[0] == Letter;
}

// Weapons 0 and 2 switched on give 1 + 4 = 5, so changing from one weapon to another shows even
// though their number stays the same.
int GetChosenWeapons() { // a bit for each
    int chosen = 0;
    for (int i = 0; i < MyShip().GetWeapons().Count(); ++i)
        chosen |= MyShip().GetWeapons()[i].IsActivated() << i;
    return chosen;
}

// Reads the last weapon, so BeginGame has to list the decoys last, and there has to be at least
// one weapon: with a count of 0 the index would be -1.
int GetDecoys() {
    const Weapons& weapons = MyShip().GetWeapons();
    return weapons[weapons.Count() - 1].GetAmmo();
}

constexpr const char *Picture = "screenshots/photo0000.bmp", *OldSave = "old";

// Prepare writes the old text into the save before a row, so a save made by the game differs from
// it, even if one of that name was there before.
int HasNewSave() { return ReadWholeFile(Pilot::SaveNamed("QuickSave")) != OldSave; }

constexpr unsigned ByPlayer = Flight | Autopilot | Docking;

// An action has a further row where modifiers give it another effect, and the look function has to
// see that effect within a frame whose step is 0.001. Hence the gear position is multiplied by
// 1000000: a movement of 0.0001 turns into 100, while it would be cut to 0 as it is.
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
    {Action::Engine_Fwd, Flight | Autopilot, Pushes<FwdOrbital>, Ctrl},
    {Action::Engine_Rev, Flight, Pushes<RevPlanetary>},
    {Action::Engine_Rev, Flight, Pushes<RevOrbital>, Ctrl},
    {Action::Booster, Flight, [] { return int(MyShip().IsAfterburnerOn()); }},
    {Action::ModifyKey, Flight, [] { return int(MyShip().GetWeapons().fireAllPrimary); }},
    {Action::Physics_Special_Key, Flight, [] { return int(MyShip().GetPhysicsFlags()); }},
    {Action::Physics_Special_Key, Flight, [] { return int(MyShip().GetPhysicsFlags()); }, Ctrl},
    {Action::Shassi, Flight | Docking,
     [] { return int(MyShip().GetGearPosition() * 1000000); }}, // docks need it
    {Action::CounterMissile, Flight, GetDecoys},

    {Action::AutopilotFree, Autopilot, GetOrder},
    {Action::AutopilotFlyToObject, Flight | Autopilot, GetOrder},
    {Action::AutopilotFlyInto, Flight | Autopilot, GetOrder},

    {Action::PrimaryFire, ByPlayer, [] { return int(MyShip().triggers.IsHeld()); }},
    {Action::SecondaryFire, ByPlayer, [] { return int(MyShip().triggers.IsHeld()); }},
    {Action::FireAllLasers, ByPlayer, [] { return int(MyShip().triggers.allLasers); }},
    {Action::FireAllKinetics, ByPlayer, [] { return int(MyShip().triggers.allKinetics); }},
    {Action::FireAllEnergy, ByPlayer, [] { return int(MyShip().triggers.allEnergy); }},
    {Action::NextWeapon, Always, GetChosenWeapons},
    {Action::PrevWeapon, Always, GetChosenWeapons},
    {Action::NextWeapon, Always, GetChosenWeapons, Ctrl},
    {Action::PrevWeapon, Always, GetChosenWeapons, Ctrl},
    {Action::UseShield, ByPlayer, [] { return int(MyShip().IsShieldOn()); }},
    {Action::Stealth, ByPlayer, [] { return int(MyShip().IsStealthed()); }},
    {Action::ExtinguishFire, Always, [] { return int(MyShip().GetShipRecord()->Burning); }},
    {Action::RadarMode, Always, [] { return MyShip().radarRange; }},
    {Action::RadarMode, Always, [] { return int(MyShip().showsRadar); }, Ctrl},
    {Action::Geo_Mode, Always, [] { return int(MyShip().GetDescription()->HasGeoScanner()); }},
    {Action::Geo_Up, Always, [] { return int(Game().groundView.changed); }},
    {Action::Geo_Down, Always, [] { return int(Game().groundView.changed); }},

    {Action::SelectEnemy, Always, IsSelected<'I'>},               // the intruder
    {Action::SelectEnemy, Always, IsSelected<'R'>, Ctrl},         // a part of the cruiser, which is nearer
    {Action::SelectEnemy, Always, IsSelected<'T'>, Alt},          // the trader, who attacks
    {Action::SelectEnemy, Always, IsSelected<'R'>, Ctrl | Alt},   // the cruiser
    {Action::SelectByMouse, Always, IsSelected<'H'>, Alt},        // the harbour
    {Action::SelectByMouse, Always, IsSelected<'G'>, Ctrl | Alt}, // the guard, who leads a wing
    {Action::SelectByMouse, Always, [] { return int(MyShip().selectsByCursor); }},
    {Action::SelectByMouse, Always, [] { return int(MyShip().selectsByCursor == ShipTarn::Parts); }, Ctrl},
    {Action::NextCruiserSystem, Always, GetAimedPart},
    {Action::PrevCruiserSystem, Always, GetAimedPart},
    {Action::NextLevelCruiserSystem, Always, GetAimedPart},
    {Action::PrevLevelCruiserSystem, Always, GetAimedPart},

    {Action::ShowPager, Always, [] { return int(Game().scenario->pager.visible); }, Ctrl},
    {Action::ShowSubtitles, Always, [] { return int(Game().subtitles->visible); }},
    {Action::HUDHelp, Always, [] { return int(Game().showsHudHelp); }},
    {Action::NextHudMode, Always, IsDisplayAsked<'n'>},
    {Action::PrevHudMode, Always, IsDisplayAsked<'p'>},
    {Action::RenderSiluettes, Always, IsDisplayAsked<'s'>},
    {Action::HudHeightRenderType, Always, IsDisplayAsked<'h'>},
    {Action::ShowMissionTasks, ByPlayer, [] { return int(Game().hudMenu->IsMenuActive()); }},

    {Action::AutoMouseMode, ByPlayer, [] { return int(MyShip().UsesMouseSteering()); }},
    {Action::NextViewMode, Always, [] { return MyShip().viewMode * 10 + MyShip().behaviour; }},
    {Action::NextViewTowerMode, Always, [] { return MyShip().observerType; }},
    {Action::CameraObserve_Up, Always, LooksTowards<1, 0>},
    {Action::CameraObserve_Up_Right, Always, LooksTowards<1, 1>},
    {Action::CameraObserve_Right, Always, LooksTowards<0, 1>},
    {Action::CameraObserve_Down_Right, Always, LooksTowards<-1, 1>},
    {Action::CameraObserve_Down, Always, LooksTowards<-1, 0>},
    {Action::CameraObserve_Down_Left, Always, LooksTowards<-1, -1>},
    {Action::CameraObserve_Left, Always, LooksTowards<0, -1>},
    {Action::CameraObserve_Up_Left, Always, LooksTowards<1, -1>},
    {Action::CameraObserve_Center, Always, [] { return int(MyShip().views.observeCentre); }},

    {Action::Pause, Always, [] { return int(Game().IsPaused()); }},
    {Action::OpenConsole, Always, [] { return int(Game().console->IsOpen()); }},
    {Action::MainMenu, Always, [] { return int(Game().menu != nullptr); }},
    {Action::ScreenShot, Always, [] { return int(FileExists(Picture)); }},
    {Action::QuickSave, Flight | Autopilot, HasNewSave},
    {Action::QuickLoad, Always, [] { return int(Game().requests.startWorld); }},
};

// ---- Situations

// A ship that has all there is a key for, and somebody for each key that selects.
void BeginGame(Player& player) {
    Pilot pilot(player);
    // The mission is the first one with changes written behind the include, so the ship is
    // complete before the game creates it. The decoys stand last in the list, although their port
    // is 3, because GetDecoys reads the last weapon.
    WriteWholeFile("Keys.n5c",
                   "include('Missions/First.n5c');"
                   "var ship = LocationSystems['Alba']['Locations']['Terna']['Location']['Objects']"
                   "['PlayerShip'];"
                   "ship['Model'] = 'Ship Pelican';"
                   "foreach (Equipments as type) if (type['Name'] == 'Ship Pelican')"
                   "    type['Parameters']['DefenceShield'] = true;"
                   "ship['Parameters']['Weapons'] = {"
                   "{ 'PortNumber' => 0, 'WeaponName' => 'Stilet' },"
                   "{ 'PortNumber' => 1, 'WeaponName' => 'Talon' },"
                   "{ 'PortNumber' => 2, 'WeaponName' => 'Hornet', 'MissilesLeft' => 8 },"
                   "{ 'PortNumber' => 4, 'WeaponName' => 'Stilet' },"
                   "{ 'PortNumber' => 3, 'WeaponName' => 'Glitter', 'MissilesLeft' => 16 } };");
    pilot.Load("Keys.n5c");
    pilot.WaitForGame();
    // Later a frame lasts just 0.001, in which a weapon would hardly get ready, so the decoys have
    // to be ready before the table is walked. The count is asked first, as the index would be -1
    // without weapons.
    player.WaitUntil([] {
        const Weapons& weapons = MyShip().GetWeapons();
        return weapons.Count() > 0 && weapons[weapons.Count() - 1].GetReadiness() >= 1;
    });
    // From here on the casts to NotedDisplay are valid; the assignment destroys the display that
    // was there.
    Game().hud = std::make_unique<NotedDisplay>();
    // Gives the stealth key its device and the selecting keys their targets: an enemy cruiser, and
    // a guard with a wing to lead. The Intruder loses its orders.
    Game().vm->RunString("scenario.playerShip.upgrades.add('Stealth');"
                         "scenario.playerShip.upgrades.add('Long Ears');"
                         "scenario.playerShip.upgrades.add('Deep Eyes');"
                         "scenario.findObject('Resolute').hostility = 'enemy';"
                         "scenario.findObject('Intruder').ai.clear();"
                         "scenario.wing({scenario.findObject('Guard')});");
}

// Goes by the name in the description and passes over exteriors without one. It returns a
// reference, so a harbour that isn't there has to end in an exception and not in a null pointer.
Exterior& FindHarbour() {
    for (Exterior* exterior : AllCollection<Exterior>::Array)
        if (exterior->GetDescription() && exterior->GetDescription()->Name == "Harbour")
            return *exterior;
    throw std::runtime_error("there is no harbour");
}

// Sets the ship on the harbour's check points one after the other, at rest and with a frame in
// between in which the dock can take notice, and stops as soon as the dock holds it. The points
// pass through ToLocation first, because the ship's position is one in the location.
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

// Of the cruiser: one with a turret of its own, to which the keys lead.
void AimAtArmedSystem() {
    // The search goes up from turret 0 and ends at the first with a system of its own. Nothing
    // else ends it, so the cruiser must be there, with a multitarget part and at least one such
    // turret.
    dmLocationObject* const cruiser = Game().world->FindObject("Resolute");
    const MultitargetObject& parts = *FindObjectByDescription(*cruiser)->GetMultitarget();
    int turret = 0;
    while (parts.GetTargetSystem(turret) == MultitargetObject::None)
        ++turret;
    SelectWorldObject(cruiser, parts.GetTargetSystem(turret));
}

// Time hardly passes, so nothing but the keys changes anything. Nothing is drawn where nobody looks at it.
void Prepare(Player& player, unsigned situation, const Row& row) {
    // Runs before a row and sets up the state it starts from. The order matters where one call
    // undoes another: tasks are cancelled before the autopilot gets its own, and the aim at a
    // cruiser system comes after the beacon is selected, since it selects anew.
    Game().clock.fixedStepMode = true;
    Game().clock.fixedStep = 0.001f;
    // The screenshot key is the row that needs a picture, so frames are drawn for it.
    Game().framesToSkip = row.action == Action::ScreenShot ? 0 : 10000;
    Game().phone->HangUp(); // its answers have keys, too
    Game().console->Deactivate();
    // A request that still stood from an earlier row would be true before the press too, and
    // QuickLoad or the ground keys would seem to do nothing.
    Game().requests.startWorld = Game().requests.returnToMenu = Game().groundView.changed = false;
    // The ship stays in the dock from row to row; it is brought there anew if an earlier row has
    // ended the docking.
    if (situation == Docking && !MyShip().GetDocking().IsOnItsWay())
        FlyIntoDock(player);
    if (situation != Docking)
        MyShip().GetAI().CancelAllTasks();
    if (situation == Autopilot)
        Game().vm->RunString("scenario.playerShip.ai.setTask('TempShip');"); // which leaves the engines alone
    situation == Film ? Game().ShowLetterbox() : Game().HideLetterbox();
    // Bars that withdraw by themselves would need many of these short frames, in which Space still
    // counts for the film.
    Game().wideScreen->HideAtOnce();
    MyShip().LeaveTower();
    // From here the state is set so that a key has something to change: a weapon to switch on, a
    // fire to put out, an attacker to select.
    MyShip().GetWeapons()[1].SetActivated(false);
    MyShip().SetBehaviour(Views::Chase);
    MyShip().GetShipRecord()->Burning = true;
    MyShip().warnings.AddAttacker(*FindObjectByDescription(*Game().world->FindObject("Trader")));
    static_cast<NotedDisplay&>(*Game().hud).asked = 0;
    // A target that none of the selecting rows asks for, so hitting the right one shows as a
    // change.
    SelectWorldObject(Game().world->FindObject("Landing Beacon"));
    if (row.look == GetAimedPart)
        AimAtArmedSystem();
    // The look functions ask whether the picture is there and whether the save is a new one, so
    // both are set back here.
    DeleteFile(Picture);
    WriteWholeFile(Pilot::SaveNamed("QuickSave"), OldSave);
}

// ---- Inputs

void HoldController(int event, bool down) {
    // Events from 49 on are buttons, at offset 48 and up: event 60 goes to 59. The lower ones are
    // directions of the hat, in steps of 4500: event 12 gives 0, event 14 gives 9000. A hat has
    // one value, so letting go centres it whatever the direction was.
    constexpr int firstHatEvent = 12, firstButtonEvent = 49;
    if (event >= firstButtonEvent)
        InjectInput(InputKind::Controller, std::uint32_t(48 + event - firstButtonEvent),
                    down ? InputPressed : 0);
    else
        InjectInput(InputKind::Controller, 32,
                    down ? std::uint32_t(event - firstHatEvent) * 4500 : HatCentred);
}

// Uses what the action is bound to: the key first, then the mouse, and the controller if there is
// neither. Then a frame passes, so the caller can look at the effect at once. Down and up are
// separate calls, and whoever leaves out the second leaves the input held.
void Hold(Player& player, int action, bool down) {
    constexpr int wheel = 10;
    const ActionBindings& bindings = *Game().actionBindings;
    int turnsBack = 0;
    const int key = bindings.FindKeyForAction(action),
              button = bindings.FindMouseEventForAction(action, &turnsBack);
    // The wheel can't be held: it sends 120 or, for the other way, -120 wrapped into an unsigned
    // number as it is pressed, and nothing as it is let go. A mouse event n other than the wheel
    // goes to offset 12 + n.
    if (key >= 0)
        InjectInput(InputKind::Keyboard, std::uint32_t(key), down ? InputPressed : 0);
    else if (button == wheel && down)
        InjectInput(InputKind::Mouse, 8, turnsBack ? std::uint32_t(-120) : 120u);
    else if (button >= 0 && button != wheel)
        InjectInput(InputKind::Mouse, std::uint32_t(12 + button), down ? InputPressed : 0);
    else if (button < 0)
        HoldController(bindings.FindJoystickEventForAction(action), down);
    player.Wait();
}

void HoldModifiers(Player& player, unsigned modifiers, bool down) {
    if (modifiers & Ctrl)
        Hold(player, Action::ModifyKey, down);
    if (modifiers & Alt)
        Hold(player, Action::ModifyKey_LAlt, down);
}

// Looks before the modifiers go down and again while the action is held, so it catches effects
// that end with the release, such as the push of an engine, as well as those that stay. The
// modifiers are held around the press and are let go last.
bool Changes(Player& player, const Row& row) {
    const int before = row.look();
    HoldModifiers(player, row.modifiers, true);
    Hold(player, row.action, true);
    const bool changes = row.look() != before;
    Hold(player, row.action, false);
    // Pause goes from 0 to 1 and is still 1 after the release, so a second press takes it back to
    // 0. An engine goes from 0 to 1 and back by itself and is not pressed again.
    if (changes && row.look() != before) { // pressed once more it goes back
        Hold(player, row.action, true);
        Hold(player, row.action, false);
    }
    HoldModifiers(player, row.modifiers, false);
    return changes;
}

// Takes a way from -1 to 1 and makes it a number from 0 to 65535: 0.5 gives 1.5 * 32767.5, cut to
// 49151. Below -1 the number would be negative, which the unsigned conversion doesn't allow. Axis
// 6 lies at offset 4 * 6 = 24.
void MoveStick(Player& player, float way, std::uint32_t axis = 0) {
    InjectInput(InputKind::Controller, 4 * axis, std::uint32_t((way + 1) * 32767.5f));
    player.Wait();
}

} // namespace

TEST(Keys, DoWhatTheirNamesSayWhereTheyMay) {
    const TestController controller;
    EXPECT_EQ(PlayTarn([&](Player& player) {
                  BeginGame(player);
                  // Docking comes last because the ship then stays in the dock, where the check
                  // behind the loop needs it.
                  for (const unsigned situation : {Flight, Autopilot, Film, Docking})
                      for (const Row& row : Rows) {
                          Prepare(player, situation, row);
                          EXPECT_EQ(Changes(player, row), (row.works & situation) != 0)
                              << "action " << row.action << " with modifiers " << row.modifiers
                              << " in situation " << situation;
                          Game().requests.afterFilm.clear(); // all at once would be a strange wish
                      }

                  Hold(player, Action::AutopilotFlyInto, true); // the dock would end it at once
                  Hold(player, Action::AutopilotFlyInto, false);
                  EXPECT_EQ(Game().scenario->pager.GetLines().back().text, Localise("pager_dock_flies"));

                  // What was pressed before a film can be let go in it.
                  MyShip().GetDocking().LetGo();
                  Hold(player, Action::Engine_Fwd, true);
                  Game().ShowLetterbox();
                  Hold(player, Action::Engine_Fwd, false);
                  EXPECT_FALSE(Pushes<FwdPlanetary>());
                  Game().HideLetterbox();

                  // The console hears nothing of what was held when it was opened.
                  Hold(player, Action::Engine_Rev, true);
                  Hold(player, Action::OpenConsole, true);
                  Hold(player, Action::Engine_Rev, false);
                  EXPECT_FALSE(Pushes<RevPlanetary>());
              }),
              0);
}

// Whoever presses one again because nothing happens means it once.
TEST(Keys, AreObeyedAfterAFilm) {
    EXPECT_EQ(PlayTarn([&](Player& player) {
                  Pilot pilot(player);
                  pilot.StartNewGame();
                  Game().vm->RunString("scenario.setSelectedObject(scenario.findObject('Harbour'));"
                                       "scenario.startFilm();");
                  player.Wait(2);
                  const bool wasShielded = MyShip().IsShieldOn();
                  // The shield key toggles, so two presses that were both obeyed later would
                  // cancel out. Finding the shield switched at the end shows that they were
                  // counted as one.
                  for (const int action : {Action::UseShield, Action::UseShield, Action::AutopilotFlyInto})
                      player.Press(Game().actionBindings->FindKeyForAction(action));
                  EXPECT_EQ(MyShip().IsShieldOn(), wasShielded);
                  Game().vm->RunString("scenario.stopFilm();");
                  player.Wait(3);
                  EXPECT_NE(MyShip().IsShieldOn(), wasShielded);
                  EXPECT_GT(MyShip().GetAI().GetTaskCount(), 0);
              }),
              0);
}

// Whoever is tired of waiting or of a film presses it again and again.
TEST(Keys, ThatSkipLeaveThePlayerHisMouse) {
    EXPECT_EQ(PlayTarn([&](Player& player) {
                  Pilot pilot(player);
                  // Presses and lets go Space whenever the start calls the listener. In flight the
                  // same key switches the steering by mouse, so a press that outlives the loading
                  // screen could take it from him.
                  SetStartListener([](const char*, double) {
                      for (const std::uint32_t data : {InputPressed, 0u})
                          InjectInput(InputKind::Keyboard, Player::Space, data);
                  });
                  pilot.StartNewGame();
                  SetStartListener({});
                  player.WaitUntil([] { return !Game().loadingScreen->IsRunning(); });
                  EXPECT_TRUE(MyShip().UsesMouseSteering());
                  Game().clock.fixedStepMode =
                      true; // the bars withdraw within few pictures of a busy machine
                  Game().clock.fixedStep = 0.02f;
                  Game().vm->RunString("on event('type' => 'FilmSkip') { scenario.stopFilm(); }"
                                       "scenario.startFilm();");
                  player.WaitUntil([] { return Game().wideScreen->GetOffset() > 0.1f; });
                  player.Press(Player::Space);
                  EXPECT_FALSE(Game().IsCutScene());
                  // The film is over but its bars are still withdrawing, so this press must not
                  // reach the steering. Once they are gone, the next one switches it.
                  player.Press(Player::Space);
                  EXPECT_TRUE(MyShip().UsesMouseSteering());
                  player.WaitUntil([] { return Game().wideScreen->GetOffset() <= 0; });
                  player.Press(Player::Space);
                  EXPECT_FALSE(MyShip().UsesMouseSteering());
                  player.Press(Player::Space);
                  Game().vm->RunString("scenario.jump('Terna', vector(0, 0, 0), false, 0, 'Harbour');");
                  player.WaitUntil([] { return Game().GetCurrentInterior() != nullptr; });
                  player.Press(Player::Space);
                  EXPECT_TRUE(MyShip().UsesMouseSteering()) << "after the next start";
              }),
              0);
}

// He doesn't take his hand off the throttle for them.
TEST(Keys, PushOnBehindGatesPausesAndFilms) {
    EXPECT_EQ(PlayTarn([&](Player& player) {
                  Pilot pilot(player);
                  pilot.StartNewGame();
                  // The throttle is pressed before an interruption and let go after it, with
                  // nothing in between telling the game anew that it is held. An interruption has
                  // to end in flight, since the checks and the next one start from there.
                  const std::pair<const char*, std::function<void()>> interruptions[] = {
                      {"a pause",
                       [&] {
                           Hold(player, Action::Pause, true);
                           EXPECT_FALSE(Pushes<FwdPlanetary>());
                           Hold(player, Action::Pause, true);
                       }},
                      {"a pause, while the mouse points",
                       [&] {
                           MyShip().ToggleAutoMouseMode();
                           Hold(player, Action::Pause, true);
                           Hold(player, Action::Pause, true);
                       }},
                      {"a saved game, with the menu wanted while it loads",
                       [&] {
                           Hold(player, Action::QuickSave, true);
                           // The flag lives in the lambda, so Escape is sent at the first call and
                           // not again; a second one could close the menu that is waited for
                           // below.
                           SetStartListener([pressed = false](const char*, double) mutable {
                               if (!std::exchange(pressed, true))
                                   InjectInput(InputKind::Keyboard, Player::Escape, InputPressed);
                           });
                           Hold(player, Action::QuickLoad, true);
                           player.WaitUntil([] { return Game().menu != nullptr; });
                           SetStartListener({});
                           EXPECT_FALSE(Game().loadingScreen->IsRunning()) << "it would draw over the menu";
                           player.Press(Player::Escape);
                       }},
                      {"a film",
                       [&] {
                           Game().vm->RunString("scenario.startFilm();");
                           player.Wait(2);
                           EXPECT_FALSE(Pushes<FwdPlanetary>());
                           Game().vm->RunString("scenario.stopFilm();");
                       }},
                      {"an autopilot, and a console that closes before it ends",
                       [&] {
                           Game().vm->RunString("scenario.playerShip.ai.setTask('TempShip');");
                           Hold(player, Action::OpenConsole, true);
                           Game().console->Deactivate();
                           player.Wait(2);
                           Hold(player, Action::AutopilotFree, true);
                       }},
                      {"a tower, and a pause in it",
                       [&] {
                           MyShip().observerType = ShipTarn::FromTower;
                           Hold(player, Action::Pause, true);
                           Hold(player, Action::Pause, true);
                           player.Wait(2);
                           MyShip().observerType = ShipTarn::FromShip;
                       }},
                      {"a gate",
                       [&] {
                           Game().requests.gate = "Terna Gate";
                           // The request has to be empty first: with the two waits the other way
                           // round, the one for the loading screen could end before the gate has
                           // been taken.
                           player.WaitUntil([] { return Game().requests.gate.empty(); });
                           player.WaitUntil([] { return !Game().loadingScreen->IsRunning(); });
                       }},
                  };
                  for (const auto& [name, interrupt] : interruptions) {
                      Hold(player, Action::Engine_Fwd, true);
                      interrupt();
                      player.Wait(3);
                      EXPECT_TRUE(Pushes<FwdPlanetary>()) << "after " << name;
                      Hold(player, Action::Engine_Fwd, false);
                      EXPECT_FALSE(Pushes<FwdPlanetary>()) << "after " << name;
                  }
              }),
              0);
}

// Whether they were pressed before, or while nobody heeded them.
TEST(Keys, CountAsTheyAreHeld) {
    EXPECT_EQ(PlayTarn([&](Player& player) {
                  BeginGame(player);
                  const auto press = [&](int action) {
                      Hold(player, action, true);
                      Hold(player, action, false);
                  };
                  const auto pause = [&] {
                      press(Action::Pause);
                      press(Action::Pause);
                      player.Wait(2);
                  };
                  const auto engageAutopilot = [] {
                      Game().vm->RunString("scenario.playerShip.ai.setTask('TempShip');");
                  };
                  // First before sets the scene, then the key goes down, and after brings the
                  // change through which it has to count. The last case leaves the map open, so a
                  // case added behind it would have to close it first.
                  const struct {
                      const char* what;
                      Action::Id action;
                      std::function<void()> before, after;
                      int (*look)();
                  } cases[] = {
                      {"the throttle, through a pause while the autopilot flies", Action::Engine_Fwd,
                       engageAutopilot, pause, Pushes<FwdPlanetary>},
                      {"an engine, from before the autopilot lets go", Action::Left, engageAutopilot,
                       [&] { press(Action::AutopilotFree); }, Pushes<EngineLeft>},
                      {"an engine, from a ship's turret on", Action::Up,
                       [&] { press(Action::NextViewTowerMode); }, [] { MyShip().LeaveTower(); },
                       Pushes<EngineUp>},
                      {"an engine, from a film on", Action::Down, [] { Game().ShowLetterbox(); },
                       [] { Game().HideLetterbox(); }, Pushes<EngineDown>},
                      {"the trigger, through a pause", Action::PrimaryFire, [] {}, pause,
                       [] { return int(MyShip().triggers.IsHeld()); }},
                      {"the help, through a pause", Action::HUDHelp, [] {}, pause,
                       [] { return int(Game().showsHudHelp); }},
                      {"the trigger, let go over the map", Action::PrimaryFire, [] {},
                       [] { Game().hudMenu->Send(HudCommand::OpenMap); },
                       [] { return int(MyShip().triggers.IsHeld()); }},
                  };
                  for (const auto& [what, action, before, after, look] : cases) {
                      MyShip().GetAI().CancelAllTasks();
                      before();
                      Hold(player, action, true);
                      after();
                      player.Wait(2);
                      EXPECT_TRUE(look()) << what;
                      Hold(player, action, false);
                      player.Wait(2);
                      EXPECT_FALSE(look()) << what;
                  }
              }),
              0);
}

// An autopilot that breaks on its way, and his own death, leave nothing on that he doesn't hold.
TEST(Keys, AreAllThatDrivesHimOn) {
    EXPECT_EQ(PlayTarn([&](Player& player) {
                  BeginGame(player);
                  ShipTarn& ship = MyShip();
                  Hold(player, Action::Physics_Special_Key, true);
                  // Taken while the key is down, so it holds the key's effect: after the autopilot
                  // has broken down the flags must be these and not those of a ship whose pilot
                  // has let go.
                  const int helped = ship.GetPhysicsFlags();
                  EXPECT_TRUE(ship.GetAI().FlyToPoint({}));
                  ship.SetAfterburner(true);
                  player.Wait(2);
                  ship.SetSystemDamaged(AutopilotSystem, true);
                  player.WaitUntil([&] { return ship.GetAI().GetTaskCount() == 0; }, 60);
                  player.Wait(2);
                  EXPECT_TRUE(ship.GetShipRecord()->AI.IsEmpty()) << "his next ship would go on";
                  EXPECT_FALSE(ship.IsAfterburnerOn());
                  EXPECT_EQ(ship.GetPhysicsFlags(), helped) << "he holds the key";
                  Hold(player, Action::Physics_Special_Key, false);

                  InjectInput(InputKind::Mouse, 0, 300);
                  player.Wait(2);
                  EXPECT_GT(ship.GetSteeringInput().x, 0);
                  ship.Explode();
                  player.Wait(2);
                  Game().vm->RunString("scenario.reanimatePlayer();");
                  player.Wait(2);
                  EXPECT_EQ(ship.GetSteeringInput().x, 0);
                  EXPECT_TRUE(ship.hovers) << "he would fall before he has read it";
              }),
              0);
}

TEST(Sticks, SteerTheShipAndItsTowers) {
    const TestController controller;
    EXPECT_EQ(PlayTarn([&](Player& player) {
                  Pilot pilot(player);
                  pilot.StartNewGame();
                  MoveStick(player, 0.5f);
                  EXPECT_EQ(MyShip().joystickYaw, 0) << "the mouse steers";
                  Game().profile.primaryInput = 1;
                  // With the stick as primary input this push must not reach the pointer, which
                  // stays at 50.
                  InjectInput(InputKind::Mouse, 0, 600);
                  MoveStick(player, 0.4f);
                  EXPECT_NEAR(MyShip().joystickYaw, 0.4f, 0.01f);
                  EXPECT_EQ(MyShip().GetPointer().x, 50)
                      << "a mouse that is pushed aside turns no sight away";
                  Game().ShowLetterbox();
                  MoveStick(player, 0.5f);
                  EXPECT_EQ(MyShip().joystickYaw, 0) << "in a film";
                  Game().HideLetterbox();
                  MyShip().observerType = ShipTarn::FromTower;
                  MoveStick(player, -0.5f);
                  EXPECT_NEAR(MyShip().joystickYaw, -0.5f, 0.01f);
                  MyShip().observerType = ShipTarn::FromShip;

                  constexpr int tasks = 60;
                  Game().actionBindings->BindJoystickEvent(tasks, Action::ShowMissionTasks, 0, 0);
                  for (const bool opens : {true, false}) {
                      // Down and up come within one frame, so a short tap must count too; the
                      // first opens the menu and the second closes it.
                      HoldController(tasks, true);
                      HoldController(tasks, false);
                      player.Wait(2);
                      EXPECT_EQ(Game().hudMenu->IsMenuActive(), opens);
                  }

                  // Behind menus, films and gates they count as they stand, whether they have moved or not.
                  constexpr int slider = 6, rises = 1;
                  // Axis 6 is event 7. Bound like this the whole way of the lever counts as one
                  // thrust, from 0 at -1 to 1 at 1, so a place of 0.5 gives 1.5 / 2 = 0.75.
                  Game().actionBindings->BindJoystickEvent(slider + 1, Action::Engine_Fwd, 0, rises);
                  // Used up to the change of ship below; after that the engine is asked for anew,
                  // as this reference was taken from the ship before it.
                  const ShipEngine& engine = MyShip().GetEngine(FwdPlanetary);
                  MoveStick(player, 0.6f);
                  player.Press(Player::Escape);
                  MoveStick(player, 0.2f);
                  MoveStick(player, 0.5f, slider);
                  player.Press(Player::Escape);
                  EXPECT_NEAR(MyShip().joystickYaw, 0.2f, 0.01f) << "moved in the menu";
                  EXPECT_NEAR(engine.commanded, 0.75f, 0.01f) << "moved in the menu";
                  Game().vm->RunString("scenario.startFilm();");
                  player.Wait(2);
                  EXPECT_EQ(MyShip().joystickYaw, 0) << "in a film";
                  Game().vm->RunString("scenario.stopFilm();");
                  player.Wait(2);
                  EXPECT_NEAR(MyShip().joystickYaw, 0.2f, 0.01f) << "held through a film";
                  Game().RecreatePlayerShip();
                  player.Wait(2);
                  EXPECT_NEAR(MyShip().joystickYaw, 0.2f, 0.01f) << "held when the ship was changed";

                  // One lever is for both engines, whichever runs as it is moved.
                  for (const float place : {-1.0f, 0.5f}) {
                      // Makes the orbital engine the one that is running; the lever must reach the
                      // planetary one all the same.
                      MyShip().GetEngine(FwdOrbital).current = 100;
                      MoveStick(player, place, slider);
                      EXPECT_NEAR(MyShip().GetEngine(FwdPlanetary).commanded, (place + 1) / 2, 0.01f);
                  }
                  MyShip().GetEngine(FwdOrbital).current = 0;

                  // The last word is the player's: a key that was pressed after the lever was moved.
                  Hold(player, Action::Engine_Fwd, true);
                  Hold(player, Action::Engine_Fwd, false);
                  // 0.501 and 0.499 are 0.002 apart: so small a way, even across a menu, must not
                  // take the thrust back from the key.
                  MoveStick(player, 0.501f, slider); // it trembles
                  player.Press(Player::Escape);
                  MoveStick(player, 0.499f, slider);
                  player.Press(Player::Escape);
                  EXPECT_FALSE(MyShip().GetEngine(FwdPlanetary).followsCommanded);

                  constexpr int across = 2;
                  Game().actionBindings->BindJoystickEvent(across + 1, Action::Left, 1, 0);
                  Game().actionBindings->BindJoystickEvent(across + 1, Action::Right, 0, 0);
                  MoveStick(player, -1, across);
                  EXPECT_TRUE(Pushes<EngineLeft>());
                  // From -1 straight to 0.01 there is no report from the middle itself, yet the
                  // engine to the left has to stop.
                  MoveStick(player, 0.01f, across);
                  EXPECT_FALSE(Pushes<EngineLeft>()) << "it has jumped over its middle";
              }),
              0);
}

TEST(Sticks, LieStillOnceNothingShakesTheShip) {
    TestController controller;
    EXPECT_EQ(PlayTarn([&](Player& player) {
                  Pilot pilot(player);
                  pilot.StartNewGame();
                  Game().profile.primaryInput = 1;
                  Game().profile.useForceFeedback = true;
                  // Goes by ClockSeconds and not by a count of frames, as this test sets no fixed
                  // step for the game clock.
                  const auto wait = [&](double seconds) {
                      for (const double start = ClockSeconds(); ClockSeconds() - start < seconds;)
                          player.Wait();
                  };
                  // Forces sent in the first 0.1 seconds are thrown away, as they may stem from
                  // before; what arrives in the 0.3 after that tells whether the stick is still
                  // shaken.
                  const auto isShaken = [&] {
                      wait(0.1);
                      controller.forces.clear();
                      wait(0.3);
                      return !controller.forces.empty();
                  };
                  wait(2);
                  EXPECT_FALSE(isShaken()) << "it would end the push of a rocket";
                  MyShip().views.shake = 5;
                  EXPECT_TRUE(isShaken());
                  player.Press(Player::Escape);
                  EXPECT_FALSE(isShaken()) << "in the menu";
                  player.Press(Player::Escape);
                  MyShip().views.shake = 5;
                  player.Wait(2);
                  MyShip().Explode();
                  EXPECT_FALSE(isShaken()) << "beside a wreck";
              }),
              0);
}

// Left at full it would ram what he has been brought to.
TEST(Levers, CountOnceTheyAreMoved) {
    // An optional, so that the case of the pulled cable can destroy the controller and create
    // another during the game.
    std::optional<TestController> controller(std::in_place);
    EXPECT_EQ(PlayTarn([&](Player& player) {
                  Pilot pilot(player);
                  pilot.StartNewGame();
                  Game().profile.primaryInput = 1;
                  player.WaitUntil([] { return Game().actionBindings->namesController; });
                  constexpr int slider = 6, rises = 1;
                  player.Press(Player::Escape);
                  // The lever is moved to full in the menu before it is bound, so the binding
                  // alone must not start the engine.
                  MoveStick(player, 1, slider); // so he chooses it
                  Game().actionBindings->BindJoystickEvent(slider + 1, Action::Engine_Fwd, 0, rises);
                  player.Press(Player::Escape);
                  EXPECT_FALSE(MyShip().GetEngine(FwdPlanetary).followsCommanded);
                  float place = 0.4f;
                  // Changes the sign of the place, so a call is a real movement: first to -0.4,
                  // which commands 0.3, then by 0.8 to 0.4, which commands 0.7.
                  const auto move = [&] { MoveStick(player, place = -place, slider); };
                  const auto run = [](const char* script) { Game().vm->RunString(script); };
                  const auto fly = [&](const char* task) {
                      MyShip().GetAI().AddTask(task);
                      player.Wait(2);
                  };
                  const struct {
                      const char* what;
                      // Whether the lever still commands the engine afterwards, without having
                      // been moved again.
                      bool staysHis;
                      std::function<void()> interrupt;
                  } cases[] = {
                      {"the menu", true,
                       [&] {
                           player.Press(Player::Escape);
                           player.Press(Player::Escape);
                       }},
                      {"a film", true,
                       [&] {
                           run("scenario.startFilm();");
                           player.Wait(2);
                           run("scenario.stopFilm();");
                       }},
                      {"an autopilot", false,
                       [&] {
                           fly("TempShip");
                           move();
                           EXPECT_FALSE(MyShip().GetEngine(FwdPlanetary).followsCommanded) << "on the way";
                           MyShip().GetAI().CancelAllTasks();
                       }},
                      {"an autopilot that breaks", false,
                       [&] {
                           fly("Stop");
                           MyShip().SetSystemDamaged(AutopilotSystem, true);
                           player.WaitUntil([] { return MyShip().GetAI().GetTaskCount() == 0; }, 60);
                           MyShip().SetSystemDamaged(AutopilotSystem, false);
                       }},
                      {"a script", false, [&] { run("scenario.playerShip.stop();"); }},
                      {"his end", false,
                       [&] {
                           MyShip().Explode();
                           player.Wait(2);
                           run("scenario.reanimatePlayer();");
                       }},
                      {"another ship", false, [] { Game().RecreatePlayerShip(); }},
                      {"the mouse", false,
                       [&] {
                           Game().profile.primaryInput = 0;
                           player.Wait(2);
                           Game().profile.primaryInput = 1;
                       }},
                      {"a cable that was pulled", false,
                       [&] {
                           InjectInput(InputKind::Controller, slider * 4, 32768); // it tells that by itself
                           controller.reset();
                           player.Wait(2);
                           controller.emplace();
                       }},
                      {"a gate", false,
                       [&] {
                           Game().requests.gate = "Terna Gate";
                           player.WaitUntil([] { return Game().requests.gate.empty(); });
                           player.WaitUntil([] { return !Game().loadingScreen->IsRunning(); });
                       }},
                  };
                  for (const auto& [what, staysHis, interrupt] : cases) {
                      move();
                      // Read before the interruption and not after it: a case may create another
                      // ship, so the engine is fetched anew for the last check.
                      const ShipEngine& before = MyShip().GetEngine(FwdPlanetary);
                      EXPECT_TRUE(before.followsCommanded) << "before " << what;
                      EXPECT_NEAR(before.commanded, (place + 1) / 2, 0.01f) << "before " << what;
                      interrupt();
                      player.Wait(3);
                      EXPECT_EQ(MyShip().GetEngine(FwdPlanetary).followsCommanded, staysHis)
                          << "after " << what;
                  }
              }),
              0);
}
