#pragma once

#include <cstdint>

// How much there is to see. The player chooses; the graphics card's memory may say no.
class Details {
public:
    enum Kind {
        Flares = 0,
        Effects = 1, // of the whole picture: without it there is neither focus nor bloom
        Atmosphere = 2,
        ObjectShadows = 3,
        Focus = 4,
        Bloom = 5,
        ForestShadows = 6,
        Faces = 7,
        Clouds = 8,
    };
    bool IsAllowed(unsigned kind) const; // by the graphics card's memory
    bool IsEnabled(unsigned kind) const; // and wanted
    void SetEnabled(unsigned kind, bool on);
    unsigned GetLevel(unsigned position, unsigned maximum) const; // two bits
    void SetLevel(unsigned position, unsigned level);

    std::uint32_t bits = ~0u; // as the player's profile keeps them
    int mayShowCloudsIn128Mb = 0;
    float modelFactor = 0.007f; // of meshes with levels: smaller is finer
};
