/*
 * Shows a mission's message with its title, text and extra items, and stops the flight while it is
 * open. Title and text are elements that stay and get new words, while the items are windows made
 * anew for each message. Show removes those of the last message before it adds its own, and
 * closing removes them as well.
 */
#include "hudmenus/message_window.h"

#include "engine/gui/font.h"
#include "game/menu_commands.h"
#include "hudmenus/flight_menu.h"

#include <algorithm>

namespace {

// Items of a message beyond this number are left out.
constexpr std::size_t MostItems = 30;

}

MessageWindow::MessageWindow(FlightMenu& menu)
    : MenuWindow(menu, "Window")
    , pictures(std::make_unique<TextureCache>()) {
    MenuBuilder::Outline(*frame);
    build.AddWindowPanels();
    title = build.AddText("text_panel_name_", "", MenuWhite);
    text = build.AddText("text_", "", MenuTextColour);
    text->vertical = N5wAlign::Start;
    build.AddButton("Button_", {HudCommand::CloseMessage, &build.kit.sounds.ok});
}

void MessageWindow::Show(const HudMenu::Message& message) {
    RemoveItems();
    title->SetText(message.title);
    text->SetText(message.text);
    menu.Open(*this, FlightMenu::Stops);
    for (std::size_t i = 0; i < std::min(message.items.size(), MostItems); ++i)
        AddItem(message.items[i]);
}

N5wRectangle MessageWindow::PlaceInFrame(float left, float top, float right, float bottom) const {
    // Turns pixels into percent of the screen, relative to the frame's corner. Pixel 400 on a
    // screen 800 wide is 50 percent; with the corner at 20, the result is 30. The rectangle takes
    // left, right, top, bottom, unlike the parameters.
    const N5fFont::ScreenSize screen = N5fFont::GetScreenSize();
    const N5wPoint corner = frame->GetScreenPosition();
    return {left * 100 / screen.width - corner.x, right * 100 / screen.width - corner.x,
            top * 100 / screen.height - corner.y, bottom * 100 / screen.height - corner.y};
}

void MessageWindow::AddItem(const HudMenu::MessageItem& item) {
    const auto add = [&](N5wWindow* window) {
        frame->AddChild(window);
        items.push_back(window);
    };
    // An item may have a picture, words or both. A picture that is not found is skipped, and its
    // words still appear.
    if (IDirect3DTexture9* picture =
            item.picture.empty() ? nullptr : pictures->GetAs(item.picture.c_str(), 0, 1, "./")) {
        TextureLevelDesc size = {};
        DevGetTextureLevelDesc(size, picture, 0);
        // The rectangle has the texture's own size, so one of its pixels covers one of the screen.
        add(new N5wTextureText(0, "PauseMenuTextureText",
                               PlaceInFrame(item.x, item.y, item.x + static_cast<float>(size.width),
                                            item.y + static_cast<float>(size.height)),
                               N5wWholeTexture, picture));
    }
    if (!item.text.empty()) {
        auto* words = new N5wText(0, "Button", PlaceInFrame(item.left, item.top, item.right, item.bottom),
                                  build.font, item.colour, N5wAlign::Start, N5wAlign::Start, true);
        words->SetText(item.text);
        add(words);
    }
}

// The windows go before the cache is replaced, since they were given textures that came from it.
void MessageWindow::RemoveItems() {
    for (N5wWindow* item : items)
        delete item;
    items.clear();
    pictures = std::make_unique<TextureCache>();
}

bool MessageWindow::OnCommand(int command) {
    if (command != HudCommand::CloseMessage)
        return false;
    if (menu.IsOpen(*this))
        menu.Close();
    // Done even if another window is open, so no items outlast the command.
    RemoveItems();
    return true;
}
