#pragma once

#include "engine/core/task.h"
#include "engine/core/text.h"
#include "engine/render/node_pose.h"

#include <memory>
#include <vector>

class AnimationText;
class File;

// Moves the nodes of a model: a landing gear, a drill, a tower that unfolds. Its owner sets the manager,
// calls Update once a frame, and draws between ApplyAll and RestoreAll:
//
//   animations.BindNodes(*model);
//   animations.ApplyAll();
//   model->Draw();
//   animations.RestoreAll();
//
// Times are in seconds.
class ModelAnimations : public N5aTask {
public:
    // ---- What happens to one node. Start and end are fractions of the animation's length.

    class Action {
    public:
        // "rotate", "move" or "scale"; null for any other name.
        static std::unique_ptr<Action> Create(std::string_view typeName);

        Action(float start, float end, const N5String& nodeName)
            : start(start)
            , end(end)
            , nodeName(nodeName) {}
        virtual ~Action() = default;

        void Apply(float fraction) { pose.Apply(GetMotion(fraction)); } // 0 to 1
        void Restore() { pose.Restore(); }
        virtual bool Read(AnimationText& text) = 0; // false when a value is missing

        float start, end;
        N5String nodeName;
        NodePose pose;

    protected:
        virtual N5mMatrix GetMotion(float fraction) const = 0; // in the node's own coordinates
    };

    class RotateAction : public Action {
    public:
        RotateAction(float start, float end, const N5String& nodeName, const N5mVector& axis, float to,
                     float from = 0)
            : Action(start, end, nodeName)
            , axis(axis)
            , to(to)
            , from(from) {}
        bool Read(AnimationText& text) override;

    protected:
        N5mMatrix GetMotion(float fraction) const override;

    private:
        N5mVector axis;
        float to, from; // degrees
    };

    // Goes from one vector to another.
    class VectorAction : public Action {
    public:
        bool Read(AnimationText& text) override;

    protected:
        VectorAction(float start, float end, const N5String& nodeName, const N5mVector& to,
                     const N5mVector& from)
            : Action(start, end, nodeName)
            , to(to)
            , from(from) {}
        N5mVector GetVector(float fraction) const { return from + (to - from) * fraction; }

    private:
        N5mVector to, from;
    };

    class MoveAction : public VectorAction {
    public:
        MoveAction(float start, float end, const N5String& nodeName, const N5mVector& to,
                   const N5mVector& from = {})
            : VectorAction(start, end, nodeName, to, from) {}

    protected:
        N5mMatrix GetMotion(float fraction) const override;
    };

    class ScaleAction : public VectorAction {
    public:
        ScaleAction(float start, float end, const N5String& nodeName, const N5mVector& to,
                    const N5mVector& from = {1, 1, 1})
            : VectorAction(start, end, nodeName, to, from) {}

    protected:
        N5mMatrix GetMotion(float fraction) const override;
    };

    // How something gets from 0 to 1. No action uses one: they go straight.
    class Interpolator {
    public:
        static std::unique_ptr<Interpolator> Create(std::string_view typeName); // "scurve", or null

        virtual ~Interpolator() = default;
        virtual float Evaluate(float x) const = 0;
        virtual bool Read(AnimationText& /*text*/) { return true; }
    };

    class SCurve : public Interpolator {
    public:
        float Evaluate(float x) const override { return x * x * (3 - 2 * x); }
    };

    // ---- Animations

    enum State { Stopped = 0, Playing = 1, Finished = 2 };
    enum EndMode { StopAtEnd = 0, Loop = 1, PingPong = 2, HoldAtEnd = 3 };

    class BaseAnimation {
    public:
        explicit BaseAnimation(const N5String& name)
            : name(name) {}
        virtual ~BaseAnimation() = default;
        BaseAnimation(const BaseAnimation&) = delete;
        BaseAnimation& operator=(const BaseAnimation&) = delete;

        virtual void PlayRange(float from, float to, float newLength) = 0; // a length of 0 or less: its own
        virtual void Play(float newLength) = 0;
        virtual void Restart() = 0;
        virtual void Stop() = 0;
        virtual void SetFinished() { state = Finished; }
        State GetState() const { return state; }
        virtual float GetPosition() const { return 0; } // 0 to 1
        virtual void SetPosition(float /*fraction*/) {}

        const N5String name;

    protected:
        State state = Stopped;
    };

    class Animation : public BaseAnimation {
    public:
        Animation(const N5String& name, float defaultLength, EndMode endMode);

        void AddAction(std::unique_ptr<Action> action) { actions.push_back(std::move(action)); }
        // Actions as a text, up to the closing brace:
        //   0.5-1 Gear01 , Gear02 rotate x 0>90
        //   all   Hatch           move 0 0 1.5
        // False for a text that is damaged; then nothing is added.
        bool Read(File& file);

        void PlayRange(float from, float to, float newLength) override;
        void Play(float newLength) override;
        void Restart() override { Play(defaultLength); }
        void Stop() override;
        float GetPosition() const override { return length != 0 ? time / length : 0; }
        void SetPosition(float fraction) override { time = fraction * length; }
        float GetTime() const { return time; }
        float GetDefaultLength() const { return defaultLength; }

        bool Advance(float seconds); // true when it stopped at its end
        void BindNodes(N5tNode& model);
        void ApplyActions();
        void RestoreActions();

    private:
        const float defaultLength;
        float length;
        const EndMode endMode;
        float startTime = 0, endTime, time = 0;
        float direction = 0; // 1, -1 or, before the first play, 0
        std::vector<std::unique_ptr<Action>> actions;
    };

    // Plays animations together.
    class AnimationGroup : public BaseAnimation {
    public:
        using BaseAnimation::BaseAnimation;

        void AddAnimation(BaseAnimation& animation) { members.push_back(&animation); }

        void PlayRange(float from, float to, float newLength) override;
        void Play(float newLength) override;
        void Restart() override;
        void Stop() override;
        void SetFinished() override;

    private:
        std::vector<BaseAnimation*> members; // not owned
    };

    // ---- The set

    class Callbacks {
    public:
        virtual void OnAnimationFinished(Animation& animation) = 0; // it stopped at its end

    protected:
        ~Callbacks() = default;
    };

    ModelAnimations()
        : N5aTask("ani", 1, 1) {}

    void Add(std::unique_ptr<Animation> animation) { animations.push_back(std::move(animation)); }
    void Add(std::unique_ptr<AnimationGroup> group) { groups.push_back(std::move(group)); }
    void Clear() {
        groups.clear();
        animations.clear();
    }
    BaseAnimation* Find(const N5String& name) const; // animations come before groups

    void Update() override;
    void BindNodes(N5tNode& model);
    void ApplyAll();
    void RestoreAll();

    Callbacks* callbacks = nullptr;

private:
    std::vector<std::unique_ptr<Animation>> animations;
    std::vector<std::unique_ptr<AnimationGroup>> groups;
};
