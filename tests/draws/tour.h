/*
 * Leads one running game through its sights in the order of the table at the end, so that whatever
 * the game can draw gets drawn. A stop drives the game by key presses, script lines or direct
 * calls and then waits some frames for the result to appear. The stops share the game and build on
 * each other: the target made for the weapons is blown up later, the shop needs the room entered
 * last, and protection given to the player's ship lasts until the final stop takes it away. Moving
 * or removing a stop can therefore break later ones.
 */
#pragma once

#include "tests/anything/scenes.h"

// What the game has to show, one after the other, in one game. A second has twenty frames.

struct Stop {
    const char* name;
    // A plain function pointer, so a lambda in the table must not capture anything.
    void (*show)(Player&);
};

namespace tour {

inline void Press(Player& player, int action, int frames = 3) {
    Hands(player).Press(action);
    player.Wait(frames);
}

// The game goes on unseen, which takes a tenth of the time.
inline void PassBy(Player& player, unsigned frames) {
    // The number to skip is set before the wait of the same length, so the frames waited for are
    // the unseen ones and drawing is back afterwards.
    Pilot::Game().framesToSkip = frames;
    player.Wait(int(frames));
}

// The first two frames let a requested change begin; without them the condition could already hold
// before loading has started. The last 20 give the new place a second to be drawn.
inline void WaitForPlace(Player& player) {
    player.Wait(2);
    player.WaitUntil(
        [] {
            return !Pilot::Game().loadingScreen->IsRunning() &&
                   !Pilot::Game().requests.finishInteriorTransition;
        },
        120);
    player.Wait(20);
}

// The position is pasted into the script as it stands, so it is an expression and may bring a
// further argument along, as the ", false" of the way down does.
inline void JumpTo(Player& player, const std::string& place, const std::string& position) {
    Run("scenario.jump('" + place + "', " + position + ");");
    WaitForPlace(player);
    EXPECT_EQ(GetPlace(), place);
}

// The main page comes last, so the next stop starts its game from there.
inline void ShowMenu(Player& player) {
    for (const Menu::Page page :
         {Menu::Page::Load, Menu::Page::Options, Menu::Page::Audio, Menu::Page::Credits, Menu::Page::Video,
          Menu::Page::Controls, Menu::Page::Keys, Menu::Page::Graphics, Menu::Page::Physics,
          Menu::Page::Main}) {
        Pilot::Game().menu->Open(page);
        player.Wait(2);
    }
}

inline void ShowViews(Player& player) {
    for (int i = 0; i < 3; ++i) {
        Press(player, Action::NextViewMode);
        Hands(player).MoveMouse(200, 50);
        player.Wait(5);
    }
    Hands(player).Hold(Action::Engine_Fwd, 10);
}

inline void ShowDisplay(Player& player) {
    for (int i = 0; i < 4; ++i)
        Press(player, Action::NextHudMode);
    // Two presses each, so a switch with two states is seen in both and ends as it began.
    for (const int action :
         {Action::RenderSiluettes, Action::HudHeightRenderType, Action::RadarMode, Action::Geo_Mode,
          Action::UseShield, Action::ShowPager, Action::ShowMissionTasks})
        for (int i = 0; i < 2; ++i)
            Press(player, action);
    Hands(player).Hold(Action::HUDHelp, 3);
}

inline void ShowWindows(Player& player) {
    for (const auto& [open, close] : {std::pair{HudCommand::OpenMap, HudCommand::CloseMap},
                                      {HudCommand::OpenPhone, HudCommand::ClosePhone},
                                      {HudCommand::OpenComputer, HudCommand::CloseComputer},
                                      {HudCommand::OpenInfo, HudCommand::CloseInfo}}) {
        OpenWindow(player, open);
        player.Wait(3);
        OpenWindow(player, close);
    }
}

inline void ShowEscapeMenu(Player& player) {
    Press(player, Action::MainMenu);
    player.Press(Player::Escape);
}

// The trigger has to be released again, or the ship would go on firing through later stops. 15
// frames are three quarters of a second.
inline void Fire(Player& player, Weapon::Kind kind) {
    Pilot::Ship().triggers.Hold(kind, true);
    player.Wait(15);
    Pilot::Ship().triggers.Hold(kind, false);
}

// With a target ahead, which holds still.
inline void ShowWeapons(Player& player) {
    // Neither ship can be allowed to die here: the player is needed to the end, and the explosions
    // look this target up by its name.
    Run("scenario.playerShip.godsMode = true;"
        "var target = scenario.createShip('Ship Mule', scenario.currentWorld, 'enemy', 0, 0,"
        " beside(scenario.playerShip, 0, 0, 500), 'Target'); target.godsMode = true;"
        "turnTo(scenario.playerShip, target.position);");
    player.Wait(10);
    Press(player, Action::SelectEnemy);
    for (const char* gun : {"Stilet", "Talon", "Rattle", "Anvil", "Lighthouse"}) {
        // The old gun goes first, so the shots that follow come from the new one alone.
        Run("scenario.playerShip.weapons.primary.remove();"
            "scenario.playerShip.weapons.add('" +
            std::string(gun) + "', 'primary', 0, 0);");
        Fire(player, Weapon::Primary);
    }
    for (const char* launcher : {"Hornet", "Wasp", "Mallet", "DonnaAnnas", "Plum", "Glitter"}) {
        Run("scenario.playerShip.weapons.secondary.remove();"
            "scenario.playerShip.weapons.add('" +
            std::string(launcher) + "', 'secondary', 8, 2);");
        PassBy(player, 30); // it takes aim
        Fire(player, Weapon::Secondary);
    }
}

inline void ShowFight(Player& player) {
    // The four stand side by side 700 ahead, at -300, -100, 100 and 300, and i mod 3 gives them
    // the kinds 0, 1, 2 and 0.
    Run("var i = 0; for (i = 0; i < 4; i = i + 1) raider('Foe ' + i, i mod 3,"
        " beside(scenario.playerShip, 200 * i - 300, 0, 700), scenario.playerShip);");
    PassBy(player, 20);
    player.Wait(20);
    for (int i = 0; i < 4; ++i) {
        Run("scenario.findObject('Foe " + std::to_string(i) + "').kill();");
        // Half a second between the deaths, so explosions of different age are drawn.
        player.Wait(10);
    }
}

inline void ShowExplosions(Player& player) {
    // Needs the target from the weapons stop, whose protection has to go before it can be killed.
    Run("scenario.findObject('Target').godsMode = false; scenario.findObject('Target').kill();");
    player.Wait(20);
    Run("scenario.explosion(beside(scenario.playerShip, 0, 0, 900), 300);");
    player.Wait(20);
    Run("scenario.playerShip.burn = true;");
    player.Wait(40);
    Run("scenario.playerShip.burn = false;");
}

// Whatever stands round the harbour, one after the other.
inline void ShowBuildings(Player& player) {
    for (const char* name : {"Harbour", "Free Port", "Terna Gate", "Resolute", "Ring Road"}) {
        // The ship is moved before it is turned, as the direction depends on where it stands.
        Run("scenario.playerShip.position = beside(scenario.findObject('" + std::string(name) +
            "'), 0, 300, 0 - 1100); turnTo(scenario.playerShip, scenario.findObject('" + name +
            "').position);");
        player.Wait(20);
    }
}

inline void ShowDock(Player& player) {
    Dock(player);
    player.Wait(5);
}

inline void ShowRooms(Player& player) {
    // The shop is last because the next stop opens the menu of the room the player is in. The
    // names expected below hold just for the harbour, where the ship has docked.
    for (const char* room : {"Hangar", "Bar", "Shop"}) {
        Pilot::Game().GetCurrentInterior()->EnterRoomByName(room, true, false);
        WaitForPlace(player);
        EXPECT_EQ(GetRoom(), "Harbour_" + std::string(room));
    }
}

inline void ShowShop(Player& player) {
    Pilot::Game().interiorMenu->Show();
    player.Wait(20);
}

inline void ShowTalk(Player& player) {
    Pilot::Game().GetCurrentInterior()->EnterRoomByName("Bar", true, false);
    // The talk may start once the bar is the current room, since the change isn't finished when
    // the call returns.
    player.WaitUntil([&] { return GetRoom() == "Harbour_Bar"; });
    Run("scenario.initiateDialog(scenario.Tovi);");
    player.Wait(20);
}

inline void TakeOff(Player& player) {
    // The jump leads straight from the room into space, without flying out of the dock.
    JumpTo(player, "Terna", "beside(scenario.findObject('Harbour'), 0, 2000, 3000)");
}

inline void ShowWayDown(Player& player) {
    // From high to low, so the ground is drawn from far, middle and near distances. The text
    // closes convertPoint and adds false as the third argument of the jump.
    for (const char* height : {"300000", "40000", "3000", "300"})
        JumpTo(player, "Terna",
               "scenario.convertPoint({'lat' => 12, 'long' => 80, 'alt' => " + std::string(height) +
                   "}), false");
}

inline void ShowGround(Player& player) {
    JumpTo(player, "Terna", "scenario.findObject('Landing Beacon').position + vector(200, 0, 0), true");
}

inline void ShowMoon(Player& player) {
    for (const char* distance : {"2000000", "905000", "900800"})
        JumpTo(player, "Pebble", "vector(0, " + std::string(distance) + ", 0)");
}

inline void ShowGiant(Player& player) {
    for (const char* distance : {"90000000", "43000000", "42100000"})
        JumpTo(player, "Magnus", "vector(0, " + std::string(distance) + ", 0)");
}

inline void ShowShards(Player& player) {
    JumpTo(player, "Shards", "beside(scenario.findObject('Grey Giant'), 0, 300, 0 - 900)");
}

inline void ShowGates(Player& player) {
    FlyThrough(player, "Shards Gate", {});
    // The second gate can be flown through when the place behind the first has finished loading.
    WaitForPlace(player);
    FlyThrough(player, "Ember Gate", {});
    WaitForPlace(player);
}

// The one that raiders have: whole, as she shoots and is shot at, and what is left of her.
inline void ShowCruiser(Player& player) {
    Run("scenario.playerShip.fullGM = true;"); // who rams her would be dead for the rest of the tour
    MeetCruiser(player);
    WaitForPlace(player);
    // Two views of her, and both triggers are used from each. The wait after them lets the shots
    // arrive before the ship is moved on.
    for (const char* place : {"0, 300, 0 - 1100", "0, 900, 0"}) {
        Run("scenario.playerShip.position = beside(scenario.findObject('Obstinate'), " + std::string(place) +
            "); turnTo(scenario.playerShip, scenario.findObject('Obstinate').position);");
        player.Wait(20);
        Fire(player, Weapon::Primary);
        Fire(player, Weapon::Secondary);
        player.Wait(20);
    }
    Run("scenario.findObject('Obstinate').kill();");
    player.Wait(60);
}

// From within its gas.
inline void ShowBurst(Player& player) {
    Run("scenario.playerShip.godsMode = true; scenario.starExplosion();");
    // Five seconds are drawn, the next 400 frames pass unseen, and one more second shows the late
    // state.
    player.Wait(100);
    PassBy(player, 400);
    player.Wait(20);
}

inline void ShowEnd(Player& player) {
    // Both kinds of protection were switched on by earlier stops and are lifted before the ship is
    // killed.
    Run("with (scenario.playerShip) { fullGM = false; godsMode = false; kill(); }");
    player.Wait(60);
}

// The order matters: docking comes before rooms, shop and talk, the take-off ends them, and the
// player's death has to be last.
inline constexpr Stop Stops[] = {
    {"menu", ShowMenu},
    {"first flight",
     [](Player& player) {
         Pilot(player).StartNewGame();
         WaitForPlace(player);
     }},
    {"views", ShowViews},
    {"display", ShowDisplay},
    {"save", [](Player& player) { Press(player, Action::QuickSave); }},
    {"windows", ShowWindows},
    {"escape menu", ShowEscapeMenu},
    {"weapons", ShowWeapons},
    {"fight", ShowFight},
    {"explosions", ShowExplosions},
    {"buildings", ShowBuildings},
    {"dock", ShowDock},
    {"rooms", ShowRooms},
    {"shop", ShowShop},
    {"talk", ShowTalk},
    {"take-off", TakeOff},
    {"way down", ShowWayDown},
    {"ground", ShowGround},
    {"moon", ShowMoon},
    {"giant", ShowGiant},
    {"asteroids", ShowShards},
    {"gates", ShowGates},
    {"cruiser", ShowCruiser},
    {"bursting star", ShowBurst},
    {"end", ShowEnd},
};

} // namespace tour
