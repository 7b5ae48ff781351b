#pragma once

#include "engine/core/matrix.h"
#include "platform/types.h"

class TarnLocation;

// The sun and the light that a near planet throws back, as the frame lights its scene with them. Directions
// are those in which it travels, colours have red in the low byte.
struct SceneLight {
    N5mVector sunDirection{0, -1, 0}; // under the sky
    N5mVector skyDirection{0, 0, 1};  // of what a near planet throws back
    bool skyLightOn = false;
    DWORD sunColour = 0, skyColour = 0, sunAmbient = 0, skyAmbient = 0;
    double sunGlare = 0; // how little the sun dazzles: 0 to 1
    double skyTurn = 0;  // radians by which the player's location has turned under the sky

    void ShineOn(const TarnLocation& location); // asks it for both

    N5mVector TowardsSun() const; // in the location

    // The device's lights.
    void SetColours() const;
    // For a scene whose axes the matrix leads to from those of the location.
    void SetDirections(const N5mMatrix& fromLocation) const;
};
