#pragma once

#include "effects/explosion_element.h"

#include <string>
#include <vector>

// The body of an explosion: pictures that face the camera.

// What an explosion is made of. It grows, and its colours run along a row of the colour texture.
class MegaExplosionPart : public ExplosionElement {
public:
    // `start` is how far along its colours it begins, 0 to 1.
    MegaExplosionPart(const char* formTexture, const char* colourTexture, const TVector<double>& position,
                      float size, float start, std::uint32_t priority, float lifetime);
    // One more of a group: with the colours of the first.
    MegaExplosionPart(const char* formTexture, const TVector<double>& position, float size, float start,
                      std::uint32_t priority, float lifetime, const MegaExplosionPart& first);
    ~MegaExplosionPart() override;

    void OnAdded() override;
    void Render(const N5mMatrix& view, const N5mMatrix& projection, std::uint32_t pass) override;

private:
    bool IsDrawnWith(const MegaExplosionPart& other) const;

    EffectHolder effect;
    IDirect3DTexture9* formTexture;
    IDirect3DTexture9* colourTexture;
    float size, start;
    float colourRow;
    float angle;
};

// Bends the picture behind it: drawn into the screen effect's distortion.
class MegaExplosionEmbmPart : public ExplosionElement {
public:
    MegaExplosionEmbmPart(const char* texture, const TVector<double>& position, float size,
                          std::uint32_t priority, float lifetime);

    void Render(const N5mMatrix& view, const N5mMatrix& projection, std::uint32_t pass) override;

private:
    EffectHolder effect;
    IDirect3DTexture9* texture;
    float size;
    float angle;
};

// Is there at once and fades.
class MegaExplosionFlash : public ExplosionElement {
public:
    MegaExplosionFlash(const char* texture, const TVector<double>& position, float size, float duration);

    void Render(const N5mMatrix& view, const N5mMatrix& projection, std::uint32_t pass) override;

private:
    EffectHolder effect;
    IDirect3DTexture9* texture;
    float size;
};

// Layers at one point, each with a time of its own.
class MegaExplosionLinedup : public ExplosionElement {
public:
    struct Layer {
        std::string formTexture, colourTexture;
        float rotation; // radians
        float size;     // metres
        float colourRow;
        float period; // seconds
    };

    MegaExplosionLinedup(const std::vector<Layer>& layers, const TVector<double>& position,
                         std::uint32_t priority);

    // The keys begin with the prefix. What is missing is left to chance.
    static std::vector<Layer> ReadLayers(const std::string& file, const std::string& section,
                                         const std::string& prefix, float scale);

    void Render(const N5mMatrix& view, const N5mMatrix& projection, std::uint32_t pass) override;

private:
    struct LoadedLayer {
        IDirect3DTexture9* formTexture;
        IDirect3DTexture9* colourTexture;
        float rotation, size, colourRow, period;
    };

    EffectHolder effect;
    std::vector<LoadedLayer> layers;
};
