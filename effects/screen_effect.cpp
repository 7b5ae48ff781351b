#include "effects/screen_effect.h"

std::unique_ptr<ScreenEffect> MakeScreenEffect(const std::string&) { return nullptr; }
