#pragma once

class GameApp;

// What the player tells his autopilot, for whom he has a ship: it goes to what he has selected, else to what
// the mission has marked. He hears or reads when it can't.

void FreeAutopilot(GameApp& game); // it does nothing more
void TakeStick(GameApp& game);     // the same by the key, which says so when nobody had it
void FlyToSelected(GameApp& game);
void FlyIntoSelected(GameApp& game); // into a dock, or through a gate
void JoinSelectedWing(GameApp& game);
void LandHere(GameApp& game);
