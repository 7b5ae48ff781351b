#pragma once

#include "effects/bone_shader.h"
#include "engine/core/matrix.h"
#include "engine/render/node.h"
#include "engine/render/render_targets.h"
#include "platform/graphics/held.h"

#include <array>
#include <span>

// Throws the shadows of people onto the room around them. Each is drawn as his lamp sees him, into one
// channel of a picture that keeps how far away he is; then the room is darkened where it lies behind.
class LightProjector {
public:
    LightProjector();
    ~LightProjector();
    LightProjector(const LightProjector&) = delete;
    LightProjector& operator=(const LightProjector&) = delete;

    struct Caster {
        N5tNode& node;
        N5mMatrix place; // in the room
        N5mVector light; // the way it shines
        N5mVector centre;
        float radius; // of the ball around him, in the room
    };
    // `drawRoom` draws everything that shadows fall on, with the callback that it gets; nothing of it is
    // farther from a caster than `reach`, in metres. Leaves the device as it was.
    void Render(std::span<const Caster> casters, float reach,
                const std::function<void(const DrawCallback&)>& drawRoom);

private:
    static constexpr std::size_t Channels = 4;

    void DrawCaster(const Caster& caster, const N5mMatrix& frame, DWORD channel) const;
    void Darken(std::span<const N5mMatrix> frames, float reach,
                const std::function<void(const DrawCallback&)>& drawRoom) const;

    RenderTargetSet* const targets;
    std::array<graphics::Held<IDirect3DVertexShader9>, MostBones + 1> casterShaders; // by the number of bones
    graphics::Held<IDirect3DPixelShader9> casterPixels;
    std::array<graphics::Held<IDirect3DVertexShader9>, Channels> roomShaders; // by the number of casters
    std::array<graphics::Held<IDirect3DPixelShader9>, Channels> roomPixels;
};
