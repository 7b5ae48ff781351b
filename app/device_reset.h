#pragma once

class GameApp;

// Resets the device with the present parameters of its layer, and all that must go and come back round it.
void ResetDevice(GameApp& game);

// Does so when the device was lost and can be had again.
void RecoverDevice(GameApp& game);
