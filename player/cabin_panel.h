#pragma once

#include "engine/core/vector.h"
#include "engine/render/texture_holder.h"
#include "hudmenus/marks.h"
#include "hudmenus/screen_quads.h"

class ShipTarn;

// The instruments of a cockpit: a radar, the engines, where and how fast the ship is, lamps and a horizon.
class CabinPanel {
public:
    explicit CabinPanel(ShipTarn& ship);

    void Draw();      // over the whole of the current target
    void NextRange(); // of the radar

private:
    // Places and sizes are parts of the target's width and height.
    void AddBox(float x, float y, float width, float height, DWORD colour, float angle = 0);
    void AddDisc(float x, float diameter, DWORD colour); // a diameter of 1 is the target's height
    float GetAspect() const;

    void DrawRadar();
    void DrawFlight();
    void DrawBars();
    void DrawLamps();
    void DrawHorizon();
    void DrawValue(float y, const char* name, const std::string& value);

    ShipTarn& ship;
    const UnitTexts units;
    ScreenQuads quads;
    const TextureHolder plain, ring, dot;
    int range = 0;
};

// "10 30 N": degrees and minutes of an angle in radians, and the half of the globe.
std::string FormatAngle(double angle, const char* positive, const char* negative);
