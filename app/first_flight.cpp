/*
 * Runs a location without a told mission: fills it with ships and things, keeps the ships in a
 * list, and passes events on to the scripts. OnWorldChange rebuilds the list through Bring, and a
 * ship enters it in RegisterObject, which also makes it known to the game's tasks and the physics.
 * Update and RemoveObject take ships out again and schedule their removal in the same step. The
 * list only points to ships and never deletes one, so a pointer must leave it before its ship is
 * gone.
 */
#include "app/first_flight.h"

#include "app/game_app.h"
#include "app/net/session.h"
#include "engine/script/vm.h"
#include "mission/mission.h"
#include "mission/scenario.h"
#include "objects/artificial_object.h"
#include "objects/artificial_object_list.h"
#include "objects/physics/physics_solver.h"
#include "player/ship_tarn.h"
#include "scriptapi/scenario_value.h"
#include "universe/location.h"
#include "world/location.h"
#include "world/ship.h"
#include "world/world.h"

#include <algorithm>

namespace {

class FirstFlight final : public Scenario {
public:
    explicit FirstFlight(GameApp& game)
        : game(game)
        , mission(game) {
        // Done in the body, when the mission member is complete, and before OnWorldChange can
        // start it.
        RegisterScenario(*game.vm, mission);
    }

    void OnWorldChange() override {
        location = game.starSystem->GetDescription();
        // Drops the pointers only; the ships themselves are tasks of the game.
        ships.clear();
        // Without a location the loop doesn't run and the list stays empty.
        for (std::uint32_t i = 0; location && i < location->GetObjectCount(); ++i)
            Bring(*location->GetObject(i));
        // The exchange returns the old value and sets the flag, so the first call starts the
        // mission and each later one reports a change. Both come after the loop, when the objects
        // of the place have already been brought.
        if (std::exchange(started, true))
            PostWorldChange(*game.vm, location ? location->Name.CharPtr() : "");
        else
            mission.Start();
    }

    void WriteSave(Storage& storage) override { mission.WriteSave(storage); }
    const Mission* GetMission() const override { return &mission; }
    N5String GetMissionTitle() const override { return mission.title; }
    void OnPlayerShipDestroyed() override { PostPlayerShipDestroyed(*game.vm); }
    void OnShipDestroyed(Ship& ship) override { PostShipDestroyed(*game.vm, ship.GetDescription()); }

    void Update() override {
        mission.Update(game.clock.frameTime);
        FlyThroughGate();
        // A ship is put into the scene only once it has finished loading, so it may be in the list
        // for some frames without being seen.
        for (Ship* ship : ships)
            if (ship->IsLoaded() && !ship->IsInScene() && !ship->IsBusy())
                ship->Instantiate();
        // The predicate also acts: erase_if asks it once for each ship, so a removal is scheduled
        // once, and the pointer leaves the list in the same pass.
        std::erase_if(ships, [&](Ship* ship) {
            if (!ship->IsExploded())
                return false;
            ship->ScheduleRemoval();
            return true;
        });
    }

    void ShiftOrigin(const TVector<double>&) override {}
    void RemoveObject(dmLocationObject& record, bool) override {
        // Looks for the ship by the address of its record, not by name. Records that belong to no
        // ship in the list are taken out of their location directly.
        const auto found = std::ranges::find(ships, &record, &Ship::GetDescription);
        if (found != ships.end()) {
            (*found)->ScheduleRemoval(); // with its record
            ships.erase(found);
        } else if (record.location) {
            record.location->RemoveObject(&record);
        }
    }

    // Bring calls this before InitFromDescription, so the ship is already a task and known to the
    // physics when it reads its record.
    void RegisterObject(Ship& ship) override {
        game.AddTask(&ship);
        game.physicsSolver->AddPhysicalObject(&ship);
        game.physicsSolver->AddCollidable(&ship);
        ships.push_back(&ship);
    }

    // ---- Drawing

    void RenderShips(const ShipView& view, const ShipFilter& filter, bool farthestFirst, DWORD flags,
                     DrawExtra extra) override {
        // A separate list, so that drawing leaves the order of ships as it is.
        std::vector<Ship*> seen;
        std::ranges::copy_if(ships, std::back_inserter(seen),
                             [&](const Ship* ship) { return Passes(*ship, view, filter); });
        std::ranges::sort(seen, [&](const Ship* one, const Ship* other) {
            return farthestFirst == (GetDistance(*one, view) > GetDistance(*other, view));
        });
        for (Ship* ship : seen)
            ship->RenderAtWithMatrix(view.camera, view.matrix, flags, extra);
    }
    void RenderPointSiluettes(const ShipView&, const ShipFilter&, SilhouetteMarker&,
                              SilhouettePoints&) override {}
    void RenderObjectsByDistance(const ShipView&) override {}

private:
    void Bring(dmLocationObject& record) {
        // The player's own object is skipped, or a second ship would be made from the same record.
        if (record.Name == game.playerObjectName)
            return;
        if (record.kind == ObjectKind::Ship) {
            // The host flies the ships of the place; the others see them through the session.
            if (game.session && !game.session->GetServer())
                return;
            // A bare new, because the ship is handed to the game as a task by RegisterObject.
            auto* const ship = new Ship(game);
            RegisterObject(*ship);
            ship->InitFromDescription(&record);
        } else if (ArtificialObject* object = CreateLiveObject(record, game)) {
            // Reached only when CreateLiveObject made something; a record for which it returns
            // null is passed over.
            game.AddTask(object);
            game.starSystem->GetObjects()->Add(*object);
            object->InitFromDescription(&record);
            // The cast gives null for objects that can't be collided with, and those stay out of
            // the physics.
            if (auto* body = dynamic_cast<Collidable*>(object))
                game.physicsSolver->AddCollidable(body);
        }
    }

    // In the next frame the player comes out of the other one.
    void FlyThroughGate() {
        if (!game.playerShip || game.playerShip->destroyed || game.innerObject)
            return;
        const TVector<double> place = game.playerShip->GetPosition();
        // Both ends of the way are the same point, so it is the ship's present place that counts,
        // not its path since the last frame.
        const ArtificialObject* gate = game.starSystem->GetObjects()->FindCrossing(place, place, true);
        // A gate that leads nowhere in this world is ignored. Otherwise only its name is noted
        // here; the flight itself happens elsewhere.
        if (gate && game.world->FindGateLink(gate->GetName()))
            game.pendingGate = gate->GetName();
    }

    static double GetDistance(const Ship& ship, const ShipView& view) {
        return (ship.GetPosition() - view.eye).Length();
    }
    // Limits belong to the upper side. With near 100 and far 500, a ship at 100 is no longer Near
    // but passes the other two ranges, and one at 500 passes only Far, which has no end. Heights
    // work alike: with lower 50 and upper 200, a ship at 120 passes Middle and also the last case,
    // which takes everything from 50 upwards.
    static bool Passes(const Ship& ship, const ShipView& view, const ShipFilter& filter) {
        const double distance = GetDistance(ship, view);
        const bool inRange = filter.range == ShipFilter::Near ? distance < filter.near
                             : filter.range == ShipFilter::Far
                                 ? distance >= filter.near
                                 : distance >= filter.near && distance < filter.far;
        const float height = ship.altitude;
        return inRange &&
               (filter.height == ShipFilter::Low      ? height < filter.lower
                : filter.height == ShipFilter::Middle ? height >= filter.lower && height < filter.upper
                                                      : height >= filter.lower);
    }

    GameApp& game;
    Mission mission;
    bool started = false; // the first location is no change
    // Null until the first OnWorldChange, and again whenever the star system has no description.
    const dmLocation* location = nullptr;
    std::vector<Ship*> ships; // tasks of the game
};

} // namespace

std::unique_ptr<Scenario> MakeFirstFlight(GameApp& game) { return std::make_unique<FirstFlight>(game); }
