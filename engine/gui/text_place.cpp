/*
 * Converts window coordinates into those that fonts take, with an offset and a scale that hold for
 * all texts until they are set again.
 */
#include "engine/gui/text_place.h"

#include "engine/render/device.h"

#include <cmath>

namespace {

N5wPoint textOffset = {0, 0}, renderScale = {1, 1};

} // namespace

void N5wSetTextOffset(float x, float y) { textOffset = {x, y}; }

void N5wSetRenderScale(float x, float y) { renderScale = {x, y}; }

N5wPoint N5wGetTextScale() {
    UINT width = 0, height = 0;
    DevGetBackBufferSize(width, height);
    D3DSURFACE_DESC desc{};
    IDirect3DSurface9* target = nullptr;
    if (FAILED(DevGetDevice()->GetRenderTarget(0, &target)))
        return {1, 1};
    target->GetDesc(&desc);
    // GetRenderTarget added a reference.
    target->Release();
    const auto scale = [](UINT back, UINT drawn, float factor) {
        // A back buffer of 800 and a target of 400 give 2, or 1 with a render scale of 2.
        return static_cast<float>(back) / std::trunc(static_cast<float>(drawn) * factor);
    };
    return {scale(width, desc.Width, renderScale.x), scale(height, desc.Height, renderScale.y)};
}

N5wPoint N5wToTextPlace(const N5wPoint& position) {
    const N5wPoint scale = N5wGetTextScale();
    // The offset is scaled too: 50 with an offset of 0.1 and a scale of 2 gives 1.2.
    return {(position.x * 0.01f + textOffset.x) * scale.x, (position.y * 0.01f + textOffset.y) * scale.y};
}
