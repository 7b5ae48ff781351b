#pragma once

#include "stations/station_kinds.h"

// A station or a ship of that size: an outside with checkpoints and exits, and rooms in it.
class LocalObjectAnimation : public Exterior {
public:
    using Exterior::Exterior;
};
