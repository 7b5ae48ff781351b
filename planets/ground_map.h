#pragma once

#include "engine/core/vector.h"
#include "planets/mountain_relief.h"
#include "planets/special_areas.h"
#include "platform/types.h"

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

// How high the ground of a planet is, everywhere, from the pictures in its folder: a map of half the globe,
// which the other half repeats, and a picture of bumps that is repeated on it. A height is
//
//   amplitude x (red + an eighth of the bumps) x (green - the sea's part of the amplitude)
//
// by the colours of the map, and below 0 there is sea. Bumps lie where red is above the sea's part. A planet
// may have hills of its own instead of them ("LocalHeightMap"). The picture from space draws its coasts with
// the same two, so they stay where they are when the camera comes down.
class GroundMap {
public:
    // Moons are described by a MountainRelief. Clouds need no map, and go up and down round their middle.
    enum Kind { Ground, Rock, Clouds };
    // The radius in metres. The number stands for the land of a planet that has no map.
    GroundMap(const std::string& folder, double radius, Kind kind = Ground, int number = 0);

    struct Place {
        double u, v;   // 0 to 1: once round half the globe, and from the south pole to the north
        double around; // -1 to 1: all round it
    };
    static Place PlaceOf(const TVector<double>& direction);
    // On the map, what is repeated would be drawn out into streaks round the poles: there it lies as it is
    // seen from above. How much of it, 0 to 1, and where that is.
    static double GetPolarPart(const Place& place);
    static Place SeenFromAbove(const Place& place);
    // In straight rows the repeats of hills and woods would be seen as lines that lead to the horizon. So
    // rows that run north sway: where a place lies on what is repeated, and how far east on that a step north
    // leads.
    static Place Sway(const Place& place);
    static double GetLean(const Place& place);

    struct Surface {
        double height = 0;     // metres above the sea, below 0 under it
        double rough = 0;      // how much of the hills there is, 0 to 1
        double own = 0;        // how much of its slopes are not those of hills
        double coast = height; // as if the beach went on, at sea and inland
    };
    // What is finer than a distance in metres is smoothed. From space many repeats of the hills would be seen
    // at once: for a caller who gives the direction, too, others take their place.
    Surface SurfaceAt(const Place& place, double finest = 0,
                      const TVector<double>* fromSpace = nullptr) const;
    double HeightAt(const Place& place, double finest = 0) const { return SurfaceAt(place, finest).height; }
    // The land without its hills. Where it is all rough they are higher by such parts of the amplitude.
    Surface LandAt(const Place& place, double finest) const;
    double HillsAt(const Place& place, double finest) const;
    double HillsFromSpace(const TVector<double>& direction, double finest) const;
    double CoverAt(const Place& place) const;                     // how green the land is, 0 to 1
    double ForestAt(const Place& place, double finest = 0) const; // how dense it may be, 0 to 1
    // How much of the ground the picture of a special area covers, 0 to 1: nothing grows there.
    double PictureAt(const Place& place) const;
    struct Patches {
        double coarse = 0.5, fine = 0.5; // of some kilometres and of some hundred metres, 0 to 1
    };
    Patches PatchesAt(const Place& place, double finest = 0) const; // in which woods and meadows lie
    // -1 where it is summer, 1 where winter is. It comes farther south where the land is high.
    double WinterAt(const Place& place) const;
    double GetHighest() const { return highest; }
    double GetAmplitude() const { return amplitude; } // metres
    // Metres above the sea. Nothing grows above it, and snow lies on what is higher: nowhere, unless the
    // folder says it
    // ("TreeLine").
    double GetTreeLine() const { return treeLine; }
    static constexpr double LowestTreeLine = 2300;
    bool HasBumps() const { return bumps[0].size > 0; }
    double GetMiddle() const; // of a moon's ground; otherwise 0
    const SpecialAreas& GetSpecialAreas() const { return areas; }

    struct Picture {
        int size = 0;
        std::vector<float> values; // the first row is the lowest

        float At(int x, int y) const {
            const auto wrap = [this](int i) { return static_cast<std::size_t>((i % size + size) % size); };
            return values[wrap(y) * static_cast<std::size_t>(size) + wrap(x)];
        }
        double Sample(double u, double v) const; // smooth, without creases
        double GetMean() const;
        Picture Halved() const;
    };
    // Hills are repeated on the map, coarse and fine: their picture, from 0 to 1, and what they add to the
    // land where it is rough, in metres for the whole of it.
    struct Hills {
        double repeats, height;
    };
    std::array<Hills, 2> GetHills() const;
    const Picture& GetRelief() const { return relief[0]; }
    const Picture& GetBumps() const { return bumps[0]; }
    double GetHalfRound() const { return halfRound; }
    const Picture& GetLand() const { return map; } // heights from 0 to 1
    const std::optional<MountainRelief>& GetMountains() const { return mountains; }

private:
    using Levels = std::vector<Picture>; // each half as large as the one before
    static void AddLevels(Levels& levels);

    template <class FindHills>
    Surface SurfaceWith(const Place& place, double finest, const FindHills& hills) const;
    // As if it had no special areas.
    template <class FindHills>
    Surface OwnSurfaceWith(const Place& place, double finest, const FindHills& hills) const;
    double SampleTurned(const Place& place, int across, int along, double finest) const;
    void JoinAtPoles();
    void PaintVariety();
    void PaintWinter();
    double GetRoughness(const Place& place, double level, double rise) const;
    double RockHeightAt(const Place& place, double finest) const;
    SpecialAreas::Shape AreaAt(const Place& place) const;

    // A picture that is repeated so often, from 0 to 1. The nearest level to the wanted fineness is taken.
    double Sample(const Levels& levels, const Place& place, double repeats, double finest) const;
    double Bump(const Place& place, double repeats, double finest) const {
        return Sample(bumps, place, repeats, finest);
    }

    const Kind kind;
    const double halfRound; // metres, along the equator
    double amplitude;       // metres
    double shore;           // the sea's height on the map
    double treeLine;        // metres
    bool dry;               // no sea: all of the map is land
    bool hasOwnHills = false;
    std::optional<MountainRelief> mountains;
    Picture map, shores, forests; // heights, where the land is, and where woods are
    Picture variety;              // how much there is of what is repeated, 0 to 1
    Picture winter;               // how far one is inside of it, as parts of the way from pole to pole
    Levels bumps, relief;
    double highest = 0;
    const SpecialAreas areas;
};
