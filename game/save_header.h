#pragma once

#include <optional>
#include <string>

class SavedValues;

// What a saved game tells the list of saved games.
struct SaveHeader {
    bool automatic = false, quick = false;
    bool ignoreInMenu = false; // it isn't listed
    std::string description{};
    std::string system{}, planet{}, base{}; // where the player is
    std::string missionName{}, userComment{};
};

std::string WriteSaveHeader(const SaveHeader& header);           // a script
std::optional<SaveHeader> ReadSaveHeader(SavedValues& values); // nothing without a description
