#pragma once

#include "engine/render/shader_pair.h"
#include "engine/render/static_buffers.h"
#include "engine/render/texture_holder.h"
#include "planets/body_view.h"
#include "planets/clearings.h"
#include "planets/ground_map.h"

#include <map>
#include <string>
#include <utility>
#include <vector>

// Trees round a camera that is near the ground. Where they stand depends on the place alone: they are the
// same whenever somebody comes back.
class Forest {
public:
    Forest(const std::string& folder, const GroundMap& map, double radius); // kilometres

    // Kilometres, in the planet's axes. Plants so many groves at most.
    void Follow(const TVector<double>& camera, int budget = 20);
    void Clear() { groves.clear(); }
    // They may move and go: trees grow there again.
    void SetClearings(const std::vector<Clearing>& list);
    void DrawShadows(const BodyView& view) const; // on the ground that was just drawn
    void Draw(const BodyView& view) const;        // after them
    std::size_t GetTreeCount() const;             // of those that are near enough
    bool HasTreeAt(const Clearing& place) const;

private:
    using Cell = std::pair<int, int>; // rings from the south, and columns along them
    struct Grove {
        TVector<double> origin; // metres
        VertexBufferHolder trees;
        UINT count = 0;
        std::vector<TVector<double>> places; // of its trees
    };
    int ColumnsOf(int ring) const;
    Grove Plant(const Cell& cell) const;
    N5mVector SlopeAt(const TVector<double>& up, double height) const;
    void DrawGroves(const BodyView& view, double reach, float (&constants)[5][4]) const;

    const GroundMap& map;
    const double radius; // metres
    TextureHolder picture;
    ShaderPair shaders, shadowShaders;
    IndexBufferHolder indices; // of the trees of any grove
    std::map<Cell, Grove> groves;
    std::vector<Clearing> clearings;
};
