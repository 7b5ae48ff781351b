#include "planets/forest.h"

#include "engine/core/random.h"
#include "engine/render/frustum.h"
#include "planets/globe.h"
#include "planets/haze.h"
#include "planets/picture_pass.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <numbers>

namespace {

constexpr double CellSize = 150, Farthest = 1500; // metres
constexpr double HighestCamera = 4000;            // above the sea: from higher up no tree is seen
constexpr int MostTrees = 64;                     // in a cell
constexpr double TreeLine = 1300;
constexpr int Columns = 4; // of the picture, which has a row of firs and one of others

struct Vertex {
    N5mVector position; // of the trunk's foot, metres from the grove's origin
    float aside, up;    // of the corner
    float u, v;
    float shade;
    N5mVector slope; // of the ground: how much it rises in a metre, and where to
};
constexpr D3DVERTEXELEMENT9 Layout[] = {{0, 0, D3DDECLTYPE_FLOAT3, 0, D3DDECLUSAGE_POSITION, 0},
                                        {0, 12, D3DDECLTYPE_FLOAT4, 0, D3DDECLUSAGE_TEXCOORD, 0},
                                        {0, 28, D3DDECLTYPE_FLOAT1, 0, D3DDECLUSAGE_TEXCOORD, 1},
                                        {0, 32, D3DDECLTYPE_FLOAT3, 0, D3DDECLUSAGE_TEXCOORD, 2},
                                        D3DDECL_END()};

void AddTree(std::vector<Vertex>& vertices, const N5mVector& foot, const N5mVector& slope, float height,
             int kind, float shade) {
    const float half = height * 0.32f, left = static_cast<float>(kind % Columns) / Columns,
                right = left + 1.0f / Columns, low = kind < Columns ? 0 : 0.5f, high = low + 0.5f;
    const Vertex corners[] = {{foot, -half, -0.3f, left, low, shade, slope},
                              {foot, half, -0.3f, right, low, shade, slope},
                              {foot, half, height, right, high, shade, slope},
                              {foot, -half, height, left, high, shade, slope}};
    vertices.insert(vertices.end(), std::begin(corners), std::end(corners));
}

IndexBufferHolder MakeIndices() {
    std::vector<std::uint16_t> indices;
    for (int tree = 0; tree < MostTrees; ++tree)
        for (const int corner : {0, 1, 2, 0, 2, 3})
            indices.push_back(static_cast<std::uint16_t>(4 * tree + corner));
    return MakeIndexBuffer(indices);
}

// Firs stand in the hills, and in some woods below. From -1 to 1 and more.
double FirsAt(const GroundMap::Place& place, double height) {
    constexpr double perWood = 40000; // radians over half the globe: two kilometres or so
    return std::sin(place.u * perWood) * std::sin(place.v * perWood) + (height - 400) / 400;
}

} // namespace

Forest::Forest(const std::string& folder, const GroundMap& map, double radius)
    : map(map)
    , radius(radius * 1000)
    , picture(LoadPlanetTexture(folder, "Trees"))
    , shaders(ShaderPair::FromFiles("vsh\\land_forest_tree.vsh", "psh\\land_forest.psh", Layout))
    , shadowShaders(
          ShaderPair::FromFiles("vsh\\land_forest_shadow.vsh", "psh\\land_forest_shadow.psh", Layout))
    , indices(MakeIndices()) {}

int Forest::ColumnsOf(int ring) const {
    const double latitude = (ring + 0.5) * CellSize / radius - std::numbers::pi / 2;
    return std::max(static_cast<int>(2 * std::numbers::pi * radius * std::cos(latitude) / CellSize), 1);
}

N5mVector Forest::SlopeAt(const TVector<double>& up, double height) const {
    constexpr double step = 6; // metres
    TVector<double> east, north;
    TVector<double>{0, 1, 0}.Cross(east, up).Normalize();
    up.Cross(north, east);
    const auto rise = [&](const TVector<double>& way) {
        return (map.HeightAt(GroundMap::PlaceOf(up + way * (step / radius))) - height) / step;
    };
    return (east * rise(east) + north * rise(north)).ToFloat();
}

Forest::Grove Forest::Plant(const Cell& cell) const {
    const auto [ring, column] = cell;
    const int columns = ColumnsOf(ring);
    Random random(static_cast<std::uint32_t>(ring) * 7919u + static_cast<std::uint32_t>(column));
    const auto chance = [&] { return static_cast<double>(random.Next()) / Random::Max; };
    const auto way = [&](double along, double across) {
        const double latitude = (ring + along) * CellSize / radius - std::numbers::pi / 2,
                     longitude = (column + across) / columns * 2 * std::numbers::pi;
        return TVector<double>{std::cos(latitude) * std::cos(longitude), std::sin(latitude),
                               std::cos(latitude) * std::sin(longitude)};
    };
    Grove grove;
    grove.origin = way(0.5, 0.5) * radius;
    std::vector<Vertex> vertices;
    for (int i = 0; i < MostTrees; ++i) {
        const TVector<double> up = way(chance(), chance());
        const double size = chance(), shade = chance(), room = chance(), sort = 2 * chance() - 1;
        const int column = random.Next() % Columns;
        const GroundMap::Place place = GroundMap::PlaceOf(up);
        // Denser in the middle of a wood, and none on beaches and high hills.
        const double wood = map.ForestAt(place);
        if (room > wood)
            continue;
        const double height = map.HeightAt(place);
        if (height < 4 || room > wood * (TreeLine - height) / 400)
            continue;
        const TVector<double> foot = up * (radius + height);
        if (std::ranges::any_of(clearings, [&](const Clearing& each) { return each.Touches(foot, 0); }))
            continue;
        grove.places.push_back(foot);
        AddTree(vertices, (foot - grove.origin).ToFloat(), SlopeAt(up, height),
                static_cast<float>(7 + 13 * size), column + (FirsAt(place, height) > sort ? 0 : Columns),
                static_cast<float>(0.65 + 0.35 * shade));
    }
    if (!vertices.empty())
        grove.trees = MakeVertexBuffer(vertices);
    grove.count = static_cast<UINT>(vertices.size() / 4);
    return grove;
}

// Those that have hardly moved stay where they were: what stands on turning ground is never quite still.
void Forest::SetClearings(const std::vector<Clearing>& list) {
    constexpr double same = 2; // metres
    const auto isIn = [](const std::vector<Clearing>& others, const Clearing& clearing) {
        return std::ranges::any_of(others, [&](const Clearing& each) {
            return (each.middle - clearing.middle).Length() + std::abs(each.radius - clearing.radius) < same;
        });
    };
    std::vector<Clearing> changed;
    std::ranges::copy_if(list, std::back_inserter(changed),
                         [&](const Clearing& each) { return !isIn(clearings, each); });
    std::ranges::copy_if(clearings, std::back_inserter(changed),
                         [&](const Clearing& each) { return !isIn(list, each); });
    if (changed.empty())
        return;
    clearings = list;
    for (auto& [cell, grove] : groves)
        if (std::ranges::any_of(changed,
                                [&](const Clearing& each) { return each.Touches(grove.origin, CellSize); }))
            grove = Plant(cell);
}

bool Forest::HasTreeAt(const Clearing& place) const {
    return std::ranges::any_of(groves, [&](const auto& entry) {
        return std::ranges::any_of(entry.second.places,
                                   [&](const auto& foot) { return place.Touches(foot, 0); });
    });
}

std::size_t Forest::GetTreeCount() const {
    std::size_t count = 0;
    for (const auto& [cell, grove] : groves)
        count += grove.count;
    return count;
}

void Forest::Follow(const TVector<double>& camera, int budget) {
    if (!picture || camera.Length() * 1000 - radius > HighestCamera) {
        groves.clear();
        return;
    }
    const TVector<double> foot = camera * (radius / camera.Length());
    std::erase_if(groves, [&](const auto& entry) {
        return (entry.second.origin - foot).Length() > Farthest + 2 * CellSize;
    });
    const double latitude = std::asin(std::clamp(foot.y / radius, -1.0, 1.0)),
                 longitude = std::atan2(foot.z, foot.x);
    const int middle = static_cast<int>((latitude + std::numbers::pi / 2) * radius / CellSize),
              reach = static_cast<int>(Farthest / CellSize) + 1;
    for (int ring = middle - reach; ring <= middle + reach; ++ring) {
        const int columns = ColumnsOf(ring),
                  here = static_cast<int>(std::floor(longitude / 2 / std::numbers::pi * columns));
        for (int column = here - reach; column <= here + reach && budget > 0; ++column) {
            const int away = (ring - middle) * (ring - middle) + (column - here) * (column - here);
            const Cell cell{ring, (column % columns + columns) % columns};
            if (away > reach * reach || groves.contains(cell))
                continue;
            groves.emplace(cell, Plant(cell));
            --budget;
        }
    }
}

// Those in sight, with these shader constants. The third one gets the place of each.
void Forest::DrawGroves(const BodyView& view, double reach, float (&constants)[5][4]) const {
    // The planets' far plane is too far away to tell anything in floats.
    constexpr float nearest = 0.0005f, far = 10; // kilometres
    N5mMatrix lens = view.projection;
    lens.z.z = far / (far - nearest);
    lens.t.z = -nearest * lens.z.z;
    N5tFrustum frustum;
    frustum.Build(view.toEye, lens, true);
    DevSetIndexBuffer(indices.get());
    for (const auto& [cell, grove] : groves) {
        const TVector<double> offset = grove.origin - view.camera * 1000;
        if (grove.count == 0 || offset.Length() > reach + CellSize ||
            !frustum.TestSphere((offset * 0.001).ToFloat(), 0.4f))
            continue;
        TVector<double> placed;
        (offset * 0.001).TransformPoint(placed, view.toEye);
        const N5mMatrix place{view.toEye.x * 0.001f, view.toEye.y * 0.001f, view.toEye.z * 0.001f,
                              placed.ToFloat()};
        SetVertexMatrix(0, MakeClipMatrix(place, view.projection));
        const N5mVector away = offset.ToFloat();
        std::copy_n(&away.x, 3, constants[2]);
        DevSetVertexShaderConstants(4, constants[0], 5);
        DevGetDevice()->SetStreamSource(0, grove.trees.get(), 0, sizeof(Vertex));
        DevDrawIndexed(D3DPT_TRIANGLELIST, 0, 4 * grove.count, 0, 2 * grove.count);
    }
    DevSetIndexBuffer(nullptr);
}

void Forest::DrawShadows(const BodyView& view) const {
    constexpr float darkest = 0.5f, farthest = 700, longest = 3; // the latter in heights of a tree
    N5mVector up, across;
    NormalizeFloatVector(up, view.camera.ToFloat());
    const float sunHeight = up.DotWith(view.towardsSun);
    if (!picture || !shadowShaders || groves.empty() || sunHeight <= 0)
        return;
    up.Cross(across, view.towardsSun);
    if (across.LengthSquared() < 1e-4f)
        return; // they lie below the trees
    NormalizeFloatVector(across, across);
    N5mVector along;
    up.Cross(along, across);
    along *= std::min(std::sqrt(1 - sunHeight * sunHeight) / sunHeight, longest);
    const float dark[4] = {0, 0, 0, darkest * std::min(sunHeight * 5, 1.0f)};
    DevSetPixelShaderConstants(0, dark, 1);
    const PicturePass pass(shadowShaders, picture.get(), StateScope::DepthTested, PicturePass::Blend);
    constexpr float fade = 1 / 200.f, lifted = 0.05f, nearer = 0.01f;
    float constants[5][4] = {{across.x, across.y, across.z, 0},
                             {along.x, along.y, along.z, 0},
                             {0, 0, 0, nearer},
                             {-fade, farthest * fade, lifted, 1},
                             {up.x, up.y, up.z, 0}};
    DrawGroves(view, farthest, constants);
}

void Forest::Draw(const BodyView& view) const {
    if (!picture || !shaders || groves.empty())
        return;
    // Trees turn round their trunks, towards the camera.
    N5mMatrix fromEye;
    N5mMatrix::Inverse(fromEye, view.toEye);
    N5mVector up, aside;
    NormalizeFloatVector(up, view.camera.ToFloat());
    up.Cross(aside, fromEye.z);
    if (aside.LengthSquared() < 1e-4f)
        aside = fromEye.x;
    NormalizeFloatVector(aside, aside);
    const float day = std::clamp(up.DotWith(view.towardsSun) * 3 + 0.15f, 0.0f, 1.0f);
    const auto half = [&](float sun, float ambient) { return (sun * day + ambient) * (1.9f / 2); };
    const float light[4] = {half(view.sun.r, view.ambient.r), half(view.sun.g, view.ambient.g),
                            half(view.sun.b, view.ambient.b), 0.5f};
    DevSetPixelShaderConstants(0, light, 1);

    const PicturePass pass(shaders, picture.get(), StateScope::DepthWritten, PicturePass::Cut);
    const double height = view.camera.Length() * 1000 - radius;
    ApplyHaze(view.haze, {height, height, Farthest}, fromEye.z.DotWith(view.towardsSun), 1000);
    constexpr float shrink = 1 / 350.f; // the last metres in which they grow
    float constants[5][4] = {{aside.x, aside.y, aside.z, 0},
                             {up.x, up.y, up.z, 0},
                             {},
                             {-shrink, static_cast<float>(Farthest) * shrink, 0, 1},
                             {}};
    DrawGroves(view, Farthest, constants);
    DevSetFogEnabled(0);
}
