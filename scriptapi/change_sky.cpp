/*
 * Script handlers that set off blasts at a point, explode the star of the loaded system, and read
 * or write two settings of a star system found by name. The blasts and the exploding star act on
 * the running game, while the rest reach through NeedSystem into the world's records and so don't
 * depend on which system is loaded.
 */
#include "effects/mega_explosion.h"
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

N5cHandle ShowExplosion(Mission& mission, const Arguments& arguments) {
    const TVector<double>& place = arguments.NeedVector(0, "scenario.explosion");
    // The script's number is raised by one, so 0 gives 1 and 2 gives 3.
    MegaExplosion::Start(mission.game, place, arguments.Float(1) + 1, {}, MegaExplosion::OfStation);
    return {};
}

// On the ground below the place, or above it.
N5cHandle ShowLandExplosion(Mission& mission, const Arguments& arguments) {
    constexpr double above = 10000; // metres: higher than any mountain
    TVector<double> place = arguments.NeedVector(0, "scenario.landExplosion"), up;
    // With no system loaded, or one without a radius, the place is used just as the script gave
    // it.
    if (TarnLocation* location = mission.game.starSystem.get(); location && location->Radius() > 0) {
        TVector<double>::GetNormalized(up, place);
        // Only the direction of the place counts. For a radius of 6000 the probe starts at 6010000
        // from the centre; if the surface lies 9200 below it, the blast goes to 6000800.
        const double height = static_cast<double>(location->Radius()) * 1000 + above;
        place = up * (height - static_cast<double>(location->SurfaceDistance(up * height, nullptr)));
    }
    BlastGround(mission.game, place);
    return {};
}

N5cHandle ExplodeStar(Mission& mission, const Arguments&) {
    if (mission.game.starSystem)
        mission.game.starSystem->ExplodeStar();
    return {};
}

// The dereference at the end relies on Refuse not returning.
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
