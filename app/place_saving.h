#pragma once

class GameApp;
class Storage;

// What a saved game keeps of the place in which the player is, beside the world's records.
void SavePlace(const GameApp& game, Storage& storage);
void RestorePlace(GameApp& game);
