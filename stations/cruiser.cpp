/*
 * Ties a cruiser's towers, weapons, engine fire, armour, emblems and lamps to its record and to a
 * model that it shares with others of its type. OnLoaded reads the parts from the model's file,
 * but they take hold of its nodes in BindModel, which Update and Render call before they use them;
 * ReleaseShadow lets go again. Update runs the parts, and Render poses the shared nodes, draws and
 * puts them back. SaveToDescription returns hull, thrust and force field to the record.
 */
#include "stations/cruiser.h"

#include "effects/mega_explosion.h"
#include "engine/render/node.h"
#include "engine/script/table.h"
#include "engine/script/vm.h"
#include "objects/game_scene.h"
#include "objects/object_value.h"
#include "objects/physics/body_frame.h"
#include "ships/emblem_pictures.h"
#include "ships/ship_events.h"
#include "ships/ship_explosion.h"
#include "world/station.h"
#include "world/station_info.h"
#include "world/world.h"

#include <algorithm>

Cruiser::Cruiser(GameScene& scene)
    : LocalObjectAnimation(scene)
    , armour(*this)
    , lights(scene) {
    // The array has no initial values of its own, and a system counts as working until
    // SetSystemWorking says otherwise.
    working.fill(true);
}

Cruiser::~Cruiser() {
    // Done here while the members still exist; from a base class's destructor, virtual calls would
    // no longer reach overrides such as ReleaseShadow.
    LeaveList();
    Unload();
}

dmStation* Cruiser::GetRecord() const { return dynamic_cast<dmStation*>(GetDescription()); }

// ---- The record

void Cruiser::InitFromDescription(dmLocationObject* record) {
    if (const auto* station = dynamic_cast<const dmStation*>(record)) {
        const auto* type = dynamic_cast<const dmStationInfo*>(station->typeRecord);
        canShield = type && type->DefenceShield;
        // The record may ask for a field, but a type that can't have one keeps it off.
        forceField = canShield && station->DefenceShield;
        thrust = std::clamp(station->Thrust, 0.0f, 2.0f);
    }
    LocalObjectAnimation::InitFromDescription(record);
}

void Cruiser::SaveToDescription() {
    LocalObjectAnimation::SaveToDescription();
    dmStation* const record = GetRecord();
    // Before loading, the armour doesn't have the record's hull yet, and saving would overwrite
    // it.
    if (!record || !IsLoaded())
        return;
    // A field that is off because its generator is broken comes back with it.
    record->DefenceShield = forceField || (canShield && !working[CruiserSystem::ForceField]);
    record->Hull = armour.hull;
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
    fire.Init(*fireType, false, nullptr);
    weapons.LoadFromIni(file, "Weapons", true);
    towers.Build(file);
    ReadSpheres(file);
    armour.Load(file, CruiserDamageKinds());
    // After Load, so that the record's damage stands whatever the file sets.
    armour.hull = record->Hull;
    FindSystemNodes();
    approachLights = ApproachLights::Load(game, file.View());
}

// Not on the loader thread: another cruiser, whose towers are turned, may just be drawn with the same model.
void Cruiser::BindModel() {
    N5tNode* const model = GetModelNode();
    if (!model || model == boundModel)
        return;
    boundModel = model;
    armour.system.BindModel();
    if (fireType)
        fire.Rebind(*fireType, model);
    fire.SetEnabled(true);
    towers.BindModel(model);
    // Emblems belong to the nodes of one model, so with a new one Update has to put them on again.
    wearsEmblems = false;
    emblems.emplace(*GetModelStore()).BuildNodes(*model);
}

void Cruiser::ReleaseShadow() {
    // Forgotten so that BindModel binds the next model even if it comes at the same address. The
    // parts let go of their nodes before the base class has its turn.
    boundModel = nullptr;
    armour.system.UnbindModel();
    towers.BindModel(nullptr);
    emblems.reset();
    lights.Release();
    for (const auto& line : approachLights)
        line->ReleaseLights();
    LocalObjectAnimation::ReleaseShadow();
}

void Cruiser::PutOnEmblems() {
    const auto* type = GetRecord() ? dynamic_cast<const dmStationInfo*>(GetRecord()->typeRecord) : nullptr;
    if (!emblems || !type)
        return;
    // Set even if the type has no emblems, or Update would call this again in each frame.
    wearsEmblems = true;
    for (const dmStationInfo::Emblem& emblem : type->Emblems) {
        EmblemPictures pictures;
        for (std::uint32_t i = 0; i < emblem.files.Count(); ++i) {
            pictures.files.emplace_back(emblem.files[i].View());
            pictures.bumps.emplace_back(emblem.bumps[i].View());
            pictures.widths.push_back(emblem.widths[i]);
        }
        WearEmblem(game, *emblems, Emblems::InSigns, emblem.Place, 0, pictures);
    }
}

void UpdateAllCruiserEmblems() {
    for (Exterior* exterior : AllCollection<Exterior>::Array)
        if (auto* cruiser = dynamic_cast<Cruiser*>(exterior); cruiser && cruiser->IsLoaded())
            cruiser->PutOnEmblems();
}

// ---- A frame

void Cruiser::Update() {
    LocalObjectAnimation::Update();
    if (!IsLoaded() || IsBusy() || destroyed)
        return;
    constexpr double seen = 15000; // metres from the player
    BindModel();
    if (!wearsEmblems)
        PutOnEmblems();
    const float time = game.clock.frameTime;
    const DynamicShip* const player = game.GetPlayer();
    // Beyond 15 kilometres from the player, shots are tested against their target only. Without a
    // player the cruiser counts as near.
    const bool isFar = player && (player->GetPosition() - GetPosition()).Length() > seen;
    weapons.collisionMode = isFar ? Weapons::MeetTargetOnly : Weapons::MeetAll;
    armour.system.Update(time);
    fire.SetIntensity(working[CruiserSystem::Engines] ? thrust : 0);
    fire.Update(time);
    glows.Update(time);
    for (const auto& line : approachLights)
        line->Advance(time);
    towers.MountWeapons();
    towers.Update(time, [this](const TowerGuns& tower) { return MayFire(tower); });
    weapons.Update();
}

void Cruiser::SetThrust(float newThrust) {
    // Lights up when the thrust crosses 1 from below: 0.8 to 1.2 does it, 1.2 to 1.5 doesn't. The
    // old value is needed, so the test comes before the assignment.
    if (thrust < 1 && newThrust >= 1)
        fire.Ignite();
    thrust = std::clamp(newThrust, 0.0f, 2.0f);
}

// ---- Towers

bool Cruiser::Fights(const LiveObject& other) const {
    const dmStation* const record = GetRecord();
    return record && !record->Targets.IsEmpty() ? GunTowers::IsNamed(record->Targets, other)
                                                : LocalObjectAnimation::Fights(other);
}

bool Cruiser::MayFire(const TowerGuns& tower) const {
    const dmStation* const record = GetRecord();
    // The first weapon speaks for the whole tower, so a tower that gets here must have one. Even a
    // tiny share of energy makes it energetic, and then the record's filter must have the
    // Energetic bit, otherwise the Kinetic one.
    const bool energetic = GetEnergyShare(*tower.weapons.front()) > 0.00001f;
    return record && record->Hostility != Neutral && record->WeaponsActive &&
           record->WeaponFilter & (energetic ? dmStation::Energetic : dmStation::Kinetic);
}

void Cruiser::RetargetTowers() {
    if (IsLoaded()) // else they have none yet
        towers.ForgetTargets();
}

// ---- Drawing. All cruisers of a type share one model, so its parts are moved for the moment.

void Cruiser::Render(DWORD flags, DrawExtra extra) {
    N5tNode* const model = GetModelNode();
    if (!model || IsInstantiating() || destroyed || !IsVisible())
        return;
    BindModel();
    towers.MountWeapons();
    // From here until Unpose the shared nodes stand as this cruiser needs them. Leaving in between
    // would pass its turned towers on to the next cruiser of the type, so the checks come first
    // and the return for a callback pass comes after.
    towers.Pose();
    armour.system.UpdateNodePositions();
    armour.system.BeginRender();
    if (emblems)
        emblems->PrepareNodes(true);
    Exterior::Render(flags, extra);
    if (emblems)
        emblems->RestoreNodes(true);
    if (!(flags & DrawWithCallback)) {
        // Fire and weapons are drawn before Unpose, while the nodes still have this cruiser's
        // pose.
        if (working[CruiserSystem::Engines])
            fire.Render();
        weapons.DrawAll(flags, extra);
    }
    armour.system.EndRender();
    towers.Unpose();
    if (flags & DrawWithCallback)
        return;
    armour.system.Render();
    const DynamicShip* const player = game.GetPlayer();
    // Without a player, the cruiser's own place stands in for the viewer's.
    const TVector<double> viewer = player ? player->GetPosition() : GetPosition();
    lights.Render(*this, viewer);
    if (CheckPointsEnabled())
        for (const auto& line : approachLights)
            line->Render(GetPosition(), GetOrientation(), viewer);
    constexpr float glowSize = 90; // metres
    glows.Render(glowSize);
}

void Cruiser::RenderEffects() {
    if (GetModelNode() && !IsInstantiating() && !destroyed && IsVisible() && working[CruiserSystem::Engines])
        fire.RenderDistortion();
}
