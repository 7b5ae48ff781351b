#pragma once

#include "effects/engine_fire.h"
#include "effects/traces.h"
#include "ships/ship_type.h"

#include <functional>
#include <memory>
#include <vector>

// What is seen of a ship's engines: flames at all nozzles and a trail of light.
class ShipFlames {
public:
    explicit ShipFlames(Ship& ship)
        : ship(ship) {}

    void Load(const Ship::Prototype& type); // on the loader thread
    void BindModel(N5tNode* model);         // null: there is none any more
    void Update(float time);
    void Render(); // with the ship's world matrix
    void RenderDistortion();

    // Only for what is drawn by it, with the beginning of a trail.
    void ShowFullPower(const std::function<void()>& draw);
    void BeginTrail() { MakeTrace(traceKind); } // anew, where the ship is now
    void Ignite();                              // the flash of an orbital engine that comes on
    void ShowTurning(const N5mVector& turn);

private:
    struct Manoeuvre {
        int channel;
        const PlanetaryFire::Prototype* type;
        std::unique_ptr<PlanetaryFire> fire;
    };

    unsigned GetTraceKind() const; // as the player's details want it
    void MakeTrace(unsigned kind);
    float GetPower() const; // of the forward engines, 0 to 1
    float GetManoeuvrePower(int channel) const;
    bool LandsOnFlames() const;

    Ship& ship;
    const Ship::Prototype* type = nullptr; // while it is loaded
    std::unique_ptr<PhotonFire> orbital;
    std::unique_ptr<PlanetaryFire> planetary;
    std::unique_ptr<Booster> booster;
    std::vector<Manoeuvre> manoeuvres;
    float turning[EngineChannelCount] = {}; // what pilots ask for in this frame
    std::unique_ptr<BaseInversionTrace> trace;
    unsigned traceKind = 0;
};
