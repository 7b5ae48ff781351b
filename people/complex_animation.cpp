/*
 * Reads a person's states from a script table and plays them, each stream with an animator of its
 * own. Read and SetScene both finish in Begin, which starts the streams on their first animations.
 * From then on Update advances the animators, GoOn picks what follows a finished one, and
 * SwitchWhenStill begins the pending state once all streams rest. A wanted state waits in
 * `pending` for the streams to end, or in `later` for a moment when nobody looks. Streams point
 * into `states`, so Stop must come before these change.
 */
#include "people/complex_animation.h"

#include "engine/core/random.h"
#include "engine/script/values.h"
#include "world/read_values.h"

#include <algorithm>

// ---- Reading

void ComplexAnimation::Read(const N5cHandle& table) {
    Stop();
    states.clear();
    // Calls back for each entry, with the path that holds there.
    const auto read = [](const N5cHandle& entries, N5String path, const auto& take) {
        NeedTable(entries);
        for (std::uint32_t i = 0; i < entries.Count(); ++i)
            if (entries.KeyAt(i).GetString() == "AnimationPath")
                path = entries.ValueAt(i).GetString();
            else
                take(entries.KeyAt(i), entries.ValueAt(i), path);
    };
    read(table, {}, [&](const N5cHandle& name, const N5cHandle& streams, const N5String& path) {
        const BeingRead reading("state", name.GetString());
        State& state = *states.emplace_back(std::make_unique<State>(State{name.GetString(), {}}));
        read(streams, path, [&](const N5cHandle& number, const N5cHandle& animations, const N5String& path) {
            Stream& stream = state.streams.emplace_back(Stream{static_cast<int>(number.GetNumber()), {}});
            read(animations, path, [&](const N5cHandle& key, const N5cHandle& entry, const N5String& path) {
                stream.animations.push_back(ReadAnimation(key.GetString(), path, entry));
            });
            // Only when the stream is complete, since an animation may lead to one further down in
            // the table.
            NoteLostWays(stream);
        });
    });
    // The state of the same name begins anew if the new table has it; a pending change is
    // forgotten.
    Begin(current);
}

// A person who takes one stands still from then on.
void ComplexAnimation::NoteLostWays(const Stream& stream) {
    for (const Animation& animation : stream.animations)
        for (const Group& group : animation.groups)
            for (const Transition& transition : group.transitions)
                if (std::ranges::find(stream.animations, transition.name, &Animation::name) ==
                    stream.animations.end())
                    NoteMistake("'" + std::string(animation.name) + "' leads to '" +
                                std::string(transition.name) + "', which isn't there");
}

ComplexAnimation::Animation ComplexAnimation::ReadAnimation(const N5String& name, const N5String& path,
                                                            const N5cHandle& entry) {
    NeedTable(entry);
    // Entry 0 is the file. Group 0 has no state and takes the transitions with plain numbers; a
    // nested table fills the group of the state that is its key.
    Animation animation{name, path + entry.ValueAt(0).GetString(), {Group{}}};
    for (std::uint32_t i = 1; i < entry.Count(); ++i) {
        const N5String key = entry.KeyAt(i).GetString();
        const N5cHandle value = entry.ValueAt(i);
        if (value.Count() == 0) {
            animation.groups[0].transitions.push_back({key, static_cast<float>(value.GetNumber())});
            continue;
        }
        auto group = std::ranges::find(animation.groups, key, &Group::state);
        if (group == animation.groups.end())
            group = animation.groups.insert(group, Group{key, {}});
        for (std::uint32_t j = 0; j < value.Count(); ++j)
            group->transitions.push_back(
                {value.KeyAt(j).GetString(), static_cast<float>(value.ValueAt(j).GetNumber())});
    }
    // What has no probability shares the rest.
    for (Group& group : animation.groups) {
        // A negative weight stands for a missing probability. Beside one of 0.5, two such
        // transitions get (1 - 0.5) / 2 = 0.25 each.
        float rest = 1, without = 0;
        for (const Transition& transition : group.transitions)
            transition.weight < 0 ? ++without : rest -= transition.weight;
        for (Transition& transition : group.transitions)
            if (transition.weight < 0)
                transition.weight = rest / without;
    }
    return animation;
}

// ---- What comes next

const N5String* ComplexAnimation::Group::Pick() const {
    // The draw is used up weight by weight: with 0.8 and 0.2, a draw of 0.9 leaves 0.1 after the
    // first and falls below zero at the second. If the weights add up to less than the draw,
    // nothing is picked.
    float chance = RandomFraction();
    for (const Transition& transition : transitions)
        if ((chance -= transition.weight) <= 0)
            return &transition.name;
    return nullptr;
}

const N5String* ComplexAnimation::Animation::PickNext(const N5String& state) const {
    // The search leaves out group 0, which is the fallback: it decides when the state has no
    // group, and also when that group picks nothing.
    const auto group = std::ranges::find(groups.begin() + 1, groups.end(), state, &Group::state);
    const N5String* next = group != groups.end() ? group->Pick() : nullptr;
    return next ? next : groups[0].Pick();
}

void ComplexAnimation::Play(Stream& stream, const Animation* animation) {
    stream.playing = animation;
    stream.animator.reset();
    if (!animation)
        return;
    stream.animator = std::make_unique<N5skAnimator>("animator", 0);
    // After a failed load the stream counts as still, so it doesn't hold up SwitchWhenStill.
    if (!stream.animator->Load(animation->file.CharPtr(),
                               targets)) // he rests, and may still change his state
        Play(stream, nullptr);
}

// Before another state the stream with the highest number ends; the others lead on towards the new state.
void ComplexAnimation::GoOn(Stream& stream) {
    const auto isAbove = [&](const Stream& other) { return other.number > stream.number; };
    const N5String* next = nullptr;
    // With streams 0 and 1 and a pending state, stream 1 gets no next animation and rests. Stream
    // 0 goes on picking by the pending state's name until it finds nothing to play.
    if (!pending || std::ranges::any_of(running->streams, isAbove))
        next = stream.playing->PickNext(pending.value_or(""));
    const auto found =
        next ? std::ranges::find(stream.animations, *next, &Animation::name) : stream.animations.end();
    Play(stream, found == stream.animations.end() ? nullptr : &*found);
}

// ---- States

ComplexAnimation::State* ComplexAnimation::FindState(const N5String& name) const {
    const auto found = std::ranges::find_if(states, [&](const auto& state) { return state->name == name; });
    return found == states.end() ? nullptr : found->get();
}

const N5String& ComplexAnimation::GetRequestedState() const {
    // A pending rest, the empty name, isn't reported: the caller gets `current` instead.
    return !later.IsEmpty() ? later : pending && !pending->IsEmpty() ? *pending : current;
}

void ComplexAnimation::Stop() {
    if (running)
        for (Stream& stream : running->streams)
            Play(stream, nullptr);
    running = nullptr;
}

void ComplexAnimation::Begin(const N5String& name) {
    Stop();
    current = name;
    pending.reset();
    // Without a scene only the name is kept, and SetScene begins the state.
    if (!targets)
        return;
    running = FindState(current);
    if (running)
        for (Stream& stream : running->streams)
            if (!stream.animations.empty())
                Play(stream, &stream.animations[0]);
}

void ComplexAnimation::SetState(const N5String& name, bool atOnce) {
    const N5String wanted = name; // may be one of our own
    // A new request calls off the one for later, even if its own state turns out to be unknown.
    later = "";
    if (wanted == current && !atOnce) {
        // Asking for the state he is in cancels a change that still waits.
        pending.reset();
        return;
    }
    if (!wanted.IsEmpty() && !HasState(wanted))
        return;
    // If nothing runs there are no ends to wait for, so the new state begins here.
    if (running && !atOnce)
        pending = wanted;
    else
        Begin(wanted);
}

void ComplexAnimation::ApplyLater(bool atOnce) {
    if (!later.IsEmpty())
        SetState(later, atOnce);
}

void ComplexAnimation::Restart() { Begin(N5String(pending.value_or(current))); }

void ComplexAnimation::SwitchWhenStill() {
    // A stream without animations never plays and counts as still.
    const auto isStill = [](const Stream& stream) { return !stream.playing; };
    if (pending && running && std::ranges::all_of(running->streams, isStill))
        Restart();
}

void ComplexAnimation::Update(bool seen) {
    if (!seen)
        ApplyLater(true);
    if (!running)
        return;
    for (Stream& stream : running->streams) {
        if (!stream.animator)
            continue;
        // Unseen, an animation stands where it was, but one that has finished is still followed by
        // the next.
        if (seen)
            stream.animator->Advance();
        if (stream.animator->IsFinished())
            GoOn(stream);
    }
    // After the loop, since Begin changes `running`, whose streams the loop goes through.
    SwitchWhenStill();
}

// ---- Models

void ComplexAnimation::SetScene(N5tScene* scene) {
    Stop();
    if (scene)
        AddScene(*scene);
    else
        targets.reset();
    // A copy, as the result may refer to `later`, which is cleared next.
    const N5String next = GetRequestedState();
    later = "";
    // A pending rest is looked up here because GetRequestedState hides it.
    Begin(pending && pending->IsEmpty() ? N5String() : next);
}

void ComplexAnimation::AddScene(N5tScene& scene) {
    if (!targets)
        targets = std::make_shared<N5skHash>();
    targets->AddScene(&scene);
}
