/*
 * Gives each test a Battlefield of its own, built with a graphics device and inside the game's
 * folder, and ways to count posted events and measure distances.
 */
#pragma once

#include "tests/ai/battlefield.h"
#include "tests/support/drawing.h"
#include "tests/support/game_files.h"

#include <algorithm>
#include <filesystem>

// Fights of the game's own ships, loaded from its folder.
class Fights : public Drawing {
protected:
    void SetUp() override {
        Drawing::SetUp();
        LayOutGame();
        std::filesystem::current_path("game");
        field = std::make_unique<Battlefield>();
    }
    void TearDown() override {
        // The battlefield goes first, while its folder and the device are still there.
        field.reset();
        std::filesystem::current_path(before);
        Drawing::TearDown();
    }

    int CountEvents(const char* type) const {
        return static_cast<int>(
            std::ranges::count_if(field->game.vm->PostedEvents(), [&](const N5cHandle& event) {
                return event.Member("type").GetString() == type;
            }));
    }
    static double GetDistance(const Ship& one, const Ship& other) {
        return (one.GetPosition() - other.GetPosition()).Length();
    }

    // Set when the fixture is built, before SetUp changes the folder, so TearDown can go back.
    const std::filesystem::path before = std::filesystem::current_path();
    std::unique_ptr<Battlefield> field;
};
