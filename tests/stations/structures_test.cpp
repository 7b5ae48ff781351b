/*
 * Brings gates, the harbour, a deposit with its rig and tower, and other structures to life, and
 * checks how they look, what they stop and how they fare under fire. Places are mostly given in
 * the structure's own frame and turned into the location's by Beside. Shots are dealt straight to
 * OnHit or tested as segments, while ships fly by turns of one Wait frame and one solver step of
 * the same length. Where a test changes a record before bringing its object, that order matters,
 * because the object is made from the record.
 */
#include "tests/stations/site.h"

#include "ai/ai_ship.h"
#include "effects/environment_cube_map.h"
#include "engine/render/node.h"
#include "engine/script/table.h"
#include "engine/script/vectors.h"
#include "mission/live_objects.h"
#include "objects/physics/body_frame.h"
#include "ships/ship_docking.h"
#include "stations/drilling_rig.h"
#include "stations/gates.h"
#include "stations/landscape_object.h"
#include "stations/station_kinds.h"
#include "stations/weapon_tower.h"
#include "universe/hull_cover.h"
#include "world/deposit.h"
#include "world/gate.h"
#include "world/ship.h"

TEST_F(Site, GatesLetThroughWhatFliesThroughTheirRing) {
    auto& gate = Bring<Gates>("Terna Gate");
    // The segment must pass through the opening: 300 to the side is still in it, 450 is not, and a
    // way that ends 10 metres before the middle plane doesn't count.
    const auto crosses = [&](const N5mVector& from, const N5mVector& to) {
        return gate.TestCrossing(Beside(gate, from), Beside(gate, to), false) == &gate;
    };
    EXPECT_TRUE(crosses({0, -900, 0}, {0, 900, 0}));
    EXPECT_TRUE(crosses({300, 50, 100}, {300, -10, 100}));
    EXPECT_FALSE(crosses({0, -900, 0}, {0, -10, 0})) << "short of it";
    EXPECT_FALSE(crosses({450, -50, 0}, {450, 50, 0})) << "past it";
    // With the last argument true a single place is tested, and the second one is ignored. The
    // zone reaches 150 metres from the middle plane: 149 is in, 151 is out.
    const auto isIn = [&](const N5mVector& place) {
        return gate.TestCrossing(Beside(gate, place), {}, true) == &gate;
    };
    EXPECT_TRUE(isIn({300, 149, 0}));
    EXPECT_FALSE(isIn({0, 151, 0}));

    // The ring is solid, the way through is free.
    RayHit hit;
    // Runs parallel to the gate's axis: at 430 to either side it must strike the ring, in the
    // middle nothing.
    const auto meets = [&](const N5mVector& from, const N5mVector& to) {
        return gate.TestSegment(Beside(gate, from), Beside(gate, to), hit, AllCollisionKinds);
    };
    EXPECT_TRUE(meets({430, -500, 0}, {430, 500, 0}));
    EXPECT_TRUE(meets({-430, -500, 0}, {-430, 500, 0})) << "also its mirrored half";
    EXPECT_FALSE(meets({0, -500, 0}, {0, 500, 0}));

    Look("gate.png", gate, {300, -1500, 300});
    Look("gate_far.png", gate, {1000, -7000, 1500});

    // It bends what is seen through it, and takes no light.
    DevBeginScene();
    // The clear colour has 0x55 in its red and nothing in green and blue. Read gives red in the
    // low byte, so that byte must stay 0x55 everywhere, and anything in the other two was put
    // there by the effect.
    DevClear(ClearTarget | ClearDepth, 0xFF550000); // red is low
    gate.RenderEffectsAt(Beside(gate, {0, -1500, 0}));
    DevEndScene();
    int bent = 0;
    for (const D3DCOLOR pixel : Read().pixels) {
        ASSERT_EQ(pixel & 0xFF, 0x55u);
        bent += (pixel & 0xFFFF00) != 0;
    }
    EXPECT_GT(bent, 1000);
}

// Its portal is a window: whoever looks in at an angle, or from behind, sees that part of the other side.
TEST_F(Site, GatesShowTheOtherSideAsItLies) {
    constexpr const char* name = "Painted Gate";
    // The gate shows a picture kept in a file named after the gate at the other end. The test
    // paints one with a colour for each face and stores it under the name of a gate that it makes
    // up below.
    const std::string file = Gates::GetMapFile(name);
    constexpr DWORD colours[] = {0x0000FF, 0x00FF00, 0xFF0000, 0x00FFFF, 0xFFFF00, 0xFF00FF}; // red is low
    const std::unique_ptr<EnvironmentCubeMap> map = MakeEnvironmentCubeMap(16);
    DevBeginScene();
    for (int face = 0; face < 6; ++face) {
        map->BeginFace(face);
        DevClear(ClearTarget, colours[face]);
        map->EndFace();
    }
    DevEndScene();
    map->Finish();
    ASSERT_EQ(D3DXSaveTextureToFile(file.c_str(), D3DXIFF_DDS, map->GetTexture()), D3D_OK);
    // The exit takes the name that the picture was stored under, and loses its turn so that the
    // faces lie along its axes.
    dmLocationObject& exit = *game->world->FindObject("Shards Gate");
    exit.Name = name;
    exit.Orientation = {};
    // Links hold names, so the one from Terna Gate has to follow the renaming, and before that
    // gate is brought.
    for (auto& link : game->world->gateLinks)
        if (link.gate == "Terna Gate")
            link.linkedGate = name;

    const LiveObject& gate = Bring("Terna Gate");
    // The views below are drawn after this, so the gate must have loaded its picture by now.
    DeleteFile(file);
    // These number the faces in the order in which they were painted, as indices into the colours.
    enum { Right, Left, Ahead, Behind, Up, Down };
    const struct {
        N5mVector from;
        int face;
    } rows[] = {{{0, -1500, 0}, Ahead}, {{0, 1500, 0}, Ahead},     {{1300, -750, 0}, Left},
                {{1300, 750, 0}, Left}, {{-1300, -750, 0}, Right}, {{0, -750, -1300}, Up},
                {{0, 750, -1300}, Down}};
    // Looking from {1300, -750, 0} to the middle leads mostly along -x, hence Left. From behind, y
    // and z change sign while x stays: {0, 750, -1300} looks along {0, -750, 1300}, which becomes
    // {0, 750, -1300}, and that is Down.
    for (const auto& [from, face] : rows) {
        SCOPED_TRACE(testing::Message() << from.x << ' ' << from.y << ' ' << from.z);
        Look("gate_window.png", gate, from);
        const D3DCOLOR seen = Read().At(Width / 2, Height / 2);
        // Rounds each channel to nothing or full, as the window may tint the picture, and swaps
        // the outer bytes back to the order of the clear colours. A pixel of 0xC01020 gives 192 /
        // 128 = 1 for its upper byte and 0 for the others, so 0x0000FF.
        const DWORD bright = (seen >> 16 & 255) / 128 * 0xFF | (seen >> 8 & 255) / 128 * 0xFF00 |
                             (seen & 255) / 128 * 0xFF0000;
        EXPECT_EQ(bright, colours[face]) << std::hex << seen;
    }
}

// Planets aren't drawn behind large hulls: wherever that is so, the hull itself must come.
TEST_F(Site, HullsFillWhatTheyKeepFree) {
    ArtificialObjectList& objects = *game->starSystem->GetObjects();
    const HullCover cover;
    // Reads the same with red and blue swapped, so the pixels read back can be compared with the
    // clear colour directly.
    constexpr D3DCOLOR empty = 0xFFFF00FF;
    const auto count = [&] { return std::ranges::count(Read().pixels, empty); };
    const struct {
        const LiveObject& object;
        std::vector<N5mVector> places;
    } rows[] = {{Bring("Harbour"), {{0, -700, 100}, {300, -250, 120}, {90, 60, 40}, {-20, 30, 400}}},
                {Bring("Terna Gate"), {{300, -900, 200}, {200, 300, 100}}}};
    for (const auto& [object, places] : rows)
        for (const N5mVector& from : places) {
            const TVector<double> camera = Beside(object, from);
            DevBeginScene();
            DevClear(ClearTarget | ClearDepth | ClearStencil, empty);
            DevSetDepthTest(1);
            DevSetTransform(TransformWorld, {});
            DevSetTransform(TransformView, LookTo((object.GetPosition() - camera).ToFloat()));
            DevSetTransform(TransformProjection, Lens(10, 200000), 1);
            // The cover goes first and leaves depth behind; the planet, a rectangle over the whole
            // screen, then paints what the cover doesn't hold back. Pixels still empty are those
            // kept free for the hull.
            cover.Draw(objects, camera);
            const auto width = static_cast<float>(Width), height = static_cast<float>(Height);
            constexpr float depth = 0.01f;
            constexpr D3DCOLOR planet = 0xFF0000FF;
            // Without culling it doesn't matter which way round the rectangle's corners run. The
            // usual mode is set again before the objects are drawn.
            DevSetRenderState(StateCull, D3DCULL_NONE);
            Drawing::Draw<ScreenVertex>(ScreenVertex::format, {{0, 0, depth, 1, planet, 0, 0},
                                                               {width, 0, depth, 1, planet, 0, 0},
                                                               {0, height, depth, 1, planet, 0, 0},
                                                               {width, height, depth, 1, planet, 0, 0}});
            DevSetRenderState(StateCull, D3DCULL_CW);
            EXPECT_GT(count(), Width * Height / 50) << "they hide much of the planet";
            // The cover's depth has to go, or it could hold back the very hull that is to fill the
            // gap. After the objects are drawn, not one empty pixel may be left.
            DevClear(ClearDepth, 0);
            objects.Render({camera, {}, ArtificialObjectList::FreeObjects}, 0, {});
            DevEndScene();
            EXPECT_EQ(count(), 0);
        }
    // An object marked for deletion will not be drawn, so the cover must not keep a place free for
    // it; the planet would be missing there.
    for (int i = 0; i < objects.Count(); ++i)
        objects.ListAt(i)->flags = N5aTask::Deleting;
    EXPECT_FALSE(cover.Draw(objects, Beside(rows[0].object, rows[0].places[0]))) << "it won't come any more";
}

namespace {

// Replaces the ship's orders by a single flight to a place. The list in the record is emptied
// first and LoadTasks comes last, since the pilot takes his tasks from the record; when he
// arrives, his task count falls to 0.
void SendTo(Ship& ship, const TVector<double>& place) {
    const N5cHandle order = N5cHandle::New<N5cTable>();
    order.Member("Point").Set(N5cHandle::New<N5cVector>(place));
    ship.GetShipRecord()->AI.Clear();
    ship.GetShipRecord()->AI.Add({"Fly", order});
    ship.GetAI().LoadTasks();
}

} // namespace

TEST_F(Site, PilotsFlyRoundTheHarbour) {
    const ArtificialObject& harbour = Bring("Harbour");
    Ship& guard = BringShip("Guard", Beside(harbour, {2000, 0, 0}), Friend);
    SendTo(guard, Beside(harbour, {-2000, 30, 0}));
    // The straight way from 2000 on one side to 2000 on the other leads nearly through the middle,
    // so staying outside the model's radius proves a detour. The loop gives him 1200 frames of
    // 0.05, which is 60 seconds.
    double nearest = 2000;
    for (int i = 0; i < 1200 && guard.GetAI().GetTaskCount() > 0; ++i) {
        Wait(0.05f);
        game->physicsSolver->Step(0.05f);
        nearest = std::min(nearest, (guard.GetPosition() - harbour.GetPosition()).Length());
    }
    EXPECT_EQ(guard.GetAI().GetTaskCount(), 0) << "it is there";
    EXPECT_GT(nearest, static_cast<double>(harbour.GetModelNode()->radius));
}

// Between the points of the ship, to its middle and past it.
TEST_F(Site, EdgesOfTheHarbourDontSlipIntoShipsThatSlideAlongThem) {
    auto& harbour = Bring<Exterior>("Harbour");
    Ship& guard = BringShip("Guard", Beside(harbour, {2000, 0, 0}), Friend);
    // Without orders the pilot has nothing to steer for, and the ship goes where the engines set
    // below push it.
    guard.GetShipRecord()->AI.Clear();
    guard.GetAI().LoadTasks();
    const std::pair<N5mVector, N5mVector> ways[] = {{{-58, -55, 110}, {-47, -42, 92}},
                                                    {{87, 28, -196}, {83, 3, -196}}};
    for (const auto& [from, to] : ways) {
        SCOPED_TRACE(testing::Message() << "from " << from.x << ' ' << from.y << ' ' << from.z);
        guard.Repair();
        guard.SetPosition(Beside(harbour, from));
        guard.SetVelocity({});
        // The nose points along the way; right and the product of both complete a frame of unit
        // vectors at right angles. It is built in the harbour's frame, so the harbour's own turn
        // is multiplied in afterwards.
        const N5mVector way = WithLength(to - from, 1), right = WithLength(Cross({0, 1, 0}, way), 1);
        N5mQuaternion orientation;
        N5mQuaternion()
            .FromMatrix({right, Cross(way, right), way, {}})
            .Multiply(orientation, harbour.GetOrientation());
        guard.SetOrientation(orientation);
        int inside = 0;
        for (int i = 0; i < 160; ++i) {
            // Set again before each frame: a light push forwards and a strong one upwards keep the
            // ship pressed against the edge for 160 frames, or 8 seconds.
            guard.GetEngine(FwdPlanetary).current = 5;
            guard.GetEngine(EngineUp).current = 40;
            Wait(0.05f);
            game->physicsSolver->Step(0.05f);
            // Adds 1 for a frame in which the ship's middle is within the hull, so the sum tells
            // how long it was in there.
            inside += harbour.Surrounds(guard.GetPosition());
        }
        EXPECT_EQ(inside, 0);
    }
}

TEST_F(Site, TheHarbourIsSolidOnlyForThoseOutside) {
    auto& harbour = Bring<Exterior>("Harbour");
    const TVector<double> outside = Beside(harbour, {2000, 0, 0});
    const N5mVector way = WithLength((harbour.GetPosition() - outside).ToFloat(), 1);
    RayHit wall;
    // Finds where the line to the middle meets the hull. The places of this test are measured from
    // that point: 60 metres before it for the approach, 5 metres behind it for the start inside.
    ASSERT_TRUE(harbour.TestSegment(outside, harbour.GetPosition(), wall, AllCollisionKinds));
    Ship& guard = BringShip("Guard", wall.point - Widen(way * 60), Friend);
    guard.GetShipRecord()->AI.Clear();
    guard.GetAI().LoadTasks();
    const N5mVector right = WithLength(Cross({0, 1, 0}, way), 1);
    guard.SetOrientation(N5mQuaternion().FromMatrix({right, Cross(way, right), way, {}}));
    for (int i = 0; i < 120; ++i) {
        guard.GetEngine(FwdPlanetary).current = 20;
        Wait(0.05f);
        game->physicsSolver->Step(0.05f);
        ASSERT_FALSE(harbour.Surrounds(guard.GetPosition())) << "after " << i << " steps";
    }
    // It began 60 metres away, so less than that means it moved up, while the loop has shown that
    // it did not get in.
    EXPECT_LT((guard.GetPosition() - wall.point).Length(), 60) << "it came to the wall";

    const auto& points = harbour.GetCheckPoints();
    const struct {
        const char* from;
        TVector<double> place;
        bool docks;
    } cases[] = {{"a place in the hull", wall.point + Widen(way * 5), false},
                 {"the dock", harbour.ToLocation(points.back().position), true}};
    for (const auto& [from, place, docks] : cases) {
        SCOPED_TRACE(from);
        guard.Repair();
        guard.SetPosition(place);
        guard.SetVelocity({});
        // The record must name the dock before the next frame, in which the ship is taken hold of.
        // In the other case it is simply loose inside the hull.
        if (docks) {
            guard.GetShipRecord()->DockingObjectName = "Harbour";
            guard.GetShipRecord()->DockingCheckPoint = static_cast<int>(points.size()) - 1;
        }
        Wait(0.05f);
        game->physicsSolver->Step(0.05f);
        EXPECT_EQ(guard.GetDocking().HoldsShip(), docks);
        // From within, the hull must not stop the ship, or it could never leave. Once it has flown
        // the 2000 metres out, the same question must be answered with yes again.
        EXPECT_FALSE(harbour.CollidesWith(guard));
        SendTo(guard, outside);
        for (int i = 0; i < 2400 && guard.GetAI().GetTaskCount() > 0; ++i) {
            Wait(0.05f);
            game->physicsSolver->Step(0.05f);
        }
        EXPECT_EQ(guard.GetAI().GetTaskCount(), 0) << "it is out";
        // Repair has wiped off what the earlier flight did, so damage here would come from the way
        // out through the hull.
        EXPECT_EQ(GetDamage(guard), 0);
        EXPECT_TRUE(harbour.CollidesWith(guard));
    }
    TakeEvents();
    // Touching the harbour from outside is told as a landing, but the event lacks the site that an
    // arrival would carry.
    guard.SetCollidable(&harbour);
    EXPECT_EQ(TakeEvents(), "ShipLanded ");
    EXPECT_FALSE(game->vm->PostedEvents().back().HasMember("site")) << "he has not arrived in the harbour";
}

TEST_F(Site, GatesLetShipsOutTheWayTheyLook) {
    Ship& ship = BringShip("Guard", {0, 0, 9'000'000}, Friend);
    dmLocationObject& gate = *game->world->FindObject("Terna Gate");
    // Both kinds of record are tried, since the ship has to end up 500 metres along the gate's y
    // axis whether or not the gate stands on the ground.
    for (const int onGround : {0, 1}) {
        gate.OnGround = onGround;
        PutAtGate(*ship.GetDescription(), gate, 500);
        N5mVector ahead;
        gate.Orientation.RotateVector(ahead, {0, 1, 0});
        const TVector<double> way = ship.GetDescription()->CentrePosition() - gate.CentrePosition();
        EXPECT_LT((way.ToFloat() - ahead * 500).Length(), 1) << onGround;
    }
}

TEST_F(Site, GatesAreShotDownOnlyWhenTheyCanDie) {
    auto& gate = Bring<Gates>("Ember Gate");
    Ship& attacker = BringShip("Guard", Beside(gate, {0, -700, 0}), Enemy);
    Weapon& gun = attacker.GetWeapons()[0];
    auto& record = dynamic_cast<dmGate&>(*gate.GetDescription());
    TakeEvents();
    EXPECT_EQ(Shoot(gate, gun, attacker, gate.GetPosition(), 500), 500) << "it is immortal";
    record.Immortal = false;
    // Cleared so that the next shot has to set it again. The hull is made large enough for 1000
    // shots, so that this one can't bring the gate down.
    record.NeedSave = 0;
    record.Hull = 1000 * gun.GetDamageFactor();
    Shoot(gate, gun, attacker, gate.GetPosition(), 1);
    EXPECT_TRUE(record.NeedSave);
    // Two shots bring the hull to exactly 0, which is not yet the end, and the third takes it
    // below. Shoot looks for the removal before it fires again, so it returns 3.
    record.Hull = 2 * gun.GetDamageFactor();
    EXPECT_EQ(Shoot(gate, gun, attacker, gate.GetPosition(), 500), 3) << "a hull of 0 still holds";
    EXPECT_EQ(TakeEvents(), "ObjectDestroyed ");
    EXPECT_TRUE(game->world->FindObject("Ember Gate")) << "scripts may still ask about it";
    Wait(0.5f);
    EXPECT_FALSE(game->world->FindObject("Ember Gate"));
}

TEST_F(Site, DepositsAreShieldedAsLongAsTheirObjectsHoldOut) {
    auto& deposit = Bring<Deposit>("Old Mine");
    Bring("Mine Rig");
    Bring("Mine Guard");
    Ship& attacker = BringShip("Guard", Beside(deposit, {0, -900, 300}), Enemy);
    // The shot carries its owner in the hit, and the shield looks at the owner's side to decide
    // whether to stop it. The hostility is read from the record at the time of the test.
    const auto stopsShots = [&] {
        RayHit hit;
        hit.queryKind = RayHit::ShotQuery;
        hit.collidable = &attacker;
        return deposit.TestSegment(attacker.GetPosition(), deposit.GetPosition(), hit, AllCollisionKinds);
    };
    EXPECT_TRUE(stopsShots());
    attacker.GetDescription()->Hostility = Friend;
    EXPECT_FALSE(stopsShots()) << "its own side fires through it";
    attacker.GetDescription()->Hostility = Enemy;

    Weapon& gun = attacker.GetWeapons()[0];
    const TVector<double> place = Beside(deposit, {0, -350, 0});
    // The shield bears 2 * 200 and falls with the first shot beyond that. If a shot did 30, the
    // cast would give 13 shots, 390 in all, and the next would make it 420.
    Shoot(deposit, gun, attacker, place, static_cast<int>(2 * 200 / gun.GetDamageFactor()));
    EXPECT_TRUE(deposit.IsShieldActive());
    Look("shield.png", deposit, {0, -1100, 400}, {0, 0, 60});
    TakeEvents();
    Shoot(deposit, gun, attacker, place, 1);
    EXPECT_FALSE(deposit.IsShieldActive());
    EXPECT_EQ(TakeEvents(), "ShipDestroyed ");
    deposit.SaveToDescription();
    EXPECT_FALSE(dynamic_cast<dmDeposit&>(*deposit.GetDescription()).ShieldActive);
}

// Enemies fly round it, and who flies straight at it bounces off.
TEST_F(Site, DepositsShutOutTheirEnemies) {
    // The record is changed before the deposit is brought, so that it is placed up there.
    dmLocationObject& record = *game->world->FindObject("Old Mine");
    record.OnGround = 0; // near the ground pilots keep higher anyway
    record.Altitude = 6'600'000;
    auto& deposit = Bring<Deposit>("Old Mine");
    const TVector<double> here = Beside(deposit, {-1500, 0, 100}), there = Beside(deposit, {1500, 0, 100});
    // Sends a ship across the deposit and returns how near it came to the middle. With a pilot it
    // runs until he arrives, at most 60 seconds; without one the ship is driven straight ahead at
    // 150 for 15 seconds, enough for the 1500 metres to the middle.
    const auto comesNear = [&](int side, bool hasPilot, float frame) {
        Ship& guard = BringShip("Guard", here, side);
        const N5mVector ahead = WithLength((deposit.GetPosition() - here).ToFloat(), 150);
        const N5mVector nose = WithLength(ahead, 1), right = WithLength(Cross({0, 1, 0}, nose), 1);
        guard.SetOrientation(N5mQuaternion().FromMatrix({right, Cross(nose, right), nose, {}}));
        guard.GetAI().ClearTasks();
        if (hasPilot)
            SendTo(guard, there);
        double nearest = 2000;
        for (float time = 0; time < 60 && (hasPilot ? guard.GetAI().GetTaskCount() > 0 : time < 15);
             time += frame) {
            // Given anew in each turn, so that the ship keeps pressing on after it has bounced
            // off.
            if (!hasPilot)
                guard.SetVelocity(ahead);
            // Half a step as the time makes Wait run exactly one frame, with no doubt from
            // rounding.
            Wait(frame / 2, frame);
            game->physicsSolver->Step(frame);
            nearest = std::min(nearest, (guard.GetPosition() - deposit.GetPosition()).Length());
        }
        EXPECT_EQ(guard.GetAI().GetTaskCount(), 0) << "it is there";
        game->RemoveTask(&guard);
        return nearest;
    };
    for (const float frame : {0.05f, 0.01f}) {
        SCOPED_TRACE(frame);
        // The shield keeps an enemy more than 350 metres from the middle, while a friend flies
        // through and comes within 300. Both are tried with long and short frames, as a coarse
        // step could jump further in.
        EXPECT_GT(comesNear(Enemy, true, frame), 350);
        EXPECT_LT(comesNear(Friend, true, frame), 300);
    }
    EXPECT_GT(comesNear(Enemy, false, 0.05f), 345); // which costs him his ship
}

// Also far from the player, where shots look for little else than their target.
TEST_F(Site, DepositsCoverWhatIsInstalledThere) {
    const auto& deposit = Bring<Deposit>("Old Mine");
    // Switched off, the tower doesn't shoot back, so damage to the raider could come from the
    // deposit or a collision.
    Bring<WeaponTower>("Mine Guard").SetActive(false);
    auto& tower = dynamic_cast<dmDepositObject&>(*game->world->FindObject("Mine Guard"));
    tower.ShieldArmor = 100;
    Ship& raider = BringShip("Guard", Beside(deposit, {-3000, 0, 900}), Enemy);
    const N5cHandle order = N5cHandle::New<N5cTable>();
    order.Member("Target").Set("Mine Guard");
    raider.GetShipRecord()->AI.Clear();
    raider.GetShipRecord()->AI.Add({"DiscreteAttack", order});
    raider.GetAI().LoadTasks();
    const float armour = tower.Armor;
    double nearest = 3000;
    // Ends with the first hit on the tower's own shield, or after 150 seconds. The tower must lose
    // shield but no armour, and the raider must have stayed outside the deposit's shield to manage
    // it.
    for (float time = 0; time < 150 && tower.ShieldArmor == 100; time += 0.05f) {
        Wait(0.025f, 0.05f);
        game->physicsSolver->Step(0.05f);
        nearest = std::min(nearest, (raider.GetPosition() - deposit.GetPosition()).Length());
    }
    EXPECT_LT(tower.ShieldArmor, 100);
    EXPECT_EQ(tower.Armor, armour);
    EXPECT_GT(nearest, 350);
    EXPECT_EQ(GetDamage(raider), 0);

    // Nor does it take the shots at whoever is before it.
    raider.SetPosition(Beside(deposit, {-900, 0, 100}));
    raider.GetWeapons().collisionMode = Weapons::MeetTargetOnly;
    RayHit hit;
    // The raider is now the target and stands at -900, between the start at -1500 and the deposit
    // at 0. The shield lies further on, so the hit must name the raider.
    EXPECT_TRUE(raider.GetWeapons().TestShotCollision(Beside(deposit, {-1500, 0, 100}),
                                                      Beside(deposit, {0, 0, 100}), hit, nullptr, &raider,
                                                      AllCollisionKinds));
    EXPECT_EQ(hit.collidable, &raider);
}

// However far a shot flies in a frame.
TEST_F(Site, ProtectWhoeverHidesBehindThem) {
    const LiveObject& dome = Bring("Greenhouse");
    const TVector<double> behind = Beside(dome, {900, 0, 60});
    Ship& hidden = BringShip("Guard", behind, Friend);
    game->playerShip->SetPosition(behind + TVector<double>{0, 50, 0}); // who sees it
    Ship& raider = BringShip("Trader", Beside(dome, {-2000, 0, 60}), Enemy);
    raider.GetWeapons().collisionMode = Weapons::MeetTargetOnly;
    RayHit hit;
    // This one step of 2200 metres spans both the dome at 0 and the ship at 900. Something before
    // the ship must be found first, even though the ship is the target.
    EXPECT_TRUE(raider.GetWeapons().TestShotCollision(
        Beside(dome, {-1000, 0, 60}), Beside(dome, {1200, 0, 60}), hit, nullptr, &hidden, AllCollisionKinds));
    EXPECT_NE(hit.collidable, &hidden);
}

TEST_F(Site, TowersHitTheirEnemiesAndNobodyElse) {
    for (const float frame : {0.05f, 0.01f}) {
        SCOPED_TRACE(frame);
        auto& tower = Bring<WeaponTower>("Mine Guard");
        // Flies a ship past the tower in a straight line and returns the damage it took on the
        // way. The solver isn't run here, so the ship is moved by hand, by its velocity times the
        // frame.
        const auto fliesBy = [&](const N5mVector& from, const N5mVector& velocity, int side, float seconds) {
            Ship& ship = BringShip("Guard", Beside(tower, from), side);
            const float before = GetDamage(ship);
            N5mVector way;
            ship.SetVelocity(tower.GetOrientation().RotateVector(way, velocity));
            for (float time = 0; time < seconds; time += frame) {
                Wait(frame / 2, frame);
                ship.SetPosition(ship.GetPosition() + Widen(ship.GetVelocity() * frame));
            }
            const float damage = GetDamage(ship) - before;
            // Asked before the ship is removed: the tower aims at an enemy and at nobody else.
            EXPECT_EQ(tower.GetTarget(), side == Enemy ? &ship : nullptr);
            game->RemoveTask(&ship);
            return damage;
        };
        EXPECT_EQ(fliesBy({-600, -800, 400}, {80, 0, 0}, Friend, 4), 0);
        EXPECT_GT(fliesBy({-600, -800, 400}, {80, 0, 0}, Enemy, 5), 0);
        EXPECT_GT(fliesBy({300, 600, 200}, {-40, 0, 20}, Enemy, 10), 0) << "from behind";
        // Gives the tower a few frames to notice that its last target no longer exists.
        Wait(0.2f);
        EXPECT_FALSE(tower.GetTarget()) << "it has gone";
        tower.SetActive(false);
        EXPECT_EQ(fliesBy({-600, -800, 400}, {80, 0, 0}, Neutral, 3), 0);
        game->RemoveTask(&tower);
    }
}

TEST_F(Site, TowersLoseTheirShieldThenTheirLife) {
    auto& tower = Bring<WeaponTower>("Mine Guard");
    Look("tower.png", tower, {180, -400, 150}, {0, 0, 8}, 0.07);
    Ship& attacker = BringShip("Guard", Beside(tower, {0, -700, 100}), Enemy);
    // Makes the attacker count as the player, whose kills on the ground are counted in the script
    // variable checked below.
    game->playerObjectName = "Guard";
    tower.GetDescription()->Hostility = Enemy;
    Weapon& gun = attacker.GetWeapons()[0];
    const float hit = gun.GetDamageFactor(), shield = 40, armour = 300; // a tenth counts for the shield
    TakeEvents();
    // Shield and armour are rounded up apart, because what is left of the shot that breaks the
    // shield doesn't reach the armour. If a shot did 50, the shield would take 40 / 5 = 8 shots
    // and the armour 300 / 50 = 6, so 14.
    EXPECT_EQ(Shoot(tower, gun, attacker, tower.GetPosition(), 1000),
              std::ceil(shield / (hit / 10)) + std::ceil(armour / hit));
    EXPECT_EQ(TakeEvents(), "ObjectDestroyed ");
    EXPECT_EQ(game->vm->GetGlobalTable().Member("NumberPlayerDestroyedOnGround").GetNumber(), 1);
    Wait(1);
    EXPECT_FALSE(game->world->FindObject("Mine Guard"));
}

TEST_F(Site, RigsUnfoldWorkAndFold) {
    auto& rig = Bring<GeoBur>("Mine Rig");
    Wait(0.2f);
    EXPECT_EQ(rig.GetState(), DepositObject::Working);
    Look("rig.png", rig, {320, -420, 220}, {0, 0, 16}, 0.12);
    rig.SetState(DepositObject::Packing);
    Wait(8);
    Look("rig_packing.png", rig, {320, -420, 220}, {0, 0, 16}, 0.12);
    // Turned round after 8 seconds of packing, the rig is still unfolding 11.5 seconds later and
    // back at work after 12.5. A packing that isn't interrupted is over within 20.2 seconds.
    rig.SetState(DepositObject::Unpacking); // half way back
    Wait(11.5f);
    EXPECT_EQ(rig.GetState(), DepositObject::Unpacking);
    Wait(1);
    EXPECT_EQ(rig.GetState(), DepositObject::Working);
    rig.SetState(DepositObject::Packing);
    Wait(20.2f);
    EXPECT_EQ(rig.GetState(), DepositObject::Packed);
}

// On the ground ships pass what sticks out: they would hang on it when they come down.
TEST_F(Site, RigsAreSolidWhereTheyAreSeen) {
    auto& adrift = Bring<LandscapeObject>("Lonely Rig");
    auto& standing = Bring<GeoBur>("Mine Rig");
    // Tests a slanting stretch of 6 metres with the place in its middle, so that thin parts are
    // met whichever way they lie. The query tells whether a shot or the solver, which moves ships,
    // is asking.
    const auto meets = [](auto& rig, const N5mVector& place, int query) {
        RayHit hit;
        hit.queryKind = query;
        const N5mVector way{2, 1, 2};
        return rig.TestSegment(Beside(rig, place + way), Beside(rig, place - way), hit, AllCollisionKinds);
    };
    const struct {
        const char* name;
        N5mVector place;
        bool isThere, stopsShips; // on the ground
    } places[] = {{"tower", {0, 4.2f, 30}, true, true},        {"drill", {0, 0, -6}, true, false},
                  {"platform", {9, 0, 7.6f}, true, false},     {"arm", {0, 12, 15}, true, false},
                  {"panel", {-20, 0, 15}, true, false},        {"leg", {7, -7, 4.2f}, true, false},
                  {"between arms", {11, 11, 15}, false, false}};
    // The rig that is adrift answers both queries alike. The one on the ground still stops shots
    // with all its parts, but ships with its tower alone.
    for (const auto& [name, place, isThere, stopsShips] : places) {
        SCOPED_TRACE(name);
        EXPECT_EQ(meets(adrift, place, RayHit::SolverQuery), isThere);
        EXPECT_EQ(meets(adrift, place, RayHit::ShotQuery), isThere);
        EXPECT_EQ(meets(standing, place, RayHit::SolverQuery), stopsShips);
        EXPECT_EQ(meets(standing, place, RayHit::ShotQuery), isThere);
    }
    auto& tower = Bring<WeaponTower>("Mine Guard");
    const N5mVector foot{7, 0, 0};
    EXPECT_TRUE(meets(tower, foot, RayHit::ShotQuery));
    EXPECT_FALSE(meets(tower, foot, RayHit::SolverQuery)) << "a ship beside it would hang on that";
}
