/*
 * Lets a host play with guests that live in processes of their own and are killed without a
 * farewell. The DISABLED test is the guest's side: a normal run skips it, and OtherProcess is
 * given its name to start it. Both sides meet by the same application GUID.
 */
#include "tests/net/machine.h"
#include "tests/support/other_process.h"

// Announces its ship and lets it speak until the process is killed.
TEST(OtherSide, DISABLED_Guest) {
    Machine guest(OtherProcess::GivenApplication());
    guest.Join();
    Talker ship(guest.heard);
    const std::int32_t id = guest.session.RegisterNetObject(ship);
    guest.session.SendUserData(Bytes("ship " + std::to_string(id)));
    // 3000 rounds of 20 ms end the guest after about a minute if nobody kills it.
    for (int i = 0; i < 3000; ++i) {
        ship.Send(Bytes("flying"));
        guest.session.FlushPacket();
        guest.Poll();
        if (guest.heard.find("(well done)") != std::string::npos)
            guest.session.SendUserData(Bytes("thanks"));
        SleepMilliseconds(20);
    }
}

TEST(Processes, PlayTogetherUntilOneDies) {
    const GUID application = NewApplication();
    Machine host(application);
    host.Host();
    for (int player = 1; player <= 2; ++player) { // the second comes after the first one's death
        // The dead guest's block isn't given out again: the second guest's ship gets 2 *
        // BlockSize.
        const std::int32_t id = player * N5nSession::BlockSize;
        OtherProcess guest("OtherSide.DISABLED_Guest", application);
        ASSERT_TRUE(host.WaitFor("[guest: ship " + std::to_string(id) + "]"));
        Talker mirror(host.heard);
        host.session.RegisterRemoteObject(id, mirror);
        EXPECT_TRUE(host.WaitFor("(flying)"));
        mirror.Send(Bytes("well done"));
        host.session.FlushPacket();
        EXPECT_TRUE(host.WaitFor("[guest: thanks]"));
        guest.Kill();
    }
    EXPECT_EQ(host.session.SendUserData(Bytes("anybody?")), S_OK);
    EXPECT_TRUE(host.WaitUntil([&] { return host.session.GetServer()->IsInvalidPlayer(2); }));
}
