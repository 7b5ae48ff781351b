#pragma once

#include "engine/core/arrays.h"
#include "engine/core/matrix.h"
#include "engine/core/text.h"
#include "objects/flight/engine.h"

// What the air does to a wing by its angle. The rows' angles rise.
struct LiftDragData {
    float angle = 0; // radians; below zero the air comes from below
    float lift = 0;
    float drag = 0;
};

// Between two rows their mix, outside of them the nearest one. An empty table gives none of both.
LiftDragData FindLiftDrag(const TArray<LiftDragData>& table, float angle);

// How the ships of a type fly in one physics mode.
struct FlightSettings {
    float mass = 1;
    N5mMatrix inertia;
    EngineSettings engines[EngineChannelCount];
    float afterburnerMultiplier = 1; // of the forward thrust, on top of it
    float afterburnerTime = 1;       // seconds to get there, for a multiplier of 1

    float turnFriction = 200; // for the arcade mode, like the next two
    float rollPower = 1;      // how far a ship banks in its turns
    float rollAtmospherePower = 2;
    TArray<LiftDragData> liftDrag;

    // What the file doesn't say stays as it is, but for the inertia, which follows the mass then.
    void Read(const N5String& file);
};
