#pragma once

#include "ai/ai_ship.h"
#include "app/game_app.h"
#include "engine/core/random.h"
#include "engine/script/storage.h"
#include "engine/script/vm.h"
#include "objects/physics/body_frame.h"
#include "objects/physics/physics_solver.h"
#include "objects/scenario_tasks.h"
#include "ships/ship.h"
#include "tests/ai/orders.h"
#include "world/location.h"
#include "world/ship.h"
#include "world/weapon_info.h"
#include "world/world.h"

#include <functional>
#include <memory>
#include <string>
#include <vector>

// Empty space with ships of the game's own types, whose pilots do what they are told. Needs a graphics
// device, and the game's folder as the current one.
class Battlefield {
public:
    Battlefield() {
        SeedRandom(5);
        game.settingsPath = "tarn.ini";
        game.clock.fixedStepMode = true;
    }
    ~Battlefield() { game.DeleteAllTasks(); }

    // Metres to the right, up and ahead; every ship looks ahead at first.
    static TVector<double> At(double x, double y, double z) { return {x, 10'000'000 + y, z}; }

    // Tasks as scripts write them: a name and a table for each.
    Ship& Add(const char* type, const char* name, Side side, const TVector<double>& at,
              const std::string& tasks = "", int level = 3, const std::vector<const char*>& weapons = {}) {
        auto record = std::make_unique<dmShip>();
        record->Name = name;
        record->Hostility = side;
        record->Level = level;
        record->typeRecord = world.FindEquipment(type);
        record->ApplyTypeRecord();
        record->Weapons = static_cast<const dmShipInfo*>(record->typeRecord)->Weapons;
        for (std::size_t i = 0; i < weapons.size() && i < record->Weapons.Count(); ++i) {
            ShipWeapon& slot = record->Weapons[static_cast<std::uint32_t>(i)];
            slot.WeaponName = weapons[i];
            slot.MissilesLeft =
                static_cast<const dmWeaponInfo&>(*world.FindEquipment(weapons[i])).NumberMissiles;
        }
        record->Energy = 66;
        record->Altitude = 10'000'000;
        Ship& ship = Enter(static_cast<dmShip&>(*place.AddObject(std::move(record))), at);
        Order(ship, tasks);
        return ship;
    }

    // With the tasks that stand in its record.
    template <class Kind = Ship>
    Ship& Enter(dmShip& record, const TVector<double>& at) {
        auto* ship = new Kind(game);
        game.AddTask(ship);
        ship->SetSynchronous(true);
        ship->InitFromDescription(&record);
        ship->GetAI().SetLevel(record.Level);
        ship->Instantiate(); // else there is nothing to hit
        solver.AddPhysicalObject(ship);
        solver.AddCollidable(ship);
        ship->SetPosition(at);
        ship->SetOrientation({});
        return *ship;
    }

    // Turns a ship round.
    static void Turn(Ship& ship) { ship.SetOrientation(N5mQuaternion().SetAxisAngle({0, 1, 0}, 3.1415927)); }

    void Remove(Ship& ship) {
        dmShip* const record = ship.GetShipRecord();
        game.RemoveTask(&ship);
        place.RemoveObject(record);
    }

    // Lets two fight who meet head on. Gives the seconds until one is shot down, below 0 when it is the
    // first, and 0 when both are or nobody is.
    double Duel(const char* type, int level, int otherLevel, double longest) {
        Ship& one = Add(type, "One", Friend, At(0, 0, 0), "", level);
        Ship& other =
            Add(type, "Other", Enemy, At(0, 0, 2500), "'DiscreteAttack', {'Target' => 'One'}", otherLevel);
        Turn(other);
        Order(one, "'DiscreteAttack', {'Target' => 'Other'}");
        const double time = Fight(longest, [&] { return one.IsExploded() || other.IsExploded(); });
        const bool isOneLost = one.IsExploded(), isOtherLost = other.IsExploded();
        Remove(one);
        Remove(other);
        return isOneLost == isOtherLost ? 0 : isOneLost ? -time : time;
    }

    // Until the time is over or the watcher says that it has seen enough. Gives the seconds that it took.
    double Fight(
        double seconds, const std::function<bool()>& isDone = [] { return false; }) {
        double time = 0;
        for (; time < seconds && !isDone(); time += static_cast<double>(game.clock.fixedStep))
            Step();
        return time;
    }

    void Step() {
        Update();
        Move();
    }
    void Update() {
        scenarioTasks.Update(now);
        game.N5aApplication::Tick(now += static_cast<double>(game.clock.fixedStep));
    }
    void Move() { solver.Step(game.clock.frameTime); }

    GameApp game;
    dmWorld world{*game.vm};
    dmLocation& place = Clear();
    ArcadeSolver solver;
    ScenarioTasks scenarioTasks;
    double now = 0;

private:
    dmLocation& Clear() {
        world.Load("World.n5c");
        dmLocation& found = *world.FindLocation("Terna");
        while (found.GetObjectCount() > 0)
            found.RemoveObjectAt(0);
        return found;
    }
};
