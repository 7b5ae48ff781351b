#include "effects/room_picking.h"

#include "effects/kept_states.h"
#include "engine/render/device.h"
#include "engine/render/material.h"
#include "engine/render/render_target_scope.h"

namespace {

constexpr UINT PickedSize = 2;           // pixels of the picture, each way
constexpr float SeenPart = 0.01f;        // of the screen, that they show
constexpr DWORD NumberMask = 0x00FFFFFF; // the alpha is always there

// Shapes as the material makes them, in one colour.
int PaintPickable(N5tNode& node, int code, int pass) {
    N5tMaterial* const material = node.GetMaterial();
    if (!material)
        return 0;
    if (code == 0)
        return static_cast<int>(material->Begin());
    if (code == 1) {
        material->EndEffect();
        return 0;
    }
    material->ApplyPass(static_cast<unsigned>(pass), &node);
    IDirect3DDevice9& device = *DevGetDevice();
    device.SetPixelShader(nullptr);
    device.SetTextureStageState(0, D3DTSS_COLOROP, D3DTOP_SELECTARG1);
    device.SetTextureStageState(0, D3DTSS_COLORARG1, D3DTA_TFACTOR);
    device.SetTextureStageState(0, D3DTSS_ALPHAOP, D3DTOP_SELECTARG1);
    device.SetTextureStageState(0, D3DTSS_ALPHAARG1, D3DTA_TFACTOR);
    device.SetTextureStageState(1, D3DTSS_COLOROP, D3DTOP_DISABLE);
    device.SetTextureStageState(1, D3DTSS_ALPHAOP, D3DTOP_DISABLE);
    device.SetRenderState(D3DRS_ALPHABLENDENABLE, 0);
    device.SetRenderState(D3DRS_FOGENABLE, 0);
    return 1;
}

// The part of the picture round the cursor, as large as the whole one.
N5mMatrix Enlarge(N5mMatrix projection, const N5wPoint& cursor) {
    const float x = (cursor.x - 50) * SeenPart, y = cursor.y * SeenPart - 0.5f;
    for (unsigned row = 0; row < 4; ++row) {
        projection.Row(row).x /= SeenPart;
        projection.Row(row).y /= SeenPart;
    }
    projection.z.x -= 2 * (x + SeenPart / 2) / SeenPart;
    projection.z.y += 2 * (y + SeenPart / 2) / SeenPart;
    return projection;
}

} // namespace

RoomTextures::RoomTextures()
    : TextureOptionsScope(TextureQualityFull | TextureFullChain |
                          (DevGetVideoMemory() < 200u << 20 ? std::uint32_t(TextureKeepDXT) : 0)) {}

void SetPickNumber(DWORD number) {
    DevGetDevice()->SetRenderState(D3DRS_TEXTUREFACTOR, number | ~NumberMask);
}

void DrawPickable(N5tNode& node) {
    static const DrawCallback paint = PaintPickable;
    DevSetRenderState(StateCull, D3DCULL_NONE);
    node.Draw(DrawWithCallback | DrawUnculled, &paint);
}

RoomPicking::RoomPicking()
    : targets(AcquireRenderTargets(PickedSize, PickedSize, TextureA8R8G8B8, 0, 1)) {
    IDirect3DTexture9* made = nullptr;
    DevGetDevice()->CreateTexture(PickedSize, PickedSize, 1, 0, D3DFMT_A8R8G8B8, D3DPOOL_SYSTEMMEM, &made,
                                  nullptr);
    copy = graphics::Held<IDirect3DTexture9>::Adopt(made);
}

RoomPicking::~RoomPicking() { ReleaseRenderTargets(targets); }

DWORD RoomPicking::Pick(const N5mMatrix& projection, const N5wPoint& cursor,
                        const std::function<void()>& draw) {
    if (!targets || !copy)
        return 0;
    IDirect3DDevice9& device = *DevGetDevice();
    IDirect3DTexture9& target = *targets->Shared(0);
    {
        const KeptStates kept;
        const RenderTargetScope scope(target);
        DevClear(ClearTarget | ClearDepth, 0);
        DevSetTransform(TransformProjection, Enlarge(projection, cursor), 1);
        DevSetDepthTest(1);
        draw();
        DevSetTransform(TransformProjection, projection, 1);
    }
    const auto level = [](IDirect3DTexture9& texture) {
        IDirect3DSurface9* surface = nullptr;
        texture.GetSurfaceLevel(0, &surface);
        return graphics::Held<IDirect3DSurface9>::Adopt(surface);
    };
    const auto from = level(target), to = level(*copy.Get());
    device.GetRenderTargetData(from.Get(), to.Get());
    D3DLOCKED_RECT bits{};
    if (FAILED(to->LockRect(&bits, nullptr, D3DLOCK_READONLY)))
        return 0;
    DWORD found = 0;
    for (UINT row = 0; row < PickedSize; ++row) {
        const auto* pixels = reinterpret_cast<const DWORD*>(static_cast<const char*>(bits.pBits) +
                                                            row * static_cast<UINT>(bits.Pitch));
        for (UINT column = 0; column < PickedSize; ++column)
            if (const DWORD number = pixels[column] & NumberMask) {
                found = number;
                break;
            }
    }
    to->UnlockRect();
    return found;
}
