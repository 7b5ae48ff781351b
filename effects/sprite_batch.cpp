/*
 * Turns sprites into squares that face the camera and draws them with one texture, in the order in
 * which they are given: whoever needs the far ones first has to sort them. Draw tells the smoke
 * veil of the sprites, leaves out those beside the picture, sets up the blending and hands the
 * rest to DrawSome in portions that fit the one vertex buffer. DrawHalf only filters before it
 * calls Draw.
 */
#include "effects/sprite_batch.h"

#include "effects/effect_haze.h"
#include "effects/near_far_split.h"
#include "effects/smoke_veil.h"
#include "engine/render/frustum.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr DWORD Format = VertexPosition | VertexDiffuse | VertexTexture1;

D3DCOLOR PackLight(const N5mVector& light) {
    // Clamped before the conversion, or a light above 1 would spill into the next channel.
    const auto channel = [](float value) { return static_cast<DWORD>(std::clamp(value, 0.0f, 1.0f) * 255); };
    return D3DCOLOR_ARGB(255, channel(light.x), channel(light.y), channel(light.z));
}

} // namespace

void SpriteBatch::Draw(std::span<const Sprite> sprites, IDirect3DTexture9* texture, const N5mMatrix& view,
                       const N5mVector& light) {
    if (sprites.empty() || !texture) // nobody takes white squares for smoke
        return;
    // Made at the first draw that has something to show, then used again for each portion.
    if (!vertices) {
        IDirect3DVertexBuffer9* buffer = nullptr;
        DevCreateVertexBuffer(Most * 6 * sizeof(Vertex), Format, buffer, 1);
        vertices.reset(buffer);
    }
    N5mMatrix projection;
    int perspective = 1;
    DevGetTransform(TransformProjection, projection, &perspective);
    N5tFrustum frustum;
    frustum.Build(view, projection, perspective != 0);
    std::vector<Sprite> seen;
    // The veil hears of a sprite before the frustum is asked, so those outside the picture count
    // for it as well.
    for (const Sprite& sprite : sprites) {
        N5mVector place;
        SmokeVeil::AddPuff(sprite.place.TransformPoint(place, view), sprite.width,
                           static_cast<float>(sprite.colour >> 24) / 255);
        // Half the diagonal encloses the sprite at whatever angle it is turned: 3 by 4 metres give
        // a radius of 2.5.
        if (frustum.TestSphere(sprite.place, std::hypot(sprite.width, sprite.height) / 2,
                               N5tFrustum::WithoutDepth))
            seen.push_back(sprite);
    }
    if (seen.empty())
        return;
    // The inverse of the view holds the camera's axes in the scene. Its x and y span the squares;
    // where the camera stands doesn't matter for that.
    N5mMatrix cameraRotation;
    N5mMatrix::Inverse(cameraRotation, view).t = {};
    const HazeScope haze;
    IDirect3DDevice9& device = *DevGetDevice();
    DevApplyStagePreset(0);
    // Sprites are tested against the scene's depth but leave none, or the clear corners of one
    // would cut holes into those behind it.
    device.SetRenderState(D3DRS_ZWRITEENABLE, 0);
    // Stage 0 adds the sprite's colour to the texture's, stage 1 multiplies the sum by the light
    // and passes the alpha on. In one stage the light couldn't reach both.
    device.SetTextureStageState(0, D3DTSS_COLOROP, D3DTOP_ADD);
    device.SetTextureStageState(1, D3DTSS_COLOROP, D3DTOP_MODULATE);
    device.SetTextureStageState(1, D3DTSS_COLORARG1, D3DTA_CURRENT);
    device.SetTextureStageState(1, D3DTSS_COLORARG2, D3DTA_TFACTOR);
    device.SetTextureStageState(1, D3DTSS_ALPHAOP, D3DTOP_SELECTARG1);
    device.SetTextureStageState(1, D3DTSS_ALPHAARG1, D3DTA_CURRENT);
    device.SetRenderState(D3DRS_TEXTUREFACTOR, PackLight(light));
    DevSetRenderState(StateLighting, 0);
    DevSetTexture(texture, 0);
    // 7000 sprites make draws of 3000, 3000 and 1000.
    for (std::size_t i = 0; i < seen.size(); i += Most)
        DrawSome(std::span(seen).subspan(i, std::min(Most, seen.size() - i)), cameraRotation);
    DevSetRenderState(StateLighting, 1);
    device.SetRenderState(D3DRS_ZWRITEENABLE, 1);
    DevApplyStagePreset(0);
}

void SpriteBatch::DrawHalf(std::vector<Sprite> sprites, IDirect3DTexture9* texture, const N5mMatrix& view,
                           const N5mVector& light) {
    // The test is made in the camera's space. Since it comes before Draw, the veil hears only of
    // this half's sprites.
    std::erase_if(sprites, [&](const Sprite& sprite) {
        N5mVector seen;
        return !nearFarSplit.Takes(sprite.place.TransformPoint(seen, view));
    });
    Draw(sprites, texture, view, light);
}

void SpriteBatch::DrawSome(std::span<const Sprite> sprites, const N5mMatrix& cameraRotation) {
    void* memory = nullptr;
    // Without memory this portion is left out; the next one tries again.
    if (DevLockBuffer(vertices.get(), memory, 0, UINT(sprites.size() * 6 * sizeof(Vertex))) < 0)
        return;
    auto* vertex = static_cast<Vertex*>(memory);
    for (const Sprite& sprite : sprites) {
        // Turns the camera's two axes by the sprite's angle within the plane of the picture.
        const float c = std::cos(sprite.angle), s = std::sin(sprite.angle);
        const N5mVector across = (cameraRotation.x * c + cameraRotation.y * s) * sprite.width,
                        up = (cameraRotation.y * c - cameraRotation.x * s) * sprite.height;
        // Quarter 3 begins at 0.5, 0.5 and quarter 2 at 0, 0.5; a whole picture begins at 0, 0 and
        // has a part of 1.
        const bool isWhole = sprite.quarter < 0;
        const float part = isWhole ? 1 : 0.5f, left = isWhole ? 0 : float(sprite.quarter % 2) * part,
                    top = isWhole ? 0 : float(sprite.quarter / 2) * part;
        // Two triangles that share the diagonal from 1 to 2. The low bit of a corner's number is
        // u, the high one v.
        for (const int corner : {0, 1, 2, 2, 1, 3}) {
            const float u = float(corner % 2), v = float(corner / 2);
            *vertex++ = {sprite.place + across * (u - 0.5f) + up * (v - 0.5f), sprite.colour, left + u * part,
                         top + v * part};
        }
    }
    DevUnlockBuffer(vertices.get());
    DevDrawVertexBuffer(vertices.get(), sizeof(Vertex), Format, D3DPT_TRIANGLELIST, 0,
                        UINT(sprites.size() * 2));
}
