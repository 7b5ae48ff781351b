/*
 * Loads, repairs, paints and writes the picture of a whole planet. A picture that is read gets its
 * rows turned, a sea in its alpha if it has none, and land colours spread under the water; then it
 * is compared with the ground's map. PrepareGlobalTexture paints the file when the settings ask
 * for it, and LoadGlobalTexture paints a small substitute when the result is missing or shows
 * other land. What is painted but not written is kept in memory behind a mutex, already made
 * ready, and LoadGlobalImage falls back on it.
 */
#include "planets/global_texture.h"

#include "engine/core/ini_cache.h"
#include "engine/render/texture_loading.h"
#include "planets/globe.h"
#include "planets/planet_painter.h"
#include "platform/files.h"
#include "platform/log.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>
#include <functional>
#include <map>
#include <mutex>

GlobalTextureSettings GlobalTextureSettings::Read(const std::string& file) {
    GlobalTextureSettings settings;
    IniGetInt(settings.mode, file, "SETTINGS", "GlobalTextureCreationMode");
    IniGetInt(settings.size, file, "SETTINGS", "GlobalTextureSize");
    constexpr int least = 64, most = 4096;
    // Clamped before the cast, so the unsigned value can't come from a negative one, and then
    // rounded down to a power of two: 1000 becomes 512. PrepareGlobalTexture compares widths with
    // this rounded size, so a file painted from it isn't taken for one of another size.
    settings.size =
        static_cast<int>(std::bit_floor(static_cast<unsigned>(std::clamp(settings.size, least, most))));
    return settings;
}

static std::string GetGlobalTexturePath(const std::string& folder) {
    const std::string path = ReadPlanetPicture(folder, "GlobalTex");
    return path.empty() ? folder + "GlobalTex.tga" : path;
}

namespace {

constexpr std::uint32_t NorthFirst =
    2; // its rows, unlike those of other maps: see TextureImage::ConvertFlipped

TextureImage MakeGlobeImage(int size, const std::vector<std::uint32_t>& pixels) {
    TextureImage image;
    image.width = image.height = static_cast<std::uint32_t>(size);
    image.mipCount = 1;
    image.code = ImageWork;
    image.pixels.resize(pixels.size() * sizeof(std::uint32_t));
    std::memcpy(image.pixels.data(), pixels.data(), image.pixels.size());
    return image;
}

// What can't be written, or stands for a file that nobody can use, by that file and the land that it shows:
// planets may share a folder.
struct Unwritten {
    using Key = std::pair<std::string, std::vector<double>>;
    // The land is known by its heights at the middles of 8 x 8 cells: i = 9 looks at 1.5 / 8 =
    // 0.1875 both ways. Keys are compared exactly, which works because the same map gives the same
    // heights again.
    static Key MakeKey(const std::string& path, const GroundMap& map) {
        constexpr int side = 8;
        std::vector<double> heights;
        for (int i = 0; i < side * side; ++i)
            heights.push_back(map.HeightAt({(i % side + 0.5) / side, (i / side + 0.5) / side, 0}));
        return {path, std::move(heights)};
    }

    std::mutex mutex;
    std::map<Key, TextureImage> pictures;
} unwritten;

TextureImage FindUnwritten(const std::string& path, const GroundMap& map) {
    const Unwritten::Key key = Unwritten::MakeKey(path, map);
    // The key is made before the lock is taken, so others don't wait for the map's samples. A copy
    // is returned, which stays valid when the entry is replaced.
    const std::lock_guard guard(unwritten.mutex);
    const auto found = unwritten.pictures.find(key);
    return found == unwritten.pictures.end() ? TextureImage() : found->second;
}

bool IsLand(std::uint8_t alpha) { return alpha > 127; }

bool HasAlpha(const TextureImage& picture) {
    for (std::size_t i = 3; i < picture.pixels.size(); i += 4)
        if (picture.pixels[i] != 255)
            return true;
    return false;
}

// As the ground's map has it, without the bumps that the globe's shader adds.
void MarkSea(TextureImage& picture, const GroundMap& map) {
    constexpr int side = 256;
    constexpr double highest = 10000; // metres, of a coast that goes on inland
    // The map is asked only 256 x 256 times, whatever the size of the picture, and the pixels
    // between are sampled from that.
    GroundMap::Picture coasts{side, {}};
    for (int y = 0; y < side; ++y)
        for (int x = 0; x < side; ++x)
            coasts.values.push_back(static_cast<float>(
                map.LandAt({(x + 0.5) / side, (y + 0.5) / side, 0}, map.GetHalfRound()).coast));
    std::size_t next = 3;
    for (std::uint32_t y = 0; y < picture.height; ++y)
        for (std::uint32_t x = 0; x < picture.width; ++x, next += 4) {
            const double v = std::clamp((y + 0.5) / picture.height, 0.5 / side, 1 - 0.5 / side),
                         coast = coasts.Sample((x + 0.5) / picture.width, v);
            // A coast value of 0 gives 128, which IsLand just counts as land. From 5000 m inland
            // it is 255, and as far out at sea 0, so the shore is a slope and not a step.
            picture.pixels[next] =
                static_cast<std::uint8_t>(std::clamp(0.5 + coast / highest, 0.0, 1.0) * 255 + 0.5);
        }
}

template <class Visit>
void VisitBeside(std::size_t place, std::size_t width, std::size_t count, const Visit& visit) {
    // Only columns wrap: with a width of 8, place 0 has place 7 to its left. The first and last
    // rows have no neighbour beyond them.
    const std::size_t x = place % width;
    visit(x > 0 ? place - 1 : place + width - 1); // it goes on round the globe
    visit(x + 1 < width ? place + 1 : place + 1 - width);
    if (place >= width)
        visit(place - width);
    if (place + width < count)
        visit(place + width);
}

// What lies round the places that are marked, ring by ring. Each ring is marked when it was visited.
template <class Visit>
void GrowRings(std::vector<std::uint8_t>& marks, std::size_t width, int count, const Visit& visit) {
    // Callers pass 0 and 1 and get only those back. Next is for places that wait in the coming
    // ring; it also keeps a place from being queued twice.
    enum : std::uint8_t { Free, Marked, Next };
    std::vector<std::size_t> ring, next;
    const auto take = [&](std::size_t place) {
        if (marks[place] == Free) {
            marks[place] = Next;
            next.push_back(place);
        }
    };
    // Each place is compared with the one to its left and the one above, which covers every pair
    // of neighbours once. In the top row the place is compared with itself, which finds nothing.
    for (std::size_t i = 0, x = 0; i < marks.size(); ++i, x = x + 1 < width ? x + 1 : 0)
        for (const std::size_t other : {x > 0 ? i - 1 : i + width - 1, i >= width ? i - width : i})
            if (marks[i] != marks[other] && (marks[i] == Marked || marks[other] == Marked))
                take(marks[i] == Marked ? other : i);
    for (; count > 0 && !next.empty(); --count) {
        ring.swap(next);
        next.clear();
        // The whole ring is visited before it is marked, so a visitor sees only earlier rings as
        // marked and its result doesn't depend on the order within the ring.
        std::ranges::for_each(ring, visit);
        for (const std::size_t place : ring)
            marks[place] = Marked;
        for (const std::size_t place : ring)
            VisitBeside(place, width, marks.size(), take);
    }
    // These were queued, but the count ran out before their turn.
    for (const std::size_t place : next)
        marks[place] = Free;
}

// Which pixels are sea. A picture that doesn't know it may show water on land, too: there a pixel is sea when
// its colour lies no more often inland than at sea, and isn't that of ice.
std::vector<std::uint8_t> FindSea(const TextureImage& picture, bool knowsSea) {
    constexpr int coast = 4, ice = 176; // pixels; the least of a colour
    const auto pixelAt = [&](std::size_t i) { return &picture.pixels[4 * i]; };
    std::vector<std::uint8_t> sea(picture.pixels.size() / 4);
    for (std::size_t i = 0; i < sea.size(); ++i)
        sea[i] = !IsLand(pixelAt(i)[3]);
    if (knowsSea)
        return sea;
    // Sea and a belt of 4 pixels round it. The belt is left out of the count below, as its colours
    // may belong to either side.
    std::vector<std::uint8_t> outside = sea;
    GrowRings(outside, picture.width, coast, [](std::size_t) {});
    // By four bits of each channel, with room for neighbours on all sides.
    constexpr std::size_t steps[] = {1, 18, 18 * 18};
    const auto find = [&](std::size_t i) {
        const std::uint8_t* const pixel = pixelAt(i);
        return (pixel[0] / 16 + 1) * steps[0] + (pixel[1] / 16 + 1) * steps[1] +
               (pixel[2] / 16 + 1) * steps[2];
    };
    std::vector<int> wet(18 * steps[2]);
    // A pixel of sea adds 1, one farther inland takes 1 away, and one in the belt adds 0.
    for (std::size_t i = 0; i < sea.size(); ++i)
        wet[find(i)] += sea[i] - !outside[i];
    for (const std::size_t step : steps) { // colours differ by noise
        // Sums are taken from a copy, or each bin would pass on what it has just received. After
        // the three passes a bin holds the total of the 3 x 3 x 3 bins around it.
        const std::vector<int> alone = wet;
        for (std::size_t i = step; i + step < wet.size(); ++i)
            wet[i] += alone[i - step] + alone[i + step];
    }
    // Pixels that the map calls sea stay so whatever their colour; this can only add more. A pixel
    // counts as ice when its darkest colour is at least 176.
    for (std::size_t i = 0; i < sea.size(); ++i)
        sea[i] |= wet[find(i)] >= 0 && *std::min_element(pixelAt(i), pixelAt(i) + 3) < ice;
    return sea;
}

// Under the water, and on the shore, which has some of the sea's colour, too.
void SpreadLand(TextureImage& picture, bool knowsSea) {
    constexpr int shore = 1, farthest = 16, unknown = 64; // pixels
    std::vector<std::uint8_t> marks = FindSea(picture, knowsSea);
    GrowRings(marks, picture.width, shore, [](std::size_t) {});
    // From here on the marks mean land whose colour can be relied on, and the rings grow from it
    // out over the water.
    std::ranges::transform(marks, marks.begin(), std::logical_not());
    // The shore's ring is counted in, so colours reach 17 pixels from such land, or 65 where the
    // sea had to be worked out.
    GrowRings(marks, picture.width, shore + (knowsSea ? farthest : unknown), [&](std::size_t place) {
        unsigned sum[3]{}, count = 0;
        VisitBeside(place, picture.width, marks.size(), [&](std::size_t other) {
            if (marks[other] != 1)
                return;
            ++count;
            for (std::size_t colour = 0; colour < 3; ++colour)
                sum[colour] += picture.pixels[4 * other + colour];
        });
        // The count can't be 0: a place is in a ring only because a neighbour is marked. Alpha is
        // left alone, so the sea stays sea.
        for (std::size_t colour = 0; colour < 3; ++colour)
            picture.pixels[4 * place + colour] = static_cast<std::uint8_t>(sum[colour] / count);
    });
}

// Each game asks for the same picture again, and more than once.
void SpreadKnownLand(TextureImage& picture) {
    static std::mutex mutex;
    static TextureImage before, after;
    const std::lock_guard guard(mutex);
    // One picture is remembered, as it was before and after. SpreadLand changes its argument, so
    // the copy to compare with is taken first.
    if (picture.width != before.width || picture.pixels != before.pixels) {
        TextureImage read = picture;
        SpreadLand(picture, true);
        after = picture;
        before = std::move(read);
    }
    picture.pixels = after.pixels;
}

// With the south first, the map's sea, and land under that.
void MakeReady(TextureImage& picture, const GroundMap& map) {
    picture.ConvertFlipped(NorthFirst);
    // Asked before MarkSea, which writes an alpha of its own and would make each picture seem to
    // know its sea.
    const bool knowsSea = HasAlpha(picture);
    if (!knowsSea)
        MarkSea(picture, map);
    knowsSea ? SpreadKnownLand(picture) : SpreadLand(picture, false);
}

void KeepUnwritten(const std::string& path, TextureImage picture, const GroundMap& map) {
    MakeReady(picture, map);
    Unwritten::Key key = Unwritten::MakeKey(path, map);
    const std::lock_guard guard(unwritten.mutex);
    unwritten.pictures[std::move(key)] = std::move(picture);
}

// One without a sea says nothing about that.
bool ShowsOtherLand(const TextureImage& picture, const GroundMap& map) {
    constexpr std::uint32_t side = 48;
    std::uint32_t land = 0, others = 0;
    for (std::uint32_t y = 0; y < side; ++y)
        for (std::uint32_t x = 0; x < side; ++x) {
            // The middle of each of 48 cells: with a width of 1024 the first column is 1024 / 96 =
            // 10. The picture must not be empty.
            const std::uint32_t column = (2 * x + 1) * picture.width / (2 * side),
                                row = (2 * y + 1) * picture.height / (2 * side);
            const bool isLand = IsLand(picture.pixels[(row * picture.width + column) * 4 + 3]);
            land += isLand;
            others += isLand != (map.HeightAt({(x + 0.5) / side, (y + 0.5) / side, 0}) > 0);
        }
    // More than 576 of the 2304 places have to differ. A picture that is all land or all sea is
    // never refused.
    return land > 0 && land < side * side && others > side * side / 4;
}

} // namespace

TextureImage LoadGlobalImage(const std::string& folder, const GroundMap& map) {
    const std::string path = GetGlobalTexturePath(folder);
    TextureImage picture;
    if (FileExists(path) && LoadPixels(path.c_str(), picture))
        MakeReady(picture, map);
    // A picture with the wrong land is still returned when nothing was painted in its place, so
    // callers who mind have to ask ShowsOtherLand themselves.
    if (!picture.pixels.empty() && !ShowsOtherLand(picture, map))
        return picture;
    TextureImage painted = FindUnwritten(path, map);
    return painted.pixels.empty() ? picture : painted;
}

// As its file has it.
static std::vector<std::uint32_t> PaintGlobe(const std::string& folder, const GroundMap& map, double radius,
                                             int size) {
    std::vector<std::uint32_t> pixels = PlanetPainter(folder, map, radius).PaintGlobe(size);
    // Rows change places from both ends towards the middle: of four, 0 with 3 and then 1 with 2.
    for (auto south = pixels.begin(), north = pixels.end(); north - south > size; south += size) {
        north -= size;
        std::swap_ranges(south, south + size, north);
    }
    return pixels;
}

void PrepareGlobalTexture(const GlobalTextureSettings& settings, const std::string& folder,
                          const GroundMap& map, double radius) {
    const std::string path = GetGlobalTexturePath(folder);
    const bool isTga = GetImageFileType(path.c_str()) == ImageFileTGA; // as what is written
    const bool isSmall = // the one for those who are far away, which has a size of its own
        ReadPlanetText(folder, "GlobalTex").empty() && !ReadPlanetText(folder, "SmallGlobalTex").empty();
    const auto isWanted = [&] {
        // A file of another kind is never painted over, whatever the mode, since only TGA is
        // written here.
        if (!isTga && FileExists(path))
            return false;
        TextureImage image;
        switch (settings.mode) {
        case GlobalTextureSettings::PaintAlways:
            return true;
        case GlobalTextureSettings::PaintOtherSizes:
            return !LoadPixels(path.c_str(), image) ||
                   (!isSmall && image.width != static_cast<unsigned>(settings.size));
        default:
            return !FileExists(path) && FindUnwritten(path, map).pixels.empty();
        }
    };
    if (!isWanted())
        return;
    const std::vector<std::uint32_t> pixels = PaintGlobe(folder, map, radius, settings.size);
    if (isTga && WriteTga(path, settings.size, settings.size, pixels))
        return;
    if (FileExists(path))
        return Log("'%s' can't be written: the planet keeps the picture that it has", path.c_str());
    Log("'%s' can't be written: it is painted whenever the game is started", path.c_str());
    KeepUnwritten(path, MakeGlobeImage(settings.size, pixels), map);
}

TextureHolder LoadGlobalTexture(const std::string& folder, const GroundMap& map, double radius) {
    TextureImage image = LoadGlobalImage(folder, map);
    // The picture is kept under the same path and land, so the second load refuses the file again
    // and then finds the painted one.
    if (image.pixels.empty() || ShowsOtherLand(image, map)) {
        constexpr int size = 256;
        KeepUnwritten(GetGlobalTexturePath(folder),
                      MakeGlobeImage(size, PaintGlobe(folder, map, radius, size)), map);
        image = LoadGlobalImage(folder, map);
    }
    return TextureHolder(CreateTextureFromImage(image, 0, ImageARGB32, 0));
}

bool WriteTga(const std::string& path, int width, int height, std::span<const std::uint32_t> pixels) {
    std::string file(18, '\0');
    const auto put = [&](std::size_t place, int value) { file[place] = static_cast<char>(value); };
    // The other bytes stay 0, which also says that the lowest row comes first. Sizes take two
    // bytes, the lower one first: 1024 is 0 and 4.
    put(2, 2); // colours, not packed
    put(12, width & 255);
    put(13, width >> 8);
    put(14, height & 255);
    put(15, height >> 8);
    put(16, 32); // bits a pixel
    file.append(reinterpret_cast<const char*>(pixels.data()), pixels.size_bytes());
    return WriteWholeFile(path, file);
}
