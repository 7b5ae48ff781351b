#pragma once

#include "engine/render/texture_holder.h"
#include "engine/render/texture_image.h"

#include <cstdint>
#include <span>
#include <string>

class GroundMap;

// How the picture of a whole planet comes to be, as the settings say it.
struct GlobalTextureSettings {
    enum Mode { Load = 0, PaintOtherSizes = 1, PaintAlways = 2 };
    int mode = Load;
    int size = 1024; // pixels along a side

    // [SETTINGS] GlobalTextureCreationMode and GlobalTextureSize
    static GlobalTextureSettings Read(const std::string& file);
};

// The file that the planet's settings name as "GlobalTex", or that of this name in the planet's folder. Also
// where it was painted and can't be written. Empty while there is none. The south comes first, the sea is
// that of the map where the picture has no alpha, and the land's colours go on under the water: coasts are
// finer than it is, and would have the sea's.
TextureImage LoadGlobalImage(const std::string& folder, const GroundMap& map);

// Paints that picture, half the globe with the north at its lower edge, from the layers of its ground, and
// writes it over the file, when the settings want it or there is no such file. A planet that loads it
// finds it ready. The radius in kilometres.
void PrepareGlobalTexture(const GlobalTextureSettings& settings, const std::string& folder,
                          const GroundMap& map, double radius);

// What is there then. Where nothing can be read, or it shows other land than ships touch, because the map of
// that is damaged, say, it is painted small, also for LoadGlobalImage, and no file is written. Never null.
TextureHolder LoadGlobalTexture(const std::string& folder, const GroundMap& map, double radius);

// Four bytes a pixel: blue, green, red, alpha. The first row is the lowest.
bool WriteTga(const std::string& path, int width, int height, std::span<const std::uint32_t> pixels);
