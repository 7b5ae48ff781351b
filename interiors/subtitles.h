#pragma once

#include "engine/gui/font.h"

#include <string>

class SoundBuffersPoolManager;
class SoundBuffersPoolObject;

// One text near the bottom of the screen. It types itself, letter by letter, and goes after a while.
class Subtitles {
public:
    explicit Subtitles(SoundBuffersPoolManager& soundPool);
    ~Subtitles();
    Subtitles(const Subtitles&) = delete;
    Subtitles& operator=(const Subtitles&) = delete;

    void SetText(std::string newText);
    void Clear() { remaining = 0; }

    void Update(float frameTime);
    void Render();
    void FitToScreen(); // which may have another size by now

    bool visible = true;

private:
    bool TypeLetters(float frameTime); // true when one of them can be heard

    SoundBuffersPoolManager& soundPool;
    SoundBuffersPoolObject* typingSound;
    N5fDropShadowFont font;
    std::string text;
    std::size_t typed = 0;
    float remaining = 0;   // seconds, from the first picture on which the text is seen
    float untilLetter = 0; // seconds
    bool drawn = false;
};
