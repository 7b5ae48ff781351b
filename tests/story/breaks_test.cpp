/*
 * Plays through several pauses in one long story: a script calls nextMission, time passes, and the
 * title shows whether the next mission has begun. Landings and take-offs are only announced by
 * events, while the phone is answered with a key or left unanswered. Each stage goes on from the
 * mission in which the one before has ended, so their order can't be changed.
 */
#include "people/phone.h"
#include "tests/story/reader.h"

// Between two missions: the next one comes when the player is ready for it.

TEST(Story, WaitsForWhoeverCatchesHisBreath) {
    PlayStory([](Player& player, Reader& reader) {
        reader.Run("scenario.findObject('Intruder').delete();");
        player.WaitUntil([&] { return reader.game.phone->MayBeAnswered(); }, 60); // the harbour's first job
        reader.Run("scenario.Mara.hangUp(); scenario.playerShip.godsMode = 1;");
        reader.StepBy(0.1f);
        // Ten frames make a second only at the step of 0.1 set above: watch(60) waits for 600
        // frames. Another step needs another factor.
        const auto watch = [&](int seconds) {
            reader.game.framesToSkip = 10 * static_cast<std::uint32_t>(seconds);
            player.Wait(10 * seconds);
        };
        const auto tell = [&](const char* event) {
            reader.Run("trigger event { 'type' => '" + std::string(event) +
                       "', 'ship' => scenario.playerShip, 'site' => scenario.findObject('Free Port') };");
        };

        tell("ShipLanded");
        reader.Run("nextMission('Missions/Escort.n5c', 2);");
        watch(60);
        reader.SaveAndLoad();
        // Set again after loading, since watch counts on this step.
        reader.StepBy(0.1f);
        watch(120);
        EXPECT_TRUE(reader.GetTitle().starts_with("Mission 1")) << "he still stands on the deck";
        tell("ShipTakeOff");
        watch(15);
        EXPECT_TRUE(reader.GetTitle().starts_with("Mission 1"))
            << "that was no break, but his customer's deck";
        // The landing before nextMission didn't count, however long he stayed. This one comes
        // after it, so two seconds on the deck are enough.
        tell("ShipLanded");
        watch(2);
        tell("ShipTakeOff");
        watch(15);
        EXPECT_TRUE(reader.GetTitle().starts_with("Mission 3")) << reader.GetTitle();

        reader.Run("scenario.playerShip.godsMode = 1; scenario.mission.tasks.add('Look after yourself.');"
                   "scenario.mission.tasks[1].state = 'done'; nextMission('Missions/Rig.n5c', 2);");
        reader.game.clock.fixedStepMode = false; // her words take their time
        player.WaitUntil([&] { return reader.game.phone->MayBeAnswered(); }, 60);
        reader.game.clock.fixedStepMode = true;
        EXPECT_TRUE(reader.GetTitle().starts_with("Mission 3")) << reader.GetTitle();
        const std::vector<MissionTask>& tasks = reader.game.scenario->GetMission()->goals;
        // ASSERT leaves the lambda here, since tasks[0] couldn't be read from an empty list.
        ASSERT_EQ(tasks.size(), 2) << "what nobody can do any more is gone";
        EXPECT_EQ(tasks[0].state, MissionTask::Done);
        player.Press(reader.game.actionBindings->FindFreeDigits()[0]); // he is ready
        player.WaitUntil([&] { return reader.GetTitle().starts_with("Mission 4"); }, 60);

        reader.Run("nextMission('Missions/Ground.n5c', 2);");
        reader.game.clock.fixedStepMode = false;
        player.WaitUntil([&] { return reader.game.phone->MayBeAnswered(); }, 60);
        reader.game.clock.fixedStepMode = true;
        reader.Run("endLater(0.1);");
        player.Wait(5);
        EXPECT_EQ(reader.game.phone->GetLine(), Client::Line::Connected) << "he is about to answer";
        reader.game.phone->HangUp();
        watch(240);
        EXPECT_TRUE(reader.GetTitle().starts_with("Mission 4")) << "he hasn't said that he is ready";

        reader.Run("nextMission('Missions/Cruiser.n5c', 2);"
                   "scenario.setSelectedObject(scenario.findObject('Free Port'));");
        watch(60);
        EXPECT_TRUE(reader.GetTitle().starts_with("Mission 4")) << reader.GetTitle();
        // The two waits bound the pause: after 60 seconds the old mission still runs, after 150
        // the new one has begun by itself.
        watch(90); // he neither docks nor answers
        EXPECT_TRUE(reader.GetTitle().starts_with("Mission 7")) << reader.GetTitle();
        EXPECT_TRUE(reader.IsTrue("scenario.findObject('Free Port').isTarget")) << "he has chosen it";
    });
}
