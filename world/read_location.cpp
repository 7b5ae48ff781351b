/*
 * Builds a star system from its script table, going from the system to its locations and from
 * those to their objects. ReadLocationSystem calls ReadLocation for each entry; MakeLocation picks
 * the class by Type and reads what is particular to it, base points included, and the shared
 * fields and objects follow. That order matters, since objects may be placed relative to a base
 * point. A location or virtual object of an unknown type comes back as null, is noted and is left
 * out.
 */
#include "world/location.h"
#include "world/location_object.h"
#include "world/location_system.h"
#include "world/race.h"
#include "world/readers.h"
#include "world/saved_state.h"
#include "world/visit_records.h"

#include <algorithm>
#include <limits>

namespace {

// Red in the lowest byte, then green and blue; the highest is 255. A component above the limit becomes it.
std::uint32_t ReadColorWord(const N5cHandle& table, const char* name,
                            float limit = std::numeric_limits<float>::max()) {
    N5mVector color;
    ReadRequired(table, name, color);
    // For (255, 128, 0) this gives 0xFF0080FF. LowestByte keeps the low eight bits, so without a
    // limit 300 becomes 44, while a limit of 255 makes it 255.
    return LowestByte(std::min(color.x, limit)) | LowestByte(std::min(color.y, limit)) << 8 |
           LowestByte(std::min(color.z, limit)) << 16 | 0xFF000000u;
}

void ReadColor(const N5cHandle& table, const char* name, dmPlanet::Color& field) {
    TVector<double> color;
    ReadRequired(table, name, color);
    field = {LowestByte(color.x), LowestByte(color.y), LowestByte(color.z)};
}

void ReadBasePoints(const N5cHandle& list, dmLocation& location) {
    ReadElements(list, [&](const N5cHandle& element, const N5cHandle&) {
        dmLocation::BasePoint& point = *location.AddBasePoint();
        ReadOptional(element, "Name", point.Name);
        // Degrees in the script, radians in the point: 90 is stored as about 1.5708.
        ReadRequiredAngle(element, "Latitude", point.Latitude);
        ReadRequiredAngle(element, "Longitude", point.Longitude);
        ReadRequired(element, "Altitude", point.Altitude);
        ReadRequired(element, "SphereRadius", point.SphereRadius);
    });
}

// The result is the place in the list counted from 1, so 'Small' gives 3. The order of the names
// has to match the numbers dmPlanet uses, and the loop's 4 their count.
int BodyType(const N5String& name) {
    constexpr const char* names[] = {"Earth", "Gigant", "Small", "Star"};
    for (int i = 0; i < 4; ++i)
        if (name == names[i])
            return i + 1;
    NoteMistake("there is no kind of planet called '" + std::string(name) + "'");
    return dmPlanet::None;
}

// Nothing can be drawn on a planet without one.
void ReadRadius(const N5cHandle& table, dmPlanet& planet) {
    constexpr float least = 0.1f, most = 1e7f, usual = 6000;
    // A missing radius reads as 0, which is below the least one, so it ends as 6000 like other
    // values out of range.
    ReadRequired(table, "Radius", planet.Radius);
    if (planet.Radius >= least && planet.Radius <= most)
        return;
    NoteMistake(FindMember(table, "Radius"), "from 0.1 to 10000000 kilometres");
    planet.Radius = usual;
}

void ReadPlanet(const N5cHandle& table, dmPlanet& planet) {
    ReadOptional(table, "HasAsteroidsFromHeight", planet.HasAsteroidsFromHeight);
    planet.PlanetDiffuse = ReadColorWord(table, "PlanetDiffuse");
    planet.PlanetAmbient = ReadColorWord(table, "PlanetAmbient");
    N5String type;
    ReadRequired(table, "Type", type);
    planet.Type = BodyType(type);
    ReadRadius(table, planet);
    ReadRequired(table, "InitialNumber", planet.InitialNumber);
    ReadColor(table, "Color0", planet.Color0);
    ReadColor(table, "Color1", planet.Color1);
    StateReader reader(nullptr, table);
    VisitPlanet(planet, reader);
    ReadOptional(table, "RenderPlanet", planet.RenderPlanet);
    ReadOptional(table, "Gravity", planet.Gravity);
    ReadOptional(table, "SpeedRotationAroundAxis", planet.SpeedRotationAroundAxis);
    ReadBasePoints(TakeMember(table, "Points"), planet);
}

void ReadAsteroidField(const N5cHandle& table, dmAsteroid& field) {
    // A missing list is added to the table as 0, which ReadElements takes as empty, so a field
    // without points or spheres is no mistake.
    ReadBasePoints(TakeMember(table, "Points"), field);
    ReadElements(TakeMember(table, "EmptySpheres"), [&](const N5cHandle& element, const N5cHandle&) {
        dmAsteroid::Sphere sphere;
        ReadRequired(element, "Position", sphere.Position);
        ReadRequired(element, "Radius", sphere.Radius);
        field.emptySpheres.Add(sphere);
    });
}

void ReadObjects(dmWorld& world, const N5cHandle& list, dmLocation& location) {
    ReadElements(list, [&](const N5cHandle& element, const N5cHandle& key) {
        N5String name;
        TakeValue(key, name);
        // The key is registered, even if the object's own Name member gives it another name
        // afterwards.
        world.AddUsedName(name);
        // An object joins the location after it has been read. While one is being read, it can
        // find by name those listed before it, but neither itself nor later ones.
        location.AddObject(ReadLocationObject(world, element, location, name));
    });
}

std::unique_ptr<dmLocationVirtualObject> ReadVirtualObject(const N5cHandle& table) {
    N5String type, text;
    ReadRequired(table, "Type", type);
    ReadRequired(table, "Text", text);
    if (type != "Race") {
        NoteMistake("there is no kind of virtual object called '" + std::string(type) + "'");
        return nullptr;
    }
    auto race = std::make_unique<dmRace>();
    race->Text = text;
    StateReader parameters(nullptr, TakeMember(table, "Parameters"));
    dmRaceState& state = *race;
    dmRaceState::Visit(state, parameters);
    return race;
}

// The type stands in the outer table, while everything particular to a planet or an asteroid field
// stands in the details.
std::unique_ptr<dmLocation> MakeLocation(const N5cHandle& table, const N5cHandle& details) {
    N5String type;
    ReadRequired(table, "Type", type);
    if (type == "Planet") {
        auto planet = std::make_unique<dmPlanet>();
        ReadPlanet(details, *planet);
        return planet;
    }
    if (type == "Asteroid") {
        auto field = std::make_unique<dmAsteroid>();
        ReadAsteroidField(details, *field);
        return field;
    }
    NoteMistake(FindMember(table, "Type"), "'Planet' or 'Asteroid'");
    BeingRead::NoteUnknown();
    return nullptr;
}

std::unique_ptr<dmLocation> ReadLocation(dmWorld& world, const N5cHandle& table, const N5String& name) {
    const BeingRead reading("location", name);
    // MakeLocation, the objects and the checkpoints read from this inner table; the text, path,
    // origin and rotation come from the outer one.
    const N5cHandle details = TakeMember(table, "Location");
    std::unique_ptr<dmLocation> location = MakeLocation(table, details);
    if (!location)
        return nullptr;
    location->Name = name;
    ReadRequired(table, "Text", location->Text);
    ReadRequired(table, "ResourcePath", location->ResourcePath);
    ReadOptional(table, "Origin", location->Origin);
    ReadOptional(table, "Rotation", location->Rotation);

    // By now the base points and a planet's radius have been read, which ReadLocationObject needs
    // to turn the script's coordinates into positions.
    ReadObjects(world, TakeMember(details, "Objects"), *location);
    ReadElements(FindMember(details, "VirtualObjects"), [&](const N5cHandle& element, const N5cHandle& key) {
        if (std::unique_ptr<dmLocationVirtualObject> object = ReadVirtualObject(element)) {
            TakeValue(key, object->Name);
            location->AddVirtualObject(std::move(object));
        }
    });
    ReadElements(FindMember(details, "CheckPoints"), [&](const N5cHandle& element, const N5cHandle&) {
        ReadRequired(element, "Position", location->checkPoints.Add().Position);
        FindMember(element, "State"); // all begin as normal ones
    });
    return location;
}

} // namespace

std::unique_ptr<dmLocationSystem> ReadLocationSystem(dmWorld& world, const N5cHandle& table) {
    const BeingRead reading("system", FindMember(table, "Name").GetString());
    auto system = std::make_unique<dmLocationSystem>(&world);
    ReadRequired(table, "Name", system->Name);
    ReadRequired(table, "Text", system->Text);
    ReadRequired(table, "ResourcePath", system->ResourcePath);
    ReadOptional(table, "SpecialStarName", system->SpecialStarName);
    ReadOptional(table, "RenderSpecialStar", system->RenderSpecialStar);
    ReadOptional(table, "SunINIFile", system->SunINIFile);
    ReadOptional(table, "StarsINIFile", system->StarsINIFile);
    ReadRequired(table, "SunDirection", system->SunDirection);
    system->SunDiffuse = ReadColorWord(table, "SunDiffuse");
    // Ambient light is capped at 255 per component, unlike the diffuse one: 300 gives 255 here and
    // 44 there.
    system->SunAmbient = ReadColorWord(table, "SunAmbient", 255);
    ReadElements(TakeMember(table, "Locations"), [&](const N5cHandle& element, const N5cHandle& key) {
        N5String name;
        TakeValue(key, name);
        // The key is the location's name. The system takes over what was read; null adds nothing
        // and the next location is read.
        if (std::unique_ptr<dmLocation> location = ReadLocation(world, element, name))
            system->AddLocation(std::move(location));
    });
    return system;
}
