#include "app/first_flight.h"

#include "app/game_app.h"
#include "engine/script/vm.h"
#include "mission/scenario.h"
#include "objects/artificial_object.h"
#include "objects/artificial_object_list.h"
#include "objects/physics/physics_solver.h"
#include "player/ship_tarn.h"
#include "universe/location.h"
#include "world/location.h"
#include "world/ship.h"

#include <algorithm>

namespace {

class FirstFlight final : public Scenario {
public:
    explicit FirstFlight(GameApp& game)
        : game(game) {
        game.vm->RunString("scenario = {};");
    }

    void OnWorldChange() override {
        location = game.starSystem->GetDescription();
        ships.clear();
        for (std::uint32_t i = 0; location && i < location->GetObjectCount(); ++i)
            Bring(*location->GetObject(i));
        const N5cHandle event = N5cHandle::New<N5cTable>();
        event.Member("type").Set("WorldChange");
        game.vm->PostEvent(event);
    }

    void Update() override {
        for (Ship* ship : ships)
            if (ship->IsLoaded() && !ship->IsInScene() && !ship->IsBusy())
                ship->Instantiate();
        std::erase_if(ships, [&](Ship* ship) {
            if (!ship->IsExploded())
                return false;
            ship->ScheduleRemoval();
            return true;
        });
    }

    void ShiftOrigin(const TVector<double>&) override {}
    void RemoveObject(dmLocationObject& record, bool) override {
        std::erase_if(ships, [&](const Ship* ship) { return ship->GetDescription() == &record; });
        if (record.location)
            record.location->RemoveObject(&record);
    }

    // ---- Drawing

    void RenderShips(const ShipView& view, const ShipFilter& filter, bool farthestFirst, DWORD flags,
                     DrawExtra extra) override {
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
        if (record.Name == game.playerObjectName)
            return;
        if (record.kind == ObjectKind::Ship) {
            auto* const ship = new Ship(game);
            game.AddTask(ship);
            ship->InitFromDescription(&record);
            game.physicsSolver->AddPhysicalObject(ship);
            game.physicsSolver->AddCollidable(ship);
            ships.push_back(ship);
        } else if (ArtificialObject* object = CreateArtificialObject("object", game)) {
            game.AddTask(object);
            object->InitFromDescription(&record);
            game.starSystem->GetObjects()->Add(*object);
        }
    }

    static double GetDistance(const Ship& ship, const ShipView& view) {
        return (ship.GetPosition() - view.eye).Length();
    }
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
    const dmLocation* location = nullptr;
    std::vector<Ship*> ships; // tasks of the game
};

} // namespace

std::unique_ptr<Scenario> MakeFirstFlight(GameApp& game) { return std::make_unique<FirstFlight>(game); }
