#pragma once

#include "effects/puffs.h"

class PlanetGround;

// The springs of a planet. They steam, and throw up water from time to time. Seen from 25 kilometres on.
class Geysers : public N5aTask {
public:
    explicit Geysers(const PlanetGround& ground); // which outlives them

    void Update() override;
    void Render(const N5mMatrix& view, const N5mMatrix& projection, std::uint32_t pass) override;

private:
    // So long, then a pause, then anew.
    class Rhythm {
    public:
        Rhythm(float work, float pause);
        bool Works(float time);

    private:
        float work, pause; // seconds
        float left;
        bool works = true;
    };
    struct Spring {
        TVector<double> place; // metres, on the ground as it lies at the turn 0
        PuffEmitter steam, water;
        Rhythm steaming, erupting;
        bool isNear = false;

        void WorkUnseen(); // as long as a cloud of steam lasts
    };
    double Distance(const Spring& spring) const; // from the viewer, metres

    const PlanetGround& ground;
    std::vector<Spring> springs;
};
