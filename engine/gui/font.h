#pragma once

#include "engine/render/device.h"
#include "platform/files.h"

#include <array>
#include <string_view>
#include <vector>

// A bitmap font: 256 letters in one texture.
//
// Positions and sizes of texts are parts of the screen, from 0 to 1. The screen is the current render target.
// Whoever draws a GUI into a smaller one sets the font scale to back buffer / target and then back to 1, 1:
// texts keep their share of the picture.
//
// Only a line feed ends a line; other control characters are skipped. Letters are drawn with the texture
// stages that are set (DevApplyStagePreset(0) gives them their colours) and leave lighting off.
class N5fFont {
public:
    N5fFont() = default;
    N5fFont(const N5fFont&) = delete;
    N5fFont& operator=(const N5fFont&) = delete;
    virtual ~N5fFont();

    // font.Load({"Fonts\\font.fnt", "rb"}). A font that fails to load draws nothing.
    HRESULT Load(File file);
    HRESULT Unload();

    // Pixels of the screen for each texel, for screens that the font wasn't drawn for. 1 is sharpest.
    void SetZoom(float newZoom) { zoom = newZoom; }

    // ---- Measuring

    float GetCharWidth(char letter) const;
    float GetCharWidthScaled(char letter, float height) const;
    float GetTextWidth(std::string_view text) const; // of the widest line
    float GetTextWidthScaled(std::string_view text, float height) const;
    float GetHeight() const; // of a line

    // ---- Drawing. Colours are those of DevMakeColor.

    // The letters' own size, one texel on each pixel unless the font is zoomed.
    virtual void DrawText(float x, float y, DWORD colour, std::string_view text, float z = 0);
    virtual void DrawTextScaled(float x, float y, float height, DWORD colour, std::string_view text,
                                float z = 0);

    // Texts that are drawn from here on wait for the end, and need as few calls as possible.
    void BeginBatch() { batching = true; }
    void FlushBatch();

    struct ScreenSize {
        float width, height; // whole pixels
    };
    static ScreenSize GetScreenSize(); // of what is drawn into

protected:
    // What four copies of each letter leave that stand so many pixels further along and across: one picture.
    // Drawn where DrawText draws the letters. Making the pictures takes some milliseconds.
    void DrawSurroundings(float x, float y, float depth, DWORD colour, std::string_view text, float z);
    void SurroundLetters(float depth); // does nothing when they are

private:
    struct Glyph {
        float top = 0, bottom = 0, left = 0, right = 0; // parts of the atlas

        float Width() const { return right - left; }
        float Height() const { return bottom - top; }
    };
    struct Area {
        float left = 0, top = 0, right = 0, bottom = 0; // texels
    };
    struct Picture {
        Area cell, ink; // whatever isn't ink is clear, and isn't drawn

        bool IsClear() const { return ink.left >= ink.right; }
    };
    using Pictures = std::array<Picture, 256>;
    struct Vertex {
        float x, y, z;
        D3DCOLOR colour;
        float u, v;
    };
    static constexpr DWORD VertexFormat = VertexPosition | VertexDiffuse | VertexTexture1;

    const Glyph& GetGlyph(char letter) const { return glyphs[static_cast<unsigned char>(letter)]; }
    bool Read(File& file);
    Picture FindInk(const std::vector<D3DCOLOR>& texels, const Area& cell) const;
    bool MakeTexture(const std::vector<D3DCOLOR>& texels);
    std::vector<D3DCOLOR> ReadLetters() const;
    void AddText(const Pictures& pictures, float edge, float x, float y, DWORD colour, std::string_view text,
                 float z);
    // The corner of its cell and the size of a texel, in pixels.
    void AddPicture(const Picture& picture, float left, float top, float texelWidth, float texelHeight,
                    float z, DWORD colour);
    void EndText();
    void DrawQueue();

    IDirect3DTexture9* texture = nullptr;
    std::array<Glyph, 256> glyphs;
    Pictures letters, surroundings;
    float surroundingDistance = 0; // of each copy, in texels; 0: there are none yet
    float surroundingEdge = 0;     // texels on each side of a letter
    UINT width = 0, height = 0;    // of the atlas, in texels
    UINT rows = 0;                 // of the texture: surroundings lie below the atlas
    float spacing = 0;             // texels on each side of a letter that its neighbours may cover
    float zoom = 1;

    IDirect3DVertexBuffer9* buffer = nullptr;
    std::array<Vertex, 128 * 6> queue; // what the next call draws: two triangles a letter
    UINT queued = 0;                   // vertices
    D3DTEXTUREFILTERTYPE filter = D3DTEXF_POINT;
    bool batching = false, scaledInBatch = false;
};

// Letters with a shadow to the right and below, one pixel or, for large ones, more. Texts over bright
// pictures need it on all sides.
class N5fDropShadowFont : public N5fFont {
public:
    void SetShadowColor(DWORD colour) { shadow = colour; } // the alpha is that of each text
    void SurroundWithShadow();
    void DrawText(float x, float y, DWORD colour, std::string_view text, float z = 0) override;
    void DrawTextScaled(float x, float y, float height, DWORD colour, std::string_view text,
                        float z = 0) override;

private:
    DWORD ShadowFor(DWORD colour) const { return (shadow & 0xFFFFFF) | (colour & 0xFF000000); }

    DWORD shadow = 0;
    bool surrounds = false;
};

void N5fSetFontScale(float x, float y);
