/*
 * Saves worlds as scripts, loads them again and checks that nothing was lost, then feeds damaged
 * scripts and saves to the loader and checks that it goes on. A world is loaded from one script
 * and an optional second one, which is either a mission or an earlier save. The text from Save
 * goes through WriteScript into a file of a fixed name, such as saved.n5c, so a case must write
 * that file before it loads it. For the check of single members, UseEachState reaches the records,
 * Stranger changes them and StateWriter turns them into text that can be compared.
 */
#include "engine/script/compiler.h"
#include "tests/support/mangler.h"
#include "tests/world/game_world.h"
#include "world/deposit.h"
#include "world/equipment.h"
#include "world/ground_materiel.h"
#include "world/object_state.h"
#include "world/perimeter.h"
#include "world/race.h"
#include "world/saved_state.h"
#include "world/ship.h"
#include "world/station.h"
#include "world/track.h"
#include "world/visit_records.h"

#include <cmath>
#include <map>

namespace {

// Holds both kinds of quotes, a backslash, a line break and letters outside ASCII, so a save that
// quotes or escapes a text wrongly can't give it back.
constexpr const char* Strange = "Кот's \"дом\" \\ №5\n"_game;

// The variables must be set before Load, because the script reads them while it runs. With 0
// copies the script adds no numbered objects itself, which leaves room for a mission or a save to
// do so.
struct EveryKind : GameWorld {
    explicit EveryKind(int copies, std::string_view secondFile = {},
                       std::string_view file = TEST_DATA "/every_kind.n5c") {
        vm.Variable("copies").Set(copies);
        vm.Variable("strange").Set(Strange);
        world.Load(file, secondFile);
    }
};

// Gives each member a value that it doesn't have by itself.
class Stranger {
public:
    template <class T>
    void operator()(const char*, T& member) {
        Change(member);
    }
    template <class T>
    void Required(const char*, T& member) {
        Change(member);
    }
    template <class T>
    void Rare(const char*, T& member) {
        Change(member);
    }
    // type_identity_t keeps the usual value out of the deduction, so T comes from the member alone
    // and a literal of another arithmetic type still compiles.
    template <class T>
    void Rare(const char*, T& member, std::type_identity_t<T> /*usual*/) {
        Change(member);
    }
    // The flag has to be set too, or the new value would belong to a member that counts as absent.
    template <class T>
    void Optional(const char*, bool& isThere, T& member) {
        isThere = true;
        Change(member);
    }
    // 1 becomes 2 and anything else becomes 1, so the result differs from what was there whatever
    // that was.
    template <class T>
    void Choice(const char*, T& member, const Words&) {
        member = static_cast<T>(member == 1 ? 2 : 1);
    }
    // Whatever condition a Visit passes, the answer is yes, so the members that depend on it are
    // changed as well.
    bool Wants(bool) { return true; }
    // Sevenths such as 1/7 = 0.142857... have no finite decimal form, so a writer that cuts digits
    // shows up.
    void Angle(const char*, double& member) { member = ++count / 7.0; }
    void Colour(const char*, std::uint8_t (&member)[4]) { member[0] = member[1] = member[2] = 77; }
    void Flag(const char*, int& member) { member = !member; }
    void OffAtZero(const char*, bool& member) { member = !member; }
    void WeaponFilter(const char*, int& member) { member = 1; }
    // The pointer stays as it is: an invented one would point to no equipment.
    void Equipment(const N5String&, dmEquipmentInfo*&) {}
    // Leaves exactly one emblem, the first personal one, so that list must not be empty.
    void Emblems(const char*, TArray<dmShipInfo::EmblemHandle>& emblems) {
        emblems.Clear();
        emblems.Add(dmShipInfo::PersonalEmblems()[0]);
    }

private:
    // The number makes the texts of one record differ ("text 1", "text 2"), so two members that
    // change places are noticed too.
    void Change(N5String& member) { member = N5String::Format("text %d", ++count); }
    void Change(bool& member) { member = !member; }
    void Change(char& member) { member = !member; }
    void Change(N5cHandle& member) { member = {}; }
    void Change(N5mVector& member) { member = {0.1f, static_cast<float>(++count), -3}; }
    void Change(TVector<double>& member) { member = {0.1, ++count / 7.0, 1e12}; }
    void Change(D3DVECTOR& member) { member = {0.1f, static_cast<float>(++count), -3}; }
    void Change(D3DCOLORVALUE& member) { member = {0.1f, static_cast<float>(++count), 0.3f, 1}; }
    // Four halves give a length of 1, since 4 * 0.25 = 1, so this is still a valid rotation.
    void Change(N5mQuaternion& member) { member = {0.5f, 0.5f, 0.5f, -0.5f}; }
    // The tenth change gives about 11.0 to a double and 11 to an int. bool and char don't come
    // here, because their own overloads are no templates and win.
    template <class T>
    requires std::is_arithmetic_v<T>
    void Change(T& member) { member = static_cast<T>(++count * 1.1); }
    // Takes records that have a Visit of their own and goes down into them with the same Stranger,
    // so the count runs on through nested records.
    template <class T>
    requires requires(T& state, Stranger& visit) { T::Visit(state, visit); }
    void Change(T& state) { T::Visit(state, *this); }
    template <class T, std::size_t Count>
    void Change(T (&members)[Count]) {
        for (T& member : members)
            Change(member);
    }
    // An element is added first, so that even an empty list has one to change and its length
    // differs from before.
    template <class T, int N>
    void Change(TArray<T, N>& members) {
        members.Add({});
        for (T& member : members)
            Change(member);
    }
    template <class T>
    void Change(RecordList<T>& members) {
        members.Add();
        for (T& member : members)
            Change(member);
    }

    // Raised before each use, so the first value is made from 1. All changes by one Stranger share
    // it.
    int count = 0;
};

// Where two long texts part, for a message that can be read.
std::string Difference(const std::string& a, const std::string& b) {
    // With both ends given, mismatch stops at the end of the shorter text, so one text may be the
    // beginning of the other.
    const auto [inA, inB] = std::mismatch(a.begin(), a.end(), b.begin(), b.end());
    // Starts up to 200 characters before the difference: at 450 the excerpt covers 250 to 549, at
    // 150 it starts at 0. The start is never beyond the end of either text, so substr can't throw.
    const auto at = static_cast<std::size_t>(inA - a.begin()), from = at > 200 ? at - 200 : 0;
    return inA == a.end() && inB == b.end() ? ""
                                            : a.substr(from, 300) + "\n---- and ----\n" + b.substr(from, 300);
}

// Saves a world, loads that and saves it again.
template <class First, class Again>
void ExpectSameAfterLoading(First load, Again loadAgain) {
    std::string saved;
    {
        // The block ends the first world before the second is loaded, so the two don't exist at
        // the same time.
        const auto world = load();
        saved = world->Save();
        EXPECT_EQ(GameWorld::errors, "");
    }
    WriteScript("saved.n5c", saved);
    const auto world = loadAgain("saved.n5c");
    EXPECT_EQ(GameWorld::errors, "");
    // Compares the texts of both saves. A member that Save leaves out is missing from both and
    // goes unnoticed here; the cases below look at members themselves.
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
    // The world starts with 0 copies, and the mission raises that to 2 before it calls objects(),
    // so the numbered objects come from the mission alone.
    WriteScript("mission.n5c", "copies = 2; foreach (places as place) place.Location.Objects = objects();");
    ExpectSameAfterLoading([] { return std::make_unique<EveryKind>(0, "mission.n5c"); },
                           [](std::string_view saved) { return std::make_unique<EveryKind>(0, saved); });

    // Reads the file that ExpectSameAfterLoading has left behind. The objects' names end in the
    // strange text and the number of the copy, here the second.
    EveryKind game(0, "saved.n5c");
    const N5String end = N5String(" ") + Strange + " 2";
    EXPECT_EQ(game.world.FindLocation("field")->GetObjectCount(), 34u);
    const auto& track = game.Object<dmTrack>("Track" + end);
    EXPECT_EQ(track.Flags.Count(), 2u);
    EXPECT_EQ(track.Flags[0].Color, Strange);
    EXPECT_EQ(game.Object<dmDeposit>("Deposit" + end).ShieldRadius, 99.5f);
}

// Authors look there for their own mistakes.
TEST(SavedWorld, SaysNothingThatTheLogWondersAbout) {
    WriteScript("mission.n5c", "LocationSystems.Alba.Locations.Terna.Location.Objects.Satellite = {"
                               "'Type' => 'Station', 'Model' => 'Weathercock', 'Altitude' => 900000 };");
    const auto load = [](std::string_view secondFile) {
        auto world = std::make_unique<GameWorld>();
        world->world.Load(CONTENT_FOLDER "/files/World.n5c", secondFile);
        return world;
    };
    WriteScript("saved.n5c", load("mission.n5c")->Save());
    // Capturing starts only now, so what the first load and its save write to the log doesn't
    // count.
    testing::internal::CaptureStderr();
    load("saved.n5c");
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
}

TEST(SavedWorld, KeepsTheStateOfObjects) {
    const N5String end = N5String(" ") + Strange + " 1";
    {
        // Changes one copy and saves it. What isn't changed here must come back with the value
        // that the script gives it.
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
    // EXPECT_EQ on a float wants the very same value, so the save has to write enough digits for
    // 70.1f to come back exactly.
    EXPECT_EQ(ship.LoadDistance, 70.1f);
    EXPECT_EQ(ship.typeRecord->Name, N5String(Strange) + " type");
    EXPECT_EQ(ship.Hostility, Enemy);
    EXPECT_EQ(ship.Fuel, 0.3333333f);
    EXPECT_EQ(ship.Emblems[0].emblems[1]->File, "b");
    EXPECT_EQ(ship.AIQueue.Count(), 3u);
    EXPECT_EQ(ship.AI[0].Parameters.Member("to").GetString(), Strange);
    EXPECT_FALSE(ship.HasSuperRadar());

    const auto& port = game.Object<dmPort>("Port" + end);
    // Unlike the exact comparisons around it, this one allows a few units in the last place.
    EXPECT_FLOAT_EQ(port.Hull, 0.1f);
    EXPECT_FALSE(port.DefenceShield);
    EXPECT_EQ(port.DamageNodes.Count(), 2u);
    EXPECT_EQ(port.rooms[0].items.Count(), 2u);
    EXPECT_EQ(port.rooms[0].items[1].Quantity, 2.5f);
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

    // A cast to a reference throws std::bad_cast if the object found is of another kind, which
    // fails the test.
    const auto& race = dynamic_cast<dmRace&>(*game.world.FindVirtualObject(N5String("Race ") + Strange));
    EXPECT_EQ(race.Text, Strange);
    EXPECT_TRUE(race.racers.Count() == 2 && race.racers[1] == "x");
}

// Nothing of what a mission does to the objects of the world's script reverts, and nothing stops a load
// halfway.
TEST(SavedWorld, KeepsWhatMissionsChange) {
    const N5String end = N5String(" ") + Strange + " 1";
    {
        EveryKind before(2);
        auto& track = before.Object<dmTrack>("Track" + end);
        dmTrackFlag flag;
        flag.Radius = 7;
        // The script gives the track two flags, so this one must come back as the third, at index
        // 2.
        track.Flags.Add(flag);
        track.Latitude = 0.25;
        auto& perimeter = before.Object<dmPerimeter>("Perimeter" + end);
        perimeter.Height = 12.5f;
        perimeter.ClearSelected(); // the script selects it
        auto& tree = before.Object<dmLocationObject>("Landscape" + end);
        tree.Brand = "Oak";
        tree.SetSelected();
        tree.SetSelectedBold();
        before.Object<dmLocationObject>("Smoke" + end).ShowInHud = 0;
        before.Object<dmGate>("Gate" + end).ClearSelected();
        before.world.systems[0].RenderSpecialStar = 0;
        WriteScript("saved.n5c", before.Save());
    }
    EveryKind game(2, "saved.n5c");
    EXPECT_EQ(game.errors, "");
    const auto& track = game.Object<dmTrack>("Track" + end);
    EXPECT_TRUE(track.Flags.Count() == 3 && track.Flags[2].Radius == 7);
    // The latitude may differ in its last digits, by 1e-15 at most; the height below must be
    // exact.
    EXPECT_NEAR(track.Latitude, 0.25, 1e-15);
    const auto& perimeter = game.Object<dmPerimeter>("Perimeter" + end);
    EXPECT_TRUE(perimeter.Height == 12.5f && !(perimeter.flags & dmLocationObject::Selected));
    const auto& tree = game.Object<dmLocationObject>("Landscape" + end);
    EXPECT_EQ(tree.Brand, "Oak");
    // Compares the whole word, so any flag besides these two fails as well.
    EXPECT_EQ(tree.flags, dmLocationObject::Selected | dmLocationObject::SelectedBold);
    EXPECT_EQ(game.Object<dmLocationObject>("Smoke" + end).ShowInHud, 0);
    EXPECT_EQ(game.Object<dmGate>("Gate" + end).flags, 0u);
    EXPECT_EQ(game.world.systems[0].RenderSpecialStar, 0);
}

// Records whose members are visited by a function, as states like the others.
struct ObjectState {
    dmLocationObject& object;
    // Self is deduced as const when a writer reads the state and as mutable when Stranger changes
    // it, so one function serves both.
    template <class Self, class Visitor>
    static void Visit(Self& state, Visitor& visit) {
        // The visitor gets a copy, so a change of the model ends here and the object keeps the one
        // that fits its type.
        N5String model = state.object.Model; // the type goes with it
        VisitObject(state.object, visit, model, state.object.Altitude);
    }
};
struct PlanetState {
    dmPlanet& planet;
    template <class Self, class Visitor>
    static void Visit(Self& state, Visitor& visit) {
        VisitPlanet(state.planet, visit);
    }
};

// Calls `use(name, state)` with the state of each kind of record.
template <class Use>
void UseEachState(EveryKind& game, Use use) {
    dmLocation& field = *game.world.FindLocation("field");
    for (std::uint32_t i = 0; i < field.GetObjectCount(); ++i) {
        dmLocationObject& object = *field.GetObject(i);
        // Only wraps a reference, so what a visitor changes is the object in the world.
        ObjectState common{object};
        use(object.Name, common);
        // The endings " itself" and " room" keep the names apart. They are the keys of a map
        // below, where equal ones would overwrite each other.
        UseState(object, [&](auto& state) { use(object.Name + " itself", state); });
        // The cast to the base makes the caller deduce the state's type and not that of the whole
        // room; the race below is cast for the same reason.
        if (auto* interior = dynamic_cast<dmInterior*>(&object))
            use(object.Name + " room", static_cast<dmRoomState&>(interior->rooms[0]));
    }
    const N5String strange = Strange;
    PlanetState planet{dynamic_cast<dmPlanet&>(*game.world.FindLocation((strange + " planet").View()))};
    use("planet", planet);
    use("race",
        static_cast<dmRaceState&>(dynamic_cast<dmRace&>(*game.world.FindVirtualObject("Race " + strange))));
}

// Everything is saved, and seen from as far as its type says.
void Prepare(dmLocationObject& object) {
    // An object that isn't marked for saving would be missing from the file. Ships keep the
    // distance they have, while others with a type record take over that of the type.
    object.NeedSave = 1;
    if (object.typeRecord && object.kind != ObjectKind::Ship)
        object.LoadDistance = object.typeRecord->LoadDistance;
}

TEST(SavedWorld, KeepsEachMemberOfEachState) {
    // Writes each state as text, stored under its name, so that worlds can be compared without
    // knowing the members.
    const auto describe = [](EveryKind& game) {
        std::map<std::string, std::string> states;
        UseEachState(game, [&]<class State>(const N5String& name, const State& state) {
            Storage text;
            StateWriter writer(text, nullptr, "");
            State::Visit(state, writer);
            states[std::string(name)] = text.Text();
        });
        return states;
    };
    std::map<std::string, std::string> changed;
    {
        EveryKind before(1);
        // Taken before the changes. Each state must differ from this afterwards, or the later
        // comparison would prove nothing about it.
        const auto usual = describe(before);
        UseEachState(before, []<class State>(const N5String&, State& state) {
            // A new one for each state, so its count starts from 0 again.
            Stranger stranger;
            State::Visit(state, stranger);
        });
        dmLocation& field = *before.world.FindLocation("field");
        for (std::uint32_t i = 0; i < field.GetObjectCount(); ++i)
            Prepare(*field.GetObject(i));
        // Must follow Prepare, which changes members once more; this is what the loaded world is
        // measured against.
        changed = describe(before);
        for (const auto& [name, state] : usual)
            EXPECT_NE(changed[name], state) << name;
        WriteScript("saved.n5c", before.Save());
    }
    EveryKind after(1, "saved.n5c");
    // A name that wasn't there before the save finds an empty text in the map, and so fails
    // against its state.
    for (const auto& [name, state] : describe(after))
        EXPECT_EQ(state, changed[name]) << name;
}

// Saved again and again, everything stays where it is.
TEST(SavedWorld, KeepsAngles) {
    const auto load = [](std::string_view file = {}) { return std::make_unique<EveryKind>(0, file); };
    ExpectSameAfterLoading(
        [&] {
            auto game = load();
            // Spreads latitudes from -1 to 1, longitudes from 0 to 6.28 and altitudes from 1e9
            // down to 125000. For i = 9 the longitude is 6.579 - 6.28 = 0.299.
            for (int i = 0; i < 8000; ++i) {
                auto object = std::make_unique<dmLandscapeObject>();
                object->Name = N5String::Format("%d", i);
                object->Latitude = std::sin(i * 1.7);
                object->Longitude = std::fmod(i * 0.731, 6.28);
                object->Altitude = 1e9 / (i + 1);
                game->world.FindLocation("field")->AddObject(std::move(object));
            }
            return game;
        },
        load);
}

// Every key is missing once, and once holds a text that doesn't belong there.
TEST(DamagedWorld, LoadsWithDefaults) {
    const std::string script = *ReadWholeFile(TEST_DATA "/every_kind.n5c");
    // Steps over the five characters of the arrow with its quote and blanks, so each key is met
    // once.
    for (std::size_t at = 0; (at = script.find("' => ", at)) != script.npos; at += 5)
        for (const char* damage : {"_' => ", "' => 'x' or "}) {
            WriteScript("damaged.n5c", script.substr(0, at) + damage + script.substr(at + 5));
            EveryKind game(1, {}, "damaged.n5c");
            EXPECT_EQ(game.errors, "");
            WriteScript("saved.n5c", game.Save());
            // Loads into the same world again, which is already full, with the save of the damaged
            // script on top.
            game.world.Load("damaged.n5c", "saved.n5c");
            EXPECT_EQ(game.errors, "") << script.substr(at - 20, 30) << damage;
        }
}

TEST(DamagedWorld, GoesOnAfterAnErrorInACompiledSave) {
    GameWorld game;
    // The middle statement fails on a system that doesn't exist. GameTime would stay 7 if the rest
    // were dropped, so 8 proves that the last statement ran.
    ASSERT_TRUE(CompileScriptToFile("GameTime = 7; LocationSystems['nowhere']['Text'] = 1; GameTime = 8;",
                                    "compiled.n5c", CompileWithDebugLines));
    game.world.Load(CONTENT_FOLDER "/files/World.n5c", "compiled.n5c");
    EXPECT_EQ(game.errors, "") << "the log names the line";
    EXPECT_EQ(game.world.GameTime, 8);
    EXPECT_NE(game.world.FindObject("Harbour"), nullptr);
}

// Whatever its statements say after that, the others are run, and the world can be saved again.
TEST(DamagedWorld, LoadsWhatIsLeftOfASave) {
    // Damages the compiled form of a save, while the script of the world stays whole.
    const std::string saved = CompileScriptBlock(EveryKind(1).Save(), "saved.n5c", CompileWithDebugLines);
    MangleBytes(
        {saved.begin(), saved.end()},
        [](const MangledBytes& bytes) {
            WriteScript("saved.n5c", {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
            EveryKind game(1, "saved.n5c");
            // Nothing is compared: the case passes if loading and saving come to an end.
            game.Save();
        },
        1000);
}

TEST(DamagedWorld, NeverCrashes) {
    const std::string script = *ReadWholeFile(CONTENT_FOLDER "/files/World.n5c");
    // Here the world's own script is damaged as text, and no second file is loaded.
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
