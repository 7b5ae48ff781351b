#pragma once

#include "platform/types.h"

#include <array>

class GameApp;

// What the host tells the machines that are further monitors of its ship, once a frame: where the camera
// looks, where the ship is, and how the player sees it.
using ViewState = std::array<BYTE, 132>;
ViewState MakeViewState(const GameApp& game);
