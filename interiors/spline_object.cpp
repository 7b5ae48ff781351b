/*
 * Builds a room object that moves its model along curves read from a script table. The constructor
 * reads each entry of "Splines" into a curve with its end time and keeps those that last long
 * enough. Update() then carries the time in the current curve forward, steps to the next curve
 * when it runs out, and takes place and heading from the curve's value and derivative.
 */
#include "interiors/spline_object.h"

#include "engine/core/splines.h"
#include "game/running_game.h"
#include "interiors/room.h"
#include "objects/physics/body_frame.h"
#include "platform/log.h"
#include "world/read_values.h"

namespace {

using Curve = BaseSpline<N5mVector, float>;

// A point is a table of time, place and, if given, tangent; one with fewer than two entries is
// left out. Curves whose knots are plain vectors ignore the third entry.
template <class Kind>
void AddPoints(Kind& curve, const N5cHandle& points) {
    ReadElements(points, [&](const N5cHandle& point, const N5cHandle&) {
        if (point.Count() < 2)
            return;
        typename Kind::Data data{};
        if constexpr (std::is_same_v<typename Kind::Data, N5mVector>) {
            TakeValue(point.ValueAt(1), data);
        } else {
            TakeValue(point.ValueAt(1), data.point);
            if (point.Count() > 2)
                TakeValue(point.ValueAt(2), data.tangent);
        }
        curve.AddKnot(static_cast<float>(point.ValueAt(0).GetNumber()), data);
    });
}

struct TimedCurve {
    std::unique_ptr<Curve> curve;
    float end = 0; // seconds: of its last point
};

// Without any knots the end is 0, which the constructor of SplineObject turns down.
template <class Kind>
TimedCurve MakeCurve(const N5cHandle& points) {
    auto curve = std::make_unique<Kind>(true);
    AddPoints(*curve, points);
    const float end = curve->GetKnots().empty() ? 0 : curve->GetKnots().back().t;
    return {std::move(curve), end};
}

// An unknown type gives no curve and an end of 0, so the check of the end also keeps null curves
// out of the list.
TimedCurve ReadCurve(const N5cHandle& table) {
    const N5String type = FindMember(table, "Type").GetString();
    const N5cHandle points = FindMember(table, "Points");
    return type == "linear"     ? MakeCurve<LinearSpline<N5mVector, float>>(points)
           : type == "cardinal" ? MakeCurve<CardinalSpline<N5mVector, float>>(points)
           : type == "Bezier"   ? MakeCurve<BezierSpline<N5mVector, float>>(points)
                                : TimedCurve();
}

class SplineObject final : public ModelObject {
public:
    SplineObject(InteriorRoom& room, const N5String& name, const N5cHandle& description)
        : ModelObject(room, name, FindMember(description, "Model").GetString()) {
        ReadElements(FindMember(description, "Splines"), [&](const N5cHandle& table, const N5cHandle&) {
            constexpr float shortest = 0.01f; // seconds; each frame passes through many of them
            // Update() takes the end off the time until it fits. With an end of 0 that loop would
            // never finish.
            if (TimedCurve read = ReadCurve(table); read.end >= shortest)
                curves.push_back(std::move(read));
            else
                Log("room object '%s': a spline needs a type and points over some time", name.CharPtr());
        });
    }

    void Update() override {
        if (curves.empty())
            return;
        time += room.game.clock.frameTime;
        // With curves of 2 and 3 seconds, a time of 5.5 in the first becomes 3.5 in the second,
        // then 0.5 in the first again. The rest is carried over, so a slow frame loses no time.
        for (; time > curves[current].end; current = (current + 1) % curves.size())
            time -= curves[current].end;
        const Curve& curve = *curves[current].curve;
        position = curve.GetValue(time);
        const N5mVector way = curve.GetDerivative(time), up{0, 0, 1};
        // Here the cross product with up would have no length to scale to 1. The model has its new
        // place already and keeps its last heading.
        if (way.x == 0 && way.y == 0)
            return; // it stands, or goes straight up
        N5mMatrix look;
        look.x = WithLength(way, 1);
        look.y = WithLength(Cross(up, look.x), 1);
        look.z = up;
        orientation.FromMatrix(look);
    }

private:
    std::vector<TimedCurve> curves;
    std::size_t current = 0;
    float time = 0; // seconds in the curve
};

} // namespace

std::unique_ptr<RoomObject> MakeSplineObject(InteriorRoom& room, const N5String& name,
                                             const N5String& variable) {
    return std::make_unique<SplineObject>(room, name, FindRoomVariable(room, variable));
}
