#pragma once

#include <string>

// The folder of the players' profiles from one of its two keys in the settings, "SavedGamesDir" or
// "ProfilesDirectory". Ends in a separator.
std::string ReadPlayersFolder(const char* key);
