#pragma once

#include "effects/drawing.h"
#include "effects/glow.h"
#include "engine/render/scene.h"

#include <memory>
#include <string>

// What glows around a whole ship, cruiser or meteor. Its owner says from where and how strongly, and draws it
// with its model's world matrix set:
//
//   AtmosphereFire fire;
//   fire.Init(prototype);                  // on any thread; the prototype outlives it
//   fire.direction = -flight, fire.intensity = heat;
//   fire.Render();
class Sheath : public Glowable {
public:
    // From a section of the owner's description. Keys begin with the prefix, the model's path with the
    // folder.
    struct Prototype {
        Prototype(const std::string& file, const std::string& section, const std::string& prefix,
                  const std::string& folder);

        std::unique_ptr<N5tScene> scene; // of the surface that glows; null: none
        std::string texture1, texture2, planeTexture;
        float randScale = 0.01f, randDisplacement = 0.01f; // it trembles
        float maxIntensity = 1.7f, minIntensity = 0.5f; // how far the glow draws back when weak, and strong
        float texture1Speed = 7.3f, texture2Speed = 20, texture2Scale = 0.05f;
        float model2Scale = 1.01f, model2Opacity = 0.5f; // of the outer shell
        float glowOpacity = 0.5f;
    };

    virtual ~Sheath();
    Sheath(const Sheath&) = delete;
    Sheath& operator=(const Sheath&) = delete;

    virtual void Init(const Prototype& newPrototype);
    virtual void Render() = 0;

    N5mVector direction; // in which the stream goes, in the owner's model
    float intensity = 0; // from 0.1 on it is seen

protected:
    explicit Sheath(const char* effect);

    // The surface. Cruisers have one of their own.
    virtual void DrawSurface(N5xEffect& effect);
    virtual bool HasSurface() const { return mesh != nullptr; }
    // Leads from the camera to where Y is the direction and the surface has a radius of about 1.
    N5mMatrix FromCamera() const;
    void DrawWithGlow();
    void DrawShell(N5xEffect& effect, float scale, float opacity);
    N5mMatrix Tremble() const;

    const EffectHolder effect;
    const Prototype* prototype = nullptr;
    IDirect3DTexture9 *alphaTexture = nullptr, *fireTexture = nullptr;

private:
    N5tObject* mesh = nullptr; // the scene's
    float radius = 1;          // metres
    const Glow glow;
};

// The burning air around what enters an atmosphere.
class AtmosphereFire final : public Sheath {
public:
    AtmosphereFire()
        : Sheath("AtmosphereFire") {}
    void Render() override; // an intensity above 1 becomes 1

private:
    void RenderGlowSource() override;
};

// What closes around a disguised ship from its front on, until nothing else is seen of it at an intensity
// of 1.
class DisguiseGlow final : public Sheath {
public:
    DisguiseGlow()
        : Sheath("DisguiseGlow") {}
    void Render() override;

private:
    void RenderGlowSource() override;
};

// A field that pulls its owner, with a plate of light where it enters the field.
class PullEffect : public Sheath {
public:
    PullEffect();
    void Init(const Prototype& newPrototype) override;
    void Render() override;

    N5mVector radii{10, 10, 10}; // metres, of the field
    bool drawPlane = true;

private:
    void RenderGlowSource() override;
    void DrawPlane();

    const EffectHolder planeEffect;
    IDirect3DTexture9* planeTexture = nullptr;
};
