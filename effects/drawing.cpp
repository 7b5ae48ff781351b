/*
 * Gives effects what they share: random vectors, textures and meshes kept by name, matrices, haze
 * and drawing. Textures and meshes come from the model cache, with care for several threads asking
 * at once. The drawing functions change the device's state directly; DrawWithEffect puts a
 * HazeScope around its passes, so that the fog it switches on is off again afterwards.
 */
#include "effects/drawing.h"

#include "effects/effect_haze.h"
#include "engine/render/model_cache.h"
#include "engine/render/texture_format.h"

#include <algorithm>
#include <bit>
#include <mutex>
#include <utility>

N5mVector SignedRandomVector() {
    N5mVector vector;
    vector.z = SignedRandom();
    vector.y = SignedRandom();
    vector.x = SignedRandom();
    return vector;
}

// ---- Textures and meshes

namespace {

std::mutex textureLock; // nobody else uses the model cache's textures

IDirect3DTexture9* LoadTexture(const char* name, std::uint32_t code, std::uint32_t levels = 1) {
    if (!name || !*name)
        return nullptr;
    const std::lock_guard guard(textureLock);
    const DeviceScope scope("ShipEffects");
    TextureCache& textures = ModelCache::Instance().GetTextureCache();
    textures.owner = nullptr;
    return textures.GetAs(name, code, levels, "./");
}

} // namespace

IDirect3DTexture9* LoadEffectTexture(const char* name) { return LoadTexture(name, ImageNone); }
IDirect3DTexture9* LoadPuffTexture(const char* name) { return LoadTexture(name, ImageNone, 0); }
// Compressed, dark smoke would be green: that colour has one bit more.
IDirect3DTexture9* LoadFlameTexture(const char* name) { return LoadTexture(name, ImageARGB32); }

// The name alone identifies a mesh: another description with the same name gets the first one's
// vertices.
const MeshData& GetSharedMesh(const SharedMesh& mesh) {
    ModelCache& models = ModelCache::Instance();
    if (!models.Contains(mesh.name)) {
        const std::vector<float> vertices = mesh.makeVertices();
        const UINT bytes = UINT(vertices.size() * sizeof(float));
        MeshData data;
        data.material = std::make_unique<N5tMaterial>();
        data.vertices.reset(DevMakeVertexBuffer(vertices.data(), bytes, mesh.format));
        data.vertexFormat = mesh.format;
        data.stride = mesh.stride;
        data.vertexCount = bytes / mesh.stride;
        data.primitiveType = mesh.type;
        data.primitiveCount = mesh.primitiveCount;
        auto node = std::make_unique<N5tObject>(mesh.name, N5mVector(), mesh.radius, std::move(data));
        // The cache takes the node only if Register accepts it; otherwise the unique pointer
        // deletes this copy and GetModel below finds the other thread's.
        if (models.Register(mesh.name, node.get())) // else another thread was quicker
            node.release();
    }
    return static_cast<N5tObject*>(models.GetModel(mesh.name))->mesh;
}

float PackColour(D3DCOLOR colour) { return std::bit_cast<float>(colour); }

std::vector<float> NumberedVertices(unsigned count) {
    std::vector<float> vertices;
    for (unsigned i = 0; i < count; ++i)
        vertices.insert(vertices.end(), {float(i), 0});
    return vertices;
}

// Each square is two triangles, in order of number, so drawing the first 2 * n primitives shows n
// squares.
const MeshData& GetNumberedSquares() {
    return GetSharedMesh(
        {"NumberedSquares", VertexPosition, 12, D3DPT_TRIANGLELIST, 2 * MostSquares, 1, [] {
             std::vector<float> vertices;
             for (unsigned square = 0; square < MostSquares; ++square)
                 for (const auto& [x, y] : {std::pair{0, 0}, {0, 1}, {1, 1}, {0, 0}, {1, 1}, {1, 0}})
                     vertices.insert(vertices.end(), {float(x), float(y), float(square)});
             return vertices;
         }});
}

// ---- Drawing

N5mMatrix FrameOn(const N5mVector& normal) {
    // A cross product with a nearly parallel axis would be close to zero, so a normal near Z takes
    // Y as its helper.
    const N5mVector z = Normalized(normal),
                    x = Normalized(Cross(std::abs(z.z) > 0.99f ? N5mVector{0, 1, 0} : N5mVector{0, 0, 1}, z));
    return {x, Cross(z, x), z, {}};
}

N5mMatrix FacingCamera(const N5mMatrix& view) {
    N5mMatrix world, back;
    DevGetTransform(TransformWorld, world);
    // The inverse undoes the turn and scale of world and view together. Its translation is
    // dropped, so the picture stays at the world matrix's origin.
    N5mMatrix::Inverse(back, world * view);
    back.t = {};
    return back;
}

void ApplyHaze(const EffectHaze& haze, float unit) {
    const auto channel = [](float value) { return static_cast<DWORD>(std::clamp(value, 0.0f, 1.0f) * 255); };
    const DWORD colour =
        DevMakeColor(channel(haze.colour.x), channel(haze.colour.y), channel(haze.colour.z), 255);
    DevSetFogEnabled(1);
    IDirect3DDevice9& device = *DevGetDevice();
    device.SetRenderState(D3DRS_FOGCOLOR, DevToD3DColor(colour));
    device.SetRenderState(D3DRS_FOGTABLEMODE, D3DFOG_EXP);
    // The device wants the float's bits in a DWORD. The unit is how many metres one unit of the
    // drawing has: with kilometres, a density of 0.01 becomes 10.
    device.SetRenderState(D3DRS_FOGDENSITY, std::bit_cast<DWORD>(haze.density * unit));
}

HazeScope::HazeScope()
    : on(effectHaze.density > 0) {
    if (on)
        ApplyHaze(effectHaze);
}
HazeScope::~HazeScope() {
    // The choice made in the constructor holds, even if effectHaze has changed since.
    if (on)
        DevSetFogEnabled(0);
}

void SetHaze(N5xEffect& effect) { effect.SetVector3("Haze", effectHaze.colour, effectHaze.density); }

void TurnTexture(double angle) {
    const auto c = static_cast<float>(std::cos(angle)), s = static_cast<float>(std::sin(angle));
    // Two-dimensional texture coordinates count as (u, v, 1), so shifts stand in the third row.
    // The middle (0.5, 0.5) goes to (0, 0), is turned there and comes back.
    const N5mMatrix toMiddle{{1, 0, 0}, {0, 1, 0}, {-0.5f, -0.5f, 1}, {}},
        turn{{c, s, 0}, {-s, c, 0}, {0.5f, 0.5f, 1}, {}};
    DevEnableTextureTransform(true, 0);
    DevSetTransform(TransformTexture0, toMiddle * turn);
}

void DrawWithEffect(N5xEffect* effect, const MeshData& mesh, UINT primitiveCount) {
    if (!effect || primitiveCount == 0)
        return;
    const HazeScope haze; // effects of light turn the fog off
    DevSetVertexStream(mesh.vertices.get(), mesh.stride, mesh.vertexFormat); // passes set their shaders after
    effect->ForEachPass([&] { DevDrawPrimitive(mesh.primitiveType, 0, primitiveCount); });
}

PictureSize GetPictureSize() {
    IDirect3DSurface9* target = nullptr;
    DevGetDevice()->GetRenderTarget(0, &target);
    D3DSURFACE_DESC desc{};
    target->GetDesc(&desc);
    // GetRenderTarget adds a reference, which must be given back.
    target->Release();
    return {desc.Width, desc.Height};
}
