#pragma once

#include "engine/core/vector.h"
#include "engine/render/texture_holder.h"
#include "player/dials.h"
#include "player/marks.h"

class ShipTarn;

// The instruments of a cockpit: a radar, the engines, where and how fast the ship is, lamps and a horizon.
class CabinPanel {
public:
    // What the cockpit's model shows by itself is left out.
    struct LeftOut {
        bool flight = false, bars = false;
    };
    CabinPanel(ShipTarn& ship, const LeftOut& leftOut);

    void Draw(); // over the whole of the current target

private:
    // Places and sizes are parts of the target's width and height.
    void AddBox(float x, float y, float width, float height, DWORD colour);
    void DrawFlight();
    void DrawBars();
    void DrawLamps();
    void DrawValue(float y, const char* name, const std::string& value);

    ShipTarn& ship;
    const LeftOut leftOut;
    const UnitTexts units;
    Dials dials;
    ScreenQuads quads;
    const TextureHolder plain;
};

// "10 30 N": degrees and minutes of an angle in radians, and the half of the globe.
std::string FormatAngle(double angle, const char* positive, const char* negative);
