#pragma once

class GameApp;

// What is drawn for the first time takes long: its shaders are made, and its pictures are brought to the
// graphics card. So whoever comes to a place is led past everything near by first, in pictures that nobody
// sees.
void Rehearse(GameApp& game);
bool IsRehearsing();
