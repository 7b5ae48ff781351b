#pragma once

#include "effects/glow.h"
#include "stations/local_object_animation.h"

// A bar, seen from space: a station that is bright by itself, and whose name shines in neon. Its letters are
// the groups in the model's node "neon", and one of them turns.
class NeonBar : public LocalObjectAnimation, protected Glowable {
public:
    using LocalObjectAnimation::LocalObjectAnimation;
    ~NeonBar() override;

    void Render(DWORD flags, DrawExtra extra) override;

protected:
    virtual void DrawHouse(DWORD flags, DrawExtra extra);
    virtual void DrawLetter(N5tNode& letter) const = 0;

private:
    void RenderGlowSource() override;

    const Glow glow;
};

// A saloon. Its letters, which have a "b" in their names, are seen twice, one row behind the other; the sign
// "best" stands alone, and turns like a wheel.
class BarBH final : public NeonBar {
public:
    using NeonBar::NeonBar;

private:
    void DrawLetter(N5tNode& letter) const override;
};

// A bottle: nothing shows the way into it. Its letter "welcome" turns like a door.
class BarBottle final : public NeonBar {
public:
    using NeonBar::NeonBar;

private:
    void DrawHouse(DWORD flags, DrawExtra extra) override;
    void DrawLetter(N5tNode& letter) const override;
};
