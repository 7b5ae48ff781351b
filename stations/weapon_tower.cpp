/*
 * Runs a gun tower that stands as a deposit: it looks for enemies, turns its turret after them,
 * fires, and takes hits until it blows up. Each frame Update lets Fight choose or keep the target
 * and steer the turret, and only then moves the weapons on. Whether it is active, its shield and
 * its armour are tied to the record, so OnHit changes the record directly, while the active flag
 * is copied in at the start and back on saving.
 */
#include "stations/weapon_tower.h"

#include "engine/render/node.h"
#include "objects/game_scene.h"
#include "stations/ground_blast.h"
#include "world/deposit.h"
#include "world/tower_info.h"

WeaponTower::WeaponTower(GameScene& game)
    : DepositObject(game)
    , SolidBody(static_cast<ArtificialObject&>(*this)) {}

void WeaponTower::InitFromDescription(dmLocationObject* record) {
    if (const auto* tower = dynamic_cast<const dmDepositObject*>(record)) {
        active = tower->Active;
        turret.missFactor = tower->MissFactor;
        // A type record of another kind leaves the turret's own limits in force.
        if (const auto* type = dynamic_cast<const dmWeaponTowerInfo*>(tower->typeRecord))
            turret.limits = {type->MinRotationLimit.y, type->MaxRotationLimit.y, type->MinRotationLimit.z,
                             type->MaxRotationLimit.z};
    }
    DepositObject::InitFromDescription(record);
}

void WeaponTower::SaveToDescription() {
    DepositObject::SaveToDescription();
    if (auto* tower = dynamic_cast<dmDepositObject*>(GetDescription()))
        tower->Active = active;
}

void WeaponTower::OnLoaded() {
    auto* const record = dynamic_cast<dmDepositObject*>(GetDescription());
    if (!record)
        return;
    weapons.LoadTowerWeapons(*record);
    // The guns share one node of the turret, so they move with it as one.
    for (int i = 0; i < weapons.Count(); ++i)
        weapons[i].nodeName = Turret::MountNode;
}

void WeaponTower::Update() {
    DepositObject::Update();
    if (!IsLoaded() || IsBusy() || IsBeingRemoved())
        return;
    Fight(game.clock.frameTime);
    weapons.Update(); // in slow frames shots would go to where the target was
}

void WeaponTower::Fight(float time) {
    const dmLocationObject* const record = GetDescription();
    // An inactive or neutral tower also stops turning, since this returns before Turn.
    if (!active || !record || record->Hostility == Neutral)
        return weapons.StopAll();
    constexpr float patience = 3; // seconds, then it looks for a better one
    targetTime += time;
    // The search after 3 seconds may well find the same target again; it then just gets another 3
    // seconds.
    if (target.IsNull() || !Fights(*target.Get()) || targetTime > patience)
        ChooseTarget();
    if (LiveObject* object = target)
        turret.Attack(*object);
    else
        weapons.StopAll();
    // Called without a target too, after Attack had its chance to set a new aim for this frame.
    turret.Turn(time);
}

void WeaponTower::ChooseTarget() {
    constexpr float reach = 0.8f; // of the range
    target = turret.FindTarget(reach * turret.GetRange(),
                               [this](const LiveObject& object) { return Fights(object); });
    targetTime = 0;
}

void WeaponTower::Render(DWORD flags, DrawExtra extra) {
    N5tNode* const model = GetModelNode();
    if (!model || IsInstantiating())
        return;
    // The pose is put on the model just for this drawing and must be taken off again before
    // anything returns.
    turret.Pose(*model);
    DepositObject::Render(flags, extra);
    turret.Unpose();
    if (!(flags & DrawWithCallback))
        weapons.DrawAll(flags, extra);
}

void WeaponTower::OnHit(const WeaponHit& hit) {
    auto* const record = dynamic_cast<dmDepositObject*>(GetDescription());
    if (!record || !IsHitBy(hit))
        return;
    constexpr float share = 0.1f; // of a hit that the shield feels
    const float damage = GetDamage(hit);
    if (share * damage < record->Shield) {
        record->Shield -= share * damage;
        return;
    }
    // The shield loses a tenth of what it stops, so what is left of it holds ten times its value.
    // With a shield of 50, a hit of 300 only lowers it to 20; a hit of 800 uses it up, which stops
    // 500, and the armour loses 300. With no shield the armour takes the whole hit.
    record->Armor -= damage - record->Shield / share;
    record->Shield = 0;
    // Armour of exactly 0 already counts as destroyed.
    if (record->Armor > 0)
        return;
    BlastGround(game, hit.point);
    EndObject(*this, hit.attacker);
}
