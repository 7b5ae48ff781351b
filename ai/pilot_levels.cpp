/*
 * Reads the skill of pilots from script files and keeps it for later calls. LoadPilotLevels has
 * ReadPilotFile run a script that is not yet known, and the callback turns each entry of ShipAI
 * into a PilotLevel. A missing or failing file can leave the list empty; it then gets one plain
 * level, so there is always a first entry.
 */
#include "ai/pilot_levels.h"

#include "engine/core/file_trouble.h"
#include "engine/core/random.h"
#include "engine/script/exception.h"
#include "engine/script/stdlib.h"
#include "engine/script/vectors.h"
#include "engine/script/vm.h"
#include "platform/files.h"
#include "world/read_values.h"

#include <map>
#include <string>

namespace {

float DrawBetween(float least, float most) { return least + RandomFraction() * (most - least); }

PilotLevel ReadLevel(const N5cHandle& entry) {
    PilotLevel level;
    level.missile.Read(FindMember(entry, "missile"));
    level.weapon.Read(FindMember(entry, "weapon"));
    const N5cHandle distances = FindMember(entry, "AvoidCollision");
    ReadOptional(distances, "MinDistance", level.avoidMinDistance);
    ReadOptional(distances, "MaxDistance", level.avoidMaxDistance);
    ReadOptional(entry, "Strife", level.strife);
    return level;
}

// Without a file a pilot flies, but never dodges.
PilotLevel MakePlainLevel() {
    PilotLevel level;
    level.weapon.repeatTime = level.weapon.repeatTimeMin = -1;
    return level;
}

} // namespace

void ManeurTiming::Read(const N5cHandle& table) {
    ReadOptional(table, "StartDistance", startDistance);
    ReadOptional(table, "FinishDistance", finishDistance);
    ReadOptional(table, "RepeatTime", repeatTime);
    // The argument is assigned first, so the least time begins as the repeat time just read:
    // RepeatTime 8 alone gives 8 for both. RepeatTime must therefore be read before it.
    ReadOptional(table, "RepeatTimeMin", repeatTimeMin = repeatTime);
}

float ManeurTiming::DrawRepeatTime() const { return DrawBetween(repeatTimeMin, repeatTime); }

std::string_view PilotFileName(std::string_view file) { return file.empty() ? "AI\\vantrels.n5c" : file; }

void ReadPilotFile(std::string_view file, const std::function<void(const N5cHandle& globals)>& read) {
    const std::string path(PilotFileName(file));
    if (!FileExists(path))
        return ReportMissingFile(path);
    N5cVM machine(N5cVM::Visibility::ThisThread);
    RegisterStdlib(machine);
    RegisterVectorsLibrary(machine);
    try {
        machine.RunFile(path);
    } catch (const N5cException&) { // the player has seen it
    }
    const BeingRead reading(path);
    // Reached after a script error too, with whatever globals were set before it. The machine ends
    // with this function, so the callback should copy values out rather than keep handles.
    read(machine.GetGlobalTable());
}

const std::vector<PilotLevel>& LoadPilotLevels(std::string_view file) {
    // The transparent comparison lets find take a string_view without building a string.
    static std::map<std::string, std::vector<PilotLevel>, std::less<>> known;
    const auto found = known.find(file);
    if (found != known.end())
        return found->second;
    // Elements of a map stay where they are when others are added, so references handed out
    // earlier remain valid.
    std::vector<PilotLevel>& levels = known[std::string(file)];
    ReadPilotFile(file, [&levels](const N5cHandle& globals) {
        const N5cHandle list = FindMember(globals, "ShipAI");
        for (std::uint32_t i = 0; i < list.Count(); ++i)
            levels.push_back(ReadLevel(list.ValueAt(i)));
    });
    if (levels.empty())
        levels.push_back(MakePlainLevel());
    return levels;
}
