/*
 * Picks the trees in the picture and draws them in layers, then their shadows. FindSeen turns
 * groves into lists of tree indices, nearest grove first, and DrawLayer gathers the corners of
 * these trees into one buffer for DrawCorners. DrawForest keeps the list and DrawForestShadows
 * uses it again, so it must come after DrawForest for the same view, with no change of the groves
 * in between: the list holds pointers to them. The shader constants are shared registers, which
 * trees and shadows partly fill with different things.
 */
#include "engine/core/cross.h"
#include "engine/render/frustum.h"
#include "planets/forest.h"
#include "planets/haze.h"
#include "planets/land_shader.h"
#include "planets/picture_pass.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <iterator>

namespace {

constexpr double GroveSize = 110, TreeSize = 20; // metres, from the middle on
constexpr double ShadowsTo = 330, HazeAt = 1600;
constexpr float SteepFrom = 0.42f; // from there on one sees crowns from above
// 16384 quads have 65536 corners, just what an index of 16 bits can tell apart.
constexpr std::size_t MostQuads = 3u << 14, MostIndexed = 1u << 14; // the latter in 16 bits

N5tFrustum MakeFrustum(const BodyView& view) {
    // The planets' far plane is too far away to tell anything in floats.
    constexpr float nearest = 0.0005f, far = 10; // kilometres
    N5mMatrix lens = view.projection;
    // These two put depth 0 at the near plane and 1 at the far one. Ten kilometres are enough,
    // since trees are seen to 1600 * 2.2 = 3520 metres at most.
    lens.z.z = far / (far - nearest);
    lens.t.z = -nearest * lens.z.z;
    N5tFrustum frustum;
    frustum.Build(view.toEye, lens, true);
    return frustum;
}

} // namespace

std::vector<Forest::Seen> Forest::FindSeen(const BodyView& view) const {
    const N5tFrustum frustum = MakeFrustum(view);
    // Takes metres, while the frustum is in kilometres.
    const auto test = [&](const N5mVector& place, double size, std::uint8_t known = 0) {
        return frustum.TestSphere(place * 0.001f, static_cast<float>(size * 0.001), known);
    };
    N5mVector up;
    NormalizeFloatVector(up, view.camera.ToFloat());
    std::vector<Seen> seen;
    for (const auto& [cell, grove] : groves) {
        if (grove.trees.empty())
            continue;
        // The difference is taken in doubles and only then made a float, as places on a planet are
        // too large for floats. The origin is at the sea's height, so the middle is raised to the
        // height of the first tree.
        const N5mVector place = (grove.origin - view.camera * 1000).ToFloat(),
                        middle = place + up * grove.trees[0].foot.DotWith(up);
        const float distance = middle.Length();
        if (distance - GroveSize > grove.trees[0].range * stretch)
            continue;
        const std::uint8_t inside = test(middle, GroveSize + TreeSize);
        if (!inside)
            continue;
        // The distance is that of the sphere's near side and negative inside it. The steepness is
        // 1 for a grove straight below.
        Seen each{&grove, place, distance - GroveSize, -middle.DotWith(up) / distance, {}};
        for (std::size_t i = 0; i < grove.trees.size(); ++i) {
            const float range = grove.trees[i].range * stretch;
            // Trees are sorted by range, so those that follow reach no farther.
            if (range < each.distance)
                break;
            const N5mVector foot = place + grove.trees[i].foot;
            // The exact test for one tree; the grove's result goes along as what is already known.
            if (foot.LengthSquared() < range * range && test(foot, TreeSize, inside))
                each.trees.push_back(static_cast<std::uint16_t>(i));
        }
        if (!each.trees.empty())
            seen.push_back(std::move(each));
    }
    // They hide each other.
    std::ranges::sort(seen, std::ranges::less(), &Seen::distance);
    return seen;
}

// All in one draw: a small one for each grove would take longer than to bring their corners along.
void Forest::DrawLayer(const BodyView& view, const std::vector<Seen>& groups, Grove::Layer layer,
                       double reach) {
    if (!(layer == Grove::Trunks ? trees : sprites) || groups.empty())
        return;
    // Corners are relative to their own grove's origin. To share one matrix they are moved to that
    // of the nearest grove, which keeps the numbers small near the eye.
    const Seen& nearest = groups[0];
    const auto perTree = 4 * static_cast<std::ptrdiff_t>(Grove::Quads[layer]);
    drawn.clear();
    for (const Seen& each : groups) {
        if (each.distance >= reach) // so are all that follow
            break;
        const std::vector<Grove::Vertex>& own = each.grove->layers[layer];
        const N5mVector beside = each.place - nearest.place;
        for (const std::size_t tree : each.trees) {
            // A layer is empty while MakeDetails hasn't come to it.
            if (own.empty() || (each.place + each.grove->trees[tree].foot).LengthSquared() >= reach * reach)
                continue;
            // Corners lie in the order of the trees: with two quads to a tree, tree 3 begins at
            // corner 24.
            const auto first = own.begin() + perTree * static_cast<std::ptrdiff_t>(tree);
            for (auto corner = first; corner != first + perTree; ++corner)
                drawn.emplace_back(*corner).foot += beside;
        }
    }
    // The buffer holds no more. Since near groves come first, it is the far ones that are lost.
    drawn.resize(std::min(drawn.size(), 4 * MostQuads));
    if (drawn.empty())
        return;
    SetVertexMatrix(0, MakeClipMatrix(PlaceLand(view, nearest.grove->origin), view.projection));
    const float origin[4] = {nearest.place.x, nearest.place.y, nearest.place.z, 0};
    DevSetVertexShaderConstants(4, origin, 1);
    DrawCorners();
}

void Forest::DrawCorners() {
    // Made at the first drawing and kept, with room for the most quads DrawLayer lets through.
    if (!corners) {
        corners = MakeVertexBuffer(std::vector<Grove::Vertex>(4 * MostQuads));
        indices = MakeQuadIndices(MostIndexed);
    }
    void* data = nullptr;
    const std::size_t length = drawn.size() * sizeof drawn[0];
    if (FAILED(DevLockBuffer(corners.get(), data, 0, static_cast<UINT>(length))))
        return;
    std::memcpy(data, drawn.data(), length);
    DevUnlockBuffer(corners.get());
    DevSetIndexBuffer(indices.get());
    // Each part moves the start of the stream, so the same indices serve again from 0. 100000
    // corners make parts of 65536 and 34464, the second with 17232 triangles.
    for (std::size_t from = 0; from < drawn.size(); from += 4 * MostIndexed) {
        const std::size_t count = std::min(drawn.size() - from, 4 * MostIndexed);
        DevGetDevice()->SetStreamSource(0, corners.get(), static_cast<UINT>(from * sizeof(Grove::Vertex)),
                                        sizeof(Grove::Vertex));
        DevDrawIndexed(D3DPT_TRIANGLELIST, 0, static_cast<UINT>(count), 0, static_cast<UINT>(count / 2));
    }
    DevSetIndexBuffer(nullptr);
}

void Forest::SetLight(const BodyView& view) const {
    N5mMatrix fromEye;
    N5mMatrix::Inverse(fromEye, view.toEye);
    N5mVector up;
    NormalizeFloatVector(up, view.camera.ToFloat());
    // The light begins a little before sunrise, is 0.15 with the sun on the horizon and full from
    // a sine of 0.28 on, about 16 degrees.
    const float risen = std::clamp(up.DotWith(view.towardsSun) * 3 + 0.15f, 0.0f, 1.0f),
                day = risen * file.light / 255;
    const float sky = 0.7f + 0.3f * risen; // at night the ground has no more light than that
    // Leaves stand upright while the camera rolls; one that looks straight down knows no other way than its
    // own.
    N5mVector right;
    // Looking straight down the cross product vanishes; the small share of the eye's own right
    // keeps a length to normalize.
    NormalizeFloatVector(right, Cross(up, fromEye.z) + fromEye.x * 0.1f);
    const N5mVector top = Cross(fromEye.z, right) * (file.spriteHeight / 2), &sun = view.towardsSun;
    right = right * (file.spriteWidth / 2);
    constexpr float strongest = 0.3f, stronger = 0.0008f; // of their edges, which far away would be lost
    // As a line over the distance this is 1 up to 700 metres, after limiting, and 0 at 1600.
    constexpr float end = 1 / 900.f, lighter = 0.0003f;   // from far away one sees no dark floor under them
    const float constants[][4] = {{1 / 256.f, 1 / 128.f, -1, 1 / 255.f},
                                  {sun.x, sun.y, sun.z, 0},
                                  {0.5f, 0.5f, stronger, strongest},
                                  {view.sun.r * day, view.sun.g * day, view.sun.b * day, 0},
                                  {view.ambient.r * sky, view.ambient.g * sky, view.ambient.b * sky, 0},
                                  {-end, static_cast<float>(Farthest) * end, lighter, 0},
                                  {-up.x, -up.y, -up.z, 0},
                                  {},
                                  {right.x, right.y, right.z, 0},
                                  {top.x, top.y, top.z, 0}};
    // Ten registers, 6 to 15. The empty row falls on 13, which belongs to SetGrowth, so SetLight
    // has to come first.
    DevSetVertexShaderConstants(6, constants[0], std::size(constants));
}

// They grow in a part of the way, and change with the steepness of the look from a value on.
static void SetGrowth(float part, float stretch, float steepFrom, float steepness, float most) {
    constexpr float edge = 6; // of trees: see the shader
    // Growth is a line over the distance in parts of a tree's range: 0 at stretch, where FindSeen
    // drops the tree, and 1 at stretch * (1 - part), which is 0.83 for 0.17 and 1. Change is
    // steepness * (look - steepFrom).
    const float growth[4] = {-1 / (part * stretch), 1 / part, 0, 1},
                change[4] = {steepness, -steepness * steepFrom, most, edge};
    DevSetVertexShaderConstants(5, growth, 1);
    DevSetVertexShaderConstants(13, change, 1);
}

// Only near the eye, and when one of both is as low as trees are high.
void Forest::MakeWay(const BodyView& view, const TVector<double>& shown) const {
    constexpr float nearest = 7, end = 12, range = end * end - nearest * nearest; // metres
    constexpr double crowns = 15, above = 30, longest = 200;
    const TVector<double> eye = view.camera * 1000;
    const auto heightOf = [&](const TVector<double>& place) {
        return place.Length() - radius - std::max(map.HeightAt(GroundMap::PlaceOf(place)), 0.0);
    };
    const double height = std::min(heightOf(eye), heightOf(shown));
    N5mVector up, way = (shown - eye).ToFloat();
    // Height counts fully up to 15 metres and not at all from 30 on, distance fully up to 100
    // metres and not from 200 on. The length is taken before the way is laid flat below.
    const double low = std::clamp((above - height) / (above - crowns), 0.0, 1.0),
                 near = std::clamp(2 - 2 * way.Length() / longest, 0.0, 1.0);
    NormalizeFloatVector(up, eye.ToFloat());
    way -= up * way.DotWith(up);
    // A dot product with this tells how far along the way a point is, from 0 to 1. The least of 1
    // avoids a division by zero when one is right above the other.
    const N5mVector part = way * (1 / std::max(way.LengthSquared(), 1.0f));
    const auto much = static_cast<float>(low * near);
    // With the squared distance q from the way, q / 95 plus the last number is 0 at 7 metres and 1
    // at 12 when much is 1. When much is 0 it is nowhere below 1, so nothing gives way.
    const float constants[2][4] = {{part.x, part.y, part.z, 1 / range},
                                   {way.x, way.y, way.z, 1 - much * (1 + nearest * nearest / range)}};
    DevSetVertexShaderConstants(16, constants[0], 2);
}

void Forest::DrawForest(const BodyView& view, const TVector<double>& shown) {
    seen = FindSeen(view);
    MakeWay(view, shown);
    // DrawTrees gets a copy, as it removes groves that the shadows still need.
    DrawTrees(view, seen);
}

void Forest::DrawForestShadows(const BodyView& view) { DrawShadows(view, seen); }

void Forest::Prepare(const BodyView& view) {
    if (file.types.empty())
        return;
    Grove grove;
    grove.origin = view.camera * 1000;
    NormalizeFloatVector(grove.trees.emplace_back().ground, view.camera.ToFloat());
    for (const Grove::Layer layer : {Grove::Trunks, Grove::Crowns, Grove::Details})
        grove.Make(layer, file);
    // Tree 0 at the eye, with steepness 1 so that the crowns aren't sorted out. It goes past
    // FindSeen and leaves the kept list alone.
    const std::vector<Seen> one{{&grove, {}, 0, 1, {0}}};
    DrawTrees(view, one);
    DrawShadows(view, one);
}

void Forest::DrawTrees(const BodyView& view, std::vector<Seen> groups) {
    if (groups.empty() || !treeShaders || !billboardShaders)
        return;
    SetLight(view);
    const double height = view.camera.Length() * 1000 - radius;
    // The third column of the matrix is the direction of the look, so this is the cosine between
    // it and the sun.
    const float towardsSun =
        N5mVector{view.toEye.x.z, view.toEye.y.z, view.toEye.z.z}.DotWith(view.towardsSun);
    const EffectHaze haze = GetHaze(view.haze, {height, height, HazeAt}, towardsSun);
    // Turns a power of e into one of 2: e^-x is 2^(-1.4427 * x).
    constexpr float log2e = 1.442695f;
    const float hazed[4] = {haze.colour.x / 2, haze.colour.y / 2, haze.colour.z / 2,
                            -1000 * log2e * haze.density};
    DevSetVertexShaderConstants(18, hazed, 1);
    {
        const PicturePass pass(treeShaders, trees.get(), StateScope::DepthWritten, PicturePass::Cut);
        SetGrowth(0.17f, stretch, 0.45f, 1.2f, 0.5f);
        DrawLayer(view, groups, Grove::Trunks, Farthest);
    }
    const PicturePass pass(billboardShaders, sprites.get(), StateScope::DepthWritten, PicturePass::Cut);
    // The start far below zero makes the change complete from any angle.
    SetGrowth(0.4f, 1, -1e6f, 1, 1);
    DrawLayer(view, groups, Grove::Details, Grove::DetailRange);
    SetGrowth(0.17f, stretch, SteepFrom, 4, 1);
    // Crowns are flat and seen from above only. The details had to be drawn before this, and the
    // order by distance stays.
    std::erase_if(groups, [](const Seen& each) { return each.steepness < SteepFrom; });
    DrawLayer(view, groups, Grove::Crowns, Farthest);
}

void Forest::DrawShadows(const BodyView& view, const std::vector<Seen>& groups) {
    constexpr float darkest = 0.45f;
    N5mVector up;
    NormalizeFloatVector(up, view.camera.ToFloat());
    const float sunHeight = up.DotWith(view.towardsSun);
    if (sunHeight <= 0 || groups.empty() || !shadowShaders)
        return;
    // Shadows fade in with the sun: a sine of 0.1 gives 0.225, and from 0.2 on it is 0.45.
    const float dark[4] = {0, 0, 0, darkest * std::min(sunHeight * 5, 1.0f)};
    DevSetPixelShaderConstants(0, dark, 1);
    constexpr float fade = 1 / 100.f, lifted = 0.15f, nearer = 0.02f, longest = 3; // in heights of a tree
    const N5mVector& sun = view.towardsSun;
    // The first row is a line over the distance, 1 at 230 metres and 0 at 330. These rows and
    // setLeast overwrite registers 5 to 9, so DrawTrees sets its own each time.
    const float constants[4][4] = {{-fade, static_cast<float>(ShadowsTo) * fade, 0, 1},
                                   {1 / 256.f, 1 / 128.f, -1, lifted},
                                   {sun.x, sun.y, sun.z, 1 / longest},
                                   {nearer, 0, 0, 0}};
    DevSetVertexShaderConstants(5, constants[0], 4);
    const auto setLeast = [&](float part) {
        // The factor is the squared cosine of the sun's height: nearly the whole part for a low
        // sun, 0.31 for trunks at a sine of 0.6, nothing with the sun overhead.
        const float least[4] = {up.x, up.y, up.z, part * (1 - sunHeight * sunHeight)};
        DevSetVertexShaderConstants(9, least, 1);
    };
    // Where several fall it is no darker. The marks of objects in the stencil are lower bits.
    constexpr DWORD mark = 0x80;
    StateScope states;
    states.Render(D3DRS_STENCILENABLE, 1);
    // A pixel is darkened only while its mark is missing, and then gets it. Crowns and trunks
    // share the mark, so they don't darken a place twice. The masks leave the lower bits as they
    // are.
    states.Render(D3DRS_STENCILFUNC, D3DCMP_NOTEQUAL);
    states.Render(D3DRS_STENCILREF, mark);
    states.Render(D3DRS_STENCILMASK, mark);
    states.Render(D3DRS_STENCILWRITEMASK, mark);
    states.Render(D3DRS_STENCILPASS, D3DSTENCILOP_REPLACE);
    {
        const PicturePass pass(shadowShaders, sprites.get(), StateScope::DepthTested, PicturePass::Blend);
        setLeast(0);
        DrawLayer(view, groups, Grove::Crowns, ShadowsTo);
    }
    const PicturePass pass(shadowShaders, trees.get(), StateScope::DepthTested, PicturePass::Blend);
    setLeast(0.49f);
    DrawLayer(view, groups, Grove::Trunks, ShadowsTo);
}
