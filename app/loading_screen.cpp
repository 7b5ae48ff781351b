#include "app/loading_screen.h"

std::unique_ptr<LoadingScreen> MakeLoadingScreen(GameApp&) { return nullptr; }
