#include "effects/mega_explosion.h"
#include "engine/script/storage.h"
#include "engine/script/vectors.h"
#include "game/running_game.h"
#include "mission/mission.h"
#include "objects/location.h"
#include "scriptapi/scenario_functions.h"
#include "stations/ground_blast.h"
#include "world/location_system.h"
#include "world/world.h"

// Scripts blow things up, also whole stars, and turn the sun.

using Arguments = CallArguments;

// The place that the player is leaving takes its explosions along.
static bool WaitsForPlayer(Mission& mission, const char* function, const TVector<double>& place,
                           float size = 0) {
    if (!mission.FindJump())
        return false;
    Storage call;
    call.Printf("%s(vector(%.17g,%.17g,%.17g), %.9g);", function, place.x, place.y, place.z,
                static_cast<double>(size));
    RunOnArrival(mission, call);
    return true;
}

N5cHandle ShowExplosion(Mission& mission, const Arguments& arguments) {
    constexpr char function[] = "scenario.explosion";
    const TVector<double> place = arguments.NeedVector(0, function);
    const float size = arguments.Float(1);
    if (!WaitsForPlayer(mission, function, place, size))
        MegaExplosion::Start(mission.game, place, size + 1, {}, MegaExplosion::OfStation);
    return {};
}

// On the ground below the place, or above it.
N5cHandle ShowLandExplosion(Mission& mission, const Arguments& arguments) {
    constexpr double above = 10000; // metres: higher than any mountain
    constexpr char function[] = "scenario.landExplosion";
    TVector<double> place = arguments.NeedVector(0, function), up;
    if (WaitsForPlayer(mission, function, place))
        return {};
    if (TarnLocation* location = mission.game.starSystem.get(); location && location->Radius() > 0) {
        TVector<double>::GetNormalized(up, place);
        const double height = static_cast<double>(location->Radius()) * 1000 + above;
        place = up * (height - static_cast<double>(location->SurfaceDistance(up * height, nullptr)));
    }
    BlastGround(mission.game, place);
    return {};
}

N5cHandle ExplodeStar(Mission& mission, const Arguments&) {
    if (mission.FindJump()) // the star of this place is another one
        RunOnArrival(mission, Storage().WriteText("scenario.starExplosion();"));
    else if (mission.game.starSystem)
        mission.game.starSystem->ExplodeStar();
    return {};
}

static dmLocationSystem& NeedSystem(Mission& mission, const Arguments& arguments, const char* function) {
    dmLocationSystem* const system = mission.game.world->FindLocationSystem(arguments.Text(0).View());
    if (!system)
        arguments.Refuse(0, function, "the name of a star system");
    return *system;
}

N5cHandle RenderSpecialStar(Mission& mission, const Arguments& arguments) {
    NeedSystem(mission, arguments, "scenario.renderSpecialStar").RenderSpecialStar = arguments.Flag(1);
    return {};
}

N5cHandle SetSunVector(Mission& mission, const Arguments& arguments) {
    constexpr char function[] = "scenario.setSunVector";
    NeedSystem(mission, arguments, function).SunDirection = arguments.NeedVector(1, function).ToFloat();
    return {};
}

N5cHandle GetSunVector(Mission& mission, const Arguments& arguments) {
    return N5cHandle::New<N5cVector>(
        Widen(NeedSystem(mission, arguments, "scenario.getSunVector").SunDirection));
}
