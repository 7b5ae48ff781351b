#include "universe/sky.h"

std::unique_ptr<FlareManager> MakeFlareManager(const std::string&, const char*, const char*) {
    return nullptr;
}
