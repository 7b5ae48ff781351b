#include "app/net/view_state.h"

#include "app/game_app.h"
#include "player/ship_tarn.h"
#include "world/location_system.h"
#include "world/world.h"

#include <cstring>

namespace {

constexpr std::int32_t ViewStateMessage = 4; // among the kinds of user data

class Writer {
public:
    template <class T>
    Writer& operator<<(const T& value) {
        std::memcpy(bytes.data() + position, &value, sizeof value);
        position += sizeof value;
        return *this;
    }
    ViewState bytes{};

private:
    std::size_t position = 0;
};

N5mVector SystemSunDirection(const GameApp& game) {
    const auto index = static_cast<std::uint32_t>(game.systemIndex);
    return game.world && index < game.world->systems.Count() ? game.world->systems[index].SunDirection
                                                             : N5mVector();
}

} // namespace

ViewState MakeViewState(const GameApp& game) {
    const ShipTarn& ship = *game.playerShip;
    N5mQuaternion back;
    N5mMatrix fromShip;
    ship.GetOrientation().Inverse(back).ToMatrix(fromShip);

    Writer writer;
    writer << ViewStateMessage << fromShip * game.cameraMatrix << game.projectionSourceMatrix
           << std::int32_t(game.systemIndex) << std::int32_t(game.locationIndex)
           << std::int32_t(ship.observerType) << std::int32_t(ship.viewMode) << std::int32_t(ship.behaviour)
           << SystemSunDirection(game);
    return writer.bytes;
}
