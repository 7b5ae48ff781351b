#include "ai/ai_ship.h"
#include "engine/script/table.h"
#include "engine/script/vectors.h"
#include "ships/ship.h"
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
    const dmLocationObject* record = target.GetDescription();
    const ObjectKind kind = record ? record->kind : ObjectKind::Unknown;
    return StartOrder(kind == ObjectKind::Gate ? "FlyIntoGate" : "FlyToObject", MakeTarget(target));
}
