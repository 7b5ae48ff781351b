/*
 * Drives one player of a multiplayer session for the tests, through the real menu, keyboard and
 * network. Ask only fills in the page and presses the button, while Enter also waits until he is
 * in the game. Say types a line into the console and Tell sends it directly; Hears finds either in
 * the pager's history, which keeps old lines. LayOutMember prepares the folder and settings that
 * the game starts from, so it has to run before a Member is made.
 */
#pragma once

#include "app/net/net_ship.h"
#include "engine/gui/console.h"
#include "engine/gui/edit_box.h"
#include "engine/gui/list_box.h"
#include "engine/gui/script_console.h"
#include "game/net/packet.h"
#include "game/net/session.h"
#include "mainmenu/commands.h"
#include "objects/scenario.h"
#include "ships/ship_parts.h"
#include "tests/games/pilot.h"
#include "tests/mainmenu/menu_view.h"
#include "tests/support/other_process.h"
#include "weaponry/launcher.h"
#include "world/ship.h"
#include "world/world.h"

#include <utility>
#include <vector>

// Somebody who comes into a session by the menu and talks by the console.
class Member : public Pilot, public MenuView {
public:
    Member(Player& player, const char* name)
        : Pilot(player)
        , player(player)
        , name(name) {}
    Member(Player& player, const char* name, const char* button)
        : Member(player, name) {
        Enter(button);
    }

    void Ask(const char* button) {
        Game().menu->Send(MenuCommand::OpenMultiplayerPage); // its button on the main page is off
        player.Wait(2);
        const N5wPoint thisComputer = GetRowPlace(*Find<N5wListBox>(), 0);
        player.Click(thisComputer.x, thisComputer.y);
        player.Click(*Find<N5wEditBox>());
        player.Type(name);
        player.Click(*FindButton(button));
    }
    void Enter(const char* button) {
        Ask(button);
        WaitForGame();
        // A further monitor needn't have a ship in the scene, so either condition ends the wait.
        player.WaitUntil([] { return Game().multiplayer.IsFurtherMonitor() || Ship().IsInScene(); }, 200);
    }
    void GoToMenu() {
        player.Press(Player::Escape);
        player.Click(*FindButton("Main menu"));
        EXPECT_TRUE(Game().inGame) << "it asks whether he wants to leave the others";
        std::this_thread::sleep_for(std::chrono::milliseconds(500)); // this is no double click
        player.Click(*FindButton("Main menu"));
        player.WaitUntil([] { return !Game().inGame; }, 200);
    }

    void Say(const std::string& text) {
        constexpr int console = 41, shift = 42, two = 3;
        player.Press(console);
        InjectInput(InputKind::Keyboard, shift, InputPressed);
        player.Press(two);
        InjectInput(InputKind::Keyboard, shift, 0);
        player.Type("send " + text);
        player.Press(Player::Enter);
        player.Press(console);
        // It has slid out, or went with a game that the other one ended.
        player.WaitUntil([] { return !Game().console || !Game().console->IsOpen(); });
    }
    void Tell(const std::string& text) { // without a console
        // The packet is the number of ChatLine, the text and a closing zero. Tell adds no speaker:
        // Say("fire") is heard as "host: fire", but here the caller writes "host: " himself if it
        // is wanted.
        std::vector<BYTE> line = NumberBytes(NetScriptConsole::ChatLine);
        line.insert(line.end(), text.begin(), text.end());
        line.push_back(0);
        Game().multiplayer.session->SendUserData(line);
    }
    bool Hears(const std::string& text) const { return CountLines(text) > 0; }
    std::ptrdiff_t CountLines(const std::string& text) const {
        // Only whole lines count, so "fire" doesn't match "host: fire".
        return std::ranges::count(Game().scenario->pager.GetHistory(), text);
    }

    // Gives the first ship of another player that is in the scene and whole, or null, as between
    // two lives. The record is asked for only once the ship is known to be in the scene.
    static NetShip* FindOther() {
        for (DynamicShip* ship : AllCollection<DynamicShip>::Array) {
            auto* const other = dynamic_cast<NetShip*>(ship);
            const dmShip* const record = other && other->IsInScene() ? other->GetShipRecord() : nullptr;
            if (record && !other->IsExploded() && record->Name.View().starts_with("PlayerShip"))
                return other;
        }
        return nullptr;
    }

    static NetShip* FindWreckWithRocket() {
        for (DynamicShip* ship : AllCollection<DynamicShip>::Array)
            if (auto* const other = dynamic_cast<NetShip*>(ship);
                other && other->IsExploded() && CountRockets(*other) > 0)
                return other;
        return nullptr;
    }

    // Rounds to whole percents, so that two programs can compare the text although their numbers
    // differ a little. Conditions of 1 and 0.304 with a damage ratio of 0.25 give "100 30 hull
    // 25".
    static std::string DescribeDamage(::Ship& ship) {
        std::string text;
        for (int i = 0; i < ship.GetDamageNodeCount(); ++i)
            text +=
                std::to_string(std::lround(100 * ship.GetParts().damage.system.GetNode(i).GetCondition())) +
                " ";
        return text + "hull " + std::to_string(std::lround(100 * ship.GetDamageRatio()));
    }

    // One that can be fired at once and flies for minutes.
    static void MakeRocketsLast() {
        // This changes the type within this program only, so the other one has to call it too.
        auto& type = dynamic_cast<dmWeaponInfo&>(*Game().world->FindEquipment("Wasp"));
        type.MaxLength = 1e6f;
        type.ReloadTime = type.PackReload = 0;
    }
    void TakeRockets() {
        MakeRocketsLast();
        // The rockets must become the third weapon, since CountRockets and ShootRocketOf look at
        // index 2. The record is filled in first, and ReloadWeapons then makes the weapon from it.
        ShipWeapon& slot = Ship().GetShipRecord()->Weapons.Add();
        slot.PortNumber = 2;
        slot.WeaponName = "Wasp";
        slot.MissilesLeft = 2;
        Ship().ReloadWeapons();
    }
    static int CountRockets(::Ship& ship) {
        const Weapons& weapons = ship.GetWeapons();
        return weapons.Count() > 2 ? weapons[2].GetLiveRocketCount() : 0;
    }
    void ShootRocketOf(::Ship& ship) { // the first one
        auto* const rocket =
            dynamic_cast<RocketProxy*>(dynamic_cast<Launcher&>(ship.GetWeapons()[2]).GetRocket(0));
        if (rocket)
            rocket->OnHit({&Ship(), &Ship().GetWeapons()[0], rocket->GetPosition(), 1});
    }

    void Attack() { // for a frame, from behind
        NetShip* const other = FindOther();
        Ship().triggers.Hold(Weapon::Primary, other != nullptr);
        if (other) {
            // He is put 150 back along z and faces along z again, so the other is straight ahead.
            // This is repeated at each call, as the other moves on.
            Ship().SetPosition(other->GetPosition() - TVector<double>{0, 0, 150});
            Ship().SetOrientation({});
            Ship().SetVelocity({});
        }
        player.Wait();
    }

    Player& player;

private:
    N5wWindow* GetScreen() override { return Game().menu->GetSystem(); }
    const std::string name;
};

inline std::string GetSessionName(const GUID& session) {
    // Two elements of the id are joined without a gap: 12 and 34 give "1234".
    return std::to_string(session[0]) + std::to_string(session[1]);
}

// The folder of a program that finds only those whose session has the same name.
inline void LayOutMember(const GUID& session,
                         const std::vector<std::pair<std::string, std::string>>& settings = {}) {
    LayOutGame();
    // The paths below are relative to the game's folder. The way back at the end leaves the caller
    // where he was.
    std::filesystem::current_path("game");
    WriteProfileString("./tarn.ini", "Multiplayer", "Session", GetSessionName(session));
    for (const auto& [key, value] : settings)
        WriteProfileString("./tarn.ini", "Multiplayer", key, value);
    // Several programs draw at the same time.
    WriteProfileString("./Profiles/Pilot/Settings.ini", "Video", "ScreenWidth", "640");
    WriteProfileString("./Profiles/Pilot/Settings.ini", "Video", "ScreenHeight", "480");
    std::filesystem::current_path("..");
}
