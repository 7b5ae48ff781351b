#pragma once

#include <optional>
#include <string>
#include <vector>

// Squares of a planet's ground that have a shape and a picture of their own: springs, craters, ruins. The
// folder's "planet.ini" describes them under [SPECIAL LOCATIONS].
class SpecialAreas {
public:
    SpecialAreas() = default;
    explicit SpecialAreas(const std::string& folder);

    // Degrees, as everywhere here; the size is half of a side. The picture's alpha says how much of it is
    // seen; it is empty for an area that has none.
    struct Area {
        double latitude = 0, longitude = 0, size = 0;
        std::string picture;
    };
    const std::vector<Area>& GetAreas() const { return areas; }

    struct Shape {
        double height = 0; // metres above the sea
        double part = 0;   // how much of it replaces the planet's own height, 0 to 1
    };
    Shape ShapeAt(double latitude, double longitude) const; // of the first area that has one there
    // How much of the ground the first picture that lies there covers, 0 to 1.
    double CoverAt(double latitude, double longitude) const;
    double GetHighest() const { return highest; }

    struct Spring {
        double latitude, longitude;
    };
    const std::vector<Spring>& GetGeysers() const { return geysers; }

private:
    // A channel of a picture, from 0 to 1. Places on it do so, too.
    struct Field {
        double Sample(double x, double y) const;

        int width = 0, height = 0;
        std::vector<float> values;
    };
    enum Channel { Red = 2, Alpha = 3 };
    static Field ReadField(const std::string& path, Channel channel);
    struct Relief {
        Field heights, parts;
        double base = 0, amplitude = 0; // metres
    };
    struct Spot {
        double x, y; // in the area
    };
    static std::optional<Spot> Find(const Area& area, double latitude, double longitude);

    std::vector<Area> areas;
    std::vector<Relief> reliefs; // one for each area
    std::vector<Field> covers;   // the same
    std::vector<Spring> geysers;
    double highest = 0;
};
