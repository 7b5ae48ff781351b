/*
 * Works out how high cloth lies at one place by adding up several series of folds. FoldAt decides
 * whether the place is on a sleeve, a leg or the top, and that branch adds its series to one Folds
 * object, each with a phase that counts the folds and a strength that fades away from their cause.
 * Finish makes one height and one strength of the sums.
 */
#include "content/make/folds.h"

#include "content/make/noise.h"
#include "content/make/painter.h"

#include <algorithm>
#include <cmath>

namespace {

// 1 in the middle, about 0.37 one width away and 0.02 two widths away.
float Bump(float at, float middle, float width) {
    const float part = (at - middle) / width;
    return std::exp(-part * part);
}

// Folds follow each other with the phase. No two of them are alike.
class Folds {
public:
    explicit Folds(const N5mVector& at)
        : bent(0.55f * Noise(at * 13) + 0.25f * Noise(at * 31)) {}

    void Add(float phase, float strength) {
        phase += bent;
        const float whole = std::floor(phase), one = 0.7f + 0.3f * Noise({whole, 7.3f, strength});
        // Whole phases are creases and halves are the tops of folds: 2.5 lies in fold 2, where the
        // sine is 1.
        sum.height += strength * one * std::abs(std::sin((phase - whole) * 3.14159265f));
        sum.strength += strength;
    }
    Fold Finish() const {
        // The height is a mean weighted by strength, so a weak series hardly disturbs a strong
        // one. Where nothing was added there is nothing to divide by, and the strength of 0 says
        // that there are no folds.
        return sum.strength > 0 ? Fold{sum.height / sum.strength, std::min(sum.strength, 1.0f)} : Fold{1, 0};
    }

private:
    const float bent;
    Fold sum{0, 0};
};

// They spread from where something is held.
void Radiate(float x, float y, float reach, float between, float strength, Folds& folds) {
    const float away = std::hypot(x, y);
    folds.Add(std::atan2(y, x) / between,
              strength * Ramp(0.01f, 0.035f, away) * std::exp(-away * away / (reach * reach)));
}

// Along a sleeve or a leg, and round it from the outside to the front.
struct Place {
    float along, round;
};

// In the crook, wider and weaker on its way to the other side.
void Bend(const Place& place, float joint, float crook, float strength, Folds& folds) {
    // The shorter way round: from -1.5 to 3 it is 4.5 one way, but 1.78 the other.
    const float aside = std::abs(std::remainder(place.round - crook, 6.2831853f));
    // On the joint itself the phase is 0.5, the top of a fold, until the noise bends it.
    folds.Add((place.along - joint) / (0.019f + 0.009f * aside) + 0.5f,
              strength * Bump(place.along, joint, 0.03f + 0.02f * aside) * Bump(aside, 0, 1.5f));
}

void FoldSleeve(const Outfit& outfit, const Place& place, Folds& folds) {
    constexpr float front = 1.7f, inside = 2.7f;
    if (outfit.sleeve > Figure::Elbow + 0.05f) {
        Bend(place, Figure::Elbow, front, 1, folds);
        folds.Add(place.along / 0.021f, 0.6f * Bump(place.along, outfit.sleeve - 0.075f, 0.03f));
    }
    // From the armpit
    const float aside = std::remainder(place.round - inside, 6.2831853f);
    Radiate(place.along - 0.03f, 0.05f * aside, 0.07f, 0.5f, 0.8f, folds);
}

void FoldLeg(const Outfit& outfit, const N5mVector& at, const Place& place, Folds& folds) {
    constexpr float back = -1.5f, front = 1.6f;
    Bend(place, Figure::Knee, back, 0.9f, folds);
    Bend(place, Figure::Knee - 0.03f, front, 0.3f, folds);
    const float end = outfit.tall ? Figure::BootTop : Figure::TrouserEnd;
    folds.Add(place.along / 0.026f, 0.9f * Bump(place.along, end - 0.035f, 0.035f)); // over the shoe
    if (at.z > 0.7f) {
        const float side = std::abs(at.x) - 0.01f, up = at.z - 0.83f;
        Radiate(side, up, 0.075f, 0.4f, 0.7f * Ramp(0.3f, 0.9f, side / std::hypot(side, up)), folds);
    }
}

void FoldTop(const Outfit& outfit, const N5mVector& at, Folds& folds) {
    const float side = std::abs(at.x);
    Radiate(side - 0.165f, at.z - 1.3f, 0.085f, 0.4f, 0.8f, folds);
    // Above the hem, or where a belt holds it
    const float tight = std::max(outfit.stature.belly, 0.0f);
    folds.Add((at.z + 0.25f * side) / 0.034f, 0.7f * (1 - 0.5f * std::min(tight, 1.0f)) *
                                                  Bump(at.z, std::max(outfit.hem + 0.07f, 1.03f), 0.05f) *
                                                  Ramp(0.03f, 0.12f, side));
}

} // namespace

Fold FoldAt(const Outfit& outfit, const N5mVector& at, float arm) {
    const N5mVector right{std::abs(at.x), at.y, at.z};
    const auto placeOn = [&](const LimbFrame& limb) {
        // Measure gives out as y and ahead as z, so the angle is 0 outside, about 1.57 in front
        // and negative behind. The constants for front, inside and back count in the same way.
        const N5mVector q = limb.Measure(right);
        return Place{q.x, std::atan2(q.z, q.y)};
    };
    // The noise takes the place as it was before mirroring, so that left and right can differ.
    Folds folds(at);
    if (arm > 0.5f) {
        if (const Place place = placeOn(Figure::Arm); place.along < outfit.sleeve - 0.05f)
            FoldSleeve(outfit, place, folds);
    } else if (at.z < outfit.hem) {
        if (const Place place = placeOn(Figure::Leg); place.along < Figure::TrouserEnd)
            FoldLeg(outfit, at, place, folds);
    } else
        FoldTop(outfit, at, folds);
    return folds.Finish();
}
