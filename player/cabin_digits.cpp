/*
 * Turns the state of the ship into numbered picture cells for the cockpit's nodes. ReadCabin
 * gathers the readings once and brings most of them into range, and FindCells turns them into
 * pairs of node and cell without looking at the ship again. A node that has nothing to show is
 * missing from that list, so ListCellNodes gives the full set against which a caller can tell
 * which nodes are dark.
 */
#include "player/cabin_digits.h"

#include "game/running_game.h"
#include "objects/location.h"
#include "player/marks.h"
#include "player/ship_tarn.h"
#include "world/location.h"
#include "world/position.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <span>

namespace {

// Of the picture of digits. The digits begin in the fourth row.
enum Sign { East, North, South, West, MetresPerSecond, KilometresPerSecond, Metres, Kilometres, Zero = 24 };

// Digits stand from the highest place to the lowest, since AddNumber fills them from the end.
// FindCells names the nodes of Others one by one, so a node added there must be added here too, or
// ListCellNodes won't know it.
constexpr const char *Speed[] = {"Cifra", "Cifra01", "Cifra02", "Cifra03"},
                     *Altitude[] = {"Cifra04", "Cifra05", "Cifra06", "Cifra07"},
                     *Latitude[] = {"ln01", "ln02", "ln03", "ln04", "ln05", "ln06", "ln07"},
                     *Longitude[] = {"lt01", "lt02", "lt03", "lt04", "lt05", "lt06", "lt07"},
                     *Others[] = {"Km/s",    "Km",     "w",    "w01", "Power",
                                  "Power L", "Energy", "Fuel", "Oxy", "Shield"};

class Cells {
public:
    void Add(const char* node, int cell) { all.push_back({node, cell}); }

    // From the right, without zeros before it.
    void AddNumber(std::span<const char* const> digits, int number) {
        // The last digit is written even for 0, the others only while something is left of the
        // number. 305 on the four nodes of Speed gives Cifra03 cell 29, Cifra02 cell 24 and
        // Cifra01 cell 27, and Cifra is left out. The number must not be negative, or its
        // remainders would point to cells before Zero.
        for (std::size_t i = digits.size(); i-- > 0 && (number > 0 || i + 1 == digits.size()); number /= 10)
            Add(digits[i], Zero + number % 10);
    }

    // Metres, or kilometres from ten of them on. What needs more digits isn't shown.
    void AddLength(std::span<const char* const> digits, float metres, const char* unit, Sign small,
                   Sign large) {
        // 9999 metres stay metres, while 12345 become 12 kilometres, as the fraction is cut off
        // below. From ten million metres on, neither digits nor unit are added.
        const bool isLarge = metres >= 10000;
        const float number = isLarge ? metres / 1000 : metres;
        if (number >= 10000)
            return;
        AddNumber(digits, static_cast<int>(number));
        Add(unit, isLarge ? large : small);
    }

    // Degrees, minutes and seconds.
    void AddAngle(std::span<const char* const> digits, double degrees) {
        // Rounded once, before it is split, so that a carry reaches the minutes and degrees:
        // 59.9999 degrees are 216000 seconds and show as 60, 0 and 0, never as 60 seconds.
        const auto seconds = static_cast<int>(std::lround(degrees * 3600));
        AddNumber(digits.first(3), seconds / 3600);
        AddNumber(digits.subspan(3, 2), seconds / 60 % 60);
        AddNumber(digits.subspan(5, 2), seconds % 60);
    }

    // Cell 0 means no thrust and is left out, so anything below a twentieth shows nothing. Half
    // thrust gives cell 10 and full thrust 20.
    void AddThrust(const char* node, float value) {
        if (const int cell = static_cast<int>(value * 20); cell > 0)
            all.push_back({node, cell});
    }
    // Counts the other way round than AddThrust: a full gauge is cell 0 and is shown, 0.75 gives
    // cell 2, and an empty one would be cell 10 and is left out.
    void AddLevel(const char* node, float value) {
        if (const int cell = static_cast<int>((1 - value) * 10); cell < 10)
            all.push_back({node, cell});
    }

    std::vector<CabinCell> all;
};

} // namespace

std::vector<CabinCell> FindCells(const CabinReadings& readings) {
    Cells cells;
    cells.AddLength(Speed, readings.speed, "Km/s", MetresPerSecond, KilometresPerSecond);
    // Without ground the nodes of altitude, latitude and longitude and their units get no cell at
    // all, whatever the readings hold.
    if (readings.hasGround) {
        constexpr double degree = std::numbers::pi / 180;
        const double latitude = readings.latitude / degree, longitude = readings.longitude / degree;
        cells.AddLength(Altitude, readings.altitude, "Km", Metres, Kilometres);
        cells.AddAngle(Latitude, std::abs(latitude));
        cells.Add("w", latitude > 0 ? North : South);
        // Longitude comes as 0 to 360 degrees and is shown as at most 180 to either side: 270
        // becomes 90 with the sign for west.
        cells.AddAngle(Longitude, longitude > 180 ? 360 - longitude : longitude);
        cells.Add("w01", longitude < 180 ? East : West);
    }
    cells.AddThrust("Power", readings.planetaryThrust);
    cells.AddThrust("Power L", readings.orbitalThrust);
    cells.AddLevel("Energy", readings.energy);
    cells.AddLevel("Fuel", readings.fuel);
    cells.AddLevel("Oxy", readings.oxygen);
    cells.AddLevel("Shield", readings.shield);
    return cells.all;
}

// The pointers lead to string literals, so they stay valid for as long as the program runs.
std::vector<const char*> ListCellNodes() {
    std::vector<const char*> nodes;
    for (const std::span<const char* const> some :
         {std::span<const char* const>(Speed), {Altitude}, {Latitude}, {Longitude}, {Others}})
        nodes.insert(nodes.end(), some.begin(), some.end());
    return nodes;
}

// Armour is worn before the hull is, and breaks what lies behind it. It makes up half of what is shown.
float ReadHull(const ShipTarn& ship) {
    // Without nodes the loop doesn't run, so nothing is divided by zero and the armour counts as
    // whole.
    const int nodes = ship.GetDamageNodeCount();
    float worn = 0;
    for (int i = 0; i < nodes; ++i)
        worn += std::min(ship.GetNodeCondition(i), 1.0f) / static_cast<float>(nodes);
    // With a damage ratio of 0.2 and all nodes at 0.5 this is 0.8 * 0.75 = 0.6. Worn armour alone
    // takes away half at most, but a damage ratio of 1 gives 0 whatever the armour is like.
    return std::clamp(1 - ship.GetDamageRatio(), 0.0f, 1.0f) * (1 - 0.5f * worn);
}

CabinReadings ReadCabin(const ShipTarn& ship) {
    const auto thrust = [&](int channel) {
        return std::clamp(ship.GetEngine(channel).GetThrustFraction(), 0.0f, 1.0f);
    };
    // Both the star system and its description may be null; either way there is no ground to show.
    const dmLocation* const location = ship.app.starSystem ? ship.app.starSystem->GetDescription() : nullptr;
    const SphericalPosition place = SphericalPosition::FromPoint(ship.GetPosition());
    CabinReadings readings;
    readings.speed = GetShownSpeed(ship);
    readings.hasGround = location && location->kind == LocationKind::Planet;
    // An altitude below zero is raised to 0, because AddNumber can't write negative numbers.
    readings.altitude = HudDisplayScale(std::max(ship.altitude, 0.0f));
    readings.latitude = place.Latitude;
    readings.longitude = place.Longitude;
    readings.planetaryThrust = thrust(FwdPlanetary);
    readings.orbitalThrust = thrust(FwdOrbital);
    readings.energy = std::clamp(ship.GetWeaponEnergyRatio(), 0.0f, 1.0f);
    readings.fuel = std::clamp(ship.GetFuel(), 0.0f, 1.0f);
    readings.oxygen = std::clamp(1 - ship.GetSystemArmourDamage(LifeSystem), 0.0f, 1.0f);
    readings.shield = ReadHull(ship);
    return readings;
}
