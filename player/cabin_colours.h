#pragma once

#include "engine/render/device.h"

// What is written and drawn on the boards of all cockpits.
constexpr DWORD BoardText = DevMakeColor(170, 250, 255, 255), BoardLabel = DevMakeColor(80, 190, 205, 230),
                BoardLine = DevMakeColor(60, 200, 215, 200);
