/*
 * Installs satellites in space and equipment on deposits, and checks what is refused as well as
 * where the new object ends up. The fixture gives the game a round world and a ship at rest 30
 * above its ground. MakeItem registers a type with the world and returns an item that points to
 * it, which the tests then hand to the installing functions together with the ship.
 */
#include "player/installing.h"

#include "objects/artificial_object.h"
#include "objects/artificial_object_list.h"
#include "objects/physics/physics_solver.h"
#include "tests/player/seat.h"
#include "world/deposit.h"
#include "world/item.h"
#include "world/station_info.h"
#include "world/tower_info.h"

namespace {

struct Ground : TarnLocation {
    explicit Ground(GameApp& game)
        : objects(game) {}
    // In thousands: it is the same surface as the 7000000 below.
    float Radius() const override { return 7000; }
    float SurfaceDistance(const TVector<double>& position, Collidable**) override {
        // The height is subtracted in doubles. At seven million a float moves in steps of 0.5, so
        // casting first would round the height.
        return static_cast<float>(position.Length() - 7000000);
    }
    ArtificialObjectList* GetObjects() override { return &objects; }
    ArtificialObjectList objects;
};

class Installing : public Seat {
protected:
    Installing() {
        game.starSystem = std::make_unique<Ground>(game);
        game.physicsSolver = std::make_unique<ArcadeSolver>();
        ship = &Sit();
        ship->SetPosition(over);
        ship->SetVelocity({});
    }
    // Runs before the destructor of Seat, so the game is still whole. The objects go first, then
    // the place that they are in.
    ~Installing() override {
        game.DeleteAllTasks();
        game.starSystem.reset();
    }

    template <class Info>
    dmItem MakeItem(const char* name, int weaponClass = dmWeaponInfo::Other) {
        auto type = std::make_unique<Info>();
        type->Name = name;
        // Compiled for weapons alone, so other types need no weaponClass.
        if constexpr (std::is_same_v<Info, dmWeaponInfo>)
            type->weaponClass = weaponClass;
        dmItem item;
        item.Name = name;
        // The pointer is taken before the move, after which type is empty and the world has the
        // record.
        item.typeRecord = type.get();
        world.AddEquipment(std::move(type));
        return item;
    }

    const TVector<double> over{7000030, 0, 0};
    ShipTarn* ship = nullptr;
};

} // namespace

TEST_F(Installing, LeavesSatellitesInSpace) {
    const dmItem satellite = MakeItem<dmStationInfo>("Satellite");
    satellite.typeRecord->Builder = "Terna Yards"; // who makes it
    satellite.typeRecord->Model = "Satellite.n5t";
    // Tests the limit from both sides: 501 is refused and 500 passes.
    ship->SetVelocity({0, 0, 501});
    EXPECT_FALSE(InstallObject(*ship, satellite)) << "too fast";
    ship->SetVelocity({0, 0, 500});
    ArtificialObject* const first = InstallObject(*ship, satellite);
    ASSERT_TRUE(first);
    EXPECT_NEAR((first->GetPosition() - ship->GetPosition()).Length(), 20.6, 0.1);
    EXPECT_EQ(place.FindObject(first->GetName().View()), first->GetDescription());
    EXPECT_FALSE(InstallObject(*ship, satellite)) << "there is one already";
    // This is also far from the first satellite, so that one can't be the reason for the refusal.
    ship->SetPosition({90000, 0, 0});
    EXPECT_FALSE(InstallObject(*ship, satellite)) << "too near to the centre";

    // A second object is made from the same record, whose model has lost its ending. The full name
    // must come back.
    dmLocationObject* const record = first->GetDescription();
    record->Model = "Satellite"; // as it stands in a saved game
    auto* const loaded = new ArtificialObject(game);
    game.AddTask(loaded);
    loaded->InitFromDescription(record);
    EXPECT_EQ(loaded->GetModelName(), "Satellite.n5t") << "nobody would see it";
}

TEST_F(Installing, PutsEquipmentOnDeposits) {
    auto made = std::make_unique<dmDeposit>();
    made->Name = "Vein";
    made->Altitude = 7000000;
    dmLocationObject* const vein = place.AddObject(std::move(made));
    auto* const deposit = new ArtificialObject(game);
    game.AddTask(deposit);
    deposit->InitFromDescription(vein);
    deposit->SetDimensions({400, 400, 400});
    const dmItem drill = MakeItem<dmDrillInfo>("Drill"),
                 shield = MakeItem<dmWeaponInfo>("Dome", dmWeaponInfo::Passive),
                 tower = MakeItem<dmWeaponTowerInfo>("Tower");
    // The installed tower's own record must carry this weapon too, which the count of 1 below
    // shows.
    dynamic_cast<dmWeaponTowerInfo*>(tower.typeRecord)->Weapons.Add(ShipWeapon());
    drill.typeRecord->Builder = "GeoBur";

    // At 41 above the ground it is refused, at the 30 of over it is not.
    ship->SetPosition({7000041, 0, 0});
    EXPECT_FALSE(InstallOnDeposit(*ship, *deposit, drill)) << "too high";
    ship->SetPosition(over);
    EXPECT_FALSE(InstallOnDeposit(*ship, *deposit, MakeItem<dmResourcesInfo>("Ore"))) << "it is cargo";
    EXPECT_FALSE(InstallOnDeposit(*ship, *deposit, MakeItem<dmStationInfo>("Satellite"))) << "it floats";
    ship->SetDimensions({20, 10, 60});
    // Set before anything is installed, because the new object takes the side that the ship has
    // then.
    ship->GetDescription()->Hostility = Friend;
    // They are installed one after another, so the second has to find a free place beside the
    // first, at least 50 away.
    const ArtificialObject *first = InstallOnDeposit(*ship, *deposit, drill),
                           *second = InstallOnDeposit(*ship, *deposit, shield),
                           *third = InstallOnDeposit(*ship, *deposit, tower);
    ASSERT_TRUE(first && second && third);
    EXPECT_TRUE(dynamic_cast<const Collidable*>(first)->IsInCollisions()) << "ships would fly through it";
    EXPECT_EQ(dynamic_cast<const dmDepositObject*>(third->GetDescription())->Weapons.Count(), 1);
    // The ship hangs 30 higher, so this shows that the object was put down on the ground and not
    // left where the ship is.
    EXPECT_NEAR(first->GetPosition().Length(), 7000000, 0.5);
    EXPECT_EQ(first->GetDescription()->Hostility, Friend) << "or his towers wouldn't shoot";
    EXPECT_GE((first->GetPosition() - second->GetPosition()).Length(), 50);
    EXPECT_GT((first->GetPosition() - over).Length(), 55) << "its arms don't reach the ship";
    EXPECT_FALSE(InstallOnDeposit(*ship, *deposit, shield)) << "one is enough";
    // As high above the ground as before, but a quarter of the way round it, so height can't be
    // the reason.
    ship->SetPosition({0, 7000030, 0});
    EXPECT_FALSE(InstallOnDeposit(*ship, *deposit, drill)) << "the deposit is elsewhere";
}
