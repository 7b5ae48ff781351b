#pragma once

#include "planets/facing_picture.h"

class dmPlanet;

// What a star throws out when it bursts: a flash first, then a cloud that spreads. The star's record says how
// far it has come, so it goes on after a saved game is loaded.
class StarExplosion {
public:
    explicit StarExplosion(const std::string& folder);

    void Advance(dmPlanet& star, float seconds);
    void DrawCloud(const BodyView& view, const dmPlanet& star, double scale) const; // behind the star's disc
    void DrawFlash(const BodyView& view, const dmPlanet& star, double scale) const; // before it

private:
    const FacingPicture cloud, flash;
    double flashSize = 1;
    float cloudLight = 0, flashLight = 0;
};
