/*
 * Reads the systems from a text file, paints one picture of the galaxy and one per system, and
 * writes map.ini with the picture names and the places on them. ReadSystems gives a map sorted by
 * name, and that order decides each system's seed. FindBody serves both PaintSystem and the places
 * in map.ini, so a place read from there falls on the painted body. Stars and belts come from
 * seeded generators, so the order of draws shapes the picture.
 */
#include "content/make/lettering.h"

#include <cmath>
#include <map>
#include <numbers>
#include <random>
#include <sstream>

// The star map's pictures of the galaxy and of each system, from text/stars.txt, and the marks on its charts.

namespace {

constexpr int width = 650, height = 325;
constexpr Colour Night = {0.008f, 0.016f, 0.03f}, Cyan = {0.21f, 0.84f, 0.9f}, Pale = {0.84f, 1, 1},
                 Amber = {1, 0.7f, 0.3f};

// Distance and size, which is the diameter, are parts of the picture's width. A belt has size 0.
struct Body {
    std::string name;
    float distance, angle, size; // the angle in degrees
    Colour colour;
    bool belt;
};
struct System {
    float x, y;
    std::vector<Body> bodies;
};

constexpr Colour Faded(const Colour& colour, float alpha) { return {colour.r, colour.g, colour.b, alpha}; }

Colour ReadColour(const std::string& digits) {
    const long value = std::stol(digits, nullptr, 16);
    const auto part = [&](int shift) { return static_cast<float>(value >> shift & 0xFF) / 255; };
    return {part(16), part(8), part(0)};
}

std::map<std::string, System> ReadSystems(const Path& file) {
    std::map<std::string, System> systems;
    System* current = nullptr;
    std::istringstream lines(ReadText(file));
    for (std::string line; std::getline(lines, line);) {
        std::istringstream words(line);
        // The default serves belts, which name no colour, and lets ReadColour work on a line that
        // ends too early, so that the throw below can name that line.
        std::string kind, name, colour = "808080";
        // Skips empty lines, lines of a single word and those that begin with #.
        if (!(words >> kind >> name) || kind[0] == '#')
            continue;
        if (kind == "system") {
            // A pointer into a std::map stays valid while others are added. A name that comes
            // again goes on with the same system.
            current = &systems[name];
            words >> current->x >> current->y;
        } else if (current) {
            Body body{name, 0, 0, 0, {}, kind == "belt"};
            words >> body.distance >> body.angle;
            if (!body.belt)
                words >> body.size >> colour;
            body.colour = ReadColour(colour);
            current->bodies.push_back(body);
        }
        if (!words)
            throw std::runtime_error(file.string() + ": \"" + line + "\" is not complete");
    }
    return systems;
}

void Sprinkle(Canvas& canvas, int count, unsigned seed) {
    std::mt19937 random(seed);
    const auto part = [&] { return static_cast<float>(random() % 10000) / 10000; };
    for (int i = 0; i < count; ++i) {
        const int x = static_cast<int>(part() * width), y = static_cast<int>(part() * height);
        canvas.Blend(x, y, Faded(Pale, 0.1f + 0.5f * part() * part()));
    }
}

constexpr float Flat = 0.5f; // as orbits are seen

std::pair<float, float> FindBody(const Body& body) {
    const float angle = body.angle * std::numbers::pi_v<float> / 180, distance = body.distance * width;
    // Minus, as y runs down the picture. Distance 0.2 at 90 degrees gives x 325 and y 162.5 - 130
    // * 0.5 = 97.5.
    return {width * 0.5f + distance * std::cos(angle), height * 0.5f - distance * std::sin(angle) * Flat};
}

Canvas PaintGalaxy(const std::map<std::string, System>& systems, const Lettering& letters) {
    Canvas canvas(width, height);
    canvas.Fill(BoxRegion(-1, -1, width + 1, height + 1), Night);
    Sprinkle(canvas, 500, 7);
    // Two arms of stars round a bright middle, seen from above at an angle.
    std::mt19937 random(11);
    // Unlike mt19937, std::normal_distribution may give other numbers with another standard
    // library.
    std::normal_distribution<float> spread(0, 1);
    for (int i = 0; i < 26000; ++i) {
        // Odd stars start half a turn later, which makes the second arm. From the middle to the
        // tip an arm turns by 7 radians, runs from 18 to 253 pixels out and widens from 7 to 27.
        const float along = static_cast<float>(random() % 10000) / 10000,
                    turn = along * 7 + (i % 2 ? 3.1416f : 0), out = 18 + 235 * along, wide = 7 + 20 * along;
        const float x = out * std::cos(turn) + wide * spread(random),
                    y = out * std::sin(turn) + wide * spread(random);
        canvas.Blend(static_cast<int>(width / 2 + x), static_cast<int>(height / 2 + y * 0.55f),
                     Faded(Mix({1, 0.9f, 0.75f}, {0.5f, 0.7f, 1}, along), 0.16f * (1.2f - along)));
    }
    canvas.Glow(CircleRegion(width / 2, height / 2, 5), {1, 0.92f, 0.78f, 0.9f}, 16);
    for (const auto& [name, system] : systems) {
        const float x = system.x * width, y = system.y * height;
        canvas.Fill(CircleRegion(x, y, 2.5f), Pale);
        canvas.Fill(Edge(CircleRegion(x, y, 8), 1.5f), Cyan);
        letters.Write(canvas, x + 13, y + 5, name, Pale, 1);
    }
    return canvas;
}

Canvas PaintSystem(const System& system, const Lettering& letters, unsigned seed) {
    Canvas canvas(width, height);
    canvas.Fill(BoxRegion(-1, -1, width + 1, height + 1), Night);
    Sprinkle(canvas, 300, seed);
    constexpr float x = width * 0.5f, y = height * 0.5f;
    const auto orbit = [&](float distance) {
        // Undoes the flattening to measure the distance from a circle. The result is below 0
        // within about 0.7 pixels of the orbit at the sides, and within half of that above and
        // below the sun, where y counts double.
        return [=](float px, float py) {
            return std::abs(std::hypot(px - x, (py - y) / Flat) - distance * width) * 0.7f - 0.5f;
        };
    };
    canvas.Glow(CircleRegion(x, y, 11), {1, 0.85f, 0.55f, 0.8f}, 9);
    canvas.Fill(CircleRegion(x, y, 11), Colour{1, 0.95f, 0.82f});
    std::mt19937 random(seed);
    for (const Body& body : system.bodies) {
        const auto [at, down] = FindBody(body);
        if (body.belt)
            for (int i = 0; i < 1400; ++i) {
                // Draws 0 to 6.2831, a whole turn, and up to 10 pixels to either side of the
                // orbit.
                const float turn = static_cast<float>(random() % 62832) / 10000,
                            out = body.distance * width + static_cast<float>(random() % 200) / 10 - 10;
                canvas.Blend(static_cast<int>(x + out * std::cos(turn)),
                             static_cast<int>(y - out * std::sin(turn) * Flat), {0.7f, 0.66f, 0.6f, 0.5f});
            }
        else
            canvas.Fill(orbit(body.distance), Faded(Cyan, 0.25f));
        // For a belt this is 0, so its name stands beside the point that its angle marks.
        const float radius = body.size * width / 2;
        canvas.Fill(CircleRegion(at, down, radius),
                    Gradient(down - radius, body.colour, down + radius, body.colour * 0.35f));
        letters.Write(canvas, at + radius + 6, down + 5, body.name, Pale, 1);
    }
    return canvas;
}

} // namespace

void MakeStarCharts(const Path& content, const Path& game) {
    const auto write = [&](const std::string& file, const Canvas& canvas) {
        WriteBytes(game / file, canvas.TgaFile());
    };
    const std::map<std::string, System> systems = ReadSystems(content / "text" / "stars.txt");
    const Lettering letters(FindFontFile(content, "Fonts/MainMenu.fnt"), 15);
    const std::string folder = "Models/Map/";
    write(folder + "galaxy.tga", PaintGalaxy(systems, letters));
    std::string ini = "[Global]\nGlobalStars=" + folder + "galaxy.tga\n\n[Systems]\n";
    // Where the star map points when the player is there, in parts of the picture.
    std::string places = "\n[Places]\n";
    const auto addPlace = [&](const std::string& name, float x, float y) {
        places += name + "X=" + std::to_string(x) + "\n" + name + "Y=" + std::to_string(y) + "\n";
    };
    unsigned seed = 20;
    // The first name gets seed 21. A new system moves the seeds of those sorted after it, and so
    // changes their stars.
    for (const auto& [name, system] : systems) {
        write(folder + name + ".tga", PaintSystem(system, letters, ++seed));
        ini += name + "=" + folder + name + ".tga\n";
        addPlace(name, system.x, system.y);
        for (const Body& body : system.bodies) {
            const auto [x, y] = FindBody(body);
            // FindBody gives pixels, the file takes parts of the picture: 325 and 97.5 become 0.5
            // and 0.3.
            addPlace(name + "." + body.name, x / width, y / height);
        }
    }
    // The places are gathered apart because the loop adds to both sections in turn, and each must
    // stay whole.
    WriteBytes(game / "map.ini", ini + places);

    Canvas plain(8, 8), gate(32, 32), ship(32, 32), station(32, 32);
    plain.Fill(BoxRegion(-1, -1, 9, 9), Colour{1, 1, 1});
    gate.Fill(Edge(CircleRegion(16, 16, 11), 4), Cyan);
    // The third point, at y 22, notches the tail, which makes the mark an arrow with its tip at y
    // 3.
    ship.Fill(PolygonRegion({{16, 3}, {25, 28}, {16, 22}, {7, 28}}), Amber);
    station.Fill(BoxRegion(8, 8, 24, 24, 5), Colour{0.5f, 1, 0.6f});
    write(folder + "metric.tga", plain);
    write(folder + "Objects/Gate.tga", gate);
    write(folder + "Objects/Ship.tga", ship);
    write(folder + "Objects/Station.tga", station);
}
