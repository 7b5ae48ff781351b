/*
 * Keeps dots and sprites of the stars in fixed buffers and draws them with registers that the
 * caller has set. Read fills the buffers once from the settings. DrawDots then writes the stars'
 * states into the current target, and DrawSprites shows the sprites by the states that the caller
 * has bound. Directions and corners keep the same order, because DrawSprites finds the corners of
 * a star by its place in directions.
 */
#include "universe/flare_stars.h"

#include "effects/smoke_veil.h"
#include "engine/core/ini_cache.h"

#include <algorithm>
#include <sstream>
#include <utility>

namespace {

struct StarDot {
    N5mVector direction;
    float atItsDepth; // 0: before everything
};

constexpr D3DVERTEXELEMENT9 StarDotLayout[] = {{0, 0, D3DDECLTYPE_FLOAT3, 0, D3DDECLUSAGE_TEXCOORD, 0},
                                               {0, 12, D3DDECLTYPE_FLOAT1, 0, D3DDECLUSAGE_TEXCOORD, 1},
                                               D3DDECL_END()};
// The first two parts are the same as for dots. The unused float of Corner fills the place at 12,
// so that x, y, u and v begin at 16.
constexpr D3DVERTEXELEMENT9 StarSpriteLayout[] = {{0, 0, D3DDECLTYPE_FLOAT3, 0, D3DDECLUSAGE_TEXCOORD, 0},
                                                  {0, 12, D3DDECLTYPE_FLOAT1, 0, D3DDECLUSAGE_TEXCOORD, 1},
                                                  {0, 16, D3DDECLTYPE_FLOAT4, 0, D3DDECLUSAGE_TEXCOORD, 2},
                                                  D3DDECL_END()};

} // namespace

void FlareStars::Read(const std::string& path, const char* effectSection, const char* starSection,
                      const std::vector<FlareEffect>& effects) {
    const auto load = [&](const char* vertex, const char* pixel, const auto* layout) {
        const auto read = [&](const char* key) { return IniGetText(path, effectSection, key, ""); };
        return ShaderPair::FromFiles(read(vertex).c_str(), read(pixel).c_str(), layout);
    };
    clear = load("STARS_CLEAR", "LFE_CLEAR", StarDotLayout);
    // Black whatever was there before: reading that would make software renderers wait for the picture.
    accumulate = load("STARS_ACCUMULATE", "LFE_CLEAR", StarDotLayout);
    blend = load("STARS_BLEND", "LFE_BLEND", StarSpriteLayout);

    std::vector<Corner> sprites;
    std::vector<StarDot> before, at;
    for (int i = 0;; ++i) {
        const std::string text = IniGetText(path, starSection, "STAR" + std::to_string(i), "NONE");
        if (text == "NONE")
            break;
        unsigned effect = 0;
        float size = 0;
        N5mVector direction;
        std::istringstream words(text);
        words >> effect >> size >> direction.x >> direction.y >> direction.z;
        // Skipped before anything is added, so that star n of the directions keeps its corners
        // from vertex 6 * n on.
        if (effect >= effects.size())
            continue;
        NormalizeFloatVector(direction, direction);
        directions.push_back(direction);
        before.push_back({direction, 0});
        at.push_back({direction, 1});
        AddSprite(sprites, direction, size, effects[effect]);
    }
    if (directions.empty())
        return;
    // All dots before everything come first, then all at their depth: 3 stars give dots 0 to 2 and
    // 3 to 5. Points are drawn in this order, so the second dot of a star can overwrite its first.
    before.insert(before.end(), at.begin(), at.end());
    dots = MakeVertexBuffer(before);
    corners = MakeVertexBuffer(sprites);
}

void FlareStars::AddSprite(std::vector<Corner>& corners, const N5mVector& direction, float size,
                           const FlareEffect& effect) {
    // A size of 2 and a half width of 0.1 put the corners 0.2 to the left and right. Their signs
    // then choose the edges in the texture.
    const float x = size * effect.halfWidth, y = size * effect.halfHeight;
    const auto add = [&](float cornerX, float cornerY) {
        corners.push_back({direction, 0, cornerX, cornerY, cornerX > 0 ? effect.right : effect.left,
                           cornerY > 0 ? effect.bottom : effect.top});
    };
    for (const auto& [right, down] : {std::pair{1, -1}, {1, 1}, {-1, 1}, {1, -1}, {-1, 1}, {-1, -1}})
        add(static_cast<float>(right) * x, static_cast<float>(down) * y);
}

// A fourth coordinate of 0 leaves out the matrix's translation: stars are directions, and no
// movement of the camera brings them nearer.
bool FlareStars::IsAnyInPicture(const Register* toScreen) const {
    return std::ranges::any_of(directions, [toScreen](const N5mVector& star) {
        return IsInPicture(toScreen, {star.x, star.y, star.z, 0});
    });
}

void FlareStars::DrawDots(bool isLater) const {
    // A later test draws the same dots with other shaders. The caller has turned the depth test
    // round by then, which stops the dots that lie before everything.
    const ShaderPair& shaders = isLater ? accumulate : clear;
    if (directions.empty() || !shaders)
        return;
    shaders.Bind();
    DevGetDevice()->SetStreamSource(0, dots.get(), 0, sizeof(StarDot));
    DevDrawPrimitive(D3DPT_POINTLIST, 0, static_cast<UINT>(2 * directions.size()));
}

void FlareStars::DrawSprites(const N5mMatrix& toEye, float brightness) const {
    if (directions.empty() || !blend || brightness <= 0)
        return;
    blend.Bind();
    DevGetDevice()->SetStreamSource(0, corners.get(), 0, sizeof(Corner));
    std::vector<float> clearness(directions.size());
    std::ranges::transform(directions, clearness.begin(), [&toEye](const N5mVector& star) {
        N5mVector seen;
        return SmokeVeil::GetClear(star.TransformDirection(seen, toEye));
    });
    // Stars of like clearness share a draw. A run of three from star 4 begins at vertex 24 and has
    // 6 triangles.
    ForEachAlike(clearness, [&](unsigned from, unsigned count) {
        SetPixelRegister(0, brightness * clearness[from]);
        DevDrawPrimitive(D3DPT_TRIANGLELIST, 6 * from, 2 * count);
    });
}
