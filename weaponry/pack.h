#pragma once

#include "world/weapon_info.h"

#include <algorithm>

// Shots come in packs: one after the other at the reload time, then a longer pause. Who rests that long
// begins a new pack. Whoever has just been loaded has to reload first.
class Pack {
public:
    void Load(const dmWeaponInfo& type) {
        size = std::max(type.PackSize, 1);
        reloadTime = type.ReloadTime;
        packReload = type.PackReload > 0 ? type.PackReload : type.ReloadTime;
        index = fresh = size - 1;
        since = 0;
    }
    // On a belt, the pause comes before the last shot of a pack, and the first pack has one less.
    void LoadBelt(const dmWeaponInfo& type) {
        Load(type);
        ++size;
        index = fresh = 0;
    }
    void MakeReady() { since = 1000; }

    float GetReloadTime() const { return reloadTime; }
    float GetInterval() const { return IsAtEnd() ? packReload : reloadTime; }
    float GetReadiness() const { return GetInterval() > 0 ? std::min(since / GetInterval(), 1.0f) : 1; }
    bool IsReady() const { return since >= GetInterval(); }
    bool IsAtEnd() const { return index + 1 >= size; } // the next shot begins a pack
    float GetTimeSinceShot() const { return since; }

    void Update(float time) {
        since += time;
        frame = time;
    }
    void Rest() { // while nobody fires
        if (since > packReload)
            index = fresh;
    }
    void TakeShot() {
        MissShot();
        index = (index + 1) % size;
    }
    // What comes late within a frame counts for the next one: the rate of fire is the same at any frame rate.
    void MissShot() {
        const float late = since - GetInterval();
        since = late > 0 && late < frame ? late : 0;
    }
    void BeginPause(float after) { since = std::max(since - after, 0.0f); } // seconds since the shot

private:
    float reloadTime = 0.5f, packReload = 0.5f; // seconds
    int size = 1, index = 0, fresh = 0;
    float since = 0, frame = 0;
};
