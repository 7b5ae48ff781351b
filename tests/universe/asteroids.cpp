/*
 * Checks the asteroid field by asking it for an asteroid and then aiming at what it gave: rays,
 * spheres, cameras, ships and boxes are placed by the centre and radius that FindNearest returned.
 * Some tests use a field alone, made from a settings file, a section name and a test of places;
 * others go through the game's collidables, physics and network messages. Where an asteroid stands
 * follows from the settings and not from earlier questions, so two fields with the same settings
 * can be compared.
 */
#include "tests/universe/system_stage.h"

#include "app/net/net_manager.h"
#include "tests/objects/bodies.h"
#include "universe/asteroid_place.h"

#include <cmath>
#include <fstream>

class Asteroids : public SystemStage {
protected:
    // Admits asteroids at every place, so that the settings alone decide where they stand.
    static bool Everywhere(const TVector<double>&, double) { return true; }
    static constexpr char Path[] = "Universe\\Alba\\Shards\\asteroid.cfg";

    // Writes a settings file with a name of its own and returns its path. The given lines come
    // after BASE in the same section.
    std::string Write(const std::string& settings,
                      const std::string& model = "Models\\Asteroids\\Asteroids.n5t") {
        const std::string path = (start / ("asteroids" + std::to_string(++written) + ".cfg")).string();
        std::ofstream(path) << "[ASTEROIDSFIELD]\nBASE=" << model << "\n" << settings;
        return path;
    }
    // Static because each test has a new fixture object: a count that began again would give a
    // later test the name of a file that has been read already.
    static inline int written = 0; // a file is read only once
};

TEST_F(Asteroids, StayWhereTheyAre) {
    CGAsteroids field(Path, "ASTEROIDSFIELD", Everywhere), other(Path, "ASTEROIDSFIELD", Everywhere);
    CGAsteroids::Asteroid first, again;
    const TVector<double> place{-45000, 3000, 71000};
    ASSERT_TRUE(field.FindNearest(place, first));
    // Enough distant questions to push the first cell out of memory, so that the next answer has
    // to be worked out again.
    for (int i = 0; i < 400; ++i) // far away from there
        field.FindNearest({i * 40000.0, 1e6, -2e6}, again);
    ASSERT_TRUE(field.FindNearest(place, again));
    EXPECT_EQ(first.centre, again.centre);
    // This field has never been asked anything else, so its answer can't depend on the order of
    // questions.
    ASSERT_TRUE(other.FindNearest(place, again));
    EXPECT_EQ(first.centre, again.centre) << "on every machine";

    // It is hit where it is, and gone for good once it is removed.
    const TVector<double> from = first.centre + TVector<double>{first.radius * 3, 0, 0};
    // The ray comes from three radii away along x. It therefore meets the side whose normal points
    // towards positive x, at a point inside the sphere that the radius describes.
    CGAsteroids::Hit hit;
    ASSERT_TRUE(field.TraceSegment(from, first.centre, 5, hit));
    EXPECT_EQ(hit.asteroid.index, first.index);
    EXPECT_LT((hit.point - first.centre).Length(), first.radius);
    EXPECT_GT(hit.normal.x, 0);
    field.RemoveAsteroid(first);
    // The cell is forgotten and made again; the removal has to outlast that.
    for (int i = 0; i < 400; ++i)
        field.FindNearest({i * 40000.0, 1e6, -2e6}, again);
    ASSERT_TRUE(field.FindNearest(place, again));
    EXPECT_FALSE(again.centre == first.centre);
}

// Cells are forgotten when there are too many, but not those that are just being drawn.
TEST_F(Asteroids, AreDrawnOnALongWay) {
    CGAsteroids field(Path, "ASTEROIDSFIELD", Everywhere);
    CGAsteroids::View view;
    view.toEye = LookTo({0, 0, 1});
    view.projection = Lens(1, 200000);
    DevBeginScene();
    // One scene holds all thousand views, each 40000 further on, so cells pile up while the scene
    // is still open. Nothing is compared: the test is that drawing gets through.
    for (int i = 0; i < 1000; ++i) {
        view.camera = {i * 40000.0, 0, 0};
        field.Render(view, 0, CGAsteroids::Solid);
    }
    DevEndScene();
}

TEST_F(Asteroids, AreMetFromAfar) {
    CGAsteroids field(Path, "ASTEROIDSFIELD", Everywhere);
    CGAsteroids::Asteroid target, touched;
    // The direction below has length 1, as 0.36 + 0.2304 + 0.4096 = 1, so the start lies 35000
    // from the target's centre.
    ASSERT_TRUE(field.FindNearest({200000, 0, 0}, target));
    // Through several cells, in a direction along no axis; whatever stands before it is met first.
    const TVector<double> way{0.6, -0.48, 0.64}, start = target.centre - way * 35000;
    CGAsteroids::Hit hit;
    ASSERT_TRUE(field.TraceSegment(start, target.centre, 0, hit));
    TVector<double> ball;
    ASSERT_TRUE(field.SweepSphere(start, target.centre, 20, touched, ball));
    // The sweep takes an asteroid as a ball: at contact the centres are the sum of both radii
    // apart, 120 for a radius of 100. The one touched needn't be the target.
    EXPECT_NEAR((ball - touched.centre).Length(), touched.radius + 20, 0.01);
    // A ball around the body is met no later than the body itself, so the sweep may not end
    // noticeably behind the place where the ray struck.
    EXPECT_LE((ball - start).Length(), (hit.point - start).Length() + 20);
}

TEST_F(Asteroids, LeaveRoomForOthers) {
    const dmAsteroid& shards = static_cast<const dmAsteroid&>(*game->world->FindLocation("Shards"));
    ASSERT_GT(shards.emptySpheres.Count(), 0u);
    const dmAsteroid::Sphere& sphere = shards.emptySpheres[0];
    TarnAsteroid place(*game, const_cast<dmAsteroid&>(shards));
    // From the middle of an empty sphere the nearest surface must be about a radius away, or
    // something reaches into it. One per cent is left for inexactness.
    EXPECT_GT(place.SurfaceDistance(sphere.Position, nullptr), sphere.Radius * 0.99);

    // Without its settings file a field is empty, and questions to it are answered with false.
    CGAsteroids none("missing.cfg", "ASTEROIDSFIELD", Everywhere);
    CGAsteroids::Asteroid nearest;
    CGAsteroids::Hit hit;
    EXPECT_FALSE(none.FindNearest({}, nearest));
    EXPECT_FALSE(none.TraceSegment({}, {1e6, 0, 0}, 0, hit));
}

// Types may stand at the top of their file, without a root.
TEST_F(Asteroids, NeedNoRootInTheirModels) {
    // A flat square, given as four corners and six indices, which serves as the body for
    // collisions.
    const std::string box = "4 6  -90 -90 0  90 -90 0  90 90 0  -90 90 0  0 1 2  0 2 3";
    const std::string model = (start / "rootless.n5t").string();
    std::ofstream(model) << "{ N5FT\n{ OBJI Rock 0 0 0 130 DEFAULT 0 0 19 4 6 4\n"
                            "-90 -90 0 0 0 1 0 0  90 -90 0 0 0 1 1 0  90 90 0 0 0 1 1 1  -90 90 0 0 0 1 0 1\n"
                            "0 1 2 0 2 3 }\n{ DUMY rock 0 0 0 130 "
                         << box << " } }\n";
    const CGAsteroids field(Write("FLD_FAR=10000\n", model), "ASTEROIDSFIELD", Everywhere);
    CGAsteroids::Asteroid nearest;
    EXPECT_TRUE(field.FindNearest({40000, 0, 0}, nearest));
    // The corners are only about 127.3 from the middle (90 times the root of 2), so 130 shows that
    // the radius is the one written in the model.
    EXPECT_NEAR(nearest.radius, 130, 0.1);
}

// Objects and pilots know those that the settings place by their numbers.
TEST_F(Asteroids, KeepTheirNumbersWhenOthersAreGone) {
    const std::string common = "FLD_FAR=10000\nMAXIMUM_ASTEROIDS_IN_VOLUME=80\n";
    const TVector<double> place{40000, 0, 0};
    CGAsteroids::Asteroid usual, special, nearest;
    // A field without special asteroids shows what stands near the place by itself. Both fields
    // share the common settings, or their asteroids couldn't be compared.
    ASSERT_TRUE(CGAsteroids(Write(common), "ASTEROIDSFIELD", Everywhere).FindNearest(place, usual));
    const auto words = [](const TVector<double>& at) {
        return std::to_string(at.x) + " " + std::to_string(at.y) + " " + std::to_string(at.z) + " 100 ";
    };
    // The first special is put exactly where the usual one stood. The second and third have no
    // type that exists, yet they keep their numbers: the count is 4, and the last is still found
    // under 3.
    CGAsteroids field(Write(common +
                            "BASEFX=Models\\Asteroids\\Asteroids.n5t\nSPECIAL0=" + words(usual.centre) +
                            "rock9\nSPECIAL1=" + words({0, 0, 0}) + "NULL\nSPECIAL2=" + words({0, 0, 0}) +
                            "Typo\nSPECIAL3=" + words({0, 5000, 0}) + "Rock2\n"),
                      "ASTEROIDSFIELD", Everywhere);
    ASSERT_TRUE(field.GetSpecial(0, special));
    field.RemoveAsteroid(special);
    EXPECT_FALSE(field.GetSpecial(0, special));
    EXPECT_FALSE(field.GetSpecial(1, special)) << "nothing to stand on";
    EXPECT_EQ(field.GetSpecialCount(), 4);
    ASSERT_TRUE(field.GetSpecial(3, special));
    EXPECT_EQ(special.centre.y, 5000);
    ASSERT_TRUE(field.FindNearest(place, nearest));
    // The usual asteroid had to make room for the special one and doesn't come back when that is
    // removed.
    EXPECT_FALSE(nearest.centre == usual.centre) << "another one has taken the place of the one that is gone";
}

TEST_F(Asteroids, BearSillySettings) {
    for (const char* settings : {"FLD_FAR=1", "FLD_FAR=0", "FLD_FAR=-3", "FLD_FAR=nan", "FLD_FAR=1e300",
                                 "MAXIMUM_ASTEROIDS_IN_VOLUME=1e9\nMAXIMUM_PASSES_FOR_VOLUME=1e9",
                                 "MAX_R_SPEED=0\nMIN_R_SPEED=0.01"}) {
        SCOPED_TRACE(settings);
        CGAsteroids field(Write(settings), "ASTEROIDSFIELD", Everywhere);
        CGAsteroids::Asteroid nearest;
        CGAsteroids::Hit hit;
        TVector<double> centre;
        // The result isn't looked at: over a way of nearly 1e8 it is enough that the sweep comes
        // back.
        field.SweepSphere({20000, 0, 0}, {1e8, 3000, 400}, 20, nearest, centre);
        // Some of these settings may leave no asteroid within reach, which is allowed. If there is
        // one, a ray from two radii above it to its centre must strike it even at time 1000, so
        // its turning has to give usable numbers although the greatest speed is below the least.
        if (field.FindNearest({20000, 0, 0}, nearest, 100)) {
            EXPECT_TRUE(field.TraceAsteroid(nearest,
                                            nearest.centre + TVector<double>{0, nearest.radius * 2, 0},
                                            nearest.centre, 1000, hit));
        }
    }
}

TEST_F(Asteroids, HideNothingWhileTheyFade) {
    const CGAsteroids field(Path, "ASTEROIDSFIELD", Everywhere);
    CGAsteroids::View view;
    view.toEye = LookTo({0, 0, 1});
    view.projection = Lens(1, 200000);
    CGAsteroids::Asteroid rock;
    CGAsteroids::Hit hit;
    // Looks for an asteroid with a radius of at least 100 that nothing hides from a camera 9500
    // before it. When the ray strikes another one first, the radius is set to 0 and the search
    // goes on. The loop ends before the camera moves again, so the view still belongs to the
    // asteroid found.
    for (int i = 0; i < 50 && hit.asteroid.radius < 100; ++i) {
        ASSERT_TRUE(field.FindNearest({i * 10000.0, 0, 60000}, rock));
        view.camera = rock.centre - TVector<double>{0, 0, 9500};
        field.TraceSegment(view.camera, rock.centre, 0, hit);
        if (hit.asteroid.centre != rock.centre)
            hit.asteroid.radius = 0;
    }
    ASSERT_GE(hit.asteroid.radius, 100);
    // The white ground is cleared only once, so the second drawing lies over what the first has
    // left.
    DevClear(ClearTarget, DevMakeColor(255, 255, 255, 255));
    const auto draw = [&](CGAsteroids::Part part) {
        DevBeginScene();
        field.Render(view, 0, part);
        DevEndScene();
        return Read().At(512, 384) & 0xFF;
    };
    // At this distance the solid pass must leave the pixel white. The faint pass then darkens it,
    // but more than half of the white still shows through.
    EXPECT_EQ(draw(CGAsteroids::Solid), 0xFFu) << "room for what stands behind it";
    const DWORD through = draw(CGAsteroids::Faint);
    EXPECT_GT(through, 0x80u);
    EXPECT_LT(through, 0xFFu);
}

// The game's own rocks have a picture of the whole body's normals, those with tangents one of their
// surface's.
TEST_F(Asteroids, AreBrightWhereTheSunShines) {
    const auto paint = [&](const char* name, const std::string& pixel) { // one that is only this colour
        // The braces make a string of 18 characters, zeros included; a plain literal would end at
        // its first zero.
        const std::string header{0, 0, 2, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 0, 1, 0, 24, 0};
        std::ofstream(start / name, std::ios::binary) << header + pixel;
    };
    paint("even.tga", "\xFF\x80\x80");
    paint("grey.tga", "\xA0\xA0\xA0");
    // Follows the position of each corner: normal (1, 0, 0), texture place (0, 0), tangent (0, 1,
    // 0) and binormal (0, 0, 1). The wall thus lies across the x axis and faces along it, which is
    // why it is looked at from that side.
    const std::string model = (start / "wall.n5t").string(), back = " 1 0 0 0 0 0 1 0 0 0 1 ";
    std::ofstream(model) << "{ N5FT\n{ OBJI Wall 0 0 0 130 ASTEROID 128 3 even.tga grey.tga grey.tga 5 "
                            "0 0 FLOAT3 DEFAULT POSITION 0 0 12 FLOAT3 DEFAULT NORMAL 0 "
                            "0 24 FLOAT2 DEFAULT TEXCOORD 0 0 32 FLOAT3 DEFAULT TANGENT 0 "
                            "0 44 FLOAT3 DEFAULT BINORMAL 0 4 6 4 0 -90 -90"
                         << back << "0 90 -90" << back << "0 90 90" << back << "0 -90 90" << back
                         << "0 1 2 0 2 3 }\n{ DUMY Wall 0 0 0 130 4 6 "
                            "0 -90 -90  0 90 -90  0 90 90  0 -90 90  0 1 2  0 2 3 } }\n";
    const std::string rocks = "Models\\Asteroids\\Asteroids.n5t";
    const struct {
        std::string file, type;
        N5mVector side;
    } sights[] = {{model, "Wall", {1, 0, 0}},
                  {rocks, "Rock2", {1, 0, 0}},
                  {rocks, "Rock2", {-1, 0, 0}},
                  {rocks, "Rock2", {0, 0, 1}},
                  {rocks, "Rock3", {0, 0, -1}}};
    for (const auto& [file, type, side] : sights) {
        const CGAsteroids field(
            Write("FLD_FAR=10000\nBASEFX=" + file + "\nSPECIAL0=0 0 0 100 " + type + "\n"), "ASTEROIDSFIELD",
            Everywhere);
        CGAsteroids::View view;
        view.projection = Lens(1, 200000, 20);
        // The asteroid stands at the origin, and the camera looks back at it from 900 away on the
        // side in question.
        view.camera = Widen(side * 900);
        view.toEye = LookTo(-side);
        const auto draw = [&](const N5mVector& towardsSun) {
            view.towardsSun = towardsSun;
            DevClear(ClearTarget | ClearDepth, 0);
            DevBeginScene();
            field.Render(view, 0, CGAsteroids::Solid);
            DevEndScene();
            // Both drawings of a sight share one name, as the number changes only with a new
            // settings file. The one lit from behind comes first, so the bright one is what
            // remains to be looked at.
            const Picture picture = Save("rock " + std::to_string(written) + ".png");
            // The mean of 100 pixels, 8 apart, from 472 to 544 across and 344 to 416 down, so that
            // a single dark or bright spot of the surface doesn't decide.
            int sum = 0;
            for (int x = 0; x < 10; ++x)
                for (int y = 0; y < 10; ++y)
                    sum += int(picture.At(472 + 8 * x, 344 + 8 * y) & 0xFF);
            return sum / 100;
        };
        EXPECT_LT(draw(-side), 5) << type << " from behind";
        EXPECT_GT(draw(side), 40) << type;
    }
}

// In a session. Whoever stood on one has nothing below him any more.
TEST_F(Asteroids, AreGoneForEverybody) {
    MoveTo("Shards");
    Collidable* ground = nullptr;
    const TVector<double> place{50000, 3000, 7000};
    game->starSystem->SurfaceDistance(place, &ground);
    // The cast to a reference throws if the ground is something other than asteroids, which ends
    // the test here.
    auto& rocks = dynamic_cast<CollidableAsteroid&>(*ground);
    CGAsteroids::Asteroid rock, other;
    ASSERT_TRUE(rocks.field.FindNearest(place, rock));
    // A second field with the same settings stands for the other player's machine: it has the same
    // asteroid under the same cell and index, so its record of the removal fits the session's
    // field.
    CGAsteroids his(Path, "ASTEROIDSFIELD", Everywhere); // who has destroyed it
    his.RemoveAsteroid(rock);
    // Removing an index that the cell doesn't have must leave no record, or it would be sent to
    // others as well.
    his.RemoveAsteroid({false, rock.cell, 1000000}); // there is none
    ASSERT_EQ(his.GetRemoved().size(), 1u);
    const CGAsteroids::Asteroid gone = his.GetRemoved()[0];

    Box lander(*game);
    lander.SetPosition(rock.centre + TVector<double>{0, rock.radius, 0});
    lander.SetCollidable(&rocks);
    TarnNetManager manager(*game);
    // The message for another place comes first, while the asteroid still stands: it must change
    // nothing, and the lander keeps its ground. Only the one that names this location takes both
    // away.
    for (const char* where : {"Magnus", "Shards"}) {
        manager.Add(
            {N5nTask::UserData, LostAsteroids{{{gone.special, gone.cell, gone.index}}, where}.Write()});
        manager.Poll();
        ASSERT_TRUE(rocks.field.FindNearest(rock.centre, other));
        const bool isHere = game->starSystem->GetDescription()->Name == where;
        EXPECT_EQ(other.centre == rock.centre, !isHere);
        EXPECT_EQ(lander.HasCollidable(), !isHere);
    }
}

// Also when it stands in the next cell: pilots turn away from it in time.
TEST_F(Asteroids, AreFoundByThoseWhoFlyLow) {
    CollidableAsteroid rocks(*game, Path, Everywhere);
    CGAsteroids::Asteroid rock;
    TurningGround::Turn turn;
    for (int i = 0; i < 400; ++i) {
        const TVector<double> place{i * 9137.0, 5000, 90300};
        ASSERT_TRUE(rocks.field.FindNearest(place, rock));
        // A turn is demanded only where the surface is nearer than 800: with a radius of 300, up
        // to 1100 from the centre. Elsewhere FindTurn may answer as it likes.
        if ((rock.centre - place).Length() < rock.radius + 800) {
            ASSERT_TRUE(rocks.FindTurn(place, 0, turn));
            EXPECT_EQ(turn.middle, rock.centre);
        }
    }
}

// Whoever comes down on any side of one has his ship's feet turned to it.
TEST_F(Asteroids, AreBelowWhoeverIsBesideThem) {
    MoveTo("Shards");
    Collidable* ground = nullptr;
    const TVector<double> place{50000, 3000, 7000};
    game->starSystem->SurfaceDistance(place, &ground);
    CGAsteroids::Asteroid rock;
    ASSERT_TRUE(dynamic_cast<CollidableAsteroid&>(*ground).field.FindNearest(place, rock));
    for (const TVector<double>& away :
         {TVector<double>{0, 0, 1}, {0, 0, -1}, {1, 0, 0}, {-1, 0, 0}, {0, -1, 0}}) {
        ship->SetPosition(rock.centre + away * (rock.radius + 10));
        // Set by hand, because no frame of the game passes between moving the ship and asking for
        // its up vector.
        ship->altitude = game->starSystem->SurfaceDistance(ship->GetPosition(), nullptr);
        // A product of two unit vectors above 0.5 means less than 60 degrees between the ship's up
        // and the direction away from the asteroid.
        EXPECT_GT(ship->GetUpVector().DotWith(away.ToFloat()), 0.5f);
    }
}

// Asteroids turn: whoever stands still is pushed by them, and whoever has landed goes along.
TEST_F(Asteroids, TurnIntoWhatIsInTheirWay) {
    CollidableAsteroid rocks(*game, Path, Everywhere);
    game->physicsSolver->AddCollidable(&rocks);
    // Height of a place above the asteroid's surface as it is turned at this moment. A ray from
    // three radii out runs through the place's direction to the centre; a place 150 from the
    // centre over a surface at 140 has height 10. Inside the body the result is negative. The
    // place must not be the centre itself, which has no direction.
    const auto getHeight = [&](const CGAsteroids::Asteroid& rock, const TVector<double>& place) {
        CGAsteroids::Hit hit;
        const TVector<double> away = place - rock.centre;
        EXPECT_TRUE(rocks.field.TraceAsteroid(rock, rock.centre + away * (3 * rock.radius / away.Length()),
                                              rock.centre, rocks.GetTime(), hit));
        return away.Length() - (hit.point - rock.centre).Length();
    };
    int met = 0;
    for (int i = 0; i < 40; ++i) {
        SCOPED_TRACE(i);
        CGAsteroids::Asteroid rock;
        ASSERT_TRUE(rocks.field.FindNearest({i * 20000.0, 5000, 90000}, rock));
        const TVector<double> way = SphericalToDirection({0.4 + i * 0.05, i * 1.7});
        const TVector<double> surface = rock.centre + way * (rock.radius * 2);
        // Goes inwards until 2.5 above the surface. With a radius of 100 the start is 200 from the
        // centre; over a surface at 90 its height is 110, so it moves by 107.5 and ends at 92.5.
        const TVector<double> place = surface - way * (getHeight(rock, surface) - 2.5);
        Box lander(*game), other(*game);
        for (Box* box : {&lander, &other}) {
            box->SetPosition(place);
            box->SetPhysicalGroup(7);
            game->physicsSolver->AddPhysicalObject(box);
        }
        // The only difference between the two boxes: this one has landed and must be carried
        // along, the other merely is in the way.
        lander.SetCollidable(&rocks);
        // Thirty seconds in steps of a tenth. The clock is moved along with the solver, since the
        // asteroids turn by the game's time.
        for (int step = 0; step < 300; ++step) {
            game->world->GameTime += 0.1;
            game->physicsSolver->Step(0.1f);
        }
        // The surface has turned meanwhile, so an unchanged height means that the lander went with
        // it. The other box need only be outside.
        EXPECT_NEAR(getHeight(rock, lander.GetPosition()), 2.5, 0.1);
        EXPECT_GT(getHeight(rock, other.GetPosition()), 0);
        // Counts the asteroids whose surface now covers the place where the boxes began. Without
        // more than five of these among the forty, the boxes might have stayed clear by chance,
        // and the checks above would show little.
        met += getHeight(rock, place) < 0;
    }
    EXPECT_GT(met, 5);
}
