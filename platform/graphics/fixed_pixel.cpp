/*
 * Writes the GLSL for the fixed texture stages of Direct3D 9 and gathers the values it reads.
 * MakeFixedPixelKey reduces the device state to what shapes the text, GeneratePixelStage turns
 * that key into a main function, and MakeStageBlock collects the factor, constants and bump values
 * for the uniform block. Equal keys give equal text, so a change of those values needs a new block
 * but no new shader. In the text the stages run in order and hand their results on through the
 * variables current and temporary.
 */
#include "platform/graphics/fixed_pixel.h"

namespace graphics {
namespace {

// StageBlock must match this field for field. Under std140 it is one vec4 and 8 stages of three
// vec4 each, 25 vec4 or 400 bytes without gaps. The 8 is written out here and has to agree with
// stageCount.
constexpr const char* declarations = R"(
struct Stage {
    vec4 constant, bumpMatrix, luminance;
};
layout(std140, binding = 6) uniform Stages {
    vec4 textureFactor;
    Stage stages[8];
};
)";

bool IsBump(unsigned operation) {
    return operation == D3DTOP_BUMPENVMAP || operation == D3DTOP_BUMPENVMAPLUMINANCE;
}

// The text of an operation on the texts of its arguments; they are all of one type.
std::string Operate(unsigned operation, const std::string& a0, const std::string& a1, const std::string& a2,
                    const std::string& stage, bool alpha) {
    // The factor is the share of a1: with 0.25 the result is a quarter of a1 and three quarters of
    // a2. The arguments come in swapped because mix gives its first operand at 0.
    auto blend = [&](const std::string& factor) { return "mix(" + a2 + ", " + a1 + ", " + factor + ")"; };
    // Arguments have to be plain names or bracketed text, as the cases below join them without
    // brackets of their own.
    const std::string a1Alpha = alpha ? a1 : a1 + "Alpha"; // the caller names it
    switch (operation) {
    case D3DTOP_SELECTARG1:
        return a1;
    case D3DTOP_SELECTARG2:
        return a2;
    case D3DTOP_MODULATE:
        return a1 + " * " + a2;
    case D3DTOP_MODULATE2X:
        return "2.0 * " + a1 + " * " + a2;
    case D3DTOP_MODULATE4X:
        return "4.0 * " + a1 + " * " + a2;
    case D3DTOP_ADD:
        return a1 + " + " + a2;
    case D3DTOP_ADDSIGNED:
        return a1 + " + " + a2 + " - 0.5";
    case D3DTOP_ADDSIGNED2X:
        return "2.0 * (" + a1 + " + " + a2 + " - 0.5)";
    case D3DTOP_SUBTRACT:
        return a1 + " - " + a2;
    case D3DTOP_ADDSMOOTH:
        return a1 + " + " + a2 + " - " + a1 + " * " + a2;
    case D3DTOP_BLENDDIFFUSEALPHA:
        return blend("diffuse.a");
    case D3DTOP_BLENDTEXTUREALPHA:
        return blend("texture" + stage + ".a");
    case D3DTOP_BLENDFACTORALPHA:
        return blend("textureFactor.a");
    case D3DTOP_BLENDTEXTUREALPHAPM:
        return a1 + " + " + a2 + " * (1.0 - texture" + stage + ".a)";
    case D3DTOP_BLENDCURRENTALPHA:
        return blend("current.a");
    case D3DTOP_MODULATEALPHA_ADDCOLOR:
        return a1 + " + " + a1Alpha + " * " + a2;
    case D3DTOP_MODULATECOLOR_ADDALPHA:
        return a1 + " * " + a2 + " + " + a1Alpha;
    case D3DTOP_MODULATEINVALPHA_ADDCOLOR:
        return "(1.0 - " + a1Alpha + ") * " + a2 + " + " + a1;
    case D3DTOP_MODULATEINVCOLOR_ADDALPHA:
        return "(1.0 - " + a1 + ") * " + a2 + " + " + a1Alpha;
    case D3DTOP_MULTIPLYADD:
        return a0 + " + " + a1 + " * " + a2;
    case D3DTOP_LERP:
        return "mix(" + a2 + ", " + a1 + ", " + a0 + ")";
    // An operation without a case hands the current value on. D3DTOP_DISABLE for alpha ends here,
    // so such a stage changes the colour and keeps the alpha.
    default:
        return alpha ? "current.a" : "current.rgb";
    }
}

// Collects the text of one shader. It keeps a reference to the key, which must live until Generate
// returns, and it serves for one call, since Generate moves the result out.
class PixelGenerator {
public:
    explicit PixelGenerator(const FixedPixelKey& key)
        : key(key) {}

    PixelStageSource Generate() {
        // Holds until a stage has to go through AddParts, which clears it.
        source.multipliesOnly = true;
        // The text uses diffuse, specular, texcoord, FinishPixel and the Sample functions without
        // declaring them, so the text it is joined with must do that.
        text += "void main() {\n    vec4 current = diffuse, temporary = vec4(0.0);\n";
        // A colour operation of 0 marks the end, so no stage behind a disabled one gets any text.
        for (unsigned i = 0; i < stageCount && key.stages[i].colourOperation; ++i)
            AddStage(i);
        if (key.addsSpecular)
            text += "    current.rgb = clamp(current.rgb + specular.rgb, 0.0, 1.0);\n";
        text += "    FinishPixel(current);\n}\n";
        // The block is declared just for text that reads it. The search goes by the names that
        // Operate, Argument and Sample write, so a renamed field has to be changed here too.
        const bool readsBlock =
            text.find("textureFactor") != std::string::npos || text.find("stages[") != std::string::npos;
        source.text = (readsBlock ? declarations : "") + text;
        return std::move(source);
    }

private:
    void AddStage(unsigned index) {
        const FixedPixelKey::Stage& stage = key.stages[index];
        const std::string number = std::to_string(index);
        // This comes before the bump test and outside the braces below, because the next stage
        // reads the texture variable of a bump stage. Without a texture the variable is white, and
        // multiplying by it changes nothing.
        if (stage.hasTexture)
            Sample(index);
        else
            text += "    vec4 texture" + number + " = vec4(1.0);\n";
        if (IsBump(stage.colourOperation))
            return; // it moves the next stage's coordinate and leaves the colour
        // The braces keep colour0, alpha0, result and the like local, so that the next stage can
        // declare the same names.
        text += "    {\n";
        std::string result = "result";
        // The short form works on whole vec4 values: texture times diffuse in a last stage 0
        // becomes "current = texture0 * diffuse;".
        if (IsProduct(stage))
            result = Operate(stage.colourOperation, {}, Argument(stage.colourArguments[1], index),
                             Argument(stage.colourArguments[2], index), number, false);
        else
            AddParts(stage, index);
        text += std::string("        ") + (stage.writesTemp ? "temporary" : "current") + " = " +
                (GoesToTarget(index) ? result : "clamp(" + result + ", 0.0, 1.0)") + ";\n    }\n";
    }

    // Colour and alpha, each by its own operation.
    void AddParts(const FixedPixelKey::Stage& stage, unsigned index) {
        source.multipliesOnly = false;
        const std::string number = std::to_string(index);
        for (unsigned i = 0; i < 3; ++i) {
            text += "        vec3 colour" + std::to_string(i) + " = " +
                    Argument(stage.colourArguments[i], index) + ".rgb;\n        float alpha" +
                    std::to_string(i) + " = " + Argument(stage.alphaArguments[i], index) + ".a;\n";
        }
        // This is the alpha of the first colour argument. It can differ from alpha1, which comes
        // from the alpha arguments, and the operations that mix alpha into colour need this one.
        text += "        float colour1Alpha = " + Argument(stage.colourArguments[1], index) + ".a;\n";
        // The dot product fills all four channels, so the alpha operation of the stage is not
        // used. Two arguments of (1, 0.5, 0.5) give 4 * 0.25 = 1.
        if (stage.colourOperation == D3DTOP_DOTPRODUCT3)
            text += "        vec4 result = vec4(4.0 * dot(colour1 - 0.5, colour2 - 0.5));\n";
        else
            text += "        vec4 result = vec4(" +
                    Operate(stage.colourOperation, "colour0", "colour1", "colour2", number, false) + ", " +
                    Operate(stage.alphaOperation, "alpha0", "alpha1", "alpha2", number, true) + ");\n";
    }

    // Of two whole colours as they are, or one of them.
    static bool IsProduct(const FixedPixelKey::Stage& stage) {
        const unsigned operation = stage.colourOperation;
        // Colour and alpha must name the same source, and no complement or alpha replicate flag
        // may be set; those flags lie above D3DTA_SELECTMASK. Otherwise one vec4 expression could
        // not serve both.
        const auto isWhole = [&](unsigned i) {
            return stage.colourArguments[i] == stage.alphaArguments[i] &&
                   stage.colourArguments[i] <= D3DTA_SELECTMASK;
        };
        return operation == stage.alphaOperation && isWhole(1) && isWhole(2) &&
               (operation == D3DTOP_MODULATE || operation == D3DTOP_SELECTARG1 ||
                operation == D3DTOP_SELECTARG2);
    }

    // The last result needs no clamping: the target does it.
    bool GoesToTarget(unsigned index) const {
        // With stages 0 and 1 active, stage 1 goes unclamped and stage 0 does not. If specular is
        // added, the last stage is clamped as well, since the sum must start from a limited value.
        // The test for stageCount comes first to keep the index inside the array.
        return !key.addsSpecular && (index + 1 == stageCount || !key.stages[index + 1].colourOperation);
    }

    void Sample(unsigned index) {
        const FixedPixelKey::Stage& stage = key.stages[index];
        const std::string number = std::to_string(index), coordinate = "coordinate" + number;
        text += "    vec4 " + coordinate + " = texcoord[" + number + "];\n";
        if (stage.divisor) {
            // Software renderers stop the program when they meet a constant that was divided by zero.
            const std::string divisor = coordinate + "." + "xyzw"[stage.divisor];
            text += "    " + coordinate + " /= " + divisor + " == 0.0 ? 1.0 : " + divisor + ";\n";
        }
        const unsigned before = index ? key.stages[index - 1].colourOperation : 0;
        // Stage 0 has no stage before it; its text here goes unused, because before is 0 and both
        // tests below fail.
        const std::string last = std::to_string(index - 1);
        // The offset is added after the division, so projection does not scale it. The matrix lies
        // in the order 00, 01, 10, 11: a bump texel of (0.5, 0) with 0.1, 0, 0, 0.1 moves the
        // coordinate by (0.05, 0).
        if (IsBump(before))
            text += "    " + coordinate + ".xy += texture" + last + ".x * stages[" + last +
                    "].bumpMatrix.xy + texture" + last + ".y * stages[" + last + "].bumpMatrix.zw;\n";
        text += "    vec4 texture" + number + " = Sample" + number + "(" + coordinate + ");\n";
        if (before == D3DTOP_BUMPENVMAPLUMINANCE)
            text += "    texture" + number + ".rgb *= clamp(texture" + last + ".z * stages[" + last +
                    "].luminance.x + stages[" + last + "].luminance.y, 0.0, 1.0);\n";
        // One bit for each Sample function the text calls: stage 2 sets the value 4.
        source.samplers |= 1u << index;
    }

    static std::string Argument(unsigned argument, unsigned index) {
        std::string value;
        switch (argument & D3DTA_SELECTMASK) {
        case D3DTA_DIFFUSE:
            value = "diffuse";
            break;
        case D3DTA_TEXTURE:
            value = "texture" + std::to_string(index);
            break;
        case D3DTA_TFACTOR:
            value = "textureFactor";
            break;
        case D3DTA_SPECULAR:
            value = "specular";
            break;
        case D3DTA_TEMP:
            value = "temporary";
            break;
        case D3DTA_CONSTANT:
            value = "stages[" + std::to_string(index) + "].constant";
            break;
        default:
            value = "current";
        }
        // The complement comes before the replication, so with both flags the result is one minus
        // alpha in all channels. The brackets make the swizzle apply to the whole difference.
        if (argument & D3DTA_COMPLEMENT)
            value = "(1.0 - " + value + ")";
        if (argument & D3DTA_ALPHAREPLICATE)
            value += ".aaaa";
        return value;
    }

    const FixedPixelKey& key;
    std::string text;
    PixelStageSource source;
};

// A D3DCOLOR holds alpha in the top byte, then red, green and blue: 0x80FF0000 becomes (1, 0, 0,
// 0.502).
Vector4 ToVector(DWORD colour) {
    return {float(colour >> 16 & 255) / 255, float(colour >> 8 & 255) / 255, float(colour & 255) / 255,
            float(colour >> 24) / 255};
}

// Stage states carry floats as their bits in a DWORD. Copying the bytes turns 0x3F800000 into 1.0,
// where a cast would give 1065353216.
float AsFloat(DWORD bits) {
    float value;
    std::memcpy(&value, &bits, sizeof value);
    return value;
}

} // namespace

FixedPixelKey MakeFixedPixelKey(const DeviceState& state) {
    // The zeros matter: stages not reached keep them, which ends the loop in Generate and makes
    // states that differ just behind a disabled stage share one key.
    FixedPixelKey key{};
    for (unsigned i = 0; i < stageCount; ++i) {
        const auto& from = state.stages[i];
        if (from[D3DTSS_COLOROP] == D3DTOP_DISABLE)
            break;
        FixedPixelKey::Stage& stage = key.stages[i];
        // The operation and argument constants, with their flags, fit in a byte.
        stage.colourOperation = std::uint8_t(from[D3DTSS_COLOROP]);
        stage.alphaOperation = std::uint8_t(from[D3DTSS_ALPHAOP]);
        constexpr DWORD colour[3] = {D3DTSS_COLORARG0, D3DTSS_COLORARG1, D3DTSS_COLORARG2};
        constexpr DWORD alpha[3] = {D3DTSS_ALPHAARG0, D3DTSS_ALPHAARG1, D3DTSS_ALPHAARG2};
        for (int k = 0; k < 3; ++k) {
            stage.colourArguments[k] = std::uint8_t(from[colour[k]]);
            stage.alphaArguments[k] = std::uint8_t(from[alpha[k]]);
        }
        stage.writesTemp = from[D3DTSS_RESULTARG] == D3DTA_TEMP;
        stage.hasTexture = bool(state.textures[i]);
        const DWORD flags = from[D3DTSS_TEXTURETRANSFORMFLAGS];
        // The low byte counts the coordinates and the last of them divides: a count of 3 gives
        // divisor 2, which is z. With a count of 0 or 1 it is w.
        if (flags & D3DTTFF_PROJECTED)
            stage.divisor = (flags & 255) >= 2 && (flags & 255) <= 4 ? std::uint8_t((flags & 255) - 1) : 3;
    }
    key.addsSpecular = state.IsOn(D3DRS_SPECULARENABLE);
    return key;
}

PixelStageSource GeneratePixelStage(const FixedPixelKey& key) { return PixelGenerator(key).Generate(); }

StageBlock MakeStageBlock(const DeviceState& state) {
    StageBlock block;
    block.factor = ToVector(state.render[D3DRS_TEXTUREFACTOR]);
    for (unsigned i = 0; i < stageCount; ++i) {
        const auto& from = state.stages[i];
        // Inactive stages are filled too, as the shader finds its values by stage number. The two
        // zeros of the last vector just fill up the vec4.
        block.stages[i] = {ToVector(from[D3DTSS_CONSTANT]),
                           {AsFloat(from[D3DTSS_BUMPENVMAT00]), AsFloat(from[D3DTSS_BUMPENVMAT01]),
                            AsFloat(from[D3DTSS_BUMPENVMAT10]), AsFloat(from[D3DTSS_BUMPENVMAT11])},
                           {AsFloat(from[D3DTSS_BUMPENVLSCALE]), AsFloat(from[D3DTSS_BUMPENVLOFFSET]), 0, 0}};
    }
    return block;
}

} // namespace graphics
