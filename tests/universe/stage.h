#pragma once

#include "app/game_app.h"
#include "engine/render/effect.h"
#include "engine/render/texture_loading.h"
#include "tests/support/drawing.h"
#include "tests/support/game_files.h"

#include <filesystem>
#include <optional>

constexpr double TernaRadius = 6000; // kilometres

// A screen as large as the game's, in the game's folder. Pictures are saved beside the test program's other
// files, to be looked at.
class Stage : public Drawing {
protected:
    Stage()
        : Drawing(1024, 768) {}

    void SetUp() override {
        start = std::filesystem::current_path();
        Drawing::SetUp();
        LayOutGame();
        std::filesystem::current_path("game");
        SetEffectFolder("FX\\N5DI\\");
        SetThreadTextureOptions(TextureFileLevels | TextureQualityFull);
        game.emplace();
        game->clock.fixedStepMode = true;
        game->clock.fixedStep = 0.3f; // eyes get used to the light quickly
    }
    void TearDown() override {
        game.reset();
        std::filesystem::current_path(start);
        Drawing::TearDown();
    }

    static N5mMatrix LookTo(const N5mVector& direction, const N5mVector& up = {0, 1, 0}) {
        N5mMatrix view;
        return N5mMatrix::LookAt(view, {}, direction, up);
    }
    static N5mMatrix Lens(double nearPlane, double farPlane, double degrees = 60) {
        N5mMatrix projection;
        return N5mMatrix::PerspectiveFov(projection, degrees * 0.0174532925, 4. / 3, nearPlane, farPlane);
    }

    Picture Save(const std::string& name) {
        Picture picture = Read();
        picture.SavePng((start / name).string());
        return picture;
    }

    std::optional<GameApp> game; // with nothing in it
    std::filesystem::path start;
};
