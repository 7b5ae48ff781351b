/*
 * Answers what a program asks before it has a device: display modes, formats, capabilities and the
 * amount of video memory, with SDL and OpenGL behind Direct3D 9's calls. Direct3DCreate9 makes the
 * object that gives these answers and creates the device. The memory figure lives in two atomics,
 * one measured and one given by override, and the given one wins unless it is 0. Only adapter 0
 * exists, and the modes are those of SDL's display 0.
 */
#include "platform/graphics/adapter.h"

#include "platform/graphics/device.h"
#include "platform/system/events.h"

#include <SDL.h>

#include <algorithm>
#include <cstdio>

namespace graphics {
namespace {

// The upper bound is the largest number that still fits a signed 32-bit integer.
constexpr DWORD defaultVideoMemory = 512u << 20, mostVideoMemory = 0x7FFFFFFF;
std::atomic<DWORD> measuredVideoMemory{defaultVideoMemory}, givenVideoMemory{0};

// Displays say 59 for 59.94.
UINT Rate(int reported) { return reported <= 0 || reported == 59 ? 60 : UINT(reported); }

} // namespace

// SDL answers questions about displays only once its video part runs, so StartVideo comes first.
// If SDL can't tell, a plain 1024 x 768 at 60 Hz is given. The format is X8R8G8B8 whatever SDL
// reports.
D3DDISPLAYMODE DesktopMode() {
    StartVideo();
    SDL_DisplayMode mode{};
    if (SDL_GetDesktopDisplayMode(0, &mode) != 0)
        return {1024, 768, 60, D3DFMT_X8R8G8B8};
    return {UINT(mode.w), UINT(mode.h), Rate(mode.refresh_rate), D3DFMT_X8R8G8B8};
}

std::vector<D3DDISPLAYMODE> DisplayModes(D3DFORMAT format) {
    if (format != D3DFMT_X8R8G8B8 && format != D3DFMT_R5G6B5)
        return {};
    const D3DDISPLAYMODE desktop = DesktopMode();
    std::vector<D3DDISPLAYMODE> modes;
    // SDL may list a size and rate several times, with different pixel formats, and may repeat a
    // classic size; each combination is kept once.
    auto add = [&](UINT width, UINT height, UINT rate) {
        const bool known = std::any_of(modes.begin(), modes.end(), [&](const D3DDISPLAYMODE& mode) {
            return mode.Width == width && mode.Height == height && mode.RefreshRate == rate;
        });
        if (!known)
            modes.push_back({width, height, rate, format});
    };
    constexpr UINT classic[][2] = {{640, 480},  {800, 600},   {1024, 768},  {1152, 864},
                                   {1280, 960}, {1400, 1050}, {1600, 1200}, {2048, 1536}};
    // Classic sizes are offered if they fit the desktop, even when the display doesn't list them.
    // On 1920 x 1080, 1400 x 1050 stays and 1600 x 1200 goes, being too high. 640 x 480 is added
    // regardless, so the list is never empty for the two formats.
    for (const auto& [width, height] : classic)
        if (width == 640 || (width <= desktop.Width && height <= desktop.Height))
            add(width, height, desktop.RefreshRate);
    for (int i = 0; i < SDL_GetNumDisplayModes(0); ++i) {
        SDL_DisplayMode mode{};
        if (SDL_GetDisplayMode(0, i, &mode) == 0)
            add(UINT(mode.w), UINT(mode.h), Rate(mode.refresh_rate));
    }
    // Sorts by size only. Being stable, it keeps the rates of one size in the order they were
    // added, so a classic size has the desktop's rate first.
    std::stable_sort(modes.begin(), modes.end(), [](const D3DDISPLAYMODE& a, const D3DDISPLAYMODE& b) {
        return std::pair(a.Width, a.Height) < std::pair(b.Width, b.Height);
    });
    return modes;
}

// 0 when the card doesn't tell.
GLint AskForVideoMemory() { // in kilobytes
    // The extension checks and queries need a current OpenGL context on this thread.
    GLint kilobytes = 0;
    if (epoxy_has_gl_extension("GL_NVX_gpu_memory_info"))
        glGetIntegerv(GL_GPU_MEMORY_INFO_DEDICATED_VIDMEM_NVX, &kilobytes);
    else if (epoxy_has_gl_extension("GL_ATI_meminfo")) {
        // This extension reports free memory, not the total, so the answer depends on what is in
        // use at the time. The first of the four numbers is the whole free amount.
        GLint free[4] = {};
        glGetIntegerv(GL_TEXTURE_FREE_MEMORY_ATI, free);
        kilobytes = free[0];
    }
    return std::max(kilobytes, 0);
}

void MeasureVideoMemory() {
    const GLint kilobytes = AskForVideoMemory();
    // Widened to 64 bits before the shift: 4 GiB are 4194304 kilobytes, which would wrap to 0 in
    // 32 bits. Here they are capped at 2 GiB - 1, and 256 MiB are raised to 512. Without an answer
    // the earlier figure stays.
    if (kilobytes > 0)
        measuredVideoMemory = DWORD(
            std::clamp<std::uint64_t>(std::uint64_t(kilobytes) << 10, defaultVideoMemory, mostVideoMemory));
}

namespace {

class Direct3D final : public IDirect3D9 {
public:
    // The ids are nobody's, so that lists of known cards do not match.
    HRESULT GetAdapterIdentifier(UINT adapter, DWORD, D3DADAPTER_IDENTIFIER9* identifier) override {
        if (adapter != 0 || !identifier)
            return D3DERR_INVALIDCALL;
        *identifier = {};
        std::snprintf(identifier->Driver, sizeof identifier->Driver, "OpenGL");
        std::snprintf(identifier->Description, sizeof identifier->Description, "OpenGL 4.5");
        return D3D_OK;
    }

    UINT GetAdapterModeCount(UINT adapter, D3DFORMAT format) override {
        // The list is built anew for each call, here and in EnumAdapterModes, so a count fits the
        // indices only for the same format and while the display setup stays the same.
        return adapter == 0 ? UINT(DisplayModes(format).size()) : 0;
    }

    HRESULT EnumAdapterModes(UINT adapter, D3DFORMAT format, UINT index, D3DDISPLAYMODE* mode) override {
        const std::vector<D3DDISPLAYMODE> modes = DisplayModes(format);
        if (adapter != 0 || !mode || index >= modes.size())
            return D3DERR_INVALIDCALL;
        *mode = modes[index];
        return D3D_OK;
    }

    HRESULT GetAdapterDisplayMode(UINT adapter, D3DDISPLAYMODE* mode) override {
        if (adapter != 0 || !mode)
            return D3DERR_INVALIDCALL;
        *mode = DesktopMode();
        return D3D_OK;
    }

    HRESULT CheckDeviceFormat(UINT adapter, D3DDEVTYPE, D3DFORMAT, DWORD usage, D3DRESOURCETYPE resource,
                              D3DFORMAT format) override {
        const FormatFacts* facts = FindFormat(format);
        // Depth-stencil usage is looked at first, then render target; without either the format
        // has to work as a plain texture. Other usage bits have no influence.
        const bool offered = facts && (usage & D3DUSAGE_DEPTHSTENCIL   ? facts->isDepth
                                       : usage & D3DUSAGE_RENDERTARGET ? facts->isTarget
                                                                       : facts->isTexture);
        // Volume textures are offered only in formats whose blocks are a single pixel wide.
        const bool exists = offered && (resource != D3DRTYPE_VOLUMETEXTURE || facts->blockEdge == 1);
        return adapter == 0 && exists ? D3D_OK : D3DERR_NOTAVAILABLE;
    }

    HRESULT GetDeviceCaps(UINT adapter, D3DDEVTYPE, D3DCAPS9* caps) override {
        if (adapter != 0 || !caps)
            return D3DERR_INVALIDCALL;
        *caps = Capabilities(largestPoint);
        return D3D_OK;
    }

    HRESULT CreateDevice(UINT adapter, D3DDEVTYPE, HWND window, DWORD, D3DPRESENT_PARAMETERS* parameters,
                         IDirect3DDevice9** device) override {
        if (adapter != 0 || !parameters || !device)
            return D3DERR_INVALIDCALL;
        *device = Device::Create(window, *parameters);
        // On failure the caller's pointer has been set to null.
        return *device ? D3D_OK : D3DERR_NOTAVAILABLE;
    }

private:
    static constexpr float largestPoint = 64; // what every driver has; the device knows its own
};

} // namespace
} // namespace graphics

IDirect3D9* Direct3DCreate9(UINT version) {
    // The caller becomes the object's one holder and ends it with Release.
    return version == D3D_SDK_VERSION ? new graphics::Direct3D : nullptr;
}

DWORD GetLocalVideoMemory() {
    // Read once, so that the number tested is the number returned even if another thread overrides
    // it meanwhile.
    const DWORD given = graphics::givenVideoMemory;
    return given ? given : graphics::measuredVideoMemory.load();
}

unsigned MeasureVideoMegabytes() {
    // A context of its own, without a window, that goes away on return; the stored figures are
    // left alone. The result isn't clamped as in GetLocalVideoMemory: 8388608 kilobytes give 8192.
    const std::unique_ptr<graphics::GlContext> context = graphics::GlContext::Create(nullptr);
    if (!context)
        return 0;
    context->Lock();
    context->MakeCurrent();
    const GLint kilobytes = graphics::AskForVideoMemory();
    context->Unlock();
    return static_cast<unsigned>(kilobytes) >> 10;
}

// Taken as it is, without the limits that a measured amount is held to.
void OverrideLocalVideoMemory(DWORD bytes) { graphics::givenVideoMemory = bytes; }
