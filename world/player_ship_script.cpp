/*
 * Writes a script statement that sets 'PlayerShip' among the objects of a location. The fixed
 * middle part is ShipRecord; the location's names, the model and the weapons are filled in around
 * it. The location must have its world and its system.
 */
#include "world/player_ship_script.h"

#include "engine/script/native.h"
#include "world/location.h"
#include "world/location_system.h"
#include "world/saved_state.h"
#include "world/ship_info.h"
#include "world/world.h"

namespace {

// Ends within 'Parameters', which is still open: the weapons follow there.
constexpr std::string_view ShipRecord = R"(
	'Brand' => 'PlayerShip',
	'Type' => 'Ship',
	'OnGround' => 0,
	'AsteroidIndex' => 0,
	'Latitude' => -10.99753982617878,
	'Longitude' => 88.30227570296124,
	'Altitude' => 582945.9352172136,
	'Orientation' => quaternion(0.965343, 0.157146, 0.152931, -0.141527),
	'Shield' => 1.005890,
	'Hostility' => 'Friend',
	'Parameters' => {
		'Energy' => 1000,
		'Owner' => 'Player',
		'LinearVelocity' => vector(0, 0, 0),
		'AngularVelocity' => vector(0, 0, 0),
		'Engines' => {0.000000, 0.000000, 0.000000, 0.000000, 0.000000, 0.000000,
			0.000000, 0.000000, 0.000000, 0.000000, 0.000000, 0.000000},
		'AI' => {},
)";

std::string Quote(const N5String& name) { return "'" + std::string(EscapeScriptText(name)) + "'"; }

// The first one: each world has its own.
const dmShipInfo& FindShipType(const dmWorld& world) {
    // Static, because a reference to it is returned when the world has no ships.
    static const dmShipInfo none;
    for (const dmEquipmentInfo& type : world.equipment)
        if (type.kind == EquipmentKind::Ship)
            return static_cast<const dmShipInfo&>(type);
    return none;
}

} // namespace

std::string MakePlayerShipScript(const dmLocation& location) {
    const dmShipInfo& type = FindShipType(*location.world);
    Storage weapons;
    StateWriter(weapons, nullptr)("Weapons", type.Weapons);
    // Of the closing braces, the first ends 'Parameters' and the second the ship, whose opening
    // brace stands before 'Model'.
    return "LocationSystems[" + Quote(location.system->Name) + "]['Locations'][" + Quote(location.Name) +
           "]['Location']['Objects']['PlayerShip'] = {\n\t'Model' => " + Quote(type.Name) + "," +
           std::string(ShipRecord) + "\t\t" + std::string(weapons.Text()) + "\n\t}\n};\n";
}
