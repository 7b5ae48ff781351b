#include "ai/ai_ship.h"
#include "ai/landing_place.h"
#include "ai/task_makers.h"
#include "ai/task_record.h"
#include "ai/task_target.h"
#include "ai/touch_down.h"
#include "engine/script/vectors.h"
#include "objects/asteroid_surfaces.h"
#include "objects/game_scene.h"
#include "objects/location.h"
#include "objects/physics/body_frame.h"
#include "ships/ship.h"
#include "world/ship.h"

#include <algorithm>
#include <utility>

namespace {

// "LandOnObject": on an object, on an asteroid or on the ground of a planet. Whoever isn't told from which
// side to come to an object lands at it, where there is room.
class TaskLandOnObject final : public TaskTouchDown {
public:
    using TaskTouchDown::TaskTouchDown;

    const char* GetTypeName() const override { return "LandOnObject"; }

    bool Step() override {
        if (!FindSite())
            return false;
        if (!arrived)
            Approach();
        else if (kind == Ground)
            SinkToGround();
        else
            SinkToObject();
        return false;
    }

    // The object lets through only who comes to the landing place from above.
    bool FilterTaskObject(const LiveObject& object) override {
        if (&object != target.Get())
            return false;
        const N5mVector ship =
            WithLength(ToBody(site.axes, (GetShip().GetPosition() - site.centre).ToFloat()), 1);
        return ship.DotWith(WithLength(point.ToFloat() + normal * 60, 1)) > 0.4f;
    }

    void Load(const dmShip& record, std::uint32_t index) override {
        TaskTouchDown::Load(record, index);
        normal = WithLength(normal, 1);
    }

private:
    enum Kind { Object, Asteroid, Ground };

    void Describe(TaskRecord& record) override {
        TaskTouchDown::Describe(record);
        if (record.IsRead())
            kind = record.parameters.HasMember("Target")     ? Object
                   : record.parameters.HasMember("Asteroid") ? Asteroid
                                                             : Ground;
        record("Target", target);
        if (kind == Asteroid)
            record.Within("Asteroid", asteroid, -1, 1e9);
        record("Radius", radius);
        record("Point", point);
        if (kind == Object)
            record("Normal", normal);
    }

    // What it lands on, as it is in this frame.
    struct Site {
        TVector<double> centre; // of what it belongs to
        N5mQuaternion axes;
        TVector<double> place;
        N5mVector up;
        TVector<double> approach;
    };

    // False: there is nothing to be done in this frame.
    bool FindSite() {
        switch (kind) {
        case Object: {
            const TaskTarget::Presence state = target.Find();
            if (state == TaskTarget::None)
                status = Completed;
            if (state != TaskTarget::Live)
                return false;
            if (normal == N5mVector())
                return FindRoom();
            SetSite(target->GetPosition(), target->GetOrientation(), FindSurface(),
                    ToWorld(target->GetOrientation(), normal), 200);
            return true;
        }
        case Asteroid:
            return FindAsteroid();
        case Ground:
            return FindGround();
        }
        return false;
    }

    void SetSite(const TVector<double>& centre, const N5mQuaternion& axes, const TVector<double>& place,
                 const N5mVector& up, float height) {
        site = {centre, axes, place, up, place + Widen(up * height)};
    }

    // The point, or the hull above it: whoever flew to a place inside would fly into it.
    TVector<double> FindSurface() const {
        const TVector<double> place = target.ToLocation(point.ToFloat());
        const N5mVector up = ToWorld(target->GetOrientation(), normal);
        RayHit hit;
        const bool isInside = Collidable::RayCastAll(place + Widen(up * (2 * target->GetRadius())), place,
                                                     hit, &GetShip(), AllCollisionKinds) &&
                              dynamic_cast<const LiveObject*>(hit.collidable) == target.Get();
        return isInside ? hit.point : place;
    }

    // Over the object until it can be seen what lies around it.
    bool FindRoom() {
        constexpr double near = 600; // metres
        const N5mVector up = GetUpAt(GetShip(), *target.Get());
        SetSite(target->GetPosition(), target->GetOrientation(), target->GetPosition(), up, 200);
        if ((GetShip().GetPosition() - site.approach).Length() > near || !target->IsInScene())
            return true;
        const std::optional<LandingPlace> room = FindLandingPlace(GetShip(), *target.Get());
        if (!room) {
            status = Completed;
            return false;
        }
        constexpr double below = 5; // metres, or it would be through before it touches a slope
        point = Widen(ToBody(site.axes, (room->point - site.centre - Widen(room->up) * below).ToFloat()));
        normal = ToBody(site.axes, room->up);
        return false;
    }

    bool FindAsteroid() {
        const TarnLocation* place = GetShip().game.starSystem.get();
        const AsteroidSurfaces* field = place ? place->GetAsteroids() : nullptr;
        AsteroidSurfaces::Asteroid rock;
        if (!field || !field->FindAsteroid(asteroid, rock)) {
            status = Completed;
            return false;
        }
        const TVector<double> out = Widen(WithLength((point - rock.centre).ToFloat(), 100));
        RayHit hit;
        normal = Collidable::RayCastAll(point + out, point - out, hit, &GetShip(), CollidesAsAsteroids)
                     ? hit.normal
                     : N5mVector{1, 0, 0};
        SetSite(rock.centre, {}, point, normal, 60);
        return true;
    }

    bool FindGround() {
        TarnLocation* const place = GetShip().game.starSystem.get();
        if (!place || point == TVector<double>()) {
            status = Completed;
            return false;
        }
        const double sky = place->Radius() * 1000.0 + 10000; // metres: above all mountains
        TVector<double> up;
        TVector<double>::GetNormalized(up, point);
        point = up * (sky - place->SurfaceDistance(up * sky, nullptr));
        radius = std::max(radius, 150.0f);
        SetSite({}, {}, point, up.ToFloat(), 500);
        return true;
    }

    void Approach() {
        Ship& ship = GetShip();
        Arrival arrival{.radius = radius < 0 ? 50 : radius,
                        .minimumHeight = kind == Ground ? 300.0f : 1000.0f};
        arrival.speed = kind == Ground ? 10 : MeasureSpeed(); // or he would never come to rest above it
        if (kind == Object && (ship.GetPosition() - site.approach).Length() < target->GetRadius() + 500)
            arrival.speedLimit = 100;
        if (!SteerToPoint(site.approach, arrival))
            return;
        if (kind == Object &&
            normal == N5mVector()) // it is still loading, and he would come down on top of it
            return HoldStill();
        arrived = true;
        hold = ToBody(site.axes, (ship.GetPosition() - site.centre).ToFloat());
    }

    // Of what it lands on, in metres per second. It may be moved by others than the solver.
    float MeasureSpeed() {
        const float time = GetShip().game.clock.frameTime;
        const TVector<double> before = std::exchange(lastCentre, site.centre);
        return before == TVector<double>() || time <= 0 ? 0
                                                        : (site.centre - before).ToFloat().Length() / time;
    }

    void SinkToGround() {
        HoldStill();
        GetShip().holdLevelRequest = true;
        Sink();
    }

    void SinkToObject() {
        HoldStill();
        Ship& ship = GetShip();
        const N5mVector now = ToBody(site.axes, (ship.GetPosition() - site.centre).ToFloat());
        // On a slope it would fall through if it was put back to where it was pushed from, and rock for ever
        // if it went on turning upright.
        const bool isPushed = ship.Touches();
        if (isPushed) {
            hold = now;
        } else {
            owner->helm.LieWithUp(site.up);
            isOver = isOver || !ship.IsPlayer() || MoveOverPlace();
            const N5mVector aside = hold - now; // but as high as it is
            const N5mVector up = ToBody(site.axes, site.up);
            ship.SetPosition(ship.GetPosition() + Widen(ToWorld(site.axes, aside - up * aside.DotWith(up))));
        }
        constexpr float almost = 0.95f; // else it would come down on its nose
        const bool isUpright = ToWorld(ship.GetOrientation(), {0, 1, 0}).DotWith(site.up) > almost;
        if (isPushed || (isOver && isUpright) || ship.HasCollidable())
            Sink((ship.GetPosition() - site.place).ToFloat().DotWith(site.up) < 0);
    }

    // He wants to stand on the pad. All others would come down on top of each other. True: it is over it.
    bool MoveOverPlace() {
        constexpr float speed = 10; // metres per second
        const N5mVector up = ToBody(site.axes, site.up);
        const N5mVector way = ToBody(site.axes, (site.place - site.centre).ToFloat()) - hold;
        const N5mVector aside = way - up * way.DotWith(up);
        const float step = speed * GetShip().game.clock.frameTime;
        hold += WithLength(aside, std::min(aside.Length(), step));
        return aside.Length() <= step;
    }

    Kind kind = Object;
    TaskTarget target;
    int asteroid = -1;
    TVector<double> point; // in the frame of the object; for the others in the location
    N5mVector normal;
    float radius = 50; // of what counts as there
    Site site;
    TVector<double> lastCentre; // in the frame before
    bool arrived = false;
    bool isOver = false; // the place: it comes straight down
    N5mVector hold;      // where it does, in the frame of the site
};

} // namespace

std::unique_ptr<AIShipTask> MakeLandOnObject(std::uint32_t priority, AIShipTaskEvents* listener) {
    return std::make_unique<TaskLandOnObject>(priority, listener);
}
