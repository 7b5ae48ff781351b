#include "objects/physics_settings.h"

namespace {
std::uint8_t globalFlags = 0x22;
}

std::uint8_t GetGlobalPhysicsFlags() { return globalFlags; }

void SetGlobalPhysicsFlags(std::uint8_t flags) { globalFlags = flags; }
