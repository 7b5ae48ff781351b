/*
 * Translates the state and value names of effect descriptions into Direct3D 9 numbers. A caller
 * first looks up a state in the table for its kind: render, sampler or texture stage. The entry
 * found also carries a StateValues group, which the caller passes to FindStateValue to look up a
 * value's name, since the same word can mean different numbers in different groups. All lookups
 * share one comparison that ignores letter case and underscores. The tables are constant and
 * nothing is cached, so the order of calls matters only in that the group comes from the state.
 */
#include "platform/graphics_state_names.h"

#include <iterator>

namespace {

// Each entry holds a name, the number of the state and the group its values belong to. The search
// takes the first match, so a name that differs from an earlier one only in case or underscores
// would never be reached. Several names may lead to one state, as the two spellings of the
// tessellation levels do. The Wrap states are written as numbers in two runs, because Direct3D put
// the later eight elsewhere: Wrap7 is 135, but Wrap8 is 198. A formula such as 128 + i would be
// wrong from 8 on.
constexpr NamedState renderStates[] = {
    {"ZEnable", D3DRS_ZENABLE, StateValues::Switch},
    {"FillMode", D3DRS_FILLMODE, StateValues::Fill},
    {"ShadeMode", D3DRS_SHADEMODE, StateValues::Shade},
    {"ZWriteEnable", D3DRS_ZWRITEENABLE, StateValues::Switch},
    {"AlphaTestEnable", D3DRS_ALPHATESTENABLE, StateValues::Switch},
    {"LastPixel", D3DRS_LASTPIXEL, StateValues::Switch},
    {"SrcBlend", D3DRS_SRCBLEND, StateValues::Blend},
    {"DestBlend", D3DRS_DESTBLEND, StateValues::Blend},
    {"CullMode", D3DRS_CULLMODE, StateValues::Cull},
    {"ZFunc", D3DRS_ZFUNC, StateValues::Compare},
    {"AlphaRef", D3DRS_ALPHAREF, StateValues::Integer},
    {"AlphaFunc", D3DRS_ALPHAFUNC, StateValues::Compare},
    {"DitherEnable", D3DRS_DITHERENABLE, StateValues::Switch},
    {"AlphaBlendEnable", D3DRS_ALPHABLENDENABLE, StateValues::Switch},
    {"FogEnable", D3DRS_FOGENABLE, StateValues::Switch},
    {"SpecularEnable", D3DRS_SPECULARENABLE, StateValues::Switch},
    {"FogColor", D3DRS_FOGCOLOR, StateValues::Integer},
    {"FogTableMode", D3DRS_FOGTABLEMODE, StateValues::Fog},
    {"FogStart", D3DRS_FOGSTART, StateValues::Float},
    {"FogEnd", D3DRS_FOGEND, StateValues::Float},
    {"FogDensity", D3DRS_FOGDENSITY, StateValues::Float},
    {"RangeFogEnable", D3DRS_RANGEFOGENABLE, StateValues::Switch},
    {"StencilEnable", D3DRS_STENCILENABLE, StateValues::Switch},
    {"StencilFail", D3DRS_STENCILFAIL, StateValues::StencilOperation},
    {"StencilZFail", D3DRS_STENCILZFAIL, StateValues::StencilOperation},
    {"StencilPass", D3DRS_STENCILPASS, StateValues::StencilOperation},
    {"StencilFunc", D3DRS_STENCILFUNC, StateValues::Compare},
    {"StencilRef", D3DRS_STENCILREF, StateValues::Integer},
    {"StencilMask", D3DRS_STENCILMASK, StateValues::Integer},
    {"StencilWriteMask", D3DRS_STENCILWRITEMASK, StateValues::Integer},
    {"TextureFactor", D3DRS_TEXTUREFACTOR, StateValues::Integer},
    {"Clipping", D3DRS_CLIPPING, StateValues::Switch},
    {"Lighting", D3DRS_LIGHTING, StateValues::Switch},
    {"Ambient", D3DRS_AMBIENT, StateValues::Integer},
    {"FogVertexMode", D3DRS_FOGVERTEXMODE, StateValues::Fog},
    {"ColorVertex", D3DRS_COLORVERTEX, StateValues::Switch},
    {"LocalViewer", D3DRS_LOCALVIEWER, StateValues::Switch},
    {"NormalizeNormals", D3DRS_NORMALIZENORMALS, StateValues::Switch},
    {"DiffuseMaterialSource", D3DRS_DIFFUSEMATERIALSOURCE, StateValues::MaterialSource},
    {"SpecularMaterialSource", D3DRS_SPECULARMATERIALSOURCE, StateValues::MaterialSource},
    {"AmbientMaterialSource", D3DRS_AMBIENTMATERIALSOURCE, StateValues::MaterialSource},
    {"EmissiveMaterialSource", D3DRS_EMISSIVEMATERIALSOURCE, StateValues::MaterialSource},
    {"VertexBlend", D3DRS_VERTEXBLEND, StateValues::VertexBlend},
    {"ClipPlaneEnable", D3DRS_CLIPPLANEENABLE, StateValues::Integer},
    {"PointSize", D3DRS_POINTSIZE, StateValues::Float},
    {"PointSize_Min", D3DRS_POINTSIZE_MIN, StateValues::Float},
    {"PointSpriteEnable", D3DRS_POINTSPRITEENABLE, StateValues::Switch},
    {"PointScaleEnable", D3DRS_POINTSCALEENABLE, StateValues::Switch},
    {"PointScale_A", D3DRS_POINTSCALE_A, StateValues::Float},
    {"PointScale_B", D3DRS_POINTSCALE_B, StateValues::Float},
    {"PointScale_C", D3DRS_POINTSCALE_C, StateValues::Float},
    {"MultiSampleAntialias", D3DRS_MULTISAMPLEANTIALIAS, StateValues::Switch},
    {"MultiSampleMask", D3DRS_MULTISAMPLEMASK, StateValues::Integer},
    {"PatchEdgeStyle", D3DRS_PATCHEDGESTYLE, StateValues::PatchEdge},
    {"PointSize_Max", D3DRS_POINTSIZE_MAX, StateValues::Float},
    {"IndexedVertexBlendEnable", D3DRS_INDEXEDVERTEXBLENDENABLE, StateValues::Switch},
    {"ColorWriteEnable", D3DRS_COLORWRITEENABLE, StateValues::ColourWrite},
    {"TweenFactor", D3DRS_TWEENFACTOR, StateValues::Float},
    {"BlendOp", D3DRS_BLENDOP, StateValues::BlendOperation},
    {"PositionDegree", D3DRS_POSITIONDEGREE, StateValues::Degree},
    {"NormalDegree", D3DRS_NORMALDEGREE, StateValues::Degree},
    {"ScissorTestEnable", D3DRS_SCISSORTESTENABLE, StateValues::Switch},
    {"SlopeScaleDepthBias", D3DRS_SLOPESCALEDEPTHBIAS, StateValues::Float},
    {"AntialiasedLineEnable", D3DRS_ANTIALIASEDLINEENABLE, StateValues::Switch},
    {"MinTessellationLevel", D3DRS_MINTESSELLATIONLEVEL, StateValues::Float},
    {"MaxTessellationLevel", D3DRS_MAXTESSELLATIONLEVEL, StateValues::Float},
    {"AdaptiveTess_X", D3DRS_ADAPTIVETESS_X, StateValues::Float},
    {"AdaptiveTess_Y", D3DRS_ADAPTIVETESS_Y, StateValues::Float},
    {"AdaptiveTess_Z", D3DRS_ADAPTIVETESS_Z, StateValues::Float},
    {"AdaptiveTess_W", D3DRS_ADAPTIVETESS_W, StateValues::Float},
    {"EnableAdaptiveTessellation", D3DRS_ENABLEADAPTIVETESSELLATION, StateValues::Switch},
    {"TwoSidedStencilMode", D3DRS_TWOSIDEDSTENCILMODE, StateValues::Switch},
    {"CCW_StencilFail", D3DRS_CCW_STENCILFAIL, StateValues::StencilOperation},
    {"CCW_StencilZFail", D3DRS_CCW_STENCILZFAIL, StateValues::StencilOperation},
    {"CCW_StencilPass", D3DRS_CCW_STENCILPASS, StateValues::StencilOperation},
    {"CCW_StencilFunc", D3DRS_CCW_STENCILFUNC, StateValues::Compare},
    {"ColorWriteEnable1", D3DRS_COLORWRITEENABLE1, StateValues::ColourWrite},
    {"ColorWriteEnable2", D3DRS_COLORWRITEENABLE2, StateValues::ColourWrite},
    {"ColorWriteEnable3", D3DRS_COLORWRITEENABLE3, StateValues::ColourWrite},
    {"BlendFactor", D3DRS_BLENDFACTOR, StateValues::Integer},
    {"SRGBWriteEnable", D3DRS_SRGBWRITEENABLE, StateValues::Switch},
    {"DepthBias", D3DRS_DEPTHBIAS, StateValues::Float},
    {"SeparateAlphaBlendEnable", D3DRS_SEPARATEALPHABLENDENABLE, StateValues::Switch},
    {"SrcBlendAlpha", D3DRS_SRCBLENDALPHA, StateValues::Blend},
    {"DestBlendAlpha", D3DRS_DESTBLENDALPHA, StateValues::Blend},
    {"BlendOpAlpha", D3DRS_BLENDOPALPHA, StateValues::BlendOperation},
    // spelt with one s by effect descriptions
    {"MinTesselationLevel", D3DRS_MINTESSELLATIONLEVEL, StateValues::Float},
    {"MaxTesselationLevel", D3DRS_MAXTESSELLATIONLEVEL, StateValues::Float},
    {"EnableAdaptiveTesselation", D3DRS_ENABLEADAPTIVETESSELLATION, StateValues::Switch},
    {"Wrap0", 128, StateValues::Wrap},
    {"Wrap1", 129, StateValues::Wrap},
    {"Wrap2", 130, StateValues::Wrap},
    {"Wrap3", 131, StateValues::Wrap},
    {"Wrap4", 132, StateValues::Wrap},
    {"Wrap5", 133, StateValues::Wrap},
    {"Wrap6", 134, StateValues::Wrap},
    {"Wrap7", 135, StateValues::Wrap},
    {"Wrap8", 198, StateValues::Wrap},
    {"Wrap9", 199, StateValues::Wrap},
    {"Wrap10", 200, StateValues::Wrap},
    {"Wrap11", 201, StateValues::Wrap},
    {"Wrap12", 202, StateValues::Wrap},
    {"Wrap13", 203, StateValues::Wrap},
    {"Wrap14", 204, StateValues::Wrap},
    {"Wrap15", 205, StateValues::Wrap},
};

// These numbers overlap with those of the other two tables: 7 is MipFilter here, ZEnable as a
// render state and BumpEnvMat00 as a stage state. A number therefore means something only together
// with the table it came from. The group also matters for plain numbers: MipMapLodBias is a Float,
// whose bits Direct3D expects in the DWORD, while MaxMipLevel is an Integer. Mixing them up would
// turn a bias of 1 into the bits of a tiny fraction.
constexpr NamedState samplerStates[] = {
    {"AddressU", D3DSAMP_ADDRESSU, StateValues::Address},
    {"AddressV", D3DSAMP_ADDRESSV, StateValues::Address},
    {"AddressW", D3DSAMP_ADDRESSW, StateValues::Address},
    {"BorderColor", D3DSAMP_BORDERCOLOR, StateValues::Integer},
    {"MagFilter", D3DSAMP_MAGFILTER, StateValues::Filter},
    {"MinFilter", D3DSAMP_MINFILTER, StateValues::Filter},
    {"MipFilter", D3DSAMP_MIPFILTER, StateValues::Filter},
    {"MipMapLodBias", D3DSAMP_MIPMAPLODBIAS, StateValues::Float},
    {"MaxMipLevel", D3DSAMP_MAXMIPLEVEL, StateValues::Integer},
    {"MaxAnisotropy", D3DSAMP_MAXANISOTROPY, StateValues::Integer},
    {"SRGBTexture", D3DSAMP_SRGBTEXTURE, StateValues::Switch},
    {"ElementIndex", D3DSAMP_ELEMENTINDEX, StateValues::Integer},
    {"DMapOffset", D3DSAMP_DMAPOFFSET, StateValues::Integer},
};

// ColorArg0 and AlphaArg0 stand apart from the other arguments because the table follows the order
// of the Direct3D numbers, where they were given later ones. ResultArg shares the group of the
// arguments, so every argument name is found for it, although Direct3D accepts only Current and
// Temp there. The lookup does not check such limits.
constexpr NamedState stageStates[] = {
    {"ColorOp", D3DTSS_COLOROP, StateValues::TextureOperation},
    {"ColorArg1", D3DTSS_COLORARG1, StateValues::TextureArgument},
    {"ColorArg2", D3DTSS_COLORARG2, StateValues::TextureArgument},
    {"AlphaOp", D3DTSS_ALPHAOP, StateValues::TextureOperation},
    {"AlphaArg1", D3DTSS_ALPHAARG1, StateValues::TextureArgument},
    {"AlphaArg2", D3DTSS_ALPHAARG2, StateValues::TextureArgument},
    {"BumpEnvMat00", D3DTSS_BUMPENVMAT00, StateValues::Float},
    {"BumpEnvMat01", D3DTSS_BUMPENVMAT01, StateValues::Float},
    {"BumpEnvMat10", D3DTSS_BUMPENVMAT10, StateValues::Float},
    {"BumpEnvMat11", D3DTSS_BUMPENVMAT11, StateValues::Float},
    {"TexCoordIndex", D3DTSS_TEXCOORDINDEX, StateValues::CoordinateIndex},
    {"BumpEnvLScale", D3DTSS_BUMPENVLSCALE, StateValues::Float},
    {"BumpEnvLOffset", D3DTSS_BUMPENVLOFFSET, StateValues::Float},
    {"TextureTransformFlags", D3DTSS_TEXTURETRANSFORMFLAGS, StateValues::TransformFlags},
    {"ColorArg0", D3DTSS_COLORARG0, StateValues::TextureArgument},
    {"AlphaArg0", D3DTSS_ALPHAARG0, StateValues::TextureArgument},
    {"ResultArg", D3DTSS_RESULTARG, StateValues::TextureArgument},
    {"Constant", D3DTSS_CONSTANT, StateValues::Integer},
};

// One word that may stand for a number. A name is unique only within its group: "None" is 1 for
// Cull but 0 for Fog and Filter, and "Linear" is 3 for Fog, 2 for Filter and 1 for Degree.
struct NamedValue {
    // Integer and Float have no entries at all, as their values are written as numbers.
    StateValues values;
    const char* name;
    DWORD value;
};

// Some groups hold flags to be combined by the caller: Red and Green give 1 | 2 = 3, Texture with
// Complement 2 | 16 = 18, Count3 with Projected 3 | 256 = 259. For CoordinateIndex the low 16 bits
// are left free for the index of a coordinate set. Other groups are plain choices whose numbers
// must not be joined. UseW is meant for ZEnable, yet is found for every Switch. Names like
// "1Weights" begin with a digit, so SplitSource makes them Number tokens, not Names.
constexpr NamedValue namedValues[] = {
    {StateValues::Switch, "False", 0},
    {StateValues::Switch, "True", 1},
    {StateValues::Switch, "UseW", 2},
    {StateValues::Fill, "Point", 1},
    {StateValues::Fill, "Wireframe", 2},
    {StateValues::Fill, "Solid", 3},
    {StateValues::Shade, "Flat", 1},
    {StateValues::Shade, "Gouraud", 2},
    {StateValues::Shade, "Phong", 3},
    {StateValues::Blend, "Zero", 1},
    {StateValues::Blend, "One", 2},
    {StateValues::Blend, "SrcColor", 3},
    {StateValues::Blend, "InvSrcColor", 4},
    {StateValues::Blend, "SrcAlpha", 5},
    {StateValues::Blend, "InvSrcAlpha", 6},
    {StateValues::Blend, "DestAlpha", 7},
    {StateValues::Blend, "InvDestAlpha", 8},
    {StateValues::Blend, "DestColor", 9},
    {StateValues::Blend, "InvDestColor", 10},
    {StateValues::Blend, "SrcAlphaSat", 11},
    {StateValues::Blend, "BothSrcAlpha", 12},
    {StateValues::Blend, "BothInvSrcAlpha", 13},
    {StateValues::Blend, "BlendFactor", 14},
    {StateValues::Blend, "InvBlendFactor", 15},
    {StateValues::Cull, "None", 1},
    {StateValues::Cull, "CW", 2},
    {StateValues::Cull, "CCW", 3},
    {StateValues::Compare, "Never", 1},
    {StateValues::Compare, "Less", 2},
    {StateValues::Compare, "Equal", 3},
    {StateValues::Compare, "LessEqual", 4},
    {StateValues::Compare, "Greater", 5},
    {StateValues::Compare, "NotEqual", 6},
    {StateValues::Compare, "GreaterEqual", 7},
    {StateValues::Compare, "Always", 8},
    {StateValues::Fog, "None", 0},
    {StateValues::Fog, "Exp", 1},
    {StateValues::Fog, "Exp2", 2},
    {StateValues::Fog, "Linear", 3},
    {StateValues::StencilOperation, "Keep", 1},
    {StateValues::StencilOperation, "Zero", 2},
    {StateValues::StencilOperation, "Replace", 3},
    {StateValues::StencilOperation, "IncrSat", 4},
    {StateValues::StencilOperation, "DecrSat", 5},
    {StateValues::StencilOperation, "Invert", 6},
    {StateValues::StencilOperation, "Incr", 7},
    {StateValues::StencilOperation, "Decr", 8},
    {StateValues::BlendOperation, "Add", 1},
    {StateValues::BlendOperation, "Subtract", 2},
    {StateValues::BlendOperation, "RevSubtract", 3},
    {StateValues::BlendOperation, "Min", 4},
    {StateValues::BlendOperation, "Max", 5},
    {StateValues::MaterialSource, "Material", 0},
    {StateValues::MaterialSource, "Color1", 1},
    {StateValues::MaterialSource, "Color2", 2},
    {StateValues::VertexBlend, "Disable", 0},
    {StateValues::VertexBlend, "1Weights", 1},
    {StateValues::VertexBlend, "2Weights", 2},
    {StateValues::VertexBlend, "3Weights", 3},
    {StateValues::VertexBlend, "Tweening", 255},
    {StateValues::VertexBlend, "0Weights", 256},
    {StateValues::PatchEdge, "Discrete", 0},
    {StateValues::PatchEdge, "Continuous", 1},
    {StateValues::Degree, "Linear", 1},
    {StateValues::Degree, "Quadratic", 2},
    {StateValues::Degree, "Cubic", 3},
    {StateValues::Degree, "Quintic", 5},
    {StateValues::Wrap, "U", 1},
    {StateValues::Wrap, "V", 2},
    {StateValues::Wrap, "W", 4},
    {StateValues::ColourWrite, "Red", 1},
    {StateValues::ColourWrite, "Green", 2},
    {StateValues::ColourWrite, "Blue", 4},
    {StateValues::ColourWrite, "Alpha", 8},
    {StateValues::Address, "Wrap", 1},
    {StateValues::Address, "Mirror", 2},
    {StateValues::Address, "Clamp", 3},
    {StateValues::Address, "Border", 4},
    {StateValues::Address, "MirrorOnce", 5},
    {StateValues::Filter, "None", 0},
    {StateValues::Filter, "Point", 1},
    {StateValues::Filter, "Linear", 2},
    {StateValues::Filter, "Anisotropic", 3},
    {StateValues::Filter, "PyramidalQuad", 6},
    {StateValues::Filter, "GaussianQuad", 7},
    {StateValues::TextureOperation, "Disable", 1},
    {StateValues::TextureOperation, "SelectArg1", 2},
    {StateValues::TextureOperation, "SelectArg2", 3},
    {StateValues::TextureOperation, "Modulate", 4},
    {StateValues::TextureOperation, "Modulate2x", 5},
    {StateValues::TextureOperation, "Modulate4x", 6},
    {StateValues::TextureOperation, "Add", 7},
    {StateValues::TextureOperation, "AddSigned", 8},
    {StateValues::TextureOperation, "AddSigned2x", 9},
    {StateValues::TextureOperation, "Subtract", 10},
    {StateValues::TextureOperation, "AddSmooth", 11},
    {StateValues::TextureOperation, "BlendDiffuseAlpha", 12},
    {StateValues::TextureOperation, "BlendTextureAlpha", 13},
    {StateValues::TextureOperation, "BlendFactorAlpha", 14},
    {StateValues::TextureOperation, "BlendTextureAlphaPM", 15},
    {StateValues::TextureOperation, "BlendCurrentAlpha", 16},
    {StateValues::TextureOperation, "Premodulate", 17},
    {StateValues::TextureOperation, "ModulateAlpha_AddColor", 18},
    {StateValues::TextureOperation, "ModulateColor_AddAlpha", 19},
    {StateValues::TextureOperation, "ModulateInvAlpha_AddColor", 20},
    {StateValues::TextureOperation, "ModulateInvColor_AddAlpha", 21},
    {StateValues::TextureOperation, "BumpEnvMap", 22},
    {StateValues::TextureOperation, "BumpEnvMapLuminance", 23},
    {StateValues::TextureOperation, "DotProduct3", 24},
    {StateValues::TextureOperation, "MultiplyAdd", 25},
    {StateValues::TextureOperation, "Lerp", 26},
    {StateValues::TextureArgument, "Diffuse", 0},
    {StateValues::TextureArgument, "Current", 1},
    {StateValues::TextureArgument, "Texture", 2},
    {StateValues::TextureArgument, "TFactor", 3},
    {StateValues::TextureArgument, "Specular", 4},
    {StateValues::TextureArgument, "Temp", 5},
    {StateValues::TextureArgument, "Constant", 6},
    {StateValues::TextureArgument, "Complement", 16},
    {StateValues::TextureArgument, "AlphaReplicate", 32},
    {StateValues::CoordinateIndex, "PassThru", 0},
    {StateValues::CoordinateIndex, "CameraSpaceNormal", 0x10000},
    {StateValues::CoordinateIndex, "CameraSpacePosition", 0x20000},
    {StateValues::CoordinateIndex, "CameraSpaceReflectionVector", 0x30000},
    {StateValues::TransformFlags, "Disable", 0},
    {StateValues::TransformFlags, "Count1", 1},
    {StateValues::TransformFlags, "Count2", 2},
    {StateValues::TransformFlags, "Count3", 3},
    {StateValues::TransformFlags, "Count4", 4},
    {StateValues::TransformFlags, "Projected", 256},
};

std::string_view SkipUnderscores(std::string_view text) {
    // The test for empty comes first, as front() on an empty view is undefined. A text of
    // underscores alone ends up empty.
    while (!text.empty() && text.front() == '_')
        text.remove_prefix(1);
    return text;
}

// Changes only the ASCII letters and does not depend on the locale; other bytes pass unchanged.
char Lower(char c) { return c >= 'A' && c <= 'Z' ? char(c + 'a' - 'A') : c; }

// Walks both names in step and passes over underscores wherever they stand, so "POINTSIZEMIN" and
// "pointsize_min" both match "PointSize_Min". Nothing is copied: the views are parameters by
// value, and shortening them does not touch the caller's.
bool SameStateName(std::string_view a, std::string_view b) {
    for (;;) {
        // Done again before every letter, not just once, because underscores may stand in the
        // middle or at the end of either name.
        a = SkipUnderscores(a);
        b = SkipUnderscores(b);
        // Equal only if both run out together: after "Wrap1" has matched the start of "Wrap10",
        // one side is empty and the other still holds "0", so they differ. This must stand before
        // the calls of front() below.
        if (a.empty() || b.empty())
            return a.empty() && b.empty();
        if (Lower(a.front()) != Lower(b.front()))
            return false;
        a.remove_prefix(1);
        b.remove_prefix(1);
    }
}

// Taking the array by reference keeps its length, so one template serves the three tables of
// different sizes. The search is linear. The pointer leads into a constant table that lives as
// long as the program, so the caller may keep it and must not free it.
template <std::size_t count>
const NamedState* Find(const NamedState (&states)[count], std::string_view name) {
    // Has to be a reference, since the address of the entry is returned; that of a copy would be
    // invalid after the loop.
    for (const NamedState& state : states)
        if (SameStateName(state.name, name))
            return &state;
    // An empty name ends here too, as no entry has one.
    return nullptr;
}

} // namespace

// Null for an unknown name, so the caller must test the result before it reads the group or the
// number.
const NamedState* FindRenderState(std::string_view name) { return Find(renderStates, name); }
// Names of render states are not found here: the caller has to know from the context which kind of
// state it is reading.
const NamedState* FindSamplerState(std::string_view name) { return Find(samplerStates, name); }
const NamedState* FindTextureStageState(std::string_view name) { return Find(stageStates, name); }

// The result is optional because 0 is a proper value, for instance of "False", and so cannot stand
// for a name that was not found.
std::optional<DWORD> FindStateValue(StateValues values, std::string_view name) {
    // The group has to match as well as the name. Without it "Zero" would always give 1, the Blend
    // value, even where a StencilOperation needs 2.
    for (const NamedValue& value : namedValues)
        if (value.values == values && SameStateName(value.name, name))
            return value.value;
    // Reached for unknown words, for words of another group, and for every name when the group is
    // Integer or Float. A joined text such as "Red|Green" also ends here, so flags must be looked
    // up one by one.
    return std::nullopt;
}
