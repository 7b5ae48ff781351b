/*
 * Builds the world from the global script tables, moves its clock on and finds its records by
 * name. Load empties the world, runs one or two script files and then calls ReadFromScript. That
 * takes the equipment types first, the location systems later, and checks the gate links at the
 * end, when there are objects to find. A saved game may call ReadFromScript from within its own
 * script; wasRead then turns Load's later call into nothing. Searches for places and objects go
 * through the location systems in order and stop at the first match.
 */
#include "world/world.h"

#include "engine/core/ini_cache.h"
#include "engine/script/exception.h"
#include "engine/script/vm.h"
#include "platform/log.h"
#include "world/equipment.h"
#include "world/interior.h"
#include "world/location.h"
#include "world/location_object.h"
#include "world/location_system.h"
#include "world/read_values.h"
#include "world/readers.h"
#include "world/station_info.h"
#include "world/virtual_object.h"

#include <set>

dmWorld::dmWorld(N5cVM& vm)
    : vm(vm) {}

// The files beside models and those of planets are read while things live.
static void NoteUnreadFiles(const dmWorld& world) {
    // A set, because many types share a folder and each folder is to be noted once.
    std::set<std::string> folders;
    // Either kind of slash ends the folder: "models/ships/a" gives "models/ships". A model without
    // a slash adds none.
    for (const dmEquipmentInfo& type : world.equipment)
        if (const std::size_t end = type.Model.View().find_last_of("/\\"); end != std::string_view::npos)
            folders.emplace(type.Model.View().substr(0, end));
    for (const dmLocationSystem& system : world.systems)
        for (const dmLocation& location : system.locations)
            folders.emplace(location.ResourcePath.View());
    for (const std::string& folder : folders)
        IniNoteUnread(folder);
}

dmWorld::~dmWorld() {
    // This must come before Clear, since the folders are collected from the records that Clear
    // removes.
    NoteUnreadFiles(*this);
    Clear();
}

void dmWorld::Clear() {
    systems.Clear(); // its records point to equipment types
    equipment.Clear();
    gateLinks.Clear();
    worldFile.Clear();
    // Lets the next ReadFromScript read again.
    wasRead = false;
}

// An error in a compiled script has been shown when it arrives here: the game goes on with what the script
// did.
static void RunFile(N5cVM& vm, std::string_view file, N5cVM::AfterError afterError) {
    // Only script exceptions end here; others pass on to the caller.
    try {
        vm.RunFile(file, 0, afterError);
    } catch (const N5cException&) {
    }
}

void dmWorld::Load(std::string_view file, std::string_view secondFile) {
    const BeingRead files(std::string(file) +
                          (secondFile.empty() ? std::string() : " and " + std::string(secondFile)));
    // Held from the first script to the end of reading, so no other thread that takes this lock
    // can change the tables in between.
    const std::lock_guard lock(N5cVM::Mutex());
    Clear();
    LogAnew();
    RunFile(vm, file, N5cVM::AfterError::Throw);
    // Noted between the two files, so that it is the world as its own script left it, before a
    // mission or a saved game changes anything.
    worldFile.Note(vm.GetGlobalTable());
    if (!secondFile.empty())
        RunFile(vm, secondFile, N5cVM::AfterError::GoOn); // the rest of a saved game matters, too
    // Does nothing if the second file has already called it.
    ReadFromScript();
}

void dmWorld::ReadFromScript() {
    // The mark is set before the reading starts, so a second call returns at once, even one made
    // during the reading.
    if (std::exchange(wasRead, true))
        return;
    // Load already holds this lock when it calls, so the mutex must let the same thread in twice.
    const std::lock_guard lock(N5cVM::Mutex());
    const N5cHandle globals = vm.GetGlobalTable();
    // After Load the note is there already and must stay: by now the tables may hold the changes
    // of a second file.
    if (!worldFile.WasNoted())
        worldFile.Note(globals);
    ReadRequired(globals, "GameTime", GameTime);
    ReadElements(TakeMember(globals, "Equipments"), [&](const N5cHandle& element, const N5cHandle&) {
        std::unique_ptr<dmEquipmentInfo> type = ReadEquipment(element);
        // The second type of a name is still added below, but a search by name gives the first.
        if (type && FindEquipment(type->Name))
            NoteMistake("'" + std::string(type->Name) + "' is there twice, and only the first one is used");
        // An element that gave no type is skipped.
        if (type)
            AddEquipment(std::move(type));
    });
    ReadPersonalEmblems(TakeMember(globals, "PersonalEmblems"));
    ReadElements(TakeMember(globals, "GateLinks"), [&](const N5cHandle& element, const N5cHandle& key) {
        // Add returns the position of the new link, which is then filled in place: the key is the
        // gate, the value is where it leads.
        GateLink& link = gateLinks[gateLinks.Add({})];
        TakeValue(key, link.gate);
        TakeValue(element, link.linkedGate);
    });
    ReadElements(TakeMember(globals, "LocationSystems"), [&](const N5cHandle& element, const N5cHandle&) {
        systems.Add(ReadLocationSystem(*this, element));
    });
    // Both ends are checked, and only now, because FindObject looks through the systems read
    // above. A link with an unknown gate is reported but kept.
    for (const GateLink& link : gateLinks)
        for (const N5String& gate : {link.gate, link.linkedGate})
            if (!FindObject(gate))
                NoteMistake("'GateLinks': there is no gate called '" + std::string(gate) + "'");
}

void dmWorld::Update(float frameTime) {
    // The clock moves first, so all locations are updated with the same new time.
    GameTime += frameTime;
    for (const dmLocationSystem& system : systems)
        for (dmLocation& location : system.locations)
            location.Update(GameTime, frameTime);
}

void dmWorld::AddEquipment(std::unique_ptr<dmEquipmentInfo> type) { equipment.Add(std::move(type)); }

dmLocationSystem* dmWorld::FindLocationSystem(std::string_view name) const { return systems.Find(name); }

dmEquipmentInfo* dmWorld::FindEquipment(std::string_view name) const { return equipment.Find(name); }

// Looks in one direction only: a link from A to B answers for A, and B needs a link of its own.
const N5String* dmWorld::FindGateLink(std::string_view gate) const {
    for (const GateLink& link : gateLinks)
        if (link.gate == gate)
            return &link.linkedGate;
    return nullptr;
}

dmLocation* dmWorld::FindLocation(std::string_view name) const {
    for (const dmLocationSystem& system : systems)
        if (dmLocation* location = system.FindLocation(name))
            return location;
    return nullptr;
}

dmPlanet* dmWorld::FindPlanet(std::string_view name) const {
    for (const dmLocationSystem& system : systems)
        if (dmPlanet* planet = system.FindPlanet(name))
            return planet;
    return nullptr;
}

dmLocationObject* dmWorld::FindObject(std::string_view name) const {
    for (const dmLocationSystem& system : systems)
        if (dmLocationObject* object = system.FindObject(name))
            return object;
    return nullptr;
}

dmLocationVirtualObject* dmWorld::FindVirtualObject(std::string_view name) const {
    for (const dmLocationSystem& system : systems)
        for (const dmLocation& location : system.locations)
            if (dmLocationVirtualObject* object = location.FindVirtualObject(name))
                return object;
    return nullptr;
}

// Counts up from 0 until a name is free: if "ship_0" and "ship_1" are used, "ship" gives "ship_2".
// The name is marked as used at once, so the next call can't return it again.
N5String dmWorld::MakeUniqueName(std::string_view base) {
    for (unsigned number = 0;; ++number) {
        const std::string ending = "_" + std::to_string(number);
        // The base is shortened, not the number, so that the whole name fits into LongestText and
        // the endings still differ.
        std::string name(base.substr(0, LongestText - ending.size()));
        name += ending;
        // insert() reports false for a name that is already there, and the loop tries the next
        // number.
        if (usedNames.insert(name).second)
            return name;
    }
}

// Both names may have underscores of their own.
bool dmWorld::HasRoom(std::string_view name) const {
    // Tries each underscore as the border: 'Old_Harbour_Bar' is first the room 'Harbour_Bar' of
    // 'Old', then the room 'Bar' of 'Old_Harbour'. A name without an underscore is no room.
    for (std::size_t end = name.find('_'); end != name.npos; end = name.find('_', end + 1))
        if (const auto* interior = dynamic_cast<const dmInterior*>(FindObject(name.substr(0, end))))
            for (const dmInteriorRoom& room : interior->rooms)
                if (room.typeRoom->Name == name.substr(end + 1))
                    return true;
    return false;
}

void dmWorld::RemoveRoomObjects() {
    for (const dmLocationSystem& system : systems)
        for (dmLocation& location : system.locations)
            location.RemoveRoomObjects();
}
