#pragma once

#include "engine/render/shader_pair.h"
#include "engine/render/static_buffers.h"
#include "engine/render/texture_holder.h"
#include "planets/body_view.h"
#include "planets/clearings.h"
#include "planets/grove.h"
#include "planets/plot.h"

#include <map>
#include <optional>
#include <string>
#include <vector>

// Trees round a camera that is near the ground. Where they stand depends on the place alone: they are the
// same whenever somebody comes back. The folder's "planet.ini" says whether there are any (forest=1), and its
// "forest\forest.ftd" what they look like.
class Forest {
public:
    Forest(const std::string& folder, const GroundMap& map, double radius); // kilometres

    // Kilometres, in the planet's axes. Plants so many groves at most, the nearest first.
    void Follow(const TVector<double>& camera, int budget = 2);
    void Clear();
    void SetPart(double share); // of the trees: how many of them there are
    // They may move and go: trees grow there again.
    void SetClearings(const std::vector<Clearing>& list);
    // Before the ground, of which they hide a lot. They give way to something at a place in metres, so that
    // it is seen among them.
    void DrawForest(const BodyView& view, const TVector<double>& shown);
    void DrawForestShadows(const BodyView& view); // after the ground
    void Prepare(const BodyView& view);           // draws a tree to make shaders ready

    // ---- For tests

    std::size_t GetTreeCount() const; // of those that are near enough
    bool HasTreeAt(const Clearing& place) const;

private:
    static constexpr double Farthest = 1600; // metres

    Grove Plant(const GlobeCells::Cell& cell) const;
    void MakeDetails(const TVector<double>& camera, int budget);
    std::size_t ChooseType(const Plot::Spot& spot, const GroundMap::Place& place, double chance) const;

    // A grove in the picture, and its trees in it.
    struct Seen {
        const Grove* grove;
        N5mVector place;  // from the camera, metres
        double distance;  // of its nearest tree
        double steepness; // of the look at it: 0 from aside, 1 from above
        std::vector<std::uint16_t> trees;
    };
    std::vector<Seen> FindSeen(const BodyView& view) const;
    void DrawTrees(const BodyView& view, std::vector<Seen> groups);
    void DrawShadows(const BodyView& view, const std::vector<Seen>& groups);
    // One part of the trees that are not farther away, with the shaders that are bound.
    void DrawLayer(const BodyView& view, const std::vector<Seen>& groups, Grove::Layer layer, double reach);
    void DrawCorners();
    void SetLight(const BodyView& view) const;
    void MakeWay(const BodyView& view, const TVector<double>& shown) const;

    const GroundMap& map;
    const double radius; // metres
    const GlobeCells cells;
    const ForestFile file;
    TextureHolder trees, sprites;
    ShaderPair treeShaders, billboardShaders, shadowShaders;
    std::vector<Grove::Vertex> drawn; // the corners of a layer that are seen; keeps its memory
    VertexBufferHolder corners;       // the same for the graphics card
    IndexBufferHolder indices;
    std::map<GlobeCells::Cell, Grove> groves;
    std::optional<GlobeCells::Cell> below; // the camera, when it was last asked what grows round it
    std::vector<GlobeCells::Cell> bare;    // there, the farthest first
    std::vector<Seen> seen;                // of the picture that was begun last
    float stretch = 1;                     // of the distances at which trees are seen
    std::vector<Clearing> clearings;
    double part = 1;
};
