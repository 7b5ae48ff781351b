/*
 * Heaps clouds out of flat puffs round the camera and draws them, with a mist for when the camera
 * is inside one. The constructor makes a fixed set of kinds, and Follow places them anew when the
 * camera enters another cell. For each picture LayCorners sorts the puffs through FindSeen and
 * fills the vertex buffer, which DrawPuffs then draws. FindSeen also leaves in "inside" how deep
 * the camera is in a puff, from which FollowMist takes the density, so it has to run first. The
 * view's camera is in kilometres, but puffs are placed in metres.
 */
#include "planets/cloud_layer.h"

#include "effects/smoke_veil.h"
#include "engine/core/random.h"
#include "engine/render/frustum.h"
#include "engine/render/state_scope.h"
#include "engine/render/texture_loading.h"
#include "planets/globe.h"
#include "planets/land_shader.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numbers>

namespace {

constexpr double SpareTo = 13000;                         // metres to which every second puff is seen
constexpr double CellSize = 1600, Farthest = 26000;       // metres
constexpr double SeenFully = 6000, HighestCamera = 10000; // metres over the sea
// The buffers are made once for this many, and FindSeen cuts its list to it, so what LayCorners
// copies fits.
constexpr std::size_t MostPuffs = 2500;                   // puffs
// Squares and their texture coordinates shrink by the same factor, so the picture keeps its scale.
constexpr float Cut = 0.9f;                   // of a puff's picture: there is nothing at its edges
constexpr int Kinds = 15, PictureColumns = 4; // of clouds, and of puffs in the picture

struct Axes {
    TVector<double> east, north;
};
// The direction must have unit length. Near the poles it is almost parallel to Y, and the cross
// product would vanish, so X steps in there.
Axes AxesAt(const TVector<double>& up) {
    Axes axes;
    (std::abs(up.y) < 0.9999 ? TVector<double>{0, 1, 0} : TVector<double>{1, 0, 0}).Cross(axes.east, up);
    axes.east.Normalize();
    up.Cross(axes.north, axes.east);
    return axes;
}

// The light on a puff: everywhere, and what its sides have more of the more they look to the sun. A low one
// is red, and at night there is none.
class PuffLight {
public:
    PuffLight(const BodyView& view, float sunHeight)
        : sunHeight(sunHeight)
        , slope(std::clamp(2.2f * sunHeight + 0.45f, 0.25f, 1.0f)) {
        // With the sun on the horizon day is 0.56, and the factors come to about 0.48 for red,
        // 0.38 for green and 0.35 for blue. From a sine of about 0.13 on they are equal, and below
        // -0.16 they are 0.
        const float day = std::clamp(3.5f * sunHeight + 0.56f, 0.0f, 1.0f);
        const auto mix = [day](float dusk) { return 0.85f * day * std::lerp(dusk, 1.0f, day); };
        sunlight = {view.sun.r * mix(1), view.sun.g * mix(0.56f), view.sun.b * mix(0.42f)};
        sky =
            N5mVector{0.15f, 0.19f, 0.28f} * day + N5mVector{view.ambient.r, view.ambient.g, view.ambient.b};
    }
    N5mVector On(float towardsSun) const { // the normal, as a cosine
        // The lower the sun, the smaller the slope, and the less it matters which way a side
        // looks. The factor lies between 0.48 and 1.
        return sky + sunlight * (0.74f + 0.26f * std::lerp(sunHeight, towardsSun, slope));
    }

private:
    const float sunHeight, slope;
    N5mVector sunlight, sky;
};

} // namespace

// The radius comes in kilometres and is kept in metres. The cells need this->radius, as the plain
// name means the parameter here. The vertices are empty until LayCorners fills them.
CloudLayer::CloudLayer(const std::string& folder, const GroundMap& map, double radius)
    : map(map)
    , radius(radius * 1000)
    , cells(CellSize, this->radius)
    , shaders(ShaderPair::FromFiles("vsh\\land.vsh", "psh\\cloud_layer.psh", LandVertexLayout))
    , picture(LoadTextureFileAs("Resources\\clouds\\cloud.tga", ImageARGB32, 0))
    , vertices(MakeVertexBuffer(std::vector<LandVertex>(4 * MostPuffs)))
    , indices(MakeQuadIndices(MostPuffs))
    , mist(folder + "CloudsVT.bmp") {
    // A fixed seed makes the same kinds each time. Another draw anywhere in the loop would change
    // the clouds that follow.
    Random random(814);
    const auto chance = [&] { return static_cast<float>(random.Next()) / Random::Max; };
    for (int i = 0; i < Kinds; ++i) {
        std::vector<Puff>& kind = kinds.emplace_back();
        const int most = 5 + random.Next() % 10;
        for (int j = 0; j < most; ++j) {
            // Flat below, and higher in the middle.
            const float angle = 2 * std::numbers::pi_v<float> * chance(), away = std::sqrt(chance());
            const float up = chance() * (1 - away);
            // Placed puffs point into these lists, so the kinds must stay as they are once clouds
            // have been heaped.
            kind.push_back({{std::cos(angle) * away * 560, std::sin(angle) * away * 420, up * 420},
                            300 + 220 * chance() - 100 * up,
                            random.Next() % (PictureColumns * PictureColumns)});
        }
    }
}

void CloudLayer::Follow(const TVector<double>& camera) {
    const GlobeCells::Cell here = cells.Find(camera);
    // Within a cell the puffs stay where they are, which saves placing them for each picture.
    if (here == below)
        return;
    below = here;
    puffs.clear();
    // 26000 / 1600 gives 16 whole cells, and two more cover the camera's place within its own cell
    // and the width of a cloud.
    for (const GlobeCells::Cell& cell : cells.FindRound(camera, static_cast<int>(Farthest / CellSize) + 2)) {
        // The seed depends on the cell alone, so a cloud is the same one when the camera comes
        // back to it.
        Random random(GlobeCells::SeedOf(cell));
        const auto chance = [&] { return static_cast<double>(random.Next()) / Random::Max; };
        // Regions with many clouds, and others with few.
        const double weather = 0.22 + 0.18 * std::sin(cell.first * 0.11) * std::sin(cell.second * 0.13);
        // The threshold runs from 0.04 to 0.4, so between 4 and 40 percent of the cells in a
        // region have a cloud.
        if (chance() > weather)
            continue;
        // Drawn one after the other in a declaration, since the order would be open among the
        // arguments of a call, and clouds could differ.
        const double toNorth = chance(), toEast = chance(), height = radius + LayerHeight + 500 * chance();
        Heap(cells.WayTo(cell, toNorth, toEast) * height,
             kinds[static_cast<std::size_t>(random.Next() % Kinds)]);
    }
}

void CloudLayer::Heap(const TVector<double>& middle, const std::vector<Puff>& kind) {
    constexpr double fineness = 200;           // metres
    constexpr float touches = 0.3f, clear = 1; // heights over the ground, in sizes of a puff
    const double height = middle.Length();
    const TVector<double> up = middle * (1 / height);
    const Axes axes = AxesAt(up);
    for (std::size_t i = 0; i < kind.size(); ++i) {
        const Puff& puff = kind[i];
        const TVector<double> place = middle + axes.east * static_cast<double>(puff.place.x) +
                                      axes.north * static_cast<double>(puff.place.y) +
                                      up * static_cast<double>(puff.place.z);
        const double ground = map.HeightAt(GroundMap::PlaceOf(place * (1 / place.Length())), fineness);
        // Counted in sizes of the puff: one of 400 metres whose middle is 260 metres over the
        // ground has 0.65, and so a part of (0.65 - 0.3) / 0.7 = 0.5. Below 0.3 it is left out, so
        // mountains don't cut through it.
        const float above = static_cast<float>(place.Length() - radius - ground) / puff.size;
        const float part = std::clamp((above - touches) / (clear - touches), 0.0f, 1.0f);
        if (part > 0)
            puffs.push_back({place, &puff, i % 2 != 0, part});
    }
}

// The farthest first.
std::vector<CloudLayer::Seen> CloudLayer::FindSeen(const TVector<double>& camera,
                                                   const TVector<double>& origin) {
    std::vector<Seen> seen;
    inside = 0;
    for (const Placed& each : puffs) {
        const float distance = static_cast<float>((each.place - camera).Length());
        // This is 2 in the middle of a puff, 1 at a third of its size and 0 at two thirds. The
        // deepest puff counts, and FollowMist does the limiting.
        inside = std::max(inside, each.part * (2 - 3 * distance / each.puff->size));
        if (distance < (each.isSpare ? SpareTo : Farthest))
            seen.push_back({(each.place - origin).ToFloat(), distance, &each});
    }
    // Blending needs the far puffs drawn before the near ones. It also puts the farthest in front,
    // where the next step cuts off what is too much.
    std::sort(seen.begin(), seen.end(), [](const Seen& a, const Seen& b) { return a.distance > b.distance; });
    if (seen.size() > MostPuffs)
        seen.erase(seen.begin(), seen.end() - MostPuffs);
    return seen;
}

void CloudLayer::LayCorners(const BodyView& view, const TVector<double>& origin) {
    const TVector<double> camera = view.camera * 1000;
    TVector<double> up;
    TVector<double>::GetNormalized(up, camera);
    const Axes axes = AxesAt(up);
    const std::vector<Seen> seen = FindSeen(camera, origin);
    // Places are taken from a point below the camera, as floats would be too coarse for metres
    // from the planet's centre.
    const N5mVector eye = (camera - origin).ToFloat(), above = up.ToFloat();
    N5tFrustum frustum;
    frustum.Build(view.toEye, view.projection, true);
    std::vector<LandVertex> corners;
    corners.reserve(4 * seen.size());
    for (const auto& [place, distance, placed] : seen) {
        const Puff* const puff = placed->puff;
        // The limit of one metre keeps a camera in the very middle of a puff from dividing by
        // zero.
        const N5mVector back = (eye - place) * (1 / std::max(distance, 1.0f));
        N5mVector right, high;
        above.Cross(right, back);
        // Straight above or below the camera the cross product vanishes, and any level direction
        // will do.
        if (right.LengthSquared() < 1e-6f)
            right = axes.east.ToFloat();
        NormalizeFloatVector(right, right);
        back.Cross(high, right);
        // They come out of the haze, and within one there is little else to see.
        constexpr float comes = 6000, near = 100, clear = 500; // metres
        const auto farthest = static_cast<float>(placed->isSpare ? SpareTo : Farthest);
        // A spare puff begins to fade at 7000 metres, the others at 20000. Close by, a puff is
        // gone at 100 metres and whole again at 600.
        const float part = placed->part * std::min(std::clamp((farthest - distance) / comes, 0.0f, 1.0f),
                                                   std::clamp((distance - near) / clear, 0.0f, 1.0f));
        N5mVector before;
        (place - eye).TransformDirection(before, view.toEye);
        // This comes before the frustum test, so puffs outside the picture are handed over as
        // well.
        SmokeVeil::AddPuff(before, 2 * Cut * puff->size, part);
        // Half the diagonal of the square, so that the sphere holds its corners. The test is in
        // kilometres like the projection: a size of 400 gives about 509 metres, or 0.509.
        constexpr float corner = std::numbers::sqrt2_v<float> * Cut;
        // Floats tell nothing of the far plane.
        if (!frustum.TestSphere((place - eye) * 0.001f, corner * puff->size * 0.001f,
                                N5tFrustum::WithoutDepth))
            continue;
        // The second term moves the sun's height from the camera to the puff: with a radius of
        // 1000 kilometres, 20 kilometres towards the sun add 0.02.
        const PuffLight light(view, above.DotWith(view.towardsSun) +
                                        place.DotWith(view.towardsSun) / static_cast<float>(radius));
        // Picture 6 lies in column 2 and row 1, so its corner is at 0.5 and 0.25.
        const float left = static_cast<float>(puff->picture % PictureColumns) / PictureColumns,
                    low = static_cast<float>(puff->picture / PictureColumns) / PictureColumns;
        for (const auto& [x, y] : {std::pair{-1, -1}, {1, -1}, {1, 1}, {-1, 1}}) {
            const N5mVector aside = (right * static_cast<float>(x) + high * static_cast<float>(y)) * Cut;
            N5mVector normal;
            // Leaning outwards, to the eye and up, the normals make the flat square take light
            // like a dome.
            NormalizeFloatVector(normal, aside + back * 0.6f + above * 0.4f);
            // Across a picture 0.25 wide the coordinates run from 0.0125 to 0.2375, which leaves
            // out its edges.
            corners.push_back({place + aside * puff->size, normal,
                               left + (static_cast<float>(x) * Cut + 1) * (0.5f / PictureColumns),
                               low + (static_cast<float>(y) * Cut + 1) * (0.5f / PictureColumns), part, 0,
                               static_cast<float>(LayerHeight)});
            // Where these numbers go, the pixel shader reads a colour.
            LandVertex& corner = corners.back();
            const N5mVector colour = light.On(normal.DotWith(view.towardsSun));
            corner.winter = colour.x;
            corner.rough = colour.y;
            corner.leaning = colour.z;
        }
    }
    // Draw reads this to decide whether there is anything to draw, so it is set even when the
    // buffer is left alone.
    count = static_cast<UINT>(corners.size() / 4);
    if (count == 0)
        return;
    void* data = nullptr;
    const std::size_t length = corners.size() * sizeof(LandVertex);
    DevLockBuffer(vertices.get(), data, 0, static_cast<UINT>(length));
    std::memcpy(data, corners.data(), length);
    DevUnlockBuffer(vertices.get());
}

// Fast ships are inside from one picture to the next: that would be a flash.
void CloudLayer::FollowMist(const TVector<double>& camera, float time) {
    constexpr double elsewhere = 1;              // kilometres: it hasn't flown there
    constexpr float densest = 0.9f, fastest = 3; // a second
    const float wanted = std::clamp(inside, 0.0f, densest), most = fastest * time;
    // At 3 a second the mist needs 0.3 seconds from nothing to its densest. After a jump of more
    // than a kilometre it takes the wanted density at once.
    density = (camera - seenFrom).Length() > elsewhere ? wanted
                                                       : std::clamp(wanted, density - most, density + most);
    seenFrom = camera;
}

void CloudLayer::Draw(const BodyView& view, float time) {
    if (!shaders || !picture || view.camera.Length() * 1000 - radius > HighestCamera)
        return;
    TVector<double> up;
    TVector<double>::GetNormalized(up, view.camera);
    // The point at the sea's height below the camera. Corners and shader constants must use the
    // same one.
    const TVector<double> origin = up * radius;
    Follow(view.camera);
    LayCorners(view, origin);
    if (count > 0)
        DrawPuffs(view, origin);
    if (!view.isReflection) // which is seen from where the camera was
        FollowMist(view.camera, time);
    D3DCOLORVALUE light =
        GetMistLight(view.sun, view.ambient, static_cast<float>(up.DotWith(Widen(view.towardsSun))));
    light.a = density;
    mist.Draw(light, (view.camera.x + view.camera.y + view.camera.z) * 2);
}

void CloudLayer::DrawPuffs(const BodyView& view, const TVector<double>& origin) const {
    const double height = view.camera.Length() * 1000 - radius;
    SetLandConstants(view, {origin, radius, 1, 1});
    // Whole up to 6000 metres, half at 8000 and nothing at 10000, where Draw stops, so the layer
    // doesn't vanish with a jump.
    const float part =
        static_cast<float>(std::clamp((HighestCamera - height) / (HighestCamera - SeenFully), 0.0, 1.0));
    const float look[4] = {part, 0, 0, 0};
    DevSetPixelShaderConstants(3, look, 1);
    StateScope states;
    states.SetDepth(StateScope::DepthTested);
    states.Blend(D3DBLEND_SRCALPHA, D3DBLEND_INVSRCALPHA);
    states.Plain();
    states.Clamp(0);
    states.Filter(0, D3DTEXF_LINEAR, D3DTEXF_POINT);
    DevSetTexture(picture.get(), 0);
    shaders.Bind();
    DevGetDevice()->SetStreamSource(0, vertices.get(), 0, sizeof(LandVertex));
    DevSetIndexBuffer(indices.get());
    // Four corners and two triangles for each puff laid in this picture; what lies behind them in
    // the buffer is old.
    DevDrawIndexed(D3DPT_TRIANGLELIST, 0, 4 * count, 0, 2 * count);
    DevSetIndexBuffer(nullptr);
    ShaderPair::Unbind();
    DevSetTexture(nullptr, 0);
}
