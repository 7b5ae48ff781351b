/*
 * Groups the weapons of a station into towers and passes the work of a frame on to them. Build
 * reads the cannons from the description and decides which tower fires each weapon, so the weapons
 * have to be there first. The towers keep pointers into the weapons, which must not move after
 * that.
 */
#include "stations/gun_towers.h"

#include "objects/live_object.h"
#include "objects/named_parts.h"
#include "weaponry/weapons.h"
#include "world/location_object.h"

#include <algorithm>
#include <map>

namespace {

// Both are negative, so that neither can be taken for the index of a cannon.
constexpr int Alone = -1, Nowhere = -2;

int FindCannon(const std::vector<TowerGuns::Cannon>& cannons, const Weapon& weapon) {
    // This number isn't checked against the cannons; when it is too large, Build makes a tower
    // without a cannon for it.
    if (weapon.kind == Weapon::Special && weapon.specialIndex >= 0)
        return weapon.specialIndex;
    if (weapon.nodeName.IsEmpty())
        return Alone;
    const auto found = std::ranges::find_if(cannons, [&](const TowerGuns::Cannon& cannon) {
        return weapon.nodeName == cannon.barrel || weapon.nodeName == cannon.tower;
    });
    return found != cannons.end() ? static_cast<int>(found - cannons.begin()) : Nowhere;
}

} // namespace

void GunTowers::Build(const N5String& newFile) {
    file = newFile;
    std::vector<TowerGuns::Cannon> cannons;
    // Cannons are numbered from 1, and the first number that can't be read ends the list. The
    // reset keeps values of one cannon from reaching the next.
    for (TowerGuns::Cannon cannon;
         TowerGuns::Cannon::Read(cannon, file, static_cast<int>(cannons.size()) + 1); cannon = {})
        cannons.push_back(cannon);
    towers.clear();
    std::map<int, TowerGuns*> ofCannons;
    for (int i = 0; i < weapons.Count(); ++i) {
        const int number = FindCannon(cannons, weapons[i]);
        if (number == Nowhere)
            continue;
        // A number that is met for the first time yields null here, so the first weapon of a
        // cannon makes the tower and later ones join it.
        TowerGuns* tower = number == Alone ? nullptr : ofCannons[number];
        if (!tower) {
            const auto index = static_cast<std::size_t>(number);
            const bool hasCannon = number >= 0 && index < cannons.size();
            tower = towers
                        .emplace_back(
                            std::make_unique<TowerGuns>(owner, hasCannon ? &cannons[index] : nullptr, manner))
                        .get();
        }
        tower->weapons.push_back(&weapons[i]);
        if (number != Alone)
            ofCannons[number] = tower;
    }
}

void GunTowers::BindModel(N5tNode* newModel) {
    model = newModel;
    constexpr PartKey keys[] = {
        {"Cannons", "CannonTower"}, {"Cannons", "CannonBarrel"}, {"Weapons", "WeaponBinding"}};
    if (model)
        NoteMissingParts(*model, file, keys);
    for (const auto& tower : towers)
        tower->BindModel(model);
    weapons.BindToModel(model);
}

void GunTowers::Pose() {
    for (const auto& tower : towers)
        tower->Pose();
}

void GunTowers::Unpose() {
    // In reverse, so that a node which two towers have turned comes back to where it was.
    for (std::size_t i = towers.size(); i-- > 0;)
        towers[i]->Unpose();
}

void GunTowers::MountWeapons() {
    // The model stands as this owner's towers do just while the weapons are bound to it, since
    // others share it.
    if (model) {
        Pose();
        weapons.BindToModel(model);
        Unpose();
    }
    for (const auto& tower : towers)
        tower->MountWeapons();
}

void GunTowers::Update(float time, const MayFire& mayFire) {
    // A manned tower isn't asked whether it may fire.
    for (const auto& tower : towers)
        if (tower->IsManned() || mayFire(*tower))
            tower->Update(time);
        else
            tower->StopFiring();
}

void GunTowers::ForgetTargets() {
    for (const auto& tower : towers)
        tower->ForgetTarget();
}

bool GunTowers::IsNamed(const TArray<N5String>& names, const LiveObject& object) {
    const dmLocationObject* const record = object.GetDescription();
    return record && names.IndexOf(record->Name) >= 0 && object.IsWhole();
}
