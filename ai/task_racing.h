#pragma once

#include "ai/ai_ship_task.h"
#include "engine/core/quaternion.h"
#include "engine/core/vector.h"
#include "objects/object_reference.h"

#include <vector>

class Track;

// Flies round a race's track as on rails, beside those who do the same. Leaders wait for the player when he
// is a little behind, and those behind him catch up.
//
//   "Track"     its name
//   "Speed"     metres per second
//   "Position"  where it is on its way round, 0 to 1
//   "Looped"    1: it goes on after a round
//   "Pace"      metres per second with which it goes on; without it, it begins with its speed
//   "Place"     its own on a ring around the track, radians
class TaskRacing final : public AIShipTask {
public:
    TaskRacing(std::uint32_t priority, AIShipTaskEvents* listener);
    ~TaskRacing() override;

    const char* GetTypeName() const override { return "Racing"; }
    bool Step() override;

    // That of a ship's pilot; null without one, and for one that is through.
    static TaskRacing* FindOf(Ship& ship);

    // From the first flag to the last as 0 to 1; on the way back to the first up to 2.
    double GetTrackPosition() const;
    double GetPosition() const { return position; } // 0 to 1 for a whole round

    float racingSpeed = 0; // metres per second, while nobody has to be waited for
    bool looped = false;

private:
    void Describe(TaskRecord& record) override;

    // Where it should be, in the location.
    struct Rails {
        TVector<double> point;
        N5mVector ahead, up, right;
    };
    Rails FindRails() const;

    float GetWantedSpeed(const Track& track) const;
    bool IsFree(const Rails& rails, float angle) const;
    void Avoid(const Rails& rails, float wanted, float time);
    void PlaceShip(const Rails& rails, float time) const;

    ObjectRefEx track;
    double position = 0;
    float speed = -1;         // below 0 until it starts
    float place;              // on a ring around the rails, radians: each racer has his own
    float wantedAngle, angle; // on that ring; another one while somebody is in the way
};
