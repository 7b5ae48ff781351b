/*
 * Checks what the player's ship does with mouse, views, autopilot, turret and saved view. Most
 * tests move the mouse or change the view, let time pass with Fly, and then read the steering,
 * because input takes effect in a flown frame. The tests of saved games write the view as script
 * text, delete the ship, run the text and build a new ship from the same record.
 */
#include "tests/player/seat.h"

#include "ai/ai_ship.h"
#include "engine/script/storage.h"
#include "game/hud.h"
#include "game/input/action_bindings.h"
#include "objects/physics/body_frame.h"
#include "objects/physics_settings.h"
#include "ships/cannon.h"
#include "world/selection.h"

#include <memory>
#include <utility>
#include <vector>

TEST_F(Seat, SteersInTheSameFrame) {
    ShipTarn& ship = Sit();
    // Three units lie within the dead zone round the middle; the 20 added below leave it.
    ship.MoveMouse({3, 0, 0});
    Fly(Frame);
    EXPECT_EQ(ship.GetSteeringInput().x, 0) << "the middle is safe";
    ship.MoveMouse({20, -20, 0});
    Fly(Frame);
    EXPECT_GT(ship.GetSteeringInput().x, 0.05f);
    EXPECT_LT(ship.GetSteeringInput().y, -0.05f);

    // Pointing: the ship goes straight on, and in the cockpit the border turns the head, but not while the
    // pointer is in a window there.
    struct Panel : HudMenu {
        bool IsMenuActive() const override { return false; }
        void Draw() override {}
        N5wSystem* GetSystem() override { return nullptr; }
        void ShowMissionTasks() override {}
        // The panel holds the pointer without being an active menu, so the test covers just the
        // pointer's part in turning the head.
        bool HoldsPointer() const override { return true; }
        std::vector<N5wRectangle> FindDrawers() const override { return {}; }
    };
    struct Sight : HUD {
        bool Accepts(LiveObject&, int&) override { return false; }
        void Draw(Pass) override {}
        void BeginStencilMark() override {}
        void EndStencilMark() override {}
        void DrawSight(const ShipTarn&) override { isDrawn = true; }
        bool isDrawn = false;
    };
    // The game owns the HUD from the next line on; this pointer stays good as long as game.hud
    // isn't replaced.
    auto* const sight = new Sight;
    game.hud.reset(sight);
    const auto showsSight = [&] {
        ship.DrawTowerHud();
        // Reading the mark also clears it, so each call tells only of its own drawing.
        return std::exchange(sight->isDrawn, false);
    };
    ship.ToggleAutoMouseMode();
    ship.views.Enter(ShipTarn::CockpitView);
    EXPECT_TRUE(showsSight());
    // Far enough to reach the border. The pointer stays there, so the head turns as soon as the
    // panel is gone.
    ship.MoveMouse({80, 0, 0});
    game.hudMenu = std::make_unique<Panel>();
    Fly(0.5);
    EXPECT_EQ(ship.GetSteeringInput().x, 0);
    EXPECT_TRUE(ship.views.IsLookingAhead());
    game.hudMenu.reset();
    Fly(0.5);
    EXPECT_FALSE(ship.views.IsLookingAhead());
    EXPECT_FALSE(showsSight()) << "it belongs to what is ahead";
    // The trigger stays held from here on. That is why the gun fires further down, once the head
    // is back, without another press.
    ship.triggers.Hold(Weapon::Primary, true);
    Fly(Frame);
    EXPECT_FALSE(dynamic_cast<SilentGun&>(ship.GetWeapons()[0]).firing)
        << "nobody shoots where he doesn't look";
    ship.ToggleAutoMouseMode();
    Fly(5);
    EXPECT_TRUE(ship.views.IsLookingAhead()) << "the head comes back";
    EXPECT_TRUE(dynamic_cast<SilentGun&>(ship.GetWeapons()[0]).firing);

    ship.views.Enter(ShipTarn::OutsideView);
    ship.behaviour = Views::ShipOrbit;
    Fly(Frame);
    const N5mMatrix before = ship.GetViewMatrix();
    ship.MoveMouse({5, 0, 0});
    Fly(Frame);
    // Below 0.99 means that the view's x axis has turned by more than about 8 degrees.
    EXPECT_LT(ship.GetViewMatrix().x.DotWith(before.x), 0.99f) << "round the ship the mouse turns the eye";
    GameApp::OnAction(Action::AutoMouseMode, ActionPressed, 0, 0, &game);
    EXPECT_TRUE(ship.IsSteeredByMouse()) << "he would point later, in the cockpit";
    // A copy of the list, to be compared after the key: outside the ship NextWeapon must leave the
    // choice as it was.
    const std::vector<const Weapon*> weapons = ship.triggers.ListWeapons();
    GameApp::OnAction(Action::NextWeapon, ActionPressed, 0, 0, &game);
    EXPECT_EQ(ship.triggers.ListWeapons(), weapons) << "the wheel moves the eye, too";
    for (const bool asks : {false, true}) {
        game.showsHudHelp = asks;
        ship.RenderOverlay();
        EXPECT_EQ(std::exchange(sight->isDrawn, false), asks) << "the keys are shown there, too";
    }
}

// Whoever goes round his ship while the autopilot flies has put his mouse aside before. A hit may break it.
TEST_F(Seat, FliesStraightOnAfterTheAutopilot) {
    ShipTarn& ship = Sit();
    ASSERT_TRUE(ship.GetAI().FlyToPoint({}));
    Fly(Frame);
    // No frame passes between this and the change of view, so the offset is still there when the
    // autopilot's task is cancelled.
    ship.MoveMouse({30, 20, 0});
    ship.views.Next();
    ship.GetAI().CancelAllTasks();
    Fly(Frame);
    // With the Next above these make three, which lead round to the cockpit again.
    for (int i = 0; i < 2; ++i)
        ship.views.Next();
    EXPECT_EQ(ship.viewMode, ShipTarn::CockpitView);
    Fly(Frame);
    EXPECT_EQ(ship.GetSteeringInput(), N5mVector());

    ASSERT_TRUE(ship.GetAI().FlyToPoint({}));
    Fly(Frame);
    ship.MoveMouse({30, 20, 0});
    // Here the test doesn't cancel the task itself: the damage has to end it, and the old mouse
    // offset must not steer afterwards.
    ship.SetSystemDamaged(AutopilotSystem, true);
    Fly(2 * Frame);
    EXPECT_EQ(ship.GetAI().GetTaskCount(), 0);
    EXPECT_EQ(ship.GetSteeringInput(), N5mVector());
}

// His mouse was aside for something else.
TEST_F(Seat, FliesStraightOnAfterATurretAndInFilms) {
    ArmTurret();
    ShipTarn& ship = Sit();
    const auto pushAside = [&] {
        ship.MoveMouse({30, 20, 0});
        Fly(Frame);
    };
    // Shows first that this push does steer the ship, so that the zeros further down mean
    // something.
    pushAside();
    EXPECT_NE(ship.GetSteeringInput(), N5mVector());
    // The offset from steering the ship must not pass to the turret: its angle stays 0 until the
    // mouse moves again.
    ASSERT_TRUE(ship.views.NextTower());
    Fly(Frame);
    EXPECT_EQ(ship.GetCannon(0)->GetTowerAngle(), 0) << "nor does the turret turn by itself";
    pushAside();
    EXPECT_NE(ship.GetCannon(0)->GetTowerAngle(), 0);
    ship.views.Next();
    Fly(Frame);
    EXPECT_EQ(ship.GetSteeringInput(), N5mVector());

    pushAside();
    ship.views.BeginFilm();
    pushAside(); // which he doesn't see
    EXPECT_EQ(ship.GetSteeringInput(), N5mVector());
    ship.views.EndFilm();
    Fly(Frame);
    EXPECT_EQ(ship.GetSteeringInput(), N5mVector());
}

TEST_F(Seat, LeavesItsAutopilotAloneWhenTheKeyForHelpIsLetGo) {
    ShipTarn& ship = Sit();
    const std::uint8_t before = GetGlobalPhysicsFlags();
    // The flags are global, so the old value is put back at the end. With 0 here, flags taken over
    // from the global ones would differ from ComputerControlledFlags.
    SetGlobalPhysicsFlags(0);
    ASSERT_TRUE(ship.GetAI().FlyToPoint({}));
    GameApp::OnAction(Action::Physics_Special_Key, ActionReleased, 0, 0, &game);
    EXPECT_EQ(ship.GetPhysicsFlags(), ComputerControlledFlags);
    SetGlobalPhysicsFlags(before);
}

TEST_F(Seat, KnowsWhyItCannotLandByItself) {
    ShipTarn& ship = Sit();
    auto* const ground = new RoundGround;
    game.starSystem.reset(ground);
    using enum AIShip::LandingFault;
    // Missing air counts before height: at 3000 m without air the fault is WithoutAir. At 30000 m
    // the ship is above the air, which ends at 20000 m, yet with air below the answer is TooHigh.
    const struct {
        float air;
        double height; // metres
        float speed;
        AIShip::LandingFault fault;
    } cases[] = {{1, 300, 0, None},      {1, 300, 300, TooFast},  {1, 3000, 0, TooHigh},
                 {1, 30000, 0, TooHigh}, {0, 300, 0, WithoutAir}, {0, 3000, 0, WithoutAir}};
    for (const auto& [air, height, speed, fault] : cases) {
        ground->air = air;
        ship.SetPosition({0, 6000000 + height, 0});
        ship.SetVelocity({0, 0, speed});
        // Called directly instead of flying a frame, which would move the ship from the height
        // under test.
        ship.GetParts().air.LookAround();
        EXPECT_EQ(ship.GetAI().FindLandingFault(), fault) << "air " << air << ", " << height << " m high";
    }
    // The ship goes before the ground that it flies over.
    game.DeleteAllTasks();
    game.starSystem.reset();
}

TEST_F(Seat, IsFoundAgainInASavedGame) {
    Storage saved;
    // The saved text is run as a script, so quotes and the backslash must survive being written
    // into it and read back.
    const char* const name = "Point \"A\" \\";
    {
        ShipTarn& ship = Sit();
        ship.views.Next();
        // A third of 1e7 has no finite decimal form, so the comparison below fails if the text
        // holds too few digits.
        SelectWorldPoint({1e7 / 3, 2, 3}, 40, name, Enemy);
        ship.SaveView(saved);
        // The pointer is cleared before the ship is deleted. The selection is cleared as well, so
        // what is found later can only come from the saved text.
        game.playerShip = nullptr;
        game.DeleteAllTasks();
        SelectWorldObject(nullptr);
    }
    game.vm->RunString(saved.Text());
    ShipTarn& ship = AddShip<ShipTarn>(*record);
    game.playerShip = &ship;
    ship.LoadSelection();
    Fly(Frame);
    EXPECT_EQ(ship.behaviour, Views::HorizonOrbit);
    ASSERT_TRUE(GetSelectedWorldPoint());
    EXPECT_EQ(GetSelectedWorldPoint()->name, name);
    EXPECT_DOUBLE_EQ(GetSelectedWorldPoint()->position.x, 1e7 / 3);
    SelectWorldObject(nullptr);
}

TEST_F(Seat, GetsItsTurretBackFromASavedGame) {
    Storage saved;
    ArmTurret();
    dmShip& theirs = AddRecord(AddType("pirate", ""), "Pirate");
    theirs.Hostility = Enemy;
    {
        ShipTarn& ship = Sit();
        ASSERT_TRUE(ship.views.NextTower());
        // No frame passes before saving, so the gear has had no time to move. The new ship must
        // have it fully down after its first frame, not start lowering it.
        ship.ToggleLandingGear();
        ship.showsRadar = 0;
        ship.radarRange = 2;
        ship.SaveView(saved);
        game.playerShip = nullptr;
        game.DeleteAllTasks();
    }
    game.vm->RunString(saved.Text());
    ShipTarn& ship = AddShip<ShipTarn>(*record);
    game.playerShip = &ship;
    // An enemy 400 m to the side gives the turret a reason to turn. Its angle must still be 0,
    // because the player mans it.
    AddShip(theirs).SetPosition(ship.GetPosition() + Widen(ToWorld(ship.GetOrientation(), {400, 0, 50})));
    Fly(Frame);
    EXPECT_EQ(ship.GetGearPosition(), 0) << "it was down already";
    Fly(3);
    ASSERT_TRUE(ship.GetMannedCannon());
    EXPECT_EQ(ship.GetMannedCannon()->GetTowerAngle(), 0) << "its gunner has a rest";
    Storage again;
    ship.SaveView(again);
    // Comparing the whole text also catches settings that have no check of their own here, if
    // SaveView writes them and the new ship doesn't take them over.
    EXPECT_EQ(again.Text(), saved.Text());
}
