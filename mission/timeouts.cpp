/*
 * Runs scripts and mission files after a delay, and writes the waiting ones to a save as script
 * calls that set them up again. A task ends by setting finished; STimeout takes that back after
 * each run if it repeats, unless it was cleared.
 */
#include "mission/timeouts.h"

#include "engine/script/parser.h"
#include "engine/script/storage.h"
#include "engine/script/vm.h"
#include "game/running_game.h"
#include "mission/mission.h"
#include "player/ship_tarn.h"

#include <algorithm>

void ScriptTimeout::Update(float time) {
    countdown -= static_cast<double>(time);
    if (countdown > 0)
        return;
    finished = true;
    N5cVM& vm = *N5cVM::Instance();
    if (text.View().starts_with('@')) {
        const N5cHandle event = MakeEvent("Timeout");
        // "@wave" posts the name "wave" and runs no script.
        event.Member("name").Set(N5String(text.View().substr(1)));
        vm.PostEvent(event);
        return;
    }
    try {
        vm.RunString(text.View());
    } catch (const N5cParser::Exception& error) {
        vm.ReportError(N5String(error.message));
        // The exception also skips the line in STimeout::Update that would take back finished, so
        // a repeating one stays ended.
        throw N5cException(N5String(error.message)); // ends it: one that repeats would fail again and again
    }
}

// Its interval may have been changed meanwhile.
double ScriptTimeout::GetRest() const {
    // The larger of countdown and interval counts, never below 0: with 5 and 30, and 12 seconds
    // since the last run, 18 are left.
    return std::max(0.0, std::max(countdown, static_cast<double>(interval)) - GetTimeSinceRun());
}

void ScriptTimeout::Store(Storage& storage) const {
    storage.WriteText("scenario.setTimeout(").WriteQuoted(text.View(), '"', true);
    storage.Printf(", %g);\n", GetRest());
}

STimeout::STimeout(N5String text, float interval, bool recursive, float rest, std::uint32_t id)
    : ScriptTimeout(std::move(text), interval)
    , recursive(recursive)
    , id(id) {
    // With interval 30 and rest 10 the task is made 20 seconds old, so it fires after 10. A
    // negative rest means a full interval.
    if (rest >= 0)
        SetAge(static_cast<double>(interval) - static_cast<double>(rest));
}

void STimeout::Update(float time) {
    ScriptTimeout::Update(time);
    if (recursive && !cleared) // its own script may have cleared it
        finished = false;
}

void STimeout::Store(Storage& storage) const {
    storage.WriteText("scenario.createTimeout(").WriteQuoted(text.View(), '"', true);
    // One that repeats needs both its interval and its rest. For a single one the rest becomes the
    // interval, and -1 says that no other rest is given.
    if (recursive)
        storage.Printf(", %g, true, %g,%u);\n", static_cast<double>(interval), GetRest(), id);
    else
        storage.Printf(", %g, false,-1,%u);\n", GetRest(), id);
}

void StartMission::Update(float) {
    // Returns without setting finished, so the task stays and tries again. Having no ship at all
    // does not hold it up.
    if (const ShipTarn* ship = mission.game.playerShip; ship && ship->destroyed)
        return;
    finished = true;
    mission.RunFile(file);
}

void StartMission::Store(Storage& storage) const {
    storage.WriteText("scenario.startMission(").WriteQuoted(file.View(), '"', true);
    storage.Printf(", %g, true);\n", std::max(0.0, static_cast<double>(interval) - GetTimeSinceRun()));
}
