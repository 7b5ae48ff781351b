#include "tests/story/reader.h"

// Missions 2 and 3: a crate of ice, and a freighter on her way to the gate.

static void BeginEscort(Reader& reader) { // unhurt, beside the freighter
    reader.Begin("Escort", "Mission 3");
    reader.StepBy(0.1f);
    reader.Run("scenario.playerShip.godsMode = 1; scenario.playerShip.position ="
               " scenario.findObject('Patience').position + vector(0, 300, 0);");
}

// The shop buys everything, and without the crate nobody has to wait until it would have melted.
TEST(Story, HasAnotherCrateForWhoeverHasSoldTheIce) {
    PlayStory([](Player& player, Reader& reader) {
        reader.Begin("Delivery", "Mission 2");
        reader.StepBy(0.1f);
        const auto deliver = [&](const std::string& crate) {
            reader.Run(
                "scenario.mission.tasks.add('Bring the ice.', true, true, true); iceIsAwaited = true;" +
                crate +
                "trigger event { 'type' => 'ShipLanded', 'ship' => scenario.playerShip,"
                " 'site' => scenario.findObject('Free Port') };");
            player.Wait(3);
            reader.Run("trigger event { 'type' => 'ShipTakeOff', 'ship' => scenario.playerShip };");
            return reader.IsTrue("scenario.mission.tasks[1].state == 'done'");
        };
        EXPECT_FALSE(deliver(""));
        player.WaitUntil([&] { return reader.game.scenario->GetMission()->goals.size() == 1; }, 60);
        EXPECT_TRUE(reader.GetTitle().starts_with("Mission 2"));
        reader.game.WaitForSaves(); // which are told, too
        const std::size_t before = reader.GetMessages().size();
        reader.Run(
            "scenario.playerShip.cargo.add('Ice', 1);"
            "trigger event { 'type' => 'Timeout', 'name' => 'LookAtIce' };"
            "trigger event { 'type' => 'Timeout', 'name' => 'ExplainPort' };"); // nothing is marked now
        player.Wait(3);
        EXPECT_EQ(reader.GetMessages().size(), before) << "the last try is over";
        EXPECT_TRUE(deliver(""));
    });
}

// By time and with each hit, also in a loaded game. The raider who is still there drinks half of what is
// left.
TEST(Story, MeltsTheIceThatIsShaken) {
    PlayStory([](Player& player, Reader& reader) {
        reader.Run("scenario.findObject('Intruder').delete();");
        reader.Begin("Delivery", "Mission 2");
        reader.StepBy(0.1f);
        reader.Run("scenario.mission.tasks.add('Bring the ice.', true, true, true); awaitIce();"
                   "scenario.playerShip.cargo.add('Ice', 1);");
        const auto seeIce = [&] {
            const auto& gauges = reader.game.scenario->GetMission()->gauges;
            return gauges.empty() ? 0 : gauges[0].part;
        };
        EXPECT_EQ(seeIce(), 1);
        player.Wait(60);
        const float before = seeIce();
        EXPECT_LT(before, 1);
        reader.Run("trigger event { 'type' => 'ShipHit', 'ship' => scenario.playerShip, 'damage' => 50 };");
        player.Wait(3);
        EXPECT_NEAR(seeIce(), before - 0.3f, 0.02f);

        reader.SaveAndLoad();
        reader.StepBy(0.1f);
        EXPECT_NEAR(seeIce(), before - 0.3f, 0.03f);
        reader.Run("raider('Thirst 1', 0, beside(scenario.playerShip, 0, 900, 0), scenario.playerShip);"
                   "iceLeft = 0.5; cashBefore = scenario.Player.cash;"
                   "trigger event { 'type' => 'ShipLanded', 'ship' => scenario.playerShip,"
                   " 'site' => scenario.findObject('Free Port') };");
        player.Wait(3);
        EXPECT_TRUE(reader.IsTrue("scenario.Player.cash == cashBefore + 150"));
        EXPECT_EQ(seeIce(), 0);

        // What he has left in the shop neither melts nor breaks, and no raider asks for it.
        reader.Run("deleteAll('Thirst', 1); awaitIce();");
        reader.Post("Timeout", "SomebodyIsThirsty");
        reader.Run("trigger event { 'type' => 'ShipHit', 'ship' => scenario.playerShip, 'damage' => 50 };");
        player.Wait(60);
        EXPECT_TRUE(reader.IsTrue("iceLeft == 1 and not scenario.findObject('Thirst 1')"));
        EXPECT_EQ(seeIce(), 0);

        reader.Run("scenario.playerShip.cargo.add('Ice', 1); var i = 0; for (i = 0; i < 2; i = i + 1)"
                   " trigger event { 'type' => 'ShipHit', 'ship' => scenario.playerShip, 'damage' => 400 };");
        player.Wait(3);
        EXPECT_TRUE(reader.IsTrue("triesLost == 1")) << "both hits have melted the last of it";
    });
}

// She waits beside the harbour, where whoever wants a better gun flies past her.
TEST(Story, LetsThePlayerIntoTheShopBeforeTheEscort) {
    PlayStory([](Player& player, Reader& reader) {
        const auto hasLeft = [&] {
            return reader.IsTrue("scenario.findObject('Patience').ai.order == 'FlyPath'");
        };
        reader.StepBy(0.1f);
        reader.Run("scenario.playerShip.position = beside(scenario.findObject('Harbour'), 900, 300, 9000);");
        reader.Begin("Escort", "Mission 3");
        reader.Run("scenario.enableAllEnters(true);"
                   "scenario.playerShip.ai.setTask('Dock', scenario.findObject('Harbour'));"
                   "scenario.playerShip.position = beside(scenario.findObject('Harbour'), 900, 300, 2400);");
        player.Wait(70);
        EXPECT_FALSE(hasLeft());
        reader.Run("scenario.playerShip.ai.clear();");
        player.Wait(70);
        EXPECT_TRUE(hasLeft());
    });
}

// Whomever the player hits leaves the freighter alone, but not for ever. In the end she flies through the
// gate.
TEST(Story, HasRaidersWhoWantTheFreighter) {
    PlayStory([](Player& player, Reader& reader) {
        reader.Run("scenario.findObject('Intruder').delete();");
        BeginEscort(reader);
        player.WaitUntil([&] { return reader.IsTrue("scenario.findObject('Raider 1')"); }, 120);
        reader.Run(
            "scenario.findObject('Patience').godsMode = 1; scenario.findObject('Raider 1').godsMode = 1;");
        const auto hunts = [](const char* name) { return IsHunting("Raider 1", name); };
        player.WaitUntil([&] { return hunts("Patience"); }, 60);
        reader.Run("trigger event { 'type' => 'ShipHit', 'ship' => scenario.findObject('Raider 1'),"
                   " 'attacker' => scenario.playerShip, 'damage' => 1 };");
        player.WaitUntil([&] { return hunts("PlayerShip"); }, 60);
        player.WaitUntil([&] { return hunts("Patience"); }, 60);

        reader.Post("Timeout", "SecondRaiders");
        reader.Run("deleteAll('Raider', 5);");
        player.WaitUntil([&] { return reader.game.IsCutScene(); }, 60);
        EXPECT_TRUE(reader.IsTrue("scenario.findObject('Patience')"));
        player.WaitUntil([&] { return !reader.game.IsCutScene(); }, 60);
        EXPECT_FALSE(reader.IsTrue("scenario.findObject('Patience')"));
    });
}

// Raiders who came while he is away would wait for him where he is, without the freighter.
TEST(Story, KeepsRaidersForWhoeverLeavesTheEscort) {
    PlayStory([](Player& player, Reader& reader) {
        GameApp& game = reader.game;
        const auto raiderIsThere = [&] { return reader.IsTrue("scenario.findObject('Raider 1')"); };
        BeginEscort(reader);
        player.Wait(20);
        reader.JumpTo("Shards");
        game.framesToSkip = 200; // the first of them would have come
        player.Wait(200);
        EXPECT_FALSE(raiderIsThere());
        reader.Run("scenario.findObject('Patience').delete();"); // she has slipped through, too
        player.Wait(2);
        reader.Run("scenario.createShip('Ship Mule', 'Shards', 'friend', 1, 0,"
                   " scenario.playerShip.position + vector(0, 900, 0), 'Patience');");
        player.WaitUntil(
            [&] {
                const dmLocationObject* const freighter = game.world->FindObject("Patience");
                return freighter && freighter->location->Name == "Terna";
            },
            120);
        EXPECT_TRUE(reader.GetTitle().starts_with("Mission 3"));
        reader.JumpTo("Terna");
        player.WaitUntil(raiderIsThere, 120);
    });
}

// The second half of the raiders was on its way to the freighter that is lost.
TEST(Story, SendsNobodyAfterTheNextFreighterBeforeThePlayerIsThere) {
    PlayStory([](Player& player, Reader& reader) {
        GameApp& game = reader.game;
        BeginEscort(reader);
        player.WaitUntil([&] { return reader.IsTrue("scenario.findObject('Raider 1')"); }, 120);
        // A ship goes when it is loaded, which takes its time however quickly that of the game passes.
        const auto loseFreighter = [&] {
            const auto isThere = [&] { return reader.IsTrue("scenario.findObject('Patience')"); };
            reader.Run("scenario.findObject('Patience').kill();");
            reader.StepBy(0.001f);
            player.WaitUntil([&] { return !isThere(); }, 120);
            reader.StepBy(0.1f);
            player.WaitUntil(isThere, 120);
        };
        reader.Run("scenario.playerShip.position = scenario.playerShip.position + vector(0, 50000, 0);");
        loseFreighter();
        game.framesToSkip = 800;
        player.Wait(800);
        EXPECT_FALSE(reader.IsTrue("scenario.findObject('Raider 3')"));
        reader.Post("Timeout", "SecondRaiders");
        EXPECT_TRUE(reader.IsTrue("scenario.findObject('Raider 4')"));
        EXPECT_FALSE(reader.IsTrue("scenario.findObject('Raider 5')")) << "he has lost to three";
        EXPECT_TRUE(reader.IsTrue("scenario.findObject('The Best').enterEnabled"))
            << "missions close no bars";
        EXPECT_TRUE(reader.IsTrue("scenario.findObject('Free Port').godsMode"))
            << "whoever shoots it needs it still";
        EXPECT_TRUE(reader.IsTrue("scenario.relaxedNoFuel")) << "whoever has none left limps home";

        // Whoever has lost two isn't alone any more.
        EXPECT_FALSE(reader.IsTrue("scenario.findObject('Escort 1')"));
        loseFreighter();
        ASSERT_TRUE(reader.IsTrue("scenario.findObject('Escort 1')"));
        reader.Run("scenario.findObject('Escort 1').godsMode = 1;" // or there may be nobody to ask
                   "raider('Raider 1', 0, beside(scenario.findObject('Patience'), 900, 0, 900),"
                   " scenario.findObject('Patience'));");
        // He lets those be who can't fly any more.
        player.WaitUntil(
            [&] {
                return reader.IsTrue("not scenario.findObject('Raider 1') or"
                                     " scenario.findObject('Raider 1').systems.autopilot.damaged");
            },
            300);

        // Nor later, when his guard has lost the autopilot and the way.
        const auto isAtWork = [&] {
            return reader.IsTrue("scenario.findObject('Escort 1').world == 'Terna' and"
                                 " not scenario.findObject('Escort 1').systems.autopilot.damaged");
        };
        reader.Run("scenario.findObject('Escort 1').godsMode = 0;"
                   "scenario.findObject('Escort 1').damages[0].armour = 230;");
        player.Wait(5);
        EXPECT_FALSE(isAtWork());
        reader.Run("scenario.findObject('Escort 1').jump('Shards', vector(20000, 900, 0));");
        loseFreighter();
        player.WaitUntil(isAtWork, 60);
    });
}
