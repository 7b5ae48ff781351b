#pragma once

#include "effects/drawing.h"

#include <array>

// What flies leaves a trail: the light behind engines, the smoke behind a rocket. Its owner feeds it with the
// nozzle's places and draws it:
//
//   trace->AddPoint(nozzle, power);             // in each frame; power 0 moves on without a trail
//   trace->Update(frameTime);
//   trace->origin = ship, trace->frame = turn;  // where the scene is drawn
//   trace->Render();
//
// Textures stay their owner's.
class BaseInversionTrace {
public:
    virtual ~BaseInversionTrace() = default;
    BaseInversionTrace(const BaseInversionTrace&) = delete;
    BaseInversionTrace& operator=(const BaseInversionTrace&) = delete;

    virtual void AddPoint(const TVector<double>& position, float power) = 0; // metres, 0 to 1
    virtual void Update(float time) = 0;
    virtual void Render() = 0;

    TVector<double> origin; // of the scene in the world
    N5mMatrix frame;        // from the world's directions to the scene's

protected:
    BaseInversionTrace() = default;
};

// A ribbon that turns towards the camera, of up to a hundred segments.
class RibbonTrace : public BaseInversionTrace {
public:
    static constexpr unsigned Most = 100;

    void AddPoint(const TVector<double>& position, float power) override;
    void Update(float time) override;
    void Render() override;

    // Segments that can still be seen. When there are none, a trail without its rocket is to be deleted.
    int CountSegments() const;

    struct Segment {
        float power = 0; // 0: there is none
        float fade = 0;  // it lights up in its first moments, 0 to 1
        float start = 0; // how long the trail was before it
        float age = 0;   // seconds
        N5mVector step;  // from its start to its end
        TVector<double> end;
    };
    // The newest is number 0.
    const Segment& GetSegment(unsigned number) const { return segments[(head + Most - 1 - number) % Most]; }

protected:
    struct Look {
        const char* effect;
        float powerLoss;   // in a second
        float brightening; // in a second; 0: it is bright at once
    };
    RibbonTrace(const Look& look, IDirect3DTexture9* texture);

    virtual void SetParameters(N5xEffect&) {}

private:
    bool Lengthen(const N5mVector& step, float power);
    void Append(const N5mVector& step, float power);
    float BrightnessAtEnd(unsigned number) const;

    const Look look;
    const EffectHolder effect;
    IDirect3DTexture9* const texture;
    std::array<Segment, Most> segments;
    unsigned head = 0; // where the next one goes
    bool begun = false;
    TVector<double> lastPoint;
    float length = 0;
};

// The light behind a ship's engines.
class InversionTrace final : public RibbonTrace {
public:
    explicit InversionTrace(IDirect3DTexture9* texture);
};

// The smoke behind a rocket.
class RocketTrace final : public RibbonTrace {
public:
    explicit RocketTrace(IDirect3DTexture9* texture);
    void Update(float time) override;

private:
    void SetParameters(N5xEffect& effect) override;

    float spin = 0; // radians
};

// The light behind engines as a row of points that drift apart, for machines that can't draw ribbons.
class FlatInversionTrace final : public BaseInversionTrace {
public:
    static constexpr unsigned Most = 4000;

    explicit FlatInversionTrace(IDirect3DTexture9* texture);

    void AddPoint(const TVector<double>& position, float power) override;
    void Update(float time) override;
    void Render() override;

    unsigned CountPoints() const { return count; } // for tests

private:
    struct Point {
        float power, age;
        TVector<double> position; // where it was left
    };
    Point& At(unsigned number) { return points[(tail + number) % Most]; } // the oldest is number 0
    TVector<double> GetDrift(unsigned number);                            // from there
    void Append(const Point& point);

    const EffectHolder effect;
    IDirect3DTexture9* const texture;
    std::vector<Point> points{Most};
    unsigned tail = 0, count = 0;
    bool begun = false;
    TVector<double> lastPoint;
    double carry = 0; // metres since the last point
};
