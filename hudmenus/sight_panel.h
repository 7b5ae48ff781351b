#pragma once

#include "hudmenus/captions.h"
#include "hudmenus/shaded_texts.h"
#include "windows/screen_quads.h"

#include <array>
#include <utility>
#include <vector>

class RunningGame;
class ShipTarn;
class Weapon;

// What the pilot has before his eyes: the sight, and round it what the ship has left.
class SightPanel {
public:
    explicit SightPanel(RunningGame& game);
    ~SightPanel();
    SightPanel(const SightPanel&) = delete;
    SightPanel& operator=(const SightPanel&) = delete;

    void Draw(const ShipTarn& ship, const UnitTexts& units, bool withBarNames);
    std::vector<CaptionPlace> TakeBarPlaces() { return std::exchange(bars, {}); } // of the last picture

private:
    enum Picture {
        Sight,
        SightOnTarget,
        SightHit,
        MouseSight,
        Bar,
        BarFrame,
        TowerCorner,
        Fall,
        PictureCount
    };
    struct Side {
        float x;        // of the bar's middle, parts of the screen
        bool rightward; // its texts stand on the right
    };

    void DrawCursors(const ShipTarn& ship);
    void DrawTowerFrame();
    void AddBar(const Side& side, float top, float value, const char* name, int shown);
    void DrawLamps(const ShipTarn& ship);
    void DrawFlight(const ShipTarn& ship, const UnitTexts& units);
    void DrawWeapons(const ShipTarn& ship);
    void DrawWeapon(const Weapon& weapon, float y);
    void DrawHelp(); // the keys, as they are bound
    void Write(float x, float y, std::string_view text, DWORD colour, bool toTheLeft = false);

    RunningGame& game;
    ScreenQuads quads, frames; // of the bars
    ShadedTexts texts;
    std::array<IDirect3DTexture9*, PictureCount> pictures{};
    std::vector<CaptionPlace> bars; // with their texts
    bool withNames = true;          // beside the bars
};
