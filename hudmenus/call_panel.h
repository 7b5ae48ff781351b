#pragma once

#include "hudmenus/screen_quads.h"

#include <string_view>

class GameApp;

// Who is on the phone, what is said, and which key does what: at the left edge of the screen, or
// between the drawers while they are there.
class CallPanel {
public:
    explicit CallPanel(GameApp& game)
        : game(game)
        , quads("Hud") {}

    void Draw();

private:
    void Write(std::string_view text, DWORD colour, float indent = 0);
    void WriteKey(int action, const char* text);
    void WriteTalk();
    void DrawHead();

    GameApp& game;
    ScreenQuads quads;
    struct Place { // parts of the screen
        float headX, headY, headWidth, headHeight;
        float x, y; // of the next line
    };
    bool IsCovered() const;
    Place FindPlace() const;
    Place place{};
};
