/*
 * Each test plays a new game through PlayStory and brings it by script to the point that matters:
 * ships are moved, deleted or killed, and events that timers, dialogs or landings would send are
 * sent by hand. What comes of it is asked with Reader::IsTrue as a condition in the script
 * language, or read from the ship, the phone and the messages. An event meets the state that is
 * there when it is sent, so the order of placing, clearing and sending matters. Some tests save
 * and load halfway, and what follows must hold in the loaded game too.
 */
#include "ai/ai_ship.h"
#include "people/phone.h"
#include "tests/games/gate_flight.h"
#include "tests/story/reader.h"

// What goes on around whoever has no mission, or has finished all of them.

// A long game doesn't empty the world.
TEST(Story, SendsOthersForWhoeverIsLost) {
    PlayStory([](Player& player, Reader& reader) {
        // Asks by job and not by person, so a successor counts as well. That is why the Trader's
        // friendlyName is compared further down.
        const auto isThere = [&](const std::string& job) {
            return reader.IsTrue("getWorker('" + job + "')");
        };
        // Sends the count by hand once for each minute, so wait(5) gives the story five counts
        // without five minutes of waiting.
        const auto wait = [&](int minutes) {
            reader.StepBy(0.1f);
            for (int i = 0; i < minutes; ++i) {
                reader.Run("trigger event { 'type' => 'Timeout', 'name' => 'TrafficIsCounted' };");
                player.Wait();
            }
        };
        reader.Run("scenario.findObject('Intruder').delete(); scenario.findObject('Trader').kill();"
                   "scenario.findObject('Prowler').delete();");
        // A killed ship may stay for a while, and a count that came too early could still find the
        // Trader at work.
        player.WaitUntil([&] { return !isThere("Trader"); }, 120);
        // Three counts bring no successor yet. The game is loaded before the next five, so it is
        // the loaded game that has to send him.
        wait(3);
        EXPECT_FALSE(isThere("Trader"));
        reader.SaveAndLoad();
        wait(5);
        // The counts above were sent by hand and would hide a timer that was lost in loading, so
        // the timer itself is looked up.
        EXPECT_TRUE(reader.IsTrue("scenario.findTimeout(511)")) << "which does the same each minute";
        ASSERT_TRUE(isThere("Trader"));
        EXPECT_TRUE(isThere("Prowler")) << "in another place";
        EXPECT_TRUE(reader.IsTrue("getWorker('Trader').friendlyName != 'Tired Mule'"));
        player.WaitUntil([&] { return reader.IsTrue("getWorker('Trader').speed > 50"); }, 120); // he has work
        // For the Prowler the 'Attack' event in another world is enough, without a count. The
        // Carrier below is only moved, and it takes the counts to remove him.
        reader.Run("getWorker('Prowler').jump('Cinder', scenario.findObject('Alba Gate').position);"
                   "trigger event { 'type' => 'Attack', 'ship' => getWorker('Prowler') };");
        player.Wait(3);
        EXPECT_FALSE(isThere("Prowler")) << "his rounds aren't where he has chased somebody";
        reader.Run("getWorker('Carrier').jump('Cinder', scenario.findObject('Alba Gate').position);");
        wait(3);
        EXPECT_FALSE(isThere("Carrier")) << "nor where the player has left him behind";

        reader.JumpTo("Cinder");
        // Puts the player 2000 from the gate along one of its axes and turns him towards it.
        // Distance and aim are the same both times, so only the side he looks from can make the
        // difference.
        const auto lookAtGate = [&](const std::string& axis) {
            reader.Run("var gate = scenario.findObject('Alba Gate');"
                       "scenario.playerShip.position = gate.position + gate.orientation[" +
                       axis + "] * 2000; turnTo(scenario.playerShip, gate.position);");
        };
        lookAtGate("0");
        reader.Run("getWorker('Barkeeper').delete();");
        player.Wait(3);
        wait(6);
        EXPECT_FALSE(isThere("Barkeeper")) << "whoever sees the gate from the side would see him appear";
        // Six counts have brought nobody at axis 0, and a single one is enough at axis 1. So the
        // Barkeeper was held back by the view and not by too few counts.
        lookAtGate("1");
        wait(1);
        EXPECT_TRUE(isThere("Barkeeper")) << "somebody comes through the gate beside the player";
    });
}

// Those who don't fight any more make room for others.
TEST(Story, SendsRaidersAsLongAsThePlayerLives) {
    PlayStory([](Player& player, Reader& reader) {
        reader.Begin("OpenWorld", "Free flight");
        reader.StepBy(0.1f);
        // The player has to outlive the raiders here, as the test ends with what happens after his
        // death.
        reader.Run("scenario.playerShip.godsMode = 1;");
        const auto wait = [&] {
            reader.Post("Timeout", "SomebodyComes"); // too short for a fight
        };
        // Four are called and three are there: the last call finds no room and is dropped.
        for (int i = 0; i < 4; ++i)
            wait();
        EXPECT_TRUE(reader.IsTrue("countStrays() == 3")) << "not more at a time";
        for (int i = 0; i < 3; ++i)
            wait();
        // The test kills nobody up to here. The number has to fall because some of them have
        // stopped counting as strays, and only then can the next call bring another.
        player.WaitUntil([&] { return reader.IsTrue("countStrays() < 3"); }, 60);
        wait();
        // This goes on counting where countStrays() falls: more than 3 have come, though no more
        // than 3 may be there at a time.
        EXPECT_TRUE(reader.IsTrue("visitors > 3"));
        reader.Run("var thing = 0; foreach (scenario.objects as thing) if (isStray(thing)) thing.kill();"
                   "scenario.playerShip.kill();");
        player.Wait(10);
        // Counted only after a while, so that what is said about the deaths themselves isn't taken
        // for a call to the lost ship.
        const std::size_t said = reader.GetMessages().size();
        reader.Run("trigger event { 'type' => 'Timeout', 'name' => 'RaceIsAnnounced' };");
        wait();
        EXPECT_EQ(reader.GetMessages().size(), said) << "nobody comes to a lost ship, or calls it";
    });
}

// Into a fight with raiders who come in a wing of their own, also in a game that was loaded on the way.
TEST(Story, LetsThePlayerFlyInAPatrol) {
    PlayStory([](Player& player, Reader& reader) {
        reader.Run("scenario.findObject('Intruder').delete();");
        reader.Begin("OpenWorld", "Free flight");
        reader.StepBy(0.07f);
        reader.Run("scenario.playerShip.position = beside(scenario.findObject('Harbour'), 0, 3000, 5000);"
                   "trigger event { 'type' => 'Timeout', 'name' => 'PatrolSetsOut' };");
        // The patrol goes from 'waits' to 'flies' to 'fights', and each step is awaited in turn.
        // The frames to skip are set again whenever the condition is asked, so that the haste
        // lasts as long as the wait.
        const auto waitFor = [&](const std::string& story) {
            player.WaitUntil(
                [&] {
                    reader.game.framesToSkip = 20;
                    return reader.IsTrue("patrolStory == '" + story + "'");
                },
                120);
        };
        waitFor("waits");
        // Joining is the player's part: the patrol is at 'waits' before it, and the test then
        // expects 'flies'.
        ASSERT_TRUE(Pilot::Ship().GetAI().JoinWingOf(dynamic_cast<const Ship&>(*Find("Patrol 1"))));
        waitFor("flies");
        // Saved between joining and fighting, since the wing with the player in it and the state
        // of the story both have to come back for the fight to follow.
        reader.SaveAndLoad();
        reader.StepBy(0.07f);
        EXPECT_TRUE(reader.IsTrue("patrolWing.has(scenario.playerShip)"));
        waitFor("fights");
        // Once the fight begins he is no longer under the order of a wing member and can choose
        // his own targets.
        EXPECT_TRUE(reader.IsTrue("count(listPack()) == 3 and scenario.playerShip.ai.order != 'WingMember'"));
        reader.Run("cashBefore = scenario.Player.cash; var raider = 0;"
                   "foreach (listPack() as raider) raider.kill();");
        waitFor("");
        EXPECT_TRUE(reader.IsTrue("scenario.Player.cash >= cashBefore + 500"));
        EXPECT_FALSE(reader.IsTrue("scenario.findTimeout(545)"));
        // A second wing, without the patrol's story. The one task that the player's ship has
        // afterwards is to follow the leader, and no key is pressed for the speed that it reaches
        // below.
        reader.Run("scenario.wing({ scenario.createShip('Ship Kestrel', 'Terna', 'friend', 3, 'Leader'),"
                   " scenario.playerShip }).regroup('wing');");
        player.Wait(3);
        EXPECT_EQ(Pilot::Ship().GetAI().GetTaskCount(), 1);
        reader.Run("var leader = scenario.findObject('Leader');"
                   "leader.position = scenario.playerShip.position + vector(300, 0, 0);"
                   "leader.ai.setTask('Fly', scenario.playerShip.position * 3);");
        player.WaitUntil([] { return Pilot::Ship().GetSpeed() > 300; }, 60);
        reader.JumpTo("Shards");
        // The task may go only after the jump is complete, so the ship has to be loaded before its
        // tasks and its speed mean anything.
        player.WaitUntil([] { return Pilot::Ship().IsLoaded(); });
        player.WaitUntil([] { return Pilot::Ship().GetAI().GetTaskCount() == 0; }, 60);
        EXPECT_LT(Pilot::Ship().GetSpeed(), 1) << "nobody leads him there";
    });
}

// A game that was saved on the ground tells once more that he has landed. He has heard it, and has his crate.
TEST(Story, GreetsWhoeverLandsOnce) {
    PlayStory([](Player& player, Reader& reader) {
        reader.Run("scenario.findObject('Intruder').delete();");
        reader.Begin("OpenWorld", "Free flight");
        // The first landing is right at the place, the second 500 aside, and each has a greeting
        // of its own. As messages are counted by how they begin, the first greeting can't be taken
        // for the second.
        const auto land = [&](const char* aside, const char* greeting) {
            reader.Run("scenario.jump('Terna', scenario.findObject('Ice Works').position + vector(" +
                       std::string(aside) + ", 0, 0), true);");
            const auto countGreetings = [&] {
                return std::ranges::count_if(reader.GetMessages(), [&](const std::string& message) {
                    return message.starts_with(greeting);
                });
            };
            player.WaitUntil([&] { return countGreetings() > 0; }, 60);
            // Melts the crate at once, if one is awaited. The hold has to be empty after loading
            // as well: a crate in it would be a second one, given for the same landing.
            reader.Run(
                "if (crateIsAwaited) trigger event { 'type' => 'Timeout', 'name' => 'CrateHasMelted' };");
            player.Wait(3);
            reader.SaveAndLoad();
            // Long enough for the loaded game to tell of the landing again. A second greeting
            // would make the count 2.
            player.Wait(30);
            EXPECT_TRUE(reader.IsTrue("scenario.playerShip.landed"));
            EXPECT_EQ(countGreetings(), 1) << greeting;
            EXPECT_TRUE(reader.IsTrue("scenario.playerShip.cargo.count == 0"));
            reader.Run("trigger event { 'type' => 'ShipTakeOff', 'ship' => scenario.playerShip };");
            player.Wait(3);
        };
        land("0", "Ice Works: beside the pad");
        land("500", "Ice Works: nobody carries");
    });
}

// One load at a time, however often he asks for work and whoever else lands.
TEST(Story, PaysForOreFromTheRig) {
    PlayStory([](Player& player, Reader& reader) {
        reader.Begin("OpenWorld", "Free flight");
        const auto ask = [&] { reader.Post("Dialog", "FreightWanted"); };
        // Only the event is sent, and the test doesn't fly the ship to the harbour. Sent twice, it
        // must pay once: cashBefore + 1200, not + 2400.
        const auto land = [&] {
            reader.Run("trigger event { 'type' => 'ShipLanded', 'ship' => scenario.playerShip,"
                       " 'site' => scenario.findObject('Harbour') };");
            player.Wait(3);
        };
        ask();
        ask();
        reader.JumpTo("Shards");
        reader.Run("scenario.playerShip.godsMode = 1; cashBefore = scenario.Player.cash;"
                   "scenario.playerShip.position ="
                   " scenario.findObject('Lonely Rig').position + vector(0, 1000, 0);");
        player.WaitUntil([&] { return reader.IsTrue("scenario.playerShip.cargo.count > 0"); }, 60);
        land();
        land();
        EXPECT_TRUE(reader.IsTrue("scenario.Player.cash == cashBefore + 1200"));
        EXPECT_TRUE(reader.IsTrue("scenario.playerShip.cargo.count == 0"));
    });
}

// The same event brings nobody during the race and one stray after it, so it is the race that
// keeps them away. An offer sets race, but isRacing() holds only from the start on.
TEST(Story, LeavesRacersInPeaceAndEndsARaceThatNobodyWins) {
    PlayStory([](Player& player, Reader& reader) {
        reader.Begin("OpenWorld", "Free flight");
        reader.Run("scenario.playerShip.position = beside(scenario.findObject('Ring Road'), 0, 3000, 0);");
        reader.Post("Dialog", "RaceWanted");
        reader.Run("trigger event { 'type' => 'PlayerAtStart' };");
        player.Wait(3);
        reader.Post("Timeout", "SomebodyComes");
        EXPECT_TRUE(reader.IsTrue("isRacing() and countStrays() == 0"));
        reader.Post("Timeout", "RaceTakesTooLong");
        EXPECT_TRUE(reader.IsTrue("not race"));
        reader.Post("Timeout", "SomebodyComes");
        EXPECT_TRUE(reader.IsTrue("countStrays() == 1"));
        reader.Post("Dialog", "RaceWanted");
        EXPECT_TRUE(reader.IsTrue("race and not isRacing()")) << "there is another one";
    });
}

// Before the story ends, each time that he comes by in peace. The next mission doesn't take it from him.
TEST(Story, LeavesTheTrackToWhoeverComesBy) {
    PlayStory([](Player& player, Reader& reader) {
        reader.StepBy(0.02f);
        const auto flyTo = [&](int metres) {
            reader.Run("scenario.playerShip.position = beside(scenario.findObject('Ring Road'), 0, " +
                       std::to_string(metres) + ", 0);");
            player.Wait(5);
        };
        // He comes to 1300 twice, first with a raider after him and then without enemies. Only the
        // second time is he offered a race.
        reader.Run("raider('Thief', 0, beside(scenario.findObject('Ring Road'), 0, 5000, 0),"
                   " scenario.playerShip);");
        flyTo(1300);
        EXPECT_TRUE(reader.IsTrue("not race")) << "in a fight he needs his target";
        reader.Run("scenario.findObject('Thief').delete(); scenario.findObject('Intruder').delete();");
        // On the first visit he starts at 300 and gives up by flying to 15000, then comes back for
        // another offer. On the second he goes no farther than 3000, so that race is still on when
        // the mission begins below.
        for (int visits = 0; visits < 2; ++visits) {
            // The step is ten times as long while he waits, and short again before he is moved, so
            // that little time passes between a move and its check.
            reader.StepBy(0.2f);
            player.WaitUntil([&] { return reader.IsTrue("race and not isRacing()"); });
            reader.StepBy(0.02f);
            reader.Run("scenario.Mara.hangUp();");
            flyTo(300);
            EXPECT_TRUE(reader.IsTrue("isRacing()"));
            if (visits == 0) { // whoever flies away has given up
                flyTo(15000);
                reader.StepBy(0.2f);
                player.WaitUntil([&] { return reader.IsTrue("not race"); });
                reader.StepBy(0.02f);
                reader.Run("scenario.Mara.hangUp();");
            }
            flyTo(3000);
            flyTo(1300);
        }
        reader.Begin("OpenWorld", "Free flight");
        EXPECT_TRUE(reader.IsTrue("isRacing()"));
    });
}

// Without engines it would be a long way home.
TEST(Story, SendsATugForAWreck) {
    PlayStory([](Player& player, Reader& reader) {
        const PlayerClient& phone = *reader.game.phone;
        // This call has to be over before the rest, or MayBeAnswered() below could be true for it
        // and not for the tug.
        player.WaitUntil([&] { return !phone.GetAnswers().empty(); }, 60); // the harbour's first job
        reader.Run("scenario.Mara.hangUp(); scenario.findObject('Intruder').delete();"); // he would come
        reader.Begin("OpenWorld", "Free flight");
        reader.JumpTo("Shards");
        player.WaitUntil([] { return Pilot::Ship().IsLoaded(); });
        reader.StepBy(0.05f);
        const auto wait = [&] { reader.Post("Timeout", "SomebodyComes"); };
        reader.Run("tugIsOffered = true; trigger event { 'type' => 'Dialog', 'name' => 'TugWanted' };");
        player.Wait(5);
        EXPECT_TRUE(reader.IsTrue("scenario.currentWorld == 'Shards' and not tugIsOffered"))
            << "whoever has been mended elsewhere flies by himself";
        reader.Run("trigger event { 'type' => 'PilotAtRig' }; scenario.playerShip.damages[4].armour = 200;"
                   "raider('Thief', 0, beside(scenario.playerShip, 0, 900, 0), scenario.playerShip);");
        // The Thief must have his tasks before they are cleared. Cleared too early, he could still
        // get them and shoot.
        player.WaitUntil(
            [&] { return reader.IsTrue("isWreck() and scenario.findObject('Thief').ai.count > 0"); });
        // The hit is only told, with the Thief as attacker, so the chase begins without a fight
        // and can run out by itself. The same event brings no offer during the chase and a call
        // after it.
        reader.Run("scenario.findObject('Thief').ai.clear();"
                   "trigger event { 'type' => 'ShipHit', 'ship' => scenario.playerShip, 'damage' => 1,"
                   "                'attacker' => scenario.findObject('Thief') };");
        player.Wait(2);
        wait();
        EXPECT_TRUE(reader.IsTrue("isChased() and not tugIsOffered"));
        player.WaitUntil([&] { return reader.IsTrue("not isChased()"); }, 120); // he hangs still
        wait();
        player.WaitUntil([&] { return phone.MayBeAnswered(); }, 60);
        reader.Run("scenario.wing({ scenario.createShip('Ship Kestrel', 'Terna', 'friend', 3, 0,"
                   " beside(scenario.findObject('Harbour'), 900, 900, 900), 'Leader'), scenario.playerShip })"
                   ".regroup('wing');"); // which would take him out of the dock again
        player.Press(reader.game.actionBindings->FindFreeDigits()[0]);
        player.WaitUntil([&] { return reader.IsTrue("isset scenario.room"); }, 60);
        player.Wait(3);
        EXPECT_TRUE(reader.IsTrue("scenario.currentWorld == 'Terna' and not tugIsOffered"));
        EXPECT_TRUE(reader.IsTrue("not oreIsOnBoard")) << "it takes the freight, too";
    });
}

TEST(Story, PullsUpWhoeverAsksFromTheGround) {
    PlayStory([](Player& player, Reader& reader) {
        const auto ask = [&] { reader.Post("Dialog", "LiftWanted"); };
        const std::string isAtHarbour =
            "(scenario.findObject('Harbour').position - scenario.playerShip.position).length < 20000";
        reader.Run("scenario.playerShip.position = scenario.playerShip.position * 1.01;");
        ask();
        EXPECT_FALSE(reader.IsTrue(isAtHarbour)) << "there he flies by himself";
        reader.Run("scenario.playerShip.position = scenario.findObject('Greenhouse').position * 1.0005;");
        ask();
        player.WaitUntil([&] { return reader.IsTrue(isAtHarbour); }, 60);
        EXPECT_TRUE(reader.IsTrue(isAtHarbour));
    });
}
