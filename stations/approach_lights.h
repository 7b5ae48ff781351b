#pragma once

#include "engine/core/quaternion.h"
#include "universe/sky.h"

#include <string>
#include <string_view>
#include <vector>

class GameApp;

// A row of lamps that guides ships in: the lit ones run along it. Its owner calls Advance in each frame, and
// Render while it draws itself with its world matrix set. The lamps go with the flare manager and come back
// with the next one.
class ApproachLights {
public:
    // From the model's description: Start and End in the model, Count, Speed (places a second), Effect and
    // Offset, each with the prefix. The settings say of how many lamps how many are lit. The seed lets owners
    // differ.
    ApproachLights(GameApp& game, std::string_view modelFile, std::string_view section,
                   const std::string& prefix, int seed);
    ~ApproachLights() { ReleaseLights(); }
    ApproachLights(const ApproachLights&) = delete;
    ApproachLights& operator=(const ApproachLights&) = delete;

    void ReleaseLights();
    void Advance(float seconds);
    void Render(const TVector<double>& position, const N5mQuaternion& orientation,
                const TVector<double>& camera);

    bool IsLit(int lamp) const;
    bool allOn = false;

private:
    bool CreateLights(FlareManager& flares);

    GameApp& game;
    N5mVector start, end;
    int count = 0, effect = 5, offset = 0, period = 10, on = 1;
    int phase = 0; // where the pattern stands
    float speed = 0, waited = 0;

    unsigned manager = 0; // the number of the one that the lamps belong to
    FlareManager::LightGroup* group = nullptr;
    std::vector<FlareManager::LightHandle*> lamps;
};
