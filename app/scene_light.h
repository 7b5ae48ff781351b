#pragma once

#include "engine/core/matrix.h"

class GameApp;

// The sun and the light that a near planet throws back, as the frame lights its scene with them.

N5mVector TowardsSun(const GameApp& game); // in the location: it turns under the sky
void SetLightColours(const GameApp& game);
// For a scene whose axes the matrix leads to from those of the location.
void SetLightDirections(const GameApp& game, const N5mMatrix& fromLocation);
