/*
 * Draws the instruments of the cockpit into the current target: two round dials at the sides, and
 * between them the numbers, bars and lamps. Draw sets up the device and opens a batch of text,
 * which the methods for numbers, bars and lamps then fill, so they rely on being called from
 * there. Everything is read from the ship anew at each call, and what LeftOut names is skipped.
 */
#include "player/cabin_panel.h"

#include "engine/core/string_table.h"
#include "engine/gui/font.h"
#include "engine/render/device.h"
#include "engine/render/texture_loading.h"
#include "game/running_game.h"
#include "objects/location.h"
#include "objects/physics/body_frame.h"
#include "player/cabin_colours.h"
#include "player/ship_lamps.h"
#include "player/ship_tarn.h"
#include "world/location.h"
#include "world/position.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr DWORD Quiet = DevMakeColor(60, 200, 215, 60);
// Both discs are equally far from their edge of the target, 0.115 of its width.
constexpr float RadarX = 0.115f, HorizonX = 0.885f, DiscSize = 0.88f;

} // namespace

std::string FormatAngle(double angle, const char* positive, const char* negative) {
    // Rounded to whole minutes before the split, so that 9.999 degrees become 600 minutes and read
    // "10 00", not "9 60".
    const int minutes = static_cast<int>(std::abs(angle) * 180 / std::numbers::pi * 60 + 0.5);
    const std::string rest = std::to_string(minutes % 60);
    return std::to_string(minutes / 60) + (rest.size() < 2 ? " 0" : " ") + rest + " " +
           (angle < 0 ? negative : positive);
}

// The ship is kept by reference, here and in the dials, and must outlive the panel.
CabinPanel::CabinPanel(ShipTarn& ship, const LeftOut& leftOut)
    : ship(ship)
    , leftOut(leftOut)
    , dials(ship)
    , quads("Hud")
    , plain(LoadTextureFile("Models\\Cabin\\plain.tga")) {}

// Takes the middle of the box, not its corner, and only queues it: nothing is seen before
// quads.Draw.
void CabinPanel::AddBox(float x, float y, float width, float height, DWORD colour) {
    quads.Add({x, y, width, height / ScreenQuads::Aspect, 0, colour});
}

void CabinPanel::Draw() {
    // All that follows uses the font without asking again.
    if (!ship.app.font)
        return;
    DevApplyStagePreset(0);
    DevSetDepthTest(0);
    if (ship.showsRadar)
        dials.DrawRadar(RadarX, 0.5f, DiscSize);
    dials.DrawHorizon(HorizonX, 0.5f, DiscSize);
    ship.app.font->BeginBatch();
    if (!leftOut.flight)
        DrawFlight();
    if (!leftOut.bars)
        DrawBars();
    DrawLamps();
    DevApplyStagePreset(0);
    // The collected text comes out here, after DrawBars has drawn its boxes. The depth test was
    // off for all of this and is on afterwards, whatever it was before.
    ship.app.font->FlushBatch();
    DevSetDepthTest(1);
}

// ---- Numbers

void CabinPanel::DrawValue(float y, const char* name, const std::string& value) {
    N5fFont& font = *ship.app.font;
    font.DrawText(0.25f, y, BoardLabel, Localise(name));
    // Values end at 0.50 whatever their width, so their last digits stand below each other.
    font.DrawText(0.50f - font.GetTextWidth(value), y, BoardText, value);
}

void CabinPanel::DrawFlight() {
    const float line = ship.app.font->GetHeight();
    DrawValue(0.08f, "hud_speed", std::string(FormatSpeed(ship.GetSpeed(), units)));
    const dmLocation* const location = ship.app.starSystem ? ship.app.starSystem->GetDescription() : nullptr;
    if (!location || location->kind != LocationKind::Planet)
        return;
    DrawValue(0.08f + line, "hud_altitude", std::string(FormatDistance(ship.altitude, units)));
    const SphericalPosition place = SphericalPosition::FromPoint(ship.GetPosition());
    // Counted from 0 to a whole turn, while FormatAngle takes its letter from the sign. So more
    // than half a turn becomes negative: 270 degrees turn into -90 and read as 90 W.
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
    constexpr float names = 0.535f, end = 0.765f;
    // All bars begin at the same place, which moves to the right if a translated name needs the
    // room. A name 0.15 wide pushes it to 0.535 + 0.15 + 0.01 = 0.695 and leaves bars of 0.07.
    float left = 0.67f;
    for (const auto& bar : bars)
        left = std::max(left, names + ship.app.font->GetTextWidth(Localise(bar.name)) + 0.01f);
    const float width = end - left;
    float y = 0.08f;
    for (const auto& [name, value] : bars) {
        ship.app.font->DrawText(names, y, BoardLabel, Localise(name));
        // First the bed in full length, then the value over it. The middle of the second box moves
        // with its width, so that both keep the same left edge.
        AddBox(left + width / 2, y + line / 2, width, 0.06f, Quiet);
        AddBox(left + width * value / 2, y + line / 2, width * value, 0.06f, BoardLine);
        y += line;
    }
    quads.Draw(plain.get());
}

// ---- Lamps

void CabinPanel::DrawLamps() {
    N5fFont& font = *ship.app.font;
    float x = 0.25f;
    for (const ShipLamp& lamp : FindLitLamps(ship)) {
        font.DrawText(x, 0.97f - font.GetHeight(), lamp.colour, lamp.text);
        x += font.GetTextWidth(lamp.text) + 0.015f;
        // No lamp begins beyond 0.7 of the width, where it would run towards the horizon. Those
        // that come later in the list are dropped.
        if (x > 0.7f)
            return;
    }
}
