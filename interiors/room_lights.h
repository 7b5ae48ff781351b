#pragma once

#include "engine/core/matrix.h"
#include "platform/graphics_types.h"

#include <vector>

// What lights the people and things in a room. Its walls have their own light; see the models.
class RoomLights {
public:
    RoomLights();

    // For whoever stands near this place.
    struct CharacterLight {
        N5mVector position;
        D3DLIGHT9 Light0{}, Light1{};
    };

    // Where a script says that shadows come from, with two numbers of its own.
    struct ShadowSource {
        N5mVector position;
        float first = 0, second = 100;
    };
    std::vector<ShadowSource> shadowSources;

    D3DLIGHT9 lights[3]; // the last one shines relative to the camera
    N5mVector ambient;
    std::vector<CharacterLight> characterLights;

    const CharacterLight*
    FindNearest(const N5mVector& place) const; // the first of equal ones; null without any

    void Apply(const N5mMatrix& view) const;          // to the scene
    void ApplyToPerson(const N5mVector& place) const; // lights 0 and 1, when there is one for him
};

// What the picture is like as a whole.
struct RoomLook {
    float focusDistance = 6, focusDepth = 3; // metres
    bool isFocused = false; // there, as a script wants it; else only in talks, on whoever speaks
    float gamma = 1;
    float bloomKernelSize = 6, bloomStrength = 0.75f;
};
