#include "ai/pilot_levels.h"

#include "engine/core/file_trouble.h"
#include "engine/core/random.h"
#include "engine/script/exception.h"
#include "engine/script/stdlib.h"
#include "engine/script/vectors.h"
#include "engine/script/vm.h"
#include "platform/files.h"

#include <map>
#include <string>

namespace {

float DrawBetween(float least, float most) { return least + RandomFraction() * (most - least); }

PilotLevel ReadLevel(const N5cHandle& entry) {
    const auto member = [&](const char* key) {
        return entry.HasMember(key) ? entry.Member(key) : N5cHandle();
    };
    PilotLevel level;
    level.missile.Read(member("missile"));
    level.weapon.Read(member("weapon"));
    ReadNumber(member("AvoidCollision"), "MinDistance", level.avoidMinDistance);
    ReadNumber(member("AvoidCollision"), "MaxDistance", level.avoidMaxDistance);
    ReadNumber(entry, "Strife", level.strife);
    return level;
}

// Without a file a pilot flies, but never dodges.
PilotLevel MakePlainLevel() {
    PilotLevel level;
    level.weapon.repeatTime = level.weapon.repeatTimeMin = -1;
    return level;
}

} // namespace

void ReadNumber(const N5cHandle& table, const char* key, float& value) {
    if (table.HasMember(key))
        value = static_cast<float>(table.Member(key).GetNumber());
}

void ManeurTiming::Read(const N5cHandle& table) {
    ReadNumber(table, "StartDistance", startDistance);
    ReadNumber(table, "FinishDistance", finishDistance);
    ReadNumber(table, "RepeatTime", repeatTime);
    ReadNumber(table, "RepeatTimeMin", repeatTimeMin = repeatTime);
}

float ManeurTiming::DrawRepeatTime() const { return DrawBetween(repeatTimeMin, repeatTime); }

void ReadPilotFile(std::string_view file, const std::function<void(const N5cHandle& globals)>& read) {
    const std::string path(file.empty() ? "AI\\vantrels.n5c" : file);
    if (!FileExists(path))
        return ReportMissingFile(path);
    N5cVM machine(N5cVM::Visibility::ThisThread);
    RegisterStdlib(machine);
    RegisterVectorsLibrary(machine);
    try {
        machine.RunFile(path);
    } catch (const N5cException&) { // the player has seen it
    }
    read(machine.GetGlobalTable());
}

const std::vector<PilotLevel>& LoadPilotLevels(std::string_view file) {
    static std::map<std::string, std::vector<PilotLevel>, std::less<>> known;
    const auto found = known.find(file);
    if (found != known.end())
        return found->second;
    std::vector<PilotLevel>& levels = known[std::string(file)];
    ReadPilotFile(file, [&levels](const N5cHandle& globals) {
        const N5cHandle list = globals.HasMember("ShipAI") ? globals.Member("ShipAI") : N5cHandle();
        for (std::uint32_t i = 0; i < list.Count(); ++i)
            levels.push_back(ReadLevel(list.ValueAt(i)));
    });
    if (levels.empty())
        levels.push_back(MakePlainLevel());
    return levels;
}
