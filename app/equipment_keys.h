#pragma once

class GameApp;

// The keys of what is on board, for whoever has a ship. One that can do nothing says why.

void ToggleShield(GameApp& game);
void ToggleStealth(GameApp& game);
void ToggleLandingGear(GameApp& game);
void PutOutFires(GameApp& game);
void FireDecoy(GameApp& game); // at a missile that follows him
void TakeNextTurret(GameApp& game);
void SwitchRadarRange(GameApp& game);
void ToggleGeoScanner(GameApp& game);
void LookDeeper(GameApp& game); // into the ground, and back
void LookLessDeep(GameApp& game);
