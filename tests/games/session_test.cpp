/*
 * Lets a host and a guest, each a process of its own, meet, fight and part in one session. The
 * host's test starts the guest as an OtherProcess that runs the disabled test, and both make the
 * session's name from the same id. Orders travel as chat: the host says a word, and the guest's
 * loop looks for it in the pager's history on each turn. A heard order goes on counting, so fire
 * lasts until rest is heard, and the host's steps depend on their order.
 */
#include "app/net/net_ship.h"
#include "app/net/session.h"
#include "engine/gui/console.h"
#include "engine/gui/edit_box.h"
#include "engine/gui/list_box.h"
#include "mainmenu/commands.h"
#include "mission/scenario.h"
#include "tests/games/pilot.h"
#include "tests/mainmenu/menu_view.h"
#include "tests/support/other_process.h"
#include "world/ship.h"

#include <random>

// Two real programs in one session, whose players come by the menu and talk by the console.

namespace {

class Member : public Pilot, public MenuView {
public:
    Member(Player& player, const char* name, const char* button)
        : Pilot(player)
        , player(player)
        , name(name) {
        // Has to come in the body: by then Pilot has waited for the menu, and the name that Enter
        // types is set.
        Enter(button);
    }

    void Enter(const char* button) {
        Game().menu->Send(MenuCommand::OpenMultiplayerPage); // its button on the main page is off
        player.Wait(2);
        const N5wPoint thisComputer = GetRowPlace(*Find<N5wListBox>(), 0);
        player.Click(thisComputer.x, thisComputer.y);
        player.Click(*Find<N5wEditBox>());
        player.Type(name);
        player.Click(*FindButton(button));
        WaitForGame();
        player.WaitUntil([] { return Ship().IsInScene(); }, 60);
    }
    void GoToMenu() {
        player.Press(Player::Escape);
        player.Click(*FindButton("Main menu"));
        player.WaitUntil([] { return !Game().inGame; });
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
        player.WaitUntil([] { return !Game().console->IsOpen(); }); // it has slid out
    }
    // Compares whole lines, so the speaker belongs to the text: what the host sends with
    // Say("fire") is looked for as "host: fire".
    bool Hears(const std::string& text) const {
        const auto& lines = Game().scenario->pager.GetHistory();
        return std::ranges::find(lines, text) != lines.end();
    }

    // Gives null for a ship that has exploded or is not in the scene, so a killed guest counts as
    // gone until he flies again.
    static NetShip* FindOther() {
        for (DynamicShip* ship : AllCollection<DynamicShip>::Array) {
            auto* const other = dynamic_cast<NetShip*>(ship);
            const dmShip* const record = other && other->IsInScene() ? other->GetShipRecord() : nullptr;
            if (record && !other->IsExploded() && record->Name.View().starts_with("PlayerShip"))
                return other;
        }
        return nullptr;
    }

    void Attack() { // for a frame, from behind
        NetShip* const other = FindOther();
        Ship().triggers.Hold(Weapon::Primary, other != nullptr);
        if (other) {
            // With the other at z = 1000 the ship is put at z = 850, at rest. Calling this every
            // frame keeps it there however the other moves.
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

bool IsDamaged(const Ship& ship) {
    return std::ranges::any_of(ship.GetShipRecord()->DamageNodes,
                               [](const DamageNode& node) { return node.Armour > 0; });
}

// A name of its own keeps the session apart from others on the machine.
void NameSession(const std::string& name) {
    // copy_file throws if its target exists, so the old settings have to go first.
    std::filesystem::remove("game/tarn.ini");
    std::filesystem::copy_file(CONTENT_FOLDER "/files/tarn.ini", "game/tarn.ini");
    std::filesystem::current_path("game"); // settings are remembered by their names from there
    WriteProfileString("./tarn.ini", "Multiplayer", "Session", name);
    std::filesystem::current_path("..");
}

std::string NameOf(const GUID& id) { return std::to_string(id[0]) + std::to_string(id[1]); }

} // namespace

// Does what the host says, until he is killed or the host has gone.
TEST(OtherSide, DISABLED_Guest) {
    std::filesystem::create_directories("guest");
    std::filesystem::current_path("guest");
    LayOutGame();
    NameSession(NameOf(OtherProcess::GivenApplication()));
    PlayTarn(
        [](Player& player) {
            Member guest(player, "guest", "Join");
            // A menu seen here was not opened by the guest's own leaving, since Enter returns only
            // when the menu has gone again.
            while (!guest.Game().menu) {
                if (guest.Hears("host: leave")) {
                    guest.GoToMenu();
                    guest.Enter("Join");
                } else if (guest.Hears("host: fire") && !guest.Hears("host: rest")) {
                    guest.Attack();
                } else {
                    guest.Ship().triggers.LetGo();
                    player.Wait();
                }
            }
            EXPECT_TRUE(guest.Game().menu->IsMultiplayerMenuShown());
            EXPECT_TRUE(guest.Reads("The connection has ended."));
        },
        {.again = true});
}

TEST(Session, IsForFightingAndTalking) {
    const GUID id = NewApplication();
    LayOutGame();
    NameSession(NameOf(id));
    const auto play = [&](Player& player) {
        Member host(player, "host", "Host");
        ASSERT_TRUE(host.Game().session && host.Game().session->GetServer());
        OtherProcess guest("OtherSide.DISABLED_Guest", id);
        const auto comes = [&] { return host.FindOther() != nullptr; };
        const auto isGone = [&] { return host.FindOther() == nullptr; };
        player.WaitUntil(comes, 200);
        ASSERT_TRUE(comes());
        EXPECT_TRUE(host.Hears("guest is here."));

        host.Ship().SetShieldOn(false);
        host.Say("fire");
        player.WaitUntil([&] { return IsDamaged(host.Ship()); }, 60);
        player.Photograph("guest.png");
        host.Say("rest");

        host.Ship().damageCoef = 100;
        player.WaitUntil(
            [&] {
                // Attack lets a frame pass itself, so the ship is looked for again afterwards,
                // when the shot may have told.
                host.Attack();
                return host.FindOther() == nullptr;
            },
            60);
        host.Ship().triggers.LetGo();
        player.WaitUntil([&] { return host.Hears("guest is back."); }, 60);
        player.WaitUntil(comes);

        host.Say("leave");
        // The guest must be seen to go first, or the wait for his return would end at once on the
        // ship that has yet to leave.
        player.WaitUntil(isGone, 60);
        player.WaitUntil(comes, 200);

        // What nobody should send ends nothing.
        std::mt19937 random(1);
        for (BYTE i = 0; i < 200; ++i) {
            // The length runs from 4 to 903, so the four bytes set below always exist. The first
            // goes round from 0 to 5, for example 2 when i is 8, and the fixed seed sends the same
            // bytes in every run.
            std::vector<BYTE> garbage(4 + random() % 900);
            for (BYTE& byte : garbage)
                byte = BYTE(random());
            garbage[0] = i % 6;
            garbage[1] = garbage[2] = garbage[3] = 0;
            host.Game().session->SendUserData(garbage);
        }
        player.Wait(30);
        EXPECT_TRUE(comes());

        // The guest's process ends without going through its menu, and the host's game has to
        // outlast that.
        guest.Kill();
        player.WaitUntil(isGone, 60);
        EXPECT_TRUE(host.Game().inGame && !host.Game().menu);

        OtherProcess last("OtherSide.DISABLED_Guest", id);
        player.WaitUntil(comes, 200);
        host.GoToMenu();
        // The exit code is 0 only if the guest's own checks held, among them the message about the
        // ended connection.
        EXPECT_EQ(last.Wait(), 0);
    };
    EXPECT_EQ(PlayTarn(play, {.again = true}), 0);
}
