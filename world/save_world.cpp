#include "platform/log.h"
#include "world/location.h"
#include "world/location_object.h"
#include "world/location_system.h"
#include "world/object_types.h"
#include "world/position.h"
#include "world/race.h"
#include "world/world.h"
#include "world/writers.h"

#include <unordered_set>

namespace {

// Writes one location. Every statement begins with the place in the script tables that it changes.
class LocationWriter {
public:
    LocationWriter(Storage& storage, dmLocation& location, const WorldFile::Location& inFile)
        : storage(storage)
        , location(location)
        , inFile(inFile)
        , path(PathOf(location)) {}

    static N5String PathOf(const dmLocationSystem& system) {
        return N5String::Format("LocationSystems['%s']", EscapeScriptText(system.Name).CharPtr());
    }

    void WritePlanet(const dmPlanet& planet) {
        Exact("AngleRotationAroundAxis", planet.AngleRotationAroundAxis);
        if (planet.GroundTurn != 0)
            Exact("GroundTurn", planet.GroundTurn);
        Whole("ExplodeStar", planet.ExplodeStar);
        if (planet.ExplodeStar) {
            Exact("GrowthFactor", planet.GrowthFactor);
            Exact("GrowthTime", planet.GrowthTime);
            Exact("ExplosionFactor", planet.ExplosionFactor);
            Exact("ExplosionTime", planet.ExplosionTime);
        }
        if (planet.HasMountains()) {
            Angle("MountainsLatitude", planet.MountainsLatitude);
            Angle("MountainsLongitude", planet.MountainsLongitude);
        }
    }

    void WriteCheckPoints() {
        if (location.checkPoints.IsEmpty() && !inFile.hasCheckPoints)
            return;
        Statement("['CheckPoints']").WriteText(" = {\n");
        TableWriter table(storage, "\t\t");
        table.Lines(location.checkPoints, [&](const dmLocation::CheckPoint& point) {
            storage.WriteText("\t{\n");
            const bool isNormal = point.State == dmLocation::CheckPoint::Normal;
            table.Vector("Position", point.Position, isNormal ? ",\n" : "\n");
            if (isNormal)
                table.Text("State", "Normal", "\n");
            storage.WriteText("\t}");
        });
        storage.WriteText("};\n");
    }

    void WriteObjects() {
        MakeTable("Objects", inFile.objects, location.GetObjectCount());
        for (std::uint32_t i = 0; i < location.GetObjectCount(); ++i)
            WriteObject(*location.GetObject(i));

        std::unordered_set<std::string_view> present;
        for (std::uint32_t i = 0; i < location.GetObjectCount(); ++i)
            present.insert(location.GetObject(i)->Name);
        for (const auto& [name, entry] : inFile.objects)
            if (!present.contains(name) && (entry.isSaved || !IsUnsavedElsewhere(name)))
                Remove("Objects", name);
    }

    void WriteRaces() {
        MakeTable("VirtualObjects", inFile.virtualObjects, location.GetVirtualObjectCount());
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
    Storage& Object(const dmLocationObject& object) { return Member("Objects", object.Name); }

    void Exact(const char* key, double value) {
        WriteNumber(Statement("['").WriteText(key).WriteText("'] = "), value).WriteText(";\n");
    }
    // In degrees. One more digit, and the angle would drift from one saved game to the next.
    void Angle(const char* key, double radians) {
        Statement("['").WriteText(key).Printf("'] = %.15g;\n", Finite(radians * DegreesPerRadian));
    }
    void Whole(const char* key, int value) { Statement("['").WriteText(key).Printf("'] = %i;\n", value); }

    void Remove(const char* table, std::string_view name) {
        storage.WriteText("unset ");
        Member(table, name).WriteText(";\n");
    }

    // A gate that has moved and isn't saved there is better off at its old place than nowhere.
    bool IsUnsavedElsewhere(std::string_view name) const {
        const dmLocationObject* object = location.world->FindObject(name);
        return object && !object->NeedSave;
    }

    // Nothing can be put into a table that isn't there.
    void MakeTable(const char* table, const WorldFile::Names& names, std::uint32_t count) {
        if (!names.hasTable && count > 0)
            Statement("['").WriteText(table).WriteText("'] = {};\n");
    }

    void WriteObject(dmLocationObject& object) {
        const auto entry = inFile.objects.find(object.Name.View());
        const bool isInFile = entry != inFile.objects.end();
        // What is being destroyed stays for a while and isn't saved any more.
        if (!object.NeedSave && isInFile && entry->second.isSaved && object.kind != ObjectKind::Gate)
            return Remove("Objects", object.Name);
        if (object.NeedSave) {
            if (object.events)
                object.events->SaveState(object);
            Object(object).WriteText(" = ");
            WriteObjectTable(storage, object);
        }
        const bool wasSelected = !object.NeedSave && isInFile && entry->second.isSelected;
        if (object.NeedSave || isInFile)
            WriteMarks(object, wasSelected);
        if (object.NeedSave && object.events)
            object.events->AfterSave(object);
    }

    void WriteMarks(const dmLocationObject& object, bool wasSelected) {
        const bool isSelected = object.flags & dmLocationObject::Selected;
        if (isSelected || wasSelected)
            Object(object).Printf("['Selected'] = %d;\n", isSelected);
        if (object.flags & dmLocationObject::SelectedBold)
            Object(object).WriteText("['SelectedBold'] = 1;\n");
    }

    void WriteRace(const dmRace& race) {
        Member("VirtualObjects", race.Name).WriteText(" = {\n");
        TableWriter(storage, "").Text("Type", "Race");
        TableWriter(storage, "").Text("Text", race.Text);
        storage.WriteText("'Parameters' => {\n");
        TableWriter parameters(storage, "\t");
        parameters.Text("TrackName", race.TrackName);
        parameters.Text("State", race.State);
        parameters.Text("RaceType", race.RaceType);
        parameters.Key("Racers").WriteText("{ ");
        parameters.Elements(race.racers, ", ",
                            [&](const N5String& name) { storage.WriteQuoted(name, '\'', true); });
        storage.WriteText(" }\n\t}\n};\n");
    }

    Storage& storage;
    dmLocation& location;
    const WorldFile::Location& inFile;
    const N5String path;
};

void SaveLocationSystem(Storage& storage, const dmLocationSystem& system, const WorldFile& worldFile) {
    const N5String path = LocationWriter::PathOf(system);
    for (dmLocation& location : system.locations) {
        const WorldFile::Location* inFile = worldFile.Find(system.Name, location.Name);
        if (!inFile) {
            Log("location '%s' is not in the world's script and can't be saved", location.Name.CharPtr());
            continue;
        }
        if (!system.SpecialStarName.IsEmpty() || system.RenderSpecialStar)
            storage.WriteString(path).Printf("['RenderSpecialStar'] = %d;\n", system.RenderSpecialStar);
        const N5mVector& sun = system.SunDirection;
        storage.WriteString(path).Printf("['SunDirection'] = vector(%f, %f, %f);\n", Finite(sun.x),
                                         Finite(sun.y), Finite(sun.z));

        LocationWriter writer(storage, location, *inFile);
        if (const auto* planet = dynamic_cast<const dmPlanet*>(&location))
            writer.WritePlanet(*planet);
        writer.WriteCheckPoints();
        writer.WriteObjects();
        writer.WriteRaces();
    }
}

} // namespace

void dmWorld::Save(Storage& storage) {
    TellListeners([&](CallBacks& listener) { listener.BeforeSave(*this); });
    storage.Printf("GameTime = %.16g;\n", Finite(GameTime));
    for (const dmLocationSystem& system : systems)
        SaveLocationSystem(storage, system, worldFile);

    TellListeners([&](CallBacks& listener) { listener.AfterSave(*this); });
}
