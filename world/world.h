#pragma once

#include "engine/core/arrays.h"
#include "engine/core/text.h"
#include "engine/core/weak.h"
#include "world/record_list.h"
#include "world/world_file.h"

#include <string>
#include <unordered_set>

class dmLocation;
class dmLocationObject;
class dmLocationSystem;
class dmLocationVirtualObject;
class dmPlanet;
struct dmEquipmentInfo;
class N5cVM;
class Storage;

// The whole universe of a running game as its scripts describe it. It is read from the script tables, lives
// with the game, and is written into a saved game as script text. Main thread only.
class dmWorld : public WeakTarget {
public:
    struct GateLink {
        N5String gate;
        N5String linkedGate;
    };

    explicit dmWorld(N5cVM& vm);
    dmWorld(const dmWorld&) = delete;
    dmWorld& operator=(const dmWorld&) = delete;
    ~dmWorld();

    // ---- Reading and writing

    // Runs the world's script, then a mission or a saved game if there is one, and reads what they leave.
    void Load(std::string_view worldFile, std::string_view secondFile = {});

    // Takes what the global script tables hold, once. A saved game calls it before the rest of its script
    // runs.
    void ReadFromScript();

    // Writes what a game can change, to be run after the world's script.
    void Save(Storage& storage);

    // Whether a loaded game would know the object's location and its type. The log says what it wouldn't.
    bool KeepsPlace(const dmLocationObject& object) const;

    void Clear();

    // ---- The game's clock, in seconds

    void Update(float frameTime);

    // ---- Records by their exact names; the first one, or null

    dmLocationSystem* FindLocationSystem(std::string_view name) const;
    dmLocation* FindLocation(std::string_view name) const;
    dmPlanet* FindPlanet(std::string_view name) const;
    dmLocationObject* FindObject(std::string_view name) const;
    dmLocationVirtualObject* FindVirtualObject(std::string_view name) const;
    dmEquipmentInfo* FindEquipment(std::string_view name) const;
    const N5String* FindGateLink(std::string_view gate) const; // where the gate leads

    void AddEquipment(std::unique_ptr<dmEquipmentInfo> type);

    // A name that no object has had yet: "ship_0", "ship_1" ...
    N5String MakeUniqueName(std::string_view base);
    void AddUsedName(std::string_view name) { usedNames.emplace(name); }

    bool HasRoom(std::string_view name) const; // the names of its object and its own: 'Harbour_Bar'

    // Empties the rooms of every station and port.
    void RemoveRoomObjects();

    N5cVM& vm;
    RecordList<dmLocationSystem> systems;
    RecordList<dmEquipmentInfo> equipment;
    TArray<GateLink> gateLinks;
    double GameTime = 0;

private:
    WorldFile worldFile;
    std::unordered_set<std::string> usedNames;
    bool wasRead = false;
};
