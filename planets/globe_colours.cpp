/*
 * Keeps a planet's picture in memory to answer what colour a place has, and makes a texture of the
 * same pixels on demand. At mixes the four pixels nearest to the place and wraps round at all
 * edges.
 */
#include "planets/globe_colours.h"

#include "engine/render/texture_loading.h"
#include "planets/global_texture.h"

#include <cmath>

GlobeColours::GlobeColours(const std::string& folder, const GroundMap& map)
    : picture(LoadGlobalImage(folder, map)) {}

TextureHolder GlobeColours::MakeTexture() const {
    TextureImage image = picture;
    return TextureHolder(image.pixels.empty() ? nullptr : CreateTextureFromImage(image, 0, ImageARGB32, 0));
}

std::uint32_t GlobeColours::At(const GroundMap::Place& place) const {
    if (picture.pixels.empty())
        return Missing;
    struct Pair {
        std::uint32_t places[2];
        double second;
    };
    const auto find = [](double part, std::uint32_t size) -> Pair {
        // Pixels have their middles at halves. Adding the size keeps the number positive for the
        // unsigned cast: 0.1 of 4 pixels gives 3.9, so pixels 3 and 0 are mixed, with 0.9 of the
        // second.
        const double at = (part - std::floor(part)) * size - 0.5 + size, first = std::floor(at);
        const auto begin = static_cast<std::uint32_t>(first);
        return {{begin % size, (begin + 1) % size}, at - first};
    };
    const Pair across = find(place.u, picture.width), down = find(place.v, picture.height);
    std::uint32_t colour = 0;
    // The last byte of a pixel goes first and so ends up in the top eight bits.
    for (const std::size_t part : {3, 2, 1, 0}) {
        const auto at = [&](int i, int j) {
            return picture
                .pixels[(std::size_t(down.places[j]) * picture.width + across.places[i]) * 4 + part];
        };
        const double value = std::lerp(std::lerp(at(0, 0), at(1, 0), across.second),
                                       std::lerp(at(0, 1), at(1, 1), across.second), down.second);
        colour = colour << 8 | static_cast<std::uint32_t>(value + 0.5);
    }
    return colour;
}
