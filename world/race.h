#pragma once

#include "engine/core/arrays.h"
#include "world/virtual_object.h"

// A race that is held in a location, and the draw of its winner.
class dmRace : public dmLocationVirtualObject {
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
    TArray<N5String> racers = DefaultRacers();
    int draw = Idle;
    double countdown = 0; // seconds
    N5String TrackName;
    N5String State;
    N5String RaceType;

private:
    static TArray<N5String> DefaultRacers();
};
