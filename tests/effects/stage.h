/*
 * Gives effect tests a running game, a fixed scene to draw and ways to measure the pictures. SetUp
 * builds the game with a ship in it, Step moves its clock by a chosen time, and a picture is made
 * by BeginPicture, then drawing such as DrawTasks, then EndPicture, which reads the pixels back.
 * At samples such a picture at a place of the scene and relies on the view and projection that
 * BeginPicture sets. Sheet tiles several pictures into one PNG.
 */
#pragma once

#include "app/game_app.h"
#include "effects/explosion_element.h"
#include "effects/near_far_split.h"
#include "engine/core/random.h"
#include "engine/render/model_cache.h"
#include "engine/sound/sound_system.h"
#include "player/ship_tarn.h"
#include "tests/support/drawing.h"
#include "tests/support/effects.h"

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <functional>
#include <string>

// A place where effects are seen: the camera stands 100 metres before the player's ship, which is not drawn,
// and looks at it. Behind it the sky is dark on the left and a planet bright on the right.
class Stage : public Drawing {
protected:
    explicit Stage(UINT width = 256, UINT height = 192)
        : Drawing(width, height) {}

    void SetUp() override {
        Drawing::SetUp();
        UseGameEffects();
        for (const char* name : {"Resources", "Models", "Sound", "psh", "vsh"})
            LinkContent(name);
        SetThreadTextureOptions(TextureFileLevels | TextureQualityFull);
        game = std::make_unique<GameApp>();
        game->settingsPath = GAME_FOLDER "/tarn.ini";
        game->clock.fixedStepMode = true;
        ship = new ShipTarn(*game);
        ship->SetOrientation({});
        game->playerShip = ship;
        game->AddTask(ship);
        // Each test starts from one seed, so that chance does not change its pictures from run to
        // run.
        SeedRandom(5);
        nearFarSplit = {1e6f, true};
    }
    // The game goes before the models and effects, and Drawing, which was set up first, is torn
    // down last.
    void TearDown() override {
        game.reset();
        ModelCache::Destroy();
        ReleaseAllEffects();
        Drawing::TearDown();
    }

    void Step(float seconds) {
        game->clock.fixedStep = seconds;
        // The qualified name runs the base class's Tick, whatever GameApp itself overrides.
        game->N5aApplication::Tick(0);
    }

    // What the frame and the location do for whatever they draw.
    void BeginPicture(D3DCOLOR sky = 0x05070D, D3DCOLOR planet = 0xB8C4D0) {
        DevBeginScene();
        DevApplyStagePreset(0);
        DevClear(ClearTarget | ClearDepth | ClearStencil, 0);
        DevSetDepthTest(0);
        DevSetRenderState(StateLighting, 0);
        DevSetTexture(nullptr, 0);
        // The colours come without alpha, so it is made opaque here. Depth test and lighting are
        // off meanwhile, so that the background neither hides what follows nor is shaded.
        DrawRectangle(0, 0, float(Width) / 2, float(Height), sky | 0xFF000000);
        DrawRectangle(float(Width) / 2, 0, float(Width), float(Height), planet | 0xFF000000);
        DevSetDepthTest(1);
        DevSetRenderState(StateLighting, 1);
        N5mMatrix projection;
        DevSetTransform(TransformProjection, N5mMatrix::PerspectiveFov(projection, 1, 4. / 3, 1, 5000), 1);
        DevSetTransform(TransformView, view);
        DevSetTransform(TransformWorld, {});
    }
    void DrawTasks(std::uint32_t mask = ExplosionElement::LocationMask | ExplosionElement::SplitMask) {
        game->RenderTasks(view, {}, 0, mask);
    }
    Picture EndPicture() {
        DevEndScene();
        return Read();
    }
    Picture EmptyDistortion() {
        BeginPicture(0x0000FF, 0x0000FF);
        return EndPicture();
    }
    Picture EmptyPicture() {
        BeginPicture();
        return EndPicture();
    }

    // The mean colour around a place of the scene, in metres beside the ship: red, green, blue from 0 to 255.
    struct Seen {
        int r = 0, g = 0, b = 0;
        int Sum() const { return r + g + b; }
    };
    Seen At(const Picture& picture, float x, float y, float radius = 0) const {
        N5mVector place{x, y, 0};
        place.TransformPointSelf(view);
        // Half the width spans tan(0.5) at unit depth, as the projection's field of view is 1
        // radian: 256 pixels at 100 metres give 128 / 0.546 / 100, about 2.3 pixels a metre. The
        // height uses the same scale, which needs pictures of 4 to 3.
        const float scale = float(Width) / 2 / std::tan(0.5f) / place.z;
        const int middleX = int(float(Width) / 2 + place.x * scale), reach = int(radius * scale),
                  middleY = int(float(Height) / 2 - place.y * scale),
                  count = (2 * reach + 1) * (2 * reach + 1);
        // The square is not cut at the picture's edges here, so place and radius must keep it
        // inside; radius 0 reads one pixel.
        Seen sum;
        for (int pixelY = middleY - reach; pixelY <= middleY + reach; ++pixelY)
            for (int pixelX = middleX - reach; pixelX <= middleX + reach; ++pixelX) {
                const D3DCOLOR colour = picture.At(UINT(pixelX), UINT(pixelY));
                sum.r += int(colour >> 16 & 255);
                sum.g += int(colour >> 8 & 255);
                sum.b += int(colour & 255);
            }
        return {sum.r / count, sum.g / count, sum.b / count};
    }

    N5sSystem sounds{IDirectSound8::Pulled};
    std::unique_ptr<GameApp> game;
    ShipTarn* ship = nullptr;
    N5mMatrix view = N5mMatrix().TranslationXYZ(0, 0, 100);
};

// Pictures side by side, to be looked at.
class Sheet {
public:
    explicit Sheet(unsigned columns)
        : columns(columns) {}

    void Add(const Picture& picture) { pictures.push_back(picture); }
    void Save(const std::string& path) const {
        if (pictures.empty())
            return;
        // The first picture's size counts for all, and the rows are rounded up: 5 pictures in 4
        // columns give (5 + 3) / 4 = 2.
        const UINT width = pictures[0].width, height = pictures[0].height,
                   rows = UINT((pictures.size() + columns - 1) / columns);
        Picture sheet{width * columns, height * rows, std::vector<D3DCOLOR>(width * columns * height * rows)};
        // In 4 columns, picture 5 goes to row 5 / 4 = 1 and column 5 % 4 = 1; cells left over stay
        // zero.
        for (std::size_t i = 0; i < pictures.size(); ++i)
            for (UINT y = 0; y < height; ++y)
                std::copy_n(&pictures[i].pixels[y * width], width,
                            &sheet.pixels[(i / columns * height + y) * sheet.width + i % columns * width]);
        sheet.SavePng(path);
    }

private:
    const unsigned columns;
    std::vector<Picture> pictures;
};
