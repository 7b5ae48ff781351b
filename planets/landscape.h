#pragma once

#include "engine/render/shader_pair.h"
#include "engine/render/static_buffers.h"
#include "engine/render/texture_holder.h"
#include "planets/body_view.h"
#include "planets/ground_map.h"
#include "planets/terrain_materials.h"

#include <array>
#include <memory>
#include <optional>
#include <string>
#include <vector>

class Globe;
struct LandVertex;

// The ground of a planet from near by: grids round the camera, each twice as coarse as the one inside it, up
// to the horizon. They follow the camera a few at a time. All of them stand on one lattice, so hills don't
// move while they do.
class Landscape {
public:
    enum Kind { Earth, Rock, Gas }; // with sea and air, bare, or nothing but clouds
    Landscape(Kind kind, const std::string& folder, const GroundMap& map, double radius); // kilometres
    ~Landscape();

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
    // Of its pixel shader, from constant 3 on. Those of an earth are its own affair.
    void SetConstants(std::vector<D3DXVECTOR4> values) { constants = std::move(values); }
    // All special areas are drawn to make them ready.
    enum Areas { NearAreas, AllAreas };
    void Draw(const BodyView& view, Areas areas = NearAreas) const;
    void DrawMap(const BodyView& view) const; // by heights, see BodyView::mapLight
    // What lies round a place, in metres, with the shaders that are bound. They get its places from c0 on.
    void DrawAgain(const BodyView& view, const TVector<double>& place, double reach) const;
    const TVector<double>& GetOrigin() const { return origin; } // of its vertices, in metres

private:
    struct Grid;

    struct OnLattice {
        double x = 0, y = 0; // metres
    };
    OnLattice Find(const TVector<double>& direction) const;
    void Anchor(const TVector<double>& towards);
    void ChooseGrids(double height, double overGround); // the first one above the sea
    void Build(Grid& grid, int x, int y);
    static void SplitMap(Grid& grid, std::vector<LandVertex>& vertices);
    void Connect(); // leaves out of each grid what the next finer one covers
    struct Corner {
        int left, low;
    };
    static Corner FindCorner(const Grid& grid, const Grid& finer);

    // What covers a square of the lattice, given by its middle and half of its side, in metres.
    void DrawGrids(double x, double y, double reach) const;
    void DrawGrid(const Grid& grid) const;
    void DrawSeasons(const BodyView& view, float part) const;
    void DrawGrids() const { DrawGrids(0, 0, 1e9); }
    void DrawAreas(const BodyView& view, Areas which) const;

    struct Spot {
        N5mVector position;
        GroundMap::Surface ground;
        TVector<double> up;
    };
    Spot SpotAt(double x, double y, double finest) const;
    N5mVector PlaceAt(const TVector<double>& direction, double height) const;

    const Kind kind;
    const GroundMap& map;
    const double radius;    // metres
    const double amplitude; // metres
    const double airDepth;
    double tileLength, patternLength; // metres
    ShaderPair shaders, mapShaders, areaShaders;
    TextureHolder heightColours;
    std::vector<TextureHolder> areaPictures; // one for each special area
    std::array<TextureHolder, 4> textures;
    std::optional<TerrainMaterialSet> materials; // of an earth
    std::vector<D3DXVECTOR4> constants;
    float glint = 0;                          // of the sun on water
    std::vector<std::unique_ptr<Grid>> grids; // the finest first; those that are not in use lie still
    std::size_t first = 0, end = 0;           // in use
    std::size_t drawn = 0;                    // the first one that is drawn

    // Where the lattice touches the globe.
    bool anchored = false;
    TVector<double> origin, right, ahead, up;
    GroundMap::Place anchorPlace{};
    OnLattice pattern; // where the pictures of what lies on the ground begin
};

// From near by, or as a globe when there is no landscape. Both have the same constants, so nobody sees which.
void DrawAlike(Landscape* near, Globe& globe, const std::vector<D3DXVECTOR4>& look, const BodyView& view);
