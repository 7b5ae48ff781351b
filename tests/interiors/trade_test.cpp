/*
 * Drives a shop's trade with a player through buying, selling, reloading and exchanging ships, and
 * compares answers, rows, cash and ship afterwards. Trade works on the cash, stock and ship of the
 * Market fixture, so a deal starts from what the deals before it left. Rows are indices into the
 * list as it stands at that moment. The last test makes random deals and checks that goods and
 * money balance after each.
 */
#include "tests/interiors/market.h"

#include <random>

TEST_F(Market, SellsWhatCanBePaidAndCarried) {
    Stock("Gun", 3);
    Stock("Rocket", 2);
    EXPECT_EQ(trade.ListStock(Trade::Weapons)[0].text, "Gun * 3");
    cash = 101;
    EXPECT_EQ(trade.Buy(Trade::Weapons, 0), Trade::NoMoney); // the last coin stays
    cash = 2000;
    EXPECT_EQ(trade.Buy(Trade::Weapons, 0), Trade::Done);
    EXPECT_EQ(trade.Buy(Trade::Weapons, 0), Trade::Done);
    // Two guns fill the ports that take them, so the third is refused although the port for
    // rockets is still free. The refusal costs nothing: 2000 - 202 - 400 = 1398.
    EXPECT_EQ(trade.Buy(Trade::Weapons, 0), Trade::GunsFirst); // not where rockets belong
    EXPECT_EQ(trade.Buy(Trade::Weapons, 1), Trade::Done);
    EXPECT_EQ(cash, 2000u - 2 * 101 - 400);
    ASSERT_EQ(ship.Weapons.Count(), 3u);
    EXPECT_EQ(ship.Weapons[1].PortNumber, 2);
    EXPECT_EQ(ship.Weapons[2].MissilesLeft, 8);

    const auto rows = trade.ListOwned(Trade::Weapons);
    ASSERT_EQ(rows.size(), 2u);
    // Equal weapons share a row that adds up their shots: two guns with 8 each give 16.
    EXPECT_EQ(rows[0].text, "Gun * 2: 16");
    EXPECT_EQ(trade.Sell(Trade::Weapons, 0), Trade::Done);
    EXPECT_EQ(trade.ListOwned(Trade::Weapons)[0].text, "Gun: 8");
    EXPECT_EQ(cash, 2000u - 2 * 101 - 400 + 50);
    EXPECT_EQ(trade.Sell(Trade::Weapons, 2), Trade::NothingThere);

    AddType<dmResourcesInfo>(world, "Crate", "", 0); // given away, and missed
    Stock("Crate");
    cash = 0;
    EXPECT_EQ(trade.Buy(Trade::ForDeposits, 0), Trade::Done);
}

// Without guns and money he could earn nothing. Guns that need ammunition are no help to him.
TEST_F(Market, LeavesEverybodyOneGun) {
    AddType<dmWeaponInfo>(world, "Laser", "Ship", 300, "Primary");
    static_cast<dmWeaponInfo*>(world.FindEquipment("Laser"))->NumberMissiles = 0;
    Stock("Laser");
    Stock("Gun");
    ASSERT_EQ(trade.Buy(Trade::Weapons, 0), Trade::Done);
    ASSERT_EQ(trade.Buy(Trade::Weapons, 0), Trade::Done);
    // Row 0 is the Laser, which fires without ammunition. The Gun in row 1 does, and may go for
    // 50.
    EXPECT_EQ(trade.Sell(Trade::Weapons, 0), Trade::LastGun);
    EXPECT_EQ(trade.Sell(Trade::Weapons, 1), Trade::Done);
    EXPECT_EQ(ship.Weapons.Count(), 1u);
    EXPECT_EQ(cash, 1000u - 300 - 101 + 50);
}

// A rocket costs 400, its eight shots a quarter of that.
TEST_F(Market, ReloadsAsFarAsTheMoneyGoes) {
    Stock("Rocket");
    ASSERT_EQ(trade.Buy(Trade::Weapons, 0), Trade::Done);
    int& left = ship.Weapons[0].MissilesLeft;
    left = 0;
    EXPECT_EQ(trade.GetReloadPrice(), 100u);
    // A shot costs 100 / 8 = 12.5. Three cost 37.5, rounded up to 38, and leave 2; a fourth would
    // need 50. The five still lacking then cost 62.5, rounded up to 63: 500 - 63 = 437.
    cash = 40;
    trade.Reload();
    EXPECT_EQ(left, 3);
    EXPECT_EQ(cash, 2u);
    cash = 500;
    trade.Reload();
    EXPECT_EQ(left, 8);
    EXPECT_EQ(cash, 437u);
    EXPECT_EQ(trade.GetReloadPrice(), 0u);

    AddType<dmWeaponInfo>(world, "Needles", "Ship", 272, "Primary"); // 0.68 a shot: 75 of them cost 51
    static_cast<dmWeaponInfo*>(world.FindEquipment("Needles"))->NumberMissiles = 100;
    ship.Weapons[0].WeaponName = "Needles";
    left = 0;
    // The money is exactly enough, so a rounding error would show as 74 shots. Unlike Buy, Reload
    // may take the last coin.
    cash = 51;
    trade.Reload();
    EXPECT_EQ(left, 75);
    EXPECT_EQ(cash, 0u);
}

// The new ship has less room for guns: what is left over is sold.
TEST_F(Market, TakesTheOldShipInPayment) {
    Stock("Gun", 2);
    Stock("Dart");
    cash = 3000;
    trade.Buy(Trade::Weapons, 0);
    trade.Buy(Trade::Weapons, 0);
    const auto before = CountThings();
    ShipWeapons takenOff;
    ship.DamageNodes.Add({});
    ship.Burning = true;
    // The new ship costs 1500 and the old one counts for 350. A coin must stay here too: 1150 is
    // refused, 1151 leaves 1.
    cash = 1500 - 350;
    EXPECT_EQ(trade.ChangeShip(0, takenOff), Trade::NoMoney);
    ++cash;
    EXPECT_EQ(trade.ChangeShip(0, takenOff), Trade::Done);
    EXPECT_EQ(ship.Model, "Dart");
    EXPECT_TRUE(ship.DamageNodes.IsEmpty());
    EXPECT_FALSE(ship.Burning);
    EXPECT_EQ(cash, 1u);
    const std::vector<WeaponPort> onePort{MakePort(Weapon::Primary)};
    // One of the two guns taken off gets the only port. The other is sold for 50, which makes 51.
    Trade({world, shop, ship, onePort, cash}).Rearm(takenOff);
    EXPECT_EQ(cash, 51u);
    EXPECT_EQ(ship.Weapons.Count(), 1u);
    EXPECT_EQ(CountThings(), before);
}

// Whatever is dealt in which order: nothing is lost or doubled, and the cash is what the prices say.
TEST_F(Market, KeepsItsBooks) {
    for (const char* name : {"Gun", "Rocket", "Mortar", "Radar", "Drill"})
        Stock(name, 4);
    const auto before = CountThings();
    std::mt19937 random(7);
    constexpr Trade::Category categories[] = {Trade::Weapons, Trade::ForDeposits, Trade::Upgrades};
    int deals = 0;
    for (int i = 0; i < 20000; ++i) {
        const Trade::Category category = categories[random() % 3];
        // Runs from -1 to 6, so rows before the first and past the last are tried too.
        const int row = static_cast<int>(random() % 8) - 1;
        const bool buys = random() % 2;
        // Listed before the deal, because a deal can remove rows and the name of the one dealt in
        // is needed afterwards.
        const auto rows = buys ? trade.ListStock(category) : trade.ListOwned(category);
        const std::uint32_t cashBefore = cash;
        const Trade::Answer answer = buys ? trade.Buy(category, row) : trade.Sell(category, row);
        // Stays 0 when a deal is refused: then neither cash nor goods may change.
        std::int64_t change = 0;
        if (answer == Trade::Done) {
            ASSERT_TRUE(row >= 0 && row < static_cast<int>(rows.size()));
            const dmEquipmentInfo& type = *world.FindEquipment(rows[static_cast<std::size_t>(row)].name);
            change = buys ? -std::int64_t(Trade::GetPrice(type)) : std::int64_t(Trade::GetSalePrice(type));
            ++deals;
        }
        ASSERT_EQ(cash, cashBefore + change);
        ASSERT_EQ(CountThings(), before) << "after " << i << " deals";
        if (cash < 200)
            cash = 5000;
    }
    EXPECT_GT(deals, 3000);
}
