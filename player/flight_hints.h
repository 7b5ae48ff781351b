#pragma once

class ShipTarn;

// What the pilot reads when his ship does something else than he wants, and he doesn't see why: the key that
// helps. Once each time; whoever has used it reads nothing more.
class FlightHints {
public:
    explicit FlightHints(ShipTarn& ship)
        : ship(ship) {}
    void Update(float time);

private:
    bool HitsGroundSoon() const;
    void WatchFall(float time);
    void WatchStall();
    void WatchBrakes(float time);
    void WatchLanding(float time);
    void WatchDescent();

    ShipTarn& ship;
    static constexpr float Used = 3; // seconds, after which nobody is surprised any more
    float ownFlight = Used;          // since the autopilot let go
    bool toldOfStall = false;        // since he falls
    float brakedInVain = 0;          // for how long
    bool toldOfBrakes = false;       // since the orbital drive runs
    bool knowsBrakes = false;        // he has ended it himself
    bool toldOfDescent = false;      // since he came from space
    bool hovered = true;             // a saved game keeps the line on it
    float landsInVain = 0;           // for how long
};
