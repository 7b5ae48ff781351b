/*
 * Makes two kinds of pole textures: a single picture that fades out towards a circle, and a sheet
 * with the north pole in its left half and the south pole in its right. Alpha says how much of the
 * pole is to be seen. A picture that can't be had becomes transparent pixels, so either way an
 * image goes on to the texture's making.
 */
#include "engine/render/texture_loading.h"
#include "planets/globe.h"
#include "planets/surface_picture.h"

#include <algorithm>
#include <cmath>

// Nothing is left of it where its 60 degrees end.
TextureHolder LoadPoleTexture(const std::string& folder) {
    const std::string path = ReadPlanetPicture(folder, "PoleTex");
    TextureImage image;
    if (path.empty() || !LoadPixels(path.c_str(), image)) {
        // One transparent pixel takes the picture's place, so the loop below needs no case of its
        // own.
        image.Clear();
        image.width = image.height = image.mipCount = 1;
        image.code = ImageWork;
        image.pixels.assign(4, 0);
    }
    std::uint8_t* pixel = image.pixels.data();
    for (std::uint32_t y = 0; y < image.height; ++y)
        for (std::uint32_t x = 0; x < image.width; ++x, pixel += 4) {
            // Measured from pixel centres: 0 in the middle, 1 where the circle touches the sides,
            // more in the corners. Alpha is whole up to 0.77, half at 0.87 and gone from 0.97 on.
            const double distance =
                std::hypot((x + 0.5) / image.width * 2 - 1, (y + 0.5) / image.height * 2 - 1);
            pixel[3] = static_cast<std::uint8_t>(pixel[3] * std::clamp((0.97 - distance) * 5, 0.0, 1.0));
        }
    return TextureHolder(CreateTextureFromImage(image, 0, ImageARGB32, 0));
}

TextureHolder LoadPoleTextures(const std::string& folder) {
    constexpr std::uint32_t size = 256;
    const SurfacePicture north(ReadPlanetPicture(folder, "PoleTex0")),
        south(ReadPlanetPicture(folder, "PoleTex1"));
    TextureImage image;
    image.width = 2 * size;
    image.height = size;
    image.mipCount = 1;
    image.code = ImageWork;
    for (std::uint32_t y = 0; y < size; ++y)
        for (std::uint32_t x = 0; x < 2 * size; ++x) {
            const SurfacePicture& pole = x < size ? north : south;
            const N5mVector colour =
                pole ? pole.Sample((x % size) / double(size), y / double(size), 1.0 / size) : N5mVector();
            // Bytes lie as blue, green, red, alpha. Adding a half rounds: 0.5 becomes 128.
            for (const float part : {colour.z, colour.y, colour.x, pole ? 1.0f : 0.0f})
                image.pixels.push_back(static_cast<std::uint8_t>(part * 255 + 0.5f));
        }
    return TextureHolder(CreateTextureFromImage(image, 0, ImageARGB32, 0));
}
