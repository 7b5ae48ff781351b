/*
 * Builds and fills three windows of the flight menu: radar and drift, speed with height and
 * engines, and a plain frame for calls. The constructors make texts and panels from named layout
 * elements once and keep pointers to those that change. From then on Refresh reads the player's
 * ship anew and writes the values in, so no figure of the ship is stored here between two calls.
 */
#include "hudmenus/flight_windows.h"

#include "engine/core/string_table.h"
#include "game/menu_commands.h"
#include "game/running_game.h"
#include "hudmenus/flight_menu.h"
#include "objects/physics/body_frame.h"
#include "objects/physics_settings.h"
#include "player/radar.h"
#include "player/ship_tarn.h"
#include "windows/screen_quads.h"

#include <algorithm>

// ---- The compass

class CompassWindow::Radar final : public N5wgWindow {
public:
    Radar(const RunningGame& game, const N5wRectangle& place)
        : N5wgWindow(0, "Radar", place)
        , game(game) {}

    void OnDraw() override {
        // Places count in hundredths of the screen, while the ball takes its middle and size as
        // parts of the whole: a corner at 80 and a width of 20 give (80 + 10) * 0.01 = 0.9.
        const N5wPoint corner = GetScreenPosition();
        const N5wRectangle& place = GetRectangle();
        DevApplyStagePreset(0);
        ball.Draw(*game.playerShip, (corner.x + place.Width() / 2) * 0.01f,
                  (corner.y + place.Height() / 2) * 0.01f, place.Height() * 0.01f / ScreenQuads::Aspect);
        DevApplyStagePreset(0);
    }

private:
    const RunningGame& game;
    const ::Radar ball;
};

// FindRadarPlace runs in the initialiser list already. It may, because build and frame belong to
// the base class and are ready by then.
CompassWindow::CompassWindow(FlightMenu& menu)
    : MenuDrawer(menu, "compas_radar_menu", HudCommand::ToggleCompass)
    , radar(new Radar(game, FindRadarPlace())) {
    frame->AddChild(radar);
    if (build.layout.HasElement("Axes_"))
        axes.push_back(build.AddPanel("RadarAxisMenuWindow", "Axes_"));
    // Each speed goes into both lists: Refresh writes it through speeds and hides it through axes,
    // together with its label.
    for (int i = 0; i < AxisCount; ++i) {
        axes.push_back(build.AddText(Numbered("axis%d_", i), Numbered("axis%d_text", i)));
        speeds.push_back(build.AddText(Numbered("text%d_", i), Numbered("text%d_text", i), MenuWhite));
        speeds.back()->horizontal = N5wAlign::End;
        axes.push_back(speeds.back());
    }
}

// Counted from the window's corner.
N5wRectangle CompassWindow::FindRadarPlace() {
    MenuLayout& layout = build.layout;
    // The rectangle is filled as left, right, top, bottom. Without a place of its own the radar
    // takes the whole window.
    if (!layout.HasElement("radar_"))
        return {0, frame->GetRectangle().Width(), 0, frame->GetRectangle().Height()};
    return {layout.GetWidth("radar_", "on_screen_left"), layout.GetWidth("radar_", "on_screen_right"),
            layout.GetHeight("radar_", "on_screen_top"), layout.GetHeight("radar_", "on_screen_bottom")};
}

// In air a ship flies where its nose points.
void CompassWindow::Refresh(float seconds) {
    MenuDrawer::Refresh(seconds);
    const ShipTarn& ship = *game.playerShip;
    const auto show = [](N5wWindow& window, bool on) { on ? window.Show() : window.Hide(); };
    show(*radar, ship.showsRadar);
    constexpr float thin = 0.1f;
    const bool drifts = GetGlobalPhysicsMode() == PhysicsMode::Simulator ||
                        game.playerShip->GetEnvironment().airDensity < thin;
    // The velocity is turned into the ship's own axes. The order y, z, x below is up, ahead, right
    // and must match the rows axis0_ to axis2_.
    const N5mVector velocity = ToBody(ship.GetOrientation(), ship.GetVelocity());
    const float values[AxisCount] = {velocity.y, velocity.z, velocity.x};
    for (N5wWindow* window : axes)
        show(*window, drifts);
    for (std::size_t i = 0; i < AxisCount; ++i)
        speeds[i]->SetText(std::to_string(static_cast<int>(values[i])));
}

// ---- Speed, height and engines

SpeedWindow::SpeedWindow(FlightMenu& menu)
    : MenuWindow(menu, "bottom_panel") {
    build.AddPanels({"left_panel0_", "left_panel2_", "right_panel0_", "right_panel2_"});
    // For text_spd this makes the label text_spd_ and the value text_spd1_, which starts empty and
    // is what the caller keeps.
    const auto addRow = [this](const std::string& prefix) {
        build.AddText(prefix + "_", prefix + "_text");
        N5wText* const value = build.AddText(prefix + "1_", "", MenuWhite);
        value->horizontal = N5wAlign::End;
        return value;
    };
    speed = addRow("text_spd");
    altitude = addRow("text_alt");
    orbital = addRow("text_Orbital");
    planetary = addRow("text_Planetary");
    build.AddPanel("Window", "panel0_progress_bar_");
    orbitalStart = build.AddProgressBar("progress_bar_");
}

void SpeedWindow::Refresh(float) {
    const ShipTarn& ship = *game.playerShip;
    speed->SetText(FormatSpeed(GetShownSpeed(ship), units));
    // The order counts: with a collidable the height is 0 whatever altitude holds, and altitude is
    // read only when the ship knows its height.
    altitude->SetText(ship.GetCollidable() ? FormatHeight(0, units).View()
                      : ship.KnowsHeight() ? FormatHeight(ship.altitude, units).View()
                                           : "-");
    // The part is cut, not rounded: 0.456 gives 45 %.
    const auto percent = [&](int channel) {
        return std::to_string(static_cast<int>(100 * ship.GetEngine(channel).GetThrustFraction())) + " %";
    };
    orbital->SetText(percent(FwdOrbital));
    planetary->SetText(percent(FwdPlanetary));
    // The bar follows whichever of the two directions is further.
    orbitalStart->value =
        std::max(ship.GetEngine(FwdOrbital).GetReadiness(), ship.GetEngine(RevOrbital).GetReadiness());
}

// ---- Calls

CommunicatorWindow::CommunicatorWindow(FlightMenu& menu)
    : MenuWindow(menu, "communicator_menu") {
    MenuBuilder::Outline(*frame);
}
