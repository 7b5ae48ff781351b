#pragma once

#include "engine/render/shader_pair.h"
#include "engine/render/static_buffers.h"
#include "planets/body_view.h"

#include <functional>
#include <span>
#include <vector>

// A body in the sky, as the eye sees it.
struct SkyDisc {
    N5mVector towards; // of unit length
    double angle;      // from its middle to its edge
};

// Keeps bright bodies in the sky from shining through clouds, which are too thin to hide them: it takes the
// light of what stands behind them. Before the air and the clouds are drawn.
class CloudVeil {
public:
    CloudVeil();

    using CoverAt = std::function<double(const N5mVector& towards)>; // how much clouds hide there, 0 to 1
    void Draw(const BodyView& view, std::span<const SkyDisc> bodies, const CoverAt& coverAt);

private:
    struct Corner {
        N5mVector towards;
        float dark;
    };
    void Cover(const BodyView& view, const SkyDisc& body, const CoverAt& coverAt);

    const ShaderPair shaders;
    const VertexBufferHolder vertices; // laid anew in each picture
    const IndexBufferHolder indices;
    std::vector<Corner> corners; // of its squares
};
