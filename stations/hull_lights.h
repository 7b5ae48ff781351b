#pragma once

#include "engine/core/text.h"
#include "stations/lamp_group.h"

class LiveObject;

// The lamps on the hull of a station, as [Lights] of its description places them: Light1, Light2 and so on.
class HullLights {
public:
    explicit HullLights(GameScene& game)
        : lamps(game) {}

    void Load(const N5String& file);
    int GetCount() const { return static_cast<int>(lights.size()); }
    void SetWorking(int light, bool works); // others than it has are ignored
    void Render(const LiveObject& owner, const TVector<double>& viewer);
    void Release() { lamps.Release(); }

private:
    struct Light {
        N5mVector place;
        bool works = true;
    };
    std::vector<Light> lights;
    LampGroup lamps;
};

// An object whose damage can put lights out.
class LitHull {
public:
    virtual HullLights& GetHullLights() = 0;

protected:
    ~LitHull() = default;
};
