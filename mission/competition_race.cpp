/*
 * Flies a field of ships round a track against the player and hands out their places. Each
 * competitor ties a ship's record to an entry in the Standings of the race record. Start clears
 * these entries and opens the start window; after that Update sorts the ships by their time in the
 * finish flag and takes them through Step, which gives them their task, notes the start, counts
 * laps and sets the speed. FinishLap draws places from NextPlace in the race record. Ships are
 * looked up anew from their records, since one may be unloaded or destroyed between frames.
 */
#include "ai/ai_ship.h"
#include "ai/task_racing.h"
#include "engine/core/random.h"
#include "engine/script/arguments.h"
#include "engine/script/table.h"
#include "mission/mission.h"
#include "mission/races.h"
#include "objects/object_value.h"
#include "ships/ship.h"
#include "world/location.h"
#include "world/ship.h"

#include <algorithm>
#include <functional>
#include <map>

namespace {

constexpr float StartTime = 60; // seconds

// Null for a record that is gone, has no live ship, or whose ship is still loading or has
// exploded. Callers take null as "not flying now".
Ship* FindShip(const WeakReference<dmShip>& record) {
    Ship* const ship = record ? dynamic_cast<Ship*>(FindObjectByDescription(*record)) : nullptr;
    return ship && ship->IsLoaded() && !ship->IsExploded() ? ship : nullptr;
}

} // namespace

CompetitionRace::CompetitionRace(Mission& mission, dmRace& record, Track& track)
    : QualificationRace(mission, record, track) {
    for (const N5String& name : record.racers)
        if (auto* ship = dynamic_cast<dmShip*>(record.location->FindObject(name.View())))
            AddShip(*ship);
    // A window that is still open in the record needs its green flag again, since Start does not
    // run for it.
    if (record.StartWindow > 0)
        track.SetFlagColour(0, Track::Green);
}

CompetitionRace::~CompetitionRace() {
    // Without the race nobody would end these tasks, so the ships would go on flying laps.
    for (const Competitor& competitor : competitors)
        if (Ship* ship = FindShip(competitor.record))
            if (TaskRacing* task = TaskRacing::FindOf(*ship))
                task->status = AIShipTask::Completed;
}

void CompetitionRace::AddShip(dmShip& ship) {
    if (std::ranges::any_of(competitors, [&](const Competitor& known) { return known.record == &ship; }))
        return;
    TArray<dmRaceStanding>& all = record->Standings;
    const auto known = std::ranges::find(all, ship.Name, &dmRaceStanding::Name);
    // An index, not an address: later ships may add entries and so move the array. For a new ship
    // it equals the old count, which is just where Add puts the entry.
    const auto standing = static_cast<std::uint32_t>(known - all.begin());
    if (standing == all.Count())
        all.Add({ship.Name, 0.9 + 0.05 * static_cast<double>(RandomFraction())});
    competitors.push_back({&ship, standing, all[standing].Place > 0});
}

void CompetitionRace::Start(Ship& ship, int newLaps) {
    QualificationRace::Start(ship, newLaps);
    Track* const track = GetTrack();
    if (!record || !track)
        return;
    track->SetAllFlagColours(Track::Red);
    track->SetFlagColour(0, Track::Green);
    record->NextPlace = 1;
    record->LostPosted = false;
    record->StartWindow = StartTime;
    for (Competitor& competitor : competitors) {
        dmRaceStanding& standing = GetStanding(competitor);
        // Must come before Place is cleared below. A ship that came second has lost its task in
        // FinishLap, so false here makes Step give it a new one; a ship with place 0 keeps the one
        // it has.
        competitor.hasTask = competitor.hasTask && standing.Place == 0; // who was through flies again
        standing.Started = false;
        standing.Laps = standing.Place = 0;
    }
}

void CompetitionRace::Update(float time) {
    // The subtraction happens only while the window is open, so the flag turns red once, in the
    // frame that takes the rest to 0 or below.
    if (record && record->StartWindow > 0 && (record->StartWindow -= time) <= 0 && GetTrack())
        GetTrack()->SetFlagColour(0, Track::Red);
    if (!record || !GetTrack())
        return QualificationRace::Update(time);
    // Several may come through in one frame: whoever has been there for longer was first.
    std::multimap<float, Competitor*, std::greater<>> order;
    for (Competitor& competitor : competitors)
        if (const Ship* ship = FindShip(competitor.record))
            order.emplace(GetTimeInFinish(*ship), &competitor);
    const int nextPlace = record->NextPlace;
    const Ship* const player = GetPacemaker();
    // The order is descending, so this is the first ship that has not been in the finish longer
    // than the player. With ships at 0.4, 0.1 and -2 seconds and the player at 0.1, only the first
    // steps before him; a tie goes to the player. Without a player all step after the base update.
    const auto behindHim = player ? order.lower_bound(GetTimeInFinish(*player)) : order.begin();
    for (auto next = order.begin(); next != behindHim; ++next)
        Step(*next->second);
    QualificationRace::Update(time);
    for (auto next = behindHim; next != order.end(); ++next)
        Step(*next->second);
    // Checked only in a frame in which a place was given; LostPosted then keeps the event from
    // being posted twice.
    if (record->NextPlace != nextPlace && AreAllThrough() && !std::exchange(record->LostPosted, true))
        Post("RaceLost");
}

bool CompetitionRace::AreAllThrough() const {
    // A ship that never started, or that was destroyed on the way, holds nobody up. With no
    // competitors the answer is true.
    return std::ranges::none_of(competitors, [&](const Competitor& competitor) {
        const dmRaceStanding& standing = GetStanding(competitor);
        return standing.Started && standing.Place == 0 && FindShip(competitor.record);
    });
}

// Seconds; below 0 on the way there. For the player a flag begins at its edge, and so it does for others:
// else he would overtake them there.
float CompetitionRace::GetTimeInFinish(const Ship& ship) const {
    // Needs a track with at least one flag. With a radius of 100, a ship 60 away at speed 20 gets
    // 2 seconds, and one 160 away gets -3. The lower limit of 1 for the speed keeps a standing
    // ship from dividing by zero.
    const Track& track = *GetTrack();
    const std::size_t finish = track.GetFlagCount() - 1;
    const auto away = static_cast<float>((track.GetFlagPosition(finish) - ship.GetPosition()).Length());
    return (track.GetCourse().flags[finish].radius - away) / std::max(ship.GetSpeed(), 1.0f);
}

// Whoever is through has his place, and whoever waits at the start is behind all others.
void CompetitionRace::AddOthers(RaceNews& news, double way) const {
    for (const Competitor& competitor : competitors) {
        Ship* const ship = FindShip(competitor.record);
        const TaskRacing* const task = ship ? TaskRacing::FindOf(*ship) : nullptr;
        const dmRaceStanding& standing = GetStanding(competitor);
        // Past this line a ship without a task has a place, and the test of Place below comes
        // first, so the task is not read when it is null.
        if (!task && standing.Place == 0)
            continue;
        // A lap is counted at the finish flag, while the position is still near the end of the old
        // lap. With 10 gates, 1 lap and position 0.97 the way is 9.7, not 19.7. One still waiting
        // to start at 0.95 gets -0.5.
        const bool isBeforeStart = competitor.isThrough || !standing.Started;
        const int behindHim = news.gates * (standing.Laps - (isBeforeStart ? 1 : 0));
        ++news.racers;
        news.place += standing.Place > 0 || behindHim + news.gates * task->GetPosition() > way ? 1 : 0;
    }
}

void CompetitionRace::Step(Competitor& competitor) {
    Ship* const ship = FindShip(competitor.record);
    if (!ship)
        return;
    if (!std::exchange(competitor.hasTask, true))
        GiveRacingTask(competitor, *ship);
    TaskRacing* const task = TaskRacing::FindOf(*ship); // scripts may have given him something else to do
    if (!task)
        return;
    dmRaceStanding& standing = GetStanding(competitor);
    const double now = task->GetTrackPosition(), before = std::exchange(competitor.trackPosition, now);
    // In the first half of the lap nearness to the last flag does not count, since the course may
    // pass close to it.
    const bool isThrough = now > 1 || (now > 0.5 && GetTimeInFinish(*ship) > 0);
    const bool wasThrough = std::exchange(competitor.isThrough, isThrough);
    // The position falls back from above 1 when a new lap begins, as from 1.95 to 0.02. That is a
    // start only while the window is open and no lap has been flown.
    if (before > 1 && now < 1 && IsRunning() && record->StartWindow > 0 && standing.Laps == 0) {
        standing.Started = true;
        Post("ShipStarted", {{"ship", MakeObjectValue(competitor.record.Get())}});
    } else if (before >= 0 && !wasThrough && isThrough && standing.Started) {
        FinishLap(competitor, *task);
    }
    constexpr double line = 1.8; // he waits there
    // Speed 0 holds a ship here until the window opens. The branch below then sends it off, and
    // also gives a fresh task its first speed, as GiveRacingTask orders 0.
    if (now > line && record->StartWindow <= 0 && standing.Laps == 0)
        task->racingSpeed = 0;
    else if (task->racingSpeed <= 0)
        task->racingSpeed = ChooseSpeed();
}

float CompetitionRace::ChooseSpeed() const {
    const dmLocationObject* const track = GetTrack()->GetDescription();
    // With a RandomFraction of 0.5 this gives 2250 at an asteroid and 300 elsewhere.
    const bool isFar = track && track->location && track->location->kind == LocationKind::Asteroid;
    return isFar ? 1500 + 1500 * RandomFraction() : 250 + 100 * RandomFraction();
}

void CompetitionRace::FinishLap(Competitor& competitor, TaskRacing& task) {
    const N5cHandle ship = MakeObjectValue(competitor.record.Get());
    dmRaceStanding& standing = GetStanding(competitor);
    // In a race of 3 laps the first two crossings post loops 1 and 2, and the third goes on to
    // take a place.
    if (++standing.Laps < record->Laps)
        return Post("LoopFinished", {{"ship", ship}, {"loop", ScriptNumber(standing.Laps)}});
    standing.Laps = 0;
    standing.Started = false;
    // With NextPlace 2 a ship gets place 2 while the player still flies, and 3 once he does not;
    // NextPlace becomes 3 either way.
    standing.Place = record->NextPlace++ + (IsRunning() ? 0 : 1); // the player has the place before
    // Kept for the next race: GiveRacingTask starts the new task from here.
    standing.Position = task.GetPosition();
    task.status = AIShipTask::Completed;
    Post("ShipFinished", {{"ship", ship}, {"place", ScriptNumber(standing.Place)}});
}

// One that he has is kept: a saved game brings it back.
void CompetitionRace::GiveRacingTask(Competitor& competitor, Ship& ship) const {
    if (TaskRacing* task = TaskRacing::FindOf(ship)) {
        task->looped = true;
        return;
    }
    dmShip& racer = *competitor.record;
    dmShipTask order{"Racing", N5cHandle::New<N5cTable>()};
    order.Parameters.Member("Track").Set(GetTrack()->GetName());
    order.Parameters.Member("Position").Set(GetStanding(competitor).Position);
    order.Parameters.Member("Speed").Set(0);
    order.Parameters.Member("Looped").Set(1);
    // The order goes into the record first, because Load reads it from there, as the last entry.
    racer.AI.Add(order);
    const int index = ship.GetAI().AddTask("Racing");
    if (index >= 0)
        ship.GetAI().GetTask(index)->Load(racer, racer.AI.Count() - 1);
}
