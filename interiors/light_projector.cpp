/*
 * Throws the shadows of people into a room in two steps. DrawCasters draws each person as the lamp
 * sees him into a picture of his own, which holds the smallest depth along the light; Darken then
 * draws the room over itself and takes light away where it lies behind that depth. The first step
 * has to come before the second, with the same list of shadows between them. The frame kept with
 * each picture ties both together, so it may change only when the picture is drawn anew.
 */
#include "interiors/light_projector.h"

#include "effects/kept_states.h"
#include "effects/screen_pass.h"
#include "engine/core/cross.h"
#include "engine/render/device.h"
#include "engine/render/render_target_scope.h"
#include "engine/render/scene_lights.h"
#include "engine/render/static_buffers.h"
#include "objects/shadow_picture.h"
#include "platform/clock.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace {

constexpr UINT Size = 512; // pixels of the picture, each way

// A parallel view: c0 and c1 give the place in the picture, and the fixed 0 and 1 from c3 leave
// out perspective. The depth along the light, from c2, travels as a colour, as the picture is made
// of depths.
std::string CasterShader(int bones) {
    return "vs_2_0\ndef c3, 0, 0, 0, 1\ndcl_position v0\n" + MoveByBones(bones) +
           "dp4 oPos.x, r5, c0\n"
           "dp4 oPos.y, r5, c1\n"
           "mov oPos.zw, c3\n"
           "dp4 oD0, r5, c2\n";
}

// Where the picture is read, and how far away this is from the lamp.
constexpr char RoomShader[] = "vs_1_1\n"
                              "dcl_position v0\n"
                              "m4x4 oPos, v0, c0\n"
                              "m4x3 oT0.xyz, v0, c4\n";

constexpr char CasterPixels[] = "ps_1_1\n"
                                "def c0, 0, 0, 0, 1\n"
                                "mov r0, v0.a\n";

// How much light is missing, as alpha.
constexpr char RoomPixels[] = "ps_2_0\n"
                              "def c0, 128, 0.4, 0, 0\n"
                              "dcl t0.xyz\n"
                              "dcl_2d s0\n"
                              "texld r0, t0, s0\n"
                              "mov_sat r1, t0.z\n"
                              "add r0, r1, -r0.a\n"
                              "mul_sat r0, r0, c0.x\n"
                              "mul r0, r0, c0.y\n"
                              "mov oC0, r0\n";

// From the room into the ball as the lamp sees it: -1 to 1 across, 0 to 1 along the light.
N5mMatrix LookFromLamp(const LightProjector::Caster& caster) {
    N5mVector z, x, y;
    N5mVector::Normalize(z, caster.light);
    // The helper axis must not be nearly parallel to the light, or the cross product would shrink
    // to almost nothing. Above 0.9 along z, y is taken instead.
    N5mVector::Normalize(x, Cross(std::abs(z.z) > 0.9f ? N5mVector{0, 1, 0} : N5mVector{0, 0, 1}, z));
    y = Cross(z, x);
    // With radius 2 these are 0.5 and 0.25: the centre has depth 0.5, a point 2 further along the
    // light has 1, and one 2 nearer to the lamp has 0.
    const float across = 1 / caster.radius, along = 0.5f / caster.radius;
    N5mMatrix frame{{x.x * across, y.x * across, z.x * along},
                    {x.y * across, y.y * across, z.y * along},
                    {x.z * across, y.z * across, z.z * along},
                    {}};
    const N5mVector& centre = caster.centre;
    frame.t = {-centre.DotWith(x) * across, -centre.DotWith(y) * across, 0.5f - centre.DotWith(z) * along};
    return frame;
}

// From there into texture coordinates. What lies hardly behind is not in the shadow: he would darken himself.
N5mMatrix ReadPicture(const N5mMatrix& frame) {
    constexpr float margin = 0.05f;
    // Across, -1 to 1 becomes 0 to 1; upwards it is turned round, as textures count from the top.
    // The margin is a part of the ball's diameter: 0.05 is 0.2 units at radius 2.
    const N5mMatrix toTexture{{0.5f, 0, 0}, {0, -0.5f, 0}, {0, 0, 1}, {0.5f, 0.5f, -margin}};
    return frame * toTexture;
}

// The triangles of a mesh that don't lie wholly beside the shadow or before it.
std::vector<std::uint16_t> FindTriangles(const MeshData& mesh, const N5mMatrix& frame) {
    void *vertices = nullptr, *indices = nullptr;
    if (FAILED(mesh.vertices->Lock(0, 0, &vertices, D3DLOCK_READONLY)) ||
        FAILED(mesh.indices->Lock(0, 0, &indices, D3DLOCK_READONLY)))
        return {};
    std::vector<unsigned> outside(mesh.vertexCount); // a bit for each side
    for (std::size_t i = 0; i < outside.size(); ++i) {
        N5mVector place;
        // The position has to be the first thing in each vertex; the stride steps over the rest.
        std::memcpy(&place, static_cast<const std::uint8_t*>(vertices) + i * mesh.stride, sizeof place);
        place.TransformPointSelf(frame);
        // There is no bit for a depth above 1: a wall behind the ball still gets the shadow, and
        // the pixel shader cuts its depth to 1.
        outside[i] = (place.x < -1) | (place.x > 1) << 1 | (place.y < -1) << 2 | (place.y > 1) << 3 |
                     (place.z < 0) << 4;
    }
    std::vector<std::uint16_t> found;
    const std::span corners(static_cast<const std::uint16_t*>(indices), std::size_t(mesh.primitiveCount) * 3);
    // Dropped only if all three corners lie beyond the same side. With bits 1, 2 and 4 the result
    // is 0 and the triangle stays, since it may cross the middle.
    for (std::size_t i = 0; i < corners.size(); i += 3)
        if (!(outside[corners[i]] & outside[corners[i + 1]] & outside[corners[i + 2]]))
            found.insert(found.end(), &corners[i], &corners[i] + 3);
    mesh.indices->Unlock();
    mesh.vertices->Unlock();
    return found;
}

// Null when the node is drawn as a whole.
const N5tIndexedObject* FindMeshOfParts(const N5tNode& node) {
    const auto* const mesh =
        node.kind == NodeKind("OBJI") ? dynamic_cast<const N5tIndexedObject*>(&node) : nullptr;
    // Only plain triangle lists can be split, because FindTriangles reads three 16-bit indices for
    // each triangle.
    const bool isList = mesh && mesh->mesh.vertices && mesh->mesh.indices && !mesh->mesh.declaration &&
                        mesh->mesh.primitiveType == D3DPT_TRIANGLELIST;
    return isList ? mesh : nullptr;
}

// From the world to the screen.
D3DMATRIX GetCamera() {
    N5mMatrix view, projection;
    int perspective = 0;
    DevGetTransform(TransformView, view);
    DevGetTransform(TransformProjection, projection, &perspective);
    D3DMATRIX camera = DevExpandMatrix(view);
    const D3DMATRIX last = DevExpandMatrix(projection, perspective);
    D3DXMatrixMultiply(&camera, &camera, &last);
    return camera;
}

void SetColumns(unsigned first, const D3DMATRIX& matrix, unsigned count) {
    D3DMATRIX columns;
    // The shaders multiply with one constant for each column, so the matrix is turned first. A
    // count of 3 leaves out the last column, which a matrix without perspective doesn't need.
    D3DXMatrixTranspose(&columns, &matrix);
    DevSetVertexShaderConstants(first, &columns.m[0][0], count);
}

N5mMatrix GetWorld() {
    N5mMatrix world;
    DevGetTransform(TransformWorld, world);
    return world;
}

// How both steps draw: all sides of everything, without fog, over what is there.
void BeginMixing(DWORD operation, DWORD drawn, DWORD there) {
    // Nothing is set back here: the caller holds a KeptStates around it.
    IDirect3DDevice9& device = *DevGetDevice();
    device.SetRenderState(D3DRS_FOGENABLE, 0);
    device.SetRenderState(D3DRS_ALPHATESTENABLE, 0);
    device.SetRenderState(D3DRS_ALPHABLENDENABLE, 1);
    device.SetRenderState(D3DRS_BLENDOP, operation);
    device.SetRenderState(D3DRS_SRCBLEND, drawn);
    device.SetRenderState(D3DRS_DESTBLEND, there);
    DevSetRenderState(StateCull, D3DCULL_NONE);
}

} // namespace

LightProjector::LightProjector()
    : casterPixels(MakePixelShader(CasterPixels))
    , roomPixels(MakePixelShader(RoomPixels))
    , roomShader(MakeVertexShader(RoomShader)) {
    // The index is the number of bones, as CountBones gives it when a node is drawn.
    for (int bones = 0; bones <= MostBones; ++bones)
        casterShaders[static_cast<std::size_t>(bones)] = MakeVertexShader(CasterShader(bones));
}

// ---- The people

void LightProjector::DrawCasters(std::span<const Caster> casters) {
    constexpr double longest = 1 / 25.0; // seconds that a picture of somebody is good for
    // A shadow belongs to a place in the list; places beyond the new end lose their pictures.
    shadows.resize(casters.size());
    // One picture is drawn at every call, in turn, which spreads the work: with three people and
    // next at 0, the calls take 1, 2, 0.
    next = casters.empty() ? 0 : (next + 1) % casters.size();
    const double now = ClockSeconds();
    std::vector<std::size_t> due;
    for (std::size_t i = 0; i < casters.size(); ++i) {
        Shadow& shadow = shadows[i];
        const N5mMatrix frame = LookFromLamp(casters[i]);
        if (!shadow.picture)
            shadow.picture.reset(AcquireRenderTargets(Size, Size, TextureA8R8G8B8, 1, 0));
        // An old picture serves while person and frame are the same and it is younger than 40 ms.
        // The age counts because somebody can move his limbs without moving the ball.
        if (!shadow.picture || (i != next && shadow.caster == &casters[i].node && shadow.frame == frame &&
                                now - shadow.drawn < longest))
            continue;
        shadow.caster = &casters[i].node;
        shadow.frame = frame;
        shadow.drawn = now;
        due.push_back(i);
    }
    if (due.empty())
        return;
    const KeptStates kept;
    // The minimum keeps the part nearest to the lamp in whatever order the triangles come, so no
    // depth test is needed. The picture starts white, depth 1, which darkens nothing.
    BeginMixing(D3DBLENDOP_MIN, D3DBLEND_ONE, D3DBLEND_ONE);
    DevSetDepthTest(0);
    for (const std::size_t i : due)
        DrawCaster(casters[i], shadows[i]);
}

void LightProjector::DrawCaster(const Caster& caster, const Shadow& shadow) const {
    const RenderTargetScope scope(*shadow.picture->Own(0));
    DevClear(ClearTarget, 0xFFFFFFFF);
    const DrawCallback draw = [&](N5tNode& node, int code, int) {
        // Code 0 asks for the number of passes, here one; 2 is the pass itself, and the rest needs
        // no answer.
        if (code != 2)
            return int(code == 0);
        SetColumns(0, DevExpandMatrix(GetWorld() * shadow.frame), 3);
        DevGetDevice()->SetVertexShader(casterShaders[static_cast<std::size_t>(CountBones(node))].Get());
        DevGetDevice()->SetPixelShader(casterPixels.Get());
        return 0;
    };
    const PixelScope pixels(ShadowPixelWidth(caster.radius, Size));
    DevPushWorldMatrix(caster.place, 0);
    caster.node.Draw(DrawWithCallback | DrawUnculled, &draw);
    DevPopWorldMatrix();
}

// ---- The room

const LightProjector::Part& LightProjector::Shadow::FindPart(const N5tIndexedObject& mesh,
                                                             const N5mMatrix& place) {
    // Compared as one matrix, so a change of the mesh's place, the person's ball or the light
    // finds the triangles anew.
    const N5mMatrix fromMesh = place * frame;
    const auto [entry, isNew] = parts.try_emplace(&mesh);
    Part& part = entry->second;
    if (isNew || part.frame != fromMesh) {
        const std::vector<std::uint16_t> indices = FindTriangles(mesh.mesh, fromMesh);
        part.frame = fromMesh;
        // An empty result is kept too, without a buffer; whoever draws has to look at the count
        // first.
        part.triangles = static_cast<UINT>(indices.size() / 3);
        part.indices = indices.empty() ? IndexBufferHolder() : MakeIndexBuffer(indices);
    }
    return part;
}

// For what stands there.
void LightProjector::Use(const Shadow& shadow, const N5mMatrix& place, const D3DMATRIX& camera) const {
    D3DMATRIX toScreen = DevExpandMatrix(place);
    D3DXMatrixMultiply(&toScreen, &toScreen, &camera);
    // Constants 0 to 3 are for the screen and 4 to 6 for the picture, as the shader of the room
    // expects them.
    SetColumns(0, toScreen, 4);
    SetColumns(4, DevExpandMatrix(place * ReadPicture(shadow.frame)), 3);
    DevSetTexture(shadow.picture->Own(0), 0);
    DevGetDevice()->SetVertexShader(roomShader.Get());
    DevGetDevice()->SetPixelShader(roomPixels.Get());
}

void LightProjector::Darken(const std::function<void(const DrawCallback&)>& drawRoom) {
    // This can move later shadows forward, away from their people's places; DrawCasters notices by
    // the node and draws them again.
    std::erase_if(shadows, [](const Shadow& shadow) { return !shadow.picture; });
    if (shadows.empty())
        return;
    const KeptStates kept;
    // The alpha is the share of light taken. A wall at depth 0.65 counts as 0.6; over a person at
    // 0.5 the difference times 128 is cut to 1, and times 0.4 leaves 60 percent of the light. At
    // 0.52 it falls below 0 and nothing changes.
    BeginMixing(D3DBLENDOP_ADD, D3DBLEND_ZERO, D3DBLEND_INVSRCALPHA);
    DevSetDepthTest(1);
    DevGetDevice()->SetRenderState(D3DRS_ZWRITEENABLE, 0);
    SetPictureFilter(D3DTEXF_LINEAR, 1);
    const D3DMATRIX camera = GetCamera();
    drawRoom([&](N5tNode& node, int code, int pass) {
        const N5tIndexedObject* const mesh = FindMeshOfParts(node);
        // A mesh that can be split asks for no passes and is drawn in the other call below, with
        // its few triangles; any other node gets one pass for each shadow.
        if (code == 0)
            return mesh ? 0 : static_cast<int>(shadows.size());
        const N5mMatrix place = GetWorld();
        if (code == 2)
            Use(shadows[static_cast<std::size_t>(pass)], place, camera);
        else if (mesh)
            for (Shadow& shadow : shadows)
                if (const Part& part = shadow.FindPart(*mesh, place); part.triangles > 0) {
                    Use(shadow, place, camera);
                    // Only the indices are replaced: the vertices have to be those that the node
                    // has bound, and the indices still count from their start.
                    DevSetIndexBuffer(part.indices.get());
                    DevDrawIndexed(D3DPT_TRIANGLELIST, 0, mesh->mesh.vertexCount, 0, part.triangles);
                }
        return 0;
    });
}
