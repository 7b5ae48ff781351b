#pragma once

#include "engine/render/texture_holder.h"
#include "windows/screen_quads.h"

#include <string>
#include <string_view>
#include <vector>

class N5fFont;
class RunningGame;

// Texts over the picture. Each lies on a faint dark ground, so it can be read over clouds, woods and fire.
class ShadedTexts {
public:
    explicit ShadedTexts(RunningGame& game);

    // Places are parts of the screen. In the game's font, unless there is another one.
    void Write(float x, float y, DWORD colour, std::string_view text, N5fFont* font = nullptr);
    void Darken(const ScreenQuads::Shape& place); // below all of them, for a long list
    void Draw();                                  // all that was written since

private:
    struct Line {
        float x, y;
        DWORD colour;
        std::string text;
        N5fFont* font;
    };

    RunningGame& game;
    std::vector<Line> lines;
    ScreenQuads grounds;
    const TextureHolder ground;
};
