#pragma once

#include "engine/core/quaternion.h"
#include "universe/sky.h"

#include <vector>

class GameScene;

// Lamps that shine on one object. They go with the flare manager and come back with the next one.
class LampGroup {
public:
    explicit LampGroup(GameScene& game)
        : game(game) {}
    ~LampGroup() { Release(); }
    LampGroup(const LampGroup&) = delete;
    LampGroup& operator=(const LampGroup&) = delete;

    void Release();

    // For this frame, with the world matrix of the object. False when there are no flares at all.
    bool Show(int count);
    // In the object's frame. The brightness is what is seen from next to it; far away it is less.
    void Set(int lamp, bool shines, const N5mVector& place, float distance, int effect,
             float farthest = 7000); // metres from which it is seen

private:
    GameScene& game;
    unsigned manager = 0; // the number of the one that the lamps belong to
    FlareManager::LightGroup* group = nullptr;
    std::vector<FlareManager::LightHandle*> lamps;
};

// How far a place in an object's frame is from somebody.
float MeasureDistance(const TVector<double>& position, const N5mQuaternion& orientation,
                      const N5mVector& place, const TVector<double>& viewer);
