#pragma once

#include "engine/render/texture_holder.h"
#include "hudmenus/captions.h"
#include "windows/screen_quads.h"

#include <string_view>
#include <utility>
#include <vector>

class N5wWindow;
class RunningGame;

// Who is on the phone, what is said, and which key does what: at the left edge of the screen, or
// between the drawers while they are there.
class CallPanel {
public:
    explicit CallPanel(RunningGame& game);

    void Draw();
    void KeepOff(const std::vector<CaptionPlace>& readings) { covered = readings; } // of this picture
    // What it covered itself in the last one.
    std::vector<CaptionPlace> TakeGround() { return std::exchange(ground, {}); }

private:
    void WriteAll();
    CaptionPlace Measure(); // the texts, with a margin
    void FindRoom();
    void DrawGround(); // dark, whatever is behind the texts
    void Write(std::string_view text, DWORD colour, float indent = 0);
    void WriteKey(int action, const char* text);
    void WriteTalk();
    void DrawHead();

    RunningGame& game;
    ScreenQuads quads;
    struct Place { // parts of the screen
        float headX, headY, headWidth, headHeight;
        float x, y;          // of the next line
        float width = 0.28f; // that the lines may have
    };
    bool IsCovered() const;
    Place FindPlace() const;
    static void StandBeside(const N5wWindow& window, Place& place);
    Place place{};
    bool measures = false; // how much room the texts take, without writing them
    float widest = 0;      // of their lines
    std::vector<CaptionPlace> covered, ground;
    const TextureHolder plain;
};
