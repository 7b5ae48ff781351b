/*
 * Plays whole games through PlayTarn and checks that saving and loading keep the player's state,
 * leave the game running meanwhile and fail with a clear complaint. A test usually starts a game,
 * changes the world by script or directly, saves it, loads it through Pilot and compares states,
 * positions or pictures. Failures are provoked with damaged files, missing scripts, a directory in
 * a file's place and an fsync that can be slow or full. That fsync obeys two flags shared by the
 * whole program, so a test that sets them must clear them again. What a check needs after PlayTarn
 * has returned is kept outside the lambda that is played.
 */
#include "effects/aurora.h"
#include "engine/core/string_table.h"
#include "engine/gui/list_box.h"
#include "engine/script/vm.h"
#include "game/hud.h"
#include "game/menu_commands.h"
#include "game/save_picture.h"
#include "interiors/interior.h"
#include "interiors/interior_menu.h"
#include "mainmenu/commands.h"
#include "mainmenu/save_list.h"
#include "mission/live_objects.h"
#include "objects/location.h"
#include "objects/physics/body_frame.h"
#include "objects/physics_settings.h"
#include "objects/scenario.h"
#include "people/phone.h"
#include "stations/port.h"
#include "tests/games/saved_state.h"
#include "universe/asteroid_place.h"
#include "world/location.h"
#include "world/physics_flags.h"
#include "world/selection.h"
#include "world/world.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <numbers>

namespace {

// The result has SavePictureSize rows of as many values, so a pixel is found at row *
// SavePictureSize + x. A failed read is only noted, and the texture is still unlocked and
// released.
std::vector<int> ReadGreen(const std::string& save) { // of its picture, from the lowest row on
    IDirect3DTexture9* texture = nullptr;
    DevCreateTexture(SavePictureSize, SavePictureSize, 1, TextureA8R8G8B8, texture);
    EXPECT_TRUE(GetSaveScreenshot(save, texture));
    void* bits = nullptr;
    UINT pitch = 0;
    DevLockTexture(texture, 0, bits, pitch);
    std::vector<int> green;
    // A row may take more bytes than its pixels, so rows are reached by the pitch and pixels by
    // four bytes. In this format the bytes lie as blue, green, red and alpha, which is why the
    // offset is 1.
    for (UINT y = 0; y < SavePictureSize; ++y)
        for (UINT x = 0; x < SavePictureSize; ++x)
            green.push_back(static_cast<const BYTE*>(bits)[y * pitch + x * 4 + 1]);
    DevUnlockTexture(texture, 0);
    DevReleaseTexture(texture);
    return green;
}

// Whether the saved picture is more like the screen than the same upside down.
bool IsUpright(const std::string& save) {
    // The screen is read now and not when the save was made, so the view must not have changed
    // much in between.
    const Picture screen = ReadPicture(DevGetDevice());
    const std::vector<int> saved = ReadGreen(save);
    int upright = 0, upsideDown = 0;
    // Each saved row is held against two rows of the screen, whose rows count from the top. Saved
    // row 0 belongs to the lowest sampled row if the picture is upright, and to the highest if it
    // is upside down.
    for (UINT fromBelow = 0; fromBelow < SavePictureSize; ++fromBelow)
        for (UINT x = 0; x < SavePictureSize; ++x) {
            // Takes the one screen pixel that lies at the same share of the width and height. A
            // column in the middle of the saved picture reads the middle column of the screen,
            // whatever its size. The shift binds before the mask: 0x00123456 gives 0x34.
            const auto green = [&](UINT y) {
                return int(
                    screen.At(x * screen.width / SavePictureSize, y * screen.height / SavePictureSize) >> 8 &
                    255);
            };
            const int here = saved[fromBelow * SavePictureSize + x];
            upright += std::abs(here - green(SavePictureSize - 1 - fromBelow));
            upsideDown += std::abs(here - green(fromBelow));
        }
    // The smaller sum of differences wins. A tie, as with a picture of one colour, counts as not
    // upright, so a blank picture fails as well.
    return upright < upsideDown;
}

// Counts lines and not occurrences: a line that has the text twice counts once. The history goes
// back over the game, so a test must reckon with messages of earlier saves that contain the same
// words.
auto CountRead(const std::string& text) {
    return std::ranges::count_if(Pilot::Game().scenario->pager.GetHistory(),
                                 [&](const auto& line) { return line.find(text) != std::string::npos; });
}

// Read in fsync and set by the tests, also from a thread of their own, hence atomic. Both start as
// false, which is a quick disk with room. Left set, they would hold up or spoil the saves of later
// tests.
std::atomic<bool> diskWaits, diskIsFull;

// Takes the first field that takes part in collisions and not the nearest one. Null means that
// there is none yet, so tests can also wait for it.
CollidableAsteroid* FindAsteroids() { // where the player is
    for (std::uint32_t i = 0; i < Collidable::CollidableArray.Count(); ++i)
        if (auto* found = dynamic_cast<CollidableAsteroid*>(Collidable::CollidableArray[i]);
            found && found->IsInCollisions())
            return found;
    return nullptr;
}

// By the ship's own engines, on the nearest one.
void LandOnAsteroid(Player& player) {
    // A failed ASSERT leaves only this function: the test that called it goes on with the failure
    // noted.
    ShipTarn& ship = Pilot::Ship();
    const CollidableAsteroid* const asteroids = FindAsteroids();
    ASSERT_TRUE(asteroids);
    CGAsteroids::Asteroid rock;
    CGAsteroids::Hit top;
    // The rock is approached from the side to which the ship's roof points now. Up, aside and
    // their cross product stand at right angles to each other and make up the orientation set
    // below.
    const N5mVector up = ship.GetLocalUp(), aside = WithLength(Cross(up, {0, 1, 0}), 1);
    ASSERT_TRUE(asteroids->field.FindNearest(ship.GetPosition(), rock));
    // The ray runs from outside to the centre, so it meets the surface on the ship's side. With a
    // radius of 100 it starts 200 from the centre.
    ASSERT_TRUE(asteroids->field.TraceAsteroid(rock, rock.centre + Widen(up) * (2 * rock.radius), rock.centre,
                                               asteroids->GetTime(), top));
    constexpr float above = 150; // metres
    // Comes before the descent, because the loop takes a collidable as the sign of having landed.
    // If the ship kept its old one, the engine would never be asked for and the check at the end
    // would pass without a landing.
    ship.SetCollidable(nullptr);
    ship.SetPosition(top.point + Widen(up * above));
    ship.SetOrientation(N5mQuaternion().FromMatrix({aside, up, Cross(aside, up), {}}));
    GameApp& game = Pilot::Game();
    // Frames then advance the game by a fixed step, so the descent doesn't depend on how fast the
    // machine draws.
    game.clock.fixedStepMode = true;
    // Doesn't stop at the touchdown. The engine is let go as soon as the ship stands, asked for
    // again if it bounces off, and the remaining frames show whether it stays there. Only a
    // destroyed ship ends the loop early.
    for (int frame = 0; frame < 400 && !ship.destroyed; ++frame) {
        ship.RequestEngine(EngineDown, !ship.HasCollidable());
        game.framesToSkip = 1;
        player.Wait();
    }
    game.clock.fixedStepMode = false;
    EXPECT_TRUE(ship.HasCollidable());
    EXPECT_FALSE(ship.destroyed) << "it came down too fast";
}

} // namespace

// The disk of these tests.
extern "C" int fsync(int) {
    // Defined under the C library's own name, so calls linked into this program end here and
    // nothing is forced to the disk. It holds its caller for as long as diskWaits is set and looks
    // at diskIsFull only afterwards. A test must therefore settle diskIsFull before it lets the
    // disk go.
    while (diskWaits)
        SleepMilliseconds(1);
    // Set on success too, which does no harm: errno has a meaning only after a call that reports
    // failure.
    errno = ENOSPC;
    return diskIsFull ? -1 : 0;
}

// The program ends in between. What is saved again at once is the same, to the last number.
TEST(Saves, BringEverythingBack) {
    Boxes boxes;
    // These two carry what the first run has saved over to the second one, which has a new Pilot
    // and a new game.
    TVector<double> place;
    ScriptCode saved;
    EXPECT_EQ(
        PlayTarn([&](Player& player) {
            Pilot pilot(player);
            pilot.StartNewGame();
            // Sets values that differ from those of a fresh game, so that a save that drops one is
            // found out. After loading, visits has to be 3 again and the aurora visible.
            pilot.Game().vm->RunString("storable visits = 3; include_once('Missions/Race.n5c');"
                                       "scenario.createShip('Ship Mule', 'Terna', 'neutral', 1, 1, "
                                       "scenario.findObject('Landing Beacon').position, 'Lander');"
                                       "scenario.createShip('Ship Mule', 'Terna', 'friend', 1, 'Guest');"
                                       "scenario.aurora.position = vector(1000.1, 6500000, 70000);"
                                       "scenario.aurora.visible = true;");
            // Sent as the second of the task news commands, it makes taskNews 1, which the second
            // run expects.
            pilot.Game().hudMenu->Send(HudCommand::FirstTaskNews + 1); // no longer what it is at first
            const auto find = [](const char* name) {
                return FindObjectByDescription(*Pilot::Game().world->FindObject(name));
            };
            // The casts below go to references and need both objects there. A wrong type would
            // throw instead of giving null.
            player.WaitUntil([&] { return find("Guest")->IsInScene() && find("Free Port")->IsInScene(); });
            dynamic_cast<Port&>(*find("Free Port")).ParkShip(dynamic_cast<Ship&>(*find("Guest")));
            player.Wait(5);
            // Saved in full motion: flying, rolling and with an empty afterburner. A ship put back
            // at rest or with a full charge would differ from the saved state.
            pilot.Ship().RequestEngine(FwdPlanetary, true);
            pilot.Ship().RequestEngine(RollLeft, true);
            player.WaitUntil([&] { return pilot.Ship().GetSpeed() > 20; });
            pilot.Ship().afterburnerCharge = 0;
            player.Press(pilot.Game().actionBindings->FindKeyForAction(Action::QuickSave));
            EXPECT_TRUE(FileExists(pilot.SaveNamed("QuickSave")));
            SelectWorldObject(pilot.Game().world->FindObject("Resolute"), 2);
            pilot.Game().SaveGame({.name = "Later"});
            // No frame passes between the save and this line, so the position is the saved one,
            // although the ship is moving.
            place = pilot.Ship().GetPosition();
            saved = StateIn(pilot.SaveNamed("Later"));
            EXPECT_TRUE(IsUpright(pilot.SaveNamed("Later")));
            // A directory bears the name of the file to come, so this save can't succeed. The
            // complaint is looked for only after WaitForSaves, as writing goes on beside the game.
            // The directory is empty, so it can be removed again.
            std::filesystem::create_directory("Profiles/Pilot/Blocked.n5c");
            pilot.Game().SaveGame({.name = "Blocked"});
            pilot.Game().WaitForSaves();
            EXPECT_EQ(CountRead("the disk full"), 1);
            std::filesystem::remove("Profiles/Pilot/Blocked.n5c");
            // While the letterbox is shown a quick save is refused, and the player reads one line
            // about it. It is hidden again before the menu is tried.
            pilot.Game().ShowLetterbox();
            player.Press(pilot.Game().actionBindings->FindKeyForAction(Action::QuickSave));
            pilot.Game().HideLetterbox();
            EXPECT_EQ(CountRead("can't be saved just now"), 1);
            player.Press(Player::Escape);
            N5wSystem* const menu = pilot.Game().menu->GetSystem();
            player.Click(*FindButton(menu, "Save game"));
            const auto isNews = [](const N5wText& text) { return text.GetText() == "The game is saved"; };
            player.WaitUntil([&] { return FindControl<N5wText>(menu, isNews); });
        }),
        0);
    // Loads what the first run has written, so the two runs can't change places.
    EXPECT_EQ(PlayTarn(
                  [&](Player& player) {
                      Pilot pilot(player);
                      pilot.Load(pilot.SaveNamed("Later"));
                      pilot.WaitForGame();
                      // Saved before scripts have had their turn, while the news of the changed
                      // ship is still waiting. After the next load just one such event may wait:
                      // one from the file and one from loading would make two.
                      pilot.Game().SaveGame({.name = "At once"});
                      pilot.Load(pilot.SaveNamed("At once"));
                      pilot.WaitForGame();
                      const auto isNewShip = [](const N5cHandle& event) {
                          return event.Member("type").GetString().View() == "ShipChanged";
                      };
                      EXPECT_EQ(std::ranges::count_if(pilot.Game().vm->PostedEvents(), isNewShip), 1);
                      // The ship was faster than 20 when it was saved, so even a thousandth of a
                      // second of flight before this line would be more than 0.01.
                      EXPECT_LT((pilot.Ship().GetPosition() - place).Length(), 0.01);
                      EXPECT_LT(pilot.Ship().GetBoosterCharge(), 0.9);
                      pilot.Game().vm->Update(); // scripts hear that the ship is a new one
                      pilot.Game().SaveGame({.name = "Again"});
                      // FindDifference gives an empty text for equal states. Comparing with that
                      // makes a failure print where the two part.
                      EXPECT_EQ(FindDifference(saved, StateIn(pilot.SaveNamed("Again"))), "");
                      EXPECT_TRUE(pilot.Game().FindTask<Aurora>()->visible);
                      EXPECT_EQ(pilot.Game().hud->taskNews, 1);
                      EXPECT_EQ(GetSelectedPart(), 2);
                      EXPECT_EQ(pilot.Game().vm->GetGlobalTable().Member("visits").GetNumber(), 3);
                      player.Wait(10);
                      player.Photograph("loaded.png");
                  },
                  {.again = true}),
              0);
    EXPECT_EQ(boxes.said, "");
}

// However slow the disk is. Whoever leaves waits for it, and hears when all was in vain.
TEST(Saves, AreWrittenWhileTheGameGoesOn) {
    // First the disk is only slow, then it is slow and full. Most checks below compare with isFull
    // and so cover both.
    for (const bool isFull : {false, true}) {
        Boxes boxes;
        // Stands outside the played lambda, because it has to release the disk while the program
        // is already ending. A jthread joins when it is destroyed, so it doesn't outlast its
        // round.
        std::jthread disk;
        std::string kept, last;
        PlayTarn([&](Player& player) {
            Pilot pilot(player);
            pilot.StartNewGame();
            GameApp& game = pilot.Game();
            game.SaveGame({.name = "Kept"});
            // Full paths, kept outside the lambda: the last one is looked up when the game and its
            // Pilot are gone.
            kept = FullPath(pilot.SaveNamed("Kept"));
            last = FullPath(pilot.SaveNamed("Last"));
            const std::string before = ReadWholeFile(kept).value_or("");

            // From here on writes hang in fsync. The frames between and after the two saves can
            // pass only if the game doesn't wait for them.
            diskWaits = true;
            game.SaveGame({.name = "Kept"});
            player.Wait(10);
            game.SaveGame({.name = "Kept"});
            player.Wait(10);
            // This one message is from the first save. The file too must still be the old one,
            // since nothing new has reached the disk for certain.
            EXPECT_EQ(CountRead("is saved"), 1);
            EXPECT_EQ(ReadWholeFile(kept), before);
            // Must come before the disk is released. The other way round, the waiting write could
            // still find room and succeed.
            diskIsFull = isFull;
            diskWaits = false;
            player.WaitUntil([&] { // a refusal that can still be read isn't repeated
                // One success was already counted above, so a new one needs more than 1. There was
                // no refusal before, so the first one will do.
                return isFull ? CountRead("can't be saved") > 0 : CountRead("is saved") > 1;
            });
            // With a full disk the file must be what it was, byte for byte, so a failed save
            // doesn't cost the older one. With room it must have changed. A file that is gone
            // would equal nothing and fail on the full disk.
            EXPECT_EQ(ReadWholeFile(kept) == before, isFull);

            if (isFull) { // nobody leaves a game that he has just tried to keep
                player.Press(Player::Escape);
                // Each way out is tried straight after a save that is bound to fail. The Escape
                // page must stay open and the game go on, or the player would lose what he
                // believes he has kept.
                for (const int way :
                     {MenuCommand::OpenLoadPageOverGame, MenuCommand::EndGame, MenuCommand::ExitFromGame}) {
                    game.menu->Send(MenuCommand::SaveGame);
                    game.menu->Send(way);
                    EXPECT_EQ(game.menu->GetOpenPage(), Menu::Page::Escape);
                    EXPECT_TRUE(game.inGame);
                }
                player.Press(Player::Escape);
            }

            // A script's last words, and the program ends.
            diskWaits = true;
            // The handler asks for the save and the end of the game in one go, with no frame
            // between them. The coroutine yields first, so the event comes from a later turn and
            // not from within this call.
            game.vm->RunString("on event('type' => 'Over') { scenario.save('Last'); scenario.exitGame(); }"
                               "coroutine autorun leave() { yield; trigger event { 'type' => 'Over' }; }");
            // A second thread has to do this: the game's own may be waiting for the save just then
            // and could never release itself. Two seconds leave time for the game to get that far.
            disk = std::jthread([] {
                SleepMilliseconds(2000);
                diskWaits = false;
            });
            player.WaitUntil([&] { return game.menu != nullptr; });
        });
        // After the program's end the save is there or a box has said why not, never both and
        // never neither.
        EXPECT_EQ(FileExists(last), !isFull);
        EXPECT_EQ(boxes.said.find("can't be saved") != std::string::npos, isFull) << boxes.said;
        // The flag outlives this test. The other one has been cleared by the thread above.
        diskIsFull = false;
    }
}

// Whoever reads why a script has failed may end the program instead of going on.
TEST(Saves, AreWrittenWhileABoxIsRead) {
    bool isThere = false;
    std::string file;
    // Stands in for the box and holds the game's thread while it is open, for at most 500 * 10 ms,
    // or 5 seconds. The file can appear in that time only if another thread writes it. Once it has
    // been seen, further boxes are answered at once.
    const MessageBoxHook before = SetMessageBoxHook([&](const auto&...) {
        for (int tries = 0; tries < 500 && !isThere; ++tries, SleepMilliseconds(10))
            isThere = FileExists(file);
        return int(IDOK);
    });
    PlayTarn([&](Player& player) {
        Pilot pilot(player);
        pilot.StartNewGame();
        player.Wait(5);
        // The hook holds this string by reference. It must have its name before the script below
        // fails, or the hook would look for a file without a name.
        file = pilot.SaveNamed("QuickSave");
        // The handler fails at nobody, which brings up the box as soon as the event is heard.
        pilot.Game().vm->RunString("on event('type' => 'Wrong') { nobody.says(); }"
                                   "trigger event { 'type' => 'Wrong' };");
        player.Press(pilot.Game().actionBindings->FindKeyForAction(Action::QuickSave));
    });
    // The hook refers to variables of this test, so it must not stay behind when they go.
    SetMessageBoxHook(before);
    EXPECT_TRUE(isThere);
}

// The picture is too small for windows and texts.
TEST(Saves, ShowThePlaceAndNotWhoCalls) {
    PlayTarn([](Player& player) {
        Pilot pilot(player);
        pilot.StartNewGame();
        // Pictures are compared pixel by pixel, so little may move between them. Twenty frames of
        // 0.01 make just 0.2 of game time, on a slow machine too.
        pilot.Game().clock.fixedStepMode = true;
        pilot.Game().clock.fixedStep = 0.01f;
        player.Wait(20);
        const auto save = [&](const char* name) {
            pilot.Game().SaveGame({.name = name});
            return ReadGreen(pilot.SaveNamed(name));
        };
        // A pixel counts as different when its green is off by more than 30 of 255, which passes
        // over flicker and slow changes of light. Fewer than one in fifty may differ: of 10000
        // pixels, at most 199. A window across the picture would change far more.
        const auto expectSamePlace = [&](const std::vector<int>& before, const std::vector<int>& now) {
            int different = 0;
            for (std::size_t i = 0; i < before.size(); ++i)
                different += std::abs(now[i] - before[i]) > 30;
            EXPECT_LT(different, int(before.size() / 50));
        };
        const std::vector<int> before = save("Before");
        pilot.Game().vm->RunString("scenario.Mara.dial(scenario.Player);");
        // The call has to ring before the key can answer it. The frames after the connection give
        // its window time to show, otherwise the second picture would prove nothing.
        player.WaitUntil([&] { return pilot.Game().phone->GetLine() == Client::Line::Called; });
        player.Press(pilot.Game().actionBindings->FindKeyForAction(Action::Phone));
        player.WaitUntil([&] { return pilot.Game().phone->GetLine() == Client::Line::Connected; });
        player.Wait(20);
        expectSamePlace(before, save("During"));

        pilot.Game().vm->RunString(
            "scenario.jump('Terna', scenario.playerShip.position, false, 0, 'Harbour');"
            "scenario.enterInteriorRoom('Shop');");
        player.WaitUntil([&] { return pilot.Game().GetCurrentInterior() != nullptr; }, 60);
        // Asked separately and second, because there is no interior to ask before the first wait
        // has ended.
        player.WaitUntil([&] { return pilot.Game().GetCurrentInterior()->IsRoomActive(); });
        player.Wait(20);
        // A new picture to compare with, as the place is another one now. Only the trade menu is
        // added before the next.
        const std::vector<int> shop = save("Shop");
        pilot.Game().interiorMenu->Show();
        player.Wait(20);
        expectSamePlace(shop, save("Trade"));
    });
}

// A mission changes things and saves in the same frame. The ground turns below the player meanwhile.
TEST(Saves, KeepWhatAMissionHasJustDone) {
    Boxes boxes;
    EXPECT_EQ(PlayTarn([&](Player& player) {
                  Pilot pilot(player);
                  pilot.StartNewGame();
                  const auto run = [](const char* script) { Pilot::Game().vm->RunString(script); };
                  const auto find = [](const char* name) {
                      return FindObjectByDescription(*Pilot::Game().world->FindObject(name));
                  };
                  // Measures both ways: something 12 metres above the ground fails like something
                  // 12 metres below it, while 3 passes.
                  const auto standsOnGround = [&](const char* name) {
                      constexpr double high = 10; // metres: the height of a ship
                      const TVector<double> place = find(name)->GetPosition();
                      return std::abs(Pilot::Game().starSystem->SurfaceDistance(place, nullptr)) < high;
                  };
                  // These flags belong to the whole program, so they are kept and put back further
                  // down.
                  const std::uint8_t usualFlags = GetGlobalPhysicsFlags();
                  SetGlobalPhysicsFlags(usualFlags | TurnWithPlanets);
                  player.Wait(60);
                  // The victim is killed and the save asked for in one script, before its handler
                  // can have heard of it. After loading, told must nevertheless name the victim,
                  // so the news may not get lost in between. The flyer's orders are cleared so
                  // that nothing but the save decides its state.
                  run("scenario.createShip('Ship Mule', 'Terna', 'neutral', 1, 1, "
                      "scenario.findObject('Landing Beacon').position + vector(400, 0, 0), 'Lander');"
                      "var flyer = scenario.createShip('Ship Kestrel', 'Terna', 'friend', 1, 0, "
                      "scenario.playerShip.position + vector(0, 900, 0), 'Flyer');"
                      "flyer.cloaked = 1; flyer.visible = 0; flyer.godsMode = 1; flyer.ai.clear();"
                      "scenario.findObject('Terna Gate').friendlyName = 'Closed';"
                      "scenario.findObject('Resolute').thrust = 0.2;"
                      "storable told = ''; on event(e: 'type' => 'ShipDestroyed') { told = e.ship.name; }"
                      "scenario.createShip('Ship Kestrel', 'Terna', 'enemy', 1, 0,"
                      " scenario.playerShip.position + vector(0, 0, 900), 'Victim').kill();"
                      "scenario.save('Mission');");
                  // The script only leaves a request. Its name is emptied when the save has been
                  // dealt with, and loading sooner could find no file.
                  player.WaitUntil([] { return Pilot::Game().requests.save.name.empty(); });
                  pilot.Load(pilot.SaveNamed("Mission"));
                  pilot.WaitForGame();
                  player.WaitUntil([&] { return find("Lander") && find("Lander")->IsInScene(); });
                  player.Wait(60);
                  // The flyer is looked up anew, as the loaded world has objects of its own. A
                  // thrust below 0.3 allows for rounding of the 0.2 that was set. At 600 metres a
                  // second, 900 metres are 1.5 seconds of turning, so a beacon left behind while
                  // its planet turned on is soon noticed.
                  run("flyer = scenario.findObject('Flyer');"
                      "kept = told == 'Victim' and flyer.cloaked and !flyer.visible and flyer.godsMode"
                      " and scenario.findObject('Terna Gate').friendlyName == 'Closed'"
                      " and scenario.findObject('Resolute').thrust < 0.3"
                      " and scenario.findObject('Lander').landed"
                      " and (scenario.findObject('Landing Beacon').position"
                      " - scenario.bases['Landing Site']).length < 900;"); // which lies at the sea's height,
                                                                           // and turns by 600 m a second
                  EXPECT_EQ(pilot.Game().vm->GetGlobalTable().Member("kept").GetNumber(), 1);
                  for (const char* name : {"Lander", "Greenhouse", "Landing Beacon", "Old Mine"})
                      EXPECT_TRUE(standsOnGround(name)) << name;
                  SetGlobalPhysicsFlags(usualFlags);

                  // By the player, when a script has just destroyed somebody at the end of a frame.
                  run("next = scenario.createShip('Ship Kestrel', 'Terna', 'enemy', 1, 0,"
                      " scenario.playerShip.position + vector(0, 0, 900), 'Next');"
                      "on event(e: 'type' => 'ShipDestroyed') { told = e.ship.name; }"
                      "on event('type' => 'Now') { next.kill(); } trigger event { 'type' => 'Now' };");
                  // Just one frame: the event is heard and the ship killed, but the news of that
                  // is still waiting when the key is pressed. With more frames it would be old
                  // news, and the save would no longer be tested for it.
                  player.Wait();
                  player.Press(pilot.Game().actionBindings->FindKeyForAction(Action::QuickSave));
                  pilot.Load(pilot.SaveNamed("QuickSave"));
                  pilot.WaitForGame();
                  // The game loaded before had Victim here, so Next can only come from the event
                  // that was waiting in the save.
                  EXPECT_EQ(pilot.Game().vm->GetGlobalTable().Member("told").GetString(), "Next");

                  // What it hides from the list isn't what the player saves before its turn comes.
                  run("scenario.save('Hidden', 'Hidden', 1);");
                  // The script's request is still open when this save is made. Its wish to be
                  // hidden must stay with it and not pass to the player's save.
                  pilot.Game().SaveGame({.name = "QuickSave", .quick = true});
                  player.WaitUntil([] { return Pilot::Game().requests.save.name.empty(); });
                  // Exactly one entry is wanted, so a save that is listed twice fails like one
                  // that is missing.
                  const auto isListed = [](const char* name) {
                      const std::string path = Pilot::SaveNamed(name);
                      return std::ranges::count(FindSaves(Pilot::Game().profile.GetFolder(), false), path,
                                                &SaveEntry::path) == 1;
                  };
                  EXPECT_TRUE(isListed("QuickSave"));
                  EXPECT_TRUE(FileExists(pilot.SaveNamed("Hidden")) && !isListed("Hidden"));

                  // Nobody could turn away any more after loading what a mission saves now.
                  player.WaitUntil([&] { return find("Resolute")->GetModelNode() != nullptr; });
                  const TVector<double> cruiser = find("Resolute")->GetPosition();
                  // Falling at 300, the ship is 2400 / 300 = 8 seconds from the cruiser's centre,
                  // which must warn. From 5000 it is nearly 17 seconds, which must not. The limit
                  // lies somewhere between.
                  pilot.Ship().SetVelocity({0, -300, 0});
                  pilot.Ship().SetPosition(cruiser + TVector<double>{0, 2400, 0});
                  EXPECT_TRUE(pilot.Ship().warnings.IsCrashNear());
                  pilot.Ship().SetPosition(cruiser + TVector<double>{0, 5000, 0});
                  EXPECT_FALSE(pilot.Ship().warnings.IsCrashNear());
              }),
              0);
    EXPECT_EQ(boxes.said, "");
}

TEST(Saves, LeaveWhoHasLandedWhereHeStands) {
    EXPECT_EQ(PlayTarn([&](Player& player) {
                  Pilot pilot(player);
                  pilot.StartNewGame();
                  // Saves, loads and saves again, and wants the same state, the same hold on the
                  // ground and the same place. Each call leaves the loaded game running, so the
                  // next case starts from there, and pointers into the game before it are of no
                  // use any more.
                  const auto isLeftThere = [&] {
                      player.Wait(2);
                      const TVector<double> place = pilot.Ship().GetPosition();
                      pilot.Game().SaveGame({.name = "Landed"});
                      const ScriptCode saved = StateIn(pilot.SaveNamed("Landed"));
                      pilot.Load(pilot.SaveNamed("Landed"));
                      pilot.WaitForGame();
                      pilot.Game().vm->Update(); // scripts hear that the ship is a new one
                      pilot.Game().SaveGame({.name = "Again"});
                      EXPECT_EQ(FindDifference(saved, StateIn(pilot.SaveNamed("Again"))), "");
                      EXPECT_TRUE(pilot.Ship().HasCollidable());
                      EXPECT_LT((pilot.Ship().GetPosition() - place).Length(), 0.1);
                  };
                  // Attached by hand, without a landing. If the object were no Collidable, the
                  // cast would give null, and the check for a collidable would fail.
                  pilot.Ship().SetCollidable(dynamic_cast<Collidable*>(
                      FindObjectByDescription(*pilot.Game().world->FindObject("Resolute"))));
                  isLeftThere();

                  // Positions count from the planet's centre, so a factor lifts the ship straight
                  // up. At 6500000 metres from it, this one makes 65 metres.
                  pilot.Game().vm->RunString("scenario.playerShip.position = "
                                             "scenario.findObject('Landing Beacon').position * 1.00001;");
                  pilot.Ship().RequestEngine(EngineDown, true);
                  player.WaitUntil([&] { return pilot.Ship().HasCollidable(); }, 120);
                  // Let go before saving, so that the ship rests there by itself and isn't held
                  // down by its engine.
                  pilot.Ship().RequestEngine(EngineDown, false);
                  isLeftThere();

                  // He has just taken off, and does nothing.
                  pilot.Ship().RequestEngine(EngineUp, true);
                  player.WaitUntil([&] { return pilot.Ship().altitude > 16; });
                  pilot.Ship().RequestEngine(EngineUp, false);
                  player.Wait(2);
                  pilot.Game().SaveGame({.name = "Hovering"});
                  pilot.Load(pilot.SaveNamed("Hovering"));
                  pilot.WaitForGame();
                  // Read after loading, as the 6 seconds count from there. The ship was left above
                  // 16 and may sink by little more than 1 in that time: one that is set down on
                  // the ground fails.
                  const double loaded = N5aGameTime();
                  player.WaitUntil([&] { return N5aGameTime() > loaded + 6; });
                  EXPECT_GT(pilot.Ship().altitude, 15);

                  // Whoever has flown off since then isn't put back when he comes out of a room.
                  const TVector<double> above = pilot.Ship().GetPosition() * 1.02;
                  pilot.Ship().SetCollidable(nullptr);
                  pilot.Ship().SetPosition(above);
                  // Raised by hand, as if he came out of a room, though he has not been in one.
                  // What the game does then must take the ship's present place.
                  pilot.Game().requests.finishInteriorTransition = true;
                  player.Wait(3);
                  EXPECT_LT((pilot.Ship().GetPosition() - above).Length(), 10000);

                  // On an asteroid, with which he turns: in a field, and in a giant's ring.
                  for (const char* jump : {"scenario.jump('Shards', vector(50000, 3000, 7000), false);",
                                           "scenario.jump('Magnus', vector(84000000, 300, 7000), false);"}) {
                      SCOPED_TRACE(jump);
                      // The jump takes a while, and a changed location shows that it is over. The
                      // ship itself may be missing on the way, so it is asked for before anything
                      // of it is read.
                      const dmLocation* const before = pilot.Ship().GetDescription()->location;
                      pilot.Game().vm->RunString(jump);
                      player.WaitUntil(
                          [&] {
                              return pilot.Game().playerShip &&
                                     pilot.Ship().GetDescription()->location != before && FindAsteroids();
                          },
                          60);
                      pilot.WaitForGame();
                      player.Wait(2);
                      CollidableAsteroid* const asteroids = FindAsteroids();
                      ASSERT_TRUE(asteroids);
                      CGAsteroids::Asteroid rock;
                      CGAsteroids::Hit top;
                      ASSERT_TRUE(asteroids->field.FindNearest(pilot.Ship().GetPosition(), rock));
                      // Straight down the y axis from two radii above the centre, so the hit is
                      // the top of the rock. The ship is put 3 above that point, at rest, and
                      // attached without landing.
                      ASSERT_TRUE(asteroids->field.TraceAsteroid(
                          rock, rock.centre + TVector<double>{0, 2 * rock.radius, 0}, rock.centre,
                          asteroids->GetTime(), top));
                      pilot.Ship().SetPosition(top.point + TVector<double>{0, 3, 0});
                      pilot.Ship().SetVelocity({});
                      pilot.Ship().SetCollidable(asteroids);
                      isLeftThere();
                      // Now the same with a real landing. It searches for the asteroids again,
                      // because the pointer above belongs to the game that has been replaced by
                      // loading.
                      LandOnAsteroid(player);
                      isLeftThere();
                  }
              }),
              0);
}

// The building comes later than the ships that stand on it.
TEST(Saves, LeaveShipsOnTheRoof) {
    EXPECT_EQ(PlayTarn([&](Player& player) {
                  Pilot pilot(player);
                  pilot.StartNewGame();
                  const auto find = [](const char* name) {
                      return FindObjectByDescription(*Pilot::Game().world->FindObject(name));
                  };
                  const auto isThere = [&](const char* name) {
                      return find(name) && find(name)->IsInScene() && !find(name)->IsBusy();
                  };
                  // Only to bring the building into the scene: at 6500000 metres from the centre
                  // this is 650 metres above it.
                  pilot.Ship().SetPosition(find("Greenhouse")->GetPosition() * 1.0001);
                  player.WaitUntil([&] { return isThere("Greenhouse"); });
                  pilot.Game().vm->RunString("var place = scenario.findObject('Greenhouse').position;"
                                             "scenario.createShip('Ship Mule', 'Terna', 'neutral', 1, 1,"
                                             "                    place + vector(40, 0, 0), 'Lander');"
                                             "scenario.playerShip.setOnGround();");
                  player.WaitUntil([&] { return isThere("Lander"); });
                  player.Wait(2);
                  // The order counts: places and the allowed drift go by the same index, and the
                  // player's ship comes first.
                  const char* const ships[] = {"PlayerShip", "Lander"};
                  TVector<double> places[2];
                  for (int i = 0; i < 2; ++i) {
                      places[i] = find(ships[i])->GetPosition();
                      // Shows that both stand on the roof and not beside the building. Without
                      // this, ships on the ground would pass the test and prove nothing.
                      EXPECT_GT(pilot.Game().starSystem->SurfaceDistance(places[i], nullptr), 200)
                          << ships[i];
                  }
                  pilot.Game().SaveGame({.name = "Roof"});
                  pilot.Load(pilot.SaveNamed("Roof"));
                  pilot.WaitForGame();
                  player.WaitUntil([&] { return isThere("Lander"); });
                  player.Wait(2);
                  const double apart[] = {0.1, 5}; // metres: who isn't the player drifts a little
                  for (int i = 0; i < 2; ++i)
                      EXPECT_LT((find(ships[i])->GetPosition() - places[i]).Length(), apart[i]) << ships[i];
                  // Turned onto its back, it is set upright as if it had never been saved.
                  Ship& ship = pilot.Ship();
                  // Compares the ship's roof with the direction away from the planet's centre: 1
                  // is upright, 0 on its side, -1 on its back. The 0.8 wanted below allows a tilt
                  // of about 37 degrees.
                  const auto getUpright = [&] {
                      TVector<double> up;
                      TVector<double>::GetNormalized(up, ship.GetPosition());
                      return ToWorld(ship.GetOrientation(), {0, 1, 0}).DotWith(up.ToFloat());
                  };
                  ship.SetOrientation(N5mQuaternion()
                                          .SetAxisAngle({0, 0, 1}, std::numbers::pi)
                                          .MultiplyInPlace(ship.GetOrientation()));
                  // Makes sure that the half turn has worked, or setOnGround would have nothing to
                  // put right.
                  EXPECT_LT(getUpright(), 0);
                  pilot.Game().vm->RunString("scenario.playerShip.setOnGround();");
                  EXPECT_GT(getUpright(), 0.8f);
              }),
              0);
}

// A giant of gas would crush whatever is in its middle.
TEST(Saves, KeepShipsWhoseNeighbourhoodThePlayerHasLeft) {
    EXPECT_EQ(PlayTarn([&](Player& player) {
                  Pilot pilot(player);
                  pilot.StartNewGame();
                  player.Wait(5);
                  const dmLocation& giant = *pilot.Game().world->FindLocation("Magnus");
                  const TVector<double> centre = Widen(giant.GetOrigin());
                  // A point on the way to the giant, 1.1 radii before its centre and so a tenth of
                  // a radius above its surface. With the centre 1000 away and a radius of 100, the
                  // factor is 0.89 and the ship comes to 890.
                  pilot.Ship().SetPosition(centre * (1 - 1.1 * giant.GetRadius() / centre.Length()));
                  // The system has to take the giant for its own place first. The frames after
                  // that give it time to do harm to the ships left behind.
                  player.WaitUntil([&] { return pilot.Game().starSystem->GetDescription() == &giant; });
                  player.Wait(5);
                  for (const char* ship : {"Guard", "Trader"})
                      EXPECT_EQ(pilot.Game().world->FindObject(ship)->NeedSave, 1) << ship;
              }),
              0);
}

// Whatever is wrong with a saved game, the player hears it once and is in the menu.
TEST(Saves, ThatCannotGoOnSayWhy) {
    Boxes boxes;
    EXPECT_EQ(PlayTarn([&](Player& player) {
                  Pilot pilot(player);
                  pilot.StartNewGame();
                  pilot.Game().SaveGame({.name = "Whole"});
                  const std::string whole = ReadWholeFile(pilot.SaveNamed("Whole")).value_or("");
                  pilot.Game().RequestReturnToMainMenu();
                  player.WaitUntil([&] { return pilot.Game().menu != nullptr; });

                  // The first has only its beginning. The second lacks its end, and with it the
                  // sum that closes a save.
                  WriteWholeFile(pilot.SaveNamed("Cut"), whole.substr(0, 1000));
                  WriteWholeFile(pilot.SaveNamed("Short"), whole.substr(0, whole.size() - 1000));
                  std::string elsewhere = whole;
                  // One bit changes and the length stays, so nothing but the content gives the
                  // damage away.
                  elsewhere[whole.find("Latitude") + 26] ^= 1; // degrees
                  WriteWholeFile(pilot.SaveNamed("Elsewhere"), elsewhere);
                  // Gets a right sum, so it isn't refused as damaged. It must come as far as the
                  // script that doesn't exist, and the complaint must name that.
                  const std::string orphan = CompileScriptBlock("include_once('Missions/Gone.n5c');", "", 0);
                  WriteWholeFile(pilot.SaveNamed("Orphan"), orphan + MakeStateSum(orphan));
                  // Has no sum, which is allowed for a file that somebody has written. It is
                  // refused later, since it runs well but leaves no game to play.
                  CompileScriptToFile("x = 1;", pilot.SaveNamed("Empty"), 0);
                  const std::pair<const char*, const char*> cases[] = {{"Cut", "is damaged"},
                                                                       {"Short", "is damaged"},
                                                                       {"Elsewhere", "is damaged"},
                                                                       {"Orphan", "Missions/Gone.n5c"},
                                                                       {"Empty", "can't go on"}};
                  for (const auto& [save, complaint] : cases) {
                      // Emptied for each case, because the number of lines is checked: one line
                      // end stands for one complaint.
                      boxes.said.clear();
                      pilot.Load(pilot.SaveNamed(save));
                      player.WaitUntil([&] { return pilot.Game().menu != nullptr; });
                      EXPECT_NE(boxes.said.find(complaint), std::string::npos) << save << ": " << boxes.said;
                      EXPECT_EQ(std::ranges::count(boxes.said, '\n'), 1) << save << ": " << boxes.said;
                      EXPECT_FALSE(pilot.Game().inGame || pilot.Game().world) << save;
                  }
                  boxes.said.clear();
                  player.Press(pilot.Game().actionBindings->FindKeyForAction(Action::QuickLoad));
                  EXPECT_EQ(pilot.Game().menu->GetOpenPage(), Menu::Page::Load) << "not the same once more";
                  // The file that was refused last now holds a whole game, and the same key must
                  // load it. A refusal must not stick to a name.
                  WriteWholeFile(pilot.SaveNamed("Empty"), whole);
                  pilot.Game().menu->Open(Menu::Page::Main);
                  player.Press(pilot.Game().actionBindings->FindKeyForAction(Action::QuickLoad));
                  pilot.WaitForGame();
                  // Plain script text instead of compiled code. The missing file has to be named
                  // here as well.
                  WriteWholeFile(pilot.SaveNamed("Written"), "include('Missions/Gone.n5c');"); // by hand
                  pilot.Load(pilot.SaveNamed("Written"));
                  player.WaitUntil([&] { return pilot.Game().menu != nullptr; });
                  EXPECT_NE(boxes.said.find("Missions/Gone.n5c"), std::string::npos) << boxes.said;
                  boxes.said.clear();
                  WriteWholeFile(pilot.SaveNamed("Shipless"), // its ship came with somebody's content
                                 "include('Missions/First.n5c');"
                                 "LocationSystems['Alba'].Locations['Terna'].Location.Objects['PlayerShip']"
                                 ".Model = 'Ship Needle';");
                  pilot.Load(pilot.SaveNamed("Shipless"));
                  player.WaitUntil([&] { return pilot.Game().menu != nullptr; });
                  EXPECT_NE(boxes.said.find("Ship Needle"), std::string::npos) << boxes.said;
                  boxes.said.clear();
                  pilot.Load(pilot.SaveNamed("Whole")); // the way is still open
                  pilot.WaitForGame();
                  // Nothing here may stop the game: the missing script is named only in a branch
                  // that is never run, and the unknown system is just an entry more. As the boxes
                  // were emptied before the last two loads, the check at the end covers both.
                  CompileScriptToFile(
                      "include('Missions/First.n5c'); if (0) include_once('Missions/Gone.n5c');"
                      "LocationSystems['Gone']['Locations']['Home'] = {};", // elsewhere
                      pilot.SaveNamed("Homeless"), CompileWithDebugLines);
                  pilot.Load(pilot.SaveNamed("Homeless"));
                  pilot.WaitForGame();
              }),
              0);
    EXPECT_EQ(boxes.said, "");
}

// Whoever asks for one in flight keeps the game that he is in, and reads why.
TEST(Saves, ThatCannotBePlayedEndNoGame) {
    const auto play = [](Player& player) {
        Pilot pilot(player);
        pilot.StartNewGame();
        GameApp& game = pilot.Game();
        // The save then depends on a script of its own, which one of the cases takes away.
        WriteWholeFile("mine.n5c", "function mine() {}");
        game.vm->RunString("include_once('mine.n5c');");
        game.SaveGame({.name = "QuickSave", .quick = true});
        // The file is read in the next line and must be complete by then.
        ASSERT_TRUE(game.WaitForSaves());
        const std::string file = pilot.SaveNamed("QuickSave"), whole = ReadWholeFile(file).value_or("");
        std::string damaged = whole;
        damaged[damaged.find("Latitude") + 26] ^= 1; // degrees
        const dmLocationObject& ship = *game.world->FindObject("PlayerShip");
        // References into the running world, so that a case can rename the ship's type or the
        // location in place. The copies below keep the true names, for the complaint and for
        // mending.
        N5String &type = ship.typeRecord->Name, &place = ship.location->Name;
        const N5String itsName = type, here = place;
        // Calling spoil with true breaks one thing and with false mends it. The cases share one
        // game, so each must be mended before the next, or two complaints would mix.
        const struct {
            std::string complaint;
            std::function<void(bool on)> spoil;
        } cases[] = {
            {Localise("menu_game_damaged"), [&](bool on) { WriteWholeFile(file, on ? damaged : whole); }},
            {"no longer there: mine.n5c",
             [&](bool on) {
                 on ? DeleteFile("mine.n5c") : WriteWholeFile("mine.n5c", "function mine() {}");
             }},
            {"any more: " + std::string(itsName), [&](bool on) { type = on ? "Another" : itsName; }},
            {"can't go on: its mission", [&](bool on) { place = on ? "Elsewhere" : here; }},
        };
        const dmWorld* const world = game.world.get();
        for (const auto& [complaint, spoil] : cases) {
            SCOPED_TRACE(complaint);
            spoil(true);
            player.Press(game.actionBindings->FindKeyForAction(Action::QuickLoad));
            player.Wait(5);
            // An ASSERT, because type and place refer into this world. If it had been replaced,
            // the next call of spoil would write to memory that is gone.
            ASSERT_EQ(game.world.get(), world);
            EXPECT_EQ(CountRead(complaint), 1);

            player.Press(Player::Escape);
            game.menu->Send(MenuCommand::OpenLoadPageOverGame);
            player.Wait(2);
            N5wWindow* const screen = game.menu->GetSystem();
            // The save's position among those found serves as its row in the list box: the third
            // one is row 2. A save that isn't found ends the test, as it would give a row past the
            // end.
            const std::vector<SaveEntry> saves = FindSaves(game.profile.GetFolder(), false);
            const auto row = std::ranges::find(saves, file, &SaveEntry::path);
            ASSERT_NE(row, saves.end());
            FindControl<N5wListBox>(screen, [](N5wListBox&) {
                return true;
            })->SetSelection(static_cast<int>(row - saves.begin()));
            game.menu->Send(MenuCommand::SelectSave);
            game.menu->Send(MenuCommand::LoadSave);
            player.Wait(5);
            player.Photograph("refused.png");
            ASSERT_EQ(game.world.get(), world);
            // Here the complaint must stand on the load page itself, while the quick load above
            // put it among the messages of the game.
            const auto complains = [&](N5wText& line) {
                return line.GetText().find(complaint) != std::string::npos;
            };
            EXPECT_TRUE(FindControl<N5wText>(screen, complains));
            game.menu->Send(MenuCommand::LeaveLoadPage);
            player.Press(Player::Escape);
            spoil(false);
        }
        // With everything mended, the same key must load the same file. This shows that the
        // refusals came from what was spoilt, and not from the save or the key.
        player.Press(game.actionBindings->FindKeyForAction(Action::QuickLoad));
        player.WaitUntil([&] { return game.world && game.world.get() != world; });
        pilot.WaitForGame();
    };
    Boxes boxes;
    EXPECT_EQ(PlayTarn(play), 0);
    EXPECT_EQ(boxes.said, "");
}
