/*
 * Flies one Flight after another in the running game and reports each as an Arrival. Fly gets a
 * world and a start, presses the key for the order, saves and loads on the way, waits for the end,
 * and then watches the ship for another minute. All waiting goes through PassUntil and Pass, which
 * advance the game frame by frame and look at the ship after each. They keep the time, the last
 * position and the two flags for a lost ship and a gate, on which the judgement of the flight
 * rests.
 */
#pragma once

#include "ai/ai_ship.h"
#include "ai/auto_landing.h"
#include "app/loading_screen.h"
#include "engine/script/vm.h"
#include "objects/location.h"
#include "objects/physics/body_frame.h"
#include "platform/files.h"
#include "ships/ship_docking.h"
#include "tests/games/gate_flight.h"
#include "tests/games/pilot.h"
#include "world/selection.h"
#include "world/ship.h"
#include "world/world.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <random>
#include <string>

// From where to where the autopilot is to fly, and how.
struct Flight {
    std::string system, place; // a location
    std::string goal{};        // an object there; empty: the ground below
    std::string start{};       // "orbit", "50 km" or "5 km"
    int rate = 60;             // frames a second
    int order = Action::AutopilotFlyInto;
    unsigned seed = 0; // of where exactly he begins, and how he lies there

    // The name holds everything that sets one flight apart except the system, and patterns are
    // matched against it. It looks like "Terna, ground, 5 km, 60 fps, key 3, seed 12"; the key is
    // counted from AutopilotFree, which is 1.
    std::string GetName() const {
        return place + ", " + (goal.empty() ? "ground" : goal) + ", " + start + ", " + std::to_string(rate) +
               " fps, key " + std::to_string(order - Action::AutopilotFree + 1) + ", seed " +
               std::to_string(seed);
    }
};

// A flight may have several faults, which are joined by commas.
struct Arrival {
    std::string fault;  // empty: the ship is there and whole
    std::string state;  // of the ship, a minute later
    double seconds = 0; // until the order was carried out
    double away = 0;    // metres from the goal's middle then
};

// Somebody who lets the autopilot fly, saves and loads on the way, and looks what becomes of his ship. Time
// passes quickly for him, but not while something is loaded: nobody who plays is there sooner than the place.
class Passenger {
public:
    explicit Passenger(Player& player)
        : player(player)
        , pilot(player) {}

    // A world without a mission, in which nobody looks for trouble.
    void BeginIn(const Flight& flight) {
        // Kept for MayGoOn, which lets a later flight use this world only if it is at the same
        // place.
        place = flight.place;
        const std::string script = "Flights.n5c";
        WriteWholeFile(script,
                       "LocationSystems['" + flight.system + "']['Locations']['" + place +
                           "']['Location']['Objects']['PlayerShip'] = { 'Type' => 'Ship', 'Text' => '',"
                           "'Brand' => 'PlayerShip', 'Model' => 'Ship Kestrel', 'Hostility' => 'Friend',"
                           "'Latitude' => 30, 'Longitude' => 10, 'Altitude' => 1000000, 'OnGround' => 0,"
                           "'Rotation' => vector(0, 0, 0), 'Parameters' => { 'Owner' => 'Player' } };");
        pilot.Load(script);
        WaitForShip();
    }

    // The random numbers are seeded first, so start, attitude and moment of saving belong to the
    // flight and not to those flown before it.
    Arrival Fly(const Flight& flight) {
        random.seed(flight.seed);
        if (!MayGoOn(flight))
            BeginIn(flight);
        // A rate of 10 gives steps of 0.1 s, one of 200 steps of 0.005 s.
        step = 1 / static_cast<float>(flight.rate);
        LieAt(FindStart(flight));
        SelectWorldObject(flight.goal.empty() ? nullptr : Game().world->FindObject(flight.goal));
        player.Press(Game().actionBindings->FindKeyForAction(flight.order));

        Arrival arrival;
        // Without a task IsThere is true at once, so a refused order doesn't wait, and may be
        // called too far away as well.
        if (MyShip().GetAI().GetTaskCount() == 0)
            AddFault(arrival, "the order is refused");
        constexpr double longest = 1200; // seconds
        // He saves at a random point of the way: from 50000 m and with 0.5 drawn, once less than
        // 25000 m are left.
        const double begun = now, saved = GetWay(flight) * Draw(0.2, 0.8);
        PassUntil(longest, [&] { return IsThere(flight) || GetWay(flight) < saved; });
        // A flight that is over before that point is neither saved nor loaded.
        if (!IsThere(flight)) {
            SaveAndLoad();
            InjectInput(InputKind::Mouse, 0, 300); // he puts it aside
            InjectInput(InputKind::Mouse, 4, 200);
        }
        // The limit applies to each of the two waits, so a flight may take up to 2400 seconds and
        // the loading besides.
        PassUntil(longest, [&] { return IsThere(flight); });
        arrival.seconds = now - begun;
        arrival.away = GetWay(flight);
        // Distance says nothing about a ship that is lost, has gone through a gate or follows
        // another, so it isn't judged there.
        if (!IsThere(flight))
            AddFault(arrival, "never gets there");
        else if (!isLost && !wentThroughGate && !IsFollowing() && arrival.away > GetNearness(flight))
            AddFault(arrival, "stops too far away");
        constexpr double alone = 60; // seconds
        // A ship that has arrived may still drift, sink or turn, so the faults below are looked
        // for only after this minute. In a dock or after a loss there is nothing more to wait for.
        PassUntil(alone, [&] { return isLost || Game().GetCurrentInterior(); });
        if (isLost)
            AddFault(arrival, "lost");
        else if (MyShip().GetDamageRatio() > 0)
            AddFault(arrival, "damaged");
        if (!Game().GetCurrentInterior() && MyShip().GetSteeringInput().Length() > 0)
            AddFault(arrival, "turns on");
        if (!isLost && !Game().GetCurrentInterior() && MyShip().altitude < 0)
            AddFault(arrival, "lies in the ground");
        if (const std::string touched = FindTouched(); !touched.empty())
            AddFault(arrival, "lies on " + touched);
        arrival.state = Describe();
        return arrival;
    }

private:
    static void AddFault(Arrival& arrival, const std::string& fault) {
        arrival.fault += (arrival.fault.empty() ? "" : ", ") + fault;
    }

    // In the same game as the flight before.
    bool MayGoOn(const Flight& flight) const {
        // A used world will do only if the ship is whole, at the same place and free of any dock,
        // menu or gate. Otherwise the answer is no and Fly loads a new one. When the answer is
        // yes, the ship has already been made ready: no tasks, moved, repaired and refuelled.
        if (place != flight.place || isLost || wentThroughGate || Game().menu ||
            Game().GetCurrentInterior() || MyShip().GetDocking().GetSite())
            return false;
        MyShip().GetAI().CancelAllTasks();
        Game().vm->RunString(
            "scenario.playerShip.position = scenario.playerShip.position * 1.001;"); // off the ground
        MyShip().Repair();
        MyShip().Refuel();
        return true;
    }

    void WaitForShip() {
        // While a world loads there may be no ship, so playerShip is asked about before MyShip is
        // used. After 1000 seconds the wait ends whether the ship is there or not.
        PassUntil(1000, [] {
            return !Game().requests.startWorld && Game().inGame && Game().playerShip && !Game().menu &&
                   MyShip().IsLoaded() && !Game().loadingScreen->IsRunning();
        });
    }

    void SaveAndLoad() {
        player.Press(Game().actionBindings->FindKeyForAction(Action::QuickSave));
        player.Press(Game().actionBindings->FindKeyForAction(Action::QuickLoad));
        WaitForShip();
        lastPlace = MyShip().GetPosition();
    }

    // ---- Time

    void Pass() {
        // One frame of the game, of a fixed length whatever the real time, so that a flight at 10
        // frames a second can be played as fast as the machine allows.
        Game().clock.fixedStepMode = true; // a loaded game begins without it
        Game().clock.fixedStep = step;
        const Requests& requests = Game().requests;
        // With one of these pending or an interior open, no frame is skipped.
        const bool mustLook =
            requests.returnToMenu || requests.finishInteriorTransition || Game().GetCurrentInterior();
        constexpr double blink = 2; // seconds: what comes near is made when it is first seen
        // Only a frame in which now passes a multiple of two seconds is drawn. With steps of 0.1 s
        // that is about one in 20, with steps of 0.005 s one in 400.
        if (!mustLook && std::floor(now / blink) == std::floor((now - step) / blink))
            Game().framesToSkip = 1;
        // While an object is busy the frame also takes its real time; otherwise the ship would be
        // far ahead of what is still loading.
        if (std::ranges::any_of(AllCollection<LiveObject>::Array,
                                [](const LiveObject* object) { return object->IsBusy(); }))
            std::this_thread::sleep_for(std::chrono::duration<float>(step));
        player.Wait();
        now += step;
        // In the middle of loading either of them may be missing.
        if (Game().playerShip && Game().starSystem)
            LookAtShip();
    }
    void PassUntil(double seconds, const std::function<bool()>& condition) {
        // The condition is asked before the first frame, so nothing passes if it holds already.
        // Nothing tells the caller whether it held or the time ran out; he has to ask again.
        for (const double end = now + seconds; now < end && !condition();)
            Pass();
    }

    void LookAtShip() {
        // Both flags stay set once they are, until LieAt clears them for the next flight.
        isLost = isLost || MyShip().destroyed;
        const TVector<double> newPlace = MyShip().GetPosition();
        // To fly this far in one frame of 0.1 s a ship would need 500 km/s, so such a leap is
        // taken for a gate.
        constexpr double jump = 50000; // metres
        wentThroughGate = wentThroughGate || (newPlace - lastPlace).Length() > jump;
        lastPlace = newPlace;
        static const bool isWatched = std::getenv("TARN_WATCH");
        if (isWatched && std::floor(now / 5) != std::floor((now - step) / 5))
            std::printf("%7.0f s: %s\n", now, Describe().c_str());
    }

    // ---- Where he begins

    double Draw(double from, double to) { return std::uniform_real_distribution<double>(from, to)(random); }
    // The direction is random, the length exact. Braces draw x, y and z in that order, so a seed
    // gives the same way again.
    TVector<double> Scatter(double length) {
        const TVector<double> way{Draw(-1, 1), Draw(-1, 1), Draw(-1, 1)};
        return way * (length / way.Length());
    }

    // Over ground without storms.
    TVector<double> ChooseGround() {
        TarnLocation& location = *Game().starSystem;
        const double sky = location.Radius() * 1000.0 + 20000; // metres: above all mountains
        TVector<double> above = Scatter(sky);
        // Directions steeper than about 53 degrees against the plane y = 0 are drawn again.
        while (std::abs(above.y) > 0.8 * sky)
            above = Scatter(sky);
        // The point is brought down along its own direction by its distance from the surface: with
        // a sky of 120000 and 25000 to the surface, it ends at 95000 from the centre.
        return above * (1 - location.SurfaceDistance(above, nullptr) / sky);
    }

    static bool IsFree(const TVector<double>& point) {
        constexpr float room = 300; // metres
        return Game().starSystem->SurfaceDistance(point, nullptr) > room &&
               std::ranges::none_of(AllCollection<LiveObject>::Array, [&](const LiveObject* object) {
                   // His own ship doesn't count, as it is about to be moved; the others keep him
                   // away by their radius and the room.
                   return object != &MyShip() &&
                          (object->GetPosition() - point).Length() < object->GetRadius() + room;
               });
    }

    TVector<double> FindStart(const Flight& flight) {
        TarnLocation& location = *Game().starSystem;
        const TVector<double> middle =
            flight.goal.empty() ? ChooseGround() : Find(flight.goal)->GetPosition();
        const bool isNear = flight.start == "5 km", isInOrbit = flight.start == "orbit",
                   hasGround = location.Radius() > 0;
        const double away = isNear ? 5000 : !isInOrbit ? 50000 : hasGround ? 300000 : 100000;
        constexpr float low = 20000;
        // Near the ground a start in any direction could lie inside the planet, so for such goals
        // the height is chosen separately below.
        const bool isLow = hasGround && location.SurfaceDistance(middle, nullptr) < low;
        TVector<double> up, start;
        TVector<double>::GetNormalized(up, middle);
        do {
            start = Scatter(away);
            if (isLow) {
                const double high = isNear ? Draw(300, 2500) : isInOrbit ? 2 * away : Draw(3000, 25000);
                // This replaces the part of the way that points up with exactly the chosen height
                // and leaves the rest. If start went 1200 down and high is 800, it is raised by
                // 2000.
                start = start + up * (high - start.DotWith(up));
            }
            start = middle + start;
        } while (!IsFree(start));
        return start;
    }

    // Until what stands around is there, too.
    void LieAt(const TVector<double>& start) {
        const auto turn = [&] { return static_cast<float>(Draw(-3, 3)); };
        const N5mQuaternion turned = N5mQuaternion::FromAngles(turn(), turn(), turn());
        // The ship is put back in every frame for two seconds, so that it neither falls nor drifts
        // meanwhile.
        for (const double end = now + 2; now < end; Pass()) {
            MyShip().SetPosition(start);
            MyShip().SetOrientation(turned);
            MyShip().Stop();
        }
        // Being put somewhere else may look like a gate to LookAtShip, so the flags are cleared
        // only after the last frame here.
        isLost = wentThroughGate = false;
    }

    // ---- What becomes of him

    static double GetWay(const Flight& flight) {
        const LiveObject* const goal = flight.goal.empty() ? nullptr : Find(flight.goal);
        // Without a goal, or if it can't be found, the height above the ground is the way left.
        return goal ? (goal->GetPosition() - MyShip().GetPosition()).Length() : MyShip().altitude;
    }
    static double GetNearness(const Flight& flight) {
        const LiveObject* const goal = flight.goal.empty() ? nullptr : Find(flight.goal);
        // Larger goals are allowed more: for a radius of 400, flying into it has to end within 500
        // + 600 = 1100 m.
        return (flight.order == Action::AutopilotFlyInto ? 500 : 2000) + 1.5 * (goal ? goal->GetRadius() : 0);
    }

    static bool IsFollowing() { // for as long as the other one flies
        const AIShipTask* const task = MyShip().GetAI().GetTask(0);
        return task && std::string_view(task->GetTypeName()) == "Follow";
    }

    bool IsThere(const Flight& flight) const {
        const Ship& ship = MyShip();
        // Whatever ends the flight counts as being there, even a loss, so that nobody waits in
        // vain; Fly tells good ends from bad ones afterwards.
        if (isLost || wentThroughGate || Game().GetCurrentInterior() || ship.HasCollidable())
            return true;
        const AIShipTask* const task = ship.GetAI().GetTask(0);
        // Following has no end of its own, so being within 1000 m has to do.
        if (IsFollowing())
            return GetWay(flight) < 1000;
        const AutoLanding* const landing = ship.GetAI().FindAutoLanding();
        constexpr float low = 60, slow = 2;
        // The autopilot is done when its task is gone, or when the landing has come down to a slow
        // hover that waits for the pilot.
        return !task || (landing && landing->GetAction() == AutoLanding::Hover && ship.altitude < low &&
                         ship.GetSpeed() < slow);
    }

    // What he has come to rest on, though he hasn't landed.
    static std::string FindTouched() {
        ShipTarn& ship = MyShip();
        if (ship.HasCollidable() || ship.destroyed || Game().GetCurrentInterior())
            return "";
        constexpr float margin = 1.3f;
        for (const N5mVector& point : ship.GetCollisionPoints()) {
            // A ray goes from the middle of the ship through each collision point and 30 percent
            // beyond, so it also meets what the hull just touches. The first hit decides the name.
            const TVector<double> end =
                ship.GetPosition() + Widen(ToWorld(ship.GetOrientation(), point * margin));
            RayHit hit;
            if (!Collidable::RayCastAll(ship.GetPosition(), end, hit, &ship, AllCollisionKinds))
                continue;
            const auto* const object = dynamic_cast<const LiveObject*>(hit.collidable);
            return object && object->GetDescription() ? object->GetDescription()->Name.CharPtr()
                                                      : "the ground";
        }
        return "";
    }

    std::string Describe() const {
        const ShipTarn& ship = MyShip();
        const AIShipTask* const task = ship.GetAI().GetTask(0);
        // The first state that fits is named, so a wreck isn't said to stand, and a gate is
        // mentioned only when there is no task.
        const char* const state = ship.destroyed                ? "destroyed"
                                  : Game().GetCurrentInterior() ? "in the dock"
                                  : ship.HasCollidable()        ? "stands"
                                  : task                        ? task->GetTypeName()
                                  : wentThroughGate             ? "through the gate"
                                                                : "flies";
        char numbers[100];
        std::snprintf(numbers, sizeof numbers, ", %.0f m high, %.0f m/s, damage %.2f", ship.altitude,
                      ship.GetSpeed(), ship.GetDamageRatio());
        return state + std::string(numbers);
    }

    Player& player;
    Pilot pilot;
    std::string place;
    std::mt19937 random;
    TVector<double> lastPlace;
    // This counts played time over all flights and is never set back, so durations are
    // differences.
    double now = 0; // seconds
    float step = 0.02f;
    bool isLost = false, wentThroughGate = false;
};
