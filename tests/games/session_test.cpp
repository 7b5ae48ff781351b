#include "app/net/net_ship.h"
#include "app/net/session.h"
#include "tests/games/pilot.h"
#include "tests/support/other_process.h"
#include "world/ship.h"

#include <random>

// Two real programs in one session.

namespace {

class Member : public Pilot {
public:
    Member(Player& player, const char* name, GameApp::SessionMode mode)
        : Pilot(player) {
        Game().playerName = name;
        Game().sessionMode = mode;
        Game().serviceProvider = 0; // this computer only
        Game().requests.leaveMenu = Game().requests.startWorld = true;
        WaitForGame();
    }

    static NetShip* FindGuest() {
        for (DynamicShip* ship : AllCollection<DynamicShip>::Array)
            if (auto* other = dynamic_cast<NetShip*>(ship);
                other && other->GetShipRecord() && other->GetShipRecord()->Owner == "guest")
                return other;
        return nullptr;
    }
};

// A name of its own keeps the session apart from others on the machine.
void NameSession(const std::string& name) {
    std::filesystem::remove("game/tarn.ini");
    std::filesystem::copy_file(CONTENT_FOLDER "/files/tarn.ini", "game/tarn.ini");
    std::filesystem::current_path("game"); // settings are remembered by their names from there
    WriteProfileString("./tarn.ini", "Multiplayer", "Session", name);
    std::filesystem::current_path("..");
}

std::string NameOf(const GUID& id) { return std::to_string(id[0]) + std::to_string(id[1]); }

} // namespace

TEST(OtherSide, DISABLED_Guest) {
    std::filesystem::create_directories("guest");
    std::filesystem::current_path("guest");
    LayOutGame();
    NameSession(NameOf(OtherProcess::GivenApplication()));
    PlayTarn(
        [](Player& player) {
            Member guest(player, "guest", GameApp::JoinSession);
            guest.Ship().RequestEngine(FwdPlanetary, true);
            for (;;) { // until the process is killed
                guest.Ship().triggers.Hold(Weapon::Primary, guest.Game().clock.ticks / 30 % 2 == 0);
                player.Wait();
            }
        },
        {.again = true});
}

TEST(Session, ShowsTheShipsOfAllUntilTheyGo) {
    const GUID id = NewApplication();
    LayOutGame();
    NameSession(NameOf(id));
    EXPECT_EQ(
        PlayTarn(
            [&](Player& player) {
                Member host(player, "host", GameApp::HostSession);
                ASSERT_TRUE(host.Game().session && host.Game().session->GetServer());
                OtherProcess guest("OtherSide.DISABLED_Guest", id);
                player.WaitUntil([&] { return host.FindGuest() && host.FindGuest()->IsInScene(); }, 200);
                ASSERT_TRUE(host.FindGuest());
                const TVector<double> first = host.FindGuest()->GetPosition();
                const auto hasMoved = [&] {
                    return host.FindGuest() && (host.FindGuest()->GetPosition() - first).Length() > 30;
                };
                player.WaitUntil(hasMoved, 100);
                host.Ship().SetPosition(host.FindGuest()->GetPosition() + TVector<double>{0, 10, -60});
                player.Wait(3);
                player.Photograph("guest.png");

                // What nobody should send ends nothing.
                std::mt19937 random(1);
                for (BYTE i = 0; i < 200; ++i) {
                    std::vector<BYTE> garbage(4 + random() % 900);
                    for (BYTE& byte : garbage)
                        byte = BYTE(random());
                    garbage[0] = i % 6;
                    garbage[1] = garbage[2] = garbage[3] = 0;
                    host.Game().session->SendUserData(garbage);
                }
                const TVector<double> before = host.FindGuest()->GetPosition();
                player.WaitUntil(
                    [&] {
                        return host.FindGuest() && (host.FindGuest()->GetPosition() - before).Length() > 5;
                    },
                    100);

                guest.Kill();
                player.WaitUntil([&] { return host.FindGuest() == nullptr; }, 60);
                EXPECT_TRUE(host.Game().inGame);
                EXPECT_FALSE(host.Game().menu);
            },
            {.again = true}),
        0);
}
