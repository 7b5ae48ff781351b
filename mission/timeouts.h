#pragma once

#include "engine/core/text.h"
#include "objects/scenario_tasks.h"

#include <cstdint>

class Mission;

// Runs a script when its time has come, or posts the event "Timeout" with the name behind a leading "@".
class ScriptTimeout : public ScenarioTask {
public:
    ScriptTimeout(N5String text, float interval)
        : ScenarioTask(interval)
        , text(std::move(text))
        , countdown(interval) {}
    void Update(float time) override;
    void Store(Storage& storage) const override;

protected:
    double GetRest() const; // seconds until it fires

    const N5String text;
    double countdown;
};

// One that scripts find again by its number, and that may fire in every interval.
class STimeout : public ScriptTimeout {
public:
    // With a rest of 0 or more the first time comes after that.
    STimeout(N5String text, float interval, bool recursive, float rest, std::uint32_t id);
    void Update(float time) override;
    void Store(Storage& storage) const override;
    void Clear() { cleared = finished = true; }

    bool recursive;
    const std::uint32_t id;

private:
    bool cleared = false;
};

// Counts the time for the script value that holds it.
class ScriptTimer : public ScenarioTask {
public:
    explicit ScriptTimer(double time)
        : time(time) {}
    void Update(float passed) override { time += static_cast<double>(passed); }

    double time;
};

// Runs a mission's file, once. Whoever has lost his ship begins none: it waits.
class StartMission : public ScenarioTask {
public:
    StartMission(Mission& mission, N5String file, float delay)
        : ScenarioTask(delay)
        , mission(mission)
        , file(std::move(file)) {}
    void Update(float time) override;
    void Store(Storage& storage) const override;

private:
    Mission& mission; // owns the task
    const N5String file;
};
