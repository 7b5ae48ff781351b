/*
 * Runs the page on which the player picks a protocol and a name, then hosts or joins a game.
 * Opening it makes the session and briefly uses its client to list the protocols. Start checks the
 * input, stores it in the game object and raises requests; it does not connect by itself. Leaving
 * the page deletes the session.
 */
#include "mainmenu/multiplayer_page.h"

#include "engine/core/string_table.h"
#include "game/net/session.h"
#include "game/running_game.h"

namespace {

constexpr std::size_t LongestName = 31;

} // namespace

MultiplayerPage::MultiplayerPage(Menu& menu, MenuKit& kit)
    : MenuPage(menu, kit, "MultiplayerMenu", "multiplayer") {
    build.AddSettingsLook("OptionsMenu", MenuBuilder::WithFrame);
    build.AddButtonRow({{MenuCommand::HostSession, &kit.sounds.cancel},
                        {MenuCommand::JoinSession, &kit.sounds.reset},
                        {MenuCommand::LeaveMultiplayerPage, &kit.sounds.ok}});
    build.AddBackgrounds(2);
    statusLine = build.AddLabels(3)[1];
    statusLine->SetText("");
    protocols = build.AddList<N5wListBox>("List_box_", 0);
    nameBox = build.AddEditBox("edit_box_");
    MenuBuilder::Outline(*nameBox);
    window->line = nameBox;
}

bool MultiplayerPage::OnCommand(int command) {
    switch (command) {
    case MenuCommand::OpenMultiplayerPage:
        OpenPage();
        return true;
    case MenuCommand::HostSession:
    case MenuCommand::JoinSession:
        Start(command == MenuCommand::HostSession);
        return true;
    case MenuCommand::LeaveMultiplayerPage:
        menu.Open(Menu::Page::Main);
        game.DeleteSession();
        return true;
    default:
        return false;
    }
}

void MultiplayerPage::OnFrame(float seconds) { protocols->scrollBar->speed = seconds; }

void MultiplayerPage::OpenPage() {
    menu.Open(Menu::Page::Multiplayer);
    // FillProtocolList uses the session without a check, so it must be made first.
    game.MakeSession();
    FillProtocolList();
}

void MultiplayerPage::FillProtocolList() {
    protocols->Clear();
    // Joining is just a means to get a client that can list the providers, so its events are
    // ignored.
    game.multiplayer.session->Join([](N5nEvent, const N5nEventData&) {});
    // If no client can be created the list stays empty, and Start answers with no_protocol.
    if (N5nClient* client = game.multiplayer.session->GetClient(); client && SUCCEEDED(client->Create())) {
        client->EnumServiceProviders();
        for (DWORD i = 0; i < client->GetServiceProviderCount(); ++i) {
            std::string name;
            client->GetServiceProviderName(i, name);
            // Start hands the selected row's number over as the provider's number, so the rows
            // must keep this order.
            protocols->AddItem(name);
        }
    }
    game.multiplayer.session->Close();
}

std::string MultiplayerPage::FindMistake() const {
    const std::string& name = nameBox->GetText();
    // The first mistake found is the one shown. A name of 31 characters passes, one of 32 is too
    // long.
    return protocols->GetSelection() < 0 ? "no_protocol"
           : name.empty()                ? "no_player_name"
           : name.size() > LongestName   ? "player_name_long"
                                         : "";
}

void MultiplayerPage::Start(bool hosting) {
    statusLine->SetText("");
    game.multiplayer.serviceProvider = protocols->GetSelection();
    if (const std::string mistake = FindMistake(); !mistake.empty()) {
        statusLine->SetText(Localise("menu_multiplayer_error_" + mistake));
        return;
    }
    game.multiplayer.playerName = nameBox->GetText();
    if (hosting)
        game.requests.startScript = "Missions\\Saves\\Deathmatch.n5c";
    game.multiplayer.mode = hosting ? MultiplayerState::HostSession : MultiplayerState::JoinSession;
    game.requests.leaveMenu = game.requests.startWorld = true;
}
