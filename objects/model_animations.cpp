/*
 * Runs the named animations of a model and poses its nodes. BindNodes ties the actions to the
 * nodes of a model and has to come before they are applied. Update then moves the time of whatever
 * is playing, ApplyAll turns that time into poses, and RestoreAll takes them back in the opposite
 * order. Groups only pass commands on to their members and note their own state; Update doesn't
 * advance them.
 */
#include "objects/model_animations.h"

#include "engine/application/application.h"
#include "engine/render/node.h"

#include <algorithm>
#include <ranges>

// ---- One animation

ModelAnimations::Animation::Animation(const N5String& name, float defaultLength, EndMode endMode)
    : BaseAnimation(name)
    , defaultLength(defaultLength)
    , length(defaultLength)
    , endMode(endMode)
    , endTime(defaultLength) {}

void ModelAnimations::Animation::PlayRange(float from, float to, float newLength) {
    // An empty range has no direction, so the call is ignored and whatever was playing goes on.
    if (from == to)
        return;
    length = newLength > 0 ? newLength : defaultLength;
    time = startTime = from;
    endTime = to;
    direction = from < to ? 1 : -1;
    state = Playing;
}

void ModelAnimations::Animation::Play(float newLength) {
    length = endTime = newLength;
    time = startTime = 0;
    direction = 1;
    state = Playing;
}

void ModelAnimations::Animation::Stop() {
    time = 0;
    state = Stopped;
}

bool ModelAnimations::Animation::Advance(float seconds) {
    time += seconds * direction;
    // Multiplying by the direction lets one test serve both ways. Running from 5 down to 2, a time
    // of 1.8 gives -1.8 > -2 and is past the end, while 2.5 is not.
    if (time * direction <= endTime * direction)
        return false;
    switch (endMode) {
    case StopAtEnd:
        Stop();
        return true;
    case Loop:
        // The overshoot is kept, so the speed stays even: in a range from 0 to 4, 4.1 becomes 0.1.
        time = startTime + time - endTime;
        break;
    case PingPong:
        // Mirrored at the end: 4.1 in a range from 0 to 4 becomes 3.9, and the way back then runs
        // from 4 to 0.
        time = 2 * endTime - time;
        direction = -direction;
        std::swap(startTime, endTime);
        break;
    case HoldAtEnd:
        // The state stays Playing, so ApplyAll keeps showing the last pose, and no end is
        // reported.
        time = endTime;
        break;
    }
    return false;
}

void ModelAnimations::Animation::BindNodes(N5tNode& model) {
    for (const auto& action : actions)
        action->pose.node = model.FindByName(action->nodeName.CharPtr());
}

void ModelAnimations::Animation::ApplyActions() {
    const float position = GetPosition();
    // The share of the action that is done, from 0 to 1: between 2 and 6, position 3 gives 0.25.
    // An action without length jumps from 0 to 1 and never reaches the division.
    for (const auto& action : actions)
        action->Apply(position < action->start  ? 0
                      : position >= action->end ? 1
                                                : (position - action->start) / (action->end - action->start));
}

void ModelAnimations::Animation::RestoreActions() {
    // Last applied, first restored, so that actions on the same node unwind properly.
    for (const auto& action : std::views::reverse(actions))
        action->Restore();
}

// ---- Groups

void ModelAnimations::AnimationGroup::PlayRange(float from, float to, float newLength) {
    for (BaseAnimation* member : members)
        member->PlayRange(from, to, newLength);
    state = Playing;
}

void ModelAnimations::AnimationGroup::Play(float newLength) {
    for (BaseAnimation* member : members)
        member->Play(newLength);
    state = Playing;
}

void ModelAnimations::AnimationGroup::Restart() {
    for (BaseAnimation* member : members)
        member->Restart();
    state = Playing;
}

void ModelAnimations::AnimationGroup::Stop() {
    for (BaseAnimation* member : members)
        member->Stop();
    state = Stopped;
}

void ModelAnimations::AnimationGroup::SetFinished() {
    for (BaseAnimation* member : members)
        member->SetFinished();
    state = Finished;
}

// ---- The set

ModelAnimations::BaseAnimation* ModelAnimations::Find(const N5String& name) const {
    const auto find = [&](const auto& list) -> BaseAnimation* {
        const auto found = std::ranges::find_if(list, [&](const auto& entry) { return entry->name == name; });
        return found != list.end() ? found->get() : nullptr;
    };
    // An animation hides a group of the same name. Null when neither has it.
    BaseAnimation* const animation = find(animations);
    return animation ? animation : find(groups);
}

void ModelAnimations::Update() {
    // Counted by index with the size read anew, so that a callback may add animations. Only
    // StopAtEnd reports an end, and by then the animation is already stopped, so the callback can
    // start it again.
    for (std::size_t i = 0; i < animations.size(); ++i) {
        Animation& animation = *animations[i];
        if (animation.GetState() == Playing && animation.Advance(manager->clock.frameTime) && callbacks)
            callbacks->OnAnimationFinished(animation);
    }
}

void ModelAnimations::BindNodes(N5tNode& model) {
    for (const auto& animation : animations)
        animation->BindNodes(model);
}

void ModelAnimations::ApplyAll() {
    for (const auto& animation : animations)
        if (animation->GetState() == Playing)
            animation->ApplyActions();
}

void ModelAnimations::RestoreAll() {
    // Whatever its state, since an animation may have stopped after it was applied.
    for (const auto& animation : std::views::reverse(animations))
        animation->RestoreActions();
}
