#pragma once

#include "engine/render/shader_pair.h"
#include "engine/render/static_buffers.h"
#include "engine/render/texture_holder.h"
#include "planets/body_view.h"
#include "planets/globe_cells.h"
#include "planets/ground_map.h"
#include "planets/mist.h"

#include <optional>
#include <string>
#include <vector>

// Heaps of clouds over the ground round a camera. They stand over the same places whenever somebody comes
// back. Mountains that are as high stand free of them.
class CloudLayer {
public:
    CloudLayer(const std::string& folder, const GroundMap& map, double radius); // kilometres

    static constexpr double LayerHeight = 3500;           // metres over the sea
    void Draw(const BodyView& view, float time);          // seconds since the last picture
    void Prepare() const { mist.Draw({0, 0, 0, 0.01f}); } // unseen: later nobody waits for its shader

private:
    struct Puff {
        N5mVector place; // metres: X to the east, Y to the north, Z up
        float size;
        int picture;
    };
    struct Placed {
        TVector<double> place; // metres, from the planet's centre
        const Puff* puff;
        bool isSpare; // not seen from far away
        float part;   // that is left of it beside a mountain
    };
    struct Seen {
        N5mVector place; // from the origin
        float distance;
        const Placed* placed;
    };
    void Follow(const TVector<double>& camera);
    void Heap(const TVector<double>& middle, const std::vector<Puff>& kind);
    std::vector<Seen> FindSeen(const TVector<double>& camera, const TVector<double>& origin);
    void LayCorners(const BodyView& view, const TVector<double>& origin);
    void DrawPuffs(const BodyView& view, const TVector<double>& origin) const;
    void FollowMist(const TVector<double>& camera, float time);

    const GroundMap& map;
    const double radius; // metres
    const GlobeCells cells;
    ShaderPair shaders;
    TextureHolder picture;
    VertexBufferHolder vertices; // laid anew in each picture
    IndexBufferHolder indices;
    std::vector<std::vector<Puff>> kinds;
    std::vector<Placed> puffs;             // near enough to be seen
    std::optional<GlobeCells::Cell> below; // the camera, when they were laid
    UINT count = 0;                        // of puffs in the picture
    float inside = 0;                      // how deep the camera is in one of them, above 0
    float density = 0;                     // of the mist that it sees
    TVector<double> seenFrom;              // kilometres
    const Mist mist;
};
