/*
 * Keeps the active GUI system and the window that holds the capture, and moves the focus within
 * that system. Both are weak references, so one that has ended reads as null. N5wSetFocus runs the
 * handlers of the windows before it records the change.
 */
#include "engine/gui/system.h"

#include <utility>

namespace {

WeakReference<N5wSystem> activeSystem;
WeakReference<N5wWindow> captor;

N5wWindow* RootOf(const WeakReference<N5wWindow>& window) { return window ? window->GetRoot() : nullptr; }

} // namespace

N5wSystem* N5wSetActiveSystem(N5wSystem* system) {
    if (activeSystem && activeSystem.Get() != system)
        activeSystem->TakeMouseAway();
    const WeakReference<N5wSystem> old = std::exchange(activeSystem, system);
    // Has to follow the exchange, since N5wSetFocus works on whichever system is active.
    if (system)
        N5wSetFocus(system);
    captor = nullptr;
    return old.Get();
}

N5wSystem* N5wGetActiveSystem() { return activeSystem.Get(); }

N5wWindow* N5wSetFocus(N5wWindow* window) {
    const WeakReference<N5wSystem> system = activeSystem;
    if (!system)
        return nullptr;
    const WeakReference<N5wWindow> old = system->GetFocusWindow(), chosen = window;
    if (old == chosen)
        return window;

    // Any of these handlers may end any of these windows.
    const WeakReference<N5wWindow> oldRoot = RootOf(old);
    if (old)
        old->OnFocusLost();
    // Activation is a matter of roots: a move between two controls of one root skips it.
    if (!(oldRoot == RootOf(chosen))) {
        if (oldRoot)
            oldRoot->OnActivate(0);
        if (chosen)
            chosen->GetRoot()->OnActivate(1);
    }
    if (chosen)
        chosen->OnFocusGained();
    // Recorded last: during the handlers above, N5wGetFocus normally still gives the old window.
    if (system)
        system->SetFocusWindow(chosen.Get());
    return old.Get();
}

N5wWindow* N5wGetFocus() { return activeSystem ? activeSystem->GetFocusWindow() : nullptr; }

N5wWindow* N5wSetCapture(N5wWindow* window) { return std::exchange(captor, window).Get(); }

N5wWindow* N5wGetCapture() { return captor.Get(); }

int N5wReleaseCapture() {
    captor = nullptr;
    return 1;
}
