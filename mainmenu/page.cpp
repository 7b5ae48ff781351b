#include "mainmenu/page.h"

#include "engine/gui/system.h"

#include <utility>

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

const N5wWindow* MenuPage::FindLeftByMouse() {
    const WeakReference<N5wWindow> before = std::exchange(underMouse, menu.GetSystem()->GetHoverWindow());
    return before == underMouse || before.Get() != N5wGetFocus() ? nullptr : before.Get();
}
