#pragma once

#include "objects/physics/collidable.h"

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

class AIShip;
class AIShipTask;
class dmShip;
class Ship;
class TaskRecord;

// Hears of a task's end.
class AIShipTaskEvents {
public:
    virtual void OnTaskFinished(AIShipTask& /*task*/) {}

protected:
    ~AIShipTaskEvents() = default;
};

// Something that a pilot does: fly to a point, dock, attack. Missions give tasks by their names; parameters
// and state stand in the ship's record. A task touches only what a player could touch: engines, steering,
// triggers.
//
// It is the filter of its own tests for obstacles: they pass by what it flies to.
class AIShipTask : public Collidable::SphereCollisionFilter {
public:
    enum Status : int { Active = 0, Suspended = 1, Completed = 2 };

    AIShipTask(std::uint32_t priority, AIShipTaskEvents* listener)
        : priority(priority)
        , listener(listener) {}
    virtual ~AIShipTask() = default;
    AIShipTask(const AIShipTask&) = delete;
    AIShipTask& operator=(const AIShipTask&) = delete;

    virtual const char* GetTypeName() const = 0;

    virtual void Start() { SetAfterburnerWanted(afterburnerWanted); } // in a pilot's list, before Load
    // A frame's work. True: no task of lower priority gets this frame. A task that is through sets its
    // status.
    virtual bool Step() = 0;
    virtual void Finish(); // not when the whole list is dropped

    // From and into one element of the record's list, as Describe says.
    virtual void Load(const dmShip& record, std::uint32_t index);
    virtual void Save(dmShip& record, std::uint32_t index);

    virtual bool FilterTaskObject(const LiveObject& /*object*/) { return false; } // one that is no obstacle
    bool Skips(Collidable& collidable) override; // those of its own group, too

    virtual bool IsRefusable() const { return false; }          // a reflex: one at a time
    virtual bool KeepWithoutAutopilot() const { return false; } // while the ship's autopilot is broken
    virtual bool IsLookout() const { return false; }            // it goes on beside others, and is no work
    virtual bool MustReactAtOnce() const { return false; }      // its throttles never wait
    virtual std::string GetDebugText() const { return "/" + std::string(GetTypeName()) + "\n"; }

    // The afterburner is used as long as it is wanted and has charge.
    void SetAfterburnerWanted(bool wanted);
    void KeepAfterburner(); // in each frame: off when it is empty, on again when it is full

    // ---- Steering. Directions and offsets are those of the location.

    void TurnToward(const N5mVector& direction); // if nobody has a better reason, see helm.h

    struct Way {
        N5mVector heading;   // of unit length
        float clearance = 0; // metres that are free along it
    };
    struct WayLimits {
        float minimumHeight = 0;                            // metres above the ground
        const TArray<TVector<double>>* keepClear = nullptr; // points that obstacles leave free
    };
    // The way to somewhere around obstacles and hills. At first the clearance is that of the direct way.
    Way FlyToward(const N5mVector& offset, float clearance, const WayLimits& limits);
    Way FlyToward(const N5mVector& offset, float clearance) { return FlyToward(offset, clearance, {}); }

    Ship& GetShip() const;

    Status status = Active;
    std::uint32_t priority;     // higher ones come first
    AIShipTaskEvents* listener; // may be null
    AIShip* owner = nullptr;
    float elapsed = 0; // seconds of its own work

protected:
    virtual void Describe(TaskRecord& record);
    void Post(const char* event, const char* reason = nullptr) const; // tells scripts about this ship

private:
    bool afterburnerWanted = false;
};

// ---- The tasks by their names, which are compared exactly. The list stands in ai_ship_tasks.cpp.

struct AIShipTaskKind {
    const char* name;
    std::unique_ptr<AIShipTask> (*create)(std::uint32_t priority, AIShipTaskEvents* listener);
};

// Null for an unknown name.
std::unique_ptr<AIShipTask> CreateAIShipTask(std::string_view name, std::uint32_t priority,
                                             AIShipTaskEvents* listener);

// One more, that stays until the program ends, for tests.
void RegisterAIShipTask(const AIShipTaskKind& kind);
