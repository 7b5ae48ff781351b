#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

// What the trees of a planet look like: "forest\forest.ftd" in its folder. Of all kinds those that stand at
// the edges of woods come first, and those of the hills last.
struct ForestFile {
    // A corner of a quad lies so far from the tree's foot, and from there so far along the picture's sides.
    struct Corner {
        std::uint8_t east, north; // 128 is the trunk, 0 half of the trees' width away
        std::uint8_t up;          // 255 is the trees' height
        std::uint8_t unused;
        std::uint8_t u, v;       // 256ths of the texture
        std::uint8_t aside, top; // 128 is the place itself, 0 half of a sprite away
    };
    using Quad = std::array<Corner, 4>;
    struct TreeType {
        std::array<Quad, 2> tree;  // with the texture of trees
        std::vector<Quad> details; // with that of sprites, ten at most: the first is the crown from above
    };

    // Without types when the file is missing, damaged or another one.
    static ForestFile Read(const std::string& path);

    std::string sprites, trees;                // textures
    float height = 0, width = 0;               // metres
    float light = 255;                         // of all trees, 255 is the textures' own
    float spriteWidth = 10, spriteHeight = 10; // metres
    std::vector<TreeType> types;
};
