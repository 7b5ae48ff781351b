/*
 * Records which objects, equipment and locations a world script's globals hold, so that they can
 * be looked up without the script. Note walks from systems to locations and leaves each object
 * table to NoteNames. Find then answers from the copied names alone.
 */
#include "world/world_file.h"

#include "world/object_types.h"
#include "world/read_values.h"

static void NoteNames(const N5cHandle& table, WorldFile::Names& names) {
    // Kept apart from the names, since an empty table and a missing one both leave the map empty.
    names.hasTable = static_cast<bool>(table.As<N5cTable>());
    ReadElements(table, [&](const N5cHandle& element, const N5cHandle& key) {
        N5String name;
        TakeValue(key, name);
        WorldFile::Entry& entry = names[std::string(name)];
        ReadOptional(element, "Selected", entry.isSelected);
        // Gates start as not saved and other types as saved; NeedSave is read afterwards so that
        // it can override either.
        entry.isSaved = FindMember(element, "Type").GetString() != ObjectTypeName(ObjectKind::Gate);
        ReadOptional(element, "NeedSave", entry.isSaved);
    });
}

void WorldFile::Note(const N5cHandle& globals) {
    Clear();
    // Has to follow Clear, which resets it to false.
    noted = true;
    ReadElements(FindMember(globals, "Equipments"), [&](const N5cHandle& type, const N5cHandle&) {
        equipment.emplace(FindMember(type, "Name").GetString());
    });
    ReadElements(
        FindMember(globals, "LocationSystems"), [&](const N5cHandle& system, const N5cHandle& systemKey) {
            ReadElements(FindMember(system, "Locations"), [&](const N5cHandle& table, const N5cHandle& key) {
                const N5cHandle details = FindMember(table, "Location");
                // Leaves out only this location, so Find gives null for it; the walk goes on.
                if (!details.As<N5cTable>())
                    return;
                Location& location =
                    locations[{std::string(systemKey.GetString()), std::string(key.GetString())}];
                NoteNames(FindMember(details, "Objects"), location.objects);
                NoteNames(FindMember(details, "VirtualObjects"), location.virtualObjects);
                location.hasCheckPoints = FindMember(details, "CheckPoints").Count() > 0;
            });
        });
}

const WorldFile::Location* WorldFile::Find(std::string_view system, std::string_view location) const {
    const auto found = locations.find({std::string(system), std::string(location)});
    return found == locations.end() ? nullptr : &found->second;
}
