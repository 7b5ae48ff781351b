/*
 * Draws the reflections as sprites that add their light to the picture. The constructor reads them
 * from the settings into one fixed vertex buffer, the upright ones first and those that turn with
 * the sun behind them. Draw changes no vertices: it sets a matrix for each of the two parts, which
 * turns the sprites and spreads them along the line. Without a buffer, shaders or a texture it
 * draws nothing.
 */
#include "universe/flare_sprites.h"

#include "engine/core/ini_cache.h"
#include "engine/render/state_scope.h"
#include "engine/render/texture_loading.h"
#include "engine/render/textured_vertex.h"

#include <cmath>
#include <cstdlib>
#include <numbers>
#include <sstream>

namespace {

constexpr char FlareVertexText[] = "vs_1_1\n"
                                   "dcl_position v0\n"
                                   "dcl_texcoord v1\n"
                                   "m4x4 oPos, v0, c0\n"
                                   "mov oT0, v1\n";
constexpr char FlarePixelText[] = "ps_2_0\n"
                                  "def c1, 0.5, 0.5, 0, 0\n"
                                  "texld r0, t0, s0\n"
                                  "texld r1, c1, s1\n"
                                  "mul r0, r0, r1\n"
                                  "mul r0, r0, c0\n"
                                  "mov oC0, r0\n";

struct Sprite {
    int kind = 0; // other than 0: turns with the sun
    float position = 0, size = 0, angle = 0;
    float left = 0, top = 0, height = 0, ratio = 1; // its cell in the texture
    float stretch = 1;
};

// Words missing at the end leave the defaults: "1 50 10" turns with the sun, and its ratio and
// stretch stay 1.
Sprite ReadSprite(const std::string& text) {
    Sprite sprite;
    std::istringstream words(text);
    words >> sprite.kind >> sprite.position >> sprite.size >> sprite.angle >> sprite.left >> sprite.top >>
        sprite.height >> sprite.ratio >> sprite.stretch;
    return sprite;
}

// Z is the place on the line: 0 at the sun, 1 in the middle of the screen.
void AddSprite(std::vector<TexturedVertex>& vertices, const Sprite& sprite, float scale, float spread) {
    // Sizes and positions are hundredths. A size of 20 with a scale of 0.5 gives 20 * 0.01 * 0.5 =
    // 0.1, the distance of an unstretched sprite's sides from its centre.
    const float angle = sprite.angle * std::numbers::pi_v<float> / 180, size = sprite.size * 0.01f;
    const float c = std::cos(angle), s = std::sin(angle);
    const auto corner = [&](float x, float y) {
        // The stretch comes before the turn, so it follows the sprite's own width and not that of
        // the screen.
        const float across = x * size * sprite.stretch, up = y * size;
        vertices.push_back(
            {{(across * c - up * s) * scale, (across * s + up * c) * scale, sprite.position * 0.01f * spread},
             sprite.left + (x > 0 ? sprite.height * sprite.ratio : 0),
             sprite.top + (y > 0 ? sprite.height : 0)});
    };
    for (const auto& [x, y] : {std::pair{-1, -1}, {1, -1}, {1, 1}, {-1, -1}, {1, 1}, {-1, 1}})
        corner(static_cast<float>(x), static_cast<float>(y));
}

} // namespace

FlareSprites::FlareSprites(const std::string& path, const char* section)
    : shaders(FlareVertexText, FlarePixelText, TexturedLayout) {
    const auto read = [&](const std::string& key, const char* other) {
        return IniGetText(path, section, key, other);
    };
    // Only the whole number at the start counts: 62.5 is read as 62 and gives 0.62.
    const float scale = static_cast<float>(std::atoi(read("SIZE", "50").c_str())) * 0.01f;
    const float spread = static_cast<float>(std::atof(read("SCALE", "1.0").c_str()));
    stretch = static_cast<float>(std::atof(read("ASPECT", "1.0").c_str()));
    std::vector<TexturedVertex> fixed, turning;
    // Numbers begin at 1, and the first missing one ends the list.
    for (int i = 1;; ++i) {
        const std::string text = read("sec" + std::to_string(i), "END");
        if (text == "END")
            break;
        const Sprite sprite = ReadSprite(text);
        AddSprite(sprite.kind ? turning : fixed, sprite, scale, spread);
    }
    // Counted before the lists are joined, as fixed grows by the turning sprites next. These then
    // begin at vertex 3 * fixedCount, where Draw looks for them.
    fixedCount = static_cast<UINT>(fixed.size() / 3);
    turningCount = static_cast<UINT>(turning.size() / 3);
    fixed.insert(fixed.end(), turning.begin(), turning.end());
    if (!fixed.empty())
        vertices = MakeVertexBuffer(fixed);
    texture.reset(LoadTextureFileAs(read("TEXTURE", "defaultflare.bmp").c_str(), ImageARGB32, 1));
}

void FlareSprites::Draw(float x, float y, float aspect, float intensity,
                        IDirect3DTexture9* visibility) const {
    if (!vertices || !shaders || !texture)
        return;
    StateScope states;
    states.SetDepth(StateScope::DepthOff);
    states.Blend(D3DBLEND_ONE, D3DBLEND_ONE);
    states.Plain();
    states.Clamp(0);
    DevSetTexture(texture.get(), 0);
    DevSetTexture(visibility, 1);
    shaders.Bind();
    const float light[4] = {intensity, intensity, intensity, intensity};
    DevSetPixelShaderConstants(0, light, 1);
    DevGetDevice()->SetStreamSource(0, vertices.get(), 0, sizeof(TexturedVertex));

    // An ASPECT of 1.25 makes sprites 0.8 times as high. Zero or less counts as 1, so nothing is
    // divided by zero.
    const float upright = 1 / (stretch > 0 ? stretch : 1);
    // The matrix moves a vertex with z = p by x * (1 - p) and y * (1 - p). With the sun at x =
    // 0.6, a sprite at p = 0 lies on it, one at p = 1 at 0, and one at p = 1.5 at -0.3, beyond the
    // middle. The resulting depth is 0 for all.
    const auto draw = [&](float sine, float cosine, UINT first, UINT count) {
        if (count == 0)
            return;
        // Turned first, then fitted to the screen and moved along the line.
        const D3DMATRIX place = {{{cosine * aspect, -sine * upright, 0, 0, sine * aspect, cosine * upright, 0,
                                   0, -x, -y, 0, 0, x, y, 0, 1}}};
        SetVertexMatrix(0, place);
        DevDrawPrimitive(D3DPT_TRIANGLELIST, first, count);
    };
    draw(0, 1, 0, fixedCount);
    // Up points from the middle of the screen to the sun. Right on the middle there is no such direction.
    const float distance = std::hypot(x, y);
    // A sun at (0.3, 0.4) is 0.5 away, which gives a sine of 0.6 and a cosine of 0.8. At a
    // distance of 0 the turning sprites are left out, while the upright ones are already drawn.
    if (distance > 0)
        draw(x / distance, y / distance, fixedCount * 3, turningCount);
    ShaderPair::Unbind();
    DevSetTexture(nullptr, 0);
    DevSetTexture(nullptr, 1);
}
