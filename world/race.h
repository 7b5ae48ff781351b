#pragma once

#include "engine/core/arrays.h"
#include "world/virtual_object.h"

// What saved games keep of a race.
struct dmRaceState {
    N5String TrackName;
    N5String State;
    N5String RaceType;
    TArray<N5String> racers = DefaultRacers();

    template <class Self, class Visitor>
    static void Visit(Self& state, Visitor& visit) {
        auto& [TrackName, State, RaceType, racers] = state;
        visit.Required("TrackName", TrackName);
        visit.Required("State", State);
        visit.Required("RaceType", RaceType);
        visit("Racers", racers);
    }

    static TArray<N5String> DefaultRacers();
};

// A race that is held in a location, and the draw of its winner.
class dmRace : public dmLocationVirtualObject, public dmRaceState {
public:
    class RaceCallBacks {
    public:
        virtual void WinnerDrawn(const N5String& name) = 0;

    protected:
        ~RaceCallBacks() = default;
    };

    enum Draw { Idle = 0, Requested = 1, CountingDown = 2, Due = 3 };

    dmRace()
        : dmLocationVirtualObject(VirtualObjectKind::Race) {}

    void Update(double elapsed, double frameTime) override;
    void AddRacer(const N5String& name) { racers.Add(name); }

    TArray<RaceCallBacks*> listeners;
    int draw = Idle;
    double countdown = 0; // seconds
};
