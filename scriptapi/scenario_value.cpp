/*
 * Builds the `scenario` object through which scripts reach the running mission. A read first
 * checks whether the player is in a jump, when functions that act on the surroundings are replaced
 * by ones that wait for arrival; then people may answer by name, and last come the member tables.
 * Table entries go through a weak reference to the mission to functions here or in
 * scenario_functions.h. RegisterScenario installs the makers that turn ships, objects, people,
 * wings and races into script values, and only then publishes the object as a global.
 */
#include "scriptapi/scenario_value.h"

#include "ai/wing.h"
#include "engine/script/storage.h"
#include "engine/script/table.h"
#include "engine/script/vm.h"
#include "game/hud.h"
#include "game/input/action_bindings.h"
#include "game/running_game.h"
#include "mission/mission.h"
#include "mission/object_watch.h"
#include "mission/races.h"
#include "mission/timeouts.h"
#include "objects/location.h"
#include "objects/object_value.h"
#include "objects/scenario.h"
#include "people/character.h"
#include "player/ship_tarn.h"
#include "scriptapi/character_value.h"
#include "scriptapi/meteors_value.h"
#include "scriptapi/mission_value.h"
#include "scriptapi/race_value.h"
#include "scriptapi/room_value.h"
#include "scriptapi/scenario_functions.h"
#include "scriptapi/ship_value.h"
#include "scriptapi/spline_value.h"
#include "scriptapi/timeout_values.h"
#include "scriptapi/whereabouts.h"
#include "scriptapi/wing_value.h"
#include "world/world.h"

#include <algorithm>

namespace {

using Arguments = CallArguments;

// ---- Time

N5cHandle SetTimeout(Mission& mission, const Arguments& arguments) {
    constexpr char name[] = "scenario.setTimeout";
    // Both arguments are required and are read before the task is inserted, so a bad call leaves
    // no half-made timeout behind.
    const N5String text = arguments.NeedText(0, name);
    mission.tasks.Insert(std::make_unique<ScriptTimeout>(text, arguments.NeedFloat(1, name)));
    return {};
}

// Text, interval, whether it repeats, the rest until the first time, its number.
N5cHandle CreateTimeout(Mission& mission, const Arguments& arguments) {
    // A number of 0 means that the script doesn't care, and a free one is found. Any other is
    // taken as given, without a check here that it is unused.
    const auto wanted = static_cast<std::uint32_t>(arguments.Integer(4));
    auto timeout =
        std::make_unique<STimeout>(arguments.Text(0), arguments.Float(1), arguments.Flag(2),
                                   arguments.Float(3, -1), wanted ? wanted : mission.FindFreeTimeoutId());
    // The list of tasks takes ownership and returns the task by its base type. The cast back is
    // sound because the object was made as an STimeout just above.
    return MakeTimeoutValue(static_cast<STimeout&>(mission.tasks.Insert(std::move(timeout))));
}

// Gives an empty handle if no timeout has that number, so scripts can test the result.
N5cHandle FindTimeout(Mission& mission, const Arguments& arguments) {
    const auto id = static_cast<std::uint32_t>(arguments.Integer(0));
    STimeout* found = mission.tasks.Find<STimeout>([&](const STimeout& timeout) { return timeout.id == id; });
    return found ? MakeTimeoutValue(*found) : N5cHandle();
}

N5cHandle MakeTimer(Mission& mission, const Arguments& arguments) {
    return MakeTimerValue(mission, arguments.Number(0));
}

// ---- Objects

N5cHandle WatchObject(Mission& mission, const Arguments& arguments) {
    constexpr char function[] = "scenario.watchObject";
    const N5String name = arguments.NeedText(0, function);
    const float radius = arguments.NeedFloat(1, function);
    // The third text is required too; it is read while the arguments are gathered, before anything
    // is inserted.
    mission.tasks.Insert(std::make_unique<WatchedBase>(mission.game, name, radius,
                                                       arguments.NeedText(2, function), arguments.Flag(3)));
    return {};
}

N5cHandle StopWatchObject(Mission& mission, const Arguments& arguments) {
    const N5String name = arguments.Text(0);
    // A watch asked for during a jump may still be waiting as an errand, so those are dropped as
    // well as the running ones. The text stops after the quoted name, as in
    // scenario.watchObject('Base', because the radius and the rest aren't known here. The name is
    // escaped so that quotes in it don't spoil the comparison.
    mission.DropErrands("scenario.watchObject('" + std::string(EscapeScriptText(name)) + "'");
    // Several watches may share a name, hence the loop. It relies on Find no longer returning a
    // watch once Finish has been called; otherwise it would not end.
    while (auto* watch =
               mission.tasks.Find<WatchedBase>([&](const WatchedBase& task) { return task.name == name; }))
        watch->Finish();
    return {};
}

// Sends a text to the pager and returns it as the script gave it, not the version with the inputs
// named. Without a scenario to show it in, returning the text is all that happens.
N5cHandle ShowPage(Mission& mission, const Arguments& arguments) {
    const N5String text = arguments.Text(0);
    const RunningGame& game = mission.game;
    if (!game.scenario)
        return ScriptText(text);
    const bool isLost = game.playerShip && game.playerShip->destroyed; // he reads what to do about that
    // Only an explicit false in the second argument comes this way; leaving it out means a new
    // message. The text goes into the history unchanged. The `news` declared in the next condition
    // remains in scope for the last branch, so both use the text with its inputs named.
    if (arguments.Has(1) && !arguments.Flag(1))                        // from a saved game
        game.scenario->pager.AddToHistory(text.View());
    else if (const std::string news = game.actionBindings->NameInputs(text.CharPtr()); isLost)
        game.scenario->pager.AddToHistory(news);
    else
        game.scenario->pager.Add(news, Pager::Speech);
    return ScriptText(text);
}

// Does nothing while there is no HUD menu.
N5cHandle ShowResults(Mission& mission, const Arguments&) {
    if (mission.game.hudMenu)
        mission.game.hudMenu->ShowStatistics();
    return {};
}

// Reads as the empty text before the player has a location.
N5cHandle GetCurrentWorld(Mission& mission) {
    const dmLocation* const location = FindPlayerLocation(mission);
    return ScriptText(location ? location->Name : N5String());
}

// Looks the object up in the world by the player's object name instead of using game.playerShip,
// so it yields the value of the world's record. With no world, or no such object, the maker
// receives null.
N5cHandle GetPlayerShip(Mission& mission) {
    const RunningGame& game = mission.game;
    return MakeObjectValue(game.world ? game.world->FindObject(game.playerObjectName) : nullptr);
}

// ---- The player's ship

// Until there is a ship, a global keeps it.
constexpr char SwitchGlobal[] = "ManualSwitchViewMode";

// The ship's own flag wins. Without a ship the global is read, and if no script has set that
// either, the answer is 1: switching is allowed.
N5cHandle MaySwitchCamera(Mission& mission) {
    if (const ShipTarn* ship = mission.game.playerShip)
        return ScriptNumber(ship->manualSwitchViewMode);
    const N5cHandle globals = mission.game.vm->GetGlobalTable();
    return globals.HasMember(SwitchGlobal) ? globals.Member(SwitchGlobal) : ScriptNumber(1);
}

// The ship gets a plain yes or no, any number but 0 being yes. The global keeps the script's value
// as it is, and MaySwitchCamera hands that same value back.
void AllowCameraSwitch(Mission& mission, const N5cHandle& value) {
    TakeAlong(mission, "scenario.allowCameraSwitch", value, Errand::Player);
    if (ShipTarn* ship = mission.game.playerShip)
        ship->manualSwitchViewMode = value.GetNumber() != 0;
    else
        mission.game.vm->GetGlobalTable().Member(SwitchGlobal).Set(value);
}

// Reads 0 without a ship or without its record.
N5cHandle NeedsNoFuel(Mission& mission) {
    const dmShip* const ship = mission.game.playerShip ? mission.game.playerShip->GetShipRecord() : nullptr;
    return ScriptNumber(ship && ship->RelaxedNoFuel);
}

// Without a ship's record the write is dropped. Unlike the camera switch, no global keeps it for
// later.
void RelaxFuel(Mission& mission, const N5cHandle& value) {
    if (dmShip* ship = mission.game.playerShip ? mission.game.playerShip->GetShipRecord() : nullptr)
        ship->RelaxedNoFuel = value.GetNumber() != 0;
}

template <float ShipTarn::*Factor>
N5cHandle ReadFactor(Mission& mission) {
    // Without a ship the factor reads as 1. Both branches are made double so that the choice has
    // one type.
    const ShipTarn* const ship = mission.game.playerShip;
    return ScriptNumber(ship ? static_cast<double>(ship->*Factor) : 1);
}
template <float ShipTarn::*Factor>
void WriteFactor(Mission& mission, const N5cHandle& value) {
    // The field pointer is compared at compile time to choose the script name that goes to
    // TakeAlong. Whatever isn't armour is called damage, so a third factor would need a name of
    // its own here.
    constexpr bool isArmour = Factor == &ShipTarn::armourCoef;
    TakeAlong(mission, isArmour ? "scenario.playerArmourCoef" : "scenario.playerDamageCoef", value,
              Errand::Player);
    // LeastCoef is the floor: anything below it is raised to it, and there is no upper limit. The
    // order of arguments matters for NaN, since std::max returns the first when the comparison
    // fails, which is again LeastCoef. Without a ship nothing is stored here, though TakeAlong has
    // already been called.
    if (ShipTarn* ship = mission.game.playerShip)
        ship->*Factor = std::max(ShipTarn::LeastCoef, value.GetFloat());
}

N5cHandle IsInside(Mission& mission) {
    // When LocatePlayer describes a place ahead, the host there decides; otherwise the object the
    // player is in now does. The answer is a token or the number 0, so scripts should test it only
    // for truth.
    const Whereabouts where = LocatePlayer(mission);
    const bool isInside =
        where.isAhead ? where.GetHostAhead() != nullptr : mission.game.innerObject != nullptr;
    return isInside ? MakeInteriorToken(mission) : ScriptNumber(0);
}

// One entry per script name. CallLive, ReadLive and WriteLive adapt functions that take a Mission
// to the weak reference the object holds. Names here are found before any person's name, while
// those in HiddenMembers give way to it when read.
constexpr ScenarioMember ScenarioMembers[] = {
    {.name = "setTimeout", .call = CallLive<SetTimeout>},
    {.name = "createTimeout", .call = CallLive<CreateTimeout>},
    {.name = "findTimeout", .call = CallLive<FindTimeout>},
    {.name = "timer", .call = CallLive<MakeTimer>},
    {.name = "watchObject", .call = CallLive<WatchObject>},
    {.name = "stopWatchObject", .call = CallLive<StopWatchObject>},
    {.name = "findObject", .call = CallLive<FindObject>},
    {.name = "wing", .call = CallLive<CreateWing>},
    {.name = "findwing", .call = CallLive<FindWingById>},
    {.name = "closestObjectDistance", .call = CallLive<ClosestObjectDistance>},
    {.name = "closestObject", .call = CallLive<ClosestObject>},
    {.name = "closestStation", .call = CallLive<ClosestStation>},
    {.name = "objects", .read = ReadLive<MakeObjectsValue>},
    {.name = "bases", .read = ReadLive<MakeBasesValue>},
    {.name = "checkpoints", .read = ReadLive<MakeCheckPointsValue>},

    {.name = "createShip", .call = CallLive<CreateShip>},
    {.name = "putShip", .call = CallLive<PutShip>},
    {.name = "flyBy", .call = CallLive<FlyBy>},
    {.name = "createObject", .call = CallLive<CreateObject>},
    {.name = "createObjectLatLong", .call = CallLive<CreateObjectLatLong>},
    {.name = "createGateLatLong", .call = CallLive<CreateGateLatLong>},

    {.name = "convertPoint", .call = CallLive<ConvertPoint>},
    {.name = "latlongalt", .call = CallLive<LatLongAlt>},
    {.name = "convertToWorld", .call = CallLive<ConvertToWorld>},
    {.name = "landHeight", .call = CallLive<LandHeight>},

    {.name = "explosion", .call = CallLive<ShowExplosion>},
    {.name = "landExplosion", .call = CallLive<ShowLandExplosion>},
    {.name = "starExplosion", .call = CallLive<ExplodeStar>},
    {.name = "renderSpecialStar", .call = CallLive<RenderSpecialStar>},
    {.name = "setSunVector", .call = CallLive<SetSunVector>},
    {.name = "getSunVector", .call = CallLive<GetSunVector>},

    {.name = "startMission", .call = CallLive<BeginMission>},
    {.name = "awakenWorld", .call = CallLive<AwakenWorld>},
    {.name = "save", .call = CallLive<SaveTheGame>},
    {.name = "jump", .call = CallLive<JumpPlayer>},
    {.name = "setLocation", .call = CallLive<SetInnerObject>},
    {.name = "reanimatePlayer", .call = CallLive<ReanimatePlayer>},
    {.name = "beginEndGameScreenTask", .call = CallLive<ShowEndOfGame>},
    {.name = "exitGame", .call = CallLive<LeaveGame>},
    {.name = "unloadGame", .call = CallLive<LeaveGame>},
    {.name = "skipFrames", .call = CallLive<SkipFrames>},
    {.name = "page", .call = CallLive<ShowPage>},

    {.name = "startFilm", .call = CallLive<StartFilm>},
    {.name = "stopFilm", .call = CallLive<StopFilm>},
    {.name = "objectFilm", .call = CallLive<PlayObjectFilm>},
    {.name = "enterTower", .call = CallLive<EnterTower>},
    {.name = "exitTower", .call = CallLive<ExitTower>},
    {.name = "addCabinScene", .call = CallLive<AddCabinScene>},
    {.name = "clearCabinScenes", .call = CallLive<ClearCabinScenes>},
    {.name = "film", .read = ReadLive<MakeFilmValue>},
    {.name = "inFilm",
     .read = ReadLive<[](Mission& mission) { return ScriptNumber(mission.film.has_value()); }>},

    {.name = "messageBox", .call = CallLive<ShowMessageBox>},
    {.name = "selectPoint", .call = CallLive<SelectPoint>},
    {.name = "setSelectedObject", .call = CallLive<SelectObject>},
    {.name = "unselect", .call = CallLive<SelectNothing>},
    {.name = "mousePosition", .call = CallLive<PlaceMouse>},
    {.name = "mouseClick", .call = CallLive<ClickMouse>},
    {.name = "handleKey", .call = CallLive<[](Mission&, const Arguments&) { return N5cHandle(); }>},
    {.name = "music", .read = ReadLive<MakeMusicValue>},
    {.name = "onBoardComputer", .read = ReadLive<MakeComputerValue>},

    {.name = "enterInteriorRoom", .call = CallLive<EnterInteriorRoom>},
    {.name = "enableRoom", .call = CallLive<EnableRoomHere>},
    {.name = "enableObjectRoom", .call = CallLive<EnableObjectRoom>},
    {.name = "enableAllEnters", .call = CallLive<EnableAllEnters>},
    {.name = "removeRoomObjects", .call = CallLive<RemoveRoomObjects>},
    {.name = "interior", .read = ReadLive<IsInside>},
    {.name = "setSosCharacter", .call = CallLive<[](Mission& mission, const Arguments& arguments) {
                                    mission.sosCharacter = arguments.Text(0);
                                    return N5cHandle();
                                }>},
    {.name = "setInstallEquipment", .call = CallLive<[](Mission& mission, const Arguments& arguments) {
                                        // Only the flag is kept; nothing else happens at this
                                        // point.
                                        mission.installEquipment = arguments.Flag(0);
                                        return N5cHandle();
                                    }>},

    {.name = "race", .call = CallLive<MakeRace>},
    {.name = "getRace", .call = CallLive<GetRaceByName>},
    {.name = "bet", .call = CallLive<PlaceBet>},
    {.name = "createFootball", .call = CallLive<CreateFootball>},
    {.name = "canStartFootball", .call = CallLive<CanStartFootball>},
    {.name = "startFootball", .call = CallLive<StartFootball>},
    {.name = "showResults", .call = CallLive<ShowResults>},

    {.name = "mission", .read = ReadLive<MakeMissionValue>},
    {.name = "meteors", .read = ReadLive<MakeMeteorsValue>},
    {.name = "aurora", .read = ReadLive<MakeAuroraValue>},
    {.name = "playerShip", .read = ReadLive<GetPlayerShip>},
    {.name = "room",
     .read = ReadLive<[](Mission& mission) { return MakeCurrentRoomValue(mission.game); }>,
     .exists =
         [](const MissionReference& mission) {
             // Exists only while the mission lives, no jump is under way and the player is in a
             // room. The value is built just to see whether it is empty, and reading the member
             // then builds it again.
             return mission && !mission->FindJump() && MakeCurrentRoomValue(mission->game);
         }},
    {.name = "currentWorld", .read = ReadLive<GetCurrentWorld>},
    {.name = "relaxedNoFuel", .read = ReadLive<NeedsNoFuel>, .write = WriteLive<RelaxFuel>},
    {.name = "nlLod",
     .read = ReadLive<[](Mission& mission) { return FieldToScript(mission.game.details.modelFactor); }>,
     .write = WriteLive<[](Mission& mission, const N5cHandle& value) {
         // Goes through the same pair of conversions as the read, so the field's own type decides
         // how a number is taken.
         FieldFromScript(mission.game.details.modelFactor, value);
     }>},
    {.name = "isServer", .read = ReadLive<[](Mission& mission) {
                             // Reads as 1 for the host of a session alone; every other mode gives
                             // 0.
                             return ScriptNumber(mission.game.multiplayer.mode ==
                                                 MultiplayerState::HostSession);
                         }>},
    {.name = "animations", .read = ReadLive<[](Mission& mission) { return mission.animations; }>},
    {.name = "frameLength",
     .read = ReadLive<[](Mission& mission) { return ScriptNumber(mission.game.clock.frameTime); }>},
    {.name = "playerDescription",
     .read = ReadLive<[](Mission& mission) { return ScriptText(mission.playerDescription); }>,
     .write = WriteLive<[](Mission& mission, const N5cHandle& value) {
         mission.playerDescription = value.GetString();
     }>},
};

// Read, they are hidden by people of their names.
constexpr ScenarioMember HiddenMembers[] = {
    {.name = "allowCameraSwitch", .read = ReadLive<MaySwitchCamera>, .write = WriteLive<AllowCameraSwitch>},
    {.name = "playerArmourCoef",
     .read = ReadLive<ReadFactor<&ShipTarn::armourCoef>>,
     .write = WriteLive<WriteFactor<&ShipTarn::armourCoef>>},
    {.name = "playerDamageCoef",
     .read = ReadLive<ReadFactor<&ShipTarn::damageCoef>>,
     .write = WriteLive<WriteFactor<&ShipTarn::damageCoef>>},
};

// They act on what lives around the player: see N5cOnArrival.
constexpr struct {
    // The script name without its `scenario.` prefix, compared whole. `initiateDialog` and
    // `conference` aren't in ScenarioMembers, so outside a jump they are looked for through
    // GetPeopleMember.
    std::string_view name;
    // Handed unchanged to N5cOnArrival. A function added to this table needs the reach that fits
    // what it touches: the location, a room or the player.
    Errand::Reach reach;
} SceneFunctions[] = {
    {"explosion", Errand::Location},     {"landExplosion", Errand::Location},
    {"objectFilm", Errand::Location},    {"starExplosion", Errand::Location},
    {"selectPoint", Errand::Location},   {"setLocation", Errand::Room},
    {"enterInteriorRoom", Errand::Room}, {"watchObject", Errand::Player},
    {"initiateDialog", Errand::Player},  {"conference", Errand::Player},
};

// The object behind the global `scenario`. It holds the mission weakly, so scripts that keep it
// don't keep the mission alive, and it can be stored in a saved game by name.
class ScenarioMetatable final : public N5cBoundObject<MissionReference>, public N5cStorable {
public:
    explicit ScenarioMetatable(MissionReference mission)
        : N5cBoundObject(std::move(mission), ScenarioMembers, HiddenMembers) {}
    ScriptResult GetMember(N5cResource& key, N5cHandle& value, bool create) override {
        // Has to come first: these names are mostly ordinary members, and the lookup below would
        // return the function that acts at once.
        if (Waits(key, value))
            return ScriptResult::Success;
        const ScenarioMember* const member = Find(key);
        // A name belongs to a person if the table lacks it or if the entry found is one of `base`,
        // the hidden ones. The search compares addresses, so it asks for that very entry and not
        // for one of equal name.
        const bool mayBeSomebody =
            !member || std::ranges::find(base, member, [](const auto& one) { return &one; }) != base.end();
        // People are asked only while the mission lives. If none answers, the ordinary lookup
        // follows, so `playerArmourCoef` still reads as the factor when nobody bears that name.
        return owner && mayBeSomebody && GetPeopleMember(*owner, key, value) == ScriptResult::Success
                   ? ScriptResult::Success
                   : N5cBoundObject::GetMember(key, value, create);
    }
    // The copy refers to the same mission.
    N5cHandle Clone() override { return N5cHandle::New<ScenarioMetatable>(owner); }
    // Only the word is written, nothing of the mission's state.
    void Store(Storage& storage) override { storage.WriteText("scenario"); }

private:
    // Decides whether a name has to be put off, and if so fills `value` with the stand-by
    // function. Without a mission, without a jump or with a key that can't be made text, it
    // answers false and the ordinary lookup goes on.
    bool Waits(N5cResource& key, N5cHandle& value) const {
        N5String name;
        if (!owner || !owner->FindJump() || key.ToString(name) != ScriptResult::Success)
            return false;
        const auto* const function =
            std::ranges::find_if(SceneFunctions, [&](const auto& one) { return name == one.name; });
        if (function == std::end(SceneFunctions))
            return false;
        // Carries the full script name, such as scenario.explosion, because the call is to be made
        // later and by name.
        value = N5cHandle::New<N5cOnArrival>(owner, "scenario." + std::string(name), function->reach);
        return true;
    }
};

} // namespace

// Connects the mission to the script machine. The makers are set before `scenario` becomes a
// global, so a script that reaches an object through it finds them in place.
void RegisterScenario(N5cVM& vm, Mission& mission) {
    wingValueMaker = MakeWingValue;
    SetRunningMission(mission);
    // One hook serves every record of an object: the cast picks out ships, which get the ship's
    // members, and all else gets those of a plain object. A failed cast on a pointer gives null
    // and doesn't throw.
    objectValueMaker = [](dmLocationObject& record) {
        auto* const ship = dynamic_cast<dmShip*>(&record);
        return ship ? N5cHandle::New<ShipMetatable>(ship) : N5cHandle::New<ObjectMetatable>(&record);
    };
    characterValueMaker = [](Character& character) {
        return N5cHandle(N5cHandle::New<CharacterMetatable>(&character));
    };
    raceValueMaker = [](Mission& owner, dmRace& record) { return MakeRaceValue(owner, &record); };
    RegisterPlacementNatives();
    RegisterSplineFunction();
    // Only a weak reference to the mission goes into the global table; whoever owns the mission
    // must keep it alive. Registering again replaces the earlier object.
    vm.GetGlobalTable().Member("scenario").Set(N5cHandle::New<ScenarioMetatable>(&mission));
}
