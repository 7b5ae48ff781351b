/*
 * Packs the player's choices of detail into one 32-bit word, as single switches and two-bit
 * levels, and lets video memory veto some switches when they are read. The stored bits keep the
 * wish even where IsAllowed says no.
 */
#include "effects/details.h"

#include "engine/render/device.h"

#include <algorithm>

static bool HasMuchVideoMemory() { return DevGetVideoMemory() >> 20 >= 200; } // megabytes

bool Details::IsAllowed(unsigned kind) const {
    switch (kind) {
    case ForestShadows:
        return HasMuchVideoMemory();
    case Clouds:
        return mayShowCloudsIn128Mb != 0 || HasMuchVideoMemory();
    default:
        return true;
    }
}

bool Details::IsEnabled(unsigned kind) const {
    // The range is tested first, since a shift by 32 or more is undefined.
    return kind < 32 && IsAllowed(kind) && (bits >> kind & 1) != 0;
}

void Details::SetEnabled(unsigned kind, bool on) {
    if (kind >= 32)
        return;
    bits = (bits & ~(1u << kind)) | std::uint32_t(on) << kind;
}

unsigned Details::GetLevel(unsigned position, unsigned maximum) const {
    // Stored bits of 3 with a maximum of 2 give 2, and stay 3.
    return position < 32 ? std::min(bits >> position & 3, maximum) : 0;
}

void Details::SetLevel(unsigned position, unsigned level) {
    if (position >= 32)
        return;
    bits = (bits & ~(3u << position)) | level << position;
}
