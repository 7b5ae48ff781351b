#include "interiors/talk_camera.h"

#include <algorithm>

void TalkCamera::ShowSpeaker(const N5mVector& head) {
    camera.SetDirection(head - camera.eye);
    camera.fov = RoomCamera::NearFov;
    move = ToSpeaker;
    elapsed = 0;
}

void TalkCamera::ShowRoom() {
    move = ToRoom;
    elapsed = 0;
    fovBefore = camera.fov;
}

float TalkCamera::Update(float time) {
    if (move == ToSpeaker)
        return Fade(time);
    if (move == ToRoom)
        Widen(time);
    return 1;
}

float TalkCamera::Fade(float time) {
    constexpr float hold = 0.3f, end = 1.5f, start = 0.5f;
    elapsed += time;
    if (elapsed <= end)
        return start + (1 - start) * std::max(elapsed - hold, 0.f) / (end - hold);
    move = Still;
    return 1;
}

void TalkCamera::Widen(float time) {
    constexpr float length = 0.8f;
    elapsed += time;
    const float part = std::min(elapsed / length, 1.f);
    camera.fov = fovBefore + (RoomCamera::NormalFov - fovBefore) * part * part * (3 - 2 * part);
    if (part >= 1)
        move = Still;
}
