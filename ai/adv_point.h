#pragma once

#include "engine/core/vector.h"
#include "engine/script/handle.h"

#include <string_view>

class TarnLocation;

// A point of a location as scripts name it: a vector, or a table with "lat" and "long" in degrees, "alt" in
// metres, and in "ref" where these count from.
struct AdvPoint {
    enum Reference { Sea = 0, Center = 1, Landscape = 2 };

    static AdvPoint FromVector(const TVector<double>& position);
    static AdvPoint FromReference(const TVector<double>& position, std::string_view reference,
                                  TarnLocation* location);
    // Whatever isn't a vector counts as a table; without keys that is 1500 metres above the sea.
    static AdvPoint ReadFromScript(const N5cHandle& value);

    N5cHandle WriteToScript() const; // a table
    N5cHandle Save() const;          // as short as it can be read again: a table only where the ground counts

    // In metres from the centre of the location. What counts from a surface is looked up each time.
    const TVector<double>& GetWorldPosition(TarnLocation* location);

    TVector<double> position;
    N5mVector direction; // from the centre, of unit length; of places over a surface as on its map
    double altitude = 0;
    Reference reference = Center;
};
