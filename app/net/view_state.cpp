/*
 * Packs the host's view of one frame into a fixed block of bytes and unpacks it on a further
 * monitor. MakeViewState and ApplyViewState share no description of the layout, so both must go
 * through the same fields in the same order and with the same sizes. The receiver reads everything
 * into locals and checks it before it touches the game, so a message that is turned down changes
 * nothing.
 */
#include "app/net/view_state.h"

#include "app/game_app.h"
#include "platform/bytes.h"
#include "player/ship_tarn.h"
#include "world/location_system.h"
#include "world/world.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace {

N5mVector SystemSunDirection(const GameApp& game) {
    // An index of -1 becomes 4294967295 here, so the one comparison with Count() catches negative
    // indices too.
    const auto index = static_cast<std::uint32_t>(game.systemIndex);
    return game.world && index < game.world->systems.Count() ? game.world->systems[index].SunDirection
                                                             : N5mVector();
}

} // namespace

ViewState MakeViewState(const GameApp& game) {
    const ShipTarn& ship = *game.playerShip;
    N5mQuaternion back;
    N5mMatrix fromShip;
    // The ship's own rotation is taken out of the camera's matrix, so the message tells how the
    // camera stands to the ship and not to the world.
    ship.GetOrientation().Inverse(back).ToMatrix(fromShip);

    ByteWriter writer;
    writer << std::int32_t(ViewStateMessage) << fromShip * game.camera.matrix << game.camera.projectionSource
           << std::int32_t(game.systemIndex) << std::int32_t(game.locationIndex)
           << std::int32_t(ship.observerType) << std::int32_t(ship.viewMode) << std::int32_t(ship.behaviour)
           << SystemSunDirection(game) << (game.world ? game.world->GameTime : 0.0) << game.light.skyTurn;
    // Kind 4, two matrices of 48 each, five numbers of 4, a vector of 12 and two doubles of 8 make
    // 148 bytes. A new field needs a larger ViewState as well.
    ViewState state{};
    std::ranges::copy(writer.bytes, state.begin());
    return state;
}

namespace {

bool IsSound(const N5mMatrix& matrix) {
    const auto isSound = [](const N5mVector& row) {
        return std::isfinite(row.x) && std::isfinite(row.y) && std::isfinite(row.z);
    };
    return isSound(matrix.x) && isSound(matrix.y) && isSound(matrix.z) && isSound(matrix.t);
}

} // namespace

void ApplyViewState(GameApp& game, std::span<const BYTE> message) {
    if (!game.multiplayer.IsFurtherMonitor() || message.size() != ViewState().size())
        return;
    // The kind of message fills the first four bytes and is not looked at here.
    std::size_t place = 4;
    const auto take = [&](auto& value) {
        std::memcpy(&value, message.data() + place, sizeof value);
        place += sizeof value;
    };
    N5mMatrix camera, projection;
    std::int32_t system = 0, location = 0, observer = 0, view = 0, behaviour = 0;
    N5mVector sun;
    double time = 0, turn = 0;
    take(camera);
    take(projection);
    for (std::int32_t* number : {&system, &location, &observer, &view, &behaviour})
        take(*number);
    take(sun);
    take(time);
    take(turn);
    if (!IsSound(camera) || !IsSound(projection) || system < 0 || location < 0 || !std::isfinite(time) ||
        !std::isfinite(turn))
        return;
    game.camera.hostMatrix = camera;
    game.camera.hostProjectionSource = projection;
    game.systemIndex = system;
    game.locationIndex = location;
    game.light.skyTurn = turn;
    if (game.world)
        game.world->GameTime = time;
    if (!game.playerShip)
        return;
    ShipTarn& ship = *game.playerShip;
    ship.observerType = std::clamp<std::int32_t>(observer, ShipTarn::FromShip, ShipTarn::FromExternTower);
    // Other view modes are ignored, and SetViewMode runs only on a change although a message comes
    // every frame.
    if (ship.viewMode != view && (view == ShipTarn::CockpitView || view == ShipTarn::OutsideView))
        ship.SetViewMode(view);
    ship.SetBehaviour(std::clamp(behaviour, 0, 5));
    const auto index = static_cast<std::uint32_t>(system);
    // One infinite or NaN component makes the squared length so too, hence a single test for all
    // three. A bad sun only leaves the old direction; the rest of the message still counts.
    if (game.world && index < game.world->systems.Count() && std::isfinite(sun.LengthSquared()))
        game.world->systems[index].SunDirection = sun;
}
