#include "universe/asteroid_place.h"

#include <algorithm>

float TarnAsteroid::SurfaceDistance(const TVector<double>& position, Collidable** surface) {
    if (surface)
        *surface = nullptr;
    return static_cast<float>(std::max(position.Length(), 10.0));
}
