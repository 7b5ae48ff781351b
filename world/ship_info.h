#pragma once

#include "engine/core/arrays.h"
#include "world/equipment.h"
#include "world/ship_weapon.h"

#include <memory>

struct dmShipInfo : dmEquipmentInfo {
    enum Air { TorpedoBomber = 0, Vantrel = 1, BattlePlane = 2 };
    enum EmblemGroup { Ensigns = 0, Stars = 1, Numbers = 2 };

    struct Emblem {
        N5String Name;
        N5String File;
        N5String Bump;
        float Width = 1;
        int group = Ensigns;
    };
    // Ships share the emblems that they wear.
    using EmblemHandle = std::shared_ptr<const Emblem>;

    struct Corporation {
        N5String Name;
        TArray<unsigned> emblems[3]; // for each group, positions in the type's list
    };

    dmShipInfo()
        : dmEquipmentInfo(EquipmentKind::Ship) {}

    // One of the type's own or, when it has none of that name, a personal one; else empty.
    EmblemHandle FindEmblem(std::string_view name) const;

    // The same for all worlds; reading a world replaces them.
    static TArray<EmblemHandle>& PersonalEmblems();

    int AirType = Vantrel;
    ShipWeapons Weapons;
    bool DefenceShield = false;
    TArray<N5String> NotUsedManeurs;
    TArray<EmblemHandle> Emblems;
    TArray<Corporation> corporations;
    N5String AITable;
    float Accumulator = 66;
};
