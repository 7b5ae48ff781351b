/*
 * Turns an object's description of the form "kind:parameters" into the object, by looking up the
 * kind in a table of factory functions. The chosen factory gets the text behind the colon. An
 * unknown kind gives null and a line in the log, so callers have to expect null.
 */
#include "engine/script/vm.h"
#include "game/running_game.h"
#include "interiors/parked_ship.h"
#include "interiors/room.h"
#include "interiors/room_effects.h"
#include "interiors/room_monitor.h"
#include "interiors/room_screen.h"
#include "interiors/spline_object.h"
#include "platform/log.h"

namespace {

struct NamedKind {
    std::string_view name;
    std::unique_ptr<RoomObject> (*create)(InteriorRoom& room, const N5String& name,
                                          const N5String& parameters);
};

// "kind:parameters" makes one.
constexpr NamedKind NamedKinds[] = {
    {"tv", MakeRoomScreen},        {"playerShip", MakeParkedShip},   {"animatable", MakeAnimatableObject},
    {"Torch", MakeTorch},          {"Explosion", MakeRoomExplosion}, {"Smoke", MakeRoomSmoke},
    {"Welding", MakeWelding},      {"spline", MakeSplineObject},     {"cameraRender", MakeRoomMonitorCamera},
    {"RenderTv", MakeRoomMonitor},
};

} // namespace

// A variable that no script has set does not stop the room from loading: the caller gets an empty
// handle and has to test for it.
N5cHandle FindRoomVariable(const InteriorRoom& room, const N5String& name) {
    const N5cHandle globals = room.game.vm->GetGlobalTable();
    if (globals.HasMember(name.CharPtr()))
        return globals.Member(name.CharPtr());
    LogOnce("Something in " + std::string(room.name) + " is described by '" + std::string(name) +
            "', which no script has set");
    return {};
}

std::unique_ptr<RoomObject> CreateRoomObjectOfKind(InteriorRoom& room, const N5String& name,
                                                   const N5String& type) {
    const std::string_view text = type;
    // The colon must follow the name directly, and case counts: "tv:news" gives MakeRoomScreen the
    // parameters "news", while "tvs:news" and "TV:news" match nothing.
    for (const NamedKind& kind : NamedKinds)
        if (text.starts_with(kind.name) && text.substr(kind.name.size()).starts_with(':'))
            return kind.create(room, name, N5String(text.substr(kind.name.size() + 1)));
    LogOnce("'" + std::string(name) + "' in " + std::string(room.name) + " is '" + std::string(text) +
            "', which nothing makes");
    return nullptr;
}
