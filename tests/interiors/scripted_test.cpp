/*
 * Drives the game through its script machine and checks what scripts do to messages, films, rooms
 * and the things in them. A script leaves its result in a global variable, which the test reads
 * back, or the test looks at the game's state or at the pixels of the picture. Variables outlive
 * the script that sets them, so later scripts in a test build on earlier ones and their order
 * matters. One test also writes small textures for a screen in the bar, and another a whole model
 * with a camera of its own.
 */
#include "content/make/model_writer.h"
#include "game/hud.h"
#include "game/input/action_bindings.h"
#include "objects/location.h"
#include "platform/files.h"
#include "tests/interiors/harbour.h"
#include "world/location.h"

#include <map>

namespace {

// A script that fails throws N5cException out of here. The tests count on that both ways:
// EXPECT_THROW catches it where it is wanted, and elsewhere the mere return shows that the script
// ran through.
void RunScript(const std::string& script) { TheGame().vm->RunString(script); }
// A comparison that holds in a script arrives here as 1, which is why the checks of "good" compare
// with 1.
double Number(const char* name) { return TheGame().vm->Variable(name).GetNumber(); }

} // namespace

TEST(Scripts, ShowThingsToThePlayer) {
    EXPECT_EQ(
        PlayTarn([](Player& player) {
            StartGame(player);
            GameApp& game = TheGame();
            RunScript("scenario.messageBox('News', 'A new place has opened.', {"
                      "    'TextureName' => 'Resources/Rooms/bar.tga', 'TextureRect' => { 300, 300 },"
                      "    'Text' => 'The Last Airlock', 'TextRect' => { 300, 700, 250, 290 },"
                      "    'Color' => { 255, 90, 90 } });");
            player.Wait(5);
            player.Photograph("message.png");
            EXPECT_TRUE(game.IsPaused());
            // The key is looked up by its action, so the test doesn't depend on which key is bound
            // to it. The key that pauses the game also dismisses a message.
            player.Press(game.actionBindings->FindKeyForAction(Action::Pause));
            EXPECT_FALSE(game.IsPaused());

            // Times 1.01 puts the point one percent further from the origin than the ship, so it
            // never needs fixed coordinates.
            RunScript(
                "scenario.selectPoint(scenario.playerShip.position * 1.01, 50, 'Over there', 'Enemy');");
            player.Wait(5);
            player.Photograph("point.png");
            RunScript("scenario.setSelectedObject(scenario.findObject('Harbour'));");
            player.Wait(2);
            game.playerShip->views.Enter(ShipTarn::CockpitView);
            // Nothing is compared after this batch; it passes if no call throws. Some calls come
            // in pairs, such as music.stop with and without an argument, and enableAllEnters(0) is
            // taken back by enableAllEnters(1) so that the rest of the test isn't affected.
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
            // Unlike the unknown room and the unknown animation in the tests below, this name is
            // expected to pass without an exception.
            RunScript("scenario.clearCabinScenes(); scenario.addCabinScene('nothing.n5t');");
            player.Wait(2);

            RunScript("scenario.startFilm(); scenario.film.jump('Shards', vector(0, 0, 30000));");
            // The ship and the star system may be missing while the jump is under way, so each
            // pointer is tested before the name is read.
            player.WaitUntil([&] {
                return game.inGame && game.playerShip && game.starSystem &&
                       game.starSystem->GetDescription()->Name == "Shards";
            });
            player.Wait(10);
            player.Photograph("jumped.png");
            EXPECT_TRUE(game.IsCutScene());
            // Messages sent during a film are held back: the game doesn't pause for them until the
            // film has stopped.
            RunScript("scenario.messageBox('News'); scenario.messageBox('More news');");
            player.Wait(2);
            EXPECT_FALSE(game.IsPaused());
            RunScript("scenario.stopFilm();");
            // The two messages come one after the other, each with a pause of its own. The wait
            // stands at the start of the round because the second message needs time to appear
            // once the first has been dismissed.
            for (int messages = 0; messages < 2; ++messages) {
                player.Wait(2);
                EXPECT_TRUE(game.IsPaused());
                player.Press(game.actionBindings->FindKeyForAction(Action::Pause));
            }
            player.Wait(2);
            EXPECT_FALSE(game.IsPaused());
            EXPECT_FALSE(game.IsCutScene());

            // The results are asked for first and the message second, both before the film starts.
            // After the film the message is shown first all the same, and dismissing it brings up
            // the results, which take a second key press.
            RunScript("scenario.showResults(); scenario.messageBox('Last news'); scenario.startFilm();");
            player.Wait(2);
            EXPECT_FALSE(game.IsPaused());
            RunScript("scenario.stopFilm();");
            player.Wait(2);
            EXPECT_FALSE(game.hudMenu->ShowsResults()) << "the results come last";
            player.Press(game.actionBindings->FindKeyForAction(Action::Pause));
            EXPECT_TRUE(game.hudMenu->ShowsResults());
            player.Press(game.actionBindings->FindKeyForAction(Action::Pause));
            EXPECT_FALSE(game.IsPaused());
        }),
        0);
}

// Two films of four frames for the screen in the bar: the first is black, the second red and then green,
// until a script gives it another texture.
static void WatchFilms(Player& player) {
    const auto write = [](const char* name, const std::string& pixels) {
        const char header[] = {0, 0, 2, 0, 0, 0, 0, 0, 0, 0, 0, 0, 2, 0, 2, 0, 24, 0}; // 2 x 2, from below
        WriteWholeFile(name, std::string(header, sizeof header) + pixels);
    };
    // A pixel is three bytes in the order blue, green, red. The lengths are given because the
    // strings contain zero bytes, at which a plain C string would end.
    const std::string black(3, '\0'), green("\0\xFF\0", 3), red("\0\0\xFF", 3);
    write("black.tga", black + black + black + black);
    // The lower row is stored first, so red, the third pixel, lies at the top left. That is the
    // frame the film has to begin with.
    write("coloured.tga", green + green + red + green);
    // The variable r comes from the caller's script and must still be the bar the player stands
    // in. The camera is moved so that the screen covers the middle of the picture, where look()
    // reads.
    RunScript(
        "r.position = vector(0 - 4.45, 0 - 3, 2.15); r.direction = vector(0, 0 - 1, 0);" // before it
        "reels = { { { 'texture' => 'black.tga', 'type' => 'film', 'param0' => 0.1, 'transitions' => { 0, 2 "
        "} },"
        "{ 'texture' => 'coloured.tga', 'type' => 'film', 'param0' => 0.5, 'transitions' => { 0, 2 } } }, 2,"
        "'screen' }; scenario.room.objects.add('Reels', 'tv:reels');");
    // Gives the pixel in the middle of the picture, with red from bit 16 and green from bit 8.
    const auto look = [] {
        const Picture picture = ReadPicture(DevGetDevice());
        return picture.At(picture.width / 2, picture.height / 2);
    };
    TheGame().clock.fixedStepMode = true; // no frame of the films is passed over
    player.Wait(2);
    EXPECT_EQ(look(), 0u);
    player.WaitUntil([&] { return look() != 0; });
    player.Photograph("reels.png");
    // Red gives about 255 against 0 and green 0 against 255. Comparing the two leaves room for the
    // colour being changed a little on its way to the screen.
    EXPECT_GT(look() >> 16, look() >> 8 & 255) << "it began with its last frame";
    // reels[0] is the list of textures and [1] its second entry, the coloured one. The change is
    // made to the variable, without adding the object again.
    RunScript("reels[0][1].texture = 'black.tga';");
    player.WaitUntil([&] { return look() == 0; });
    TheGame().clock.fixedStepMode = false;
}

TEST(Scripts, LeadThePlayerThroughRooms) {
    EXPECT_EQ(
        PlayTarn([](Player& player) {
            StartGame(player);
            new Harbour(TheGame());
            player.Wait(10);
            // The handler has to be in place before the room is entered. Every room is disabled
            // first, so this also shows that a script can still enter one. It asks for 'Bar',
            // while the event carries the full name 'Harbour_Bar'.
            RunScript(
                "asked = 0; on event('type' => 'BeforeRoomEnter', 'name' => 'Harbour_Bar') { asked = 1; }"
                "scenario.enableRoom('ALL', 0); scenario.enterInteriorRoom('Bar');");
            WaitForRoom(player, "Harbour_Bar");
            EXPECT_EQ(Number("asked"), 1);
            EXPECT_THROW(RunScript("scenario.enterInteriorRoom('Cellar');"), N5cException);

            RunScript("r = scenario.room; p = r.characterLights;");
            // Each line writes something, reads it back and leaves the verdict in "good". The
            // order matters: n and i are set by the line that adds a character light and used by
            // the next one, which removes it and expects the count to be n again. Directions and
            // the lamp's rotation are compared with a small tolerance, as they need not come back
            // exactly as written.
            for (const char* fact :
                 {"r.position = vector(1, 2, 1.5); good = r.position.y == 2;",
                  "r.direction = vector(1, 0, 0); good = r.direction.x > 0.999;",
                  "r.rotation = vector(0 - 1, 0.5, 0); good = r.rotation.y == 0.5;",
                  "r.fov = 1; r.fov = vector(1, 2, 3); good = r.fov == 1;",
                  "r.ambient = vector(0.5, 0, 0); good = r.ambient.x == 0.5;",
                  "r.lights[0].direction.x = 0.25; good = r.lights['0'].direction.x == 0.25;",
                  "r.lights[0].type = 'Spot'; good = r.lights.foo.type == 'spot';",
                  "n = p.count; i = p.add(); p[i].position.y = 3; good = p[i].position.y == 3;",
                  "p[i].light1.range = 4; p.remove(i); good = p.count == n;",
                  "r.shadowSources.add(vector(0, 2, 0)); r.shadowSources.clear(); good = not r.isMoving();",
                  "r.objects.add('Lamp', 'Models/Container/Container.n5t'); l = r.objects.Lamp;"
                  "l.rotation = vector(0.3, 0.5, 0.4); l.light.range = 7; l.lightEnabled = 1;"
                  "good = (l.rotation - vector(0.3, 0.5, 0.4)).length < 0.001;"}) {
                RunScript(fact);
                EXPECT_EQ(Number("good"), 1) << fact;
            }
            // Each of these must throw: values of the wrong type, indices out of range, goods and
            // menus that don't fit, and a name that can't be changed. Since p.count is back at n,
            // p[n] is the first index past the end.
            for (const char* fault :
                 {"r.position = 5;", "x = r.lights[3];", "x = r.lights[0 - 1];", "x = p[n];",
                  "r.addItem('Ore');", "r.lights[0].range = vector(1, 2, 3);", "r.showMenu('Ship');",
                  "r.name = 'Pub';"})
                EXPECT_THROW(RunScript(fault), N5cException) << fault;

            // Going to the hangar and back makes the bar be entered a second time, which the lamp
            // has to survive with its rotation and its range of 7.
            RunScript("scenario.enableRoom('ALL', 1); scenario.enterInteriorRoom('Hangar');");
            WaitForRoom(player, "Harbour_Hangar");
            RunScript("scenario.enterInteriorRoom('Bar');");
            WaitForRoom(player, "Harbour_Bar");
            // r is fetched again because the earlier value belongs to the first visit.
            RunScript("r = scenario.room; l = r.objects.Lamp; range = l.light.range;"
                      "good = (l.rotation - vector(0.3, 0.5, 0.4)).length < 0.001;");
            EXPECT_EQ(Number("good"), 1); // it stands as it was left
            EXPECT_EQ(Number("range"), 7);

            // The count of shadow sources is taken before the objects are removed; 1 means that
            // none is left over from the first visit. The variable s is kept for the end of the
            // test, when its room has been left.
            RunScript("r.shadowSources.add(vector(1, 2, 3), 5); s = r.shadowSources;"
                      "before = r.objects.count; shadows = s.count;"
                      "scenario.removeRoomObjects(); after = r.objects.count;");
            EXPECT_GT(Number("before"), 0);
            EXPECT_EQ(Number("after"), 0);
            EXPECT_EQ(Number("shadows"), 1);
            player.Wait(5);
            player.Photograph("emptied.png");
            WatchFilms(player);

            RunScript("scenario.enableRoom('Hangar', 1); scenario.enterInteriorRoom('Hangar');");
            WaitForRoom(player, "Harbour_Hangar");
            EXPECT_THROW(RunScript("s.clear();"), N5cException); // its room has gone
        }),
        0);
}

// A camera far away, and a screen of two metres before the player's eyes.
static std::string MakeWatchPost() {
    ModelWriter file(ModelWriter::Text);
    const N5mVector middle{-0.4f, 1, 1.5f};
    constexpr ModelColour white{255, 255, 255, 255};
    // Open nests: the mesh lies in the group and the group in the model, and the three Close calls
    // further down end them in reverse. The camera is written after that, beside the model and not
    // inside it.
    file.Open("MDLS", "post", middle, 2.0f, 0);
    file.Open("GROP", "screen", middle, 2.0f, N5mMatrix());
    file.Open("OBJI", "glass", middle, 2.0f, "DEFAULT", 0x1 | 0x4 | 0x80, white, white);
    file.Add(0, 3);
    // Counts the bytes within a vertex: the position starts at 0, the normal at 12 and the texture
    // coordinates at 24, which makes 32 bytes in all.
    std::int16_t offset = 0;
    for (const auto& [type, usage, size] :
         {std::tuple{"FLOAT3", "POSITION", 12}, {"FLOAT3", "NORMAL", 12}, {"FLOAT2", "TEXCOORD", 8}}) {
        file.Add(std::int16_t(0), offset, type, "DEFAULT", usage, std::uint8_t(0));
        offset = static_cast<std::int16_t>(offset + size);
    }
    file.Add(4, 6, 4);
    // The corners span two metres by one and a half around the middle. For u = 0 and v = 0 the
    // corner is (0.6, 1, 2.25), for u = 1 and v = 1 it is (-1.4, 1, 0.75). The normals point along
    // +y, towards the viewer.
    for (const auto& [u, v] : {std::pair{0.f, 0.f}, {1.f, 0.f}, {1.f, 1.f}, {0.f, 1.f}})
        file.Add(middle + N5mVector{1 - 2 * u, 0, 0.75f - 1.5f * v}, N5mVector{0, 1, 0}, u, v);
    // Two triangles that share the diagonal from corner 0 to corner 2.
    for (const int corner : {0, 1, 2, 0, 2, 3})
        file.Add(static_cast<std::int16_t>(corner));
    file.Close().Close().Close();
    N5mMatrix camera;
    // The camera stands a kilometre from the room and looks at a point one metre above (0, 1003,
    // 0), where the test puts its character. From there it has nothing but the character before
    // it.
    N5mMatrix::LookAt(camera, {0, 1000, 1.5f}, {0, 1003, 1}, {0, 0, 1});
    file.Open("VIEW", "lookout", camera, 0.8f, 4 / 3.f, 0.1f, 50.f).Close();
    return file.Finish();
}

// A model that travels, and a screen that shows somebody who is far away, and how he moves.
TEST(Scripts, PutThingsIntoRooms) {
    EXPECT_EQ(PlayTarn([](Player& player) {
                  StartGame(player);
                  new Harbour(TheGame());
                  player.Wait(10);
                  RunScript("scenario.enterInteriorRoom('Shop');");
                  WaitForRoom(player, "Harbour_Shop");
                  // The file has to exist before the script adds 'Post.n5t' to the room.
                  WriteWholeFile("Post.n5t", MakeWatchPost());
                  // The part before the colon picks the kind of object and the part after it names
                  // the script variable that describes it. The monitor is added before the post
                  // and the camera it refers to, so names that appear later must work too. The
                  // tram's line runs from x = 0 to x = 1000 while y stays at -9.
                  RunScript(
                      "with (scenario.addCharacter('Watched')) { model = 'Models/People/Mara.n5t';"
                      "position = vector(0, 1003, 0); rotation = 3.1; location = 'Harbour_Shop';"
                      "animations = { 'Idle' => { 0 => { 'talk' => { 'Anim/talk.N5A', 'talk' => 1 } } } }; }"
                      "tram = { 'Model' => 'Models/Missile/Missile.n5t', 'Splines' => { { 'Type' => 'linear',"
                      "'Points' => { { 0, vector(0, -9, 2) }, { 1000, vector(1000, -9, 2) } } } } };"
                      "lookout = { 'CameraObjectName' => 'Post', 'CameraName' => 'lookout' };"
                      "monitor = { 'ObjectRender' => 'Camera', 'ReceiverObjectName' => 'Post',"
                      "'ReceiverName' => 'screen' };"
                      "r = scenario.room; r.objects.add('Tram', 'spline:tram');"
                      "r.objects.add('Monitor', 'RenderTv:monitor');"
                      "r.objects.add('Post', 'Post.n5t'); r.objects.add('Camera', 'cameraRender:lookout');");
                  const RoomObjects& objects = TheGame().GetCurrentInterior()->GetCurrentRoom()->objects;
                  const RoomObject* const tram = objects.Find("Tram");
                  // The assertion leaves this function at once, so tram is not null below. It
                  // points to an object of the room and isn't used after removeRoomObjects.
                  ASSERT_TRUE(tram && objects.Find("Monitor") && objects.Find("Camera"));
                  player.WaitUntil([&] { return tram->position.x > 1; });
                  EXPECT_FLOAT_EQ(tram->position.y, -9);
                  player.Photograph("monitor.png");
                  // Counts the colours of every fourth pixel, across and down, in the middle ninth
                  // of the picture. Two counts that differ mean that something on the monitor has
                  // changed.
                  const auto countColours = [] { // in the middle of the screen
                      const Picture picture = ReadPicture(DevGetDevice());
                      std::map<std::uint32_t, int> colours;
                      for (UINT y = picture.height / 3; y < picture.height * 2 / 3; y += 4)
                          for (UINT x = picture.width / 3; x < picture.width * 2 / 3; x += 4)
                              ++colours[picture.At(x, y)];
                      return colours;
                  };
                  const auto before = countColours();
                  EXPECT_TRUE(before.size() > 5 && before.contains(0)); // somebody before nothing
                  player.WaitUntil([&] { return countColours() != before; });
                  // "over" is emptied and the handler set before the animation starts, so neither
                  // an old value nor a missed event can mislead the wait below.
                  RunScript("scenario.removeRoomObjects(); over = '';"
                            "on event(e: 'type' => 'RoomAnimationFinished') { over = e.model; }"
                            "scenario.room.play('Anim/look.N5A', 'Models/People/Ilan.n5t');");
                  player.WaitUntil(
                      [] { return TheGame().vm->Variable("over").GetString() == "Models/People/Ilan.n5t"; });
                  EXPECT_THROW(RunScript("scenario.room.play('Anim/none.N5A');"), N5cException);
              }),
              0);
}
