#include "planets/forest.h"

#include "engine/core/random.h"
#include "engine/render/frustum.h"
#include "planets/globe.h"
#include "planets/picture_pass.h"

#include <algorithm>
#include <cmath>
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
};
constexpr D3DVERTEXELEMENT9 Layout[] = {{0, 0, D3DDECLTYPE_FLOAT3, 0, D3DDECLUSAGE_POSITION, 0},
                                        {0, 12, D3DDECLTYPE_FLOAT4, 0, D3DDECLUSAGE_TEXCOORD, 0},
                                        {0, 28, D3DDECLTYPE_FLOAT1, 0, D3DDECLUSAGE_TEXCOORD, 1},
                                        D3DDECL_END()};

void AddTree(std::vector<Vertex>& vertices, const N5mVector& foot, float height, int kind, float shade) {
    const float half = height * 0.32f, left = static_cast<float>(kind % Columns) / Columns,
                right = left + 1.0f / Columns, low = kind < Columns ? 0 : 0.5f, high = low + 0.5f;
    const Vertex corners[] = {{foot, -half, -0.3f, left, low, shade},
                              {foot, half, -0.3f, right, low, shade},
                              {foot, half, height, right, high, shade},
                              {foot, -half, height, left, high, shade}};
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
    , indices(MakeIndices()) {}

int Forest::ColumnsOf(int ring) const {
    const double latitude = (ring + 0.5) * CellSize / radius - std::numbers::pi / 2;
    return std::max(static_cast<int>(2 * std::numbers::pi * radius * std::cos(latitude) / CellSize), 1);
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
        AddTree(vertices, (up * (radius + height) - grove.origin).ToFloat(),
                static_cast<float>(7 + 13 * size), column + (FirsAt(place, height) > sort ? 0 : Columns),
                static_cast<float>(0.65 + 0.35 * shade));
    }
    if (!vertices.empty())
        grove.trees = MakeVertexBuffer(vertices);
    grove.count = static_cast<UINT>(vertices.size() / 4);
    return grove;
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
    const auto half = [&](float sun, float ambient) { return (sun * day * 1.9f + ambient) / 2; };
    const float light[4] = {half(view.sun.r, view.ambient.r), half(view.sun.g, view.ambient.g),
                            half(view.sun.b, view.ambient.b), 0.5f};
    DevSetPixelShaderConstants(0, light, 1);

    PicturePass pass(shaders, picture.get(), StateScope::DepthWritten, PicturePass::Cut);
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
        const N5mVector away = offset.ToFloat();
        if (grove.count == 0 || !frustum.TestSphere((offset * 0.001).ToFloat(), 0.4f))
            continue;
        TVector<double> placed;
        (offset * 0.001).TransformPoint(placed, view.toEye);
        const N5mMatrix place{view.toEye.x * 0.001f, view.toEye.y * 0.001f, view.toEye.z * 0.001f,
                              placed.ToFloat()};
        SetVertexMatrix(0, MakeClipMatrix(place, view.projection));
        constexpr float shrink = 1 / 350.f; // the last metres in which they grow
        const float constants[4][4] = {{aside.x, aside.y, aside.z, 0},
                                       {up.x, up.y, up.z, 0},
                                       {away.x, away.y, away.z, 0},
                                       {-shrink, static_cast<float>(Farthest) * shrink, 0, 1}};
        DevSetVertexShaderConstants(4, constants[0], 4);
        DevGetDevice()->SetStreamSource(0, grove.trees.get(), 0, sizeof(Vertex));
        DevDrawIndexed(D3DPT_TRIANGLELIST, 0, 4 * grove.count, 0, 2 * grove.count);
    }
    DevSetIndexBuffer(nullptr);
}
