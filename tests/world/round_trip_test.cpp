#include "engine/script/compiler.h"
#include "tests/support/mangler.h"
#include "tests/world/game_world.h"
#include "world/deposit.h"
#include "world/ground_materiel.h"
#include "world/perimeter.h"
#include "world/race.h"
#include "world/ship.h"
#include "world/station.h"
#include "world/track.h"

namespace {

constexpr const char* Strange = "Кот's \"дом\" \\ №5\n"_game;

struct EveryKind : GameWorld {
    explicit EveryKind(int copies, std::string_view secondFile = {},
                       std::string_view file = TEST_DATA "/every_kind.n5c") {
        vm.Variable("copies").Set(copies);
        vm.Variable("strange").Set(Strange);
        world.Load(file, secondFile);
    }
};

// Where two long texts part, for a message that can be read.
std::string Difference(const std::string& a, const std::string& b) {
    const auto [inA, inB] = std::mismatch(a.begin(), a.end(), b.begin(), b.end());
    const auto at = static_cast<std::size_t>(inA - a.begin()), from = at > 200 ? at - 200 : 0;
    return inA == a.end() && inB == b.end() ? ""
                                            : a.substr(from, 300) + "\n---- and ----\n" + b.substr(from, 300);
}

// Saves a world, loads that and saves it again.
template <class First, class Again>
void ExpectSameAfterLoading(First load, Again loadAgain) {
    std::string saved;
    {
        const auto world = load();
        saved = world->Save();
        EXPECT_EQ(GameWorld::errors, "");
    }
    WriteScript("saved.n5c", saved);
    const auto world = loadAgain("saved.n5c");
    EXPECT_EQ(GameWorld::errors, "");
    EXPECT_EQ(Difference(saved, world->Save()), "");
}

} // namespace

TEST(SavedWorld, LoadsAsTheSameWorld) {
    const auto content = [](std::string_view secondFile = {}) {
        auto world = std::make_unique<GameWorld>();
        world->world.Load(CONTENT_FOLDER "/files/World.n5c", secondFile);
        return world;
    };
    ExpectSameAfterLoading([&] { return content(); }, content);

    const auto tenThousand = [](std::string_view secondFile = {}) {
        return std::make_unique<EveryKind>(300, secondFile);
    };
    ExpectSameAfterLoading([&] { return tenThousand(); }, tenThousand);
}

// Missions put objects of every kind into places where the world's script has none.
TEST(SavedWorld, KeepsWhatMissionsAdd) {
    WriteScript("mission.n5c", "copies = 2; foreach (places as place) place.Location.Objects = objects();");
    ExpectSameAfterLoading([] { return std::make_unique<EveryKind>(0, "mission.n5c"); },
                           [](std::string_view saved) { return std::make_unique<EveryKind>(0, saved); });

    EveryKind game(0, "saved.n5c");
    const N5String end = N5String(" ") + Strange + " 2";
    EXPECT_EQ(game.world.FindLocation("field")->GetObjectCount(), 34u);
    const auto& track = game.Object<dmTrack>("Track" + end);
    EXPECT_EQ(track.Flags.Count(), 2u);
    EXPECT_EQ(track.Flags[0].Color, Strange);
    EXPECT_EQ(game.Object<dmDeposit>("Deposit" + end).ShieldRadius, 99.5f);
}

TEST(SavedWorld, KeepsTheStateOfObjects) {
    const N5String end = N5String(" ") + Strange + " 1";
    {
        EveryKind before(2);
        auto& deposit = before.Object<dmDeposit>("Deposit" + end);
        deposit.Hostility = Friend; // it was an enemy
        deposit.Brand = "Ours";
        before.Object<dmPerimeter>("Perimeter" + end).Insiders.Clear(); // all have left
        WriteScript("saved.n5c", before.Save());
    }
    EveryKind game(2, "saved.n5c");

    const auto& ship = game.Object<dmShip>("Ship" + end);
    EXPECT_EQ(ship.Brand, N5String(Strange) + " 1");
    EXPECT_EQ(ship.Text, Strange);
    EXPECT_EQ(ship.MapTextureName, Strange);
    EXPECT_EQ(ship.LoadDistance, 70.1f);
    EXPECT_EQ(ship.typeRecord->Name, N5String(Strange) + " type");
    EXPECT_EQ(ship.Hostility, Enemy);
    EXPECT_FLOAT_EQ(ship.Fuel, 0.333333f);
    EXPECT_EQ(ship.Emblems[0].emblems[1]->File, "b");
    EXPECT_EQ(ship.AIQueue.Count(), 3u);
    EXPECT_EQ(ship.AI[0].Parameters.Member("to").GetString(), Strange);
    EXPECT_FALSE(ship.HasSuperRadar());

    const auto& port = game.Object<dmPort>("Port" + end);
    EXPECT_FLOAT_EQ(port.Hull, 0.1f);
    EXPECT_FALSE(port.DefenceShield);
    EXPECT_EQ(port.DamageNodes.Count(), 2u);
    EXPECT_EQ(port.rooms[0].items.Count(), 2u);
    EXPECT_EQ(port.rooms[0].objects[1].light.Type, D3DLIGHT_SPOT);

    const auto& drill = game.Object<dmDepositObject>("Drill" + end);
    EXPECT_EQ(drill.Resources, 12.3);
    EXPECT_EQ(drill.LastVisit, 4.5);
    EXPECT_EQ(game.Object<dmDepositObject>("Tower" + end).MissFactor, 0.7f);
    const auto& deposit = game.Object<dmDeposit>("Deposit" + end);
    EXPECT_EQ(deposit.depositObjects.Count(), 2u);
    EXPECT_TRUE(deposit.Hostility == Friend && deposit.Brand == "Ours");
    EXPECT_TRUE(game.Object<dmPerimeter>("Perimeter" + end).Insiders.IsEmpty());
    EXPECT_EQ(game.Object<dmGroundMateriel>("Tank" + end).Weapons[0].MissilesLeft, 3);

    const auto& race = dynamic_cast<dmRace&>(*game.world.FindVirtualObject(N5String("Race ") + Strange));
    EXPECT_EQ(race.Text, Strange);
    EXPECT_TRUE(race.racers.Count() == 2 && race.racers[1] == "x");
}

// Every key is missing once, and once holds a text that doesn't belong there.
TEST(DamagedWorld, LoadsWithDefaults) {
    const std::string script = *ReadWholeFile(TEST_DATA "/every_kind.n5c");
    for (std::size_t at = 0; (at = script.find("' => ", at)) != script.npos; at += 5)
        for (const char* damage : {"_' => ", "' => 'x' or "}) {
            WriteScript("damaged.n5c", script.substr(0, at) + damage + script.substr(at + 5));
            EveryKind game(1, {}, "damaged.n5c");
            EXPECT_EQ(game.errors, "");
            WriteScript("saved.n5c", game.Save());
            game.world.Load("damaged.n5c", "saved.n5c");
            EXPECT_EQ(game.errors, "") << script.substr(at - 20, 30) << damage;
        }
}

TEST(DamagedWorld, GoesOnAfterAnErrorInACompiledSave) {
    GameWorld game;
    ASSERT_TRUE(CompileScriptToFile("GameTime = 7; LocationSystems['nowhere']['Text'] = 1; GameTime = 8;",
                                    "compiled.n5c", CompileWithDebugLines));
    game.world.Load(CONTENT_FOLDER "/files/World.n5c", "compiled.n5c");
    EXPECT_NE(game.errors, "");
    EXPECT_EQ(game.world.GameTime, 7);
    EXPECT_NE(game.world.FindObject("Harbour"), nullptr);
}

TEST(DamagedWorld, NeverCrashes) {
    const std::string script = *ReadWholeFile(CONTENT_FOLDER "/files/World.n5c");
    MangleBytes(
        {script.begin(), script.end()},
        [](const MangledBytes& bytes) {
            WriteScript("damaged.n5c", {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
            GameWorld game;
            game.world.Load("damaged.n5c");
            game.Save();
        },
        1000);
}
