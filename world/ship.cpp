/*
 * Resets a ship for a new type and answers or switches its upgrades by class, where the Cloaked
 * flag stands in for a Stealth item that isn't on board.
 */
#include "world/ship.h"

void dmShip::ApplyTypeRecord() {
    Hull = 0;
    if (const auto* type = dynamic_cast<const dmShipInfo*>(typeRecord))
        DefenceShield = type->DefenceShield;
}

void dmShip::ChangeType(dmEquipmentInfo& type) {
    Model = type.Name;
    typeRecord = &type;
    DamageNodes.Clear();
    Systems.Clear();
    SystemTimes.Clear();
    Emblems.Clear(); // which have their places on a hull
    Burning = false;
    Overheat = 0;
    Fuel = BoosterCharge = 1;
    TowerAIEnabled = 1;
    // Reads typeRecord, so it has to come after the new one is set.
    ApplyTypeRecord();
}

static bool IsOfClass(const dmItem& item, std::string_view upgradeClass) {
    const auto* type = dynamic_cast<const dmUpgradeInfo*>(item.typeRecord);
    return type && type->UpgradeClass == upgradeClass;
}

bool dmShip::HasUpgrade(std::string_view upgradeClass) const {
    // The first item of the class decides: a broken Stealth item gives false even if Cloaked is
    // set.
    for (const dmItem& item : Upgrades)
        if (IsOfClass(item, upgradeClass))
            return item.Working != 0;
    return Cloaked && upgradeClass == "Stealth";
}

void dmShip::SetUpgrade(std::string_view upgradeClass, bool works) {
    bool isOnBoard = false;
    for (dmItem& item : Upgrades)
        if (IsOfClass(item, upgradeClass)) {
            item.Working = works;
            isOnBoard = true;
        }
    // With an item on board Cloaked is cleared, even when switching on.
    if (upgradeClass == "Stealth")
        Cloaked = works && !isOnBoard; // a script has done it
}
