#include "app/input/action_bindings.h"
#include "tests/interiors/harbour.h"
#include "universe/location.h"
#include "world/location.h"

namespace {

void RunScript(const std::string& script) { TheGame().vm->RunString(script); }
double Number(const char* name) { return TheGame().vm->Variable(name).GetNumber(); }

} // namespace

TEST(Scripts, ShowThingsToThePlayer) {
    EXPECT_EQ(
        PlayTarn([](Player& player) {
            StartGame(player);
            GameApp& game = TheGame();
            RunScript("scenario.messageBox('News', 'A new place has opened.', {"
                      "    'TextureName' => 'Resources/Rooms/bar.tga', 'TextureRect' => { 300, 300 },"
                      "    'Text' => 'The Last Airlock', 'TextRect' => { 300, 250, 700, 290 },"
                      "    'Color' => { 255, 90, 90 } });");
            player.Wait(5);
            player.Photograph("message.png");
            EXPECT_TRUE(game.IsPaused());
            player.Press(game.actionBindings->FindKeyForAction(Action::Pause));
            EXPECT_FALSE(game.IsPaused());

            RunScript(
                "scenario.selectPoint(scenario.playerShip.position * 1.01, 50, 'Over there', 'Enemy');");
            player.Wait(5);
            player.Photograph("point.png");
            RunScript("scenario.setSelectedObject(scenario.findObject('Harbour'));");
            player.Wait(2);
            game.playerShip->views.Enter(ShipTarn::CockpitView);
            RunScript(
                "scenario.unselect(); scenario.enterTower(); scenario.exitTower();"
                "scenario.mousePosition(30, 40); scenario.mouseClick(0); scenario.mouseClick(2);"
                "scenario.music.play('Menu', 1); scenario.music.fade(1, 0.5); scenario.music.volume = 0.5;"
                "scenario.music.stop(1); scenario.music.stop(); scenario.onBoardComputer.speedUp();"
                "scenario.setInstallEquipment(1); scenario.setSosCharacter('Mara');"
                "scenario.findObject('Resolute').setSelectedSystems({ 'Weapons' });"
                "scenario.findObject('Greenhouse').openDomna();"
                "scenario.findObject('Greenhouse').closeDomna();"
                "scenario.enableAllEnters(0); scenario.enableAllEnters(1);"
                "scenario.addCabinScene('Models/Container/Container.n5t');");
            player.Wait(5);
            player.Photograph("cabin.png");
            RunScript("scenario.clearCabinScenes(); scenario.addCabinScene('nothing.n5t');");
            player.Wait(2);

            RunScript("scenario.startFilm(); scenario.film.jump('Shards', vector(0, 0, 30000));");
            player.WaitUntil([&] {
                return game.inGame && game.playerShip && game.starSystem &&
                       game.starSystem->GetDescription()->Name == "Shards";
            });
            player.Wait(10);
            player.Photograph("jumped.png");
            EXPECT_TRUE(game.IsCutScene());
            RunScript("scenario.stopFilm();");
            player.Wait(2);
            EXPECT_FALSE(game.IsCutScene());
        }),
        0);
}

TEST(Scripts, LeadThePlayerThroughRooms) {
    EXPECT_EQ(
        PlayTarn([](Player& player) {
            StartGame(player);
            new Harbour(TheGame());
            player.Wait(10);
            RunScript(
                "asked = 0; on event('type' => 'BeforeRoomEnter', 'name' => 'Harbour_Bar') { asked = 1; }"
                "scenario.enableRoom('ALL', 0); scenario.enterInteriorRoom('Bar');");
            WaitForRoom(player, "Harbour_Bar");
            EXPECT_EQ(Number("asked"), 1);
            EXPECT_THROW(RunScript("scenario.enterInteriorRoom('Cellar');"), N5cException);

            RunScript("r = scenario.room; r.objects.add('Lamp', 'Models/Container/Container.n5t');"
                      "r.shadowSources.add(vector(1, 2, 3), 5); s = r.shadowSources;"
                      "before = r.objects.count; shadows = s.count;"
                      "scenario.removeRoomObjects(); after = r.objects.count;");
            EXPECT_GT(Number("before"), 0);
            EXPECT_EQ(Number("after"), 0);
            EXPECT_EQ(Number("shadows"), 1);
            player.Wait(5);
            player.Photograph("emptied.png");

            RunScript("scenario.enableRoom('Hangar', 1); scenario.enterInteriorRoom('Hangar');");
            WaitForRoom(player, "Harbour_Hangar");
            EXPECT_THROW(RunScript("s.clear();"), N5cException); // its room has gone
        }),
        0);
}

// A model that travels, and a screen that shows somebody who is far away.
TEST(Scripts, PutThingsIntoRooms) {
    EXPECT_EQ(PlayTarn([](Player& player) {
                  StartGame(player);
                  new Harbour(TheGame());
                  player.Wait(10);
                  RunScript("scenario.enterInteriorRoom('Shop');");
                  WaitForRoom(player, "Harbour_Shop");
                  RunScript(
                      "with (scenario.addCharacter('Watched')) { model = 'Models/People/mara.n5t';"
                      "position = vector(0, 1003, -1.6); location = 'Harbour_Shop'; }"
                      "tram = { 'Model' => 'Models/Missile/Missile.n5t', 'Splines' => { { 'Type' => 'linear',"
                      "'Points' => { { 0, vector(0, -2, 2) }, { 1000, vector(1000, -2, 2) } } } } };"
                      "lookout = { 'CameraObjectName' => 'Cabin', 'CameraName' => 'gunner' };"
                      "monitor = { 'ObjectRender' => 'Camera', 'ReceiverObjectName' => 'Cabin',"
                      "'ReceiverName' => 'stvol_01' };"
                      "r = scenario.room; r.objects.add('Tram', 'spline:tram');"
                      "r.objects.add('Monitor', 'RenderTv:monitor');"
                      "r.objects.add('Cabin', 'Models/Port/GunCabin.n5t');"
                      "r.objects.add('Camera', 'cameraRender:lookout');");
                  const RoomObjects& objects = TheGame().GetCurrentInterior()->GetCurrentRoom()->objects;
                  const RoomObject* const tram = objects.Find("Tram");
                  ASSERT_TRUE(tram && objects.Find("Monitor") && objects.Find("Camera"));
                  player.WaitUntil([&] { return tram->position.x > 1; });
                  EXPECT_FLOAT_EQ(tram->position.y, -2);
                  player.Photograph("monitor.png");
                  RunScript("scenario.removeRoomObjects();");
                  player.Wait(2);
              }),
              0);
}
