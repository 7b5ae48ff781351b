/*
 * Makes the Direct3D 9 device, answers questions about it and takes it down again. DevCreateDevice
 * fills the shared layer step by step: caps, formats, present parameters, device, then gamma,
 * first states and resource tracking. Later steps read what earlier ones stored, so the order
 * counts. The frame functions go straight to layer.device and need a successful creation first. A
 * failed creation and a release both put the layer back to its defaults.
 */
#include "engine/render/device_layer.h"

DeviceLayer layer;

namespace {

constexpr DWORD HardwareTransform = 0x10000, PureDevice = 0x100000; // of DevCaps

D3DFORMAT DepthFormat(int kind) {
    switch (kind) {
    case Depth16:
        return D3DFMT_D16;
    case Depth24:
        return D3DFMT_D24X8;
    case Depth24Stencil8:
        return D3DFMT_D24S8;
    default:
        return D3DFMT_UNKNOWN;
    }
}

DWORD SoftwareProcessing(int vertexProcessingKind) {
    // Versions compare as plain numbers. With kind 2, a card that knows 1.0 reports 0xFFFE0100,
    // less than 0xFFFE0101, and gets the flag. Kinds other than 1 and 2 need 0, and no DWORD is
    // below that.
    const DWORD needed = vertexProcessingKind == 1   ? D3DVS_VERSION(1, 0)
                         : vertexProcessingKind == 2 ? D3DVS_VERSION(1, 1)
                                                     : 0;
    return layer.caps.VertexShaderVersion < needed ? DWORD(D3DUSAGE_SOFTWAREPROCESSING) : 0;
}

DWORD Behaviour() {
    // Without the first flag Direct3D may lower the calling thread's floating-point precision; the
    // second lets several threads use the device.
    DWORD flags = D3DCREATE_FPU_PRESERVE | D3DCREATE_MULTITHREADED;
    // Buffers with the software usage flag need a mixed device, so softwareProcessing must be set
    // before this runs. A pure device is only allowed with hardware vertex processing.
    if (!(layer.caps.DevCaps & HardwareTransform))
        flags |= D3DCREATE_SOFTWARE_VERTEXPROCESSING;
    else if (layer.softwareProcessing)
        flags |= D3DCREATE_MIXED_VERTEXPROCESSING;
    else
        flags |= D3DCREATE_HARDWARE_VERTEXPROCESSING |
                 (layer.caps.DevCaps & PureDevice ? DWORD(D3DCREATE_PUREDEVICE) : 0);
    return flags;
}

DWORD SupportedFormats(D3DFORMAT backBuffer) {
    DWORD supported = 0;
    // Each round tests one format bit as a texture beside the given display format.
    for (DWORD bit = TextureR8G8B8; bit <= TextureL8; bit <<= 1)
        if (SUCCEEDED(layer.direct3d->CheckDeviceFormat(D3DADAPTER_DEFAULT, D3DDEVTYPE_HAL, backBuffer, 0,
                                                        D3DRTYPE_TEXTURE, DevFormatToD3D(bit))))
            supported |= bit;
    return supported;
}

bool HasMode(D3DFORMAT format, UINT width, UINT height, UINT refreshRate) {
    const UINT count = layer.direct3d->GetAdapterModeCount(D3DADAPTER_DEFAULT, format);
    for (UINT i = 0; i < count; ++i) {
        D3DDISPLAYMODE mode;
        if (SUCCEEDED(layer.direct3d->EnumAdapterModes(D3DADAPTER_DEFAULT, format, i, &mode)) &&
            mode.Width == width && mode.Height == height && mode.RefreshRate == refreshRate)
            return true;
    }
    return false;
}

void SetFirstStates() {
    for (DWORD stage = 0; stage < 8; ++stage) {
        layer.device->SetTextureStageState(stage, D3DTSS_COLOROP, D3DTOP_DISABLE);
        layer.device->SetTextureStageState(stage, D3DTSS_ALPHAOP, D3DTOP_DISABLE);
    }
    // The preset comes after the loop because it switches stage 0 back on.
    DevApplyStagePreset(0);
    DevSetRenderState(StateCull, D3DCULL_CW);
    DevSetDepthTest(1);
}

HRESULT Fail() {
    if (layer.direct3d)
        layer.direct3d->Release();
    layer = {};
    return E_FAIL;
}

} // namespace

HRESULT DevCreateDevice(HWND window, UINT width, UINT height, bool windowed, DWORD backBufferFormatBit,
                        int depthKind, int vertexProcessingKind, UINT refreshRate,
                        UINT preferredRefreshRate) {
    layer.direct3d = Direct3DCreate9(D3D_SDK_VERSION);
    if (!layer.direct3d ||
        FAILED(layer.direct3d->GetDeviceCaps(D3DADAPTER_DEFAULT, D3DDEVTYPE_HAL, &layer.caps)))
        return Fail();
    layer.softwareProcessing = SoftwareProcessing(vertexProcessingKind);

    D3DFORMAT format = DevFormatToD3D(backBufferFormatBit);
    // Display formats have no alpha, and the format checks and mode search below expect a display
    // format.
    if (format == D3DFMT_A8R8G8B8)
        format = D3DFMT_X8R8G8B8;
    layer.supportedFormats = SupportedFormats(format);

    // A reference, so that a size which CreateDevice fills in, as for a width of 0 in a window, is
    // what DevGetBackBufferSize reports.
    D3DPRESENT_PARAMETERS& parameters = layer.presentation;
    parameters.BackBufferWidth = width;
    parameters.BackBufferHeight = height;
    parameters.BackBufferFormat = format;
    parameters.hDeviceWindow = window;
    DevSetWindowed(windowed);
    // A given rate goes in without a look at the mode list. With refreshRate 0 and a preferred 75,
    // the result is 75 if the list has this size at 75, otherwise 60.
    if (!windowed)
        parameters.FullScreen_RefreshRateInHz = refreshRate ? refreshRate
                                                : HasMode(format, width, height, preferredRefreshRate)
                                                    ? preferredRefreshRate
                                                    : 60;
    parameters.AutoDepthStencilFormat = DepthFormat(depthKind);
    parameters.EnableAutoDepthStencil = parameters.AutoDepthStencilFormat != D3DFMT_UNKNOWN;

    if (FAILED(layer.direct3d->CreateDevice(D3DADAPTER_DEFAULT, D3DDEVTYPE_HAL, window, Behaviour(),
                                            &parameters, &layer.device)))
        return Fail();

    // Read before DevApplyGamma overwrites the ramp; DevRestoreGamma needs it.
    layer.device->GetGammaRamp(0, &layer.gammaBefore);
    ResetGammaTable();
    DevApplyGamma();
    SetFirstStates();
    layer.videoMemory = GetLocalVideoMemory();
    BeginResourceTracking();
    return S_OK;
}

// In a window Present doesn't wait for the screen's refresh; with the default interval it does.
// The change shows once the device is made or reset.
void DevSetWindowed(bool windowed) {
    D3DPRESENT_PARAMETERS& parameters = layer.presentation;
    parameters.Windowed = windowed;
    parameters.SwapEffect = windowed ? D3DSWAPEFFECT_DISCARD : D3DSWAPEFFECT_FLIP;
    parameters.PresentationInterval = windowed ? D3DPRESENT_INTERVAL_IMMEDIATE : D3DPRESENT_INTERVAL_DEFAULT;
}

HRESULT DevReleaseDevice() {
    if (!layer.device)
        return S_OK;
    ReleaseShaderTables();
    EndResourceTracking();
    // The device holds a reference to each bound texture; unbinding lets them go.
    for (DWORD stage = 0; stage < 8; ++stage)
        layer.device->SetTexture(stage, nullptr);
    layer.device->Release();
    layer.direct3d->Release();
    layer = {};
    return S_OK;
}

IDirect3DDevice9* DevGetDevice() { return layer.device; }
IDirect3D9* DevGetDirect3D() { return layer.direct3d; }
D3DPRESENT_PARAMETERS& DevGetPresentParameters() { return layer.presentation; }
DWORD DevGetVideoMemory() { return layer.videoMemory; }
DWORD DevGetSupportedFormats() { return layer.supportedFormats; }

void DevGetBackBufferSize(UINT& width, UINT& height) {
    width = layer.presentation.BackBufferWidth;
    height = layer.presentation.BackBufferHeight;
}

bool DevSupportsVertexShader(DWORD major, DWORD minor) {
    // The major number sits above the minor one, so 2.0 (0xFFFE0200) counts as more than 1.1
    // (0xFFFE0101).
    return layer.caps.VertexShaderVersion >= D3DVS_VERSION(major, minor);
}

bool DevSupportsPixelShader(DWORD major, DWORD minor) {
    return layer.caps.PixelShaderVersion >= D3DPS_VERSION(major, minor);
}

int DevCheckDevice() {
    switch (layer.device->TestCooperativeLevel()) {
    case D3DERR_DEVICELOST:
        return DeviceLost;
    case D3DERR_DEVICENOTRESET:
        return DeviceReadyForReset;
    default:
        return DeviceUsable;
    }
}

HRESULT DevBeginScene() { return layer.device->BeginScene(); }
HRESULT DevEndScene() { return layer.device->EndScene(); }

HRESULT DevPresent() {
    // Zeroed even if Present fails, so a frame's total has to be read before this call.
    layer.primitiveCount = 0;
    return layer.device->Present(nullptr, nullptr, nullptr, nullptr);
}

HRESULT DevClear(DWORD flags, DWORD colour) {
    // These bits differ from Direct3D's own: 6, target and depth, becomes 3. Depth is cleared to
    // 1, the far end, and stencil to 0.
    const DWORD parts = (flags & ClearStencil ? D3DCLEAR_STENCIL : 0u) |
                        (flags & ClearTarget ? D3DCLEAR_TARGET : 0u) |
                        (flags & ClearDepth ? D3DCLEAR_ZBUFFER : 0u);
    return layer.device->Clear(0, nullptr, parts, DevToD3DColor(colour), 1.0f, 0);
}

DWORD DevGetPrimitiveCount() { return layer.primitiveCount; }

std::shared_ptr<IDirect3DSurface9> DevCopyScreen() {
    UINT width, height;
    DevGetBackBufferSize(width, height);
    IDirect3DSurface9* picture = nullptr;
    if (FAILED(layer.device->CreateOffscreenPlainSurface(width, height, D3DFMT_A8R8G8B8, D3DPOOL_SCRATCH,
                                                         &picture, nullptr)))
        return nullptr;
    // Takes ownership before the copy, so that a failing GetFrontBufferData releases the surface
    // too.
    std::shared_ptr<IDirect3DSurface9> copy(picture, [](IDirect3DSurface9* held) { held->Release(); });
    return SUCCEEDED(layer.device->GetFrontBufferData(0, picture)) ? copy : nullptr;
}

HRESULT DevSaveScreenshot(const char* path) {
    return D3DXSaveSurfaceToFile(path, D3DXIFF_BMP, DevCopyScreen().get());
}
