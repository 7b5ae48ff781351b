#pragma once

#include "content/make/lettering.h"
#include "content/make/menu_pictures.h"

// What is seen before the menu: the window's icon, the picture of the start, the cards of publisher, studio
// and game, and the picture behind the bar while a game loads. All of them show the menu's sky.

void MakeIcon(const std::string& fontFile, const Canvas& sky, const Path& file);
void MakeStartPicture(const std::string& fontFile, const Canvas& sky, const Path& file);
void MakeLoadingPicture(const std::string& fontFile, const Canvas& sky, const Path& file);

void MakeFirstCard(const std::string& fontFile, const Canvas& sky, const Path& file);
void MakeSecondCard(const std::string& fontFile, const Canvas& sky, const Path& file);
void MakeTitleCard(const std::string& fontFile, const Canvas& sky, const Path& file);
