#pragma once

#include <string>

class GameApp;
class dmLocation;
class dmWorld;

// Hosts or joins with the game's session, as its session mode says, and chooses the start's script
// accordingly. Takes some seconds. Gives the identifier of what to tell the player when nothing came of it,
// else nothing.
std::string OpenGameSession(GameApp& game);

// Players of a session begin above each other, each in the place that the start's script names.
void SpreadPlayers(GameApp& game);

// A further monitor waits for the ship that it shows. False when none comes.
bool WaitForFollowedShip(GameApp& game);

// It goes where the host has gone. True when that ended the frame.
bool FollowHost(GameApp& game);

// The others see none of this machine's ships while it loads another place, which takes seconds.
void TakeShipsOutOfSession(GameApp& game);

// Machines call places by their numbers. Null when there is no such place.
dmLocation* FindPlace(const dmWorld& world, int system, int location);

// Once a frame.
void ServeGameSession(GameApp& game);
