/*
 * Sends ships through gates, script jumps and autopilot flights, and checks what has to survive
 * the change of place: companions, view, steering, speed, reflections and the place itself. Each
 * test hands PlayTarn a lambda that starts a new game with Pilot, brings about a jump and waits
 * for its outcome. Flights by engine go through FlyThrough, which returns once the gate's name no
 * longer finds the same object, and then ArriveAt, which lets a game second pass in the new place.
 * Objects are looked up by name again after a jump, since a pointer from before may no longer be
 * the right one.
 */
#include "ai/ai_ship.h"
#include "effects/environment_cube_map.h"
#include "engine/render/device.h"
#include "engine/script/vm.h"
#include "game/hud.h"
#include "game/menu_commands.h"
#include "objects/inner_object.h"
#include "objects/physics_settings.h"
#include "people/phone.h"
#include "ships/ship_docking.h"
#include "stations/station_kinds.h"
#include "tests/games/gate_flight.h"
#include "world/selection.h"
#include "world/world.h"

// It goes in a flash, which takes its time.
TEST(Cruisers, JumpWhereMissionsSendThem) {
    EXPECT_EQ(PlayTarn([](Player& player) {
                  Pilot pilot(player);
                  pilot.StartNewGame();
                  player.WaitUntil([] { return Find("Resolute") && Find("Resolute")->GetModelNode(); });
                  // Copied before the script runs, because both later checks measure from here:
                  // less than 3000 away means still waiting, and 8500 to 9500 higher means
                  // arrived.
                  const TVector<double> before = Find("Resolute")->GetPosition();
                  GameApp& game = Pilot::Game();
                  game.clock.fixedStepMode = true;
                  game.clock.fixedStep = 0.05f;
                  game.vm->RunString(
                      "var cruiser = scenario.findObject('Resolute');"
                      "cruiser.jump('Terna', cruiser.position + vector(0, 9000, 0), false, true);");
                  player.Wait(20);
                  EXPECT_LT((Find("Resolute")->GetPosition() - before).Length(), 3000) << "not at once";
                  // The lookup is repeated and checked for null each time, so the wait also bears
                  // a moment when no such ship is found.
                  player.WaitUntil([&] {
                      return Find("Resolute") &&
                             std::abs(Find("Resolute")->GetPosition().y - before.y - 9000) < 500;
                  });
              }),
              0);
}

// With his wingman and somebody who hunts him, at any frame rate.
TEST(Gates, LeadToAnotherSunAndBack) {
    EXPECT_EQ(
        PlayTarn([](Player& player) {
            Pilot pilot(player);
            pilot.StartNewGame();
            player.Wait(40);
            player.Photograph("start.png");
            GameApp& game = Pilot::Game();
            // The three ships can't be allowed to die in the fight, or a missing one behind the
            // gate would say nothing about the gate. Positions are relative to the player's ship,
            // so the hunter starts 900 away from it and the wingman 200.
            game.vm->RunString(
                "var friend = scenario.createShip('Ship Kestrel', 'Terna', 'friend', 3, 'Wingman');"
                "friend.position = scenario.playerShip.position + vector(200, 0, 0);"
                "scenario.wing({scenario.playerShip, friend}).regroup('line');"
                "var hunter = scenario.createShip('Ship Scorpion', 'Terna', 'enemy', 1, 'Hunter');"
                "hunter.position = scenario.playerShip.position + vector(0, 900, 0);"
                "hunter.godsMode = true; friend.godsMode = true; scenario.playerShip.godsMode = true;"
                "hunter.ai.setTask('Attack', scenario.playerShip);");
            // FlyThrough passes over companions it can't find without a word, so both must exist
            // before the first flight.
            player.WaitUntil([] { return Find("Wingman") && Find("Hunter"); });
            game.clock.fixedStepMode = true;
            // View, radar range and mouse steering are set once, before the loop, and checked
            // behind each gate; nothing in the loop sets them again, so a value lost in any
            // passage shows.
            Pilot::Ship().SetViewMode(ShipTarn::CockpitView);
            Pilot::Ship().radarRange = 1;
            Pilot::Ship().SteerByMouse(false); // it is in the panel
            SelectWorldObject(game.world->FindObject("Harbour"));
            // The rows form a chain: the exit of one is the gate of the next, so they can't be
            // reordered freely. The frame time also decides how many pictures Blink leaves out:
            // 0.05 / 0.05 gives 1 and none is skipped, 1/60 gives 3 and 0.005 gives 10, so one
            // frame in three or in ten is drawn.
            const struct {
                float frame;
                const char *gate, *place, *exit;
            } ways[] = {{0.05f, "Ember Gate", "Cinder", "Alba Gate"},
                        {1 / 60.f, "Alba Gate", "Terna", "Ember Gate"},
                        {0.005f, "Ember Gate", "Cinder", "Alba Gate"}};
            for (const auto& [frame, gate, place, exit] : ways) {
                SCOPED_TRACE(gate + std::string(" ") + std::to_string(frame));
                game.clock.fixedStep = frame;
                game.hudMenu->Send(HudCommand::OpenMap); // which he reads on the way
                FlyThrough(player, gate, {"Wingman", "Hunter"});
                // The name of the place alone isn't enough, as the loading screen may still be
                // running. The std::string makes this a comparison of text, where two char
                // pointers would compare addresses.
                player.WaitUntil(
                    [&] { return GetPlace() == std::string(place) && !game.loadingScreen->IsRunning(); }, 60);
                // Checked without a further wait, since the exit must have its model as soon as
                // the loading screen is gone.
                EXPECT_TRUE(Find(exit) && Find(exit)->GetModelNode()) << "it would come up later";
                ArriveAt(player, place);
                const auto namesPlace = [&](N5wText& text) { return text.GetText().ends_with(place); };
                // The map was opened before the flight and is closed only below, so this text
                // shows that the open map follows the player to the new place.
                EXPECT_TRUE(FindControl<N5wText>(game.hudMenu->GetSystem(), namesPlace));
                game.hudMenu->Send(HudCommand::CloseMap);
                player.Wait(2);
                player.Photograph(std::string("behind ") + gate + ".png");
                EXPECT_TRUE(Find("Wingman"));
                EXPECT_TRUE(Find("Hunter"));
                EXPECT_TRUE(Pilot::Ship().ShowsCabin());
                EXPECT_EQ(Pilot::Ship().radarRange, 1);
                EXPECT_FALSE(Pilot::Ship().IsSteeredByMouse());
                EXPECT_FALSE(GetSelectedWorldObject()) << "he can't fly there";
                // Gives the next passage a selection to lose; after the last row it serves the
                // jump in the film in the same way.
                SelectWorldObject(game.world->FindObject(exit));
            }
            // The last row ends in Cinder, so this is a real change of place. The film has to
            // outlast it, and the cabin must come back only when the film is stopped.
            game.vm->RunString("scenario.startFilm(); scenario.jump('Terna', vector(0, 9000000, 0));");
            ArriveAt(player, "Terna");
            EXPECT_FALSE(GetSelectedWorldObject());
            EXPECT_FALSE(Pilot::Ship().IsCockpitView()) << "the film goes on";
            game.vm->RunString("scenario.stopFilm();");
            EXPECT_TRUE(Pilot::Ship().ShowsCabin());
        }),
        0);
}

// By the simulator's rules a thrust would push him on for ever.
TEST(Gates, PushNobodyOn) {
    EXPECT_EQ(PlayTarn([](Player& player) {
                  Pilot pilot(player);
                  pilot.StartNewGame();
                  GameApp& game = Pilot::Game();
                  game.clock.fixedStepMode = true;
                  game.clock.fixedStep = 0.05f;
                  // The mode is global, so it is set back to Arcade at the end.
                  SetGlobalPhysicsMode(PhysicsMode::Simulator);
                  FlyThrough(player, "Terna Gate", {});
                  ArriveAt(player, "Shards");
                  const float before = Pilot::Ship().GetSpeed();
                  player.Wait(60);
                  // Without this a ship that stands still would pass the next check too.
                  // FlyThrough starts it at 100, so it should come out moving.
                  EXPECT_GT(before, 50);
                  EXPECT_LE(Pilot::Ship().GetSpeed(), before) << "nobody asked for more";
                  SetGlobalPhysicsMode(PhysicsMode::Arcade);
              }),
              0);
}

// The sky there is seen in gates, and on hulls as soon as the player has arrived.
TEST(Gates, ShowTheOtherSky) {
    EXPECT_EQ(
        PlayTarn([](Player& player) {
            const std::string view = "Resources\\GateMaps\\Alba Gate.dds";
            // Removed before the game starts, so that whatever is read below was written by this
            // run and not left by an earlier one.
            DeleteFile(view);
            Pilot pilot(player);
            pilot.StartNewGame();
            // A missing file becomes an empty string; the average below is then 0 / 0, which isn't
            // greater than 5, and the test fails as it should.
            const std::string painted = ReadWholeFile(view).value_or("");
            double green = 0;
            // A plain DDS header takes 128 bytes, and the second byte of each four-byte pixel is
            // its green, so the greens lie at 129, 133, 137 and so on.
            for (std::size_t i = 129; i < painted.size(); i += 4)
                green += static_cast<unsigned char>(painted[i]);
            // One byte in four is green, so four times the sum over the size is about the average
            // green of a pixel, from 0 to 255.
            EXPECT_GT(4 * green / double(painted.size()), 5) << "only its planets";

            GameApp& game = Pilot::Game();
            game.vm->RunString("scenario.jump('Cinder', scenario.findObject('Alba Gate').position);");
            player.WaitUntil(
                [&] { return GetPlace() == std::string("Cinder") && !game.loadingScreen->IsRunning(); }, 60);
            const auto measureReflection = [&] {
                double light = 0;
                for (int face = 0; face < 6; ++face) {
                    IDirect3DSurface9* surface = nullptr;
                    game.environmentMap->GetTexture()->GetCubeMapSurface(D3DCUBEMAP_FACES(face), 0, &surface);
                    // Shifting comes before masking, so this is the green byte: 0x00123456 gives
                    // 0x34.
                    for (const D3DCOLOR pixel : ReadPicture(DevGetDevice(), surface).pixels)
                        light += pixel >> 8 & 255;
                    // GetCubeMapSurface adds a reference, which has to be given back for each
                    // face.
                    surface->Release();
                }
                return light;
            };
            // Has to be measured before the environment is rendered again below; the fresh picture
            // is the standard, and the first may differ from it by a twentieth at most.
            const double atOnce = measureReflection();
            DevBeginScene();
            game.RenderEnvironment();
            DevEndScene();
            const double later = measureReflection();
            EXPECT_NEAR(atOnce, later, later / 20);
        }),
        0);
}

// From the ring of a giant it would be hours down to its clouds.
TEST(Gates, LeadAcrossAPlace) {
    EXPECT_EQ(
        PlayTarn([](Player& player) {
            Pilot pilot(player);
            pilot.StartNewGame();
            GameApp& game = Pilot::Game();
            game.vm->RunString("scenario.jump('Magnus', scenario.findObject('Ring Gate').position);");
            player.WaitUntil(
                [&] {
                    return GetPlace() == std::string("Magnus") && !game.loadingScreen->IsRunning() &&
                           game.starSystem->SurfaceDistance(Pilot::Ship().GetPosition(), nullptr) < 300000;
                },
                60);
            game.clock.fixedStepMode = true;
            game.clock.fixedStep = 0.05f;
            // Both gates are in Magnus, so the name of the place can't show the passage.
            // FlyThrough notices it by the changed object, and the distance to the Ring Gate
            // proves where the ship came out.
            FlyThrough(player, "Cloud Gate", {});
            ArriveAt(player, "Magnus");
            EXPECT_LT((Pilot::Ship().GetPosition() - Find("Ring Gate")->GetPosition()).Length(), 2000);

            game.phone->HangUp(); // its answers have the same keys
            // The autopilot takes its target from the selection, so this must come before the key.
            // Steering by mouse is switched off too, so that finding it on at the end means the
            // autopilot gave it back.
            SelectWorldObject(game.world->FindObject("Ring Gate"));
            Pilot::Ship().SteerByMouse(false);
            player.Press(game.actionBindings->FindKeyForAction(Action::AutopilotFlyInto));
            EXPECT_EQ(Pilot::Ship().GetAI().GetTaskCount(), 1);
            player.WaitUntil(
                [&] {
                    return !game.loadingScreen->IsRunning() &&
                           (Pilot::Ship().GetPosition() - Find("Cloud Gate")->GetPosition()).Length() < 2000;
                },
                60);
            // Being near the other gate isn't the end: the task has to finish as well, and only
            // then are speed, steering and selection checked.
            player.WaitUntil([] { return Pilot::Ship().GetAI().GetTaskCount() == 0; });
            EXPECT_LT(Pilot::Ship().GetSpeed(), 1) << "whatever stands there";
            EXPECT_LT((Pilot::Ship().GetPosition() - Find("Cloud Gate")->GetPosition()).Length(), 2000)
                << "it doesn't fly back";
            EXPECT_TRUE(Pilot::Ship().IsSteeredByMouse()) << "he flies again";
            EXPECT_FALSE(GetSelectedWorldObject());
        }),
        0);
}

// A station that no loading screen waits for comes up later, and he would see stars instead of its dock.
TEST(Bars, AreReachedByJumpAndByAutopilot) {
    EXPECT_EQ(PlayTarn([](Player& player) {
                  Pilot pilot(player);
                  pilot.StartNewGame();
                  GameApp& game = Pilot::Game();
                  // A failed assertion in here leaves only this lambda, so the jumps after it are
                  // still tried.
                  const auto jumpInto = [&](const std::string& place, const std::string& host) {
                      game.vm->RunString(
                          ("scenario.jump('" + place + "', vector(0, 900000, 0), false, 0, '" + host + "');")
                              .c_str());
                      player.WaitUntil(
                          [&] { return GetPlace() == place && !game.loadingScreen->IsRunning(); }, 60);
                      player.Wait(2);
                      ASSERT_TRUE(Find(host)) << host;
                      EXPECT_TRUE(Find(host)->GetModelNode());
                      EXPECT_FALSE(Pilot::Ship().destroyed) << host;
                      // The host was found above, so an inner object that is null or of another
                      // kind fails here as well.
                      EXPECT_EQ(dynamic_cast<LiveObject*>(game.innerObject), Find(host));
                      EXPECT_LT((Pilot::Ship().GetPosition() - Find(host)->GetPosition()).Length(), 2000);
                  };
                  jumpInto("Cinder", "The Bottle"); // whose middle is no place for a ship
                  jumpInto("Terna", "Free Port");
                  EXPECT_EQ(dynamic_cast<LiveObject*>(Pilot::Ship().GetCollidable()), Find("Free Port"));
                  jumpInto("Shards", "The Best");

                  // From outside, too: the bar sees ships before they are at the first of its lights.
                  game.vm->RunString("scenario.jump('Shards', scenario.findObject('The Best').position);");
                  ArriveAt(player, "Shards");
                  const auto* const bar = dynamic_cast<Exterior*>(Find("The Best"));
                  ASSERT_TRUE(bar);
                  // The point is given in the bar's own axes and turned into the location's, so
                  // the ship starts 1700 from its middle however the bar is turned. With the speed
                  // cleared, the way in is left to the autopilot.
                  Pilot::Ship().SetPosition(bar->ToLocation({0, 0, 1700}));
                  Pilot::Ship().SetVelocity({});
                  game.phone->HangUp(); // its answers have the same keys
                  SelectWorldObject(bar->GetDescription());
                  player.Press(game.actionBindings->FindKeyForAction(Action::AutopilotFlyInto));
                  game.clock.fixedStepMode = true;
                  game.clock.fixedStep = 0.1f;
                  player.blinks = 9;
                  player.WaitUntil([] { return Pilot::Ship().GetDocking().IsDocked(); }, 60);
              }),
              0);
}

// Else he would come out of the other one alive, and the end of his game with him.
TEST(Gates, TakeNobodyWhoWasShotDownBeforeThem) {
    EXPECT_EQ(PlayTarn([](Player& player) {
                  Pilot pilot(player);
                  pilot.StartNewGame();
                  player.WaitUntil([] { return Pilot::Ship().IsLoaded(); });
                  // The passage is requested directly, with no flight, and the ship explodes
                  // before the game gets another frame, so both are pending together.
                  Pilot::Game().requests.gate = "Ember Gate";
                  Pilot::Ship().Explode();
                  player.Wait(3);
                  // Staying in Terna shows that the request wasn't carried out, and the next check
                  // that the ship wasn't brought back to life.
                  EXPECT_STREQ(GetPlace(), "Terna");
                  EXPECT_TRUE(Pilot::Ship().destroyed);
              }),
              0);
}
