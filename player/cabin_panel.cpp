#include "player/cabin_panel.h"

#include "app/game_app.h"
#include "engine/core/string_table.h"
#include "engine/gui/font.h"
#include "engine/render/device.h"
#include "engine/render/texture_loading.h"
#include "hudmenus/ship_lamps.h"
#include "objects/physics/body_frame.h"
#include "player/ship_tarn.h"
#include "universe/location.h"
#include "world/location.h"
#include "world/position.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr DWORD Line = DevMakeColor(60, 200, 215, 200), Faint = DevMakeColor(60, 200, 215, 70),
                Text = DevMakeColor(170, 250, 255, 255), Label = DevMakeColor(80, 190, 205, 230),
                Quiet = DevMakeColor(60, 200, 215, 60);
constexpr DWORD SideColours[] = {DevMakeColor(255, 235, 90, 255), DevMakeColor(90, 255, 110, 255),
                                 DevMakeColor(255, 80, 60, 255)};
constexpr float Ranges[] = {3000, 10000, 30000}; // metres
constexpr float RadarX = 0.115f, HorizonX = 0.885f, DiscSize = 0.88f;

TextureHolder LoadPicture(const char* name) {
    return TextureHolder(LoadTextureFile((std::string("Models\\Cabin\\") + name + ".tga").c_str()));
}

} // namespace

std::string FormatAngle(double angle, const char* positive, const char* negative) {
    const int minutes = static_cast<int>(std::abs(angle) * 180 / std::numbers::pi * 60 + 0.5);
    const std::string rest = std::to_string(minutes % 60);
    return std::to_string(minutes / 60) + (rest.size() < 2 ? " 0" : " ") + rest + " " +
           (angle < 0 ? negative : positive);
}

CabinPanel::CabinPanel(ShipTarn& ship)
    : ship(ship)
    , quads("Hud")
    , plain(LoadPicture("plain"))
    , ring(LoadPicture("ring"))
    , dot(LoadPicture("dot")) {}

void CabinPanel::NextRange() { range = (range + 1) % static_cast<int>(std::size(Ranges)); }

float CabinPanel::GetAspect() const {
    const N5fFont::ScreenSize target = N5fFont::GetScreenSize();
    return target.width / target.height;
}

void CabinPanel::AddBox(float x, float y, float width, float height, DWORD colour, float angle) {
    quads.Add({x, y, width, height / ScreenQuads::Aspect, angle, colour});
}

void CabinPanel::AddDisc(float x, float diameter, DWORD colour) {
    AddBox(x, 0.5f, diameter / GetAspect(), diameter, colour);
}

void CabinPanel::Draw() {
    if (!ship.app.font)
        return;
    DevApplyStagePreset(0);
    DevSetDepthTest(0);
    DrawRadar();
    DrawHorizon();
    ship.app.font->BeginBatch();
    DrawFlight();
    DrawBars();
    DrawLamps();
    DevApplyStagePreset(0);
    ship.app.font->FlushBatch();
    DevSetDepthTest(1);
}

// ---- What is near, from above: ahead is up. What is higher or lower stands on a line.

void CabinPanel::DrawRadar() {
    AddDisc(RadarX, DiscSize, Line);
    AddDisc(RadarX, DiscSize / 2, Faint);
    quads.Draw(ring.get());
    if (!ship.IsSystemWorking(NavigationSystem))
        return;
    struct Contact {
        float x, y, height;
        DWORD colour;
    };
    std::vector<Contact> contacts;
    const auto& all = AllCollection<StaticObject>::Array;
    for (std::uint32_t i = 0; i < all.Count(); ++i) {
        const StaticObject& object = *all[i];
        const dmLocationObject* const record = object.GetDescription();
        if (!record || record->flags == 0 || &object == &ship)
            continue;
        const N5mVector way =
            ToBody(ship.GetOrientation(), (object.GetPosition() - ship.GetPosition()).ToFloat()) *
            (1 / Ranges[range]);
        if (way.Length() < 0.95f)
            contacts.push_back({RadarX + way.x * DiscSize / 2 / GetAspect(), 0.5f - way.z * DiscSize / 2,
                                way.y * DiscSize / 2, SideColours[std::clamp(record->Hostility, 0, 2)]});
    }
    for (const Contact& contact : contacts)
        AddBox(contact.x, contact.y - contact.height / 2, 0.002f, std::abs(contact.height), contact.colour);
    quads.Draw(plain.get());
    constexpr float size = 0.055f;
    for (const Contact& contact : contacts)
        AddBox(contact.x, contact.y - contact.height, size / GetAspect(), size, contact.colour);
    AddDisc(RadarX, size, Text);
    quads.Draw(dot.get());
}

// ---- The ground's horizon, as the ship leans

void CabinPanel::DrawHorizon() {
    AddDisc(HorizonX, DiscSize, Line);
    quads.Draw(ring.get());
    const N5mVector up = ToBody(ship.GetOrientation(), ship.GetLocalUp());
    const float level = std::hypot(up.x, up.y), roll = std::atan2(up.x, up.y);
    const float pitch = std::asin(std::clamp(up.z, -1.0f, 1.0f)), down = pitch * 0.55f;
    constexpr float length = 0.62f;
    if (level > 0.05f && std::abs(down) < DiscSize / 2) {
        const float width = 2 * std::sqrt(DiscSize * DiscSize / 4 - down * down);
        // Turned about its own middle, which the quads do in pixels.
        AddBox(HorizonX + std::sin(roll) * down / GetAspect(), 0.5f + std::cos(roll) * down,
               std::min(width, length) / GetAspect(), 0.018f, Text, -roll);
    }
    AddBox(HorizonX - 0.13f / GetAspect(), 0.5f, 0.1f / GetAspect(), 0.02f, SideColours[0]);
    AddBox(HorizonX + 0.13f / GetAspect(), 0.5f, 0.1f / GetAspect(), 0.02f, SideColours[0]);
    quads.Draw(plain.get());
}

// ---- Numbers

void CabinPanel::DrawValue(float y, const char* name, const std::string& value) {
    N5fFont& font = *ship.app.font;
    font.DrawText(0.25f, y, Label, Localise(name));
    font.DrawText(0.50f - font.GetTextWidth(value), y, Text, value);
}

void CabinPanel::DrawFlight() {
    const float line = ship.app.font->GetHeight();
    const auto speed = static_cast<int>(HudDisplayScale(ship.GetSpeed()));
    DrawValue(0.08f, "hud_speed",
              speed < 10000 ? std::to_string(speed) + " " + std::string(units.metresPerSecond)
                            : std::to_string(speed / 1000) + " " + std::string(units.kilometresPerSecond));
    const dmLocation* const location = ship.app.starSystem ? ship.app.starSystem->GetDescription() : nullptr;
    if (!location || location->kind != LocationKind::Planet)
        return;
    DrawValue(0.08f + line, "hud_altitude", std::string(FormatDistance(ship.altitude, units)));
    const SphericalPosition place = SphericalPosition::FromPoint(ship.GetPosition());
    const double longitude = place.Longitude;
    DrawValue(0.08f + 2 * line, "hud_latitude", FormatAngle(place.Latitude, "N", "S"));
    DrawValue(
        0.08f + 3 * line, "hud_longitude",
        FormatAngle(longitude > std::numbers::pi ? longitude - 2 * std::numbers::pi : longitude, "E", "W"));
}

void CabinPanel::DrawBars() {
    const float line = ship.app.font->GetHeight();
    const auto thrust = [&](int channel) {
        return std::clamp(ship.GetEngine(channel).GetThrustFraction(), 0.0f, 1.0f);
    };
    const struct {
        const char* name;
        float value;
    } bars[] = {{"hud_system_planetary", thrust(FwdPlanetary)},
                {"hud_system_orbital", thrust(FwdOrbital)},
                {"hud_sight_fuel", ship.GetFuel()},
                {"hud_sight_energy", std::clamp(ship.GetWeaponEnergyRatio(), 0.0f, 1.0f)}};
    constexpr float left = 0.655f, width = 0.1f;
    float y = 0.08f;
    for (const auto& [name, value] : bars) {
        ship.app.font->DrawText(0.535f, y, Label, Localise(name));
        AddBox(left + width / 2, y + line / 2, width, 0.06f, Quiet);
        AddBox(left + width * value / 2, y + line / 2, width * value, 0.06f, Line);
        y += line;
    }
    quads.Draw(plain.get());
}

// ---- Lamps

void CabinPanel::DrawLamps() {
    N5fFont& font = *ship.app.font;
    float x = 0.25f;
    for (const auto& [name, colour] : FindLitLamps(ship)) {
        const char* const text = Localise(name);
        font.DrawText(x, 0.97f - font.GetHeight(), colour, text);
        x += font.GetTextWidth(text) + 0.015f;
        if (x > 0.7f)
            return;
    }
}
