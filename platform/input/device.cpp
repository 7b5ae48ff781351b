/*
 * Buffers records between those who add them and the reader. InjectInput hands a record to the
 * registered devices of its kind; Add keeps, merges or drops it according to the device's state,
 * and Read moves the oldest ones out. One lock guards the list, the states and the buffers. It
 * can't be taken twice by one thread, so the calls to SDL and to the event pump stand outside it.
 */
#include "platform/input/device.h"

#include "platform/clock.h"
#include "platform/system/events.h"
#include "platform/window.h"

#include <algorithm>
#include <mutex>
#include <SDL.h>

constexpr std::size_t ReadLimit = 512;

// Axes and hats tell where something is, not that something happened, so a newer value can replace
// an older one, and it matters even while the device is silent.
static bool IsPlace(InputKind kind, std::uint32_t offset) {
    return kind == InputKind::Controller && offset < 48;
}

static std::mutex lock; // of the list and all buffers
static std::vector<BufferedDevice*> devices;

BufferedDevice::BufferedDevice(InputKind kind, Window& window)
    : kind(kind)
    , window(window) {
    std::lock_guard guard(lock);
    devices.push_back(this);
}

BufferedDevice::~BufferedDevice() {
    // Comes before the guard, as Stop takes the same lock.
    Unacquire();
    std::lock_guard guard(lock);
    std::erase(devices, this);
}

HRESULT BufferedDevice::Acquire() {
    PumpEvents(); // the news that the window is active may still be on its way
    if (!window.IsActive())
        return DIERR_OTHERAPPHASPRIO;
    {
        std::lock_guard guard(lock);
        if (state == Acquired && !isOut)
            return S_FALSE;
        state = Acquired;
        isOut = false;
        // Presses and movements left from before would look new to the reader. Places stay, so
        // that it learns where axes and hats stand.
        std::erase_if(waiting, [&](const InputRecord& record) { return !IsPlace(kind, record.offset); });
    }
    if (kind == InputKind::Mouse)
        SDL_SetRelativeMouseMode(SDL_TRUE);
    return DI_OK;
}

void BufferedDevice::Unacquire() { Stop(false); }
void BufferedDevice::Lose() { Stop(true); }

void BufferedDevice::LetOut(float x, float y) {
    const bool drags = SDL_GetMouseState(nullptr, nullptr) != 0; // the window has to hear of the release
    if (kind != InputKind::Mouse || !HasScreen() || window.IsFullscreen() || drags)
        return;
    {
        std::lock_guard guard(lock);
        if (state != Acquired || isOut)
            return;
        // Set before the pointer is moved, so that Add drops the movement this causes.
        isOut = true;
    }
    // For a width of 800, 50 gives 400, 0 gives -8 and 100 gives 808.
    const auto getPixel = [](float place, int size) {
        constexpr int beside = 8;
        const int pixel = static_cast<int>(place * static_cast<float>(size) / 100);
        return pixel <= 0 ? -beside : pixel >= size ? size + beside : pixel;
    };
    SDL_SetRelativeMouseMode(SDL_FALSE);
    SDL_WarpMouseInWindow(window.Handle(), getPixel(x, window.Width()), getPixel(y, window.Height()));
    TakeEvents();
    if (SDL_GetMouseFocus() != window.Handle())
        return;
    // Nothing is beside a window that ends with the screen: the pointer is still in it.
    {
        std::lock_guard guard(lock);
        isOut = false;
    }
    SDL_SetRelativeMouseMode(SDL_TRUE);
}

void BufferedDevice::ComeBack() {
    int x = 0, y = 0;
    SDL_GetMouseState(&x, &y);
    // Pixel 400 of 800 gives 500; the edges are held at 5 and 995.
    const auto getPlace = [](int pixel, int size) {
        return static_cast<std::uint32_t>(std::clamp(1000 * pixel / std::max(size, 1), 5, 995));
    };
    {
        std::lock_guard guard(lock);
        if (!isOut)
            return;
        // Cleared first, as Add would drop the two records while the mouse is out.
        isOut = false;
        Add(20, getPlace(x, window.Width()));
        Add(24, getPlace(y, window.Height()));
    }
    SDL_SetRelativeMouseMode(SDL_TRUE);
}

// Lost stays until Read has told it once. Unacquire clears it, so that the next Read reports
// DIERR_NOTACQUIRED instead. Losing a device that isn't acquired changes nothing.
void BufferedDevice::Stop(bool lost) {
    {
        std::lock_guard guard(lock);
        if (state != Acquired) {
            if (!lost)
                state = Idle;
            return;
        }
        state = lost ? Lost : Idle;
        isOut = false;
    }
    if (kind == InputKind::Mouse)
        SDL_SetRelativeMouseMode(SDL_FALSE);
}

HRESULT BufferedDevice::Read(std::vector<InputRecord>& records) {
    PumpEvents();
    records.clear();
    std::lock_guard guard(lock);
    if (state == Lost) {
        state = Idle;
        return DIERR_INPUTLOST;
    }
    if (state == Idle)
        return DIERR_NOTACQUIRED;
    auto end = waiting.begin() + static_cast<std::ptrdiff_t>(std::min(waiting.size(), ReadLimit));
    records.assign(waiting.begin(), end);
    waiting.erase(waiting.begin(), end);
    return DI_OK;
}

void BufferedDevice::Add(std::uint32_t offset, std::uint32_t data) {
    const bool isSilent = state != Acquired || isOut, isPlace = IsPlace(kind, offset);
    if (isSilent && !isPlace)
        return;
    // Nobody reads during a long step. Movements then run together, so that no press or release gets lost.
    bool relative = kind == InputKind::Mouse && offset < 12;
    // Presses and releases are appended even beyond the limit; Read then needs several calls to
    // empty the buffer.
    if (isSilent || (waiting.size() >= ReadLimit && (relative || isPlace))) {
        auto last = std::find_if(waiting.rbegin(), waiting.rend(),
                                 [&](const InputRecord& record) { return record.offset == offset; });
        if (last != waiting.rend()) {
            // Unsigned addition is right for negative movements, too: -5 and 3 give 0xFFFFFFFE,
            // which is -2. The merged record keeps its old time and its place in the order.
            last->data = relative ? last->data + data : data;
            return;
        }
    }
    waiting.push_back({offset, data, TickCount()});
}

// Takes no lock itself, because Lose does so for each device; the same holds for ReturnMouse and
// ComeBack.
void LoseInput(std::uint32_t windowId) {
    for (BufferedDevice* device : devices) {
        if (SDL_GetWindowID(device->window.Handle()) == windowId)
            device->Lose();
    }
}

void ReturnMouse(std::uint32_t windowId) {
    for (BufferedDevice* device : devices) {
        if (SDL_GetWindowID(device->window.Handle()) == windowId)
            device->ComeBack();
    }
}

void InjectInput(InputKind kind, std::uint32_t offset, std::uint32_t data) {
    std::lock_guard guard(lock);
    for (BufferedDevice* device : devices) {
        if (device->kind == kind)
            device->Add(offset, data);
    }
}
