#pragma once

#include <string>

// The folder of the players' profiles from one of its two keys in the settings, "SavedGamesDir" or
// "ProfilesDirectory". Ends in a separator.
std::string ReadPlayersFolder(const char* key);

// Whose profile was chosen last: the name of its folder.
std::string ReadLastProfile();
void RememberLastProfile(const std::string& name);
