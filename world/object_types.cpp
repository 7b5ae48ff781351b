/*
 * Translates between kinds of objects and their names with one table, searched in one direction
 * and indexed in the other.
 */
#include "world/object_types.h"

#include <iterator>

// The place is the value of the ObjectKind, so the order has to follow the enum.
static constexpr const char* names[] = {
    "",
    "Gate",
    "Station",
    "Track",
    "Port",
    "Deposit",
    "Ship",
    "DepositObject",
    "LandscapeObject",
    "Perimeter",
    "Domna",
    "SmokingObject",
    "SpaceMine",
    "GroundMateriel",
    "Ball",
    "FootballField",
};

const char* ObjectTypeName(ObjectKind kind) { return names[static_cast<int>(kind)]; }

ObjectKind ObjectKindOf(std::string_view typeName) {
    for (std::size_t i = 1; i < std::size(names); ++i)
        if (typeName == names[i])
            return static_cast<ObjectKind>(i);
    return ObjectKind::Unknown;
}
