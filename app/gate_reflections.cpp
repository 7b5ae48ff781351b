/*
 * Paints the view from the far side of a location's linked gates into cube map files, leaving out
 * those whose file exists. The exit's sky and star system are set up first; Paint then borrows the
 * game's map, camera and glare for the picture and puts them back.
 */
#include "app/gate_reflections.h"

#include "app/game_app.h"
#include "app/player_sky.h"
#include "effects/environment_cube_map.h"
#include "engine/render/device.h"
#include "engine/script/print.h"
#include "platform/files.h"
#include "platform/graphics.h"
#include "stations/gates.h"
#include "universe/star_system.h"
#include "world/location.h"
#include "world/world.h"

#include <mutex>

namespace {

// From where the gate stands; its sky must be there.
void Paint(GameApp& game, const dmLocationObject& gate, const std::string& file) {
    constexpr UINT edge = 1024;
    // Held until the game's own map is back, as the loading screen draws from another thread.
    const std::lock_guard loadingScreen(game.loadingLock);
    auto map = std::exchange(game.environmentMap, MakeEnvironmentCubeMap(edge));
    // A centre at 25000 metres becomes 25 here.
    const TVector<double> camera =
        std::exchange(game.camera.systemPosition, gate.CentrePosition() * 0.001); // kilometres
    const double glare = std::exchange(game.light.sunGlare, 1);
    DevBeginScene();
    game.RenderEnvironment();
    DevEndScene();
    CreateFolder("Resources\\GateMaps");
    if (FAILED(D3DXSaveTextureToFile(file.c_str(), D3DXIFF_DDS, game.environmentMap->GetTexture())))
        PrintText(N5String::Format("The view through a gate can't be kept: %s\n", file.c_str()));
    game.environmentMap = std::move(map);
    game.camera.systemPosition = camera;
    game.light.sunGlare = glare;
}

} // namespace

// Belongs before the location's own star system is made: after a painted gate game.starSystem is
// null.
void RenderGateReflections(GameApp& game, const dmLocation& location) {
    for (std::uint32_t i = 0; game.environmentMap && i < location.GetObjectCount(); ++i) {
        const dmLocationObject& gate = *location.GetObject(i);
        const N5String* const link =
            gate.kind == ObjectKind::Gate ? game.world->FindGateLink(gate.Name.View()) : nullptr;
        const dmLocationObject* const exit = link ? game.world->FindObject(*link) : nullptr;
        // An empty name stands for whatever gives no picture: another kind of object, a gate
        // without a link, an unknown exit or one without a location.
        const std::string file = exit && exit->location ? Gates::GetMapFile(exit->Name.View()) : "";
        if (file.empty() || FileExists(file))
            continue;
        dmLocationSystem& system = *exit->location->system;
        ShowSky(game, system);
        game.starSystem = MakeDistantStarSystem(game, system, *exit->location);
        Paint(game, *exit, file);
        game.starSystem.reset();
    }
}
