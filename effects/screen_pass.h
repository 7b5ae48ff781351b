#pragma once

#include "platform/graphics.h"
#include "platform/graphics/held.h"

#include <string_view>

// Passes over a whole picture with shaders of a few lines.

graphics::Held<IDirect3DVertexShader9> MakeVertexShader(std::string_view assembly);
graphics::Held<IDirect3DPixelShader9> MakePixelShader(std::string_view assembly);

// Covers what is drawn to. Vertex shaders get the place in clip space and the texture coordinate.
class ScreenQuad {
public:
    ScreenQuad();
    ~ScreenQuad();
    ScreenQuad(const ScreenQuad&) = delete;
    ScreenQuad& operator=(const ScreenQuad&) = delete;

    void Draw(IDirect3DVertexShader9* vertexShader, IDirect3DPixelShader9* pixelShader) const;
    void Draw() const; // with the shaders that are set

private:
    IDirect3DVertexBuffer9* vertices;
    graphics::Held<IDirect3DVertexDeclaration9> declaration;
};

// Averages four diagonal neighbours; what is further apart in each pass makes a wide blur of few samples.
class DiagonalBlur {
public:
    DiagonalBlur();

    // Blurs the first texture; the result lies in the one that is returned. Both are render targets of one
    // size. Changes states and what is drawn to.
    IDirect3DTexture9* Apply(const ScreenQuad& quad, IDirect3DTexture9& first, IDirect3DTexture9& second,
                             int passes) const;

private:
    graphics::Held<IDirect3DVertexShader9> vertexShader;
    graphics::Held<IDirect3DPixelShader9> pixelShader;
};

// A round blur in two passes, one along and one across: for small pictures that are drawn larger.
class RoundBlur {
public:
    static constexpr int Widest = 4;

    RoundBlur();

    // The texture becomes the blurred picture, which may be larger, or the texture itself. The one in between
    // is a render target like it. Changes states and what is drawn to.
    void Apply(const ScreenQuad& quad, IDirect3DTexture9& picture, IDirect3DTexture9& texture,
               IDirect3DTexture9& between, int width) const;

private:
    graphics::Held<IDirect3DVertexShader9> vertexShader;
    graphics::Held<IDirect3DPixelShader9> pixelShader;
};

void DrawInto(IDirect3DTexture9& texture);                           // from now on
void SetPictureFilter(D3DTEXTUREFILTERTYPE filter, unsigned stages); // no mip levels, no repetition
