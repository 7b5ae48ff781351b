#pragma once

#include "planets/atmosphere.h"
#include "planets/globe_kinds.h"
#include "planets/haze.h"
#include "planets/landscape.h"
#include "planets/mist.h"
#include "world/location.h"

// What a giant of gas looks like: a globe, and a sea of clouds from near by. Positions are
// kilometres from its centre; the clouds turn under them.
class GigBody {
public:
    GigBody(const std::string& folder, const dmPlanet& planet,
            const Ring& ring); // which throws its shadow on it

    // Only for the location in which the player is there is more than the globe.
    void Enter() { active = true; }
    void Leave();
    // The clouds are there at once for a player who begins at this place.
    void Prepare(const TVector<double>& position);

    void Draw(const BodyView& view);
    void DrawAir(const BodyView& view) const;
    void DrawMist() const; // over everything else
    void DrawUnseen();     // from all heights, for one who comes later and sees nothing of it now
    EffectHaze GetHazeBefore(const TVector<double>& position) const { // in the last picture; metres
        return GetHaze(seen, planet.Radius, position);
    }
    bool IsLow() const { return low; } // the last picture showed the clouds from near by

private:
    void SeeMist();
    double GetHeight(const TVector<double>& position) const { return position.Length() - planet.Radius; }

    const dmPlanet& planet;
    const Ring ring;
    std::unique_ptr<Globe> globe;
    Atmosphere air;
    const Haze haze; // over the clouds
    BodyView seen;   // in the last picture
    N5mVector mistColour;
    float mistPart = 0;
    const GroundMap billows;
    Landscape clouds;
    const TextureHolder pole; // of the clouds
    const Mist mist;
    bool active = false, low = false;
};
