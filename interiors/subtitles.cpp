/*
 * Shows one text that types itself with a sound and vanishes after a fixed time. SetText() starts
 * it anew, Update() counts the time down and types, and Render() draws the part typed so far. The
 * clock stands still until the first Render() after SetText().
 */
#include "interiors/subtitles.h"

#include "engine/sound/sound_pool.h"
#include "windows/menu_kit.h"

#include <algorithm>

namespace {
constexpr float Duration = 15; // seconds
constexpr float TextLeft = 0.053f, TextTop = 0.753f;
constexpr std::size_t LongestSubtitle = 1023;
} // namespace

Subtitles::Subtitles(SoundBuffersPoolManager& soundPool)
    : soundPool(soundPool)
    , typingSound(soundPool.Acquire({"Sound\\FX\\Environment\\Subtitles.ogg", 5, SOUND_EFFECTS})) {
    FitToScreen();
}

Subtitles::~Subtitles() { soundPool.Release(typingSound, 0); }

void Subtitles::FitToScreen() {
    const DeviceScope scope("Font");
    LoadMenuFont(font, "Subtitles");
}

void Subtitles::SetText(std::string newText) {
    text = std::move(newText);
    text.resize(std::min(text.size(), LongestSubtitle));
    typed = 0;
    untilLetter = 0;
    remaining = Duration;
    drawn = false;
}

void Subtitles::Update(float frameTime) {
    if (!drawn)
        return;
    remaining = std::max(remaining - frameTime, 0.f);
    if (remaining > 0 && TypeLetters(frameTime))
        typingSound->Play();
}

bool Subtitles::TypeLetters(float frameTime) {
    bool heard = false;
    // Time that is left over carries on to the next letter. From 0, a frame of 0.12 seconds types
    // three letters: -0.12, -0.07, -0.02, then 0.03 stops the loop. A line break holds the typing
    // for half a second.
    untilLetter -= frameTime;
    while (untilLetter < 0 && typed < text.size()) {
        const char letter = text[typed++];
        untilLetter += letter == '\n' ? 0.5f : 0.05f;
        heard |= letter != '\n' && letter != ' ';
    }
    return heard;
}

void Subtitles::Render() {
    // Set before the check below, so the time also runs while the text is hidden.
    drawn = true;
    if (!visible || remaining <= 0)
        return;
    DevSetDepthTest(0);
    font.DrawText(TextLeft, TextTop, DevMakeColor(255, 255, 255, 255),
                  std::string_view(text).substr(0, typed));
    DevSetDepthTest(1);
}
