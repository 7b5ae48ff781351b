/*
 * Runs a jump as a small state machine around the ordinary cruiser. Jump stores a goal and starts
 * a flash, Update moves the flash on and hides the ship, and when it is over the goal waits for
 * TakeGoal. The new object is told to Arrive and begins its own flash once it has a model. While
 * the ship isn't present, its updates and drawing are reduced to what the flash and its orbit
 * need.
 */
#include "stations/hyper_cruiser.h"

#include "objects/game_scene.h"
#include "world/station.h"

void HyperCruiser::Jump(const Goal& newGoal) {
    // Without a model, during a flash or before its arrival there is nothing to show, so the goal
    // can be taken at once.
    const bool isSeen = HasModel() && !flash && !arrives;
    goal = newGoal;
    leaves = !isSeen;
    if (isSeen)
        Begin(JumpFlash::Departure);
}

void HyperCruiser::Begin(JumpFlash::Kind kind) {
    flash.emplace(kind);
    flashTime = 0;
}

void HyperCruiser::AbortFlash() {
    present = true;
    arrives = false;
    flash.reset();
    // Without a goal it was arriving, and is simply there now.
    if (!goal)
        return;
    goal->withFlash = false;
    leaves = true;
}

std::optional<HyperCruiser::Goal> HyperCruiser::TakeGoal() {
    if (!leaves)
        return {};
    leaves = false;
    flash.reset();
    present = true;
    if (auto* const record = dynamic_cast<dmStation*>(GetDescription()))
        record->JumpLocation = {}; // as a saved game may have left it: he would jump there once more
    return std::exchange(goal, {});
}

void HyperCruiser::Arrive() {
    present = false;
    arrives = true;
}

// ---- A frame

void HyperCruiser::ResumeSavedJump() {
    auto* const record = dynamic_cast<dmStation*>(GetDescription());
    // Taking the name out of the record keeps the same jump from starting again in the next frame.
    const N5String saved = record ? std::exchange(record->JumpLocation, {}) : N5String();
    if (!saved.IsEmpty() && !goal) // else the game was saved in the middle of this jump, and goes on
        Jump({saved, record->JumpPosition, record->JumpOnGround != 0});
}

void HyperCruiser::MoveFlashOn() {
    flashTime += game.clock.frameTime;
    present = !flash->HidesShip(flashTime);
    if (!flash->IsOver(flashTime))
        return;
    flash.reset();
    // A goal tells departure from arrival: with one the ship stays hidden until it is taken away,
    // without one it is there again.
    leaves = goal.has_value();
    present = !leaves;
}

void HyperCruiser::Update() {
    if (HasModel() && !IsDestroyed()) {
        // The request to arrive stays until there is a model, because the flash is drawn with it.
        if (std::exchange(arrives, false))
            Begin(JumpFlash::Arrival);
        ResumeSavedJump();
    }
    if (flash)
        MoveFlashOn();
    if (present)
        Cruiser::Update();
    else
        LocalObjectAnimation::Update(); // it goes on round the planet
}

void HyperCruiser::SaveToDescription() {
    Cruiser::SaveToDescription();
    auto* const record = dynamic_cast<dmStation*>(GetDescription());
    if (!record || !goal)
        return;
    record->JumpLocation = goal->location;
    record->JumpPosition = goal->position;
    record->JumpOnGround = goal->onGround;
}

// ---- Drawing

void HyperCruiser::Render(DWORD flags, DrawExtra extra) {
    if (present)
        Cruiser::Render(flags, extra);
    // The flash is drawn even while the ship itself is hidden.
    if (flash && HasModel() && !(flags & DrawWithCallback))
        flash->Draw(flashTime, *GetModelNode());
}

void HyperCruiser::RenderEffects() {
    if (present)
        Cruiser::RenderEffects();
}
