/*
 * Feeds a RoomCamera with input events and time steps directly, without starting the game.
 * Presses, releases and mouse movement go in through OnInput, and time passes through Update. The
 * results are read from GetRotation and TakeClick: a press ends either as a click or as a turn of
 * the eye.
 */
#include "interiors/room_camera.h"

#include "engine/core/input_events.h"
#include "engine/gui/window.h"

#include <gtest/gtest.h>

// Not in a film of the mission.
TEST(RoomCamera, IsTurnedByTheMouse) {
    constexpr std::uint32_t right = 1;
    for (const bool isFilmed : {false, true}) {
        RoomCamera camera;
        camera.isFilmed = isFilmed;
        const float before = camera.GetRotation().y;
        camera.OnInput(MousePressed + right, 0, 0.05f);
        camera.OnInput(MouseX, 10, 0.05f);
        // One comparison covers both cases: in a film the angle stays as it was, otherwise it has
        // to change.
        EXPECT_EQ(camera.GetRotation().y == before, isFilmed);
    }
}

// Or the talk that it ended would begin again.
TEST(RoomCamera, TakesNoClickThatBeganInATalk) {
    constexpr std::uint32_t left = 0;
    RoomCamera camera;
    camera.PointAt(true);
    // Control 0 is the state during a talk. The press falls into it and the release comes after
    // Turns is back, so the two must not add up to a click.
    camera.control = 0;
    camera.OnInput(MousePressed + left, 0, 0.05f);
    camera.control = RoomCamera::Turns;
    camera.OnInput(left, 0, 0.05f);
    EXPECT_FALSE(camera.TakeClick());
}

// Whoever presses a little longer than others means the same. Beside people and things the eye turns instead.
TEST(RoomCamera, TakesClicksOfAnyLengthOnWhatCanBeClicked) {
    constexpr std::uint32_t left = 0;
    for (const float frame : {1 / 20.f, 1 / 60.f, 1 / 200.f})
        for (const float seconds : {0.1f, 0.6f, 2.0f})
            for (const bool pointsAtSomebody : {true, false}) {
                SCOPED_TRACE(std::to_string(frame) + " " + std::to_string(seconds));
                RoomCamera camera;
                const float before = camera.GetRotation().y;
                camera.PointAt(pointsAtSomebody);
                camera.OnInput(MousePressed + left, 0, frame);
                for (float time = 0; time < seconds; time += frame)
                    camera.Update(frame, {80, 50}, {});
                camera.OnInput(left, 0, frame);
                // Of the three durations 0.1 is short, while 0.6 and 2.0 are long. A long press
                // beside people turns the eye and gives no click.
                const bool isShort = seconds < 0.3f;
                EXPECT_EQ(camera.TakeClick(), isShort || pointsAtSomebody);
                EXPECT_EQ(camera.GetRotation().y == before, isShort || pointsAtSomebody);
            }
}
