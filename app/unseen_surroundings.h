#pragma once

class GameApp;

// What is drawn for the first time takes long: its pictures are brought to the graphics card, and its shaders
// are made. So all that stands near by is drawn before the player sees it. For the time of the loading
// screen.
void DrawSurroundingsUnseen(GameApp& game);

// The same for all that a game may draw later, which takes seconds at the very first time on a machine.
void DrawListedUnseen(GameApp& game);

// And before the first menu, with a loading screen of its own if there is anything to do.
void DrawMenuUnseen(GameApp& game);
