#pragma once

#include "engine/core/task.h"
#include "engine/render/animation.h"

// Plays an animation by the game's clock and poses the skeletons of its models. Either a task of the
// application, which plays whenever the frame is drawn, or a member that its owner advances:
//
//   auto targets = std::make_shared<N5skHash>();
//   targets->AddScene(&scene);
//   N5skAnimator animator("walk", 0);
//   animator.Load("Animations\\walk.N5A", targets);
//   ... in every frame:
//   animator.Advance();
//   if (animator.IsFinished())
//       animator.Restart();
class N5skAnimator : public N5aTask {
public:
    N5skAnimator(const char* name, std::uint32_t priority);

    // False when the file can't be played. Then nothing has moved, and the animator plays on what it had.
    bool Load(const char* path, std::shared_ptr<N5skHash> targets);

    void Advance(bool poses = true); // without poses it only reads on
    void Render(const N5mMatrix& view, const N5mMatrix& projection, std::uint32_t pass) override;

    bool IsFinished() const { return !animation || animation->IsFinished(); }
    void Restart();

    // Shows this moment from now on, whatever the clock says: for films that follow their sound. A negative
    // time lets the clock go on from there.
    void SetFixedTime(float seconds);

    bool playing = true;
    float speed = 1;

private:
    void Pose();

    std::unique_ptr<N5skAnimation> animation;
    double time = 0;
    double clockBase = 0; // the game's time when it was last read
    float fixedTime = -1;
};
