/*
 * Builds the menu's window tree and its pages, draws them and passes commands and keys to them. A
 * command goes through the root window to OnCommand, which offers it to the shown page first and
 * then to the others until one takes it. One page is open at a time, and Open swaps it. The
 * constructor also replaces the gamma table, and the destructor puts the old one back unless
 * EndGame has dropped it.
 */
#include "mainmenu/menu.h"

#include "engine/core/string_table.h"
#include "engine/gui/system.h"
#include "engine/render/texture_loading.h"
#include "game/input/action_bindings.h"
#include "game/net/session.h"
#include "game/running_game.h"
#include "mainmenu/audio_page.h"
#include "mainmenu/controls_page.h"
#include "mainmenu/credits_page.h"
#include "mainmenu/decorations.h"
#include "mainmenu/escape_page.h"
#include "mainmenu/graphics_page.h"
#include "mainmenu/keys_page.h"
#include "mainmenu/load_page.h"
#include "mainmenu/main_page.h"
#include "mainmenu/multiplayer_page.h"
#include "mainmenu/options_page.h"
#include "mainmenu/physics_page.h"
#include "mainmenu/profile_page.h"
#include "mainmenu/video_page.h"
#include "objects/flight/dynamic_ship.h"
#include "platform/clock.h"
#include "platform/files.h"
#include "windows/window_helpers.h"

#include <algorithm>

// The root of all pages.
class Menu::MainMenu final : public N5wExpertWindow {
public:
    MainMenu(Menu& menu, IDirect3DTexture9* background)
        : N5wExpertWindow(0, "MainMenu", {0, 100, 0, 100}, MenuWhite, background)
        , menu(menu) {}

    void OnCommand(std::intptr_t command) override { menu.OnCommand(static_cast<int>(command)); }

    int OnKeyDown(int scanCode, int) override {
        if (scanCode == MenuKey::Escape)
            menu.GoBack();
        else if (scanCode == menu.game.actionBindings->FindKeyForAction(Action::QuickLoad))
            menu.Send(MenuCommand::LoadNewestSave);
        return 1;
    }
    int OnKeyUp(int scanCode, int) override {
        menu.ForEachPage([&](MenuPage& page) { page.OnKeyUp(scanCode); });
        return 1;
    }

private:
    Menu& menu;
};

namespace {

// A straight ramp, the same for all three colours: entry 0 is 0, entry 51 is 0.2 and entry 255 is
// 1. Only the exponent comes from the caller.
GammaTable MakeLinearGamma(float exponent) {
    GammaTable table;
    for (int i = 0; i < 256; ++i)
        table.red[i] = table.green[i] = table.blue[i] = static_cast<float>(i) / 255;
    table.exponent = exponent;
    return table;
}

} // namespace

Menu::Menu(RunningGame& game, MenuStart start, const char* message)
    : game(game)
    , overGame(start == MenuEscape)
    , kit(std::make_unique<MenuKit>()) {
    // Its pictures are small and seen closely: they keep all their colours.
    const TextureOptionsScope fullColour(TextureQualityFull | TextureOneLevel);
    const DeviceScope scope("Menu");

    MenuLayout layout("System");
    cursor = std::make_unique<N5wgCursor>(kit->GetTexture(layout.GetText("Cursor_texture")),
                                          layout.GetNumber("Cursor_", "len_x"),
                                          layout.GetNumber("Cursor_", "len_y"));
    LoadMenuFont(kit->font, "MainMenu");
    LoadMenuFont(kit->listFont, HasMenuFont("MenuList") ? "MenuList" : "MainMenu");
    kit->pagerFont.Load(File("Fonts\\Pager.fnt", "rb"));
    // The zoom never goes below 1: a layout zoom of 0.8 gives 1, one of 1.5 stays 1.5.
    kit->pagerFont.SetZoom(std::max(GetLayoutZoom(), 1.0f));
    system = std::make_unique<N5wgSystem>(cursor.get(), N5wRectangle{0, 100, 0, 100});

    // The root must be there before the decorations and pages, which are built onto it.
    kit->root = new MainMenu(*this, kit->GetTexture(layout.GetText("Angar_Texture")));
    kit->streakSpeed = layout.GetNumber("Streak_", "speed");
    system->AddChildUnparented(kit->root);
    MenuBuilder build(*kit, "System", *kit->root);
    AddMenuDecorations(build);
    MakePages(start);

    if (N5wGetActiveSystem() != system.get())
        N5wSetActiveSystem(system.get());
    OpenFirstPage(start, message);

    // The table in use is kept before it is replaced. The destructor takes a null pointer here to
    // mean that there is nothing to put back.
    gammaBefore = std::make_unique<GammaTable>();
    DevGetGammaTable(*gammaBefore);
    DevSetGammaTable(MakeLinearGamma(gammaBefore->exponent));
    DevApplyGamma();
}

// This body runs before the members go, so the focus is dropped while the pages and the system
// still exist. The members then go in reverse order: pages, system, cursor, kit.
Menu::~Menu() {
    if (gammaBefore) {
        DevSetGammaTable(*gammaBefore);
        DevApplyGamma();
    }
    N5wSetFocus(nullptr);
}

void Menu::MakePages(MenuStart start) {
    // In the order in which they are drawn.
    At(Page::Main) = std::make_unique<MainPage>(*this, *kit);
    At(Page::Profiles) = std::make_unique<ProfilePage>(*this, *kit);
    At(Page::Load) = std::make_unique<LoadPage>(*this, *kit);
    At(Page::Options) = std::make_unique<OptionsPage>(*this, *kit);
    At(Page::Audio) = std::make_unique<AudioPage>(*this, *kit);
    At(Page::Multiplayer) = std::make_unique<MultiplayerPage>(*this, *kit);
    At(Page::Credits) = std::make_unique<CreditsPage>(*this, *kit);
    At(Page::Video) = std::make_unique<VideoPage>(*this, *kit);
    At(Page::Controls) = std::make_unique<ControlsPage>(*this, *kit);
    At(Page::Keys) = std::make_unique<KeysPage>(*this, *kit);
    At(Page::Graphics) = std::make_unique<GraphicsPage>(*this, *kit);
    At(Page::Physics) = std::make_unique<PhysicsPage>(*this, *kit);
    // In other menus this entry stays null, so code that goes through the pages must check for it.
    if (start & MenuEscape)
        At(Page::Escape) = std::make_unique<EscapePage>(*this, *kit);
}

// The main page stays open when no flag is set. Otherwise the first match wins, in the order
// MenuEscape, MenuMultiplayer, MenuOptions, MenuProfiles.
void Menu::OpenFirstPage(MenuStart start, const char* message) {
    Open(Page::Main);
    if (start & MenuEscape) {
        Open(Page::Escape);
    } else if (start & MenuMultiplayer) {
        Send(MenuCommand::OpenMultiplayerPage);
        if (message)
            ForEachPage([&](MenuPage& page) { page.ShowMessage(message); });
    } else if (start & MenuOptions) {
        Send(MenuCommand::OpenOptionsPage);
    } else if (start & MenuProfiles) {
        // OpenProfilesPage is not sent here, because it would give the page a way back to the main
        // page.
        Open(Page::Profiles);
    }
}

// ---- A frame

void Menu::Frame() {
    // The save to start needs no menu, so nothing is drawn. Its name is tried as a path first,
    // then as a save of the profile: "quick" becomes the profile's folder plus "quick.n5c". If
    // neither exists the name is passed on as it stands.
    if (loadPageMode == StartSave) {
        const std::string own = game.profile.GetFolder() + saveToStart + ".n5c";
        game.requests.startScript = !FileExists(saveToStart) && FileExists(own) ? own : saveToStart;
        game.requests.leaveMenu = game.requests.startWorld = true;
        return;
    }
    const double now = ClockSeconds();
    // The first frame has no predecessor and counts as 0 seconds, not as the whole time on the
    // clock.
    const float seconds = lastFrame == 0 ? 0 : static_cast<float>(now - lastFrame);
    lastFrame = now;

    ForEachPage([&](MenuPage& page) { page.OnFrame(seconds); });
    system->Render();
    ForEachPage([](MenuPage& page) { page.OnFrameDrawn(); });
    DevSetDepthTest(1);
}

// ---- Pages

void Menu::ForEachPage(const std::function<void(MenuPage&)>& action) {
    for (const auto& page : pages)
        if (page)
            action(*page);
}

void Menu::Open(Page page) {
    if (MenuPage* shown = Find(openPage))
        shown->Hide();
    openPage = page;
    if (MenuPage* next = Find(page))
        next->Show();
}

void Menu::GoBack() {
    const MenuPage* const page = Find(openPage);
    if (const int command = page ? page->GetWayBack() : 0)
        Send(command);
}

bool Menu::IsWaitingForKey() const {
    const MenuPage* page = Find(Page::Keys);
    return page && page->IsWaitingForKey();
}

bool Menu::IsMultiplayerMenuShown() const { return openPage == Page::Multiplayer; }
N5wSystem* Menu::GetSystem() { return system.get(); }

// ---- Commands

void Menu::Send(int command) { kit->root->OnCommand(command); }

// The page that the player sees may have something to say first.
void Menu::OnCommand(int command) {
    MenuPage* const shown = Find(openPage);
    if (shown && shown->OnCommand(command))
        return;
    for (const auto& page : pages)
        if (page && page.get() != shown && page->OnCommand(command))
            return;
}

// What is still being written counts as saved.
std::string Menu::FindLossAtEnd() const {
    constexpr double little = 60; // seconds
    if (!overGame)
        return "";
    if (game.multiplayer.session)
        return Localise(game.multiplayer.session->GetServer() ? "menu_escape_hosts" : "menu_escape_joined");
    // The wait comes before savedAt is read. With a save at 100 seconds, a game time of 159 is too
    // little to warn about, while 160 gives the text. A lost player gets no warning either.
    game.WaitForSaves();
    const bool isLost = game.GetPlayer() && game.GetPlayer()->IsLost();
    return isLost || game.clock.gameTime - game.savedAt < little ? "" : Localise("menu_escape_not_saved");
}

// Pages are left as by Escape, so that none keeps half of a change.
void Menu::ClickExit() {
    // From the physics page in a game this takes two steps, to the options and then to the escape
    // page. The limit ends the loop when a page has no way back or leads elsewhere.
    constexpr int deepest = 5;
    for (int i = 0; i < deepest && openPage != Page::Escape; ++i)
        GoBack();
    ForEachPage([](MenuPage& page) { page.OnWindowClosed(); });
}

void Menu::EndGame() {
    // Dropping the kept table makes the destructor leave the menu's straight gamma in place. The
    // exchange lets this happen just for a menu that was over a game.
    if (std::exchange(overGame, false))
        gammaBefore.reset(); // it was that of a room in the game
    game.ReturnToMainMenu();
}
