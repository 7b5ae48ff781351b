#pragma once

#include "stations/lamp_group.h"

#include <memory>
#include <string>
#include <string_view>
#include <vector>

class GameScene;

// A row of lamps that guides ships in: the lit ones run along it. Its owner calls Advance in each frame, and
// Render while it draws itself with its world matrix set. The lamps go with the flare manager and come back
// with the next one.
class ApproachLights {
public:
    // All lines of a model's description: [ApproachLights] has their Count, and Line0, Line1 ... They run
    // together.
    static std::vector<std::unique_ptr<ApproachLights>> Load(GameScene& game, std::string_view modelFile);

    // From the model's description: Start and End in the model, Count, Speed (places a second), Effect and
    // Offset, each with the prefix. The settings say of how many lamps how many are lit. The seed lets owners
    // differ.
    ApproachLights(GameScene& game, std::string_view modelFile, std::string_view section,
                   const std::string& prefix, int seed);

    void ReleaseLights() { lamps.Release(); }
    void Advance(float seconds);
    void Render(const TVector<double>& position, const N5mQuaternion& orientation,
                const TVector<double>& camera);

    bool IsLit(int lamp) const;
    bool allOn = false;

private:
    LampGroup lamps;
    N5mVector start, end;
    int count = 0, effect = 5, offset = 0, period = 10, on = 1;
    int phase = 0; // where the pattern stands
    float speed = 0, waited = 0;
};
