#pragma once

class GameApp;
class dmLocationSystem;

void ShowSky(GameApp& game, const dmLocationSystem& system); // behind everything, and its sun
