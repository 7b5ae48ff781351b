#pragma once

#include "engine/core/matrix.h"
#include "platform/graphics.h"
#include "platform/graphics/held.h"

#include <array>
#include <string>
#include <string_view>

// A vertex and a pixel shader in assembly that draw together, with the layout of their vertices.
class ShaderPair {
public:
    ShaderPair() = default;
    // Layouts end in D3DDECL_END().
    ShaderPair(std::string_view vertexText, std::string_view pixelText, const D3DVERTEXELEMENT9* layout);
    // Empty when a file is missing or has a fault: the log names it. Lines of the pixel shader that end in
    // "; " and this word are left out. Several words have spaces between them. Definitions are added to it.
    static ShaderPair FromFiles(const char* vertexPath, const char* pixelPath,
                                const D3DVERTEXELEMENT9* layout, std::string_view without = {},
                                std::string_view definitions = {});

    explicit operator bool() const { return vertex && pixel; }
    void Bind() const;
    static void Unbind();

private:
    graphics::Held<IDirect3DVertexShader9> vertex;
    graphics::Held<IDirect3DPixelShader9> pixel;
    graphics::Held<IDirect3DVertexDeclaration9> declaration;
};

// A line that defines a constant of a shader. One in its text costs software renderers much less than one
// that is set from outside.
std::string DefineConstant(unsigned number, const std::array<float, 4>& values);

// Leads from an object's own space to the screen: into the eye, then through a projection with perspective.
D3DMATRIX MakeClipMatrix(const N5mMatrix& toEye, const N5mMatrix& projection);
// The matrix as its columns, for "m4x4 oPos, v0, c0".
void SetVertexMatrix(UINT firstRegister, const D3DMATRIX& matrix);
