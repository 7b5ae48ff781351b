/*
 * Draws a frame of the console and moves what moves in it. Draw measures the time since its last
 * call, lets Slide change the height and Scroll the scroll positions, then reads the size of the
 * back buffer and draws the band, the lines and the input line. Height and scroll positions are
 * kept as parts of the screen and become pixels anew in each frame, so the screen may change its
 * size in between.
 */
#include "engine/gui/console.h"
#include "platform/clock.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr float TextLeft = 6, LinesDrop = 3; // pixels
// How near to its goal, in parts of the screen, a slide counts as finished: opening to 0.5 ends at
// 0.48 and jumps the rest.
constexpr float SlideEnd = 0.02f;

struct ScreenVertex {
    float x, y, z, w; // pixels
    static constexpr DWORD Format = VertexTransformed;
};

} // namespace

Console::Console(InputEventSource& input, N5fFont& font)
    : input(input)
    , font(font) {
    DevCreateVertexBuffer(8 * sizeof(ScreenVertex), ScreenVertex::Format, vertices, 1);
}

Console::~Console() {
    // Gives the events back first, or the input source would go on calling a console that is gone.
    Deactivate();
    DevReleaseBuffer(vertices);
}

void Console::Draw() {
    const std::uint32_t now = TickCount();
    const float seconds = static_cast<float>(now - lastDraw) / 1000;
    // Taken while closed too: after a minute without it the first Slide would get 60 seconds and
    // the console would be open at once.
    lastDraw = now;
    if (open)
        Slide(seconds);
    // Slide may just have ended the closing, so this is asked again.
    if (!open)
        return;
    Scroll();

    UINT width = 0, fullHeight = 0;
    DevGetBackBufferSize(width, fullHeight);
    screenWidth = static_cast<float>(width);
    screenHeight = static_cast<float>(fullHeight);
    const float band = height * screenHeight, top = fromAbove ? 0 : screenHeight - band;

    DevSetRenderState(StateCull, 1);
    DevSetDepthTest(0);
    DrawBox({0, screenWidth, top, top + band}, backgroundColour, borderColour);
    if (band > 26) { // else there is no room for a line
        const float lineHeight = font.GetHeight() * lineSpacing * screenHeight;
        const float linesEnd = top + band - 1.5f * lineHeight;
        DrawLines(top + LinesDrop, linesEnd + LinesDrop, lineHeight);
        DrawInput(linesEnd + (fromAbove ? 2 * LinesDrop : 0), lineHeight);
    }
    DevSetDepthTest(1);
    DevSetRenderState(StateCull, 2);
    DevApplyStagePreset(0);
}

// ---- What moves

void Console::Slide(float seconds) { // a whole screen takes a second
    if (motion == Motion::Opening) {
        height += seconds;
        if (height >= heightFraction - SlideEnd)
            motion = Motion::None;
    } else if (motion == Motion::Closing) {
        height -= seconds;
        if (height <= SlideEnd)
            Deactivate();
    }
    // Also sets the height of a console that doesn't slide. After Deactivate above it isn't seen:
    // Draw returns, and Activate starts from 0 again.
    if (motion == Motion::None)
        height = heightFraction;
}

void Console::Scroll() {
    // The caret stays in sight.
    const float caretX = GetWidth(std::string_view(inputLine).substr(0, caret)) - inputScroll;
    // At most one term differs from 0. With the caret at 1.07 it scrolls by 0.1; Home then gives
    // -0.1 and brings it back to 0.
    inputScroll += std::max(caretX - LineWidth, 0.0f) + std::min(caretX, 0.0f);

    constexpr int up = 200, down = 208;
    const float step = IsShiftDown() ? 0.01f : 0.001f;
    linesScroll = std::max(linesScroll + step * static_cast<float>(IsDown(up) - IsDown(down)), 0.0f);
}

// ---- Drawing, in pixels

void Console::DrawLines(float top, float bottom, float lineHeight) {
    // Upwards from the newest one that is not scrolled away, all that are seen whole.
    const float scrolled = linesScroll * screenHeight / lineHeight;
    const auto hidden = static_cast<std::size_t>(scrolled);
    // Scrolled by 1.5 lines of 20 pixels, the newest line is left out and the next would begin at
    // bottom - 10; that one is cut, so drawing starts with the one above it at bottom - 30.
    float y = bottom - (1 - (scrolled - std::floor(scrolled))) * lineHeight;
    for (std::size_t end = lines.size(); end > hidden && y >= top; --end, y -= lineHeight) {
        const Line& line = lines[end - 1 - hidden];
        if (y + lineHeight <= bottom + 1)
            DrawText(TextLeft, y, line.text, line.colour);
    }
}

void Console::DrawInput(float top, float lineHeight) {
    // Changed in a copy, letter for letter, so the caret still fits and the line is submitted as
    // it was pasted.
    std::string text = inputLine;
    std::replace(text.begin(), text.end(), '\n', ' '); // pasted ones
    const float left = TextLeft - inputScroll * screenWidth;
    DrawText(left, top + 1, text, inputColour);

    const std::string_view atCaret = caret < text.size() ? std::string_view(text).substr(caret, 1) : "x";
    const float x = left + GetWidth(std::string_view(text).substr(0, caret)) * screenWidth;
    const float bottom = top + 1.1f * lineHeight;
    const double pulse = (std::sin(2 * std::numbers::pi * TickCount() / 1000) + 1) / 2;
    DrawBox({x, x + GetWidth(atCaret) * screenWidth, bottom - 2, bottom},
            (caretColour & 0xFFFFFF) | static_cast<DWORD>(pulse * 255) << 24, 0);
}

void Console::DrawText(float x, float y, std::string_view text, D3DCOLOR colour) {
    // DrawBox leaves stage 0 on the texture factor.
    DevApplyStagePreset(0);
    font.DrawText(x / screenWidth, y / screenHeight, DevToD3DColor(colour), text);
}

void Console::DrawBox(const Box& box, D3DCOLOR colour, D3DCOLOR border) {
    void* data = nullptr;
    if (FAILED(DevLockBuffer(vertices, data)))
        return;
    const auto corner = [](float x, float y) { return ScreenVertex{x, y, 0, 1}; };
    const ScreenVertex leftTop = corner(box.left, box.top), rightTop = corner(box.right, box.top),
                       leftBottom = corner(box.left, box.bottom), rightBottom = corner(box.right, box.bottom);
    // The fourth one ends the strip of triangles and begins that of lines.
    const ScreenVertex all[] = {leftTop,    rightTop, leftBottom, rightBottom,
                                leftBottom, leftTop,  rightTop,   rightBottom};
    std::copy(std::begin(all), std::end(all), static_cast<ScreenVertex*>(data));
    DevUnlockBuffer(vertices);

    IDirect3DDevice9* device = DevGetDevice();
    DevApplyStagePreset(0);
    device->SetTextureStageState(0, D3DTSS_COLOROP, D3DTOP_SELECTARG1);
    device->SetTextureStageState(0, D3DTSS_COLORARG1, D3DTA_TFACTOR);
    device->SetTextureStageState(0, D3DTSS_ALPHAOP, D3DTOP_SELECTARG1);
    device->SetTextureStageState(0, D3DTSS_ALPHAARG1, D3DTA_TFACTOR);
    device->SetRenderState(D3DRS_TEXTUREFACTOR, colour);
    DevDrawVertexBuffer(vertices, sizeof(ScreenVertex), ScreenVertex::Format, D3DPT_TRIANGLESTRIP, 0, 2);
    device->SetRenderState(D3DRS_TEXTUREFACTOR, border);
    // From rightBottom through leftBottom, leftTop and rightTop back to rightBottom: four sides,
    // closed.
    DevDrawVertexBuffer(vertices, sizeof(ScreenVertex), ScreenVertex::Format, D3DPT_LINESTRIP, 3, 4);
}
