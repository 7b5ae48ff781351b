/*
 * Builds a small world for pilots and runs it frame by frame. PilotsSpace puts a Planet into the
 * game and its ground into the solver; a test then opens stations with Open, adds ships with
 * AddPilot and lets time pass with FlyAt. Planet and its Ball answer questions about air, gravity
 * and ground by formulas, and Moon changes some of them for a body without air. Places and heights
 * are in metres, but Radius and AvoidanceMargin give kilometres.
 */
#pragma once

#include "ai/ai_ship.h"
#include "engine/core/random.h"
#include "engine/render/node.h"
#include "engine/script/vectors.h"
#include "objects/location.h"
#include "objects/physics/body_frame.h"
#include "stations/station_kinds.h"
#include "tests/ai/orders.h"
#include "tests/ships/fleet.h"
#include "world/station.h"
#include "world/station_info.h"

#include <cmath>

// The player's.
struct OwnShip : Ship {
    using Ship::Ship;
    bool IsPlayer() const override { return true; }
    // The autopilot has the ship for as long as there is an order left.
    bool IsComputerControlled() const override { return GetAI().GetTaskCount() > 0; }
};

// A port with places for three ships side by side. What its hull is like is said by those derived from it.
struct SmallPort : PortBase, Collidable {
    using PortBase::PortBase;
    // Unload is called here because the overrides of SmallPort still answer now; in the destructor
    // of PortBase they would not.
    ~SmallPort() override { Unload(); }
    int GetParkingPlaceCount() const override { return 3; }
    N5mVector GetParkingPlacePosition(int index) const override {
        return {60.0f * static_cast<float>(index) - 60, 80, 0};
    }
    N5mVector GetExitPosition() const override { return {}; }
};

// All that a pilot sees of others: models aren't read.
struct Hull final : N5tNode {
    using N5tNode::N5tNode;
    void Draw(DWORD, DrawExtra) override {}
};

// Planets and space around them, for pilots to fly in. Ships fly as fast as a light fighter.
class PilotsSpace : public Fleet {
protected:
    static constexpr double Ground = 6'000'000, Air = 100'000; // metres

    // A ball with air that gets thinner upwards.
    struct Planet : TarnLocation {
        dmLocation* GetDescription() const override { return description; }
        float Radius() const override { return Ground / 1000; }
        float AvoidanceMargin() const override { return Air / 1000; }
        float SurfaceDistance(const TVector<double>& position, Collidable** surface) override {
            if (surface)
                *surface = &ball;
            return static_cast<float>(ball.GetHeight(position));
        }
        N5mVector AtmosphereDensity(const TVector<double>& position) const override {
            // The density is 1 at the ground and is divided by e with each 20 km, which leaves
            // about 0.007 at 100 km. Below the ground the max keeps it at 1.
            const auto density =
                static_cast<float>(std::exp(-std::max(position.Length() - Ground, 0.0) * 0.00005));
            return {density, density, density};
        }
        N5mVector Gravity(const TVector<double>& position) const override {
            // The negative length turns the way out into the way down, with the same strength at
            // every height.
            return WithLength(position.ToFloat(), -9.8f);
        }
        float SpaceFactor(const TVector<double>& position) const override {
            // This gives 0 up to 50 km, 0.5 at 75 km and 1 from 100 km, where Air ends.
            return std::clamp(static_cast<float>((position.Length() - Ground - 50'000) / 50'000), 0.0f, 1.0f);
        }

        dmLocation* description = nullptr;
        struct Ball : Collidable {
            double GetHeight(const TVector<double>& place) const { // above the ground
                // It lies between -1 and 1, so the hills add from 0 to twice their half height,
                // and the ground is never lower than Ground.
                const double waves = std::sin(place.x / 700) * std::cos(place.z / 900);
                return place.Length() - Ground - hills * (1 + waves);
            }
            double hills = 0; // half of their height, metres

            bool TestSegment(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                             CollisionKinds kinds) override {
                const double above = GetHeight(start), below = GetHeight(end);
                if (!(kinds & CollidesAsGround) || above < 0 || below >= 0)
                    return false;
                hit.collidable = this;
                // The height is taken to change evenly along the segment: from 6 m above to 2 m
                // below, the ground is met after 6 / 8 of the way.
                hit.point = start + (end - start) * (above / (above - below));
                TVector<double> up;
                // The normal points straight away from the centre, whatever the slope of the
                // hills.
                hit.normal = TVector<double>::GetNormalized(up, start).ToFloat();
                hit.surfaceVelocity = {};
                return true;
            }
            CollisionKinds GetCollisionKind() const override { return CollidesAsGround; }
        } ball;
    };

    // One without air.
    struct Moon : Planet {
        Moon(double radius, float margin)
            : radius(radius)
            , margin(margin) {}
        float Radius() const override { return static_cast<float>(radius / 1000); }
        float AvoidanceMargin() const override { return margin; }
        float SurfaceDistance(const TVector<double>& position, Collidable**) override {
            return static_cast<float>(position.Length() - radius);
        }
        N5mVector AtmosphereDensity(const TVector<double>&) const override { return {}; }
        float SpaceFactor(const TVector<double>&) const override { return 1; }

        double radius; // metres
        float margin;  // kilometres
    };

    PilotsSpace() {
        // The random numbers start from the same seed for each test, so that a flight can be
        // repeated.
        SeedRandom(7);
        auto planet = std::make_unique<Planet>();
        planet->description = &place;
        // The solver gets the ball before the move leaves planet empty; the ball itself keeps its
        // address.
        solver.AddCollidable(&planet->ball);
        game.starSystem = std::move(planet);
    }

    // The cast isn't checked, so what is in game.starSystem has to be a Planet or derived from it.
    void RaiseHills(double height) { static_cast<Planet&>(*game.starSystem).ball.hills = height; }

    // Somewhere above the planet: metres to the right, up and ahead of a place in space.
    static TVector<double> At(double x, double y, double z, double height = Height) {
        return {x, height + y, z};
    }

    template <class Class = Ship>
    Class& AddPilot(const char* name, const TVector<double>& place, const std::string& tasks = "") {
        // The type is made once and shared by later pilots; a test that sets fighter first gets
        // its own.
        if (!fighter) {
            const auto engines = ReadWholeFile(CONTENT_FOLDER "/files/Models/Kestrel/arcade.ini");
            EXPECT_TRUE(engines && File("arcade.ini", "wb").Write(*engines));
            // Three of the points are 3 m below the centre, so on a level deck the centre rests 3
            // m above it.
            fighter =
                &AddType("fighter", "[Ship]\nDimentionsX=16\nDimentionsY=6\nDimentionsZ=20\n"
                                    "Point0X=-3\nPoint0Y=-3\nPoint0Z=-3\nPoint1X=3\nPoint1Y=-3\nPoint1Z=-3\n"
                                    "Point2X=0\nPoint2Y=-3\nPoint2Z=6\nPoint3X=0\nPoint3Y=0\nPoint3Z=9\n");
            fighter->AITable = CONTENT_FOLDER "/files/AI/vantrels.n5c";
        }
        dmShip& record = AddRecord(*fighter, name);
        Class& ship = AddShip<Class>(record);
        ship.SetPosition(place);
        ship.SetOrientation({});
        // This comes last because Order loads the tasks at once, and the ship has to be in its
        // place by then.
        if (!tasks.empty())
            Order(ship, tasks);
        return ship;
    }

    // A station, for example, at a place.
    template <class Object, class Record>
    Object& Open(const char* name, std::unique_ptr<Record> record, const TVector<double>& at) {
        record->Name = name;
        auto* const object = new Object(game);
        game.AddTask(object);
        object->SetSynchronous(true);
        object->InitFromDescription(place.AddObject(std::move(record)));
        if (!object->IsLoaded())
            object->Load({});
        object->SetPosition(at);
        return *object;
    }

    // The record of a station with a way in. Of each check point: how far before the station, how wide.
    std::unique_ptr<dmStation> MakeDock(std::initializer_list<std::pair<int, int>> checkPoints) {
        // For {400, 40} as the third pair it writes CheckPoint2Z=-400 and CheckPoint2Radius=40;
        // the minus puts the point before the station.
        std::string points = "[CheckPoints]\n";
        int number = 0;
        for (const auto& [away, radius] : checkPoints) {
            const std::string point = "CheckPoint" + std::to_string(number++);
            points += point + "X=0\n" + point + "Y=0\n" + point + "Z=-" + std::to_string(away) + "\n" +
                      point + "Radius=" + std::to_string(radius) + "\n";
        }
        EXPECT_TRUE(File("dock.ini", "wb").Write(points));
        auto type = std::make_unique<dmStationInfo>();
        type->Name = "dock";
        type->Model = "dock.ini";
        auto record = std::make_unique<dmStation>();
        record->typeRecord = type.get();
        world.AddEquipment(std::move(type));
        return record;
    }

    void FlyAt(
        int framesASecond, double seconds, const std::function<bool()>& goesOn = [] { return true; }) {
        const float frame = 1.0f / static_cast<float>(framesASecond);
        // goesOn is asked before each frame, the first one too, so tests also use it to watch or
        // move things.
        for (double time = 0; time < seconds && goesOn(); time += frame) {
            game.clock.frameTime = frame;
            for (std::uint32_t i = 0; i < AllCollection<DynamicShip>::Array.Count(); ++i)
                AllCollection<DynamicShip>::Array[i]->Update();
            // The solver runs after the ships have been updated, and the game's time moves on
            // last, so both still see the time at which the frame began.
            solver.Step(frame);
            game.clock.gameTime += frame;
        }
    }

    dmShipInfo* fighter = nullptr;
};
