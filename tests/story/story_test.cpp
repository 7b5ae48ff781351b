#include "engine/script/vm.h"
#include "mission/mission.h"
#include "mission/scenario.h"
#include "tests/games/pilot.h"
#include "universe/location.h"
#include "world/location.h"
#include "world/world.h"

namespace {

struct Chapter {
    const char* title;
    const char* place; // where it is decided
    const char* deed;  // what the player does there, again and again until it is over
};

constexpr char ShootAll[] =
    "var thing = 0; foreach (scenario.objects as thing) if (thing.hostility == 'enemy') thing.kill();";

const Chapter chapters[] = {
    {"Mission 1", "Terna", ShootAll},
    {"Mission 2", "Terna", "scenario.startMission('Missions/Escort.n5c', 0);"},
    {"Mission 3", "Terna",
     "scenario.playerShip.position = scenario.findObject('Patience').position + vector(0, 300, 0);"
     "var thing = 0; foreach (scenario.objects as thing) if (thing.hostility == 'enemy') thing.kill();"},
    {"Mission 4", "Shards", ShootAll},
    {"Mission 5", "Terna", ShootAll},
    {"Mission 6", "Terna",
     "scenario.playerShip.position = scenario.findObject('Harbour').position + vector(0, 5000, 0);"
     "var thing = 0; foreach (scenario.objects as thing) if (thing.hostility == 'enemy') thing.kill();"},
    {"Free flight", "Terna", nullptr},
};

} // namespace

// From the first mission to the last one, each saved and loaded in its middle.
TEST(Story, LeadsFromMissionToMission) {
    const Boxes boxes;
    PlayTarn([&](Player& player) {
        Pilot pilot(player);
        GameApp& game = pilot.Game();
        pilot.StartNewGame();
        const auto title = [&] {
            return std::string(game.scenario ? game.scenario->GetMissionTitle().View() : "");
        };
        for (const Chapter& chapter : chapters) {
            SCOPED_TRACE(chapter.title);
            player.WaitUntil([&] { return title().starts_with(chapter.title); }, 200);
            player.Wait(20);
            player.Press(game.actionBindings->FindKeyForAction(Action::QuickSave));
            player.Press(game.actionBindings->FindKeyForAction(Action::QuickLoad));
            pilot.WaitForGame();
            game.clock.fixedStepMode = true;
            game.clock.fixedStep = 0.2f;
            ASSERT_TRUE(title().starts_with(chapter.title)) << title();
            game.vm->RunString("scenario.playerShip.godsMode = 1;");
            for (int tries = 0; tries < 100 && chapter.deed && title().starts_with(chapter.title); ++tries) {
                const bool isThere = game.starSystem->GetDescription()->Name == chapter.place;
                game.vm->RunString(isThere ? chapter.deed
                                           : "scenario.jump('" + std::string(chapter.place) +
                                                 "', scenario.playerShip.position);");
                player.Wait(10);
            }
            // Nobody saves while he falls to the ground.
            game.vm->RunString("scenario.playerShip.position = scenario.playerShip.position * 1.1;");
        }
    });
    EXPECT_EQ(boxes.said, "");
}

// The last fight opens with a film, which the player may skip.
TEST(Story, ShowsTheHarbour) {
    PlayTarn([&](Player& player) {
        Pilot pilot(player);
        GameApp& game = pilot.Game();
        pilot.StartNewGame();
        player.WaitUntil([&] { return !game.scenario->GetMissionTitle().IsEmpty(); });
        game.vm->RunString("scenario.playerShip.position = scenario.findObject('Harbour').position"
                           " + vector(0, 9000, 0);");
        player.Wait(5);
        game.vm->RunString("scenario.startMission('Missions/LastFight.n5c', 0);"); // he is there already
        player.WaitUntil([&] { return game.IsCutScene(); });
        game.clock.fixedStepMode = true;
        game.clock.fixedStep = 0.1f;
        player.Wait(20);
        player.Photograph("harbour.png");
        player.Press(Player::Space);
        EXPECT_FALSE(game.IsCutScene());
    });
}

// The escort ends beside the gate, and a fight may lead through it.
TEST(Story, GoesOnForWhoeverIsInTheShardsAlready) {
    const Boxes boxes;
    PlayTarn([&](Player& player) {
        Pilot pilot(player);
        GameApp& game = pilot.Game();
        pilot.StartNewGame();
        player.WaitUntil([&] { return !game.scenario->GetMissionTitle().IsEmpty(); });
        game.vm->RunString("scenario.jump('Shards', scenario.playerShip.position);");
        player.WaitUntil(
            [&] { return game.starSystem && game.starSystem->GetDescription()->Name == "Shards"; });
        game.vm->RunString("scenario.startMission('Missions/Rig.n5c', 0);");
        player.WaitUntil([&] { return game.scenario->GetMissionTitle().View().starts_with("Mission 4"); });
        player.WaitUntil([&] { return game.scenario->GetMission()->goals.size() == 2; });
    });
    EXPECT_EQ(boxes.said, "");
}

// Raiders who came while he is away would wait for him where he is, without the freighter.
TEST(Story, KeepsRaidersForWhoeverLeavesTheEscort) {
    const Boxes boxes;
    PlayTarn([&](Player& player) {
        Pilot pilot(player);
        GameApp& game = pilot.Game();
        pilot.StartNewGame();
        const auto raiderIsThere = [&] {
            game.vm->RunString("answer = 0; if (scenario.findObject('Raider 1')) answer = 1;");
            return game.vm->GetGlobalTable().Member("answer").GetNumber() == 1;
        };
        const auto jump = [&](const std::string& place) {
            game.vm->RunString("scenario.jump('" + place + "', scenario.playerShip.position);");
            player.WaitUntil(
                [&] { return game.starSystem && game.starSystem->GetDescription()->Name == place; }, 120);
        };
        player.WaitUntil([&] { return !game.scenario->GetMissionTitle().IsEmpty(); });
        game.vm->RunString("scenario.startMission('Missions/Escort.n5c', 0);");
        player.WaitUntil([&] { return game.scenario->GetMissionTitle().View().starts_with("Mission 3"); });
        game.clock.fixedStepMode = true;
        game.clock.fixedStep = 0.1f;
        game.vm->RunString("scenario.playerShip.godsMode = 1; scenario.playerShip.position ="
                           " scenario.findObject('Patience').position + vector(0, 300, 0);");
        player.Wait(20);
        jump("Shards");
        game.framesToSkip = 200; // the first of them would have come
        player.Wait(200);
        EXPECT_FALSE(raiderIsThere());
        game.vm->RunString("scenario.findObject('Patience').delete();"); // she has slipped through, too
        player.Wait(2);
        game.vm->RunString("scenario.createShip('Ship Mule', 'Shards', 'friend', 1, 0,"
                           " scenario.playerShip.position + vector(0, 900, 0), 'Patience');");
        player.WaitUntil(
            [&] {
                const dmLocationObject* const freighter = game.world->FindObject("Patience");
                return freighter && freighter->location->Name == "Terna";
            },
            120);
        EXPECT_TRUE(game.scenario->GetMissionTitle().View().starts_with("Mission 3"));
        jump("Terna");
        player.WaitUntil(raiderIsThere, 120);
    });
    EXPECT_EQ(boxes.said, "");
}

// The second half of the raiders was on its way to the freighter that is lost.
TEST(Story, SendsNobodyAfterTheNextFreighterBeforeThePlayerIsThere) {
    const Boxes boxes;
    PlayTarn([&](Player& player) {
        Pilot pilot(player);
        GameApp& game = pilot.Game();
        pilot.StartNewGame();
        const auto isTrue = [&](const std::string& condition) {
            game.vm->RunString("answer = 0; if (" + condition + ") answer = 1;");
            return game.vm->GetGlobalTable().Member("answer").GetNumber() == 1;
        };
        player.WaitUntil([&] { return !game.scenario->GetMissionTitle().IsEmpty(); });
        game.vm->RunString("scenario.startMission('Missions/Escort.n5c', 0);");
        player.WaitUntil([&] { return game.scenario->GetMissionTitle().View().starts_with("Mission 3"); });
        game.clock.fixedStepMode = true;
        game.clock.fixedStep = 0.1f;
        game.vm->RunString("scenario.playerShip.godsMode = 1; scenario.playerShip.position ="
                           " scenario.findObject('Patience').position + vector(0, 300, 0);");
        player.WaitUntil([&] { return isTrue("scenario.findObject('Raider 1')"); }, 120);
        game.vm->RunString("scenario.findObject('Patience').kill(); scenario.playerShip.position ="
                           " scenario.playerShip.position + vector(0, 50000, 0);");
        player.Wait(5);
        player.WaitUntil([&] { return isTrue("scenario.findObject('Patience')"); }, 120);
        game.framesToSkip = 800;
        player.Wait(800);
        EXPECT_FALSE(isTrue("scenario.findObject('Raider 3')"));
        EXPECT_TRUE(isTrue("scenario.findObject('The Best').enterEnabled")) << "missions close no bars";
        EXPECT_TRUE(isTrue("scenario.findObject('Free Port').godsMode"))
            << "whoever shoots it needs it still";
    });
    EXPECT_EQ(boxes.said, "");
}

// What a profile says of armour also chooses the pilots.
TEST(Story, SendsBetterPilotsToWhoeverWantsItHard) {
    PlayTarn([&](Player& player) {
        Pilot pilot(player);
        GameApp& game = pilot.Game();
        pilot.StartNewGame();
        for (int difficulty = 0; difficulty < 3; ++difficulty) {
            WriteProfileString(game.GetProfileSettingsPath(), "Game", "Difficulty",
                               std::to_string(difficulty));
            game.ApplyDifficulty();
            game.vm->RunString("hardness = getHardness();");
            EXPECT_EQ(game.vm->GetGlobalTable().Member("hardness").GetNumber(), difficulty);
        }
    });
}
