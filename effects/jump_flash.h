#pragma once

#include "effects/drawing.h"
#include "platform/graphics/held.h"

class N5tNode;

// What is seen of a ship as large as a station when it leaves for another star, or comes from there: light
// spreads round it, and its shape is drawn out ahead, or flies in from behind.
class JumpFlash {
public:
    enum Kind { Departure, Arrival };
    explicit JumpFlash(Kind kind);

    static constexpr double Duration = 4; // seconds
    bool IsOver(double seconds) const { return seconds >= Duration; }
    bool HidesShip(double seconds) const; // only the flash is seen of it then

    // Over the ship, with the ship's world matrix; along Z lies its bow.
    void Draw(double seconds, N5tNode& model) const;

private:
    struct Shape;
    void DrawGlow(float part, float radius) const;
    void DrawShape(const Shape& shape, N5tNode& model) const;

    const Kind kind;
    const EffectHolder glow{LoadEffect("JumpFlash")};
    IDirect3DTexture9* const texture;
    const graphics::Held<IDirect3DVertexShader9> vertexShader;
    const graphics::Held<IDirect3DPixelShader9> pixelShader;
};
