/*
 * Turns Direct3D render states into OpenGL calls for blending, depth, stencil and rasterizing. The
 * helpers translate Direct3D's numbers, and the Set methods compare the results with the object's
 * records. Those start with OpenGL's own initial values, so the object needs a fresh context, and
 * other code that changes one of these states makes its record stale. While a feature is off, its
 * settings stay as they were, in OpenGL and in the record alike.
 */
#include "platform/graphics/pipeline.h"

namespace graphics {
namespace {

// Both interfaces list the eight comparisons in the same order, so an offset is enough:
// D3DCMP_LESSEQUAL, 4, gives GL_NEVER + 3, which is GL_LEQUAL. Numbers outside the list let
// everything pass.
GLenum Comparison(DWORD function) {
    return function >= D3DCMP_NEVER && function <= D3DCMP_ALWAYS ? GL_NEVER + (function - D3DCMP_NEVER)
                                                                 : GL_ALWAYS;
}

GLenum StencilOperation(DWORD operation) {
    // Direct3D's numbers begin at 1; 0 and numbers past the end keep the stencil value. GL_INCR
    // and GL_DECR stop at the ends of the range, the WRAP pair runs round.
    constexpr GLenum operations[] = {GL_KEEP, GL_KEEP,   GL_ZERO,      GL_REPLACE,  GL_INCR,
                                     GL_DECR, GL_INVERT, GL_INCR_WRAP, GL_DECR_WRAP};
    return operations[operation < std::size(operations) ? operation : 0];
}

GLenum BlendFactor(DWORD factor) {
    // Entries 12 and 13 are the two BOTH factors. The table has only their source half;
    // SetBlending adds the target half.
    constexpr GLenum factors[] = {GL_ONE,
                                  GL_ZERO,
                                  GL_ONE,
                                  GL_SRC_COLOR,
                                  GL_ONE_MINUS_SRC_COLOR,
                                  GL_SRC_ALPHA,
                                  GL_ONE_MINUS_SRC_ALPHA,
                                  GL_DST_ALPHA,
                                  GL_ONE_MINUS_DST_ALPHA,
                                  GL_DST_COLOR,
                                  GL_ONE_MINUS_DST_COLOR,
                                  GL_SRC_ALPHA_SATURATE,
                                  GL_SRC_ALPHA,
                                  GL_ONE_MINUS_SRC_ALPHA,
                                  GL_CONSTANT_COLOR,
                                  GL_ONE_MINUS_CONSTANT_COLOR};
    return factors[factor < std::size(factors) ? factor : 0];
}

GLenum GetBlendOperation(DWORD operation) {
    constexpr GLenum operations[] = {GL_FUNC_ADD, GL_FUNC_ADD, GL_FUNC_SUBTRACT, GL_FUNC_REVERSE_SUBTRACT,
                                     GL_MIN,      GL_MAX};
    return operations[operation < std::size(operations) ? operation : 0];
}

} // namespace

Pipeline::Pipeline() {
    glEnable(GL_PROGRAM_POINT_SIZE);
    glPointParameteri(GL_POINT_SPRITE_COORD_ORIGIN, GL_LOWER_LEFT); // our first row
    glClipControl(GL_LOWER_LEFT, GL_ZERO_TO_ONE);
    // Flat shading takes its colours from a triangle's first vertex, as in Direct3D; OpenGL's
    // default is the last.
    glProvokingVertex(GL_FIRST_VERTEX_CONVENTION);
    // Pictures are upside down for OpenGL, so clockwise triangles are its counter-clockwise ones.
    glFrontFace(GL_CCW);
}

void Pipeline::Switch(GLenum capability, bool on, bool& known) {
    if (on == known)
        return;
    known = on;
    if (on)
        glEnable(capability);
    else
        glDisable(capability);
}

void Pipeline::SetBlending(const DeviceState& state, const Target& target) {
    // A target without alpha keeps the 1 that it reads as.
    const DWORD mask = state.render[D3DRS_COLORWRITEENABLE] & (target.hasAlpha ? 15u : 7u);
    // The mask counts with blending off too, so it comes before the early return. Its bits are red
    // 1, green 2, blue 4 and alpha 8: a full mask on a target without alpha gives 15 & 7 = 7.
    if (mask != writeMask) {
        writeMask = mask;
        glColorMask(mask & 1, mask >> 1 & 1, mask >> 2 & 1, mask >> 3 & 1);
    }
    Switch(GL_BLEND, state.IsOn(D3DRS_ALPHABLENDENABLE), blends);
    if (!blends)
        return;
    Blending wanted;
    wanted.source = BlendFactor(state.render[D3DRS_SRCBLEND]);
    wanted.target = BlendFactor(state.render[D3DRS_DESTBLEND]);
    // These two give both factors.
    if (state.render[D3DRS_SRCBLEND] == D3DBLEND_BOTHSRCALPHA)
        wanted.target = GL_ONE_MINUS_SRC_ALPHA;
    if (state.render[D3DRS_SRCBLEND] == D3DBLEND_BOTHINVSRCALPHA)
        wanted.target = GL_SRC_ALPHA;
    wanted.operation = GetBlendOperation(state.render[D3DRS_BLENDOP]);
    // Copied after the BOTH cases, so that alpha gets their target factor as well unless the
    // states separate it.
    wanted.sourceAlpha = wanted.source;
    wanted.targetAlpha = wanted.target;
    wanted.operationAlpha = wanted.operation;
    if (state.IsOn(D3DRS_SEPARATEALPHABLENDENABLE)) {
        wanted.sourceAlpha = BlendFactor(state.render[D3DRS_SRCBLENDALPHA]);
        wanted.targetAlpha = BlendFactor(state.render[D3DRS_DESTBLENDALPHA]);
        wanted.operationAlpha = GetBlendOperation(state.render[D3DRS_BLENDOPALPHA]);
    }
    if (wanted != blending) {
        blending = wanted;
        glBlendFuncSeparate(wanted.source, wanted.target, wanted.sourceAlpha, wanted.targetAlpha);
        glBlendEquationSeparate(wanted.operation, wanted.operationAlpha);
    }
    if (const DWORD factor = state.render[D3DRS_BLENDFACTOR]; factor != blendFactor) {
        blendFactor = factor;
        // The state has alpha in its top byte, while OpenGL takes it last: 0x80FF0000 becomes 1,
        // 0, 0 and 128 / 255.
        glBlendColor(float(factor >> 16 & 255) / 255, float(factor >> 8 & 255) / 255,
                     float(factor & 255) / 255, float(factor >> 24) / 255);
    }
}

void Pipeline::SetDepth(const DeviceState& state, const Target& target) {
    // OpenGL neither tests nor writes depth while the test is off, so mask and function can wait
    // until it is on again.
    Switch(GL_DEPTH_TEST, target.hasDepth && state.IsOn(D3DRS_ZENABLE), testsDepth);
    if (!testsDepth)
        return;
    const bool writes = state.IsOn(D3DRS_ZWRITEENABLE);
    if (writes != writesDepth) {
        writesDepth = writes;
        glDepthMask(writes);
    }
    const GLenum function = Comparison(state.render[D3DRS_ZFUNC]);
    if (function != depthFunction) {
        depthFunction = function;
        glDepthFunc(function);
    }
}

void Pipeline::SetStencilSide(GLenum side, const Stencil& wanted, Stencil& known) {
    if (wanted == known)
        return;
    known = wanted;
    glStencilFuncSeparate(side, wanted.function, wanted.reference, wanted.mask);
    glStencilOpSeparate(side, wanted.fail, wanted.depthFail, wanted.pass);
}

void Pipeline::SetStencil(const DeviceState& state, const Target& target) {
    Switch(GL_STENCIL_TEST, target.hasStencil && state.IsOn(D3DRS_STENCILENABLE), testsStencil);
    if (!testsStencil)
        return;
    const GLint reference = GLint(state.render[D3DRS_STENCILREF] & 255);
    const GLuint mask = state.render[D3DRS_STENCILMASK];
    const Stencil clockwise{Comparison(state.render[D3DRS_STENCILFUNC]),
                            StencilOperation(state.render[D3DRS_STENCILFAIL]),
                            StencilOperation(state.render[D3DRS_STENCILZFAIL]),
                            StencilOperation(state.render[D3DRS_STENCILPASS]),
                            reference,
                            mask};
    Stencil counterClockwise = clockwise;
    if (state.IsOn(D3DRS_TWOSIDEDSTENCILMODE))
        counterClockwise = {Comparison(state.render[D3DRS_CCW_STENCILFUNC]),
                            StencilOperation(state.render[D3DRS_CCW_STENCILFAIL]),
                            StencilOperation(state.render[D3DRS_CCW_STENCILZFAIL]),
                            StencilOperation(state.render[D3DRS_CCW_STENCILPASS]),
                            reference,
                            mask};
    // The constructor's winding makes the callers' clockwise triangles OpenGL's front. Without
    // two-sided mode both sides get the same values; with it, reference and mask are still shared.
    SetStencilSide(GL_FRONT, clockwise, front);
    SetStencilSide(GL_BACK, counterClockwise, back);
    if (const GLuint writes = state.render[D3DRS_STENCILWRITEMASK]; writes != stencilWriteMask) {
        stencilWriteMask = writes;
        glStencilMask(writes);
    }
}

void Pipeline::SetRaster(const DeviceState& state) {
    const DWORD cull = state.render[D3DRS_CULLMODE];
    Switch(GL_CULL_FACE, cull == D3DCULL_CW || cull == D3DCULL_CCW, culls);
    // Culling clockwise triangles means culling OpenGL's front. With culling off, face is GL_BACK
    // without meaning anything, hence the test of culls.
    if (const GLenum face = cull == D3DCULL_CW ? GL_FRONT : GL_BACK; culls && face != cullFace) {
        cullFace = face;
        glCullFace(face);
    }
    const DWORD mode = state.render[D3DRS_FILLMODE];
    const GLenum wantedFill = mode == D3DFILL_POINT       ? GL_POINT
                              : mode == D3DFILL_WIREFRAME ? GL_LINE
                                                          : GL_FILL;
    if (wantedFill != fill) {
        fill = wantedFill;
        glPolygonMode(GL_FRONT_AND_BACK, fill);
    }
    const float wantedSlope = state.AsFloat(D3DRS_SLOPESCALEDEPTHBIAS);
    // glPolygonOffset counts in the smallest depth steps, Direct3D in parts of the whole range:
    // 0.0001 becomes about 1678.
    const float wantedBias = state.AsFloat(D3DRS_DEPTHBIAS) * 16777215.0f; // in steps of the 24-bit buffer
    Switch(GL_POLYGON_OFFSET_FILL, wantedSlope != 0 || wantedBias != 0, offsets);
    if (offsets && (wantedSlope != slope || wantedBias != bias)) {
        slope = wantedSlope;
        bias = wantedBias;
        glPolygonOffset(slope, bias);
    }
    Switch(GL_LINE_SMOOTH, state.IsOn(D3DRS_ANTIALIASEDLINEENABLE), smooth);
    Switch(GL_DITHER, state.IsOn(D3DRS_DITHERENABLE), dithers);
    const DWORD planes = state.render[D3DRS_CLIPPLANEENABLE] & ((1u << clipPlaneCount) - 1);
    for (unsigned i = 0; i < clipPlaneCount; ++i) {
        // Switch needs a bool to update, so each bit gets a temporary one and the record is
        // replaced after the loop. With planes 5 and a record of 4, only distance 0 is switched.
        bool known = clipPlanes >> i & 1;
        Switch(GL_CLIP_DISTANCE0 + i, planes >> i & 1, known);
    }
    clipPlanes = planes;
}

// Clears obey the write masks. The records must change along with them: if writeMask still said 7
// while OpenGL had 15, the next SetBlending for 7 would see no difference and alpha would be
// written.
void Pipeline::OpenMasks() {
    if (writeMask != 15)
        glColorMask(true, true, true, true);
    writeMask = 15;
    if (!writesDepth)
        glDepthMask(true);
    writesDepth = true;
    if (stencilWriteMask != ~0u)
        glStencilMask(~0u);
    stencilWriteMask = ~0u;
}

} // namespace graphics
