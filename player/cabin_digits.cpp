#include "player/cabin_digits.h"

#include "engine/core/string_table.h"
#include "engine/gui/font.h"
#include "engine/render/texture_loading.h"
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

constexpr const char *Speed[] = {"Cifra", "Cifra01", "Cifra02", "Cifra03"},
                     *Altitude[] = {"Cifra04", "Cifra05", "Cifra06", "Cifra07"},
                     *Latitude[] = {"ln01", "ln02", "ln03", "ln04", "ln05", "ln06", "ln07"},
                     *Longitude[] = {"lt01", "lt02", "lt03", "lt04", "lt05", "lt06", "lt07"};

class Cells {
public:
    void Add(const char* node, int cell) { all.push_back({CabinCell::Digits, node, cell}); }

    // From the right, without zeros before it.
    void AddNumber(std::span<const char* const> digits, int number) {
        for (std::size_t i = digits.size(); i-- > 0 && (number > 0 || i + 1 == digits.size()); number /= 10)
            Add(digits[i], Zero + number % 10);
    }

    // Metres, or kilometres from ten of them on.
    void AddLength(std::span<const char* const> digits, float metres, const char* unit, Sign small,
                   Sign large) {
        constexpr int most = 9999;
        const bool isLarge = metres >= 10000;
        AddNumber(digits, static_cast<int>(std::min(isLarge ? metres / 1000 : metres, float(most))));
        Add(unit, isLarge ? large : small);
    }

    // Degrees, minutes and seconds.
    void AddAngle(std::span<const char* const> digits, double degrees) {
        const auto seconds = static_cast<int>(std::lround(degrees * 3600));
        AddNumber(digits.first(3), seconds / 3600);
        AddNumber(digits.subspan(3, 2), seconds / 60 % 60);
        AddNumber(digits.subspan(5, 2), seconds % 60);
    }

    void AddThrust(const char* node, float value) {
        if (const int cell = static_cast<int>(value * 20); cell > 0)
            all.push_back({CabinCell::Thrust, node, cell});
    }
    void AddLevel(const char* node, float value) {
        if (const int cell = static_cast<int>((1 - value) * 10); cell < 10)
            all.push_back({CabinCell::Level, node, cell});
    }

    std::vector<CabinCell> all;
};

} // namespace

std::vector<CabinCell> FindCells(const CabinReadings& readings) {
    Cells cells;
    cells.AddLength(Speed, readings.speed, "Km/s", MetresPerSecond, KilometresPerSecond);
    if (readings.hasGround) {
        constexpr double degree = std::numbers::pi / 180;
        const double latitude = readings.latitude / degree, longitude = readings.longitude / degree;
        cells.AddLength(Altitude, readings.altitude, "Km", Metres, Kilometres);
        cells.AddAngle(Latitude, std::abs(latitude));
        cells.Add("w", latitude > 0 ? North : South);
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

CabinDigits::CabinDigits(const ShipTarn& ship, const CabinaBase& cabin, const std::string& imagesFolder)
    : ship(ship)
    , cabin(cabin)
    , quads("CabinaDigit") {
    constexpr const char* files[] = {"Digits", "Thrust", "Level"};
    for (std::size_t i = 0; i < pictures.size(); ++i)
        pictures[i].reset(LoadTextureFileAs((imagesFolder + "\\" + files[i] + ".tga").c_str(), 0, 0));
}

std::unique_ptr<CabinDigits> CabinDigits::Make(const ShipTarn& ship, const CabinaBase& cabin,
                                               const std::string& imagesFolder) {
    std::unique_ptr<CabinDigits> digits(new CabinDigits(ship, cabin, imagesFolder));
    const bool isComplete =
        std::ranges::all_of(digits->pictures, [](const auto& picture) { return !!picture; });
    return isComplete ? std::move(digits) : nullptr;
}

CabinReadings CabinDigits::Read() const {
    const auto thrust = [&](int channel) {
        return std::clamp(ship.GetEngine(channel).GetThrustFraction(), 0.0f, 1.0f);
    };
    const dmLocation* const location = ship.app.starSystem ? ship.app.starSystem->GetDescription() : nullptr;
    const SphericalPosition place = SphericalPosition::FromPoint(ship.GetPosition());
    CabinReadings readings;
    readings.speed = ship.GetSpeed();
    readings.hasGround = location && location->kind == LocationKind::Planet;
    readings.altitude = HudDisplayScale(std::max(ship.altitude, 0.0f));
    readings.latitude = place.Latitude;
    readings.longitude = place.Longitude;
    readings.planetaryThrust = thrust(FwdPlanetary);
    readings.orbitalThrust = thrust(FwdOrbital);
    readings.energy = std::clamp(ship.GetWeaponEnergyRatio(), 0.0f, 1.0f);
    readings.fuel = std::clamp(ship.GetFuel(), 0.0f, 1.0f);
    return readings;
}

const CabinPlace& CabinDigits::GetPlace(const char* node) {
    const auto [place, isNew] = places.try_emplace(node);
    if (isNew)
        place->second = cabin.FindPlace(node);
    return place->second;
}

void CabinDigits::Draw() {
    constexpr float size = 1 / 8.f;
    constexpr DWORD light = DevMakeColor(170, 250, 255, 255);
    const std::vector<CabinCell> cells = FindCells(Read());
    DevSetDepthTest(0);
    for (std::size_t picture = 0; picture < pictures.size(); ++picture) {
        for (const CabinCell& cell : cells)
            if (const CabinPlace& place = GetPlace(cell.node); cell.picture == picture && place.width > 0)
                quads.Add({place.x,
                           place.y,
                           place.width,
                           place.height / ScreenQuads::Aspect,
                           0,
                           light,
                           {static_cast<float>(cell.cell % 8) * size,
                            static_cast<float>(cell.cell / 8) * size, size}});
        quads.Draw(pictures[picture].get());
    }
    NameGauges();
    DevSetDepthTest(1);
}

// On their left.
void CabinDigits::NameGauges() {
    constexpr std::pair<const char*, const char*> names[] = {{"Power", "hud_system_planetary"},
                                                             {"Power L", "hud_system_orbital"},
                                                             {"Energy", "hud_sight_energy"},
                                                             {"Fuel", "hud_sight_fuel"}};
    N5fFont* const font = ship.app.font.get();
    if (!font)
        return;
    constexpr DWORD colour = DevMakeColor(80, 190, 205, 230);
    font->BeginBatch();
    for (const auto& [node, name] : names)
        if (const CabinPlace& place = GetPlace(node); place.width > 0) {
            const char* const text = Localise(name);
            font->DrawText(place.x - place.width / 2 - 0.01f - font->GetTextWidth(text),
                           place.y - font->GetHeight() / 2, colour, text);
        }
    DevApplyStagePreset(0);
    font->FlushBatch();
}
