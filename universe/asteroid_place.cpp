/*
 * Lets physics, weapons and scripts deal with an asteroid field, and makes such a field a place of
 * its own. The collidable turns general queries into questions to the field and fills in the
 * answers; the place owns it, enters it into the solver on activation and takes it out on
 * deactivation. Traces, drawing and turning take their time from GetTime, so that a rock is hit in
 * the attitude in which it is seen.
 */
#include "universe/asteroid_place.h"

#include "effects/mega_explosion.h"
#include "engine/render/scene_lights.h"
#include "engine/script/vm.h"
#include "objects/game_scene.h"
#include "objects/live_object.h"
#include "objects/object_value.h"
#include "objects/physics/physical_object.h"
#include "objects/physics/physics_solver.h"
#include "objects/scene_light.h"
#include "universe/scanner.h"
#include "world/weapon_info.h"
#include "world/world.h"

#include <algorithm>
#include <cmath>
#include <limits>

// Beside is a true limit for what still stands on a rock. Near merely chooses the cells that
// FindTurn looks into, so the rock found can be farther away.
static constexpr double Beside = 100, Near = 1000; // metres from an asteroid

// ---- To fly into

CollidableAsteroid::CollidableAsteroid(GameScene& game, const std::string& path, CGAsteroids::IsFree isFree)
    : field(path, "ASTEROIDSFIELD", std::move(isFree))
    , game(game) {}

// The solver's own queries drop a surface met from behind, where the normal points along the way.
// Other queries keep such a hit. On false, hit is left as it was.
bool CollidableAsteroid::TestSegment(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                                     CollisionKinds kinds) {
    CGAsteroids::Hit met;
    if (!IsInCollisions() || !(kinds & CollidesAsAsteroids) ||
        !field.TraceSegment(start, end, GetTime(), met))
        return false;
    // Nothing holds a ship that is inside.
    if (hit.queryKind == RayHit::SolverQuery && Widen(met.normal).DotWith(end - start) > 0)
        return false;
    hit.collidable = this;
    hit.point = met.point;
    hit.normal = met.normal;
    hit.surfaceVelocity = {};
    return true;
}

// Works with the rock's bounding sphere, not with its shape, so its attitude doesn't matter. For a
// rock of radius 50 at zero and a ball stopped at x = 60, the normal is (1, 0, 0) and the point is
// at x = 50.
bool CollidableAsteroid::TestSphere(const Sweep& sweep, SweepHit& hit) {
    CGAsteroids::Asteroid touched;
    TVector<double> centre;
    if (!IsInCollisions() || !field.SweepSphere(sweep.start, sweep.end, sweep.radius, touched, centre))
        return false;
    hit.centre = touched.centre;
    hit.radius = static_cast<float>(touched.radius);
    NormalizeFloatVector(hit.normal, (centre - touched.centre).ToFloat());
    hit.point = touched.centre + Widen(hit.normal * hit.radius);
    return true;
}

// The rock has to go first, or the search below would still find it under the objects that stood
// on it.
void CollidableAsteroid::Remove(const CGAsteroids::Asteroid& asteroid) {
    field.RemoveAsteroid(asteroid);
    CGAsteroids::Asteroid near;
    // Goes backwards so that an object can leave the list during the loop without another being
    // skipped. The distance is measured again because FindNearest may return a rock beyond its
    // reach: with a radius of 300, an object 450 from the centre is let go.
    for (std::uint32_t i = GetAttached().Count(); i-- > 0;)
        if (PhysicalObject& object = *GetAttached()[i];
            !field.FindNearest(object.GetPosition(), near, Beside) ||
            (object.GetPosition() - near.centre).Length() > near.radius + Beside)
            object.SetCollidable(nullptr); // it has nothing to stand on any more
}

// The hit doesn't say which rock was struck, so the one nearest to its point is taken. The
// asteroid is a copy and can still be asked after its removal whether it was special.
void CollidableAsteroid::OnHit(const WeaponHit& hit) {
    CGAsteroids::Asteroid asteroid;
    if (!hit.type || hit.type->Name != "DonnaAnnas" || !field.FindNearest(hit.point, asteroid))
        return;
    Remove(asteroid);
    MegaExplosion::Start(game, hit.point, 500, {}, MegaExplosion::OfAsteroid);
    const N5cHandle event = MakeEvent("AsteroidDestroyed");
    event.Member("asteroidType").Set(asteroid.special ? "Special" : "Custom");
    // An attacker without a description leaves the event without a destroyer, so handlers can't
    // count on that member.
    if (hit.attacker && hit.attacker->GetDescription())
        event.Member("destroyer").Set(MakeObjectValue(hit.attacker->GetDescription()));
    game.vm->PostEvent(event);
}

void CollidableAsteroid::Draw(const TarnLocation::View& view, const N5mMatrix& projection,
                              CGAsteroids::Part part) {
    CGAsteroids::View seen;
    // The field counts in metres and the view in thousands of them: 1.5 becomes 1500.
    seen.camera = view.camera * 1000;
    seen.toEye = view.matrix;
    // The camera's place is handed over separately, so the matrix may only turn; with its shift
    // left in, the place would count twice.
    seen.toEye.t = {};
    seen.projection = projection;
    NormalizeFloatVector(seen.towardsSun, game.light.TowardsSun());
    seen.sun = CurrentSceneLights().colours[0];
    seen.ambient = CurrentSceneLights().ambient;
    seen.scannerLight = GetScannerLight(game);
    field.Render(seen, GetTime(), part);
}

double CollidableAsteroid::GetTime() const { return game.world ? game.world->GameTime : game.clock.gameTime; }

// The nearest rock is chosen by its sphere, then a trace towards its centre finds the real
// surface. If that meets nothing, as can happen inside the rock, the distance to the sphere
// serves, but at least 10: 505 from the centre of a rock of radius 500 gives 10, not 5.
double CollidableAsteroid::FindDistance(const TVector<double>& place, double reach) const {
    CGAsteroids::Asteroid nearest;
    CGAsteroids::Hit hit;
    if (!field.FindNearest(place, nearest, reach))
        return std::numeric_limits<double>::infinity();
    return field.TraceAsteroid(nearest, place, nearest.centre, GetTime(), hit)
               ? (hit.point - place).Length()
               : std::max((nearest.centre - place).Length() - nearest.radius, 10.0);
}

// Tells how the nearest rock has turned during the last seconds, so that what stands on it can be
// carried along round its middle.
bool CollidableAsteroid::FindTurn(const TVector<double>& place, double seconds, Turn& turn) {
    CGAsteroids::Asteroid nearest;
    if (!field.FindNearest(place, nearest, Near))
        return false;
    turn.middle = nearest.centre;
    turn.turn.FromMatrix(field.GetTurn(nearest, GetTime() - seconds, GetTime()));
    return true;
}

// ---- The place

TarnAsteroid::TarnAsteroid(GameScene& game, dmAsteroid& description)
    : Place(game, description)
    , asteroids(game, folder + "asteroid.cfg", [&description](const TVector<double>& place, double radius) {
        // The description is held by reference and must outlive the field, which asks again
        // whenever it fills a cell. The whole rock has to be outside: near a sphere of 2000, a
        // rock of radius 300 needs its centre at least 2300 away.
        const auto& spheres = description.emptySpheres;
        return std::none_of(spheres.begin(), spheres.end(), [&](const dmAsteroid::Sphere& sphere) {
            return (place - sphere.Position).Length() < sphere.Radius + radius;
        });
    }) {}

// TestSegment and TestSphere find nothing while the field isn't in the collisions; drawing and
// distances work regardless.
void TarnAsteroid::Activate() {
    if (game.physicsSolver)
        game.physicsSolver->AddCollidable(&asteroids);
}

// The field cuts the infinite reach down to one cell size. If it finds no rock, the distance from
// the origin is given instead, so callers get a finite number of at least 10.
float TarnAsteroid::SurfaceDistance(const TVector<double>& position, Collidable** surface) {
    if (surface)
        *surface = &asteroids;
    const double distance = asteroids.FindDistance(position, std::numeric_limits<double>::infinity());
    return static_cast<float>(std::isfinite(distance) ? distance : std::max(position.Length(), 10.0));
}

// Fails for a number that places nothing, for a special without a mesh and for one that was
// destroyed, so an index below the count may still have no asteroid.
bool TarnAsteroid::FindAsteroid(int index, Asteroid& asteroid) const {
    CGAsteroids::Asteroid special;
    if (!asteroids.field.GetSpecial(index, special))
        return false;
    asteroid = {special.centre, special.radius};
    return true;
}

// Tests this one asteroid as it is turned now; other rocks in between don't stop the segment.
bool TarnAsteroid::TraceAsteroid(int index, const TVector<double>& start, const TVector<double>& end,
                                 TVector<double>& point) const {
    CGAsteroids::Asteroid special;
    CGAsteroids::Hit hit;
    if (!asteroids.field.GetSpecial(index, special) ||
        !asteroids.field.TraceAsteroid(special, start, end, asteroids.GetTime(), hit))
        return false;
    point = hit.point;
    return true;
}

void TarnAsteroid::DrawGround(const View& view, const N5mMatrix& projection) {
    asteroids.Draw(view, projection, CGAsteroids::Solid);
}

void TarnAsteroid::DrawFaintGround(const View& view, const N5mMatrix& projection) {
    asteroids.Draw(view, projection, CGAsteroids::Faint);
}
