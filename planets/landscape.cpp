#include "planets/landscape.h"

#include "engine/render/state_scope.h"
#include "engine/render/texture_loading.h"
#include "planets/globe.h"
#include "planets/land_shader.h"
#include "planets/spherical.h"
#include "platform/files.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <map>
#include <numbers>
#include <numeric>

namespace {

constexpr int Cells = 64, Points = Cells + 1; // along a side of a grid
constexpr double FinestCell = 8;              // metres
constexpr int GridCount = 14;
constexpr std::size_t MostPoints = Points * Points + 1200; // of a grid, see SplitMap
constexpr int Blend = 12; // cells at the edge in which a grid becomes like the next one
constexpr double Degrees = std::numbers::pi / 180;
constexpr double FarthestAnchor = 150000; // metres: then the lattice is laid anew

// By kind. Pictures either go on at their edges or are tables.
struct Skin {
    const char *vertexShader, *pixelShader;
    struct Picture {
        const char* key;
        bool goesOn;
    } pictures[4];
    float tileLength;   // of what one stands on, in metres; an earth has its own
    double allTogether; // metres after which everything that is repeated there begins anew
};
constexpr Skin Skins[] = {
    {"vsh\\land.vsh",
     "psh\\land.psh",
     {{"GlobalTex", true}, {"NoiseTex", true}, {"GroundTex", true}, {"AtmTex0", false}},
     0,
     10 * TerrainMaterialSet::PatchLength},
    {"vsh\\mountains.vsh", "psh\\mountains.psh", {}, 60, 240}, // its pictures are those of a MountainSurface
    {"vsh\\billows.vsh",
     "psh\\Gigant.psh",
     {{"GlobalTex0", true}, {"RingsTex0", false}, {"AtmTex1", false}, {"NoiseTex", true}},
     1,
     240}};

int RoundToEven(double value) { return 2 * static_cast<int>(std::floor(value / 2 + 0.5)); }

} // namespace

struct Landscape::Grid {
    double cell = 0;  // metres
    int x = 0, y = 0; // its middle, in cells; always even, so that its corners are corners of the next one
    bool built = false;
    VertexBufferHolder vertices;
    IndexBufferHolder indices;
    UINT triangles = 0;
    float leastWinter = 0, mostWinter = 0;
    std::map<int, std::uint16_t> ownCorners; // cells in which the map begins anew, and their first ones
};

Landscape::Landscape(Kind kind, const std::string& folder, const GroundMap& map, double radius)
    : kind(kind)
    , map(map)
    , radius(radius * 1000)
    , amplitude(ReadPlanetNumber(folder, "amplitude", 10000))
    , airDepth(ReadPlanetNumber(folder, "AirDepth", LandShading().airDepth))
    , tileLength(Skins[kind].tileLength)
    , patternLength(Skins[kind].allTogether)
    , shaders(ShaderPair::FromFiles(Skins[kind].vertexShader, Skins[kind].pixelShader, LandVertexLayout)) {
    for (std::size_t i = 0; i < textures.size(); ++i)
        if (const Skin::Picture& picture = Skins[kind].pictures[i]; picture.key)
            textures[i] = LoadPlanetTexture(folder, picture.key, picture.goesOn);
    if (kind == Earth) {
        glint = ReadWaterGlint(folder);
        materials.emplace(folder, map);
        if (const std::string detail = folder + "ring.dds"; FileExists(detail.c_str()))
            textures[2].reset(LoadTextureFileAs(detail.c_str(), ImageARGB32, 0));
        mapShaders = ShaderPair::FromFiles("vsh\\land.vsh", "psh\\land_geo.psh", LandVertexLayout);
        heightColours = LoadHeightColours();
    }
    for (const SpecialAreas::Area& area : map.GetSpecialAreas().GetAreas())
        areaPictures.emplace_back(
            area.picture.empty() ? nullptr : LoadTextureFileAs(area.picture.c_str(), ImageARGB32, 0));
    if (!areaPictures.empty())
        areaShaders = ShaderPair::FromFiles("vsh\\land.vsh", "psh\\land_area.psh", LandVertexLayout);
    for (int i = 0; i < GridCount; ++i) {
        grids.push_back(std::make_unique<Grid>());
        grids.back()->cell = FinestCell * (1 << i);
    }
}

Landscape::~Landscape() = default;

void Landscape::Release() {
    anchored = false;
    for (const auto& grid : grids) {
        grid->built = false;
        grid->vertices.reset();
        grid->indices.reset();
    }
    first = drawn = end = 0;
}

// ---- The lattice: its lines leave the anchor straight, along the globe

Landscape::OnLattice Landscape::Find(const TVector<double>& direction) const {
    const double across = direction.DotWith(right), along = direction.DotWith(ahead),
                 aside = std::hypot(across, along);
    const double stretch = aside > 0 ? std::asin(std::min(aside, 1.0)) / aside * radius : 0;
    return {across * stretch, along * stretch};
}

void Landscape::Anchor(const TVector<double>& towards) {
    // What lies on the ground stays where it is under a camera that flies on.
    const OnLattice before = anchored ? Find(towards) : OnLattice{};
    pattern = {std::fmod(pattern.x + before.x, patternLength),
               std::fmod(pattern.y + before.y, patternLength)};
    up = towards;
    const TVector<double> north = std::abs(up.y) < 0.99 ? TVector<double>{0, 1, 0} : TVector<double>{1, 0, 0};
    north.Cross(right, up);
    right.Normalize();
    up.Cross(ahead, right);
    origin = up * radius;
    anchorPlace = GroundMap::PlaceOf(up);
    anchored = true;
    for (const auto& grid : grids)
        grid->built = false;
}

Landscape::Spot Landscape::SpotAt(double x, double y, double finest) const {
    const double distance = std::hypot(x, y), angle = distance / radius;
    const double aside = distance > 0 ? std::sin(angle) / distance : 0;
    Spot spot;
    spot.up = up * std::cos(angle) + right * (x * aside) + ahead * (y * aside);
    spot.ground = map.SurfaceAt(GroundMap::PlaceOf(spot.up), finest);
    spot.position = PlaceAt(spot.up, spot.ground.height);
    return spot;
}

// Only clouds have no sea that covers what is lower.
N5mVector Landscape::PlaceAt(const TVector<double>& direction, double height) const {
    return (direction * (radius + (kind == Gas ? height : std::max(height, 0.0))) - origin).ToFloat();
}

void Landscape::ChooseGrids(double height, double overGround) {
    // From high up nobody sees small cells, and the horizon is farther away.
    const double smallest = std::max(overGround / 90, FinestCell);
    const double horizon = std::sqrt(2 * radius * std::max(height, 0.0)) * 1.05 + 40000;
    std::size_t newFirst = 0;
    while (newFirst + 5 < grids.size() && grids[newFirst + 1]->cell <= smallest)
        ++newFirst;
    std::size_t newEnd = newFirst + 1;
    while (newEnd < grids.size() && grids[newEnd - 1]->cell * (Cells / 2 - 2) < horizon)
        ++newEnd;
    if (newFirst == first && newEnd == end)
        return;
    for (std::size_t i = 0; i < grids.size(); ++i)
        if (i < newFirst || i >= newEnd)
            grids[i]->built = false;
    first = newFirst;
    end = newEnd;
}

bool Landscape::IsReady() const { return anchored && drawn < end; }

void Landscape::Follow(const TVector<double>& cameraKilometres, int budget) {
    const TVector<double> camera = cameraKilometres * 1000;
    const double height = camera.Length() - radius;
    TVector<double> towards;
    TVector<double>::GetNormalized(towards, camera);
    const double away = std::acos(std::clamp(towards.DotWith(up), -1.0, 1.0)) * radius;
    const bool wasReady = IsReady();
    const bool anew = !anchored || away > FarthestAnchor;
    if (anew)
        Anchor(towards);
    const std::size_t before[] = {first, end};
    ChooseGrids(height, height - std::max(map.HeightAt(GroundMap::PlaceOf(towards)), 0.0));

    const auto [x, y] = Find(towards);
    if (anew && first < end) // under the camera's feet there is no time to wait
        budget = wasReady ? GridCount : budget;
    bool changed = before[0] != first || before[1] != end;
    // The coarsest first: a finer one must lie inside of it.
    for (std::size_t i = end; i-- > first && budget > 0;) {
        Grid& grid = *grids[i];
        const int column = RoundToEven(x / grid.cell), row = RoundToEven(y / grid.cell);
        if (grid.built && std::abs(column - grid.x) < 4 && std::abs(row - grid.y) < 4)
            continue;
        Build(grid, column, row);
        changed = true;
        --budget;
    }
    if (changed)
        Connect();
}

void Landscape::Build(Grid& grid, int middleX, int middleY) {
    grid.x = middleX;
    grid.y = middleY;
    constexpr int row = Points + 2; // one more on each side, for the slopes
    std::vector<Spot> spots(static_cast<std::size_t>(row * row));
    const auto at = [&](int x, int y) -> Spot& {
        return spots[static_cast<std::size_t>((y + 1) * row + x + 1)];
    };
    const auto place = [&](int x, int y, double finest) {
        return SpotAt((middleX - Cells / 2 + x) * grid.cell, (middleY - Cells / 2 + y) * grid.cell, finest);
    };
    for (int y = -1; y <= Points; ++y)
        for (int x = -1; x <= Points; ++x)
            at(x, y) = place(x, y, x < 0 || y < 0 || x > Cells || y > Cells ? grid.cell * 2 : grid.cell);

    // Towards its edge the grid takes the heights of the next one, which knows every second point.
    const auto edge = [](int x, int y) { return std::min(std::min(x, y), std::min(Cells - x, Cells - y)); };
    const auto lift = [&](Spot& spot, double height) {
        spot.ground.height = height;
        spot.position = PlaceAt(spot.up, height);
    };
    for (int y = 0; y <= Cells; y += 2)
        for (int x = 0; x <= Cells; x += 2)
            if (const int inside = edge(x, y); inside < Blend) {
                Spot& spot = at(x, y);
                const double coarse = map.HeightAt(GroundMap::PlaceOf(spot.up), grid.cell * 2);
                lift(spot, std::lerp(coarse, spot.ground.height, static_cast<double>(inside) / Blend));
            }
    for (int y = 0; y <= Cells; ++y)
        for (int x = 0; x <= Cells; ++x) {
            const int inside = edge(x, y);
            if (inside >= Blend || (x % 2 == 0 && y % 2 == 0))
                continue;
            const Spot &a = at(x - x % 2, y - y % 2), &b = at(x + x % 2, y + y % 2);
            Spot& spot = at(x, y);
            lift(spot, std::lerp((a.ground.height + b.ground.height) / 2, spot.ground.height,
                                 static_cast<double>(inside) / Blend));
        }

    std::vector<LandVertex> vertices;
    vertices.reserve(static_cast<std::size_t>(Points * Points));
    grid.leastWinter = 1;
    grid.mostWinter = -1;
    for (int y = 0; y <= Cells; ++y)
        for (int x = 0; x <= Cells; ++x) {
            const Spot& spot = at(x, y);
            N5mVector normal;
            (at(x, y + 1).position - at(x, y - 1).position)
                .Cross(normal, at(x + 1, y).position - at(x - 1, y).position);
            NormalizeFloatVector(normal, normal);
            if (Widen(normal).DotWith(spot.up) < 0)
                normal = -normal;
            const GroundMap::Place on = GroundMap::PlaceOf(spot.up);
            const double u =
                on.u - std::round(on.u - anchorPlace.u); // without a jump where the map begins anew
            vertices.push_back({spot.position, normal, static_cast<float>(u), static_cast<float>(on.v),
                                static_cast<float>((middleX - Cells / 2 + x) * grid.cell + pattern.x),
                                static_cast<float>((middleY - Cells / 2 + y) * grid.cell + pattern.y),
                                static_cast<float>(spot.ground.height)});
            if (!materials)
                continue;
            LandVertex& vertex = vertices.back();
            vertex.reliefU = static_cast<float>(u - anchorPlace.u);
            vertex.reliefV = static_cast<float>(on.v - anchorPlace.v);
            vertex.rough = static_cast<float>(spot.ground.rough);
            vertex.green = static_cast<float>(map.CoverAt(on));
            vertex.winter = static_cast<float>(map.WinterAt(on));
            vertex.unslanted = static_cast<float>(1 - spot.ground.own);
            grid.leastWinter = std::min(grid.leastWinter, vertex.winter);
            grid.mostWinter = std::max(grid.mostWinter, vertex.winter);
        }
    SplitMap(grid, vertices);
    if (!grid.vertices) {
        grid.vertices = MakeVertexBuffer(vertices);
    } else {
        void* data = nullptr;
        DevLockBuffer(grid.vertices.get(), data);
        std::memcpy(data, vertices.data(), vertices.size() * sizeof(LandVertex));
        DevUnlockBuffer(grid.vertices.get());
    }
    grid.built = true;
}

// Where the next finer grid begins in this one, in cells of this one.
Landscape::Corner Landscape::FindCorner(const Grid& grid, const Grid& finer) {
    return {(finer.x - Cells / 2) / 2 - (grid.x - Cells / 2),
            (finer.y - Cells / 2) / 2 - (grid.y - Cells / 2)};
}

// Along its edge a grid uses only the points that the next one has, too: between others the ground would
// have cracks.
static std::uint16_t PointAt(int x, int y) {
    if (y == 0 || y == Cells)
        x -= x % 2;
    if (x == 0 || x == Cells)
        y -= y % 2;
    return static_cast<std::uint16_t>(y * Points + x);
}

static std::array<std::uint16_t, 4> CornersOf(int x, int y) {
    return {PointAt(x, y), PointAt(x + 1, y), PointAt(x + 1, y + 1), PointAt(x, y + 1)};
}

// Behind a pole the map begins anew. Cells there have corners of their own: else all of it would be squeezed
// into them.
void Landscape::SplitMap(Grid& grid, std::vector<LandVertex>& vertices) {
    grid.ownCorners.clear();
    for (int cell = 0; cell < Cells * Cells && vertices.size() + 4 <= MostPoints; ++cell) {
        const auto corners = CornersOf(cell % Cells, cell / Cells);
        const float u = vertices[corners[0]].u;
        if (std::ranges::none_of(corners,
                                 [&](int i) { return std::abs(vertices[std::size_t(i)].u - u) > 0.5f; }))
            continue;
        grid.ownCorners[cell] = static_cast<std::uint16_t>(vertices.size());
        for (const std::uint16_t corner : corners) {
            LandVertex own = vertices[corner];
            const float turns = std::round(own.u - u);
            own.u -= turns;
            own.reliefU -= turns;
            vertices.push_back(own);
        }
    }
    vertices.resize(MostPoints);
}

void Landscape::Connect() {
    // Behind a fast camera the finest grids may be left so far that they don't fit into the next ones.
    drawn = end;
    while (drawn > first && grids[drawn - 1]->built) {
        if (drawn < end) {
            const auto [left, low] = FindCorner(*grids[drawn], *grids[drawn - 1]);
            if (std::min(left, low) < Blend || std::max(left, low) + Cells / 2 > Cells - Blend)
                break;
        }
        --drawn;
    }
    const Grid* finer = nullptr;
    for (std::size_t i = drawn; i < end; ++i) {
        Grid& grid = *grids[i];
        const auto [left, low] = finer ? FindCorner(grid, *finer) : Corner{Cells, Cells};
        std::vector<std::uint16_t> indices;
        for (int y = 0; y < Cells; ++y)
            for (int x = 0; x < Cells; ++x) {
                if (x >= left && x < left + Cells / 2 && y >= low && y < low + Cells / 2)
                    continue;
                std::array<std::uint16_t, 4> corners = CornersOf(x, y);
                if (const auto own = grid.ownCorners.find(y * Cells + x); own != grid.ownCorners.end())
                    std::iota(corners.begin(), corners.end(), own->second);
                for (const int corner : {0, 1, 2, 0, 2, 3})
                    indices.push_back(corners[corner]);
            }
        grid.triangles = static_cast<UINT>(indices.size() / 3);
        grid.indices = MakeIndexBuffer(indices);
        finer = &grid;
    }
}

void Landscape::Draw(const BodyView& view, Areas areas) const {
    if (!shaders || !anchored)
        return;
    constexpr float repeats = 32;
    const double height = view.camera.Length() * 1000 - radius;
    // From space nobody sees the slopes of a planet.
    const double slopes = std::clamp((60000 - height) / 30000, 0.0, 1.0);
    // The globe takes all of the air, also what is above the camera.
    const double air = kind == Earth ? airDepth * (1 + 0.12 * (1 - slopes)) : airDepth;
    SetLandConstants(view, {origin, radius, repeats,
                            materials ? materials->GetTileLength() : static_cast<float>(tileLength),
                            static_cast<float>(slopes), static_cast<float>(air)});

    // From space the globe shows none of the woods and fields.
    const float part = static_cast<float>(slopes), look[4] = {1.4f + 0.5f * part, part, part, glint};
    DevSetPixelShaderConstants(3, look, 1);
    if (!constants.empty())
        DevSetPixelShaderConstants(3, &constants[0].x, static_cast<UINT>(constants.size()));
    StateScope states;
    states.SetDepth(StateScope::DepthWritten);
    states.Render(D3DRS_ALPHABLENDENABLE, 0);
    states.Render(D3DRS_CULLMODE, D3DCULL_NONE);
    states.Render(D3DRS_FOGENABLE, 0);
    for (DWORD stage = 0; stage < textures.size(); ++stage) {
        if (!Skins[kind].pictures[stage].key)
            continue;
        const bool goesOn = Skins[kind].pictures[stage].goesOn;
        if (goesOn)
            states.Wrap(stage);
        else
            states.Clamp(stage);
        states.Filter(stage, D3DTEXF_LINEAR, goesOn ? D3DTEXF_POINT : D3DTEXF_NONE);
        DevSetTexture(textures[stage].get(), stage);
    }
    shaders.Bind();
    if (materials)
        DrawSeasons(view, part);
    else
        DrawGrids();
    DrawAreas(view, areas);
    DevSetIndexBuffer(nullptr);
    ShaderPair::Unbind();
    for (DWORD stage = 0; stage < textures.size(); ++stage)
        DevSetTexture(nullptr, stage);
}

// Where both meet, winter lies over the summer's ground.
void Landscape::DrawSeasons(const BodyView& view, float part) const {
    constexpr DWORD layers = 4, relief = 5;
    StateScope states;
    for (const DWORD stage : {layers, relief}) {
        states.Wrap(stage);
        states.Filter(stage, D3DTEXF_LINEAR, D3DTEXF_POINT);
    }
    DevSetTexture(materials->GetRelief(), relief);
    materials->SetVertexConstants(anchorPlace);
    using Season = TerrainMaterialSet::Season;
    for (const Season season : {TerrainMaterialSet::Summer, TerrainMaterialSet::Winter}) {
        if (season == TerrainMaterialSet::Winter) {
            if (!materials->Has(season))
                break;
            states.Blend(D3DBLEND_SRCALPHA, D3DBLEND_INVSRCALPHA);
        }
        DevSetTexture(materials->GetLayers(season), layers);
        materials->SetPixelConstants(season, view.camera, view.towardsSun, part);
        for (std::size_t i = drawn; i < end; ++i)
            if (season == TerrainMaterialSet::Summer ? grids[i]->leastWinter < 1 : grids[i]->mostWinter > -1)
                DrawGrid(*grids[i]);
    }
    DevSetTexture(nullptr, layers);
    DevSetTexture(nullptr, relief);
}

void Landscape::DrawGrid(const Grid& grid) const {
    DevGetDevice()->SetStreamSource(0, grid.vertices.get(), 0, sizeof(LandVertex));
    DevSetIndexBuffer(grid.indices.get());
    DevDrawIndexed(D3DPT_TRIANGLELIST, 0, MostPoints, 0, grid.triangles);
}

void Landscape::DrawGrids(double x, double y, double reach) const {
    // Whether the square lies in a grid, or touches it at least.
    const auto covers = [&](const Grid& grid, double part) {
        const double half = Cells / 2 * grid.cell + part * reach;
        return std::abs(x - grid.x * grid.cell) < half && std::abs(y - grid.y * grid.cell) < half;
    };
    for (std::size_t i = drawn; i < end; ++i) {
        const Grid& grid = *grids[i];
        if (!grid.indices || !covers(grid, 1))
            continue;
        DrawGrid(grid);
        if (covers(grid, -1)) // the coarser ones have a hole there
            break;
    }
}

// Over the ground that was just drawn, with its constants and pictures.
void Landscape::DrawAreas(const BodyView& view, Areas which) const {
    constexpr double seenFrom = 80; // kilometres
    if (!areaShaders)
        return;
    StateScope states;
    states.SetDepth(StateScope::DepthTested);
    states.Blend(D3DBLEND_SRCALPHA, D3DBLEND_INVSRCALPHA);
    states.Clamp(0);
    const std::vector<SpecialAreas::Area>& areas = map.GetSpecialAreas().GetAreas();
    for (std::size_t i = areas.size(); i-- > 0;) { // the first one lies over the others
        const SpecialAreas::Area& area = areas[i];
        const TVector<double> way =
            SphericalToDirection({(90 - area.latitude) * Degrees, area.longitude * Degrees});
        const bool isNear = (way * (radius * 0.001) - view.camera).Length() <= seenFrom;
        if (!areaPictures[i] || !(isNear || which == AllAreas))
            continue;
        // Half the globe is 1 on the map, and 180 degrees.
        const GroundMap::Place on = GroundMap::PlaceOf(way);
        const double scale = 90 / area.size, u = on.u - std::round(on.u - anchorPlace.u);
        const float place[4] = {static_cast<float>(scale), static_cast<float>(scale),
                                static_cast<float>(0.5 - u * scale), static_cast<float>(0.5 - on.v * scale)};
        DevSetTexture(areaPictures[i].get(), 0);
        areaShaders.Bind();
        DevSetPixelShaderConstants(4, place, 1);
        const float detail[4] = {materials ? materials->GetDetailRepeats() : 1};
        DevSetPixelShaderConstants(5, detail, 1);
        if (isNear)
            DrawGrids(way.DotWith(right) * radius, way.DotWith(ahead) * radius,
                      area.size * Degrees * radius * 1.1);
        else
            DrawGrids();
    }
}

void Landscape::DrawAgain(const BodyView& view, const TVector<double>& place, double reach) const {
    SetVertexMatrix(0, MakeClipMatrix(PlaceLand(view, origin), view.projection));
    DrawGrids(place.DotWith(right), place.DotWith(ahead), reach);
    DevSetIndexBuffer(nullptr);
}

void Landscape::DrawMap(const BodyView& view) const {
    if (!mapShaders || !anchored)
        return;
    constexpr float lines = 1800; // from pole to pole
    SetLandConstants(view, {origin, radius, 1, 1, 1, 0});
    const float look[4] = {view.mapLight, HeightColourScale / static_cast<float>(amplitude), lines, 0};
    DevSetPixelShaderConstants(3, look, 1);
    StateScope states;
    states.SetDepth(StateScope::DepthWritten);
    states.Render(D3DRS_ALPHABLENDENABLE, 0);
    states.Render(D3DRS_CULLMODE, D3DCULL_NONE);
    states.Render(D3DRS_FOGENABLE, 0);
    states.Clamp(0);
    states.Filter(0, D3DTEXF_LINEAR, D3DTEXF_NONE);
    DevSetTexture(heightColours.get(), 0);
    mapShaders.Bind();
    DrawGrids();
    DevSetIndexBuffer(nullptr);
    ShaderPair::Unbind();
    DevSetTexture(nullptr, 0);
}

void DrawAlike(Landscape* near, Globe& globe, const std::vector<D3DXVECTOR4>& look, const BodyView& view) {
    if (near) {
        near->SetConstants(look);
        near->Draw(view);
    } else {
        globe.SetConstants(look);
        globe.Draw(view);
    }
}
