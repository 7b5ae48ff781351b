#pragma once

class GameApp;

// Gives the game a session, closed at first, with the manager that acts on what it brings. Either call ends
// the ones before: none of them may come from a task of that manager.
void MakeGameSession(GameApp& game);
void DeleteGameSession(GameApp& game);
