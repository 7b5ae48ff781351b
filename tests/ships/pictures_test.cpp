/*
 * Draws ships on a small stage and compares whole pictures, mesh counts and ray hits before and
 * after something happens to them. A test adds a ship from a settings file, lets time pass in
 * steps of 0.05 seconds, changes the ship and draws it again. Since pictures are compared pixel by
 * pixel, the ship has to be put back in the same pose before drawing. Pieces that break off are
 * tasks of the game and outlive their ship, so tests that go on to another ship first wait until
 * they are gone.
 */
#include "effects/drawing.h"
#include "engine/render/node.h"
#include "engine/render/scene_lights.h"
#include "objects/physics/physics_solver.h"
#include "ships/cannon.h"
#include "ships/ship_explosion.h"
#include "ships/ship_parts.h"
#include "tests/effects/stage.h"
#include "tests/render/image_files.h"
#include "tests/render/sample_model.h"
#include "universe/sky.h"
#include "world/ship.h"

namespace {

class SeenShips : public Stage {
protected:
    SeenShips()
        : Stage(640, 480) {}

    // "Kestrel" becomes "Models/Kestrel/Kestrel.ini".
    Ship& Add(const std::string& name) { return AddFrom("Models/" + name + "/" + name + ".ini"); }
    // Replaces the type and record that an earlier ship was filled from, so remove that ship from
    // the game before adding another.
    Ship& AddFrom(const std::string& file) {
        type = std::make_unique<dmShipInfo>();
        type->Model = file;
        record = std::make_unique<dmShip>();
        record->typeRecord = type.get();
        return Revive();
    }
    // Makes a new ship from the record as it stands, including damage that SaveToDescription has
    // put there. That is how a saved game is imitated without a file.
    Ship& Revive() { // from the record
        auto* added = new Ship(*game);
        game->AddTask(added);
        solver.AddPhysicalObject(added);
        solver.AddCollidable(added);
        // Has to precede InitFromDescription, which starts from this setting: the tests here go on
        // at once and don't poll for the end of loading.
        added->SetSynchronous(true);
        added->InitFromDescription(record.get());
        added->SetPosition({0, 0, -60});
        added->SetOrientation(N5mQuaternion::FromAngles(-0.35f, 0.9f, 0));
        added->Instantiate();
        return *added;
    }

    // With null it draws just the tasks of the scene, which gives the background that other
    // pictures are measured against.
    Picture Draw(Ship* shown) {
        BeginPicture();
        SetLightDirection(-0.5f, -0.8f, 0.6f, 0);
        SetLightColor(1, 1, 1, 1, 0);
        SetAmbientColor(0.15f, 0.15f, 0.2f, 1);
        DevSetRenderState(StateCull, D3DCULL_CW);
        if (shown)
            shown->RenderAt({}, 0, {});
        DrawTasks();
        return EndPicture();
    }

    // Moves the scene and then the solver in equal steps. Wait(0.05f) makes exactly one step,
    // because the time then equals the limit.
    void Wait(float seconds) {
        for (float time = 0; time < seconds; time += 0.05f) {
            Step(0.05f);
            solver.Step(0.05f);
        }
    }

    // The ship is handed plain pointers to these two, and the record points to the type, so both
    // have to stay while a ship uses them.
    std::unique_ptr<dmShipInfo> type;
    std::unique_ptr<dmShip> record;
    ArcadeSolver solver;
};

} // namespace

// Whoever makes a ship reads where it can't be meant so. What is right is passed over.
TEST_F(SeenShips, NameTheMistakesOfTheirFile) {
    // Right and wrong entries are mixed. "25O" ends in a letter, Slide is no known move, and slot
    // 7 is too high where a single port makes 0 the one valid index. Right entries such as "front
    // gear" must draw no message.
    ASSERT_TRUE(WriteWholeFile("wren.ini",
                               "[Ship]\nModel=Models/Kestrel/Kestrel.n5t\nShassi1Name=front gear\n"
                               "Shassi1Move=Shift\nShassi2Name=rear gear\nShassi2Move=Slide\n"
                               "[Armor]\nHull=300\n[WeaponPorts]\nPort1Type=primary\n[AuxFire12]\n"
                               "[Damage]\nHull=25O\n"
                               "Node0PositionX=0\nNode0PositionY=0\nNode0PositionZ=0\nNode0Model=hull\n"
                               "Node0Effect=weaponslot\nNode0Effectweaponslot=0\n"
                               "Node1PositionX=0\nNode1PositionY=0\nNode1PositionZ=9\nNode1Model=nose\n"
                               "Node1Effect=weaponslot\nNode1Effectweaponslot=7\n"));
    for (const char* flight : {"arcade.ini", "simulator.ini", "physics.ini"})
        ASSERT_TRUE(WriteWholeFile(flight, "[Ship]\n"));
    game->RemoveTask(&Add("Kestrel")); // the first one asks for what this test doesn't have
    // Capturing begins after the first ship is gone, so its messages stay out. The text is
    // compared as a whole: one message more, or another order, fails the test.
    testing::internal::CaptureStderr();
    Draw(&AddFrom("wren.ini"));
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "wren.ini: nothing reads [Armor]\n"
              "wren.ini: [Ship] Shassi2Move=Slide should be one of Rotate, Shift\n"
              "wren.ini: [Damage] Hull=25O should be a number\n"
              "wren.ini: [Damage] Node1Effectweaponslot=7 counts from 0 and should be below 1\n"
              "wren.ini: [Ship] Shassi2Name=rear gear names no part of the model\n"
              "wren.ini: [Damage] Node1Model=nose names no part of the model\n");
}

// Wherever the player's own ship points.
TEST_F(SeenShips, FlashWhereTheyAre) {
    Ship& other = Add("Kestrel");
    game->flares = MakeFlareManager(GAME_FOLDER "/tarn.ini", "STARSFLARES", "STARS");
    // The player's ship is turned, but the flash below is offset along the world's axes. It lands
    // in the middle of the picture only if that turn isn't applied to it.
    ship->SetOrientation(N5mQuaternion::FromAngles(0.4f, 1.2f, 0));
    N5mMatrix eye, projection;
    N5mMatrix::LookAt(eye, {}, {-1, 0, 0}, {0, 1, 0});
    N5mMatrix::PerspectiveFov(projection, 1, 4. / 3, 1, 5000);
    // Returns the lowest colour byte of the middle pixel. The flares are reset after rendering, so
    // they don't pile up from one call to the next.
    const auto draw = [&] {
        BeginPicture(0, 0);
        game->flares->SetCamera(eye, projection);
        game->flares->Accumulate(projection);
        game->flares->Render(eye, projection, 0);
        game->flares->ResetFlares();
        return EndPicture().At(Width / 2, Height / 2) & 255;
    };
    EXPECT_EQ(draw(), 0u);
    for (const int effect : {1, 2, 4}) {
        other.AddFlash(ship->GetPosition() + TVector<double>{-200, 0, 0}, 1, effect);
        EXPECT_GT(draw(), 100u) << effect;
    }
}

TEST_F(SeenShips, FlyBreakUpAndLeaveNothing) {
    for (const char* name : {"Kestrel", "Goshawk", "Pelican", "Mule"}) {
        SCOPED_TRACE(name);
        // Taken before the ship exists, to be matched exactly at the end.
        const Picture empty = Draw(nullptr);
        Sheet sheet(4);
        Ship& ship = Add(name);
        ship.photonThrust = 2;
        ship.SetManeuverThrust({0, 0.3f, 0});
        Step(0.05f);
        sheet.Add(Draw(&ship));
        ship.photonThrust = 0;
        ship.planetaryThrust = 1;
        Step(0.05f);
        sheet.Add(Draw(&ship));
        ship.Explode();
        const ShipExplosion* explosion = game->FindTask<ShipExplosion>();
        ASSERT_TRUE(explosion);
        EXPECT_GE(explosion->GetPartCount(), 4);
        // The waits add up: the pictures show the wreck 0.3, 1.5, 3 and 6 seconds after the
        // explosion.
        for (const float time : {0.3f, 1.2f, 1.5f, 3.0f}) {
            Wait(time);
            sheet.Add(Draw(&ship));
        }
        sheet.Save(std::string(name) + "_end.png"); // to be looked at
        EXPECT_TRUE(game->FindTask<ShipPart>());
        game->RemoveTask(&ship); // the pieces keep the model
        // Draws the pieces once without their ship, which would fail if they still leaned on it.
        Draw(nullptr);
        Wait(30);
        EXPECT_FALSE(game->FindTask<ShipPart>());
        // After 30 more seconds not one pixel may differ, so smoke and sparks have to be gone as
        // well as the pieces.
        EXPECT_EQ(Draw(nullptr), empty);
    }
}

// While a game loads they are drawn at full power, and the next picture may be that of a saved game.
TEST_F(SeenShips, KeepTheirOwnFlamesAndTrails) {
    constexpr unsigned trails = 17, ribbons = 1;
    game->details.SetLevel(trails, ribbons);
    Ship& ship = Add("Kestrel");
    ship.photonThrust = 2;
    // Eleven steps of 4 units along x, from -40 to 0, lay a trail behind the ship that ends where
    // it is then drawn.
    for (double behind = 40; behind >= 0; behind -= 4) {
        ship.SetPosition({-behind, 0, -60});
        Step(0.05f);
    }
    // With the thrust off, the ship's own flame differs from the full power shown below, so a
    // state that isn't restored would be seen.
    ship.photonThrust = 0;
    Step(0.05f);
    const Picture before = Draw(&ship);
    // Full power holds only inside the callback. The picture after it must equal the one before,
    // flames and trail included.
    ship.GetParts().flames.ShowFullPower([&] { EXPECT_NE(Draw(&ship), before); });
    EXPECT_EQ(Draw(&ship), before);
}

TEST_F(SeenShips, AreDrawnAsWellAsTheyAreSeen) {
    Ship& ship = Add("Kestrel");
    int meshes = 0;
    // Calls with code 0 are counted as meshes. The counter is reset by each draw below.
    const DrawCallback count = [&](N5tNode&, int code, int) {
        meshes += code == 0;
        return 0;
    };
    // Puts the eye at the given distance from the ship. The projection has to be set first, since
    // the choice of detail depends on the angle of view and not on distance alone.
    const auto draw = [&](double distance, double fieldOfView) {
        meshes = 0;
        N5mMatrix projection;
        DevSetTransform(TransformProjection,
                        N5mMatrix::PerspectiveFov(projection, fieldOfView, 4. / 3, 1, 50000), 1);
        DevSetTransform(TransformView, {});
        ship.RenderAt(ship.GetPosition() + TVector<double>{0, 0, distance}, DrawWithCallback | DrawUnculled,
                      &count);
        return meshes;
    };
    EXPECT_GT(draw(400, 1), 10);
    // From afar one mesh stands for the ship. Narrowing the angle from 1 to 0.1 enlarges it about
    // eleven times, as if 600 were 55, so the many meshes return.
    EXPECT_EQ(draw(600, 1), 1);
    EXPECT_GT(draw(600, 0.1), 10) << "through a lens";
    // A damaged node also brings the many meshes back at 600, where an intact ship makes do with
    // one.
    ship.GetParts().damage.SetFraction(0, 1);
    EXPECT_GT(draw(600, 1), 10) << "without a wing";
    EXPECT_EQ(draw(20000, 1), 0);
}

// The model says what: of this wing its tip.
TEST_F(SeenShips, LoseWhatBreaksOff) {
    ModelWriter model(ModelWriter::Text);
    // Each box sits in a group of its own with the same centre, so a piece can be told by its
    // place.
    const auto addBox = [&](const char* group, float x) {
        model.Open("GROP", group, N5mVector{x, 0, 0}, 2.0f, N5mMatrix());
        AddSampleBox(model, {"Default", {}}, {x, 0, 0});
        model.Close();
    };
    model.Open("MDLS", "ship", N5mVector(), 10.0f, 0);
    addBox("hull", -3);
    // The wing is centred at 1.5 and holds two boxes, at 0 and 3. Only the one at 3 is to come
    // off.
    model.Open("GROP", "wing", N5mVector{1.5f, 0, 0}, 4.0f, N5mMatrix());
    addBox("stump", 0);
    addBox("oblomki_part", 3);
    // Closes the wing and then the model; addBox has closed its own groups.
    model.Close().Close();
    EXPECT_TRUE(WriteWholeFile("Boxes.n5t", model.Finish()));
    EXPECT_TRUE(WriteWholeFile("Boxes.ini",
                               "[Ship]\nModel=Boxes.n5t\n[Damage]\nHull=100\nCompositeFire=0\n"
                               "Node0PositionX=3\nNode0PositionY=0\nNode0PositionZ=0\nNode0Radius=2\n"
                               "Node0Model=wing\nNode0EnergyArmour=10\nNode0Armour=10\nNode0Effect=part\n"));
    // Puts the ship back in one pose, as time and physics may have moved it between two pictures.
    const auto see = [&](Ship& ship) {
        ship.SetPosition({0, 0, -85});
        ship.SetOrientation({});
        return Draw(&ship);
    };
    type = std::make_unique<dmShipInfo>();
    type->Model = "Boxes.ini";
    record = std::make_unique<dmShip>();
    record->typeRecord = type.get();
    Ship& ship = Revive();
    Wait(0.05f);
    const Picture whole = see(ship);
    // Equals Node0Armour=10 in the settings, so the node is lost exactly at its limit.
    ship.SetNodeArmourDamage(0, 10);
    const ShipExplosion* const explosion = game->FindTask<ShipExplosion>();
    ASSERT_TRUE(explosion);
    EXPECT_EQ(explosion->GetPartCount(), 1);
    // The piece must start at the outer box, 3 from the middle, and not at the wing's centre of
    // 1.5. The offset can be compared directly because the ship isn't turned.
    const TVector<double> piece = game->FindTask<ShipPart>()->GetPosition() - ship.GetPosition();
    EXPECT_LT((piece - TVector<double>{3, 0, 0}).Length(), 0.1);
    Wait(40);
    const Picture broken = see(ship);
    EXPECT_NE(broken, whole);
    Sheet sheet(3);
    sheet.Add(whole);
    sheet.Add(broken);

    // Writes the loss into the record while the ship still exists; Revive reads it from there.
    ship.SaveToDescription();
    game->RemoveTask(&ship);
    Ship& again = Revive();
    Wait(0.05f);
    EXPECT_FALSE(game->FindTask<ShipPart>()) << "it was lost long ago";
    // A ship loaded as broken must look just like the one that broke, without shedding the piece
    // again.
    EXPECT_EQ(see(again), broken);
    again.Repair();
    EXPECT_EQ(see(again), whole);
    sheet.Add(see(again));
    sheet.Save("broken.png"); // to be looked at
    game->RemoveTask(&again);
}

// All of a type share one model: what one of them looks like now, the others must not. The worse damage is
// seen, also where both levels say what they take the place of.
TEST_F(SeenShips, TakeTheirTexturesBackHoweverBadlyTheyWereBurnt) {
    ModelWriter model(ModelWriter::Text);
    model.Open("MDLS", "ship", N5mVector(), 10.0f, 0);
    model.Open("GROP", "hull", N5mVector(), 2.0f, N5mMatrix());
    AddSampleBox(model, {"Default", {"paint.tga"}}, {});
    model.Close().Close();
    EXPECT_TRUE(WriteWholeFile("Painted.n5t", model.Finish()));
    for (const auto& [name, colour] : {std::pair{"paint.tga", "W"}, {"sooty.tga", "G"}, {"burnt.tga", "R"}})
        EXPECT_TRUE(WriteWholeFile(name, TgaFile(2, 1, 1, 32, 0, "", Pixels(colour, 32))));
    // The levels are fractions of the armour of 10. Damage 4 gives 0.4 and passes only the first,
    // so sooty is worn; 8 gives 0.8 and passes both, and burnt must win.
    const std::string all = "[Ship]\nModel=Painted.n5t\n[Damage]\nHull=100\nCompositeFire=0\n"
                            "Node0PositionX=0\nNode0PositionY=0\nNode0PositionZ=0\nNode0Radius=2\n"
                            "Node0Model=hull\nNode0EnergyArmour=0\nNode0Armour=10\n"
                            "Node0Damage0=0.3\nNode0Damage0Effect=diffuse\n"
                            "Node0Damage0Effectdiffuse=sooty.tga\n"
                            "Node0Damage1=0.6\nNode0Damage1Effect=diffuse\n"
                            "Node0Damage1Effectdiffuse=burnt.tga\n";
    EXPECT_TRUE(WriteWholeFile("All.ini", all));
    // Both levels name the original paint as what they replace. At damage 8 the second must still
    // take effect, although the first one applies too.
    EXPECT_TRUE(WriteWholeFile("Named.ini", all + "Node0Damage0EffectdiffuseFrom=paint.tga\n"
                                                  "Node0Damage1EffectdiffuseFrom=paint.tga\n"));
    for (const char* file : {"All.ini", "Named.ini"}) {
        SCOPED_TRACE(file);
        Ship& ship = AddFrom(file);
        Wait(0.05f);
        const auto see = [&](float damage) {
            ship.SetNodeArmourDamage(0, damage);
            ship.SetPosition({0, 0, -85});
            return Draw(&ship);
        };
        // The three pictures are taken in this order, so damage rises step by step. The checks
        // below then bring it down again through 4 to 0.
        const Picture whole = see(0), sooty = see(4), burnt = see(8);
        EXPECT_NE(sooty, whole);
        EXPECT_NE(burnt, sooty);
        EXPECT_EQ(see(4), sooty);
        EXPECT_EQ(see(0), whole);
        game->RemoveTask(&ship);
    }
}

// What a nozzle stands on may move.
TEST_F(SeenShips, CarryTheirFlamesWithThem) {
    ModelWriter model(ModelWriter::Text);
    model.Open("MDLS", "ship", N5mVector(), 20.0f, 0);
    // The pod, and the nozzle at the same spot, lie at x = 12. Closing the gear turns the pod by
    // 180 degrees, which has to carry the flame to the other side of the picture.
    model.Open("GROP", "pod", N5mVector{12, 0, 0}, 2.0f, N5mMatrix());
    AddSampleBox(model, {"Default", {}}, {12, 0, 0});
    model.Close().Close();
    EXPECT_TRUE(WriteWholeFile("Pods.n5t", model.Finish()));
    EXPECT_TRUE(WriteWholeFile("Pods.ini", "[Ship]\nModel=Pods.n5t\n"
                                           "Shassi1Name=pod\nShassi1Move=Rotate\nShassi1Close=180\n"
                                           "[PhotonFire]\nFire1OffsetX=12\nFire1OffsetY=0\nFire1OffsetZ=0\n"
                                           "Fire1DirectionX=0\nFire1DirectionY=1\nFire1DirectionZ=0\n"
                                           "Fire1Radius=1\nFire1MaxLength=8\nFire1Group=pod\n"));
    Ship& ship = AddFrom("Pods.ini");
    ship.SetOrientation({});
    // Draws the ship without and with thrust at the same gear position, so the pixels that differ
    // belong to the flame. Those on the right count 1 and those on the left -1: 150 right and 20
    // left give 130.
    const auto findSide = [&](float gear) { // of the picture, on which the flame is
        ship.SetGearPosition(gear);
        Picture pictures[2];
        for (const float thrust : {0.0f, 1.0f}) {
            ship.SetPhotonThrust(thrust);
            // Multiplying by 0 cuts the thrust at once, and by 1 leaves it as it was set.
            ship.photonThrust *= thrust;
            Step(0.05f);
            pictures[thrust > 0] = Draw(&ship);
        }
        int side = 0;
        for (UINT y = 0; y < Height; ++y)
            for (UINT x = 0; x < Width; ++x)
                if (pictures[0].At(x, y) != pictures[1].At(x, y))
                    side += x < Width / 2 ? -1 : 1;
        return side;
    };
    EXPECT_GT(findSide(0), 100);
    EXPECT_LT(findSide(1), -100);
    game->RemoveTask(&ship);
}

// Nothing of it hangs on beside the ship, also when chance would throw it into the hull.
TEST_F(SeenShips, LoseTheirOwnPartsForGood) {
    const auto countMeshes = [](Ship& ship) {
        int meshes = 0;
        const DrawCallback count = [&](N5tNode&, int code, int) {
            meshes += code == 0;
            return 0;
        };
        ship.RenderAt(ship.GetPosition() + TVector<double>{0, 0, 100}, DrawWithCallback | DrawUnculled,
                      &count);
        return meshes;
    };
    // The node is the index in the ship's damage settings, and the part is the name in its model.
    // The turret tower is expected to come off in two pieces.
    const struct {
        const char *ship, *part;
        int node, pieces;
    } cases[] = {{"Kestrel", "left wing", 2, 1},  {"Kestrel", "right wing", 3, 1},
                 {"Scorpion", "left wing", 2, 1}, {"Goshawk", "left wing", 2, 1},
                 {"Pelican", "left wing", 2, 1},  {"Pelican", "turret tower", 6, 2}};
    for (const auto& [name, part, node, pieces] : cases)
        for (int chance = 0; chance < 8; ++chance) {
            SCOPED_TRACE(name + std::string(", ") + part);
            Ship& ship = Add(name);
            Wait(0.05f);
            const int whole = countMeshes(ship);
            ship.SetNodeArmourDamage(node, 200);
            EXPECT_LE(countMeshes(ship), whole - 2);
            const ShipExplosion* const explosion = game->FindTask<ShipExplosion>();
            ASSERT_TRUE(explosion);
            EXPECT_EQ(explosion->GetPartCount(), pieces);
            const ShipPart* const piece = game->FindTask<ShipPart>();
            // Measured against the model's own part, so that a mere splinter doesn't pass for the
            // wing.
            const float size = ship.GetModelNode()->FindByName(part)->radius;
            EXPECT_GT(piece->GetRadius(), 0.5f * size);
            const auto away = [&] { return (piece->GetPosition() - ship.GetPosition()).Length(); };
            const double before = away();
            Wait(5);
            // The distance must grow by more than 5 units in 5 seconds, so a piece caught on the
            // hull fails.
            EXPECT_GT(away(), before + 5);
            game->RemoveTask(&ship);
            // Lets the pieces disappear, or FindTask could return one of them in the next round.
            Wait(26);
        }
}

TEST_F(SeenShips, HaveNoOutlineWhereTheyHaveLostAWing) {
    Ship& ship = Add("Kestrel");
    Wait(0.05f);
    // Counts bright pixels of the transparent pass alone, drawn without the hull.
    const auto measureOutline = [&] {
        BeginPicture(0, 0);
        ship.RenderTransparentAt({}, 0);
        const Picture picture = EndPicture();
        return std::ranges::count_if(picture.pixels, [](std::uint32_t pixel) { return (pixel & 255) > 100; });
    };
    const auto whole = measureOutline();
    ship.SetNodeArmourDamage(2, 200);
    // At least a twentieth has to go: of 2000 pixels fewer than 1900 may remain.
    EXPECT_LT(measureOutline(), 95 * whole / 100);
    game->RemoveTask(&ship);
    Wait(31);
}

TEST_F(SeenShips, AreNotHitWhereTheyHaveLostAWing) {
    Ship& ship = Add("Kestrel");
    Wait(0.05f);
    ship.SetOrientation({});
    const auto isHitAt = [&](const TVector<double>& place) {
        const TVector<double> middle = ship.GetPosition() + place, up{0, 20, 0};
        RayHit hit;
        return ship.TestSegment(middle + up, middle - up, hit, AllCollisionKinds);
    };
    const TVector<double> left{-6, 0, -5}, right{6, 0, -5};
    EXPECT_TRUE(isHitAt(left) && isHitAt(right));
    ship.SetNodeArmourDamage(2, 200);
    EXPECT_FALSE(isHitAt(left));
    // The loss of one wing must leave the other solid.
    EXPECT_TRUE(isHitAt(right));
    ship.Repair();
    EXPECT_TRUE(isHitAt(left));
    game->RemoveTask(&ship);
    Wait(31);
}

TEST_F(SeenShips, TurnTheirCannonsWhereTheyAim) {
    Ship& ship = Add("Pelican");
    ship.SetPosition({});
    ship.SetOrientation({});
    Wait(0.05f);
    Ship::Cannon* const cannon = ship.GetCannon(0);
    ASSERT_TRUE(cannon);
    EXPECT_FALSE(ship.GetCannon(1));
    const N5mVector target{-40, 35, -60};
    // Steers step by step: the direction to the target is taken into the cannon's frame, and its
    // sideways and upward parts drive the turns. Each step is small, so many are needed to settle.
    for (int i = 0; i < 300; ++i) {
        N5mVector way = target - cannon->GetAimPoint();
        NormalizeFloatVector(way, way).TransformDirection(way, cannon->GetAimMatrix());
        // With the target behind, x can be near 0 and the tower would hardly move. A constant 1
        // keeps it turning until the target is in front.
        cannon->TurnTower(0.1f * (way.z > 0 ? way.x : 1));
        cannon->TurnBarrel(-0.1f * way.y);
    }
    N5tNode* const barrel = ship.GetModelNode()->FindByName("turret barrel");
    // The angles are in the model's nodes only between Pose and Unpose, so the barrel's place is
    // computed there and kept as a copy.
    ship.GetParts().look.Pose();
    const N5mMatrix place = ComputeNodeWorldTransform(barrel);
    ship.GetParts().look.Unpose();
    N5mVector wanted;
    NormalizeFloatVector(wanted, target - place.t);
    // Both are unit vectors, so 0.02 allows an error of about one degree.
    EXPECT_LT((place.z - wanted).Length(), 0.02f);
    EXPECT_LT((cannon->GetAimPoint() - place.t).Length(), 0.01f);
    // A turn far too large must stop at the limit of 0.
    cannon->TurnBarrel(10);
    EXPECT_EQ(cannon->GetBarrelAngle(), 0) << "not into the ship";
}

TEST_F(SeenShips, ShowWhatHappensToThem) {
    const struct {
        const char* name;
        const char* what;
        std::function<void(Ship&)> happens;
    } cases[] = {
        {"Kestrel", "shield",
         [](Ship& ship) {
             ship.GetParts().glow.ShowShieldHit({0, 1, 3});
         }},
        {"Kestrel", "air", [](Ship& ship) { ship.SetAtmoFire(1); }},
        {"Kestrel", "hull fire", [](Ship& ship) { ship.GetParts().hullFire.fake = 1; }},
        {"Kestrel", "disguise", [](Ship& ship) { ship.GetShipRecord()->Disguise = 1; }},
        {"Kestrel", "lost wing", [](Ship& ship) { ship.SetNodeArmourDamage(2, 61); }},
        {"Pelican", "smoke", [](Ship& ship) { ship.SetNodeArmourDamage(4, 50); }},
        {"Pelican", "fire", [](Ship& ship) { ship.SetNodeArmourDamage(5, 140); }},
        {"Mule", "burning bridge", [](Ship& ship) { ship.SetNodeArmourDamage(0, 240); }},
    };
    Sheet sheet(4);
    for (const auto& [name, what, happens] : cases) {
        SCOPED_TRACE(what);
        Ship& ship = Add(name);
        // The distance depends on the size: a radius of 10 gives z = -78, and 20 gives -56.
        ship.SetPosition({0, 0, ship.GetRadius() * 2.2 - 100});
        Wait(0.05f);
        const Picture before = Draw(&ship);
        happens(ship);
        // A shield hit is looked at after 0.2 seconds, the others after 3.5. The conversion to a
        // string makes this compare text and not two addresses.
        Wait(what == std::string("shield") ? 0.2f : 3.5f);
        // Back to the first place, so that a difference comes from the damage and not from
        // drifting.
        ship.SetPosition({0, 0, ship.GetRadius() * 2.2 - 100});
        const Picture after = Draw(&ship);
        EXPECT_NE(after, before);
        sheet.Add(after);
        game->RemoveTask(&ship);
        // Waits as long as pieces remain, and then 10 seconds more, so that leftovers don't show
        // in the next ship's first picture.
        while (game->FindTask<ShipPart>())
            Wait(10);
        Wait(10);
    }
    sheet.Save("damage.png"); // to be looked at
}

TEST_F(SeenShips, WearWhatTheirRecordSays) {
    Ship& ship = Add("Kestrel");
    ship.SetPosition({0, 0, -75});
    ship.SetOrientation(N5mQuaternion::FromAngles(-1.2f, 0, 0)); // seen from above
    Wait(0.05f);
    ship.SetPosition({0, 0, -75});
    const Picture bare = Draw(&ship), sky = Draw(nullptr);
    // Turns the ship a quarter to one side and tilts it slightly, then restores its orientation
    // for the pictures that follow.
    const auto lookAcross = [&](float side) { // flat over a wing
        const N5mQuaternion before = ship.GetOrientation();
        ship.SetOrientation(N5mQuaternion::FromAngles(0, side * 1.57f, 0)
                                .MultiplyInPlace(N5mQuaternion::FromAngles(-0.12f, 0, 0)));
        const Picture seen = Draw(&ship);
        ship.SetOrientation(before);
        return seen;
    };
    const Picture bareSides[] = {lookAcross(-1), lookAcross(1)};
    // Adds one emblem made of the given files to the record and has the ship put its emblems on
    // again. Earlier emblems stay, so the second picture shows the guard and the number together.
    const auto put = [&](dmShipInfo::EmblemGroup group, std::initializer_list<const char*> files) {
        dmShipEmblem& emblem = record->Emblems[record->Emblems.Add({})];
        for (const char* file : files) {
            auto picture = std::make_shared<dmShipInfo::Emblem>();
            picture->File = file;
            picture->group = group;
            emblem.emblems.Add(picture);
        }
        ship.GetParts().emblems.PutOn();
        return Draw(&ship);
    };
    const Picture guard = put(dmShipInfo::Ensigns, {"Resources/Emblems/guard.tga"}),
                  numbered = put(dmShipInfo::Numbers,
                                 {"Resources/Emblems/seven.tga", "Resources/Emblems/seven.tga"});
    numbered.SavePng("emblems.png"); // to be looked at
    EXPECT_NE(guard, bare);
    EXPECT_NE(numbered, guard);
    UpdateAllShipEmblems();
    // Renewing the emblems of every ship must change nothing here.
    EXPECT_EQ(Draw(&ship), numbered);
    for (const int side : {0, 1}) {
        const Picture worn = lookAcross(side ? 1.0f : -1.0f);
        int holes = 0;
        // A hole is a pixel that shows sky now but showed the ship before the emblems. Both arrays
        // use index 0 for side -1, so like is compared with like.
        for (std::size_t i = 0; i < sky.pixels.size(); ++i)
            holes += worn.pixels[i] == sky.pixels[i] && bareSides[side].pixels[i] != sky.pixels[i];
        EXPECT_EQ(holes, 0) << "the sky shines through";
    }
    game->RemoveTask(&ship);
}

TEST_F(SeenShips, DropADisguiseAtOnceThatHasNotClosed) {
    Ship& ship = Add("Kestrel");
    const ShipGlow& glow = ship.GetParts().glow;
    Wait(0.05f);
    // Draws the glow by itself, so the pictures tell of the disguise and not of the ship.
    const auto wear = [&](int on, float seconds) {
        ship.GetShipRecord()->Disguise = on;
        Wait(seconds);
        BeginPicture();
        ship.GetParts().glow.Render();
        return EndPicture();
    };
    const Picture bare = wear(0, 0.05f);
    EXPECT_NE(wear(1, 2), bare);
    // After 2 seconds the disguise is visible but not closed, and one step must be enough to
    // remove it. Once closed, after 4.5 seconds, it is still there a second after being switched
    // off.
    EXPECT_EQ(wear(0, 0.05f), bare);
    wear(1, 4.5f);
    EXPECT_TRUE(glow.HidesShip());
    EXPECT_NE(wear(0, 1), bare) << "this one opens slowly";
}

// Its smoke drifts on.
TEST_F(SeenShips, BurnOut) {
    HullFire& fire = Add("Kestrel").GetParts().hullFire;
    const auto draw = [&] {
        BeginPicture();
        fire.Render();
        return EndPicture();
    };
    const Picture empty = draw();
    fire.Ignite();
    Wait(6);
    fire.PutOut();
    Wait(1);
    // One second after being put out the smoke must still be seen; 5 seconds later the picture
    // must equal the empty one.
    EXPECT_NE(draw(), empty);
    Wait(5);
    EXPECT_EQ(draw(), empty);
}
