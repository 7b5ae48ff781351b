/*
 * Makes a race usable in scripts and implements the functions that create or find one. A race has
 * two sides: the record dmRace, which stays in its location, and a live QualificationRace, which
 * may be absent. RaceOwner holds the record weakly and finds the track and the live race anew for
 * each call. Read and Call first ask IsThere, and the functions behind them then work on the
 * record, on the live race, or on both so that the two agree.
 */
#include "scriptapi/race_value.h"

#include "engine/script/storage.h"
#include "game/running_game.h"
#include "mission/mission.h"
#include "mission/races.h"
#include "objects/physics/body_frame.h"
#include "scriptapi/scenario_functions.h"
#include "scriptapi/whereabouts.h"
#include "scriptapi/world_object.h"
#include "ships/ship.h"
#include "world/ship.h"
#include "world/track.h"
#include "world/world.h"

namespace {

// What a race value refers to. It owns neither the mission nor the record, so a value kept by a
// script can outlast both.
struct RaceOwner {
    WeakReference<Mission> mission;
    WeakReference<dmRace> record;

    // The order matters: the record may be gone, and one without a location no longer counts as a
    // race.
    bool IsThere() const { return mission && record && record->location; }
    // Searches by name in the race's own location. Null if nothing there has the name or if it
    // isn't a track.
    dmTrack* GetTrackRecord() const {
        return dynamic_cast<dmTrack*>(record->location->FindObject(record->TrackName.View()));
    }
    QualificationRace* GetRace() const { return FindRace(*mission, *record); } // null in another location
};

// The function runs only after IsThere has succeeded, which is why the functions below use
// mission, record and location without checking them.
template <auto Function>
ScriptResult Read(RaceOwner& owner, N5cHandle& value) {
    return owner.IsThere() && TakeScriptResult(value, Function(owner)) ? ScriptResult::Success
                                                                       : ScriptResult::InvalidIndex;
}

template <auto Function>
ScriptResult Call(RaceOwner& owner, N5cList& list, N5cHandle& result) {
    return owner.IsThere() && TakeScriptResult(result, Function(owner, CallArguments(list)))
               ? ScriptResult::Success
               : ScriptResult::InvalidCall;
}

using Result = std::optional<N5cHandle>; // without a value the call is refused

// ---- What is to be known

N5cHandle CountFlags(RaceOwner& owner) {
    // Counted in the record, so this works without a live race too.
    const dmTrack* const track = owner.GetTrackRecord();
    return ScriptNumber(track ? track->Flags.Count() : 0);
}

N5cHandle GetState(RaceOwner& owner) {
    // The state is used as an index, so these names must stay in the order of the values of
    // QualificationRace's states.
    constexpr const char* names[] = {"NotStarted", "InProgress", "Finished"};
    const QualificationRace* const race = owner.GetRace();
    return ScriptText(names[race ? race->GetState() : QualificationRace::NotStarted]);
}

N5cHandle GetLapTime(RaceOwner& owner) {
    const QualificationRace* const race = owner.GetRace();
    return ScriptNumber(race ? race->GetLapTime() : 0);
}

// Gives 0 without a live race and 1 when the race has no pacemaker.
N5cHandle IsForward(RaceOwner& owner) {
    const QualificationRace* const race = owner.GetRace();
    if (!race)
        return ScriptNumber(0);
    const Ship* const ship = race->GetPacemaker();
    if (!ship)
        return ScriptNumber(1);
    const Track& track = *race->GetTrack();
    const Whereabouts where = Locate(*ship->GetDescription());
    // The ship's forward axis goes from its own frame to the world and from there into the
    // track's, because the course is compared in the track's frame. An alignment of exactly 0
    // still counts as forward.
    const N5mVector heading = ToBody(track.GetOrientation(), ToWorld(where.orientation, {0, 0, 1}));
    return ScriptNumber(track.GetCourse().GetAlignment(track.ToCourse(where.position), heading) >= 0);
}

N5cHandle IsInTrack(RaceOwner& owner) {
    const QualificationRace* const race = owner.GetRace();
    const Whereabouts where = LocatePlayer(*owner.mission);
    // Positions can be compared only within one location, so that is tested before the course is
    // asked. The first test also keeps a null race from being dereferenced.
    return ScriptNumber(race && where.location == owner.record->location &&
                        race->GetTrack()->GetCourse().IsInside(race->GetTrack()->ToCourse(where.position)));
}

// ---- Flags

dmTrackFlag* FindFlag(const RaceOwner& owner, const CallArguments& arguments) {
    dmTrack* const track = owner.GetTrackRecord();
    // One comparison covers both ends: -1 becomes 4294967295 as an unsigned number and fails the
    // test against the count.
    const auto index = static_cast<std::uint32_t>(arguments.Integer(0));
    return track && index < track->Flags.Count() ? &track->Flags[index] : nullptr;
}

Result SetFlag(RaceOwner& owner, const CallArguments& arguments) {
    dmTrackFlag* const flag = FindFlag(owner, arguments);
    if (!flag)
        return {};
    // The record is changed in any case, the live track when there is one. The index was already
    // checked by FindFlag.
    flag->Color = arguments.Text(1);
    if (const QualificationRace* race = owner.GetRace())
        race->GetTrack()->SetFlagColour(static_cast<std::size_t>(arguments.Integer(0)),
                                        Track::FindColour(flag->Color.View()));
    // An empty handle is still a value, so the call succeeds. The {} above makes an empty optional
    // instead, which refuses it.
    return N5cHandle();
}

Result GetFlag(RaceOwner& owner, const CallArguments& arguments) {
    const dmTrackFlag* const flag = FindFlag(owner, arguments);
    if (!flag)
        return {};
    const QualificationRace* const race = owner.GetRace();
    // A live track answers for its own flag, and the record's colour serves when there is no live
    // race.
    return ScriptText(race ? N5String(Track::GetColourName(race->GetTrack()->GetFlagColour(
                                 static_cast<std::size_t>(arguments.Integer(0)))))
                           : flag->Color);
}

N5cHandle ResetFlags(RaceOwner& owner, const CallArguments& arguments) {
    const N5String colour = arguments.Text(0);
    if (dmTrack* track = owner.GetTrackRecord())
        for (dmTrackFlag& flag : track->Flags)
            flag.Color = colour;
    if (const QualificationRace* race = owner.GetRace())
        race->GetTrack()->SetAllFlagColours(Track::FindColour(colour.View()));
    return {};
}

// ---- The race

N5cHandle AddShip(RaceOwner& owner, const CallArguments& arguments) {
    // For other kinds of race the call does nothing, and its argument isn't even checked.
    if (owner.record->RaceType.CompareCString("competition") != 0)
        return {};
    dmShip& ship = NeedShip(arguments, 0, "race.addShip");
    QualificationRace* const race = owner.GetRace(); // before it would find the new name
    owner.record->AddRacer(ship.Name);
    // The cast gives null for a missing race too, so then the ship's name is just kept in the
    // record.
    if (auto* competition = dynamic_cast<CompetitionRace*>(race))
        competition->AddShip(ship);
    return {};
}

// Where the track isn't alive it begins as soon as the player comes there.
N5cHandle Start(RaceOwner& owner, const CallArguments& arguments) {
    dmShip& record = NeedShip(arguments, 0, "race.start");
    QualificationRace* const race = owner.GetRace();
    Ship* const ship = dynamic_cast<Ship*>(FindObjectByDescription(record));
    // At least one lap: a count of 0 or -3 becomes 1.
    const int laps = std::max(arguments.Integer(1), 1);
    // A live race needs a live ship, as Start dereferences it below. Without a live race the ship
    // may be absent.
    if (race && !ship)
        arguments.Refuse(0, "race.start", "a ship that is where the track is");
    if (race) {
        race->Start(*ship, laps);
    } else {
        owner.record->State = "InProgress";
        owner.record->Time = -1;
        owner.record->Laps = laps;
    }
    return {};
}

N5cHandle Stop(RaceOwner& owner, const CallArguments&) {
    if (QualificationRace* race = owner.GetRace()) {
        race->GetTrack()->SetAllFlagColours(Track::Red);
        race->Finish();
    }
    // Must come last. Without its location the record fails IsThere, and the race value is false
    // from then on.
    owner.record->location->RemoveVirtualObject(owner.record.Get());
    return {};
}

N5cHandle SelectStart(RaceOwner& owner, const CallArguments&) {
    const QualificationRace* const race = owner.GetRace();
    if (!race)
        return {};
    race->SelectStart();
    return {};
}

constexpr ScriptMember<RaceOwner> RaceMembers[] = {
    {.name = "resetFlags", .call = Call<ResetFlags>},
    {.name = "addShip", .call = Call<AddShip>},
    {.name = "setFlag", .call = Call<SetFlag>},
    {.name = "getFlag", .call = Call<GetFlag>},
    {.name = "start", .call = Call<Start>},
    {.name = "stop", .call = Call<Stop>},
    {.name = "selectStart", .call = Call<SelectStart>},
    {.name = "count", .read = Read<CountFlags>},
    {.name = "lapTime", .read = Read<GetLapTime>},
    {.name = "forwardDir", .read = Read<IsForward>},
    {.name = "inTrack", .read = Read<IsInTrack>},
    {.name = "state", .read = Read<GetState>},
};

// The script's value for a race. It stays valid as an object after the race is stopped, but is
// then false and has no members.
class N5cRace final : public N5cBoundObject<RaceOwner>, public N5cStorable {
public:
    explicit N5cRace(RaceOwner race)
        : N5cBoundObject(std::move(race), RaceMembers) {}

    bool IsTrue() override { return owner.IsThere(); }
    ScriptResult GetMember(N5cResource& key, N5cHandle& value, bool create) override {
        return IsTrue() ? N5cBoundObject::GetMember(key, value, create) : ScriptResult::InvalidIndex;
    }
    // Copies the references, not the race: both values speak of the same record.
    N5cHandle Clone() override { return N5cHandle::New<N5cRace>(owner); }
    // Written as a call that finds the race by name again, such as scenario.getRace("race0"), or
    // as 0 when it is gone. The name must therefore be unique in the world.
    void Store(Storage& storage) override {
        if (IsTrue())
            storage.WriteText("scenario.getRace(")
                .WriteQuoted(owner.record->Name.View(), '"', true)
                .WriteText(")");
        else
            storage.WriteText("0");
    }
};

} // namespace

const dmRace* AsRace(const N5cHandle& value) {
    const auto* const race = value.As<N5cRace>();
    return race && race->owner.IsThere() ? race->owner.record.Get() : nullptr;
}

// The record may be null; the value is then false.
N5cHandle MakeRaceValue(Mission& mission, dmRace* record) {
    return N5cHandle::New<N5cRace>(RaceOwner{&mission, record});
}

// ---- Functions of `scenario`

// A kind and a track.
N5cHandle MakeRace(Mission& mission, const CallArguments& arguments) {
    constexpr const char* kinds[] = {"qualification", "training", "competition"};
    const N5String wanted = arguments.Text(0);
    const auto* const kind =
        std::ranges::find_if(kinds, [&](const char* name) { return wanted.CompareCString(name) == 0; });
    // An unknown kind gives an empty result, whereas a wrong track is refused with a message.
    if (kind == std::end(kinds))
        return {};
    const auto* const track = dynamic_cast<const dmTrack*>(&NeedObject(arguments, 1, "scenario.race"));
    if (!track)
        arguments.Refuse(1, "scenario.race", "a track");
    // The record is filled in and named before it joins the world. An empty name makes the loop
    // below run at least once, and it ends at the first free number: with race0 and race1 taken,
    // the name is race2.
    auto made = std::make_unique<dmRace>();
    made->RaceType = *kind;
    made->State = "NotStarted";
    made->TrackName = track->Name;
    // A saved game keeps races by their names.
    for (unsigned number = 0;
         made->Name.IsEmpty() || mission.game.world->FindVirtualObject(made->Name.View()); ++number)
        made->Name = N5String::Format("race%u", number);
    // Ownership passes to the location here, so the race is used through the returned reference
    // from now on.
    auto& race = static_cast<dmRace&>(*track->location->AddVirtualObject(std::move(made)));
    FindRace(mission, race);
    return MakeRaceValue(mission, &race);
}

N5cHandle GetRaceByName(Mission& mission, const CallArguments& arguments) {
    // A name that isn't found and an object that is no race both give null, and so a false value.
    return MakeRaceValue(
        mission, dynamic_cast<dmRace*>(mission.game.world->FindVirtualObject(arguments.Text(0).View())));
}
