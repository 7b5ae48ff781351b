#include "mainmenu/page.h"

MenuPage::MenuPage(Menu& menu, MenuKit& kit, const char* name, const char* section)
    : menu(menu)
    , game(menu.game)
    , kit(kit)
    , window(new N5wExpertWindow(0, name, {0, 100, 0, 100}, 0, nullptr))
    , build(kit, section, *window) {
    window->SetSkinEffect(nullptr); // it has nothing to show: no need to draw that over the whole screen
    window->Hide();
    kit.root->AddChild(window);
}
