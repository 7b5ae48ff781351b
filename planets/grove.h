#pragma once

#include "engine/render/device.h"
#include "planets/forest_file.h"

#include <cstddef>
#include <vector>

struct Tree {
    N5mVector foot;   // metres from the grove's origin
    N5mVector ground; // its normal there
    float size = 1;
    float turn = 0;  // radians
    float light = 1; // 0 to 1
    float shade = 0; // how dark it is under its neighbours, 0 to 1
    float range = 1; // metres from which on it isn't seen
    std::size_t type = 0;
};

// Trees that are drawn together.
struct Grove {
    // Parts of all trees, as the forest's file describes them.
    enum Layer { Trunks, Crowns, Details, LayerCount };
    static constexpr int Quads[LayerCount] = {2, 1, 9}; // of each tree
    static constexpr float DetailRange = 140;           // metres

    struct Vertex {
        N5mVector foot;
        std::int16_t offset[3]{}; // from the foot, in 256ths of a metre
        std::int16_t range = 1;
        std::uint8_t u = 0, v = 0, aside = 128, top = 128; // as in the file
        std::uint8_t normal[3]{}, light = 0;               // 128 is 0, 255 is 1
        std::uint8_t ground[4]{};
    };
    static const D3DVERTEXELEMENT9 VertexLayout[];

    void Make(Layer layer, const ForestFile& file); // once

    TVector<double> origin;                 // metres from the planet's centre
    std::vector<Tree> trees;                // those that are seen from farthest away come first
    std::vector<Vertex> layers[LayerCount]; // the corners of their quads, four each
};
