#pragma once

#include "engine/core/arrays.h"
#include "engine/core/text.h"
#include "stations/tower_guns.h"

#include <memory>

class Weapons;

// The gun towers of a port or a cruiser. Weapons that are bound to a node of a cannon share its tower, and so
// do those that give its number: Weapon3Index=0 belongs to the first cannon. A weapon that is bound to
// nothing has a tower of its own; one that is bound elsewhere has none, and waits for others to fire it.
class GunTowers {
public:
    GunTowers(LiveObject& owner, Weapons& weapons, TowerGuns::Manner manner)
        : owner(owner)
        , weapons(weapons)
        , manner(manner) {}

    void Build(const N5String& newFile); // on the loader thread, after the weapons
    const std::vector<std::unique_ptr<TowerGuns>>& GetAll() const { return towers; }

    // Without a model they go on from where they stood.
    void BindModel(N5tNode* newModel);
    // Around the drawing of the model, which all objects of the type share.
    void Pose();
    void Unpose();
    void MountWeapons(); // these look where their towers do

    using MayFire = std::function<bool(const TowerGuns&)>;
    void Update(float time, const MayFire& mayFire);
    void ForgetTargets();

    // The record of their owner may name its targets; else all enemies are.
    static bool IsNamed(const TArray<N5String>& names, const LiveObject& object);

private:
    LiveObject& owner;
    Weapons& weapons;
    const TowerGuns::Manner manner;
    std::vector<std::unique_ptr<TowerGuns>> towers;
    N5tNode* model = nullptr;
    N5String file;
};
