/*
 * Plays the real game through PlayTarn, whose callback acts as the player, and checks what happens
 * to steering, guns and talk when he is in a port instead of in his ship. The callbacks inject
 * input, wait for the game to reach a state, and read it through TheGame(). EnterTower brings him
 * into the tower's room, after which Space takes him to the guns and back. Input that was injected
 * as held has to be released by the same test.
 */
#include "game/input/action_bindings.h"
#include "interiors/tower_room.h"
#include "mission/mission.h"
#include "objects/physics/body_frame.h"
#include "objects/scenario.h"
#include "people/characters.h"
#include "people/dialog.h"
#include "stations/port.h"
#include "tests/interiors/harbour.h"
#include "weaponry/weapons.h"
#include "world/selection.h"

namespace {

// Searches anew on each call and gives null until a port is loaded, so callers wait for it before
// they use the result.
Port* FindPort() {
    for (LiveObject* object : AllCollection<LiveObject>::Array)
        if (auto* port = dynamic_cast<Port*>(object); port && port->IsLoaded())
            return port;
    return nullptr;
}

// The player lands on the first port that there is, and goes up to its guns.
Port& EnterTower(Player& player) {
    GameApp& game = TheGame();
    player.WaitUntil([] { return FindPort() != nullptr; }, 60);
    Port& port = *FindPort();
    // The ship is put in contact with the port by hand, which spares the test the landing. The
    // room is asked for after the port has become the inner object, and the wait makes sure that
    // it is really there before a test goes on.
    game.playerShip->SetCollidable(&port);
    game.innerObject = &port;
    port.EnterRoomByName("Tower", true, true);
    WaitForRoom(player, "Free Port_Tower");
    return port;
}

} // namespace

// Whoever touches down while he turns and fires lets go on the deck: his ship would go on with both.
TEST(Decks, HearWhatIsLetGo) {
    const TestController controller;
    EXPECT_EQ(
        PlayTarn([](Player& player) {
            StartGame(player);
            GameApp& game = TheGame();
            ShipTarn& ship = *game.playerShip;
            player.WaitUntil([] { return FindPort() != nullptr; }, 60);
            game.profile.primaryInput = 1;
            // Holds or releases the stick and both fire inputs together. 65535 is one end of the
            // axis and 32768 its rest, so releasing must bring steering back to zero.
            const auto hold = [](bool on) {
                InjectInput(InputKind::Controller, 0, on ? 65535 : 32768);
                InjectInput(InputKind::Controller, 48, on ? InputPressed : 0);
                InjectInput(InputKind::Mouse, 12, on ? InputPressed : 0);
            };
            hold(true);
            // Both inputs have to have reached the ship before it lands, or there would be nothing
            // to let go.
            player.WaitUntil([&] { return ship.GetSteeringInput().x > 0.5f && ship.triggers.IsHeld(); });
            // The port is selected so that the check below can show that landing clears the
            // selection.
            SelectWorldObject(FindPort()->GetDescription());
            FindPort()->ParkShip(ship);
            player.WaitUntil([&] { return game.GetCurrentInterior() != nullptr; });
            player.Wait(5);
            EXPECT_EQ(GetSelectedWorldObject(), nullptr) << "the autopilot would bring him back";
            // This is the moment under test: the inputs are released while the interior has the
            // player's attention. If the ship missed it, the trigger would still be held, and
            // after taking off the steering would stay above 0.5 instead of near zero.
            hold(false);
            player.Wait(5);
            EXPECT_FALSE(ship.triggers.IsHeld());
            InjectInput(InputKind::Keyboard, game.actionBindings->FindKeyForAction(Action::Up), InputPressed);
            player.WaitUntil([&] { return !ship.HasCollidable(); });
            player.Wait(5);
            EXPECT_NEAR(ship.GetSteeringInput().x, 0, 0.01);
        }),
        0);
}

// A gunner turns his tower with the mouse, fires all its barrels, and gives it back.
TEST(GunTower, IsMannedFromItsCabin) {
    const TestController controller;
    EXPECT_EQ(
        PlayTarn([](Player& player) {
            StartGame(player);
            GameApp& game = TheGame();
            Port& port = EnterTower(player);
            const auto& tower = *port.GetTowers().front();
            const GunPost* const cabin = FindGunPost(game.innerObject);
            ASSERT_TRUE(cabin && tower.IsManned());
            player.Photograph("gun_tower.png");
            // Counts pixels whose lowest colour byte is above 150. The arguments are the upper
            // left corner as parts of the screen: 0 and 0.75 cover the width from 0 to 0.2 and the
            // height from 0.75 to 0.95. Neither may exceed 0.8, or it would read beyond the
            // picture.
            const auto countLit = [&](double left, double top) { // in a fifth of the screen each way
                player.Wait(2);
                const Picture picture = ReadPicture(DevGetDevice());
                int lit = 0;
                for (UINT y = 0; y < picture.height / 5; ++y)
                    for (UINT x = 0; x < picture.width / 5; ++x)
                        lit += (picture.At(UINT(left * picture.width) + x, UINT(top * picture.height) + y) &
                                255) > 150;
                return lit;
            };
            // These keys would move the ship or leave with it. Finding the gun post afterwards
            // shows that they had no effect.
            for (const int action : {Action::YawLeft, Action::Engine_Fwd, Action::AutopilotFlyToObject})
                player.Press(game.actionBindings->FindKeyForAction(action));
            EXPECT_TRUE(FindGunPost(game.innerObject)) << "his ship doesn't fly off with him";
            game.playerShip->GetWeapons()[1].SetActivated(false);
            game.Act(Action::NextWeapon);
            EXPECT_TRUE(game.playerShip->GetWeapons()[0].IsActivated()) << "unseen it would change guns";
            game.vm->RunString("scenario.playerShip.upgrades.add('Stealth');"); // which hides it at once
            // The upgrade has already hidden the ship, so an action that got through could undo
            // it. Nothing may change.
            game.Act(Action::Stealth);
            EXPECT_TRUE(game.playerShip->IsStealthed()) << "it stands outside";
            // Measured with the radar on and the key help off. Both are then switched over, so the
            // first area must lose more than 200 lit pixels and the second gain as many.
            const int withRadar = countLit(0, 0.75), withoutKeys = countLit(0.1, 0.08);
            game.playerShip->showsRadar = 0;
            game.showsHudHelp = true;
            EXPECT_GT(withRadar, countLit(0, 0.75) + 200);
            EXPECT_GT(countLit(0.1, 0.08), withoutKeys + 200);
            player.Photograph("gun_tower_keys.png");
            game.showsHudHelp = false;

            // The mouse is left over a button before Space takes him to the guns. That button must
            // lose its highlight, so the window under the mouse has to be the system itself.
            player.PointAt(*FindButton(game.interiorMenu->GetSystem(), "Take off"));
            player.Press(Player::Space);
            ASSERT_FALSE(port.GetCurrentRoom()->IsFree());
            EXPECT_EQ(N5wGetActiveSystem()->GetHoverWindow(), N5wGetActiveSystem()) << "a button stays lit";
            const ShipTarn& ship = *game.playerShip;
            // Follows a fixed point in the world on the screen. ahead is captured once, from the
            // aim at this moment, so turning the tower moves the point away from the middle at
            // 0.5. The ship's position is subtracted in double and narrowed afterwards, which
            // keeps precision far from the origin.
            const auto findOnScreen = [&, ahead = -tower.GetAim().x * 1000] {
                const TVector<double> point =
                    cabin->GetPlace() + Widen(ToWorld(port.GetOrientation(), ahead));
                return ship.GetScreenView().Project(
                    ToBody(ship.GetOrientation(), (point - ship.GetPosition()).ToFloat()));
            };
            EXPECT_NEAR(findOnScreen().x, 0.5, 0.02);
            InjectInput(InputKind::Mouse, 0, 400);
            player.WaitUntil([&] { return std::abs(findOnScreen().x - 0.5f) > 0.05f; });
            // Takes the mouse movement back once the turn shows. The point lies left of the middle
            // now, and after the pause that follows it must not have moved.
            InjectInput(InputKind::Mouse, 0, -400);
            EXPECT_LT(findOnScreen().x, 0.5f); // he looks to the right of it
            game.profile.primaryInput = 1;     // and back by his joystick
            const float before = findOnScreen().x;
            player.Wait(5);
            EXPECT_NEAR(findOnScreen().x, before, 0.01) << "it turns by itself";
            // The other end of the axis turns the tower back until the point has crossed the
            // middle to beyond 0.55. Then the stick is put at rest before firing.
            InjectInput(InputKind::Controller, 0, 0);
            player.WaitUntil([&] { return findOnScreen().x > 0.55f; });
            InjectInput(InputKind::Controller, 0, 32768);
            const Weapon& gun = *tower.weapons.front();
            const std::uint32_t silent = gun.shotCount;
            constexpr int trigger = 48;
            InjectInput(InputKind::Controller, trigger, InputPressed);
            // The count of shots is compared with the one before, so firing by the stick's trigger
            // is proved apart from the mouse below.
            player.WaitUntil([&] { return gun.shotCount > silent; });
            InjectInput(InputKind::Controller, trigger, 0);
            game.profile.primaryInput = 0;

            int shots = 0;
            InjectInput(InputKind::Mouse, 12, InputPressed);
            // The condition is also the work: a picture is taken at each check, under one name,
            // until the 31st ends the wait.
            player.WaitUntil([&] {
                player.Photograph("gun_tower_fires.png");
                return ++shots > 30;
            });
            InjectInput(InputKind::Mouse, 12, 0);
            // Space gives the mouse back to the room, without which the button couldn't be
            // clicked.
            player.Press(Player::Space);
            EXPECT_TRUE(port.GetCurrentRoom()->IsFree());
            player.Click(*FindButton(game.interiorMenu->GetSystem(), "Take off"));
            player.WaitUntil([&] { return !game.GetCurrentInterior(); });
            EXPECT_FALSE(tower.IsManned());
        }),
        0);
}

// Somebody talks to the gunner in the middle of a fight; then the port is lost.
TEST(GunTower, HoldsNobody) {
    EXPECT_EQ(
        PlayTarn([](Player& player) {
            StartGame(player);
            GameApp& game = TheGame();
            Port& port = EnterTower(player);
            player.Press(Player::Space);
            ASSERT_FALSE(port.GetCurrentRoom()->IsFree());
            // The line names a sound that doesn't exist, and the talk must still reach its
            // answers. The Loader stands in the room where the player mans the guns.
            game.vm->RunString(
                "with (scenario.addCharacter('Loader')) { model = 'Models/People/Tovi.n5t';"
                "location = 'Free Port_Tower'; dialog = { '__default' => { 'text' => 'More shells?',"
                "'sound' => 'nobody/recorded/this.wav', 'answers' => { { 'name' => 'yes' }, { 'name' => "
                "'no' } } }, 'yes' => { 'text' => 'Yes.' }, 'no' => { 'text' => 'No.' } }; }"
                "scenario.initiateDialog(scenario.Loader);");
            const CharactersEnum& people = *game.scenario->GetMission()->characters;
            // The dialog is looked up again at each check, because there is none before the talk
            // starts and none after it ends.
            player.WaitUntil([&] { return people.FindDialog() && people.FindDialog()->MayBeAnswered(); });
            player.Photograph("gun_tower_talk.png");
            // The second answer is 'no', which has nothing behind it, so the talk ends by itself.
            player.Press(2);
            player.WaitUntil([&] { return !people.FindDialog(); });
            EXPECT_FALSE(game.IsCutScene());

            player.Press(Player::Space);
            InjectInput(InputKind::Mouse, 12, InputPressed);
            player.Wait(5);
            // The port goes while the fire button is down, which tests losing the tower in
            // mid-fire. The button is released after the interior is gone, and the ship must be
            // steered by the mouse again.
            port.Explode();
            player.WaitUntil([&] { return !game.GetCurrentInterior(); });
            InjectInput(InputKind::Mouse, 12, 0);
            player.Wait(5);
            player.Photograph("gun_tower_lost.png");
            EXPECT_TRUE(game.playerShip->IsSteeredByMouse());
        }),
        0);
}

// The ship stands on the port's deck, far above any ground.
TEST(GunTower, IsFoundAgainInSavedGames) {
    EXPECT_EQ(PlayTarn([](Player& player) {
                  StartGame(player);
                  GameApp& game = TheGame();
                  EnterTower(player);
                  // The name given here is the file's name, to which the folder and the ending are
                  // added when the game is started from it below.
                  game.SaveGame({.name = "Gunner"});
                  game.RequestReturnToMainMenu();
                  StartGame(player, game.profile.GetFolder() + "Gunner.n5c");
                  WaitForRoom(player, "Free Port_Tower");
                  // The extra wait lets the loaded game run on, so the gun post has to be there
                  // not just on arrival but also after the ship and port have been updated for a
                  // while.
                  player.Wait(20);
                  EXPECT_TRUE(FindGunPost(game.innerObject));
              }),
              0);
}
