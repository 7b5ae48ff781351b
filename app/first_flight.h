#pragma once

#include <memory>

class GameApp;
class Scenario;

// What there is to a mission as long as nobody tells one: the ships and things of the player's location.
std::unique_ptr<Scenario> MakeFirstFlight(GameApp& game);
