#pragma once

#include "effects/drawing.h"

#include <string>

// The sea of a planet, seen from near its ground. It lies at the height 0 and reaches as far as the fog lets
// one see. The landscape owns it and draws it once a frame, with its world matrix set.
class WaterSurface {
public:
    // The folder of the planet ends in a separator; its planet.ini names the pictures and the colours.
    explicit WaterSurface(const std::string& planetFolder);

    static constexpr double WavesRepeat = 800; // metres

    // Of its waves together, 0 to 1.
    static N5mVector ReadMeanColour(const std::string& planetFolder);

    void SetOpacity(float value) { opacity = value; }     // 0 to 1
    void SetIntensity(float value) { intensity = value; } // of the light on it
    void SetSunDirection(const N5mVector& light);         // in which the light travels
    // How light the sky is that it mirrors, against a day's: beside the sun and towards it.
    void SetSky(const N5mVector& away, const N5mVector& sunward) { skyAway = away, skySunward = sunward; }
    // Metres at which it has faded away. Without, it ends where the fog hides it.
    void SetReach(float metres) { reach = metres; }
    void SetBend(float byDistance) { bend = byDistance; } // metres it sinks, by the square of the distance

    void Render(const N5mMatrix& view, const N5mMatrix& projection);

    // How much of the sun glitters on the water: all of it 22.5 degrees above the horizon, nothing 9 degrees
    // below, where the sky has lost its glow.
    float GetGlitter() const;

private:
    const EffectHolder effect;
    IDirect3DTexture9 *reflectionTexture, *embmTexture, *sunTexture;
    D3DXVECTOR4 shallow, deep; // colours, 0 to 1
    float opacity = 1, intensity = 1, reach = 0, bend = 0;
    N5mVector towardsSun{0, 0, 1}, skyAway{1, 1, 1}, skySunward{1, 1, 1};
};
