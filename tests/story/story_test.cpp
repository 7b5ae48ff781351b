#include "ai/ai_ship.h"
#include "ai/discrete_attack.h"
#include "app/loading_screen.h"
#include "app/screen_shot_maker.h"
#include "engine/render/device.h"
#include "engine/script/vm.h"
#include "game/hud.h"
#include "game/save_picture.h"
#include "mission/mission.h"
#include "mission/scenario_music.h"
#include "objects/location.h"
#include "objects/object_reference.h"
#include "objects/physics/body_frame.h"
#include "objects/scenario.h"
#include "people/phone.h"
#include "platform/files.h"
#include "player/ship_tarn.h"
#include "player/surroundings.h"
#include "ships/ship_docking.h"
#include "tests/games/gate_flight.h"
#include "tests/games/pilot.h"
#include "world/location.h"
#include "world/ship.h"
#include "world/station.h"
#include "world/world.h"

#include <map>
#include <regex>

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

// Somebody in a new game, in which scripts make happen what would take him long.
class Reader {
public:
    explicit Reader(Player& player)
        : pilot(player)
        , game(Pilot::Game())
        , player(player) {
        player.blinks = 9;
        pilot.StartNewGame();
        player.WaitUntil([&] { return !GetTitle().empty(); });
    }

    std::string GetTitle() const { // of the mission
        return std::string(game.scenario ? game.scenario->GetMissionTitle().View() : "");
    }
    void Run(const std::string& script) { game.vm->RunString(script); }
    bool IsTrue(const std::string& condition) {
        Run("answer = 0; if (" + condition + ") answer = 1;");
        return game.vm->GetGlobalTable().Member("answer").GetNumber() == 1;
    }
    void Begin(const std::string& mission, const std::string& title) {
        Run("scenario.startMission('Missions/" + mission + ".n5c', 0);");
        player.WaitUntil([&] { return GetTitle().starts_with(title); });
    }
    void JumpTo(const std::string& place, const std::string& position = "scenario.playerShip.position") {
        Run("scenario.jump('" + place + "', " + position + ");");
        player.WaitUntil(
            [&] { return game.starSystem && game.starSystem->GetDescription()->Name == place.c_str(); }, 120);
    }
    void StepBy(float seconds) { // in each frame; from then on it may be faster than the disk
        player.Wait(3);
        game.WaitForSaves();
        game.clock.fixedStepMode = true;
        game.clock.fixedStep = seconds;
    }
    void Escort() { // unhurt, beside the freighter
        Begin("Escort", "Mission 3");
        StepBy(0.1f);
        Run("scenario.playerShip.godsMode = 1; scenario.playerShip.position ="
            " scenario.findObject('Patience').position + vector(0, 300, 0);");
    }

    Pilot pilot;
    GameApp& game;

private:
    Player& player;
};

} // namespace

// From the first mission to the last one, each saved and loaded in its middle.
TEST(Story, LeadsFromMissionToMission) {
    const Boxes boxes;
    PlayTarn([&](Player& player) {
        Reader reader(player);
        GameApp& game = reader.game;
        for (const Chapter& chapter : chapters) {
            SCOPED_TRACE(chapter.title);
            player.WaitUntil([&] { return reader.GetTitle().starts_with(chapter.title); }, 200);
            player.Wait(20);
            player.Press(game.actionBindings->FindKeyForAction(Action::QuickSave));
            player.Press(game.actionBindings->FindKeyForAction(Action::QuickLoad));
            reader.pilot.WaitForGame();
            reader.StepBy(0.2f);
            ASSERT_TRUE(reader.GetTitle().starts_with(chapter.title)) << reader.GetTitle();
            reader.Run("scenario.playerShip.godsMode = 1;");
            for (int tries = 0; tries < 100 && chapter.deed && reader.GetTitle().starts_with(chapter.title);
                 ++tries) {
                const bool isThere = game.starSystem->GetDescription()->Name == chapter.place;
                reader.Run(isThere ? chapter.deed
                                   : "scenario.jump('" + std::string(chapter.place) +
                                         "', vector_normal(scenario.playerShip.position) * " +
                                         (chapter.place == std::string("Cinder") ? "130000000" : "6600000") +
                                         ");"); // above the ground, or the clouds
                game.framesToSkip = 9;
                player.Wait(10);
                if (game.inGame && game.IsPaused()) // by the results
                    player.Click(*FindButton(game.hud->menu->GetMenuSystem(), "Go on"));
            }
            // Nobody saves while he falls to the ground.
            reader.Run("scenario.playerShip.position = scenario.playerShip.position * 1.1;");
        }
    });
    EXPECT_EQ(boxes.said, "");
}

// Whoever loses his first fight needn't begin anew.
TEST(Story, SavesTheFirstMissionAsItBegins) {
    const Boxes boxes;
    PlayTarn([&](Player& player) {
        Reader reader(player);
        GameApp& game = reader.game;
        player.WaitUntil([&] { return game.requests.save.name.empty(); });
        IDirect3DTexture9* const picture = game.screenShotMaker->GetPicture();
        void* bits = nullptr;
        UINT pitch = 0;
        ASSERT_EQ(DevLockTexture(picture, 0, bits, pitch), 0);
        const auto* const lastRow = static_cast<const std::uint8_t*>(bits) + (SavePictureSize - 1) * pitch;
        EXPECT_GT(lastRow[0], 50) << "the planet is blue";
        DevUnlockTexture(picture, 0);

        reader.StepBy(0.1f);
        reader.Run("scenario.playerShip.kill();");
        player.WaitUntil([&] { return game.menu != nullptr; }, 60);
        reader.pilot.Load(reader.pilot.SaveNamed("Harbour watch"));
        reader.pilot.WaitForGame();
        EXPECT_TRUE(reader.GetTitle().starts_with("Mission 1"));
        EXPECT_TRUE(reader.IsTrue("scenario.findObject('Intruder')"));
    });
    EXPECT_EQ(boxes.said, "");
}

// Whoever has won needn't win again, also when he dies before the next mission begins.
TEST(Story, SavesEachVictory) {
    const Boxes boxes;
    PlayTarn([&](Player& player) {
        Reader reader(player);
        GameApp& game = reader.game;
        player.WaitUntil([&] { return !game.phone->GetAnswers().empty(); }, 60); // he talks about his task
        reader.StepBy(0.1f);
        reader.Run("scenario.findObject('Intruder').kill();");
        player.Wait(20);
        reader.Run("scenario.playerShip.kill();");
        for (; !game.menu; player.Wait())
            EXPECT_TRUE(reader.GetTitle().starts_with("Mission 1")) << "nothing begins for the dead";
        reader.pilot.Load(reader.pilot.SaveNamed("Won"));
        reader.pilot.WaitForGame();
        player.Wait(20);
        EXPECT_EQ(game.phone->GetLine(), Client::Line::Idle) << "the talk was over";
        player.WaitUntil([&] { return reader.GetTitle().starts_with("Mission 2"); }, 60);

        // Whoever rams the last one dies with him.
        reader.Run("scenario.playerShip.kill(); nextMission('Missions/Rig.n5c', 0);");
        player.Wait(20);
        EXPECT_TRUE(Pilot::Ship().destroyed);
    });
    EXPECT_EQ(boxes.said, "");
}

// Whoever is shot down after a visit to the shop needn't go there again, nor die again as soon as he loads
// the game.
TEST(Story, SavesWhoeverLeavesAStationUnlessHeIsShotAt) {
    const Boxes boxes;
    PlayTarn([&](Player& player) {
        Reader reader(player);
        const std::string file = reader.pilot.SaveNamed("Last stop");
        const auto isSaved = [&] {
            reader.game.WaitForSaves();
            return FileExists(file);
        };
        reader.StepBy(0.1f);
        reader.Run("scenario.findObject('Intruder').delete();"
                   "trigger event { 'type' => 'ShipHit', 'ship' => scenario.playerShip, 'damage' => 1 };"
                   "trigger event { 'type' => 'ShipTakeOff', 'ship' => scenario.playerShip,"
                   "                'site' => scenario.findObject('Harbour') };");
        reader.game.framesToSkip = 99;
        player.Wait(100);
        EXPECT_FALSE(isSaved());
        reader.Run("stopTimeout(514);"); // he has shaken them off
        player.WaitUntil(isSaved, 60);
        DeleteFile(file);

        reader.Run("scenario.jump('Terna', scenario.findObject('Harbour').position, false, 0, 'Harbour');");
        player.WaitUntil([&] { return reader.game.innerObject != nullptr; }, 60);
        reader.Run("scenario.playerShip.upgrades.add('Quick Eye');");
        Pilot::Ship().GetDocking().TakeOff(true, true);
        player.WaitUntil(isSaved, 60);
        reader.Run("scenario.playerShip.kill();");
        player.WaitUntil([&] { return reader.game.menu != nullptr; }, 60);
        reader.pilot.Load(file);
        reader.pilot.WaitForGame();
        EXPECT_TRUE(
            reader.IsTrue("scenario.playerShip.upgrades.has('Quick Eye') and not isset scenario.room"));
    });
    EXPECT_EQ(boxes.said, "");
}

// The last fight opens with a film, which the player may skip.
TEST(Story, ShowsTheHarbour) {
    PlayTarn([&](Player& player) {
        Reader reader(player);
        GameApp& game = reader.game;
        reader.Run("scenario.playerShip.position = scenario.findObject('Harbour').position"
                   " + vector(0, 9000, 0);");
        reader.StepBy(0.1f);
        player.Wait(200);                                                  // for the last advice on flying
        reader.Run("scenario.startMission('Missions/LastFight.n5c', 0);"); // he is there already
        player.WaitUntil([&] { return game.IsCutScene(); });
        player.Wait(20);
        std::string read;
        for (const Pager::Line& line : game.scenario->pager.GetLines())
            read += line.text + "\n";
        EXPECT_NE(read.find("there they are"), read.npos) << read;
        player.Photograph("harbour.png");
        player.Press(Player::Space);
        EXPECT_FALSE(game.IsCutScene());
    });
}

// The missions before these end beside a gate, and a fight may lead through it.
TEST(Story, GoesOnForWhoeverIsThereAlready) {
    const Boxes boxes;
    PlayTarn([&](Player& player) {
        Reader reader(player);
        GameApp& game = reader.game;
        reader.JumpTo("Shards");
        reader.Begin("Rig", "Mission 4");
        player.WaitUntil([&] { return game.scenario->GetMission()->goals.size() == 2; });
        reader.JumpTo("Cinder", "beside(scenario.findObject('Alba Gate'), 0, -900, 0)");
        reader.Begin("Cruiser", "Mission 7");
        player.WaitUntil([&] { return game.scenario->GetMission()->goals.size() == 3; });
    });
    EXPECT_EQ(boxes.said, "");
}

// Her captain's call may follow him through the gate, and the Resolute leaves nobody behind who is on board.
TEST(Story, HeedsWhereThePlayerIsWhenCruisersTalkAndLeave) {
    const Boxes boxes;
    PlayTarn([&](Player& player) {
        Reader reader(player);
        const std::string gate = "beside(scenario.findObject('Alba Gate'), 0, -900, 0)";
        reader.Begin("Cruiser", "Mission 7");
        reader.StepBy(0.1f);
        reader.Run("trigger event { 'type' => 'Dialog', 'name' => 'CaptainRefused' };");
        player.Wait(3);
        reader.JumpTo("Cinder", gate);
        const auto* const enemy = dynamic_cast<const dmStation*>(reader.game.world->FindObject("Obstinate"));
        player.WaitUntil([&] { return enemy->SelectedSubsystems.Count() > 0; });

        reader.Run("scenario.findObject('Resolute').jump('Cinder', " + gate + ");");
        player.Wait(3);
        reader.Run("scenario.jump('Cinder', scenario.playerShip.position, false, 0, 'Resolute');");
        player.WaitUntil([&] { return reader.game.GetCurrentInterior() != nullptr; }, 60);
        reader.Begin("LastRound", "Mission 8");
        player.Wait(50);
        EXPECT_TRUE(reader.game.GetCurrentInterior());
        reader.JumpTo("Terna");
        const auto* const friendly =
            dynamic_cast<const dmStation*>(reader.game.world->FindObject("Resolute"));
        player.WaitUntil([&] { return friendly->location->Name == "Terna" && friendly->WeaponsActive; });
    });
    EXPECT_EQ(boxes.said, "");
}

// The guards say where to aim, to whoever looks there, and the Resolute leaves the rest of the Obstinate to
// him, also when the mines in her way are shot last.
TEST(Story, LetsThePlayerTakeTheObstinateApart) {
    const Boxes boxes;
    PlayTarn([&](Player& player) {
        Reader reader(player);
        reader.Begin("Cruiser", "Mission 7");
        reader.JumpTo("Cinder", "beside(scenario.findObject('Alba Gate'), 1500, -8800, 1500)");
        reader.StepBy(0.1f);
        reader.Run("scenario.playerShip.godsMode = 1; partsBroken['ForceField'] = true;");
        player.WaitUntil([&] { return reader.IsTrue("partAimedAt == 1"); });
        const auto lookFromBelow = [&](const char* where) {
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
        const struct {
            N5mVector side;
            const char* hidden;
        } views[] = {{{0, 1, 0}, "00001"},     {{0, -1, 0}, "00010"},     {{1, 0.5f, 0}, "00001"},
                     {{-1, 0.5f, 0}, "00101"}, {{-1, -0.5f, 0}, "00010"}, {{0, 0, 1}, "10111"},
                     {{0, 0.1f, -1}, "01111"}};
        for (const auto& [side, hidden] : views)
            for (const float away : {700.0f, 2500.0f}) {
                reader.game.playerShip->SetPosition(
                    enemy.GetPosition() + Widen(ToWorld(enemy.GetOrientation(), WithLength(side, away))));
                std::string found;
                for (const Candidate& candidate : FindCandidates(reader.game, -1))
                    if (candidate.mark.sort == Mark::StationPart)
                        found += candidate.mark.turnedAway ? '1' : '0';
                EXPECT_EQ(found, hidden) << side.x << " " << side.y << " " << side.z << ", " << away;
            }
        reader.Run("deleteAll('Urchin', 4);");
        const auto* const friendly =
            dynamic_cast<const dmStation*>(reader.game.world->FindObject("Resolute"));
        player.WaitUntil([&] { return friendly->location->Name == "Cinder"; });
        EXPECT_FALSE(friendly->WeaponsActive);
    });
    EXPECT_EQ(boxes.said, "");
}

// Tovi takes back one of his own torpedoes, and not what the player has bought.
TEST(Story, ExchangesTorpedoesForRockets) {
    const Boxes boxes;
    PlayTarn([&](Player& player) {
        Reader reader(player);
        reader.Begin("Cruiser", "Mission 7");
        const auto listRacks = [&] {
            std::string racks;
            for (const ShipWeapon& weapon : reader.game.playerShip->GetShipRecord()->Weapons)
                if (weapon.MissilesLeft > 0)
                    racks += std::string(weapon.WeaponName) + " ";
            return racks;
        };
        const std::string rockets = listRacks();
        reader.Run("trigger event { 'type' => 'Dialog', 'name' => 'TorpedoesWanted' };");
        player.WaitUntil([&] { return listRacks() == "Mallet "; });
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
    EXPECT_EQ(boxes.said, "");
}

// Or whoever stops one stops that of another mission.
TEST(Story, HasANumberForEachTimeout) {
    std::map<std::string, std::string> names; // by number
    const std::regex timeout("createTimeout\\('@(\\w+)'.*, (\\d+)\\);");
    for (const auto& file : std::filesystem::directory_iterator(CONTENT_FOLDER "/files/Missions")) {
        const std::string text = ReadWholeFile(file.path().string()).value_or("");
        for (std::sregex_iterator found(text.begin(), text.end(), timeout), end; found != end; ++found)
            EXPECT_EQ(names.try_emplace((*found)[2], (*found)[1]).first->second, (*found)[1]);
    }
    EXPECT_FALSE(names.empty());
}

// Raiders who came while he is away would wait for him where he is, without the freighter.
TEST(Story, KeepsRaidersForWhoeverLeavesTheEscort) {
    const Boxes boxes;
    PlayTarn([&](Player& player) {
        Reader reader(player);
        GameApp& game = reader.game;
        const auto raiderIsThere = [&] { return reader.IsTrue("scenario.findObject('Raider 1')"); };
        reader.Escort();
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
    EXPECT_EQ(boxes.said, "");
}

// Without guns nobody stops the captain, also when the game was saved so. But robots don't come all the time.
TEST(Story, MendsWhoeverCannotGoOn) {
    const Boxes boxes;
    PlayTarn([&](Player& player) {
        Reader reader(player);
        reader.Begin("LastFight", "Mission 6");
        reader.StepBy(0.1f);
        reader.Run("scenario.playerShip.godsMode = 1;");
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
        EXPECT_FALSE(loseGuns());
        EXPECT_TRUE(loseGuns());
        reader.Run("scenario.findTimeout(512).clear(); scenario.playerShip.damages[3].armour = 0;"
                   "scenario.playerShip.weapons.primary[1].remove();");
        player.WaitUntil([&] { return !reader.IsTrue("scenario.playerShip.systems.weaponslot0.damaged"); });

        // With dead engines the way home from the rig would take half an hour.
        reader.Begin("Rig", "Mission 4");
        reader.JumpTo("Shards");
        player.WaitUntil([] { return Pilot::Ship().IsLoaded(); });
        reader.Run("scenario.playerShip.godsMode = 1; scenario.playerShip.damages[4].armour = 80;");
        const auto isLame = [&] {
            return reader.IsTrue("scenario.playerShip.systems.planetaryEngines.damaged");
        };
        player.WaitUntil(isLame);
        reader.Run("scenario.findTimeout(512).clear();"); // until when they are busy
        player.WaitUntil([&] { return !isLame(); });

        // To whoever doesn't want it calm they don't come under fire, unless he has no engines to leave it.
        reader.Run("scenario.playerArmourCoef = 1.5;");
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
        EXPECT_TRUE(isUnarmed());
        player.WaitUntil([&] { return !isUnarmed(); });
        waitUnderFire("scenario.playerShip.damages[4].armour = 80;");
        EXPECT_FALSE(isLame());
    });
    EXPECT_EQ(boxes.said, "");
}

// A fight is heard from the first hit until some time after the last one.
TEST(Story, HasMusicForWhatHappens) {
    const Boxes boxes;
    PlayTarn([&](Player& player) {
        Reader reader(player);
        reader.StepBy(0.2f);
        const auto waitFor = [&](const char* music) {
            player.WaitUntil([&] { return reader.game.music->GetCategory() == music; }, 200);
        };
        waitFor("Flight");
        reader.Run("trigger event { 'type' => 'ShipHit', 'ship' => scenario.playerShip,"
                   " 'attacker' => scenario.findObject('Intruder'), 'damage' => 1 };");
        waitFor("Fight");
        waitFor("Flight");
    });
    EXPECT_EQ(boxes.said, "");
}

// Nobody sees it in the display: without navigation there is little of that.
TEST(Story, SaysThatTheShipBurns) {
    PlayTarn([&](Player& player) {
        Reader reader(player);
        reader.StepBy(0.1f);
        reader.Run(
            "scenario.playerShip.systems.navigation = 1; scenario.playerShip.damages[6].armour = 338;");
        reader.game.framesToSkip = 100;
        player.WaitUntil([&] { return Pilot::Ship().destroyed; });
        std::string said;
        for (const std::string& line : reader.game.scenario->pager.GetHistory())
            said += line + "\n";
        const std::size_t advice = said.find("puts it out\n"), end = said.find("was not put out\nYour ship");
        EXPECT_TRUE(advice < end && end != said.npos && said.rfind("puts it out\n") == advice) << said;

        // Nor does a mission that wants him elsewhere bring him back to life, while the picture fades.
        reader.Run("scenario.jump('Shards', scenario.playerShip.position);");
        reader.game.framesToSkip = 0; // the first picture: from then on keys are heard
        player.Wait(3);
        EXPECT_TRUE(Pilot::Ship().destroyed);

        // One key leads back to the last saved game, also for whoever has saved none himself.
        player.Press(reader.game.actionBindings->FindKeyForAction(Action::QuickLoad));
        player.WaitUntil([&] { return reader.game.playerShip && !Pilot::Ship().destroyed; }, 200);
    });
}

// The last word isn't a warning, nor advice on his task.
TEST(Story, SaysThatTheAirOfAGiantCrushesShips) {
    PlayTarn([&](Player& player) {
        Reader reader(player);
        reader.StepBy(0.1f);
        reader.Run("scenario.jump('Magnus', vector(3000000, 0, 41893000));");
        player.WaitUntil([&] { return Pilot::Game().playerShip && Pilot::Ship().destroyed; }, 60);
        player.Wait(3);
        const auto& said = reader.game.scenario->pager.GetHistory();
        ASSERT_GE(said.size(), 2u);
        EXPECT_EQ(said[said.size() - 2], "The air has crushed your ship");
        EXPECT_TRUE(said.back().starts_with("Your ship is lost")) << said.back();
    });
}

// The brake alone doesn't do it. He needn't let go of it to add the other key.
TEST(Story, SaysHowTheOrbitalDriveEnds) {
    PlayTarn([&](Player& player) {
        Reader reader(player);
        reader.StepBy(0.1f);
        const auto hold = [&](int action, bool down) {
            InjectInput(InputKind::Keyboard,
                        std::uint32_t(reader.game.actionBindings->FindKeyForAction(action)),
                        down ? InputPressed : 0);
        };
        Pilot::Ship().GetEngine(FwdOrbital).current = 1500;
        hold(Action::Engine_Rev, true);
        player.WaitUntil([&] {
            return std::ranges::count(reader.game.scenario->pager.GetHistory(),
                                      "The orbital drive flies no slower. Left Control+S ends it");
        });
        player.Wait(10);
        EXPECT_GT(Pilot::Ship().GetSpeed(), 900);
        hold(Action::ModifyKey, true);
        player.WaitUntil([] { return Pilot::Ship().GetSpeed() < 300; });
        hold(Action::ModifyKey, false);
        player.WaitUntil([] { return Pilot::Ship().GetSpeed() < 10; });
        const std::size_t said = reader.game.scenario->pager.GetHistory().size();
        Pilot::Ship().GetEngine(FwdOrbital).current = 1000;
        player.Wait(5);
        EXPECT_EQ(reader.game.scenario->pager.GetHistory().size(), said) << "he knows it now";

        reader.Run("var i = 0; for (i = 0; i < 9; i = i + 1) scenario.page('News ' + i);");
        player.Wait(2);
        Pilot::Ship().OnWaitingInDock();
        EXPECT_TRUE(reader.game.scenario->pager.GetLines().back().text.starts_with("Docked"))
            << "he would read it in flight";
    });
}

// The autopilot ends the drive itself when it lets go of the ship.
TEST(Story, SaysNothingOfTheOrbitalDriveAfterTheAutopilot) {
    PlayTarn([&](Player& player) {
        Reader reader(player);
        reader.StepBy(0.02f);
        reader.Run("scenario.playerShip.ai.setTask('Fly', beside(scenario.playerShip, 0, 0, 90000), 900);");
        player.WaitUntil([] { return Pilot::Ship().GetSpeed() > 600; });
        const int brake = reader.game.actionBindings->FindKeyForAction(Action::Engine_Rev);
        InjectInput(InputKind::Keyboard, std::uint32_t(brake), InputPressed);
        player.Wait(3);
        player.Press(reader.game.actionBindings->FindKeyForAction(Action::AutopilotFree));
        player.WaitUntil([] { return Pilot::Ship().GetSpeed() < 10; });
        EXPECT_FALSE(std::ranges::count(reader.game.scenario->pager.GetHistory(),
                                        "The orbital drive flies no slower. Left Control+S ends it"));
    });
}

TEST(Story, SaysWhatTheShipHasHit) {
    PlayTarn([&](Player& player) {
        Reader reader(player);
        reader.StepBy(0.05f);
        for (const auto& [from, to, what] :
             {std::tuple{"beside(scenario.findObject('Free Port'), 300, 200, 1200)",
                         "scenario.findObject('Free Port').position", "You have collided with Free Port"},
              {"scenario.findObject('Landing Beacon').position * 1.0002", "vector(0, 0, 0)",
               "You have hit the ground"}}) {
            reader.Run(std::string("scenario.playerShip.position = ") + from +
                       "; turnTo(scenario.playerShip, " + to + ");");
            Pilot::Ship().GetEngine(FwdPlanetary).current = 200;
            player.WaitUntil([] { return Pilot::Ship().destroyed; });
            const auto& said = reader.game.scenario->pager.GetHistory();
            EXPECT_EQ(said[said.size() - 2], what);
            reader.Run("scenario.reanimatePlayer();");
        }
    });
}

TEST(Story, SaysThatShipsFallWithoutTheAutopilot) {
    PlayTarn([&](Player& player) {
        Reader reader(player);
        reader.StepBy(0.1f);
        reader.Run("scenario.jump('Terna', vector(0, 0, 6003000));");
        player.WaitUntil([] { return Pilot::Ship().GetExtraEngine().airDensity > 0.5f; }, 60);
        const auto isTold = [&] {
            const std::string news = reader.game.scenario->pager.GetHistory().back();
            return news.starts_with("The autopilot is off, and you fall");
        };
        for (int order = 0; order < 2; ++order) { // the second one is no end of the flight
            Pilot::Ship().GetAI().FlyToPoint({0, 0, 5990000});
            player.Wait(20);
            EXPECT_FALSE(isTold());
        }
        player.Press(reader.game.actionBindings->FindKeyForAction(Action::AutopilotFree));
        player.Wait(5);
        EXPECT_TRUE(isTold()) << reader.game.scenario->pager.GetHistory().back();
    });
}

// Into a fight with raiders who come in a wing of their own, also in a game that was loaded on the way.
TEST(Story, LetsThePlayerFlyInAPatrol) {
    const Boxes boxes;
    PlayTarn([&](Player& player) {
        Reader reader(player);
        reader.Run("scenario.findObject('Intruder').delete();");
        reader.Begin("OpenWorld", "Free flight");
        reader.StepBy(0.07f);
        reader.Run("scenario.playerShip.position = beside(scenario.findObject('Harbour'), 0, 3000, 5000);"
                   "trigger event { 'type' => 'Timeout', 'name' => 'PatrolSetsOut' };");
        const auto waitFor = [&](const std::string& story) {
            player.WaitUntil(
                [&] {
                    reader.game.framesToSkip = 20;
                    return reader.IsTrue("patrolStory == '" + story + "'");
                },
                120);
        };
        waitFor("waits");
        ASSERT_TRUE(Pilot::Ship().GetAI().JoinWingOf(dynamic_cast<const Ship&>(*Find("Patrol 1"))));
        waitFor("flies");
        player.Press(reader.game.actionBindings->FindKeyForAction(Action::QuickSave));
        player.Press(reader.game.actionBindings->FindKeyForAction(Action::QuickLoad));
        reader.pilot.WaitForGame();
        reader.StepBy(0.07f);
        EXPECT_TRUE(reader.IsTrue("patrolWing.has(scenario.playerShip)"));
        waitFor("fights");
        EXPECT_TRUE(reader.IsTrue("count(listPack()) == 3 and scenario.playerShip.ai.order != 'WingMember'"));
        reader.Run("cashBefore = scenario.Player.cash; var raider = 0;"
                   "foreach (listPack() as raider) raider.kill();");
        waitFor("");
        EXPECT_TRUE(reader.IsTrue("scenario.Player.cash >= cashBefore + 500"));
        EXPECT_FALSE(reader.IsTrue("scenario.findTimeout(545)"));
    });
    EXPECT_EQ(boxes.said, "");
}

// His friends can manage the rest of the last fight, but not all of it.
TEST(Story, IsNotWonByWatching) {
    const Boxes boxes;
    PlayTarn([&](Player& player) {
        Reader reader(player);
        reader.Run("scenario.findObject('Intruder').delete();");
        reader.Begin("LastFight", "Mission 6");
        reader.StepBy(0.07f);
        reader.Run("scenario.playerShip.godsMode = 1;");
        const auto watch = [&](double seconds) {
            const int frames = int(seconds / 0.07);
            reader.game.framesToSkip = frames;
            player.Wait(frames);
        };
        watch(200);
        EXPECT_FALSE(reader.IsTrue("scenario.findObject('Fleet 1')"));
        EXPECT_TRUE(reader.IsTrue("scenario.findObject('Fleet captain')"));
        reader.Run("scenario.findObject('Fleet captain').kill();");
        watch(30);
        EXPECT_TRUE(reader.GetTitle().starts_with("Mission 7")) << reader.GetTitle();
        reader.Begin("OpenWorld", "Free flight");

        // Those who come later are paid for by what the player has done. One who flies into a rock has been
        // chased there.
        const auto hit = [](const char* who, int damage) {
            return "trigger event { 'type' => 'ShipHit', 'ship' => stray, 'damage' => " +
                   std::to_string(damage) + ", 'attacker' => scenario." + who + " };";
        };
        const char *const me = "playerShip", *const guard = "findObject('Guard')";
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
            reader.Run("stray.delete();");
        }
    });
    EXPECT_EQ(boxes.said, "");
}

// A long game doesn't empty the world.
TEST(Story, SendsOthersForWhoeverIsLost) {
    const Boxes boxes;
    PlayTarn([&](Player& player) {
        Reader reader(player);
        const auto isThere = [&](const std::string& job) {
            return reader.IsTrue("getWorker('" + job + "')");
        };
        const auto wait = [&](int minutes) {
            reader.StepBy(0.1f);
            for (int i = 0; i < minutes; ++i) {
                reader.Run("trigger event { 'type' => 'Timeout', 'name' => 'TrafficIsCounted' };");
                player.Wait();
            }
        };
        reader.Run("scenario.findObject('Intruder').delete(); scenario.findObject('Trader').kill();"
                   "scenario.findObject('Prowler').delete();");
        player.WaitUntil([&] { return !isThere("Trader"); }, 120);
        wait(3);
        EXPECT_FALSE(isThere("Trader"));
        player.Press(reader.game.actionBindings->FindKeyForAction(Action::QuickSave));
        player.Press(reader.game.actionBindings->FindKeyForAction(Action::QuickLoad));
        reader.pilot.WaitForGame();
        wait(5);
        EXPECT_TRUE(reader.IsTrue("scenario.findTimeout(511)")) << "which does the same each minute";
        ASSERT_TRUE(isThere("Trader"));
        EXPECT_TRUE(isThere("Prowler")) << "in another place";
        EXPECT_TRUE(reader.IsTrue("getWorker('Trader').friendlyName != 'Tired Mule'"));
        player.WaitUntil([&] { return reader.IsTrue("getWorker('Trader').speed > 50"); }, 120); // he has work
        reader.Run("getWorker('Prowler').jump('Cinder', scenario.findObject('Alba Gate').position);"
                   "trigger event { 'type' => 'Attack', 'ship' => getWorker('Prowler') };");
        player.Wait(3);
        EXPECT_FALSE(isThere("Prowler")) << "his rounds aren't where he has chased somebody";
        reader.Run("getWorker('Carrier').jump('Cinder', scenario.findObject('Alba Gate').position);");
        wait(3);
        EXPECT_FALSE(isThere("Carrier")) << "nor where the player has left him behind";

        reader.JumpTo("Cinder");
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
        lookAtGate("1");
        wait(1);
        EXPECT_TRUE(isThere("Barkeeper")) << "somebody comes through the gate beside the player";
    });
    EXPECT_EQ(boxes.said, "");
}

// Those who don't fight any more make room for others.
TEST(Story, SendsRaidersAsLongAsThePlayerLives) {
    const Boxes boxes;
    PlayTarn([&](Player& player) {
        Reader reader(player);
        reader.Begin("OpenWorld", "Free flight");
        reader.StepBy(0.1f);
        reader.Run("scenario.playerShip.godsMode = 1;");
        const auto wait = [&] {
            reader.Run("trigger event { 'type' => 'Timeout', 'name' => 'SomebodyComes' };");
            player.Wait(3); // too short for a fight
        };
        for (int i = 0; i < 4; ++i)
            wait();
        EXPECT_TRUE(reader.IsTrue("countStrays() == 3")) << "not more at a time";
        for (int i = 0; i < 3; ++i)
            wait();
        player.WaitUntil([&] { return reader.IsTrue("countStrays() < 3"); }, 60);
        wait();
        EXPECT_TRUE(reader.IsTrue("visitors > 3"));
        reader.Run("var thing = 0; foreach (scenario.objects as thing) if (isStray(thing)) thing.kill();"
                   "scenario.playerShip.kill();");
        player.Wait(10);
        const std::size_t said = reader.game.scenario->pager.GetHistory().size();
        reader.Run("trigger event { 'type' => 'Timeout', 'name' => 'RaceIsAnnounced' };");
        wait();
        EXPECT_EQ(reader.game.scenario->pager.GetHistory().size(), said)
            << "nobody comes to a lost ship, or calls it";
    });
    EXPECT_EQ(boxes.said, "");
}

// She waits beside the harbour, where whoever wants a better gun flies past her.
TEST(Story, LetsThePlayerIntoTheShopBeforeTheEscort) {
    const Boxes boxes;
    PlayTarn([&](Player& player) {
        Reader reader(player);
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
    EXPECT_EQ(boxes.said, "");
}

// The second half of the raiders was on its way to the freighter that is lost.
TEST(Story, SendsNobodyAfterTheNextFreighterBeforeThePlayerIsThere) {
    const Boxes boxes;
    PlayTarn([&](Player& player) {
        Reader reader(player);
        GameApp& game = reader.game;
        reader.Escort();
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
        reader.Run("trigger event { 'type' => 'Timeout', 'name' => 'SecondRaiders' };");
        player.Wait(3);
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
                   "scenario.findObject('Escort 1').damages[0].armour = 90;");
        player.Wait(5);
        EXPECT_FALSE(isAtWork());
        reader.Run("scenario.findObject('Escort 1').jump('Shards', vector(20000, 900, 0));");
        loseFreighter();
        player.WaitUntil(isAtWork, 60);
    });
    EXPECT_EQ(boxes.said, "");
}

// The shop buys everything, and without the crate nobody has to wait until it would have melted.
TEST(Story, HasAnotherCrateForWhoeverHasSoldTheIce) {
    const Boxes boxes;
    PlayTarn([&](Player& player) {
        Reader reader(player);
        reader.Begin("Delivery", "Mission 2");
        reader.StepBy(0.1f);
        const auto deliver = [&](const std::string& crate) {
            reader.Run(
                "scenario.mission.tasks.add('Bring the ice.', true, true, true); iceIsAwaited = true;" +
                crate +
                "trigger event { 'type' => 'ShipLanded', 'ship' => scenario.playerShip,"
                " 'site' => scenario.findObject('Free Port') };");
            player.Wait(3);
            return reader.IsTrue("scenario.mission.tasks[1].state == 'done'");
        };
        EXPECT_FALSE(deliver(""));
        player.WaitUntil([&] { return reader.game.scenario->GetMission()->goals.size() == 1; }, 60);
        EXPECT_TRUE(reader.GetTitle().starts_with("Mission 2"));
        reader.game.WaitForSaves(); // which are told, too
        const std::size_t before = reader.game.scenario->pager.GetHistory().size();
        reader.Run(
            "scenario.playerShip.cargo.add('Ice', 1);"
            "trigger event { 'type' => 'Timeout', 'name' => 'LookAtIce' };"
            "trigger event { 'type' => 'Timeout', 'name' => 'ExplainPort' };"); // nothing is marked now
        player.Wait(3);
        EXPECT_EQ(reader.game.scenario->pager.GetHistory().size(), before) << "the last try is over";
        EXPECT_TRUE(deliver(""));
    });
    EXPECT_EQ(boxes.said, "");
}

// By time and with each hit, also in a loaded game. The raider who is still there drinks half of what is
// left.
TEST(Story, MeltsTheIceThatIsShaken) {
    const Boxes boxes;
    PlayTarn([&](Player& player) {
        Reader reader(player);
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

        player.Press(reader.game.actionBindings->FindKeyForAction(Action::QuickSave));
        player.Press(reader.game.actionBindings->FindKeyForAction(Action::QuickLoad));
        reader.pilot.WaitForGame();
        reader.StepBy(0.1f);
        EXPECT_NEAR(seeIce(), before - 0.3f, 0.03f);
        reader.Run("raider('Thirst 1', 0, beside(scenario.playerShip, 0, 900, 0), scenario.playerShip);"
                   "iceLeft = 0.5; cashBefore = scenario.Player.cash;"
                   "trigger event { 'type' => 'ShipLanded', 'ship' => scenario.playerShip,"
                   " 'site' => scenario.findObject('Free Port') };");
        player.Wait(3);
        EXPECT_TRUE(reader.IsTrue("scenario.Player.cash == cashBefore + 150"));
        EXPECT_EQ(seeIce(), 0);

        reader.Run("awaitIce(); var i = 0; for (i = 0; i < 2; i = i + 1)"
                   " trigger event { 'type' => 'ShipHit', 'ship' => scenario.playerShip, 'damage' => 400 };");
        player.Wait(3);
        EXPECT_TRUE(reader.IsTrue("triesLost == 1")) << "both hits have melted the last of it";
    });
    EXPECT_EQ(boxes.said, "");
}

// Whomever the player hits leaves the freighter alone, but not for ever. In the end she flies through the
// gate.
TEST(Story, HasRaidersWhoWantTheFreighter) {
    const Boxes boxes;
    PlayTarn([&](Player& player) {
        Reader reader(player);
        reader.Run("scenario.findObject('Intruder').delete();");
        reader.Escort();
        player.WaitUntil([&] { return reader.IsTrue("scenario.findObject('Raider 1')"); }, 120);
        reader.Run(
            "scenario.findObject('Patience').godsMode = 1; scenario.findObject('Raider 1').godsMode = 1;");
        const auto hunts = [&](const char* name) {
            const AIShip& pilot = dynamic_cast<const Ship&>(*Find("Raider 1")).GetAI();
            for (int i = 0; i < pilot.GetTaskCount(); ++i)
                if (const auto* attack = dynamic_cast<const DiscreteAttack*>(pilot.GetTask(i));
                    attack && attack->GetTarget() == Find(name))
                    return true;
            return false;
        };
        player.WaitUntil([&] { return hunts("Patience"); }, 60);
        reader.Run("trigger event { 'type' => 'ShipHit', 'ship' => scenario.findObject('Raider 1'),"
                   " 'attacker' => scenario.playerShip, 'damage' => 1 };");
        player.WaitUntil([&] { return hunts("PlayerShip"); }, 60);
        player.WaitUntil([&] { return hunts("Patience"); }, 60);

        reader.Run("trigger event { 'type' => 'Timeout', 'name' => 'SecondRaiders' };");
        player.Wait(3);
        reader.Run("deleteAll('Raider', 5);");
        player.WaitUntil([&] { return reader.game.IsCutScene(); }, 60);
        EXPECT_TRUE(reader.IsTrue("scenario.findObject('Patience')"));
        player.WaitUntil([&] { return !reader.game.IsCutScene(); }, 60);
        EXPECT_FALSE(reader.IsTrue("scenario.findObject('Patience')"));
    });
    EXPECT_EQ(boxes.said, "");
}

// The computer explains the autopilot to whoever doesn't use it yet.
TEST(Story, ExplainsOnlyWhatTheAutopilotDoesNotDoAlready) {
    constexpr struct {
        const char *mission, *title, *news, *target;
        int order;
    } hints[] = {
        {"Delivery", "Mission 2", "ExplainDocking", "Harbour", Action::AutopilotFlyInto},
        {"Escort", "Mission 3", "ExplainEscort", "Patience", Action::AutopilotFlyToObject},
        {"Rig", "Mission 4", "ExplainGate", "Terna Gate", Action::AutopilotFlyInto},
        {"Ground", "Mission 5", "ExplainGround", "Wild gun 1", Action::AutopilotFlyToObject},
    };
    const Boxes boxes;
    PlayTarn([&](Player& player) {
        Reader reader(player);
        reader.StepBy(0.01f); // none comes by itself
        const auto isExplained = [&](const auto& hint, bool isDone) {
            reader.Begin(hint.mission, hint.title);
            reader.Run("scenario.enableAllEnters(true); scenario.playerShip.ai.clear();"
                       "scenario.setSelectedObject(scenario.findObject('" +
                       std::string(hint.target) + "'));");
            if (isDone)
                player.Press(reader.game.actionBindings->FindKeyForAction(hint.order));
            const std::size_t before = reader.game.scenario->pager.GetHistory().size();
            reader.Run("trigger event { 'type' => 'Timeout', 'name' => '" + std::string(hint.news) + "' };");
            player.Wait(3);
            const auto& pages = reader.game.scenario->pager.GetHistory();
            return std::any_of(pages.begin() + std::ptrdiff_t(before), pages.end(), [](const auto& page) {
                return std::string_view(page.c_str()).find("Computer: ") != std::string_view::npos;
            });
        };
        for (const auto& hint : hints) {
            EXPECT_TRUE(isExplained(hint, false)) << hint.news;
            EXPECT_FALSE(isExplained(hint, true)) << hint.news;
        }
    });
    EXPECT_EQ(boxes.said, "");
}

// One load at a time, however often he asks for work and whoever else lands.
TEST(Story, PaysForOreFromTheRig) {
    const Boxes boxes;
    PlayTarn([&](Player& player) {
        Reader reader(player);
        reader.Begin("OpenWorld", "Free flight");
        const auto ask = [&] {
            reader.Run("trigger event { 'type' => 'Dialog', 'name' => 'FreightWanted' };");
            player.Wait(3);
        };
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
        EXPECT_TRUE(reader.IsTrue("scenario.Player.cash == cashBefore + 400"));
        EXPECT_TRUE(reader.IsTrue("scenario.playerShip.cargo.count == 0"));
    });
    EXPECT_EQ(boxes.said, "");
}

TEST(Story, LeavesRacersInPeaceAndEndsARaceThatNobodyWins) {
    const Boxes boxes;
    PlayTarn([&](Player& player) {
        Reader reader(player);
        reader.Begin("OpenWorld", "Free flight");
        const auto post = [&](const std::string& event) {
            reader.Run("trigger event { " + event + " };");
            player.Wait(3);
        };
        const std::string wish = "'type' => 'Dialog', 'name' => 'RaceWanted'",
                          visit = "'type' => 'Timeout', 'name' => 'SomebodyComes'";
        reader.Run("scenario.playerShip.position = beside(scenario.findObject('Ring Road'), 0, 3000, 0);");
        post(wish);
        post("'type' => 'PlayerAtStart'");
        post(visit);
        EXPECT_TRUE(reader.IsTrue("isRacing() and countStrays() == 0"));
        post("'type' => 'Timeout', 'name' => 'RaceTakesTooLong'");
        EXPECT_TRUE(reader.IsTrue("not race"));
        post(visit);
        EXPECT_TRUE(reader.IsTrue("countStrays() == 1"));
        post(wish);
        EXPECT_TRUE(reader.IsTrue("race and not isRacing()")) << "there is another one";
    });
    EXPECT_EQ(boxes.said, "");
}

// Before the story ends, each time that he comes by in peace. The next mission doesn't take it from him.
TEST(Story, LeavesTheTrackToWhoeverComesBy) {
    const Boxes boxes;
    PlayTarn([&](Player& player) {
        Reader reader(player);
        reader.StepBy(0.02f);
        const auto flyTo = [&](int metres) {
            reader.Run("scenario.playerShip.position = beside(scenario.findObject('Ring Road'), 0, " +
                       std::to_string(metres) + ", 0);");
            player.Wait(5);
        };
        reader.Run("raider('Thief', 0, beside(scenario.findObject('Ring Road'), 0, 5000, 0),"
                   " scenario.playerShip);");
        flyTo(1300);
        EXPECT_TRUE(reader.IsTrue("not race")) << "in a fight he needs his target";
        reader.Run("scenario.findObject('Thief').delete(); scenario.findObject('Intruder').delete();");
        for (int visits = 0; visits < 2; ++visits) {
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
    EXPECT_EQ(boxes.said, "");
}

// Without engines it would be a long way home.
TEST(Story, SendsATugForAWreck) {
    const Boxes boxes;
    PlayTarn([&](Player& player) {
        Reader reader(player);
        const PlayerClient& phone = *reader.game.phone;
        player.WaitUntil([&] { return !phone.GetAnswers().empty(); }, 60); // the harbour's first job
        reader.Run("scenario.Mara.hangUp(); scenario.findObject('Intruder').delete();"); // he would come
        reader.Begin("OpenWorld", "Free flight");
        reader.JumpTo("Shards");
        player.WaitUntil([] { return Pilot::Ship().IsLoaded(); });
        reader.StepBy(0.05f);
        const auto wait = [&] {
            reader.Run("trigger event { 'type' => 'Timeout', 'name' => 'SomebodyComes' };");
            player.Wait(3);
        };
        reader.Run("tugIsOffered = true; trigger event { 'type' => 'Dialog', 'name' => 'TugWanted' };");
        player.Wait(5);
        EXPECT_TRUE(reader.IsTrue("scenario.currentWorld == 'Shards' and not tugIsOffered"))
            << "whoever has been mended elsewhere flies by himself";
        reader.Run("trigger event { 'type' => 'PilotAtRig' }; scenario.playerShip.damages[4].armour = 80;"
                   "raider('Thief', 0, beside(scenario.playerShip, 0, 900, 0), scenario.playerShip);");
        player.WaitUntil(
            [&] { return reader.IsTrue("isWreck() and scenario.findObject('Thief').ai.count > 0"); });
        reader.Run("scenario.findObject('Thief').ai.clear();"
                   "trigger event { 'type' => 'ShipHit', 'ship' => scenario.playerShip, 'damage' => 1,"
                   "                'attacker' => scenario.findObject('Thief') };");
        player.Wait(2);
        wait();
        EXPECT_TRUE(reader.IsTrue("isChased() and not tugIsOffered"));
        player.WaitUntil([&] { return reader.IsTrue("not isChased()"); }, 120); // he hangs still
        wait();
        player.WaitUntil([&] { return phone.MayBeAnswered(); }, 60);
        player.Press(reader.game.actionBindings->FindFreeDigits()[0]);
        player.WaitUntil([&] { return reader.IsTrue("isset scenario.room"); }, 60);
        player.Wait(3);
        EXPECT_TRUE(reader.IsTrue("scenario.currentWorld == 'Terna' and not tugIsOffered"));
        EXPECT_TRUE(reader.IsTrue("not oreIsOnBoard")) << "it takes the freight, too";
    });
    EXPECT_EQ(boxes.said, "");
}

TEST(Story, PullsUpWhoeverAsksFromTheGround) {
    const Boxes boxes;
    PlayTarn([&](Player& player) {
        Reader reader(player);
        const auto ask = [&] {
            reader.Run("trigger event { 'type' => 'Dialog', 'name' => 'LiftWanted' };");
            player.Wait(3);
        };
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
    EXPECT_EQ(boxes.said, "");
}

// Also when he takes a gate that doesn't lead home. Nobody drinks with him over the phone.
TEST(Story, LetsWhoeverHasLeftTheBurstingStarGoOn) {
    const Boxes boxes;
    PlayTarn([&](Player& player) {
        Reader reader(player);
        reader.Begin("LastRound", "Mission 8");
        reader.JumpTo("Cinder", "beside(scenario.findObject('Alba Gate'), 0, -3000, 0)");
        player.WaitUntil([] { return Pilot::Ship().IsLoaded(); });
        reader.StepBy(0.1f);
        const auto post = [&](const std::string& type, const std::string& name) {
            reader.Run("trigger event { 'type' => '" + type + "', 'name' => '" + name + "' };");
            player.Wait(3);
        };
        reader.Run("guestsAreOnBoard = true; scenario.mission.tasks.add('Home.', true, true);");
        post("Timeout", "StarBursts");
        post("Timeout", "FilmEnds");
        post("Timeout", "LightIsHere");
        const std::string isInDanger = "scenario.playerShip.systems.autopilot.damaged and"
                                       " scenario.meteors.density > 0 and scenario.findTimeout(544)";
        EXPECT_TRUE(reader.IsTrue(isInDanger));
        player.Press(reader.game.actionBindings->FindKeyForAction(Action::QuickSave));
        player.Press(reader.game.actionBindings->FindKeyForAction(Action::QuickLoad));
        reader.pilot.WaitForGame();
        reader.StepBy(0.1f);
        EXPECT_TRUE(reader.IsTrue(isInDanger));
        reader.JumpTo("Shards");
        player.Wait(3);
        EXPECT_FALSE(reader.IsTrue("scenario.playerShip.systems.autopilot.damaged or"
                                   " scenario.meteors.density > 0 or scenario.findTimeout(544)"));
        reader.JumpTo("Terna");
        player.Wait(3);
        post("Dialog", "LastToast");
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
        post("Timeout", "GlassIsEmpty");
        EXPECT_TRUE(reader.IsTrue("scenario.mission.tasks[2].state == 'active'")) << "he may be drinking";
        post("Dialog", "LastToast");
        EXPECT_TRUE(reader.IsTrue("scenario.mission.tasks[2].state == 'done'"));
    });
    EXPECT_EQ(boxes.said, "");
}

// Wherever he is, and on whichever side of a giant's gates.
TEST(Story, MarksTheGateThatLeadsToTheMission) {
    const Boxes boxes;
    PlayTarn([&](Player& player) {
        Reader reader(player);
        reader.Begin("OpenWorld", "Free flight");
        reader.Run("goOnIn('Terna');");
        for (const char* gate :
             {"Alba Gate", "Shards Gate", "Magnus Gate", "Cloud Gate", "Pebble Gate", "Winter Gate"}) {
            const dmLocationObject* const record = reader.game.world->FindObject(gate);
            reader.Run("scenario.jump('" + std::string(record->location->Name) + "', scenario.findObject('" +
                       gate + "').position + vector(0, 0, 2000));");
            player.Wait(2);
            player.WaitUntil([&] { return !reader.game.loadingScreen->IsRunning(); }, 60);
            player.Wait(3);
            std::string marked;
            for (std::uint32_t i = 0; i < record->location->GetObjectCount(); ++i)
                if (const dmLocationObject& object = *record->location->GetObject(i);
                    object.flags & dmLocationObject::SelectedBold)
                    marked += object.Name;
            EXPECT_EQ(marked, gate);
        }
        EXPECT_TRUE(reader.IsTrue("not sendAgainst('Ranger', scenario.playerShip)"))
            << "who is up in the ring can't help him down there";
        const auto& told = reader.game.scenario->pager.GetHistory();
        player.WaitUntil([&] { return told.back().find("behind the marked gate") != std::string::npos; });
    });
    EXPECT_EQ(boxes.said, "");
}

// What a profile says of armour also chooses the pilots.
TEST(Story, SendsBetterPilotsToWhoeverWantsItHard) {
    PlayTarn([&](Player& player) {
        Reader reader(player);
        GameApp& game = reader.game;
        for (int difficulty = 0; difficulty < 3; ++difficulty) {
            WriteProfileString(game.profile.GetSettingsPath(), "Game", "Difficulty",
                               std::to_string(difficulty));
            game.ApplyDifficulty();
            reader.Run("hardness = getHardness();");
            EXPECT_EQ(game.vm->GetGlobalTable().Member("hardness").GetNumber(), difficulty);
        }
    });
}
