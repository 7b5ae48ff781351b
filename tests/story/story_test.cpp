/*
 * Plays the story's missions in the running game and checks what is saved, marked, mended, heard
 * and shot at on the way. Apart from the last test, which only searches the mission scripts' text,
 * each one hands PlayStory a function that gets a player and a reader. Scripts given to reader.Run
 * bring about a situation, the player's Wait and WaitUntil let the game go on, and then titles,
 * script conditions, save files or the game's own objects are looked at. Nothing a script sets off
 * is taken to be there at once, so the waits between steps are part of each test.
 */
#include "app/loading_screen.h"
#include "app/screen_shot_maker.h"
#include "engine/render/device.h"
#include "game/hud.h"
#include "game/save_picture.h"
#include "mission/scenario_music.h"
#include "people/phone.h"
#include "platform/files.h"
#include "ships/ship_docking.h"
#include "tests/story/reader.h"

#include <map>
#include <regex>

namespace {

// One step of the story test. The title is only a beginning that the shown title must have, and a
// deed of nullptr means that there is nothing to win.
struct Chapter {
    const char* title;
    const char* place; // where it is decided
    const char* deed;  // what the player does there, again and again until it is over
};

// Each run kills the enemies that are there at that moment. Those who come later fall to the next
// try.
constexpr char ShootAll[] =
    "var thing = 0; foreach (scenario.objects as thing) if (thing.hostility == 'enemy') thing.kill();";

// In the order of the story, since the test waits for one title after the other. A deed must bear
// being run many times: that of Mission 3 looks whether the Patience is there before it flies to
// her, and that of Mission 8 brings the guests aboard on its first run only, then ends timeout 546
// early whenever it finds it.
const Chapter chapters[] = {
    {"Mission 1", "Terna", ShootAll},
    {"Mission 2", "Terna", "scenario.startMission('Missions/Escort.n5c', 0);"},
    {"Mission 3", "Terna",
     "if (scenario.findObject('Patience')) scenario.playerShip.position ="
     " scenario.findObject('Patience').position + vector(0, 300, 0);"
     "var thing = 0; foreach (scenario.objects as thing) if (thing.hostility == 'enemy') thing.kill();"},
    {"Mission 4", "Shards",
     "scenario.playerShip.position = beside(scenario.findObject('Lonely Rig'), 0, 900, 0);"
     "var thing = 0; foreach (scenario.objects as thing) if (thing.hostility == 'enemy') thing.kill();"},
    {"Mission 5", "Terna", ShootAll},
    {"Mission 6", "Terna",
     "scenario.playerShip.position = scenario.findObject('Harbour').position + vector(0, 5000, 0);"
     "var thing = 0; foreach (scenario.objects as thing) if (thing.hostility == 'enemy') thing.kill();"},
    {"Mission 7", "Cinder", ShootAll},
    {"Mission 8", "Terna",
     "if (not guestsAreOnBoard) { guestsAreOnBoard = true; scenario.mission.tasks.add('Home.', true, true);"
     " trigger event { 'type' => 'WorldChange', 'to' => 'Terna' }; }"
     " else if (scenario.findTimeout(546)) { stopTimeout(546);"
     " trigger event { 'type' => 'Timeout', 'name' => 'GlassIsEmpty' }; }"},
    {"Free flight", "Terna", nullptr},
};

} // namespace

// From the first mission to the last one, each saved and loaded in its middle.
TEST(Story, LeadsFromMissionToMission) {
    PlayStory([](Player& player, Reader& reader) {
        GameApp& game = reader.game;
        for (const Chapter& chapter : chapters) {
            // Names the chapter in whatever fails below, as all chapters share the same lines.
            SCOPED_TRACE(chapter.title);
            player.WaitUntil([&] { return reader.GetTitle().starts_with(chapter.title); }, 200);
            player.Wait(20);
            reader.SaveAndLoad();
            reader.StepBy(0.2f);
            // A failure here leaves the whole function, so no later chapter is played from a wrong
            // state.
            ASSERT_TRUE(reader.GetTitle().starts_with(chapter.title)) << reader.GetTitle();
            // Set again in each chapter after its load, so the deeds don't depend on whether a
            // saved game keeps it.
            reader.Run("scenario.playerShip.godsMode = 1;");
            // Ends as soon as the title changes, at once for a chapter without a deed, and after
            // 100 tries at the latest. Then it is the next chapter's wait for its title that shows
            // whether the mission was won.
            for (int tries = 0; tries < 100 && chapter.deed && reader.GetTitle().starts_with(chapter.title);
                 ++tries) {
                // A deed counts on the objects of its own place, so a try that finds the player
                // elsewhere is spent on the jump, and the deed follows in a later one.
                const bool isThere = game.starSystem->GetDescription()->Name == chapter.place;
                // The ship keeps its direction from the centre and only its distance is chosen:
                // from (0, 0, 7000000) a jump to Terna leads to (0, 0, 6600000).
                reader.Run(isThere ? chapter.deed
                                   : "scenario.jump('" + std::string(chapter.place) +
                                         "', vector_normal(scenario.playerShip.position) * " +
                                         (chapter.place == std::string("Cinder") ? "130000000" : "6600000") +
                                         ");"); // above the ground, or the clouds
                game.framesToSkip = 9;
                player.Wait(10);
                // The game stands still until this is clicked, and the title would not change in
                // the tries that are left.
                if (game.inGame && game.IsPaused()) // by the results
                    player.Click(*FindButton(game.hudMenu->GetSystem(), "Go on"));
            }
            // Nobody saves while he falls to the ground.
            reader.Run("scenario.playerShip.position = scenario.playerShip.position * 1.1;");
        }
    });
}

// Whoever loses his first fight needn't begin anew.
TEST(Story, SavesTheFirstMissionAsItBegins) {
    PlayStory([](Player& player, Reader& reader) {
        GameApp& game = reader.game;
        // The picture is looked at only when no request to save is left waiting.
        player.WaitUntil([&] { return game.requests.save.name.empty(); });
        IDirect3DTexture9* const picture = game.screenShotMaker->GetPicture();
        void* bits = nullptr;
        UINT pitch = 0;
        // Without the lock there would be no bits to read below, so the test must stop here.
        ASSERT_EQ(DevLockTexture(picture, 0, bits, pitch), 0);
        // Rows are pitch bytes apart, which may be more than their pixels need. The first byte of
        // the last row is the blue part of its first pixel.
        const auto* const lastRow = static_cast<const std::uint8_t*>(bits) + (SavePictureSize - 1) * pitch;
        EXPECT_GT(lastRow[0], 50) << "the planet is blue";
        DevUnlockTexture(picture, 0);

        reader.StepBy(0.1f);
        reader.Run("scenario.playerShip.kill();");
        // The menu comes up some time after the death, and only then is the saved game loaded.
        player.WaitUntil([&] { return game.menu != nullptr; }, 60);
        reader.pilot.Load(reader.pilot.SaveNamed("Harbour watch"));
        reader.pilot.WaitForGame();
        EXPECT_TRUE(reader.GetTitle().starts_with("Mission 1"));
        // The Intruder is there again, so the fight can be fought from its beginning.
        EXPECT_TRUE(reader.IsTrue("scenario.findObject('Intruder')"));
    });
}

// Whoever has won needn't win again, also when he dies before the next mission begins.
TEST(Story, SavesEachVictory) {
    PlayStory([](Player& player, Reader& reader) {
        GameApp& game = reader.game;
        // The victory has to fall into the talk, or the check for an idle phone after loading
        // would prove nothing.
        player.WaitUntil([&] { return !game.phone->GetAnswers().empty(); }, 60); // he talks about his task
        reader.StepBy(0.1f);
        reader.Run("scenario.findObject('Intruder').kill();");
        // Time for the victory to be noticed and saved while he still lives.
        player.Wait(20);
        reader.Run("scenario.playerShip.kill();");
        // A loop instead of WaitUntil, because the title must be right at every step until the
        // menu appears and not just at the end.
        for (; !game.menu; player.Wait())
            EXPECT_TRUE(reader.GetTitle().starts_with("Mission 1")) << "nothing begins for the dead";
        reader.pilot.Load(reader.pilot.SaveNamed("Won"));
        reader.pilot.WaitForGame();
        player.Wait(20);
        EXPECT_EQ(game.phone->GetLine(), Client::Line::Idle) << "the talk was over";
        // The victory counts although he died after it: the loaded game goes on to the next
        // mission by itself.
        player.WaitUntil([&] { return reader.GetTitle().starts_with("Mission 2"); }, 60);

        // Whoever rams the last one dies with him.
        reader.Run("scenario.playerShip.kill(); nextMission('Missions/Rig.n5c', 0);");
        // The next mission was asked for in the same script as the death. Were it to begin with a
        // new ship, that would show by now.
        player.Wait(20);
        EXPECT_TRUE(Pilot::Ship().destroyed);
    });
}

// Whoever is shot down after a visit to the shop needn't go there again, nor die again as soon as he loads
// the game.
TEST(Story, SavesWhoeverLeavesAStationUnlessHeIsShotAt) {
    PlayStory([](Player& player, Reader& reader) {
        // Two saves are followed: one that a script asks for in a fight, and one that is made on
        // leaving a station.
        const std::string file = reader.pilot.SaveNamed("Last stop"), fight = reader.pilot.SaveNamed("Fight");
        // Saves that are still under way are waited for first, so that the answer doesn't depend
        // on how fast they are written.
        const auto isThere = [&](const std::string& saved) {
            reader.game.WaitForSaves();
            return FileExists(saved);
        };
        const auto isSaved = [&] { return isThere(file); };
        reader.StepBy(0.1f);
        // The hit comes before the wish to save, so that the wish is made under fire.
        reader.Run("trigger event { 'type' => 'ShipHit', 'ship' => scenario.playerShip, 'damage' => 1 };");
        player.Wait(2);
        reader.Run("keep('Fight');");
        player.Wait(20);
        EXPECT_FALSE(isThere(fight));
        // Nobody asks a second time: the save was put off by the hit, not dropped.
        player.WaitUntil([&] { return isThere(fight); }, 60);

        // Hit and take-off are in one script, so no time passes between them and he leaves the
        // station under fire. The Intruder goes first, lest his own shots prolong the fight.
        reader.Run("scenario.findObject('Intruder').delete();"
                   "trigger event { 'type' => 'ShipHit', 'ship' => scenario.playerShip, 'damage' => 1 };"
                   "trigger event { 'type' => 'ShipTakeOff', 'ship' => scenario.playerShip,"
                   "                'site' => scenario.findObject('Harbour') };");
        reader.game.framesToSkip = 99;
        player.Wait(100);
        EXPECT_FALSE(isSaved());
        // While timeout 514 runs the save is held back. Stopping it takes the place of waiting for
        // its end.
        reader.Run("stopTimeout(514);"); // he has shaken them off
        player.WaitUntil(isSaved, 60);
        // Otherwise the next wait would be content with this old file.
        DeleteFile(file);

        // The last argument names the station that he arrives in, and innerObject tells when he is
        // inside.
        reader.Run("scenario.jump('Terna', scenario.findObject('Harbour').position, false, 0, 'Harbour');");
        player.WaitUntil([&] { return reader.game.innerObject != nullptr; }, 60);
        // Stands for something bought. If the loaded game has it, the save was made after the
        // visit and not before.
        reader.Run("scenario.playerShip.upgrades.add('Quick Eye');");
        Pilot::Ship().GetDocking().TakeOff(true, true);
        player.WaitUntil(isSaved, 60);
        reader.Run("scenario.playerShip.kill();");
        player.WaitUntil([&] { return reader.game.menu != nullptr; }, 60);
        reader.pilot.Load(file);
        reader.pilot.WaitForGame();
        // No room is set either, so he goes on outside the station and not within it.
        EXPECT_TRUE(
            reader.IsTrue("scenario.playerShip.upgrades.has('Quick Eye') and not isset scenario.room"));
    });
}

// The missions before these end beside a gate, and a fight may lead through it.
TEST(Story, GoesOnForWhoeverIsThereAlready) {
    PlayStory([](Player& player, Reader& reader) {
        GameApp& game = reader.game;
        // The jump comes before the mission, so he is there already and no arrival can set it
        // going.
        reader.JumpTo("Shards");
        reader.Begin("Rig", "Mission 4");
        // The goals only reach this number if the mission notices by itself that he is in the
        // right place.
        player.WaitUntil([&] { return game.scenario->GetMission()->goals.size() == 2; });
        // This time he starts beside the gate, in the system where the mission takes place.
        reader.JumpTo("Cinder", "beside(scenario.findObject('Alba Gate'), 0, -900, 0)");
        reader.Begin("Cruiser", "Mission 7");
        player.WaitUntil([&] { return game.scenario->GetMission()->goals.size() == 3; });
    });
}

// Wherever he is, and on whichever side of a giant's gates.
TEST(Story, MarksTheGateThatLeadsToTheMission) {
    PlayStory([](Player& player, Reader& reader) {
        reader.Begin("OpenWorld", "Free flight");
        // Sets where the mission is. The marked gate must lead there from wherever he is.
        reader.Run("goOnIn('Terna');");
        for (const char* gate :
             {"Alba Gate", "Shards Gate", "Magnus Gate", "Cloud Gate", "Pebble Gate", "Winter Gate"}) {
            // The world's record tells in which system the gate lies, so the list above needs the
            // names of the gates alone.
            const dmLocationObject* const record = reader.game.world->FindObject(gate);
            reader.Run("scenario.jump('" + std::string(record->location->Name) + "', scenario.findObject('" +
                       gate + "').position + vector(0, 0, 2000));");
            // The loading screen may not have started yet, and then the wait below would be over
            // before the jump.
            player.Wait(2);
            player.WaitUntil([&] { return !reader.game.loadingScreen->IsRunning(); }, 60);
            player.Wait(3);
            // The names of all marked objects are joined, so one comparison finds a missing mark
            // as well as one too many: none gives an empty text, and two would give "Alba
            // GateCloud Gate".
            std::string marked;
            for (std::uint32_t i = 0; i < record->location->GetObjectCount(); ++i)
                if (const dmLocationObject& object = *record->location->GetObject(i);
                    object.flags & dmLocationObject::SelectedBold)
                    marked += object.Name;
            EXPECT_EQ(marked, gate);
        }
        // He is still beside Winter Gate, the last one of the loop.
        EXPECT_TRUE(reader.IsTrue("not sendAgainst('Ranger', scenario.playerShip)"))
            << "who is up in the ring can't help him down there";
        const auto& told = reader.GetMessages();
        player.WaitUntil([&] { return told.back().find("behind the marked gate") != std::string::npos; });
    });
}

// Without guns nobody stops the captain, also when the game was saved so. But robots don't come all the time.
TEST(Story, MendsWhoeverCannotGoOn) {
    PlayStory([](Player& player, Reader& reader) {
        reader.Begin("LastFight", "Mission 6");
        reader.StepBy(0.1f);
        reader.Run("scenario.playerShip.godsMode = 1;");
        // Breaks the guns, makes sure that they are broken, gives the robots time and returns
        // whether the guns are still broken. So false means mended.
        const auto loseGuns = [&] {
            reader.Run(
                "scenario.playerShip.damages[2].armour = 60; scenario.playerShip.damages[3].armour = 60;");
            player.Wait(2);
            EXPECT_TRUE(reader.IsTrue("scenario.playerShip.systems.weaponslot0.damaged"));
            reader.game.framesToSkip = 50;
            player.Wait(50);
            return reader.IsTrue("scenario.playerShip.systems.weaponslot0.damaged");
        };
        player.WaitUntil([&] { return reader.IsTrue("scenario.findObject('Fleet captain')"); });
        // The same damage twice: the robots come the first time, and are still busy the second
        // time.
        EXPECT_FALSE(loseGuns());
        EXPECT_TRUE(loseGuns());
        // Clearing timeout 512 lets the robots come again. Now one weapon is gone altogether,
        // which must not keep them from mending the other.
        reader.Run("scenario.findTimeout(512).clear(); scenario.playerShip.damages[3].armour = 0;"
                   "scenario.playerShip.weapons.primary[1].remove();");
        player.WaitUntil([&] { return !reader.IsTrue("scenario.playerShip.systems.weaponslot0.damaged"); });

        // With dead engines the way home from the rig would take half an hour.
        reader.Begin("Rig", "Mission 4");
        reader.JumpTo("Shards");
        player.WaitUntil([] { return Pilot::Ship().IsLoaded(); });
        reader.Run("scenario.playerShip.godsMode = 1; scenario.playerShip.damages[4].armour = 200;");
        const auto isLame = [&] {
            return reader.IsTrue("scenario.playerShip.systems.planetaryEngines.damaged");
        };
        // Damage shows only after a while. Without this wait the one for mended engines could end
        // before they were ever broken.
        player.WaitUntil(isLame);
        reader.Run("scenario.findTimeout(512).clear();"); // until when they are busy
        player.WaitUntil([&] { return !isLame(); });

        // To whoever doesn't want it calm they don't come under fire, unless he is too slow to leave it.
        reader.Run("scenario.playerArmourCoef = 1.5;");
        // Hits him three times, with a pause of 60 after each, so that the fight doesn't die down
        // before the caller looks at what was mended.
        const auto waitUnderFire = [&](const std::string& damage) {
            reader.Run("scenario.findTimeout(512).clear();" + damage);
            for (int hits = 0; hits < 3; ++hits) {
                reader.Run("trigger event { 'type' => 'ShipHit', 'ship' => scenario.playerShip };");
                reader.game.framesToSkip = 60;
                player.Wait(60);
            }
        };
        const auto isUnarmed = [&] { return reader.IsTrue("isDisarmed(scenario.playerShip)"); };
        waitUnderFire(
            "scenario.playerShip.damages[2].armour = 60; scenario.playerShip.damages[3].armour = 60;");
        // Guns alone must wait until the fire ends. The next line then waits without any more
        // hits.
        EXPECT_TRUE(isUnarmed());
        player.WaitUntil([&] { return !isUnarmed(); });
        // With dead engines he can't leave the fight, so they are mended under the same fire that
        // the guns had to sit out.
        waitUnderFire("scenario.playerShip.damages[4].armour = 200;");
        EXPECT_FALSE(isLame());
        waitUnderFire("scenario.playerShip.damages[6].armour = 90;");
        EXPECT_FALSE(reader.IsTrue("scenario.playerShip.systems.fuel.damaged"))
            << "half the speed is too slow";
    });
}

// Whoever threatens him waits, and longer while he is on the phone. Whoever shoots first needs no warning.
TEST(Story, LetsThePlayerReadBeforeSomebodyShoots) {
    PlayStory([](Player& player, Reader& reader) {
        // Counts how long the enemy leaves the player alone, in steps of 0.1. It gives up at most,
        // so a result of at least that much means that no hunt began.
        const auto countPeace = [&](const char* enemy, double most) { // seconds
            double seconds = 0;
            for (; seconds < most && !IsHunting(enemy, "PlayerShip"); seconds += 0.1) {
                reader.game.framesToSkip = 1;
                player.Wait();
            }
            return seconds;
        };
        // Looks through all messages, as others may have come after the one that is waited for.
        const auto wait = [&](const char* words) {
            player.WaitUntil([&] {
                return std::ranges::any_of(reader.GetMessages(), [&](const std::string& message) {
                    return message.find(words) != std::string::npos;
                });
            });
        };
        player.WaitUntil([&] { return reader.IsTrue("scenario.inDialog()"); }, 60);
        reader.StepBy(0.1f);
        reader.Run("scenario.playerShip.position = beside(scenario.findObject('Intruder'), 0, 2500, 0);");
        wait("white cross");
        EXPECT_GE(countPeace("Intruder", 20), 20) << "Mara still speaks";
        reader.Run("scenario.Mara.hangUp();");
        // The talk was all that held him back: before it ended he waited for 20 seconds, now it
        // takes fewer than 5.
        EXPECT_LT(countPeace("Intruder", 20), 5);

        reader.Run("scenario.findObject('Intruder').delete();");
        reader.Begin("Rig", "Mission 4");
        reader.JumpTo("Shards", "beside(scenario.findObject('Lonely Rig'), 0, 2100, 0)");
        wait("keep your paint");
        // The limit of 30 lies above the 20 allowed below, so a thief who never attacks fails the
        // test, too.
        const double warned = countPeace("Thief 1", 30);
        EXPECT_GE(warned, 14);
        EXPECT_LT(warned, 20);

        reader.Begin("Rig", "Mission 4");
        wait("keep your paint");
        // The player is named as the attacker, which ends the time for reading that the thief gave
        // him above.
        reader.Run("trigger event { 'type' => 'ShipHit', 'ship' => scenario.findObject('Thief 1'),"
                   "                'attacker' => scenario.playerShip, 'damage' => 1 };");
        EXPECT_LT(countPeace("Thief 1", 20), 5);
    });
}

// A fight is heard from the first hit until some time after the last one.
TEST(Story, HasMusicForWhatHappens) {
    PlayStory([](Player& player, Reader& reader) {
        reader.StepBy(0.2f);
        // Waits for a category of music, not for a certain piece.
        const auto waitFor = [&](const char* music) {
            player.WaitUntil([&] { return reader.game.music->GetCategory() == music; }, 200);
        };
        // The fight must be heard as a change, so the quiet music has to play first.
        waitFor("Flight");
        reader.Run("trigger event { 'type' => 'ShipHit', 'ship' => scenario.playerShip,"
                   " 'attacker' => scenario.findObject('Intruder'), 'damage' => 1 };");
        waitFor("Fight");
        // There was one hit and no more follow, so the music has to find its way back alone.
        waitFor("Flight");

        // Missions end in rooms, too.
        reader.Run("scenario.jump('Terna', scenario.findObject('Harbour').position, false, 0, 'Harbour');");
        player.WaitUntil([&] { return reader.game.innerObject != nullptr; }, 60);
        reader.Run("scenario.enterInteriorRoom('Bar');");
        waitFor("Bar");
        reader.Run("nextMission('Missions/Escort.n5c', 2);");
        player.Wait(40);
        // The end of the mission is heard over the room's music, which then returns instead of
        // that for flying.
        EXPECT_EQ(reader.game.music->GetCategory(), "Closing");
        waitFor("Bar");
    });
}

// What a profile says of armour also chooses the pilots.
TEST(Story, SendsBetterPilotsToWhoeverWantsItHard) {
    PlayStory([](Player&, Reader& reader) {
        GameApp& game = reader.game;
        for (int difficulty = 0; difficulty < 3; ++difficulty) {
            // The setting is written to the file first, because ApplyDifficulty is what brings it
            // into the game.
            WriteProfileString(game.profile.GetSettingsPath(), "Game", "Difficulty",
                               std::to_string(difficulty));
            game.ApplyDifficulty();
            // The script leaves its result in a global variable, where the test can read it as a
            // number.
            reader.Run("hardness = getHardness();");
            EXPECT_EQ(game.vm->GetGlobalTable().Member("hardness").GetNumber(), difficulty);
        }
    });
}

// Or whoever stops one stops that of another mission.
TEST(Story, HasANumberForEachTimeout) {
    std::map<std::string, std::string> names; // by number
    // The first group is the name after the @, the second the number that ends the call:
    // createTimeout('@Wait', 30, 512); gives Wait and 512. The dot doesn't match a line break, so
    // a call must stand on one line.
    const std::regex timeout("createTimeout\\('@(\\w+)'.*, (\\d+)\\);");
    for (const auto& file : std::filesystem::directory_iterator(CONTENT_FOLDER "/files/Missions")) {
        const std::string text = ReadWholeFile(file.path().string()).value_or("");
        // The first name found for a number stays in the map. The same pair again is fine, but if
        // 512 belongs to A and then turns up with B, the comparison of A with B fails.
        for (std::sregex_iterator found(text.begin(), text.end(), timeout), end; found != end; ++found)
            EXPECT_EQ(names.try_emplace((*found)[2], (*found)[1]).first->second, (*found)[1]);
    }
    // Had the expression or the folder matched nothing, the loop would have had nothing to
    // complain of.
    EXPECT_FALSE(names.empty());
}
