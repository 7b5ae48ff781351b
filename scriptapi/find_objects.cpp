#include "ai/adv_point.h"
#include "engine/script/table.h"
#include "game/running_game.h"
#include "mission/mission.h"
#include "objects/location.h"
#include "objects/object_value.h"
#include "player/ship_tarn.h"
#include "scriptapi/scenario_functions.h"
#include "scriptapi/whereabouts.h"
#include "scriptapi/world_object.h"
#include "world/position.h"
#include "world/world.h"

#include <cmath>
#include <numbers>

// Scripts look for objects, and change between the ways of saying where something is.

using Arguments = CallArguments;

// Before a world is loaded the result is the same as for a name that isn't found.
N5cHandle FindObject(Mission& mission, const Arguments& arguments) {
    return MakeObjectValue(mission.game.world ? mission.game.world->FindObject(arguments.Text(0).View())
                                              : nullptr);
}

namespace {

// The one next to the player among those that fit. Of equals the first one, and ships come last.
struct Nearest {
    dmLocationObject* object = nullptr;
    // Stays -1 if nothing fits, and ClosestObjectDistance hands that on to the script.
    double distance = -1; // metres
};

// Searches only the player's location. Without a player's ship, its record or a location the
// result is empty.
template <class Fits>
Nearest FindNearest(Mission& mission, Fits fits) {
    Nearest nearest;
    const dmLocationObject* const player =
        mission.game.playerShip ? mission.game.playerShip->GetDescription() : nullptr;
    const dmLocation* const location = player ? FindPlayerLocation(mission) : nullptr;
    if (!location)
        return nearest;
    const TVector<double> here = Locate(*player).position;
    const bool isAwake = location == mission.objects.GetLocation(); // else a script has just sent him there
    // Two passes, ships in the second. As only a smaller distance replaces the find, a station at
    // 500 m wins over a ship at 500 m but loses to one at 499 m.
    for (const bool areShips : {false, true})
        for (std::uint32_t i = 0; i < location->GetObjectCount(); ++i) {
            dmLocationObject& object = *location->GetObject(i);
            // Leaves out the player, objects of the other pass, those marked Ending and those the
            // caller doesn't want. In an awake location a record without a live object doesn't
            // count either.
            if (&object == player || (object.kind == ObjectKind::Ship) != areShips ||
                (object.flags & dmLocationObject::Ending) || !fits(object) ||
                (isAwake && !FindObjectByDescription(object))) // guests see the host's ships instead
                continue;
            const double distance = (Locate(object).position - here).Length();
            if (!nearest.object || distance < nearest.distance)
                nearest = {&object, distance};
        }
    return nearest;
}

bool IsAnything(const dmLocationObject&) { return true; }

// With nothing found the script gets an empty value.
N5cHandle MakeValue(const Nearest& nearest) {
    return nearest.object ? N5cHandle::New<ObjectMetatable>(nearest.object) : N5cHandle();
}

} // namespace

N5cHandle ClosestObjectDistance(Mission& mission, const Arguments&) {
    return ScriptNumber(FindNearest(mission, IsAnything).distance);
}

N5cHandle ClosestObject(Mission& mission, const Arguments&) {
    return MakeValue(FindNearest(mission, IsAnything));
}

// Ports count as stations here. The side has to be the same as the record's Hostility.
N5cHandle ClosestStation(Mission& mission, const Arguments& arguments) {
    const int side = FindSide(arguments.Text(0));
    return MakeValue(FindNearest(mission, [side](const dmLocationObject& record) {
        return record.Hostility == side &&
               (record.kind == ObjectKind::Station || record.kind == ObjectKind::Port);
    }));
}

// ---- Places

namespace {

// Where a script has just sent the player. Nobody knows its ground yet: it is taken for level.
class LevelPlace final : public TarnLocation {
public:
    // Keeps a reference, so the location has to outlive this object. AskPlayerPlace makes it for
    // one question only.
    explicit LevelPlace(dmLocation& description)
        : description(description) {}
    dmLocation* GetDescription() const override { return &description; }
    // The description has metres and this gives kilometres: 6371000 becomes 6371.
    float Radius() const override { return static_cast<float>(description.GetRadius() / 1000); }
    // Positions count from the centre. With a radius of 6371000, a point 6372000 away is 1000
    // above the ground. No object is reported through the second argument.
    float SurfaceDistance(const TVector<double>& position, Collidable**) override {
        return static_cast<float>(position.Length() - description.GetRadius());
    }

private:
    dmLocation& description;
};

// The loaded place answers if it is the player's location or if that isn't known, and then it may
// be null, which `ask` has to expect. A LevelPlace is gone after the call, so `ask` must not keep
// the pointer.
template <class Ask>
auto AskPlayerPlace(Mission& mission, Ask ask) {
    TarnLocation* const place = mission.game.starSystem.get();
    dmLocation* const location = FindPlayerLocation(mission);
    if (!location || (place && place->GetDescription() == location))
        return ask(place);
    LevelPlace there(*location);
    return ask(&there);
}

} // namespace

// A place and what its height counts from ('landscape', 'sea' or 'center') give a table, and such a table the
// place.
N5cHandle ConvertPoint(Mission& mission, const Arguments& arguments) {
    // The type of the first argument decides the direction: a vector becomes a table, anything
    // else is read as such a table.
    return AskPlayerPlace(mission, [&](TarnLocation* place) {
        if (const TVector<double>* point = arguments.Vector(0))
            return AdvPoint::FromReference(*point, arguments.Text(1).View(), place).WriteToScript();
        return N5cHandle::New<N5cVector>(AdvPoint::ReadFromScript(arguments.At(0)).GetWorldPosition(place));
    });
}

// From the ground on they are those of the planet's map, as createObjectLatLong takes them.
N5cHandle LatLongAlt(Mission& mission, const Arguments& arguments) {
    // Without the flag, or without a location, the altitude stays the distance from the centre and
    // the longitude isn't turned with the ground.
    SphericalPosition place = SphericalPosition::FromPoint(arguments.NeedVector(0, "scenario.latlongalt"));
    if (const dmLocation* const location = arguments.Flag(1) ? FindPlayerLocation(mission) : nullptr) {
        constexpr double wholeTurn = 2 * std::numbers::pi;
        place.distance -= location->GetRadius();
        // The whole turn is added first because fmod keeps the sign. A longitude of -1 with a
        // ground turn of 0.5 gives -0.5, then 5.78 instead of a negative angle.
        place.Longitude = std::fmod(place.Longitude + location->GetGroundTurn() + wholeTurn, wholeTurn);
    }
    return N5cHandle::New<N5cVector>(TVector<double>{place.Latitude, place.Longitude, place.distance});
}

N5cHandle ConvertToWorld(Mission& mission, const Arguments& arguments) {
    constexpr char function[] = "scenario.convertToWorld";
    const TVector<double>& point = arguments.NeedVector(0, function);
    const dmLocation &from = NeedLocation(mission, arguments, 1, function),
                     &to = NeedLocation(mission, arguments, 2, function);
    // Points can be converted only between locations of one system. Otherwise the script gets an
    // empty value.
    if (!from.system || from.system != to.system)
        return {};
    return N5cHandle::New<N5cVector>(to.ConvertFrom(from, point));
}

// The point's distance from the centre less its distance to the surface is the ground's own
// distance from the centre, and the radius is taken off that. With 6372000, 600 and a radius of
// 6371000 the ground is 400 high. Without a place the answer is 0.
N5cHandle LandHeight(Mission& mission, const Arguments& arguments) {
    const TVector<double>& point = arguments.NeedVector(0, "scenario.landHeight");
    return AskPlayerPlace(mission, [&](TarnLocation* place) {
        const dmLocation* const location = place ? place->GetDescription() : nullptr;
        const double height =
            place ? point.Length() - static_cast<double>(place->SurfaceDistance(point, nullptr)) : 0;
        return ScriptNumber(height - (location ? location->GetRadius() : 0));
    });
}
