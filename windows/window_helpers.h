#pragma once

#include "engine/gui/window.h"

#include <string>
#include <string_view>

N5wRectangle FindScreenPlace(const N5wWindow& window); // per cent of the screen

// ---- Places on whole pixels

// Where a window with this corner shows a texture's part texel by pixel. The corner is relative to the parent
// and moves to the nearest place at which texels and pixels meet.
N5wRectangle AlignWindowToPixels(const N5wPoint& corner, const N5wPoint& texels, const N5wWindow* parent);

// Layouts are drawn for screens of 768 rows, those of small screens for 600. On all others everything is as
// much larger or smaller as the screen is: pixels for each of the layout's.
float GetLayoutZoom();

// A width and a height, cut to whole pixels.
N5wPoint CutToPixels(const N5wPoint& lengths);

// ---- The menus' layout files
//
// On screens of up to 800 pixels width, "MainMenu_800.ini" is asked first, whatever the file.

bool IsSmallScreen();

bool MenuIniFloat(float& out, std::string_view file, std::string_view section, std::string_view key);
// Leaves an empty text when there is none.
bool MenuIniString(std::string& out, std::string_view file, std::string_view section, std::string_view key);
