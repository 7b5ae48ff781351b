/*
 * Copies values from an object's type record into the object, so that it can be used without
 * looking at the type again.
 */
#include "world/deposit.h"
#include "world/equipment.h"
#include "world/ground_materiel.h"
#include "world/space_mine.h"
#include "world/tower_info.h"
#include "world/world.h"

// What towers, vehicles and mines take over from their types.

void dmDepositObject::ApplyTypeRecord() {
    // The cast gives null both for a missing record and for one of another class.
    if (const auto* tower = dynamic_cast<const dmWeaponTowerInfo*>(typeRecord)) {
        Weapons = tower->Weapons;
        MissFactor = tower->MissFactor;
        Model = tower->Model;
    } else if (typeRecord && typeRecord->kind == EquipmentKind::Domna) {
        // Model belongs to the base record, so the kind is enough and no cast is needed.
        Model = typeRecord->Model;
    }
}

void dmGroundMateriel::ApplyTypeRecord() {
    if (const auto* type = dynamic_cast<const dmGroundMaterielInfo*>(typeRecord)) {
        // This overwrites the current Armor: a vehicle damaged to 10 whose type has 80 is back at
        // 80, so a saved value lasts only if it is set afterwards.
        Armor = type->Armor;
        MissFactor = type->MissFactor;
        Weapons = type->Weapons;
        Model = type->Model;
    }
}

void dmSpaceMine::ApplyTypeRecord() {
    if (const auto* type = dynamic_cast<const dmSpaceMineInfo*>(typeRecord))
        Armor = type->Armor;
}

void dmDeposit::AddObject(dmDepositObject& object) {
    // The game time comes from the world. A deposit that isn't in one yet leaves LastVisit as it
    // was.
    if (location && location->world)
        object.LastVisit = location->world->GameTime;
    depositObjects.Add(&object);
}
