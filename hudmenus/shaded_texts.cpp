/*
 * Collects texts and dark shapes during a frame and draws them together. Write copies the text but
 * keeps only a pointer to its font, so the font must live until Draw. Draw lays a ground below
 * each text, draws all the grounds, then the texts, and forgets the lines.
 */
#include "hudmenus/shaded_texts.h"

#include "engine/gui/font.h"
#include "engine/render/device.h"
#include "engine/render/texture_loading.h"
#include "game/running_game.h"

#include <algorithm>

ShadedTexts::ShadedTexts(RunningGame& game)
    : game(game)
    , grounds("Hud")
    , ground(LoadTextureFile("Resources\\HudElements\\text_ground.tga")) {}

void ShadedTexts::Write(float x, float y, DWORD colour, std::string_view text, N5fFont* font) {
    // Draw uses the font of a line without asking, so a line without one is never stored.
    if (N5fFont* const used = font ? font : game.font.get(); used && !text.empty())
        lines.push_back({x, y, colour, std::string(text), used});
}

void ShadedTexts::Darken(const ScreenQuads::Shape& place) { grounds.Add(place); }

void ShadedTexts::Draw() {
    if (lines.empty())
        return;
    constexpr DWORD darkness = 120;
    for (const auto& [x, y, colour, text, font] : lines) {
        const float line = font->GetHeight(), around = 1.8f * line; // where the ground fades
        const float width = font->GetTextWidth(text),
                    height = line * static_cast<float>(1 + std::ranges::count(text, '\n'));
        // The ground is as faint as its text: full alpha gives 120, an alpha of 90 gives 42. Its
        // text may have several lines, which the height counts.
        grounds.Add({x + width / 2, y + height / 2, width + around / ScreenQuads::Aspect,
                     (height + around) / ScreenQuads::Aspect, 0,
                     DevMakeColor(0, 0, 0, darkness * (colour >> 24) / 255)});
    }
    DevApplyStagePreset(0);
    grounds.Draw(ground.get());
    DevApplyStagePreset(0);
    DevSetDepthTest(0); // effects end with it
    // This brings lines of one font together, so that each font needs one batch: fonts A, B, A
    // become A, A, B. Being stable, it keeps the order of writing within a font.
    std::ranges::stable_sort(lines, {}, &Line::font);
    for (std::size_t i = 0; i < lines.size(); ++i) {
        const auto& [x, y, colour, text, font] = lines[i];
        if (i == 0 || lines[i - 1].font != font)
            font->BeginBatch();
        font->DrawText(x, y, colour, text);
        if (i + 1 == lines.size() || lines[i + 1].font != font)
            font->FlushBatch();
    }
    lines.clear();
    DevSetDepthTest(1);
}
