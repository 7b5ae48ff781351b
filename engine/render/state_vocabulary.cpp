/*
 * Turns a state's name and value from an effect script into the DWORD that a Direct3D device
 * expects. FindStatePlace looks the name up in three tables, for render, sampler and texture stage
 * states, and hands out a StatePlace that refers to the table entry and its group. Sampler and
 * stage places have to be indexed before they can be assigned. An assignment either ties the state
 * to an effect parameter or runs the entry's reader. What is read goes into the script's openPass
 * or, when no pass is open, straight to the device.
 */
#include "engine/render/device.h"
#include "engine/render/effect_script.h"
#include "engine/script/arguments.h"
#include "engine/script/vm.h"

#include <bit>
#include <cstdlib>

// The names of device states in effect descriptions, and how their values are written.

namespace {

using States = N5xcEffect::Technique::States;

// ---- Values. Each reader gets the value and its text.

using Reader = ScriptResult (*)(N5cResource& value, const N5String& text, DWORD& word);

// The word is written even when the conversion fails, so a caller has to look at the result before
// using it, as StatePlace::Set does.
ScriptResult Integer(N5cResource& value, const N5String&, DWORD& word) {
    double number = 0;
    const ScriptResult result = value.ToNumber(number);
    word = DWORD(WholeNumber(number));
    return result;
}

// The device takes such states as the bits of a float inside a DWORD: 1.0 becomes 0x3F800000, not
// 1. The double is narrowed first because bit_cast needs two types of the same size.
ScriptResult Float(N5cResource& value, const N5String&, DWORD& word) {
    double number = 0;
    const ScriptResult result = value.ToNumber(number);
    word = std::bit_cast<DWORD>(static_cast<float>(number));
    return result;
}

struct NamedValue {
    const char* name;
    DWORD value;
};

// There is room for the longest list, the 26 texture operations; one more name there will not
// compile until the size is raised. Shorter lists leave the rest zeroed, so a null name marks an
// unused entry.
struct ValueNames {
    const char* error; // when none of them fits
    NamedValue values[26];
};

// Gives a pointer into the list itself, or null. Unused entries are skipped before their null name
// reaches the comparison. The whole text has to match, unlike in FindBeginning.
const NamedValue* Find(const ValueNames& names, const N5String& text) {
    for (const NamedValue& value : names.values)
        if (value.name && text.CompareCString(value.name) == 0)
            return &value;
    return nullptr;
}

// A Reader is a plain function pointer with no room for a list, so the list is a template argument
// and each one gets a function of its own. This works only for lists with static storage, such as
// the constants below. A text that fits no name throws the list's error instead of returning a
// result.
template <const ValueNames& names>
ScriptResult Named(N5cResource&, const N5String& text, DWORD& word) {
    const NamedValue* found = Find(names, text);
    if (!found)
        throw N5cException(names.error);
    word = found->value;
    return ScriptResult::Success;
}

// In this and the following lists the numbers are Direct3D's own enumeration values and go to the
// device unchanged, so an entry's number must not be altered to suit its position.
constexpr ValueNames fillModes{"invalid fill mode", {{"point", 1}, {"wireframe", 2}, {"solid", 3}}};
constexpr ValueNames shadeModes{"invalid shade mode", {{"flat", 1}, {"gouraud", 2}, {"phong", 3}}};
constexpr ValueNames cullModes{"invalid cull mode", {{"none", 1}, {"cw", 2}, {"ccw", 3}}};
constexpr ValueNames fogModes{"invalid fog mode", {{"None", 0}, {"Exp", 1}, {"Exp2", 2}, {"Linear", 3}}};
constexpr ValueNames materialSources{"invalid value for material source",
                                     {{"material", 0}, {"color1", 1}, {"color2", 2}}};
constexpr ValueNames patchEdges{"invalid patch edge style", {{"Discrete", 0}, {"Continuous", 1}}};
// The numbers are written out because they can have gaps: here nothing stands for 4.
constexpr ValueNames degrees{"invalid degree",
                             {{"Linear", 1}, {"Quadratic", 2}, {"Cubic", 3}, {"Quitic", 5}}};

// Serves source and destination factors, for colour and for alpha alike. There is no name for 12,
// so 13 follows 11.
constexpr ValueNames blendFactors{"invalid blend",
                                  {{"zero", 1},
                                   {"one", 2},
                                   {"srccolor", 3},
                                   {"invsrccolor", 4},
                                   {"srcalpha", 5},
                                   {"invsrcalpha", 6},
                                   {"destalpha", 7},
                                   {"invdestalpha", 8},
                                   {"destcolor", 9},
                                   {"invdestcolor", 10},
                                   {"srcalphasat", 11},
                                   {"bothinvsrcalpha", 13}}};
constexpr ValueNames blendOperations{
    "invalid blend operation", {{"Add", 1}, {"Subtract", 2}, {"RevSubtract", 3}, {"Min", 4}, {"Max", 5}}};
constexpr ValueNames comparisons{"invalid compare function",
                                 {{"Never", 1},
                                  {"Less", 2},
                                  {"Equal", 3},
                                  {"LessEqual", 4},
                                  {"Greater", 5},
                                  {"NotEqual", 6},
                                  {"GreaterEqual", 7},
                                  {"Always", 8}}};
constexpr ValueNames stencilOperations{"invalid stencil operation",
                                       {{"Keep", 1},
                                        {"Zero", 2},
                                        {"Replace", 3},
                                        {"IncrSat", 4},
                                        {"DecrSat", 5},
                                        {"Invert", 6},
                                        {"Incr", 7},
                                        {"Decr", 8}}};
constexpr ValueNames vertexBlends{"invalid vertex blend",
                                  {{"Disable", 0},
                                   {"1Weights", 1},
                                   {"2Weights", 2},
                                   {"3Weights", 3},
                                   {"Tweening", 255},
                                   {"0Weights", 256}}};

constexpr ValueNames addressModes{
    "invalid texture wraping mode",
    {{"Wrap", 1}, {"Mirror", 2}, {"Clamp", 3}, {"Border", 4}, {"MirrorOnce", 5}}};
// Shared by the magnifying, minifying and mip filters, though not every name suits all three:
// SupportsSamplerState refuses 3, 6 and 7 for the mip filter.
constexpr ValueNames filters{"invalid texture filter",
                             {{"None", 0},
                              {"Point", 1},
                              {"Linear", 2},
                              {"Anisotropic", 3},
                              {"PyramidalQuad", 6},
                              {"GaussianQuad", 7}}};

// Runs from 1 to 26 without a gap, the same range in which SupportsStageState derives a capability
// bit from the operation's number.
constexpr ValueNames textureOperations{"invalid texture operation",
                                       {{"Disable", 1},
                                        {"SelectArg1", 2},
                                        {"SelectArg2", 3},
                                        {"Modulate", 4},
                                        {"Modulate2x", 5},
                                        {"Modulate4x", 6},
                                        {"Add", 7},
                                        {"AddSigned", 8},
                                        {"AddSigned2x", 9},
                                        {"Subtract", 10},
                                        {"AddSmooth", 11},
                                        {"BlendDiffuseAlpha", 12},
                                        {"BlendTextureAlpha", 13},
                                        {"BlendFactorAlpha", 14},
                                        {"BlendTextureAlphaPM", 15},
                                        {"BlendCurrentAlpha", 16},
                                        {"Premodulate", 17},
                                        {"ModulateAlpha_AddColor", 18},
                                        {"ModulateColor_AddAlpha", 19},
                                        {"ModulateInvAlpha_AddColor", 20},
                                        {"ModulateInvColor_AddAlpha", 21},
                                        {"BumpEnvMap", 22},
                                        {"BumpEnvMapLuminance", 23},
                                        {"DotProduct3", 24},
                                        {"MultiplyAdd", 25},
                                        {"Lerp", 26}}};

// Everything but the names is a switch by its number.
ScriptResult DepthBuffer(N5cResource& value, const N5String& text, DWORD& word) {
    // The error is null because a text that is none of these is no failure here; the value is then
    // read as a number.
    static constexpr ValueNames names{nullptr, {{"UseW", 2}, {"true", 1}, {"false", 0}}};
    if (const NamedValue* found = Find(names, text)) {
        word = found->value;
        return ScriptResult::Success;
    }
    double number = 0;
    const ScriptResult result = value.ToNumber(number);
    // Any number but 0 becomes 1. A script that writes 2 therefore gets 1, and only the name UseW
    // gives 2.
    word = number != 0;
    return result;
}

// Every letter or digit of `letters` stands for a bit. They come in groups of one bit each, a blank between.
DWORD ReadLetters(std::string_view text, std::string_view letters) {
    // With the letters "rR gG bB aA" the text "rb" gives 5: no blank stands before r, so it is bit
    // 0, and two stand before b, so it is bit 2. An empty text gives 0.
    DWORD word = 0;
    // Characters that are not among the letters are passed over, and a repeated one changes
    // nothing. A blank in the text has to be excluded by hand, since find would meet the separator
    // behind the first group and set bit 0.
    for (const char letter : text)
        if (const std::size_t at = letters.find(letter); letter != ' ' && at != letters.npos)
            word |= 1u << std::ranges::count(letters.substr(0, at), ' ');
    return word;
}

ScriptResult WrapLetters(N5cResource&, const N5String& text, DWORD& word) {
    // A digit names a coordinate and is not a mask: "0" gives 1 and "3" gives 8. An empty text
    // turns wrapping off.
    word = ReadLetters(text, "uU0 vV1 wW2 3");
    return ScriptResult::Success;
}

ScriptResult ColourLetters(N5cResource&, const N5String& text, DWORD& word) {
    // "rgba" gives 15, which is all channels. Digits are not among the letters, so a mask has to
    // be spelled in letters and not as a number.
    word = ReadLetters(text, "rR gG bB aA");
    return ScriptResult::Success;
}

// The first name that the text begins with, and the rest of the text.
const NamedValue* FindBeginning(const ValueNames& names, std::string_view& text) {
    // The first match in list order wins, so a name that begins another one would have to stand
    // after it; none in the present lists does. The text is cut only on success, and substr just
    // gives a shorter piece when the text ends early.
    for (const NamedValue& value : names.values)
        if (value.name) {
            const std::string_view name = value.name;
            if (N5String(text.substr(0, name.size())).CompareCString(value.name) == 0) {
                text.remove_prefix(name.size());
                return &value;
            }
        }
    return nullptr;
}

// "-Texture.a" is one minus the texture's alpha.
ScriptResult TextureArgument(N5cResource&, const N5String& text, DWORD& word) {
    static constexpr ValueNames registers{"invalid texture operation",
                                          {{"Current", D3DTA_CURRENT},
                                           {"Diffuse", D3DTA_DIFFUSE},
                                           {"Specular", D3DTA_SPECULAR},
                                           {"Temp", D3DTA_TEMP},
                                           {"Texture", D3DTA_TEXTURE},
                                           {"TFactor", D3DTA_TFACTOR}}};
    std::string_view rest = text;
    word = 0;
    // The sign has to go before the search, because FindBeginning compares from the start of the
    // text.
    if (rest.starts_with('-')) {
        word |= D3DTA_COMPLEMENT;
        rest.remove_prefix(1);
    }
    const NamedValue* found = FindBeginning(registers, rest);
    if (!found)
        throw N5cException(registers.error);
    // "-Texture.a" adds up to 0x32: 0x10 for the complement, 0x02 for the texture and 0x20 for the
    // alpha.
    word |= found->value;
    if (rest.ends_with(".a") || rest.ends_with(".A"))
        word |= D3DTA_ALPHAREPLICATE;
    return ScriptResult::Success;
}

// A number, or a generated coordinate with a number behind it.
ScriptResult CoordinateIndex(N5cResource&, const N5String& text, DWORD& word) {
    // There is no error text, since a plain number without any of these names is accepted too.
    static constexpr ValueNames generated{
        nullptr,
        {{"CameraSpaceNormal", D3DTSS_TCI_CAMERASPACENORMAL},
         {"CameraSpacePosition", D3DTSS_TCI_CAMERASPACEPOSITION},
         {"CameraSpaceReflectionVector", D3DTSS_TCI_CAMERASPACEREFLECTIONVECTOR}}};
    std::string_view rest = text;
    const NamedValue* found = FindBeginning(generated, rest);
    // The generator sits in the upper half of the word and the index in the lower, so
    // "CameraSpaceNormal1" gives 0x10001. Without digits strtol returns 0. It stops at the first
    // character that is no digit and knows nothing of the view's length, so the text needs a
    // terminator behind it; rest still ends where text does, because only its front is cut.
    word = (found ? found->value : 0) | DWORD(std::strtol(rest.data(), nullptr, 10));
    return ScriptResult::Success;
}

ScriptResult TransformFlags(N5cResource&, const N5String& text, DWORD& word) {
    static constexpr ValueNames counts{
        "invalid texture transform flags",
        {{"Disable", 0}, {"Count1", 1}, {"Count2", 2}, {"Count3", 3}, {"Count4", 4}}};
    std::string_view rest = text;
    const NamedValue* found = FindBeginning(counts, rest);
    if (!found)
        throw N5cException(counts.error);
    // "Count3Projected" gives 3 | 256, which is 259. The ending counts only in this exact
    // spelling.
    word = found->value | (rest.ends_with("Projected") ? DWORD(D3DTTFF_PROJECTED) : 0);
    return ScriptResult::Success;
}

// ---- Names

struct StateName {
    // The spelling that scripts have to use; FindStatePlace compares it exactly, capitals
    // included.
    const char* name;
    // Unique only within its group: D3DSAMP_ADDRESSU and D3DTSS_COLOROP are both 1, so the number
    // is of no use without the StateGroup.
    DWORD state;
    // Has to produce the form that the device expects for this state, as nothing later can tell an
    // integer from the bits of a float.
    Reader read;
};

// The wrap states come in two runs, because Direct3D numbers WRAP8 to WRAP15 apart from WRAP0 to
// WRAP7. Counting on from D3DRS_WRAP0 past Wrap7 would land on D3DRS_CLIPPING.
constexpr StateName renderStates[] = {
    {"ZEnable", D3DRS_ZENABLE, DepthBuffer},
    {"FillMode", D3DRS_FILLMODE, Named<fillModes>},
    {"ShadeMode", D3DRS_SHADEMODE, Named<shadeModes>},
    {"ZWriteEnable", D3DRS_ZWRITEENABLE, Integer},
    {"AlphaTestEnable", D3DRS_ALPHATESTENABLE, Integer},
    {"LastPixel", D3DRS_LASTPIXEL, Integer},
    {"SrcBlend", D3DRS_SRCBLEND, Named<blendFactors>},
    {"DestBlend", D3DRS_DESTBLEND, Named<blendFactors>},
    {"CullMode", D3DRS_CULLMODE, Named<cullModes>},
    {"ZFunc", D3DRS_ZFUNC, Named<comparisons>},
    {"AlphaRef", D3DRS_ALPHAREF, Integer},
    {"AlphaFunc", D3DRS_ALPHAFUNC, Named<comparisons>},
    {"DitherEnable", D3DRS_DITHERENABLE, Integer},
    {"AlphaBlendEnable", D3DRS_ALPHABLENDENABLE, Integer},
    {"FogEnable", D3DRS_FOGENABLE, Integer},
    {"SpecularEnable", D3DRS_SPECULARENABLE, Integer},
    {"FogColor", D3DRS_FOGCOLOR, Integer},
    {"FogTableMode", D3DRS_FOGTABLEMODE, Named<fogModes>},
    {"FogStart", D3DRS_FOGSTART, Float},
    {"FogEnd", D3DRS_FOGEND, Float},
    {"FogDensity", D3DRS_FOGDENSITY, Float},
    {"RangeFogEnable", D3DRS_RANGEFOGENABLE, Integer},
    {"StencilEnable", D3DRS_STENCILENABLE, Integer},
    {"StencilFail", D3DRS_STENCILFAIL, Named<stencilOperations>},
    {"StencilZFail", D3DRS_STENCILZFAIL, Named<stencilOperations>},
    {"StencilPass", D3DRS_STENCILPASS, Named<stencilOperations>},
    {"StencilFunc", D3DRS_STENCILFUNC, Named<comparisons>},
    {"StencilRef", D3DRS_STENCILREF, Integer},
    {"StencilMask", D3DRS_STENCILMASK, Integer},
    {"StencilWriteMask", D3DRS_STENCILWRITEMASK, Integer},
    {"TextureFactor", D3DRS_TEXTUREFACTOR, Integer},
    {"Wrap0", D3DRS_WRAP0, WrapLetters},
    {"Wrap1", D3DRS_WRAP0 + 1, WrapLetters},
    {"Wrap2", D3DRS_WRAP0 + 2, WrapLetters},
    {"Wrap3", D3DRS_WRAP0 + 3, WrapLetters},
    {"Wrap4", D3DRS_WRAP0 + 4, WrapLetters},
    {"Wrap5", D3DRS_WRAP0 + 5, WrapLetters},
    {"Wrap6", D3DRS_WRAP0 + 6, WrapLetters},
    {"Wrap7", D3DRS_WRAP7, WrapLetters},
    {"Wrap8", D3DRS_WRAP8, WrapLetters},
    {"Wrap9", D3DRS_WRAP8 + 1, WrapLetters},
    {"Wrap10", D3DRS_WRAP8 + 2, WrapLetters},
    {"Wrap11", D3DRS_WRAP8 + 3, WrapLetters},
    {"Wrap12", D3DRS_WRAP8 + 4, WrapLetters},
    {"Wrap13", D3DRS_WRAP8 + 5, WrapLetters},
    {"Wrap14", D3DRS_WRAP8 + 6, WrapLetters},
    {"Wrap15", D3DRS_WRAP15, WrapLetters},
    {"Clipping", D3DRS_CLIPPING, Integer},
    {"Lighting", D3DRS_LIGHTING, Integer},
    {"Ambient", D3DRS_AMBIENT, Integer},
    {"FogVertexMode", D3DRS_FOGVERTEXMODE, Named<fogModes>},
    {"ColorVertex", D3DRS_COLORVERTEX, Integer},
    {"LocalViewer", D3DRS_LOCALVIEWER, Integer},
    {"NormalizeNormals", D3DRS_NORMALIZENORMALS, Integer},
    {"DiffuseMaterialSource", D3DRS_DIFFUSEMATERIALSOURCE, Named<materialSources>},
    {"SpecularMaterialSource", D3DRS_SPECULARMATERIALSOURCE, Named<materialSources>},
    {"AmbientMaterialSource", D3DRS_AMBIENTMATERIALSOURCE, Named<materialSources>},
    {"EmissiveMaterialSource", D3DRS_EMISSIVEMATERIALSOURCE, Named<materialSources>},
    {"VertexBlend", D3DRS_VERTEXBLEND, Named<vertexBlends>},
    {"ClipPlaneEnable", D3DRS_CLIPPLANEENABLE, Integer},
    {"PointSize", D3DRS_POINTSIZE, Float},
    {"PointSize_Min", D3DRS_POINTSIZE_MIN, Float},
    {"PointSpriteEnable", D3DRS_POINTSPRITEENABLE, Integer},
    {"PointScaleEnable", D3DRS_POINTSCALEENABLE, Integer},
    {"PointScale_A", D3DRS_POINTSCALE_A, Float},
    {"PointScale_B", D3DRS_POINTSCALE_B, Float},
    {"PointScale_C", D3DRS_POINTSCALE_C, Float},
    {"MultiSampleAntialias", D3DRS_MULTISAMPLEANTIALIAS, Integer},
    {"MultiSampleMask", D3DRS_MULTISAMPLEMASK, Integer},
    {"PatchEdgeStyle", D3DRS_PATCHEDGESTYLE, Named<patchEdges>},
    {"PointSize_Max", D3DRS_POINTSIZE_MAX, Float},
    {"IndexedVertexBlendEnable", D3DRS_INDEXEDVERTEXBLENDENABLE, Integer},
    {"ColorWriteEnable", D3DRS_COLORWRITEENABLE, ColourLetters},
    {"TweenFactor", D3DRS_TWEENFACTOR, Float},
    {"BlendOp", D3DRS_BLENDOP, Named<blendOperations>},
    {"PositionDegree", D3DRS_POSITIONDEGREE, Named<degrees>},
    {"NormalDegree", D3DRS_NORMALDEGREE, Named<degrees>},
    {"ScissorTestEnable", D3DRS_SCISSORTESTENABLE, Integer},
    {"SlopeScaleDepthBias", D3DRS_SLOPESCALEDEPTHBIAS, Float},
    {"AntialiasedLineEnable", D3DRS_ANTIALIASEDLINEENABLE, Integer},
    {"MinTesselationLevel", D3DRS_MINTESSELLATIONLEVEL, Float},
    {"MaxTesselationLevel", D3DRS_MAXTESSELLATIONLEVEL, Float},
    {"AdaptiveTessX", D3DRS_ADAPTIVETESS_X, Float},
    {"AdaptiveTessY", D3DRS_ADAPTIVETESS_Y, Float},
    {"AdaptiveTessZ", D3DRS_ADAPTIVETESS_Z, Float},
    {"AdaptiveTessW", D3DRS_ADAPTIVETESS_W, Float},
    {"EnableAdaptiveTesselation", D3DRS_ENABLEADAPTIVETESSELLATION, Integer},
    {"TwoSidedStencilMode", D3DRS_TWOSIDEDSTENCILMODE, Integer},
    {"CcwStencilFail", D3DRS_CCW_STENCILFAIL, Named<stencilOperations>},
    {"CcwStencilZFail", D3DRS_CCW_STENCILZFAIL, Named<stencilOperations>},
    {"CcwStencilPass", D3DRS_CCW_STENCILPASS, Named<stencilOperations>},
    {"CcwStencilFunc", D3DRS_CCW_STENCILFUNC, Named<comparisons>},
    {"ColorWriteEnable1", D3DRS_COLORWRITEENABLE1, ColourLetters},
    {"ColorWriteEnable2", D3DRS_COLORWRITEENABLE2, ColourLetters},
    {"ColorWriteEnable3", D3DRS_COLORWRITEENABLE3, ColourLetters},
    {"BlendFactor", D3DRS_BLENDFACTOR, Integer},
    {"SRGBWriteEnable", D3DRS_SRGBWRITEENABLE, Integer},
    {"DepthBias", D3DRS_DEPTHBIAS, Float},
    {"SeparateAlphaBlendEnable", D3DRS_SEPARATEALPHABLENDENABLE, Integer},
    {"SrcBlendAlpha", D3DRS_SRCBLENDALPHA, Named<blendFactors>},
    {"DestBlendAlpha", D3DRS_DESTBLENDALPHA, Named<blendFactors>},
    {"BlendOpAlpha", D3DRS_BLENDOPALPHA, Named<blendOperations>},
};

constexpr StateName samplerStates[] = {
    {"AddressU", D3DSAMP_ADDRESSU, Named<addressModes>}, {"AddressV", D3DSAMP_ADDRESSV, Named<addressModes>},
    {"AddressW", D3DSAMP_ADDRESSW, Named<addressModes>}, {"BorderColor", D3DSAMP_BORDERCOLOR, Integer},
    {"MagFilter", D3DSAMP_MAGFILTER, Named<filters>},    {"MinFilter", D3DSAMP_MINFILTER, Named<filters>},
    {"MipFilter", D3DSAMP_MIPFILTER, Named<filters>},    {"MipMapLodBias", D3DSAMP_MIPMAPLODBIAS, Float},
    {"MaxMipLevel", D3DSAMP_MAXMIPLEVEL, Integer},       {"MaxAnisotropy", D3DSAMP_MAXANISOTROPY, Integer},
    {"SRGBTexture", D3DSAMP_SRGBTEXTURE, Integer},       {"ElementIndex", D3DSAMP_ELEMENTINDEX, Integer},
    {"DMapOffset", D3DSAMP_DMAPOFFSET, Integer},
};

// ResultArg shares the reader of the arguments and so takes the same names.
constexpr StateName stageStates[] = {
    {"ColorOp", D3DTSS_COLOROP, Named<textureOperations>},
    {"ColorArg1", D3DTSS_COLORARG1, TextureArgument},
    {"ColorArg2", D3DTSS_COLORARG2, TextureArgument},
    {"AlphaOp", D3DTSS_ALPHAOP, Named<textureOperations>},
    {"AlphaArg1", D3DTSS_ALPHAARG1, TextureArgument},
    {"AlphaArg2", D3DTSS_ALPHAARG2, TextureArgument},
    {"BumpEnvMat00", D3DTSS_BUMPENVMAT00, Float},
    {"BumpEnvMat01", D3DTSS_BUMPENVMAT01, Float},
    {"BumpEnvMat10", D3DTSS_BUMPENVMAT10, Float},
    {"BumpEnvMat11", D3DTSS_BUMPENVMAT11, Float},
    {"TexCoordIndex", D3DTSS_TEXCOORDINDEX, CoordinateIndex},
    {"BumpEnvLScale", D3DTSS_BUMPENVLSCALE, Float},
    {"BumpEnvLOffset", D3DTSS_BUMPENVLOFFSET, Float},
    {"TextureTransformFlags", D3DTSS_TEXTURETRANSFORMFLAGS, TransformFlags},
    {"ColorArg0", D3DTSS_COLORARG0, TextureArgument},
    {"AlphaArg0", D3DTSS_ALPHAARG0, TextureArgument},
    {"ResultArg", D3DTSS_RESULTARG, TextureArgument},
    {"Constant", D3DTSS_CONSTANT, Integer},
};

// ---- The three groups of states

struct StateGroup {
    std::span<const StateName> names;
    const char* wrongType;
    bool indexed; // by stage or sampler
    // Both functions get an index even for render states, where it is DWORD(-1) and has to be
    // ignored.
    States& (*list)(N5xcEffect::Technique::Pass& pass, DWORD index);
    HRESULT (*set)(IDirect3DDevice9& device, DWORD index, DWORD state, DWORD value);
};

// The lambdas capture nothing, which lets them become the plain function pointers of StateGroup,
// and their auto parameters take their types from there. Each StatePlace keeps a reference to one
// of these elements, so the array needs static storage.
constexpr StateGroup groups[] = {
    {renderStates, "invalid parameter type for render state", false,
     [](auto& pass, DWORD) -> States& { return pass.states.render; },
     [](auto& device, DWORD, DWORD state, DWORD value) { return device.SetRenderState(state, value); }},
    {samplerStates, "invalid parameter type for sampler state", true,
     [](auto& pass, DWORD index) -> States& { return pass.states.samplers[index]; },
     [](auto& device, DWORD index, DWORD state, DWORD value) {
         return device.SetSamplerState(index, state, value);
     }},
    {stageStates, "invalid parameter type for texture stage state", true,
     [](auto& pass, DWORD index) -> States& { return pass.states.stages[index]; },
     [](auto& device, DWORD index, DWORD state, DWORD value) {
         return device.SetTextureStageState(index, state, value);
     }},
};

// A state that is assigned again keeps its place among the others.
N5xcEffect::Technique::RenderState& Record(States& states, DWORD state) {
    // After ZEnable, CullMode and ZEnable again, ZEnable is still the first entry and no second
    // one is added. A new entry starts with the value 0, which the caller then replaces or ties to
    // a parameter.
    const auto found = std::ranges::find(states, state, &N5xcEffect::Technique::RenderState::state);
    return found != states.end() ? *found : states.emplace_back(state, 0);
}

// What a script holds when it names a state. It keeps no value, only where a value would go, and
// it does not change once made: indexing it makes a new place.
class StatePlace final : public N5cResource {
public:
    // An index of -1 means that none was given, and render states stay that way. The group and
    // name are kept as references, so they have to be elements of the constant tables and not
    // temporaries.
    StatePlace(N5xScript& script, const StateGroup& group, const StateName& name, int index = -1)
        : script(&script, true)
        , group(group)
        , name(name)
        , index(index) {}

    ScriptResult GetMemberRef(N5cResource& key, N5cHandle& place, bool) override {
        double number = 0;
        const ScriptResult result = key.ToNumber(number);
        const int wanted = WholeNumber(number);
        if (result != ScriptResult::Success)
            return result;
        // Refuses an index on a render state, a second index on a place that has one, and a number
        // outside 0 to 7. Later the index becomes a DWORD and a subscript without another check,
        // so the range has to be enforced here.
        if (!group.indexed || index >= 0 || wanted < 0 || wanted > 7)
            return ScriptResult::InvalidIndex;
        place = N5cHandle::New<StatePlace>(D3d(), group, name, wanted);
        return ScriptResult::Success;
    }

    ScriptResult Assign(N5cResource& value) override {
        N5String text;
        const bool hasText = value.ToString(text) == ScriptResult::Success;
        // A sampler or stage state needs its index first and a value that has a text. A render
        // state can do without the text, because readers such as Integer and Float use the value
        // itself.
        if (group.indexed && (index < 0 || !hasText))
            return ScriptResult::InvalidAssignment;
        return N5xScript::IsReference(text) ? Bind(text) : Set(value, text);
    }

    // The clone is another place for the same state, not a copy of the state's current value.
    N5cHandle Clone() override { return N5cHandle::New<StatePlace>(D3d(), group, name, index); }

private:
    // The cast holds because the constructor accepts nothing but an N5xScript.
    N5xScript& D3d() const { return static_cast<N5xScript&>(*script); }

    ScriptResult Bind(std::string_view reference) const {
        using enum N5xcEffect::ParameterType;
        // A binding is stored in a pass, so without an open one there is nowhere to keep it. A
        // plain value could still go to the device through Set.
        if (!D3d().openPass)
            throw N5cException("variable parameters are allowed inside effect definitions only");
        // Looked up before Record is called, so an exception from here adds no entry to the pass.
        // The accepted types are the same for every state, as the state's reader plays no part in
        // a binding.
        const int parameter = D3d().FindParameter(reference, {Int, Bool, Dword}, group.wrongType);
        // Only the parameter is changed; a value that was recorded earlier stays in the entry.
        Record(group.list(*D3d().openPass, DWORD(index)), name.state).parameter = parameter;
        return ScriptResult::Success;
    }

    ScriptResult Set(N5cResource& value, const N5String& text) const {
        DWORD word = 0;
        // Reading comes before any change, so a failed result or an exception leaves the pass and
        // the device as they were.
        if (const ScriptResult result = name.read(value, text, word); result != ScriptResult::Success)
            return result;
        // With a pass open the whole entry is replaced, so a parameter that Bind stored there
        // earlier is gone and the last assignment wins. The device itself is not touched.
        if (D3d().openPass)
            Record(group.list(*D3d().openPass, DWORD(index)), name.state) = {name.state, word};
        else if (IDirect3DDevice9* device = DevGetDevice()) {
            // Somebody who draws may wait for the scripts, and keeps the device until his scene ends.
            const N5cVM::LetOthersIn others;
            // The object above works until the end of its block, so this call has to stay inside
            // the same braces. The script gets Success whatever the device returns, and also when
            // there is no device and the value was only read.
            group.set(*device, DWORD(index), name.state, word);
        }
        return ScriptResult::Success;
    }

    const N5cHandle script;
    const StateGroup& group;
    const StateName& name;
    const int index;
};

} // namespace

// The groups are searched in the order render, sampler, stage, and the first match wins, so a name
// added to two of them would reach only the earlier one. The place comes back without an index,
// and an unknown name gives an empty handle.
N5cHandle FindStatePlace(N5xScript& script, std::string_view name) {
    for (const StateGroup& group : groups)
        for (const StateName& state : group.names)
            if (name == state.name)
                return N5cHandle::New<StatePlace>(script, group, state);
    return {};
}
