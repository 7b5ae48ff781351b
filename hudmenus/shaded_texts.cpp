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

void ShadedTexts::Write(float x, float y, DWORD colour, std::string_view text) {
    if (!text.empty())
        lines.push_back({x, y, colour, std::string(text)});
}

void ShadedTexts::Darken(const ScreenQuads::Shape& place) { grounds.Add(place); }

void ShadedTexts::Draw() {
    N5fFont* const font = game.font.get();
    if (!font || lines.empty())
        return lines.clear();
    constexpr DWORD darkness = 110;
    const float line = font->GetHeight(), beside = line / ScreenQuads::Aspect; // where the ground fades
    for (const auto& [x, y, colour, text] : lines) {
        const float width = font->GetTextWidth(text),
                    height = line * static_cast<float>(1 + std::ranges::count(text, '\n'));
        grounds.Add({x + width / 2, y + height / 2, width + beside, (height + line / 2) / ScreenQuads::Aspect,
                     0, DevMakeColor(0, 0, 0, darkness * (colour >> 24) / 255)});
    }
    DevApplyStagePreset(0);
    grounds.Draw(ground.get());
    DevApplyStagePreset(0);
    font->BeginBatch();
    for (const auto& [x, y, colour, text] : lines)
        font->DrawText(x, y, colour, text);
    font->FlushBatch();
    lines.clear();
}
