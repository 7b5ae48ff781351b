#pragma once

#include "engine/core/matrix.h"
#include "engine/render/scene.h"
#include "engine/render/shader_pair.h"
#include "engine/render/texture_holder.h"

#include <array>
#include <deque>
#include <functional>
#include <map>
#include <set>
#include <string>
#include <vector>

class N5tObject;
class Random;

// An endless field of asteroids. Space is cut into cubic cells; each takes one of some layouts that were made
// once, chosen by its own place: so a cell looks the same whenever somebody comes back. Positions are metres.
class CGAsteroids {
public:
    // Whether there may be an asteroid of a radius at a place.
    using IsFree = std::function<bool(const TVector<double>& place, double radius)>;
    CGAsteroids(const std::string& path, const char* section, IsFree isFree);

    struct View {
        TVector<double> camera;
        N5mMatrix toEye; // turns the field's axes into the eye's
        N5mMatrix projection;
        N5mVector towardsSun;
        D3DCOLORVALUE sun{1, 1, 1, 1}, ambient{};
        float scannerLight = 0; // above 0 they are seen by the scanner
    };
    // Far rocks fade, and are to be drawn after all else that is solid: it is seen through them.
    enum Part { Solid, Faint };
    void Render(const View& view, double time, Part part) const;

    using Cell = std::array<int, 3>;
    struct Asteroid {
        bool special = false; // one of those that the settings place
        Cell cell{};
        int index = 0;
        TVector<double> centre{};
        double radius = 0;
    };
    struct Hit {
        Asteroid asteroid;
        TVector<double> point;
        N5mVector normal;
    };
    // The first one on the way, unless it is many cells away.
    bool TraceSegment(const TVector<double>& start, const TVector<double>& end, double time, Hit& hit) const;
    // The nearest one of those that stand in a cell so near; false when there is none.
    bool FindNearest(const TVector<double>& place, Asteroid& nearest, double reach) const;
    bool FindNearest(const TVector<double>& place, Asteroid& nearest) const {
        return FindNearest(place, nearest, cellSize);
    }
    // The first one that a ball on its way touches, and where the ball's centre is then.
    bool SweepSphere(const TVector<double>& start, const TVector<double>& end, double ballRadius,
                     Asteroid& touched, TVector<double>& centre) const;
    bool TraceAsteroid(const Asteroid& asteroid, const TVector<double>& start, const TVector<double>& end,
                       double time, Hit& hit) const;
    N5mMatrix GetTurn(const Asteroid& asteroid, double from, double to) const; // round its centre
    // By its number in the settings, some of which may belong to none.
    bool GetSpecial(int index, Asteroid& asteroid) const;
    int GetSpecialCount() const { return specials.empty() ? 0 : specials.back().index + 1; }

    void RemoveAsteroid(const Asteroid& asteroid); // for good
    std::vector<Asteroid> GetRemoved() const;      // without their places

private:
    struct Type {
        N5tObject* mesh; // null with its volume: only a sphere that others fly round
        N5tDummy* volume;
        double radius;
    };
    struct Rock {
        const Type* type;
        TVector<double> place; // in its layout from the cell's corner, else from the field's origin
        N5mVector spin;        // radians per second
        int index;             // in its layout

        N5mMatrix GetTurn(double time) const;
    };
    using Rocks = std::vector<Rock>;
    struct Seen {
        Rock rock;
        N5mVector place; // from the camera
        float fade;
    };

    void FindTypes(N5tScene& scene, std::vector<Type>& types) const;
    void ReadSpecials(const std::string& path, const char* section);
    void MakeLayouts(const std::string& path, const char* section);
    N5mVector MakeSpin(Random& random, double radius, double fastest, double slowest) const;
    const Rocks& GetRocks(const Cell& cell) const; // until the next call
    Cell CellOf(const TVector<double>& place) const;
    Asteroid Describe(const Cell& cell, const Rock& rock) const;
    bool TraceRock(const Rock& rock, const TVector<double>& start, const TVector<double>& end, double time,
                   Hit& hit) const;
    const Rock* FindRock(const Asteroid& asteroid) const;
    template <class Visit>
    void VisitCells(const TVector<double>& start, const TVector<double>& end, std::int64_t most,
                    Visit visit) const;
    std::vector<Cell> FindCellsAround(const TVector<double>& place, double reach) const;

    void PrepareDrawing(const std::string& scannerPicture);
    std::vector<Seen> FindSeen(const View& view, Part part) const;
    static void PlaceRock(const Seen& one, const View& view, double time, bool scans);

    IsFree isFree;
    double cellSize;
    N5tScene model, specialModel;
    std::vector<Type> types, specialTypes;
    std::deque<Type> spheres; // of specials without a mesh
    std::vector<Rocks> layouts;
    Rocks specials, clearings;           // where they stood at first nobody else does
    mutable std::map<Cell, Rocks> cells; // those that were asked for lately
    std::set<std::pair<Cell, int>> removed;
    ShaderPair shaders, scannerShaders, declaredShaders, declaredScannerShaders;
    TextureHolder scannerColours;
};
