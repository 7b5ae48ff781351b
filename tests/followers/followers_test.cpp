/*
 * Plays both ends of one session in two processes. The host's test starts the disabled one as its
 * guest and gives it the application id that both lay out. Chat words keep them in step: after
 * "go" the host leads through the first gate, after "lead" the guest leads back, and after "home"
 * the host leaves. Whoever follows waits until the other is gone from his world before he enters
 * the gate, and both count the ships after each meeting.
 */
#include "engine/script/vm.h"
#include "tests/games/gate_flight.h"
#include "tests/sessions/member.h"

// Two players of a session and the host's wingman fly through gates, one after the other.

namespace {

// All are there, each once, and nobody is inside anybody else.
void MeetAll(Player& player) {
    // Counts by the start of the name and leaves out ships that are on their way out, so that a
    // ship being replaced doesn't count twice.
    const auto count = [](const char* name) {
        return std::ranges::count_if(AllCollection<DynamicShip>::Array, [&](const DynamicShip* ship) {
            const dmLocationObject* const record = ship->GetDescription();
            return record && record->Name.View().starts_with(name) && !ship->IsBeingRemoved();
        });
    };
    const auto areThere = [&] { return count("PlayerShip") == 2 && count("Wingman") == 1; };
    player.WaitUntil(areThere, 200);
    // Having been complete once isn't enough: a double or a loss may show later. The loop stops at
    // the first wrong frame, so the checks below see that state.
    for (int frame = 0; frame < 30 && areThere(); ++frame)
        player.Wait();
    EXPECT_EQ(count("PlayerShip"), 2);
    EXPECT_EQ(count("Wingman"), 1);
    for (const DynamicShip* one : AllCollection<DynamicShip>::Array)
        for (const DynamicShip* other : AllCollection<DynamicShip>::Array)
            if (one != other) {
                // The distance between the centres must exceed both radii together: radii of 20
                // and 30 need more than 50.
                EXPECT_GT((one->GetPosition() - other->GetPosition()).Length(),
                          one->GetRadius() + other->GetRadius())
                    << one->GetDescription()->Name.View() << ", " << other->GetDescription()->Name.View();
            }
}

} // namespace

// Goes after the host, and leads him back.
TEST(OtherSide, DISABLED_Follower) {
    // The guest has a directory of its own, so that relative paths such as guest.png don't meet
    // the host's.
    std::filesystem::create_directories("follower");
    std::filesystem::current_path("follower");
    LayOutMember(OtherProcess::GivenApplication());
    const auto play = [](Player& player) {
        Member guest(player, "guest", "Join");
        MeetAll(player);
        guest.Say("go");
        player.WaitUntil([&] { return !guest.FindOther(); }, 200);
        FlyThrough(player, "Terna Gate", {});
        ArriveAt(player, "Shards");
        MeetAll(player);
        player.WaitUntil([&] { return guest.Hears("host: lead"); }, 200);
        FlyThrough(player, "Shards Gate", {});
        ArriveAt(player, "Terna");
        MeetAll(player);
        player.Photograph("guest.png");
        guest.Say("home");
        // The host's way to the menu, which follows this word, ends the session for the guest too.
        player.WaitUntil([&] { return guest.Game().menu != nullptr; }, 200);
    };
    PlayTarn(play, {.again = true});
}

TEST(Followers, AreNeitherLostNorDoubledInSessions) {
    const GUID id = NewApplication();
    LayOutMember(id);
    const auto play = [&](Player& player) {
        Member host(player, "host", "Host");
        // The wing is there before the guest is started, so he has to learn of a wingman who is
        // older than his visit.
        host.Game().vm->RunString(
            "var friend = scenario.createShip('Ship Kestrel', 'Terna', 'friend', 3, 'Wingman');"
            "friend.position = scenario.playerShip.position + vector(200, 300, 0);"
            "scenario.wing({scenario.playerShip, friend}).regroup('line');");
        OtherProcess guest("OtherSide.DISABLED_Follower", id);
        player.WaitUntil([&] { return host.Hears("guest: go"); }, 200);
        FlyThrough(player, "Terna Gate", {"Wingman"});
        ArriveAt(player, "Shards");
        MeetAll(player);
        host.Say("lead");
        player.WaitUntil([&] { return !host.FindOther(); }, 200);
        FlyThrough(player, "Shards Gate", {"Wingman"});
        ArriveAt(player, "Terna");
        MeetAll(player);
        player.Photograph("host.png");
        player.WaitUntil([&] { return host.Hears("guest: home"); }, 200);
        host.GoToMenu();
        // Checks that fail in the other process don't count in this one; its result brings them
        // over.
        EXPECT_EQ(guest.Wait(), 0);
    };
    EXPECT_EQ(PlayTarn(play, {.again = true}), 0);
}
