/*
 * Checks the deals a visitor makes by choosing rows in the shop's lists. Install, Load and
 * ChangeShip take the row of an offer, while Sell takes a row of what ListOwned shows. Fixed
 * sequences check ports, captions and cash, and a long random sequence checks that no value
 * appears or vanishes.
 */
#include "interiors/room_deals.h"

#include "tests/interiors/market.h"

#include <random>

namespace {

// The ship has two guns side by side, a rocket, a gun that stands alone, and a second rocket.
struct RoomPages : Market {
    RoomPages() {
        AddType<dmWeaponInfo>(world, "Ram", "Ship", 10, "Primary");
        AddType<dmResourcesInfo>(world, "Ore", "", 90);
        for (const char* name : {"Gun", "Ram", "Rocket", "Mortar", "Radar", "Dart"}) // offers 0 to 5
            Stock(name);
    }
    // A newly installed weapon is appended, so the last one tells which port Install chose. There
    // has to be at least one weapon.
    int PortOfLast() const { return ship.Weapons[ship.Weapons.Count() - 1].PortNumber; }
    // Replaces the three ports of Market for these deals, and stands above them because they are
    // built from it.
    const std::vector<WeaponPort> mounts{MakePort(Weapon::Primary), MakePort(Weapon::Primary),
                                         MakePort(Weapon::Secondary), MakePort(Weapon::Primary),
                                         MakePort(Weapon::Secondary)};
    RoomDeals deals{{world, shop, ship, mounts, cash}};
};

} // namespace

TEST_F(RoomPages, InstallWhereThereIsAPlace) {
    // The Gun takes port 0. The Ram passes over port 1 beside it and takes 3, so the second Gun
    // can join the first at 1. The Rockets take 4 and then 2.
    for (const auto& [offer, port] : {std::pair{0, 0}, {1, 3}, {0, 1}, {2, 4}, {2, 2}}) {
        // Refilled before each purchase, so that a refusal has to do with ports and not with
        // money.
        cash = 5000;
        ASSERT_TRUE(deals.Install(offer));
        EXPECT_EQ(PortOfLast(), port);
    }
    EXPECT_FALSE(deals.Install(0)); // all taken
    EXPECT_FALSE(deals.Install(2));
    EXPECT_FALSE(deals.Install(3)); // not made for ships
    EXPECT_FALSE(deals.Load(0));    // made for ships
    EXPECT_TRUE(deals.Load(3));
    EXPECT_TRUE(deals.Install(4));
    // Cargo comes first, then upgrades, then weapons in the order of their ports. The equal guns
    // at 0 and 1 share the row "Gun*2", and selling that row takes away one of them.
    const std::vector<N5String> rows = {"Mortar\n$70", "Radar\n$250", "Gun*2", "Rocket", "Ram", "Rocket"};
    EXPECT_EQ(deals.ListOwned(), rows);
    EXPECT_TRUE(deals.Sell(2));
    EXPECT_EQ(deals.ListOwned()[2], "Gun");
    EXPECT_EQ(shop.items.Count(), 6u); // what is on offer stays there
}

TEST_F(RoomPages, TakeMetalAndGiveShips) {
    for (const float tons : {12.5f, 0.25f}) {
        dmItem& ore = ship.Cargo.Add();
        ore.typeRecord = world.FindEquipment("Ore");
        ore.Quantity = tons;
    }
    cash = 100;
    // 12.5 and 0.25 make 12.75, which is cut to 12. Selling brings 12, so cash goes from 100 to
    // 112.
    EXPECT_EQ(deals.GetMetal(), 12u);
    deals.SellMetal();
    EXPECT_EQ(cash, 112u);
    EXPECT_EQ(deals.GetMetal(), 0u);

    deals.Install(0);
    // Offer 0 is a Gun and no ship. It cost 101 of the 112, and the 11 left are still there after
    // the change to the Dart.
    EXPECT_FALSE(deals.ChangeShip(0));
    EXPECT_TRUE(deals.ChangeShip(5));
    EXPECT_EQ(ship.Model, "Dart");
    EXPECT_EQ(cash, 11u);
    EXPECT_EQ(deals.ListOwned(), std::vector<N5String>{"Gun\n$101"}); // in the hold
}

// Money and things together are always worth the same.
TEST_F(RoomPages, KeepTheirBooks) {
    std::mt19937 random(11);
    cash = 5000;
    int done = 0;
    for (int i = 0; i < 5000; ++i) {
        // Rows run from -1 to 7 and offers from 0 to 5, so some choices lie outside the list and
        // have to be refused without harm to the books.
        const int row = static_cast<int>(random() % 9) - 1, deal = static_cast<int>(random() % 7);
        done += deal == 0  ? deals.ChangeShip(row)
                : deal < 3 ? deals.Load(row)
                : deal < 5 ? deals.Install(row)
                           : deals.Sell(row);
        // The ship itself is left out of the sum, because changing it costs nothing.
        std::uint32_t worth = cash;
        for (const RecordList<dmItem>* list : {&ship.Cargo, &ship.Upgrades})
            for (const dmItem& item : *list)
                worth += Trade::GetPrice(*item.typeRecord);
        for (const ShipWeapon& weapon : ship.Weapons)
            worth += Trade::GetPrice(*world.FindEquipment(weapon.WeaponName));
        ASSERT_EQ(worth, 5000u) << "after " << i << " deals";
    }
    // If nearly all deals were refused, the sum would stay right without proving much.
    EXPECT_GT(done, 1000);
}
