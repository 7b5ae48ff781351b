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

    // Of the places that are so many texels of the target from each of its middles. Covers the target.
    void Average(const ScreenQuad& quad, IDirect3DTexture9& from, IDirect3DTexture9& to, float texels) const;

private:
    graphics::Held<IDirect3DVertexShader9> vertexShader;
    graphics::Held<IDirect3DPixelShader9> pixelShader;
};

// A round blur for pictures that are drawn larger. Two passes: a software renderer takes half a millisecond
// for each, however small it is.
class RoundBlur {
public:
    static constexpr int Widest = 4;

    RoundBlur();

    // The texture becomes the blurred picture, which may be up to eight times larger. The one in between is a
    // render target like it. Each colour is multiplied by the gain, and by itself if it's squared. Changes
    // states and what is drawn to.
    struct Look {
        int width;
        float gain = 1;
        bool isSquared = false;
    };
    void Apply(const ScreenQuad& quad, IDirect3DTexture9& picture, IDirect3DTexture9& texture,
               IDirect3DTexture9& between, const Look& look) const;

private:
    DiagonalBlur neighbours;
    graphics::Held<IDirect3DVertexShader9> vertexShader;
    graphics::Held<IDirect3DPixelShader9> pixelShader;
};

void DrawInto(IDirect3DTexture9& texture);                           // from now on
void SetPictureFilter(D3DTEXTUREFILTERTYPE filter, unsigned stages); // no mip levels, no repetition
