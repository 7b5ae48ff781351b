#pragma once

#include "effects/sprite_batch.h"
#include "engine/core/task.h"

#include <array>
#include <vector>

// Smoke, water, dust and earth in large soft pieces: geysers, chimneys, wrecks, and blasts on the ground.

// What leaves an emitter at once.
struct PuffParams {
    float lifetime = 60; // seconds
    float speed = 20;    // metres per second
    float size = 70;     // metres
    float spin = 0.4f;   // radians per second
    float radius = 20;   // metres round the emitter
    float cone = 15;     // degrees, from side to side
    float speedVariance = 0.5f;
    float wind = 20;                      // metres per second, of smoke in a gust
    float gustRate = 1, windTurnRate = 1; // times the usual ones
};

// Twenty pieces that left one place together. They move in the emitter's own frame, where Z is up. Their
// texture holds four pictures in a square, of which each piece shows one.
class PuffCloud {
public:
    enum Kind { Smoke, Water, Dust, Earth };

    PuffCloud(Kind kind, const PuffParams& params, const N5mVector& place, const N5mVector& axis);

    bool Advance(float time); // false when it is over
    // The matrix leads from the emitter's frame into the eye: clods look the way they fly.
    void Collect(std::vector<SpriteBatch::Sprite>& sprites, float part, const N5mMatrix& toEye) const;
    void Widen(N5mVector& least, N5mVector& most) const; // a box, until it holds the whole cloud

private:
    struct Piece {
        N5mVector place, velocity;
        float spin, size;
        float driesAfter; // seconds: earth, which is dust from then on
    };
    SpriteBatch::Sprite ShowClod(const Piece& piece, const N5mMatrix& toEye) const;
    float Fade(float appears); // seconds until all of it is seen; says how much of the rest is left
    void Drift(float time);
    void Splash(float time);
    void Settle(float time);
    void Fly(float time);

    Kind kind;
    PuffParams params;
    std::array<Piece, 20> pieces;
    float age = 0, opacity = 0;
};

// Lets clouds off in equal intervals. Its owner moves it on and draws it with his world matrix.
class PuffEmitter {
public:
    struct Place {
        N5mVector position;
        N5mVector axis{0, 0, 1};   // in which they leave
        N5mVector normal{0, 0, 1}; // of the ground below: they rise along it
    };

    // A period of 0 lets nothing off; one that is too short for so many clouds is made longer. With `atOnce`
    // the first cloud comes at the first update.
    PuffEmitter(PuffCloud::Kind kind, const PuffParams& params, const Place& place, float period,
                const char* texture, bool atOnce = false);

    void Update(float time, bool emits = true);
    void FillUp(); // it has smoked for long when somebody comes
    void Emit() { EmitAt(position); }
    void EmitAt(const N5mVector& place, float age = 0);    // in the emitter's frame; seconds
    void Render(float opacity = 1, bool inHalves = false); // see near_far_split.h
    bool IsEmpty() const { return clouds.empty(); }

private:
    bool IsInPicture(const N5mMatrix& toEye) const;

    static constexpr std::size_t Most = 80; // clouds

    const PuffCloud::Kind kind;
    const PuffParams params;
    N5mMatrix frame; // turns only
    N5mVector position, axis;
    const float period;
    float waited;
    IDirect3DTexture9* const texture;
    std::vector<PuffCloud> clouds;
    SpriteBatch batch;
};

// An emitter of its own in the location. It works for some seconds and goes when its last cloud has gone.
class GroundPlume : public N5aTask {
public:
    GroundPlume(PuffCloud::Kind kind, const PuffParams& params, const TVector<double>& place, float period,
                float duration, const char* texture);

    void Update() override;
    void Render(const N5mMatrix& view, const N5mMatrix& projection, std::uint32_t pass) override;

private:
    const TVector<double> place;
    PuffEmitter emitter;
    float left; // seconds
};
