#pragma once

#include <string>
#include <string_view>

// A script that puts the player's ship, new and well equipped, high above a location. Both are names of the
// world description.
std::string MakePlayerShipScript(std::string_view system, std::string_view location);
