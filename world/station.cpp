#include "world/station.h"

#include "world/station_info.h"

dmInteriorRoom::dmInteriorRoom(dmRoom& typeRoom)
    : typeRoom(&typeRoom) {
    ShowInMenu = typeRoom.ShowRoomInMenu;
}

void dmInterior::ApplyTypeRecord() {
    dmLocationObject::ApplyTypeRecord();
    const auto* type = dynamic_cast<const dmInteriorInfo*>(typeRecord);
    if (type && rooms.IsEmpty())
        for (dmRoom& room : type->rooms)
            rooms.Add(std::make_unique<dmInteriorRoom>(room));
}

void dmStation::ApplyTypeRecord() {
    Hull = 0;
    dmInterior::ApplyTypeRecord();
    if (rooms.IsEmpty())
        EnterEnabled = 0;
}

void dmPort::ApplyTypeRecord() {
    Hull = 0;
    dmInterior::ApplyTypeRecord();
}
