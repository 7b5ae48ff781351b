#pragma once

class ShipTarn;

// The keys that choose the nearest target of a sort. Without one nothing changes.
enum class TargetKey { Enemy, Attacker, EnemyCruiser, FriendlyCruiser };

void SelectTarget(ShipTarn& ship, TargetKey key);
void SelectTargetByCursor(ShipTarn& ship); // what lies near the mouse
