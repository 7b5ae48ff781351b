#pragma once

#include "engine/render/device.h"
#include "platform/files.h"

#include <array>
#include <string_view>

// A bitmap font: 256 letters in one texture.
//
// Positions and sizes of texts are parts of the screen, from 0 to 1. The screen is the current render target.
// Whoever draws a GUI into a smaller one sets the font scale to back buffer / target and then back to 1, 1:
// texts keep their share of the picture.
//
// Only a line feed ends a line. Letters are drawn with the states that are set (DevApplyStagePreset(0) fits)
// and leave lighting off.
class N5fFont {
public:
    N5fFont() = default;
    N5fFont(const N5fFont&) = delete;
    N5fFont& operator=(const N5fFont&) = delete;
    virtual ~N5fFont();

    // font.Load({"Fonts\\font.fnt", "rb"}). A font that fails to load draws nothing.
    HRESULT Load(File file);
    HRESULT Unload();

    // ---- Measuring

    float GetCharWidth(char letter) const;
    float GetCharWidthScaled(char letter, float height) const;
    float GetTextWidth(std::string_view text) const; // of the widest line
    float GetHeight() const;                         // of a line

    // ---- Drawing. Colours are those of DevMakeColor.

    // The letters' own size, one texel on each pixel.
    virtual void DrawText(float x, float y, DWORD colour, std::string_view text, float z = 0);
    virtual void DrawTextScaled(float x, float y, float height, DWORD colour, std::string_view text,
                                float z = 0);

    // Texts drawn from here on wait and are drawn together, in as few calls as possible.
    void BeginBatch() { batching = true; }
    void FlushBatch();

protected:
    struct ScreenSize {
        float width, height; // pixels
    };
    static ScreenSize GetScreenSize();

private:
    struct Glyph {
        float top = 0, bottom = 0, left = 0, right = 0; // parts of the atlas
    };
    struct Vertex {
        float x, y, z;
        D3DCOLOR colour;
        float u, v;
    };
    struct GlyphWriter;
    class ScreenTransforms;

    const Glyph& GetGlyph(char letter) const { return glyphs[static_cast<unsigned char>(letter)]; }
    void DrawQueue();

    IDirect3DTexture9* texture = nullptr;
    std::array<Glyph, 256> glyphs;
    UINT width = 0, height = 0; // of the atlas, in texels
    IDirect3DVertexBuffer9* vertices = nullptr;
    float spacing = 0; // texels that a letter's cell reaches over its neighbours, on each side
    bool batching = false;
    UINT queued = 0; // triangles
};

// Letters with a shadow, one pixel to the right and below.
class N5fDropShadowFont : public N5fFont {
public:
    void SetShadowColor(DWORD colour) { shadow = colour; } // its alpha is that of each text
    void DrawText(float x, float y, DWORD colour, std::string_view text, float z = 0) override;
    void DrawTextScaled(float x, float y, float height, DWORD colour, std::string_view text,
                        float z = 0) override;

private:
    DWORD shadow = 0;
};

void N5fSetFontScale(float x, float y);
