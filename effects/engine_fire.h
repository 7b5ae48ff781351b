#pragma once

#include "effects/drawing.h"
#include "engine/core/text.h"

#include <string>
#include <vector>

class N5tNode;

// The flames of a ship's or cruiser's nozzles. Its owner makes one, sets how strongly the engine works, and
// draws it with its model's world matrix set:
//
//   PhotonFire fire;
//   fire.Init(PhotonFire::Prototype(ini, section, ""), isPlayers, model); // on any thread
//   fire.SetEnabled(true);
//   ...
//   fire.SetIntensity(1.7f);    // 0 out, up to 1 the nozzles glow, up to 2 flames
//   fire.Update(frameTime);
//   fire.Render(&lights);       // among what is transparent
//   fire.RenderDistortion();    // into the screen effect's distortion

// Told where flames throw light, in the owner's model. For an owner that shows flares there.
class FlameLights {
public:
    virtual void AddFlameLight(const N5mVector& place, float strength) = 0;

protected:
    ~FlameLights() = default;
};

//
// With distortion the air behind the nozzles shimmers.
class BaseFire {
public:
    // How the fires of a type of ship look, from the description beside its model. Keys begin with the
    // prefix.
    struct Prototype {
        struct Fire {
            N5mVector offset, direction, dimensions; // metres; dimensions: across, across, along
            N5String group;                          // the node of the model that it follows, or nothing
        };

        Prototype(const std::string& file, const std::string& section, const std::string& prefix);

        std::vector<Fire> fires;
        std::string planeTexture, embmTexture, explFlashTexture, explEmbmTexture, planeEmbmTexture;
        float explFlashSize = 25, explFlashEmbmSize = 20;

    protected:
        std::string Texture(const char* key, const char* usual) const;
        float Number(const char* key, float usual) const;

    private:
        void ReadFires();

        std::string file, section, prefix;
    };

    virtual ~BaseFire() = default;
    BaseFire(const BaseFire&) = delete;
    BaseFire& operator=(const BaseFire&) = delete;

    void Rebind(const Prototype& prototype, N5tNode* model); // to another model of the same type

    virtual float GetIntensity() const { return intensity; }
    virtual void SetIntensity(float value);
    void SetEnabled(bool on) { enabled = on; }
    bool Ignite(); // with a flash, if it is enabled

    virtual void Update(float time); // seconds
    virtual void Render(FlameLights* lights = nullptr);
    void RenderDistortion();

protected:
    BaseFire(const char* flameEffect, float scrollSpeed);
    struct FlamePictures {
        std::string colour, colour2, alpha;
    };
    void InitFlames(const Prototype& prototype, const FlamePictures& pictures, bool distorts, N5tNode* model);

    struct Fire {
        N5mVector offset, direction, dimensions;
        N5mMatrix matrix; // a flame of length 1 along Z, as it stands in its node
        N5tNode* node;    // null: the model
        N5mMatrix NodePlace() const;
    };

    void RenderFlames(float strength);

    const EffectHolder flameEffect;
    std::vector<Fire> fires;
    float intensity = 0;
    float flicker = 0; // the part of its length by which a flame changes

private:
    void RenderGlow();
    void RenderFlash();
    void LightSurroundings(FlameLights& lights) const;
    void RenderCones();
    void RenderHotPlates();
    void RenderFlashDistortion();
    void DrawPlates(N5xEffect* effect, float size);

    const EffectHolder plateEffect, plateEmbmEffect, coneEmbmEffect;
    IDirect3DTexture9 *colourTexture = nullptr, *colourTexture2 = nullptr, *alphaTexture = nullptr;
    IDirect3DTexture9 *plateTexture = nullptr, *embmTexture = nullptr, *explFlashTexture = nullptr,
                      *explEmbmTexture = nullptr, *plateEmbmTexture = nullptr;
    float explFlashSize = 7, explFlashEmbmSize = 14; // times the nozzle
    const float scrollSpeed;
    float scroll = 0;    // of the flame's picture, 0 to 1
    float time = 0;      // seconds, as the timers
    float glowTimer = 0; // of a flame that has just been lit
    float flashTimer = -1;
    bool distortion = false;
    bool enabled = false;
};

// The engine for space.
class PhotonFire final : public BaseFire {
public:
    struct Prototype : BaseFire::Prototype {
        Prototype(const std::string& file, const std::string& section, const std::string& prefix);
        std::string texture, alphaTexture;
    };

    PhotonFire();
    void Init(const Prototype& prototype, bool distorts, N5tNode* model);
};

// The engine for a planet's air.
class PlanetaryFire final : public BaseFire {
public:
    struct Prototype : BaseFire::Prototype {
        Prototype(const std::string& file, const std::string& section, const std::string& prefix);
        std::string texture, fireTexture, alphaTexture;
        float rndScale;
    };

    PlanetaryFire();
    void Init(const Prototype& prototype, bool distorts, N5tNode* model);
};

// The afterburner. Its flame grows and shrinks within a second.
class Booster final : public BaseFire {
public:
    struct Prototype : BaseFire::Prototype {
        Prototype(const std::string& file, const std::string& section, const std::string& prefix);
        std::string boosterTexture, boosterFireTexture, boosterAlphaTexture;
        float rndScale;
    };

    Booster();
    void Init(const Prototype& prototype, bool distorts, N5tNode* model);
    float GetIntensity() const override { return targetIntensity; }
    void SetIntensity(float value) override; // 0 to 1
    void Update(float time) override;
    void Render(FlameLights* lights = nullptr) override;

private:
    float targetIntensity = 0;
};
