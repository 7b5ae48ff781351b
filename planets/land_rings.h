#pragma once

#include "engine/render/shader_pair.h"

#include <array>

// The ground's shaders for each distance: what isn't seen there costs nothing. All of them stand in one file,
// in which a line that begins with "near:" or "high:" belongs to that ring only.
class LandRings {
public:
    LandRings();

    enum Ring {
        Near,
        Far,
        High,
        Count
    }; // the last one from so high up that the ground passes into the globe
    explicit operator bool() const { return rings[Near] && rings[Far] && rings[High]; }
    void Bind(Ring ring) const { rings[ring].Bind(); }

private:
    std::array<ShaderPair, Count> rings;
};
