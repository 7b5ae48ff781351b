#pragma once

#include "world/damage_node.h"
#include "world/interior.h"

class dmStation : public dmInterior, public dmExterior {
public:
    using DamageNode = ::DamageNode;
    enum Filter { Energetic = 1, Kinetic = 2 };

    dmStation()
        : dmInterior(ObjectKind::Station) {}

    void ApplyTypeRecord() override;

    int DefenceShield = 1;
    float Hull = 0; // damage
    TArray<DamageNode> DamageNodes;
    int WeaponsActive = 1;
    int GodsMode = 0;
    TArray<unsigned> SelectedSubsystems;
    float Thrust = 0;
    TArray<N5String> Targets;
    N5String JumpLocation;
    TVector<double> JumpPosition;
    int JumpOnGround = 0;
    int WeaponFilter = Energetic | Kinetic;
};

class dmPort : public dmInterior {
public:
    using DamageNode = ::DamageNode;

    dmPort()
        : dmInterior(ObjectKind::Port) {}

    void ApplyTypeRecord() override;

    bool DefenceShield = true;
    float Hull = 0; // damage
    TArray<DamageNode> DamageNodes;
    bool WeaponsActive = true;
    TArray<N5String> Targets;
    int GodsMode = 0;
};
