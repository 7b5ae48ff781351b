/*
 * Shows a call on the screen: who it is, what was said last, the answers with their keys, and the
 * caller's head. Draw chooses a place by what else is on the screen, lets the texts give way to
 * the ship's readings, and then draws the ground, the head and the texts. The texts pass through
 * WriteAll several times a frame, first to be measured and at last to be drawn, and both passes
 * move the same place, so the ground fits what stands on it.
 */
#include "hudmenus/call_panel.h"

#include "engine/core/string_table.h"
#include "engine/gui/font.h"
#include "engine/render/device.h"
#include "engine/render/texture_loading.h"
#include "game/input/action_bindings.h"
#include "game/menu_commands.h"
#include "game/running_game.h"
#include "hudmenus/flight_menu.h"
#include "interiors/interior_menu.h"
#include "people/phone.h"
#include "player/gun_post.h"
#include "player/ship_tarn.h"
#include "windows/word_wrap.h"

#include <algorithm>
#include <utility>

namespace {

constexpr float Narrowest = 0.17f, Head = 0.09f; // parts of the screen

constexpr DWORD NameColour = DevMakeColor(255, 210, 120, 255), TextColour = DevMakeColor(240, 245, 245, 255),
                OwnColour = DevMakeColor(130, 240, 250, 255), KeyColour = DevMakeColor(170, 235, 240, 255);

} // namespace

CallPanel::CallPanel(RunningGame& game)
    : game(game)
    , quads("Hud")
    , plain(LoadTextureFile("Models\\Map\\metric.tga")) {}

// By a window that is wider than the phone's. Then there is room for a line or two above it.
bool CallPanel::IsCovered() const {
    const HudMenu* const menu = game.hudMenu.get();
    return menu && menu->IsMenuActive() && !menu->IsOn(HudCommand::OpenPhone);
}

// To its left, or else to its right: where it lies is the layout's choice.
void CallPanel::StandBeside(const N5wWindow& window, Place& place) {
    // Windows count in hundredths of the screen. One that begins at 0.2 leaves 0.18 before it,
    // which is enough: x becomes 0.02 and the width at most 0.17. One from 0.1 to 0.5 leaves 0.08
    // there but 0.48 behind it, so the panel begins at 0.51. When neither side has the narrowest
    // width, the larger one is taken.
    constexpr float space = 0.01f;
    const float left = window.GetScreenPosition().x * 0.01f,
                right = left + window.GetRectangle().Width() * 0.01f;
    const float end = left - space, roomBehind = 1 - right - 2 * space;
    const bool fitsBefore = end - space >= Narrowest || end > roomBehind;
    place.x = fitsBefore ? std::clamp(end - Narrowest, space, place.x) : right + space;
    place.width = std::min(place.width, fitsBefore ? end - place.x : roomBehind);
    place.headX = place.x;
}

CallPanel::Place CallPanel::FindPlace() const {
    const ShipTarn* const ship = game.playerShip;
    const HudMenu* const menu = game.hudMenu.get();
    // The order of the cases matters. A frame that the menu keeps for the call goes before
    // everything else, with the head in it and the texts to its right.
    if (const N5wWindow* const frame = menu ? menu->GetCallFrame() : nullptr) {
        const N5wPoint corner = frame->GetScreenPosition();
        const float x = corner.x * 0.01f, y = corner.y * 0.01f, width = frame->GetRectangle().Width() * 0.01f;
        return {x, y, width, frame->GetRectangle().Height() * 0.01f, x + width + 0.01f, y};
    }
    const bool hasButtons = ship && ship->ShowsCabin() && ship->GetCabin()->ShowsMenu();
    constexpr float left = 0.03f, beside = 0.29f;
    const bool hasWindow = menu && menu->IsMenuActive();
    const bool isInStation = game.interiorMenu && game.interiorMenu->GetInterior(); // buttons in the corner
    const float top = hasButtons ? std::max(ship->GetCabin()->GetCallerBottom(), 0.14f) : 0.14f;
    // A head of no width isn't drawn, see DrawHead.
    if (IsCovered())
        return {0, 0, 0, 0, left, 0.02f};
    constexpr float belowMessages = 0.11f;
    if (isInStation && !hasWindow)
        return {beside - Head, belowMessages, Head, Head * ScreenQuads::Aspect, beside, belowMessages};
    if (IsPointing(game) && !hasButtons && !hasWindow)
        return {0, 0, 0, 0, beside, belowMessages};
    // The head stands on the texts: its lower edge is where they begin.
    Place place{left, top - Head * ScreenQuads::Aspect, Head, Head * ScreenQuads::Aspect, left, top};
    if (const N5wWindow* const window = menu ? menu->GetPhoneWindow() : nullptr)
        StandBeside(*window, place);
    return place;
}

void CallPanel::Write(std::string_view text, DWORD colour, float indent) {
    // The place moves down by a line in both passes, so whatever follows stands below. Only the
    // drawing itself is left out while measuring.
    for (const std::string& line : WrapWords(*game.font, text, place.width - indent)) {
        if (!measures)
            game.font->DrawText(place.x + indent, place.y, colour, line);
        widest = std::max(widest, indent + game.font->GetTextWidth(line));
        place.y += game.font->GetHeight();
    }
}

void CallPanel::WriteKey(int action, const char* text) {
    // An action without a key gets no line.
    if (const char* input = game.actionBindings->GetInputName(action))
        Write("[" + std::string(input) + "] " + Localise(text), KeyColour);
}

// The last thing that each side has said.
void CallPanel::WriteTalk() {
    const PlayerClient& phone = *game.phone;
    const auto& talk = phone.GetConversation();
    // Two entries when the last two come from different sides, otherwise the last alone: of five,
    // those from 3 or from 4. An empty talk gives 0, and nothing is written.
    const std::size_t count = talk.size(), first = count > 1 && talk[count - 2].mine != talk[count - 1].mine
                                                       ? count - 2
                                                       : count - std::min<std::size_t>(count, 1);
    for (std::size_t i = first; i < count; ++i)
        Write(talk[i].text, talk[i].mine ? OwnColour : TextColour);
    place.y += game.font->GetHeight() / 2;
    // With nine free digits, answers may have the first eight. One beyond them is still written,
    // but without a key before it.
    const std::vector<int> digits = game.actionBindings->FindFreeDigits(); // the last one hangs up
    const float indent = game.font->GetTextWidth("0 ");
    const std::vector<N5String>& answers = phone.GetAnswers();
    // The phone's window is open then, and the answers aren't written here.
    const bool isListed = game.hudMenu && game.hudMenu->IsOn(HudCommand::OpenPhone);
    for (const std::size_t i : isListed ? std::vector<std::size_t>() : phone.SortAnswers()) {
        const auto digit = static_cast<std::size_t>(phone.GetDigit(i));
        // The key must be drawn before Write, which moves the place below the answer.
        if (digit > 0 && digit < digits.size() && !measures)
            game.font->DrawText(place.x, place.y, NameColour,
                                game.actionBindings->GetKeyName(digits[digit - 1]));
        Write(answers[i], OwnColour, indent);
    }
    if (phone.OnlyListens())
        return;
    if (answers.empty())
        WriteKey(Action::Phone, "hud_call_go_on");
    if (!digits.empty())
        Write("[" + std::string(game.actionBindings->GetKeyName(digits.back())) + "] " +
                  Localise("hud_call_hang_up"),
              KeyColour);
}

void CallPanel::DrawHead() {
    const ShipTarn* const ship = game.playerShip;
    // The cabin shows the caller itself, so a second picture would be too much.
    const bool isInCabin = ship && ship->ShowsCabin() && ship->GetCabin()->ShowsCaller() &&
                           !FindGunPost(game.innerObject); // from there he doesn't see it
    IDirect3DTexture9* const picture = ship && !isInCabin ? ship->caller.GetPicture() : nullptr;
    if (!picture || place.headWidth <= 0)
        return;
    constexpr float edge = 0.004f; // beyond it the shoulders would begin anew, over the head
    quads.Add({place.headX + place.headWidth / 2,
               place.headY + place.headHeight / 2,
               place.headWidth,
               place.headHeight / ScreenQuads::Aspect,
               0,
               0xFFFFFFFF,
               {edge, edge, 1 - 2 * edge, 1 - 2 * edge}});
    quads.Draw(picture);
    // DrawGround begins this list anew, so the head has to be added after it.
    ground.push_back({place.headX, place.headY, place.headWidth, place.headHeight});
}

void CallPanel::Draw() {
    // A busy line is Idle already, but still has to be told.
    if (!game.phone || !game.font || (game.phone->GetLine() == Client::Line::Idle && !game.phone->IsBusy()))
        return;
    if (game.showsHudHelp) // the keys stand there
        return;
    place = FindPlace();
    DevApplyStagePreset(0);
    DevSetDepthTest(0);
    // Must come before DrawGround, which measures the texts where they finally stand.
    FindRoom();
    DrawGround();
    if (game.phone->GetLine() == Client::Line::Connected)
        DrawHead();
    DevSetDepthTest(0); // effects end with it
    game.font->BeginBatch();
    WriteAll();
    game.font->FlushBatch();
    DevSetDepthTest(1);
}

CaptionPlace CallPanel::Measure() {
    constexpr float margin = 0.005f;
    // A rehearsal: WriteAll moves the place and notes the widest line, then the place is put back
    // for the real pass.
    const Place start = place;
    measures = true;
    widest = 0;
    WriteAll();
    measures = false;
    const float height = place.y - start.y;
    place = start;
    return {start.x - margin, start.y - margin, widest + 2 * margin, height + 2 * margin};
}

// The ship's readings stay free: the lines become shorter, or begin beside them, or below those at the top.
void CallPanel::FindRoom() {
    // Taking the readings empties the list, so they hold for one frame and must be given again for
    // the next.
    for (const CaptionPlace& reading : std::exchange(covered, {})) { // in a room there are none
        // Measured anew for each reading, as the one before may have moved or narrowed the texts.
        const CaptionPlace texts = Measure();
        if (FindFreeTop(texts, {reading}) == texts.top)
            continue;
        constexpr float space = 0.01f, top = 0.2f;
        // From x 0.03, a reading at 0.45 leaves 0.41, and the lines are cut to that. One at 0.15
        // leaves 0.11, too little: the texts go below it if it begins in the upper fifth of the
        // screen, or else to its right.
        const float room = reading.left - space - place.x;
        if (room > Narrowest)
            place.width = std::min(place.width, room);
        else if (reading.top < top)
            place.y = reading.top + reading.height + space;
        else
            place.x = std::max(place.x, reading.left + reading.width + space);
    }
}

void CallPanel::DrawGround() {
    const CaptionPlace texts = Measure();
    // Replaces what the last frame has left here.
    ground = {texts};
    quads.Add({texts.left + texts.width / 2, texts.top + texts.height / 2, texts.width,
               texts.height / ScreenQuads::Aspect, 0, DevMakeColor(4, 12, 20, 185)});
    quads.Draw(plain.get());
}

void CallPanel::WriteAll() {
    const auto write = [&](const char* text) {
        Write(FillIn(Localise(text), game.phone->GetPartnerName()), NameColour);
    };
    switch (game.phone->GetLine()) {
    case Client::Line::Called:
        write("hud_call_comes");
        WriteKey(Action::Phone, "hud_call_answer");
        break;
    case Client::Line::Connected:
        write("hud_call_talks");
        // Under a wide window just the name remains.
        if (!IsCovered())
            WriteTalk();
        break;
    case Client::Line::Calling:
    // Draw lets Idle through only when the line is busy.
    case Client::Line::Idle:
        write(game.phone->IsBusy() ? "hud_call_busy" : "hud_call_dials");
        WriteKey(Action::Phone, "hud_call_give_up");
        break;
    }
}
