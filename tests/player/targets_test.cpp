/*
 * Checks what the target keys, the cursor and the sight pick out of a scene built round the
 * player's ship. Live objects are tied to records by InitFromDescription, enter the scene by
 * Appear and are placed relative to the ship's orientation. The selection yields the records, not
 * the live objects. The selection is global, so tests clear it when they end, and between steps
 * where an old choice could hide a wrong answer.
 */
#include "player/target_keys.h"

#include "engine/render/nodes.h"
#include "objects/multitarget_object.h"
#include "objects/physics/body_frame.h"
#include "objects/physics/sphere_tests.h"
#include "player/aimed_part.h"
#include "player/surroundings.h"
#include "stations/weapon_tower.h"
#include "tests/player/seat.h"
#include "world/deposit.h"
#include "world/gate.h"
#include "world/selection.h"
#include "world/station.h"

#include <vector>

namespace {

// An object whose target parts are a plain list that a test can fill and change at will. With the
// list empty it serves as a simple house or port. Its record decides what it counts as: station,
// gate or landscape object.
struct Cruiser : LiveObject, MultitargetObject {
    explicit Cruiser(GameScene& game)
        : LiveObject(game, nullptr, 1) {}
    MultitargetObject* GetMultitarget() override { return this; }
    int GetTargetCount() const override { return static_cast<int>(parts.size()); }
    int GetTargetGroup(int) const override { return 0; }
    int GetTargetGroupByName(std::string_view) const override { return None; }
    TargetPoint GetTargetPoint(int index) const override { return parts[static_cast<std::size_t>(index)]; }
    void Appear() { EnterScene(); }
    // Each part has a position, a radius and a mark for being destroyed. The index in this list is
    // the number that GetAimedPart returns.
    std::vector<TargetPoint> parts;
};

// It is in the way of everything.
struct Wall : N5tGrop {
    Wall()
        : N5tGrop("wall", {}, 700) {}
    N5tNode* IntersectSegment(const N5mVector& from, const N5mVector& to, N5mVector& point, N5mVector&,
                              const N5mMatrix&) override {
        // Reports a hit halfway along whatever segment is tested: one of 900 m ends at 450. So it
        // hides anything behind it, wherever the model stands.
        point = (from + to) * 0.5f;
        return this;
    }
};

// Its position is at its foot.
struct GroundGun : WeaponTower {
    using WeaponTower::WeaponTower;
    bool GetBounds(TVector<double>& centre, double& radius) const override {
        // The middle lies 5 above the position, along the world's y axis. An aim at the position
        // itself is therefore off by 5, which the test's limit of 1 detects.
        centre = GetPosition() + TVector<double>{0, 5, 0};
        radius = 8;
        return true;
    }
    bool TestSegment(const TVector<double>&, const TVector<double>&, RayHit&, CollisionKinds) override {
        // No ray hits it, so an aim at it has to come from its bounds.
        return false;
    }
    void Appear() { EnterScene(); }
};

struct Shield : DepositShield {
    using DepositShield::DepositShield;
    void Appear() { EnterScene(); }
};

} // namespace

// A cruiser stands ahead with one turret on the way to it and one at its side, a ship of the enemy behind it.
TEST_F(Seat, ChoosesTargetsAndTheirParts) {
    ShipTarn& ship = Sit();
    ship.views.Enter(ShipTarn::CockpitView);
    // Works from the ship's present position and orientation; x is to the right and z ahead.
    const auto ahead = [&](float metres, float right = 0) {
        return ship.GetPosition() + Widen(ToWorld(ship.GetOrientation(), N5mVector{right, 0, metres}));
    };
    auto* const station = static_cast<dmStation*>(place.AddObject(std::make_unique<dmStation>()));
    station->Hostility = Enemy;
    Cruiser cruiser(game);
    cruiser.InitFromDescription(station);
    cruiser.Appear();
    cruiser.SetPosition(ahead(900));
    // Part 0 is about 1030 m from the ship (900 ahead, 500 aside), part 1 is 800 m away and
    // straight ahead. So part 1 is both the nearest and the one in the sight.
    cruiser.parts = {{ahead(900, 500), 5, false}, {ahead(800), 5, false}};
    dmShip& theirs = AddRecord(AddType("pirate", ""), "Pirate");
    theirs.Hostility = Enemy;
    LiveObject& pirate = AddShip(theirs);
    pirate.SetPosition(ahead(2000));

    const auto selected = [&] { return std::pair(GetSelectedWorldObject(), GetAimedPart()); };
    using Selection = std::pair<dmLocationObject*, int>;
    // The station is nearer, 900 m against 2000, but this key passes it over and takes the ship.
    SelectTarget(ship, TargetKey::Enemy);
    EXPECT_EQ(selected(), Selection(&theirs, -1)) << "cruisers have a key of their own";
    dmShip& other = AddRecord(AddType("rover", ""), "Rover");
    other.Hostility = Enemy;
    AddShip(other).SetPosition(ahead(3000));
    // The selection starts at theirs, so three presses at the same moment give other, theirs,
    // other. A press 5 seconds later gives theirs, the nearer of the two. The first element is
    // spelled out as a pair so that the list's type can be deduced.
    for (const auto& [wait, chosen] : {std::pair(0, &other), {0, &theirs}, {0, &other}, {5, &theirs}}) {
        game.clock.gameTime += wait;
        SelectTarget(ship, TargetKey::Enemy);
        EXPECT_EQ(selected(), Selection(chosen, -1)) << "again and again: one after the other";
    }
    // Takes the rover out of the enemies, so that the steps below deal only with the station and
    // the pirate.
    other.Hostility = Friend;
    SelectTarget(ship, TargetKey::EnemyCruiser);
    EXPECT_EQ(selected(), Selection(station, -1));
    SelectTarget(ship, TargetKey::EnemyPart);
    EXPECT_EQ(selected(), Selection(station, 1));
    SelectTarget(ship, TargetKey::FriendlyDock);
    // A key that finds nothing leaves both the object and the part as they were.
    EXPECT_EQ(selected(), Selection(station, 1)) << "there is none";
    theirs.SetSelectedBold(); // a mission has marked it
    SelectTarget(ship, TargetKey::Goal);
    EXPECT_EQ(selected(), Selection(&theirs, -1));
    // The pirate is marked but stands 1100 m behind the station, and the station is chosen. At 950
    // m, only 50 behind, the marked one wins.
    SelectWorldObject(station);
    SelectTargetByCursor(ship);
    EXPECT_EQ(selected(), Selection(station, -1));
    pirate.SetPosition(ahead(950));
    SelectTargetByCursor(ship);
    EXPECT_EQ(selected(), Selection(&theirs, -1)) << "both stand together";
    pirate.SetPosition(ahead(2000));
    // A station this large no longer takes the cursor from the marked ship behind it.
    cruiser.SetDimensions({700, 0, 0});
    SelectTargetByCursor(ship);
    EXPECT_EQ(selected(), Selection(&theirs, -1)) << "whoever points past a station doesn't mean it";
    Wall wall;
    cruiser.SetModel(&wall);
    SelectTargetByCursor(ship);
    EXPECT_EQ(selected(), Selection(&theirs, -1)) << "the screen shows its mark before everything";
    // Only the mark has let the pirate be chosen through the wall. Without it the wall hides the
    // ship and the station is taken.
    theirs.flags &= ~dmLocationObject::SelectedBold;
    SelectTargetByCursor(ship);
    EXPECT_EQ(selected(), Selection(station, -1)) << "nobody means what he doesn't see";
    SelectWorldObject(&theirs);
    station->SetSelectedBold();
    SelectTargetByCursor(ship);
    EXPECT_EQ(selected(), Selection(station, -1)) << "nor when a mission has marked what is before it";
    // The wall is declared after the cruiser and so is destroyed first. Taking it out here keeps
    // the cruiser from holding a pointer to a dead model.
    cruiser.SetModel(nullptr);
    SelectPartByCursor(ship);
    EXPECT_EQ(selected(), Selection(station, 1));

    // The guns aim at the turret that is near the sight, as long as it stands.
    ship.sight.Aim(Frame);
    EXPECT_LT((ship.sight.GetTarget().ResolvePoint() - cruiser.parts[1].position).Length(), 1);
    // Once destroyed, the part must lose the aim, though its position hasn't changed. The key
    // below then falls back on part 0, the farther one.
    cruiser.parts[1].destroyed = true;
    ship.sight.Aim(Frame);
    EXPECT_GT((ship.sight.GetTarget().ResolvePoint() - cruiser.parts[1].position).Length(), 1);
    SelectTarget(ship, TargetKey::EnemyPart);
    EXPECT_EQ(selected(), Selection(station, 0)) << "the nearest one that stands";
    SelectWorldObject(nullptr);
}

TEST_F(Seat, FindsNoTurretsInAGate) {
    Sit();
    // Both rounds use the same kind of object with one part; only the type of the record differs.
    // So the refusal for the gate, with the part left at -1, must come from the record.
    for (const auto& [record, hasParts] : {std::pair(place.AddObject(std::make_unique<dmStation>()), true),
                                           {place.AddObject(std::make_unique<dmGate>()), false}}) {
        Cruiser object(game);
        object.InitFromDescription(record);
        object.Appear();
        // The part sits at the origin with a radius of 300.
        object.parts = {{{}, 300, false}};
        SelectWorldObject(record);
        EXPECT_EQ(AimAtPart(PartStep::Inner), hasParts);
        EXPECT_EQ(GetAimedPart(), hasParts ? 0 : -1);
    }
    SelectWorldObject(nullptr);
}

// The mouse turns the ship, and the small frame slips away from it, off the port behind.
TEST_F(Seat, PointsAtAMarkThatItHasJustMissed) {
    ShipTarn& ship = Sit();
    ship.views.Enter(ShipTarn::CockpitView);
    const auto ahead = [&](float metres, float right) {
        return ship.GetPosition() + Widen(ToWorld(ship.GetOrientation(), N5mVector{right, 0, metres}));
    };
    dmLocationObject& port = *place.AddObject(std::make_unique<dmStation>());
    Cruiser decks(game);
    decks.InitFromDescription(&port);
    decks.Appear();
    // The port is large and straight ahead, while the raider is 45 m aside at 600 m, about 4
    // degrees off the middle. Unmarked, it loses to the port behind it; marked, it wins in spite
    // of the miss.
    decks.SetPosition(ahead(3000, 0));
    decks.SetDimensions({700, 0, 0});
    dmShip& raider = AddRecord(AddType("raider", ""), "Raider");
    AddShip(raider).SetPosition(ahead(600, 45));
    SelectTargetByCursor(ship);
    EXPECT_EQ(GetSelectedWorldObject(), &port);
    raider.SetSelectedBold();
    SelectTargetByCursor(ship);
    EXPECT_EQ(GetSelectedWorldObject(), &raider);
    SelectWorldObject(nullptr);
}

TEST_F(Seat, PointsAtAHouseOnlyWhenAMissionHasMarkedIt) {
    ShipTarn& ship = Sit();
    dmLocationObject& record = *place.AddObject(std::make_unique<dmLandscapeObject>());
    // Stands on the ground, which is why pointing straight at it isn't enough without a mark.
    record.OnGround = 1;
    Cruiser house(game);
    house.InitFromDescription(&record);
    house.Appear();
    house.SetPosition(ship.GetPosition() + Widen(ToWorld(ship.GetOrientation(), N5mVector{0, 0, 900})));
    SelectTargetByCursor(ship);
    EXPECT_EQ(GetSelectedWorldObject(), nullptr);
    record.SetSelectedBold();
    SelectTargetByCursor(ship);
    EXPECT_EQ(GetSelectedWorldObject(), &record);

    // Whoever misses it means it all the same, as long as he sees it.
    for (const auto& [metres, chosen] :
         {std::pair(-900, static_cast<dmLocationObject*>(nullptr)), {900, &record}}) {
        SelectWorldObject(nullptr);
        house.SetPosition(ship.GetPosition() + Widen(ToWorld(ship.GetOrientation(),
                                                             N5mVector{250, 0, static_cast<float>(metres)})));
        // At 250 m aside and 900 ahead the house is about 15 degrees off. That is too far for this
        // call, which returns false, but SelectGoalByCursor still finds it. Behind the ship, at
        // -900, neither does.
        EXPECT_FALSE(SelectTargetByCursor(ship));
        SelectGoalByCursor(ship);
        EXPECT_EQ(GetSelectedWorldObject(), chosen) << metres;
    }
    SelectWorldObject(nullptr);
}

// The key takes what the cursor's frame stands round, not what lies below that.
TEST_F(Seat, PointsAtABuildingWhereItsFrameStands) {
    ShipTarn& ship = Sit();
    dmLocationObject& record = *place.AddObject(std::make_unique<dmStation>());
    Cruiser port(game);
    port.InitFromDescription(&record);
    port.Appear();
    // With the ship's orientation, the model's offset upwards is also upwards as the pilot sees
    // it.
    port.SetOrientation(ship.GetOrientation());
    // The model's centre is 300 above the object's position, with a radius of 100. With the
    // position on the line of sight the frame hangs 300 too high and nothing is chosen. Put 300
    // lower, the centre comes to 300 - 300 = 0, right in the sight.
    N5tGrop model("port", {0, 300, 0}, 100);
    port.SetModel(&model);
    for (const auto& [down, chosen] :
         {std::pair(0.0f, static_cast<dmLocationObject*>(nullptr)), {300.0f, &record}}) {
        SelectWorldObject(nullptr);
        port.SetPosition(ship.GetPosition() +
                         Widen(ToWorld(ship.GetOrientation(), N5mVector{0, -down, 1500})));
        SelectTargetByCursor(ship);
        EXPECT_EQ(GetSelectedWorldObject(), chosen) << down;
    }
    port.SetModel(nullptr);
    SelectWorldObject(nullptr);
}

// Its position is at its foot.
TEST_F(Seat, FramesAllOfABuildingAndNoGround) {
    Sit();
    dmLocationObject& record = *place.AddObject(std::make_unique<dmLandscapeObject>());
    // The mark makes the landscape object a candidate.
    record.SetSelectedBold();
    Cruiser house(game);
    house.InitFromDescription(&record);
    house.Appear();
    N5tGrop model("house", {0, 0, 40}, 50);
    house.SetModel(&model);
    const std::vector<Candidate> found = FindCandidates(game);
    // Exactly one: the player's own ship is in the scene, too, but isn't listed.
    ASSERT_EQ(found.size(), 1u);
    // The frame's centre is the model's centre, 40 from the house's position, and its radius is
    // the model's 50. The size must not come from the position at the foot.
    EXPECT_LT((found[0].position - house.GetPosition() - TVector<double>{0, 0, 40}).Length(), 0.01);
    EXPECT_FLOAT_EQ(found[0].radius, 50);
    house.SetModel(nullptr);
}

// From low, a shot at the foot would meet the ground before it. The shield is nearer, but doesn't shoot.
TEST_F(Seat, AimsAtTheMiddleOfAGunOnTheGround) {
    ShipTarn& ship = Sit();
    // Generic, because the gun and the shield are of different types. Both get the same kind of
    // hostile record, so the choice between them can't depend on that.
    const auto put = [&](auto& object, float metres) {
        dmLocationObject* const record = place.AddObject(std::make_unique<dmDepositObject>());
        record->Hostility = Enemy;
        object.InitFromDescription(record);
        object.Appear();
        object.SetPosition(ship.GetPosition() +
                           Widen(ToWorld(ship.GetOrientation(), N5mVector{0, 0, metres})));
        return record;
    };
    GroundGun gun(game);
    const dmLocationObject* const record = put(gun, 900);
    Shield shield(game);
    put(shield, 800);
    SelectTarget(ship, TargetKey::Enemy);
    EXPECT_EQ(GetSelectedWorldObject(), record);
    // With nothing selected the sight must find the gun by itself from what lies ahead.
    SelectWorldObject(nullptr);
    ship.sight.Aim(Frame);
    EXPECT_LT((ship.sight.GetTarget().ResolvePoint() - gun.GetPosition() - TVector<double>{0, 5, 0}).Length(),
              1);
}

// It lights up as far as the launcher reaches, and turns for an enemy beside it, too, in the game's time.
TEST_F(Seat, ShowsInTheSightWhatCanBeShotAt) {
    ShipTarn& ship = Sit();
    const auto ahead = [&](float metres, float right) {
        return ship.GetPosition() + Widen(ToWorld(ship.GetOrientation(), N5mVector{right, 0, metres}));
    };
    // Inside this struct place is the rock's own centre; in the rest of the test it is the
    // fixture's list of objects.
    struct Rock : Collidable {
        bool TestSegment(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                         CollisionKinds) override {
            // The radius is 50, so a rock at 2000 m is met at 1950.
            return IntersectSegmentSphere(place, 50, start, end, hit.point, hit.normal);
        }
        TVector<double> place;
    } rock;
    dmLocationObject* const record = place.AddObject(std::make_unique<dmDepositObject>());
    record->Hostility = Enemy;
    GroundGun enemy(game);
    enemy.InitFromDescription(record);
    enemy.Appear();
    constexpr float far = 5000;
    // The state depends on a hit straight ahead within the launcher's range, the turn also on an
    // enemy close beside the line. In the last row the rock is out of reach and the enemy, 10 m
    // aside at 900, can't be hit by a ray: the sight stays plain but turns.
    const struct {
        float rock, enemy, launcher;
        Sight::State state;
        bool turns;
    } cases[] = {
        {far, far, 3000, Sight::Plain, false},  {2000, far, 3000, Sight::OnTarget, true},
        {2000, far, 1000, Sight::Plain, false}, {900, far, 0, Sight::OnTarget, true}, // bombs have no range
        {far, 900, 3000, Sight::Plain, true},
    };
    for (const auto& [rockPlace, enemyPlace, launcher, state, turns] : cases) {
        SCOPED_TRACE(rockPlace);
        // Ports 4 and 5 are the two launchers, Port5 and Port6 in the ship's type. The four guns
        // keep their range of 1000.
        for (const int port : {4, 5})
            dynamic_cast<SilentGun&>(ship.GetWeapons()[port]).range = launcher;
        rock.place = ahead(rockPlace, 0);
        enemy.SetPosition(ahead(enemyPlace, 10));
        // Ten steps of 0.05 make half a second, enough for the turn to run fully up to 1. It must
        // also run down again: the third row expects 0 after the second has ended at 1.
        for (int frame = 0; frame < 10; ++frame)
            ship.sight.Aim(0.05f);
        EXPECT_EQ(ship.sight.GetState(), state);
        EXPECT_NEAR(ship.sight.GetTurn(), turns ? 1 : 0, 0.001f);
        // A step of no length must leave the turn where it is, since it moves with the time passed
        // and not with the number of calls.
        ship.sight.Aim(0); // a pause
        EXPECT_NEAR(ship.sight.GetTurn(), turns ? 1 : 0, 0.001f);
        // Both go out of reach before the next row, so its result can't rest on what this row had
        // in the sight.
        rock.place = ahead(far, 0);
        enemy.SetPosition(ahead(far, 0));
        ship.sight.Aim(0.05f);
    }
}
