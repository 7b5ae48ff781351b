#pragma once

#include "engine/render/texture_holder.h"
#include "engine/render/texture_image.h"
#include "planets/ground_map.h"

#include <cstdint>
#include <string>

// The land's colours as the planet's picture of the globe has them, in memory. Its pixels are wide enough for
// the ground to know them at its corners alone.
class GlobeColours {
public:
    GlobeColours(const std::string& folder, const GroundMap& map);
    TextureHolder MakeTexture() const;                     // null where there is no picture
    std::uint32_t At(const GroundMap::Place& place) const; // between pixels as a graphics card finds it

    static constexpr std::uint32_t Missing = 0xFF4D4D40; // where there is no picture

private:
    const TextureImage picture;
};
