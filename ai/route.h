#pragma once

#include "engine/core/vector.h"

class TarnLocation;

// The way from one place of a location to another: up through its air, over it, and round its body. It knows
// no ship and remembers nothing: from the same place it always leads the same way. Lengths are metres.
class Route {
public:
    struct Traveller {
        N5mVector nose{};   // past what lies straight ahead he gets on the side to which it points
        double braking = 0; // what he flies before he stands, where no air brakes him
        double farthest =
            300'000; // through air: there he needs an hour for what takes three minutes in space
        bool fearsStorms = false;
    };
    Route(const TarnLocation* place, const TVector<double>& from, const TVector<double>& to,
          const Traveller& traveller);

    struct Waypoint {
        TVector<double> place;
        N5mVector heading;  // of unit length: there, but round the body
        bool isGoal = true; // all others are passed at any speed
    };
    Waypoint FindNext() const;

    bool IsAboveAir() const; // the straight way, unless it begins in air

private:
    bool LeadsUp() const;
    bool LeadsOver() const;
    N5mVector HeadFor(const TVector<double>& next) const;
    double FindLowest(const TVector<double>& next) const;

    const TarnLocation* const place; // null in empty space
    const TVector<double> from, to;
    const Traveller traveller;
    double top = 0;             // of the air, or of the hills where there is none; from the centre
    bool isBrakedByAir = false; // above the goal. Over moons and giants nobody is
    bool isFarThroughAir = false;
};

// Past something: so many radians beside it, on the side where the heading lies. If that leads straight into
// it, where the other direction does.
N5mVector PassBy(const N5mVector& obstacle, const N5mVector& heading, float angle,
                 const N5mVector& otherwise);
