/*
 * Brings a cruiser into a small world and tests its damage, force field, guns, jump and looks,
 * partly by numbers and partly by rendered pictures. The cruiser and its record belong together:
 * hits show in the record's damage nodes, missions change its behaviour through the record, and a
 * removed cruiser that is brought again goes on from it. Time passes only where a test waits, and
 * places are mostly given in the cruiser's own frame, then turned into the world's.
 */
#include "stations/hyper_cruiser.h"

#include "engine/core/string_table.h"
#include "objects/physics/body_frame.h"
#include "objects/scenario.h"
#include "player/surroundings.h"
#include "tests/stations/site.h"
#include "world/station.h"
#include "world/station_info.h"

#include <limits>

namespace {

// The damage nodes of the cruiser that the world has: its systems, then its turrets.
enum Node { EngineNode, GeneratorNode, BridgeNode, FieldNode, HangarNode, FirstTurretNode };

class Cruisers : public Site {
protected:
    void SetUp() override {
        Site::SetUp();
        cruiser = &Bring<Cruiser>("Resolute");
        record = dynamic_cast<dmStation*>(cruiser->GetDescription());
        // Drops what was told while the cruiser was brought, so a test reads only its own events.
        TakeEvents();
    }
    // The Armour fields here count the damage taken so far, not what is left: 0 is whole, and
    // large values mean broken.
    DamageNode& Taken(int node) { return record->DamageNodes[static_cast<std::uint32_t>(node)]; }

    Cruiser* cruiser = nullptr;
    dmStation* record = nullptr;
};

// One ship besides the player's.
struct OneShip : Scenario {
    explicit OneShip(Ship& ship)
        : ship(ship) {}
    void Update() override {}
    void RemoveObject(dmLocationObject&, bool) override {}
    void RenderShips(const ShipView& view, const ShipFilter& filter, bool, DWORD flags,
                     DrawExtra extra) override {
        N5mMatrix fromLocation;
        // Draws the ship for one combination of range and height and ignores the others, so it
        // isn't drawn again for each of them.
        if (filter.range == ShipFilter::Between && filter.height == ShipFilter::High)
            ship.RenderAtWithMatrix(view.camera, N5mMatrix::Inverse(fromLocation, view.matrix), flags, extra);
    }
    void RenderPointSiluettes(const ShipView&, const ShipFilter&, SilhouetteMarker&,
                              SilhouettePoints&) override {}
    Ship& ship;
};

} // namespace

TEST_F(Cruisers, AreSeenWithTheirDamage) {
    const LiveObject& gate = Bring("Terna Gate");
    cruiser->SetThrust(1.8f);
    Wait(1);
    upInModel = {0, 1, 0};
    Look("cruiser.png", *cruiser, {700, 350, 650});
    Look("cruiser_stern.png", *cruiser, {-420, 260, -900}, {0, 0, -200});
    for (const int node : {EngineNode, BridgeNode, FieldNode, HangarNode})
        cruiser->SetNodeArmour(node, 1700);
    Wait(12);
    Look("cruiser_burning.png", *cruiser, {700, 350, 650});
    cruiser->Explode();
    EXPECT_EQ(TakeEvents(), "ObjectDestroyed ");
    // What explodes goes on round the planet, as the gate does.
    const N5mVector fromGate =
        ToBody(gate.GetOrientation(), (cruiser->GetPosition() - gate.GetPosition()).ToFloat());
    for (const char* name : {"cruiser_end1.png", "cruiser_end2.png"}) {
        Wait(1.5f);
        const TVector<double> place = Beside(gate, fromGate);
        LookAt(name, place + TVector<double>{900, 300, 700}, place);
    }
    EXPECT_FALSE(game->world->FindObject("Resolute"));
}

// Whichever way the player looks.
TEST_F(Cruisers, FallToPiecesThatTheSunLights) {
    cruiser->Explode();
    const TVector<double> place = cruiser->GetPosition();
    Wait(9); // until the fire is out
    // Both pictures have to show the pieces at the same moment, or their movement would change the
    // light.
    game->clock.fixedStep = 0;
    const auto measure = [&](const char* name, float angle) {
        // Only the player is turned; camera, place and sun stay as they are, so the sums may
        // differ by no more than one percent.
        playerTurn.SetAxisAngle({0, 1, 0}, angle);
        SetLightDirection(0.2f, -0.3f, 1, 0);
        LookAt(name, place + TVector<double>{0, 300, -900}, place);
        double light = 0;
        for (const std::uint32_t pixel : Read().pixels)
            light += pixel >> 8 & 255;
        return light;
    };
    const double light = measure("pieces.png", 0);
    EXPECT_NEAR(measure("pieces_turned.png", 3), light, 0.01 * light);
}

TEST_F(Cruisers, HideTheShipsBehindThem) {
    Ship& other = BringShip("Guard", Beside(*cruiser, {}), Friend);
    game->scenario = std::make_unique<OneShip>(other);
    game->capturingSavePicture = true; // without instruments
    ship->viewMode = ShipTarn::CockpitView;
    ship->altitude = 600000;
    ship->SetPosition(Beside(*cruiser, {-200, 10, 140}));
    const N5mQuaternion& turn = cruiser->GetOrientation();
    // Right, up and forward: the player looks along the cruiser's x axis, from -200 towards its
    // hull.
    ship->SetOrientation(N5mQuaternion().FromMatrix(
        {ToWorld(turn, {0, 0, -1}), ToWorld(turn, {0, 1, 0}), ToWorld(turn, {1, 0, 0}), {}}));
    const auto look = [&](const N5mVector& place, const char* name) {
        other.SetPosition(Beside(*cruiser, place));
        game->Render();
        return Save(name);
    };
    const Picture alone = look({-300, 10, 140}, "cruiser_alone.png"); // it is behind the player
    // At 100 the other ship has the hull between itself and the player, so not one pixel may
    // differ. At -130 it is 70 in front of the player and has to be seen.
    EXPECT_EQ(look({100, 10, 140}, "cruiser_hides.png"), alone);
    EXPECT_NE(look({-130, 10, 140}, "cruiser_behind_ship.png"), alone);
}

// How much of a hit of 100, half of it energy, gets where.
TEST_F(Cruisers, TakeEnergyOnlyWithoutTheirForceField) {
    const N5mVector bridge{0, 90, -105};
    cruiser->ApplyHit(bridge, 100, 0.5f);
    // The field keeps out the 50 of energy. The 50 of force count for both values.
    EXPECT_FLOAT_EQ(Taken(BridgeNode).EnergyArmour, 50) << "force wears it down, too";
    EXPECT_FLOAT_EQ(Taken(BridgeNode).Armour, 50);

    cruiser->SetNodeArmour(FieldNode, 5000); // its projector
    EXPECT_FALSE(cruiser->IsForceFieldOn());
    EXPECT_EQ(TakeEvents(), "CruiserSystemDamaged ");
    cruiser->ApplyHit(bridge, 100, 0.5f);
    // Without the field the same hit adds 50 of force and 50 of energy here, so 50 becomes 150,
    // while Armour gets only the force and goes from 50 to 100.
    EXPECT_FLOAT_EQ(Taken(BridgeNode).EnergyArmour, 150);
    EXPECT_FLOAT_EQ(Taken(BridgeNode).Armour, 100);

    record->GodsMode = 1;
    cruiser->ApplyHit(bridge, 100000, 0);
    EXPECT_FLOAT_EQ(Taken(BridgeNode).Armour, 100);
    EXPECT_FALSE(cruiser->IsDestroyed());

    // What is broken comes back, with what it did. A script may have taken a root of something below 0.
    cruiser->SetNodeArmour(FieldNode, std::numeric_limits<float>::quiet_NaN());
    EXPECT_TRUE(cruiser->IsForceFieldOn());
    EXPECT_EQ(Taken(FieldNode).Armour, 0);

    // A mission may give it more armour than it has.
    cruiser->SetNodeArmour(FieldNode, -50);
    // Values below 0 are kept, since that much damage more is needed to break the node.
    EXPECT_EQ(Taken(FieldNode).Armour, -50);

    // GodsMode is still set: it keeps out hits, but not a value that is set directly.
    cruiser->SetNodeArmour(BridgeNode, std::numeric_limits<float>::infinity());
    EXPECT_TRUE(cruiser->IsDestroyed());
}

// A dome of light with lightning in its middle, on the surface that was hit.
TEST_F(Cruisers, LightUpWhereTheirForceFieldIsHit) {
    const N5mVector place{100, 20, 60};
    const auto look = [&] {
        upInModel = {0, 1, 0};
        Look("cruiser_hit.png", *cruiser, place + N5mVector{300, 0, 0}, place);
        return Read();
    };
    Wait(1);
    const Picture before = look();
    // The camera looks straight at this place, so the dome appears round the middle of the
    // picture, pixel 512, 384.
    cruiser->ApplyHit(place, 10, 1, {1, 0, 0});
    const Picture hit = look();
    int brighter = 0;
    constexpr int steps = 60;
    for (int i = 0; i < steps; ++i) {
        // About 107 pixels, so the first point is at x 619. Sixty points lie on this circle, 6
        // degrees apart.
        constexpr float edge = 0.14f * 768; // of the dome, in pixels: further out than the lightning
        const float angle = static_cast<float>(i) * 6.2831853f / steps;
        const auto x = static_cast<UINT>(512 + edge * std::cos(angle)),
                   y = static_cast<UINT>(384 + edge * std::sin(angle));
        // Compares the lowest byte only and asks for more than 15 above the picture before the
        // hit, so small changes elsewhere don't count.
        brighter += (hit.At(x, y) & 255) > (before.At(x, y) & 255) + 15;
    }
    // Half of the circle is enough, as the hull may cover some of it.
    EXPECT_GT(brighter, steps / 2);
}

TEST_F(Cruisers, LoseTheirGunsOneByOne) {
    ASSERT_EQ(cruiser->GetTowers().size(), 6u);
    ASSERT_EQ(cruiser->GetTargetCount(), 5 + 6);
    // The first five parts are systems and belong to none; the six guns behind them each name a
    // system.
    for (int part = 0; part < 5 + 6; ++part)
        EXPECT_EQ(cruiser->GetTargetSystem(part) == MultitargetObject::None, part < 5)
            << "keys go from system to system, and from each to its guns";
    for (int turret = 0; turret < 6; ++turret) {
        const bool isLast = turret == 5;
        cruiser->SetNodeArmour(FirstTurretNode + turret, 600);
        EXPECT_EQ(TakeEvents(), isLast ? "CruiserSystemDamaged CruiserSystemDamaged CruiserSystemDamaged "
                                       : "CruiserSystemDamaged CruiserSystemDamaged ");
        // Targets are numbered like the damage nodes: gun 0 is part 5.
        EXPECT_TRUE(cruiser->GetTargetPoint(5 + turret).destroyed);
    }
    EXPECT_FALSE(cruiser->IsDestroyed()) << "guns are no part of the hull";
    EXPECT_EQ(CruiserSystem::Find("weapon3"), 9);
    EXPECT_EQ(CruiserSystem::Find("forcefield"), int{CruiserSystem::ForceField});
    EXPECT_EQ(CruiserSystem::Find("bridge"), int{CruiserSystem::None});
}

TEST_F(Cruisers, ShootAtWhoAttacksThem) {
    // Runs with a coarse and a fine time step, so that aiming and hitting don't depend on the
    // frame rate.
    for (const float frame : {0.05f, 0.01f}) {
        const auto fliesBy = [&](const N5mVector& from, const N5mVector& velocity, int side) {
            // A new ship for each flight, removed at the end, so the cruiser has no other target
            // and no flight inherits damage.
            Ship& ship = BringShip("Guard", Beside(*cruiser, from), side);
            const float before = GetDamage(ship);
            N5mVector way;
            ship.SetVelocity(cruiser->GetOrientation().RotateVector(way, velocity));
            for (float time = 0; time < 8; time += frame) {
                Wait(frame / 2, frame);
                // The test moves the ship itself. From x -800 with a speed of 120 it reaches 160
                // after eight seconds and so passes over the cruiser.
                ship.SetPosition(ship.GetPosition() + Widen(ship.GetVelocity() * frame));
            }
            const float damage = GetDamage(ship) - before;
            game->RemoveTask(&ship);
            return damage;
        };
        EXPECT_GT(fliesBy({-800, 700, 0}, {120, 0, 40}, Enemy), 0) << "above";
        EXPECT_GT(fliesBy({300, -900, -200}, {0, 30, 100}, Enemy), 0) << "below";
        EXPECT_EQ(fliesBy({-800, 700, 0}, {120, 0, 40}, Friend), 0);
        record->WeaponsActive = 0;
        EXPECT_EQ(fliesBy({-800, 700, 0}, {120, 0, 40}, Enemy), 0);
        // Given back for the next time step, whose first flights expect fire.
        record->WeaponsActive = 1;
    }
}

// Also when nobody of them is left after a saved game.
TEST_F(Cruisers, FightOnlyWhomTheyAreTold) {
    // A name that nobody bears. The list isn't empty, so the cruiser must fight nobody rather than
    // everybody.
    record->Targets.Add("Shot down");
    game->RemoveTask(cruiser);
    cruiser = &Bring<Cruiser>("Resolute");
    const Ship& enemy = BringShip("Guard", Beside(*cruiser, {-800, 700, 0}), Enemy);
    EXPECT_FALSE(cruiser->Fights(enemy));
    // Added after the cruiser was made, so the list has to be read afresh and not just at the
    // start.
    record->Targets.Add(enemy.GetDescription()->Name);
    EXPECT_TRUE(cruiser->Fights(enemy));
}

// Light spreads, then nobody can meet it; it is somewhere else, and comes out of another flash.
TEST_F(Cruisers, JumpInAFlash) {
    upInModel = {0, 1, 0};
    auto* jumping = dynamic_cast<HyperCruiser*>(cruiser);
    ASSERT_TRUE(jumping);
    const TVector<double> goal = cruiser->GetPosition() + TVector<double>{5000, 0, 0};
    jumping->Jump({"Terna", goal});
    RayHit hit;
    // A line from 500 above the cruiser to its middle, which meets the hull if there is one to
    // meet.
    const auto isMet = [&] {
        return jumping->TestSegment(Beside(*jumping, {0, 500, 0}), jumping->GetPosition(), hit,
                                    AllCollisionKinds);
    };
    bool wasHidden = false;
    // At most 90 steps of 0.05, 4.5 seconds; it ends as soon as the cruiser is gone.
    for (int step = 0; step < 90 && !wasHidden; ++step) {
        Wait(0.05f);
        if (step == 20)
            cruiser->SaveToDescription(); // which doesn't hurry it
        if (step == 30 || step == 55)
            Look("cruiser_jumps" + std::to_string(step) + ".png", *jumping, {900, 500, 900});
        wasHidden = !jumping->IsPresent();
    }
    EXPECT_TRUE(wasHidden);
    EXPECT_FALSE(isMet());
    EXPECT_EQ(jumping->GetTargetCount(), 0);
    // Being gone isn't being there: the goal is given out only after a further while.
    EXPECT_FALSE(jumping->TakeGoal());

    // A saved game goes on with it.
    cruiser->SaveToDescription();
    EXPECT_EQ(record->JumpLocation, "Terna");
    game->RemoveTask(cruiser);
    // From here on only this pointer may be used, as the one to the removed cruiser is no longer
    // valid.
    jumping = &Bring<HyperCruiser>("Resolute");
    std::optional<HyperCruiser::Goal> taken;
    for (int step = 0; step < 90 && !taken; ++step) {
        Wait(0.05f);
        taken = jumping->TakeGoal();
    }
    // The goal is handed over once, and the record forgets the jump with it, so another saved game
    // wouldn't repeat it.
    ASSERT_TRUE(taken);
    EXPECT_LT((taken->position - goal).Length(), 1);
    EXPECT_TRUE(record->JumpLocation.IsEmpty());
    jumping->Arrive();
    Wait(0.1f);
    // Arriving begins with the flash as well: after 0.1 seconds there is still nothing to meet,
    // after 4.6 in all there is.
    EXPECT_FALSE(isMet());
    Wait(1.5f);
    Look("cruiser_arrives.png", *jumping, {900, 500, 900});
    Wait(3);
    EXPECT_TRUE(jumping->IsPresent() && isMet());
}

TEST_F(Cruisers, CallTheirMainGunsByTheirName) {
    const std::string file = (std::filesystem::temp_directory_path() / "gunship.ini").string();
    ASSERT_TRUE(
        File(file.c_str(), "wb")
            .Write(std::string_view("[Weapons]\nWeapon0=Bulwark\nWeapon0Index=0\nWeapon1=Bulwark\n"
                                    "[Cannons]\nCannon1TowerMaxAngle=1\nCannon1MainCaliber=1\n"
                                    "[ApproachLights]\nCount=2147483647\n"))); // nobody waits for so many
    auto type = std::make_unique<dmStationInfo>();
    type->SubType = "Cruiser";
    type->Model = file;
    // Only its two weapons are selected, so these are the parts that can be offered as targets.
    auto& gunship = AddRecord<dmStation>("Gunship", std::move(type), "Resolute");
    for (const std::uint32_t part : {0, 1})
        gunship.SelectedSubsystems.Add(part);
    Put("Gunship");
    StringTable texts;
    texts.Load("english.lng");
    std::vector<std::string> names;
    for (const Candidate& candidate : FindCandidates(*game))
        if (candidate.mark.sort == Mark::StationPart)
            names.push_back(candidate.mark.partName);
    EXPECT_EQ(names, (std::vector<std::string>{"Main gun", "Turret"}));
}
