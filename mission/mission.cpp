/*
 * Runs a mission from its start to its saved game. Start takes over what a new or saved game left
 * in script globals and runs the startup file. Update then moves characters, tasks, live objects,
 * cruisers, races and the film on, in that order. A jump of the player waits in pendingJump
 * together with the errands to be run on arrival, and a newer jump replaces it. WriteSave puts the
 * whole state down as script statements, whose order matters, since they run from top to bottom
 * when the game is loaded.
 */
#include "mission/mission.h"

#include "ai/ai_ship.h"
#include "ai/wing.h"
#include "engine/script/exception.h"
#include "engine/script/globals.h"
#include "engine/script/stdlib.h"
#include "engine/script/storage.h"
#include "engine/script/table.h"
#include "engine/script/values.h"
#include "game/running_game.h"
#include "mission/cruiser_jumps.h"
#include "mission/races.h"
#include "mission/scenario_music.h"
#include "mission/timeouts.h"
#include "objects/scenario.h"
#include "people/characters.h"
#include "people/voice.h"
#include "player/ship_tarn.h"
#include "world/interior.h"
#include "world/location.h"
#include "world/read_values.h"
#include "world/ship.h"
#include "world/world.h"

#include <algorithm>

constexpr char SavedFiles[] = "MissionFiles"; // a saved game's global

Mission::Mission(RunningGame& game)
    : game(game)
    , characters(std::make_unique<CharactersEnum>(game))
    , objects(game)
    , animations(N5cHandle::New<N5cTable>()) {}

Mission::~Mission() { ForgetReferences(); } // the tasks let script values go

void Mission::Start() {
    const N5cHandle globals = game.vm->GetGlobalTable();
    if (const N5cHandle money =
            TakeGlobal(*game.vm, "PlayerMoney")) // of a new game: a saved one says what is left
        characters->GetPlayer().SetProperty("cash", money);
    if (const N5cHandle saved = TakeGlobal(*game.vm, SavedFiles))
        for (std::uint32_t i = 0; i < saved.Count(); ++i)
            savedFiles.emplace_back(saved.ValueAt(i).GetString());
    if (const N5cHandle shower = TakeGlobal(*game.vm, "__meteors"))
        meteors.Read(shower);
    // Must be noted before the startup file runs: RunFile adds to this list, and GetFiles returns
    // only what comes after this mark.
    filesBefore = game.vm->StoryFiles().size();
    if (globals.HasMember("StartupMission"))
        RunFile(globals.Member("StartupMission").GetString());
}

std::vector<std::string> Mission::GetFiles() const {
    std::vector<std::string> files = savedFiles;
    const std::vector<std::string>& all = game.vm->StoryFiles();
    // With a mark of 3 and 5 story files, the last 2 follow those from the saved game. The test
    // also covers a list that has become shorter than the mark.
    if (all.size() > filesBefore)
        files.insert(files.end(), all.begin() + static_cast<std::ptrdiff_t>(filesBefore), all.end());
    // Files that the script machine no longer holds are not written into the next saved game.
    std::erase_if(files, [&](const std::string& file) { return !game.vm->HoldsFile(file); });
    return files;
}

void Mission::RunFile(const N5String& file) {
    // Otherwise the handlers of the first try would answer events next to those of the second.
    game.vm->ForgetHandlersOf(file.View()); // a mission that is tried again
    game.vm->AddStoryFile(file.View());
    try {
        // A script that fails does not stop the game: the exception ends here, and the file stays
        // in the story list because it was added before.
        game.vm->RunFile(file.View());
    } catch (const N5cException&) { // shown already
    }
}

void Mission::Update(float time) {
    // Lets Tell announce each kind of news once more in this frame.
    std::ranges::fill(told, false);
    characters->Update(time);
    std::erase_if(sounds, [](const auto& sound) { return sound->HasEnded(); });
    // Summed in double, since a float would lose small frame times once the sum is large.
    clock += static_cast<double>(time);
    tasks.Update(clock);
    objects.Update();
    if (game.world)
        LeadCruisersOn(objects, *game.world);
    HoldRaces(*this);
    KeepFilming();
}

// Of the place where the ship is, or one of its parts does.
static bool LeadsToPoint(const N5cHandle& order) {
    // An order with a "Target" or "Location" is not tied to bare points, so it survives a change
    // of place. Compound orders are searched through their parts, to any depth.
    if (!order || order.HasMember("Target") || order.HasMember("Location"))
        return false;
    const N5cHandle parts = FindMember(order, "Tasks");
    for (std::uint32_t i = 0; i < parts.Count(); ++i)
        if (LeadsToPoint(FindMember(parts.ValueAt(i), "Table")))
            return true;
    return order.HasMember("Point") || order.HasMember("Points");
}

void Mission::SendPlayer(PlayerJump jump) {
    dmShip* const player = game.playerShip ? game.playerShip->GetShipRecord() : nullptr;
    // Measured against where he is already bound for, if a jump is waiting, and else against where
    // he is.
    const bool staysThere = pendingJump ? pendingJump->location == jump.location
                                        : player && player->location->Name == jump.location;
    if (pendingJump) { // he never comes there
        // Within the same location only errands with a reach up to Room are dropped, otherwise
        // those up to Location too. The rest move over to the new jump.
        const Errand::Reach left = staysThere ? Errand::Room : Errand::Location;
        jump.errands = std::move(pendingJump->errands);
        std::erase_if(jump.errands, [left](const Errand& errand) { return errand.reach <= left; });
    }
    pendingJump = std::move(jump);
    // What he was doing would take him out of the dock again. What a script orders from now on is done there.
    const bool docks = game.world && pendingJump->FindHost(*game.world);
    const auto isLost = [&](const auto& orders) { // points of the last place would mean others there
        // One order with a point is enough to lose the whole list it stands in; on docking every
        // list goes.
        return docks || (!staysThere && std::ranges::any_of(orders, LeadsToPoint, &dmShipTask::Parameters));
    };
    // Counts down, so that removing an entry does not shift those still to be looked at: with 3
    // entries it visits 2, 1, 0.
    for (std::uint32_t i = player ? player->AIQueue.Count() : 0; i-- > 0;)
        if (isLost(player->AIQueue[i]))
            player->AIQueue.RemoveAt(i);
    if (player && isLost(player->AI))
        docks ? game.playerShip->GetAI().CancelAllTasks() : game.playerShip->GetAI().EndTasks();
    KeepFilming();
}

PlayerJump* Mission::FindJump() {
    // A destroyed player goes nowhere, so the jump is hidden from the caller, though it stays in
    // pendingJump.
    const bool isLost = game.playerShip && game.playerShip->destroyed;
    return pendingJump && !isLost ? &*pendingJump : nullptr;
}

void Mission::RunOnceThere(Errand errand) {
    // While a jump waits the statement waits with it; without one it becomes a timeout of 0
    // seconds.
    if (pendingJump)
        pendingJump->errands.push_back(std::move(errand));
    else
        tasks.Insert(std::make_unique<ScriptTimeout>(N5String(errand.statement), 0.0f));
}

void Mission::DropErrands(const std::string& start) {
    // Reaches only errands that still wait for a jump. Those already turned into timeouts are not
    // touched.
    if (pendingJump)
        std::erase_if(pendingJump->errands,
                      [&](const Errand& errand) { return errand.statement.starts_with(start); });
}

void Mission::RunErrands(const PlayerJump& jump) {
    std::size_t position = 0;
    // Positions count from 1, so three errands go to 1, 2 and 3: they keep their order, and the
    // task at 0 stays first.
    for (const Errand& errand : jump.errands)
        tasks.Insert(std::make_unique<ScriptTimeout>(N5String(errand.statement), 0.0f), ++position);
}

void Mission::KeepFilming() {
    ShipTarn* const ship = game.playerShip;
    if (!film || !ship)
        return;
    if (pendingJump) // the camera may be there before him
        game.framesToSkip = std::max(game.framesToSkip, 1u);
    // While the ship shows the film, its camera is the newer one and is copied back. If the view
    // was left, or the ship is a new one, the film is begun again from this copy.
    if (ship->views.ShowsFilm()) {
        *film = ship->views.film; // a film with objects may have moved it
        return;
    }
    ship->views.BeginFilm();
    ship->views.film = *film;
}

void Mission::ShowGauge(const N5String& name, std::optional<float> part) {
    // A name has one gauge at most. A value of 1.3 is shown as 1, and no value at all removes the
    // gauge, or does nothing if there is none.
    const auto shown = std::ranges::find(gauges, name, &Gauge::name);
    if (part && shown == gauges.end())
        gauges.push_back({name, std::clamp(*part, 0.0f, 1.0f)});
    else if (part)
        shown->part = std::clamp(*part, 0.0f, 1.0f);
    else if (shown != gauges.end())
        gauges.erase(shown);
}

float Mission::PlaySound(const N5String& file) {
    // The voice is kept in `sounds` until Update finds that it has ended.
    return sounds.emplace_back(std::make_unique<Voice>(FindVoiceFile(file)))->GetLength();
}

std::uint32_t Mission::FindFreeTimeoutId() const {
    // The smallest number from 1 up that no timeout uses: with 1, 2 and 4 taken it gives 3.
    std::uint32_t id = 1;
    while (tasks.Find<STimeout>([&](const STimeout& timeout) { return timeout.id == id; }))
        ++id;
    return id;
}

void Mission::Tell(News news) {
    // The ship is tested first, so news that comes without one does not count as told. Repeated
    // news of one kind is heard once a frame.
    if (!game.playerShip || std::exchange(told[static_cast<int>(news)], true))
        return;
    // Both arrays are indexed by the value of News, so their order must follow that enumeration.
    constexpr OnBoardComputer::Message messages[] = {
        OnBoardComputer::MissionAdd, OnBoardComputer::MissionFinish, OnBoardComputer::MissionFail};
    constexpr const char* texts[] = {"pager_mission_add", "pager_mission_complete", "pager_mission_fail"};
    game.playerShip->Say(messages[static_cast<int>(news)]);
    game.playerShip->ShowOnPager(texts[static_cast<int>(news)]);
}

namespace {

// The globals may hold some of them.
bool ComesBeforeGlobals(const ScenarioTask& task) {
    return dynamic_cast<const ScriptTimeout*>(&task) || dynamic_cast<const Wing*>(&task);
}

} // namespace

dmLocationObject* PlayerJump::FindHost(const dmWorld& world) const {
    // Null when no host is named, the location is unknown, or the object there is not an interior.
    const dmLocation* const there = arriveIn.empty() ? nullptr : world.FindLocation(location);
    return there ? dynamic_cast<dmInterior*>(there->FindObject(arriveIn)) : nullptr;
}

void PlayerJump::Write(Storage& storage) const {
    storage.WriteText("scenario.jump(").WriteQuoted(location, '\'', true);
    storage.Printf(", vector(%.16g,%.16g,%.16g), %i, 0, ", position.x, position.y, position.z, onGround);
    storage.WriteQuoted(arriveIn, '\'', true).WriteText(");\n");
    // Errands come after the jump, so that it is already ordered when their statements run.
    for (const Errand& errand : errands)
        storage.WriteText(errand.statement);
}

void Mission::WriteSave(Storage& storage) const {
    const auto quoted = [&](const char* before, const N5String& text, const char* after) {
        storage.WriteText(before).WriteQuoted(text.View(), '"', true).WriteText(after);
    };
    // The list's first task stays first, and each later one goes before those that were there: written in
    // this order they come back in the same.
    bool isFirst = true;
    const auto store = [&](bool beforeGlobals) {
        std::vector<const ScenarioTask*> chosen;
        for (std::size_t i = 0; i < tasks.GetCount(); ++i)
            if (const ScenarioTask& task = tasks.At(i);
                !task.IsFinished() && ComesBeforeGlobals(task) == beforeGlobals)
                chosen.push_back(&task);
        // Tasks A, B, C, D are written as A, D, C, B. Read back, each later one goes in right
        // behind A, which restores A, B, C, D. Only the first batch that is not empty keeps its
        // head in front; the next one is reversed as a whole.
        std::reverse(chosen.begin() + (isFirst && !chosen.empty()), chosen.end());
        isFirst = isFirst && chosen.empty();
        for (const ScenarioTask* task : chosen)
            task->Store(storage);
    };
    storage.WriteText("scenario.awakenWorld();\n");
    store(true);

    storage.WriteText("__decls_only('decls_only');\n");
    StoreDeniedIncludes(storage);
    const std::vector<std::string> files = GetFiles();
    for (const std::string& file : files)
        quoted("include_once(", file, ");\n");
    // Start reads this table into savedFiles, so files from before a load are still listed when
    // the game is saved again.
    storage.WriteText("__decls_only('full');\n").WriteText(SavedFiles).WriteText(" = {");
    // The address tells the first element from the others, which need a comma before them.
    for (const std::string& file : files)
        quoted(&file == files.data() ? "" : ", ", file, "");
    storage.WriteText("};\n");
    game.vm->StoreUnsetHandlers(storage);

    characters->Store(storage);
    quoted("scenario.mission.title = ", title, ";\n");
    quoted("scenario.mission.description = ", description, ";\n");
    quoted("scenario.setSosCharacter(", sosCharacter, ");\n");
    storage.Printf("scenario.setInstallEquipment(%s);\n", installEquipment ? "true" : "false");
    for (std::size_t i = 0; i < goals.size(); ++i) {
        const MissionTask& goal = goals[i];
        quoted("scenario.mission.tasks.add(", goal.text, ",");
        storage.Printf("%s,%s,true);\n", goal.primary ? "true" : "false", goal.visible ? "true" : "false");
        // The index matches because the goals are added in the same order. An active goal needs no
        // line, as only another state is written.
        if (goal.state != MissionTask::Active)
            storage.Printf("scenario.mission.tasks[%u].state = '%s';\n", static_cast<unsigned>(i),
                           goal.state == MissionTask::Done ? "done" : "failed");
    }
    for (const Gauge& gauge : gauges) {
        quoted("scenario.mission.showGauge(", gauge.name, "");
        storage.Printf(", %.9g);\n", static_cast<double>(gauge.part));
    }
    quoted("scenario.playerDescription = ", playerDescription, ";\n");
    // An empty category means silence and is written as a stop; without a music object nothing is
    // written.
    if (game.music && game.music->GetCategory().empty())
        storage.WriteText("scenario.music.stop(2);\n");
    else if (game.music)
        quoted("scenario.music.play(", N5String(game.music->GetCategory()), ", 2);\n");
    for (const N5String& text : log)
        quoted("scenario.log(", text, ");\n");
    if (game.scenario)
        game.scenario->pager.Save(storage);
    meteors.Write(storage);
    game.vm->StoreVariables(storage);
    store(false);
    characters->StoreTalks(storage);
    if (pendingJump) // last: what stands before it belongs to where he still is
        pendingJump->Write(storage);
}
