/*
 * Takes the draw from request to winner, at most one step in each update, with twelve seconds
 * between.
 */
#include "world/race.h"

#include "engine/core/random.h"

TArray<N5String> dmRaceState::DefaultRacers() {
    TArray<N5String> racers;
    for (const char* name : {"MORVEN", "TASSO", "GRENDIK"})
        racers.Add(name);
    return racers;
}

void dmRace::Update(double, double frameTime) {
    countdown -= frameTime;
    switch (draw) {
    case Requested:
        draw = CountingDown;
        countdown = 12;
        break;
    case CountingDown:
        if (countdown <= 0)
            draw = Due;
        break;
    case Due: {
        // Set before the listeners are called, so that one of them can request another draw.
        draw = Idle;
        const N5String winner = racers[RandomNumber() * racers.Count() / (Random::Max + 1)];
        for (std::uint32_t i = 0; i < listeners.Count(); ++i)
            listeners[i]->WinnerDrawn(winner);
        break;
    }
    }
}
