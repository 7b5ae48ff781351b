#pragma once

#include "engine/core/text.h"
#include "engine/render/animator.h"
#include "engine/script/handle.h"

#include <memory>
#include <optional>
#include <vector>

class N5tScene;

// Keeps somebody moving. He is always in one state ("Idle", "Dialog"), which has one or more streams: each
// plays one animation after the other, and chance says which comes next. Another state begins when the
// streams have come to their ends. Scripts give the states as a table:
//
//     { 'AnimationPath' => 'Anim\\',                      // in front of all files that follow
//       'Idle' => {
//           0 => { 'stand' => { 'stand.N5A',              // a stream by its number
//                               'stand' => 0.8,           // what follows, with its probability
//                               'look' => 0.2,
//                               'Dialog' => { 'turn' => 1 } }, // and on the way to another state
//                  'look' => { 'look.N5A', 'stand' => 1 },
//                  'turn' => { 'turn.N5A' } } } }
class ComplexAnimation {
public:
    void Read(const N5cHandle& table); // all states anew

    // The model that moves; null for nobody. Further scenes move with it, such as the chair he sits on.
    void SetScene(N5tScene* scene);
    void AddScene(N5tScene& scene);

    // A name without a state changes nothing; the empty name is rest.
    void SetState(const N5String& name, bool atOnce = false);
    void SetStateLater(const N5String& name) { // when nobody looks, or with ApplyLater
        if (HasState(name))
            later = name;
    }
    void Stay() { pending.reset(); } // in the state that he was about to leave
    void ApplyLater(bool atOnce);
    void Restart(); // the state begins anew, or the one that waits

    // Once a frame: whether he is seen.
    void Update(bool seen);

    bool HasState(const N5String& name) const { return FindState(name) != nullptr; }
    const N5String& GetState() const { return current; }
    const N5String& GetRequestedState() const; // what a saved game keeps

private:
    struct Transition {
        N5String name;
        float weight;
    };
    struct Group { // transitions on the way to a state; without a name those that always hold
        N5String state;
        std::vector<Transition> transitions;
        const N5String* Pick() const;
    };
    struct Animation {
        N5String name, file;
        std::vector<Group> groups;
        const N5String* PickNext(const N5String& state) const;
    };
    struct Stream {
        int number;
        std::vector<Animation> animations;
        const Animation* playing = nullptr;
        std::unique_ptr<N5skAnimator> animator{};
    };
    struct State {
        N5String name;
        std::vector<Stream> streams;
    };

    static void NoteLostWays(const Stream& stream);
    static Animation ReadAnimation(const N5String& name, const N5String& path, const N5cHandle& entry);
    State* FindState(const N5String& name) const;
    void Begin(const N5String& name);
    void Stop();
    void Play(Stream& stream, const Animation* animation);
    void GoOn(Stream& stream);
    void SwitchWhenStill();

    std::vector<std::unique_ptr<State>> states;
    State* running = nullptr; // with a scene only
    N5String current = "Idle";
    std::optional<N5String> pending; // until the streams have ended
    N5String later;
    std::shared_ptr<N5skHash> targets; // null without a scene
};
