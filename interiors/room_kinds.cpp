#include "interiors/bar_room.h"
#include "interiors/tower_room.h"

namespace {

template <class Room>
std::unique_ptr<InteriorRoom> Make(const InteriorRoom::Plan& plan) {
    return std::make_unique<Room>(plan);
}

struct Kind {
    std::string_view name;
    std::unique_ptr<InteriorRoom> (*make)(const InteriorRoom::Plan& plan);
};

// By the RoomType of a room; the first is that of all others.
constexpr Kind Kinds[] = {
    {"", Make<InteriorRoom>},
    {"Bar01", Make<BarAnimation>},
    {"ExternTowerRoom", Make<ExternTowerRoom>},
};

} // namespace

std::unique_ptr<InteriorRoom> InteriorRoom::Create(std::string_view typeName, const Plan& plan) {
    for (const Kind& kind : Kinds)
        if (kind.name == typeName)
            return kind.make(plan);
    return Kinds[0].make(plan);
}
