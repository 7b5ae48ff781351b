#include "ai/ai_ship.h"
#include "ai/auto_landing.h"
#include "ai/wing.h"
#include "engine/script/table.h"
#include "engine/script/vectors.h"
#include "objects/game_scene.h"
#include "objects/physics/body_frame.h"
#include "ships/ship.h"
#include "ships/ship_docking.h"
#include "stations/station_kinds.h"
#include "universe/location.h"
#include "world/ship.h"

// What the player can tell the autopilot to do: a single task each.

bool AIShip::StartOrder(const char* type, const N5cHandle& parameters) {
    CancelAllTasks();
    dmShip* const record = ship.GetShipRecord();
    if (!IsAutopilotWorking() || !record)
        return false;
    record->AI.Clear();
    record->AI.Add({type, parameters});
    LoadTasks(this);
    return GetTaskCount() > 0;
}

static N5cHandle MakeTarget(const StaticObject& target) {
    const N5cHandle parameters = N5cHandle::New<N5cTable>();
    if (const dmLocationObject* record = target.GetDescription())
        parameters.Member("Target").Set(record->Name);
    return parameters;
}

bool AIShip::FlyToPoint(const TVector<double>& point) {
    const N5cHandle parameters = N5cHandle::New<N5cTable>();
    parameters.Member("Radius").Set(300);
    parameters.Member("Point").Set(N5cHandle::New<N5cVector>(point));
    return StartOrder("Fly", parameters);
}

bool AIShip::StartFollow(const StaticObject& target) {
    const N5cHandle parameters = MakeTarget(target);
    const dmLocationObject* record = target.GetDescription();
    if (!record || record->kind != ObjectKind::Ship)
        return StartOrder("FlyToObject", parameters);
    parameters.Member("Displacement").Set(N5cHandle::New<N5cVector>(TVector<double>{250, 0, -500}));
    return StartOrder("Follow", parameters);
}

bool AIShip::StartApproach(const StaticObject& target) {
    const auto* station = dynamic_cast<const Exterior*>(&target);
    const dmLocationObject* record = target.GetDescription();
    const char* const type = dynamic_cast<const PortBase*>(&target)          ? "LandOnPort"
                             : station && !station->GetCheckPoints().empty() ? "Dock"
                             : record && record->kind == ObjectKind::Gate    ? "FlyIntoGate"
                                                                             : "FlyToObject";
    return StartOrder(type, MakeTarget(target));
}

bool AIShip::JoinWingOf(const Ship& leader) {
    CancelAllTasks();
    dmShip* const record = ship.GetShipRecord();
    const dmShip* other = leader.GetShipRecord();
    Wing* const wing = Wing::FindLedBy(leader);
    if (!record || !other || !wing || &leader == &ship || other->Hostility != record->Hostility)
        return false;
    wing->Add(*record);
    return true;
}

// ---- The end of an order

bool AIShip::IsLeftAboveGround() const {
    const TarnLocation* const place = ship.game.starSystem.get();
    const dmShip* const record = ship.GetShipRecord();
    return ship.IsPlayer() && GetTaskCount() == 1 && (!record || record->AIQueue.IsEmpty()) &&
           ship.nearSurface && !ship.HasCollidable() && !ship.GetDocking().HoldsShip() && place &&
           !place->HasStar() && place->Gravity(ship.GetPosition()).Length() > 1;
}

// The player gets his ship back in a flight that he can leave alone for a while: whoever has flown down to
// something would go on into it.
bool AIShip::PullsUp(AIShipTask& ended) {
    constexpr float patience = 10;                  // seconds, for a ship that doesn't obey
    constexpr float rising = 0.1f, holding = 0.25f; // of its way, of the throttle
    constexpr float calm = 0.1f;                    // radians per second
    constexpr float reach = 2000, high = 1000;      // metres
    const N5mVector up = ship.GetLocalUp(), ahead = ToWorld(ship.GetOrientation(), {0, 0, 1});
    const float climb = ahead.DotWith(up), throttle = ship.GetEngine(FwdPlanetary).GetThrustFraction();
    const bool flies = climb > rising && throttle > holding && ship.GetAngularVelocity().Length() < calm;
    if (flies || pullsUpFor > patience || !IsLeftAboveGround()) {
        pullsUpFor = 0;
        return false;
    }
    pullsUpFor += ship.game.clock.frameTime;
    const N5mVector flat = ahead - up * climb;
    const N5mVector along = flat.Length() > 0.1f ? flat : ToWorld(ship.GetOrientation(), {0, 1, 0});
    const N5mVector way = WithLength(along, 1) + up * (2 * rising);
    ended.TurnToward(ended.FlyToward(way * reach, reach, {.minimumHeight = high}).heading);
    for (const int channel : {RevPlanetary, RevOrbital, FwdOrbital})
        RequestEngine(channel, false);
    RequestEngine(FwdPlanetary, throttle <= holding);
    return true;
}

// ---- Landing where it is

AutoLanding* AIShip::FindAutoLanding() const {
    for (const auto& task : tasks)
        if (auto* landing = dynamic_cast<AutoLanding*>(task.get()))
            return landing;
    return nullptr;
}

bool AIShip::StartAutoLanding() {
    if (!IsAutopilotWorking())
        return false;
    if (AutoLanding* running = FindAutoLanding()) {
        running->ToggleAction();
        return true;
    }
    constexpr float high = 500, fast = 200, thin = 0.01f;
    return ship.altitude <= high && ship.GetSpeed() <= fast && ship.GetExtraEngine().airDensity >= thin &&
           StartOrder("AutoLanding", N5cHandle::New<N5cTable>());
}

bool AIShip::IsAutoLanding() {
    const AutoLanding* running = FindAutoLanding();
    if (!running || (running->GetAction() != AutoLanding::Land && running->GetAction() != AutoLanding::Hover))
        return false;
    CancelAllTasks();
    return true;
}
