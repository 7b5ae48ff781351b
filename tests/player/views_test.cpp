/*
 * Checks what the player sees from his seat: which view follows which, when his head turns ahead
 * again, how far the outer eye keeps from ship, walls and ground, and how a tower, speed, turns
 * and blasts move it. Sit() gives the ship; a test then changes its views or controls, lets time
 * pass with Fly() where that matters, and reads the mode, the behaviour or the view matrix. That
 * matrix is relative to the ship, so the translation of its inverse is the eye as seen from the
 * ship, and ToWorld() turns it to the axes of the world.
 */
#include "tests/player/seat.h"

#include "objects/physics/body_frame.h"
#include "objects/physics_settings.h"
#include "stations/weapon_tower.h"
#include "world/deposit.h"
#include "world/tower_info.h"

#include <functional>
#include <memory>
#include <utility>
#include <vector>

TEST_F(Seat, LooksFromOneViewAfterTheOther) {
    ShipTarn& ship = Sit();
    // Each row is what one more call of Next() must lead to, so their order matters. The cockpit
    // keeps the behaviour of the outside view before it: Chase comes only with the step after it.
    const std::pair<int, int> views[] = {{ShipTarn::OutsideView, Views::HorizonOrbit},
                                         {ShipTarn::OutsideView, Views::ShipOrbit},
                                         {ShipTarn::CockpitView, Views::ShipOrbit},
                                         {ShipTarn::OutsideView, Views::Chase}};
    for (const auto& [mode, behaviour] : views) {
        ship.views.Next();
        EXPECT_EQ(ship.viewMode, mode);
        EXPECT_EQ(ship.behaviour, behaviour);
    }
    // The loop ends with Chase, so an unchanged behaviour shows that Next() did nothing.
    ship.manualSwitchViewMode = 0; // a film has the view
    ship.views.Next();
    EXPECT_EQ(ship.behaviour, Views::Chase);
    EXPECT_FALSE(ship.views.NextTower()) << "it has none";
}

// At the side there is neither a sight nor a gun, and nothing says so.
TEST_F(Seat, TurnsTheHeadBack) {
    ShipTarn& ship = Sit();
    // Four steps make a full round, so each way that leaves the cockpit has to take four in all to
    // end there again: 1 + 3 outside, or 4 at once.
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
             // No Fly() in between: the round out of the cockpit and back is over before a frame
             // has seen it.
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
            // By key the cursor stays in the middle, so that only observeYaw can turn the head;
            // otherwise the cursor at the left edge does it.
            ship.PointAt(byKey ? 50 : 0, 50);
            ship.views.observeYaw = byKey;
            Fly(1);
            ship.views.observeYaw = 0;
            // Without this a head that never turned would pass the last check, too.
            EXPECT_FALSE(ship.views.IsLookingAhead()) << name;
            ship.PointAt(50, 50);
            goOn();
            Fly(2);
            EXPECT_EQ(ship.viewMode, ShipTarn::CockpitView);
            EXPECT_TRUE(ship.views.IsLookingAhead()) << name;
        }
}

// The eye stays on this side of walls. Wrecks, rockets and ships that fly through its view push it nowhere.
TEST_F(Seat, KeepsItsDistanceFromTheShip) {
    // Stops a ray a fifth of the way along if the ray asks for its kind. With kind 0 no ray meets
    // it, which gives the undisturbed distance.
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
    // Enters the view anew for each kind, so that no distance is carried over from the measurement
    // before.
    const auto measure = [&](CollisionKinds kind) {
        behind.kind = kind;
        ship.views.Enter(ShipTarn::OutsideView);
        return Inverse(ship.GetViewMatrix()).t.Length();
    };
    const float free = measure(0);
    EXPECT_EQ(measure(CollidesAsShip), free);
    // The hit is at 0.2 of the ray, so half the free distance leaves room for a margin kept before
    // the wall.
    EXPECT_LT(measure(CollidesAsObject), 0.5f * free);
}

// He stands in a hollow, or his ship is flat.
TEST_F(Seat, SeesALandedShipFromAboveTheGround) {
    ShipTarn& ship = Sit();
    game.starSystem = std::make_unique<RoundGround>();
    ship.SetPosition({0, 6000001, 0});
    ship.nearSurface = true;
    // The eye is added to the position in double: at 6,000,001 metres the steps of a float are
    // half a metre, too coarse for a limit of 2.5.
    const auto getHeight = [&] {
        const N5mVector eye = ToWorld(ship.GetOrientation(), Inverse(ship.GetViewMatrix()).t);
        return game.starSystem->SurfaceDistance(ship.GetPosition() + Widen(eye), nullptr);
    };
    for (const int behaviour : {Views::HorizonOrbit, Views::ShipOrbit, Views::Chase}) {
        ship.behaviour = behaviour;
        ship.views.Enter(ShipTarn::OutsideView);
        EXPECT_GT(getHeight(), 2.5f) << behaviour;
    }
    // The ground has to hold off the eye without a ship as well.
    ship.views.LoseShip();
    ship.views.Turn({0, -20, 0}); // the eye would go below it
    EXPECT_GT(getHeight(), 2.5f) << "round the wreck";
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
    // The record keeps a plain pointer, taken before the type is moved into the world on the next
    // line.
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
    // The tower stands 100 metres aside and its only seat 3 above its origin, hence {100, 0, 3}
    // from the ship.
    EXPECT_NEAR((seat - N5mVector{100, 0, 3}).Length(), 0, 0.01f);
    // Drops what was posted so far, so that the check below sees only what Next() posts.
    TakeEvents();
    ship.views.Next();
    EXPECT_EQ(ship.observerType, ShipTarn::FromShip);
    EXPECT_EQ(TakeEvents("from"), "ShipViewChanged:ExternTower ");

    ship.observerType = ShipTarn::FromExternTower;
    // Only the description goes, and a frame later the view must have left the tower without a
    // call of Next().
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
        // A second at rest brings the zoom back to zero, so each rate starts from the same state.
        for (int i = 0; i < rate; ++i)
            ship.views.FollowSpeed(1.0f / static_cast<float>(rate));
        EXPECT_NEAR(ship.views.GetZoom(), 0, 0.001f);
        ship.SetVelocity(ahead * 500);
        // 1, 3 and 10 frames for the three rates: a twentieth of a second each time, short enough
        // to catch the zoom on its way.
        for (int i = 0; i < rate / 20; ++i)
            ship.views.FollowSpeed(1.0f / static_cast<float>(rate));
        zooms.push_back(ship.views.GetZoom());
    }
    EXPECT_GT(zooms[0], 0.05f);
    EXPECT_NEAR(zooms[1], zooms[0], 0.001f);
    EXPECT_NEAR(zooms[2], zooms[0], 0.001f);
}

// Also by the simulator's rules, and whether he steers with the mouse or with keys.
TEST_F(Seat, LeansIntoTurns) {
    ShipTarn& ship = Sit();
    for (const PhysicsMode mode : {PhysicsMode::Arcade, PhysicsMode::Simulator})
        for (const bool byKey : {false, true})
            for (const bool left : {false, true}) {
                SetGlobalPhysicsMode(mode);
                // The edges of the sight are 0 and 99. By key the cursor stays at 50, so only the
                // requested engine turns the ship.
                ship.sight.cursor.x = byKey ? 50 : left ? 0 : 99;
                ship.RequestEngine(left ? YawLeft : YawRight, byKey);
                Fly(1);
                const N5mVector top = ship.GetViewMatrix().y;
                // The sign is turned for the left, so one limit serves both sides.
                EXPECT_GT(left ? -top.x : top.x, 0.1f) << int(mode) << byKey << left;
                ship.RequestEngine(left ? YawLeft : YawRight, false);
                ship.sight.Centre();
                // Lets the ship come out of the turn before the next one, or it would begin with
                // the old lean.
                Fly(5);
            }
    // The mode is global and would stay for the tests after this one.
    SetGlobalPhysicsMode(PhysicsMode::Arcade);
}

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
