/*
 * Passes the game's calls on to the mission, leads the player through a jump, and draws the ships.
 * A jump waits in the mission until LeadPlayerOn takes it, leaves the old location, places the
 * player's record, changes the location and runs the errands, in this order. Both drawing methods
 * choose ships by the same test of distance and height, and then draw models or, for distant
 * silhouettes, collect points.
 */
#include "mission/running_scenario.h"

#include "ai/ai_ship.h"
#include "ai/wing.h"
#include "effects/silhouettes.h"
#include "game/running_game.h"
#include "mission/mission_events.h"
#include "objects/location.h"
#include "people/characters.h"
#include "player/ship_tarn.h"
#include "world/location.h"
#include "world/ship.h"
#include "world/world.h"

#include <algorithm>

void RunningScenario::Update() { mission.Update(mission.game.clock.frameTime); }

// The first call starts the mission, and later ones tell scripts of the change. The location is
// awakened before either, and without a location the event carries an empty name.
void RunningScenario::OnWorldChange() {
    mission.objects.AwakenLocation();
    const dmLocation* const location = mission.objects.GetLocation();
    if (std::exchange(started, true))
        PostWorldChange(*mission.game.vm, location ? location->Name.CharPtr() : "");
    else
        mission.Start();
}

// LeadPlayerOn calls this before it places the player's record, so the new place is written after
// the save and not before it.
void RunningScenario::LeaveLocation() {
    pager.EndWarning();
    mission.characters->EndConferences();
    mission.objects.Save();
}

// Whoever leads him is elsewhere afterwards: he would be drawn back to him, or wait for him without a hand on
// the stick.
static bool LosesLeader(const Ship& player, const dmLocation& location, const TVector<double>& position) {
    constexpr double near = 10'000; // metres
    const Wing* const wing = Wing::FindOf(player);
    // Record 0 is the leader. A player without a wing, or who leads it himself, loses nobody. In
    // the same location a leader 8 km from the place of arrival is kept, one 12 km away is lost.
    const dmShip* const leader = wing ? wing->GetRecord(0) : nullptr;
    return leader && leader != player.GetShipRecord() &&
           (leader->location != &location || (leader->CentrePosition() - position).Length() > near);
}

// Returns true only when the location was changed. Objects follow the player at each call, with or
// without a jump.
bool RunningScenario::LeadPlayerOn() {
    mission.objects.FollowPlayer();
    if (!mission.pendingJump)
        return false;
    // The jump is taken out before the checks, so one that fails is dropped and not tried again in
    // the next call.
    const PlayerJump jump = *std::exchange(mission.pendingJump, {});
    RunningGame& game = mission.game;
    auto* const player = dynamic_cast<dmShip*>(game.world->FindObject(game.playerObjectName));
    dmLocation* const location = game.world->FindLocation(jump.location);
    const bool isLost = game.playerShip && game.playerShip->destroyed; // before it took him
    if (!player || !location || isLost)
        return false;
    LeaveLocation();
    // Who arrives in something is where that is: it may be far from the place that was given.
    const dmLocationObject* const host = jump.FindHost(*game.world);
    // The wing is looked at only for a live ship that arrives at a free place; with a host the
    // wing stays as it is.
    if (game.playerShip && !host && LosesLeader(*game.playerShip, *location, jump.position)) {
        Wing::FindOf(*game.playerShip)->Remove(*player);
        game.playerShip->GetAI().SaveTasks(); // he comes to rest there
    }
    // With a host the place is the host's centre, so the ground does not count there even if the
    // jump says so.
    PutAtPlace(*player, {*location, host ? host->CentrePosition() : jump.position, !host && jump.onGround});
    if (jump.onGround)
        player->LinearVelocity = player->AngularVelocity = {};
    else if (player->LinearVelocity.Length() < 1)
        player->Hovers = true;  // or he would fall
    game.requests.gate.clear(); // the one in which he was
    game.ChangeLocation(jump.arriveIn);
    // Errands come after the change, so they run with the new location in place.
    mission.RunErrands(jump);
    return true;
}

void RunningScenario::OnPlayerShipDestroyed() { PostPlayerShipDestroyed(mission.game.playerShip); }

// ---- Drawing

static double GetDistance(const Ship& ship, const ShipView& view) {
    return (ship.GetPosition() - view.eye).Length();
}

// Clouds lie over the sea, not over the ground below the ship.
static double GetHeightOverSea(const Ship& ship) {
    // Positions are measured from the location's centre, and the radius is scaled up to metres:
    // radius 6000 and a distance of 6,002,500 give a height of 2500. Without a location the
    // distance from the origin is the height.
    const TarnLocation* const location = ship.game.starSystem.get();
    return ship.GetPosition().Length() - (location ? location->Radius() * 1000.0 : 0);
}

static bool Passes(const Ship& ship, const ShipView& view, const Scenario::ShipFilter& filter) {
    using Filter = Scenario::ShipFilter;
    const double distance = GetDistance(ship, view);
    // The lower bound belongs to the range and the upper does not. With near 2000, a ship at
    // exactly 2000 metres is not Near but Far, so passes that split the ships there draw it once.
    const bool inRange = filter.range == Filter::Near  ? distance < filter.near
                         : filter.range == Filter::Far ? distance >= filter.near
                                                       : distance >= filter.near && distance < filter.far;
    // Two heights are at work: the ship's altitude for the filter, and the height over the sea for
    // the layer that the view shows.
    const float height = ship.altitude;
    const double overSea = GetHeightOverSea(ship);
    const bool isMeant = overSea >= view.heights.from && overSea < view.heights.to;
    return isMeant && inRange &&
           (filter.height == Filter::Low      ? height < filter.lower
            : filter.height == Filter::Middle ? height >= filter.lower && height < filter.upper
                                              : height >= filter.lower);
}

void RunningScenario::RenderShips(const ShipView& view, const ShipFilter& filter, bool farthestFirst,
                                  DWORD flags, DrawExtra extra) {
    // This is a copy, so erasing and sorting leave the mission's own list alone.
    std::vector<Ship*> seen = mission.objects.GetShips();
    std::erase_if(seen, [&](const Ship* ship) { return !Passes(*ship, view, filter); });
    // Ships that are blended need the farthest first, so that nearer ones are laid over them.
    std::ranges::sort(seen, [&](const Ship* one, const Ship* other) {
        const double first = GetDistance(*one, view), second = GetDistance(*other, view);
        return farthestFirst ? first > second : first < second;
    });
    N5mMatrix fromLocation;
    N5mMatrix::Inverse(fromLocation, view.matrix);
    for (Ship* ship : seen)
        ship->RenderAtWithMatrix(view.camera, fromLocation, flags, extra);
}

void RunningScenario::RenderPointSiluettes(const ShipView& view, const ShipFilter& filter,
                                           SilhouetteMarker& marker, SilhouettePoints& points) {
    constexpr double nearEnough = 6000; // metres
    N5mMatrix fromLocation;
    N5mMatrix::Inverse(fromLocation, view.matrix);
    const OutlineScope outlines;
    for (Ship* ship : mission.objects.GetShips()) {
        // The marker sets the kind. It is asked last, and so only about ships that pass the
        // filter, are loaded and have a model.
        int kind = 0;
        if (!Passes(*ship, view, filter) || !ship->IsLoaded() || !ship->GetModelNode() ||
            !marker.Accepts(*ship, kind))
            continue;
        // From 6000 metres on a ship is only a point in the list, which spares drawing its model.
        if (GetDistance(*ship, view) < nearEnough) {
            ship->RenderTransparentAtWithMatrix(view.camera, fromLocation, kind);
        } else {
            // The camera is subtracted while both are doubles. At 6,000,000 metres from the origin
            // a float has steps of half a metre, and the point would jump.
            N5mVector point = (ship->GetPosition() - view.camera).ToFloat();
            points.AddPoint(point.TransformPointSelf(fromLocation));
        }
    }
}
