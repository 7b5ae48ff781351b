#pragma once

#include "engine/script/handle.h"
#include "objects/scenario_tasks.h"
#include "objects/track.h"
#include "world/race.h"

#include <initializer_list>
#include <utility>
#include <vector>

class Mission;
class TaskRacing;
class dmShip;

// What whoever flies in a race wants to know. Gates, laps and places count from 1.
struct RaceNews {
    double time; // seconds
    int gate, gates, lap, laps;
    int place = 1, racers = 1;
};

// A race of one ship, which is led from flag to flag, timed and held on the course. Scripts hear of it by
// "Race" events. It lives where its track does; its record says how far it is, also for a player who comes
// back.
class QualificationRace : public ScenarioTask, public TrackRace {
public:
    enum State { NotStarted, InProgress, Finished };

    QualificationRace(Mission& mission, dmRace& record, Track& track);
    ~QualificationRace() override;

    void Update(float time) override;
    virtual void Start(Ship& ship, int laps); // also while it runs, and when it is over

    bool IsOf(const dmRace& other) const { return record == &other; }
    Track* GetTrack() const; // null when it has gone: the race ends
    State GetState() const { return state; }
    void SelectStart() const; // shows the player where to fly
    RaceNews GetNews() const; // while it runs, with a pacemaker
    double GetLapTime() const { return state == Finished && record ? record->Time : -1; }

    bool IsRunning() const override { return state == InProgress; }
    Ship* GetPacemaker() const override; // the ship that races

protected:
    using Details = std::initializer_list<std::pair<const char*, N5cHandle>>;
    void Post(const char* event, Details details = {}) const;
    virtual int GetPlace() const { return 0; }                          // of the ship, at the finish
    virtual void AddOthers(RaceNews& /*news*/, double /*way*/) const {} // the ship's, in gates

    Mission& mission; // owns the race
    const WeakReference<dmRace> record;

private:
    void PassFlag();
    void SelectFlag() const; // the next one
    void Guide(Ship& ship, const Track& track);

    const LiveObjectPointer track;
    WeakReference<dmLocationObject> racer; // its ship may become another one
    State state = NotStarted;
    const bool guides;
    N5mVector held; // metres per second: what the edge of the course gave the ship in the last frame
};

// With others, whom pilots fly. They wait at the start, and count as started when they come by within a
// minute.
class CompetitionRace final : public QualificationRace {
public:
    CompetitionRace(Mission& mission, dmRace& record, Track& track);
    ~CompetitionRace() override;

    void Update(float time) override;
    void Start(Ship& ship, int laps) override;
    void AddShip(dmShip& ship); // once

private:
    struct Competitor {
        WeakReference<dmShip> record;
        std::uint32_t standing;    // in the race's record
        bool hasTask;              // he was given one
        double trackPosition = -1; // in the last frame, as TaskRacing gives it; -1 before the first one
        bool isThrough = false;    // the finish, in the last frame
    };

    int GetPlace() const override { return record->NextPlace; }
    void AddOthers(RaceNews& news, double way) const override;
    dmRaceStanding& GetStanding(const Competitor& competitor) const {
        return record->Standings[competitor.standing];
    }
    void Step(Competitor& competitor);
    float GetTimeInFinish(const Ship& ship) const;
    bool AreAllThrough() const;
    void GiveRacingTask(Competitor& competitor, Ship& ship) const;
    void FinishLap(Competitor& competitor, TaskRacing& task);
    float ChooseSpeed() const;

    std::vector<Competitor> competitors;
};

// The race that is held on a record's track, which begins when it is asked for; null where there is no track.
QualificationRace* FindRace(Mission& mission, dmRace& record);
// The one in which a ship flies; null for none.
const QualificationRace* FindRaceOf(const Mission& mission, const Ship& ship);
// Once a frame: those of the player's location.
void HoldRaces(Mission& mission);

// A race as scripts hold it. Whoever binds races to scripts sets the maker.
using RaceValueMaker = N5cHandle (*)(Mission& mission, dmRace& record);
inline RaceValueMaker raceValueMaker = nullptr;
