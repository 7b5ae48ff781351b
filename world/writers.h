#pragma once

#include "world/write_values.h"

class dmInterior;
class dmLocation;
class dmLocationObject;
class dmShip;
class dmStation;
struct DamageNode;
struct ShipWeapon;
template <class T>
class RecordList;
template <typename T, int N>
class TArray;

// The parts of the text in which a saved game keeps the world.

// The object's own table: everything from its first brace to the semicolon. A track, a deposit, a perimeter
// and a landscape object, too, which are written whole only when the world's script doesn't have them.
void WriteObjectTable(Storage& storage, const dmLocationObject& object);

// The lines under `Parameters`.
void WriteShip(Storage& storage, const dmShip& ship);
void WriteInterior(Storage& storage, const dmInterior& interior);

void WriteDamageNodes(Storage& storage, const TArray<DamageNode, 0>& nodes);
void WriteWeapons(Storage& storage, const RecordList<ShipWeapon>& weapons, bool withMasks);
