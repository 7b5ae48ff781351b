/*
 * Turns assembly text into a vertex shader, a pixel shader and a vertex declaration, and sets them
 * on the device together. FromFiles prepares the texts and leaves the assembling to the
 * constructor. A text that can't be assembled is logged, and the pair then tests false, so test it
 * before Bind. The functions at the end prepare constants: some as text for the shader, some as
 * registers.
 */
#include "engine/render/shader_pair.h"

#include "engine/render/device.h"
#include "platform/files.h"
#include "platform/log.h"
#include "platform/shaders.h"

#include <algorithm>
#include <charconv>
#include <sstream>
#include <string>
#include <vector>

namespace {

std::shared_ptr<const ShaderCode> Assemble(std::string_view text, const char* name) {
    const ShaderResult result = AssembleShader(text);
    if (!result)
        Log("%s: %s", name, result.errors.c_str());
    return result.code;
}

std::string ReadShader(const char* path) {
    const std::optional<std::string> text = ReadWholeText(path);
    if (!text)
        Log("there is no shader file '%s'", path);
    // A missing file and an empty one look the same from here on: FromFiles answers both with an
    // empty pair.
    return text.value_or("");
}

// The words "fog glow" become the marks "; fog" and "; glow". A line "mul r0, r0, t1 ; fog" is
// dropped, but one that ends in ";fog" or has a space after the word stays.
std::string LeaveOut(const std::string& text, std::string_view words) {
    std::vector<std::string> marks;
    std::istringstream each{std::string(words)};
    for (std::string word; each >> word;)
        marks.push_back("; " + word);
    std::istringstream lines(text);
    std::string kept;
    for (std::string line; std::getline(lines, line);)
        if (std::ranges::none_of(marks, [&](const std::string& mark) { return line.ends_with(mark); }))
            kept += line + '\n';
    return kept;
}

} // namespace

ShaderPair::ShaderPair(std::string_view vertexText, std::string_view pixelText,
                       const D3DVERTEXELEMENT9* layout) {
    using graphics::Held;
    IDirect3DDevice9& device = *DevGetDevice();
    // Without code the member stays empty, which is what makes the pair test false.
    if (const auto code = Assemble(vertexText, "a vertex shader")) {
        IDirect3DVertexShader9* made = nullptr;
        device.CreateVertexShader(code, &made);
        // The device hands out the new object with a reference that belongs to the caller; Held
        // takes that one over.
        vertex = Held<IDirect3DVertexShader9>::Adopt(made);
    }
    if (const auto code = Assemble(pixelText, "a pixel shader")) {
        IDirect3DPixelShader9* made = nullptr;
        device.CreatePixelShader(code, &made);
        pixel = Held<IDirect3DPixelShader9>::Adopt(made);
    }
    IDirect3DVertexDeclaration9* made = nullptr;
    device.CreateVertexDeclaration(layout, &made);
    declaration = Held<IDirect3DVertexDeclaration9>::Adopt(made);
}

ShaderPair ShaderPair::FromFiles(const char* vertexPath, const char* pixelPath,
                                 const D3DVERTEXELEMENT9* layout, std::string_view without,
                                 std::string_view definitions) {
    const std::string vertexText = ReadShader(vertexPath);
    std::string pixelText = ReadShader(pixelPath);
    if (vertexText.empty() || pixelText.empty())
        return {};
    if (!without.empty())
        pixelText = LeaveOut(pixelText, without);
    ShaderPair pair(vertexText, pixelText + std::string(definitions), layout);
    if (!pair)
        Log("'%s' and '%s' can't be used", vertexPath, pixelPath);
    return pair;
}

void ShaderPair::Bind() const {
    IDirect3DDevice9& device = *DevGetDevice();
    device.SetVertexDeclaration(declaration.Get());
    device.SetVertexShader(vertex.Get());
    device.SetPixelShader(pixel.Get());
}

void ShaderPair::Unbind() {
    // Null shaders bring back the fixed-function pipeline. The vertex declaration stays as Bind
    // set it.
    DevGetDevice()->SetVertexShader(nullptr);
    DevGetDevice()->SetPixelShader(nullptr);
}

std::string DefineConstant(unsigned number, const std::array<float, 4>& values) {
    std::string text = "def c" + std::to_string(number);
    for (const float value : values) {
        char digits[32];
        *std::to_chars(digits, digits + sizeof digits - 1, value).ptr = '\0';
        text += std::string(", ") + digits;
    }
    return text + '\n';
}

D3DMATRIX MakeClipMatrix(const N5mMatrix& toEye, const N5mMatrix& projection) {
    const D3DMATRIX eye = DevExpandMatrix(toEye), lens = DevExpandMatrix(projection, true);
    D3DMATRIX clip;
    // Points are row vectors here and meet the left matrix first, so the eye has to stand before
    // the lens.
    return *D3DXMatrixMultiply(&clip, &eye, &lens);
}

void SetVertexMatrix(UINT firstRegister, const D3DMATRIX& matrix) {
    D3DMATRIX columns;
    // m4x4 takes the dot product of the vertex with one register after another, so each must hold
    // a column. A move by (5, 0, 0) sits in the fourth row and ends up as w of the first register,
    // where a vertex with w = 1 picks it up. Four registers are overwritten from the first one on.
    D3DXMatrixTranspose(&columns, &matrix);
    DevSetVertexShaderConstants(firstRegister, &columns.m[0][0], 4);
}
