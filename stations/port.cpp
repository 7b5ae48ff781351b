/*
 * Runs a port: loads it from its ini file, lets its towers aim and fire, draws it with its lights,
 * and ends it. InitFromDescription starts the loading and OnLoaded fills weapons, towers, armour
 * and lights, hence the tests of IsLoaded elsewhere. The model can come and go meanwhile, so
 * Update and Render call BindModel before they use it, which hands the current one to towers and
 * armour. MayFire and Fights read the record afresh, so changes to it count at once.
 */
#include "stations/port.h"

#include "effects/mega_explosion.h"
#include "engine/core/ini_cache.h"
#include "engine/core/string_table.h"
#include "engine/render/node.h"
#include "objects/game_scene.h"
#include "objects/object_loading.h"
#include "objects/physics/body_frame.h"
#include "objects/scenario.h"
#include "ships/ship.h"
#include "ships/ship_explosion.h"
#include "stations/port_damage.h"
#include "world/station.h"

#include <string>

Port::Port(GameScene& game)
    : PortBase(game)
    , SolidBody(static_cast<ArtificialObject&>(*this))
    , weapons(*this)
    , armour(*this)
    , towers(*this, weapons, {.missesOthers = 3, .ahead = 0})
    , lights(game) {}

Port::~Port() {
    // Done here, while the members still exist: the destructors of the base classes run after
    // these have gone.
    LeaveList();
    Unload();
}

dmPort* Port::GetPortRecord() const { return dynamic_cast<dmPort*>(GetDescription()); }

// ---- Loading

void Port::InitFromDescription(dmLocationObject* record) {
    PortBase::InitFromDescription(record);
    SetDescription(record);
    dataFile = record && record->typeRecord ? record->typeRecord->Model : N5String();
    // Last, because OnLoading and OnLoaded read dataFile.
    Load({});
}

void Port::OnLoading() {
    constexpr const char* sections[] = {"Model",   "Repulsion", "Collision", "Lights",
                                        "Weapons", "Cannons",   "Damage",    "ApproachLights"};
    IniNoteSections(dataFile, sections);
    modelName = ReadModelPath(dataFile, "Model");
}

void Port::OnLoaded() {
    ReadPlaces();
    lights.Load(dataFile);
    weapons.LoadFromIni(dataFile, "Weapons", true);
    towers.Build(dataFile);
    armour.Load(dataFile, {PortGunDamage()});
    if (const dmPort* record = GetPortRecord())
        armour.hull = record->Hull;
    approachLights = ApproachLights::Load(game, dataFile);
}

void Port::ReadPlaces() {
    constexpr char section[] = "Repulsion";
    exitMatrix = {};
    // The exit's keys may carry a number, and then number 0 is taken: MatrixExitR10 is row 1 of
    // exit 0.
    if (!IniGetVector(exitPosition, dataFile, section, "PositionExit"))
        IniGetVector(exitPosition, dataFile, section, "PositionExit0");
    for (unsigned row = 0; row < 3; ++row) {
        const std::string key = "MatrixExitR" + std::to_string(row);
        if (!IniGetVector(exitMatrix.Row(row), dataFile, section, key))
            IniGetVector(exitMatrix.Row(row), dataFile, section, key + "0");
    }
    ReadSpheres(dataFile);
}

void Port::SaveToDescription() {
    PortBase::SaveToDescription();
    // Until loading has ended the armour does not hold the record's hull, and would overwrite it.
    if (dmPort* record = IsLoaded() ? GetPortRecord() : nullptr)
        record->Hull = armour.hull;
}

void Port::RemoveFromScene() {
    PortBase::RemoveFromScene();
    if (IsLoading()) // on another thread, which makes its lights
        return;
    // After the base class has taken the port out, so that BindModel finds it outside the scene
    // and lets go of the model.
    BindModel();
    lights.Release();
    for (const auto& line : approachLights)
        line->ReleaseLights();
}

void Port::RetargetTowers() {
    if (IsLoaded()) // else they have none yet
        towers.ForgetTargets();
}

void Port::BindModel() {
    // Null outside the scene and while the model is being made. As long as the node stays the same
    // nothing happens; otherwise the armour lets go of the old one before it takes the new.
    N5tNode* const model = IsInScene() && !IsInstantiating() ? GetModelNode() : nullptr;
    if (model == boundModel)
        return;
    if (boundModel)
        armour.system.UnbindModel();
    boundModel = model;
    towers.BindModel(model);
    if (model)
        armour.system.BindModel();
}

// ---- A frame. Towers aim from where the last step has turned them.

void Port::Update() {
    PortBase::Update();
    if (!IsAlive())
        return;
    const float time = game.clock.frameTime;
    BindModel();
    ChooseShotTests();
    towers.MountWeapons();
    armour.system.Update(time);
    for (const auto& line : approachLights)
        line->Advance(time);
    // MayFire is asked once for the frame, not for each tower.
    towers.Update(time, [mayFire = MayFire()](const TowerGuns&) { return mayFire; });
    weapons.Update(); // in slow frames shots would go to where the target was
}

double Port::GetPlayerDistance() const {
    const DynamicShip* const player = game.GetPlayer();
    // Without a player the distance is 0, so ChooseShotTests lets shots meet everything.
    return player ? (GetPosition() - player->GetPosition()).Length() : 0;
}

// Far from the player nobody sees what is in a shot's way. The distance is smaller than it looks.
void Port::ChooseShotTests() {
    constexpr double far = 15000; // square metres
    // The bound is a square, so it lies at about 122 metres: at 100 (10000) shots meet all, at 130
    // (16900) just their target.
    const double distance = GetPlayerDistance();
    weapons.collisionMode = distance * distance > far ? Weapons::MeetTargetOnly : Weapons::MeetAll;
}

bool Port::MayFire() const {
    const dmPort* const record = GetPortRecord();
    return record && record->Hostility != Neutral && record->WeaponsActive;
}

bool Port::Fights(const LiveObject& other) const {
    const dmPort* const record = GetPortRecord();
    // A list of targets replaces the usual choice; an empty one leaves it to the base class.
    return record && !record->Targets.IsEmpty() ? GunTowers::IsNamed(record->Targets, other)
                                                : PortBase::Fights(other);
}

void Port::Render(DWORD flags, DrawExtra extra) {
    BindModel();
    if (!IsAlive() || !boundModel)
        return;
    armour.system.BeginRender();
    towers.MountWeapons();
    towers.Pose();
    PortBase::Render(flags, extra);
    if (!(flags & DrawWithCallback))
        weapons.DrawModels();
    // Between Pose and Unpose, so that the positions are those of the turned towers. The callback
    // pass returns only after EndRender, since what was begun and posed has to be undone in it
    // too.
    armour.system.UpdateNodePositions();
    towers.Unpose();
    armour.system.EndRender();
    if (flags & DrawWithCallback)
        return;
    armour.system.Render();
    const DynamicShip* const player = game.GetPlayer();
    const TVector<double> viewer = player ? player->GetPosition() : GetPosition();
    lights.Render(*this, viewer);
    for (const auto& line : approachLights)
        line->Render(GetPosition(), GetOrientation(), viewer);
    weapons.DrawAll(flags, extra);
}

// ---- The end

void Port::Explode() {
    // Set before anything else, so that a second call, even from within the explosion, does
    // nothing.
    if (std::exchange(destroyed, true))
        return;
    constexpr float speed = 40; // metres per second
    MegaExplosion::Start(game, GetPosition(), 2 * GetRadius(), {}, MegaExplosion::OfStation);
    if (N5tNode* model = GetModelNode()) {
        N5tNode* const debris = model->FindByName("oblomki_hull");
        const DamageSystem::Shape shape(*this);
        BreakObject(*this, debris ? *debris : *model, speed, true);
    }
    SetVisible(false);
    if (GetDescription())
        game.ReleaseInnerObjectOf(*GetDescription());
    EndObject(*this, lastAttacker);
}

void Port::LaunchPlayer(bool withFilm, bool leavesInterior) {
    Interior::LaunchPlayer(withFilm, leavesInterior);
    auto* const ship = dynamic_cast<Ship*>(game.GetPlayer());
    if (!ship)
        return;
    const TVector<double> before = ship->GetPosition();
    LaunchShip(*ship);
    // Only a move by more than its own radius counts as another place: with a radius of 20 metres,
    // a shift of 15 brings no message.
    const bool isElsewhere = (ship->GetPosition() - before).Length() > ship->GetRadius();
    if (isElsewhere && game.scenario && GetDescription())
        game.scenario->pager.Add(FillIn(Localise("pager_starting_pad"), GetDescription()->Name.View()));
    ship->OnWaitingOnPad();
}
