/*
 * Plays a duel between two programs: IsFair hosts in this process and starts Rival in another,
 * with the same application id so that they find each other. They keep in step by chat lines
 * alone: the host sends 'ram me', 'dock' and 'take off', and the rival waits for them in that
 * order, leaving when his game ends. The DISABLED_ prefix keeps Rival out of a plain test run, and
 * his exit code tells the host's side whether his own checks held.
 */
#include "ai/ai_ship.h"
#include "engine/script/vm.h"
#include "game/net/session.h"
#include "ships/ship_docking.h"
#include "tests/sessions/member.h"
#include "world/selection.h"

// Rams the host when he says so, and sits in the harbour for a while.
TEST(OtherSide, DISABLED_Rival) {
    std::filesystem::create_directories("rival");
    std::filesystem::current_path("rival");
    LayOutMember(OtherProcess::GivenApplication());
    const auto play = [](Player& player) {
        Member rival(player, "rival", "Host"); // a session of his own, though both have the same name
        EXPECT_EQ(rival.Game().multiplayer.session->GetPeerIndex(), 0);
        rival.GoToMenu();
        rival.Enter("Join");
        // Waits for the line or for the end of the game, whichever comes first. True means that
        // his game still runs, so each step can give up early.
        const auto hears = [&](const char* text) {
            player.WaitUntil([&] { return rival.Game().menu || rival.Hears(text); }, 400);
            return !rival.Game().menu;
        };
        if (!hears("host: ram me"))
            return;
        player.WaitUntil([&] { return rival.FindOther() != nullptr; }, 100);
        if (NetShip* const host = rival.FindOther())
            host->OnRammed(nullptr);
        if (!hears("host: dock"))
            return;
        rival.Game().SetInnerObjectByName("Harbour");
        if (!hears("host: take off"))
            return;
        rival.Ship().GetDocking().TakeOff(true, true);
        player.WaitUntil([&] { return rival.Game().menu != nullptr; }, 400);
    };
    EXPECT_EQ(PlayTarn(play, {.again = true}), 0);
}

TEST(Duel, IsFair) {
    const GUID id = NewApplication();
    LayOutMember(id);
    const auto play = [&](Player& player) {
        Member host(player, "host", "Host");
        OtherProcess rival("OtherSide.DISABLED_Rival", id);
        const auto isThere = [&] { return host.FindOther() != nullptr; };
        const auto findsRival = [&] {
            // Clearing the selection first keeps an earlier one from passing the check.
            SelectWorldObject(nullptr);
            player.Press(host.Game().actionBindings->FindKeyForAction(Action::SelectEnemy));
            return isThere() && GetSelectedWorldObject() == host.FindOther()->GetDescription();
        };
        player.WaitUntil(isThere, 200);
        ASSERT_TRUE(isThere());
        player.Wait(20);
        player.Photograph("arrow to the rival.png");
        EXPECT_TRUE(findsRival());

        const Boxes boxes;
        host.Game().vm->RunString("var hasty = scenario.createShip('Ship Kestrel', 'Shards'); trigger event "
                                  "{'type' => 'PlayerConnected', 'ship' => hasty}; hasty.delete();");
        player.Wait(2);
        EXPECT_EQ(boxes.said, "") << "he had gone again before scripts heard of him";

        // Nothing drives him on when he is back.
        host.Ship().GetAI().FlyToPoint(host.Ship().GetPosition() + TVector<double>{0, 0, 1e5});
        // He has to be fast before he is rammed, or the low speed after his return would prove
        // nothing.
        player.WaitUntil([&] { return host.Ship().GetSpeed() > 100; }, 60);
        host.Tell("host: ram me");
        // The loss is awaited before the return: destroyed is false at first, and the second wait
        // alone would end at once.
        player.WaitUntil([&] { return host.Ship().destroyed; }, 100);
        EXPECT_TRUE(host.Ship().destroyed);
        player.WaitUntil([&] { return !host.Ship().destroyed; }, 100);
        player.Wait(30);
        EXPECT_LT(host.Ship().GetSpeed(), 1);
        player.Photograph("back.png");

        // Both are in the same dock, and don't meet there.
        host.Tell("host: dock");
        // The rival leaves the host's scene when he docks, so the host follows only after that.
        player.WaitUntil([&] { return !isThere(); }, 100);
        EXPECT_FALSE(isThere());
        host.Game().SetInnerObjectByName("Harbour");
        player.Wait(20);
        player.Photograph("in the dock.png");
        host.Tell("host: take off");
        player.WaitUntil(isThere, 100);
        host.Ship().GetDocking().TakeOff(true, true);
        player.WaitUntil([&] { return !host.Ship().GetDocking().HoldsShip(); }, 100);
        EXPECT_TRUE(findsRival());
        player.Photograph("outside.png");
        // Leaving has to come before the wait for the other program, which ends when its own game
        // does.
        host.GoToMenu();
        EXPECT_EQ(rival.Wait(), 0);
    };
    EXPECT_EQ(PlayTarn(play, {.again = true}), 0);
}
