#pragma once

#include "engine/sound/sound_buffer.h"

#include <memory>

class N5String;
class Ship;

// The engine of a ship that passes by. The player hears his own ship otherwise, from within.
class ShipSounds {
public:
    explicit ShipSounds(Ship& ship)
        : ship(ship) {}

    void Load(const N5String& engineFile); // on the loader thread
    void Update();
    void Stop();

private:
    Ship& ship;
    std::unique_ptr<N5sSoundBuffer> engine;
};
