/*
 * Tests sessions between real programs: this process hosts or joins by the menu, and other
 * processes run the OtherSide tests as guest or monitor. Both sides act on what they hear in chat:
 * the host orders the guest to fire, rest, leave or jump, and the guest reports damage and events
 * that the host then looks for. Heard lines stay in the history, so a repeated event is recognised
 * by its count. A host ends each scene by going to his menu, which ends the other side's loop, and
 * then checks its exit code.
 */
#include "game/net/session.h"
#include "objects/location.h"
#include "ships/ship_docking.h"
#include "ships/ship_explosion.h"
#include "tests/sessions/member.h"
#include "world/location.h"

#include <random>

// Real programs in one session.

namespace {

// The host sets his world's clock to this before the guest starts. A guest whose own clock is
// beyond it has therefore taken over the host's time.
constexpr double HostTime = 5000; // seconds

// Armour in a damage node is the damage done to it, so 0 means whole and one node above 0 is
// enough.
bool IsDamaged(const Ship& ship) {
    return std::ranges::any_of(ship.GetShipRecord()->DamageNodes,
                               [](const DamageNode& node) { return node.Armour > 0; });
}

} // namespace

// Does what the host says, until he is killed or the host has gone.
TEST(OtherSide, DISABLED_Guest) {
    std::filesystem::create_directories("guest");
    std::filesystem::current_path("guest");
    LayOutMember(OtherProcess::GivenApplication());
    PlayTarn(
        [](Player& player) {
            Member guest(player, "guest", "Join");
            guest.MakeRocketsLast();
            std::string told;
            bool isLate = false, isAlone = false, isBack = false;
            while (!guest.Game().menu) {
                if (NetShip* const host = guest.FindOther()) {
                    // His own damage comes first and the host's after "you", for example "100 40
                    // hull 10, you 100 100 hull 0". The host builds the same text from his side to
                    // see whether both agree.
                    const std::string seen =
                        guest.DescribeDamage(guest.Ship()) + ", you " + guest.DescribeDamage(*host);
                    if (guest.Game().world->GameTime > HostTime && !std::exchange(isLate, true)) {
                        // Sent before the line that follows, so the false time has reached the
                        // host by the time he hears it and checks his clock.
                        guest.Game().multiplayer.session->SendUserData(
                            WorldTime{5e8}.Write()); // which isn't for him to say
                        guest.Tell("as late as the host");
                    }
                    if (isBack && guest.Game().FindTask<ShipExplosion>())
                        guest.Tell("he loses his wing again");
                    // Told only when something has changed, not at each frame.
                    if (std::exchange(told, seen) != seen)
                        guest.Tell(seen);
                    // Shoots just one of the two, as the host waits for a count of 1. The other is
                    // kept for the wreck below.
                    if (guest.CountRockets(*host) == 2)
                        guest.ShootRocketOf(*host);
                }
                // The remaining rocket is shot down only when its owner is back beside his wreck.
                if (NetShip* const wreck = guest.FindWreckWithRocket(); wreck && guest.FindOther())
                    guest.ShootRocketOf(*wreck);
                if (guest.Hears("host: jump") && !guest.FindOther() && !std::exchange(isAlone, true))
                    guest.Tell("he has gone");
                if (guest.Hears("host: leave")) {
                    guest.GoToMenu();
                    guest.Enter("Join");
                    isBack = true;
                } else if (guest.Hears("host: fire") && !guest.Hears("host: rest")) {
                    guest.Attack();
                } else {
                    guest.Ship().triggers.LetGo();
                    player.Wait();
                }
            }
            EXPECT_TRUE(guest.Game().menu->IsMultiplayerMenuShown());
            EXPECT_TRUE(guest.Reads("The connection has ended."));
        },
        {.again = true});
}

TEST(Session, IsFoundOrTheMenuSaysWhyNot) {
    LayOutMember(NewApplication());
    const auto play = [](Player& player) {
        Member guest(player, "guest");
        // Enter would wait for a game that doesn't come, so the button is only pressed here.
        guest.Ask("Join");
        player.WaitUntil([] { return !Pilot::Game().requests.startWorld && Pilot::Game().menu; }, 200);
        EXPECT_TRUE(guest.Reads("Nobody is hosting a game to join."));
        player.Wait(2);
        player.Photograph("nobody.png");
        guest.Enter("Host"); // the way is still open
    };
    EXPECT_EQ(PlayTarn(play, {.again = true}), 0);
}

TEST(Session, IsLeftByNoKeyWithoutAQuestion) {
    LayOutMember(NewApplication());
    const auto play = [](Player& player) {
        Member host(player, "host");
        const auto press = [&](int action) {
            player.Press(host.Game().actionBindings->FindKeyForAction(action));
        };
        // A game of his own is saved first, so that QuickLoad would have something to load once he
        // hosts.
        host.StartNewGame();
        player.WaitUntil([] { return Pilot::Ship().IsInScene() && Pilot::Game().clock.gameTime > 1; }, 100);
        press(Action::QuickSave);
        EXPECT_TRUE(FileExists(host.SaveNamed("QuickSave")));
        host.Game().RequestReturnToMainMenu();
        player.WaitUntil([] { return Pilot::Game().menu != nullptr; });
        host.Enter("Host");
        const auto stays = [&](const char* after) {
            player.Wait(5);
            EXPECT_TRUE(host.Game().multiplayer.session) << "the others' game ends with his: " << after;
        };
        press(Action::QuickLoad);
        stays("in flight");
        EXPECT_TRUE(
            host.Game().scenario->pager.GetHistory().back().starts_with("Nothing is saved or loaded"));
        // Escape has to be pressed before the next life, so that the menu opens over a lost ship.
        host.Ship().Explode(); // the next life comes soon
        player.Press(Player::Escape);
        EXPECT_TRUE(host.Ship().IsLost());
        press(Action::QuickLoad);
        stays("in the menu");
        player.Press(Player::Escape);
        // The message is only posted here; the window deals with it while stays lets time pass.
        PostMessage(*host.Game().window, WM_CLOSE, 1);
        stays("closing the window");
        EXPECT_TRUE(host.Reads("The others' game ends with yours.\nClick again or press End to go."));
    };
    EXPECT_EQ(PlayTarn(play, {.again = true}), 0);
}

TEST(Session, IsForFightingAndTalking) {
    const GUID id = NewApplication();
    LayOutMember(id);
    const auto play = [&](Player& player) {
        Member host(player, "host", "Host");
        ASSERT_TRUE(host.Game().multiplayer.session && host.Game().multiplayer.session->GetServer());
        const auto& lines = host.Game().console->GetMessages();
        for (const std::string& line : {std::string("Server: Network"), "Client: " + GetSessionName(id)})
            EXPECT_TRUE(std::ranges::count(lines, line, &Console::Message::text)) << line;
        host.Game().world->GameTime = HostTime;
        OtherProcess guest("OtherSide.DISABLED_Guest", id);
        const auto comes = [&] { return host.FindOther() != nullptr; };
        const auto isGone = [&] { return host.FindOther() == nullptr; };
        player.WaitUntil(comes, 200);
        ASSERT_TRUE(comes());
        EXPECT_TRUE(host.Hears("guest is here."));
        player.WaitUntil([&] { return host.Hears("as late as the host"); }, 200);
        EXPECT_TRUE(host.Hears("as late as the host"));
        // The limit lies between the host's 5000 and the guest's 5e8, so it tells whether the
        // false time was taken.
        EXPECT_LT(host.Game().world->GameTime, 1e6);

        // The world's time goes on for all while he looks at his menu.
        player.Press(Player::Escape);
        // World time has to advance by 5, but at no more than the pace of the real clock, with 2
        // seconds to spare.
        const double opened = ClockSeconds(), then = host.Game().world->GameTime;
        player.WaitUntil([&] { return host.Game().world->GameTime > then + 5; });
        EXPECT_TRUE(host.Game().menu);
        EXPECT_GT(host.Game().world->GameTime, then + 5);
        EXPECT_LT(host.Game().world->GameTime - then, ClockSeconds() - opened + 2);
        player.Press(Player::Escape);

        host.Ship().SetShieldOn(false);
        host.Say("fire");
        // On a busy machine he may have been shot down before the console has closed.
        player.WaitUntil([&] { return host.Game().playerShip && IsDamaged(host.Ship()); }, 200);
        player.Photograph("guest.png");
        host.Tell("host: rest");

        // Both see the same damage, and a rocket that one shoots down is gone for the other.
        player.WaitUntil(
            [&] {
                host.Attack();
                return host.FindOther() && IsDamaged(*host.FindOther());
            },
            200);
        // Unless he stops firing, the damage goes on changing and the two descriptions may not
        // meet.
        host.Ship().triggers.LetGo();
        // True once the guest has told exactly what the host sees now: the guest's damage, then
        // the host's after "you". Older reports don't match as soon as either has been hit again.
        const auto agree = [&] {
            NetShip* const other = host.FindOther();
            return other &&
                   host.Hears(host.DescribeDamage(*other) + ", you " + host.DescribeDamage(host.Ship()));
        };
        player.WaitUntil(agree, 200);
        host.TakeRockets();
        // The launcher can be fetched only now, since TakeRockets adds the weapon at index 2.
        Weapon& launcher = host.Ship().GetWeapons()[2];
        player.WaitUntil([&] {
            // The target is a million away along y, which keeps the rockets from hitting anything
            // soon. Both are fired, since the guest waits for a count of 2.
            launcher.Fire(ShotTarget(host.Ship().GetPosition() + TVector<double>{0, 1e6, 0}));
            return launcher.GetAmmo() == 0;
        });
        launcher.StopFiring();
        player.WaitUntil([&] { return launcher.GetLiveRocketCount() == 1; }, 200);
        // The other one outlives its ship for both, and can be shot down after its owner's return.
        host.Ship().Explode();
        player.WaitUntil([&] { return !host.Ship().destroyed; }, 200);
        // The first count shows that his new life didn't take the rocket away, the next wait that
        // the guest's shot did.
        EXPECT_EQ(launcher.GetLiveRocketCount(), 1);
        player.WaitUntil([&] { return launcher.GetLiveRocketCount() == 0; }, 200);
        player.WaitUntil(comes, 200);

        host.Ship().damageCoef = 100;
        player.WaitUntil(
            [&] {
                host.Attack();
                return host.FindOther() == nullptr;
            },
            200);
        host.Ship().triggers.LetGo();
        player.WaitUntil([&] { return host.Hears("guest is back."); }, 200);
        player.WaitUntil(comes, 200);

        ASSERT_TRUE(comes());
        // As for somebody who has been elsewhere.
        host.Game().scenario->RemoveObject(*host.FindOther()->GetDescription(), false);
        player.WaitUntil(isGone, 200);
        player.WaitUntil(comes, 200);
        // The ship came again without a death or a new session, so the line from his last return
        // must remain the only one.
        EXPECT_EQ(host.CountLines("guest is back."), 1);

        ASSERT_TRUE(comes());
        // The id tells the returning guest from the ship he left behind. A negative one isn't
        // accepted either.
        const std::int32_t left = host.FindOther()->GetId();
        constexpr int wing = 2;
        host.Ship().SetNodeArmourDamage(wing, 70);
        host.Tell("host: leave");
        const auto isNew = [&](std::int32_t ship) { return ship != left && ship >= 0; }; // nor on its way out
        player.WaitUntil([&] { return comes() && isNew(host.FindOther()->GetId()); }, 200);
        // The hull had 70 on the wing before he left. With 80 now, the text that agree looks for
        // can't be one from before his return.
        host.Ship().SetNodeArmourDamage(wing, 80); // which only he can tell who is back
        player.WaitUntil(agree, 200);
        EXPECT_FALSE(host.Hears("he loses his wing again")) << "it was lost before he came";

        // What nobody should send ends nothing.
        std::mt19937 random(1);
        for (BYTE i = 0; i < 200; ++i) {
            // The fixed seed gives the same bytes at each run, in sizes from 4 to 903. The first
            // four bytes read as a little-endian number from 0 to 6, so the messages differ in
            // their leading number and only the rest is random.
            std::vector<BYTE> garbage(4 + random() % 900);
            for (BYTE& byte : garbage)
                byte = BYTE(random());
            garbage[0] = i % 7;
            garbage[1] = garbage[2] = garbage[3] = 0;
            host.Game().multiplayer.session->SendUserData(garbage);
        }
        player.Wait(30);
        EXPECT_TRUE(comes());

        guest.Kill();
        player.WaitUntil(isGone, 200);
        EXPECT_TRUE(host.Game().inGame && !host.Game().menu);

        OtherProcess last("OtherSide.DISABLED_Guest", id);
        // The first guest's line is still in the history, hence 2.
        player.WaitUntil([&] { return host.CountLines("as late as the host") == 2; }, 200);

        // Nobody sees him hang in the gate while he is on his way. He has his next life where he came out,
        // not in the middle of another planet.
        host.Tell("host: jump");
        host.Game().multiplayer.playerNumber = 80; // as if he had joined so often
        host.Game().requests.gate = "Ember Gate";
        player.WaitUntil([&] { return host.Game().requests.gate.empty(); }, 200);
        // Polls the network without a frame of the game, for up to 200 * 100 ms = 20 seconds.
        // Waiting through player would draw frames, and the guest has to notice the absence before
        // the next one.
        for (int tries = 0; tries < 200 && !host.Hears("he has gone"); ++tries) { // before his next frame
            SleepMilliseconds(100);
            host.Game().multiplayer.manager->Poll();
        }
        EXPECT_TRUE(host.Hears("he has gone"));
        const TVector<double> exit = host.Ship().GetPosition();
        EXPECT_LT((host.Game().world->FindObject("Alba Gate")->CentrePosition() - exit).Length(), 3000);
        host.Ship().Explode();
        player.WaitUntil([&] { return !host.Ship().destroyed; }, 200);
        // The distance is taken from where he came out, so a new life at some default place would
        // fail.
        EXPECT_LT((host.Ship().GetPosition() - exit).Length(), 1000);

        host.GoToMenu();
        EXPECT_EQ(last.Wait(), 0);
    };
    EXPECT_EQ(PlayTarn(play, {.again = true}), 0);
}

// Looks out of the host's ship, a quarter turn beside him, wherever he goes.
TEST(OtherSide, DISABLED_Monitor) {
    std::filesystem::create_directories("monitor");
    std::filesystem::current_path("monitor");
    LayOutMember(OtherProcess::GivenApplication(), {{"MultimonitorRotationY", "90"}});
    const auto play = [](Player& player) {
        Member monitor(player, "monitor", "Join");
        GameApp& game = monitor.Game();
        for (const std::string place : {"Terna", "Shards"}) {
            // The star system is checked before its name, as there may be none while he changes
            // worlds.
            const auto seesHost = [&] {
                return game.starSystem && game.starSystem->GetDescription()->Name == place.c_str() &&
                       game.multiplayer.followedObject;
            };
            player.WaitUntil(seesHost, 200);
            ASSERT_TRUE(seesHost());
            player.Wait(30);
            player.Photograph(place + ".png");
            ASSERT_TRUE(seesHost()); // still: nothing here has rammed him
            N5mMatrix eye;
            // The inverse of the eye transform holds the camera's axes in the world, with z as its
            // view. At a quarter turn from the ship's nose the dot product is cos 90 = 0; 0.1
            // allows about 6 degrees.
            N5mMatrix::Inverse(eye, game.camera.eyeTransform);
            N5mVector ahead;
            game.multiplayer.followedObject->GetOrientation().RotateVector(ahead, {0, 0, 1});
            EXPECT_NEAR(eye.z.DotWith(ahead), 0, 0.1f) << place;
            const TVector<double> ship = game.multiplayer.followedObject->GetPosition(),
                                  side = Widen(100 * ahead);
            // The ray starts 100 ahead of the ship's nose and ends at the ship, which is itself
            // left out. A hit would mean that something stands in between, such as a ship of the
            // monitor's own.
            RayHit hit;
            EXPECT_FALSE(Collidable::RayCastAll(ship + side, ship, hit,
                                                dynamic_cast<Collidable*>(game.multiplayer.followedObject),
                                                CollidesAsShip))
                << "a shot that is meant for him";
            // Sent once for each world after its checks, so the host knows by the count when to go
            // on.
            monitor.Tell("monitor: seen");
        }
        player.WaitUntil([&] { return game.menu != nullptr; }, 200);
    };
    PlayTarn(play, {.again = true});
}

TEST(Session, ShowsTheHostsShipOnFurtherMonitors) {
    const GUID id = NewApplication();
    LayOutMember(id, {{"MultiplayerType", "1"}});
    const auto play = [&](Player& player) {
        Member host(player, "host", "Host");
        N5mQuaternion turn;
        host.Ship().SetOrientation(turn.SetAxisAngle({0, 1, 0}, 1));
        host.Game().SetInnerObjectByName("Harbour"); // in its dock
        player.WaitUntil([&] { return host.Ship().GetDocking().IsDocked(); });
        EXPECT_TRUE(host.Ship().GetDocking().IsDocked());
        const int pause = host.Game().actionBindings->FindKeyForAction(Action::Pause);
        player.Press(pause); // while he goes over to it
        EXPECT_TRUE(host.Game().IsPaused());
        OtherProcess monitor("OtherSide.DISABLED_Monitor", id);
        // It waits for a host whose game stands still, as while he loads.
        const N5nServer& server = *host.Game().multiplayer.session->GetServer();
        // Sleeping instead of waiting through player keeps the host from running a frame while the
        // monitor joins, for up to 1000 * 100 ms = 100 seconds.
        for (int tries = 0; tries < 1000 && server.IsInvalidPlayer(2); ++tries)
            SleepMilliseconds(100);
        SleepMilliseconds(12000);
        player.WaitUntil([&] { return host.Hears("monitor: seen"); }, 200);
        player.Photograph("host.png");
        player.Press(pause);
        host.Game().requests.gate = "Terna Gate";
        player.WaitUntil([&] { return host.Game().requests.gate.empty() && host.Game().playerShip; }, 200);
        const TVector<double> exit = host.Ship().GetPosition();
        // The monitor's first line is still there, so the second world has been seen when the
        // count is 2.
        player.WaitUntil(
            [&] {
                host.Ship().SetPosition(exit); // he flies on, and there are rocks ahead
                return host.CountLines("monitor: seen") == 2;
            },
            200);
        player.Photograph("host in the shards.png");
        // The monitor waits for the end of its game, so the host has to leave before he waits for
        // its exit code.
        host.GoToMenu();
        EXPECT_EQ(monitor.Wait(), 0);
    };
    EXPECT_EQ(PlayTarn(play, {.again = true}), 0);
}
