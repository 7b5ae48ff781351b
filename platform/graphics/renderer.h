#pragma once

#include "platform/draws.h"
#include "platform/graphics/draw_list.h"
#include "platform/graphics/framebuffers.h"
#include "platform/graphics/gamma_ramp.h"
#include "platform/graphics/lit_copy.h"
#include "platform/graphics/picture_copy.h"
#include "platform/graphics/pipeline.h"
#include "platform/graphics/sampler_cache.h"
#include "platform/graphics/uniform_stream.h"
#include "platform/graphics/vertex_inputs.h"
#include "platform/graphics/window_painter.h"

#include <span>

namespace graphics {

struct Targets {
    Held<Surface> colour, depth;
};

// Draws what the device's state describes. Lives and works where the OpenGL context is.
class Renderer {
public:
    explicit Renderer(std::shared_ptr<GlObjects> objects);

    // changes: what was set since the last draw; what has been brought up to date is taken out.
    HRESULT Draw(DeviceState& state, std::uint32_t& changes, const Targets& targets, D3DPRIMITIVETYPE type,
                 UINT start, UINT primitives);
    HRESULT DrawIndexed(DeviceState& state, std::uint32_t& changes, const Targets& targets,
                        D3DPRIMITIVETYPE type, LONG baseVertex, std::span<const IndexPart> parts);
    void Clear(const DeviceState& state, std::uint32_t& changes, const Targets& targets, DWORD count,
               const D3DRECT* rects, DWORD flags, D3DCOLOR colour, float depth, DWORD stencil);
    void Stretch(std::uint32_t& changes, const Surface& source, const RECT& from, const Surface& target,
                 const RECT& to, bool smooth);

    bool IsRecording() const { return recorder.IsOn(); } // for cards that have to draw everything themselves

    // The picture and the target have names in fours. They may be the same.
    void DrawLit(std::uint32_t& changes, TextureStorage& picture, TextureStorage& light,
                 TextureStorage& target);

    // Software renderers begin only when they have to, see platform/draws.h. While one is busy with the last
    // picture, which this painter awaits, it is given no parts of the next: in one piece that is done sooner.
    void StartDraws();
    void SetPainter(const WindowPainter* now) { painter = now; }

    // Brings the picture to the window, or to a surface of its size, through the gamma ramp.
    void Show(std::uint32_t& changes, const Surface& picture, const Surface* target, UINT width, UINT height);
    bool IsRampStraight() const { return ramp.IsStraight(); }
    void SetRamp(const D3DGAMMARAMP& values) { ramp.Set(values); }

    // Else each draw has one of its own. Drivers find their code for a program's first draw again, whichever
    // kind that is; what they keep for a later one is found only after the same draws as then.
    void KeepPrograms(bool keep);
    // Deletes what other threads have released.
    void DeleteWaste(std::uint32_t& changes);

    float LargestPoint() const { return largestPoint; }
    std::string DriverName() const;

private:
    bool Prepare(DeviceState& state, std::uint32_t& changes, const Targets& targets, D3DPRIMITIVETYPE type,
                 GLuint indices);
    void BindTargets(const DeviceState& state, std::uint32_t& changes, const Targets& targets,
                     bool usesDepth);
    void ChooseStages(const DeviceState& state, std::uint32_t changes);
    void ForgetProgram();
    void ChoosePixelStage(const DeviceState& state);
    FogSource ChooseFog(const DeviceState& state) const;
    void BindConstants(const DeviceState& state, std::uint32_t& changes);
    void BindTextures(const DeviceState& state, std::uint32_t changes);
    void BecomePlain(std::uint32_t& changes);
    void StartMany(UINT primitives);
    template <typename Call>
    void KeepInPicture(const DeviceState& state, Call draw);

    std::shared_ptr<GlObjects> objects;
    Programs programs;
    UniformStream constants;
    SamplerCache samplers;
    Framebuffers framebuffers;
    Pipeline pipeline;
    VertexInputs inputs;
    PictureCopy copy;
    LitCopy litCopy;
    GammaRamp ramp;
    DrawRecorder recorder;
    const WindowPainter* painter = nullptr;
    float largestPoint = 1;
    bool bringsConstants = false; // see prelude.h

    Pipeline::Target target{};
    const CompiledStage* vertexStage = nullptr;
    const CompiledStage* pixelStage = nullptr;
    FixedVertexKey vertexKey{};
    GLuint program = 0;
    bool keepsPrograms = true;
    bool drawsPoints = false;
    GLint margin = 0; // of the viewport round the picture, in pixels
    UINT waiting = 0; // primitives that were given since draws were started
    std::uint32_t usedSamplers = 0;
    std::array<GLuint, samplerCount> boundTextures{}, boundSamplers{};
    std::array<TextureKind, samplerCount> boundKinds{};
};

} // namespace graphics
