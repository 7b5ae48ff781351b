/*
 * Paints the textures of two planets and a star, pixel by pixel, from noise over places on a globe
 * or a plane. MakePlanets calls one maker for each body, and each writes into its own folder.
 * TernaAt gives height and colour together, so the globe, its poles and the map of heights agree
 * with one another. Scattered computes the light of the air for both planets, once in front of the
 * ground and once beside it. Values may leave 0 to 1 on the way, since TgaFile clamps them.
 */
#include "content/make/globe_maps.h"
#include "content/make/noise.h"
#include "content/make/steps.h"

// The bodies of the systems that have air or light.

namespace {

// ---- Air. Across: how steep the look is, from the horizon down; upwards the height of the sun, from -1
// to 1.

struct Air {
    Colour depth; // of the whole air straight up, for each colour
    Colour light; // what it throws back
    // What the light turns to when the sun is low and the way through the air is long.
    Colour dusk;
};

// Gives the light the air adds, and in the alpha how much it hides, measured by green.
// AirBesideGround keeps that alpha; AirOverGround turns it round.
Colour Scattered(const Air& air, float thickness, float sun) {
    // How much is thrown back on the way: 0 without air, towards 1 for thick air. With Terna's
    // depths and thickness 1 this is 0.05 for red and 0.21 for blue, hence the blue sky.
    const auto part = [&](float depth) { return 1 - std::exp(-depth * thickness); };
    // A low sun colours only what it shines through for long: above it stays blue.
    const float day = Ramp(-0.2f, 0.14f, sun), low = 1 - Ramp(-0.05f, 0.3f, sun);
    // Between them it is pink: blue and orange alone would make brown.
    const float red = low * std::min(part(air.depth.g) * 1.4f, 1.0f);
    const Colour pink = Mix(air.light, {1, 0.66f, 0.66f}, 0.9f);
    // Goes in two stages, from the air's own colour to pink at 0.7 and from there to dusk at 1:
    // 0.85 is halfway between pink and dusk.
    const Colour light =
        (red < 0.7f ? Mix(air.light, pink, red / 0.7f) : Mix(pink, air.dusk, (red - 0.7f) / 0.3f)) * day;
    // The light that is left when the sun has gone is blue.
    const float gone = Ramp(-0.3f, -0.02f, sun) * (1 - Ramp(0, 0.25f, sun)) * std::sqrt(part(air.depth.b));
    // The second term is what remains at twilight. Its weights favour blue, and it does not depend
    // on day, which is gone by then.
    return {light.r * part(air.depth.r) + 0.03f * gone * air.light.r,
            light.g * part(air.depth.g) + 0.07f * gone * air.light.g,
            light.b * part(air.depth.b) + 0.17f * gone * air.light.b, part(air.depth.g)};
}

// Its alpha is what the air lets through.
Picture AirOverGround(const Air& air) {
    Picture picture(64);
    for (int y = 0; y < 64; ++y)
        for (int x = 0; x < 64; ++x) {
            const float steep = static_cast<float>(x) / 63, sun = static_cast<float>(y) / 31.5f - 1;
            // The way through the air gets longer towards the horizon. The 0.045 keeps it finite:
            // about 22 at the horizon against 0.96 straight down. On Terna some 9 percent comes
            // through at the horizon, 90 percent straight down.
            const Colour light = Scattered(air, 1 / (steep + 0.045f), sun);
            picture.At(x, y) = WithAlpha(light, 1 - light.a);
        }
    return picture;
}

// Across: how much of the sky it hides.
Picture AirBesideGround(const Air& air) {
    Picture picture(64);
    for (int y = 0; y < 64; ++y)
        for (int x = 0; x < 64; ++x) {
            const float hidden = static_cast<float>(x) / 63, sun = static_cast<float>(y) / 31.5f - 1;
            // Undoes the formula in Scattered, so that the alpha comes out as the place across:
            // 0.5 gives a thickness of 6.3 on Terna, which hides half. The limit 0.004 avoids the
            // logarithm of 0. The depth for green must not be 0.
            const float thickness = -std::log(std::max(1 - hidden, 0.004f)) / air.depth.g;
            picture.At(x, y) = Scattered(air, thickness, sun);
        }
    return picture;
}

// ---- Terna, where people live

struct Land {
    float height; // 0.5 is the sea
    Colour colour;
    bool isGreen;
};

// Fixes the height first and then the colour from it, because rock, cold and snow depend on how
// far the land is above the sea. The result depends on the spot alone, so different maps can ask
// for the same place.
Land TernaAt(const Spot& spot) {
    const N5mVector bent =
        spot.place * 1.1f + N5mVector{Noise(spot.place * 1.9f), Noise(spot.place * 2.2f), 0} * 0.35f;
    const float rough = Roughness(bent + N5mVector{2.3f, 0.4f, 7.7f}, 8);
    // The landing site lies between a coast and mountains.
    const N5mVector site = spot.place - N5mVector{-0.92f, 0.42f, 0.34f};
    // Blends the usual land into a slope made for the site. At the site itself the weight is 1 and
    // the height 0.57 + 0.07 * rough, which rises with y. Noise makes the border uneven, and the 8
    // makes sure that the weight still fades with distance.
    float height =
        std::lerp(0.475f + 0.30f * rough, 0.570f + 0.07f * rough + 0.45f * site.y,
                  std::exp(-site.LengthSquared() * std::max(30 + 36 * Noise(spot.place * 7), 8.0f)));
    // Ice lies on the seas round the poles.
    const float pole = std::abs(spot.latitude);
    // Lifts the sea to 0.53, just above its level of 0.5, but leaves higher land as it is. The
    // next step, nearer to the pole, flattens that too.
    height = std::lerp(height, std::max(height, 0.53f), Ramp(0.96f, 0.98f, pole + 0.02f * rough));
    height = std::lerp(height, 0.53f, Ramp(0.985f, 0.996f, pole));
    // The edge of the ice is ragged.
    const float above = std::max(height - 0.5f, 0.0f),
                cold = std::abs(spot.latitude) + above * 1.5f + 0.08f * Roughness(spot.place * 6, 6);
    // The term taken away is a dry belt on both sides of the equator, strongest at latitude 0.42.
    // Latitude is the sine of the angle here, so that is about 25 degrees.
    const float wet = Roughness(spot.place * 1.6f + N5mVector{0, 5, 0}, 5) * 0.5f + 0.5f -
                      0.9f * std::exp(-std::pow((std::abs(spot.latitude) - 0.42f) * 5, 2.0f));
    const Colour forest{0.10f, 0.185f, 0.07f}, steppe{0.33f, 0.33f, 0.16f}, desert{0.56f, 0.42f, 0.25f},
        rock{0.34f, 0.29f, 0.25f}, tundra{0.27f, 0.27f, 0.21f}, ice{0.88f, 0.92f, 0.96f};
    // Later mixes cover earlier ones: wetness chooses among desert, steppe and forest, then height
    // brings rock, and cold lays tundra and ice over everything.
    Colour colour = Mix(desert, steppe, Ramp(-0.1f, 0.25f, wet));
    colour = Mix(colour, forest, Ramp(0.2f, 0.5f, wet));
    colour = Mix(colour, rock, Ramp(0.1f, 0.2f, above));
    colour = Mix(colour, tundra, Ramp(0.72f, 0.86f, cold));
    colour = Mix(colour, ice, Ramp(0.86f, 0.95f, cold + 0.05f * rough));
    // Asked before the snow is mixed in, because its blue would hide the green. Forest passes;
    // pure steppe does not, as its red equals its green.
    const bool isGreen = colour.g > std::max(colour.r, colour.b);
    // It is winter in the north, and where the land is high also farther south: GroundMap says where it
    // begins.
    const Colour snow{0.66f, 0.70f, 0.76f};
    // The latitude keeps its sign here, unlike for the ice, so the snow lies on one half of the
    // globe. It covers at most 40 percent of the colour.
    const float north = spot.latitude + 0.35f * above + 0.05f * Roughness(spot.place * 4, 4);
    return {height, Mix(colour, snow, 0.4f * Ramp(0.43f, 0.60f, north)), isGreen};
}

Colour TernaClouds(const Spot& spot) {
    // Belts of weather, torn by winds along the latitudes.
    const N5mVector bent =
        spot.place * 1.5f + N5mVector{Roughness(spot.place * 2, 3), 0.4f * Noise(spot.place * 3),
                                      Roughness(spot.place * 2 + N5mVector{7, 0, 0}, 3)} *
                                0.55f;
    // Ranges from 0.04 at the equator to -0.24 at latitude 0.29, and so on in turns towards the
    // poles: cloudy belts with clear ones between them.
    const float belt = 0.14f * std::cos(spot.latitude * 11) - 0.1f;
    const float cover = 0.40f + belt + 0.42f * Roughness(bent + N5mVector{0, 0, 9}, 8);
    return {1, 1, 1, cover};
}

// What the map is too coarse for: colours around the middle, and how the height changes.
void MakeGrain(const Path& folder) {
    constexpr int size = 512;
    Picture colours(size), bumps(size);
    Heights heights = Clouds(size, 5, 61), patches = Clouds(size, 9, 62);
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x) {
            // Clouds keep mostly near their middle. Stretching by 1.9 uses more of the range, and
            // the clamp cuts what goes beyond.
            const float height = std::clamp(0.5f + (heights.At(x, y) - 0.5f) * 1.9f, 0.0f, 1.0f),
                        patch = patches.At(x, y) - 0.5f;
            // Light patches are also a little warmer: with a height of 0.5 and a patch of 0.2 the
            // shade is 0.61, red 0.626 and blue 0.594.
            const float shade = 0.5f + 0.55f * patch + 0.30f * (height - 0.5f);
            colours.At(x, y) = {shade + 0.08f * patch, shade, shade - 0.08f * patch, 1};
            bumps.At(x, y) = {height, height, height, 1};
        }
    WriteBytes(folder / "grain.tga", TgaFile(colours));
    WriteBytes(folder / "bumps.tga", TgaFile(bumps));
}

// What one stands on: tufts and stones, as shades round the middle.
Picture Soil() {
    constexpr int size = 512;
    Picture picture(size);
    Heights patches = Clouds(size, 24, 65), tufts = Clouds(size, 90, 66), tint = Clouds(size, 30, 67);
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x) {
            // The tint has clouds of its own, so that warm and cold places do not follow light and
            // dark ones. Red gains what blue loses.
            const float shade = 0.5f + 0.55f * (patches.At(x, y) - 0.5f) + 0.75f * (tufts.At(x, y) - 0.5f),
                        warm = 0.18f * (tint.At(x, y) - 0.5f);
            picture.At(x, y) = {shade + warm, shade, shade - warm, 1};
        }
    return picture;
}

// Hot springs in a shallow basin: pools with coloured edges. The alpha says how much of it is seen.
void MakeSprings(const Path& folder) {
    constexpr int size = 512;
    struct Pool {
        float x, y, radius;
    };
    // In the coordinates u and v below, which go from -1 to 1 over the picture.
    constexpr Pool pools[] = {
        {0.05f, -0.08f, 0.30f}, {-0.45f, 0.30f, 0.13f}, {0.42f, 0.42f, 0.10f}, {-0.30f, -0.50f, 0.08f}};
    Picture picture(size), relief(size / 4);
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x) {
            const float u = (static_cast<float>(x) + 0.5f) / size * 2 - 1,
                        v = (static_cast<float>(y) + 0.5f) / size * 2 - 1;
            const N5mVector at{u * 5, v * 5, 4};
            const float rough = Roughness(at, 6), edge = std::hypot(u, v) + 0.22f * rough;
            float nearest = 9; // pool, in its radii
            for (const Pool& pool : pools)
                nearest = std::min(nearest, std::hypot(u - pool.x, v - pool.y) / pool.radius);
            // Makes the rings uneven. The factor falls to 0 in the middle of a pool, so its
            // deepest part stays smooth.
            nearest +=
                0.16f * std::min(nearest, 1.0f) * Roughness({std::atan2(v, u) * 6, nearest * 0.5f, 1}, 4);
            const Colour stops[] = {{0.02f, 0.12f, 0.30f}, {0.05f, 0.36f, 0.52f}, {0.16f, 0.50f, 0.34f},
                                    {0.62f, 0.58f, 0.14f}, {0.66f, 0.32f, 0.08f}, {0.42f, 0.20f, 0.10f},
                                    {0.56f, 0.52f, 0.46f}};
            constexpr float places[] = {0.35f, 0.72f, 0.88f, 1.0f, 1.14f, 1.42f, 1.95f};
            Colour colour = stops[0];
            // Each stop replaces the one before it between two places. At 1.0, the edge of a pool,
            // the first three mixes are complete and the rest have not begun, which leaves the
            // fourth colour. Both lists need seven entries in rising order.
            for (int i = 1; i < 7; ++i)
                colour = Mix(colour, stops[i], Ramp(places[i - 1], places[i], nearest));
            // The first factor gives a ragged outline. The second ends the picture at 0.98 from
            // the middle, so nothing is cut off straight at the border.
            picture.At(x, y) = WithAlpha(colour * (0.95f + 0.25f * rough),
                                         Ramp(0.86f, 0.62f, edge) * Ramp(0.98f, 0.9f, std::hypot(u, v)));
            if (x % 4 == 0 && y % 4 == 0) { // the pools are level, with a low rim
                // Highest at 1.25 radii and down to about a third a quarter of a radius farther in
                // or out.
                const float rim = std::exp(-std::pow((nearest - 1.25f) * 4, 2.0f));
                relief.At(x / 4, y / 4) = {0.25f + 0.25f * rim + 0.2f * Ramp(0.5f, 0.9f, edge), 0, 0,
                                           Ramp(0.93f, 0.66f, std::hypot(u, v))};
            }
        }
    WriteBytes(folder / "springs.tga", TgaFile(picture));
    WriteBytes(folder / "springs_relief.tga", TgaFile(relief));
}

// The land round a pole, flattened: 60 degrees of the globe.
void MakePole(const Path& file, float side) {
    constexpr int size = 256;
    Picture picture(size);
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x) {
            // The middles of the sides are 0.5 from the pole, the sine of 30 degrees. The corners
            // reach 0.71, so the root below has a positive argument.
            const float right = (static_cast<float>(x) + 0.5f) / size - 0.5f,
                        ahead = (static_cast<float>(y) + 0.5f) / size - 0.5f;
            // The angle is doubled, so two places opposite each other across the pole get the same
            // land. The height is doubled with it in the place given to TernaAt, while the
            // latitude stays as it is.
            const float aside = std::hypot(right, ahead), around = 2 * std::atan2(ahead, right);
            const float latitude = side * std::sqrt(1 - aside * aside);
            picture.At(x, y) = WithAlpha(
                TernaAt({{aside * std::cos(around), 2 * latitude, aside * std::sin(around)}, latitude})
                    .colour,
                1);
        }
    WriteBytes(file, TgaFile(picture));
}

void MakeTerna(const Path& folder) {
    MakePole(folder / "north.tga", 1);
    MakePole(folder / "south.tga", -1);
    MakeSprings(folder);
    constexpr int size = 1024;
    // The map of heights takes every second pixel in both directions. Its rows are written in the
    // order of y, those of the globe in the opposite order; keep this difference when changing the
    // loop.
    Picture globe(size), info(size / 2);
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x) {
            const Land land = TernaAt(SpotOf(size, x, y));
            // 0 at the sea. A height of 0.6 gives 0.4, so the globe's alpha is 0.9, and the map
            // gets red 0.5 and green 0.7: 0.5 * 0.2 = 0.1. Above 0.5 the steeper term 3 * above -
            // 1 takes over for red. Below the sea green is under a half, which makes the product
            // negative.
            const float above = (land.height - 0.5f) * 4;
            globe.At(x, size - 1 - y) = WithAlpha(land.colour, 0.5f + above);
            // The height is red times what green has above a half. It rises more and more behind the coast.
            if (x % 2 == 0 && y % 2 == 0)
                info.At(x / 2, y / 2) = {0.1f + std::max({above, 3 * above - 1, std::min(-4 * above, 0.3f)}),
                                         0.5f + above / 2, land.isGreen ? 1.0f : 0.0f, 1};
        }
    WriteBytes(folder / "globe.tga", TgaFile(globe));
    WriteBytes(folder / "GlobalInfoMap.tga", TgaFile(info));
    WriteBytes(folder / "clouds00.tga", TgaFile(Map(512, TernaClouds)));
    MakeGrain(folder);
    WriteBytes(folder / "ground.tga", TgaFile(Soil()));
    // A glow round the globe, which is half as wide as the picture.
    Picture shroud(256);
    for (int y = 0; y < 256; ++y)
        for (int x = 0; x < 256; ++x) {
            // 1 at the edge of the globe, 2 at the border of the picture. The glow is full up to
            // 1, falls quickly, and the ramp brings it to nothing before the border.
            const float r = std::hypot(static_cast<float>(x) - 127.5f, static_cast<float>(y) - 127.5f) / 64;
            shroud.At(x, y) =
                WithAlpha({0.45f, 0.66f, 1}, 0.34f * std::exp(-std::max(r - 1, 0.0f) * 9) * Ramp(2, 1.5f, r));
        }
    WriteBytes(folder / "shroud.tga", TgaFile(shroud));
    // The depths rise from red to blue, which makes the day blue. Green also decides the alpha of
    // both pictures.
    const Air air{{0.05f, 0.11f, 0.24f}, {0.62f, 0.78f, 1}, {1, 0.5f, 0.24f}};
    WriteBytes(folder / "air.tga", TgaFile(AirOverGround(air)));
    WriteBytes(folder / "rim.tga", TgaFile(AirBesideGround(air)));
}

// ---- Magnus, a giant of gas in a ring

Colour MagnusAt(const Spot& spot) {
    // Changes faster along y than round the planet, so the wisps are drawn out along the bands.
    const N5mVector stretched{spot.place.x * 1.5f, spot.place.y * 7, spot.place.z * 1.5f};
    const float wind =
        0.035f * Roughness(stretched + N5mVector{1, 3, 5}, 7) +
        0.012f * Roughness(N5mVector{spot.place.x * 7, spot.place.y * 12, spot.place.z * 7}, 4);
    // The bands depend on this value alone. Wind shifts it a little from place to place, which
    // bends their edges instead of leaving straight stripes.
    const float at = spot.latitude + wind;
    // The same line through the noise at three scales: broad bands, narrower ones in them, and
    // fine streaks that change the brightness.
    const float wide = Noise({0.3f, at * 5.3f, 0.7f}), narrow = Noise({3.3f, at * 17, 0.7f}),
                fine = Noise({6.1f, at * 43, 0.2f});
    const Colour cream{0.86f, 0.76f, 0.60f}, rust{0.60f, 0.36f, 0.22f}, grey{0.56f, 0.55f, 0.56f};
    Colour colour = Mix(cream, rust, Ramp(-0.35f, 0.6f, wide + 0.45f * narrow));
    colour = Mix(colour, grey, Ramp(0.55f, 0.95f, std::abs(spot.latitude)) * 0.7f);
    return WithAlpha(colour * (0.92f + 0.14f * fine + 0.08f * narrow), 1);
}

// From the inner edge to the outer one; the alpha is how dense it is.
std::string RingProfile() {
    // Nothing depends on x, so the four columns are equal.
    constexpr int width = 4, height = 512;
    std::vector<Colour> pixels;
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            const float at = (static_cast<float>(y) + 0.5f) / height;
            // 0 between the two ends and 1 outside, with soft borders of 0.006, about three
            // pixels. At 0.7 the first gap below takes away all the dust.
            const auto gap = [&](float from, float to) {
                return 1 - Ramp(from - 0.006f, from, at) * Ramp(to + 0.006f, to, at);
            };
            const float waves = 0.62f + 0.3f * Noise({at * 21, 0.5f, 0.5f}) +
                                0.16f * Noise({at * 83, 3.5f, 0.5f}) + 0.12f * Noise({at * 210, 7.5f, 0.5f});
            // Fades out at both edges, and is thinner in the inner third: from a quarter of the
            // density near the start to the whole at 0.3.
            const float edges =
                Ramp(0, 0.03f, at) * Ramp(1, 0.985f, at) * (0.25f + 0.75f * Ramp(0.02f, 0.3f, at));
            const float density =
                std::clamp(waves, 0.0f, 1.0f) * edges * gap(0.687f, 0.753f) * gap(0.962f, 0.992f);
            const Colour dust =
                Mix({0.72f, 0.60f, 0.47f}, {0.80f, 0.77f, 0.73f}, Noise({at * 9, 11, 0}) * 0.5f + 0.5f);
            pixels.push_back(WithAlpha(dust, density));
        }
    return TgaFile(width, height, pixels);
}

// Four pieces of the ring.
Picture RingPieces() {
    constexpr int size = 128, half = size / 2;
    Picture picture(size);
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x) {
            // Starts again in each quarter, so every piece has its own middle. The steps of 7 in
            // the noise below give each another shape.
            const float u = (static_cast<float>(x % half) + 0.5f) / half * 2 - 1,
                        v = (static_cast<float>(y % half) + 0.5f) / half * 2 - 1;
            const N5mVector at{u * 1.5f + static_cast<float>(x / half) * 7,
                               v * 1.5f + static_cast<float>(y / half) * 7, 3};
            const float edge = std::hypot(u, v) + 0.35f * Roughness(at, 3);
            // Lit from one corner: without the noise, 0.83 at u = v = 0.5 and 0.27 at the opposite
            // place. The lower limit keeps the dark side from going black.
            const float light =
                std::clamp(0.55f + 0.4f * (u + v) * 0.7f + 0.3f * Roughness(at * 3, 4), 0.08f, 1.0f);
            picture.At(x, y) = WithAlpha(Colour{0.78f, 0.70f, 0.60f} * light, Ramp(0.74f, 0.62f, edge));
        }
    return picture;
}

void MakeMagnus(const Path& folder) {
    WriteBytes(folder / "asteroid_plane.tga", TgaFile(RingPieces()));
    WriteBytes(folder / "globe.tga", TgaFile(Map(512, MagnusAt)));
    WriteBytes(folder / "ring.tga", RingProfile());
    // Each giant has a colour of its own, by which they are multiplied.
    const Colour gas{0.88f, 0.80f, 0.68f};
    // Dividing by the colour cancels the later multiplication. The alpha stays, as it is no
    // colour. It works on its own copy of the picture.
    const auto withoutColour = [&](Picture picture) {
        for (Colour& pixel : picture.values)
            pixel = {pixel.r / gas.r, pixel.g / gas.g, pixel.b / gas.b, pixel.a};
        return picture;
    };
    // Equal depths throw back red, green and blue alike, so by day the colour comes from the gas
    // and not from the thickness.
    const Air air{{0.10f, 0.10f, 0.10f}, gas, {0.85f, 0.5f, 0.3f}};
    WriteBytes(folder / "air.tga", TgaFile(withoutColour(AirOverGround(air))));
    WriteBytes(folder / "rim.tga", TgaFile(withoutColour(AirBesideGround(air))));
}

// ---- Ember, a star from near by

// What flies past those who are in it after it has burst, upwards in the picture.
Picture StreamsOfGas() {
    constexpr int size = 512;
    Heights threads = Clouds(size, 4, 71), finer = Clouds(size, 8, 72), bent = Clouds(size, 3, 73),
            broad = Clouds(size, 3, 74);
    const auto edge = [](float height, float width) { // of clouds: a thread
        // Threads follow the lines where the clouds cross 0.5: 1 on the line, 0 from the given
        // width on.
        return std::max(1 - std::abs(height - 0.5f) / width, 0.0f);
    };
    Picture streams(size);
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x) {
            // Reading the same clouds with x and y exchanged gives a second, different bend
            // without making more of them.
            const int aside = static_cast<int>(150 * bent.At(x, y)),
                      along = static_cast<int>(90 * bent.At(y, x));
            // Three times x squeezes the pattern sideways, so the threads run upwards. The factors
            // are whole numbers and At wraps round, negative places too, so the picture still
            // repeats without a seam.
            const float thread = edge(threads.At(3 * x + aside, y + along), 0.09f),
                        wisp = edge(finer.At(2 * x + aside, y - along), 0.16f);
            const float thick = Ramp(0.3f, 0.7f, broad.At(2 * x + along, y));
            streams.At(x, y) = {std::clamp(thread * thread * 0.7f + wisp * 0.4f, 0.0f, 1.0f), thick, 0, 1};
        }
    return streams;
}

void MakeEmber(const Path& folder) {
    constexpr int size = 512;
    Picture surface(size);
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x) {
            const float u = static_cast<float>(x) / (size - 1) * 2 - 1,
                        v = static_cast<float>(y) / (size - 1) * 2 - 1;
            // The disc has half the width of the picture: distance is 1 at its edge. Depth is the
            // height of a ball over the place, 1 in the middle and 0 from the edge on.
            const float distance = std::hypot(u, v) / 0.5f,
                        depth = std::sqrt(std::max(1 - distance * distance, 0.0f));
            // Taken on the surface of that ball, so the grain crowds together towards the edge as
            // it would on a real one.
            const float cells = 0.5f + 0.5f * Roughness(N5mVector{u, v, depth * 0.5f} * 14, 5),
                        spots = Ramp(0.35f, 0.75f, Noise(N5mVector{u, v, depth * 0.5f} * 5));
            const float disc = Ramp(1.02f, 0.985f, distance);
            const Colour hot{1, 0.80f, 0.46f}, cool{0.95f, 0.30f, 0.07f};
            // Without the noise this is 0.1 in the middle and more than 1 at the edge, so the star
            // is hot in the middle and cool at its rim.
            Colour colour =
                Mix(hot, cool, std::clamp(1.1f - depth + 0.55f * (1 - cells) + 0.5f * spots, 0.0f, 1.0f));
            // Streams of gas around it.
            const float angle = std::atan2(v, u);
            // Cosine and sine instead of the angle itself, which jumps at half a turn and would
            // leave a seam in the rays.
            const float rays =
                0.62f + 0.38f * Roughness({std::cos(angle) * 5, std::sin(angle) * 5, distance * 0.7f}, 4);
            // Would exceed 1 inside the disc, but the clamp and the mix below hide that. It ends
            // at 1.95, just before the sides of the picture at 2.
            const float crown = std::exp(-(distance - 1) * 3.4f) * rays * Ramp(1.95f, 1.2f, distance);
            const Colour gas = Colour{1, 0.42f, 0.12f} * std::clamp(crown, 0.0f, 1.0f);
            // The alpha marks the disc alone: the streams around it have colour but an alpha of 0.
            surface.At(x, y) = WithAlpha(Mix(gas, colour, disc), disc);
        }
    Heights bumps = Clouds(128, 6, 63);
    // NormalsOf takes heights in pixels. Clouds between 0 and 1 would look almost level, so they
    // are raised before it is called.
    for (int y = 0; y < 128; ++y)
        for (int x = 0; x < 128; ++x)
            bumps.At(x, y) *= 5;
    WriteBytes(folder / "surf_00.tga", TgaFile(surface));
    WriteBytes(folder / "star_embm.tga", TgaFile(NormalsOf(bumps)));

    // What it throws out when it bursts: a torn shell, and a flash before that.
    Picture shell(size), flash(size / 2);
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x) {
            const float u = (static_cast<float>(x) + 0.5f) / size * 2 - 1,
                        v = (static_cast<float>(y) + 0.5f) / size * 2 - 1;
            const float r = std::hypot(u, v), angle = std::atan2(v, u);
            const float torn = Roughness({std::cos(angle) * 3, std::sin(angle) * 3, r * 3}, 6);
            // A ring at about 0.68 whose place and strength both vary with the noise: where torn
            // is high, it lies farther in and is brighter. A weak filling is added inside.
            const float wall =
                            std::exp(-std::pow((r - 0.68f + 0.14f * torn) * 6, 2.0f)) * (0.75f + 0.6f * torn),
                        inside = 0.35f * Ramp(0.7f, 0.1f, r) * (0.8f + 0.5f * torn);
            const float light = std::clamp((wall + inside) * Ramp(0.98f, 0.8f, r), 0.0f, 1.0f);
            // The same value chooses the colour and the alpha, so thin gas is red and faint, dense
            // gas pale and solid.
            shell.At(x, y) = WithAlpha(Mix({0.9f, 0.25f, 0.08f}, {1, 0.85f, 0.6f}, light), light);
            if (x % 2 == 0 && y % 2 == 0) {
                const float rays =
                    std::pow(0.5f + 0.5f * Roughness({std::cos(angle) * 6, std::sin(angle) * 6, 1}, 3), 2.0f);
                // A round core and longer rays. The core falls to about a third at 0.25, and the
                // ramp ends both at the border.
                const float glare = std::clamp(
                    (std::exp(-r * r * 16) + rays * std::exp(-r * 3)) * Ramp(1, 0.75f, r), 0.0f, 1.0f);
                flash.At(x / 2, y / 2) = WithAlpha({1, 0.95f, 0.88f}, glare);
            }
        }
    WriteBytes(folder / "explosion.tga", TgaFile(shell));
    WriteBytes(folder / "flash.tga", TgaFile(flash));
    WriteBytes(folder / "gas.tga", TgaFile(StreamsOfGas()));
}

} // namespace

void MakePlanets(const Path& game) {
    const Path universe = game / "Universe";
    MakeTerna(universe / "Alba" / "Terna");
    MakeMagnus(universe / "Alba" / "Magnus");
    MakeEmber(universe / "Ember" / "Ember");
}
