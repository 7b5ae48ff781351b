#include "objects/physics/arcade_ways.h"
#include "objects/physics/body_frame.h"
#include "objects/physics/collidable.h"
#include "objects/physics/model_tests.h"
#include "objects/physics/physical_object.h"
#include "objects/physics/turning_ground.h"
#include "objects/physics_settings.h"

#include <algorithm>
#include <limits>

// What is in the way of objects.

namespace {

bool CanMeet(PhysicalObject& object, Collidable& collidable, const PhysicalObject* other) {
    if (!collidable.IsEnabled() || &collidable == object.GetCollidable())
        return false;
    const int group = object.GetPhysicalGroup();
    if (group != PhysicalObject::NoGroup && other && other->GetPhysicalGroup() == group)
        return false;
    return collidable.CollidesWith(object);
}

// The normal on the side from which a point comes. One that stands almost upright on the way may point to
// either side by rounding alone: it only loses what is next to nothing.
N5mVector FaceWay(const N5mVector& normal, const N5mVector& way) {
    constexpr float nothing = 0.001f;
    if (way.DotWith(normal) < 0)
        return normal;
    if (std::abs(normal.DotWith(WithLength(way, 1))) >= nothing)
        return -normal;
    const auto clean = [](float component) { return std::abs(component) < nothing ? 0 : component; };
    return WithLength({clean(normal.x), clean(normal.y), clean(normal.z)}, 1);
}

// Somebody may have been put where a part of a station is in his ship. Nothing holds him there.
bool ComesOut(const LiveObject& object, const TVector<double>& start, const TVector<double>& end) {
    N5tNode* const model = object.IsInstantiating() ? nullptr : object.GetModelNode();
    RayHit hit;
    return model && IntersectModel(object, *model, start, end, hit) &&
           hit.normal.DotWith((end - start).ToFloat()) > 0;
}

// How far the parts of an object are from its position, at most.
double GetSize(const LiveObject& object, const Collidable* collidable) {
    TVector<double> centre = object.GetPosition();
    double size = 0;
    if (collidable && !collidable->GetBounds(centre, size))
        return std::numeric_limits<double>::infinity();
    size += (centre - object.GetPosition()).Length();
    if (const auto* const physical = dynamic_cast<const PhysicalObject*>(&object);
        physical && !physical->IsLoading()) // on another thread, which gives it its points
        for (const N5mVector& point : const_cast<PhysicalObject*>(physical)->GetCollisionPoints())
            size = std::max<double>(size, point.Length());
    return size;
}

} // namespace

ArcadeSolver::Ways::Carried::Carried(const Pose& from, const Pose& to)
    : from(from.position)
    , to(to.position)
    , turns(from.orientation != to.orientation) {
    if (turns)
        from.orientation.Inverse(turn).MultiplyInPlace(to.orientation).ToMatrix(rotation);
}

TVector<double> ArcadeSolver::Ways::Carried::operator()(const TVector<double>& point) const {
    if (!turns)
        return point + (to - from);
    TVector<double> offset = point - from;
    return to + offset.TransformPoint(offset, rotation);
}

ArcadeSolver::Ways::Pose ArcadeSolver::Ways::Carried::operator()(const Pose& other) const {
    Pose carried{(*this)(other.position), other.orientation};
    if (turns)
        carried.orientation.MultiplyInPlace(turn);
    return carried;
}

// ---- What is near

// Before anybody plans his way.
void ArcadeSolver::Ways::FindTargets() {
    const std::vector<Target> before = std::exchange(targets, {});
    numbers.clear();
    targets.resize(solver.collidables.Count());
    for (std::uint32_t i = 0; i < targets.size(); ++i) {
        Target& target = targets[i];
        target.collidable = solver.collidables[i].object;
        target.object = dynamic_cast<LiveObject*>(target.collidable);
        target.mover = dynamic_cast<PhysicalObject*>(target.object);
        target.turning = dynamic_cast<TurningGround*>(target.collidable);
        if (!target.object)
            continue;
        target.now = target.start = {target.object->GetPosition(), target.object->GetOrientation()};
        target.size = GetSize(*target.object, target.collidable);
        if (target.mover)
            numbers.emplace_back(target.mover, i);
        const bool isSame = i < before.size() && before[i].collidable == target.collidable;
        if (isSame && (!target.mover || !target.mover->IsPhysicsEnabled()))
            target.start = FindStart(target, before[i].now);
        if (isSame)
            target.jam = before[i].jam;
    }
    std::sort(numbers.begin(), numbers.end());
}

// Whatever stands on something that others move or turn goes with it.
void ArcadeSolver::Ways::TakeAlong(PhysicalObject& object) {
    const auto below = std::ranges::find(targets, object.GetCollidable(), &Target::collidable);
    if (below == targets.end())
        return;
    FindPart(*below, object);
    if (below->start == below->now)
        return;
    const Pose place = Carried(below->start, below->now)({object.GetPosition(), object.GetOrientation()});
    object.SetPosition(place.position);
    object.SetOrientation(place.orientation);
}

// Of ground whose parts turn, an object meets the one that it is beside.
void ArcadeSolver::Ways::FindPart(Target& target, const PhysicalObject& object) const {
    TurningGround::Turn part;
    if (!target.turning || !target.turning->FindTurn(object.GetPosition(), time, part))
        return;
    target.start = {part.middle, {}};
    target.now = {part.middle, part.turn};
}

// When all have planned their ways.
void ArcadeSolver::Ways::PlaceTargets() {
    nearby.Clear();
    for (std::uint32_t i = 0; i < targets.size(); ++i) {
        const Target& target = targets[i];
        TVector<double> centre;
        double radius = 0;
        if (!target.collidable)
            continue;
        if (!target.collidable->GetBounds(centre, radius))
            nearby.AddEverywhere(i);
        else if (target.mover)
            nearby.Add(i, GetReach(*target.mover));
        else
            nearby.Add(i, NearbyCollidables::Box::Around(centre, radius));
    }
    nearby.Sort();
}

// What others have moved or turned since the last step passes by those beside it. One that has jumped
// doesn't.
ArcadeSolver::Ways::Pose ArcadeSolver::Ways::FindStart(const Target& target, const Pose& before) const {
    constexpr float farthestTurn = 0.3f; // radians
    constexpr double fastest = 200;      // metres per second
    const N5mQuaternion &now = target.now.orientation, &then = before.orientation;
    const float cosine = std::abs(now.x * then.x + now.y * then.y + now.z * then.z + now.w * then.w);
    if (cosine < std::cos(farthestTurn / 2))
        return target.now;
    if (target.mover) // news of other machines' ships don't come in every frame
        return {target.now.position - Widen(target.mover->GetMotion() * time), then};
    if (GetGlobalPhysicsFlags() & TurnWithPlanets) // so do all ships beside it
        return target.now;
    const bool jumps = (target.now.position - before.position).Length() > fastest * time;
    return jumps ? target.now : Pose{before.position, then};
}

ArcadeSolver::Ways::Target* ArcadeSolver::Ways::FindTarget(const PhysicalObject& object) {
    const auto found = std::lower_bound(numbers.begin(), numbers.end(), std::pair{&object, 0u});
    return found != numbers.end() && found->first == &object ? &targets[found->second] : nullptr;
}

// All that an object passes in this step: with its points, and with what others meet.
NearbyCollidables::Box ArcadeSolver::Ways::GetReach(const PhysicalObject& object) {
    const PhysicalObject::Travel& travel = object.travel;
    TVector<double> centre = object.GetPosition();
    double radius = 0;
    if (const auto* const own = dynamic_cast<const Collidable*>(&object))
        own->GetBounds(centre, radius);
    auto reach = NearbyCollidables::Box::Around(centre, radius);
    reach.Include(NearbyCollidables::Box::Around(centre + (travel.done ? -travel.way : travel.way), radius));
    for (const auto* places : {&travel.starts, &travel.ends})
        for (const TVector<double>& place : *places)
            reach.Include({place, place});
    return reach;
}

void ArcadeSolver::Ways::MoveNearby(const PhysicalObject& object) {
    if (const Target* const own = FindTarget(object))
        nearby.Move(static_cast<std::uint32_t>(own - targets.data()), GetReach(object));
}

// ---- Contacts

ArcadeSolver::Ways::Pose ArcadeSolver::Ways::GetEnd(const Target& target) {
    if (target.mover && !target.mover->travel.done)
        return {target.mover->travel.position, target.mover->travel.orientation};
    return target.now;
}

// False for most that are near: their spheres stay apart on the whole way.
bool ArcadeSolver::Ways::MayReach(const PhysicalObject& object, double size, const Target& target) {
    const TVector<double> way = object.travel.position - object.GetPosition();
    const TVector<double> otherWay = GetEnd(target).position - target.start.position;
    const double reach = size + target.size + (way - otherWay).Length();
    return (object.GetPosition() - target.start.position).LengthSquared() <= reach * reach;
}

// The contact with the next target in the list that is in the way. Two objects may run into each other:
// whichever point touches first counts, not whose turn it is. Else it would depend on the order in the list
// and on the length of the steps who strikes whom.
bool ArcadeSolver::Ways::FindContact(PhysicalObject& object, std::uint32_t first, Contact& contact) {
    const std::uint32_t enough = std::min(object.travel.starts.Count(), 3u);
    const Target* const own = FindTarget(object);
    if (enough == 0 && !own)
        return false;
    const double size = own ? own->size : GetSize(object, nullptr);
    candidates = nearby.Find(GetReach(object));
    std::rotate(candidates.begin(), std::lower_bound(candidates.begin(), candidates.end(), first),
                candidates.end());
    for (const std::uint32_t i : candidates) {
        Target& target = targets[i];
        if (!solver.collidables[i].object || target.mover == &object || !MayReach(object, size, target) ||
            !CanMeet(object, *target.collidable, target.mover))
            continue;
        FindPart(target, object);
        contact = TestPoints(object, target);
        Contact ground = contact;
        const bool backsOut = own && own->jam.retreats > 0; // something thin may be in it
        if (contact.hits == 0 && (target.turning || (target.object && !target.mover)))
            contact = TestSpokes(object, target, !backsOut);
        if (contact.hits > 0 && !target.mover)
            ground = TestCloseAbove(object, target, contact,
                                    !target.turning   ? 0.2f
                                    : ground.hits > 0 ? 0.5f
                                                      : 2);
        if (ground.hits > 0 && ground.hits < enough && StandsStill(target))
            AddOtherGround(object, ground);
        if (ground.hits > 0 && ground.hits >= enough && ground.distances < 2.0 * ground.hits) {
            object.travel.isNearRest = true;
            object.travel.below = ground.below;
        } else if (contact.hits > 0 && ground.hits < enough && target.object && object.IsOnTop()) {
            object.travel.isNearRest = true;
            object.travel.below = contact.hit.collidable;
        }
        if (own && target.mover && CanMeet(*target.mover, *own->collidable, &object)) {
            const Contact strike = TestPoints(*target.mover, *own);
            if (strike.hits > 0 && (contact.hits == 0 || strike.share < contact.share))
                contact = strike;
        }
        if (contact.hits > 0)
            return true;
    }
    return false;
}

bool ArcadeSolver::Ways::StandsStill(const Target& target) { return !target.mover || !IsFree(*target.mover); }

bool ArcadeSolver::Ways::AreInTheWay(PhysicalObject& object, const Target& target) {
    const Target* const own = FindTarget(object);
    const double size = own ? own->size : GetSize(object, nullptr);
    if (!MayReach(object, size, target) || !CanMeet(object, *target.collidable, target.mover))
        return false;
    return TestPoints(object, target).hits > 0 ||
           (own && target.mover && CanMeet(*target.mover, *own->collidable, &object) &&
            TestPoints(*target.mover, *own).hits > 0);
}

ArcadeSolver::Ways::Contact ArcadeSolver::Ways::TestPoints(PhysicalObject& striker, const Target& target) {
    return TestPaths(striker, striker.travel.starts, striker.travel.ends, target);
}

// What weighs little stands on one foot after another, never on all at once. Nothing has weight on an
// asteroid or on a deck in space: there engines press a ship onto it, or it lies on a rock that stands up
// between its feet.
ArcadeSolver::Ways::Contact ArcadeSolver::Ways::TestCloseAbove(PhysicalObject& striker, const Target& target,
                                                               const Contact& contact, float close) {
    spokes.ends = striker.travel.ends;
    for (TVector<double>& end : spokes.ends)
        end -= Widen(contact.hit.normal * close);
    return TestPaths(striker, striker.travel.starts, spokes.ends, target);
}

// The edge of a thin deck fits between the points of a ship. It is met on the way from the middle to them. A
// corner that fits between these ways, too, gets no further than to the middle.
ArcadeSolver::Ways::Contact ArcadeSolver::Ways::TestSpokes(PhysicalObject& striker, const Target& target,
                                                           bool isWhole) {
    constexpr double apart = 4; // metres
    const PhysicalObject::Travel& travel = striker.travel;
    spokes.starts.Clear();
    spokes.ends.Clear();
    spokes.starts.Add(striker.GetPosition());
    spokes.ends.Add(travel.position);
    for (std::uint32_t point = 0; isWhole && point < travel.starts.Count(); ++point) {
        const TVector<double> start = travel.starts[point] - striker.GetPosition();
        const TVector<double> end = travel.ends[point] - travel.position;
        const double parts = std::min(std::ceil(start.Length() / apart), 20.0);
        for (int part = 1; part < parts; ++part) {
            spokes.starts.Add(striker.GetPosition() + start * (part / parts));
            spokes.ends.Add(travel.position + end * (part / parts));
        }
    }
    const Contact contact = TestPaths(striker, spokes.starts, spokes.ends, target);
    if (contact.hits == 0 || !target.object)
        return contact;
    for (std::uint32_t i = spokes.starts.Count(); i-- > 0;)
        if (ComesOut(*target.object, spokes.starts[i], spokes.ends[i])) {
            spokes.starts.RemoveAt(i);
            spokes.ends.RemoveAt(i);
        }
    return TestPaths(striker, spokes.starts, spokes.ends, target);
}

// With a foot on a beam and two on the ground an object stands on both, and belongs to where more of it
// stands.
void ArcadeSolver::Ways::AddOtherGround(PhysicalObject& striker, Contact& ground) {
    constexpr float close = 0.2f; // metres
    std::uint32_t most = ground.hits;
    ground.below = ground.hit.collidable;
    for (const std::uint32_t i : candidates) {
        const Target& target = targets[i];
        if (!solver.collidables[i].object || &target == ground.target || !StandsStill(target) ||
            !CanMeet(striker, *target.collidable, target.mover))
            continue;
        const Contact other = TestCloseAbove(striker, target, ground, close);
        ground.hits += other.hits;
        ground.distances += other.distances;
        if (other.hits > most) {
            most = other.hits;
            ground.below = other.hit.collidable;
        }
    }
}

// The paths are followed as the target sees them, which moves and turns itself.
ArcadeSolver::Ways::Contact ArcadeSolver::Ways::TestPaths(PhysicalObject& striker,
                                                          const TArray<TVector<double>>& starts,
                                                          const TArray<TVector<double>>& ends,
                                                          const Target& target) {
    const Carried seeStart(target.start, target.now), seeEnd(GetEnd(target), target.now);
    auto* const own = dynamic_cast<Collidable*>(&striker);
    Contact contact;
    contact.striker = &striker;
    contact.target = &target;
    for (std::uint32_t point = 0; point < starts.Count(); ++point) {
        const TVector<double> start = seeStart(starts[point]), end = seeEnd(ends[point]);
        RayHit hit;
        hit.collidable = own;
        hit.queryKind = RayHit::SolverQuery;
        if (!target.collidable->TestSegment(start, end, hit, striker.GetCollisionMask()))
            continue;
        const TVector<double> way = end - start, toHit = hit.point - start;
        const double length = way.Length();
        const double share = length > 0 ? std::clamp(toHit.DotWith(way) / (length * length), 0.0, 1.0) : 0;
        if (contact.hits > 0)
            contact.below = contact.hit.collidable;
        if (contact.hits == 0 || share < contact.share) {
            hit.normal = FaceWay(hit.normal, way.ToFloat());
            const TVector<double> normal = Widen(hit.normal);
            contact.hit = hit;
            contact.share = share;
            contact.arm = ((striker.travel.done ? ends : starts)[point] - striker.GetPosition()).ToFloat();
            contact.out = normal * ((hit.point - end).DotWith(normal) + Gap);
        }
        ++contact.hits;
        contact.distances += toHit.Length();
    }
    return contact;
}

// Of a point that belongs to an object, on average over the step.
N5mVector ArcadeSolver::Ways::GetPointVelocity(const PhysicalObject& object, const N5mVector& arm) const {
    if (!IsFree(object))
        return object.GetMotion();
    const Pose goal = PlanPose(object);
    const N5mVector turned = ToWorld(goal.orientation, ToBody(object.GetOrientation(), arm));
    return ((goal.position - object.GetPosition()).ToFloat() + turned - arm) * (1 / time);
}

// Of the place that was hit.
N5mVector ArcadeSolver::Ways::GetSurfaceVelocity(const Contact& contact) const {
    const Target& target = *contact.target;
    if (target.mover && IsFree(*target.mover))
        return GetPointVelocity(*target.mover, (contact.hit.point - target.now.position).ToFloat());
    const TVector<double> before = Carried(target.now, target.start)(contact.hit.point);
    return (contact.hit.point - before).ToFloat() * (1 / time);
}
