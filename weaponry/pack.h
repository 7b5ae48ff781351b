#pragma once

#include "world/weapon_info.h"

#include <algorithm>

// Shots come in packs: one after the other at the reload time, then a longer pause. Who rests that long
// begins a new pack.
class Pack {
public:
    void Load(const dmWeaponInfo& type, int more = 0) {
        size = std::max(type.PackSize, 1) + more;
        reloadTime = type.ReloadTime;
        packReload = type.PackReload > 0 ? type.PackReload : type.ReloadTime;
        index = size - 1;
        since = 1000; // it was loaded long ago
    }

    float GetReloadTime() const { return reloadTime; }
    float GetInterval() const { return IsAtEnd() ? packReload : reloadTime; }
    float GetReadiness() const { return GetInterval() > 0 ? std::min(since / GetInterval(), 1.0f) : 1; }
    bool IsReady() const { return since >= GetInterval(); }
    bool IsAtEnd() const { return index + 1 >= size; } // the next shot begins a pack
    float GetTimeSinceShot() const { return since; }

    void Update(float time) { since += time; }
    void Rest() { // while nobody fires
        if (since > packReload)
            index = size - 1;
    }
    void TakeShot() {
        index = (index + 1) % size;
        since = 0;
    }

private:
    float reloadTime = 0.5f, packReload = 0.5f; // seconds
    int size = 1, index = 0;
    float since = 0;
};
