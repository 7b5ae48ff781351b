#pragma once

#include "effects/water_surface.h"
#include "planets/body_view.h"

#include <memory>
#include <string>

// The waves round a camera that is near the sea. Farther away the ground shows the water by itself.
class Sea {
public:
    Sea(const std::string& folder, double radius); // kilometres

    void Draw(const BodyView& view); // after the ground

private:
    void FollowCamera(const BodyView& view);

    const std::string folder;
    const double radius;
    std::unique_ptr<WaterSurface> water; // once it is needed

    // Where the camera is over the waves, whose X and Y lie on the water.
    TVector<double> camera; // when it was last asked, in kilometres
    TVector<double> up, across, ahead;
    double x = 0, y = 0; // metres
};
