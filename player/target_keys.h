#pragma once

class ShipTarn;

// The keys that choose the nearest target of a sort. Without one nothing changes.
enum class TargetKey { Enemy, EnemyPart, Attacker, EnemyCruiser, FriendlyDock, WingLeader, Goal };

void SelectTarget(ShipTarn& ship, TargetKey key);

// What lies near the mouse: a whole object, or one of a cruiser's parts.
void SelectTargetByCursor(ShipTarn& ship);
void SelectPartByCursor(ShipTarn& ship);
