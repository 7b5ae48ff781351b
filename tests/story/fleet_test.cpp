/*
 * Pushes the story off its usual path and waits until it has found its way again: ships are
 * killed, moved or deleted by script, and the player jumps away in the middle of things. Script
 * variables such as partAimedAt and partsBroken hold the state of the fight, and the tests both
 * read and write them. A posted Dialog or Timeout replaces a talk or a delay that would otherwise
 * have to be played through. Where a script can't tell enough, the stations are looked up in the
 * world and read directly.
 */
#include "objects/object_reference.h"
#include "objects/physics/body_frame.h"
#include "player/surroundings.h"
#include "ships/ship_docking.h"
#include "tests/story/reader.h"
#include "world/ship.h"
#include "world/station.h"

// Missions 6 to 8: the great battle, the cruisers, and the star that bursts.

// The last fight opens with a film, which the player may skip.
TEST(Story, ShowsTheHarbour) {
    PlayStory([](Player& player, Reader& reader) {
        GameApp& game = reader.game;
        reader.Run("scenario.playerShip.position = scenario.findObject('Harbour').position"
                   " + vector(0, 9000, 0);");
        reader.StepBy(0.1f);
        player.Wait(200);                                                  // for the last advice on flying
        reader.Run("scenario.startMission('Missions/LastFight.n5c', 0);"); // he is there already
        player.WaitUntil([&] { return game.IsCutScene(); });
        player.WaitUntil([&] { // others have been saying something until now
            return std::ranges::any_of(game.scenario->pager.GetLines(), [](const Pager::Line& line) {
                return line.text.find("there they are") != line.text.npos;
            });
        });
        // The picture waits for this line, and so shows the same point of the film each time. The
        // film must then be over by the time Press returns, as nothing waits for it afterwards.
        player.Photograph("harbour.png");
        player.Press(Player::Space);
        EXPECT_FALSE(game.IsCutScene());
    });
}

// His friends can manage the rest of the last fight, but not all of it.
TEST(Story, IsNotWonByWatching) {
    PlayStory([](Player& player, Reader& reader) {
        reader.Run("scenario.findObject('Intruder').delete();");
        reader.Begin("LastFight", "Mission 6");
        reader.StepBy(0.07f);
        reader.Run("scenario.playerShip.godsMode = 1;");
        const auto watch = [&](double seconds) {
            // The divisor has to match the step set above: 200 / 0.07 gives 2857 frames, the
            // fraction being cut off.
            const int frames = int(seconds / 0.07);
            reader.game.framesToSkip = frames;
            player.Wait(frames);
        };
        watch(200);
        // After 200 seconds without the player's help Fleet 1 is gone, but the captain isn't. Only
        // after his end, brought about by script, is the dialog posted that leads on to Mission 7.
        EXPECT_FALSE(reader.IsTrue("scenario.findObject('Fleet 1')"));
        EXPECT_TRUE(reader.IsTrue("scenario.findObject('Fleet captain')"));
        reader.Run("scenario.findObject('Fleet captain').kill();");
        watch(30);
        reader.Post("Dialog", "PilotIsReady");
        watch(10);
        EXPECT_TRUE(reader.GetTitle().starts_with("Mission 7")) << reader.GetTitle();
        reader.Begin("OpenWorld", "Free flight");

        // Those who come later are paid for by what the player has done. One who flies into a rock has been
        // chased there.
        const auto hit = [](const char* who, int damage) {
            return "trigger event { 'type' => 'ShipHit', 'ship' => stray, 'damage' => " +
                   std::to_string(damage) + ", 'attacker' => scenario." + who + " };";
        };
        const char *const me = "playerShip", *const guard = "findObject('Guard')";
        // When there were hits, the larger share of the damage decides: 70 of 100 by the player
        // pay 400 though the guard is named as destroyer, 30 of 100 pay nothing. Without hits the
        // destroyer counts, and a ship that nobody has destroyed is put down to the player.
        const struct {
            std::string hits;
            const char* destroyer; // null: nobody
            int money;
        } strays[] = {{"", guard, 0},
                      {"", me, 400},
                      {"", nullptr, 400},
                      {hit(me, 70) + hit(guard, 30), guard, 400},
                      {hit(me, 30) + hit(guard, 70), guard, 0},
                      {hit(me, 30) + hit(guard, 70), nullptr, 0}};
        for (const auto& [hits, destroyer, money] : strays) {
            reader.Run("cashBefore = scenario.Player.cash;"
                       "stray = scenario.createShip('Ship Scorpion', 'Terna', 'neutral', 0, 'Stray 1');" +
                       hits);
            player.Wait(3);
            reader.Run("trigger event { 'type' => 'ShipDestroyed', 'ship' => stray" +
                       (destroyer ? std::string(", 'destroyer' => scenario.") + destroyer : "") + " };");
            player.Wait(3);
            EXPECT_TRUE(reader.IsTrue("scenario.Player.cash == cashBefore + " + std::to_string(money)))
                << hits << (destroyer ? destroyer : "nobody");
            // The event only says that the ship is destroyed. It has to be removed here, as the
            // next row creates one of the same name.
            reader.Run("stray.delete();");
        }
    });
}

// Her captain's call may follow him through the gate, and the Resolute leaves nobody behind who is on board.
TEST(Story, HeedsWhereThePlayerIsWhenCruisersTalkAndLeave) {
    PlayStory([](Player& player, Reader& reader) {
        const std::string gate = "beside(scenario.findObject('Alba Gate'), 0, -900, 0)";
        reader.Begin("Cruiser", "Mission 7");
        reader.StepBy(0.1f);
        reader.Post("Dialog", "CaptainRefused");
        reader.JumpTo("Cinder", gate);
        const auto* const enemy = dynamic_cast<const dmStation*>(reader.game.world->FindObject("Obstinate"));
        // The refusal was posted before the jump. That her parts get selected shows that it still
        // takes effect behind the gate.
        player.WaitUntil([&] { return enemy->SelectedSubsystems.Count() > 0; });

        // The Resolute goes first and gets three frames to arrive, since the player's jump names
        // her as the place to dock.
        reader.Run("scenario.findObject('Resolute').jump('Cinder', " + gate + ");");
        player.Wait(3);
        reader.Run("scenario.jump('Cinder', scenario.playerShip.position, false, 0, 'Resolute');");
        player.WaitUntil([&] { return reader.game.GetCurrentInterior() != nullptr; }, 60);
        reader.Begin("LastRound", "Mission 8");
        // Five seconds into Mission 8 he must still be inside: she may not leave while he is on
        // board. She is expected in Terna only after he has gone there himself.
        player.Wait(50);
        EXPECT_TRUE(reader.game.GetCurrentInterior());
        reader.JumpTo("Terna");
        const auto* const friendly =
            dynamic_cast<const dmStation*>(reader.game.world->FindObject("Resolute"));
        player.WaitUntil([&] { return friendly->location->Name == "Terna" && friendly->WeaponsActive; });
    });
}

TEST(Story, AsksNobodyToShootMinesThatAreGone) {
    PlayStory([](Player& player, Reader& reader) {
        reader.Begin("Cruiser", "Mission 7");
        reader.JumpTo("Cinder", "beside(scenario.findObject('Alba Gate'), 0, -900, 0)");
        reader.StepBy(0.1f);
        reader.Run("deleteAll('Urchin', 4);");
        player.WaitUntil([&] { return reader.IsTrue("wingFlies"); }, 60);
        player.Wait(3);
        EXPECT_TRUE(std::ranges::none_of(reader.GetMessages(), [](const std::string& text) {
            return text.find("those mines") != text.npos;
        }));

        // Whoever shoots down the cruiser that has come goes on without her.
        reader.Run("scenario.playerShip.godsMode = 1;");
        player.WaitUntil([&] { return reader.IsTrue("resoluteIsCalled and partAimedAt == 0"); }, 60);
        // Both happen in one script, so no frame comes between her end and the broken force field.
        // The fight has to pass on to part 1 all the same.
        reader.Run("scenario.findObject('Resolute').kill(); partsBroken['ForceField'] = true;");
        player.WaitUntil([&] { return reader.IsTrue("partAimedAt == 1 and partTask > 3"); });
    });
}

TEST(Story, LetsNobodySpeakWhoIsGone) {
    PlayStory([](Player& player, Reader& reader) {
        reader.Run("scenario.findObject('Resolute').kill();");
        // The mission may begin only when she is out of the world, or it could still find her and
        // let her speak.
        player.WaitUntil([&] { return !reader.IsTrue("scenario.findObject('Resolute')"); });
        reader.Begin("Cruiser", "Mission 7");
        reader.JumpTo("Cinder", "beside(scenario.findObject('Alba Gate'), 0, -900, 0)");
        reader.StepBy(0.1f);
        player.Wait(50);
        EXPECT_TRUE(reader.IsTrue("scenario.mission.tasks[2].visible == 0 and"
                                  " scenario.mission.tasks[2].state == 'active'"));
        reader.Run("scenario.page(thankRobots()); scenario.page(thankRobots());");
        reader.Run("deleteAll('Wing', 3);");
        player.WaitUntil([&] { return !reader.IsTrue("scenario.findObject('Wing 1')"); });
        reader.Run("partsBroken['ForceField'] = true; beginFight(scenario.findObject('Obstinate'));");
        player.WaitUntil([&] { return reader.IsTrue("partAimedAt == 1"); });
        reader.Run("stopTimeout(541);"); // of this mission
        reader.Begin("LastRound", "Mission 8");
        reader.Run("drinkToast();");
        player.Wait(200);
        // The list also holds what was said in Mission 7, so one look at the end covers both
        // missions.
        for (const std::string& text : reader.GetMessages())
            EXPECT_FALSE(text.starts_with("Resolute:") || text.find("turrets on her back. We") != text.npos)
                << text;
    });
}

// The guards take those who come out, and say where to aim, to whoever looks there. The Resolute leaves the
// rest of the Obstinate to him, also when the mines in her way are shot last.
TEST(Story, LetsThePlayerTakeTheObstinateApart) {
    PlayStory([](Player& player, Reader& reader) {
        reader.Begin("Cruiser", "Mission 7");
        reader.JumpTo("Cinder", "beside(scenario.findObject('Alba Gate'), 1500, -8800, 1500)");
        reader.StepBy(0.1f);
        reader.Run("scenario.playerShip.godsMode = 1;");
        player.WaitUntil([&] { return reader.IsTrue("partAimedAt == 0"); });
        // With the boarders gone the wing has the Obstinate herself to hunt, and godsMode keeps
        // her from being destroyed while the steps below still need her.
        reader.Run("deleteAll('Boarder', 3); scenario.findObject('Obstinate').godsMode = 1;");
        player.WaitUntil([] { return IsHunting("Wing 1", "Obstinate"); });
        reader.Run("partsBroken['ForceField'] = true;");
        player.WaitUntil([&] { return reader.IsTrue("partAimedAt == 1"); });
        player.WaitUntil([] { // her hangar has opened
            return IsHunting("Wing 1", "Boarder 1") || IsHunting("Wing 1", "Boarder 2");
        });
        const auto lookFromBelow = [&](const char* where) {
            // Puts the ship 700 under her along her own upward axis. Its position is hers plus
            // below, so minus below aims at her and plus below straight away from her. The 130
            // frames are 13 seconds, enough for looksFromBelow to pass 4 when he looks the right
            // way.
            reader.Run("below = scenario.findObject('Obstinate').orientation[1] * -700;"
                       "scenario.playerShip.position = scenario.findObject('Obstinate').position + below;"
                       "turnTo(scenario.playerShip, scenario.playerShip.position " +
                       std::string(where) + " below);");
            reader.game.framesToSkip = 130;
            player.Wait(130);
            return reader.IsTrue("looksFromBelow > 4");
        };
        EXPECT_FALSE(lookFromBelow("+")) << "somebody else is there";
        EXPECT_TRUE(lookFromBelow("-"));

        // Her hull hides what is on her other side: 1 for each part that no shot from there would hurt.
        const LiveObject& enemy = *FindObjectByDescription(*reader.game.world->FindObject("Obstinate"));
        reader.Run("scenario.findObject('Obstinate').setSelectedSystems("
                   "{ 'Engines', 'ForceField', 'Hangar', 'Weapon1', 'Weapon4' });");
        // Each side is a direction in her own axes, and the digits follow the order in which the
        // candidates come. From {-1, 0.5f, 0} the result "00101" means that the third and the
        // fifth part are turned away.
        const struct {
            N5mVector side;
            const char* hidden;
        } views[] = {{{0, 1, 0}, "00001"},     {{0, -1, 0}, "00010"},     {{1, 0.5f, 0}, "00001"},
                     {{-1, 0.5f, 0}, "00101"}, {{-1, -0.5f, 0}, "00010"}, {{0, 0, 1}, "10111"},
                     {{0, 0.1f, -1}, "01111"}};
        for (const auto& [side, hidden] : views)
            for (const float away : {700.0f, 2500.0f}) {
                // WithLength changes the distance and keeps the direction: {1, 0.5f, 0} becomes
                // about (626, 313, 0) at 700. Both distances must give the same digits. The search
                // follows the move without waiting for a frame, so the ship can't drift in
                // between.
                reader.game.playerShip->SetPosition(
                    enemy.GetPosition() + Widen(ToWorld(enemy.GetOrientation(), WithLength(side, away))));
                std::string found;
                for (const Candidate& candidate : FindCandidates(reader.game))
                    if (candidate.mark.sort == Mark::StationPart)
                        found += candidate.mark.turnedAway ? '1' : '0';
                EXPECT_EQ(found, hidden) << side.x << " " << side.y << " " << side.z << ", " << away;
            }
        // The mines go only now, long after the force field, and the Resolute can come. Her
        // weapons must stay off, which leaves the other parts to the player.
        reader.Run("deleteAll('Urchin', 4);");
        const auto* const friendly =
            dynamic_cast<const dmStation*>(reader.game.world->FindObject("Resolute"));
        player.WaitUntil([&] { return friendly->location->Name == "Cinder"; });
        EXPECT_FALSE(friendly->WeaponsActive);
    });
}

// Tovi takes back one of his own torpedoes, and not what the player has bought.
TEST(Story, ExchangesTorpedoesForRockets) {
    PlayStory([](Player& player, Reader& reader) {
        reader.Begin("Cruiser", "Mission 7");
        // Lists what can still be fired, as racks without missiles are left out. A space follows
        // each name, so two loaded Mallets would show as "Mallet Mallet ".
        const auto listRacks = [&] {
            std::string racks;
            for (const ShipWeapon& weapon : reader.game.playerShip->GetShipRecord()->Weapons)
                if (weapon.MissilesLeft > 0)
                    racks += std::string(weapon.WeaponName) + " ";
            return racks;
        };
        const std::string rockets = listRacks();
        reader.Post("Dialog", "TorpedoesWanted");
        player.WaitUntil([&] { return listRacks() == "Mallet "; });
        // The added Mallet is the player's own. Giving back takes one of the two, and the other
        // stays in front of the old rockets.
        reader.Run("scenario.playerShip.weapons.add('Mallet', 'secondary'); giveRocketsBack();");
        EXPECT_EQ(listRacks(), "Mallet " + rockets);

        // Whoever has sold Tovi's pays him what they brought, unless he has bought others for it.
        for (const char* const cash : {"4500", "500"}) {
            reader.Run("scenario.playerShip.weapons['Mallet'].remove(); scenario.Player.cash = 4500;"
                       "rockets = 'Hornet'; giveRocketsBack();");
            EXPECT_TRUE(reader.IsTrue("scenario.Player.cash == " + std::string(cash)));
            reader.Run("scenario.playerShip.weapons.secondary.remove();");
        }
    });
}

// Also when he takes a gate that doesn't lead home. Nobody drinks with him over the phone.
TEST(Story, LetsWhoeverHasLeftTheBurstingStarGoOn) {
    PlayStory([](Player& player, Reader& reader) {
        reader.Begin("LastRound", "Mission 8");
        reader.JumpTo("Cinder", "beside(scenario.findObject('Alba Gate'), 0, -3000, 0)");
        player.WaitUntil([] { return Pilot::Ship().IsLoaded(); });
        reader.StepBy(0.1f);
        reader.Run("guestsAreOnBoard = true; scenario.mission.tasks.add('Home.', true, true);"
                   "scenario.playerShip.damages[4].armour = 200;");
        player.WaitUntil([&] { return reader.IsTrue("isLame(scenario.playerShip)"); });
        // The burst itself has to put the lame ship right, before the next two timeouts bring the
        // danger.
        reader.Post("Timeout", "StarBursts");
        EXPECT_FALSE(reader.IsTrue("isLame(scenario.playerShip)")) << "he would burn before the gate";
        reader.Post("Timeout", "FilmEnds");
        reader.Post("Timeout", "LightIsHere");
        // Joined by 'and', so all three signs must be there, also after loading. Below they are
        // joined by 'or', so that a single one left over fails the test.
        const std::string isInDanger = "scenario.playerShip.systems.autopilot.damaged and"
                                       " scenario.meteors.density > 0 and scenario.findTimeout(544)";
        EXPECT_TRUE(reader.IsTrue(isInDanger));
        reader.SaveAndLoad();
        reader.StepBy(0.1f);
        EXPECT_TRUE(reader.IsTrue(isInDanger));
        reader.JumpTo("Shards");
        player.Wait(3);
        EXPECT_FALSE(reader.IsTrue("scenario.playerShip.systems.autopilot.damaged or"
                                   " scenario.meteors.density > 0 or scenario.findTimeout(544)"));
        reader.JumpTo("Terna");
        player.Wait(3);
        // The same dialog is posted twice: out in space it leaves the task open, in the bar it
        // ends it. The empty glass alone doesn't end it there either.
        reader.Post("Dialog", "LastToast");
        EXPECT_TRUE(reader.IsTrue("scenario.mission.tasks[2].state == 'active'")) << "he has only called";
        reader.Run("scenario.jump('Terna', scenario.playerShip.position, false, 0, 'Harbour');");
        player.WaitUntil(
            [&] {
                return reader.game.GetCurrentInterior() && reader.game.playerShip->GetDocking().IsDocked() &&
                       !reader.game.IsCutScene();
            },
            60);
        player.Wait(5);
        reader.Run("scenario.enterInteriorRoom('Bar');");
        player.WaitUntil([&] { return reader.IsTrue("isset scenario.room"); }, 60);
        reader.Post("Timeout", "GlassIsEmpty");
        EXPECT_TRUE(reader.IsTrue("scenario.mission.tasks[2].state == 'active'")) << "he may be drinking";
        reader.Post("Dialog", "LastToast");
        EXPECT_TRUE(reader.IsTrue("scenario.mission.tasks[2].state == 'done'"));
    });
}
