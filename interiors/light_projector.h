#pragma once

#include "effects/bone_shader.h"
#include "engine/core/matrix.h"
#include "engine/render/mesh.h"
#include "engine/render/render_targets.h"

#include <array>
#include <map>
#include <span>

// Throws the shadows of people onto the room around them. Each is drawn as his lamp sees him, into a picture
// that keeps how far away he is; then the room is darkened where it lies behind.
class LightProjector {
public:
    LightProjector();
    LightProjector(const LightProjector&) = delete;
    LightProjector& operator=(const LightProjector&) = delete;

    struct Caster {
        N5tNode& node;
        N5mMatrix place; // in the room
        N5mVector light; // the way it shines
        N5mVector centre;
        float radius; // of the ball around him, in the room
    };
    // Before anything of the room is drawn: who changes what is drawn into in the middle of a picture loses
    // time. People move slowly, so those who stay where they are take turns. Both leave the device as it was.
    void DrawCasters(std::span<const Caster> casters);
    // `drawRoom` draws everything that their shadows fall on, with the callback that it gets.
    void Darken(const std::function<void(const DrawCallback&)>& drawRoom);

private:
    struct ReleaseTargets {
        void operator()(RenderTargetSet* targets) const { ReleaseRenderTargets(targets); }
    };
    // What a shadow may reach of a mesh: kept until one of them moves.
    struct Part {
        N5mMatrix frame; // from the mesh into the shadow
        IndexBufferHolder indices;
        UINT triangles = 0;
    };
    struct Shadow {
        std::unique_ptr<RenderTargetSet, ReleaseTargets> picture;
        const N5tNode* caster = nullptr; // may be gone
        N5mMatrix frame;                 // from the room into the picture
        double drawn = 0;                // seconds
        std::map<const N5tNode*, Part> parts;

        const Part& FindPart(const N5tIndexedObject& mesh, const N5mMatrix& place);
    };

    void DrawCaster(const Caster& caster, const Shadow& shadow) const;
    void Use(const Shadow& shadow, const N5mMatrix& place, const D3DMATRIX& camera) const;

    std::vector<Shadow> shadows; // of those who cast them now
    std::size_t next = 0;        // whose turn it is
    std::array<graphics::Held<IDirect3DVertexShader9>, MostBones + 1> casterShaders; // by the number of bones
    const graphics::Held<IDirect3DPixelShader9> casterPixels, roomPixels;
    const graphics::Held<IDirect3DVertexShader9> roomShader;
};
