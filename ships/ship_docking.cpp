/*
 * Leads a ship through a station's check points into its dock, keeps it there and brings it out
 * again. Step runs once a frame and picks the work by state: in free flight it looks for a station
 * and checks the points passed, while in the dock's hold it sets the ship's place itself and
 * clears its motion. Places are worked out in the station's axes, so a moving station carries the
 * ship along. The way in belongs to one ship at a time, so giving it back matters as much as
 * taking it. Become starts each state, and Save and Load carry station and check point through a
 * saved game.
 */
#include "ships/ship_docking.h"

#include "ai/ai_ship.h"
#include "engine/script/table.h"
#include "engine/script/vm.h"
#include "objects/game_scene.h"
#include "objects/inner_object.h"
#include "objects/physics/body_frame.h"
#include "ships/ship.h"
#include "ships/ship_events.h"
#include "ships/ship_parts.h"
#include "stations/station_kinds.h"
#include "world/ship.h"
#include "world/station.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>
#include <string_view>
#include <utility>

namespace {

// Check points, counted from the end.
constexpr int GatePoint = 3, LineStart = 2, Dock = 1;
constexpr float Reach = 7; // of a station: its nearness up to which it sees ships

constexpr float FastestAtGate = 250; // metres per second
constexpr float FastestSpin = 0.2f;  // radians per second
// 30 degrees, whose cosine is about 0.87: a nose 20 degrees off the line passes, one 40 degrees
// off doesn't.
constexpr float WidestAngle = std::numbers::pi_v<float> / 6;

// Seconds: onto the line and along most of it, the rest of it, and a rest.
constexpr float LineTime = 5, SettleTime = 2, RestTime = 2;
// The share of the line flown when LineTime is over; the remaining fifth is left for settling.
constexpr float LinePart = 0.8f;

// Index 1 is the last point: of five points, GatePoint is number 2 and Dock number 4, counted from
// 0. The station must have at least as many points as the index.
const Exterior::CheckPoint& FromEnd(const Exterior& exterior, int index) {
    const auto& points = exterior.GetCheckPoints();
    return points[points.size() - static_cast<std::size_t>(index)];
}

N5mVector Mix(const N5mVector& from, const N5mVector& to, float part) { return from + (to - from) * part; }

// Ships come in level.
N5mVector GetLineDirection(const Exterior& exterior) {
    // Leaving out the height keeps the nose level even if the points lie at different heights.
    const N5mVector line = FromEnd(exterior, Dock).position - FromEnd(exterior, LineStart).position;
    N5mVector ahead;
    return N5mVector::Normalize(ahead, {line.x, 0, line.z});
}

N5mQuaternion GetDockOrientation(const Exterior& exterior) {
    const N5mVector ahead = GetLineDirection(exterior), up{0, 1, 0};
    N5mQuaternion orientation;
    // Ahead has no height, so it stands at a right angle to up, and the cross product completes
    // the axes. Multiplying by the station's orientation takes the result out of the station's
    // axes.
    return N5mQuaternion()
        .FromMatrix({Cross(up, ahead), up, ahead, {}})
        .Multiply(orientation, exterior.GetOrientation());
}

// A direction of the ship lies along one of the station.
bool IsAlong(const Ship& ship, const N5mVector& own, const Exterior& exterior, const N5mVector& wanted) {
    const float along =
        ToWorld(ship.GetOrientation(), own).DotWith(ToWorld(exterior.GetOrientation(), wanted));
    return along >= std::cos(WidestAngle);
}

} // namespace

// Null when no station is chosen, and also when the one chosen is gone, so callers have to check.
Exterior* ShipDocking::GetSite() const { return dynamic_cast<Exterior*>(site.Get()); }

N5mVector ShipDocking::GetPlace(const Exterior& exterior) const {
    return ToBody(exterior.GetOrientation(), (ship.GetPosition() - exterior.GetPosition()).ToFloat());
}

// Returns true while the dock holds the ship, after clearing its motion.
bool ShipDocking::Step(float time) {
    if (!ship.IsLoaded())
        return false;
    Load(); // the ship may have been loaded since its last frame
    auto* const inside = ship.IsPlayer() ? dynamic_cast<Exterior*>(ship.game.innerObject) : nullptr;
    if (inside && !HoldsShip()) { // a script or a saved game put him there
        site = inside;
        Become(State::Docked);
        StopEngines(); // they would be heard until he leaves
        ship.GetParts().gear.PutDown();
        if (checkPoint == 0)
            checkPoint = None;
    }
    Exterior* const exterior = GetSite();
    if (IsInFilm()) {
        WatchFilm(time);
    } else if (!HoldsShip()) {
        FindSite();
        // Fetched again, because FindSite may have changed the station. One that isn't loaded yet
        // is waited for.
        if (Exterior* near = GetSite(); near && near->IsLoaded())
            FlyCheckPoints(*near, time);
    } else if (!exterior || exterior->IsBeingRemoved()) {
        // The station went away with the ship in it, so the ship simply flies on.
        LetGo();
    } else if (state == State::Landing) {
        MoveIn(*exterior, time);
    } else if (state == State::Leaving) {
        MoveOut(*exterior, time);
    } else {
        RestIn(*exterior, time);
    }
    // After the moves above, so that it sees the ship's new place.
    WatchHulls();
    // Asked again, because the step may just have released the ship, and Hold would then wipe out
    // the speed it was given.
    if (!HoldsShip())
        return false;
    Hold();
    return true;
}

bool ShipDocking::IsWithin(const Exterior& exterior) const {
    return hull == &exterior || (HoldsShip() && site == &exterior);
}

void ShipDocking::WatchHulls() {
    // A cheap test of two spheres, made before the hull itself is asked.
    const auto isNear = [this](const Exterior& exterior) {
        TVector<double> middle;
        double radius = 0;
        exterior.GetBounds(middle, radius);
        return (ship.GetPosition() - middle).Length() < radius + ship.GetRadius();
    };
    // A hull once entered is kept until the spheres part, even if it no longer surrounds the ship,
    // which spares the search below.
    if (const auto* exterior = dynamic_cast<Exterior*>(hull.Get()); exterior && isNear(*exterior))
        return;
    hull = {};
    for (std::uint32_t i = 0; i < AllCollection<Exterior>::Array.Count() && hull.IsNull(); ++i)
        if (Exterior* const exterior = AllCollection<Exterior>::Array[i];
            isNear(*exterior) && exterior->Surrounds(ship.GetPosition()))
            hull = exterior;
}

void ShipDocking::LeaveWay() {
    if (Exterior* const exterior = GetSite())
        exterior->LeaveWay(ship);
}

void ShipDocking::LetGo() {
    // Needs the site, so it comes before the site is cleared.
    LeaveWay();
    site = {};
    checkPoint = None;
    if (IsInFilm())
        EndTakeOffFilm();
    Become(State::Flying);
}

void ShipDocking::Become(State newState) {
    state = newState;
    // Every state counts its time from 0, and waiting or having been sent back doesn't carry over.
    // Whoever wants to keep one of these must restore it afterwards, as SendBack does.
    stateTime = 0;
    waits = isSentBack = false;
}

// ---- Along the check points

bool ShipDocking::MayDock(const Exterior& exterior) const {
    const dmLocationObject* const record = ship.GetDescription();
    // The count of points protects what comes later: with exactly three, the gate is point 0, and
    // fewer would give a negative index.
    return exterior.CheckPointsEnabled() && !exterior.IsBeingRemoved() &&
           exterior.GetCheckPoints().size() >= GatePoint && record && record->Hostility != Enemy &&
           exterior.MeasureNearness(GetPlace(exterior)) <= Reach;
}

void ShipDocking::FindSite() {
    const Exterior* const before = GetSite();
    // A station that isn't loaded yet is kept too, or a restored ship would lose its dock before
    // it appears.
    if (before && (!before->IsLoaded() || MayDock(*before)))
        return;
    // With the site already cleared, LetGo finds no station whose way it could give back.
    if (checkPoint == 0 && !IsLeaving())
        site = {}; // its pilot may have asked for the way, and come back
    LetGo();       // also of one that has gone
    // Takes the first station that fits, in the order of the collection, not the nearest.
    for (std::uint32_t i = 0; i < AllCollection<Exterior>::Array.Count(); ++i) {
        Exterior* const exterior = AllCollection<Exterior>::Array[i];
        if (!MayDock(*exterior))
            continue;
        site = exterior;
        GoTo(0);
        ship.OnStationNear(*exterior);
        return;
    }
}

// The first one passed gives the ship the way in.
void ShipDocking::GoTo(int newCheckPoint) {
    checkPoint = newCheckPoint;
    idleTime = 0;
    Exterior* const exterior = GetSite();
    // The check point is remembered even when another ship has the way; only the lights and the
    // way itself are withheld.
    if (!exterior || !exterior->IsFreeFor(ship))
        return;
    exterior->ShowNextCheckPoint(checkPoint);
    if (checkPoint > 0)
        exterior->GiveWay(ship);
}

void ShipDocking::SendBack(DockingFault fault) {
    // Become clears waits, but a ship that was waiting for the way is still waiting.
    const bool waited = waits;
    Become(State::Flying);
    waits = waited;
    isSentBack = true;
    // Given back before GoTo, which for point 0 doesn't take the way again.
    LeaveWay();
    GoTo(0);
    ship.OnDockingRefused(fault);
}

// Whoever only looks at the lights, or flies past them, doesn't keep others out. Pilots who dock see to it
// themselves.
bool ShipDocking::LosesWay(const Exterior& exterior, float time) {
    constexpr float patience = 60; // seconds from one light to the next
    // The time runs only while this ship has the way, another wants it and no docking task is at
    // work. As soon as one of these ends, it starts from 0 again, as it does at each new check
    // point.
    const bool keepsOut = (checkPoint > 0 || IsLeaving()) && exterior.GetDockingShip() == &ship &&
                          exterior.IsAwaited() && !IsFlownIn();
    idleTime = keepsOut ? idleTime + time : 0;
    return idleTime > patience;
}

bool ShipDocking::IsFlownIn() const {
    const AIShip& pilot = ship.GetAI();
    // Looks at the whole list, so a docking task that isn't the current one counts too.
    for (int i = 0; i < pilot.GetTaskCount(); ++i)
        if (std::string_view(pilot.GetTask(i)->GetTypeName()) == "Dock")
            return true;
    return false;
}

void ShipDocking::FlyCheckPoints(Exterior& exterior, float time) {
    // One branch at most runs in a frame, so the order decides. A check point beyond the gate
    // comes first, as a restored ship may already be inside. A ship sent back isn't checked again
    // until it has left both the first point and the gate, or it would hear of the same fault in
    // every frame. The last test keeps a negative check point from becoming an index.
    if (checkPoint > GetGate(exterior))
        GoOnInside(exterior);
    else if (LosesWay(exterior, time))
        SendBack(DockingFault::TooSlow);
    else if (IsLeaving())
        GetOut(exterior);
    else if (state == State::Restored)
        Become(checkPoint == 0 && IsOnWayOut(exterior) ? State::Leaving : State::Flying);
    else if (waits && exterior.AskForWay(ship, std::numeric_limits<float>::infinity()) == 0)
        TakeWay(exterior);
    else if (isSentBack)
        isSentBack = IsAt(exterior, 0) || IsAt(exterior, GetGate(exterior));
    else if (checkPoint >= 0)
        PassCheckPoint(exterior);
}

int ShipDocking::GetGate(const Exterior& exterior) {
    // With five points the gate is point 2; points 3 and 4 are the line and the dock.
    return static_cast<int>(exterior.GetCheckPoints().size()) - GatePoint;
}

bool ShipDocking::IsAt(const Exterior& exterior, int index) const {
    const Exterior::CheckPoint& point = exterior.GetCheckPoints()[static_cast<std::size_t>(index)];
    // Compares squares, which spares the root. The index must be one of the station's points.
    return (GetPlace(exterior) - point.position).LengthSquared() < point.radius * point.radius;
}

// As a saved game left it.
void ShipDocking::GoOnInside(Exterior& exterior) {
    constexpr float nearDock = 5; // metres
    // A ship saved farther than this from its dock goes through the whole landing again from where
    // it is.
    if ((GetPlace(exterior) - GetDock(exterior)).Length() >= nearDock)
        return Land(exterior);
    ship.GetParts().gear.PutDown();
    ArriveAt(exterior);
}

void ShipDocking::TakeWay(Exterior& exterior) {
    waits = false;
    ship.OnWayFree(exterior);
    // The ship began to wait at a check point, so the first counts as passed, and going to the
    // next takes the way.
    GoTo(1);
}

// Behind the gate comes the hull: whoever isn't let in, or has left out the others, must know it.
void ShipDocking::PassCheckPoint(Exterior& exterior) {
    const int gate = GetGate(exterior);
    const bool isOnHisOwn = ship.IsPlayer() && ship.GetAI().GetTaskCount() == 0;
    // Only a player without an autopilot can leave points out. He must be in the gate and heading
    // in, so that crossing it on the way elsewhere doesn't count.
    const bool leftOut = isOnHisOwn && checkPoint < gate && IsAt(exterior, gate) &&
                         IsAlong(ship, {0, 0, 1}, exterior, GetLineDirection(exterior));
    if (!leftOut && !IsAt(exterior, checkPoint))
        return;
    if (!exterior.IsFreeFor(ship)) {
        // Told once when the waiting begins. Someone who left out the lights is told even while
        // waiting, but is then marked as sent back, so it isn't repeated while he stays in the
        // gate.
        if (isOnHisOwn && (!waits || leftOut))
            ship.OnWayTaken(exterior);
        waits |= isOnHisOwn;
        isSentBack = leftOut;
    } else if (checkPoint < gate && !leftOut) {
        // With five points, 0 and 1 just lead on to the next; at 2, the gate, the flight is judged
        // and the ship lands or is sent back.
        GoTo(checkPoint + 1);
    } else if (const DockingFault fault = leftOut ? DockingFault::LeftOut : FindFault(exterior);
               fault != DockingFault::None) {
        SendBack(fault);
    } else {
        Land(exterior);
    }
}

// Pilots steer until the last moment: only their speed counts.
DockingFault ShipDocking::FindFault(const Exterior& exterior) const {
    // The first fault found is the one reported, so speed comes before direction, tilt and spin.
    if (ship.GetSpeed() >= FastestAtGate)
        return DockingFault::TooFast;
    if (ship.GetAI().GetTaskCount() > 0)
        return DockingFault::None;
    if (!IsAlong(ship, {0, 0, 1}, exterior, GetLineDirection(exterior)))
        return DockingFault::NotStraight;
    if (!IsAlong(ship, {0, 1, 0}, exterior, {0, 1, 0})) {
        // The station's up as seen from the ship: if it leans towards the ship's +x side, the ship
        // is tilted left.
        const N5mVector up = ToBody(ship.GetOrientation(), ToWorld(exterior.GetOrientation(), {0, 1, 0}));
        return up.x > 0 ? DockingFault::TiltedLeft : DockingFault::TiltedRight;
    }
    return ship.GetAngularVelocity().Length() < FastestSpin ? DockingFault::None : DockingFault::Turning;
}

// ---- Into the dock

void ShipDocking::Land(Exterior& exterior) {
    // The flight as it is now, from which MoveIn blends into the line. It has to be taken before
    // the engines are stopped below.
    start = GetPlace(exterior);
    startVelocity = ToBody(exterior.GetOrientation(), ship.GetVelocity());
    startSpin = ship.GetAngularVelocity();
    startOrientation = ship.GetOrientation();
    startThrust = ship.GetEngine(FwdPlanetary).GetThrustFraction();
    Become(State::Landing);
    ship.GetAI().ClearTasks();
    // A point beyond the gate, so a game saved during the landing goes on inside when restored.
    GoTo(static_cast<int>(exterior.GetCheckPoints().size()) - LineStart);
    // Toggled only from its end position, so that gear already on the move isn't turned back.
    if (ship.GetGearPosition() > 0.9999f)
        ship.ToggleLandingGear();
    StopEngines();
    ship.OnDockingStarted();
}

N5mVector ShipDocking::GetDock(const Exterior& exterior) const {
    // Collision points below the ship's origin raise the dock by as much: with the lowest at -4, a
    // dock at height 10 becomes 14. Starting at 0, it is never lowered.
    float lowest = 0;
    for (const N5mVector& point : ship.GetCollisionPoints())
        lowest = std::min(lowest, point.y);
    return FromEnd(exterior, Dock).position - N5mVector{0, lowest, 0};
}

// Its own flight fades into the way along the line, which ends slowly.
void ShipDocking::MoveIn(Exterior& exterior, float time) {
    // In every frame, because a task given on the way in would count as a wish to leave once
    // docked.
    ship.GetAI().ClearTasks();
    stateTime += time;
    // The line is taken at the dock's height, so the ship moves in level.
    const N5mVector dock = GetDock(exterior), from = FromEnd(exterior, LineStart).position,
                    line{from.x, dock.y, from.z};
    const N5mQuaternion level = GetDockOrientation(exterior);
    ShipEngine& engine = ship.GetEngine(FwdPlanetary); // it is only seen and heard, and fades
    // Fades over 7 seconds, so after 3.5 half the starting thrust is left.
    engine.current = engine.maximum * startThrust * std::max(1 - stateTime / (LineTime + SettleTime), 0.0f);

    if (stateTime < LineTime) {
        const float part = stateTime / LineTime;
        // Goes from 0 to 1 with a soft start and end: after 2.5 seconds the ship's own flight and
        // the line count half each.
        const float onLine = 0.5f - 0.5f * std::cos(std::numbers::pi_v<float> * part);
        // The speed falls to 0 over LineTime, which adds up to a third of the way at full speed:
        // 90 m/s carries the ship 150 m in the 5 seconds.
        const float flown = LineTime / 3 * (1 - std::pow(1 - part, 3.0f)); // it brakes meanwhile
        const N5mVector own = start + startVelocity * flown;
        const N5mQuaternion turned = TurnBy(startOrientation, startSpin * (flown / 2));
        N5mQuaternion orientation;
        N5mQuaternion::Slerp(orientation, turned, level, 1 - onLine);
        Place(exterior, Mix(own, Mix(line, dock, LinePart * part), onLine), orientation);
        return;
    }
    const float settled = std::min((stateTime - LineTime) / SettleTime, 1.0f);
    // The sine starts fast and ends at a standstill. After 6 seconds the ship has done 0.8 + 0.2 *
    // 0.71, about 0.94 of the line.
    const float part = std::sin(settled * std::numbers::pi_v<float> / 2);
    Place(exterior, Mix(line, dock, LinePart + (1 - LinePart) * part), level);
    // After 5 + 2 + 2 = 9 seconds; during the last two, settled stays at 1 and the ship rests in
    // its place.
    if (stateTime >= LineTime + SettleTime + RestTime)
        ArriveAt(exterior);
}

void ShipDocking::ArriveAt(Exterior& exterior) {
    Become(State::Docked);
    // An engine still asked for would otherwise make RestIn take off again at once.
    StopEngines(); // what was asked for on the way in
    const N5cHandle event = MakeShipEvent("ShipLanded", ship);
    AddSite(event, ship, exterior);
    N5cVM::Instance()->PostEvent(event);
    if (ship.IsPlayer())
        EnterRooms(exterior);
    ship.OnDocked();
}

void ShipDocking::EnterRooms(Exterior& exterior) {
    // Null for a station that isn't an InnerObject; the player then just stays docked without
    // rooms.
    ship.game.innerObject = dynamic_cast<InnerObject*>(&exterior);
    if (ship.game.innerObject)
        ship.game.innerObject->WelcomePlayer();
}

void ShipDocking::RestIn(Exterior& exterior, float time) {
    // A ship put here by a script may be in a station with too few points to work out a dock, and
    // then stays where it is.
    if (exterior.GetCheckPoints().size() >= GatePoint)
        Place(exterior, GetDock(exterior), GetDockOrientation(exterior));
    MakeRoom(exterior, time);
    const InnerObject* const rooms = ship.IsPlayer() ? ship.game.innerObject : nullptr;
    // While a room is open, engines and tasks aren't looked at, so the player stays.
    if (rooms && rooms->IsRoomActive())
        return;
    if (WantsToLeave())
        return TakeOff(ship.IsPlayer(), true);
    constexpr float patience = 1; // seconds, in which a room may open
    const float before = std::exchange(stateTime, stateTime + time);
    // True in the one frame in which the time passes a second, say from 0.99 to 1.01, so this is
    // told once.
    if (before < patience && stateTime >= patience)
        ship.OnWaitingInDock();
}

// Whoever has nothing to do doesn't keep others out.
void ShipDocking::MakeRoom(Exterior& exterior, float time) {
    constexpr float patience = 20; // seconds
    // The time starts again from 0 when nobody waits any more or the pilot gets something to do.
    const bool keepsOut = !ship.IsPlayer() && ship.GetAI().GetTaskCount() == 0 && exterior.IsAwaited();
    idleTime = keepsOut ? idleTime + time : 0;
    if (idleTime > patience)
        ship.GetAI().FlyToPoint(exterior.ToLocation(exterior.FindBerth(ship)));
}

// ---- Out of it, tail first, and round before the opening

bool ShipDocking::IsOnWayOut(const Exterior& exterior) const {
    // Tells whether a restored ship was saved while moving out: it lies on the straight way from
    // dock to gate, at most a metre beside it and not yet at its end. The player is left out.
    const N5mVector dock = GetDock(exterior), way = FromEnd(exterior, GatePoint).position - dock,
                    flown = GetPlace(exterior) - dock;
    const float along = flown.DotWith(WithLength(way, 1));
    constexpr float beside = 1; // metres
    return !ship.IsPlayer() && along >= 0 && along < way.Length() - beside &&
           (flown - WithLength(way, along)).Length() < beside;
}

// The solver doesn't look: it would move through whoever waits before the opening.
bool ShipDocking::IsBlocked(const N5mVector& way) const {
    constexpr float room = 60; // metres between the hulls
    return std::ranges::any_of(AllCollection<DynamicShip>::Array, [&](const DynamicShip* other) {
        // The way has to be in the location's axes, like these positions. Only ships ahead count:
        // with radii of 20 and 30, those whose centres are closer than 110 m.
        const N5mVector apart = (other->GetPosition() - ship.GetPosition()).ToFloat();
        return other != &ship && apart.DotWith(way) > 0 &&
               apart.Length() < ship.GetRadius() + other->GetRadius() + room;
    });
}

void ShipDocking::MoveOut(Exterior& exterior, float time) {
    constexpr float speed = 50, acceleration = 10;
    const N5mVector dock = GetDock(exterior), way = FromEnd(exterior, GatePoint).position - dock;
    constexpr float patience = 30; // seconds, or wrecks would close the dock
    if (stateTime < patience && IsBlocked(ToWorld(exterior.GetOrientation(), way))) {
        // Here the state's time grows only while the way is blocked. After 30 seconds in all the
        // ship goes, whoever is there.
        stateTime += time;
        return;
    }
    const float length = way.Length(), opening = (FromEnd(exterior, LineStart).position - dock).Length();
    const float before = (GetPlace(exterior) - dock).Length();
    // The speed follows from the distance covered: 1 m/s in the dock, so that it gets away at all,
    // 21 after 20 m, and 50 from about 120 m on.
    const float flown = before + time * std::min(speed, 1 + std::sqrt(2 * acceleration * before));
    // The turn starts at the opening and is done at the gate, so the ship doesn't swing round
    // inside the dock.
    const float turned = std::clamp((flown - opening) / (length - opening), 0.0f, 1.0f);
    // From 0 to half a turn, slow at both ends: midway between opening and gate it is 90 degrees.
    const float angle =
        std::numbers::pi_v<float> * (0.5f - 0.5f * std::cos(std::numbers::pi_v<float> * turned));
    N5mQuaternion orientation;
    N5mQuaternion().SetAxisAngle({0, 1, 0}, angle).Multiply(orientation, GetDockOrientation(exterior));
    Place(exterior, dock + WithLength(way, flown), orientation);
    if (flown < length)
        return;
    Become(State::GettingOut);
    hull = {};
    // Engine and velocity both start at the top speed of the way out, now along the nose.
    ship.GetEngine(FwdPlanetary).current = speed;
    ship.SetVelocity(ToWorld(orientation, {0, 0, speed}));
    if (ship.GetGearPosition() < 0.0001f)
        ship.ToggleLandingGear();
}

// The way stays its own until it is out of it.
void ShipDocking::GetOut(Exterior& exterior) {
    constexpr float wide = 300; // metres
    const N5mVector way = GetPlace(exterior) - exterior.GetCheckPoints()[0].position;
    const float ahead = way.DotWith(exterior.GetWayOut());
    // Still on its way while it is before the first check point and less than 300 m beside the
    // axis. The projection relies on the way out having length 1.
    if (ahead < 0 && (way - exterior.GetWayOut() * ahead).Length() < wide)
        return;
    Become(State::Flying);
    LeaveWay();
}

bool ShipDocking::WantsToLeave() const {
    const auto pushes = [&](int channel) {
        const ShipEngine& engine = ship.GetEngine(channel);
        // A request counts, and so does a lever the channel follows once it is above a tenth.
        return engine.request || (engine.followsCommanded && engine.commanded > 0.1f);
    };
    return pushes(FwdPlanetary) || pushes(FwdOrbital) || pushes(EngineUp) || ship.GetAI().GetTaskCount() > 0;
}

void ShipDocking::Place(const Exterior& exterior, const N5mVector& place, const N5mQuaternion& orientation) {
    // The place is in the station's axes and is converted here, but the orientation must already
    // be the final one.
    ship.SetPosition(exterior.ToLocation(place));
    ship.SetOrientation(orientation);
}

// The solver goes on with it.
void ShipDocking::Hold() {
    ship.SetVelocity({});
    ship.SetAngularVelocity({});
    ship.SetForce({});
    ship.SetTorque({});
}

void ShipDocking::StopEngines() {
    for (int channel = 0; channel < EngineChannelCount; ++channel) {
        ShipEngine& engine = ship.GetEngine(channel);
        // The commanded value stays, but no longer counts until the channel follows it again.
        engine.on = engine.request = engine.followsCommanded = false;
        engine.current = 0;
    }
}

// ---- Saved games

void ShipDocking::Save() const {
    dmShip* const record = ship.GetShipRecord();
    const Exterior* const exterior = GetSite();
    const dmLocationObject* const station = exterior ? exterior->GetDescription() : nullptr;
    // A name in the record with no station chosen still waits for Load; writing now would lose it.
    if (!record || (!exterior && !record->DockingObjectName.IsEmpty())) // not loaded yet
        return;
    record->DockingObjectName = station ? station->Name : N5String();
    record->DockingCheckPoint = station ? checkPoint : None;
}

void ShipDocking::Load() {
    dmShip* const record = ship.GetShipRecord();
    if (!record || record->DockingObjectName.IsEmpty())
        return;
    // Taken out of the record, so that calling this in every frame acts on it once.
    const N5String name = std::exchange(record->DockingObjectName, {});
    if (GetSite())
        return; // it was written for a saved game
    for (std::uint32_t i = 0; i < AllCollection<Exterior>::Array.Count(); ++i) {
        Exterior* const exterior = AllCollection<Exterior>::Array[i];
        if (!exterior->GetDescription() || exterior->GetDescription()->Name != name)
            continue;
        site = exterior;
        // Before GoTo, which shows the lights. FlyCheckPoints then decides whether the ship flies
        // on, leaves or is already inside.
        Become(State::Restored);
        return GoTo(std::max(record->DockingCheckPoint, 0));
    }
}
