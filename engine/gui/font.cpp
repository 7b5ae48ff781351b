/*
 * Turns texts into textured rectangles, placed in pixels of the render target, and draws them
 * through one vertex buffer. The drawing methods lay out the letters and AddPicture queues six
 * vertices for each; DrawQueue sends them off when the queue is full, when a text ends or, in a
 * batch, at FlushBatch. The filter has to be chosen before the first picture, since it decides how
 * much clear margin is drawn round the ink. The shadow font goes through the same steps twice,
 * shadow first, so that the letters cover it.
 */
#include "engine/gui/font.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

namespace {

// Factors for GetScreenSize: with a target 960 pixels wide and a scale of 2, texts are laid out as
// if it had 1920.
float scaleX = 1, scaleY = 1;

void SetFilter(DWORD filter) {
    for (const DWORD state : {D3DSAMP_MAGFILTER, D3DSAMP_MINFILTER, D3DSAMP_MIPFILTER})
        DevGetDevice()->SetSamplerState(0, state, filter);
}

// Lets vertices count in the screen's pixels, and puts the transforms back.
class PixelTransforms {
public:
    // The projection takes x from 0 to width onto -1 to 1, and y from 0 to height onto 1 to -1, so
    // that y grows downwards.
    PixelTransforms(float width, float height) {
        DevGetTransform(TransformView, view);
        DevGetTransform(TransformProjection, projection, &perspective);
        N5mMatrix pixels;
        DevPushWorldMatrix(pixels, 0);
        DevSetTransform(TransformView, pixels);
        DevSetTransform(TransformProjection,
                        pixels.Set(2 / width, 0, 0, 0, -2 / height, 0, 0, 0, 1, -1, 1, 0.5f));
    }
    ~PixelTransforms() {
        DevPopWorldMatrix();
        DevSetTransform(TransformView, view);
        DevSetTransform(TransformProjection, projection, perspective);
    }
    PixelTransforms(const PixelTransforms&) = delete;
    PixelTransforms& operator=(const PixelTransforms&) = delete;

private:
    N5mMatrix view, projection;
    int perspective = 0;
};

// A place that is meant to be a whole pixel may have come out a hair less.
float WholePixel(float pixels) { return std::trunc(pixels + 0.01f); }

// Without the cast, letters above 127 could be negative and pass for control characters.
bool IsControl(char letter) { return static_cast<unsigned char>(letter) < ' '; }

template <class GetCharWidth>
float GetWidestLine(std::string_view text, const GetCharWidth& getCharWidth) {
    float widest = 0, line = 0;
    for (const char letter : text) {
        line = letter == '\n' ? 0 : line + getCharWidth(letter);
        // Updated at each letter, so a last line without a line feed counts too.
        widest = std::max(widest, line);
    }
    return widest;
}

} // namespace

void N5fSetFontScale(float x, float y) {
    scaleX = x;
    scaleY = y;
}

N5fFont::ScreenSize N5fFont::GetScreenSize() {
    D3DSURFACE_DESC desc{};
    IDirect3DSurface9* target = nullptr;
    IDirect3DDevice9* device = DevGetDevice();
    if (device && SUCCEEDED(device->GetRenderTarget(0, &target))) {
        target->GetDesc(&desc);
        target->Release();
    }
    return {std::trunc(static_cast<float>(desc.Width) * scaleX),
            std::trunc(static_cast<float>(desc.Height) * scaleY)};
}

N5fFont::~N5fFont() { Unload(); }

// ---- Measuring

float N5fFont::GetCharWidth(char letter) const {
    return texture ? GetGlyph(letter).Width() * static_cast<float>(width) * zoom / GetScreenSize().width : 0;
}

// Gives the same advance as DrawTextScaled, so that a caret placed by it meets the drawn letters.
// On a screen of 1000 by 800, a line height of 0.05 is 40 pixels; a glyph half as wide as high,
// with a spacing of 1, then takes 20 - 2 = 18 pixels, or 0.018.
float N5fFont::GetCharWidthScaled(char letter, float lineHeight) const {
    const Glyph& glyph = GetGlyph(letter);
    if (!texture || glyph.Height() == 0)
        return 0;
    const ScreenSize screen = GetScreenSize();
    return (screen.height * lineHeight * glyph.Width() / glyph.Height() - 2 * spacing) / screen.width;
}

float N5fFont::GetTextWidth(std::string_view text) const {
    return GetWidestLine(text, [this](char letter) { return GetCharWidth(letter); });
}

float N5fFont::GetTextWidthScaled(std::string_view text, float lineHeight) const {
    return GetWidestLine(text, [&](char letter) { return GetCharWidthScaled(letter, lineHeight); });
}

float N5fFont::GetHeight() const {
    // The space stands for the line height, as it does for line feeds in AddText.
    return texture ? GetGlyph(' ').Height() * static_cast<float>(height) * zoom / GetScreenSize().height : 0;
}

// ---- Drawing

void N5fFont::DrawText(float x, float y, DWORD colour, std::string_view text, float z) {
    AddText(letters, 0, x, y, colour, text, z);
}

// The pictures begin so many texels to the left of the letters, and above them.
void N5fFont::AddText(const Pictures& pictures, float edge, float x, float y, DWORD colour,
                      std::string_view text, float z) {
    if (!texture)
        return;
    const ScreenSize screen = GetScreenSize();
    // The middle of a pixel has whole numbers: half a pixel less puts each texel on one.
    const float start = WholePixel(screen.width * x) - (spacing + edge) * zoom - 0.5f;
    // With a spacing of 2, no edge and a zoom of 1, a text at pixel 100 has its first cell begin
    // at 97.5.
    float left = start, top = WholePixel(screen.height * y) - edge * zoom - 0.5f;
    filter = zoom == 1 ? D3DTEXF_POINT : D3DTEXF_LINEAR;
    for (const char letter : text) {
        const Glyph& glyph = GetGlyph(letter);
        if (letter == '\n') {
            left = start;
            top += GetGlyph(' ').Height() * static_cast<float>(height) * zoom;
        }
        // A line feed has done its work above and has no picture either.
        if (IsControl(letter))
            continue;
        if (letter != ' ')
            AddPicture(pictures[static_cast<unsigned char>(letter)], left, top, zoom, zoom, z, colour);
        // Cells overlap by the spacing on both sides: one of 12 texels with a spacing of 2 moves
        // on by 8.
        left += (glyph.Width() * static_cast<float>(width) - 2 * spacing) * zoom;
    }
    EndText();
}

void N5fFont::DrawTextScaled(float x, float y, float lineHeight, DWORD colour, std::string_view text,
                             float z) {
    if (!texture)
        return;
    const ScreenSize screen = GetScreenSize();
    const float start = screen.width * x - spacing, glyphHeight = screen.height * lineHeight;
    float left = start, top = screen.height * y;
    filter = D3DTEXF_LINEAR;
    // Tells FlushBatch that stretched letters are waiting, which need the linear filter.
    scaledInBatch |= batching;
    for (const char letter : text) {
        const Glyph& glyph = GetGlyph(letter);
        if (letter == '\n') {
            left = start;
            top += glyphHeight;
        }
        // A glyph without height would divide by zero below.
        if (IsControl(letter) || glyph.Height() == 0)
            continue;
        const float glyphWidth = glyphHeight * glyph.Width() / glyph.Height();
        if (letter != ' ')
            AddPicture(letters[static_cast<unsigned char>(letter)], left, top,
                       glyphWidth / (glyph.Width() * static_cast<float>(width)),
                       glyphHeight / (glyph.Height() * static_cast<float>(height)), z, colour);
        left += glyphWidth - 2 * spacing;
    }
    EndText();
}

void N5fFont::AddPicture(const Picture& picture, float left, float top, float texelWidth, float texelHeight,
                         float z, DWORD colour) {
    const auto& [cell, ink] = picture;
    if (picture.IsClear())
        return;
    const float soft = filter == D3DTEXF_POINT ? 0 : 1; // texels that filters mix with their neighbours
    // Stays within the cell, as a neighbour's texels may begin right behind it. With a cell from
    // 10 and ink from 14, the linear filter shows texels from 13 on, and these are drawn 3 texels
    // in from the left.
    const Area shown{std::max(ink.left - soft, cell.left), std::max(ink.top - soft, cell.top),
                     std::min(ink.right + soft, cell.right), std::min(ink.bottom + soft, cell.bottom)};
    const D3DCOLOR deviceColour = DevToD3DColor(colour);
    // Turns a texel's position into a place on the screen and one in the texture. The latter is
    // divided by rows, not height, because the texture may reach further down than the atlas.
    const auto corner = [&](float x, float y) {
        return Vertex{
            left + (x - cell.left) * texelWidth, top + (y - cell.top) * texelHeight, z, deviceColour,
            x / static_cast<float>(width),       y / static_cast<float>(rows)};
    };
    const Vertex leftTop = corner(shown.left, shown.top), rightTop = corner(shown.right, shown.top),
                 leftBottom = corner(shown.left, shown.bottom),
                 rightBottom = corner(shown.right, shown.bottom);
    // Two triangles that share the diagonal from left top to right bottom and wind the same way.
    for (const Vertex& vertex : {leftBottom, rightBottom, leftTop, rightTop, leftTop, rightBottom})
        queue[queued++] = vertex;
    // Vertices come six at a time and the queue holds 128 times six, so the count meets its size
    // exactly.
    if (queued == queue.size())
        DrawQueue();
}

void N5fFont::EndText() {
    if (!batching)
        DrawQueue();
}

void N5fFont::FlushBatch() {
    batching = false;
    // One filter serves all that is still waiting: unzoomed letters that share the batch with
    // scaled ones are smoothed as well.
    filter = zoom == 1 && !std::exchange(scaledInBatch, false) ? D3DTEXF_POINT : D3DTEXF_LINEAR;
    DrawQueue();
}

void N5fFont::DrawQueue() {
    void* data = nullptr;
    // The queue counts as empty before anything can fail: if the buffer can't be locked, these
    // letters are lost, but the next ones have room.
    const UINT size = std::exchange(queued, 0) * sizeof(Vertex);
    if (size == 0 || FAILED(DevLockBuffer(buffer, data, 0, size)))
        return;
    std::memcpy(data, queue.data(), size);
    DevUnlockBuffer(buffer);

    const ScreenSize screen = GetScreenSize();
    // Has to live until the draw call is done; its end puts the old transforms back.
    const PixelTransforms transforms(screen.width, screen.height);
    DevSetPixelShader(0);
    DevSetRenderState(StateLighting, 0);
    DevSetTexture(texture, 0);
    SetFilter(filter);
    DevDrawVertexBuffer(buffer, sizeof(Vertex), VertexFormat, D3DPT_TRIANGLELIST, 0,
                        size / sizeof(Vertex) / 3);
    SetFilter(D3DTEXF_LINEAR); // as everything else expects it
}

// ---- With a shadow

// In pixels, for lines of so many.
static float GetShadowDepth(float lineHeight) { return std::max(std::round(lineHeight / 16), 1.0f); }

void N5fDropShadowFont::SurroundWithShadow() {
    surrounds = true;
    // The depth follows from the line height in pixels at this moment, with the current zoom and
    // render target: 40 pixels give 2.5, rounded to 3, and lines below 24 pixels give 1.
    SurroundLetters(GetShadowDepth(GetHeight() * GetScreenSize().height));
}

void N5fDropShadowFont::DrawText(float x, float y, DWORD colour, std::string_view text, float z) {
    // The shadow goes where the letters would be, and they half a pixel before that, which is then cut to a
    // whole one.
    const ScreenSize screen = GetScreenSize();
    // For pixel 100 this is 99.5, which the plain DrawText cuts to 99, while a shadow of depth 1
    // comes from 100.5 to 100.
    const float left = (WholePixel(screen.width * x) - 0.5f) / screen.width,
                top = (WholePixel(screen.height * y) - 0.5f) / screen.height;
    if (top < 0)
        return;
    const float depth = GetShadowDepth(GetHeight() * screen.height);
    if (surrounds)
        DrawSurroundings(left, top, depth, ShadowFor(colour), text, z);
    else
        N5fFont::DrawText(left + depth / screen.width, top + depth / screen.height, ShadowFor(colour), text,
                          z);
    N5fFont::DrawText(left, top, colour, text, z);
}

void N5fDropShadowFont::DrawTextScaled(float x, float y, float lineHeight, DWORD colour,
                                       std::string_view text, float z) {
    const ScreenSize screen = GetScreenSize();
    const float depth = GetShadowDepth(lineHeight * screen.height);
    // No half pixel is taken off here, since scaled texts aren't cut to whole pixels.
    N5fFont::DrawTextScaled(x + depth / screen.width, y + depth / screen.height, lineHeight,
                            ShadowFor(colour), text, z);
    N5fFont::DrawTextScaled(x, y, lineHeight, colour, text, z);
}
