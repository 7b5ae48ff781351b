/*
 * Lets random clicks trade with a full purse and compares the sums before and after. Things are
 * counted over the player and the shops together, so a purchase only moves them, while the
 * player's worth may fall but not rise. After that the game is saved, loaded and saved again to
 * see that the state survives, and at last the ship has to fly. If the ship is lost or the game
 * left on the way, the remaining checks are skipped.
 */
#include "interiors/trade.h"
#include "mission/mission.h"
#include "objects/scenario.h"
#include "people/characters.h"
#include "tests/anything/toddler.h"
#include "tests/games/saved_state.h"
#include "world/interior.h"
#include "world/ship.h"
#include "world/world.h"

#include <map>

namespace {

std::uint32_t GetCash() { return Pilot::Game().scenario->GetMission()->characters->GetPlayer().persona.cash; }

// Everything that the player and all shops have.
std::map<std::string, int> CountThings() {
    std::map<std::string, int> things;
    const auto add = [&](const RecordList<dmItem>& items) {
        for (const dmItem& item : items)
            ++things[std::string(item.Name)];
    };
    // The cast to a reference throws if one of these objects has no interior.
    for (const char* station : {"Harbour", "Free Port"})
        for (const dmInteriorRoom& room :
             dynamic_cast<dmInterior&>(*Pilot::Game().world->FindObject(station)).rooms)
            add(room.items);
    const dmShip& ship = *Pilot::Ship().GetShipRecord();
    add(ship.Cargo);
    add(ship.Upgrades);
    for (const ShipWeapon& weapon : ship.Weapons)
        ++things[std::string(weapon.WeaponName)];
    // The ship counts as a thing too, so an exchange of ships keeps the sums only if the old model
    // turns up in a shop under the same name.
    ++things[std::string(ship.Model)];
    return things;
}

double GetWorth() { // of the player
    double worth = GetCash();
    const dmShip& ship = *Pilot::Ship().GetShipRecord();
    const auto add = [&](const N5String& name) {
        // What the world doesn't know as equipment adds nothing.
        if (const dmEquipmentInfo* const type = Pilot::Game().world->FindEquipment(name))
            worth += Trade::GetPrice(*type);
    };
    for (const RecordList<dmItem>* list : {&ship.Cargo, &ship.Upgrades})
        for (const dmItem& item : *list)
            add(item.Name);
    for (const ShipWeapon& weapon : ship.Weapons)
        add(weapon.WeaponName);
    add(ship.Model);
    return worth;
}

void ExpectSavesToKeepIt(Player& player, Pilot& pilot) {
    GameApp& game = pilot.Game();
    if (game.multiplayer.session) // which nobody can save
        return;
    const auto mayNotSave = [&] {
        return game.menu || game.IsPaused() || !game.CanSave() || game.interiorMenu->IsShown() ||
               game.playerShip->GetDocking().IsOnItsWay() || game.requests.finishInteriorTransition;
    };
    // IsOver() has to be asked first: it is true without a player ship, which mayNotSave would
    // dereference.
    for (int step = 0; !IsOver() && mayNotSave(); ++step, player.Wait())
        StepTowardsFlight(player, step);
    if (IsOver())
        return;
    const auto save = [&](const char* name) {
        game.SaveGame({.name = name, .format = SaveAsText});
        return StateIn(pilot.SaveNamed(name));
    };
    const ScriptCode before = save("Before");
    pilot.Load(pilot.SaveNamed("Before"));
    pilot.WaitForGame();
    game.vm->Update(); // scripts hear that the ship is a new one
    EXPECT_EQ(FindDifference(before, save("After")), "");
}

void SpendAll(Player& player, const Scene& scene, unsigned seed) {
    Pilot pilot(player);
    pilot.StartNewGame();
    // Whoever shoots him is paid.
    Run("var him = scenario.findObject('Intruder'); him.ai.clear(); him.godsMode = true;");
    scene.begin(player);
    // Comes after the scene, since the shop sets the cash to 90000 itself, and before the sums are
    // taken, so that this money is part of the worth to compare with.
    Run("scenario.Player.cash = 200000;");
    const std::map<std::string, int> things = CountThings();
    const double worth = GetWorth();
    Toddler hands(player, seed);
    // Makes 8 * 12 = 96 clicks. The menu is shown again before each dozen, as a click may have
    // closed it.
    for (int visit = 0; visit < 8; ++visit) {
        if (Pilot::Game().GetCurrentInterior() && !Pilot::Game().IsCutScene())
            Pilot::Game().interiorMenu->Show();
        hands.ClickAround(12);
    }
    if (IsOver())
        return;
    EXPECT_EQ(CountThings(), things);
    EXPECT_LE(GetWorth(), worth);
    ExpectSavesToKeepIt(player, pilot);
    ExpectControls(player);
}

} // namespace

// Somebody with a lot of money clicks on whatever he sees in the harbour. Nothing is lost, nobody gets rich
// by it, and he can always leave.
TEST(Purse, IsSafeInRandomHands) {
    const Boxes boxes;
    // The 4 is the usual first round, and 4 % 24 picks the shop. The round is also the seed of the
    // clicks, so the same TARN_SEED repeats both.
    PlayRounds(
        [](int round, const Scene& scene) {
            PlayToTheEnd([&](Player& player) { SpendAll(player, scene, unsigned(round)); });
        },
        4);
    EXPECT_EQ(boxes.said, "");
}
