#pragma once

#include "engine/core/matrix.h"
#include "platform/graphics.h"

#include <memory>

// The surroundings as shining things reflect them.
class EnvironmentCubeMap {
public:
    virtual ~EnvironmentCubeMap() = default;

    // Everything up to EndFace is drawn onto the face (0 to 5: +X, -X, +Y, -Y, +Z, -Z). Gives its view.
    virtual N5mMatrix BeginFace(int face) = 0;
    virtual N5mMatrix ContinueFace() = 0; // more of the last one, over what was drawn until EndFace
    virtual void EndFace() = 0;
    // The face is in the map when another one begins, or now, for a caller who has time to wait until it is
    // drawn.
    virtual void Finish() = 0;

    virtual IDirect3DCubeTexture9* GetTexture() const = 0;
};

// Each face has so many pixels to a side.
std::unique_ptr<EnvironmentCubeMap> MakeEnvironmentCubeMap(UINT edge);
