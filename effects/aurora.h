#pragma once

#include "effects/drawing.h"
#include "effects/glow.h"
#include "engine/core/task.h"

#include <string>

// A curtain of polar light over a planet. Its owner adds it to the tasks and draws it.
class Aurora : public N5aTask, public Glowable {
public:
    Aurora();

    // From a section of the planet's description. Keys begin with the prefix.
    void Read(const std::string& file, const std::string& section, const std::string& prefix);

    void Update() override;
    // With the world matrix set; places are given from the reference on.
    using N5aTask::Render;
    void Render(const TVector<double>& reference, bool withGlow);

    bool visible = false;     // scripts show it
    float brightness = 1;     // less than 1 where the sky is light
    TVector<double> position; // kilometres from the planet's centre, on whose ground it stands upright
    float deformSpeed = 0;    // how quickly the curtain changes its form

private:
    struct Vertex {
        N5mVector position;
        N5mVector ahead; // across the curtain, and longer where its rays lie farther apart
        D3DCOLOR colour;
        float u, v;
    };
    static constexpr DWORD Format = VertexPosition | VertexNormal | VertexDiffuse | VertexTexture1;
    void Build();
    N5mVector Curve(float along, float up) const;
    void RenderGlowSource() override;

    const EffectHolder effect;
    const Glow glow;
    VertexBufferHolder strip;
    IDirect3DTexture9 *horizontalTexture = nullptr, *verticalTexture = nullptr;
    N5mMatrix orientation;
    float scale = 1, width = 1, height = 1, form = 0;
    int divisions = 0, horizontalTiles = 1, verticalTiles = 1;
    float horizontalSpeed = 0.01f, horizontalOffset = 0;
    float glowOpacity = 0.5f;
};
