#include "scriptapi/scenario_value.h"

#include "ai/wing.h"
#include "app/game_app.h"
#include "engine/core/string_table.h"
#include "engine/script/live_members.h"
#include "engine/script/storage.h"
#include "engine/script/table.h"
#include "engine/script/vm.h"
#include "mission/mission.h"
#include "mission/scenario.h"
#include "mission/timeouts.h"
#include "objects/object_value.h"
#include "scriptapi/character_value.h"
#include "scriptapi/meteors_value.h"
#include "scriptapi/mission_value.h"
#include "scriptapi/object_watch.h"
#include "scriptapi/room_value.h"
#include "scriptapi/timeout_values.h"
#include "scriptapi/wing_value.h"
#include "scriptapi/world_object.h"
#include "universe/location.h"
#include "world/location.h"
#include "world/selection.h"
#include "world/world.h"

namespace {

using Arguments = CallArguments;

// ---- Time

N5cHandle SetTimeout(Mission& mission, const Arguments& arguments) {
    constexpr char name[] = "scenario.setTimeout";
    const N5String text = arguments.NeedText(0, name);
    mission.tasks.Insert(std::make_unique<ScriptTimeout>(text, arguments.NeedFloat(1, name)));
    return {};
}

// Text, interval, whether it repeats, the rest until the first time, its number.
N5cHandle CreateTimeout(Mission& mission, const Arguments& arguments) {
    const auto wanted = static_cast<std::uint32_t>(arguments.Integer(4));
    auto timeout =
        std::make_unique<STimeout>(arguments.Text(0), arguments.Float(1), arguments.Flag(2),
                                   arguments.Float(3, -1), wanted ? wanted : mission.FindFreeTimeoutId());
    return MakeTimeoutValue(static_cast<STimeout&>(mission.tasks.Insert(std::move(timeout))));
}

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
    mission.tasks.Insert(
        std::make_unique<WatchedBase>(mission.game, name, radius, arguments.NeedText(2, function)));
    return {};
}

N5cHandle StopWatchObject(Mission& mission, const Arguments& arguments) {
    const N5String name = arguments.Text(0);
    while (auto* watch =
               mission.tasks.Find<WatchedBase>([&](const WatchedBase& task) { return task.name == name; }))
        watch->Finish();
    return {};
}

N5cHandle FindObject(Mission& mission, const Arguments& arguments) {
    dmLocationObject* found =
        mission.game.world ? mission.game.world->FindObject(arguments.Text(0).View()) : nullptr;
    return found ? MakeObjectValue(found) : N5cHandle();
}

// ---- The game

N5cHandle BeginMission(Mission& mission, const Arguments& arguments) {
    mission.tasks.Insert(std::make_unique<StartMission>(mission, arguments.Text(0), arguments.Float(1)));
    if (mission.game.world)
        SelectWorldObject(nullptr);
    return {};
}

N5cHandle AwakenWorld(Mission& mission, const Arguments&) {
    if (mission.game.world)
        mission.game.world->ReadFromScript();
    return {};
}

// The name becomes a file's: it stays in the folder of saved games.
N5cHandle Save(Mission& mission, const Arguments& arguments) {
    if (!arguments.Has(0))
        return {};
    const N5String name = arguments.Text(0);
    if (name.View().find_first_of("/\\:") != std::string_view::npos || name.View().starts_with('.'))
        throw N5cException("scenario.save: a name without a path is expected");
    GameApp::PendingSave& save = mission.game.pendingSave;
    save.name = name.View();
    if (arguments.Has(1))
        save.comment = arguments.Text(1).View();
    if (arguments.Has(2))
        save.ignoreInMenu = arguments.Flag(2);
    if (mission.game.scenario)
        mission.game.scenario->pager.Add(Localise("pager_autosave"));
    return {};
}

N5cHandle ShowPage(Mission& mission, const Arguments& arguments) {
    const N5String text = arguments.Text(0);
    if (mission.game.scenario)
        mission.game.scenario->pager.Add(text.View());
    return ScriptText(text);
}

N5cHandle LeaveGame(Mission& mission, const Arguments&) {
    mission.game.RequestReturnToMainMenu();
    return {};
}

N5cHandle GetCurrentWorld(Mission& mission) {
    const TarnLocation* place = mission.game.starSystem.get();
    const dmLocation* location = place ? place->GetDescription() : nullptr;
    return ScriptText(location ? location->Name : N5String());
}

N5cHandle GetPlayerShip(Mission& mission) {
    GameApp& game = mission.game;
    return MakeObjectValue(game.world ? game.world->FindObject(game.playerObjectName) : nullptr);
}

template <float Mission::*Factor>
N5cHandle ReadFactor(Mission& mission) {
    return ScriptNumber(static_cast<double>(mission.*Factor));
}
template <float Mission::*Factor>
void WriteFactor(Mission& mission, const N5cHandle& value) {
    const auto number = static_cast<float>(value.GetNumber());
    mission.*Factor = number > 0 ? number : 0.001f;
}

using Owner = WeakReference<Mission>;

constexpr ScriptMember<Owner> ScenarioMembers[] = {
    {.name = "setTimeout", .call = CallLive<SetTimeout>},
    {.name = "createTimeout", .call = CallLive<CreateTimeout>},
    {.name = "findTimeout", .call = CallLive<FindTimeout>},
    {.name = "timer", .call = CallLive<MakeTimer>},
    {.name = "watchObject", .call = CallLive<WatchObject>},
    {.name = "stopWatchObject", .call = CallLive<StopWatchObject>},
    {.name = "findObject", .call = CallLive<FindObject>},
    {.name = "wing", .call = CallLive<CreateWing>},
    {.name = "findwing", .call = CallLive<FindWingById>},
    {.name = "startMission", .call = CallLive<BeginMission>},
    {.name = "awakenWorld", .call = CallLive<AwakenWorld>},
    {.name = "save", .call = CallLive<Save>},
    {.name = "page", .call = CallLive<ShowPage>},
    {.name = "exitGame", .call = CallLive<LeaveGame>},
    {.name = "unloadGame", .call = CallLive<LeaveGame>},
    {.name = "mission", .read = ReadLive<MakeMissionValue>},
    {.name = "meteors", .read = ReadLive<MakeMeteorsValue>},
    {.name = "playerShip", .read = ReadLive<GetPlayerShip>},
    {.name = "room", .read = ReadLive<[](Mission& mission) { return MakeCurrentRoomValue(mission.game); }>},
    {.name = "currentWorld", .read = ReadLive<GetCurrentWorld>},
    {.name = "playerArmourCoef",
     .read = ReadLive<ReadFactor<&Mission::playerArmour>>,
     .write = WriteLive<WriteFactor<&Mission::playerArmour>>},
    {.name = "playerDamageCoef",
     .read = ReadLive<ReadFactor<&Mission::playerDamage>>,
     .write = WriteLive<WriteFactor<&Mission::playerDamage>>},
    {.name = "frameLength",
     .read = ReadLive<[](Mission& mission) { return ScriptNumber(mission.game.clock.frameTime); }>},
    {.name = "playerDescription",
     .read = ReadLive<[](Mission& mission) { return ScriptText(mission.playerDescription); }>,
     .write = WriteLive<[](Mission& mission, const N5cHandle& value) {
         mission.playerDescription = value.GetString();
     }>},
};

class ScenarioMetatable final : public N5cBoundObject<Owner>, public N5cStorable {
public:
    explicit ScenarioMetatable(Owner mission)
        : N5cBoundObject(std::move(mission), ScenarioMembers) {}
    ScriptResult GetMember(N5cResource& key, N5cHandle& value, bool create) override {
        return Find(key) || !owner ? N5cBoundObject::GetMember(key, value, create)
                                   : GetPeopleMember(*owner, key, value);
    }
    N5cHandle Clone() override { return N5cHandle::New<ScenarioMetatable>(owner); }
    void Store(Storage& storage, std::string_view name, bool statement) override {
        if (statement)
            storage.WriteText(name).WriteText(" = ");
        storage.WriteText(statement ? "scenario;\n" : "scenario");
    }
};

N5cHandle MakeEvent(const char* type) {
    N5cHandle event = N5cHandle::New<N5cTable>();
    event.Member("type").Set(type);
    return event;
}

} // namespace

void RegisterScenario(N5cVM& vm, Mission& mission) {
    objectValueMaker = [](dmLocationObject& record) { return N5cHandle::New<ObjectMetatable>(&record); };
    wingValueMaker = MakeWingValue;
    vm.GetGlobalTable().Member("scenario").Set(N5cHandle::New<ScenarioMetatable>(&mission));
}

void PostWorldChange(N5cVM& vm, const char* location) {
    const N5cHandle event = MakeEvent("WorldChange");
    event.Member("to").Set(location);
    vm.PostEvent(event);
}

void PostShipDestroyed(N5cVM& vm, dmLocationObject* ship) {
    const N5cHandle event = MakeEvent("ShipDestroyed");
    event.Member("ship").Set(MakeObjectValue(ship));
    vm.PostEvent(event);
}

void PostPlayerShipDestroyed(N5cVM& vm) { vm.PostEvent(MakeEvent("PlayerShipDestroyed")); }
