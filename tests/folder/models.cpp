/*
 * Writes the models of a ship, its cockpit, a port and a forest, all made of plain boxes and
 * crossed pictures. The first three go through Model, which gathers text as boxes and groups are
 * added and puts it in a file when it is destroyed. The forest is binary and is written straight
 * to its file. The helpers join folder and file name as they stand, so the folder passed to them
 * must end with a slash.
 */
#include "tests/folder/models.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <fstream>
#include <sstream>

namespace {

struct Point {
    float x, y, z;
};

class Model {
public:
    // The radius holds all of it, and from its middle, too.
    Model(const std::string& path, float radius)
        : path(path) {
        text << "{ N5FT\n{ MDLS \"whole\" 0 0 0 " << radius << " 0\n";
    }
    // The file appears only here, when the model goes out of scope. The two braces close the MDLS
    // and N5FT blocks, so each Group must have had its End by now.
    ~Model() { std::ofstream(path) << text.str() << "}\n}\n"; }

    // What a script or the game moves has a place of its own.
    void Group(const std::string& name, const Point& at) {
        // The nine numbers are an identity matrix, so the group is moved but not turned. Boxes
        // added before End are placed relative to it.
        text << "{ GROP \"" << name << "\" 0 0 0 100  1 0 0  0 1 0  0 0 1  " << at.x << ' ' << at.y << ' '
             << at.z << '\n';
    }
    void End() { text << "}\n"; }

    // Each side has four corners of its own, because normals and picture coordinates differ where
    // sides meet: 24 corners and 36 indices. The radius is half the diagonal, about 1.3 for a cube
    // of 1.5.
    void Box(const std::string& name, const Point& at, const Point& size, const std::string& picture) {
        // A corner's number holds its position in bits: 1 for the far end of x, 2 of y, 4 of z. So
        // 5 is far in x and z and near in y. The rows follow the order of the normals.
        static constexpr int corners[6][4] = {{1, 5, 7, 3}, {4, 0, 2, 6}, {2, 3, 7, 6},
                                              {4, 5, 1, 0}, {5, 4, 6, 7}, {0, 1, 3, 2}};
        static constexpr Point normals[6] = {{1, 0, 0},  {-1, 0, 0}, {0, 1, 0},
                                             {0, -1, 0}, {0, 0, 1},  {0, 0, -1}};
        text << "{ OBJI \"" << name << "\" " << at.x << ' ' << at.y << ' ' << at.z << ' '
             << std::hypot(size.x, size.y, size.z) / 2
             << " \"DEFAULT\" 5  255 255 255 255  255 255 255 255  1 \"" << picture << "\" 19 24 36 4\n";
        for (int side = 0; side < 6; ++side)
            for (int corner = 0; corner < 4; ++corner) {
                const int bits = corners[side][corner];
                const auto along = [&](float centre, float length, int bit) {
                    return centre + (bits & bit ? length : -length) / 2;
                };
                text << along(at.x, size.x, 1) << ' ' << along(at.y, size.y, 2) << ' '
                     << along(at.z, size.z, 4) << "  " << normals[side].x << ' ' << normals[side].y << ' '
                     << normals[side].z << "  " << (corner == 1 || corner == 2) << ' ' << (corner > 1)
                     << '\n';
            }
        // Two triangles a side, wound alike on all six because the corner rows run the same way
        // round. Side 1 gives 4 6 5 4 7 6.
        for (int side = 0; side < 6; ++side)
            for (const int corner : {0, 2, 1, 0, 3, 2})
                text << side * 4 + corner << ' ';
        text << "}\n";
    }

private:
    const std::string path;
    std::ostringstream text;
};

void BuildHeron(const std::string& folder) {
    Model ship(folder + "Heron.n5t", 12);
    // Half the hull's diagonal is about 9.3 and the farthest wing corner lies about 9.6 out, both
    // within the radius of 12.
    ship.Box("hull", {0, 0, 0}, {4, 3, 18}, "hull.tga");
    ship.Box("wings", {0, -1, -4}, {14, 0.4f, 5}, "frame.tga");
}

// The board lies before the knees, the window above it.
void BuildSeat(const std::string& folder) {
    Model seat(folder + "Seat.n5t", 3);
    seat.Box("sill", {0, -0.62f, 0.9f}, {2.4f, 0.1f, 0.5f}, "frame.tga");
    for (const float side : {-1.0f, 1.0f})
        seat.Box("post", {side * 0.5f, 0, 0.9f}, {0.03f, 1.4f, 0.03f}, "frame.tga");
    seat.Box("board", {0, -0.4f, 1.1f}, {1.4f, 0.26f, 0.02f}, "frame.tga");
    const auto instrument = [&](const std::string& name, float x, float y, float width, float height,
                                const std::string& picture = "digits.tga") {
        // The board's near face is at 1.1 - 0.01 = 1.09, so instruments at 1.07 stand just before
        // it and are not buried in it.
        seat.Group(name, {x, y, 1.07f});
        seat.Box(name + "_face", {0, 0, 0}, {width, height, 0.002f}, picture);
        seat.End();
    };
    // Four digits and then their unit, 0.045 apart. The first number takes Cifra and Cifra01 to
    // Cifra03, the second Cifra04 to Cifra07, so no name is used twice.
    const auto number = [&](float x, int first, const std::string& unit) {
        for (int digit = first; digit < first + 4; ++digit, x += 0.045f)
            instrument(digit ? "Cifra0" + std::to_string(digit) : "Cifra", x, -0.32f, 0.04f, 0.06f);
        instrument(unit, x, -0.32f, 0.04f, 0.06f);
    };
    number(-0.5f, 0, "Km/s");
    number(0.3f, 4, "Km");
    float x = -0.45f;
    for (const char* gauge : {"Power", "Power L", "Energy", "Fuel"}) {
        instrument(gauge, x, -0.41f, 0.08f, 0.08f);
        // Leaves the middle of the board free: the gauges land at -0.45 and -0.32, then the long
        // step takes them to 0.28 and 0.41.
        x += x < 0 && x > -0.35f ? 0.6f : 0.13f;
    }
    instrument("Roll", -0.16f, -0.36f, 0.1f, 0.01f, "point.tga");
    instrument("Tang", 0.16f, -0.36f, 0.1f, 0.01f, "point.tga");
    // Empty on purpose of boxes: the group only marks a place.
    seat.Group("Radar", {0, -0.34f, 1.0f});
    seat.End();
    seat.Box("shar", {0, 0, 0}, {0.12f, 0.12f, 0.12f}, "ball.tga");
    seat.Box("tre", {0, 0, 0}, {0.008f, 0.008f, 0.008f}, "point.tga");
    // Raised by half its height, so that its foot and not its middle is at the origin.
    seat.Box("vek", {0, 0.005f, 0}, {0.002f, 0.01f, 0.002f}, "point.tga");
    seat.Group("Shnur+Elka", {-0.3f, 0.45f, 0.9f});
    seat.Box("bell", {0, -0.12f, 0}, {0.04f, 0.06f, 0.04f}, "hull.tga");
    seat.End();
}

void BuildQuay(const std::string& folder) {
    {
        // The braces end this model's life and so write its file. The tower's top corner, about
        // 131 from the middle, sets the need for a radius near 150.
        Model quay(folder + "Quay.n5t", 150);
        quay.Box("pier", {0, 0, 0}, {160, 160, 20}, "wall.tga");
        quay.Box("tower", {50, 50, 50}, {20, 20, 100}, "wall.tga");
    }
    { Model(folder + "Crate.n5t", 1.4f).Box("crate", {0, 0, 0}, {1.5f, 1.5f, 1.5f}, "wall.tga"); }
    Model room(folder + "Chandlery.n5t", 10);
    // Here z is up: the floor's top lies at 0, and the back wall stands on it from 0 to 3.
    room.Box("floor", {0, 0, -0.1f}, {8, 8, 0.2f}, "wall.tga");
    room.Box("back", {0, 4, 1.5f}, {8, 0.2f, 3}, "wall.tga");
    room.Box("counter", {0, 1.5f, 0.5f}, {3, 0.6f, 1}, "Beam.tga");
}

// Trees of one kind: two crossed pictures, which are ten leaves from near by.
void PlantForest(const std::string& folder) {
    std::ofstream file(folder + "forest.ftd", std::ios::binary);
    // Writes as many bytes as the value's type has, so each call must pass the exact type the file
    // needs.
    const auto write = [&](auto value) { file.write(reinterpret_cast<const char*>(&value), sizeof value); };
    const auto corners = [&](int width) {
        for (const auto& [right, top] : {std::pair{0, 0}, {1, 0}, {1, 1}, {0, 1}}) {
            // One byte an axis with 128 as the middle: a width of 100 gives 28 and 228. Beyond 127
            // the right edge would wrap round.
            const auto x = std::uint8_t(128 + (right ? width : -width)), y = std::uint8_t(top ? 255 : 0);
            write(std::uint32_t(x | 128 << 8 | y << 16)); // east, north and up
            write(std::uint32_t((right ? 255 : 0) | (top ? 255 : 0) << 8 | x << 16 | y << 24));
        }
    };
    file << "GTFD";
    write(std::uint32_t(1));
    // The zeros are sent apart because streaming a literal leaves out its terminator.
    file << "shadow.tga" << '\0' << "tree.tga" << '\0';
    for (const float value : {0.0f, 0.0f, 24.0f, 14.0f, 200.0f, 14.0f, 24.0f})
        write(value);
    for (int block = 0; block < 3; ++block)
        corners(100);
    // The count of leaves, which must agree with the loop below. Their widths grow from 40 to 94.
    write(std::uint32_t(10));
    for (int leaf = 0; leaf < 10; ++leaf)
        corners(40 + 6 * leaf);
}

} // namespace

void BuildModels(const std::string& folder) {
    BuildHeron(folder + "/Lantern/Heron/");
    BuildSeat(folder + "/Lantern/Heron/");
    BuildQuay(folder + "/Lantern/Quay/");
    PlantForest(folder + "/Lantern/Brume/forest/");
}
