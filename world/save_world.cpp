/*
 * Saves the world as script statements that change the tables of the world's own script, so
 * whatever no statement touches stays as the script has it. dmWorld::Save goes through the
 * systems, and every location known to worldFile gets a LocationWriter, which compares the live
 * location with what the file has for it. Live objects are written or left to their entry in the
 * file, and then names that have lost their object are unset. That removal relies on the keys that
 * WriteObject has collected, so it has to come last.
 */
#include "engine/script/native.h"
#include "platform/log.h"
#include "world/equipment.h"
#include "world/location.h"
#include "world/location_object.h"
#include "world/location_system.h"
#include "world/object_types.h"
#include "world/race.h"
#include "world/saved_state.h"
#include "world/visit_records.h"
#include "world/writers.h"

#include <set>
#include <string>

namespace {

// Writes one location. Every statement begins with the place in the script tables that it changes.
class LocationWriter {
public:
    LocationWriter(Storage& storage, dmLocation& location, const WorldFile::Location& inFile)
        : storage(storage)
        , location(location)
        , inFile(inFile)
        , path(PathOf(location)) {}

    // The name ends up between quotes in script text, so it has to be escaped first.
    static N5String PathOf(const dmLocationSystem& system) {
        return N5String::Format("LocationSystems['%s']", EscapeScriptText(system.Name).CharPtr());
    }

    void WritePlanet(const dmPlanet& planet) {
        StateWriter statements(storage, StateWriter::Statements{path});
        VisitPlanet(planet, statements);
        // The StateWriter puts its separator only between statements, so the last one is ended
        // here.
        storage.WriteText(";\n");
    }

    void WriteCheckPoints() {
        // An empty list is still written when the file has check points, or loading would bring
        // those back.
        if (location.checkPoints.IsEmpty() && !inFile.hasCheckPoints)
            return;
        Statement("['CheckPoints']").WriteText(" = {");
        const char* separator = "";
        for (const dmLocation::CheckPoint& point : location.checkPoints) {
            storage.WriteText(separator).WriteText("\n\t{ ");
            StateWriter members(storage, nullptr);
            members("Position", point.Position);
            if (point.State == dmLocation::CheckPoint::Normal)
                members("State", N5String("Normal"));
            storage.WriteText(" }");
            separator = ",";
        }
        storage.WriteText("\n};\n");
    }

    void WriteObjects() {
        MakeTable("Objects", inFile.objects, location.GetObjectCount());
        for (std::uint32_t i = 0; i < location.GetObjectCount(); ++i)
            WriteObject(*location.GetObject(i));

        // An entry without a written object is unset, or the object would return on loading. The
        // exception is an entry that isn't a saved one while its object lives on somewhere without
        // NeedSave.
        for (const auto& [name, entry] : inFile.objects)
            if (!written.contains(name) && (entry.isSaved || !IsUnsavedElsewhere(name)))
                Remove("Objects", name);
    }

    void WriteRaces() {
        MakeTable("VirtualObjects", inFile.virtualObjects, location.GetVirtualObjectCount());
        // Virtual objects of other kinds are not written, but since the loop below asks the
        // location and not a list of written names, their entries in the file stay.
        for (std::uint32_t i = 0; i < location.GetVirtualObjectCount(); ++i)
            if (const auto* race = dynamic_cast<const dmRace*>(location.GetVirtualObject(i)))
                WriteRace(*race);
        for (const auto& [name, entry] : inFile.virtualObjects)
            if (!location.FindVirtualObject(name))
                Remove("VirtualObjects", name);
    }

private:
    static N5String PathOf(const dmLocation& location) {
        return PathOf(*location.system) + "['Locations']['" + EscapeScriptText(location.Name) +
               "']['Location']";
    }

    Storage& Statement(std::string_view place) { return storage.WriteString(path).WriteText(place); }
    Storage& Member(const char* table, std::string_view name) {
        return Statement("['")
            .WriteText(table)
            .WriteText("']['")
            .WriteString(EscapeScriptText(name))
            .WriteText("']");
    }
    Storage& Object(std::string_view key) { return Member("Objects", key); }

    void Remove(const char* table, std::string_view name) {
        storage.WriteText("unset ");
        Member(table, name).WriteText(";\n");
    }

    // A gate that has moved and isn't saved there is better off at its old place than nowhere.
    bool IsUnsavedElsewhere(std::string_view name) const {
        const dmLocationObject* object = location.world->FindObject(name);
        return object && !object->NeedSave && !(object->flags & dmLocationObject::Ending);
    }

    // Nothing can be put into a table that isn't there.
    void MakeTable(const char* table, const WorldFile::Names& names, std::uint32_t count) {
        if (!names.hasTable && count > 0)
            Statement("['").WriteText(table).WriteText("'] = {};\n");
    }

    // Missions may give a name twice; a table can't.
    std::string FindFreeKey(const dmLocationObject& object) const {
        std::string key(object.Name);
        // Three objects called 'Drone' get the keys 'Drone', 'Drone #2' and 'Drone #3'. Only keys
        // already written count, so the result depends on the order of the objects.
        for (int number = 2; written.contains(key); ++number)
            key = std::string(object.Name) + " #" + std::to_string(number);
        return key;
    }

    void WriteObject(dmLocationObject& object) {
        const std::string key = FindFreeKey(object);
        const auto entry = inFile.objects.find(key);
        const bool isInFile = entry != inFile.objects.end();
        // Here the file's entry can go on standing for the object, and without NeedSave only its
        // marks are written. A gate may rely even on a saved entry; other kinds may not, and
        // theirs is removed.
        const bool staysAsInFile = isInFile && !(object.flags & dmLocationObject::Ending) &&
                                   (!entry->second.isSaved || object.kind == ObjectKind::Gate);
        if (!object.NeedSave && !staysAsInFile)
            return; // it is being destroyed
        // From here on the next object of this name gets another key, and WriteObjects doesn't
        // unset this one.
        written.insert(key);
        if (object.NeedSave) {
            // This has to come before the table is written, so that what it changes in the object
            // is saved too.
            if (object.events)
                object.events->SaveState(object);
            Object(key).WriteText(" = ");
            WriteObjectTable(storage, object);
            // Under a numbered key the real name has to be stored as well: 'Drone #2' gets the
            // Name 'Drone'.
            if (object.Name != key)
                Object(key).WriteText("['Name'] = ").WriteQuoted(object.Name, '\'', true).WriteText(";\n");
        }
        // Without NeedSave the object must be in the file to get this far, so entry is valid
        // there; the && keeps it from being used otherwise.
        WriteMarks(object, key, !object.NeedSave && entry->second.isSelected);
        if (object.NeedSave && object.events)
            object.events->AfterSave(object);
    }

    void WriteMarks(const dmLocationObject& object, std::string_view key, bool wasSelected) {
        const bool isSelected = object.flags & dmLocationObject::Selected;
        // A 0 is needed where the file's entry is selected and the live object no longer is;
        // otherwise the old mark would survive.
        if (isSelected || wasSelected)
            Object(key).Printf("['Selected'] = %d;\n", isSelected);
        if (object.flags & dmLocationObject::SelectedBold)
            Object(key).WriteText("['SelectedBold'] = 1;\n");
    }

    void WriteRace(const dmRace& race) {
        Member("VirtualObjects", race.Name).WriteText(" = {\n");
        StateWriter lines(storage, nullptr, "\t");
        lines("Type", N5String("Race"));
        lines("Text", race.Text);
        // The cast picks the state out of the race, whose Visit then writes the nested table.
        lines("Parameters", static_cast<const dmRaceState&>(race));
        storage.WriteText("\n};\n");
    }

    Storage& storage;
    dmLocation& location;
    const WorldFile::Location& inFile;
    const N5String path;
    std::set<std::string, std::less<>> written; // the objects' keys
};

void SaveLocationSystem(Storage& storage, const dmLocationSystem& system, const WorldFile& worldFile) {
    const N5String path = LocationWriter::PathOf(system);
    for (dmLocation& location : system.locations) {
        const WorldFile::Location* inFile = worldFile.Find(system.Name, location.Name);
        if (!inFile) {
            Log("location '%s' is not in the world's script and can't be saved", location.Name.CharPtr());
            continue;
        }
        // These stand behind the check on purpose: a system without a location in the file gets no
        // statements at all.
        storage.WriteString(path).Printf("['RenderSpecialStar'] = %d;\n", system.RenderSpecialStar);
        const N5mVector& sun = system.SunDirection;
        storage.WriteString(path).Printf("['SunDirection'] = vector(%f, %f, %f);\n", Finite(sun.x),
                                         Finite(sun.y), Finite(sun.z));

        // Each location has a writer of its own, so a name used in one doesn't cost an object in
        // another its key.
        LocationWriter writer(storage, location, *inFile);
        if (const auto* planet = dynamic_cast<const dmPlanet*>(&location))
            writer.WritePlanet(*planet);
        writer.WriteCheckPoints();
        writer.WriteObjects();
        writer.WriteRaces();
    }
}

} // namespace

bool dmWorld::KeepsPlace(const dmLocationObject& object) const {
    const dmLocation& location = *object.location;
    // The location is checked first, and only the first unknown name is logged. An object without
    // a type record needs nothing but a known location.
    const char* const unknown = !worldFile.Find(location.system->Name, location.Name)
                                    ? location.Name.CharPtr()
                                : object.typeRecord && !worldFile.HasEquipment(object.typeRecord->Name)
                                    ? object.typeRecord->Name.CharPtr()
                                    : nullptr;
    if (unknown)
        Log("The game can't be saved: '%s' is not in World.n5c, nor in a file that it includes", unknown);
    return !unknown;
}

void dmWorld::Save(Storage& storage) {
    storage.Printf("GameTime = %.16g;\n", Finite(GameTime));
    for (const dmLocationSystem& system : systems)
        SaveLocationSystem(storage, system, worldFile);
}
