/*
 * Moves an animation's time on by the game's clock and updates skeletons after their bones were
 * moved. Advance reads the clock, sets the time, advances the animation and then calls Pose;
 * Render is the same step, started by the drawing of a pass.
 */
#include "engine/render/animator.h"

#include "engine/application/application.h"

N5skAnimator::N5skAnimator(const char* name, std::uint32_t priority)
    : N5aTask(name, priority, 1) {}

bool N5skAnimator::Load(const char* path, std::shared_ptr<N5skHash> targets) {
    auto loaded = std::make_unique<N5skAnimation>();
    if (!loaded->Load(path, std::move(targets)))
        return false;
    animation = std::move(loaded);
    time = 0;
    clockBase = N5aGameTime();
    Pose();
    return true;
}

void N5skAnimator::Restart() {
    time = 0;
    playing = true;
    speed = 1;
    clockBase = N5aGameTime();
    if (animation)
        animation->Restart();
}

void N5skAnimator::SetFixedTime(float seconds) {
    if (fixedTime >= 0 && seconds < 0) {
        time = fixedTime;
        clockBase = N5aGameTime();
    }
    fixedTime = seconds;
}

void N5skAnimator::Advance(bool poses) {
    const double passed = N5aGameTime() - clockBase;
    // Done while paused or held at a fixed time, too; otherwise that whole span would be added in
    // one leap when the clock takes over again.
    clockBase += passed;
    if (playing)
        time = fixedTime >= 0 ? fixedTime : time + passed * speed;
    if (!animation)
        return;
    animation->Advance(static_cast<float>(time), poses);
    if (poses)
        Pose();
}

// Odd passes read on without posing; even ones pose.
void N5skAnimator::Render(const N5mMatrix&, const N5mMatrix&, std::uint32_t pass) { Advance(!(pass & 1)); }

void N5skAnimator::Pose() {
    for (const WeakReference<N5tScene>& scene : animation->Targets().Scenes())
        if (scene && scene->firstBone)
            scene->firstBone->UpdatePose();
    animation->AfterApply();
}
