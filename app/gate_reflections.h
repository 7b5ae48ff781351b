#pragma once

class GameApp;
class dmLocation;

// What is around the gates on the other sides of a location's gates, as a file for each, which these show:
// stations/gates.h. It is painted once, for the first player who comes to a gate. Before the location is
// made.
void RenderGateReflections(GameApp& game, const dmLocation& location);
