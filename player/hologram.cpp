/*
 * Paints a picture as a hologram in two steps, the plane into the first target and its glow into
 * the second. Keep copies the finished second target into the third. A caller that calls Keep
 * before Show, once a frame, thus keeps the result of the frame before.
 */
#include "player/hologram.h"

#include "effects/kept_states.h"
#include "engine/render/render_target_scope.h"
#include "platform/clock.h"

#include <cmath>

Hologram::Hologram()
    : plane(LoadEffect("GoloTVPlane"))
    , glow(LoadEffect("GoloTVGlow")) {}

Hologram::~Hologram() {
    if (targets)
        ReleaseRenderTargets(targets);
}

void Hologram::Paint(N5xEffect& effect, IDirect3DTexture9& from, IDirect3DTexture9& into) const {
    const RenderTargetScope target(into);
    D3DSURFACE_DESC size{};
    from.GetLevelDesc(0, &size);
    const auto width = static_cast<float>(size.Width), height = static_cast<float>(size.Height);
    effect.SetTexture("texDiffuse", &from);
    // The size of one pixel of the source, as a part of the whole.
    effect.SetVector("Texel", {1 / width, 1 / height, 0, 0});
    effect.ForEachPass([&] { quad.Draw(); });
}

void Hologram::Show(IDirect3DTexture9& picture, const Look& look) {
    D3DSURFACE_DESC size{};
    picture.GetLevelDesc(0, &size);
    // Targets fit one size only. New ones hold no kept picture yet, so isKept starts again at
    // false.
    if (targets && (targets->entry->width != size.Width || targets->entry->height != size.Height))
        ReleaseRenderTargets(std::exchange(targets, nullptr));
    if (!targets) {
        targets = AcquireRenderTargets(size.Width, size.Height, TextureA8R8G8B8, 3, 0);
        isKept = false;
    }
    // If a target or an effect is missing, isNew is false too, so Keep won't touch targets that
    // aren't there.
    isNew = isShown = targets && plane && glow;
    if (!isShown)
        return;
    const KeptStates states;
    constexpr double longest = 1000; // seconds, then the lines jump once
    // Wrapped before it becomes a float, which would be too coarse for a large clock time.
    plane->SetFloat("Timer", static_cast<float>(std::fmod(ClockSeconds(), longest)));
    plane->SetVector("fAdditionColor", {look.colour.x, look.colour.y, look.colour.z, 0});
    plane->SetFloat("ScanLines", look.lines);
    plane->SetFloat("TurnsOver", look.turnsOver ? 1.0f : 0.0f);
    Paint(*plane, picture, *targets->Own(0));
    Paint(*glow, *targets->Own(0), *targets->Own(1));
}

void Hologram::Keep() {
    // Copies once for each successful Show; further calls do nothing.
    if (!std::exchange(isNew, false))
        return;
    CopyTexture(*targets->Own(1), *targets->Own(2));
    isKept = true;
}
