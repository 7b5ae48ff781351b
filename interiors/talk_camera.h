#pragma once

#include "interiors/room_camera.h"

// Shows who speaks: turns the eye to him at once, near by, while the picture before fades away. Afterwards
// the player is back where he stood, or the view widens again.
class TalkCamera {
public:
    explicit TalkCamera(RoomCamera& camera)
        : camera(camera) {}

    void ShowSpeaker(const N5mVector& head);
    void ShowRoom();
    bool IsMoving() const { return move != Still; }

    // Gives how much of the picture is new; 1 at the end.
    float Update(float time);

private:
    enum Move { Still, Fades, Widens };

    float Fade(float time);
    void Widen(float time);

    RoomCamera& camera;
    Move move = Still;
    float elapsed = 0; // seconds
    float fovBefore = RoomCamera::NormalFov;
};
