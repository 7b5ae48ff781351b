/*
 * Takes the Direct3D device through a reset: everything bound to it goes, the window takes the
 * shape of the new picture, the device is reset, and all comes back. The whole course runs under
 * loadingLock, which keeps others who take that lock from drawing meanwhile. RecoverDevice is the
 * way in after a loss, ResetDevice the one for changed present parameters.
 */
#include "app/device_reset.h"

#include "app/game_app.h"
#include "engine/render/device.h"
#include "engine/render/device_objects.h"
#include "engine/render/effect.h"
#include "engine/render/render_targets.h"
#include "engine/render/scene_lights.h"
#include "objects/location.h"
#include "objects/object_loading.h"
#include "platform/window.h"
#include "ships/ship_emblems.h"
#include "stations/cruiser.h"

namespace {

// Direct3D refuses a reset while resources in its default pool are still alive. Whatever is let go
// here needs its counterpart in RestoreAfterReset.
void ReleaseBeforeReset() {
    ReleaseBlendPass();
    ReleaseAllDeviceObjects();
    ReleaseAllRenderTargets();
    ReleaseAllCubeRenderTargets();
    ReloadEffects(false);
}

void RestoreAfterReset(GameApp& game) {
    CreateBlendPass();
    RecreateAllRenderTargets();
    RecreateAllCubeRenderTargets();
    ReloadEffects(true);
    RestoreAllDeviceObjects();
    if (game.starSystem)
        game.starSystem->RestoreDeviceObjects();
    game.requests.environmentMap = true; // its faces are lost
    UpdateAllShipEmblems();
    UpdateAllCruiserEmblems();
}

void FitWindow(Window& window, const D3DPRESENT_PARAMETERS& picture) {
    const int width = static_cast<int>(picture.BackBufferWidth);
    const int height = static_cast<int>(picture.BackBufferHeight);
    // The size counts only for a windowed picture: a window of 1024 by 768 is set anew for one of
    // 800 by 600, but a window that is already fullscreen is left alone.
    const bool fits = picture.Windowed
                          ? !window.IsFullscreen() && window.Width() == width && window.Height() == height
                          : window.IsFullscreen();
    if (!fits)
        window.SetMode(width, height, !picture.Windowed);
}

} // namespace

void ResetDevice(GameApp& game) {
    const std::lock_guard loadingScreen(game.loadingLock);
    ReleaseBeforeReset();
    if (game.window)
        FitWindow(*game.window, DevGetPresentParameters());
    DevGetDevice()->Reset(&DevGetPresentParameters());
    RestoreAfterReset(game);
    SuspendObjectThreads(false); // they stopped when the window lost the focus
    game.deviceWasReset = true;
}

void RecoverDevice(GameApp& game) {
    // While the device is lost but not yet ready nothing happens, so this may be asked again and
    // again.
    if (DevCheckDevice() == DeviceReadyForReset)
        ResetDevice(game);
}
