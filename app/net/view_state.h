#pragma once

#include "platform/types.h"

#include <array>
#include <span>

class GameApp;

// What the host tells the machines that are further monitors of its ship, once a frame: where the camera
// looks, where the ship is, how the player sees it, and the time by which planets and asteroids turn.
using ViewState = std::array<BYTE, 148>;
constexpr DWORD ViewStateMessage = 4; // among the kinds of user data
ViewState MakeViewState(const GameApp& game);

// On a further monitor; anywhere else nothing happens, as with a message that can't be right.
void ApplyViewState(GameApp& game, std::span<const BYTE> message);
