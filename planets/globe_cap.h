#pragma once

#include "engine/render/static_buffers.h"
#include "planets/globe_grid.h"

// The part of a globe that is seen from a place: a grid round the point below the camera, up to the horizon.
// So it is round also for those who are near.
class GlobeCap {
public:
    // The camera in radii from the centre.
    void Draw(const TVector<double>& camera);

private:
    void Lay(const TVector<double>& camera);

    VertexBufferHolder vertices;
    IndexBufferHolder indices;
    TVector<double> seenFrom{}; // when it was laid
};
