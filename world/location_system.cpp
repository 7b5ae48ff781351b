/*
 * Links locations into their system and searches them by name, stopping at the first match in list
 * order.
 */
#include "world/location_system.h"

#include "world/location.h"
#include "world/location_object.h"
#include "world/world.h"

dmLocationSystem::dmLocationSystem(dmWorld* world)
    : world(world) {}

dmLocationSystem::~dmLocationSystem() = default;

dmLocation* dmLocationSystem::AddLocation(std::unique_ptr<dmLocation> location) {
    // Both links are set before the move, because `location` is empty after it.
    location->world = world;
    location->system = this;
    return &locations.Add(std::move(location));
}

dmLocation* dmLocationSystem::FindLocation(std::string_view name) const { return locations.Find(name); }

dmPlanet* dmLocationSystem::FindPlanet(std::string_view name) const {
    // Checking the kind makes the static_cast valid and passes over an asteroid field of the same
    // name.
    for (dmLocation& location : locations)
        if (location.kind == LocationKind::Planet && location.Name == name)
            return static_cast<dmPlanet*>(&location);
    return nullptr;
}

// If two locations have an object of this name, the one in the earlier location is returned.
dmLocationObject* dmLocationSystem::FindObject(std::string_view name) const {
    for (const dmLocation& location : locations)
        if (dmLocationObject* object = location.FindObject(name))
            return object;
    return nullptr;
}
