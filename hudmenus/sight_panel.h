#pragma once

#include "hudmenus/captions.h"
#include "hudmenus/figure_board.h"
#include "hudmenus/shaded_texts.h"
#include "hudmenus/sight_layout.h"
#include "windows/screen_quads.h"

#include <array>
#include <optional>
#include <utility>
#include <vector>

class RunningGame;
class ShipTarn;
class Weapon;

DWORD GetBarColour(float value); // all else is well when it is full

// What the pilot has before his eyes: the sight, and round it what the ship has left.
class SightPanel {
public:
    explicit SightPanel(RunningGame& game);
    ~SightPanel();
    SightPanel(const SightPanel&) = delete;
    SightPanel& operator=(const SightPanel&) = delete;

    void Draw(const ShipTarn& ship, const UnitTexts& units, bool withBarNames);
    // Of the bars, and of all else that no mark may cover, in the last picture.
    std::vector<CaptionPlace> TakeReadings() { return std::exchange(readings, {}); }
    // Of what is written over a cockpit's board in the last picture; nothing without it.
    std::optional<CaptionPlace> TakeBoardWords() { return std::exchange(boardWords, {}); }

private:
    enum Picture { Sight, SightOnTarget, SightHit, MouseSight, Fall, PictureCount };
    enum Bar { Hull, Fuel, Booster, Energy };

    void DrawAtGuns(const ShipTarn& ship); // the rest is about the ship
    void DrawInFlight(const ShipTarn& ship, const UnitTexts& units);
    void DrawCursors(const ShipTarn& ship);
    void DrawPicture(const SightLayout::Picture& picture);
    void DrawPictures(const std::vector<SightLayout::Picture>& shown);
    void DrawBar(Bar bar, float value, const char* name, int shown);
    void DrawLamps(const ShipTarn& ship);
    // And takes it away. Where its last line stands is a button cockpit's choice; gives the line above.
    float WriteDamage(std::vector<ShipLamp>& lamps, float room, std::optional<float> lastLine);
    bool DrawLampPicture(const ShipLamp& lamp); // false when the layout has none for it
    void DrawFlight(const ShipTarn& ship, const UnitTexts& units);
    void DrawWeapons(const ShipTarn& ship);
    void DrawWeapon(const Weapon& weapon, float y);
    void DrawHelp(); // the keys, as they are bound
    void Write(float x, float y, std::string_view text, DWORD colour, bool toTheLeft = false);

    RunningGame& game;
    const SightLayout layout;
    ScreenQuads quads;
    ShadedTexts texts;
    FigureBoard figures;
    std::array<IDirect3DTexture9*, PictureCount> pictures{};
    std::vector<CaptionPlace> readings; // with their texts
    std::optional<CaptionPlace> boardWords;
    bool withNames = true; // beside the bars
};
