/*
 * Moves the room's camera between a speaker and the room, either by a cut that fades in or by a
 * widening view. ShowSpeaker() and ShowRoom() choose the move, and Update() carries it on until it
 * is still.
 */
#include "interiors/talk_camera.h"

#include <algorithm>

void TalkCamera::ShowSpeaker(const N5mVector& head) {
    constexpr float higher = 0.05f; // for each metre of the way: what he says stands below his chin
    const N5mVector way = head - camera.eye;
    camera.SetDirection(way - N5mVector{0, 0, higher * way.Length()});
    camera.fov = RoomCamera::NearFov;
    move = Fades;
    elapsed = 0;
}

void TalkCamera::ShowRoom() {
    elapsed = 0;
    fovBefore = camera.fov;
    move = camera.GoBack() ? Fades : Widens;
    if (move == Fades)
        camera.fov = RoomCamera::NormalFov;
}

float TalkCamera::Update(float time) {
    if (move == Fades)
        return Fade(time);
    if (move == Widens)
        Widen(time);
    return 1;
}

// The new picture starts at half, holds for 0.3 seconds and then grows evenly: after 0.9 seconds
// it is at 0.75.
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
    // Starts and ends gently: a quarter of the time gives about 0.16 of the way, half the time
    // gives half.
    camera.fov = fovBefore + (RoomCamera::NormalFov - fovBefore) * part * part * (3 - 2 * part);
    if (part >= 1)
        move = Still;
}
