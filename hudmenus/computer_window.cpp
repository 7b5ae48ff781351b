/*
 * Lists what the ship has on board and describes the chosen row and the selected target. The list
 * is filled when the window opens, so later changes on board appear only after it is opened again,
 * while Refresh writes the texts anew each time. Rows and descriptions are added in pairs, and the
 * selected row is the index into the descriptions.
 */
#include "hudmenus/computer_window.h"

#include "engine/core/ini_cache.h"
#include "engine/core/string_table.h"
#include "game/input/action_bindings.h"
#include "game/menu_commands.h"
#include "game/running_game.h"
#include "hudmenus/flight_menu.h"
#include "player/ship_tarn.h"
#include "world/equipment.h"
#include "world/selection.h"
#include "world/ship.h"

namespace {

constexpr DWORD NoteColour = DevMakeColor(80, 175, 151, 255);

bool HasOwnSection() { return IniHasSection(HudMenuFile.name, "BortMenu"); }

std::string DescribeTarget() {
    const dmLocationObject* const target = GetSelectedWorldObject();
    if (!target)
        return Localise("hud_computer_no_target");
    const dmEquipmentInfo* const type = target->typeRecord;
    const N5String& name = target->Brand.IsEmpty() ? target->Name : target->Brand;
    std::string text(name);
    // Texts that are empty or repeat the name are left out, so a target without a type record may
    // have just one line.
    for (const N5String& part :
         {type ? type->ShortName : N5String(), type ? type->Description : N5String(), target->Text})
        if (!part.IsEmpty() && part != name)
            text += "\n" + std::string(part);
    return text;
}

} // namespace

ComputerWindow::ComputerWindow(FlightMenu& menu)
    : MenuWindow(menu, HasOwnSection() ? "BortMenu" : "phone_communication_menu") {
    const bool hasOwn =
        HasOwnSection(); // else it stands in the phone's place, and its texts in that of answers
    MenuBuilder::Outline(*frame);
    build.AddWindowPanels();
    build.AddText("text_panel_name_", "", MenuWhite)->SetText(Localise("hud_computer_hold"));
    build.AddText("text_target_", "text_target_text", MenuWhite);
    list = build.AddList<N5wListBox>(hasOwn ? "List_box_" : "List_box0_", HudCommand::SelectItem);
    MenuBuilder::Tighten(*list);
    nothing = build.AddText("nothing_", "nothing_text", NoteColour);
    about = build.AddText(hasOwn ? "about_" : "List_box1_");
    // Without a section of its own the window has one text for both purposes, and the two pointers
    // are the same.
    target = hasOwn ? build.AddText("target_") : about;
    about->vertical = target->vertical = N5wAlign::Start;
    build.AddButton("Button_close_window_", {HudCommand::CloseComputer, &build.kit.sounds.cancel});
}

void ComputerWindow::Fill() {
    list->Clear();
    descriptions.clear();
    const dmShip* const ship = game.playerShip->GetShipRecord();
    // The list is already empty here, so Refresh shows the note in its place.
    if (!ship)
        return;
    for (const auto* items : {&ship->Upgrades, &ship->Cargo})
        for (std::uint32_t i = 0; i < items->Count(); ++i) {
            const dmItem& item = (*items)[i];
            std::string text(item.Name);
            if (item.Quantity > 1)
                text += "  x " + std::to_string(static_cast<int>(item.Quantity));
            list->AddItem(text);
            const std::string words(item.typeRecord ? item.typeRecord->Description : N5String());
            descriptions.push_back(game.actionBindings->NameInputs(words));
        }
}

void ComputerWindow::Refresh(float seconds) {
    list->scrollBar->speed = seconds;
    list->GetCount() == 0 ? nothing->Show() : nothing->Hide();
    const int row = list->GetSelection();
    target->SetText(DescribeTarget());
    // In a shared text a chosen row overwrites the target just written, and without a row the
    // target stays. With two texts, the one for the row is emptied when none is chosen.
    if (row >= 0 || target != about)
        about->SetText(row >= 0 ? descriptions[static_cast<std::size_t>(row)] : "");
}

bool ComputerWindow::OnCommand(int command) {
    switch (command) {
    case HudCommand::OpenComputer:
        // The command counts as answered even when the window may not open, so it isn't offered to
        // the windows after this one.
        if (!menu.IsLocked() && !menu.IsMenuActive() && game.playerShip) {
            Fill();
            menu.Open(*this, FlightMenu::GoesOn);
        }
        return true;
    case HudCommand::CloseComputer:
        if (menu.IsOpen(*this))
            menu.Close();
        return true;
    default:
        // Selecting needs no work, since Refresh asks the list for its row.
        return command == HudCommand::SelectItem;
    }
}
