#include "stations/port.h"

#include "app/game_app.h"
#include "effects/mega_explosion.h"
#include "engine/core/ini_cache.h"
#include "engine/core/random.h"
#include "engine/render/node.h"
#include "objects/object_loading.h"
#include "objects/physics/body_frame.h"
#include "player/ship_tarn.h"
#include "ships/ship_explosion.h"
#include "world/station.h"

#include <algorithm>
#include <string>

Port::Port(GameScene& game)
    : PortBase(game)
    , SolidBody(static_cast<ArtificialObject&>(*this))
    , weapons(*this)
    , damage(*this)
    , app(dynamic_cast<GameApp&>(game))
    , lights(app) {}

Port::~Port() {
    LeaveList();
    Unload();
}

dmPort* Port::GetPortRecord() const { return dynamic_cast<dmPort*>(GetDescription()); }

// ---- Loading

void Port::InitFromDescription(dmLocationObject* record) {
    PortBase::InitFromDescription(record);
    SetDescription(record);
    dataFile = record && record->typeRecord ? record->typeRecord->Model : N5String();
    Load({});
}

void Port::OnLoading() {
    std::string model;
    if (IniGetString(model, dataFile, "Model", "Model"))
        modelName = std::string(GetPathFolder(dataFile)) + model;
}

void Port::OnLoaded() {
    ReadPlaces();
    lights.Load(dataFile);
    weapons.LoadFromIni(dataFile, "Weapons", true);
    damage.Load(dataFile);
    BuildTowers();
    approachLights.clear();
    int lines = 0;
    IniGetInt(lines, dataFile, "ApproachLights", "Count");
    const int phase = RandomNumber() % 1000; // the same for all lines
    for (int i = 0; i < lines; ++i)
        approachLights.push_back(std::make_unique<ApproachLights>(app, dataFile, "ApproachLights",
                                                                  "Line" + std::to_string(i), phase));
}

// Weapons on the same turret fire together. One that is mounted on no node stands alone.
void Port::BuildTowers() {
    std::vector<TowerGuns::Cannon> cannons;
    for (TowerGuns::Cannon cannon;
         TowerGuns::Cannon::Read(cannon, dataFile, static_cast<int>(cannons.size()) + 1); cannon = {})
        cannons.push_back(cannon);
    towers.clear();
    for (int i = 0; i < weapons.Count(); ++i) {
        const N5String& node = weapons[i].nodeName;
        const TowerGuns::Cannon* carrier = nullptr;
        for (const TowerGuns::Cannon& cannon : cannons)
            if (!carrier && !node.IsEmpty() && (cannon.tower == node || cannon.barrel == node))
                carrier = &cannon;
        if (!carrier && !node.IsEmpty())
            continue;
        TowerGuns* tower = nullptr;
        for (const auto& other : towers)
            if (carrier && other->HasCannon() && other->GetCannon().tower == carrier->tower)
                tower = other.get();
        if (!tower)
            tower = towers.emplace_back(std::make_unique<TowerGuns>(*this, carrier)).get();
        tower->weapons.push_back(&weapons[i]);
    }
}

void Port::ReadPlaces() {
    constexpr char section[] = "Repulsion";
    exitMatrix = {};
    if (!IniGetVector(exitPosition, dataFile, section, "PositionExit"))
        IniGetVector(exitPosition, dataFile, section, "PositionExit0");
    for (unsigned row = 0; row < 3; ++row) {
        const std::string key = "MatrixExitR" + std::to_string(row);
        if (!IniGetVector(exitMatrix.Row(row), dataFile, section, key))
            IniGetVector(exitMatrix.Row(row), dataFile, section, key + "0");
    }
    spheres.clear();
    Sphere sphere;
    for (std::string key = "Sphere1"; IniGetVector(sphere.centre, dataFile, "Collision", key);
         key = "Sphere" + std::to_string(spheres.size() + 1)) {
        sphere.radius = 0;
        IniGetFloat(sphere.radius, dataFile, "Collision", key + "Radius");
        spheres.push_back(sphere);
    }
}

void Port::SaveToDescription() {
    PortBase::SaveToDescription();
    if (dmPort* record = IsLoaded() ? GetPortRecord() : nullptr)
        record->Hull = damage.hull;
}

void Port::RemoveFromScene() {
    PortBase::RemoveFromScene();
    BindModel();
    lights.Release();
    for (const auto& line : approachLights)
        line->ReleaseLights();
}

void Port::BindModel() {
    N5tNode* const model = IsInScene() && !IsInstantiating() ? GetModelNode() : nullptr;
    if (model == boundModel)
        return;
    if (boundModel)
        damage.system.UnbindModel();
    boundModel = model;
    for (const auto& tower : towers)
        tower->BindModel(model);
    weapons.BindToModel(model);
    if (model)
        damage.system.BindModel();
}

// ---- A frame. Towers aim from where the last step has turned them.

void Port::Update() {
    PortBase::Update();
    if (!IsAlive())
        return;
    const float time = app.clock.frameTime;
    BindModel();
    ChooseShotTests();
    AimTowers();
    damage.system.Update(time);
    weapons.Update();
    for (const auto& line : approachLights)
        line->Advance(time);
    const bool mayFire = MayFire();
    for (const auto& tower : towers)
        if (mayFire || tower->IsManned())
            tower->Update(time, [this](const StaticObject& object) { return IsEnemy(object); });
        else
            tower->StopFiring();
}

double Port::GetPlayerDistance() const {
    return app.playerShip ? (GetPosition() - app.playerShip->GetPosition()).Length() : 0;
}

// Far from the player nobody sees what is in a shot's way. The distance is smaller than it looks.
void Port::ChooseShotTests() {
    constexpr double far = 15000; // square metres
    const double distance = GetPlayerDistance();
    weapons.collisionMode = distance * distance > far ? Weapons::MeetTargetOnly : Weapons::MeetAll;
}

void Port::AimTowers() {
    if (!boundModel)
        return;
    PoseTowers();
    weapons.BindToModel(boundModel);
    UnposeTowers();
}

bool Port::MayFire() const {
    const dmPort* const record = GetPortRecord();
    return record && record->Hostility != Neutral && record->WeaponsActive;
}

// The record may name its targets; else all enemies are.
bool Port::IsEnemy(const StaticObject& object) const {
    const dmPort* const record = GetPortRecord();
    if (!record || !object.GetDescription())
        return false;
    return record->Targets.IsEmpty() ? object.GetDescription()->Hostility == EnemyOf(record->Hostility)
                                     : record->Targets.IndexOf(object.GetDescription()->Name) >= 0;
}

void Port::RetargetTowers() {
    for (const auto& tower : towers)
        tower->ForgetTarget();
}

void Port::PoseTowers() {
    for (const auto& tower : towers)
        tower->Pose();
}
void Port::UnposeTowers() {
    for (std::size_t i = towers.size(); i-- > 0;)
        towers[i]->Unpose();
}

void Port::Render(DWORD flags, DrawExtra extra) {
    BindModel();
    if (!IsAlive() || !boundModel)
        return;
    damage.system.BeginRender();
    PoseTowers();
    weapons.BindToModel(boundModel);
    PortBase::Render(flags, extra);
    if (!(flags & DrawWithCallback))
        weapons.DrawModels();
    damage.system.UpdateNodePositions();
    UnposeTowers();
    damage.system.EndRender();
    if (flags & DrawWithCallback)
        return;
    const TVector<double> viewer = app.playerShip ? app.playerShip->GetPosition() : GetPosition();
    lights.Render(*this, viewer);
    for (const auto& line : approachLights)
        line->Render(GetPosition(), GetOrientation(), viewer);
    weapons.DrawAll(flags, extra);
}

// ---- The end

void Port::Explode() {
    if (std::exchange(destroyed, true))
        return;
    constexpr unsigned explosionOfStations = 5; // among those of the settings
    constexpr float speed = 40;                 // metres per second
    MegaExplosion::Start(app, GetPosition(), 2 * GetRadius(), {}, explosionOfStations);
    if (N5tNode* model = GetModelNode()) {
        N5tNode* const debris = model->FindByName("oblomki_hull");
        BreakObject(*this, debris ? *debris : *model, speed, true);
    }
    SetVisible(false);
    EndObject(*this, damage.lastAttacker);
}

void Port::LaunchPlayer(bool) {
    Interior::LaunchPlayer(false);
    if (app.playerShip)
        LaunchShip(*app.playerShip);
}
