/*
 * Creates, measures, locks and releases Direct3D 9 textures and buffers, and keeps a list of them
 * keyed by address. Successful creation ends in Track, and release goes through ForgetAndRelease,
 * which strikes the record out first. Records are taken only between BeginResourceTracking and
 * EndResourceTracking; the latter logs whatever is left and empties the list. One mutex covers the
 * list, the byte total and the totals per scope text.
 */
#include "engine/render/device_layer.h"
#include "platform/files.h"

#include <algorithm>
#include <cinttypes>
#include <cstring>
#include <map>
#include <mutex>
#include <unordered_map>

// Every texture and buffer that is alive, and the memory of the textures by what they were made for.

namespace {

enum class ResourceKind { Texture, VertexBuffer, IndexBuffer };

struct TrackedResource {
    ResourceKind kind;
    std::string name;
    DWORD size;
    std::uint64_t number; // in the order of making
    // Empty for buffers. For textures it is the key into scopeMemory, so it must stay as it was
    // when the bytes were added.
    std::string scopes;
};

constexpr char TotalsFile[] = "Textures.txt", LeaksFile[] = "FreeTextures.log";

// Not recursive: WriteTotal and WriteLeaks run with it already held and must not lock it again.
std::mutex resourceLock;
bool tracking = false;
std::unordered_map<const IUnknown*, TrackedResource> resources;
struct ScopeMemory {
    DWORD bytes = 0;
    int textures = 0; // some formats count as no bytes
};
std::map<std::string, ScopeMemory> scopeMemory;
std::uint64_t nextNumber = 0;
DWORD textureBytes = 0;

void WriteTotal() {
    AppendToFile(TotalsFile, "Full size of Textures = " + std::to_string(textureBytes) + "\n");
}

void Track(const IUnknown* object, TrackedResource resource) {
    const std::lock_guard guard(resourceLock);
    // Objects made while tracking is off get no record; Forget later finds nothing and leaves the
    // totals alone.
    if (!tracking)
        return;
    if (resource.kind == ResourceKind::Texture) {
        textureBytes += resource.size;
        ScopeMemory& scope = scopeMemory[resource.scopes];
        scope.bytes += resource.size;
        ++scope.textures;
        WriteTotal();
    }
    resource.number = nextNumber++;
    resources.insert_or_assign(object, std::move(resource));
}

// Before the release: afterwards another thread may get a new object at the same address.
void Forget(const IUnknown* object) {
    const std::lock_guard guard(resourceLock);
    const auto found = resources.find(object);
    if (found == resources.end())
        return;
    // A reference into the map, so the record is erased only after its size and scopes have been
    // used.
    const TrackedResource& resource = found->second;
    if (resource.kind == ResourceKind::Texture) {
        textureBytes -= resource.size;
        ScopeMemory& scope = scopeMemory[resource.scopes];
        scope.bytes -= resource.size;
        // The count decides, not the bytes: a scope holding just one A8 texture has 0 bytes yet
        // must stay listed.
        if (--scope.textures == 0)
            scopeMemory.erase(resource.scopes);
        WriteTotal();
    }
    resources.erase(found);
}

// A null pointer counts as success. The caller's pointer is nulled, so a second call through it
// does nothing.
template <typename Object>
HRESULT ForgetAndRelease(Object*& object) {
    if (object) {
        Forget(object);
        object->Release();
        object = nullptr;
    }
    return S_OK;
}

// Textures by name from the last to the first, of equal ones the newest first; then buffers, the oldest
// first.
bool IsReportedBefore(const TrackedResource& a, const TrackedResource& b) {
    const bool aIsTexture = a.kind == ResourceKind::Texture, bIsTexture = b.kind == ResourceKind::Texture;
    if (aIsTexture != bIsTexture)
        return aIsTexture;
    // Vertex and index buffers are not told apart here, so the two kinds mix by age.
    if (!aIsTexture)
        return a.number < b.number;
    return a.name != b.name ? a.name > b.name : a.number > b.number;
}

// The sorted list points into the map, so the map must not change until the file is written. The
// objects themselves are never called, only their addresses are printed.
void WriteLeaks() {
    std::vector<std::pair<const IUnknown*, const TrackedResource*>> left;
    for (const auto& [object, resource] : resources)
        left.emplace_back(object, &resource);
    std::sort(left.begin(), left.end(),
              [](const auto& a, const auto& b) { return IsReportedBefore(*a.second, *b.second); });
    // Indexed by the enum's value, so the order must match ResourceKind.
    constexpr const char* kinds[] = {"Texture", "VertexBuffer", "IndexBuffer"};
    File file(LeaksFile, "wt");
    for (const auto& [object, resource] : left)
        file.Print("%s:\t%8" PRIXPTR " %s Size = %u\n", kinds[static_cast<int>(resource->kind)],
                   reinterpret_cast<std::uintptr_t>(object), resource->name.c_str(), resource->size);
}

// Memory of one mip level. Compressed formats are counted in blocks of 4 x 4 pixels, and a side
// under 4 still takes one block: 8 x 2 in DXT1 has 2 * 1 blocks and gives 16 bytes.
DWORD LevelBytes(const D3DSURFACE_DESC& level) {
    const DWORD blocks = (level.Width > 3 ? level.Width / 4 : 1) * (level.Height > 3 ? level.Height / 4 : 1);
    const DWORD pixels = level.Width * level.Height;
    switch (level.Format) {
    case D3DFMT_DXT1:
        return blocks * 8;
    case D3DFMT_DXT2:
    case D3DFMT_DXT3:
    case D3DFMT_DXT4:
    case D3DFMT_DXT5:
        return blocks * 16;
    case D3DFMT_R8G8B8:
        return pixels * 3;
    case D3DFMT_A8R8G8B8:
    case D3DFMT_X8R8G8B8:
        return pixels * 4;
    case D3DFMT_R5G6B5:
    case D3DFMT_A4R4G4B4:
        return pixels * 2;
    case D3DFMT_L8:
        return pixels;
    default:
        return 0;
    }
}

// Code 0 gives the managed pool. Direct3D's own 0 is the default pool, so that pool can't be
// reached through this code; other codes pass unchanged.
D3DPOOL BufferPool(DWORD poolCode) { return poolCode == 0 ? D3DPOOL_MANAGED : D3DPOOL(poolCode); }

// Code 1 is the managed pool as well, but unlike code 0 it makes the buffer write-only, so its
// contents must not be read through a lock. Bit 0 of the flags adds the layer's software
// processing usage.
DWORD BufferUsage(DWORD poolCode, DWORD flags) {
    return (poolCode == 1 ? D3DUSAGE_WRITEONLY : 0u) | (flags & 1 ? layer.softwareProcessing : 0u);
}

// Searched in both directions. What is missing here falls back to A8R8G8B8 either way, so an
// X8R8G8B8 texture is reported as A8R8G8B8.
constexpr std::pair<DWORD, D3DFORMAT> Formats[] = {
    {TextureR8G8B8, D3DFMT_R8G8B8}, {TextureA8R8G8B8, D3DFMT_A8R8G8B8},
    {TextureR5G6B5, D3DFMT_R5G6B5}, {TextureA4R4G4B4, D3DFMT_A4R4G4B4},
    {TextureDXT1, D3DFMT_DXT1},     {TextureDXT2, D3DFMT_DXT2},
    {TextureDXT3, D3DFMT_DXT3},     {TextureDXT4, D3DFMT_DXT4},
    {TextureDXT5, D3DFMT_DXT5},     {TextureV8U8, D3DFMT_V8U8},
    {TextureA8, D3DFMT_A8},         {TextureL6V5U5, D3DFMT_L6V5U5},
    {TextureL8, D3DFMT_L8},
};

} // namespace

// ---- The life of the list

void BeginResourceTracking() {
    const std::lock_guard guard(resourceLock);
    tracking = true;
    File(TotalsFile, "wt").Write("===Start===\n");
}

void EndResourceTracking() {
    const std::lock_guard guard(resourceLock);
    if (!resources.empty())
        WriteLeaks();
    // Objects that outlive this point are unknown to Forget, so releasing them later no longer
    // changes the totals.
    resources.clear();
    scopeMemory.clear();
    textureBytes = 0;
    tracking = false;
    AppendToFile(TotalsFile, "===End===\n");
}

// ---- Textures

D3DFORMAT DevFormatToD3D(DWORD formatBit) {
    for (const auto& [bit, format] : Formats)
        if (bit == formatBit)
            return format;
    return D3DFMT_A8R8G8B8;
}

DWORD DevFormatFromD3D(D3DFORMAT format) {
    for (const auto& [bit, known] : Formats)
        if (known == format)
            return bit;
    return TextureA8R8G8B8;
}

// An unsupported format fails before the device is asked, and the texture stays null. Render
// targets must go to the default pool, as Direct3D 9 refuses them in the managed one;
// TextureDefaultPool asks for that pool without making a target.
HRESULT DevCreateTexture(UINT width, UINT height, UINT levels, DWORD formatBit, IDirect3DTexture9*& texture,
                         DWORD flags, const char* name) {
    texture = nullptr;
    if (!(formatBit & layer.supportedFormats))
        return E_FAIL;
    const HRESULT result = layer.device->CreateTexture(
        width, height, levels, flags & TextureRenderTarget ? DWORD(D3DUSAGE_RENDERTARGET) : 0,
        DevFormatToD3D(formatBit),
        flags & (TextureRenderTarget | TextureDefaultPool) ? D3DPOOL_DEFAULT : D3DPOOL_MANAGED, &texture,
        nullptr);
    if (SUCCEEDED(result))
        DevTrackTexture(texture, name);
    return result;
}

void DevTrackTexture(IDirect3DTexture9* texture, const char* name) {
    Track(texture,
          {ResourceKind::Texture, name ? name : "", DevGetTextureSize(texture), 0, DevGetScopeText()});
}

HRESULT DevReleaseTexture(IDirect3DTexture9*& texture) { return ForgetAndRelease(texture); }

// Sums over the mip levels; both output pointers may be null. A 4 x 4 DXT1 texture with 3 levels
// has 8 bytes in each, so 24, while rgbaBytes counts 16 + 4 + 1 pixels and gives 84.
DWORD DevGetTextureSize(IDirect3DTexture9* texture, int* compressed, DWORD* rgbaBytes) {
    DWORD bytes = 0, pixels = 0;
    D3DSURFACE_DESC level{};
    for (DWORD i = 0; i < texture->GetLevelCount(); ++i) {
        texture->GetLevelDesc(i, &level);
        bytes += LevelBytes(level);
        pixels += level.Width * level.Height;
    }
    // After the loop `level` describes the last mip level; its format holds for the whole texture.
    if (compressed)
        *compressed = DevFormatFromD3D(level.Format) &
                              (TextureDXT1 | TextureDXT2 | TextureDXT3 | TextureDXT4 | TextureDXT5)
                          ? 1
                          : 0;
    if (rgbaBytes)
        *rgbaBytes = pixels * 4;
    return bytes;
}

// On failure `out` keeps its old value.
HRESULT DevGetTextureLevelDesc(TextureLevelDesc& out, IDirect3DTexture9* texture, UINT level) {
    D3DSURFACE_DESC desc;
    const HRESULT result = texture->GetLevelDesc(level, &desc);
    if (SUCCEEDED(result))
        out = {DevFormatFromD3D(desc.Format), desc.Width, desc.Height};
    return result;
}

HRESULT DevLockTexture(IDirect3DTexture9* texture, UINT level, void*& bits, UINT& pitch) {
    D3DLOCKED_RECT locked{};
    const HRESULT result = texture->LockRect(level, &locked, nullptr, 0);
    bits = locked.pBits;
    pitch = UINT(locked.Pitch);
    return result;
}

HRESULT DevUnlockTexture(IDirect3DTexture9* texture, UINT level) { return texture->UnlockRect(level); }

// ---- Buffers

HRESULT DevCreateVertexBuffer(UINT length, DWORD format, IDirect3DVertexBuffer9*& buffer, DWORD poolCode,
                              DWORD flags) {
    buffer = nullptr;
    const HRESULT result =
        layer.device->CreateVertexBuffer(length, BufferUsage(poolCode, flags), DevVertexFormatToFVF(format),
                                         BufferPool(poolCode), &buffer, nullptr);
    if (SUCCEEDED(result))
        Track(buffer, {ResourceKind::VertexBuffer, "", length, 0, ""});
    return result;
}

// `vertices` must hold at least `length` bytes. The result is null on failure.
IDirect3DVertexBuffer9* DevMakeVertexBuffer(const void* vertices, UINT length, DWORD format) {
    IDirect3DVertexBuffer9* buffer = nullptr;
    void* data = nullptr;
    if (FAILED(DevCreateVertexBuffer(length, format, buffer)) || FAILED(DevLockBuffer(buffer, data))) {
        // Reached with a null buffer when creation failed and with a live one when only the lock
        // did; the release handles both.
        DevReleaseBuffer(buffer);
        return nullptr;
    }
    std::memcpy(data, vertices, length);
    DevUnlockBuffer(buffer);
    return buffer;
}

HRESULT DevCreateIndexBuffer(UINT length, IDirect3DIndexBuffer9*& buffer, DWORD poolCode, DWORD flags) {
    buffer = nullptr;
    // Indices are 16 bits wide, so `length`, which is in bytes, is twice the number of indices.
    const HRESULT result = layer.device->CreateIndexBuffer(
        length, BufferUsage(poolCode, flags), D3DFMT_INDEX16, BufferPool(poolCode), &buffer, nullptr);
    if (SUCCEEDED(result))
        Track(buffer, {ResourceKind::IndexBuffer, "", length, 0, ""});
    return result;
}

HRESULT DevReleaseBuffer(IDirect3DVertexBuffer9*& buffer) { return ForgetAndRelease(buffer); }
HRESULT DevReleaseBuffer(IDirect3DIndexBuffer9*& buffer) { return ForgetAndRelease(buffer); }

HRESULT DevLockBuffer(IDirect3DVertexBuffer9* buffer, void*& data, UINT offset, UINT size) {
    return !buffer ? E_FAIL : buffer->Lock(offset, size, &data, 0);
}
HRESULT DevLockBuffer(IDirect3DIndexBuffer9* buffer, void*& data, UINT offset, UINT size) {
    return !buffer ? E_FAIL : buffer->Lock(offset, size, &data, 0);
}
HRESULT DevUnlockBuffer(IDirect3DVertexBuffer9* buffer) { return buffer->Unlock(); }
HRESULT DevUnlockBuffer(IDirect3DIndexBuffer9* buffer) { return buffer->Unlock(); }

// Returns copies made under the lock, so the caller can read them while other threads go on
// creating textures. The scopes come sorted by their text.
std::vector<TextureContext> DevGetTextureContexts() {
    const std::lock_guard guard(resourceLock);
    std::vector<TextureContext> contexts;
    for (const auto& [text, memory] : scopeMemory)
        contexts.push_back({text, memory.bytes});
    return contexts;
}
