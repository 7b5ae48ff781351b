/*
 * Draws the player's ship in a room. The ship is asked of the game at each drawing, so a change of
 * ship needs no notice here. Its frame is turned upright and raised by the depth of its lowest
 * collision point.
 */
#include "interiors/parked_ship.h"

#include "engine/render/device.h"
#include "game/running_game.h"
#include "interiors/room.h"
#include "player/ship_tarn.h"

#include <algorithm>
#include <numbers>

namespace {

class ParkedShip final : public RoomObject {
public:
    using RoomObject::RoomObject;

    void Draw(DWORD flags, DrawExtra extra) override {
        ShipTarn* const ship = room.game.playerShip;
        if (!ship || !ship->IsInScene() || !ship->GetModelNode())
            return;
        N5mMatrix upright; // ships have Y up, rooms Z
        // A quarter turn about X takes the ship's Y axis to the room's Z axis.
        upright.RotationX(std::numbers::pi / 2);
        upright.t = {0, 0, -FindGround(*ship)};
        DevPushWorldMatrix(upright, 1);
        ship->GetModelNode()->Draw(flags | DrawUnculled, extra);
        DevPopWorldMatrix();
    }

private:
    // The height at which it stands, in its own frame.
    static float FindGround(const ShipTarn& ship) {
        // Starting from 0, the ship is never lowered: heights of -2 and 1 raise it by 2, heights
        // of 1 and 3 leave it where it is.
        float lowest = 0;
        for (int i = 0; i < ship.GetCollisionPointCount(); ++i) {
            N5mVector anchor, start, end;
            ship.GetCollisionPoint(i, {}, anchor, start, end);
            lowest = std::min(lowest, anchor.y);
        }
        return lowest;
    }
};

} // namespace

std::unique_ptr<RoomObject> MakeParkedShip(InteriorRoom& room, const N5String& name, const N5String&) {
    return std::make_unique<ParkedShip>(room, name);
}
