/*
 * Moves one offset between 0 and FullOffset and hands it to an effect that stretches two flat bars
 * by it. Show and Hide only choose the direction; Update has to run each frame for the bars to
 * move.
 */
#include "app/wide_screen.h"

#include "engine/render/device.h"

#include <algorithm>

namespace {

// The screen's height runs from -1 to 1, so at 0.25 the upper bar reaches from 1 down to 0.75, an
// eighth of the screen.
constexpr float FullOffset = 0.25f;

// The effect moves each corner up by the offset times its last number.
constexpr float BarCorners[8][4] = {
    {-1, 1, 0, 0},  {-1, 1, 0, -1}, {1, 1, 0, 0},  {1, 1, 0, -1}, // above
    {-1, -1, 0, 1}, {-1, -1, 0, 0}, {1, -1, 0, 1}, {1, -1, 0, 0}, // below
};

constexpr D3DVERTEXELEMENT9 Elements[] = {{0, 0, D3DDECLTYPE_FLOAT4, 0, D3DDECLUSAGE_POSITION, 0},
                                          D3DDECL_END()};

} // namespace

WideScreen::WideScreen()
    : effect(LoadEffect("WideScreen"))
    , bars(DevMakeVertexBuffer(BarCorners, sizeof BarCorners, VertexPosition)) {
    DevGetDevice()->CreateVertexDeclaration(Elements, &declaration);
}

WideScreen::~WideScreen() {
    if (declaration)
        declaration->Release();
    DevReleaseBuffer(bars);
}

void WideScreen::Update(float frameTime) {
    const float step = frameTime * FullOffset;
    // A change of direction goes on from where the bars are: hidden at 0.125, they are gone after
    // half a second.
    offset = std::clamp(offset + (shown ? step : -step), 0.f, FullOffset);
}

void WideScreen::Draw() {
    if (!effect || !bars || !declaration || offset <= 0)
        return;
    DevSetVertexStream(bars, sizeof BarCorners[0], VertexPosition);
    DevGetDevice()->SetVertexDeclaration(declaration);
    effect->SetFloat("fOffset", offset);
    effect->SetColor("Color", {0, 0, 0, 1});
    effect->ForEachPass([&] {
        // Four corners make one bar of two triangles; the lower bar begins at corner 4.
        DevDrawPrimitive(D3DPT_TRIANGLESTRIP, 0, 2);
        DevDrawPrimitive(D3DPT_TRIANGLESTRIP, 4, 2);
    });
}
