/*
 * Puts a Direct3D 9 device on top of an OpenGL context: making and resetting it, its targets, the
 * course of a frame, and the free functions through which the rest of the program reaches it. Work
 * on the context is done under its lock and mostly through OnCard, which makes the context current
 * and first carries out a clear that was put off. Within a scene a clear of a whole target is only
 * noted, and runs when something needs its result. Present leaves the picture in the back buffer,
 * so KeepPresented has to come before anything else is drawn there.
 */
#include "platform/graphics/device.h"

#include "platform/draws.h"
#include "platform/graphics/adapter.h"

#include <SDL.h>

#include <algorithm>

namespace graphics {
namespace {

// Set by ForceDeviceLoss without the context's lock, hence atomic. The first TestCooperativeLevel
// afterwards takes it back to false.
std::atomic<bool> lossIsForced{false};

// An unknown back buffer format passes because MakeBackBuffer replaces it. The depth format counts
// only when EnableAutoDepthStencil is set, so an unknown one does no harm without it.
bool Allows(const D3DPRESENT_PARAMETERS& parameters) {
    const FormatFacts* format = FindFormat(parameters.BackBufferFormat);
    const FormatFacts* depth = FindFormat(parameters.AutoDepthStencilFormat);
    return (parameters.BackBufferFormat == D3DFMT_UNKNOWN || (format && format->isTarget)) &&
           (!parameters.EnableAutoDepthStencil || (depth && depth->isDepth)) &&
           parameters.MultiSampleType == D3DMULTISAMPLE_NONE;
}

} // namespace

// The window named in the parameters goes before the separate argument. Reset also writes what was
// really made, such as the size, back into the caller's parameters.
Device* Device::Create(HWND window, D3DPRESENT_PARAMETERS& parameters) {
    if (!Allows(parameters))
        return nullptr;
    std::unique_ptr<GlContext> context =
        GlContext::Create(parameters.hDeviceWindow ? parameters.hDeviceWindow : window);
    if (!context)
        return nullptr;
    auto device = Held<Device>::Adopt(new Device(std::move(context)));
    if (FAILED(device->Reset(&parameters)))
        return nullptr;
    return device.Counted();
}

// The parameter hides the member of the same name and has been moved from by the time objects is
// made, so everything after the first initializer has to say this->context.
Device::Device(std::unique_ptr<GlContext> context)
    : context(std::move(context))
    , objects(std::make_shared<GlObjects>(*this->context)) {
    LockGuard guard(*this->context);
    this->context->MakeCurrent();
    renderer = std::make_unique<Renderer>(objects);
    drawList = std::make_unique<DrawList>(renderer->DriverName());
    // Without twins the painter stays null, and Paint then leaves each picture to OpenGL.
    if (objects->Twins().AreOn())
        painter = WindowPainter::Create(*this->context);
    renderer->SetPainter(painter.get());
    MeasureVideoMemory();
}

// The context ends with everything in it; resources that are still held only keep their memory.
Device::~Device() {
    painter.reset();
    context->Lock();
    context->MakeCurrent();
    // The device lets go of its own surfaces and state while the context is still locked and
    // current, before the renderer and the objects go.
    state = {};
    targets = {};
    awaitedClear = {};
    backBuffer = frontBuffer = depthBuffer = fittedPicture = {};
    drawList.reset();
    renderer.reset();
    // Closed while the context still exists: the context itself ends only with the members, after
    // this body.
    objects->Close();
    context->Unlock();
}

// Whatever draws to or reads a target that may have a clear waiting has to come through here
// first, or it would meet the pixels from before the clear.
Renderer& Device::OnCard() {
    context->MakeCurrent();
    renderer->DeleteWaste(changes);
    if (awaitedClear)
        FinishClear();
    return *renderer;
}

// Lets work go ahead of the awaited clear when the two do not touch. With a clear of A waiting,
// drawing to B with another depth surface leaves it waiting; if A is also bound as a texture, the
// clear runs first.
Renderer& Device::BesideClear(bool usesDepth) {
    if (!awaitedClear)
        return OnCard();
    const Targets& cleared = awaitedClear->targets;
    const auto isRead = [&](const Held<IDirect3DBaseTexture9>& texture) {
        return StorageOf(texture.Get()) == &cleared.colour->Storage();
    };
    // Colour is compared by storage, not by surface, because two surfaces can be different levels
    // or faces of one texture.
    if (&targets.colour->Storage() == &cleared.colour->Storage() ||
        (usesDepth && targets.depth.Get() == cleared.depth.Get()) ||
        std::ranges::any_of(state.textures, isRead))
        return OnCard();
    context->MakeCurrent();
    renderer->DeleteWaste(changes);
    return *renderer;
}

// Needs a clear that waits: the optional is read unchecked. It is emptied at once, so that the
// same clear cannot run twice.
void Device::FinishClear() {
    const AwaitedClear clear = *std::exchange(awaitedClear, std::nullopt);
    // The clear goes to the targets of its time, which may no longer be the device's. So they are
    // marked as changed before it, and again after it if the device now draws elsewhere.
    changes |= ChangedTargets;
    renderer->Clear(state, changes, clear.targets, 0, nullptr, clear.flags, clear.colour, clear.depth,
                    clear.stencil);
    if (targets.colour.Get() != clear.targets.colour.Get() ||
        targets.depth.Get() != clear.targets.depth.Get())
        changes |= ChangedTargets;
}

// A forced loss is reported as lost once. Later calls give D3DERR_DEVICENOTRESET, as long as the
// window does not lose focus, until a Reset succeeds.
HRESULT Device::TestCooperativeLevel() {
    LockGuard guard(*context);
    if (lossIsForced.exchange(false)) {
        cooperation = Cooperation::Resettable;
        return D3DERR_DEVICELOST;
    }
    if (LosesFocus())
        return D3DERR_DEVICELOST;
    return cooperation == Cooperation::Fine ? D3D_OK : D3DERR_DEVICENOTRESET;
}

// A fullscreen window that was in front and no longer is takes the device with it. True as long as it stays
// behind.
bool Device::LosesFocus() {
    if (parameters.Windowed || context->OwnsWindow())
        return false;
    const bool hasFocus = SDL_GetWindowFlags(context->Window()) & SDL_WINDOW_INPUT_FOCUS;
    // A window that has not yet been in front is not taken for lost: a fullscreen window that
    // starts without focus returns false here until it has had focus once.
    if (hasFocus)
        hadFocus = true;
    if (hasFocus || !hadFocus)
        return false;
    // This stays when the focus comes back, so the program still has to call Reset.
    cooperation = Cooperation::Resettable;
    return true;
}

HRESULT Device::Reset(D3DPRESENT_PARAMETERS* wanted) {
    LockGuard guard(*context);
    if (!wanted || !Allows(*wanted))
        return D3DERR_INVALIDCALL;
    // Cannot fail on the first call, from Create, as hadFocus is still false then.
    if (LosesFocus())
        return D3DERR_DEVICELOST;
    if (painter)
        painter->Wait(); // the window may get another size
    const HRESULT result = MakeBackBuffer(*wanted);
    if (FAILED(result))
        return result;
    *wanted = parameters;
    // Focus counts anew from here, so a window that is not in front right after the reset does not
    // lose the device again.
    hadFocus = false;
    cooperation = Cooperation::Fine;
    return D3D_OK;
}

// Makes all new surfaces before it touches a member, so a failure leaves the device with its old
// buffers and parameters.
HRESULT Device::MakeBackBuffer(const D3DPRESENT_PARAMETERS& wanted) {
    D3DPRESENT_PARAMETERS made = wanted;
    if (made.BackBufferFormat == D3DFMT_UNKNOWN)
        made.BackBufferFormat = D3DFMT_X8R8G8B8;
    // One missing side is enough to take both from the window: 800 by 0 in a window of 1280 by 720
    // becomes 1280 by 720.
    if (!made.BackBufferWidth || !made.BackBufferHeight) {
        int width = 0, height = 0;
        SDL_GetWindowSize(context->Window(), &width, &height);
        made.BackBufferWidth = UINT(width);
        made.BackBufferHeight = UINT(height);
    }
    made.BackBufferCount = 1;
    const TextureStorage::Size size{made.BackBufferWidth, made.BackBufferHeight, 1};
    Held<Surface> back = MakeSurface(size, D3DUSAGE_RENDERTARGET, made.BackBufferFormat, D3DPOOL_DEFAULT);
    // Same size and format as the back buffer, since KeepPresented exchanges the storages of the
    // two.
    Held<Surface> front = MakeSurface(size, D3DUSAGE_RENDERTARGET, made.BackBufferFormat, D3DPOOL_DEFAULT);
    Held<Surface> depth;
    if (made.EnableAutoDepthStencil) {
        // Textures are drawn into with it, too, and lose what lies beyond its edge.
        constexpr UINT usualTexture = 512;
        // A back buffer of 640 by 480 gets a depth buffer of 640 by 512, for instance.
        depth = MakeSurface({std::max(size.width, usualTexture), std::max(size.height, usualTexture), 1},
                            D3DUSAGE_DEPTHSTENCIL, made.AutoDepthStencilFormat, D3DPOOL_DEFAULT);
    }
    if (!back || !front || (made.EnableAutoDepthStencil && !depth))
        return D3DERR_INVALIDCALL;

    parameters = made;
    backBuffer = back;
    frontBuffer = front;
    showsBackBuffer = false;
    // Null without an automatic depth buffer, which also takes away a depth surface that was set
    // before.
    depthBuffer = targets.depth = depth;
    TakeTarget(back);
    FitWindow();
    // The swap interval belongs to the current context, so the context has to be made current
    // first.
    OnCard();
    SDL_GL_SetSwapInterval(made.PresentationInterval == D3DPRESENT_INTERVAL_IMMEDIATE ? 0 : 1);
    return D3D_OK;
}

// The desktop keeps its mode: a fullscreen picture of another size is scaled when it is presented.
void Device::FitWindow() {
    if (context->OwnsWindow())
        return;
    const bool isFullscreen = SDL_GetWindowFlags(context->Window()) & SDL_WINDOW_FULLSCREEN;
    // Equal means that window and wish disagree: fullscreen (true) while Windowed is set (true),
    // or neither of them. Otherwise the window is left alone.
    if (isFullscreen == bool(parameters.Windowed))
        SDL_SetWindowFullscreen(context->Window(), parameters.Windowed ? 0 : SDL_WINDOW_FULLSCREEN_DESKTOP);
}

HRESULT Device::GetDeviceCaps(D3DCAPS9* caps) {
    if (!caps)
        return D3DERR_INVALIDCALL;
    *caps = Capabilities(renderer->LargestPoint());
    return D3D_OK;
}

// ---- targets

void Device::TakeTarget(Held<Surface> surface) {
    // Read before the surface is moved away. The size in the state has to follow the colour
    // target, so targets are changed through here.
    state.targetSize = surface->Size();
    targets.colour = std::move(surface);
    changes |= ChangedTargets;
}

// The picture that was presented moves to the front buffer when something else is drawn to the back buffer.
// What covers all of it needs no copy.
void Device::KeepPresented(const Surface& target, bool coversAll) {
    if (!showsBackBuffer || &target != backBuffer.Get())
        return;
    showsBackBuffer = false;
    if (coversAll) {
        // The presented picture goes to the front buffer without a copy. The back buffer is left
        // with older pixels, which does not matter as all of them are about to be replaced.
        backBuffer->Storage().Exchange(frontBuffer->Storage());
    } else {
        // The painter may still be reading the back buffer's own memory, which is drawn to next.
        // After an exchange that memory belongs to the front buffer, so the other branch does not
        // wait.
        if (painter)
            painter->Wait();
        OnCard().Stretch(changes, *backBuffer, Everything(*backBuffer), *frontBuffer,
                         Everything(*frontBuffer), false);
    }
    changes |= ChangedTargets;
}

HRESULT Device::GetBackBuffer(UINT, UINT, D3DBACKBUFFER_TYPE, IDirect3DSurface9** surface) {
    LockGuard guard(*context);
    return Give(backBuffer, surface);
}

HRESULT Device::SetRenderTarget(DWORD index, IDirect3DSurface9* surface) {
    LockGuard guard(*context);
    // There is one target only. Taking away a further one is accepted, as there is nothing to do.
    if (index != 0)
        return surface ? D3DERR_INVALIDCALL : D3D_OK;
    auto* target = static_cast<Surface*>(surface);
    // Target 0 cannot be taken away. Other methods rely on that and use targets.colour without a
    // check.
    if (!target || !target->Storage().IsTarget() || target->Storage().Format().isDepth)
        return D3DERR_INVALIDCALL;
    TakeTarget(Held<Surface>(target));
    return D3D_OK;
}

HRESULT Device::GetRenderTarget(DWORD index, IDirect3DSurface9** surface) {
    LockGuard guard(*context);
    if (!surface || index != 0)
        return D3DERR_INVALIDCALL;
    *surface = targets.colour.Counted();
    return D3D_OK;
}

HRESULT Device::SetDepthStencilSurface(IDirect3DSurface9* surface) {
    LockGuard guard(*context);
    auto* depth = static_cast<Surface*>(surface);
    if (depth && !depth->Storage().Format().isDepth)
        return D3DERR_INVALIDCALL;
    targets.depth = Held<Surface>(depth);
    changes |= ChangedTargets;
    return D3D_OK;
}

HRESULT Device::GetDepthStencilSurface(IDirect3DSurface9** surface) {
    LockGuard guard(*context);
    if (!surface)
        return D3DERR_INVALIDCALL;
    *surface = targets.depth.Counted();
    return *surface ? D3D_OK : D3DERR_NOTFOUND;
}

// ---- a frame

// The scene holds the lock, and with it the context: its many calls cost no hand-over.
HRESULT Device::BeginScene() {
    // On success the lock is kept until EndScene or Present, which must come from the same thread.
    // A second BeginScene gives back only the hold it has just taken.
    context->Lock();
    if (inScene) {
        context->Unlock();
        return D3DERR_INVALIDCALL;
    }
    inScene = true;
    OnCard();
    return D3D_OK;
}

HRESULT Device::EndScene() {
    // The lock is asked about first, so that inScene is read only by the thread that holds it.
    if (!context->IsLockedHere() || !inScene)
        return D3DERR_INVALIDCALL;
    OnCard(); // no clear waits longer
    inScene = false;
    context->Unlock();
    return D3D_OK;
}

HRESULT Device::Clear(DWORD count, const D3DRECT* rects, DWORD flags, D3DCOLOR colour, float depth,
                      DWORD stencil) {
    LockGuard guard(*context);
    if ((count && !rects) || (flags & (D3DCLEAR_ZBUFFER | D3DCLEAR_STENCIL) && !targets.depth))
        return D3DERR_INVALIDCALL;
    if (flags & D3DCLEAR_TARGET)
        KeepPresented(*targets.colour, count == 0);
    Renderer& card = BesideClear(flags & (D3DCLEAR_ZBUFFER | D3DCLEAR_STENCIL));
    // Only one clear can wait. If BesideClear left an earlier one waiting, this one is drawn at
    // once: clear A, switch to B with its own depth surface, clear B, and A still waits while B is
    // done.
    if (inScene && count == 0 && !awaitedClear)
        awaitedClear = {targets, flags, colour, depth, stencil};
    else
        card.Clear(state, changes, targets, count, rects, flags, colour, depth, stencil);
    return D3D_OK;
}

// Ends a scene that was left open, so that no fault on the way keeps other threads out for good.
HRESULT Device::Present(const RECT*, const RECT*, HWND, const void*) {
    if (context->IsLockedHere())
        EndScene();
    LockGuard guard(*context);
    if (cooperation != Cooperation::Fine || LosesFocus())
        return D3DERR_DEVICELOST;
    Renderer& card = OnCard();
    // From now on the back buffer holds the only copy of what was presented, and KeepPresented
    // guards it.
    showsBackBuffer = true;
    int width = 0, height = 0;
    SDL_GL_GetDrawableSize(context->Window(), &width, &height);
    if (!context->OwnsWindow() && width > 0 && height > 0 && !Paint(UINT(width), UINT(height))) {
        card.Show(changes, *backBuffer, nullptr, UINT(width), UINT(height));
        SDL_GL_SwapWindow(context->Window());
    }
    objects->BringFilled();
    return D3D_OK;
}

// The picture before this one is in the window afterwards: no more than one is ever on its way. False when
// the window is painted by OpenGL.
bool Device::Paint(UINT width, UINT height) {
    if (!painter)
        return false;
    // Sends off this frame's commands, so that they can run during the wait for the picture
    // before.
    glFlush();
    // That picture may lie in fittedPicture or the back buffer, and the first of these may be
    // drawn to again just below.
    painter->Wait();
    const Surface* picture = FitToWindow(width, height);
    if (!picture || !picture->Storage().HasTwin())
        return false;
    const TextureStorage::Size size = picture->Size();
    // The drawing need not be finished yet: the fence goes along with the pixels and tells the
    // painter when they are complete.
    const GLsync done = glFenceSync(GL_SYNC_GPU_COMMANDS_COMPLETE, 0);
    glFlush(); // or nobody would come to the fence
    painter->Paint({picture->Storage().Twins().pixels, TwinTextures::RowBytes(size.width), size.width,
                    size.height, done});
    return true;
}

// Memory knows neither another size nor gamma. Null when no picture can be that large.
const Surface* Device::FitToWindow(UINT width, UINT height) {
    const auto fits = [&](const Surface& surface) {
        return surface.Size().width == width && surface.Size().height == height;
    };
    if (OnCard().IsRampStraight() && fits(*backBuffer) &&
        backBuffer->Storage().Format().internalFormat == GL_RGBA8)
        return backBuffer.Get();
    // Kept from frame to frame and made anew only when the window's size changes.
    if (!fittedPicture || !fits(*fittedPicture))
        fittedPicture =
            MakeSurface({width, height, 1}, D3DUSAGE_RENDERTARGET, D3DFMT_X8R8G8B8, D3DPOOL_DEFAULT);
    if (fittedPicture)
        OnCard().Show(changes, *backBuffer, fittedPicture.Get(), width, height);
    return fittedPicture.Get();
}

void Device::StartDraws() {
    LockGuard guard(*context);
    OnCard().StartDraws();
}

// Without a picture the target's own pixels are the source. False means that the light was not
// drawn and the caller has to do it another way.
bool Device::DrawLit(IDirect3DTexture9* picture, IDirect3DTexture9& light) {
    LockGuard guard(*context);
    TextureStorage &to = targets.colour->Storage(), &from = picture ? *StorageOf(picture) : to;
    const TextureStorage::Size size = from.LevelSize(0), wanted = to.LevelSize(0);
    const auto areReady = [&] { return from.NameInFoursToRead() && to.NameInFours(); };
    Renderer& card = OnCard();
    if (card.IsRecording() || targets.colour->Level() > 0 || size.width != wanted.width ||
        size.height != wanted.height || !areReady())
        return false;
    // With a picture every pixel is replaced and an exchange will do. Without one the old pixels
    // are still read, so they have to be copied.
    KeepPresented(*targets.colour, picture != nullptr);
    if (!areReady()) // the front buffer's, until now
        return false;
    card.DrawLit(changes, from, *StorageOf(&light), to);
    return true;
}

// An unchanged ramp costs nothing. The first comparison is with the straight ramp that the device
// starts with.
void Device::SetGammaRamp(UINT, DWORD, const D3DGAMMARAMP* values) {
    LockGuard guard(*context);
    if (!values || std::memcmp(&ramp, values, sizeof ramp) == 0)
        return;
    ramp = *values;
    OnCard().SetRamp(ramp);
}

void Device::GetGammaRamp(UINT, D3DGAMMARAMP* values) {
    LockGuard guard(*context);
    if (values)
        *values = ramp;
}

} // namespace graphics

std::size_t PrepareNextDraw(IDirect3DDevice9& device) {
    return static_cast<graphics::Device&>(device).PrepareNextDraw();
}

// The parts are drawn with a base vertex of 0. Like its neighbours, this relies on the device
// being a graphics::Device, as the cast is not checked.
void DrawIndexedParts(IDirect3DDevice9& device, D3DPRIMITIVETYPE type, std::span<const IndexPart> parts) {
    static_cast<graphics::Device&>(device).DrawIndexedParts(type, 0, parts);
}

void StartDraws(IDirect3DDevice9& device) { static_cast<graphics::Device&>(device).StartDraws(); }

bool DrawLit(IDirect3DDevice9& device, IDirect3DTexture9* picture, IDirect3DTexture9& light) {
    return static_cast<graphics::Device&>(device).DrawLit(picture, light);
}

// Reads the first four bytes of the texture's twin in memory, without a lock and without a call to
// OpenGL. Empty when the texture has no twin.
std::optional<std::uint32_t> LookAtFirstPixel(IDirect3DTexture9& target) {
    const graphics::TextureStorage& storage = *graphics::StorageOf(&target);
    if (!storage.HasTwin())
        return std::nullopt;
    std::uint32_t pixel = 0;
    std::memcpy(&pixel, storage.Twins().pixels.get(), sizeof pixel);
    return pixel;
}

// Takes effect at the next TestCooperativeLevel, not in Present. The flag is shared by all
// devices, so the first one to ask gets the loss.
void ForceDeviceLoss() { graphics::lossIsForced = true; }
