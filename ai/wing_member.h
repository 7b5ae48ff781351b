#pragma once

#include "ai/task_fly_to.h"
#include "objects/object_reference.h"

class Wing;

// Flies to a place beside a leader. Once there, the ship is held in it: it moves and turns as the leader
// does. A leader who is on his way takes along whoever is near.
//
//   "Leader"   his name
//   "Place"    in his frame, metres
//   "Tag"      the physical group of the wing; its members don't collide
//   "InPlace"  1 when it is there
class WingMember final : public TaskFlyTo {
public:
    using TaskFlyTo::TaskFlyTo;
    WingMember(const Wing& wing, Ship& leader, const N5mVector& place);
    ~WingMember() override;

    static int GetGroupOf(const Wing& wing);
    int GetGroup() const { return group; }
    bool IsInPlace() const { return inPlace; }
    const dmLocationObject* GetLeaderRecord() const { return leader.GetRecord(); }

    const char* GetTypeName() const override { return "WingMember"; }
    void Start() override;
    bool Step() override;
    void Load(const dmShip& record, std::uint32_t index) override;
    // Those of the wing are in the way, too, but for a ship that slides into its place.
    bool Skips(Collidable& collidable) override { return slides && TaskFlyTo::Skips(collidable); }
    bool KeepWithoutAutopilot() const override { return true; }
    bool MustReactAtOnce() const override { return true; }

private:
    void Describe(TaskRecord& record) override;
    void Approach(const Ship& to, const TVector<double>& point);
    bool CanComeAlong(const Ship& to, const N5mVector& way);
    void ComeAlong(const Ship& to);
    void Join(const Ship& to);
    void Hold(const Ship& to, const TVector<double>& point);
    void TurnWith(const Ship& to, float distance);

    ObjectRefEx leader;
    N5mVector place;
    bool aggressive = false; // kept for scripts
    bool isNew = true;       // it has never reached its place
    bool inPlace = false;
    int group = 0;
    bool slides = false;
};
