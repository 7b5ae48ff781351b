/*
 * Flies ships towards rocks and ground and checks that warnings come when they are needed, that a
 * pilot who obeys them is saved, and that a ship left to itself does not fall. Board or BoardAbove
 * puts a TurningShip into the game; Fly steps the clock, the physics and the ship, in that order.
 * Warnings arrive as pages of the scenario's pager, from which TakePage takes the latest and then
 * starts with an empty one. Between frames a test sets the ship's flags or requests engines, as a
 * pilot would.
 */
#include "ai/ai_ship.h"
#include "engine/core/string_table.h"
#include "engine/sound/sound_system.h"
#include "objects/physics/body_frame.h"
#include "objects/physics_settings.h"
#include "objects/scenario.h"
#include "tests/universe/system_stage.h"
#include "world/ship.h"

#include <string>

namespace {

struct OnlyPager : Scenario {
    void Update() override {}
    void RemoveObject(dmLocationObject&, bool) override {}
    void RenderShips(const ShipView&, const ShipFilter&, bool, DWORD, DrawExtra) override {}
    void RenderPointSiluettes(const ShipView&, const ShipFilter&, SilhouetteMarker&,
                              SilhouettePoints&) override {}
};

// All rocks in one, from here on.
struct RockFace : Collidable {
    double place = 0;
    bool TestSegment(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                     CollisionKinds kinds) override {
        // Other kinds are let through, and so is what starts at or beyond the wall or ends before
        // it. What is left has end.z > start.z, so the division below cannot be by zero. From z 0
        // to 1000 with the wall at 250, the hit lies a quarter of the way along.
        if (!(kinds & CollidesAsAsteroids) || start.z >= place || end.z < place)
            return false;
        hit.collidable = this;
        hit.point = start + (end - start) * ((place - start.z) / (end.z - start.z));
        hit.normal = {0, 0, -1};
        return true;
    }
};

// Turns to where he comes from, with the mouse.
struct TurningShip : ShipTarn {
    using ShipTarn::ShipTarn;
    bool turnsBack = false, pullsUp = false, burns = false;
    bool UpdateControls(float time) override {
        SetAfterburner(burns);
        // Pulls until the nose's share of straight up reaches 0.4, about 24 degrees above the
        // horizon, then lets go.
        if (pullsUp)
            SetSteeringInput(0, ToWorld(GetOrientation(), {0, 0, 1}).DotWith(GetLocalUp()) < 0.4f ? -1 : 0,
                             0);
        // The way back, as seen from the ship. Both steering values shrink to zero as the nose
        // comes round to it; when it is right behind, the angle is pi, so the turn still begins.
        const N5mVector back = ToBody(GetOrientation(), {0, 0, -1});
        if (turnsBack)
            SetSteeringInput(std::atan2(back.x, back.z), -back.y, 0);
        return ShipTarn::UpdateControls(time);
    }
};

} // namespace

class RockWarnings : public SystemStage {
protected:
    void SetUp() override {
        SystemStage::SetUp();
        texts.Load("english.lng");
        MoveTo("Magnus");
        game->scenario = std::make_unique<OnlyPager>();
    }
    void TearDown() override {
        // The game's plain pointer is cleared before the ship goes, so that it does not point to a
        // destroyed object.
        game->playerShip = nullptr;
        ship.reset();
        game->DeleteAllTasks();
        // Mode and flags are global and would otherwise carry over into the next test.
        SetGlobalPhysicsMode(PhysicsMode::Arcade);
        SetGlobalPhysicsFlags(flags);
        SystemStage::TearDown();
    }

    TurningShip& Board(const char* type, const char* place = "Magnus") {
        auto record = std::make_unique<dmShip>();
        record->Name = std::string("Pilot of ") + type + std::to_string(++boarded);
        record->typeRecord = game->world->FindEquipment(type);
        record->Altitude = 150e6;
        record->Energy = 66;
        dmLocation& here = *game->world->FindLocation(place);
        // Cleared first, because the assignment below destroys the ship boarded before. References
        // returned by earlier calls end there too.
        game->playerShip = nullptr;
        ship = std::make_unique<TurningShip>(*game);
        game->playerShip = ship.get();
        ship->SetSynchronous(true);
        ship->InitFromDescription(static_cast<dmShip*>(here.AddObject(std::move(record))));
        game->physicsSolver->AddPhysicalObject(ship.get());
        ship->SetOrientation({});
        ship->SetPosition({0, 150e6, 0}); // far over the ring
        return static_cast<TurningShip&>(*ship);
    }
    // Over the hills of Terna, with its nose so far down.
    TurningShip& BoardAbove(float height, float dive, float speed, const char* type = "Ship Scorpion",
                            const char* place = "Terna") {
        MoveTo(place);
        TurningShip& pilot = Board(type, place);
        const N5mVector up = WithLength({0.2f, 0.21f, 0.95f}, 1), flat = WithLength(Cross(up, {0, 1, 0}), 1);
        const TVector<double> sky = Widen(up) * 6.01e6;
        // Starts at 6010 kilometres and goes down to the wished height: with the ground 9000
        // metres below and a height of 200 it moves 8800.
        pilot.SetPosition(sky - Widen(up) * (game->starSystem->SurfaceDistance(sky, nullptr) - height));
        // A dive of 0 is level flight and 1.4 about 80 degrees down. The top is turned by the same
        // angle, so that it stays at right angles to the nose.
        const N5mVector nose = flat * std::cos(dive) - up * std::sin(dive),
                        top = flat * std::sin(dive) + up * std::cos(dive);
        pilot.SetOrientation(N5mQuaternion().FromMatrix({Cross(top, nose), top, nose, {}}));
        pilot.SetVelocity(nose * speed);
        pilot.GetEngine(FwdPlanetary).current = speed;
        return pilot;
    }
    void Fly(float frame) {
        game->clock.frameTime = frame;
        game->physicsSolver->Step(frame);
        ship->Update();
    }
    void FlyFor(float seconds) {
        for (float time = 0; time < seconds; time += 0.05f)
            Fly(0.05f);
    }
    std::string TakePage() {
        const auto& pages = game->scenario->pager.GetHistory();
        // A copy, because the next line destroys the scenario together with its pager.
        const std::string page = pages.empty() ? "" : pages.back();
        game->scenario = std::make_unique<OnlyPager>();
        // Leaving out the first letter finds the word with a capital or a small one; a page
        // without it counts as none.
        return page.find("rash ahead") != page.npos ? page : "";
    }

    N5sSystem sounds{IDirectSound8::Pulled};
    StringTable texts;
    const std::uint8_t flags = GetGlobalPhysicsFlags();
    int boarded = 0;
};

// Whoever reads the warning, thinks for a moment and does exactly that stops before the rocks.
TEST_F(RockWarnings, SaveWhoeverObeysThem) {
    constexpr std::uint8_t helped = FilterVelocity;
    const struct {
        const char* type;
        PhysicsMode mode;
        std::uint8_t flags;
        float speed, rate;
    } flights[] = {{"Ship Scorpion", PhysicsMode::Arcade, helped, 230, 20},
                   {"Ship Pelican", PhysicsMode::Arcade, helped, 8000, 60},
                   {"Ship Scorpion", PhysicsMode::Simulator, helped, 400, 60},
                   {"Ship Pelican", PhysicsMode::Simulator, helped, 4000, 20},
                   {"Ship Goshawk", PhysicsMode::Simulator, 0, 2000, 20}};
    for (const auto& [type, mode, help, speed, rate] : flights) {
        SCOPED_TRACE(std::string(type) + " " + std::to_string(speed));
        SetGlobalPhysicsMode(mode);
        SetGlobalPhysicsFlags(help);
        TurningShip& pilot = Board(type);
        pilot.SetVelocity({0, 0, speed});
        ShipEngine& engine = pilot.GetEngine(speed < 1000 ? FwdPlanetary : FwdOrbital);
        // In arcade mode the engine's value is a speed, in the simulator a thrust, here 0.06 of
        // speed times mass and at most the engine's maximum. Without help the engine is left as it
        // is and the ship coasts.
        if (mode == PhysicsMode::Arcade)
            engine.current = speed;
        else if (help) // as much thrust as keeps this speed
            engine.current = std::min(0.06f * speed * pilot.GetMass(), engine.maximum);
        RockFace rocks;
        rocks.place = speed * 30;
        float sinceRead = -1;
        std::string told;
        for (float time = 0; time < 150 && pilot.GetVelocity().z > 20; time += 1 / rate) {
            Fly(1 / rate);
            // The same page coming again does not restart the thinking; a new text does, since it
            // must be read first.
            if (const std::string page = TakePage(); !page.empty() && page != told) {
                told = page;
                sinceRead = 0;
            }
            // The pilot goes on as before for 2.5 seconds, which at 230 costs him about 575
            // metres. The time counts only once something has been told.
            if (told.empty() || (sinceRead += 1 / rate) < 2.5f)
                continue;
            const auto says = [&](const char* what) { return told.find(what) != told.npos; };
            pilot.turnsBack = says("turn back");
            const bool orbital = says("ModifyKey") || says("Control");
            const bool ahead = says("Engine_Fwd") || says("W brakes");
            // The four channels are set together, one on and three off, so a changed advice also
            // lets go of the engine used before.
            for (const int channel : {FwdPlanetary, FwdOrbital, RevPlanetary, RevOrbital})
                pilot.RequestEngine(channel, channel == (ahead     ? orbital ? FwdOrbital : FwdPlanetary
                                                         : orbital ? RevOrbital
                                                                   : RevPlanetary));
        }
        EXPECT_FALSE(told.empty());
        EXPECT_LT(pilot.GetPosition().z, rocks.place);
        EXPECT_LE(pilot.GetVelocity().z, 20);
    }
}

TEST_F(RockWarnings, LeaveCarefulPilotsAlone) {
    TurningShip& pilot = Board("Ship Scorpion");
    RockFace rocks;
    const struct {
        float speed, away;
        N5mVector way;
        bool warns;
    } flights[] = {{60, 100, {0, 0, 1}, false},
                   {230, 3000, {0, 0, 1}, false},
                   {230, 500, {1, 0, 0}, false},
                   {230, 500, {0, 0, 1}, true}};
    for (const auto& [speed, away, way, warns] : flights) {
        SCOPED_TRACE(speed);
        pilot.SetVelocity(way * speed);
        rocks.place = pilot.GetPosition().z + away;
        // Asks the warnings directly, without a physics step, so position and speed are just those
        // of the row. At 230 the rocks 500 metres off are about 2.2 seconds away, those at 3000
        // about 13.
        pilot.warnings.Update(5);
        EXPECT_EQ(!TakePage().empty(), warns);
    }
}

TEST_F(RockWarnings, SaveWhoeverPullsUpFromTheGround) {
    const struct {
        float speed, dive, rate;
        bool burns = false; // which leaves little for turning
    } flights[] = {{188, 0.25f, 200}, {188, 0.8f, 60}, {240, 1.4f, 20}, {188, 1.4f, 60, true}};
    for (const auto& [speed, dive, rate, burns] : flights) {
        SCOPED_TRACE(dive);
        // Twelve seconds of sinking and 200 metres on top: at 188 and a dive of 0.25 that is 200 +
        // 12 * 188 * 0.247, about 758.
        TurningShip& pilot = BoardAbove(200 + 12 * speed * std::sin(dive), dive, speed);
        pilot.burns = burns;
        float sinceRead = -1;
        for (float time = 0; time < 20 && !pilot.destroyed; time += 1 / rate) {
            Fly(1 / rate);
            if (const std::string page = TakePage(); page.find("nose up") != page.npos && sinceRead < 0)
                sinceRead = 0;
            pilot.pullsUp = sinceRead >= 0 && (sinceRead += 1 / rate) > 2.5f;
        }
        EXPECT_GE(sinceRead, 0);
        EXPECT_FALSE(pilot.destroyed);
        EXPECT_GT(pilot.altitude, 50);
    }
}

TEST_F(RockWarnings, LeaveThoseAloneWhoFlyLowOrLand) {
    const struct {
        float height, dive, speed;
        bool steers = false; // he sees the hill himself
        bool pullsByKey = false;
    } flights[] = {{100, 0, 95},
                   {150, 0.35f, 60},
                   {800, 0.35f, 188},
                   {330, 0.35f, 188, true},
                   {330, 0.35f, 188, false, true}};
    // At 188 and a dive of 0.35 the ship sinks about 64 metres a second, so 800 metres last 12
    // seconds and 330 about 5. The latter must bring no page while the pilot has stick or key in
    // hand.
    for (const auto& [height, dive, speed, steers, pullsByKey] : flights) {
        TurningShip& pilot = BoardAbove(height, dive, speed);
        Fly(0.05f);
        TakePage(); // of before he steers
        pilot.SetSteeringInput(steers ? 0.2f : 0, 0, 0);
        pilot.RequestEngine(PitchUp, pullsByKey);
        pilot.warnings.Update(5);
        EXPECT_EQ(TakePage(), "") << height;
    }
}

// An autopilot that counts up to a metre per second as standing may break, or be switched off.
TEST_F(RockWarnings, NobodyFallsWhoseFreighterHardlyMoves) {
    TurningShip& pilot = BoardAbove(1000, 0, 1, "Ship Mule");
    pilot.hovers = true;
    FlyFor(20);
    // With a weight of 9.8, falling freely for 20 seconds would take 1960 metres, more than there
    // are.
    EXPECT_GT(pilot.altitude, 950);
}

TEST_F(RockWarnings, NobodyFallsWhoOnlyTapsTheThrottle) {
    SetGlobalPhysicsFlags(0); // nothing brakes the fall
    // By the gravity that places.cpp checks, about 0.33 is left at 88 kilometres. In the 30
    // seconds flown here that would still mean some 147 metres, far more than the 20 allowed.
    for (const auto& [mode, height] :
         {std::pair(PhysicsMode::Arcade, 500.0f), {PhysicsMode::Simulator, 88'000.0f}}) { // hardly any weight
        SetGlobalPhysicsMode(mode);
        TurningShip& pilot = BoardAbove(height, 0, 0);
        Fly(0.05f); // it knows its weight from then on
        pilot.hovers = true;
        pilot.RequestEngine(FwdPlanetary, true);
        FlyFor(1);
        pilot.RequestEngine(FwdPlanetary, false);
        pilot.RequestEngine(RevPlanetary, true);
        FlyFor(2);
        pilot.RequestEngine(RevPlanetary, false);
        FlyFor(27);
        EXPECT_GT(pilot.altitude, height - 20);
    }
}

// The simulator's ships would go back at a crawl there.
TEST_F(RockWarnings, NobodyHangsInSpaceWhoseEnginesWork) {
    SetGlobalPhysicsMode(PhysicsMode::Simulator);
    for (const int channel : {RevPlanetary, EngineLeft}) {
        TurningShip& pilot = Board("Ship Kestrel");
        pilot.hovers = true;
        pilot.RequestEngine(channel, true);
        FlyFor(10);
        EXPECT_GT(pilot.GetSpeed(), channel == RevPlanetary ? 100 : 12);
    }
    TurningShip& hunted = Board("Ship Kestrel"); // who has the stick back in full flight
    hunted.hovers = true;
    hunted.SetVelocity(ToWorld(hunted.GetOrientation(), {0, 0, 4000}));
    FlyFor(5);
    EXPECT_GT(hunted.GetSpeed(), 2000);
}

// Nothing brakes that over a moon.
TEST_F(RockWarnings, NobodyTurnsOnWhoHasBeenFlownSomewhere) {
    SetGlobalPhysicsMode(PhysicsMode::Simulator);
    TurningShip& pilot = BoardAbove(1000, 0.5f, 60, "Ship Mule", "Pebble");
    EXPECT_TRUE(pilot.GetAI().FlyToPoint(pilot.GetPosition()));
    // At least 30 seconds, and longer while the autopilot still has a task, so that the turning is
    // measured after it has let go.
    for (float time = 0; time < 30 || pilot.GetAI().GetTaskCount() > 0; time += 0.05f)
        Fly(0.05f);
    EXPECT_LT(pilot.GetAngularVelocity().Length(), 1e-5f);
}

// By the simulator's rules wings carry a freighter only when it is fast.
TEST_F(RockWarnings, NobodyFallsWhoTakesTheStickOrDrivesIntoSpace) {
    SetGlobalPhysicsMode(PhysicsMode::Simulator);
    TurningShip& pilot = BoardAbove(1000, 0, 60, "Ship Mule");
    const TVector<double> ahead = Widen(ToWorld(pilot.GetOrientation(), {0, 0, 60'000}));
    EXPECT_TRUE(pilot.GetAI().FlyToPoint(pilot.GetPosition() + ahead));
    FlyFor(30);
    // The altitude when he takes over; 14 seconds of free fall would cost about 960 metres.
    const float before = pilot.altitude;
    pilot.GetAI().CancelAllTasks();
    FlyFor(14);
    EXPECT_GT(pilot.altitude, before - 100);

    pilot.SetPosition(pilot.GetPosition() + Widen(pilot.GetLocalUp() * 60'000));
    pilot.Stop();
    pilot.hovers = true;
    pilot.GetAI().ClearListChanged();
    pilot.RequestEngine(FwdOrbital, true);
    FlyFor(20);
    EXPECT_GT(pilot.GetSpeed(), 300);
}

// He opened his panel after taking off, and the ship fell back onto its pad.
TEST_F(RockWarnings, NobodyFallsWhoHasTakenOff) {
    for (const PhysicsMode mode : {PhysicsMode::Arcade, PhysicsMode::Simulator}) {
        SetGlobalPhysicsMode(mode);
        TurningShip& pilot = BoardAbove(4, 0, 0);
        FlyFor(10);
        // It must stand on the ground first, or the take-off would prove nothing.
        ASSERT_TRUE(pilot.HasCollidable());
        pilot.RequestEngine(EngineUp, true);
        while (pilot.altitude < 16)
            Fly(0.05f);
        pilot.RequestEngine(EngineUp, false);
        FlyFor(20);
        EXPECT_GT(pilot.altitude, 15);
        // A short push down this near the ground means landing, unlike in
        // NobodyFallsWhoHasGoneDownALittle, where from 500 metres it ends in hanging.
        pilot.RequestEngine(EngineDown, true);
        FlyFor(0.5f);
        pilot.RequestEngine(EngineDown, false);
        FlyFor(20);
        EXPECT_TRUE(pilot.HasCollidable()) << "he wants to land";
    }
}

// Who hangs still goes down as long as he holds the key, and hangs there.
TEST_F(RockWarnings, NobodyFallsWhoHasGoneDownALittle) {
    for (const PhysicsMode mode : {PhysicsMode::Arcade, PhysicsMode::Simulator}) {
        SetGlobalPhysicsMode(mode);
        TurningShip& pilot = BoardAbove(500, 0, 0);
        Fly(0.05f); // it knows its weight from then on
        pilot.hovers = true;
        pilot.RequestEngine(EngineDown, true);
        FlyFor(1);
        pilot.RequestEngine(EngineDown, false);
        FlyFor(19);
        // He must have gone down by more than 5 metres, but by less than 100: the key works, and
        // letting go of it ends the descent.
        EXPECT_LT(pilot.altitude, 495);
        EXPECT_GT(pilot.altitude, 400);
        EXPECT_EQ(TakePage(), "");
    }
}
