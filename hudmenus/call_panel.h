#pragma once

#include "engine/render/texture_holder.h"
#include "hudmenus/screen_quads.h"

#include <string_view>

class GameApp;

// Who is on the phone, what is said, and which key does what: at the left edge of the screen, or
// between the drawers while they are there.
class CallPanel {
public:
    explicit CallPanel(GameApp& game);

    void Draw();

private:
    void WriteAll();
    void DrawGround(); // dark, whatever is behind the texts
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
    bool measures = false; // how much room the texts take, without writing them
    float widest = 0;      // of their lines
    const TextureHolder plain;
};
