/*
 * Keeps painted squares in memory, the latest last, and drops the oldest when they take too much.
 * DescribePainted makes a text from whatever a planet is painted from; used as the planet's name
 * for KeepPaintedSquare and FindPaintedSquare, it keeps squares of changed files from being found.
 * The list has no lock.
 */
#include "planets/painted_squares.h"

#include "platform/files.h"

#include <algorithm>
#include <deque>
#include <functional>
#include <string_view>

namespace {

constexpr std::size_t MostBytes = 32 << 20; // of all together: two games' beginnings

struct Painted {
    std::string planet;
    PlanetPainter::Square square;
    std::vector<std::uint32_t> pixels;
};

std::deque<Painted>& AllPainted() { // the latest last
    static std::deque<Painted> all;
    return all;
}

std::string Describe(const FoundFile& file) {
    return file.name + ' ' + std::to_string(file.size) + ' ' + std::to_string(file.lastWrite) + '\n';
}

} // namespace

std::string DescribePainted(const std::string& folder, const GroundMap& map, double radius) {
    std::string text = folder + ' ' + std::to_string(radius) + '\n';
    for (const FoundFile& file : FindFiles(folder + "*.*"))
        text += Describe(file);
    const std::string settings = folder + "planet.ini"; // names files of other folders, too
    // Values that name a file count with its size and time. In a line without "=", find gives
    // npos, and adding 1 wraps to 0, so the whole line is tried.
    for (const std::string& section : ReadProfileSectionNames(settings))
        for (const std::string& line : ReadProfileSection(settings, section))
            if (const auto file = FileFacts(std::string_view(line).substr(line.find('=') + 1)))
                text += Describe(*file);
    // A planet without a map gets its land from a number.
    const std::vector<float>& land = map.GetLand().values;
    // The heights are hashed as raw bytes, so the slightest change of a value changes them.
    const std::string_view bytes(reinterpret_cast<const char*>(land.data()), land.size() * sizeof(float));
    return text + std::to_string(std::hash<std::string_view>()(bytes));
}

const std::vector<std::uint32_t>* FindPaintedSquare(const std::string& planet,
                                                    const PlanetPainter::Square& square) {
    for (const Painted& one : AllPainted())
        if (one.square == square && one.planet == planet)
            return &one.pixels;
    return nullptr;
}

// The pixels are copied. A square kept twice is there twice, and the older one is found first.
void KeepPaintedSquare(const std::string& planet, const PlanetPainter::Square& square,
                       const std::vector<std::uint32_t>& pixels) {
    std::deque<Painted>& all = AllPainted();
    all.push_back({planet, square, pixels});
    std::size_t bytes = 0;
    for (const Painted& one : all)
        bytes += one.pixels.size() * sizeof(std::uint32_t);
    // Eight squares of 1024 by 1024 fill the limit exactly, and a ninth drops the first. A square
    // larger than the limit is itself dropped, which leaves the list empty.
    for (; bytes > MostBytes; all.pop_front())
        bytes -= all.front().pixels.size() * sizeof(std::uint32_t);
}
