#pragma once

#include "planets/ground_map.h"
#include "planets/sea_colours.h"
#include "planets/square_painter.h"
#include "planets/surface_picture.h"

// Paints the surface of a planet as it is seen from above, at any scale: the colours of the folder's picture
// of the globe, the layers of its ground, and hills in the light of the sun. Coasts and mountains are those
// of the map that ships touch.
class PlanetPainter : public SquarePainter {
public:
    PlanetPainter(const std::string& folder, const GroundMap& map, double radius); // kilometres
    static void ExpectLayers(const std::string& folder); // its settings name them for the painter to come

    // Colours are the roots of half the light that the ground throws back. The alpha says how much of it is
    // water.
    void Paint(const Square& square, std::span<std::uint32_t> pixels, std::atomic<int>& nextStrip,
               const std::atomic<bool>& stop) const override;

    // Half the globe from its layers alone, as the folder's picture of it shows it: the alpha is the height,
    // and a half is the sea.
    std::vector<std::uint32_t> PaintGlobe(int size) const;

private:
    // What changes slowly is found for every second pixel.
    struct Point {
        N5mVector colour;
        float land = 0, coast = 0; // metres, see GroundMap::Surface; without hills
        float rough = 0, green = 0, winter = 0;
        float coarse = 0, fine = 0; // patches of woods and meadows
        float around = 0, v = 0;    // on the map
    };
    struct Strip;
    double GetFinest(const Square::Spot& spot) const;  // metres
    bool MayHideCoast(const Square::Spot& spot) const; // to a picture with such pixels
    Point Survey(const Square::Spot& spot) const;
    float FindHeight(const Strip& strip, int x, int y) const;
    N5mVector ClimateAt(const GroundMap::Place& place, const TVector<double>& up) const;
    std::uint32_t PaintPixel(const Strip& strip, int x, int y) const;
    struct Sides;
    struct Slope {
        float steepness; // metres a metre
        float sun, sky;  // the light on it, against that on level ground
        float ice;       // see GetIceLight
        float nearness;  // 0 from space, 1 where the ground from near by takes over
        float afar;      // 1 where it is so far away that it looks as the globe does
    };
    N5mVector PaintLand(const Point& point, float height, const Slope& slope, const Sides& sides) const;
    N5mVector PaintSea(float depth, const Sides& sides) const;

    const GroundMap& map;
    const double radius; // kilometres
    const SurfacePicture globe, poles[2];
    const struct Layers {
        SurfacePicture plains[2], mountains[2], seas[2]; // dry and green, rock and snow, shallow and deep
    } layers;
    const SeaColours sea;
    // What the ground from near by is made of (planets/terrain_materials.h), seen from far away.
    struct Ground {
        static Ground Load(const std::string& folder, const char* ending);

        bool isThere = false;
        N5mVector grass, woods, earth, rock;
    };
    const Ground summer, winter;
    const float
        hillSlopes; // the square of how steep its hills are on the average, where there are all of them
};
