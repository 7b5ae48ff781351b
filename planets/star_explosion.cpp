/*
 * Moves a star's explosion on by a time step and draws its two pictures. Advance works out the
 * sizes and lights that DrawCloud and DrawFlash then read, so it comes first in a frame. The time
 * and the cloud's size are kept in the star's record, the flash's size and both lights here.
 */
#include "planets/star_explosion.h"

#include "world/location.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double FlashStart = 3, CloudStart = 3.5, Largest = 20; // seconds; times its first size
constexpr double ExplosionReach = 1.2; // half of the pictures' side at first, in radii

double Square(double x) { return x * x; }

FacingPicture::Look MakeLook(const dmPlanet& star, double size, float light) {
    return {star.Radius * ExplosionReach * size, 0, {light, light, light, light}};
}

} // namespace

StarExplosion::StarExplosion(const std::string& folder)
    : cloud(folder + "explosion.tga")
    , flash(folder + "flash.tga") {}

void StarExplosion::Advance(dmPlanet& star, float seconds) {
    star.ExplosionTime += seconds;
    // Both start dark, so nothing is drawn before its own start time.
    cloudLight = flashLight = 0;
    if (const double time = star.ExplosionTime - CloudStart; time >= 0) {
        // The cloud lasts 5 seconds. Its growth speeds up for the first half second, then slows
        // down almost to nothing.
        const double part = time * 0.2;
        const double growth = time <= 0.5 ? 1 - Square(2 * part - 1) : Square(Square(part - 1.1));
        if (part <= 1)
            star.ExplosionFactor = std::min(star.ExplosionFactor + 2 * growth * seconds, Largest);
        else if (star.ExplosionTime > 20)
            star.ExplosionFactor = 1;
        cloudLight = static_cast<float>(1 - std::min(part, 1.0));
    }
    if (const double time = star.ExplosionTime - FlashStart; time >= 0) {
        // The flash lasts 1.5 seconds. Its light is full up to 0.8 of that and gone at 0.9, so the
        // return to size 1 after the end is not seen.
        const double part = time * 2 / 3;
        const double growth = part <= 0.5 ? 1 - Square(2 * part - 1) : Square(Square(part - 4.0 / 3));
        flashSize = part <= 1 ? std::clamp(flashSize + 20 * growth * seconds, 0.0, Largest) : 1;
        flashLight = static_cast<float>(std::clamp(1 - 10 * (part - 0.8), 0.0, 1.0));
    }
}

void StarExplosion::DrawCloud(const BodyView& view, const dmPlanet& star, double scale) const {
    if (cloudLight > 0)
        cloud.Draw(view, MakeLook(star, star.ExplosionFactor * scale, cloudLight));
}

void StarExplosion::DrawFlash(const BodyView& view, const dmPlanet& star, double scale) const {
    if (flashLight > 0)
        flash.Draw(view, MakeLook(star, flashSize * scale, flashLight));
}
