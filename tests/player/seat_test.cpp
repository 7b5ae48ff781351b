#include "tests/player/seat.h"

#include "ai/ai_ship.h"
#include "engine/script/storage.h"
#include "engine/sound/sound_system.h"
#include "game/hud.h"
#include "game/input/action_bindings.h"
#include "objects/inner_object.h"
#include "objects/physics/body_frame.h"
#include "objects/physics_settings.h"
#include "ships/cannon.h"
#include "stations/weapon_tower.h"
#include "tests/sound/fixtures.h"
#include "world/deposit.h"
#include "world/selection.h"
#include "world/tower_info.h"

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <functional>
#include <memory>
#include <numbers>
#include <utility>
#include <vector>

TEST_F(Seat, LooksFromOneViewAfterTheOther) {
    ShipTarn& ship = Sit();
    const std::pair<int, int> views[] = {{ShipTarn::OutsideView, Views::HorizonOrbit},
                                         {ShipTarn::OutsideView, Views::ShipOrbit},
                                         {ShipTarn::CockpitView, Views::ShipOrbit},
                                         {ShipTarn::OutsideView, Views::Chase}};
    for (const auto& [mode, behaviour] : views) {
        ship.views.Next();
        EXPECT_EQ(ship.viewMode, mode);
        EXPECT_EQ(ship.behaviour, behaviour);
    }
    ship.manualSwitchViewMode = 0; // a film has the view
    ship.views.Next();
    EXPECT_EQ(ship.behaviour, Views::Chase);
    EXPECT_FALSE(ship.views.NextTower()) << "it has none";
}

TEST_F(Seat, SteersInTheSameFrame) {
    ShipTarn& ship = Sit();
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
    auto* const sight = new Sight;
    game.hud.reset(sight);
    const auto showsSight = [&] {
        ship.DrawTowerHud();
        return std::exchange(sight->isDrawn, false);
    };
    ship.ToggleAutoMouseMode();
    ship.views.Enter(ShipTarn::CockpitView);
    EXPECT_TRUE(showsSight());
    ship.MoveMouse({80, 0, 0});
    game.hudMenu = std::make_unique<Panel>();
    Fly(0.5);
    EXPECT_EQ(ship.GetSteeringInput().x, 0);
    EXPECT_TRUE(ship.views.IsLookingAhead());
    game.hudMenu.reset();
    Fly(0.5);
    EXPECT_FALSE(ship.views.IsLookingAhead());
    EXPECT_FALSE(showsSight()) << "it belongs to what is ahead";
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
    EXPECT_LT(ship.GetViewMatrix().x.DotWith(before.x), 0.99f) << "round the ship the mouse turns the eye";
    GameApp::OnAction(Action::AutoMouseMode, ActionPressed, 0, 0, &game);
    EXPECT_TRUE(ship.IsSteeredByMouse()) << "he would point later, in the cockpit";
    const std::vector<const Weapon*> weapons = ship.triggers.ListWeapons();
    GameApp::OnAction(Action::NextWeapon, ActionPressed, 0, 0, &game);
    EXPECT_EQ(ship.triggers.ListWeapons(), weapons) << "the wheel moves the eye, too";
    for (const bool asks : {false, true}) {
        game.showsHudHelp = asks;
        ship.RenderOverlay();
        EXPECT_EQ(std::exchange(sight->isDrawn, false), asks) << "the keys are shown there, too";
    }
}

// Whoever goes round his ship while the autopilot flies has put his mouse aside before.
TEST_F(Seat, FliesStraightOnAfterTheAutopilot) {
    ShipTarn& ship = Sit();
    ship.MoveMouse({30, 20, 0});
    ship.views.Next();
    ship.OnOrdersDone();
    for (int i = 0; i < 2; ++i)
        ship.views.Next();
    EXPECT_EQ(ship.viewMode, ShipTarn::CockpitView);
    Fly(Frame);
    EXPECT_EQ(ship.GetSteeringInput(), N5mVector());
}

// At the side there is neither a sight nor a gun, and nothing says so.
TEST_F(Seat, TurnsTheHeadBack) {
    ShipTarn& ship = Sit();
    const auto passViews = [&](int count) {
        for (int i = 0; i < count; ++i) {
            ship.views.Next();
            Fly(Frame);
        }
    };
    const std::pair<const char*, std::function<void()>> ways[] = {
        {"steers", [&] { ship.ToggleAutoMouseMode(); }},
        {"steers outside", [&] { passViews(1), ship.ToggleAutoMouseMode(), passViews(3); }},
        {"points on from outside", [&] { passViews(4); }},
        {"changes all in a pause",
         [&] {
             ship.views.Next();
             ship.ToggleAutoMouseMode();
             for (int i = 0; i < 3; ++i)
                 ship.views.Next();
         }},
        {"fires", [&] { ship.triggers.Hold(Weapon::Primary, true), Fly(Frame), ship.triggers.LetGo(); }}};
    for (const auto& [name, goOn] : ways)
        for (const bool byKey : {false, true}) {
            ship.SteerByMouse(false);
            ship.views.Enter(ShipTarn::CockpitView);
            ship.PointAt(byKey ? 50 : 0, 50);
            ship.views.observeYaw = byKey;
            Fly(1);
            ship.views.observeYaw = 0;
            EXPECT_FALSE(ship.views.IsLookingAhead()) << name;
            ship.PointAt(50, 50);
            goOn();
            Fly(2);
            EXPECT_EQ(ship.viewMode, ShipTarn::CockpitView);
            EXPECT_TRUE(ship.views.IsLookingAhead()) << name;
        }
}

TEST_F(Seat, ChoosesWeapons) {
    ShipTarn& ship = Sit({"gun", "gun", "gun", "hidden", "gun", "gun"});
    const auto chosen = [&] {
        std::string guns;
        for (int i = 0; i < ship.GetWeapons().Count(); ++i)
            guns += ship.GetWeapons()[i].IsActivated() ? '1' : '0';
        return guns;
    };
    EXPECT_EQ(chosen(), "110010") << "a pair and one launcher, whatever was on before";
    ship.triggers.ChoosePrimary(1);
    EXPECT_EQ(chosen(), "001110");
    ship.triggers.ChoosePrimary(1);
    EXPECT_EQ(chosen(), "110010") << "the hidden one is never chosen by itself";
    ship.triggers.ChooseSecondary(1);
    EXPECT_EQ(chosen(), "110001");
    ship.triggers.ChooseSecondary(-1);
    EXPECT_EQ(chosen(), "110010");
}

// The eye stays on this side of walls. Wrecks, rockets and ships that fly through its view push it nowhere.
TEST_F(Seat, KeepsItsDistanceFromTheShip) {
    struct Obstacle : Collidable {
        bool TestSegment(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                         CollisionKinds kinds) override {
            hit.point = start + (end - start) * 0.2;
            return kinds & kind;
        }
        CollisionKinds kind = 0;
    } behind;
    ShipTarn& ship = Sit();
    ship.behaviour = Views::Chase;
    const auto measure = [&](CollisionKinds kind) {
        behind.kind = kind;
        ship.views.Enter(ShipTarn::OutsideView);
        return Inverse(ship.GetViewMatrix()).t.Length();
    };
    const float free = measure(0);
    EXPECT_EQ(measure(CollidesAsShip), free);
    EXPECT_LT(measure(CollidesAsObject), 0.5f * free);
}

// Below the ship first. Then it flies where the nose has pointed.
TEST_F(Seat, DropsTorpedoesBeforeTheyBurn) {
    auto type = std::make_unique<dmWeaponInfo>();
    type->Name = "torpedo";
    type->SubType = "Torpedo";
    type->Speed = 500;
    type->MaxLength = 6000;
    world.AddEquipment(std::move(type));
    ShipTarn& ship = Sit({"gun", "gun", "gun", "gun", "torpedo", "gun"});
    Weapon& launcher = ship.GetWeapons()[4];
    launcher.SetAmmo(2);
    Fly(1);
    ship.triggers.Hold(Weapon::Secondary, true);
    Fly(Frame);
    ship.triggers.Hold(Weapon::Secondary, false);
    EXPECT_EQ(launcher.GetAmmo(), 1);
    const auto fly = [&](double seconds) {
        Fly(seconds);
        TVector<double> place;
        float size = 0;
        EXPECT_TRUE(launcher.GetRocketPose(0, place, size));
        return ToBody(ship.GetOrientation(), (place - ship.GetPosition()).ToFloat());
    };
    const N5mVector dropped = fly(0.9), burning = fly(3);
    EXPECT_LT(dropped.y, -5);
    EXPECT_NEAR(dropped.z, 0, 1);
    EXPECT_NEAR(burning.y, -9.5f, 1);
    EXPECT_GT(burning.z, 1000);
}

TEST_F(Seat, LeavesItsRocketsBehind) {
    auto type = std::make_unique<dmWeaponInfo>();
    type->Name = "rocket";
    type->SubType = "Rockets";
    type->Collidable = true;
    type->Speed = 300;
    type->MaxLength = 6000;
    world.AddEquipment(std::move(type));
    N5sSystem sounds(IDirectSound8::Pulled);
    ShipTarn& ship = Sit({"gun", "gun", "gun", "gun", "rocket", "gun"});
    Weapon& launcher = ship.GetWeapons()[4];
    launcher.SetAmmo(9);
    Fly(1);
    ship.triggers.Hold(Weapon::Secondary, true);
    Fly(Frame);
    const int left = launcher.GetAmmo();
    const auto fly = [&](double seconds) {
        TVector<double> before, after;
        float size = 0;
        EXPECT_TRUE(launcher.GetRocketPose(0, before, size));
        Fly(seconds);
        EXPECT_TRUE(launcher.GetRocketPose(0, after, size));
        return (after - before).Length();
    };
    ship.Explode();
    EXPECT_GT(fly(3), 200);
    EXPECT_EQ(launcher.GetAmmo(), left) << "it fires no more";
    ship.triggers.LetGo();
    ship.Repair();
    EXPECT_GT(fly(3), 200);
    game.DeleteAllTasks();
    game.onBoardComputer.reset();
}

TEST_F(Seat, IsFoundAgainInASavedGame) {
    Storage saved;
    const char* const name = "Point \"A\" \\";
    {
        ShipTarn& ship = Sit();
        ship.views.Next();
        SelectWorldPoint({1e7 / 3, 2, 3}, 40, name, Enemy);
        ship.SaveView(saved);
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

TEST_F(Seat, FightsFromATurretUntilTheEnd) {
    N5sSystem sounds(IDirectSound8::Pulled);
    ArmTurret();
    ShipTarn& ship = Sit();
    EXPECT_EQ(ship.sight.FindPost().weapon->port, 0);
    ASSERT_TRUE(ship.views.NextTower());
    EXPECT_EQ(ship.sight.FindPost().weapon->port, 6);
    EXPECT_EQ(ship.triggers.ListWeapons().size(), 1u);

    const auto& gun = dynamic_cast<const SilentGun&>(*ship.GetWeapons().FindByDescription(6));
    record->TowerAIEnabled = 0;
    ship.triggers.Hold(Weapon::Primary, true);
    Fly(Frame);
    EXPECT_TRUE(gun.firing);
    ship.views.Next();
    Fly(Frame);
    EXPECT_FALSE(gun.firing) << "nobody sits there any more";
    ASSERT_TRUE(ship.views.NextTower());
    ship.Explode();
    EXPECT_TRUE(ship.views.ShowsWreck());
    EXPECT_EQ(ship.observerType, ShipTarn::FromShip) << "else he saw a still picture";
    const N5mMatrix view = ship.GetViewMatrix();
    GameApp::OnAction(Action::MouseX, ActionMouseMoved, 20, 0, &game);
    EXPECT_LT(ship.GetViewMatrix().z.DotWith(view.z), 0.9f) << "he looks round his wreck";
    game.DeleteAllTasks();
    game.onBoardComputer.reset();
}

TEST_F(Seat, GetsItsTurretBackFromASavedGame) {
    Storage saved;
    ArmTurret();
    dmShip& theirs = AddRecord(AddType("pirate", ""), "Pirate");
    theirs.Hostility = Enemy;
    {
        ShipTarn& ship = Sit();
        ASSERT_TRUE(ship.views.NextTower());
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
    AddShip(theirs).SetPosition(ship.GetPosition() + Widen(ToWorld(ship.GetOrientation(), {400, 0, 50})));
    Fly(Frame);
    EXPECT_EQ(ship.GetGearPosition(), 0) << "it was down already";
    Fly(3);
    ASSERT_TRUE(ship.GetMannedCannon());
    EXPECT_EQ(ship.GetMannedCannon()->GetTowerAngle(), 0) << "its gunner has a rest";
    Storage again;
    ship.SaveView(again);
    EXPECT_EQ(again.Text(), saved.Text());
}

TEST_F(Seat, LeavesItsAutopilotAloneWhenTheKeyForHelpIsLetGo) {
    ShipTarn& ship = Sit();
    const std::uint8_t before = GetGlobalPhysicsFlags();
    SetGlobalPhysicsFlags(0);
    ASSERT_TRUE(ship.GetAI().FlyToPoint({}));
    GameApp::OnAction(Action::Physics_Special_Key, ActionReleased, 0, 0, &game);
    EXPECT_EQ(ship.GetPhysicsFlags(), ComputerControlledFlags);
    SetGlobalPhysicsFlags(before);
}

namespace {

struct RoundGround : TarnLocation {
    float Radius() const override { return 6000; }
    float SurfaceDistance(const TVector<double>& position, Collidable**) override {
        return static_cast<float>(position.Length() - 6000000);
    }
    N5mVector AtmosphereDensity(const TVector<double>& position) const override {
        return {position.Length() < 6020000 ? air : 0, 0, 0};
    }
    float air = 0;
};

} // namespace

// He stands in a hollow, or his ship is flat.
TEST_F(Seat, SeesALandedShipFromAboveTheGround) {
    ShipTarn& ship = Sit();
    game.starSystem = std::make_unique<RoundGround>();
    ship.SetPosition({0, 6000001, 0});
    ship.nearSurface = true;
    for (const int behaviour : {Views::HorizonOrbit, Views::ShipOrbit, Views::Chase}) {
        ship.behaviour = behaviour;
        ship.views.Enter(ShipTarn::OutsideView);
        const N5mVector eye = ToWorld(ship.GetOrientation(), Inverse(ship.GetViewMatrix()).t);
        EXPECT_GT(game.starSystem->SurfaceDistance(ship.GetPosition() + Widen(eye), nullptr), 2.5f)
            << behaviour;
    }
    game.DeleteAllTasks();
    game.starSystem.reset();
}

TEST_F(Seat, KnowsWhyItCannotLandByItself) {
    ShipTarn& ship = Sit();
    auto* const ground = new RoundGround;
    game.starSystem.reset(ground);
    using enum AIShip::LandingFault;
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
        ship.GetParts().air.LookAround();
        EXPECT_EQ(ship.GetAI().FindLandingFault(), fault) << "air " << air << ", " << height << " m high";
    }
    game.DeleteAllTasks();
    game.starSystem.reset();
}

TEST_F(Seat, LooksOutOfATowerOnTheGround) {
    ShipTarn& ship = Sit();
    auto type = std::make_unique<dmWeaponTowerInfo>();
    type->Name = "post";
    type->Towers.Add({{0, 0, 3}});
    auto added = std::make_unique<dmDepositObject>();
    added->Name = "Post";
    added->typeRecord = type.get();
    world.AddEquipment(std::move(type));
    auto* const tower = new WeaponTower(game);
    game.AddTask(tower);
    tower->SetSynchronous(true);
    dmLocationObject* const post = place.AddObject(std::move(added));
    tower->InitFromDescription(post);
    tower->SetPosition(ship.GetPosition() + TVector<double>{100, 0, 0});
    tower->SetOrientation({});

    ship.observerType = ShipTarn::FromExternTower;
    N5mMatrix eye;
    const N5mVector seat = ToWorld(ship.GetOrientation(), N5mMatrix::Inverse(eye, ship.GetViewMatrix()).t);
    EXPECT_NEAR((seat - N5mVector{100, 0, 3}).Length(), 0, 0.01f);
    TakeEvents();
    ship.views.Next();
    EXPECT_EQ(ship.observerType, ShipTarn::FromShip);
    EXPECT_EQ(TakeEvents("from"), "ShipViewChanged:ExternTower ");

    ship.observerType = ShipTarn::FromExternTower;
    place.RemoveObject(post);
    Fly(Frame);
    EXPECT_EQ(ship.observerType, ShipTarn::FromShip) << "it is gone";
}

TEST_F(Seat, SeesTheSameAtAnyFrameRate) {
    ShipTarn& ship = Sit();
    const N5mVector ahead = ToWorld(ship.GetOrientation(), {0, 0, 1});
    std::vector<float> zooms;
    for (const int rate : {20, 60, 200}) {
        ship.SetVelocity({});
        for (int i = 0; i < rate; ++i)
            ship.views.FollowSpeed(1.0f / static_cast<float>(rate));
        EXPECT_NEAR(ship.views.GetZoom(), 0, 0.001f);
        ship.SetVelocity(ahead * 500);
        for (int i = 0; i < rate / 20; ++i)
            ship.views.FollowSpeed(1.0f / static_cast<float>(rate));
        zooms.push_back(ship.views.GetZoom());
    }
    EXPECT_GT(zooms[0], 0.05f);
    EXPECT_NEAR(zooms[1], zooms[0], 0.001f);
    EXPECT_NEAR(zooms[2], zooms[0], 0.001f);
}

// ---- Warnings

// Several steps of a frame ask where the eye is, and in a pause all frames show the same.
TEST_F(Seat, ShakesOnceInAFrame) {
    ShipTarn& ship = Sit();
    ship.views.Enter(ShipTarn::OutsideView);
    const N5mVector calm = ship.views.GetViewMatrix().t;
    ship.views.ShakeFromExplosion(ship.GetPosition(), 10);
    Fly(Frame);
    const N5mVector shaken = ship.views.GetViewMatrix().t;
    EXPECT_GT((shaken - calm).Length(), 1);
    EXPECT_EQ(ship.views.GetViewMatrix().t, shaken);
}

TEST_F(Seat, WarnsOfWhoComesFromBehind) {
    ShipTarn& ship = Sit();
    dmShip& theirs = AddRecord(AddType("pirate", ""), "Pirate");
    theirs.Hostility = Enemy;
    Ship& pirate = AddShip(theirs);
    const auto isSaid = [&] {
        game.onBoardComputer->Reset();
        ship.warnings.Update(Frame);
        return !ship.CanSay(OnBoardComputer::BackwardSemisphereAttack);
    };
    const N5mVector ahead = ToWorld(ship.GetOrientation(), {0, 0, 1});
    pirate.SetOrientation(ship.GetOrientation());
    pirate.SetPosition(ship.GetPosition() - Widen(ahead * 400));
    EXPECT_FALSE(isSaid()) << "he does nothing";
    ship.OnAttackedBy(pirate);
    EXPECT_TRUE(isSaid());
    EXPECT_TRUE(ship.warnings.IsAlarmed());
    pirate.SetPosition(ship.GetPosition() + Widen(ahead * 400));
    EXPECT_FALSE(isSaid()) << "the player sees him";
    pirate.SetPosition(ship.GetPosition() - Widen(ahead * 600));
    EXPECT_FALSE(isSaid()) << "he is too far away";
    pirate.SetPosition(ship.GetPosition() - Widen(ahead * 400));
    ship.OnAttackEnded(pirate);
    EXPECT_FALSE(isSaid());
}

static float Listen(N5sSystem& sounds) {
    Render(sounds.Device(), 1000);
    return std::ranges::max(Render(sounds.Device(), 1000));
}

TEST_F(Seat, HearsTheAirThatBurnsRoundTheShip) {
    std::filesystem::create_directories("Sound/FX/Environment");
    WriteOgg("Sound/FX/Environment/Atmofire.ogg", Tone(1, 200));
    N5sSystem sounds(IDirectSound8::Pulled);
    ShipTarn& ship = Sit();
    EXPECT_EQ(Listen(sounds), 0);
    ship.GetParts().air.heat = 1;
    Fly(Frame);
    EXPECT_GT(Listen(sounds), 0.01f);
    game.DeleteAllTasks();
    game.onBoardComputer.reset();
}

TEST_F(Seat, HearsTheAlarmWhenSomebodyAttacks) {
    std::filesystem::create_directories("Sound");
    WriteWave("Sound/alarm_00.wav", Tone(1, 200));
    N5sSystem sounds(IDirectSound8::Pulled);
    ShipTarn& ship = Sit();
    Ship& pirate = AddShip(AddRecord(AddType("pirate", ""), "Pirate"));
    EXPECT_EQ(Listen(sounds), 0);
    ship.OnAttackedBy(pirate);
    Fly(Frame);
    EXPECT_GT(Listen(sounds), 0.01f);
    game.DeleteAllTasks();
    game.onBoardComputer.reset();
}

// A new launcher has begun already, and one that has lost its target goes on from there.
TEST_F(Seat, HearsItsMissilesLockOnlyWhileTheyDo) {
    std::filesystem::create_directories("Sound/FX/Weapons");
    WriteOgg("Sound/FX/Weapons/TryLock.ogg", Tone(1, 200));
    auto type = std::make_unique<dmWeaponInfo>();
    type->Name = "missile";
    type->SubType = "GuidedRockets";
    type->LockTime = 5;
    world.AddEquipment(std::move(type));
    N5sSystem sounds(IDirectSound8::Pulled);
    ShipTarn& ship = Sit({"gun", "gun", "gun", "gun", "missile", "gun"});
    Weapon& launcher = ship.GetWeapons()[4];
    launcher.SetAmmo(2);
    for (int targets = 0; targets < 2; ++targets) {
        launcher.StopLock(false);
        Fly(Frame);
        EXPECT_EQ(Listen(sounds), 0) << targets;
        launcher.StartLock();
        Fly(Frame);
        EXPECT_GT(Listen(sounds), 0.01f) << targets;
    }
    game.DeleteAllTasks();
    game.onBoardComputer.reset();
}

// His engines keep their thrust while he is docked, and nobody wants to hear them in a bar.
TEST_F(Seat, IsSilentWhileThePlayerWalksAbout) {
    struct Bar : InnerObject {
        void Render() override {}
        int UpdatePendingRoom() override { return 0; }
        bool IsRoomActive() const override { return true; }
        void Leave() override {}
    } bar;
    std::filesystem::create_directories("Sound/FX/Vantrel");
    WriteOgg("Sound/FX/Vantrel/PlanetaryEngine2.ogg", Tone(1, 200));
    N5sSystem sounds(IDirectSound8::Pulled);
    ShipTarn& ship = Sit();
    ship.RequestEngine(FwdPlanetary, true);
    Fly(1);
    const auto listen = [&] {
        Fly(Frame);
        return Listen(sounds);
    };
    EXPECT_GT(listen(), 0.01f);
    game.innerObject = &bar;
    EXPECT_EQ(listen(), 0);
    game.innerObject = nullptr;
    EXPECT_GT(listen(), 0.01f);
    game.DeleteAllTasks();
    game.onBoardComputer.reset();
}

TEST_F(Seat, DiesInTheStormsOverThePoles) {
    struct Place : TarnLocation {
        explicit Place(dmLocation& record)
            : record(record) {}
        dmLocation* GetDescription() const override { return &record; }
        float Radius() const override { return 6000; }
        float SurfaceDistance(const TVector<double>& position, Collidable**) override {
            return static_cast<float>(position.Length() - 6000000);
        }
        N5mVector AtmosphereDensity(const TVector<double>&) const override { return {air, air, air}; }
        dmLocation& record;
        float air = 0.5f;
    };
    N5sSystem sounds(IDirectSound8::Pulled);
    ShipTarn& ship = Sit();
    auto* const planet = new Place(place);
    game.starSystem.reset(planet);
    const struct {
        double fromPole, height; // degrees, kilometres
        bool warns, dies;
    } places[] = {{31, 50, false, false},
                  {29, 190, false, false},
                  {29, 150, true, false},
                  {24, 110, true, false},
                  {24, 90, false, true}};
    for (const auto& [fromPole, height, warns, dies] : places) {
        SCOPED_TRACE(fromPole);
        game.onBoardComputer->Reset();
        const double angle = fromPole * std::numbers::pi / 180, away = (6000 + height) * 1000;
        ship.SetPosition({away * std::sin(angle), -away * std::cos(angle), 0});
        ship.warnings.Update(Frame);
        EXPECT_EQ(ship.destroyed, dies);
        EXPECT_EQ(!ship.CanSay(OnBoardComputer::DangerPole), warns);
    }
    game.onBoardComputer->Reset();
    ship.destroyed = false;
    planet->air = 0;
    ship.warnings.Update(Frame);
    EXPECT_FALSE(ship.destroyed) << "a moon has no storms";
    EXPECT_TRUE(ship.CanSay(OnBoardComputer::DangerPole));
    game.DeleteAllTasks();
    game.onBoardComputer.reset();
    game.starSystem.reset();
}

TEST(OnBoardComputer, RepeatsNothingAtOnce) {
    OnBoardComputer computer;
    computer.SetMuted(true);
    EXPECT_FALSE(computer.CanSay(OnBoardComputer::Rocket))
        << "whoever writes it, too, would do so in each frame";
    computer.Say(OnBoardComputer::Rocket);
    computer.SetMuted(false);
    EXPECT_TRUE(computer.CanSay(OnBoardComputer::Rocket)) << "nobody heard it";
    computer.Say(OnBoardComputer::Rocket);
    computer.Update(29);
    EXPECT_FALSE(computer.CanSay(OnBoardComputer::Rocket));
    EXPECT_TRUE(computer.CanSay(OnBoardComputer::Danger));
    computer.Update(1);
    EXPECT_TRUE(computer.CanSay(OnBoardComputer::Rocket));
}

// ---- The sight

TEST(Sight, AimsWhereShotAndTargetMeet) {
    const struct {
        N5mVector way, velocity;
        float speed;
        bool meets;
    } cases[] = {
        {{0, 0, 1000}, {100, 0, 0}, 500, true},  // across
        {{0, 0, 1000}, {0, 0, -500}, 500, true}, // as fast as the shot, towards it
        {{0, 0, 1000}, {0, 0, 500}, 500, false}, // and away from it
        {{0, 0, 1000}, {0, 0, 600}, 500, false}, // faster
        {{300, 0, 0}, {0, -200, 40}, 500, true},
    };
    for (const auto& [way, velocity, speed, meets] : cases) {
        N5mVector place;
        ASSERT_EQ(PredictHit(way, velocity, speed, place), meets) << velocity.z;
        if (!meets)
            continue;
        const float time = (place - way).Length() / velocity.Length();
        EXPECT_NEAR(place.Length(), speed * time, 0.5f);
    }
}

TEST(Sight, ShowsWhereToAimAtAnyFrameRate) {
    for (const int rate : {20, 60, 200}) {
        float lead = 0;
        for (int i = 0; i < rate / 5; ++i)
            lead = FadeLead(lead, true, 1.0f / static_cast<float>(rate));
        EXPECT_GT(lead, 0.95f) << rate;
    }
}

TEST_F(Seat, IsHurtAsTheDifficultySays) {
    ShipTarn& ship = Sit();
    for (const auto& [armour, damage] : {std::pair{2.0f, 5.0}, {0.5f, 20.0}}) {
        ship.armourCoef = armour;
        Weapon& weapon = ship.GetWeapons()[0];
        weapon.SetDamageFactor(1);
        ship.OnHit({nullptr, &weapon, {}, 10, {}, weapon.GetInfo()});
        EXPECT_EQ(game.vm->PostedEvents().back().Member("damage").GetNumber(), damage);
    }
}
