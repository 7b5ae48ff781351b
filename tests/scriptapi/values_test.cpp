/*
 * Runs script snippets in a small game world and compares what they give, or the error text, with
 * tables of expected strings. The script variables that set-up statements leave behind, such as
 * scout or far, serve the rows of the Check that follows. Rows may change the world as well, so
 * later ones can depend on earlier ones and their order matters. Where a script can't show the
 * outcome, the tests look at the game's own objects, the saved text, a file on disk or the error
 * output.
 */
#include "platform/files.h"
#include "tests/scriptapi/small_world.h"
#include "world/station.h"

// Every kind of value that scripts hold, over a small world: what an expression gives, or why it is refused.

namespace {

// NoMember is expected both for a member that an object lacks and for an index outside a list, so
// a row with it doesn't tell the two apart.
constexpr char NoMember[] = "invalid index operation", NoAssignment[] = "invalid assignment",
               Unsupported[] = "operation is not supported";

class Values : public SmallWorld {};

TEST_F(Values, OfObjects) {
    Run("far = scenario.findObject('Hermit'); scout = scenario.findObject('Scout');"
        "harbour = scenario.findObject('Harbour'); gate = scenario.findObject('Gate');");
    // These rows read the initial values and have to stay before the assignments below. The last
    // one packs two answers into one number: gate.isTarget * 10 + harbour.isTarget is 1 * 10 + 0 =
    // 10 when just the gate is selected; 11 would mean both, 1 the harbour alone.
    Check({
        {"harbour.name", "Harbour"},
        {"harbour.model", "Harbour Type"},
        {"harbour.world", "Terna"},
        {"harbour.hostility", "friend"},
        {"harbour.isBase", "1"},
        {"harbour.position", "0 0 10000"},
        {"far.position", "1000 0 0"}, // nothing is alive there
        {"scout.friendlyName", "Old Scout"},
        {"gate.godsMode", "1"},
        {"gate.damages", NoMember},
        {"gate.deposit", "nil"},
        {"gate.cruiser_targets", NoMember},
        {"gate.Name", NoMember},
        {"gate == scenario.findObject('Gate')", "1"},
        {"gate == harbour", "0"},
        {"gate < harbour", Unsupported},
        {"scenario.findObject('gate')", "nil"},
        {"scout.onScreen", "1"},
        {"harbour.onScreen", "0"}, // behind the planet's edge
        {"harbour.travelTime", "10000000"},
        {"scenario.setSelectedObject(gate); result = gate.isTarget * 10 + harbour.isTarget", "10"},
    });
    Run("harbour.hostility = 'enemy'; harbour.friendlyName = 'Den'; harbour.cruiser_weaponFilter = 'Kinetic';"
        "harbour.cruiser_targets = {scout, 5, gate}; gate.position = vector(0, 0, -100);"
        "harbour.armour = 5; far.position = vector(0, 0, -2000);");
    // A row that tests an assignment starts with a plain '1;' and lets the assignment follow.
    // Where a value is wanted after statements, the row puts it into result.
    Check({
        {"harbour.hostility", "enemy"},
        {"harbour.friendlyName", "Den"},
        {"harbour.cruiser_weaponFilter", "kinetic"},
        {"harbour.armour", "0"}, // stations have none
        {"gate.position", "0 0 -100"},
        {"far.position", "0 0 -2000"},
        {"1; gate.position = 5", "object.position requires vector"},
        {"1; gate.world = 'Shards'", NoAssignment},
        {"gate.select(); result = 2", "2"},
    });
    // Of the three entries {scout, 5, gate} the number is dropped without an error, which leaves
    // 2.
    EXPECT_EQ(dynamic_cast<dmStation&>(*game->world->FindObject("Harbour")).Targets.Count(), 2u);
}

TEST_F(Values, OfShips) {
    Pass(0.2);
    Run("s = scenario.findObject('Scout'); far = scenario.findObject('Hermit');");
    // Names of systems ignore case, as FUEL shows. A system that doesn't exist is refused, while
    // an unknown member of one that does gives nil.
    Check({
        {"s.ship_type", "Fighter"},
        {"s.level", "3"},
        {"s.visible", "1"},
        {"far.visible", "0"},
        {"s.seaHeight > 4990", "1"},
        {"far.velocity", "0 0 0"},
        {"far.shassi", "-1"},
        {"s.physics", NoMember}, // can only be assigned
        {"s.trumpets", NoMember},
        {"scenario.playerShip.name", "PlayerShip"},
        {"s.weapons.count", "2"},
        {"s.weapons[1].name", "Rocket"},
        {"s.weapons.name[0]", "Gun"},
        {"s.weapons['primary'].count", "1"},
        {"s.weapons['Rocket'].missiles", "4"},
        {"s.weapons['Rocket'].damageFactor", "9"},
        {"s.weapons[9].name", NoMember},
        {"s.systems.count", "21"},
        {"s.systems.FUEL.damaged", "0"},
        {"s.systems.kitchen", NoMember},
        {"s.systems.fuel.colour", "nil"},
        {"s.engines.steam", NoMember},
        {"s.upgrades.has('Cloak')", "0"},
        {"s.upgrades.add('Ore')", "Invalid upgrade name"},
        {"s.cargo[0].name", NoMember},
        {"s.damages[2].Armour", NoMember},
        {"s.ai.dance", NoMember},
        {"s.ai()", "invalid function call: s.ai"},
    });
    // Numbers are fitted to the member: level 2.7 is cut to 2, godsMode 0.5 counts as on and reads
    // 1, and burn 3 is held at 1. The enabled list comes after the added gun, so there are three
    // weapons for its two entries, and the third reads 0.
    Run("s.level = 2.7; s.godsMode = 0.5; s.burn = 3; s.owner = 'Nobody'; s.useShield = 1; far.useShield = 1;"
        "s.systems.fuel = 1; far.systems.fuel = 1; far.engines.planetary = 0.25; s.damages[1].armour = 0.5;"
        "s.cargo.add('Ore', 5); s.upgrades.add('Cloak'); s.weapons['Rocket'].missiles = 2;"
        "s.weapons.add('Gun', 'primary'); s.weapons.enabled = {1, 0};");
    // The rows follow one history: the cloak lasts until its upgrade is removed, and removing
    // 'Gun' takes both weapons of that name, from 3 down to 1.
    Check({
        {"s.level", "2"},
        {"s.godsMode", "1"},
        {"s.burn", "1"},
        {"s.owner", "Nobody"},
        {"s.useShield", "1"},
        {"far.useShield", "0"}, // a barge has no shield
        {"s.systems.fuel.damaged", "1"},
        {"far.systems.fuel.damaged", "1"},
        {"far.engines.planetary", "0.25"},
        {"s.cargo.count", "1"},
        {"s.cargo[0].quantity", "5"},
        {"s.cargo.remove('Ore')", "5"},
        {"s.cloaked", "1"},
        {"s.upgrades.Cloak", "1"},
        {"s.upgrades.remove('Cloak')", "1"},
        {"s.cloaked", "0"},
        {"s.weapons['Rocket'].missiles", "2"},
        {"s.weapons.count", "3"},
        {"s.weapons[2].enabled", "0"},
        {"s.weapons['Gun'].remove(); result = s.weapons.count", "1"},
    });
}

TEST_F(Values, OfWeaponsThatFireTogether) {
    Pass(0.2);
    // Gives one order by script, then counts the weapons that fire. The order is pasted behind
    // 'weapons.', so it has to begin with a member. The cast to SilentGun& throws if one of the
    // scout's weapons, the rocket included, is of another type.
    const auto countFiring = [&](const char* order) {
        Run(std::string("scenario.findObject('Scout').weapons.") + order);
        const dmLocationObject& scout = *game->world->FindObject("Scout");
        const Weapons& weapons = dynamic_cast<Ship&>(*FindObjectByDescription(scout)).GetWeapons();
        int firing = 0;
        for (int i = 0; i < weapons.Count(); ++i)
            firing += dynamic_cast<SilentGun&>(weapons[i]).firing;
        return firing;
    };
    EXPECT_EQ(countFiring("add('Gun', 'primary');"), 0);
    EXPECT_EQ(countFiring("primary.attack(vector(0, 0, 0));"), 2);
    EXPECT_EQ(countFiring("stopAttack();"), 0);
    auto& scout = dynamic_cast<Ship&>(*FindObjectByDescription(*game->world->FindObject("Scout")));
    // Ports are numbered among the ship's systems from FirstWeaponSlot on, hence the sum.
    scout.SetSystemDamaged(FirstWeaponSlot + scout.GetWeapons()[0].GetSlot()->PortNumber, true);
    // The order holds two statements, and the second names the scout in full because the prefix is
    // put before the first only.
    EXPECT_EQ(
        countFiring("enabled = 1; scenario.findObject('Scout').weapons.primary.attack(vector(0, 0, 0));"), 1)
        << "the other's port is broken";
}

// A saved game doesn't hold the ship any more.
TEST_F(Values, OfWhoeverIsEndingAreNothing) {
    Run("scout = scenario.findObject('Scout'); var storable guns = scout.weapons.primary; scout.kill();");
    Storage saved;
    game->vm->StoreVariables(saved);
    EXPECT_NE(saved.Text().find("guns = nil;"), std::string::npos) << saved.Text();
}

TEST_F(Values, OfTheScenario) {
    // Six objects have the indices 0 to 5, so 6 and -1 are both refused. Shards lies 100000 from
    // Terna along x: 5 - 100000 = -99995. For the planet's centre, where there is no direction to
    // measure, latlongalt gives zeros.
    Check({
        {"scenario.currentWorld", "Terna"},
        {"scenario.objects.count", "6"},
        {"scenario.objects[0].name", "PlayerShip"},
        {"scenario.objects['Hermit'].world", "Shards"},
        {"scenario.objects[6]", NoMember},
        {"scenario.objects[-1]", NoMember},
        {"scenario.bases.Site", "6100 0 0"},
        {"scenario.bases.count", "1"},
        {"scenario.closestObjectDistance()", "1000"},
        {"scenario.closestObject().name", "Scout"},
        {"scenario.closestStation('friend').name", "Harbour"},
        {"scenario.closestStation('Friend')", "nil"},
        {"scenario.latlongalt(vector(0, 0, -1)).z", "1"},
        {"scenario.latlongalt(vector(0, 0, 0))", "0 0 0"},
        {"scenario.convertToWorld(vector(5, 0, 0), 'Terna', 'Shards')", "-99995 0 0"},
        {"scenario.convertToWorld(vector(5, 0, 0), 'Terna', 'Nowhere')",
         "invalid parameter #3 type for scenario.convertToWorld (the name of a location expected)"},
        {"scenario.landHeight(vector(0, 9000, 0))", "0"},
        {"scenario.getSunVector('Alba')", "0 0 1"},
        {"scenario.SetTimeout", NoMember},
        {"scenario.setTimeout('x')", "invalid parameter #2 type for scenario.setTimeout (float expected)"},
        {"orbital(vector(0, 1000, 0), {vector(10, 0, 0)})[0]", "10 1000 0"},
        {"orbital(5)", "invalid parameter count for orbital"},
        {"1; scenario.animations.x = 3; result = scenario.animations.x", "3"},
    });
    static_cast<dmPlanet&>(*game->world->FindLocation("Terna")).GroundTurn = 0.5;
    // latlongalt gives radians here, and 180 / pi turns them into the degrees of sea['lat'] and
    // sea['long']. The factor spoils the altitude in z, which the comparison below leaves out.
    Run("p = vector(3000, 4000, 9000); map = scenario.latlongalt(p, true) * (180 / 3.14159265);"
        "sea = scenario.convertPoint(p, 'sea'); centre = scenario.convertPoint(p, 'center');");
    // The difference of the angles is multiplied by 1000 before it is printed, so that 0.001
    // degrees would show as 1.
    Check({
        {"scenario.convertPoint(sea) - p", "0 0 0"},
        {"scenario.convertPoint(centre) - p", "0 0 0"},
        {"vector(map.x - sea['lat'], map.y - sea['long'], 0) * 1000",
         "0 0 0"}, // on the map of a planet that turns
    });
    Run("c = scenario.checkpoints.add(vector(1, 2, 3)); d = scenario.checkpoints.add(vector(4, 5, 6));"
        "c.remove();");
    // A variable for a removed checkpoint counts as false. find numbers those that are left from
    // 0: with c gone, d is number 0 and there is no number 1.
    Check({
        {"c and 1 or 0", "0"},
        {"c.position", NoMember},
        {"d.position", "4 5 6"},
        {"scenario.checkpoints.find('Terna', 0).position", "4 5 6"},
        {"scenario.checkpoints.find('Terna', 1)", "invalid function call"},
        {"1; d.state = 'Normal'", NoAssignment},
    });
}

// A few members give way to people when they are read, the others never.
TEST_F(Values, OfPeopleNamedLikeMembers) {
    // Reading and writing differ for playerArmourCoef: a read finds the character, while the
    // assignment of 4 still reaches the number, as playerShip shows below. The character 'log' is
    // hidden by the member of that name and is reached through logger only.
    Run("scenario.addCharacter('room').cash = 1; scenario.addCharacter('playerArmourCoef').cash = 2;"
        "var storable logger = scenario.addCharacter('log'); logger.cash = 3;"
        "scenario.playerArmourCoef = 4;");
    Check({
        {"scenario.room.cash", "1"},
        {"scenario.playerArmourCoef.cash", "2"},
        {"scenario.playerDamageCoef > 0", "1"},
        {"scenario.log.cash", NoMember},
        {"logger.tv_animations", NoMember},
        {"1; logger.tv_animations = {}", NoAssignment},
        {"1; logger.dialog2 = 'talk'", NoAssignment},
    });
    EXPECT_EQ(game->playerShip->armourCoef, 4);
    const std::string saved = Save();
    End();
    Begin(saved);
    EXPECT_EQ(Get("logger.cash"), "3");
}

TEST_F(Values, NewObjects) {
    // Altitudes are counted in two ways. putShip's 7000 is the distance from the centre, as d ends
    // at 0 7000 0. The LatLong functions add the planet's radius: 3000 ends up 6000 + 3000 = 9000
    // from the centre. Latitude 90 points along y, longitude 90 on the equator along z.
    Run("a = scenario.createShip('Fighter', 'Terna'); b = scenario.createShip('Barge', 'Shards', 'Enemy', 1, "
        "'B');"
        "c = scenario.createShip('Fighter', 'Terna', 'friend', 2, 0, vector(0, 0, -9000), 'C');"
        "d = scenario.putShip({'Model' => 'Barge', 'Hostility' => 'Enemy', 'Latitude' => 90, 'Altitude' => "
        "7000});"
        "o = scenario.createObject('some.n5t', vector(9000, 0, 0));"
        "h = scenario.createObjectLatLong('Harbour Type', 'New Harbour', vector(0, 90, 3000));"
        "g = scenario.createGateLatLong('Portal', vector(90, 0, 3000));"
        "hut = scenario.createObject('some.n5t', vector(9000, 0, 0), vector(0, 0, 0), true, 30, 0 - 1, "
        "'Shards');");
    // The two rows that move the hut build on each other: at z = 0 it stays on the ground, and z =
    // 5000 lifts it off.
    Check({
        {"a.name", "ship_0"},
        {"a.level", "3"},
        {"b.hostility", "enemy"},
        {"b.world", "Shards"},
        {"b.name", "B"},
        {"c.name", "C"},
        {"c.position", "0 0 -9000"},
        {"d.hostility", "neutral"},
        {"d.position", "0 7000 0"},
        {"o.position", "9000 0 0"},
        {"o.orientation[0].length > 0.99", "1"},
        {"h.position", "0 0 9000"},
        {"h.friendlyName", "Big"},
        {"g.position", "0 9000 0"},
        {"hut.onGround", "1"},
        {"1; hut.position = vector(0, 0, 0); result = hut.onGround", "1"}, // it keeps its place on the map
        {"1; hut.position = vector(0, 0, 5000); result = hut.onGround", "0"},
        {"scenario.createObject('Gun', vector(1, 0, 0))", "Invalid equipment type for createObject"},
        {"scenario.createShip('Zeppelin', 'Terna')",
         "invalid parameter #1 type for scenario.createShip (the name "
         "of a type of ships expected)"},
    });
    const std::string gate(game->world->FindObject("Portal")->Model);
    EXPECT_TRUE(FileExists(GAME_FOLDER "/" + gate)) << gate;
}

// They are taken for none, and the log tells the author.
TEST_F(Values, WhoseNamesAreMisspelled) {
    Run("scout = scenario.findObject('Scout'); w = scenario.wing({scout});"
        "scenario.mission.tasks.add('Tea');");
    // An empty line means that nothing may be printed: 'none' is a known formation, and createShip
    // accepts the 'Enemy' that hostility refuses.
    const struct {
        const char *use, *line;
    } cases[] = {
        {"scout.hostility = 'Enemy'", "There is no side called 'Enemy': it should be 'friend' or 'enemy'\n"},
        {"scenario.createShip('Fighter', 'Terna', 'foe')",
         "There is no side called 'foe': it should be 'friend' or 'enemy'\n"},
        {"scenario.createShip('Fighter', 'Terna', 'Enemy')", ""},
        {"w.regroup('clow')", "There is no formation called 'clow'\n"},
        {"w.regroup('none')", ""},
        {"scout.cargo.add('Tee')", "There is no equipment called 'Tee'\n"},
        {"scenario.mission.tasks[0].state = 'dun'",
         "No task is ever 'dun': it is 'active', 'done' or 'failed'\n"},
    };
    for (const auto& [use, line] : cases) {
        // Capturing begins anew for each case, so just this statement's output is compared, to the
        // last newline. GetCapturedStderr also ends it, as the next case needs.
        testing::internal::CaptureStderr();
        Run(std::string(use) + ";");
        EXPECT_EQ(testing::internal::GetCapturedStderr(), line) << use;
    }
}

} // namespace
