/*
 * Puts together the GLSL that goes ahead of vertex and pixel stages, adapts the pixel stage's own
 * text and fills the uniform block that the added text reads. The preludes define FinishVertex and
 * FinishPixel, the latter with the alpha test and fog that the variant asks for. A pixel variant
 * with isBrought needs a vertex stage made with brings, which hands on constants and states as
 * flat outputs. SharedBlock has to keep the member order of SharedState, since the two are matched
 * by position.
 */
#include "platform/graphics/prelude.h"

#include <algorithm>
#include <regex>
#include <utility>

namespace graphics {
namespace {

// Each block that a stage declares costs time at every draw, so none has one that it doesn't read.
constexpr const char* sharedBlock = R"(
layout(std140, binding = 2) uniform SharedState {
    vec4 halfPixel, pointSize, pointScale, fogColour, fogRange, alphaReference, clipPlanes[6];
};
)";

// The lower left is the first row of every target, so pictures are upside down for OpenGL and top row first
// for everybody else.
constexpr const char* vertexText = R"(
out gl_PerVertex {
    invariant vec4 gl_Position;
    float gl_PointSize;
#ifdef CLIPS
    float gl_ClipDistance[6];
#endif
};
layout(location = 0) SHADING out vec4 diffuse;
layout(location = 1) SHADING out vec4 specular;
layout(location = 2) out float fogDepth;
layout(location = 3) out vec4 texcoord[8];

#ifdef BRINGS
layout(std140, binding = 1) uniform BroughtConstants { vec4 ofPixels[16]; };
layout(location = 11) flat out vec4 brought[16];
layout(location = 27) flat out vec4 broughtState[3];
#endif

void SetPointSize(float size) { gl_PointSize = clamp(size, pointSize.y, pointSize.z); }

void FinishVertexClippedAt(vec4 position, vec4 clipped) {
#ifdef CLIPS
    for (int i = 0; i < 6; ++i)
        gl_ClipDistance[i] = dot(clipped, clipPlanes[i]);
#endif
    position.xy = (position.xy + halfPixel.xy * position.w) * halfPixel.zw;
    gl_Position = vec4(position.x, -position.y, position.zw);
    SetPointSize(pointSize.x);
#ifdef BRINGS
    brought = ofPixels;
    broughtState = vec4[3](fogColour, fogRange, alphaReference);
#endif
}

void FinishVertex(vec4 position) { FinishVertexClippedAt(position, position); }
)";

constexpr const char* pixelText = R"(
layout(location = 0) SHADING in vec4 diffuse;
layout(location = 1) SHADING in vec4 specular;
layout(location = 2) in float fogDepth;
layout(location = 0) out vec4 finishedPixel;
)";

// Eight texture coordinates take locations 3 to 10, so the constants follow at 11 to 26 and the
// states at 27 to 29. The macros repeat the names in SharedState, so the text from AlphaTest and
// Fog works with either.
constexpr const char* broughtText = R"(
layout(location = 11) flat in vec4 brought[16];
layout(location = 27) flat in vec4 broughtState[3];
#define fogColour broughtState[0]
#define fogRange broughtState[1]
#define alphaReference broughtState[2]
)";

// Gives the lines that drop a pixel whose alpha fails the comparison. With D3DCMP_EQUAL and a
// reference of 128, alpha 0.5 gives floor(127.5 + 0.5) = 128 and stays. Functions outside the list
// add no text.
std::string AlphaTest(unsigned function) {
    constexpr const char* comparisons[9] = {"", "", "<", "==", "<=", ">", "!=", ">=", ""};
    if (function == D3DCMP_NEVER)
        return "    discard;\n";
    if (function < D3DCMP_LESS || function > D3DCMP_GREATEREQUAL)
        return "";
    // As whole steps of 1/255: equal must mean equal.
    return std::string("    if (!(floor(colour.a * 255.0 + 0.5) ") + comparisons[function] +
           " alphaReference.x))\n        discard;\n";
}

// Gives the line that mixes in the fog colour: a factor of 1 leaves the pixel as it is, 0 makes it
// all fog. VertexFactor finds the finished factor in fogDepth; the other sources give a depth that
// the mode turns into one.
std::string Fog(FogSource source, unsigned mode) {
    if (source == FogSource::None)
        return "";
    std::string factor = "fogDepth";
    if (source != FogSource::VertexFactor) {
        // gl_FragCoord.w is 1 / w of clip space, so its reciprocal gives w back.
        const std::string depth = source == FogSource::EyeDepth      ? "(1.0 / gl_FragCoord.w)"
                                  : source == FogSource::ScreenDepth ? "gl_FragCoord.z"
                                                                     : "fogDepth";
        // The last branch is linear fog and takes every other mode too: from 10 to 50, a depth of
        // 20 gives (50 - 20) / (50 - 10) = 0.75.
        if (mode == D3DFOG_EXP)
            factor = "exp(-fogRange.z * " + depth + ")";
        else if (mode == D3DFOG_EXP2)
            factor = "exp(-pow(fogRange.z * " + depth + ", 2.0))";
        else
            factor = "(fogRange.y - " + depth + ") / (fogRange.y - fogRange.x)";
    }
    return "    colour.rgb = mix(fogColour.rgb, colour.rgb, clamp(" + factor + ", 0.0, 1.0));\n";
}

// Each set bit of samplers gets a function, so 5 defines Sample0 and Sample2. A sampler's number
// is also its texture unit. Without a bound texture the function gives opaque black.
std::string Samplers(const PixelVariant& variant, std::uint32_t samplers) {
    std::string text;
    for (unsigned i = 0; i < samplerCount; ++i) {
        if (!(samplers >> i & 1))
            continue;
        const std::string index = std::to_string(i);
        const TextureKind kind = variant.kinds[i];
        if (kind == TextureKind::None) { // costs nothing
            text += "vec4 Sample" + index + "(vec4 coordinate) { return vec4(0.0, 0.0, 0.0, 1.0); }\n";
            continue;
        }
        const char* type = kind == TextureKind::Plane  ? "sampler2D"
                           : kind == TextureKind::Cube ? "samplerCube"
                                                       : "sampler3D";
        const char* parts = kind == TextureKind::Plane ? "xy" : "xyz";
        text += "layout(binding = " + index + ") uniform " + type + " s" + index + ";\nvec4 Sample" + index +
                "(vec4 coordinate) { return texture(s" + index + ", coordinate." + parts + "); }\n";
    }
    return text;
}

std::string Brought(unsigned index) { return "brought[" + std::to_string(index) + "]"; }

// How a member of a block is read from the constants that begin there, and how many it takes. None for what
// shaders hardly ever have.
std::pair<std::string, unsigned> ReadMember(const std::string& type, bool inRows, unsigned first) {
    // GLSL builds a mat4 from columns, but these constants are rows, hence the transpose. A mat4
    // without row_major matches nothing below and gives size 0, at which BringBlock gives up.
    if (type == "mat4" && inRows)
        return {"transpose(mat4(" + Brought(first) + ", " + Brought(first + 1) + ", " + Brought(first + 2) +
                    ", " + Brought(first + 3) + "))",
                4};
    const char* parts = type == "float"  ? ".x"
                        : type == "vec2" ? ".xy"
                        : type == "vec3" ? ".xyz"
                        : type == "vec4" ? ""
                                         : nullptr;
    return parts ? std::pair{Brought(first) + parts, 1u} : std::pair{std::string(), 0u};
}

// Shaders from high-level source have a block with names of its own. Each member begins a constant.
void BringBlock(std::string& text) {
    static const std::regex block(
        R"(layout\(binding = 1, std140\) uniform (PixelGlobals)\s*\{([^}]*)\} globals;)"),
        member(R"((?:layout\(([^)]*)\) )?(\w+) (\w+(?:\[\d+\])?);)"), offset(R"(offset = (\d+))");
    std::smatch found;
    if (!std::regex_search(text, found, block))
        return;
    std::string members, values;
    unsigned next = 0;
    const std::string all = found[2];
    for (std::sregex_iterator each(all.begin(), all.end(), member), end; each != end; ++each) {
        const std::string layout = (*each)[1], type = (*each)[2], name = (*each)[3];
        // An explicit offset is in bytes: 32 means constant 2. Without one the member follows the
        // previous one.
        if (std::smatch bytes; std::regex_search(layout, bytes, offset))
            next = unsigned(std::stoul(bytes[1])) / sizeof(Vector4);
        const auto [value, size] = ReadMember(type, layout.find("row_major") != layout.npos, next);
        next += size;
        // All or nothing: text changes only after the loop, so returning here leaves the uniform
        // block as it was. A mat4 at constant 13 would end at 17, past the 16 that are brought.
        if (size == 0 || next > broughtConstants || name.ends_with(']'))
            return;
        members += type + " " + name + "; ";
        values += (values.empty() ? "" : ", ") + value;
    }
    // Type and variable keep their names, so the rest of the stage compiles unchanged while it
    // reads the flat inputs.
    text.replace(std::size_t(found.position()), std::size_t(found.length()),
                 "struct PixelGlobals { " + members + "};\nPixelGlobals globals = PixelGlobals(" + values +
                     ");");
}

} // namespace

// The macros must stand before the text that tests them. Each optional part begins with a line
// break, which ends the SHADING line.
std::string VertexPrelude(const VertexVariant& variant) {
    return std::string("#version 450 core\n#define SHADING ") + (variant.flat ? "flat" : "") +
           (variant.clips ? "\n#define CLIPS" : "") + (variant.brings ? "\n#define BRINGS\n" : "\n") +
           sharedBlock + vertexText;
}

std::string PixelPrelude(const PixelVariant& variant, const PixelStageSource& source) {
    std::string text =
        std::string("#version 450 core\n#define SHADING ") + (variant.flat ? "flat" : "") + "\n" + pixelText;
    // For sprites a global array takes the input's place and name, so stage text that reads
    // texcoord needs no change.
    if (variant.sprite)
        text +=
            "vec4 overPoint = vec4(gl_PointCoord, 0.0, 1.0);\n"
            "vec4 texcoord[8] = vec4[8](overPoint, overPoint, overPoint, overPoint, overPoint, overPoint, "
            "overPoint, overPoint);\n";
    else
        text += "layout(location = 3) in vec4 texcoord[8];\n";
    if (variant.isBrought)
        text += broughtText;
    if (!source.declaresSamplers)
        text += Samplers(variant, source.samplers);
    const std::string changes = AlphaTest(variant.alphaTest) + Fog(variant.fog, variant.fogMode);
    // The target clamps the colour by itself. Software renderers are quickest with nothing but products, but
    // mix up the parts of a colour when these were not made together: then clamping keeps them off that way.
    if (changes.empty() && source.multipliesOnly)
        return text + "void FinishPixel(vec4 colour) { finishedPixel = colour; }\n";
    // With isBrought the block must stay out: the macros of broughtText would replace the names of
    // its members.
    if (!changes.empty() && !variant.isBrought)
        text += sharedBlock;
    // Clamped before the changes, which expect 0 to 1: a red of 1.5 half way into black fog would
    // otherwise end at 0.75 instead of 0.5.
    return text + "void FinishPixel(vec4 colour) {\n    colour = clamp(colour, 0.0, 1.0);\n" + changes +
           "    finishedPixel = colour;\n}\n";
}

std::string PixelText(const PixelVariant& variant, const PixelStageSource& source) {
    std::string text = source.text;
    if (!variant.isBrought)
        return text;
    BringBlock(text);
    // Constants from 16 on are left as they stand. The closing bracket belongs to the search, so
    // pixelConstants[1] isn't found in pixelConstants[12].
    for (unsigned i = 0; i < std::min<unsigned>(source.constants, broughtConstants); ++i) {
        const std::string from = "pixelConstants[" + std::to_string(i) + "]", to = Brought(i);
        for (std::size_t at = 0; (at = text.find(from, at)) != std::string::npos; at += to.size())
            text.replace(at, from.size(), to);
    }
    return text;
}

SharedBlock MakeSharedBlock(const DeviceState& state, float largestPoint, float margin) {
    SharedBlock block;
    // Pixel centres lie on whole coordinates for callers, half a pixel further for OpenGL.
    const float width = float(state.targetSize.width), height = float(state.targetSize.height);
    // Clip space is 2 wide, so half a pixel of a 640 by 480 target is 1 / 640 across and 1 / 480
    // down, negative because y points up. A margin of 8 shrinks the width by 640 / 656. The
    // target's size must not be zero.
    block.halfPixel = {1 / width, -1 / height, width / (width + 2 * margin), height / (height + 2 * margin)};
    // Also limits the least size, because GLSL's clamp is undefined when its bounds cross: a least
    // of 64 with largestPoint 32 makes both 32.
    const float most = std::min(state.AsFloat(D3DRS_POINTSIZE_MAX), largestPoint);
    block.pointSize = {state.AsFloat(D3DRS_POINTSIZE), std::min(state.AsFloat(D3DRS_POINTSIZE_MIN), most),
                       most, 0};
    block.pointScale = {state.AsFloat(D3DRS_POINTSCALE_A), state.AsFloat(D3DRS_POINTSCALE_B),
                        state.AsFloat(D3DRS_POINTSCALE_C), height};
    const DWORD fog = state.render[D3DRS_FOGCOLOR];
    block.fogColour = {float(fog >> 16 & 255) / 255, float(fog >> 8 & 255) / 255, float(fog & 255) / 255, 0};
    block.fogRange = {state.AsFloat(D3DRS_FOGSTART), state.AsFloat(D3DRS_FOGEND),
                      state.AsFloat(D3DRS_FOGDENSITY), 0};
    // Left at 0 to 255, the scale to which AlphaTest brings the pixel's alpha.
    block.alphaReference = {float(state.render[D3DRS_ALPHAREF] & 255), 0, 0, 0};
    std::copy(state.clipPlanes.begin(), state.clipPlanes.end(), block.clipPlanes);
    return block;
}

} // namespace graphics
