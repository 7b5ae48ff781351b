#pragma once

#include "app/game_app.h"
#include "engine/render/device.h"
#include "game/hud.h"
#include "objects/location.h"
#include "objects/ship_passes.h"
#include "player/gun_post.h"
#include "player/ship_tarn.h"

// For those who draw a running game: frame.cpp the picture as a whole, space_view.cpp what is seen outside.

// What one frame finds at its start.
struct Frame {
    explicit Frame(GameApp& game)
        : game(game)
        , ship(game.playerShip)
        , location(*game.starSystem)
        , inRoom(game.innerObject && game.innerObject->IsRoomActive())
        , tower(FindGunPost(game.innerObject))
        , furtherMonitor(game.multiplayer.IsFurtherMonitor())
        , hasEffect(game.screenEffect && game.details.IsEnabled(Details::Effects) &&
                    !game.capturingSavePicture)
        , altitude(ship ? ship->GetLandingHeight() : LowHeight) {}

    GameApp& game;
    ShipTarn* const ship;
    TarnLocation& location;
    const bool inRoom;
    const GunPost* const tower;
    const bool furtherMonitor;
    const bool hasEffect;
    const float altitude;
    N5mMatrix projection;  // of what is near the ship
    bool isByLens = false; // it is the ship's own, which also shows what is round the player

    bool IsWindowOpen() const { return game.hudMenu && game.hudMenu->IsMenuActive(); }
    bool ShowsSun() const { return !location.HasStar(); } // else a star of the location stands there
};

constexpr DWORD Black = DevMakeColor(0, 0, 0, 255);

void DrawSpace(Frame& frame); // the sky, the star system and what is near, round the player's cabin

// ---- What both do to the picture

void DrawBars(Frame& frame); // of a film
void BeginCapture(Frame& frame);
void EndCaptureWithBloom(Frame& frame);
void ClearPicture(); // what is drawn to from now on
void ReflectSurroundings(Frame& frame);
