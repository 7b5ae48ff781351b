#pragma once

#include "effects/drawing.h"
#include "engine/core/quaternion.h"

#include <array>
#include <vector>

// A fire of tongues, sparks and smoke: of a torch, a burning hull, a nozzle. Its owner says how strongly it
// burns, moves it on in each frame and draws it with its own world matrix set:
//
//   FlameParticles fire({0, -1, -4}, {0, 0, -1}, 5, 3, 25, 30);
//   fire.intensity = 0.8f;
//   fire.Update(frameTime, wind, shipPosition, shipOrientation);
//   fire.Render();
class FlameParticles {
public:
    static constexpr unsigned MostTongues = 40, MostParticles = 200; // of sparks, and of smoke

    // Metres, in the owner's model. The tongues stand on an ellipse with the two half axes.
    FlameParticles(const N5mVector& position, const N5mVector& direction, float radius1, float radius2,
                   float length, unsigned count);
    FlameParticles(const FlameParticles&) = delete;
    FlameParticles& operator=(const FlameParticles&) = delete;

    // The wind blows in the model's space with a strength of up to 1.
    void Update(float time, const N5mVector& wind, const TVector<double>& position,
                const N5mQuaternion& orientation);
    void Render();

    float intensity = 0; // 0 to 1

    // How it looks. A torch in a room changes much of it, then lays the tongues out anew.
    struct Look {
        bool roomScale = false; // stands upright, and is as small as a torch
        bool smoke = true;
        bool sparks = true;
        float sparkSize = 5;
        float speed = 1;
        float footprint = 1; // of the ellipse
        float pullBack = 1;  // how far the tongues begin behind the nozzle
        float width = 3, length = 2, density = 0.6f;
        IDirect3DTexture9* smokeTexture = nullptr;
    } look;
    void LayOut();
    N5mVector bend; // radians by which it hangs back when its owner turns

    bool IsBurntOut() const { return sparks.empty() && smoke.empty(); } // once it is out

    // For tests.
    unsigned CountSparks() const { return unsigned(sparks.size()); }
    unsigned CountSmoke() const { return unsigned(smoke.size()); }
    unsigned CountTongues() const { return unsigned(tongues.size()); }

private:
    struct Tongue {
        N5mVector offset;
        float factor; // long ones stand in the middle
    };
    struct Spark {
        N5mVector position, direction;
        float life; // 0 to 1
    };
    struct Puff {
        TVector<double> position; // in the world
        N5mVector direction, wind;
        float life;
    };

    N5mVector BentDirection() const;
    float Reach(const N5mVector& place) const; // of the ellipse towards a place
    void MoveSparks(float time);
    void MoveSmoke(float time, const TVector<double>& way); // of its owner since the last frame
    Puff MakePuff() const;
    void Drift(Puff& puff, float time) const;
    void RenderSparks();
    void RenderTongues();
    void RenderSmoke();

    const N5mVector position, direction;
    const float radius1, radius2, length;
    const EffectHolder sparkEffect, smokeEffect, flameEffect;
    IDirect3DTexture9 *sparkTexture, *flameTexture1, *flameTexture2, *alphaTexture;
    std::vector<Tongue> tongues;
    std::vector<Spark> sparks;
    std::vector<Puff> smoke;
    float sparkClock = 0, time = 0; // seconds
    float smokeDue = 0;             // puffs
    N5mVector wind;
    TVector<double> worldPosition;
    N5mQuaternion orientation;
};
