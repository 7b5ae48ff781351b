/*
 * Runs the game at 800 x 600 and again at 1600 x 1200 and checks that the shop's visible windows
 * stay on the screen. The size goes into the pilot's settings before each start, and the back
 * buffer tells at the end whether the game took it up. In between, the shop and three room pages
 * are opened, photographed and closed one after another.
 */
#include "platform/files.h"
#include "tests/interiors/harbour.h"

namespace {

// Places are in hundredths of the screen, so the same limits hold at any resolution. The window
// passed in is checked even if it is hidden, but a hidden child is skipped along with all it
// contains.
void ExpectOnScreen(const N5wWindow& window) {
    const N5wPoint corner = window.GetScreenPosition();
    const N5wRectangle& place = window.GetRectangle();
    // At a width of 800 one unit is 8 pixels, so this forgives 0.8 of a pixel; at 1600 it forgives
    // 1.6.
    constexpr float edge = 0.1f; // places are cut to whole pixels
    EXPECT_TRUE(corner.x > -edge && corner.y > -edge && corner.x + place.Width() < 100 + edge &&
                corner.y + place.Height() < 100 + edge)
        << window.GetName();
    for (const N5wWindow* child = window.GetFirstChild(); child; child = child->GetNext())
        if (child->IsVisible())
            ExpectOnScreen(*child);
}

} // namespace

// What the menus of rooms look like on small and on large screens: nothing reaches over an edge.
TEST(RoomMenus, FitOnEveryScreen) {
    for (const auto& [width, height] : {std::pair{800, 600}, {1600, 1200}}) {
        LayOutGame();
        // The settings path is relative to the game's folder, so the working directory moves there
        // for the two writes and back before PlayTarn starts.
        std::filesystem::current_path("game");
        const char* const settings = "./Profiles/Pilot/Settings.ini";
        WriteProfileString(settings, "Video", "ScreenWidth", std::to_string(width));
        WriteProfileString(settings, "Video", "ScreenHeight", std::to_string(height));
        std::filesystem::current_path("..");
        EXPECT_EQ(PlayTarn(
                      [&](Player& player) {
                          StartGame(player);
                          auto* const harbour = new Harbour(TheGame());
                          harbour->GoToRoom(2, 1, true);
                          WaitForRoom(player, "Harbour_Shop");
                          const std::string size = "_" + std::to_string(width) + ".png";
                          player.Photograph("room" + size);
                          TheGame().interiorMenu->Show();
                          player.Wait(3);
                          player.Photograph("shop" + size);
                          ExpectOnScreen(*FindControl<N5wExpertWindow>(
                              TheGame().interiorMenu->GetSystem(),
                              [](const N5wExpertWindow& window) { return window.GetName() == "Shop_Menu"; }));
                          TheGame().interiorMenu->CloseShop();
                          const RoomMenuSystem& pages = TheGame().interiorMenu->GetPages();
                          // The two flags tell the pictures apart: page10 is the shop, page01 the
                          // hangar and page00 the exchange, each followed by the width.
                          for (RoomMenu* page : {pages.shop, pages.hangar, pages.exchange}) {
                              page->Open();
                              player.Wait(3);
                              player.Photograph("page" + std::to_string(page == pages.shop) +
                                                std::to_string(page == pages.hangar) + size);
                              player.Click(*FindControl<N5wTextButton>(
                                  page, [](N5wTextButton& button) { return button.GetName() == "EXIT"; }));
                              EXPECT_FALSE(pages.IsOpen());
                          }
                          // If the settings were ignored, both rounds would run at one size; this
                          // comparison would notice.
                          UINT shown = 0, lines = 0;
                          DevGetBackBufferSize(shown, lines);
                          EXPECT_EQ(shown, static_cast<UINT>(width));
                      },
                      {.again = true}),
                  0);
    }
}
