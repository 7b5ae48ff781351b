#include "planets/global_texture.h"

#include "engine/core/ini_cache.h"
#include "engine/render/texture_loading.h"
#include "planets/globe.h"
#include "planets/planet_painter.h"
#include "platform/files.h"
#include "platform/log.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <map>
#include <mutex>

GlobalTextureSettings GlobalTextureSettings::Read(const std::string& file) {
    GlobalTextureSettings settings;
    IniGetInt(settings.mode, file, "SETTINGS", "GlobalTextureCreationMode");
    IniGetInt(settings.size, file, "SETTINGS", "GlobalTextureSize");
    constexpr int least = 64, most = 4096;
    settings.size =
        static_cast<int>(std::bit_floor(static_cast<unsigned>(std::clamp(settings.size, least, most))));
    return settings;
}

static std::string GetGlobalTexturePath(const std::string& folder) {
    const std::string path = ReadPlanetText(folder, "GlobalTex");
    return path.empty() ? folder + "GlobalTex.tga" : path;
}

std::string FindGlobalTexture(const std::string& folder) {
    const std::string path = GetGlobalTexturePath(folder);
    return FileExists(path) ? path : "";
}

namespace {

TextureImage MakeGlobeImage(int size, const std::vector<std::uint32_t>& pixels) {
    TextureImage image;
    image.width = image.height = static_cast<std::uint32_t>(size);
    image.mipCount = 1;
    image.code = ImageWork;
    image.pixels.resize(pixels.size() * sizeof(std::uint32_t));
    std::memcpy(image.pixels.data(), pixels.data(), image.pixels.size());
    return image;
}

// What can't be written, by the file that it would be.
struct {
    std::mutex mutex;
    std::map<std::string, TextureImage> pictures;
} unwritten;

TextureImage FindUnwritten(const std::string& path) {
    const std::lock_guard guard(unwritten.mutex);
    const auto found = unwritten.pictures.find(path);
    return found == unwritten.pictures.end() ? TextureImage() : found->second;
}

} // namespace

TextureImage LoadGlobalImage(const std::string& folder) {
    const std::string path = GetGlobalTexturePath(folder);
    TextureImage picture;
    if (!FileExists(path))
        picture = FindUnwritten(path);
    else
        picture.LoadFile(path.c_str());
    if (picture.pixels.empty() || !picture.Convert(ImageWork) || !picture.ConvertFlipped(GlobalTextureFlip))
        picture.Clear();
    return picture;
}

void PrepareGlobalTexture(const GlobalTextureSettings& settings, const std::string& folder,
                          const GroundMap& map, double radius) {
    const std::string path = GetGlobalTexturePath(folder);
    const auto isWanted = [&] {
        TextureImage image;
        switch (settings.mode) {
        case GlobalTextureSettings::PaintAlways:
            return true;
        case GlobalTextureSettings::PaintOtherSizes:
            return !image.LoadFile(path.c_str()) || image.width != static_cast<unsigned>(settings.size);
        default:
            return !FileExists(path) && FindUnwritten(path).pixels.empty();
        }
    };
    if (!isWanted())
        return;
    std::vector<std::uint32_t> pixels = PlanetPainter(folder, map, radius).PaintGlobe(settings.size);
    for (auto south = pixels.begin(), north = pixels.end(); north - south > settings.size;
         south += settings.size) {
        north -= settings.size;
        std::swap_ranges(south, south + settings.size, north);
    }
    if (WriteTga(path, settings.size, settings.size, pixels))
        return;
    if (FileExists(path))
        return Log("'%s' can't be written: the planet keeps the picture that it has", path.c_str());
    Log("'%s' can't be written: it is painted whenever the game is started", path.c_str());
    const std::lock_guard guard(unwritten.mutex);
    unwritten.pictures[path] = MakeGlobeImage(settings.size, pixels);
}

// One without heights says nothing about that.
static bool ShowsOtherLand(const TextureImage& picture, const GroundMap& map) {
    if (picture.pixels.empty())
        return false;
    constexpr std::uint32_t side = 48;
    std::uint32_t land = 0, others = 0;
    for (std::uint32_t y = 0; y < side; ++y)
        for (std::uint32_t x = 0; x < side; ++x) {
            const std::uint32_t column = (2 * x + 1) * picture.width / (2 * side),
                                row = (2 * y + 1) * picture.height / (2 * side);
            const bool isLand = picture.pixels[(row * picture.width + column) * 4 + 3] > 127;
            land += isLand;
            others += isLand != (map.HeightAt({(x + 0.5) / side, (y + 0.5) / side, 0}) > 0);
        }
    return land > 0 && land < side * side && others > side * side / 4;
}

TextureHolder LoadGlobalTexture(const std::string& folder, const GroundMap& map, double radius) {
    if (TextureHolder picture = LoadPlanetTexture(folder, "GlobalTex");
        picture && !ShowsOtherLand(LoadGlobalImage(folder), map))
        return picture;
    constexpr int size = 256;
    TextureImage image = MakeGlobeImage(size, PlanetPainter(folder, map, radius).PaintGlobe(size));
    return TextureHolder(CreateTextureFromImage(image, 0, ImageARGB32, 0));
}

bool WriteTga(const std::string& path, int width, int height, std::span<const std::uint32_t> pixels) {
    std::string file(18, '\0');
    const auto put = [&](std::size_t place, int value) { file[place] = static_cast<char>(value); };
    put(2, 2); // colours, not packed
    put(12, width & 255);
    put(13, width >> 8);
    put(14, height & 255);
    put(15, height >> 8);
    put(16, 32); // bits a pixel
    file.append(reinterpret_cast<const char*>(pixels.data()), pixels.size_bytes());
    return WriteWholeFile(path, file);
}
