#pragma once

#include <string>
class dmLocation;

// A script that puts the player's ship, new and well equipped, high above a location.
std::string MakePlayerShipScript(const dmLocation& location);
