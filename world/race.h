#pragma once

#include "engine/core/arrays.h"
#include "world/virtual_object.h"

// How far one of the others is in a competition.
struct dmRaceStanding {
    N5String Name;
    double Position = 0; // where he begins, 0 to 1 for a round
    bool Started = false;
    int Laps = 0;  // that he has behind him
    int Place = 0; // 0 until he is there

    template <class Self, class Visitor>
    static void Visit(Self& standing, Visitor& visit) {
        auto& [Name, Position, Started, Laps, Place] = standing;
        visit("Name", Name);
        visit("Position", Position);
        visit.Rare("Started", Started);
        visit.Rare("Laps", Laps);
        visit.Rare("Place", Place);
    }
};

// What saved games keep of a race.
struct dmRaceState {
    N5String TrackName;
    N5String State;
    N5String RaceType;
    TArray<N5String> racers = DefaultRacers();

    // From its start on
    N5String Racer;        // who is led from flag to flag
    double Time = -1;      // seconds
    int Flag = 0;          // the next one
    int Laps = 1;          // in all
    int LapsLeft = 0;      // after this one
    float StartWindow = 0; // seconds for which others may still start
    int NextPlace = 1;
    bool LostPosted = false;
    TArray<dmRaceStanding> Standings;

    template <class Self, class Visitor>
    static void Visit(Self& state, Visitor& visit) {
        auto& [TrackName, State, RaceType, racers, Racer, Time, Flag, Laps, LapsLeft, StartWindow, NextPlace,
               LostPosted, Standings] = state;
        visit.Required("TrackName", TrackName);
        visit.Required("State", State);
        visit.Required("RaceType", RaceType);
        visit("Racers", racers);
        visit.Rare("Racer", Racer);
        visit.Rare("Time", Time, -1);
        visit.Rare("Flag", Flag);
        visit.Rare("Laps", Laps, 1);
        visit.Rare("LapsLeft", LapsLeft);
        visit.Rare("StartWindow", StartWindow);
        visit.Rare("NextPlace", NextPlace, 1);
        visit.Rare("LostPosted", LostPosted);
        visit.Rare("Standings", Standings);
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
