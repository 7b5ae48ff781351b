#pragma once

#include "engine/core/text.h"

#include <functional>
#include <map>
#include <set>
#include <string>

class N5cHandle;

// What the world's own script places where. A saved game runs after that script: it writes
// the objects of the location anew and has to remove those that are gone.
class WorldFile {
public:
    struct Entry {
        bool isSaved = true; // unless a script or its end changes that
        bool isSelected = false;
    };
    // The entries of one of a location's tables by name.
    struct Names : std::map<std::string, Entry, std::less<>> {
        bool hasTable = false;
    };
    struct Location {
        Names objects;
        Names virtualObjects;
        bool hasCheckPoints = false;
    };

    void Note(const N5cHandle& globals);
    void Clear() { *this = {}; }
    bool WasNoted() const { return noted; }

    // Null for a location that the script doesn't have, or not whole.
    const Location* Find(std::string_view system, std::string_view location) const;
    bool HasEquipment(std::string_view name) const { return equipment.contains(name); }

private:
    bool noted = false;
    std::map<std::pair<std::string, std::string>, Location> locations;
    std::set<std::string, std::less<>> equipment;
};
