/*
 * Makes the pictures and the meshes of asteroids from one mathematical surface. Rock gives a point
 * for each longitude and latitude; the texture maker samples it finely for normals, and RockShape
 * samples it coarsely for triangles. Both use the same u and v, so the picture fits the mesh as
 * long as both come from a Rock with the same seed.
 */
#include "content/make/models.h"
#include "content/make/noise.h"
#include "content/make/pictures.h"
#include "content/make/steps.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <random>

// A rock, whose bumps are finer than its mesh: they lie in a picture of the normals of the whole body, which
// is unrolled like a map of the earth.

namespace {

constexpr int mapSize = 512;

// A cap on the unit sphere: a direction lies inside when its dot product with middle exceeds edge,
// so a larger edge means a smaller crater.
struct Crater {
    N5mVector middle; // a unit vector
    float edge;       // the cosine there
};

class Rock {
public:
    explicit Rock(unsigned seed = 11)
        : seed(static_cast<float>(seed % 10)) {
        // This seed is the whole parameter, while the member keeps only its last digit to shift
        // the noise. Seeds 11 and 21 would share their noise but not their craters.
        std::mt19937 random(seed);
        // The 24 upper bits, which a float holds exactly, spread from -1 to just below 1.
        const auto part = [&] { return static_cast<float>(random() >> 8) / float(1 << 23) - 1; };
        while (craters.size() < 30) {
            const N5mVector at{part(), part(), part()};
            const float small = std::abs(part());
            // Points outside the unit ball are thrown away, since the corners of the cube would
            // otherwise attract craters; those near zero have no dependable direction. The edge
            // runs from 0.94, about 20 degrees from the middle, to 0.998, about 4 degrees, and the
            // root favours the small ones.
            if (const float length = at.Length(); length > 0.1f && length < 1)
                craters.push_back({at * (1 / length), 0.94f + 0.058f * std::sqrt(small)});
        }
    }

    // By longitude and latitude, each from 0 to 1.
    N5mVector Surface(float u, float v, int grains = 8) const {
        const N5mVector way = Way(u, v);
        float height = 1 + 0.22f * Roughness(way * 1.3f + N5mVector{4 + seed, 7, 9}, grains);
        for (const Crater& crater : craters) {
            // 0 on the edge and negative outside it.
            const float inside =
                (way.DotWith(crater.middle) - crater.edge) / (1 - crater.edge); // 1 in its middle
            // Wide craters are deeper: with an edge of 0.94 rim is about 0.061, and the middle
            // sinks by 0.95 of that. On the edge both branches give 0.35 * rim, so there is no
            // step, and the outer slope runs out at -0.8.
            const float rim = 0.25f * std::sqrt(1 - crater.edge);
            if (inside > 0)
                height += rim * (0.35f - 1.3f * std::sqrt(inside));
            else if (inside > -0.8f)
                height += rim * 0.35f * (1 + inside / 0.8f) * (1 + inside / 0.8f);
        }
        return N5mVector{way.x * 1.3f, way.y * 0.85f, way.z} * (40 * height);
    }

    // Y is the axis: v = 0 is the pole at y = -1, 0.5 the equator. u = 0 and u = 1 give the same
    // direction, so the surface closes, and a u slightly outside that range simply wraps round.
    static N5mVector Way(float u, float v) {
        const double east = 2 * std::numbers::pi * u, north = std::numbers::pi * (v - 0.5);
        return {static_cast<float>(std::cos(north) * std::cos(east)), static_cast<float>(std::sin(north)),
                static_cast<float>(std::cos(north) * std::sin(east))};
    }

private:
    const float seed;
    std::vector<Crater> craters;
};

// The cross product of two short differences along the surface, one in v and one in u, taken half
// a pixel to either side. Swapping the two would turn the normals over.
N5mVector Normal(const Rock& rock, float u, float v) {
    constexpr float step = 0.5f / mapSize;
    const float low = std::max(v - step, 0.002f), high = std::min(v + step, 0.998f);
    N5mVector normal;
    (rock.Surface(u, high) - rock.Surface(u, low))
        .Cross(normal, rock.Surface(u + step, v) - rock.Surface(u - step, v));
    return NormalizeFloatVector(normal, normal);
}

} // namespace

void MakeAsteroidTextures(const Path& game) {
    const Path folder = game / "Models" / "Textures";
    for (const auto& [seed, name] :
         {std::pair{11u, "asteroid_normals.tga"}, {14u, "asteroid2_normals.tga"}}) {
        const Rock rock(seed);
        Picture normals(mapSize);
        for (int y = 0; y < mapSize; ++y)
            for (int x = 0; x < mapSize; ++x) {
                const N5mVector normal = Normal(rock, (static_cast<float>(x) + 0.5f) / mapSize,
                                                (static_cast<float>(y) + 0.5f) / mapSize);
                // From -1 to 1 into the 0 to 1 of a colour, so a component of 0 is stored as 0.5.
                normals.At(x, y) = {0.5f + normal.x / 2, 0.5f + normal.y / 2, 0.5f + normal.z / 2};
            }
        WriteBytes(folder / name, TgaFile(normals));
    }
    Picture stone(mapSize), gloss(mapSize);
    for (int y = 0; y < mapSize; ++y)
        for (int x = 0; x < mapSize; ++x) {
            const float u = (static_cast<float>(x) + 0.5f) / mapSize,
                        v = (static_cast<float>(y) + 0.5f) / mapSize;
            // Depends on the direction alone and not on a seed, so one stone and one gloss picture
            // serve different rocks.
            const float veins = 0.5f + 0.5f * Roughness(Rock::Way(u, v) * 3, 7);
            stone.At(x, y) = Mix({0.3f, 0.25f, 0.21f}, {0.62f, 0.57f, 0.52f}, veins);
            // Nothing shines up to veins of 0.5, and the ore is full from 0.75; 0.6 gives 0.4.
            const float ore = std::clamp(4 * veins - 2, 0.0f, 1.0f);
            gloss.At(x, y) = Mix({0.03f, 0.03f, 0.03f}, {0.55f, 0.5f, 0.4f}, ore);
        }
    WriteBytes(folder / "asteroid.tga", TgaFile(stone));
    WriteBytes(folder / "asteroid_gloss.tga", TgaFile(gloss));
}

namespace {

// A grid of around by along cells with two triangles each. In the rows at the poles two corners of
// a cell fall together, so the triangle without area is left out: 14 by 8 gives 2 * 14 * 7 = 196.
// The last column has u = 1 instead of 0, or the whole picture would be squeezed backwards into
// it.
Shape RockShape(const Rock& rock, int around, int along) {
    Shape shape;
    const auto corner = [&](int i, int j) {
        const float u = static_cast<float>(i) / static_cast<float>(around),
                    v = static_cast<float>(j) / static_cast<float>(along);
        return Corner{rock.Surface(u, v), u, v};
    };
    for (int i = 0; i < around; ++i)
        for (int j = 0; j < along; ++j) {
            const Corner a = corner(i, j), b = corner(i, j + 1), c = corner(i + 1, j + 1),
                         d = corner(i + 1, j);
            if (j + 1 < along)
                shape.triangles.push_back({a, c, b});
            if (j > 0)
                shape.triangles.push_back({a, d, c});
        }
    return shape;
}

} // namespace

ModelPart Asteroid() {
    const Rock rock;
    const Surface stone{"ASTEROID", {"asteroid_normals.tga", "asteroid.tga"}, 180};
    return {"Asteroid", {{stone, RockShape(rock, 56, 32)}}, {}, RockShape(rock, 16, 9), {}};
}

ModelPart Meteor() {
    const Rock rock(17);
    const Surface stone{"ASTEROID", {"asteroid_normals.tga", "asteroid.tga"}, 180};
    return {"Meteor", {{stone, RockShape(rock, 9, 6)}}, {}, {}, {}};
}

std::vector<ModelPart> Asteroids() {
    struct Size {
        float scale; // of a rock 100 metres across
        int around, along;
    };
    constexpr Size sizes[] = {{0.5f, 14, 8}, {1, 18, 10}, {1.9f, 24, 13}, {3.4f, 30, 17}, {7, 44, 24}};
    // These seeds have to match those in MakeAsteroidTextures, in the same order as stones.
    const Rock rocks[] = {Rock(11), Rock(14)};
    const Surface stones[] = {
        {"ASTEROID", {"asteroid_normals.tga", "asteroid.tga", "asteroid_gloss.tga"}, 180},
        {"ASTEROID", {"asteroid2_normals.tga", "asteroid.tga", "asteroid_gloss.tga"}, 180}};
    std::vector<ModelPart> parts;
    for (const Size& size : sizes)
        for (int i = 0; i < 2; ++i) {
            // The name is the count so far, so even numbers are the first rock and odd ones the
            // second: Rock4 and Rock5 are both 1.9 times the size.
            const N5mMatrix scale = N5mMatrix().Scaling(size.scale, size.scale, size.scale);
            const Shape shape = RockShape(rocks[i], size.around, size.along).Placed(scale);
            // Ships land on them: what they touch is what is seen.
            parts.push_back({"Rock" + std::to_string(parts.size()), {{stones[i], shape}}, {}, shape, {}});
        }
    return parts;
}
