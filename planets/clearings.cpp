/*
 * Gathers circles on the ground round objects and the flags of tracks. FindClearings chooses a
 * sphere for what it finds, and AddFoot turns that into the circle where the sphere meets the
 * ground or the trees on it, or into nothing if it stays clear of them.
 */
#include "planets/clearings.h"

#include "engine/render/node.h"
#include "objects/physics/model_tests.h"
#include "objects/track.h"
#include "planets/ground.h"
#include "world/deposit.h"

#include <cmath>

namespace {

constexpr double Margin = 5, Highest = 25; // metres: half of a crown, and a tree
constexpr double UnderShield = 60;         // metres: room for what is set up in its middle

// A tower's sphere is much wider than its foot: what counts is where the ground cuts it.
void AddFoot(std::vector<Clearing>& clearings, const PlanetGround& ground, const TVector<double>& centre,
             double radius) {
    // Treetops count as ground here. A radius of 50 at an altitude of 65 leaves 65 - 25 = 40, and
    // so a circle of sqrt(2500 - 1600) + 5 = 35 metres.
    const double altitude = std::max(std::abs(ground.GetAltitude(centre)) - Highest, 0.0);
    if (altitude >= radius)
        return;
    const TVector<double> place = ground.ToGround(centre);
    clearings.push_back({ground.OnGround(place * (1 / place.Length())),
                         std::sqrt(radius * radius - altitude * altitude) + Margin});
}

} // namespace

std::vector<Clearing> FindClearings(const PlanetGround& ground) {
    std::vector<Clearing> clearings;
    for (const LiveObject* each : AllCollection<LiveObject>::Array) {
        const auto* object = dynamic_cast<const ArtificialObject*>(each);
        if (!object || object->IsBeingRemoved())
            continue;
        // Flags come before the test for standing on the ground, so a track needn't pass it to
        // have them cleared.
        if (const auto* track = dynamic_cast<const Track*>(object))
            for (std::size_t i = 0; i < track->GetFlagCount(); ++i)
                AddFoot(clearings, ground, track->GetFlagPosition(i), track->GetCourse().flags[i].radius);
        if (!object->IsOnGround())
            continue;
        if (dynamic_cast<const dmDeposit*>(object->GetDescription())) {
            AddFoot(clearings, ground, object->GetPosition(), UnderShield);
            continue;
        }
        TVector<double> centre;
        double radius = 0;
        // A busy object gives no model here, so without bounds of its own it gets no clearing.
        const N5tNode* const model = object->IsBusy() ? nullptr : object->GetModelNode();
        if (const auto* body = dynamic_cast<const Collidable*>(object);
            body && body->GetBounds(centre, radius))
            AddFoot(clearings, ground, centre, radius);
        else if (model)
            AddFoot(clearings, ground, GetModelCentre(*object, *model), model->radius);
    }
    return clearings;
}
