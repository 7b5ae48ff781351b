#pragma once

#include "engine/core/all_collection.h"
#include "engine/core/text.h"
#include "engine/core/vector.h"
#include "engine/script/handle.h"
#include "objects/object_pointer.h"
#include "objects/scenario_tasks.h"

#include <cstdint>
#include <string_view>
#include <vector>

class GameScene;
class Ship;
class WingMember;
class dmShip;

// Ships that a mission lets fly together. The first one leads, the others keep their places around it.
// Members may be in other locations: they take their places when they are where the player is.
//
// Scripts hear of "WingLeaderDestroyed", "WingShipInactive" (it has nothing to do, or comes while there is no
// formation) and "WingShipJoin" (it has reached its place).
class Wing final : public ScenarioTask, public AllCollection<Wing> {
public:
    enum Formation { None, Line, Claw, Cross, Vee, Wall, Carpet, ReverseVee, Chaotic };
    static const char* GetFormationName(Formation formation);
    static Formation FindFormation(std::string_view name); // letter case doesn't matter; None for others

    Wing(GameScene& game, std::uint32_t id); // without an id it takes the first free one
    ~Wing() override;

    static Wing* Find(std::uint32_t id);
    static Wing* FindOf(const Ship& ship);      // to which it belongs
    static Wing* FindLedBy(const Ship& leader); // null for none, as above

    // ---- Members. A place that was left stays free for the next one, and nobody moves up.

    void Add(dmShip& record);          // at the first free place
    void Append(dmShip* record);       // null leaves a place free
    void Remove(const dmShip& record); // the last one stays
    bool Has(const dmShip& record) const { return IndexOf(record) >= 0; }
    std::size_t GetPlaceCount() const { return members.size(); }
    dmShip* GetRecord(std::size_t place) const; // null for a free place; the first is the leader's
    Ship* GetLeader() const;                    // null while it isn't in the player's location
    void SetLeader(dmShip& record);

    // ---- Flying

    void SetFormation(Formation newFormation); // None: everybody flies by himself
    bool IsGrouped() const;                    // all have reached their places
    // In the leader's frame, for the members from 0 up.
    N5mVector GetOffset(int member) const;

    void Disband(); // and ends

    void Update(float time) override;
    void Store(Storage& storage) const override;

    const std::uint32_t id;

private:
    struct Member {
        WeakReference<dmShip> record; // of a free place: none
        LiveObjectPointer ship;
        int patience = 0; // frames until it does what the leader does; 0: it has a task
    };

    int IndexOf(const dmShip& record) const;
    Ship* GetShip(std::size_t place) const;
    void FindShip(std::size_t place);

    void AssignTask(std::size_t place);
    void AssignAll();
    void Greet(std::size_t place);
    const WingMember* FindTask(std::size_t place) const; // null when it has none, or isn't here
    void ReportInactive(std::size_t place);
    void Leave(std::size_t place);

    void LoseLeader();
    std::size_t FindHeir() const; // the leader's; 0 for none
    void PromoteNext();
    void CopyLeadersTasks(std::size_t place);
    void KeepMembersBusy();
    void WaitForMembers(float time);
    void ReleaseLeader();

    N5cHandle MakeEvent(const char* type) const;

    GameScene& game;
    Formation formation = None;
    std::vector<Member> members;
    float spacing = 30;     // metres; at least the radius of the largest ship
    float idle = 0;         // seconds that the leader has waited
    LiveObjectPointer held; // the leader who stands still meanwhile
};

// A wing as scripts hold it. Whoever binds wings to scripts sets the maker.
using WingValueMaker = N5cHandle (*)(Wing& wing);
inline WingValueMaker wingValueMaker = nullptr;
