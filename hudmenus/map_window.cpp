/*
 * Runs the window of the star map: radio buttons choose its mode, and a line of text names the
 * player's system and place. ShowPlace keeps the description of the place it showed last, and
 * Refresh compares that with the current one before it draws the chart. So the map follows a
 * flight that goes on while it is open.
 */
#include "hudmenus/map_window.h"

#include "engine/core/string_table.h"
#include "game/menu_commands.h"
#include "game/running_game.h"
#include "hudmenus/flight_menu.h"
#include "hudmenus/star_map.h"
#include "objects/location.h"
#include "world/location.h"
#include "world/location_system.h"

namespace {

constexpr int ModeCount = 3;

}

MapWindow::MapWindow(FlightMenu& menu)
    : MenuWindow(menu, "Map_menu") {
    MenuBuilder::Outline(*frame);
    build.AddWindowPanels();
    build.AddText("text_panel_name_", "text_panel_name_text", MenuWhite);
    map = new Map(game, *build.font, build.layout.GetPlace("windou_"));
    frame->AddChild(map);
    place = build.AddText("text_");
    for (int i = 0; i < ModeCount; ++i)
        modes.push_back(build.AddRowRadioButton(i, HudCommand::FirstMapMode + i));
    build.AddButton("Button_close_window_", {HudCommand::CloseMap, &build.kit.sounds.cancel});
}

void MapWindow::ShowPlace() {
    // Set before SetMode, which writes the text from it. Without a star system it is null and the
    // text stays empty.
    location = game.starSystem ? game.starSystem->GetDescription() : nullptr;
    map->Open();
    SetMode(map->GetMode());
}

void MapWindow::SetMode(int mode) {
    for (int i = 0; i < ModeCount; ++i)
        modes[static_cast<std::size_t>(i)]->SetStateBit(N5wgWindow::Pressed, i == mode);
    map->SetMode(mode);
    place->SetText(location && location->system
                       ? FillIn(Localise("hud_map_here"),
                                std::string(location->system->Text) + ", " + std::string(location->Text))
                       : "");
}

void MapWindow::Refresh(float) {
    // The comparison is of pointers: another description means another place, even if the names
    // are equal. While there is no star system, the last place stays on show.
    if (game.starSystem && game.starSystem->GetDescription() != location) // he has flown on while he reads
        ShowPlace();
    map->DrawChart();
}

bool MapWindow::OnCommand(int command) {
    // The buttons send consecutive commands, so FirstMapMode + 2 chooses mode 2, the last.
    if (command >= HudCommand::FirstMapMode && command < HudCommand::FirstMapMode + ModeCount) {
        SetMode(command - HudCommand::FirstMapMode);
        return true;
    }
    if (command == HudCommand::OpenMap) {
        if (!menu.IsLocked() && !menu.IsMenuActive() && game.playerShip) {
            ShowPlace();
            menu.Open(*this, FlightMenu::GoesOn);
        }
        // The command counts as handled even when the map may not open now.
        return true;
    }
    if (command != HudCommand::CloseMap)
        return false;
    if (menu.IsOpen(*this))
        menu.Close();
    return true;
}
