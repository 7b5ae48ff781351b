#pragma once

#include "engine/core/text.h"
#include "engine/core/weak.h"

struct dmEquipmentInfo;

// A piece of equipment or cargo: in a ship's hold, built into a ship, or on sale in a room.
struct dmItem : WeakTarget {
    N5String Name; // of the equipment type
    int Working = 1;
    float Quantity = 0;
    dmEquipmentInfo* typeRecord = nullptr;

    template <class Self, class Visitor>
    static void Visit(Self& item, Visitor& visit) {
        visit("Name", item.Name);
        visit.Equipment(item.Name, item.typeRecord);
        visit("Working", item.Working);
        visit.Rare("Quantity", item.Quantity);
    }
};
