/*
 * Builds a script of a single assignment, which puts a fixed ship record under the name
 * 'PlayerShip' among the objects of a location. The path to it is made from the two names, the
 * record is constant text.
 */
#include "app/player_ship_script.h"

#include "engine/script/native.h"

namespace {

// The text closes with its own semicolon and line break, so it must stay the last piece of the
// statement.
constexpr std::string_view ShipRecord = R"({
	'Brand' => 'PlayerShip',
	'Type' => 'Ship',
	'OnGround' => 0,
	'AsteroidIndex' => 0,
	'Latitude' => -10.99753982617878,
	'Longitude' => 88.30227570296124,
	'Altitude' => 582945.9352172136,
	'Orientation' => quaternion(0.965343, 0.157146, 0.152931, -0.141527),
	'Model' => 'Ship Uran',
	'Shield' => 1.005890,
	'Hostility' => 'Friend',
	'Parameters' => {
		'Battarey' => 8.0,
		'Owner' => 'Player',
		'FotonFuel' => 100.000000,
		'IonFuel' => 100.000000,
		'LinearVelocity' => vector(0, 0, 0),
		'AngularVelocity' => vector(0, 0, 0),
		'ShieldLimit' => 1.000000,
		'BattareyLimit' => 8.000000,
		'Engines' => {0.000000, 0.000000, 0.000000, 0.000000, 0.000000, 0.000000,
			0.000000, 0.000000, 0.000000, 0.000000, 0.000000, 0.000000},
		'Weapons' => {
			{'PortNumber' => 0, 'WeaponName' => 'Stilet', 'MissilesLeft' => 0},
			{'PortNumber' => 1, 'WeaponName' => 'Stilet', 'MissilesLeft' => 0},
			{'PortNumber' => 2, 'WeaponName' => 'Stilet', 'MissilesLeft' => 0},
			{'PortNumber' => 3, 'WeaponName' => 'Stilet', 'MissilesLeft' => 0}
		},
		'Damages' => {0.000000, 0.000000, 0.000000, 0.000000, 0.000000, 0.000000, 0.000000},
		'AI' => {}
	}
};
)";

} // namespace

std::string MakePlayerShipScript(std::string_view system, std::string_view location) {
    const auto member = [](std::string_view name) {
        // Escaping keeps a quotation mark within a name from ending the quoted key early.
        return "['" + std::string(EscapeScriptText(name).View()) + "']";
    };
    // For "A" and "B" the script starts with
    // LocationSystems['A']['Locations']['B']['Location']['Objects']['PlayerShip']. Only this last
    // member is assigned; the tables above it are not made here.
    return "LocationSystems" + member(system) + "['Locations']" + member(location) +
           "['Location']['Objects']['PlayerShip'] = " + std::string(ShipRecord);
}
