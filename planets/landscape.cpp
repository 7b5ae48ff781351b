/*
 * Draws the ground of a planet from near by, out of a lattice of grids that is built anew bit by
 * bit as the camera moves. Follow has to come first: it lays the lattice, and a second one that
 * takes over when the camera has gone far, while the public drawing methods return at once as long
 * as there is none. These set constants, pictures and shaders, then a Sight picks the blocks in
 * view and DrawBlocks sends them to the device. An earth is drawn by season and by kind of ground,
 * the other planets with one set of shaders, and special areas are blended over the result.
 * Vertices are in metres from the lattice's origin, but the camera is in kilometres from the
 * planet's middle, so many lines convert by 1000.
 */
#include "planets/landscape.h"

#include "effects/water_surface.h"
#include "engine/core/spherical.h"
#include "engine/render/state_scope.h"
#include "engine/render/texture_loading.h"
#include "planets/globe.h"
#include "planets/mountain_surface.h"
#include "planets/planet_planes.h"
#include "planets/sea_colours.h"
#include "platform/files.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <iterator>
#include <numbers>
#include <numeric>

namespace {

constexpr double Degrees = std::numbers::pi / 180;
// How far the camera may go from where a lattice touches the globe before Follow begins another.
// At three times as much, 450 km, the old one is thrown away at once.
constexpr double FarthestTouch = 150000; // metres

// By kind. Pictures either go on at their edges or are tables.
struct Skin {
    const char *vertexShader, *pixelShader; // an earth has others for each distance
    // A picture's index is also its texture stage. Without a key the stage stays unused, both when
    // loading and in Draw.
    struct Picture {
        const char* key;
        bool goesOn;
    } pictures[4];
    float tileLength;   // of what one stands on, in metres; an earth has its own
    // It holds a whole number of tiles, or the pictures would jump where the pattern begins anew:
    // for Rock 240 / 60 = 4 tiles, for Gas 240.
    double allTogether; // metres after which everything that is repeated there begins anew
    double afarFrom;    // metres over the ground, see DetailShaders
};
// Indexed by Landscape::Kind, so the order has to be Earth, Rock, Gas.
constexpr Skin Skins[] = {
    {nullptr,
     nullptr,
     {{"GlobalTex", true}, {"NoiseTex", true}, {"GroundTex", true}, {"AtmTex0", false}},
     0,
     10 * TerrainMaterialSet::PatchLength,
     DetailShaders::Never},
    // Its pictures are those of a MountainSurface.
    {"vsh\\mountains.vsh", "psh\\mountains.psh", {}, 60, 240, 1000 * MountainSurface::DetailsUpTo},
    {"vsh\\billows.vsh",
     "psh\\Gigant.psh",
     {{"GlobalTex0", true}, {"RingsTex0", false}, {"AtmTex1", false}, {"NoiseTex", true}},
     1,
     240,
     DetailShaders::Never}};

constexpr DWORD LandStage = 0, NoiseStage = 1, GroundStage = 2, AirStage = 3; // the others are an earth's

// Where the clouds' billows begin, for "vsh\\billows.vsh", which repeats them so often.
void SetBillowConstants(const GroundMap::Place& origin) {
    // Only the fraction of each product is sent, as whole repeats change nothing in a picture that
    // goes on, and a float would lose its last digits beside them. With u = 0.3 and 211 repeats,
    // 63.3 becomes 0.3.
    constexpr double repeats[] = {211, 1747, 12229};
    // Filled in pairs of u and v, straight through both rows: the first two pairs are in c12, the
    // third is in the first half of c13, and the rest stays 0.
    float begins[2][4]{};
    float* next = begins[0];
    for (const double count : repeats)
        for (const double place : {origin.u * count, origin.v * count})
            *next++ = static_cast<float>(place - std::floor(place));
    DevSetVertexShaderConstants(12, begins[0], 2);
}

// For "vsh\\mountains.vsh".
void SetLineConstants(const LandLattice& lattice) {
    // Each line of the lattice takes one constant, from c12 on, in the order in which GetLines has
    // them.
    UINT next = 12;
    for (const TVector<double>& line : lattice.GetLines()) {
        const N5mVector way = line.ToFloat();
        const float constant[4] = {way.x, way.y, way.z, 0};
        DevSetVertexShaderConstants(next++, constant, 1);
    }
}

// How much of the sun is above the sea's horizon, for a planet of so many metres.
float GetSunOverSea(const BodyView& view, double radius) {
    constexpr double glow = 0.03; // below the horizon, as a sine
    // The height is in radii of the planet, not metres: the root of twice this number is nearly
    // the angle by which the horizon sinks below the level.
    const double distance = view.camera.Length(), height = distance * 1000 / radius - 1;
    // The sine of the sun's height where the camera is. At 0.005 radii the horizon lies 0.1 lower:
    // a sine of -0.1 still gives 1, and -0.13 gives 0. Below sea level the height counts as 0, as
    // there is no root of a negative number.
    const double sunHeight = view.camera.DotWith(Widen(view.towardsSun)) / distance;
    return static_cast<float>(
        std::clamp((sunHeight + std::sqrt(2 * std::max(height, 0.0))) / glow + 1, 0.0, 1.0));
}

} // namespace

// The radius comes in kilometres and is kept in metres; inside this body the name still means the
// parameter. The map is kept as a reference and has to live longer than the landscape. Nothing can
// be drawn yet, since the lattice is first laid by Follow.
Landscape::Landscape(Kind kind, const std::string& folder, const GroundMap& map, double radius,
                     const N5mVector& air)
    : kind(kind)
    , map(map)
    , radius(radius * 1000)
    , middle(map.GetMiddle())
    , amplitude(ReadPlanetNumber(folder, "amplitude", 10000))
    , airDepth(ReadAirDepth(folder))
    , tileLength(Skins[kind].tileLength)
    , patternLength(Skins[kind].allTogether) {
    // An earth has no shaders in its skin: its ground is drawn with those of its rings.
    if (kind != Earth)
        shaders = DetailShaders(Skins[kind].vertexShader, Skins[kind].pixelShader, LandVertexLayout,
                                Skins[kind].afarFrom, HasGlobalMap(folder));
    // Of an earth only the ground's picture is loaded here, since the other three are made from
    // its colours, noise and air below.
    for (std::size_t i = 0; i < textures.size(); ++i)
        if (const Skin::Picture& picture = Skins[kind].pictures[i];
            picture.key && (kind != Earth || i == GroundStage))
            textures[i] = kind == Gas && i == LandStage
                              ? LoadGasTexture(folder)
                              : LoadPlanetTexture(folder, picture.key, picture.goesOn);
    if (kind == Earth) {
        colours.emplace(folder, map);
        textures[LandStage] = colours->MakeTexture();
        textures[NoiseStage] = LoadNoiseTexture(folder);
        textures[AirStage] = LoadAirTexture(folder, "AtmTex0", air);
        // One plain colour for each stage before the air's, used only where nothing could be
        // loaded, so that these stages are not left without a picture.
        constexpr std::uint32_t missing[AirStage] = {GlobeColours::Missing, 0x80808080, 0x80808080};
        for (std::size_t i = 0; i < AirStage; ++i)
            if (!textures[i])
                textures[i] = MakePlainTexture(missing[i]);
        glint = ReadWaterGlint(folder);
        seaColour = SeaColours(folder).deep;
        waveColour = WaterSurface::ReadMeanColour(folder);
        // The materials have to be there before the rings, which are looked up by them.
        materials.emplace(folder, map);
        rings = LandRings::Find(*materials);
        // A grain of the planet's own replaces the ground's picture only if it could be loaded;
        // otherwise the one from above stays.
        if (const std::string detail = folder + "ring.dds"; FileExists(detail.c_str()))
            if (TextureHolder grain(LoadTextureFileAs(detail.c_str(), ImageARGB32, 0)); grain)
                textures[GroundStage] = std::move(grain);
        // Only an earth gets these two sets of shaders, so for the other kinds DrawMap and
        // DrawPlanes return without drawing.
        mapShaders = ShaderPair::FromFiles("vsh\\land.vsh", "psh\\land_geo.psh", LandVertexLayout);
        planeShaders = PlanetPlanes::Shaders("vsh\\land.vsh", "psh\\land_planes.psh", LandVertexLayout);
        heightColours = LoadHeightColours();
    }
    // An area without a picture still gets an empty entry, because DrawAreas uses the same index
    // for both lists.
    for (const SpecialAreas::Area& area : map.GetSpecialAreas().GetAreas())
        areaPictures.push_back(area.picture.empty() ? nullptr : LoadSurfaceTexture(area.picture));
    if (!areaPictures.empty())
        areaShaders = ShaderPair::FromFiles("vsh\\land.vsh", "psh\\land_area.psh", LandVertexLayout);
}

void Landscape::Release() {
    // With both gone IsReady says no, and the next call of Follow lays a lattice from nothing.
    lattice.reset();
    next.reset();
}

bool Landscape::IsReady() const { return lattice && lattice->IsReady(); }

void Landscape::Follow(const TVector<double>& camera, int budget) {
    // Lattices are laid and compared by direction alone; the height above the ground goes to them
    // separately.
    TVector<double> towards;
    TVector<double>::GetNormalized(towards, camera);
    const double height = camera.Length() * 1000 - radius;
    // A new lattice gets the one it follows, or null when there is nothing to go on from. Only an
    // earth has colours to hand over.
    const auto lay = [&](const LandLattice* before) {
        return std::make_unique<LandLattice>(
            LandLattice::Kind{kind != Gas, kind == Earth, patternLength, colours ? &*colours : nullptr}, map,
            radius, towards, before);
    };
    // After a jump the old grids are of no use where the camera is now, and a successor that was
    // begun for the old place goes with them.
    if (!lattice || lattice->GetDistance(towards) > 3 * FarthestTouch) {
        lattice = lay(nullptr);
        next.reset();
    }
    // Far from where it touches the globe a lattice is bent. Another one takes its place once it is as fine.
    if (!next && lattice->GetDistance(towards) > FarthestTouch)
        next = lay(lattice.get());
    // The old lattice is still the one that is drawn, so both are kept up to date. The new one
    // gets the larger half: of a budget of 3 it has 2, and of 1 it has all.
    if (next) {
        next->Follow(towards, height, budget - budget / 2);
        if (next->IsAsFineAs(*lattice))
            lattice = std::move(next);
    }
    // Once the successor has been moved here, next is empty and the lattice gets the whole budget
    // again.
    lattice->Follow(towards, height, next ? budget / 2 : budget);
}

LandShading Landscape::GetShading(const BodyView& view) const {
    // Everything below fades with this height in metres, so nothing appears at once. For an earth
    // at 67 km the slopes are at (72 - 67) / 10 = 0.5.
    const double height = view.camera.Length() * 1000 - radius;
    // From space nobody sees the slopes of a planet. Those of an earth are there when its planes give way.
    const double slopes = kind == Earth ? std::clamp((72000 - height) / 10000, 0.0, 1.0)
                                        : std::clamp((60000 - height) / 30000, 0.0, 1.0);
    // The air is wholly that of the globe from 35 km up, and not at all below 10 km.
    const double globeAir = kind == Earth ? std::clamp((height - 10000) / 25000, 0.0, 1.0) : 0;
    // Its ground is level: hills grow on the way down.
    const double lowered = kind == Earth  ? std::clamp((height - 54000) / 16000, 0.0, 1.0)
                           : kind == Rock ? std::clamp(height / radius / 0.03 - 1, 0.0, 1.0)
                                          : 0;
    // The lattice is used without asking, so callers have to see to it that there is one. The
    // values are in the order of LandShading's members. An earth takes the length of its tiles
    // from its materials, not from SetTiles.
    return {lattice->GetOrigin(),
            radius,
            materials ? materials->GetTileLength() : static_cast<float>(tileLength),
            static_cast<float>(slopes),
            static_cast<float>(airDepth),
            static_cast<float>(lowered),
            static_cast<float>(middle),
            static_cast<float>(globeAir)};
}

void Landscape::Draw(const BodyView& view, Areas areas) const {
    // For an earth its rings decide whether there is anything to draw with, for the others their
    // own shaders.
    if (!lattice || !(rings ? bool(*rings) : bool(shaders)))
        return;
    const LandShading shading = GetShading(view);
    SetLandConstants(view, shading);
    if (kind == Gas)
        SetBillowConstants(lattice->GetOriginOnMap());
    else if (kind == Rock)
        SetLineConstants(*lattice);

    // From space the globe shows none of the woods and fields.
    TVector<double> up;
    TVector<double>::GetNormalized(up, view.camera);
    const auto sunHeight = static_cast<float>(up.DotWith(Widen(view.towardsSun)));
    const double height = view.camera.Length() * 1000 - radius;
    // From high up ice is lit as if the sun stood overhead, and as the slopes appear the light
    // goes over to that of the sun's true height.
    const float part = shading.slopes, shining = glint * GetSunOverSea(view, radius),
                look[4] = {1.4f + 0.5f * part, part, shining,
                           std::lerp(GetIceLight(1), GetIceLight(sunHeight), part) - 1};
    DevSetPixelShaderConstants(3, look, 1);
    // On the way down the sea takes the colour of its waves, before these are seen.
    constexpr double allWaves = 2500, noWaves = 12000; // metres of height
    // At 12 km this is 0, at 7250 m it is 0.5, and from 2500 m down it is 1.
    const auto waves = static_cast<float>(std::clamp((noWaves - height) / (noWaves - allWaves), 0.0, 1.0));
    const N5mVector deep = seaColour + (waveColour - seaColour) * waves;
    const float sea[4] = {deep.x, deep.y, deep.z, 0};
    DevSetPixelShaderConstants(28, sea, 1);
    // These come after the others because they replace them: the first value takes the place of
    // look in c3, and a 26th would take that of the sea in c28.
    if (!constants.empty())
        DevSetPixelShaderConstants(3, &constants[0].x, static_cast<UINT>(constants.size()));
    StateScope states;
    states.SetDepth(StateScope::DepthWritten);
    states.Render(D3DRS_ALPHABLENDENABLE, 0);
    states.Plain();
    // Rock has no keys in its skin, so this loop leaves its stages alone.
    for (DWORD stage = 0; stage < textures.size(); ++stage) {
        if (!Skins[kind].pictures[stage].key)
            continue;
        const bool goesOn = Skins[kind].pictures[stage].goesOn;
        if (goesOn)
            states.Wrap(stage);
        else
            states.Clamp(stage);
        // From here a pixel of the whole globe's picture is larger than one of the screen.
        const bool isLarge = kind == Earth && stage == 0, isAir = kind == Earth && stage == AirStage;
        // Pictures that go on use their smaller versions for the distance, while tables have to be
        // read at full size. The whole globe's picture needs none, as it is seen enlarged here.
        states.Filter(stage, isAir ? D3DTEXF_POINT : D3DTEXF_LINEAR,
                      goesOn && !isLarge ? D3DTEXF_POINT : D3DTEXF_NONE);
        DevSetTexture(textures[stage].get(), stage);
    }
    if (materials) {
        DrawSeasons(view, part, areas == AllAreas);
    } else {
        shaders.Bind(lattice->GetHeightOverGround());
        DrawGrids(view);
    }
    // After the ground, since its depths have to be there for the areas to be tested against.
    DrawAreas(view, areas);
    DevSetIndexBuffer(nullptr);
    ShaderPair::Unbind();
    for (DWORD stage = 0; stage < textures.size(); ++stage)
        DevSetTexture(nullptr, stage);
}

// With part below 1 the planes are blended over the ground and leave the depths as they are. With
// 1 they stand alone, so they write depths and need no blending.
void Landscape::DrawPlanes(const BodyView& view, const PlanetPlanes& planes, float part, float coasts) const {
    if (!planeShaders || !lattice)
        return;
    LandShading shading = GetShading(view);
    shading.slopes = 0; // they are painted
    SetLandConstants(view, shading);
    planes.SetVertexConstants(15, shading.origin, radius);
    const float look[4] = {part, coasts, planes.GetNewPart(), glint * GetSunOverSea(view, radius)};
    DevSetPixelShaderConstants(3, look, 1);
    StateScope states;
    states.SetDepth(part < 1 ? StateScope::DepthTested : StateScope::DepthWritten);
    if (part < 1)
        states.Blend(D3DBLEND_SRCALPHA, D3DBLEND_INVSRCALPHA);
    else
        states.Render(D3DRS_ALPHABLENDENABLE, 0);
    states.Plain();
    // Stage 2 is not used here. The air is the same table as in Draw, and is read without
    // smoothing there too.
    for (const auto& [stage, texture] :
         {std::pair{DWORD(0), planes.GetPictures()[0]}, std::pair{DWORD(1), planes.GetPictures()[1]},
          std::pair{AirStage, textures[AirStage].get()}}) {
        states.Clamp(stage);
        states.Filter(stage, stage == AirStage ? D3DTEXF_POINT : D3DTEXF_LINEAR, D3DTEXF_NONE);
        DevSetTexture(texture, stage);
    }
    planeShaders.Bind(planes);
    // At 0 nothing but the coasts can be seen, so only triangles where land and sea meet are sent.
    DrawGrids(view, {.coastsOnly = part == 0});
    DevSetIndexBuffer(nullptr);
    ShaderPair::Unbind();
    for (const DWORD stage : {DWORD(0), DWORD(1), AirStage})
        DevSetTexture(nullptr, stage);
}

// Where both meet, winter lies over the summer's ground. All shaders can be made ready, by drawing with them
// once.
void Landscape::DrawSeasons(const BodyView& view, float part, bool withAllShaders) const {
    // These come after the four stages of Draw, whose pictures stay set meanwhile.
    constexpr DWORD layers = 4, relief = 5;
    constexpr float patches = 0.75f; // beyond it there are none of the other season
    const auto grids = lattice->GetGrids();
    const Sight sight(view, lattice->GetOrigin());
    // Found once for each grid, in the same order as the grids, and then sorted anew for each
    // season and kind.
    std::vector<Blocks> seen;
    for (const auto& grid : grids)
        seen.push_back(sight.Find(*grid));
    StateScope states;
    for (const DWORD stage : {layers, relief}) {
        states.Wrap(stage);
        states.Filter(stage, D3DTEXF_LINEAR, D3DTEXF_POINT);
    }
    // Seen from aside the far ground would be without any grain.
    constexpr float sharper = -1.5f;
    states.Sampler(layers, D3DSAMP_MIPMAPLODBIAS, std::bit_cast<DWORD>(sharper));
    DevSetTexture(materials->GetRelief(), relief);
    materials->SetVertexConstants(lattice->GetReliefStart());
    using Cover = LandLattice::Cover;
    // While slopes are still fading in, everything uses the High ring. After that a block is near
    // only if its closest point may be within the materials' near end; plain ground, reflections
    // and the sea are always far.
    const auto ringOf = [&](const LandLattice::Grid::Block& block) {
        const bool isFar = isPlain || view.isReflection || block.cover == Cover::Sea ||
                           sight.GetDistance(block) > materials->GetNearEnd();
        return part < 1 ? LandRings::High : isFar ? LandRings::Far : LandRings::Near;
    };
    // Only what ringOf can return at this height: three kinds with High, or six with Near and Far.
    std::vector<std::pair<LandRings::Ring, Cover>> kinds;
    for (const auto ring : {LandRings::Near, LandRings::Far, LandRings::High})
        for (const auto cover : {Cover::Land, Cover::Shore, Cover::Sea})
            if ((part < 1) == (ring == LandRings::High))
                kinds.emplace_back(ring, cover);
    // Summer has to be first: it is drawn without blending, and winter is then blended over it.
    // Without winter pictures summer is all there is.
    for (const auto season : {TerrainMaterialSet::Summer, TerrainMaterialSet::Winter}) {
        if (season == TerrainMaterialSet::Winter) {
            if (!materials->Has(season))
                break;
            states.Blend(D3DBLEND_SRCALPHA, D3DBLEND_INVSRCALPHA);
        }
        DevSetTexture(materials->GetLayers(season), layers);
        materials->SetPixelConstants(season, view.camera, view.camera.Length() - radius * 0.001,
                                     view.towardsSun, lattice->HasPolarRelief());
        // Blocks that are surely of one season are drawn once. One with winter from 0.8 to 1 is
        // left out in summer; one from -0.2 to 0.3 is drawn in both.
        const auto isThere = [season](const LandLattice::Grid::Block& block) {
            if (block.cover == Cover::Sea) // it is the same in both
                return season == TerrainMaterialSet::Summer;
            return season == TerrainMaterialSet::Summer ? block.leastWinter < patches
                                                        : block.mostWinter > -patches;
        };
        for (std::size_t i = 0; i < grids.size(); ++i)
            for (const auto& [ring, cover] : kinds) {
                Blocks blocks;
                std::ranges::copy_if(seen[i], std::back_inserter(blocks), [&](const auto* block) {
                    return block->cover == cover && ringOf(*block) == ring && isThere(*block);
                });
                // Binding shaders costs time, so it is not done for a kind of which nothing is
                // seen.
                if (blocks.empty())
                    continue;
                rings->Bind(ring, season, cover);
                DrawBlocks(*grids[i], sight, blocks);
            }
        if (withAllShaders)
            rings->ForEachNew(season, [&] { DrawBlocks(*grids[0], sight, seen[0]); });
    }
    // Draw clears only its own four stages, so these two have to be cleared here.
    DevSetTexture(nullptr, layers);
    DevSetTexture(nullptr, relief);
}

// Differences are taken in doubles and only then made floats, which could not hold a planet's
// radius to the metre's fractions. The reach is half of the square's diagonal, so that its corners
// are within the circle: 1000 m becomes 1414.
Landscape::Sight::Sight(const BodyView& view, const TVector<double>& origin, const PartOfGround& part)
    : fromCamera((origin * 0.001 - view.camera).ToFloat())
    , up(part.towards.ToFloat())
    , middle((part.towards * origin.Length() - origin).ToFloat())
    , reach(static_cast<float>(part.reach * std::numbers::sqrt2))
    , coastsOnly(part.coastsOnly)
    , isCoarse(view.isReflection) {
    frustum.Build(view.toEye, view.projection, true);
}

bool Landscape::Sight::Shows(const LandLattice::Grid::Block& block) const {
    // What points up is taken away from the way, so only the distance along the ground counts and
    // a high mountain is not lost. The default reach is far more than a planet's radius and keeps
    // nothing out.
    const N5mVector way = block.middle - middle;
    if ((coastsOnly && block.coasts.triangles == 0) ||
        (way - up * way.DotWith(up)).Length() > reach + block.radius)
        return false;
    // Floats tell nothing of the far plane.
    return frustum.TestSphere(fromCamera + block.middle * 0.001f, block.radius * 0.001f,
                              N5tFrustum::WithoutDepth) != 0;
}

// The pointers go into the grid's own list and are good only as long as that stays as it is. The
// order is kept, which DrawBlocks needs to join neighbours.
Landscape::Blocks Landscape::Sight::Find(const LandLattice::Grid& grid) const {
    Blocks seen;
    for (const auto& block : grid.blocks)
        if (Shows(block))
            seen.push_back(&block);
    return seen;
}

float Landscape::Sight::GetDistance(const LandLattice::Grid::Block& block) const {
    // Measured to the sphere round the block, so the ground may be farther away but not closer.
    // Within that sphere the result is negative and counts as near.
    return (fromCamera * 1000 + block.middle).Length() - block.radius;
}

// Of one grid, in their order.
void Landscape::DrawBlocks(const LandLattice::Grid& grid, const Sight& sight, const Blocks& blocks) {
    std::vector<IndexPart> parts;
    // Blocks whose indices follow each other become one call. If a part begins at index 300 with
    // 20 triangles, the next one is joined to it when it begins at 360.
    for (const auto* block : blocks)
        if (const auto& [begin, triangles] = sight.GetPart(*block); triangles > 0) {
            if (!parts.empty() && parts.back().begin + 3 * parts.back().primitives == begin)
                parts.back().primitives += triangles;
            else
                parts.push_back({begin, triangles});
        }
    DevGetDevice()->SetStreamSource(0, grid.vertices.get(), 0, sizeof(LandVertex));
    DevSetIndexBuffer(grid.indices.get());
    DevDrawIndexedParts(D3DPT_TRIANGLELIST, parts);
}

void Landscape::DrawGrids(const BodyView& view, const PartOfGround& part) const {
    const auto [x, y] = lattice->Find(part.towards);
    // Whether the square lies in a grid, or touches it at least.
    const auto covers = [&](const LandLattice::Grid& grid, double much) {
        // With 1 the grid is widened by the reach, so touching is enough; with -1 it is narrowed,
        // so the square has to lie wholly inside. Where half a grid is 3200 m and the reach 200,
        // the limits are 3400 and 3000.
        const double half = LandLattice::Cells / 2 * grid.cell + much * part.reach;
        return std::abs(x - grid.x * grid.cell) < half && std::abs(y - grid.y * grid.cell) < half;
    };
    const Sight sight(view, lattice->GetOrigin(), part);
    // Goes from the finest grid to the coarsest and stops at the first that holds the whole
    // square. With the default reach no grid can hold it, so all are drawn.
    for (const auto& grid : lattice->GetGrids()) {
        if (!covers(*grid, 1))
            continue;
        DrawBlocks(*grid, sight, sight.Find(*grid));
        if (covers(*grid, -1)) // the coarser ones have a hole there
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
    // Triangles that are cut get other depths than the whole ones that were drawn there.
    states.Render(D3DRS_DEPTHBIAS, std::bit_cast<DWORD>(-4.0f / (1 << 24)));
    states.Render(D3DRS_SLOPESCALEDEPTHBIAS, std::bit_cast<DWORD>(-0.1f));
    const std::vector<SpecialAreas::Area>& areas = map.GetSpecialAreas().GetAreas();
    for (std::size_t i = areas.size(); i-- > 0;) { // the first one lies over the others
        const SpecialAreas::Area& area = areas[i];
        const TVector<double> way =
            SphericalToDirection({(90 - area.latitude) * Degrees, area.longitude * Degrees});
        // In kilometres, to the area's middle at the height of the sea.
        const bool isNear = (way * (radius * 0.001) - view.camera).Length() <= seenFrom;
        if (!areaPictures[i] || !(isNear || which == AllAreas))
            continue;
        // Half the globe is 1 on the map, and 180 degrees.
        const GroundMap::Place on = GroundMap::PlaceOf(way);
        // The size is half of a side in degrees: with 2 the scale is 45, and 2 degrees from the
        // middle along a meridian are 2 / 180 * 45 = 0.5, the picture's edge. Whole numbers are
        // added to u until it is beside the origin's, so 0.01 next to 1.99 becomes 2.01.
        const double scale = 90 / area.size, u = on.u - std::round(on.u - lattice->GetOriginOnMap().u);
        const float place[4] = {static_cast<float>(scale), static_cast<float>(scale),
                                static_cast<float>(0.5 - u * scale), static_cast<float>(0.5 - on.v * scale)};
        DevSetTexture(areaPictures[i].get(), 0);
        areaShaders.Bind();
        DevSetPixelShaderConstants(4, place, 1);
        const float detail[4] = {materials ? materials->GetDetailRepeats() : 1};
        DevSetPixelShaderConstants(5, detail, 1);
        // Set anew for each area, before its triangles are drawn; the planes are switched off
        // after the last one.
        FindRegion(area, view).Clip();
        // Near by, only the grids and blocks round the area are sent, with a tenth to spare. From
        // afar all that is seen is sent, and the clipping leaves the area's part of it.
        if (isNear)
            DrawGrids(view, {way, area.size * Degrees * radius * 1.1});
        else
            DrawGrids(view);
    }
    DevGetDevice()->SetRenderState(D3DRS_CLIPPLANEENABLE, 0);
}

// From high up the smallest part of the ground that can be drawn is much larger than an area.
ScreenRegion Landscape::FindRegion(const SpecialAreas::Area& area, const BodyView& view) const {
    const D3DMATRIX toScreen = MakeClipMatrix(PlaceLand(view, lattice->GetOrigin()), view.projection);
    // The area is enclosed by a box with eight corners: at each corner of the ground one point
    // below the sea and one above the land. Both are moved out by as much as the area reaches
    // sideways. For a size of 1 and a radius of 6000 km this is about 115 km.
    const double reach = 1.1 * area.size, steep = reach * Degrees * radius;
    ScreenRegion region;
    for (const double north : {-reach, reach})
        for (const double east : {-reach, reach}) {
            const TVector<double> way = SphericalToDirection(
                {(90 - area.latitude - north) * Degrees, (area.longitude + east) * Degrees});
            for (const double height : {-steep, map.HeightAt(GroundMap::PlaceOf(way)) + steep})
                region.Add((way * (radius + height) - lattice->GetOrigin()).ToFloat(), toScreen);
        }
    return region;
}

void Landscape::DrawAgain(const BodyView& view, const TVector<double>& place, double reach) const {
    if (!lattice)
        return;
    // The caller's shaders and pictures are left as they are, before and after. Only the matrix,
    // the camera and the buffers are set here.
    const N5mVector eye = SetLandMatrix(view, lattice->GetOrigin());
    const float camera[4] = {eye.x, eye.y, eye.z, 0};
    DevSetVertexShaderConstants(7, camera, 1);
    TVector<double> towards;
    DrawGrids(view, {TVector<double>::GetNormalized(towards, place), reach});
    DevSetIndexBuffer(nullptr);
}

void Landscape::DrawMap(const BodyView& view) const {
    if (!mapShaders || !lattice)
        return;
    constexpr float lines = 1800; // from pole to pole
    // Tiles 1 m long, full slopes and no depth of air, in the order of LandShading's members.
    SetLandConstants(view, {lattice->GetOrigin(), radius, 1, 1, 0});
    constexpr float trueHeights[4] = {};
    DevSetVertexShaderConstants(12, trueHeights, 1);
    // Heights are divided by the amplitude, so the colours fit planets with low and high mountains
    // alike. With 1800 lines from pole to pole there is one for each tenth of a degree.
    const float look[4] = {view.mapLight, HeightColourScale / static_cast<float>(amplitude), lines, 0};
    DevSetPixelShaderConstants(3, look, 1);
    StateScope states;
    states.SetDepth(StateScope::DepthWritten);
    states.Render(D3DRS_ALPHABLENDENABLE, 0);
    states.Plain();
    states.Clamp(0);
    states.Filter(0, D3DTEXF_LINEAR, D3DTEXF_NONE);
    DevSetTexture(heightColours.get(), 0);
    mapShaders.Bind();
    DrawGrids(view);
    DevSetIndexBuffer(nullptr);
    ShaderPair::Unbind();
    DevSetTexture(nullptr, 0);
}

// The constants stay with whichever of the two is drawn, and hold for its later drawing until
// others are set. A landscape draws only its near areas here.
void DrawAlike(Landscape* near, Globe& globe, const std::vector<D3DXVECTOR4>& look, const BodyView& view) {
    if (near) {
        near->SetConstants(look);
        near->Draw(view);
    } else {
        globe.SetConstants(look);
        globe.Draw(view);
    }
}
