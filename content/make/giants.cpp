#include "content/make/globe_maps.h"
#include "content/make/noise.h"
#include "content/make/steps.h"

// What is seen of Magnus and its ring from near by.

namespace {

// Along the ring, which is the picture's width, they hardly change. The middle changes nothing.
Picture Grooves() {
    constexpr int size = 256;
    Picture picture(size);
    Heights fine = Clouds(size, 20, 81);
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x) {
            const int along = std::min(y, size - y) / 6; // there and back
            const float value = std::clamp(0.5f + (fine.At(x, along) - 0.5f) * 2.2f, 0.0f, 1.0f);
            picture.At(y, x) = {0.5f + 0.3f * (value - 0.5f), 0.5f + 0.28f * (value - 0.5f),
                                0.5f + 0.24f * (value - 0.5f), value};
        }
    return picture;
}

// Rocks that hold together for a while, drawn out by those that overtake them.
Picture Clumps() {
    constexpr int size = 256;
    Picture picture(size);
    Heights coarse = Clouds(size, 16, 82), fine = Clouds(size, 64, 83);
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x) {
            const float value = std::clamp(
                0.5f + (coarse.At(x + y, y) - 0.5f) * 1.6f + (fine.At(x, y) - 0.5f) * 0.9f, 0.0f, 1.0f);
            const float light = 0.5f + 0.35f * (value - 0.5f);
            picture.At(y, x) = {light, light, light, value};
        }
    return picture;
}

// A storm round the pole, seen from above.
Picture Storm() {
    constexpr int size = 256;
    Picture picture(size);
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x) {
            const float u = (static_cast<float>(x) + 0.5f) / size * 2 - 1,
                        v = (static_cast<float>(y) + 0.5f) / size * 2 - 1, distance = std::hypot(u, v);
            const float turn = 2.4f * std::log(distance + 0.06f), c = std::cos(turn), s = std::sin(turn);
            const N5mVector at{(u * c - v * s) * 3, (u * s + v * c) * 3, 1};
            const float rough = Roughness(at, 6), bands = Noise({distance * 9 + 0.5f * rough, 2.5f, 0.5f}),
                        eye = std::exp(-std::pow(distance * 9, 2.0f));
            const Colour grey{0.60f, 0.575f, 0.555f}, blue{0.36f, 0.40f, 0.47f}, cream{0.78f, 0.70f, 0.58f};
            Colour colour = Mix(grey, blue, Ramp(0.75f, 0.15f, distance) * 0.8f);
            colour = Mix(colour, cream, std::clamp(0.25f + 0.5f * bands + 0.25f * rough, 0.0f, 0.8f));
            picture.At(x, y) = WithAlpha(colour * ((1 - 0.6f * eye) * (0.95f + 0.12f * rough)), 1);
        }
    return picture;
}

} // namespace

void MakeGiants(const Path& game) {
    const Path magnus = game / "Universe" / "Alba" / "Magnus";
    WriteBytes(magnus / "grooves.tga", TgaFile(Grooves()));
    WriteBytes(magnus / "clumps.tga", TgaFile(Clumps()));
    WriteBytes(magnus / "pole.tga", TgaFile(Storm()));
}
