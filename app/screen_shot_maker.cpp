/*
 * Draws a scene into a small square target and brings it to plain memory when asked. Capture only
 * draws and marks the copy as out of date; the first GetPicture after it does the copying, and
 * further calls return the same texture. The class keeps ownership of that texture, so callers
 * must not release it.
 */
#include "app/screen_shot_maker.h"

#include "engine/gui/font.h"
#include "engine/gui/text_place.h"
#include "engine/render/render_target_scope.h"

#include <utility>

namespace {

void ScaleGui(float x, float y) {
    N5fSetFontScale(x, y);
    N5wSetRenderScale(x, y);
}

} // namespace

ScreenShotMaker::ScreenShotMaker() {
    const DeviceScope scope("ScreenShotMaker");
    target = AcquireRenderTargets(Size, Size, TextureA8R8G8B8, 1, 0);
    DevGetDevice()->CreateTexture(Size, Size, 1, 0, D3DFMT_A8R8G8B8, D3DPOOL_SYSTEMMEM, &picture, nullptr);
}

ScreenShotMaker::~ScreenShotMaker() {
    if (picture)
        picture->Release();
    if (target)
        ReleaseRenderTargets(target);
}

void ScreenShotMaker::Capture(const std::function<void()>& draw) {
    if (!target || !picture)
        return;
    UINT width = 0, height = 0;
    DevGetBackBufferSize(width, height);
    // For a back buffer of 1920 by 1080 the factors are 15 and 8.4375; they must go back to 1
    // after drawing.
    ScaleGui(float(width) / Size, float(height) / Size);
    {
        const RenderTargetScope scope(*target->Own(0));
        draw();
    }
    ScaleGui(1, 1);
    isRead = false;
}

IDirect3DTexture9* ScreenShotMaker::GetPicture() {
    if (std::exchange(isRead, true))
        return picture;
    IDirect3DSurface9 *from = nullptr, *to = nullptr;
    target->Own(0)->GetSurfaceLevel(0, &from);
    picture->GetSurfaceLevel(0, &to);
    DevGetDevice()->GetRenderTargetData(from, to);
    // GetSurfaceLevel added a reference to each surface; without these calls both would outlive
    // their textures.
    from->Release();
    to->Release();
    return picture;
}
