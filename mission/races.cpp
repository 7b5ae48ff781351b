/*
 * Makes race records into tasks of the mission and leads a ship from flag to flag. HoldRaces goes
 * through the location's virtual objects and lets FindRace find or make the task of a race record.
 * The record keeps flag, laps, time and state, so a task made anew goes on from there. In a
 * running race Update adds the time, tests the next flag, has PassFlag count it, and then lets
 * Guide push the ship back from the edge. A track points back to its race, which the constructor
 * and Start set and the destructor clears.
 */
#include "mission/races.h"

#include "engine/core/string_table.h"
#include "engine/script/arguments.h"
#include "engine/script/vm.h"
#include "game/running_game.h"
#include "mission/mission.h"
#include "objects/object_value.h"
#include "objects/physics/body_frame.h"
#include "objects/physics/sphere_tests.h"
#include "player/ship_tarn.h"
#include "ships/ship.h"
#include "world/location.h"
#include "world/selection.h"

#include <algorithm>

// ---- Which races there are

namespace {

// The track is looked up by name in the record's own location and must be live at the moment. One
// without flags counts as none: the constructor clamps to the number of flags less one, and
// PassFlag divides by that number.
Track* FindTrack(const dmRace& record) {
    const dmLocationObject* const track = record.location && !record.TrackName.IsEmpty()
                                              ? record.location->FindObject(record.TrackName.View())
                                              : nullptr;
    auto* const live = track ? dynamic_cast<Track*>(FindObjectByDescription(*track)) : nullptr;
    return live && live->GetFlagCount() > 0 ? live : nullptr;
}

} // namespace

// A task for the same record is used again only while its track is there; otherwise a new one is
// made from the record. Null comes back without a track, and also for a race in progress while the
// player has no ship, as there would be nobody to start it with.
QualificationRace* FindRace(Mission& mission, dmRace& record) {
    if (auto* running = mission.tasks.Find<QualificationRace>(
            [&](const QualificationRace& race) { return race.IsOf(record) && race.GetTrack(); }))
        return running;
    Track* const track = FindTrack(record);
    ShipTarn* const player = mission.game.playerShip;
    const bool goesOn = record.State == "InProgress";
    if (!track || (goesOn && !player))
        return nullptr;
    std::unique_ptr<QualificationRace> made;
    if (record.RaceType.CompareCString("competition") == 0)
        made = std::make_unique<CompetitionRace>(mission, record, *track);
    else
        made = std::make_unique<QualificationRace>(mission, record, *track);
    auto& race = static_cast<QualificationRace&>(mission.tasks.Insert(std::move(made)));
    // The constructor takes up a race in progress only if its time is 0 or more. With a negative
    // time it is still NotStarted here and begins at flag 0, while a record with time 42.5 and
    // flag 3 goes on as it is.
    if (goesOn && race.GetState() != QualificationRace::InProgress)
        race.Start(*player, record.Laps);
    return &race;
}

// Only the pacemaker is compared, so a ship that merely competes in someone's race is not found by
// this.
const QualificationRace* FindRaceOf(const Mission& mission, const Ship& ship) {
    return mission.tasks.Find<QualificationRace>(
        [&](const QualificationRace& race) { return race.IsRunning() && race.GetPacemaker() == &ship; });
}

// The results are dropped: the call is made for the tasks that it leaves in the mission. Without a
// location the loop does not run.
void HoldRaces(Mission& mission) {
    const dmLocation* const location = mission.objects.GetLocation();
    for (std::uint32_t i = 0; location && i < location->GetVirtualObjectCount(); ++i)
        if (auto* race = dynamic_cast<dmRace*>(location->GetVirtualObject(i)))
            FindRace(mission, *race);
}

// ---- One ship

QualificationRace::QualificationRace(Mission& mission, dmRace& record, Track& track)
    : mission(mission)
    , record(&record)
    , track(&track)
    , racer(record.location->FindObject(record.Racer.View()))
    , state(record.State == "Finished"                         ? Finished
            : record.State == "InProgress" && record.Time >= 0 ? InProgress
                                                               : NotStarted)
    , guides(record.RaceType != "training") {
    track.race = this;
    // A record may name a flag that the track does not have: with 5 flags, 7 becomes 4 and -2
    // becomes 0. Later code uses the flag as an index without a check.
    record.Flag = std::clamp(record.Flag, 0, static_cast<int>(track.GetFlagCount()) - 1);
}

// Another race may have taken the track since, and its pointer must stay. The selected point is
// cleared only in a running race, since PassFlag has already cleared it at the finish.
QualificationRace::~QualificationRace() {
    Track* const held = GetTrack();
    if (held && held->race == this)
        held->race = nullptr;
    if (state == InProgress && GetSelectedWorldPoint())
        SelectWorldObject(nullptr);
}

Track* QualificationRace::GetTrack() const { return static_cast<Track*>(track.Get()); }

// The live ship is looked up anew from its record at each call. While there is none, Update
// returns early and the race's time stands still.
Ship* QualificationRace::GetPacemaker() const {
    return racer ? dynamic_cast<Ship*>(FindObjectByDescription(*racer)) : nullptr;
}

void QualificationRace::Post(const char* event, Details details) const {
    const N5cHandle message = MakeEvent("Race");
    message.Member("event").Set(event);
    for (const auto& [name, value] : details)
        message.Member(name).Set(value);
    if (record && raceValueMaker)
        message.Member("race").Set(raceValueMaker(mission, *record));
    mission.game.vm->PostEvent(message);
}

static void ShowFlag(const Track& course, std::size_t index, const char* text) {
    SelectWorldPoint(course.GetFlagPosition(index), course.GetCourse().flags[index].radius, Localise(text),
                     Friend);
}

// Flag 0 is the start only in the first lap: with 3 laps LapsLeft is 2 then, and 2 + 1 = 3. On a
// track with a single flag, start goes before finish.
void QualificationRace::SelectFlag() const {
    const auto flag = static_cast<std::size_t>(record->Flag);
    const bool isStart = flag == 0 && record->LapsLeft + 1 == record->Laps;
    const bool isFinish = flag + 1 == GetTrack()->GetFlagCount();
    ShowFlag(*GetTrack(), flag, isStart ? "hud_race_start" : isFinish ? "hud_race_finish" : "hud_race_flag");
}
void QualificationRace::SelectStart() const { ShowFlag(*GetTrack(), 0, "hud_race_start"); }

// Needs a live track and pacemaker, as neither is checked. The way is counted in gates: with 5
// gates, lap 2, flag 3 and 250 of 1000 metres left it is 5 + 3 - 0.25 = 7.75. A ship farther from
// the gate than the whole piece is long counts as being at the gate before; that also avoids a
// division by zero where both gates are the same.
RaceNews QualificationRace::GetNews() const {
    const Track& course = *GetTrack();
    const auto next = static_cast<std::size_t>(record->Flag), count = course.GetFlagCount();
    const int gates = static_cast<int>(count), lap = record->Laps - record->LapsLeft;
    const TVector<double> gate = course.GetFlagPosition(next);
    const double piece = (gate - course.GetFlagPosition((next + count - 1) % count)).Length(),
                 left = (gate - GetPacemaker()->GetPosition()).Length();
    RaceNews news{record->Time, record->Flag + 1, gates, lap, record->Laps};
    AddOthers(news, gates * (lap - 1) + record->Flag - (piece > left ? left / piece : 1));
    return news;
}

// Begins from the first flag whatever the state was. LapsLeft counts the laps after the current
// one, so 3 laps give 2.
void QualificationRace::Start(Ship& ship, int laps) {
    if (!record || !GetTrack())
        return;
    GetTrack()->race = this;
    racer = ship.GetDescription();
    record->Racer = racer->Name;
    record->State = "InProgress";
    state = InProgress;
    record->Laps = laps;
    record->LapsLeft = laps - 1;
    record->Flag = 0;
    record->Time = 0;
    // The record has to be complete by now, because SelectFlag reads flag and laps from it and the
    // event hands it to scripts.
    SelectFlag();
    Post("Started");
}

void QualificationRace::Update(float passed) {
    Track* const course = GetTrack();
    if (!record || !course)
        return Finish();
    Ship* const ship = GetPacemaker();
    if (state != InProgress || !ship)
        return;
    record->Time += static_cast<double>(passed);
    const auto flag = static_cast<std::size_t>(record->Flag);
    // The flag is tested against the whole way flown in this frame, traced back by the velocity.
    // At 500 metres per second and 0.1 seconds that is 50 metres, and a test of the position alone
    // could miss a small flag.
    const TVector<double> way = Widen(ship->GetVelocity()) * static_cast<double>(passed);
    if (SegmentHitsSphere(course->GetFlagPosition(flag), course->GetCourse().flags[flag].radius,
                          ship->GetPosition() - way, ship->GetPosition()))
        PassFlag();
    else if (const dmLocationObject* const chosen = GetSelectedWorldObject();
             chosen ? chosen == course->GetDescription() : !GetSelectedWorldPoint())
        SelectFlag(); // whom he had selected on the way is gone, or he means the track
    if (guides)
        Guide(*ship, *course);
}

// The flag wraps to 0 after the last one. With 2 laps and 4 flags the first wrap lowers LapsLeft
// from 1 to 0, and the second, after 8 flags, finds 0 and ends the race.
void QualificationRace::PassFlag() {
    const int count = static_cast<int>(GetTrack()->GetFlagCount()), passed = record->Flag;
    record->Flag = (passed + 1) % count;
    if (record->Flag == 0 && record->LapsLeft <= 0) {
        state = Finished;
        record->State = "Finished"; // or a saved game would begin it again
        SelectWorldObject(nullptr);
        Post("Finished", {{"place", ScriptNumber(GetPlace())}});
        return;
    }
    if (record->Flag == 0)
        --record->LapsLeft;
    SelectFlag();
    // The number is that of the flag just passed, counted from 0, while GetNews counts gates from
    // 1.
    Post("FlagPassed", {{"flag", ScriptNumber(passed)}});
}

namespace {

// What the edge of the course does at a place.
struct Edge {
    Edge(const Track& course, const TVector<double>& place) {
        N5mVector toCurve;
        // The course measures in its own coordinates, so the place is taken into them and the
        // direction is turned back to the world's.
        strength = course.GetCourse().GetDistanceScore(course.ToCourse(place), toCurve);
        inwards = ToWorld(course.GetOrientation(), toCurve);
    }
    float strength; // 0 to 1
    N5mVector inwards;
};

// Where the ship will be there in a second, it loses the speed outwards little by little; at the edge all of
// it.
N5mVector HoldInside(const Track& course, const TVector<double>& place, const N5mVector& velocity) {
    constexpr float apart = 20; // metres: edges are thin
    // The way of one second is tried in steps: 1000 metres per second give 50. Below 320 it stays
    // at 16 steps, and above 4000 at 200, where they lie farther apart.
    const int steps = std::clamp(static_cast<int>(velocity.Length() / apart), 16, 200);
    for (int i = 0; i <= steps; ++i) {
        const float time = static_cast<float>(i) / static_cast<float>(steps);
        const Edge edge(course, place + Widen(velocity * time));
        if (edge.strength <= 0)
            continue;
        // Speed along the edge or inwards costs nothing. At 300 metres per second straight
        // outwards, an edge met after 0.75 seconds takes 75.
        const float outwards = std::max(-velocity.DotWith(edge.inwards), 0.0f) * (1 - time);
        // At step 0 the ship is in the edge already, and flying along it must not keep it there.
        // With strength 0.5, speed 200 and 40 outwards, it gets 100 inwards.
        return edge.inwards * (i == 0 ? std::max(outwards, edge.strength * velocity.Length()) : outwards);
    }
    return {};
}

} // namespace

// The edge of the course holds whoever is there, or will be in a second.
void QualificationRace::Guide(Ship& ship, const Track& course) {
    constexpr float fastest = 500;                                           // metres per second
    // The last push is still part of the ship's velocity. Left in, it would be taken for the
    // ship's own speed and distort the next push.
    const N5mVector velocity = ship.GetVelocity() - std::exchange(held, {}); // without the edge
    const Edge here(course, ship.GetPosition()), ahead(course, ship.GetPosition() + Widen(velocity));
    // The stronger edge counts, here or a second ahead, so the ship is turned before it gets
    // there.
    const auto& [strength, direction] = ahead.strength > here.strength ? ahead : here;
    const float speed = std::min(velocity.Length(), fastest), mass = ship.GetMass();
    if (ship.GetPhysicsMode() == PhysicsMode::Simulator) {
        // The mass makes heavy and light ships react alike: strength 0.5 at 100 metres per second
        // gives 5 * 1.5 * 100 = 750 for each unit of mass.
        ship.AddWorldForceAtPoint(direction * (strength > 0 ? 5 * (strength + 1) * speed * mass : 0), {});
    } else { // ships have exactly the speeds of their engines there, and a force is one more speed
        held = HoldInside(course, ship.GetPosition(), velocity);
        ship.AddWorldForceAtPoint(held * mass, {});
    }
    // A ship at rest has no direction of flight from which the torque below could be made.
    if (strength <= 0 || speed <= 0)
        return;
    ship.ShowPull(strength, ToBody(ship.GetOrientation(), direction));
    // The axis is at right angles to the flight and to the way inwards. When both lie on one line
    // the product is zero, and the ship is not turned.
    ship.AddWorldTorque(Cross(WithLength(velocity, 1), direction) * (100 * mass));
}
