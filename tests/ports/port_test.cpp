/*
 * Lets ships fight, land on, crowd and leave a port built from the game's world file, and checks
 * its guns, damage, parking places and the pilots' AI. The fixture loads the world, and Build()
 * makes the port a task from its record; Wait() then moves the tasks and the physics on together.
 * What a port is to remember has to be in that record: tests save to it, remove the task and call
 * Build() again, as loading a game would. Ships come from AddShip(), with records in the port's
 * location, and fly by AI tasks or are put in place by hand.
 */
#include "stations/port.h"

#include "ai/ai_ship.h"
#include "ai/ai_ship_task.h"
#include "engine/render/scene_lights.h"
#include "engine/script/table.h"
#include "engine/script/vm.h"
#include "objects/artificial_object_list.h"
#include "objects/location.h"
#include "objects/physics/body_frame.h"
#include "objects/physics/physics_solver.h"
#include "ships/ship_parts.h"
#include "tests/effects/stage.h"
#include "weaponry/shots.h"
#include "world/location.h"
#include "world/ship.h"
#include "world/station.h"
#include "world/world.h"

#include <algorithm>
#include <cmath>
#include <set>

namespace {

// The port of the game's own world, with its model.
class Ports : public Stage {
protected:
    // The size of the pictures; the count of 640 * 480 pixels further down depends on it.
    Ports()
        : Stage(640, 480) {}

    // The world needs the script machine of the stage, and Build() needs the record, the solver
    // and the object list, so it comes last.
    void SetUp() override {
        Stage::SetUp();
        world = std::make_unique<dmWorld>(*game->vm);
        world->Load(CONTENT_FOLDER "/files/World.n5c");
        // Null if the object is missing or isn't a port, which the assertion catches before the
        // record is used.
        record = dynamic_cast<dmPort*>(world->FindObject("Free Port"));
        ASSERT_TRUE(record);
        record->GodsMode = 0; // the story is over
        game->physicsSolver = std::make_unique<ArcadeSolver>();
        objects = std::make_unique<ArtificialObjectList>(*game);
        Build();
    }
    // The reverse of SetUp(): tasks go first, while the list and the records they refer to still
    // exist.
    void TearDown() override {
        game->DeleteAllTasks();
        game->playerShip = nullptr;
        objects.reset();
        world.reset();
        Stage::TearDown();
    }

    // Also called after the port's task has been removed. The new port knows only what the record
    // holds, and it stands at the origin, so tests can give places relative to it until they move
    // it.
    void Build() {
        port = dynamic_cast<Port*>(CreateArtificialObject("port", *game));
        ASSERT_TRUE(port);
        game->AddTask(port);
        port->SetSynchronous(true);
        objects->Add(*port);
        port->InitFromDescription(record);
        game->physicsSolver->AddCollidable(port);
        port->Instantiate();
        port->SetPosition({});
        port->SetOrientation({});
        ASSERT_TRUE(port->GetModelNode());
        Wait(0.1f);
    }

    // The ship is a task of the game, so the reference holds only until the task is removed.
    Ship& AddShip(const char* name, int side, const TVector<double>& place,
                  const char* type = "Ship Kestrel") {
        auto* added = new Ship(*game);
        game->AddTask(added);
        BringToLife(*added, name, type, side);
        added->SetPosition(place);
        return *added;
    }
    // Makes a new record and hands it to the port's location, which keeps it after the ship is
    // gone. Use the other overload to bring a ship back from a record that exists already.
    void BringToLife(Ship& added, const char* name, const char* type, int side) {
        auto made = std::make_unique<dmShip>();
        made->Name = name;
        made->typeRecord = world->FindEquipment(type);
        made->Hostility = side;
        BringToLife(added, *record->location->AddObject(std::move(made)));
    }
    void BringToLife(Ship& added, dmLocationObject& description) {
        added.SetSynchronous(true);
        added.InitFromDescription(&description);
        // Entered twice: as a body that the solver moves, and as something that others run into.
        game->physicsSolver->AddPhysicalObject(&added);
        game->physicsSolver->AddCollidable(&added);
        added.Instantiate();
    }

    // Runs whole frames and rounds up: 0.1 seconds at 0.05 are two steps, and any positive time
    // shorter than a frame is one. Tasks step before the physics, so the solver works with what
    // they have just set.
    void Wait(float seconds, float frame = 0.05f) {
        for (float time = 0; time < seconds; time += frame) {
            Step(frame);
            game->physicsSolver->Step(frame);
        }
    }

    // Draws the port alone, as if at the origin. Flags and extra go on to RenderAt(), so a caller
    // can put a callback in place of the drawing.
    Picture Draw(const N5mVector& eye, const N5mVector& at, DWORD flags = 0, DrawExtra extra = {}) {
        N5mMatrix::LookAt(view, eye, at, {0, 0, 1});
        BeginPicture(0x05070D, 0x05070D);
        SetLightDirection(-0.5f, 0.6f, -0.7f, 0);
        SetLightColor(1, 1, 1, 1, 0);
        SetAmbientColor(0.15f, 0.15f, 0.2f, 1);
        DevSetRenderState(StateCull, D3DCULL_CW);
        port->RenderAt({}, flags, extra);
        return EndPicture();
    }

    // Counts since the game began, as nothing is taken from the list. Whoever wants the events of
    // one stretch has to subtract the count from before it.
    int CountEvents(std::string_view type) const {
        int count = 0;
        for (const N5cHandle& event : game->vm->PostedEvents())
            count += event.Member("type").GetString().View() == type;
        return count;
    }

    std::unique_ptr<dmWorld> world;
    // Belongs to the world and outlives the port that is built from it.
    dmPort* record = nullptr;
    std::unique_ptr<ArtificialObjectList> objects;
    Port* port = nullptr; // a task
};

// In orbit idle ships come to rest: this one doesn't.
struct Circler : Ship {
    using Ship::Ship;
    void Update() override {
        Ship::Update();
        // Set again after the base class has had its turn, so that whatever it does to the
        // velocity doesn't last.
        SetVelocity(velocity);
    }
    N5mVector velocity;
};

// The ground is 600 kilometres away wherever one asks. Together with the radius of 6000 that fits
// the height of 6,600,000 metres at which tests put the port.
struct Orbit : TarnLocation {
    float Radius() const override { return 6000; }
    float AvoidanceMargin() const override { return 100; }
    float SurfaceDistance(const TVector<double>&, Collidable**) override { return 600'000; }
};

} // namespace

TEST_F(Ports, ShootAtTheirEnemiesAndNobodyElse) {
    const TVector<double> places[] = {{-900, 300, 250}, {500, -1000, 60}, {200, 900, 700}, {300, -200, -800}};
    for (const float frame : {0.05f, 1 / 60.f, 0.005f})
        for (const TVector<double>& place : places) {
            SCOPED_TRACE(std::to_string(frame) + " at " + std::to_string(place.x));
            Ship& enemy = AddShip("Pirate", Enemy, place);
            // Near the line of fire but not on it: for the enemy at {-900, 300, 250} the guest is
            // at {-540, 180, 350}.
            Ship& guest = AddShip("Guest", Friend, place * 0.6 + TVector<double>{0, 0, 200});
            Wait(12, frame);
            EXPECT_GT(enemy.GetDamageRatio() + enemy.GetSystemArmourDamage(LifeSystem) +
                          float(enemy.IsExploded()) + float(CountEvents("ShipHit")),
                      0);
            EXPECT_EQ(guest.GetDamageRatio(), 0);
            game->RemoveTask(&enemy);
            // Gives the towers time to let go; a target kept after this would be a ship that no
            // longer exists.
            Wait(0.5f);
            for (const auto& tower : port->GetTowers())
                EXPECT_FALSE(tower->GetTarget());
            game->RemoveTask(&guest);
        }
}

TEST_F(Ports, CeaseFireWhenThereIsPeace) {
    Ship& enemy = AddShip("Pirate", Enemy, {-900, 300, 250});
    const auto isAttacked = [&] {
        return std::ranges::any_of(port->GetTowers(),
                                   [&](const auto& tower) { return tower->GetTarget() == &enemy; });
    };
    Wait(2);
    EXPECT_TRUE(isAttacked());
    // Only the record changes. He stays where he is, so the towers have to look at his side again
    // and not just at their target.
    enemy.GetDescription()->Hostility = Friend;
    Wait(0.1f);
    EXPECT_FALSE(isAttacked());
}

// With all guns, over their decks and under them, however long the frames are.
TEST_F(Ports, ShootAtWhoeverCirclesThem) {
    // 260 / 400 is 0.65 radians a second, so 16 seconds make 10.4 radians, more than one and a
    // half rounds: he passes each side of the port.
    constexpr double radius = 400, speed = 260, seconds = 16;
    for (const float frame : {0.05f, 1 / 60.f, 0.005f})
        for (const double height : {200, -300}) {
            SCOPED_TRACE(std::to_string(frame) + " at " + std::to_string(height));
            auto& enemy = *new Circler(*game);
            game->AddTask(&enemy);
            BringToLife(enemy, "Pirate", "Ship Mule", Enemy);
            enemy.GetShipRecord()->GodsMode = 1; // so that he stays
            // Seconds that the first gun of each tower has spent firing.
            std::vector<double> fired(port->GetTowers().size());
            const int before = CountEvents("ShipHit");
            for (double time = 0; time < seconds; time += frame) {
                const double angle = time * speed / radius, x = std::cos(angle), y = std::sin(angle);
                // Put on the circle anew in each frame, so neither the physics nor hits can push
                // him off it. The velocity is the tangent: at {400, 0} it is {0, 260}.
                enemy.SetPosition({radius * x, radius * y, height});
                enemy.velocity = TVector<double>{-speed * y, speed * x, 0}.ToFloat();
                enemy.SetVelocity(enemy.velocity);
                // Half a frame makes Wait() run exactly one step.
                Wait(frame / 2, frame);
                for (std::size_t i = 0; i < fired.size(); ++i)
                    fired[i] += port->GetTowers()[i]->weapons.front()->GetState() != Maser::Idle ? frame : 0;
            }
            // A quarter of the time is 4 seconds; the rest is left for turning and for the part of
            // the circle a gun can't reach.
            for (const double time : fired)
                EXPECT_GT(time, seconds / 4) << "the guns turn to him first";
            EXPECT_GT(CountEvents("ShipHit") - before, 10);
            game->RemoveTask(&enemy);
            Wait(0.5f);
        }
}

// Their shots go through their own hull, and rockets burst beside it.
TEST_F(Ports, HurtOnlyEnemiesOnTheirDecks) {
    Weapon& gun = port->weapons[0];
    for (const int side : {Friend, Neutral, Enemy}) {
        Ship& guest = AddShip("Guest", side, {0, 0, 200});
        RayHit hit;
        // Hands the port a hit of its own gun without a shot being fired, then looks for damage of
        // either kind in the ship's record.
        const auto isHurt = [&] {
            hit.collidable = &guest;
            hit.point = guest.GetPosition();
            port->weapons.ApplyHit(gun, hit, {}, 1);
            const TArray<DamageNode>& nodes = guest.GetShipRecord()->DamageNodes;
            return std::any_of(nodes.begin(), nodes.end(),
                               [](const DamageNode& node) { return node.Armour + node.EnergyArmour > 0; });
        };
        port->ParkShip(guest);
        EXPECT_EQ(isHurt(), side == Enemy);
        // No longer held by the deck, the ship is fair game whatever its side. This has to come
        // second, because damage stays in the record and would spoil the check above.
        guest.SetCollidable(nullptr);
        EXPECT_TRUE(isHurt()) << "whoever flies into the shots";
    }
}

TEST_F(Ports, LoseTheirGunsThenTheirHull) {
    // The pictures are only collected here; the checks don't depend on them, except for the one
    // without the hull.
    Sheet sheet(3);
    const N5mVector eye{-250, -330, 190};
    sheet.Add(Draw(eye, {-10, 0, 30}));
    sheet.Add(Draw({60, 340, 160}, {-10, 0, 30}));
    sheet.Add(Draw({-150, 90, 60}, {-110, 42, 33}));
    sheet.Add(Draw({140, -160, -110}, {40, 0, -15}));
    ASSERT_EQ(port->GetTowers().size(), 4);

    const N5mVector gun{-110, 42, 32};
    // The last argument tells the kind of damage: 1 is energy, 0 is none. So 2000 do nothing here
    // where 300 of the other kind break the tower.
    port->ApplyHit(gun, 2000, 1);
    EXPECT_TRUE(port->weapons[0].IsEnabled()) << "its shield holds off energy";
    port->ApplyHit(gun, 300, 0);
    for (const int broken : {0, 1, 6, 7}) // all that hang on its barrels
        EXPECT_FALSE(port->weapons[broken].IsEnabled()) << broken;
    EXPECT_TRUE(port->weapons[2].IsEnabled());
    EXPECT_EQ(CountEvents("PortWeaponDamaged"), 4);
    EXPECT_TRUE(port->GetTargetPoint(0).destroyed);
    // The gun has taken the whole blow, and nothing went on to the hull.
    EXPECT_EQ(port->armour.hull, 0);
    // The same point once more: with the gun gone, the hit has to reach the nodes of the port
    // itself.
    port->ApplyHit(gun, 500, 0);
    EXPECT_GT(record->DamageNodes[0].Armour + record->DamageNodes[2].Armour, 0) << "what is behind it";

    Wait(4);
    // Returning 0 keeps a mesh from being drawn. It needs a name because its address is passed on.
    const DrawCallback skip = [](N5tNode&, int, int) { return 0; };
    const Picture withoutHull = Draw(eye, {-10, 0, 30}, DrawWithCallback, &skip);
    // Nothing but background may be left, so each of the 307,200 pixels has to equal the first.
    EXPECT_EQ(std::ranges::count(withoutHull.pixels, withoutHull.pixels.front()), 640 * 480)
        << "its smoke isn't drawn once more when only the hull is asked for";

    port->ApplyHit({-10, 0, 95}, 550, 0);
    Wait(4);
    sheet.Add(Draw(eye, {-10, 0, 30}));

    // As damaged as before after a saved game.
    port->SaveToDescription();
    // The new port gets its damage from the record alone, so it must be saved before this.
    game->RemoveTask(port);
    Build();
    EXPECT_TRUE(!port->weapons[0].IsEnabled() && port->weapons[2].IsEnabled());
    // The list of events is still the old one, so a port that reported its broken guns again on
    // loading would make it longer.
    EXPECT_EQ(CountEvents("PortWeaponDamaged"), 4) << "no news";
    // True for each node that exists. With both kinds of damage at 0 the guns must work again.
    for (int node = 0; node < port->armour.GetNodeCount(); ++node)
        EXPECT_TRUE(port->armour.SetDamage(node, &DamageNode::Armour, 0) &&
                    port->armour.SetDamage(node, &DamageNode::EnergyArmour, 0));
    // A node that doesn't exist is refused.
    EXPECT_FALSE(port->armour.SetDamage(99, &DamageNode::Armour, 0));
    EXPECT_TRUE(port->weapons[0].IsEnabled()) << "repaired";

    // Turns null when the port is deleted, which the plain pointer can't tell.
    const WeakReference<LiveObject> alive(port);
    // Some of these may strike a port that is destroyed already; that must not be reported twice.
    for (int hit = 0; hit < 5; ++hit)
        port->ApplyHit({0, 0, 10}, 4000, 0);
    EXPECT_EQ(CountEvents("ObjectDestroyed"), 1);
    Wait(0.1f);
    // The port outlives its destruction for a moment and can still be drawn. After the next wait
    // it and its record are gone, and neither pointer may be used.
    sheet.Add(Draw(eye, {-10, 0, 30}));
    Wait(1.5f);
    EXPECT_FALSE(alive.Get());
    EXPECT_FALSE(world->FindObject("Free Port"));
    sheet.Save("port.png"); // to be looked at
    Wait(31);               // the pieces
}

TEST_F(Ports, LoseTheirMastForGood) {
    // Walks through what would be drawn and counts the meshes, while the 0 it returns keeps them
    // off the screen. Unculled, or the result would depend on where the eye is.
    const auto countMeshes = [this] {
        int meshes = 0;
        const DrawCallback count = [&](N5tNode&, int code, int) {
            meshes += code == 0;
            return 0;
        };
        port->RenderAt({}, DrawWithCallback | DrawUnculled, &count);
        return meshes;
    };
    const int whole = countMeshes();
    port->ApplyHit({-10, 0, 95}, 550, 0);
    // The mast is one mesh, gone at once and without a step in between.
    EXPECT_EQ(countMeshes(), whole - 1);
    port->SaveToDescription();
    game->RemoveTask(port);
    Build();
    EXPECT_EQ(countMeshes(), whole - 1) << "in a saved game, too";
    Wait(31); // the piece
}

TEST_F(Ports, KeepAPlaceForEachShip) {
    std::vector<Ship*> ships;
    // One more than there are places, at heights from 200 to 600.
    for (int i = 0; i < 11; ++i)
        ships.push_back(&AddShip("Guest", Friend, {0, 0, 200.0 + 40 * i}));
    std::set<int> places;
    for (int i = 0; i < 10; ++i) {
        const int place = port->AssignParkingPlace(*ships[std::size_t(i)]);
        places.insert(place);
        EXPECT_EQ(port->AssignParkingPlace(*ships[std::size_t(i)]), place) << "one is enough";
    }
    // A set drops duplicates, so ten entries mean that no two ships share a place.
    EXPECT_EQ(places.size(), 10u);
    EXPECT_EQ(port->AssignParkingPlace(*ships[10]), PortBase::NoPlace);
    // One flies far away and one is deleted. Update() has to give up at least one of their places,
    // as the last ship could get none before.
    ships[3]->SetPosition({0, 0, 2500});
    game->RemoveTask(ships[4]);
    port->Update();
    EXPECT_NE(port->AssignParkingPlace(*ships[10]), PortBase::NoPlace);
}

// Also those that stood there before the newcomer's jump, and have said nothing yet.
TEST_F(Ports, ParkNobodyInAnother) {
    Ship &first = AddShip("First", Friend, {}), &second = AddShip("Second", Friend, {});
    port->ParkShip(first);
    const TVector<double> place = first.GetPosition();
    // The new port has no list of who is parked; it can only find the first ship by where it
    // stands.
    game->RemoveTask(port);
    Build();
    first.SetPosition(place);
    port->ParkShip(second);
    // Farther apart than both radii together, so the hulls can't touch.
    EXPECT_GT((second.GetPosition() - place).Length(), first.GetRadius() + second.GetRadius());

    TVector<double> places[2];
    for (const int player : {0, 1}) { // of a session, each on his own machine
        first.SetPosition({});
        second.SetPosition(place); // somebody whom both know
        // A new port for each player, or it would remember the place it gave in the round before.
        game->RemoveTask(port);
        Build();
        // The two machines can't ask each other, so the number of the player has to lead to
        // different places although both see the same.
        port->ParkShip(first, player);
        places[player] = first.GetPosition();
    }
    EXPECT_GT((places[1] - places[0]).Length(), 2 * first.GetRadius());
}

// Also when a saved game is loaded, or the player comes back: who comes next would land inside them.
TEST_F(Ports, KeepTheShipsThatStandOnThem) {
    Ship& before = AddShip("Guest", Friend, {});
    // The record belongs to the location, so the reference is still good when the ship has been
    // removed.
    dmLocationObject& guest = *before.GetDescription();
    port->ParkShip(before);
    before.SaveState(guest);
    game->RemoveTask(&before);
    game->RemoveTask(port);
    Build();
    auto* const ship = new Ship(*game);
    game->AddTask(ship);
    // A new ship from the old record, as when a game is loaded. Neither it nor the port is told
    // that it was parked; that has to come from what was saved.
    BringToLife(*ship, guest);
    Wait(0.1f);
    EXPECT_EQ(ship->GetCollidable(), port);
    EXPECT_EQ(ship->GetGearPosition(), 0);
    // Goes through all places: the ship must hold one, and not a second one from before.
    int places = 0;
    for (int i = 0; i < port->GetParkingPlaceCount(); ++i)
        places += port->GetParkedShip(i) == ship;
    EXPECT_EQ(places, 1);
    ship->SaveState(guest);
    ship->AfterSave(guest);
    // Saving must not leave anything behind that would pull the ship back to the deck in a later
    // step.
    ship->SetPosition({0, 0, 900}); // it has taken off since
    ship->SetCollidable(nullptr);
    Wait(0.1f);
    EXPECT_FALSE(ship->HasCollidable());
}

// From all sides, from right above and from below, however the ship lies and whoever flies it. Near the
// ground ships level themselves, in orbit they don't.
TEST_F(Ports, AreReachedFromEverywhere) {
    const TVector<double> place{0, 0, 6'600'000};
    port->SetPosition(place);
    // Where a flight begins: the distance from the port's axis and the height over it, negative
    // for below.
    const struct {
        double aside, above; // metres
    } starts[] = {{900, 700}, {80, 300}, {900, -600}, {40, 550}};
    BringToLife(*ship, "Player", "Ship Kestrel", Friend);
    // Those whose turn hasn't come wait at twice and three times the distance from the origin,
    // thousands of kilometres out of the way.
    Ship &mule = AddShip("Mule", Friend, place * 2, "Ship Mule"),
         &pelican = AddShip("Pelican", Friend, place * 3, "Ship Pelican");
    for (Ship* guest : {static_cast<Ship*>(ship), &mule, &pelican})
        for (int i = 0; i < 12; ++i) {
            SCOPED_TRACE(guest->GetDescription()->Name.CharPtr() + std::to_string(i));
            game->starSystem.reset();
            if (i >= 8)
                game->starSystem = std::make_unique<Orbit>();
            const auto& [aside, above] = starts[i % 4];
            const double angle = i * 0.5236;
            // Frees the ship from the deck it landed on in the flight before; then its motion is
            // stopped, so no flight depends on the last.
            guest->SetCollidable(nullptr);
            guest->SetPosition(place +
                               TVector<double>{aside * std::cos(angle), aside * std::sin(angle), above});
            const auto turn = float(72 + i); // so they come to the place with their noses in all directions
            guest->SetOrientation(N5mQuaternion::FromAngles(turn, 2 * turn, 3 * turn));
            guest->SetVelocity({});
            guest->SetAngularVelocity({});
            ASSERT_TRUE(guest->GetAI().StartApproach(*port));
            int seconds = 0;
            // The approach is over when no task is left. One that never ends is stopped after 150
            // seconds, and the check for the deck then fails.
            for (; guest->GetAI().GetTaskCount() > 0 && seconds < 150; ++seconds)
                Wait(1, i % 2 ? 1 / 60.f : 0.05f);
            EXPECT_EQ(guest->GetCollidable(), port);
            EXPECT_EQ(guest->GetDamageRatio(), 0);
        }
}

// Whoever lies against the deck can't turn: his engines would hold him there.
TEST_F(Ports, AreLeftByWhoeverLiesAgainstThem) {
    const TVector<double> place{0, 0, 6'600'000};
    port->SetPosition(place);
    game->starSystem = std::make_unique<Orbit>();
    BringToLife(*ship, "Player", "Ship Kestrel", Friend);
    // At right angles to each other and of length 1 but for rounding, as they become the axes of a
    // rotation.
    const N5mVector ahead{-0.234f, -0.949f, 0.212f}, up{0.422f, 0.097f, 0.901f};
    for (int i = 0; i < 12; ++i) {
        SCOPED_TRACE(i);
        const double angle = i * 0.5236;
        // The last part runs through -1, 0 and 1, so he is sent below, level and above in turn,
        // each time in another direction.
        const TVector<double> way{std::cos(angle), std::sin(angle), i % 3 - 1.0};
        ship->SetPosition(place + TVector<double>{45.59, -71.79, 16.96});
        ship->SetOrientation(N5mQuaternion().FromMatrix({Cross(up, ahead), up, ahead, {}}));
        ship->Stop();
        ASSERT_TRUE(ship->GetAI().FlyToPoint(place + way * 5000));
        Wait(20, 1 / 60.f);
        EXPECT_GT((ship->GetPosition() - place).Length(), 500);
    }
}

// Replaces all orders of a ship: the one given, aimed at the port, and then the avoiding of
// collisions. They are written to the record first, and LoadTasks() makes the AI take them from
// there.
static void Order(Ship& ship, const char* type) {
    dmShip& orders = *ship.GetShipRecord();
    orders.AI.Clear();
    // The reference is used up before the second Add(), which may move the entries of the array.
    auto& task = orders.AI[orders.AI.Add({})];
    task.Type = type;
    task.Parameters = N5cHandle::New<N5cTable>();
    task.Parameters.Member("Target").Set("Free Port");
    orders.AI.Add({"AvoidCollision", N5cHandle::New<N5cTable>()});
    ship.GetAI().LoadTasks();
}

// His nose points up at it when he begins, or he lies on his back beside its tower, with a wing under the
// head of it.
TEST_F(Ports, LetWhoeverIsBelowThemLand) {
    const TVector<double> place{0, 0, 6'600'000};
    port->SetPosition(place);
    game->starSystem = std::make_unique<Orbit>();
    const struct {
        TVector<double> start;
        N5mVector ahead, up;
    } guests[] = {{{60, 0, -60}, {-1, 0, 1}, {0, 1, 0}}, {{-34.6, 4.9, 64}, {0.14f, 0.99f, 0}, {0, 0, -1}}};
    for (const auto& [start, nose, up] : guests) {
        SCOPED_TRACE(start.z);
        Ship& ship = AddShip("Guest", Friend, place + start);
        // The directions in the table aren't of length 1, {-1, 0, 1} for one, but the axes of the
        // rotation have to be.
        const N5mVector ahead = WithLength(nose, 1);
        ship.SetOrientation(N5mQuaternion().FromMatrix({Cross(up, ahead), up, ahead, {}}));
        Order(ship, "LandOnPort");
        Wait(90, 0.05f);
        EXPECT_EQ(ship.GetCollidable(), port);
        EXPECT_EQ(ship.GetDamageRatio(), 0);
    }
}

// Ten minutes of traffic: they come from all sides, stand on their places for a while, leave and come again.
TEST_F(Ports, HaveRoomForTenShips) {
    const TVector<double> place{0, 0, 6'600'000};
    port->SetPosition(place);
    struct Guest {
        Ship* ship;
        const char* order = "";
        int since = 0; // seconds, with this order or on its place
        int landings = 0;
    };
    // Each guest goes round from "LandOnPort" to "Stand" to "TakeOff" and back. "Stand" is no task
    // of the AI, only the test's name for the time on the deck.
    std::vector<Guest> guests;
    const auto command = [](Guest& guest, const char* type) {
        Order(*guest.ship, type);
        guest.order = type;
        guest.since = 0;
    };
    const auto stands = [&](const Guest& guest) { return guest.ship->GetCollidable() == port; };
    for (int i = 0; i < 10; ++i) {
        const double angle = i * 0.6283;
        // Spread over a ring of 2500 metres, 36 degrees apart, and each 60 metres higher than the
        // last.
        const TVector<double> beside{2500 * std::cos(angle), 2500 * std::sin(angle), 900.0 + 60 * i};
        guests.push_back({&AddShip(("Guest" + std::to_string(i)).c_str(), Friend, place + beside)});
        command(guests.back(), "LandOnPort");
    }
    double closest = 1e9;
    std::ptrdiff_t most = 0;
    for (int time = 0; time < 600; ++time) {
        // One second for each round of the loop, so that since and time count seconds.
        Wait(1, 0.1f);
        most = std::max(most, std::ranges::count_if(guests, stands));
        for (Guest& guest : guests) {
            ++guest.since;
            // Compared as a string_view, since two plain pointers would be compared by address and
            // not by their letters.
            const bool lands = guest.order == std::string_view("LandOnPort");
            // To touch the deck isn't enough: the landing is done when at most the avoiding of
            // collisions is left to the AI.
            if (lands && stands(guest) && guest.ship->GetAI().GetTaskCount() <= 1) {
                ++guest.landings;
                guest.order = "Stand";
                guest.since = 0;
            } else if (guest.order == std::string_view("Stand") && guest.since > 60) {
                command(guest, "TakeOff");
            } else if (guest.order == std::string_view("TakeOff") && !stands(guest) && guest.since > 15) {
                command(guest, "LandOnPort");
            }
            // Nobody may be stuck in one state for five minutes, be it waiting for a place or
            // trying to leave.
            EXPECT_LT(guest.since, 300) << guest.order << " " << guest.ship->GetDescription()->Name.CharPtr();
            // Measured once a second from middle to middle, those on the deck included.
            for (const Guest& other : guests)
                if (&other != &guest)
                    closest =
                        std::min(closest, (guest.ship->GetPosition() - other.ship->GetPosition()).Length());
        }
    }
    EXPECT_GE(most, 5) << "together";
    EXPECT_GT(closest, 10); // metres, about a wing apart
    for (const Guest& guest : guests) {
        EXPECT_EQ(guest.ship->GetDamageRatio(), 0);
        EXPECT_GE(guest.landings, 2);
    }
}

// Which lies high over the planet: nobody has taken off already because of that.
TEST_F(Ports, AreLeftFromTheStartingPad) {
    Ship& guest = AddShip("Guest", Friend, {0, 0, 600});
    port->LaunchShip(guest);
    // Noted after the launch, which has moved the ship from where it was added.
    const TVector<double> pad = guest.GetPosition();
    Order(guest, "TakeOff");
    Wait(4);
    EXPECT_GT((guest.GetPosition() - pad).Length(), 20);
}

// Towards the middle of everything, or away from it.
class Press final : public AIShipTask {
public:
    // Keeps a reference and not a copy: when the test changes its variable, all ships turn round
    // at once. The variable has to live as long as Step() is called.
    explicit Press(const float& speed)
        : AIShipTask(100, nullptr)
        , speed(speed) {}
    const char* GetTypeName() const override { return "Press"; }
    bool Step() override {
        // The sign chooses the direction and the engine gets the amount: at -25 the nose points to
        // the origin and the ship flies there at 25.
        TurnToward(WithLength(GetShip().GetPosition().ToFloat(), speed < 0 ? -1.0f : 1.0f));
        GetShip().GetEngine(FwdPlanetary).current = std::abs(speed);
        return true;
    }

private:
    const float& speed; // metres per second, away
};

// Its beams may get between the points of a ship in a crowd.
TEST_F(Ports, LetGoOfShipsThatWerePressedIntoThem) {
    constexpr int count = 24;
    constexpr float frame = 1 / 60.f;
    float speed = -25;
    std::vector<Ship*> ships;
    for (int i = 0; i < count; ++i) {
        // Spreads the ships evenly over a sphere: y falls in equal steps and each ship is turned
        // 2.4 radians from the last. The first has y = 0.958 and aside = 0.286, so that way has
        // length 1.
        const double around = i * 2.4, y = 1 - 2 * (i + 0.5) / count, aside = std::sqrt(1 - y * y);
        const TVector<double> way{aside * std::cos(around), y, aside * std::sin(around)};
        ships.push_back(&AddShip(("Guest" + std::to_string(i)).c_str(), Friend, way * 300));
        // They are pushed into each other and into the port for half a minute, and all must still
        // be there at the end.
        ships.back()->GetShipRecord()->GodsMode = 1;
        ships.back()->GetAI().AddTask(std::make_unique<Press>(speed));
    }
    Wait(30, frame);
    // From 300 metres they must really have got to the port, or the second half would prove
    // nothing.
    EXPECT_TRUE(std::ranges::all_of(ships, [](Ship* ship) { return ship->GetPosition().Length() < 100; }));
    speed = 25;
    // At 25 metres a second 50 seconds would do for more than a kilometre, so whoever is still
    // within the radius is caught.
    Wait(50, frame);
    for (const Ship* ship : ships)
        EXPECT_GT(ship->GetPosition().Length(), port->GetRadius());
}
