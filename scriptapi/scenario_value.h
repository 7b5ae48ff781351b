#pragma once

class dmLocationObject;
class Mission;
class N5cVM;

// The global `scenario`, through which a mission's scripts reach the running game.
void RegisterScenario(N5cVM& vm, Mission& mission);

// "WorldChange": the player has come to another location.
void PostWorldChange(N5cVM& vm, const char* location);
// "ShipDestroyed": any other ship than the player's.
void PostShipDestroyed(N5cVM& vm, dmLocationObject* ship);
void PostPlayerShipDestroyed(N5cVM& vm);
