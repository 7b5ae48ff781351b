/*
 * Feeds small scripts to the world and checks the records that come out: places, orientations,
 * equipment, objects, colours, and the lines printed about values that can't be right. SmallWorld
 * wraps the text of types and objects in a fixed world, writes it to a file and loads it; the
 * tests then look things up by name. Script errors collect in `errors` while mistakes in values go
 * to stderr, so tests of mistakes capture stderr before they load. Some tests save and load, or
 * read the tables again, because a second reading must give what the first gave.
 */
#include "tests/world/game_world.h"
#include "world/deposit.h"
#include "world/gate.h"
#include "world/player_ship_script.h"
#include "world/position.h"
#include "world/ship.h"
#include "world/station.h"
#include "world/station_info.h"
#include "world/tower_info.h"
#include "world/weapon_info.h"

#include <cmath>

namespace {

// Scripts give angles in degrees, and records keep them in radians.
constexpr double Degree = 3.14159265358979 / 180;

// One planet of 6 km and one field, with these types and objects.
struct SmallWorld : GameWorld {
    SmallWorld(const std::string& types, const std::string& objects, const std::string& fieldObjects = "") {
        // 'Radius' is in kilometres here and becomes 6000 metres in the record. For objects that
        // give a number in 'Point', 'site' is 0 and 'pole' is 1.
        WriteScript("small.n5c",
                    "Equipments = {" + types +
                        "};\nLocationSystems = { 'S' => { 'Name' => 'S', 'Locations' => {\n"
                        "'P' => { 'Type' => 'Planet', 'Location' => { 'Radius' => 6, 'Points' => {\n"
                        "{ 'Name' => 'site', 'Latitude' => 30, 'Longitude' => 200, 'Altitude' => 50, "
                        "'SphereRadius' => 1 },\n"
                        "{ 'Name' => 'pole', 'Latitude' => 90, 'Longitude' => 0, 'Altitude' => 0, "
                        "'SphereRadius' => 1 } },\n"
                        "'Objects' => {" +
                        objects +
                        "} } },\n"
                        "'F' => { 'Type' => 'Asteroid', 'Location' => { 'Objects' => {" +
                        fieldObjects + "} } } } } };");
        world.Load("small.n5c");
        // Mistakes in values aren't script errors, so this holds for the scripts with mistakes
        // below as well.
        EXPECT_EQ(errors, "");
    }

    template <class Type>
    const Type& Equipment(std::string_view name) {
        // The name has to exist; equipment of another class throws std::bad_cast.
        return dynamic_cast<const Type&>(*world.FindEquipment(name));
    }
};

} // namespace

// What an object's `Altitude` counts from depends on where it stands, in scripts and in records alike.
TEST(Placing, FindsTheDistanceFromTheCentre) {
    const std::string place = "'Latitude' => 30, 'Longitude' => 200, 'Altitude' => 100,";
    const std::string objects =
        "'air' => {" + place + "'OnGround' => 0 }, 'ground' => {" + place + "'OnGround' => 1 }";
    // A field has no radius to add, so there the altitude is the distance itself.
    SmallWorld game("", objects, "'space' => {" + place + "'OnGround' => 0 }");
    // Round 0 reads the script and the later ones a save. An object in the air is kept with its
    // distance from the centre, 6000 + 100. If a save gave that back as a height above the ground,
    // the next round would find 12100.
    for (int round = 0; round < 3; ++round) {
        const struct {
            const char* name;
            double altitude, distance;
        } cases[] = {{"air", 6100, 6100}, {"ground", 100, 6100}, {"space", 100, 100}};
        for (const auto& [name, altitude, distance] : cases) {
            const auto& object = game.Object<dmLocationObject>(name);
            EXPECT_NEAR(object.Altitude, altitude, 1e-6) << name << round;
            EXPECT_NEAR(object.CentreDistance(), distance, 1e-6) << name << round;
            EXPECT_NEAR(object.Latitude, 30 * Degree, 1e-6) << name << round;
            EXPECT_NEAR(object.Longitude, 200 * Degree, 1e-6) << name << round;
        }
        WriteScript("saved.n5c", game.Save());
        game.world.Load("small.n5c", "saved.n5c");
    }
}

TEST(Placing, UsesBasePoints) {
    // A base point beats the object's own latitude, as 'above' shows with its 5. For the height
    // its own 'Altitude' of 70 wins, so that neither the point's 50 nor the addition of 25 counts:
    // 6000 + 70.
    SmallWorld game(
        "", "'there' => { 'BaseName' => 'site', 'OnGround' => 1 },"
            "'south' => { 'BaseName' => 'site', 'Coordinates' => vector(1000, 0, 0) },"
            "'above' => { 'Point' => 0, 'AltitudeAddition' => 25, 'Altitude' => 70, 'Latitude' => 5 },"
            "'pole' => { 'Point' => 1, 'Coordinates' => vector(0, 10, 0) },"
            "'lost' => { 'BaseName' => 'nowhere' }");
    // 'Coordinates' are metres in the point's own frame, with x to the south and y up. 1000 to the
    // south at a distance of 6050 takes about 9.4 degrees off the latitude, which leaves 20.6, and
    // makes the distance about 6132. An unknown base point leaves the object on the surface at 0,
    // 0 and not in the planet's centre.
    const struct {
        const char* name;
        double latitude, longitude, distance;
    } cases[] = {{"there", 30, 200, 6050},
                 {"south", 30 - std::atan(1000.0 / 6050) / Degree, 200, std::hypot(1000, 6050)},
                 {"above", 30, 200, 6070},
                 {"pole", 90, 0, 6010},
                 {"lost", 0, 0, 6000}};
    for (const auto& [name, latitude, longitude, distance] : cases) {
        // Compared as points, since at the pole any longitude means the same place.
        const TVector<double> expected =
            SphericalPosition{latitude * Degree, longitude * Degree, distance}.ToPoint();
        const TVector<double> point = game.Object<dmLocationObject>(name).CentrePosition();
        EXPECT_LT((point - expected).Length(), 0.001) << name;
    }
    // 'above' gave its point by number and still gets the pointer to it.
    EXPECT_EQ(game.Object<dmLocationObject>("above").basePoint->Name, "site");
}

TEST(Placing, TurnsObjectsToTheHorizon) {
    // At latitude 0 and longitude 90 the frame of the horizon matches the world's axes, so x.x and
    // z.z at 1 are enough to show that the rotation is the identity. 'q' brings an orientation of
    // its own, which wins over its rotation and is kept unchanged.
    SmallWorld game(
        "", "'o' => { 'Latitude' => 0, 'Longitude' => 90, 'Altitude' => 0, 'Rotation' => vector(0, 0, 0) },"
            "'q' => { 'Latitude' => 0, 'Longitude' => 90, 'Altitude' => 0, 'Rotation' => vector(0, 0, 0),"
            "'Orientation' => quaternion(0.5, 0.5, 0.5, 0.5) }");
    N5mMatrix frame;
    game.Object<dmLocationObject>("o").Orientation.ToMatrix(frame);
    EXPECT_NEAR(frame.z.z, 1, 1e-5); // its z axis points away from the planet
    EXPECT_NEAR(frame.x.x, 1, 1e-5);
    EXPECT_EQ(game.Object<dmLocationObject>("q").Orientation, (N5mQuaternion{0.5f, 0.5f, 0.5f, 0.5f}));
}

TEST(Placing, TurnsPointsIntoAnglesAndBack) {
    // The poles and the centre leave angles undefined, and the last point lies a hair away from
    // where longitude starts over.
    const TVector<double> points[] = {{1, 2, 3},
                                      {-4, 0.5, -6e9},
                                      {0, 7, 0},
                                      {0, -7, 0},
                                      {-1, 0, 0},
                                      {0, 0, 0},
                                      {1e-9, 6371000.123456789, 0},
                                      {0.1, 0, -1e-30}};
    for (const TVector<double>& point : points) {
        const SphericalPosition place = SphericalPosition::FromPoint(point);
        EXPECT_GE(place.Longitude, 0);
        // An angle just below 0 wraps to almost a full turn and may be rounded up to it, hence the
        // slack.
        EXPECT_LE(place.Longitude, 360.001 * Degree);
        // The error may grow with the distance; the constant is for the centre, where the relative
        // part is 0.
        EXPECT_LE((place.ToPoint() - point).Length(), point.Length() * 1e-7 + 1e-12);
    }
    // An undefined angle has to come out as 0 and not as NaN.
    EXPECT_EQ(SphericalPosition::FromPoint({0, 7, 0}).Longitude, 0);
    EXPECT_EQ(SphericalPosition::FromPoint({0, 0, 0}).Latitude, 0);
}

TEST(Reading, EquipmentTypes) {
    // Both tables stay open here, so that each use can add parameters before it closes them.
    const std::string weapon =
        "{ 'Type' => 'Weapon', 'Parameters' => { 'Type' => 'Active', 'ReloadTime' => 3";
    SmallWorld game(weapon + " }, 'Name' => 'plain' }," + weapon +
                        ", 'TargetType' => 'Ground', 'PackReload' => 1 }, 'Name' => 'one' }," + weapon +
                        ", 'TargetType' => { 'Vantrels', 'Ground' } }, 'Name' => 'two' },"
                        "{ 'Type' => 'weapon', 'Name' => 'unknown' },"
                        "{ 'Type' => 'Ship', 'Name' => 'ship', 'Parameters' => { 'AirType' => 'battleplane',"
                        "  'Emblems' => { 'Stars' => { { 'Name' => 'a', 'Corps' => { 'A' } },"
                        "                              { 'Name' => 'b', 'Corps' => { 'A', 'B' } } } } } },"
                        "{ 'Type' => 'WeaponTower', 'Name' => 'tower', 'Parameters' => { 'Weapons' => {"
                        "  {}, { 'Enabled' => 0 }, { 'Enabled' => 0.5 } } } },"
                        "{ 'Type' => 'Station', 'Name' => 'station', 'Parameters' => { 'Emblems' => {"
                        "  { 'File' => 'f' }, { 'File' => { 'f', 'g' }, 'Width' => 2 } } } },"
                        "{ 'Type' => 'SpaceMine', 'Name' => 'mine', 'Parameters' => { 'Armor' => 5 } }",
                    "");
    // What a weapon leaves out is filled in: the short name from the name, the pack's reload from
    // 'ReloadTime', and the angle with the arc cosine of 0.1, about 84.3 degrees.
    const auto& plain = game.Equipment<dmWeaponInfo>("plain");
    EXPECT_EQ(plain.ShortName, "plain");
    EXPECT_EQ(plain.Description, "0");
    EXPECT_EQ(plain.PackReload, 3);
    EXPECT_NEAR(plain.MaxAngle, std::acos(0.1) / Degree, 1e-4);
    // Target types are bits. Without 'TargetType' three of them are set, 7; 'Ground' is 4 and
    // 'Vantrels' adds 1, so the list in 'two' gives 5.
    EXPECT_EQ(plain.TargetType, 7u);
    EXPECT_EQ(game.Equipment<dmWeaponInfo>("one").TargetType, 4u);
    EXPECT_EQ(game.Equipment<dmWeaponInfo>("one").PackReload, 1);
    EXPECT_EQ(game.Equipment<dmWeaponInfo>("two").TargetType, 5u);
    // The kind is matched with its capitals, so 'weapon' makes no equipment, while 'battleplane'
    // below is matched without them.
    EXPECT_EQ(game.world.FindEquipment("unknown"), nullptr);

    const auto& ship = game.Equipment<dmShipInfo>("ship");
    EXPECT_EQ(ship.AirType, dmShipInfo::BattlePlane);
    // Emblems are sorted by corporation and kept as indices into the list of stars: 'A' has both,
    // and 'B' has the second, which is index 1.
    ASSERT_EQ(ship.corporations.Count(), 2u);
    EXPECT_EQ(ship.corporations[0].emblems[dmShipInfo::Stars].Count(), 2u);
    EXPECT_EQ(ship.corporations[1].emblems[dmShipInfo::Stars][0], 1u);

    const ShipWeapons& weapons = game.Equipment<dmWeaponTowerInfo>("tower").Weapons;
    // An empty entry is enabled, and 0.5 counts as yes, so the value must not be cut to a whole
    // number first.
    EXPECT_TRUE(weapons[0].Enabled && !weapons[1].Enabled && weapons[2].Enabled);
    const TArray<dmStationInfo::Emblem>& emblems = game.Equipment<dmStationInfo>("station").Emblems;
    // 'File' may be one name or a list. A missing 'Width' means 1, and a single 'Width' of 2
    // doesn't reach the second file.
    EXPECT_EQ(emblems[0].widths[0], 1);
    EXPECT_EQ(emblems[1].files[1], "g");
    EXPECT_EQ(emblems[1].widths[1], 1);
    const auto& mine = game.Equipment<dmSpaceMineInfo>("mine");
    // The script gives this mine nothing but 'Armor', so these values are defaults, and none of
    // them may be zero.
    EXPECT_TRUE(mine.EffectiveDistance > 0 && mine.Velocity > 0 && mine.Damage > 0) << "it is one";
}

TEST(Reading, Objects) {
    SmallWorld game(
        "{ 'Type' => 'Station', 'Name' => 'type', 'LoadDistance' => 7, 'Parameters' => { 'Animation' => { "
        "'Rooms' => {"
        "  'A' => {}, 'B' => {} } } } }, { 'Type' => 'Ship', 'Name' => 'ship' }",
        "'gate' => { 'Type' => 'Gate', 'Hostility' => 'enemy' }, 'other' => { 'Type' => 'gate' },"
        "'station' => { 'Type' => 'Station', 'Model' => 'type', 'LoadDistance' => 9, 'Parameters' => {"
        "  'Thrust' => 0.5, 'WeaponFilter' => 'Energetic  kinetic', 'Rooms' => {"
        "    'B' => { 'Enable' => 0, 'Equipments' => { { 'Name' => 'x' } } }, 'A' => { 'Enable' => 1 } } } },"
        "'half' => { 'Type' => 'Station', 'Model' => 'type', 'Parameters' => { 'Rooms' => { 'B' => { "
        "'Enable' => 1 } },"
        "  'Thrust' => 2.7, 'WeaponFilter' => 'none' } },"
        "'ship' => { 'Type' => 'Ship', 'Model' => 'ship', 'LoadDistance' => 9, 'Parameters' => {"
        "  'DockingObjectName' => 'a name that is too long', 'Engines' => { 1, 2, 3 } } },"
        "'early' => { 'Type' => 'DepositObject', 'Parameters' => { 'DepositName' => 'deposit' } },"
        "'deposit' => { 'Type' => 'Deposit' },"
        "'late' => { 'Type' => 'DepositObject', 'Parameters' => { 'DepositName' => 'deposit' } }");

    const auto& gate = game.Object<dmGate>("gate");
    // Without a 'Brand' the gate takes its key. It stays neutral although the script says 'enemy'.
    EXPECT_EQ(gate.Brand, "gate");
    EXPECT_EQ(gate.Text, "");
    EXPECT_TRUE(gate.Immortal && gate.Hull == 2500 && gate.NeedSave == 0 && gate.Hostility == Neutral);
    // 'gate' in lower case is no known kind, but the object is created all the same.
    EXPECT_EQ(game.Object<dmLocationObject>("other").kind, ObjectKind::Unknown);

    // What stands in rooms goes by their names, whatever their order.
    const auto& station = game.Object<dmStation>("station");
    // The type's 'LoadDistance' of 7 beats the station's own 9; the ship's type has none, and
    // there the 9 holds. The two words of 'WeaponFilter' add up to 3 in spite of the extra space
    // and the uneven capitals.
    EXPECT_TRUE(station.LoadDistance == 7 && station.Thrust == 0.5f && station.WeaponFilter == 3);
    // The type lists 'A' before 'B', which makes them rooms 0 and 1 although the station names 'B'
    // first.
    EXPECT_TRUE(station.rooms[0].Enable == 1 && station.rooms[0].items.IsEmpty());
    EXPECT_TRUE(station.rooms[1].Enable == 0 && station.rooms[1].items.Count() == 1);
    const auto& half = game.Object<dmStation>("half");
    // 'half' says nothing of 'A', which is then enabled. Its thrust shows that values above 1 are
    // kept.
    EXPECT_TRUE(half.Thrust == 2.7f && half.WeaponFilter == 0 && half.rooms[0].Enable == 1);

    const auto& ship = game.Object<dmShip>("ship");
    EXPECT_TRUE(ship.LoadDistance == 9 && ship.Shield == 1 && ship.Fuel == 1 && ship.Energy == 1);
    // The name is cut after 15 characters, the last of which is a space here.
    EXPECT_EQ(ship.DockingObjectName, "a name that is ");
    // Engines beyond the three in the list are 0.
    EXPECT_TRUE(ship.DockingCheckPoint == 0 && ship.Engines[2] == 3 && ship.Engines[13] == 0);

    const auto& deposit = game.Object<dmDeposit>("deposit");
    // A deposit object joins its deposit while it is being read, so the deposit has to come first:
    // 'early' finds none and stays out.
    ASSERT_EQ(deposit.depositObjects.Count(), 1u);
    EXPECT_EQ(deposit.depositObjects[0]->Name, "late");

    // Reading adds what is missing to the tables; a second look at them must find the same.
    game.world.Clear();
    game.world.ReadFromScript();
    // Clear destroyed the objects that the references above stand for, so they are looked up anew.
    EXPECT_EQ(game.Object<dmGate>("gate").Text, "");
    EXPECT_EQ(game.Object<dmStation>("half").rooms[0].Enable, 1);
    EXPECT_TRUE(game.vm.GetGlobalTable().HasMember("GameTime"));

    game.world.ReadFromScript(); // as a mission may ask for it at any time
    // There was no Clear before this reading, so it has to replace what was there, or the system
    // would be listed twice.
    EXPECT_EQ(game.world.systems.Count(), 1u);
}

TEST(Reading, Colours) {
    SmallWorld game("", "");
    // Changes the script's tables in place; the records follow with the next reading.
    game.vm.RunString("LocationSystems.S.SunDiffuse = vector(300, 10, 10); LocationSystems.S.SunAmbient = "
                      "vector(300, 10, 10); LocationSystems.S.Locations.P.Location.MountainsLatitude = 90;");
    game.world.Clear();
    game.world.ReadFromScript();
    // The first component lands in the lowest byte, and 300 doesn't fit there. The diffuse colour
    // keeps 300 - 256 = 44, which is 0x2C, while the ambient one stops at 255.
    EXPECT_EQ(game.world.systems[0].SunDiffuse, 0xFF0A0A2Cu);
    EXPECT_EQ(game.world.systems[0].SunAmbient, 0xFF0A0AFFu);
    EXPECT_NEAR(game.world.FindPlanet("P")->MountainsLatitude, 90 * Degree, 1e-7);
}

// Whoever writes a world reads which value can't be meant so, and where it stands. What is right is passed
// over.
TEST(Mistakes, AreNamedWithTheirPlace) {
    // `line` is what stderr has to contain. A null one stands for a script without mistakes: '12
    // kg' passes as a number where 'heavy' doesn't, and 'Neutral' passes although the message
    // offers just 'Friend' or 'Enemy'.
    const struct {
        const char *types, *objects, *line;
    } cases[] = {
        {"{ 'Type' => 'Weapon', 'Name' => 'Gun', 'Mass' => 'heavy' }", "",
         "'Equipments': equipment 'Gun': 'Mass' is 'heavy' and should be a number"},
        {"{ 'Type' => 'Wepon', 'Name' => 'Gun' }", "",
         "'Equipments': equipment 'Gun': 'Type' is 'Wepon' and should be a kind of equipment"},
        {"{ 'Type' => 'Ship', 'Name' => 'Boat', 'Parameters' => 7 }", "",
         "equipment 'Boat': 'Parameters' is 7 and should be a table"},
        {"{ 'Type' => 'Ship', 'Name' => 'Boat', 'Parameters' => { 'Weapons' => { 5 } } }", "",
         "equipment 'Boat': 'Weapons': 5 should be a table"},
        {"", "'Hut' => { 'BaseName' => 'site', 'Hostility' => 'Foe' }",
         "object 'Hut': 'Hostility' is 'Foe' and should be 'Friend' or 'Enemy'"},
        {"", "'Hut' => { 'BaseName' => 'site', 'Rotation' => 90 }",
         "object 'Hut': 'Rotation' is 90 and should be a vector"},
        {"", "'Hut' => { 'BaseName' => 'site', 'Hostilty' => 'Enemy' }",
         "object 'Hut': nothing reads 'Hostilty'"},
        {"{ 'Type' => 'Ship', 'Name' => 'Boat', 'Parameters' => { 'Acumulator' => 5 } }", "",
         "equipment 'Boat': nothing reads 'Acumulator' of 'Parameters'"},
        {"", "'Hut' => { 'BaseName' => 'site', 'Type' => 'Ship', 'Model' => 'Boot' }",
         "object 'Hut': its model 'Boot' is no equipment"},
        {"{ 'Type' => 'Ship', 'Name' => 'Boat' }",
         "'Hut' => { 'BaseName' => 'site', 'Type' => 'Ship', 'Model' => 'Boat', 'Parameters' => "
         "{ 'Emblems' => { { 'Name' => 'Scull', 'Place' => 0 } } } }",
         "object 'Hut': 'Emblems': its type has no emblem called 'Scull'"},
        {"{ 'Type' => 'Ship', 'Name' => 'Boat', 'Parameters' => { 'AirType' => 'Vantrell' } }", "",
         "equipment 'Boat': 'AirType' is 'Vantrell' and should be 'TorpedoBomber' or 'Vantrel' or "
         "'BattlePlane'"},
        {"{ 'Type' => 'Weapon', 'Name' => 'Gun', 'Parameters' => { 'Type' => 'Active', "
         "'PortType' => 'Primry' } }",
         "", "equipment 'Gun': 'PortType' is 'Primry' and should be 'Primary' or 'Secondary' or 'Special'"},
        {"{ 'Type' => 'Ship', 'Name' => 'Boat', 'Model' => 'boat.ini', 'Parameters' => { 'Weapons' => { "
         "{ 'PortNumber' => -1, 'WeaponName' => 'Peashooter' }, { 'PortNumber' => 9, 'WeaponName' => 'Gun' } "
         "} } }",
         "", "equipment 'Boat': 'PortNumber' of 'Gun' is 9 and should be from -3 to 1"},
        {"{ 'Type' => 'Ship', 'Name' => 'Boat', 'Model' => 'boat.ini' }",
         "'Hut' => { 'BaseName' => 'site', 'Type' => 'Ship', 'Model' => 'Boat', 'Parameters' => { 'Weapons' "
         "=> { { 'PortNumber' => 2, 'WeaponName' => 'Gun' } } } }",
         "object 'Hut': 'PortNumber' of 'Gun' is 2 and should be from -3 to 1"},
        {"{ 'Type' => 'Ship', 'Name' => 'Gun' }, { 'Type' => 'Weapon', 'Name' => 'Gun' }", "",
         "'Equipments': 'Gun' is there twice, and only the first one is used"},
        {"{ 'Type' => 'Weapon', 'Name' => 'Boat' }",
         "'Hut' => { 'BaseName' => 'site', 'Type' => 'Ship', 'Model' => 'Boat' }",
         "object 'Hut': its model 'Boat' is no equipment of the type 'Ship'"},
        {"", "'Hut' => { 'BaseName' => 'nowhere' }", "object 'Hut': it has neither a place nor a base point"},
        {"{ 'Type' => 'Weapon', 'Name' => 'Gun', 'Mass' => '12 kg', 'Parameters' => { 'Type' => 'Active', "
         "'PortType' => 'Secondary', 'TargetType' => 'Ground' } }",
         "'Hut' => { 'BaseName' => 'site', 'Hostility' => 'Neutral' }", nullptr},
    };
    // The ships' model has two ports, 0 and 1, which together with the negative numbers gives the
    // range from -3 to 1 in the messages. It has to be written before a ship that uses it is
    // loaded.
    WriteScript("boat.ini", "[WeaponPorts]\nPort1Type=primary\nPort2Type=secondary\n");
    for (const auto& [types, objects, line] : cases) {
        testing::internal::CaptureStderr();
        SmallWorld(types, objects);
        const std::string log = testing::internal::GetCapturedStderr();
        // npos is the greatest value there is, so the smaller of the two is npos only when neither
        // name was printed.
        const std::size_t gun = log.find("'Gun'"), hut = log.find("'Hut'");
        if (line)
            EXPECT_NE(log.find(line), std::string::npos) << line << "\n" << log;
        else
            EXPECT_EQ(std::min(gun, hut), std::string::npos) << log;
    }
}

// Painting one without a size ended the game.
TEST(Mistakes, LeaveAPlanetItsSize) {
    // A misspelt key, a negative size and one beyond reason all fall back to 6000.
    for (const std::string radius : {"'Radios' => 3000", "'Radius' => -5", "'Radius' => 1e30"}) {
        WriteScript("flat.n5c", "LocationSystems = { 'S' => { 'Name' => 'S', 'Locations' => { 'P' => {"
                                "'Type' => 'Planet', 'Location' => { " +
                                    radius + " } } } } };");
        GameWorld game;
        game.world.Load("flat.n5c");
        EXPECT_EQ(game.world.FindPlanet("P")->Radius, 6000) << radius;
    }
}

// It would hide those of whoever adds to it.
TEST(Mistakes, AreNotInOurOwnWorld) {
    testing::internal::CaptureStderr();
    {
        GameWorld game;
        game.world.Load(CONTENT_FOLDER "/files/World.n5c");
        // This script is made from a loaded world and then runs on top of a fresh one, with the
        // output of both loads captured.
        WriteScript("visit.n5c", MakePlayerShipScript(*game.world.FindLocation("Terna")));
    }
    // The first world has to be gone by now, since its destructor removes the hook that this one
    // sets.
    GameWorld().world.Load(CONTENT_FOLDER "/files/World.n5c", "visit.n5c");
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
}

// Whoever bought a gun whose 2000 shots weighed as much as one gun each would hardly move any more.
TEST(Wares, DontPinShipsDown) {
    GameWorld game;
    game.world.Load(CONTENT_FOLDER "/files/World.n5c");
    for (const dmEquipmentInfo& type : game.world.equipment)
        if (const auto* const weapon = dynamic_cast<const dmWeaponInfo*>(&type);
            weapon && weapon->Instalation == "Ship") {
            // The full load counts: 2000 missiles of 5 each would weigh 10000 and leave less than
            // 2000 for the gun itself.
            EXPECT_LT(weapon->Mass + weapon->ItemMass * float(weapon->NumberMissiles), 12000)
                << weapon->Name.CharPtr();
        }
}

// A saved game runs after the world's script, and not after the mission's.
TEST(SavedPlaces, AreThoseOfTheWorldsOwnScript) {
    WriteScript("world.n5c", "Equipments = { { 'Type' => 'Ship', 'Name' => 'Boat' } };"
                             "LocationSystems = { 'S' => { 'Name' => 'S', 'Locations' => { 'Home' => {"
                             "'Type' => 'Asteroid', 'Location' => { 'Objects' => {} } } } } };");
    // The mission puts 'boat' there, but both its type and its location are in the world's script.
    // 'raft' has a type and 'far' a location that come with the mission, so a saved game that runs
    // after the world's script alone would not find them.
    WriteScript("mission.n5c",
                "Equipments[] = { 'Type' => 'Ship', 'Name' => 'Raft' };"
                "LocationSystems.S.Locations['Away'] = { 'Type' => 'Asteroid', 'Location' => { 'Objects' => {"
                "'far' => { 'Type' => 'Ship', 'Model' => 'Boat' } } } };"
                "LocationSystems.S.Locations.Home.Location.Objects = {"
                "'boat' => { 'Type' => 'Ship', 'Model' => 'Boat' }, 'raft' => { 'Type' => 'Ship', 'Model' => "
                "'Raft' } };");
    GameWorld game;
    game.world.Load("world.n5c", "mission.n5c");
    for (const auto& [name, isKept] : {std::pair{"boat", true}, {"raft", false}, {"far", false}})
        EXPECT_EQ(game.world.KeepsPlace(game.Object<dmShip>(name)), isKept) << name;
}

// Who copies the page's example adds a place to the world, and reads of no mistake.
TEST(Mistakes, AreNotInThePagesExample) {
    const std::string page = ReadWholeText(SOURCE_FOLDER "/docs/worlds.md").value_or("");
    const std::size_t begin = page.find("Equipments[]"), end = page.find("```", begin);
    // If the page can't be read or has no example, both searches end at npos, and this stops the
    // test before substr is given a position past the end.
    ASSERT_NE(end, std::string::npos);
    WriteScript("added.n5c", std::string_view(page).substr(begin, end - begin));
    testing::internal::CaptureStderr();
    GameWorld game;
    game.world.Load(CONTENT_FOLDER "/files/World.n5c", "added.n5c");
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
    EXPECT_EQ(game.errors, "");
    // Shows that the example was really read, since a text that does nothing would be silent too.
    EXPECT_EQ(game.Object<dmStation>("Pot").rooms[1].items.Count(), 2u);
}
