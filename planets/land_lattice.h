#pragma once

#include "engine/render/static_buffers.h"
#include "planets/ground_map.h"
#include "planets/land_squares.h"

#include <array>
#include <memory>
#include <optional>
#include <span>
#include <vector>

class GlobeColours;
struct LandVertex;

// The shape of a planet's ground round a camera: grids, each twice as coarse as the one inside it, up to the
// horizon. They follow the camera a few at a time. All of them stand on one lattice, whose lines leave the
// place where it touches the globe straight, so hills don't move while the grids do. Lengths are metres,
// directions lie in the planet's axes and are of unit length.
class LandLattice {
public:
    struct Kind {
        bool hasSea;          // which covers what is lower
        bool hasRelief;       // hills are lit by a picture (planets/terrain_materials.h)
        double patternLength; // after which all that is repeated on the ground begins anew
        const GlobeColours* colours = nullptr;
    };
    // What lies on the ground goes on where it lay on the lattice before.
    LandLattice(const Kind& kind, const GroundMap& map, double radius, const TVector<double>& touches,
                const LandLattice* before = nullptr);

    // Builds so many grids anew at most, the coarsest first. The height is that of the camera above the sea.
    void Follow(const TVector<double>& towards, double height, int budget);
    bool IsReady() const { return drawn < end; } // finer grids may still be to come
    bool IsAsFineAs(const LandLattice& other) const {
        return IsReady() && (!other.IsReady() || GetGrids()[0]->cell <= other.GetGrids()[0]->cell);
    }
    // From where it touches the globe, along the ground.
    double GetDistance(const TVector<double>& towards) const;
    double GetHeightOverGround() const { return overGround; } // of the camera

    static constexpr int Cells = LandSquares::Cells, Points = LandSquares::Points; // along a side of a grid
    static constexpr std::size_t MostPoints = Points * Points + 1200;              // of a grid, see SplitMap
    static constexpr int BlocksAcross = 8; // parts that are drawn only when they are seen
    // What was found out about the ground at a point. It holds wherever the grid lies.
    struct Sample {
        TVector<double> up;
        GroundMap::Place onMap;
        std::optional<GroundMap::Surface> ground, coarse; // in this grid, and in the next one
        float green = 0, winter = 0;
        std::uint32_t colour = 0;
    };
    struct Corner {
        int left = 0, low = 0;
        bool operator==(const Corner&) const = default;
    };
    enum class Cover { Land, Shore, Sea }; // the first and the last without any of the other
    struct Grid {
        double cell = 0;
        // Its middle, in cells: always even, so that its corners are corners of the next one.
        int x = 0, y = 0;
        bool built = false;
        std::vector<Sample> samples; // one more on each side, for the slopes
        VertexBufferHolder vertices; // LandVertex
        IndexBufferHolder indices;
        Corner hole;  // of the indices, see FindCorner
        struct Part { // of the indices
            UINT begin = 0, triangles = 0;
        };
        struct Block {
            Cover cover = Cover::Shore;
            float leastWinter = 0, mostWinter = 0;
            N5mVector middle; // from the origin
            float radius = 0;
            Part all, coarse; // the latter for small pictures
            Part coasts;      // squares that have one
        };
        std::array<Block, BlocksAcross * BlocksAcross> blocks;
        std::vector<bool> coasts; // cells that have one, or may have one between their points
        LandSquares squares, coarse;
        LandSquares::OwnCorners ownCorners; // of cells in which the map begins anew
    };
    std::span<const std::unique_ptr<Grid>> GetGrids() const { // to be drawn, the finest first
        return {grids.data() + drawn, end - drawn};
    }
    const TVector<double>& GetOrigin() const { return origin; }                // of its vertices
    std::array<TVector<double>, 2> GetLines() const { return {right, ahead}; } // as they run there
    const GroundMap::Place& GetOriginOnMap() const { return onMap; }
    // Its relief lies on the map, or as it is seen from above a pole: there its coordinates begin.
    bool HasPolarRelief() const { return isPolar; }
    GroundMap::Place GetReliefStart() const { return OnRelief(onMap); }

    struct Spot {
        double x = 0, y = 0;
    };
    Spot Find(const TVector<double>& towards) const; // on the lattice

private:
    void ChooseGrids(double height);
    static void Move(Grid& grid, int middleX, int middleY);
    void Build(Grid& grid);
    struct Shape;
    Shape FindShape(Grid& grid) const;
    std::vector<LandVertex> MakeVertices(const Grid& grid, const Shape& shape) const;
    static std::vector<bool> FindCoasts(const Shape& shape);
    static void DescribeBlocks(Grid& grid, const Shape& shape, std::span<const LandVertex> vertices);
    void SplitMap(Grid& grid, std::vector<LandVertex>& vertices) const;
    GroundMap::Place OnRelief(const GroundMap::Place& place) const {
        return kind.hasRelief ? GroundMap::Sway(isPolar ? GroundMap::SeenFromAbove(place) : place) : place;
    }
    void Connect(); // leaves out of each grid what the next finer one covers
    void Connect(Grid& grid, const Grid* finer);
    static Corner FindCorner(const Grid& grid, const Grid& finer);
    void Find(Sample& sample, double x, double y) const;
    N5mVector PlaceAt(const TVector<double>& direction, const GroundMap::Surface& ground, double cell) const;

    const Kind kind;
    const GroundMap& map;
    const double radius;
    TVector<double> up, right, ahead, origin;
    GroundMap::Place onMap;
    bool isPolar;
    Spot pattern; // where the pictures of what lies on the ground begin

    std::vector<std::unique_ptr<Grid>> grids; // the finest first; those that are not in use lie still
    std::size_t first = 0, end = 0;           // in use
    std::size_t drawn = 0;                    // the first one that is drawn
    double overGround = 0;
};
