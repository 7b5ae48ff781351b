#pragma once

class N5cVM;
class Ship;

// What happens in the running game, as scripts hear of it.

void PostWorldChange(N5cVM& vm, const char* location); // the player has come to another one
void PostShipDestroyed(const Ship& ship);              // any but the player's
void PostPlayerShipDestroyed(const Ship* ship);

// Something has been destroyed, and its event still waits for the scripts. A saved game, or the next place,
// would have the event without what it tells of.
bool IsDestructionUntold(N5cVM& vm);
void TellOfDestruction(N5cVM& vm); // now, when there is any
