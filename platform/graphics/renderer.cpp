/*
 * Turns Direct3D 9 draws, clears and copies into OpenGL calls. A draw goes through Prepare, which
 * binds targets, fixed states, stages, textures, constants and vertex inputs, in that order,
 * because later steps use what earlier ones chose. The caller's change bits say what is stale: a
 * step works when its bit is set, and bits are taken out once the work is done. Copies that draw
 * with states of their own go through BecomePlain, which sets the bits again so that the next draw
 * restores the caller's states. The members remember what the context has bound, so whatever binds
 * behind their back must reset them.
 */
#include "platform/graphics/renderer.h"

#include "platform/graphics/fit_picture.h"

#include <algorithm>
#include <span>
#include <vector>

namespace graphics {
namespace {

struct Primitives {
    GLenum mode;
    UINT vertices;
};

// Gives the OpenGL mode and the number of vertices that so many primitives take: 5 triangles need
// 15 vertices as a list, but 7 as a strip or fan, since each one after the first adds a single
// vertex. What is not named here counts as a triangle list.
Primitives Count(D3DPRIMITIVETYPE type, UINT primitives) {
    switch (type) {
    case D3DPT_POINTLIST:
        return {GL_POINTS, primitives};
    case D3DPT_LINELIST:
        return {GL_LINES, primitives * 2};
    case D3DPT_LINESTRIP:
        return {GL_LINE_STRIP, primitives + 1};
    case D3DPT_TRIANGLESTRIP:
        return {GL_TRIANGLE_STRIP, primitives + 2};
    case D3DPT_TRIANGLEFAN:
        return {GL_TRIANGLE_FAN, primitives + 2};
    default:
        return {GL_TRIANGLES, primitives * 3};
    }
}

void DrawParts(D3DPRIMITIVETYPE type, GLint baseVertex, std::span<const IndexPart> parts) {
    // Only the mode is wanted here, so the count of primitives doesn't matter.
    const GLenum mode = Count(type, 0).mode;
    const auto offsetOf = [](const IndexPart& part) {
        // Indices have 16 bits, so an index position becomes a byte offset by doubling: a part
        // that begins at 300 starts at byte 600 of the bound index buffer.
        return reinterpret_cast<const void*>(std::uintptr_t(part.begin) * 2);
    };
    const auto lengthOf = [type](const IndexPart& part) {
        return GLsizei(Count(type, part.primitives).vertices);
    };
    // A single part needs no arrays, which spares the usual draw three allocations.
    if (parts.size() == 1)
        return glDrawElementsBaseVertex(mode, lengthOf(parts[0]), GL_UNSIGNED_SHORT, offsetOf(parts[0]),
                                        baseVertex);
    std::vector<GLsizei> lengths;
    std::vector<const void*> offsets;
    for (const IndexPart& part : parts) {
        lengths.push_back(lengthOf(part));
        offsets.push_back(offsetOf(part));
    }
    // The multi-draw call reads one base vertex for each part, though here they are all the same.
    const std::vector<GLint> baseVertices(parts.size(), baseVertex);
    glMultiDrawElementsBaseVertex(mode, lengths.data(), GL_UNSIGNED_SHORT, offsets.data(),
                                  GLsizei(parts.size()), baseVertices.data());
}

// With row vectors w is x*_14 + y*_24 + z*_34 + _44, so these values keep w at 1 for every vertex.
// A perspective projection, with _34 = 1 and _44 = 0, gives w = z instead. ChooseFog picks the
// depth for table fog by this.
bool IsAffine(const D3DMATRIX& projection) {
    return projection._14 == 0 && projection._24 == 0 && projection._34 == 0 && projection._44 == 1;
}

// The cast is unchecked, so the state may hold only shaders of this class. No shader comes out as
// null, which the callers take as the fixed pipeline.
VertexShader* ShaderOf(const Held<IDirect3DVertexShader9>& shader) {
    return static_cast<VertexShader*>(shader.Get());
}
PixelShader* ShaderOf(const Held<IDirect3DPixelShader9>& shader) {
    return static_cast<PixelShader*>(shader.Get());
}

} // namespace

// Needs a current OpenGL context. In the body the plain name objects means the parameter, which
// the move has emptied; DriverName reads the member, which is already filled by then.
Renderer::Renderer(std::shared_ptr<GlObjects> objects)
    : objects(std::move(objects)) {
    // If the query fails it leaves the array alone, and the largest point is then 1.
    float range[2] = {1, 1};
    glGetFloatv(GL_POINT_SIZE_RANGE, range);
    largestPoint = range[1];
    bringsConstants = DriverName().find("llvmpipe") != std::string::npos;
    SetCompressedTextures(epoxy_has_gl_extension("GL_EXT_texture_compression_s3tc"));
}

// Needs the context as well: without one glGetString returns null, from which no std::string can
// be made.
std::string Renderer::DriverName() const {
    const auto text = [](GLenum name) {
        return std::string(reinterpret_cast<const char*>(glGetString(name)));
    };
    // Its twins have another order of bytes than other textures, for which it makes other code.
    return text(GL_RENDERER) + ", " + text(GL_VERSION) + (objects->Twins().AreOn() ? ", twins" : "");
}

HRESULT Renderer::Draw(DeviceState& state, std::uint32_t& changes, const Targets& targets,
                       D3DPRIMITIVETYPE type, UINT start, UINT primitives) {
    const Primitives count = Count(type, primitives);
    if (!Prepare(state, changes, targets, type, 0))
        return D3DERR_INVALIDCALL;
    KeepInPicture(state, [&] { glDrawArrays(count.mode, GLint(start), GLsizei(count.vertices)); });
    StartMany(primitives);
    if (!keepsPrograms)
        ForgetProgram();
    return D3D_OK;
}

HRESULT Renderer::DrawIndexed(DeviceState& state, std::uint32_t& changes, const Targets& targets,
                              D3DPRIMITIVETYPE type, LONG baseVertex, std::span<const IndexPart> parts) {
    // This and the range check below come before Prepare, so a refused call leaves bindings and
    // change bits as they were.
    if (!state.indices)
        return D3DERR_INVALIDCALL;
    UINT primitives = 0;
    for (const IndexPart& part : parts) {
        // Widening begin first keeps the sum and the doubling from wrapping at 32 bits. A list of
        // 10 triangles from index 300 needs (300 + 30) * 2 = 660 bytes, and a buffer of exactly
        // 660 is enough.
        if ((std::uint64_t(part.begin) + Count(type, part.primitives).vertices) * 2 >
            state.indices->storage.Length())
            return D3DERR_INVALIDCALL;
        primitives += part.primitives;
    }
    if (!Prepare(state, changes, targets, type, state.indices->storage.Name()))
        return D3DERR_INVALIDCALL;
    KeepInPicture(state, [&] { DrawParts(type, baseVertex, parts); });
    StartMany(primitives);
    return D3D_OK;
}

void Renderer::StartDraws() {
    // The count in waiting stays as it is, so the next call of StartMany that finds it large
    // enough tries again.
    if (painter && painter->IsAwaitingPicture())
        return;
    glFlush();
    waiting = 0;
}

// Making vertices ready takes long: meanwhile other threads already draw what came before.
void Renderer::StartMany(UINT primitives) {
    constexpr UINT many = 8000;
    // The sum runs over several draws: three of 3000 primitives reach 9000, so the third one
    // flushes, and StartDraws counts from 0 again.
    waiting += primitives;
    if (waiting >= many)
        StartDraws();
}

template <typename Call>
void Renderer::KeepInPicture(const DeviceState& state, Call draw) {
    // Other primitives have a viewport without margin, which already clips them to the picture.
    // For points the viewport is larger than the picture, and the scissor cuts off what they would
    // draw in the margin.
    if (!drawsPoints)
        return draw();
    glScissor(0, 0, GLsizei(state.targetSize.width), GLsizei(state.targetSize.height));
    glEnable(GL_SCISSOR_TEST);
    draw();
    // The scissor test is on only inside a draw or a clear. Left on, it would also cut later
    // clears and blits.
    glDisable(GL_SCISSOR_TEST);
}

// Brings the context up to date for one draw. When it returns false nothing may be drawn; the bits
// that are cleared at the end are then still set, so the next draw does that work again.
bool Renderer::Prepare(DeviceState& state, std::uint32_t& changes, const Targets& targets,
                       D3DPRIMITIVETYPE type, GLuint indices) {
    if (!state.layout)
        return false;
    const bool points = type == D3DPT_POINTLIST;
    // Points change the margin of the viewport, which BindTargets sets, and with sprites also the
    // pixel stage, whose variant says whether points are drawn. Both have to be made anew when
    // draws switch between points and other primitives.
    if (points != drawsPoints)
        changes |= ChangedTargets | (state.IsOn(D3DRS_POINTSPRITEENABLE) ? ChangedPixelStage : 0u);
    drawsPoints = points;
    // Goes first because it adds the bits for blending, depth and stencil when the target changes,
    // and fills in the target those steps are given.
    BindTargets(state, changes, targets, state.UsesDepth());
    if (changes & ChangedBlending)
        pipeline.SetBlending(state, target);
    if (changes & ChangedDepth)
        pipeline.SetDepth(state, target);
    if (changes & ChangedStencil)
        pipeline.SetStencil(state, target);
    if (changes & ChangedRaster)
        pipeline.SetRaster(state);

    // Program 0 also comes here without a changed stage: after a failed link, a forgotten program
    // or a plain copy.
    if (!program || changes & (ChangedVertexStage | ChangedPixelStage))
        ChooseStages(state, changes);
    if (!program)
        return false;
    // Must follow the choice of stages, which sets usedSamplers, and so must the vertex inputs,
    // which are bound for the chosen vertex stage.
    BindTextures(state, changes);
    BindConstants(state, changes);
    inputs.Bind(state, *vertexStage, indices);
    if (recorder.IsOn())
        recorder.Record(state, targets, type, usedSamplers);
    // Bits for constants are not in this list. BindConstants takes out just those it has uploaded.
    changes &= ~(ChangedBlending | ChangedDepth | ChangedStencil | ChangedRaster | ChangedVertexStage |
                 ChangedPixelStage | ChangedTextures);
    return true;
}

// Software renderers draw much faster without a depth surface, so it joins when it is first used.
void Renderer::BindTargets(const DeviceState& state, std::uint32_t& changes, const Targets& targets,
                           bool usesDepth) {
    const Surface* depth = usesDepth ? targets.depth.Get() : nullptr;
    // A depth surface is added as soon as a draw needs it, but a draw without depth doesn't remove
    // it. That waits for the next change of targets, so alternating draws don't switch
    // framebuffers each time.
    if (depth && !target.hasDepth)
        changes |= ChangedTargets;
    if (!(changes & ChangedTargets))
        return;
    glBindFramebuffer(GL_FRAMEBUFFER, framebuffers.Find(*targets.colour, depth));
    waiting = 0; // what was drawn elsewhere begins now
    target.hasAlpha = targets.colour->Storage().Format().hasAlpha;
    target.hasDepth = depth != nullptr;
    target.hasStencil = depth && depth->Storage().Format().format == D3DFMT_D24S8;
    // OpenGL leaves out a point whose middle lies outside, however large it is. With some room round the
    // picture it still reaches in.
    margin = drawsPoints ? GLint(largestPoint / 2) + 1 : 0;
    // With a largest point of 64 the margin is 33, and a target of 640 x 480 gets a viewport of
    // 706 x 546 from (-33, -33). MakeSharedBlock is given the margin too, which is why
    // ChangedShared is set below.
    glViewport(-margin, -margin, GLsizei(state.targetSize.width) + 2 * margin,
               GLsizei(state.targetSize.height) + 2 * margin);
    changes &= ~ChangedTargets;
    changes |= ChangedBlending | ChangedDepth | ChangedStencil | ChangedShared | ChangedTransforms;
}

// Finds both stages and links them if the pair is new or no program is in use. The stage pointers
// lead into the map of Programs, whose entries stay where they are when it grows, so they hold
// until DeleteWaste has stages forgotten.
void Renderer::ChooseStages(const DeviceState& state, std::uint32_t changes) {
    const CompiledStage* lastVertex = vertexStage;
    const CompiledStage* lastPixel = pixelStage;
    if (changes & ChangedVertexStage) {
        const VertexVariant variant{state.IsOn(D3DRS_CLIPPLANEENABLE),
                                    state.render[D3DRS_SHADEMODE] == D3DSHADE_FLAT, bringsConstants};
        if (const VertexShader* shader = ShaderOf(state.vertexShader)) {
            vertexStage = &programs.Vertex(*shader, variant);
        } else {
            // The key is kept as a member because the fog, the specular colour and the constants
            // are chosen by it later, also in draws that don't come through here. It is out of
            // date while a vertex shader is set.
            vertexKey = MakeFixedVertexKey(state, *state.layout);
            vertexStage = &programs.Vertex(vertexKey, variant);
        }
    }
    ChoosePixelStage(state); // the fog depends on the vertex stage
    // Changed states often lead to the same stages again, and then the program in use can stay.
    if (vertexStage == lastVertex && pixelStage == lastPixel && program)
        return;
    // Drops a program that was kept for this pair, so that the next line links a new one.
    if (!keepsPrograms)
        ForgetProgram();
    program = programs.Program(*vertexStage, *pixelStage);
    glUseProgram(program);
}

// Gathers what the pixel stage depends on besides its own shader or key. Fields that don't matter
// stay zero, since each different variant asks for a stage of its own.
void Renderer::ChoosePixelStage(const DeviceState& state) {
    PixelVariant variant{};
    // A test that always passes is left at zero, so it shares its stage with draws that have no
    // alpha test.
    if (state.IsOn(D3DRS_ALPHATESTENABLE) && state.render[D3DRS_ALPHAFUNC] != D3DCMP_ALWAYS)
        variant.alphaTest = std::uint8_t(state.render[D3DRS_ALPHAFUNC]);
    variant.fog = ChooseFog(state);
    // Without fog, or with a factor that the vertex stage has worked out, the mode makes no
    // difference here and would only multiply the stages.
    if (variant.fog != FogSource::None && variant.fog != FogSource::VertexFactor)
        variant.fogMode = std::uint8_t(state.IsOn(D3DRS_FOGTABLEMODE) ? state.render[D3DRS_FOGTABLEMODE]
                                                                      : state.render[D3DRS_FOGVERTEXMODE]);
    variant.sprite = drawsPoints && state.IsOn(D3DRS_POINTSPRITEENABLE);
    variant.flat = state.render[D3DRS_SHADEMODE] == D3DSHADE_FLAT;
    variant.isBrought = bringsConstants;
    const PixelShader* shader = ShaderOf(state.pixelShader);
    FixedPixelKey key;
    if (shader) {
        usedSamplers = shader->Source().samplers;
    } else {
        key = MakeFixedPixelKey(state);
        // The specular colour is added only if the vertex stage may deliver one. The vertex shader
        // is asked for first because vertexKey describes the last fixed stage and may be stale.
        key.addsSpecular = key.addsSpecular && (state.vertexShader || vertexKey.MakesSpecular());
        usedSamplers = 0;
        for (unsigned i = 0; i < stageCount; ++i)
            usedSamplers |= std::uint32_t(key.stages[i].hasTexture) << i;
    }
    const TextureKind missing =
        shader && shader->Source().declaresSamplers ? TextureKind::Plane : TextureKind::None;
    // Ends after the highest sampler in use: for binary 101 it visits 0, 1 and 2 and skips 1
    // inside.
    for (unsigned i = 0; usedSamplers >> i; ++i)
        if (usedSamplers >> i & 1) {
            const TextureStorage* texture = StorageOf(state.textures[i].Get());
            variant.kinds[i] = texture ? texture->Kind() : missing;
        }
    pixelStage = shader ? &programs.Pixel(*shader, variant) : &programs.Pixel(key, variant);
}

// Table fog wins over vertex fog and is worked out for each pixel from a depth. Screen depth
// serves only the fixed pipeline with untransformed vertices and an affine projection; all else
// takes eye depth. Without a table, a factor written by the vertex stage goes before the vertex
// mode. vertexStage must therefore be chosen already.
FogSource Renderer::ChooseFog(const DeviceState& state) const {
    if (!state.IsOn(D3DRS_FOGENABLE))
        return FogSource::None;
    const bool fixed = !state.vertexShader;
    if (state.IsOn(D3DRS_FOGTABLEMODE))
        return fixed && !vertexKey.transformed && IsAffine(state.projection) ? FogSource::ScreenDepth
                                                                             : FogSource::EyeDepth;
    if (vertexStage->writesFogFactor)
        return FogSource::VertexFactor;
    return state.IsOn(D3DRS_FOGVERTEXMODE) ? FogSource::VertexDistance : FogSource::None;
}

void Renderer::BindConstants(const DeviceState& state, std::uint32_t& changes) {
    // Has to come before the tests below, since it may mark all constants as due again.
    if (constants.PrepareDraw())
        changes |= ChangedConstants;
    // Answers whether a bit is set and takes it out. As it stands behind && below, a block that
    // this draw doesn't use keeps its bit: lights changed while lighting is off are uploaded by
    // the first draw with lighting on.
    auto due = [&](std::uint32_t change) {
        const bool is = changes & change;
        changes &= ~change;
        return is;
    };
    if (due(ChangedShared))
        constants.Bind(2, MakeSharedBlock(state, largestPoint, float(margin)));
    if (const VertexShader* shader = ShaderOf(state.vertexShader)) {
        if (shader->Source().constants && due(ChangedVertexConstants))
            constants.Bind(0, state.vertexConstants.data(), shader->Source().constants * sizeof(Vector4));
    } else {
        if (due(ChangedTransforms))
            constants.Bind(3, MakeTransformBlock(state));
        if (vertexKey.lighting && due(ChangedLights))
            constants.Bind(4, MakeLightBlock(state));
        if (vertexKey.MovesCoordinates() && due(ChangedTextureMatrices))
            constants.Bind(5, state.textureMatrices);
    }
    if (const PixelShader* shader = ShaderOf(state.pixelShader)) {
        // The shader's own count is raised to broughtConstants when constants are brought, so the
        // block is at least that long even for a shader that uses fewer.
        const unsigned least = bringsConstants ? broughtConstants : 0, own = shader->Source().constants;
        if (own && due(ChangedPixelConstants))
            constants.Bind(1, state.pixelConstants.data(), std::max(own, least) * sizeof(Vector4));
    } else if (due(ChangedStageConstants)) {
        constants.Bind(6, MakeStageBlock(state));
    }
}

void Renderer::BindTextures(const DeviceState& state, std::uint32_t changes) {
    for (unsigned i = 0; usedSamplers >> i; ++i) {
        if (!(usedSamplers >> i & 1))
            continue;
        TextureStorage* texture = StorageOf(state.textures[i].Get());
        // Asked for at every draw, whatever the change bits say, because the name to read can
        // differ although the same texture is still set.
        const GLuint name = texture ? texture->NameToRead() : 0; // brings its changes along
        if (name != boundTextures[i]) {
            // A unit keeps one texture of each kind, and a shader may ask for another kind than is bound.
            if (!texture || texture->Kind() != boundKinds[i])
                glBindTextureUnit(i, 0);
            if (name)
                glBindTextureUnit(i, name);
            boundTextures[i] = name;
            boundKinds[i] = texture ? texture->Kind() : TextureKind::Plane;
        }
        // Sampler states are looked up only after a change, as the search compares the whole array
        // of states.
        if (!(changes & (ChangedTextures | ChangedPixelStage)))
            continue;
        // Without a texture the states don't count, but drivers would make other code for each.
        const GLuint sampler = texture ? samplers.Find(state.samplers[i]) : 0;
        if (sampler != boundSamplers[i]) {
            boundSamplers[i] = sampler;
            glBindSampler(i, sampler);
        }
    }
}

void Renderer::Clear(const DeviceState& state, std::uint32_t& changes, const Targets& targets, DWORD count,
                     const D3DRECT* rects, DWORD flags, D3DCOLOR colour, float depth, DWORD stencil) {
    // The depth surface is attached only if this clear asks for depth or stencil.
    BindTargets(state, changes, targets, flags & (D3DCLEAR_ZBUFFER | D3DCLEAR_STENCIL));
    // Clears obey the write masks, so a mask from the last draw could hold the colour or depth
    // back. The bits below bring the caller's masks back.
    pipeline.OpenMasks();
    changes |= ChangedBlending | ChangedDepth | ChangedStencil;

    // The colour is packed as alpha, red, green, blue from the top byte down: 0x80FF0000 gives red
    // 1, green and blue 0, and alpha 128 / 255, about 0.5. A target without alpha is cleared to 1
    // there.
    const float values[4] = {float(colour >> 16 & 255) / 255, float(colour >> 8 & 255) / 255,
                             float(colour & 255) / 255, target.hasAlpha ? float(colour >> 24) / 255 : 1.0f};
    auto clear = [&] {
        if (flags & D3DCLEAR_TARGET)
            glClearBufferfv(GL_COLOR, 0, values);
        const bool clearsDepth = flags & D3DCLEAR_ZBUFFER && target.hasDepth;
        const bool clearsStencil = flags & D3DCLEAR_STENCIL && target.hasStencil;
        const GLint reference = GLint(stencil & 255);
        // Depth and stencil are cleared together where both are wanted, in one call. What the
        // target doesn't have is left out silently.
        if (clearsDepth && clearsStencil)
            glClearBufferfi(GL_DEPTH_STENCIL, 0, depth, reference);
        else if (clearsDepth)
            glClearBufferfv(GL_DEPTH, 0, &depth);
        else if (clearsStencil)
            glClearBufferiv(GL_STENCIL, 0, &reference);
    };
    // No rectangles means the whole target.
    if (count == 0)
        return clear();
    glEnable(GL_SCISSOR_TEST);
    for (const D3DRECT& rect : std::span(rects, count)) {
        // OpenGL refuses a negative width or height, and would go on with the scissor of the
        // rectangle before.
        if (rect.x1 >= rect.x2 || rect.y1 >= rect.y2)
            continue;
        glScissor(rect.x1, rect.y1, rect.x2 - rect.x1, rect.y2 - rect.y1);
        clear();
    }
    glDisable(GL_SCISSOR_TEST);
}

void Renderer::Stretch(std::uint32_t& changes, const Surface& source, const RECT& from, const Surface& target,
                       const RECT& to, bool smooth) {
    const GLuint drawn = framebuffers.Find(target, nullptr);
    // Without a twin a blit between two framebuffers is enough. It touches neither bindings nor
    // states, so no change bits are needed.
    if (!source.Storage().HasTwin()) {
        glBlitNamedFramebuffer(framebuffers.Find(source, nullptr), drawn, from.left, from.top, from.right,
                               from.bottom, to.left, to.top, to.right, to.bottom, GL_COLOR_BUFFER_BIT,
                               smooth ? GL_LINEAR : GL_NEAREST);
        return;
    }
    BecomePlain(changes);
    glBindFramebuffer(GL_FRAMEBUFFER, drawn);
    glViewport(to.left, to.top, to.right - to.left, to.bottom - to.top);
    const float width = float(source.Size().width), height = float(source.Size().height);
    // The copy takes its part as fractions of the source: columns 64 to 128 of a picture 256 wide
    // become 0.25 to 0.5.
    copy.Draw(source.Storage().NameToRead(),
              {float(from.left) / width, float(from.top) / height, float(from.right) / width,
               float(from.bottom) / height},
              smooth);
}

void Renderer::DrawLit(std::uint32_t& changes, TextureStorage& picture, TextureStorage& light,
                       TextureStorage& target) {
    const TextureStorage::Size size = target.LevelSize(0);
    // One column of the target's name in fours stands for four pixels, so a width of 512 gives a
    // viewport of 128 columns.
    const GLsizei fours = GLsizei(size.width / 4);
    BecomePlain(changes);
    glBindFramebuffer(GL_FRAMEBUFFER, framebuffers.Find(target.NameInFours()));
    glViewport(0, 0, fours, GLsizei(size.height));
    litCopy.Draw(copy, picture.NameInFoursToRead(), fours, light.NameToRead());
}

// For a draw that is not the caller's: no state counts, and the caller's next draw brings all of them back.
void Renderer::BecomePlain(std::uint32_t& changes) {
    DeviceState plain;
    plain.render[D3DRS_CULLMODE] = D3DCULL_NONE;
    plain.render[D3DRS_ZENABLE] = 0;
    const Pipeline::Target everything{true, true, true};
    pipeline.SetBlending(plain, everything);
    pipeline.SetDepth(plain, everything);
    pipeline.SetStencil(plain, everything);
    pipeline.SetRaster(plain);
    // Every bit is set because the states of the caller are gone from the context, and program 0
    // makes the next draw choose and use its program again.
    changes = ChangedEverything;
    program = 0;
    inputs.ForgetBinding();
    // A value that differs from the names in use, 0 included, so that BindTextures binds each unit
    // it needs again.
    boundTextures.fill(~0u);
    boundSamplers.fill(~0u);
}

void Renderer::Show(std::uint32_t& changes, const Surface& picture, const Surface* target, UINT frameWidth,
                    UINT frameHeight) {
    const TextureStorage::Size size = picture.Size();
    const RECT place = FitPicture(size.width, size.height, frameWidth, frameHeight);
    const LONG width = place.right - place.left, height = place.bottom - place.top;
    const bool isScaled = width != LONG(size.width) || height != LONG(size.height);
    // In a frame 1000 high, a place from row 200 to 900 has its lowest row at 100 counted from
    // below, and its top edge at 100 + 700 = 800.
    const LONG lowest = LONG(frameHeight) - place.bottom; // a window's rows count from below
    const GLuint framebuffer = target ? framebuffers.Find(*target, nullptr) : 0;
    changes |= ChangedTargets; // the next frame may need no depth
    // The picture doesn't fill the frame, so the bars round it are cleared. The masks must be open
    // for that.
    if (width < LONG(frameWidth) || height < LONG(frameHeight)) {
        glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
        pipeline.OpenMasks();
        changes |= ChangedBlending | ChangedDepth | ChangedStencil;
        glClear(GL_COLOR_BUFFER_BIT); // the clear colour is never set: black
    }
    const bool hasTwin = picture.Storage().HasTwin();
    // A blit can't apply a ramp, so it serves only a straight one, for a picture without twin that
    // goes to the window. Its upright edges are given in reverse, from lowest + height to lowest,
    // which turns the picture the right way up.
    if (ramp.IsStraight() && !hasTwin && !target) {
        glBlitNamedFramebuffer(framebuffers.Find(picture, nullptr), 0, 0, 0, GLint(size.width),
                               GLint(size.height), place.left, lowest + height, place.right, lowest,
                               GL_COLOR_BUFFER_BIT, isScaled ? GL_LINEAR : GL_NEAREST);
        return;
    }
    BecomePlain(changes);
    glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
    glViewport(place.left, target ? place.top : lowest, width, height);
    const GLuint texture = picture.Storage().NameToRead();
    // A surface keeps the row order of the picture, while the window needs top and bottom swapped.
    const PictureCopy::Part part = target ? PictureCopy::Part{0, 0, 1, 1} : PictureCopy::Part{0, 1, 1, 0};
    if (ramp.IsStraight())
        copy.Draw(texture, part, isScaled);
    else
        ramp.Draw(copy, texture, part, isScaled);
}

void Renderer::KeepPrograms(bool keep) {
    keepsPrograms = keep;
    // Makes the next draw go through ChooseStages, where the new setting takes effect.
    program = 0;
}

// Both stages must be chosen, as the pointers are followed unchecked.
void Renderer::ForgetProgram() {
    programs.ForgetProgram(*vertexStage, *pixelStage);
    program = 0;
}

// Must run where the context is, since other threads only put names on the waste list.
void Renderer::DeleteWaste(std::uint32_t& changes) {
    if (!objects->HasWaste())
        return;
    const GlObjects::Waste waste = objects->Take();
    for (GLuint texture : waste.textures) {
        // OpenGL may give a deleted name to a new texture. Framebuffers made with the old one must
        // be gone by then, and the units that had it are marked, or BindTextures would take the
        // new texture for one already bound.
        framebuffers.ForgetTexture(texture);
        glDeleteTextures(1, &texture);
        std::replace(boundTextures.begin(), boundTextures.end(), texture, ~0u);
    }
    objects->Twins().Free(waste.memory);
    if (!waste.buffers.empty()) {
        glDeleteBuffers(GLsizei(waste.buffers.size()), waste.buffers.data());
        inputs.ForgetBuffers();
    }
    // One shader can have several compiled stages, one for each variant. The vertex inputs are
    // told of each that is gone.
    for (std::uint32_t shader : waste.stages)
        for (std::uint32_t stage : programs.Forget(shader))
            inputs.ForgetStage(stage);
    if (!waste.stages.empty()) {
        // The pointers may lead to stages just removed. The bits set below make the next draw
        // choose both again before anything follows them.
        vertexStage = pixelStage = nullptr;
        program = 0;
    }
    changes |= ChangedTargets | ChangedVertexStage | ChangedPixelStage;
}

} // namespace graphics
