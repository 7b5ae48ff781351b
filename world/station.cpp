/*
 * Prepares live stations and ports from their type records and turns weapon filters from script
 * words into bits and back.
 */
#include "world/station.h"

#include "world/station_info.h"

#include <algorithm>

dmInteriorRoom::dmInteriorRoom(dmRoom& typeRoom)
    : typeRoom(&typeRoom) {
    ShowInMenu = typeRoom.ShowRoomInMenu;
}

void dmInterior::ApplyTypeRecord() {
    dmLocationObject::ApplyTypeRecord();
    // The cast gives null for a missing type and for one without an interior; then no rooms are
    // made.
    const auto* type = dynamic_cast<const dmInteriorInfo*>(typeRecord);
    // Rooms that are already there stay, so applying the type again doesn't double them.
    if (type && rooms.IsEmpty())
        for (dmRoom& room : type->rooms)
            rooms.Add(std::make_unique<dmInteriorRoom>(room));
}

int dmStationState::ParseFilter(std::string_view text) {
    int filter = 0;
    while (!text.empty()) {
        // Without a further space find() gives npos, and min() cuts that down to the rest of the
        // text.
        const std::size_t length = std::min(text.find(' '), text.size());
        const std::string_view word = text.substr(0, length);
        const bool all = IsSameWord(word, "all");
        filter |= all || IsSameWord(word, "kinetic") ? Kinetic : 0;
        filter |= all || IsSameWord(word, "energetic") ? Energetic : 0;
        text.remove_prefix(std::min(length + 1, text.size()));
    }
    return filter;
}

const char* dmStationState::GetFilterText(int filter) {
    constexpr const char* texts[] = {"", "energetic", "kinetic", "all"};
    return texts[filter & (Energetic | Kinetic)];
}

void dmStation::ApplyTypeRecord() {
    Hull = 0;
    dmInterior::ApplyTypeRecord();
    // This has to follow the call above, which makes the rooms.
    if (rooms.IsEmpty())
        EnterEnabled = 0;
}

void dmPort::ApplyTypeRecord() {
    Hull = 0;
    dmInterior::ApplyTypeRecord();
}
