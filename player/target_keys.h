#pragma once

class ShipTarn;

// The keys that choose the nearest target of a sort. False without one: nothing changes. Whoever presses that
// for enemies again at once gets the next one behind it.
enum class TargetKey { Enemy, EnemyPart, Attacker, EnemyCruiser, FriendlyDock, WingLeader, Goal };

bool SelectTarget(ShipTarn& ship, TargetKey key);

// What lies near the mouse: a whole object, or one of a cruiser's parts. False when no object does.
bool SelectTargetByCursor(ShipTarn& ship);
void SelectPartByCursor(ShipTarn& ship);
// Of what a mission has marked on the screen, what is nearest to the mouse, which turns the ship meanwhile.
void SelectGoalByCursor(ShipTarn& ship);
