#pragma once

#include "effects/screen_region.h"
#include "engine/render/frustum.h"
#include "engine/render/texture_holder.h"
#include "planets/body_view.h"
#include "planets/detail_shaders.h"
#include "planets/globe_colours.h"
#include "planets/land_lattice.h"
#include "planets/land_rings.h"
#include "planets/land_shader.h"
#include "planets/planet_planes.h"
#include "planets/terrain_materials.h"

#include <array>
#include <memory>
#include <optional>
#include <string>
#include <vector>

class Globe;

// A square of the lattice, given by the way to its middle and half of its side, in metres, and in it only
// where land and sea meet, if that is all that matters.
struct PartOfGround {
    TVector<double> towards = {};
    double reach = 1e9;
    bool coastsOnly = false;
};

// The ground of a planet from near by, as a LandLattice has it.
class Landscape {
public:
    enum Kind { Earth, Rock, Gas }; // with sea and air, bare, or nothing but clouds
    // The radius in kilometres; what the colours of its air are multiplied by.
    Landscape(Kind kind, const std::string& folder, const GroundMap& map, double radius,
              const N5mVector& air = {1, 1, 1});

    // For a camera in the planet's axes: builds so many grids anew at most, the coarsest first. It can be
    // drawn once it is ready, also while finer ones are still to come.
    void Follow(const TVector<double>& camera, int budget = 2);
    bool IsReady() const;
    void Release(); // until it is followed again

    // How long the pictures are that are repeated on the ground, and after how far everything begins anew
    // there: metres.
    void SetTiles(double length, double allTogether) {
        tileLength = length;
        patternLength = allTogether;
    }
    // What is near by then looks as the ground does from afar.
    void SetPlain(bool on) { isPlain = on; }
    // Of its pixel shader, from constant 3 on. Those of an earth are its own affair.
    void SetConstants(std::vector<D3DXVECTOR4> values) { constants = std::move(values); }
    // The painted clouds of the globe are not on it. All special areas are drawn to make them ready, and with
    // all shaders.
    enum Areas { NearAreas, AllAreas };
    void Draw(const BodyView& view, Areas areas = NearAreas) const;
    // The same as planes show it, over what was drawn, or alone when all of it is seen. Their coasts are
    // smoother than those of the lattice: how much of them is seen is said for itself.
    void DrawPlanes(const BodyView& view, const PlanetPlanes& planes, float part, float coasts) const;
    void DrawMap(const BodyView& view) const; // by heights, see BodyView::mapLight
    // What lies round a place, in metres, with the shaders that are bound. They get its places from c0 on,
    // and the camera's in c7.
    void DrawAgain(const BodyView& view, const TVector<double>& place, double reach) const;
    const TVector<double>& GetOrigin() const { return lattice->GetOrigin(); } // of its vertices, in metres

private:
    using Blocks = std::vector<const LandLattice::Grid::Block*>;
    class Sight {
    public:
        Sight(const BodyView& view, const TVector<double>& origin, const PartOfGround& part = {});
        Blocks Find(const LandLattice::Grid& grid) const;               // that are seen
        float GetDistance(const LandLattice::Grid::Block& block) const; // metres, at least
        const LandLattice::Grid::Part& GetPart(const LandLattice::Grid::Block& block) const {
            return isCoarse ? block.coarse : coastsOnly ? block.coasts : block.all;
        }

    private:
        bool Shows(const LandLattice::Grid::Block& block) const;

        N5tFrustum frustum;
        N5mVector fromCamera; // to the lattice's origin, in kilometres
        N5mVector up, middle; // of the part, at the sea's height, from the origin in metres
        float reach;
        bool coastsOnly, isCoarse;
    };
    static void DrawBlocks(const LandLattice::Grid& grid, const Sight& sight, const Blocks& blocks);
    void DrawGrids(const BodyView& view, const PartOfGround& part = {}) const;
    void DrawSeasons(const BodyView& view, float part, bool withAllShaders) const;
    void DrawAreas(const BodyView& view, Areas which) const;
    ScreenRegion FindRegion(const SpecialAreas::Area& area, const BodyView& view) const;
    LandShading GetShading(const BodyView& view) const;

    const Kind kind;
    const GroundMap& map;
    const double radius;    // metres
    const double middle;    // of the ground's heights, metres
    const double amplitude; // metres
    const double airDepth;
    double tileLength, patternLength; // metres
    bool isPlain = false;
    DetailShaders shaders;
    ShaderPair mapShaders, areaShaders;
    PlanetPlanes::Shaders planeShaders;
    TextureHolder heightColours;
    std::vector<TextureHolder> areaPictures; // one for each special area
    std::array<TextureHolder, 4> textures;
    std::optional<GlobeColours> colours; // of an earth, as all that follows
    std::optional<TerrainMaterialSet> materials;
    std::shared_ptr<const LandRings> rings;
    std::vector<D3DXVECTOR4> constants;
    float glint = 0;                 // of the sun on water
    N5mVector seaColour, waveColour; // where it is deep, from high up and near by
    std::unique_ptr<LandLattice> lattice, next;
};

// From near by, or as a globe when there is no landscape. Both have the same constants, so nobody sees which.
void DrawAlike(Landscape* near, Globe& globe, const std::vector<D3DXVECTOR4>& look, const BodyView& view);
