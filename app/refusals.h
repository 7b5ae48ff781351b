#pragma once

class GameApp;

// What the player reads when nobody heeds a key where he is, and how he gets back to where it counts.
void ExplainRefusal(const GameApp& game, int action);
