/*
 * Turns numbered seeds into journeys and flies each as a test of its own. ListJourneys builds the
 * list when the suite is instantiated; ListRound draws each journey's parts from its seed, and
 * Change derives a second journey that alters its course. The Flights fixture then sets up the
 * world, the start and the goal, and EndWell adds the ship, prepares the goal, gives the order and
 * watches frame by frame until the ship has arrived, is lost or has used up its patience. Each
 * random draw depends on the ones before it, so their order is part of what a seed means.
 */
#include "objects/physics/sphere_tests.h"
#include "stations/station_kinds.h"
#include "tests/ai/space.h"
#include "tests/flights/worlds.h"
#include "tests/support/settings.h"

#include <functional>
#include <iostream>
#include <map>
#include <numbers>

// The autopilot flies from everywhere to everywhere: from the ground up to 3000 kilometres, to points, ships,
// docks, ports and the ground, in light, heavy and laden ships, at 10 to 200 frames a second. Some change
// their goal on the way. What each flight is like follows from its seed.
//
// A few are flown unless somebody has more time: TARN_ROUNDS=2 flies thousands, TARN_SEED=604 one of them and
// tells of each second.

namespace {

// The order matters: FitGoal and GetPatience compare with >= Leader and >= Dock, GoalNames is
// indexed by these values, and the goal is drawn as a number below GoalCount.
enum Goal { Point, Object, Hover, Land, Leader, Dock, Port, GoalCount };
constexpr const char* GoalNames[] = {"a point",  "a ship", "beside a ship", "the ground",
                                     "a leader", "a dock", "a port"};

// Metres above the ground or the sea, and degrees from where the journey begins.
struct Aim {
    double height, angle;
    int goal;
};

struct Journey {
    int seed;
    const WorldKind* world;
    double from; // metres above the ground or the sea
    Aim to;
    int framesASecond;
    const char* kind;
    float load; // times what the ship weighs
    bool isPlayer;
    int engine; // with which it flies already; -1 for none
    // On the way, or when it is there: to another goal, at once or after a second without an autopilot, or
    // it is saved and loaded.
    enum { Stays, Turns, Pauses, Loads } change = Stays;
    Aim later{};
};

std::ostream& operator<<(std::ostream& out, const Aim& aim) {
    // A goal on the ground prints as 0 km because Choose puts it there whatever its height says.
    return out << GoalNames[aim.goal] << " at " << (aim.goal == Land ? 0 : aim.height / 1000) << " km, "
               << aim.angle << " degrees";
}

std::ostream& operator<<(std::ostream& out, const Journey& journey) {
    out << journey.seed << " " << journey.world->name << ", from " << journey.from / 1000 << " km to "
        << journey.to;
    if (journey.change != Journey::Stays)
        out << (journey.change == Journey::Loads ? ", loaded" : ", then to ");
    if (journey.change == Journey::Turns || journey.change == Journey::Pauses)
        out << journey.later;
    return out << ", " << (journey.isPlayer ? "" : "somebody's ") << (journey.load > 1 ? "laden " : "")
               << journey.kind << " at " << journey.framesASecond << " frames a second";
}

// Round 2 starts at seed 200,000, and the changed form of seed 200,604 is 250,604. A round must
// therefore use fewer than 50,000 plain seeds, or the two ranges would meet and test names would
// repeat.
constexpr int SeedsInRound = 100'000, TurningSeeds = 50'000; // the latter: of those that change on the way

// One that can be there.
int FitGoal(const WorldKind& world, double from, const Aim& aim) {
    const bool hasAir = world.kind == WorldKind::Planet;
    // The way along the arc at the starting height: 0.05 degrees at 10,000 km from the centre is
    // about 8.7 km.
    const double apart = aim.angle * std::numbers::pi / 180 * (world.radius * 1000 + from);
    int goal = aim.goal;
    if (aim.height < 300 && goal != Point)
        goal = Land;
    else if (aim.height < 5000 && goal >= Leader) // they stand higher
        goal = Object;
    else if (aim.height < 100'000 && hasAir && goal >= Dock)
        goal = Object;
    const double size = goal >= Dock ? 1000 : goal == Land ? 0 : 100; // metres
    // At the same height and closer than the goal's size the ship would begin inside it, so such a
    // goal is replaced by a bare point. A landing has size 0 and is never caught by this.
    const bool isInside = from == aim.height && apart < size;
    return (goal == Land && !world.map) || isInside ? Point : goal;
}

// What becomes of a journey on its way, when something does.
Journey Change(Journey journey, const std::vector<double>& angles) {
    journey.seed += TurningSeeds;
    // Unsigned multiplication wraps, and with an odd factor different seeds still give different
    // starting values. The first eight draws are thrown away, here as in ListRound.
    Random random(static_cast<std::uint32_t>(journey.seed) * 2654435761u);
    const auto pick = [&](std::size_t count) { return random.Next() * count / (Random::Max + 1); };
    const std::vector<double>& heights = journey.world->heights;
    for (int i = 0; i < 8; ++i)
        random.Next();
    // Of the eight values, 0 to 4 turn, 5 and 6 pause first, and 7 saves and loads.
    const std::size_t change = pick(8);
    journey.change = change < 5 ? Journey::Turns : change < 7 ? Journey::Pauses : Journey::Loads;
    // Braces evaluate from left to right, so height, angle and goal are drawn in this order with
    // any compiler.
    journey.later = {heights[pick(heights.size())], angles[pick(angles.size())],
                     static_cast<int>(pick(GoalCount))};
    journey.later.goal = FitGoal(*journey.world, journey.from, journey.later);
    return journey;
}

void ListRound(int round, std::vector<Journey>& journeys) {
    int seed = round * SeedsInRound;
    for (const WorldKind& world : Worlds) {
        // In degrees. Worlds of 10,000 km and more get small angles only, since 2 degrees there
        // are already about 350 km or more; on the others 179 leads almost to the far side.
        const auto angles = world.radius < 10000 ? std::vector<double>{0, 0.15, 1, 6, 35, 179}
                                                 : std::vector<double>{0, 0.05, 0.3, 2};
        for (const double from : world.heights)
            for (const double to : world.heights)
                for (const double angle : angles) {
                    // Each seed has a generator of its own, so that one journey can be flown again
                    // without drawing those before it.
                    Random random(static_cast<std::uint32_t>(seed) * 2654435761u);
                    for (int i = 0; i < 8; ++i)
                        random.Next();
                    const auto pick = [&](int count) { return random.Next() * count / (Random::Max + 1); };
                    const int goal = FitGoal(world, from, {to, angle, pick(GoalCount)});
                    // Out of 20, eleven rates mean 20 frames a second, five mean 10, three mean 60
                    // and one means 200. Out of 10, five kinds are the Kestrel, four the Mule and
                    // one the Goshawk.
                    const int rate = pick(20), kind = pick(10);
                    // The draw for the load stands before &&, so it is made for somebody else's
                    // ship too and the draws after it do not shift.
                    const bool isPlayer = pick(6) != 0, isLaden = pick(4) == 0 && isPlayer;
                    const int motion = pick(10);
                    // A journey to the very place where it begins is left out, but its seed is
                    // still used up below. The numbers thus depend only on the lists of worlds,
                    // heights and angles; adding to one of them moves the seeds that come after.
                    if (angle != 0 || from != to) {
                        journeys.push_back({seed,
                                            &world,
                                            from,
                                            {to, angle, goal},
                                            rate < 11   ? 20
                                            : rate < 16 ? 10
                                            : rate < 19 ? 60
                                                        : 200,
                                            kind < 5   ? "Kestrel"
                                            : kind < 9 ? "Mule"
                                                       : "Goshawk",
                                            isLaden ? 3.0f : 1.0f,
                                            isPlayer,
                                            motion < 5 || from < 1000 ? -1
                                            : motion < 7              ? +FwdPlanetary
                                                                      : +FwdOrbital});
                        if (pick(2) == 0)
                            journeys.push_back(Change(journeys.back(), angles));
                    }
                    ++seed;
                }
    }
}

// Without settings, every 97th journey of round 0 is taken; as 97 is prime, the sample does not
// keep meeting the same angle. TARN_SEED=150604 looks through round 150604 / 100000 = 1 for that
// seed alone, and a seed that was left out gives an empty list. With TARN_ROUNDS=2 two whole
// rounds are taken, beginning with the one that holds TARN_SEED if that is set as well.
std::vector<Journey> ListJourneys() {
    constexpr std::size_t each = 97; // of a round
    const int rounds = GetTestSetting("TARN_ROUNDS", 0), wanted = GetTestSetting("TARN_SEED", -1);
    std::vector<Journey> all, some;
    for (int round = std::max(wanted, 0) / SeedsInRound, last = round + std::max(rounds, 1); round < last;
         ++round)
        ListRound(round, all);
    for (std::size_t i = 0; i < all.size(); ++i)
        if (rounds > 0 || (wanted < 0 ? i % each == 0 : all[i].seed == wanted))
            some.push_back(all[i]);
    return some;
}

// The player's ship, or somebody's, which keeps how hard it was hit.
struct Traveller final : Ship {
    using Ship::Ship;
    bool IsPlayer() const override { return isPlayer; }
    // The player's ship counts as flown by the computer only while it has tasks, so cancelling
    // them in a pause really leaves it without an autopilot.
    bool IsComputerControlled() const override { return !isPlayer || GetAI().GetTaskCount() > 0; }
    float GetMass() const override { return load * Ship::GetMass(); }
    bool OnCollision(const N5mVector& impact, const RayHit& hit) override {
        hardest = std::max(hardest, impact.Length());
        return Ship::OnCollision(impact, hit);
    }
    bool isPlayer = true;
    float load = 1, hardest = 0;
};

// A station as a ball, with a way in.
struct Station final : Exterior {
    using Exterior::Exterior;
    ~Station() override { Unload(); }
    static constexpr double Size = 300;
    bool TestSegment(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                     CollisionKinds) override {
        hit.collidable = this;
        hit.surfaceVelocity = {};
        // A segment that begins inside the ball does not hit it, so a ship that is already in can
        // move on. The fields of hit above are filled in even then, and mean something only when
        // this returns true.
        return (start - GetPosition()).Length() >= Size &&
               IntersectSegmentSphere(GetPosition(), Size, start, end, hit.point, hit.normal);
    }
    bool TestSphere(const Sweep& sweep, SweepHit& hit) override {
        hit = {.centre = GetPosition(), .radius = Size, .collidable = this};
        // The moving sphere is tested as a point on its path against a station grown by the
        // sphere's radius.
        return SegmentHitsSphere(GetPosition(), Size + sweep.radius, sweep.start, sweep.end);
    }
    bool GetBounds(TVector<double>& centre, double& radius) const override {
        centre = GetPosition();
        radius = Size;
        return true;
    }
    float GetRadius() const override { return Size; }
    bool CollidesWith(PhysicalObject&) override { return true; }
};

// A port's deck. Its Z axis is up.
struct Deck final : SmallPort {
    using SmallPort::SmallPort;
    bool TestSegment(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                     CollisionKinds) override {
        // Positions are subtracted as doubles and only the short difference becomes a float: this
        // far from a planet's centre, floats alone would be too coarse.
        const N5mVector from = ToBody(GetOrientation(), (start - GetPosition()).ToFloat()),
                        to = ToBody(GetOrientation(), (end - GetPosition()).ToFloat());
        // Only a way down through the plane counts. It also makes from.z - to.z greater than zero
        // for the division: from 3 above to 1 below, the part is 3 / 4 = 0.75.
        if (from.z < 0 || to.z >= 0)
            return false;
        const float part = from.z / (from.z - to.z);
        const N5mVector met = from + (to - from) * part;
        hit.collidable = this;
        hit.point = start + (end - start) * static_cast<double>(part);
        hit.normal = ToWorld(GetOrientation(), {0, 0, 1});
        hit.surfaceVelocity = {};
        return std::abs(met.x) < 200 && std::abs(met.y) < 200;
    }
    bool TestSphere(const Sweep& sweep, SweepHit& hit) override {
        // A ball around the deck for the rough test; half the diagonal of its 400 metre square is
        // about 283.
        constexpr float size = 280;
        hit = {.centre = GetPosition(), .radius = size, .collidable = this};
        return SegmentHitsSphere(GetPosition(), size + sweep.radius, sweep.start, sweep.end);
    }
};

class Flights : public PilotsSpace, public testing::WithParamInterface<Journey> {
protected:
    Flights()
        : journey(GetParam())
        , random(static_cast<std::uint32_t>(journey.seed)) {
        SeedRandom(static_cast<std::uint32_t>(journey.seed * 7 + 1));
        for (int i = 0; i < 5; ++i)
            random.Next();
        // The ball belongs to the star system that is replaced below, so the solver has to forget
        // it first.
        solver.RemoveCollidable(&static_cast<Planet&>(*game.starSystem).ball);
        if (journey.world->map)
            solver.AddCollidable(FindGround());
        game.starSystem = std::make_unique<World>(*journey.world, FindGround(), place);
        place.Type = journey.world->kind == WorldKind::Planet  ? dmPlanet::Earth
                     : journey.world->kind == WorldKind::Moon  ? dmPlanet::Small
                     : journey.world->kind == WorldKind::Giant ? dmPlanet::Gigant
                                                               : dmPlanet::Star;
        // The order is needed: PickSide works across up, GetHeight looks along it, and Choose
        // turns from up towards aside.
        up = PickDirection();
        aside = PickSide();
        start = up * GetHeight(up, journey.from);
        goal = Choose("goal", journey.to, aside);
    }
    // The ground outlives the flight in FindGround's map, so it is only taken out of the solver
    // here, not destroyed.
    ~Flights() override {
        game.DeleteAllTasks();
        if (FindGround())
            solver.RemoveCollidable(FindGround());
    }

    // They take long to make, and all flights over one share it.
    PlanetGround* FindGround() const {
        // Keeps one ground for each world's name until the program ends. Callers borrow the
        // pointer, which is null for a world without a map.
        static std::map<std::string, std::unique_ptr<PlanetGround>> grounds;
        const WorldKind& world = *journey.world;
        if (!world.map)
            return nullptr;
        auto& ground = grounds[world.name];
        if (!ground)
            ground = std::make_unique<PlanetGround>(
                std::string(GAME_FOLDER "/Universe/Alba/") + world.map + "/", world.radius * 1000,
                world.number, world.kind == WorldKind::Moon ? GroundMap::Rock : GroundMap::Ground);
        return ground.get();
    }

    double PickFraction() { return random.Next() / static_cast<double>(Random::Max); }
    TVector<double> PickDirection() {
        for (;;) {
            const double x = 2 * PickFraction() - 1, y = 2 * PickFraction() - 1, z = 2 * PickFraction() - 1;
            // Points outside the unit ball are drawn again, as the corners of the cube would
            // otherwise be favoured; those close to the middle too, since dividing by their length
            // would blow up rounding errors.
            if (const double length = std::hypot(x, y, z); length <= 1 && length >= 0.1)
                return TVector<double>{x, y, z} * (1 / length);
        }
    }

    N5mVector PickSide() {
        TVector<double> side;
        return up.Cross(side, PickDirection()).Normalize().ToFloat();
    }

    // From the centre. High up nobody minds the hills.
    double GetHeight(const TVector<double>& way, double height) const {
        constexpr double high = 20'000;
        const double sea = journey.world->radius * 1000;
        // The ground's height over the sea is found from above: if the altitude measured 20,000
        // metres over the sea is 18,500, there is a hill of 1500, and a height of 200 becomes 1700
        // over the sea.
        return sea + height +
               (FindGround() && height <= high ? high - FindGround()->GetAltitude(way * (sea + high)) : 0);
    }

    // Within the fixture this name hides the enum Goal, though its values, such as Land and Dock,
    // can still be used.
    struct Goal {
        Aim aim{};
        TVector<double> place, up; // the latter: away from the ground
        std::string name, order{};
        Ship* ship = nullptr;
        N5mVector motion{};
    };

    Goal Choose(const char* name, const Aim& aim, const N5mVector& towards) const {
        const double angle = aim.angle * std::numbers::pi / 180;
        // Both vectors have length 1 and stand at right angles, so the sum does too, turned by the
        // angle along a great circle; 179 degrees is almost -up.
        const TVector<double> there = up * std::cos(angle) + Widen(towards) * std::sin(angle);
        return {aim, there * GetHeight(there, aim.goal == Land ? 0 : aim.height), there, name};
    }

    template <class Class>
    Class& Add(const std::string& kind, const char* name, const TVector<double>& at, const N5mVector& nose) {
        // A reference into the map, so that the assignment below stores the type for the next ship
        // of this kind. The world owns the record; the map keeps only a pointer, taken before the
        // record is moved.
        dmShipInfo*& type = types[kind];
        if (!type) {
            auto made = std::make_unique<dmShipInfo>();
            made->Name = kind.c_str();
            made->Model = (CONTENT_FOLDER "/files/Models/" + kind + "/" + kind + ".ini").c_str();
            made->AITable = CONTENT_FOLDER "/files/AI/vantrels.n5c";
            type = made.get();
            world.AddEquipment(std::move(made));
        }
        Class& ship = AddShip<Class>(AddRecord(*type, name));
        ship.SetPosition(at);
        ship.SetOrientation(Face(nose, at));
        ship.GetParts().air.MeasureHeight(); // there, and not where its record says
        return ship;
    }

    // Upright there.
    static N5mQuaternion Face(const N5mVector& nose, const TVector<double>& at) {
        // The nose becomes the Z axis and must have length 1. The side is square to it and to the
        // way up, and the third axis follows from both. With the nose straight up or down the
        // product vanishes, so another vector stands in.
        N5mVector side = Cross(WithLength(at.ToFloat(), 1), nose);
        if (side.Length() < 0.01f)
            side = Cross({0.3f, 0.5f, 0.8f}, nose);
        side = WithLength(side, 1);
        return N5mQuaternion().FromMatrix({side, Cross(nose, side), nose, {}}).NormalizeInPlace();
    }

    template <class Class, class Record>
    Class& OpenGoal(std::unique_ptr<Record> record, const Goal& goal) {
        Class& made = Open<Class>(goal.name.c_str(), std::move(record), goal.place);
        solver.AddCollidable(&made);
        return made;
    }

    void OpenDock(const Goal& goal) {
        OpenGoal<Station>(MakeDock({{500, 20}, {800, 20}, {1100, 40}}), goal).SetCheckPointsEnabled(true);
    }

    void OpenPort(const Goal& goal) {
        const N5mVector z = goal.up.ToFloat(), x = WithLength(Cross({0.3f, 0.5f, 0.8f}, z), 1);
        OpenGoal<Deck>(std::make_unique<dmPort>(), goal)
            .SetOrientation(N5mQuaternion().FromMatrix({x, Cross(z, x), z, {}}).NormalizeInPlace());
    }

    // Sets up what it is to fly to, and the order for it.
    void Prepare(Goal& goal) {
        char point[200];
        std::snprintf(point, sizeof point, "vector(%.3f,%.3f,%.3f)", goal.place.x, goal.place.y,
                      goal.place.z);
        const std::string target = "{'Target' => '" + goal.name + "'";
        switch (goal.aim.goal) {
        case Point:
            goal.order = std::string("'Fly', {'Radius' => 300, 'Point' => ") + point + "}";
            return;
        case Land:
            goal.order = std::string("'LandOnObject', {'Point' => ") + point + "}";
            return;
        case Dock:
            OpenDock(goal);
            goal.order = "'Dock', " + target + "}";
            return;
        case Port:
            OpenPort(goal);
            goal.order = "'LandOnPort', " + target + "}";
            return;
        default:
            break;
        }
        // The remaining goals are ships. Their own physics is off, and Move carries them along.
        goal.ship =
            &Add<Ship>(goal.aim.goal == Leader ? "Kestrel" : "Mule", goal.name.c_str(), goal.place, aside);
        goal.ship->SetPhysicsEnabled(false);
        // The ship gets a bare pointer, so the hull must outlive it: the destructor of Flights
        // deletes the tasks before this list goes. Growing the list moves only the pointers, not
        // the hulls.
        hulls.push_back(std::make_unique<Hull>(0, goal.name.c_str(), N5mVector(), goal.ship->GetRadius()));
        goal.ship->SetModel(hulls.back().get());
        goal.order = "'FlyToObject', " + target + (goal.aim.goal == Hover ? ", 'Hover' => true}" : "}");
        if (goal.aim.goal != Leader)
            return;
        const bool isHigh = goal.aim.height >= 100'000;
        const double rise = 0.3 * PickFraction();
        // Below 100 km always 60 metres a second; higher up 60 in 70 of 100 cases, 200 in 21 and
        // 2000 in 9, as the second draw is made only when the first fails.
        const float speed = !isHigh ? 60 : PickFraction() < 0.7 ? 60 : PickFraction() < 0.7 ? 200 : 2000;
        // The side is level where the journey begins, but not at a goal further round the world.
        // Taking away its part along the goal's own up makes it level there.
        const N5mVector away = goal.up.ToFloat(), level = aside - away * aside.DotWith(away);
        goal.motion = WithLength(level + away * (isHigh ? static_cast<float>(rise) : 0), speed);
        goal.order = "'Follow', " + target + ", 'Displacement' => vector(250,0,-500)}";
    }

    // Another one, or the same again if that would stand there or where the journey begins.
    Goal PrepareLater() {
        constexpr double near = 4000; // metres
        Goal later = Choose("later", journey.later, PickSide());
        // The copy shares the goal's ship. Move then sets that ship twice a frame, but both copies
        // began at one place with one motion, so they agree. This needs Prepare to have run for
        // the goal before.
        if ((later.place - goal.place).Length() < near || (later.place - start).Length() < near)
            return goal;
        Prepare(later);
        return later;
    }

    static void Move(Goal& goal, float time) {
        if (!goal.ship)
            return;
        goal.place += Widen(goal.motion) * time;
        goal.ship->SetPosition(goal.place);
        goal.ship->SetVelocity(goal.motion);
    }

    // Unless it would have no chance.
    void SetMoving(Traveller& ship, const N5mVector& nose) {
        if (journey.engine < 0)
            return;
        const bool isOrbital = journey.engine == FwdOrbital;
        // The room it is given to get under control: 60 km with the orbital engine, 2 km with the
        // other, three times that when laden.
        const TVector<double> way = Widen(nose) * ((isOrbital ? 60'000.0 : 2000.0) * journey.load);
        // Where along this way the ship is nearest to the centre: 0 if it climbs from the start, 1
        // if it still sinks at the end.
        const double lowest = std::clamp(-start.DotWith(way) / way.LengthSquared(), 0.0, 1.0),
                     solid = journey.world->kind == WorldKind::Giant ? 27'000
                             : !journey.world->map                   ? 0
                             : journey.world->radius > 100           ? 9000
                                                                     : 500;
        // It stays at rest if that nearest point is too low or the goal is closer than twice the
        // way. Straight down from 100 km over a mapped world of more than 100 km radius, the
        // orbital engine needs 60 km and ends at 40, above the 9 required; a laden ship would need
        // 180 and is not set moving.
        if ((start + way * lowest).Length() < journey.world->radius * 1000 + solid ||
            (goal.place - start).Length() < 2 * way.Length())
            return;
        ShipEngine& engine = ship.GetEngine(journey.engine);
        engine.current =
            engine.maximum * (isOrbital ? std::clamp(game.starSystem->SpaceFactor(start), 0.0f, 1.0f) : 1);
        ship.SetVelocity(nose * engine.current);
    }

    // Three times what somebody without any care would need, generously.
    double GetPatience(const Ship& ship) const {
        const TVector<double>&here = ship.GetPosition(), &there = goal.place;
        const float speed = ship.GetEngine(FwdPlanetary).maximum;
        const bool hasAir = journey.world->kind == WorldKind::Planet;
        // The path must clear a ball of radius top. Ends below it are raised to its surface, which
        // keeps the arguments of acos at 1 or less and those of sqrt at 0 or more.
        const double margin = game.starSystem->AvoidanceMargin(),
                     top = (journey.world->radius + margin) * 1000, from = std::max(here.Length(), top),
                     to = std::max(there.Length(), top),
                     angle = std::acos(
                         std::clamp(here.DotWith(there) / here.Length() / there.Length(), -1.0, 1.0)),
                     straight = (there - here).Length(), free = std::acos(top / from) + std::acos(top / to),
                     way = angle <= free ? straight
                                         : std::sqrt(from * from - top * top) +
                                               std::sqrt(to * to - top * top) + top * (angle - free);
        const bool beginsLow = hasAir && here.Length() < top, endsLow = hasAir && there.Length() < top;
        // Such a flight is reckoned at the planetary engine's speed all the way; any other at 8000
        // metres a second, with 100 seconds for each end that lies in the air.
        const bool isThroughAir = beginsLow && endsLow && (straight < 60'000 || !journey.isPlayer);
        return 3 * (30 + 20 * journey.load + std::min(straight, 6000.0) / speed * journey.load +
                    (isThroughAir ? straight / speed : way / 8000 + 100 * beginsLow + 100 * endsLow) +
                    (goal.aim.goal == Land   ? 60
                     : goal.aim.goal >= Dock ? 90
                                             : 0));
    }

    // Declared before random, which is initialised from its seed; members are made in the order of
    // their declaration.
    const Journey journey;
    Random random;
    TVector<double> start, up;
    N5mVector aside;
    Goal goal;
    std::map<std::string, dmShipInfo*> types;
    std::vector<std::unique_ptr<Hull>> hulls;
};

} // namespace

TEST_P(Flights, EndWell) {
    N5mVector nose = PickDirection().ToFloat();
    // Takes away 1.2 times the downward part, so that a nose at -0.5 along up comes out at 0.1,
    // just above level.
    if (journey.from < 5000 && nose.DotWith(up.ToFloat()) < 0)
        nose = nose - up.ToFloat() * (1.2f * nose.DotWith(up.ToFloat())); // not into the ground
    if (journey.from < 400)
        nose = aside;
    nose = WithLength(nose, 1);
    auto& ship = Add<Traveller>(journey.kind, "me", start, nose);
    ship.isPlayer = journey.isPlayer;
    ship.load = journey.load;
    Prepare(goal);
    SetMoving(ship, nose);
    Order(ship, goal.order);

    double patience = GetPatience(ship);
    // A journey that stays as it is counts as having turned from the start, so reaching its goal
    // ends it. Otherwise the turn comes at a random time in the first third of the patience.
    bool hasTurned = journey.change == Journey::Stays, pauses = false;
    Goal later = hasTurned || journey.change == Journey::Loads ? Goal() : PrepareLater();
    double turnsAt = hasTurned ? 0 : PickFraction() * patience / 3;
    const bool tells = GetTestSetting("TARN_SEED", -1) >= 0;
    double time = 0, inPlaceFor = 0, away = 0;
    bool isOver = false;
    FlyAt(journey.framesASecond, 1e9, [&] {
        const float frame = game.clock.frameTime;
        if (tells && std::floor(time) != std::floor(time + frame))
            std::cout << time << " s: " << ship.altitude << " m high, " << away << " m away, "
                      << ship.GetSpeed() << " m/s\n";
        time += frame;
        ship.Refuel();
        Move(goal, frame);
        Move(later, frame);
        away = (ship.GetPosition() - goal.place).Length();
        const float speed = goal.motion.Length();
        // The speed may differ by more for a fast leader: by 109 metres a second at 60, by 400 at
        // 2000. One frame outside these limits sets inPlaceFor back to 0, so the 5 seconds must be
        // unbroken.
        const bool follows = away < 6000 && std::abs(ship.GetSpeed() - speed) < 100 + 0.15 * speed;
        inPlaceFor = goal.aim.goal == Leader && follows ? inPlaceFor + frame : 0;
        const bool hovers = goal.aim.goal == Hover && away < 1500 && ship.GetSpeed() < 15;
        const bool isLost = ship.IsExploded() || ship.altitude < -3;
        const bool isThere = inPlaceFor > 5 || hovers || ship.GetAI().GetTaskCount() == 0;
        // Arriving before the turn does not end the flight; being lost always does.
        isOver = isLost || (isThere && hasTurned);
        // Goes on until the turn is due. A ship that is there early turns at once, but a pause has
        // to last its second, because without tasks isThere is true all through it.
        if (isLost || hasTurned || (time < turnsAt && (pauses || !isThere)))
            return !isOver && time < patience;
        constexpr double near = 1000; // metres: there nobody lets go
        // The first time this begins the pause, if one is planned and the ship is over 1000 metres
        // from both ground and goal; otherwise it turns right away. The second time, a second
        // later, pauses becomes false and the turn follows.
        pauses = !pauses && journey.change == Journey::Pauses && std::min<double>(ship.altitude, away) > near;
        hasTurned = !pauses;
        turnsAt = time + 1;
        if (pauses) {
            ship.GetAI().CancelAllTasks();
        } else if (journey.change == Journey::Loads) {
            ship.GetAI().SaveTasks();
            ship.GetAI().LoadTasks();
        } else {
            // The old goal goes on being moved under the name of later. Patience is counted anew
            // from here, since GetPatience reckons from the ship's present place to the member
            // goal.
            std::swap(goal, later);
            Order(ship, goal.order);
            inPlaceFor = 0;
            patience = time + GetPatience(ship);
        }
        if (tells)
            std::cout << (pauses ? "it pauses\n" : "it turns\n");
        return true;
    });
    std::cout << journey << ": " << std::lround(time) << " s" << std::endl;
    // False means that patience ran out. A lost ship also sets isOver, so the checks below have to
    // tell it from one that arrived.
    EXPECT_TRUE(isOver);
    EXPECT_FALSE(ship.IsExploded());
    EXPECT_GE(ship.altitude, -3);
    EXPECT_LT(ship.hardest, 20) << "metres per second against something";
    EXPECT_EQ(ship.GetDamageRatio(), 0);
    // A leader's limit is the 6000 metres within which the ship counts as following.
    EXPECT_LT(away, goal.aim.goal == Leader                          ? 6000
                    : goal.aim.goal == Land || goal.aim.goal >= Dock ? 1500
                                                                     : 3500);
}

// Each test is named after its seed, which TARN_SEED takes to fly it alone; the names must differ,
// as the offset in Change ensures.
INSTANTIATE_TEST_SUITE_P(Everywhere, Flights, testing::ValuesIn(ListJourneys()),
                         [](const auto& test) { return std::to_string(test.param.seed); });
