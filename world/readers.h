#pragma once

#include "engine/script/handle.h"
#include "world/ship_weapon.h"

#include <memory>

class dmInterior;
class dmLocation;
class dmLocationObject;
class dmLocationSystem;
class dmWorld;
struct dmEquipmentInfo;
struct dmExteriorInfo;
struct dmInteriorInfo;

// The readers of the world's script tables, from the top down. Null is returned for a type that nobody knows.

std::unique_ptr<dmEquipmentInfo> ReadEquipment(const N5cHandle& table);
// The log names those whose port the type of their owner doesn't have.
void NoteWrongPorts(const ShipWeapons& weapons, const dmEquipmentInfo& type);
void ReadInteriorInfo(const N5cHandle& parameters, dmInteriorInfo& type);
void ReadExteriorInfo(const N5cHandle& parameters, dmExteriorInfo& type);
void ReadPersonalEmblems(const N5cHandle& list);

std::unique_ptr<dmLocationSystem> ReadLocationSystem(dmWorld& world, const N5cHandle& table);

// The object isn't in the location yet when it is read, but those before it are.
std::unique_ptr<dmLocationObject> ReadLocationObject(dmWorld& world, const N5cHandle& table,
                                                     const dmLocation& location, const N5String& name);

// What the object's kind has under `Parameters`.
void ReadObjectParameters(dmWorld& world, const N5cHandle& table, const dmLocation& location,
                          dmLocationObject& object);
void ReadInteriorRooms(dmWorld& world, const N5cHandle& parameters, dmInterior& interior);
