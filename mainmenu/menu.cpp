#include "mainmenu/menu.h"

std::unique_ptr<Menu> MakeMenu(GameApp&, MenuStart, const char*) { return nullptr; }
