#pragma once

#include "engine/core/matrix.h"

#include <bitset>
#include <cstdint>
#include <optional>

struct N5wPoint;

// The eye in a room. Up is +Z. The player turns it with the right mouse button or the arrow keys, or by
// holding the left one: then it turns towards the cursor.
class RoomCamera {
public:
    static constexpr double Aspect = 4. / 3;
    static constexpr float NormalFov = 1.0471976f, NearFov = 0.5235988f; // radians

    N5mVector eye{-8.7f, -19.5f, 1.7f};
    float fov = NormalFov;

    enum Control { Moves = 1, Turns = 2, Zooms = 4 };
    int control = Turns;   // what the player may do; 0 while a dialog has the camera
    bool isFilmed = false; // by the mission: meanwhile he does nothing

    // Pitch, yaw and roll in radians; the roll is kept and not used. At a pitch of -pi/2 the eye looks
    // straight ahead, at -pi straight up.
    const N5mVector& GetRotation() const { return rotation; }
    void SetRotation(const N5mVector& angles);
    N5mVector GetDirection() const;
    void SetDirection(const N5mVector& direction); // of any length above 0

    N5mMatrix GetTransform() const; // from the room's directions into the camera's
    N5mMatrix GetView() const;
    N5mMatrix GetProjection() const;

    // To somebody or something, and back to where it stood before the first of these ways.
    struct Place {
        N5mVector eye, rotation;
    };
    std::optional<Place> left;
    void GoTo(const N5mVector& place);
    bool GoBack();                        // whether there was a way back
    void StandAt(const N5mVector& place); // from now on

    // ---- The player's hands

    void OnInput(std::uint32_t type, float value, float frameTime); // of the mouse
    void Update(float time, const N5wPoint& cursor, const std::bitset<256>& heldKeys);
    void LetGo();     // of the mouse's buttons: somebody else hears of their end
    bool TakeClick(); // whether a short click has just ended, or any on something that can be clicked
    void PointAt(bool something) { pointsAtSomething = something; }

private:
    bool Allows(Control what) const { return !isFilmed && control & what; }
    void Turn(float pitch, float yaw);
    void Move(float time);

    N5mVector rotation{-1.5707964f, 3.1415927f, 0};
    std::bitset<256> keys;  // that are held for it, by scan code
    std::bitset<8> buttons; // of the mouse
    float clickTime = 0;    // seconds in which a release still is a click
    bool clicked = false;
    bool pressMayClick = false; // in a talk it passes a line, which may be the last
    // Whoever presses the left button on something means that, however long he does it; all others turn the
    // eye.
    bool pointsAtSomething = false, pressesSomething = false;
};
