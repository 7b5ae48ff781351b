#include "stations/cruiser.h"

#include "app/game_app.h"
#include "effects/mega_explosion.h"
#include "engine/core/ini_cache.h"
#include "engine/core/random.h"
#include "engine/render/node.h"
#include "engine/script/table.h"
#include "engine/script/vm.h"
#include "objects/object_value.h"
#include "objects/physics/body_frame.h"
#include "player/ship_tarn.h"
#include "ships/ship_events.h"
#include "ships/ship_explosion.h"
#include "world/station.h"
#include "world/station_info.h"
#include "world/world.h"

#include <algorithm>

Cruiser::Cruiser(GameScene& scene)
    : LocalObjectAnimation(scene)
    , SolidBody(static_cast<ArtificialObject&>(*this))
    , hull(*this)
    , lights(static_cast<GameApp&>(scene)) {
    working.fill(true);
}

Cruiser::~Cruiser() {
    LeaveList();
    Unload();
}

dmStation* Cruiser::GetRecord() const { return dynamic_cast<dmStation*>(GetDescription()); }

// ---- The record

void Cruiser::InitFromDescription(dmLocationObject* record) {
    if (const auto* station = dynamic_cast<const dmStation*>(record)) {
        const auto* type = dynamic_cast<const dmStationInfo*>(station->typeRecord);
        canShield = type && type->DefenceShield;
        forceField = canShield && station->DefenceShield;
        thrust = std::clamp(station->Thrust, 0.0f, 2.0f);
        if (station->location && station->location->world)
            targets.Build(station->Targets, *station->location->world);
    }
    LocalObjectAnimation::InitFromDescription(record);
}

void Cruiser::SaveToDescription() {
    LocalObjectAnimation::SaveToDescription();
    dmStation* const record = GetRecord();
    if (!record || !IsLoaded())
        return;
    // A field that is off because its generator is broken comes back with it.
    record->DefenceShield = forceField || (canShield && !working[CruiserSystem::ForceField]);
    record->Hull = hull.damage;
    record->Thrust = thrust;
}

// ---- Loading

void Cruiser::OnLoaded() {
    LocalObjectAnimation::OnLoaded();
    const dmStation* const record = GetRecord();
    if (!record || !record->typeRecord)
        return;
    const N5String& file = record->typeRecord->Model;
    lights.Load(file);
    glows.Load(game.settingsPath);
    fireType = std::make_unique<PhotonFire::Prototype>(std::string(file), "PhotonFire", "");
    weapons.LoadFromIni(file, "Weapons", true);
    BuildTowers(file);
    hull.Load(file);
    FindSystemNodes();

    int lines = 0;
    IniGetInt(lines, file, "ApproachLights", "Count");
    const int seed = RandomNumber() % 1000; // all lines of a cruiser run together
    approachLights.clear();
    for (int i = 0; i < lines; ++i)
        approachLights.push_back(std::make_unique<ApproachLights>(
            static_cast<GameApp&>(game), file.View(), "ApproachLights", "Line" + std::to_string(i), seed));
}

// Weapons that name a cannon share its tower; every other has one of its own.
void Cruiser::BuildTowers(const N5String& file) {
    std::vector<TowerGuns::Cannon> cannons;
    for (TowerGuns::Cannon cannon;
         TowerGuns::Cannon::Read(cannon, file, static_cast<int>(cannons.size()) + 1); cannon = {})
        cannons.push_back(cannon);
    towers.clear();
    std::vector<TowerGuns*> ofCannon(cannons.size());
    for (int i = 0; i < weapons.Count(); ++i) {
        Weapon& weapon = weapons[i];
        const auto found = std::ranges::find_if(cannons, [&](const TowerGuns::Cannon& cannon) {
            return !weapon.nodeName.IsEmpty() &&
                   (weapon.nodeName == cannon.barrel || weapon.nodeName == cannon.tower);
        });
        TowerGuns* known =
            found != cannons.end() ? ofCannon[static_cast<std::size_t>(found - cannons.begin())] : nullptr;
        if (!known) {
            known = towers
                        .emplace_back(
                            std::make_unique<TowerGuns>(*this, found != cannons.end() ? &*found : nullptr))
                        .get();
            if (found != cannons.end())
                ofCannon[static_cast<std::size_t>(found - cannons.begin())] = known;
        }
        known->weapons.push_back(&weapon);
    }
}

void Cruiser::CreateShadow() {
    LocalObjectAnimation::CreateShadow();
    N5tNode* const model = GetModelNode();
    if (!model)
        return;
    hull.system.BindModel();
    if (fireType)
        fire.Init(*fireType, false, model);
    fire.SetEnabled(true);
    weapons.BindToModel(model);
    for (const auto& tower : towers)
        tower->BindModel(model);
}

void Cruiser::ReleaseShadow() {
    hull.system.UnbindModel();
    weapons.BindToModel(nullptr);
    for (const auto& tower : towers)
        tower->BindModel(nullptr);
    lights.Release();
    for (const auto& line : approachLights)
        line->ReleaseLights();
    LocalObjectAnimation::ReleaseShadow();
}

// ---- A frame

void Cruiser::Update() {
    LocalObjectAnimation::Update();
    if (!IsLoaded() || IsBusy() || destroyed)
        return;
    constexpr double seen = 15000; // metres from the player
    const float time = game.clock.frameTime;
    const bool isFar = game.playerShip && (game.playerShip->GetPosition() - GetPosition()).Length() > seen;
    weapons.collisionMode = isFar ? Weapons::MeetTargetOnly : Weapons::MeetAll;
    hull.system.Update(time);
    targets.Update();
    fire.SetIntensity(working[CruiserSystem::Engines] ? thrust : 0);
    fire.Update(time);
    glows.Update(time);
    for (const auto& line : approachLights)
        line->Advance(time);
    if (GetModelNode())
        UpdateTowers(time);
    weapons.Update();
}

void Cruiser::SetThrust(float newThrust) {
    if (thrust < 1 && newThrust >= 1)
        fire.Ignite();
    thrust = std::clamp(newThrust, 0.0f, 2.0f);
}

// ---- Towers

bool Cruiser::IsEnemy(const StaticObject& object) const {
    return targets.IsEmpty() ? object.GetDescription()->Hostility == EnemyOf(GetDescription()->Hostility)
                             : targets.Contains(&object);
}

void Cruiser::UpdateTowers(float time) {
    const dmStation* const record = GetRecord();
    const bool armed = record && record->Hostility != Neutral && record->WeaponsActive;
    for (const auto& tower : towers) {
        const dmWeaponInfo* const type = tower->weapons.front()->GetInfo();
        const bool energetic = type && type->ShieldDamageFactor > 0.00001f;
        if (armed && record->WeaponFilter & (energetic ? dmStation::Energetic : dmStation::Kinetic))
            tower->Update(time, [this](const StaticObject& object) { return IsEnemy(object); });
        else
            tower->StopFiring();
    }
}

void Cruiser::RetargetTowers() {
    if (const dmStation* record = GetRecord(); record && record->location && record->location->world)
        targets.Build(record->Targets, *record->location->world);
    for (const auto& tower : towers)
        tower->ForgetTarget();
}

// ---- Drawing. All cruisers of a type share one model, so its parts are moved for the moment.

void Cruiser::Render(DWORD flags, DrawExtra extra) {
    N5tNode* const model = GetModelNode();
    if (!model || IsInstantiating() || destroyed || !IsVisible())
        return;
    for (const auto& tower : towers)
        tower->Pose();
    hull.system.UpdateNodePositions();
    weapons.BindToModel(model);
    hull.system.BeginRender();
    Exterior::Render(flags, extra);
    if (!(flags & DrawWithCallback)) {
        if (working[CruiserSystem::Engines])
            fire.Render();
        weapons.DrawAll(flags, extra);
    }
    hull.system.EndRender();
    for (auto tower = towers.rbegin(); tower != towers.rend(); ++tower)
        (*tower)->Unpose();
    if (flags & DrawWithCallback)
        return;
    const TVector<double> viewer = game.playerShip ? game.playerShip->GetPosition() : GetPosition();
    lights.Render(*this, viewer);
    if (CheckPointsEnabled())
        for (const auto& line : approachLights)
            line->Render(GetPosition(), GetOrientation(), viewer);
    constexpr float glowSize = 90; // metres
    glows.Render(glowSize, GetDimensions() * 0.5f);
}

void Cruiser::RenderEffects() {
    if (GetModelNode() && !IsInstantiating() && !destroyed && IsVisible() && working[CruiserSystem::Engines])
        fire.RenderDistortion();
}
