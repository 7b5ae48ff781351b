/*
 * Runs a host and its guests within one process and checks what their sessions deliver, refuse and
 * drop. Typically a guest joins, a Talker is registered on one side and its mirror on the other,
 * and the test waits for text in a machine's record. Where something is to be dropped, a harmless
 * message is sent behind it: once that is heard, the earlier data has been dealt with.
 */
#include "tests/net/machine.h"
#include "tests/support/mangler.h"
#include "tests/support/other_process.h"

#include <thread>

TEST(Session, OpensOnceAndClosesOnce) {
    Machine machine(NewApplication());
    const N5nTransportCallback nobody = [](N5nEvent, const N5nEventData&) {};
    EXPECT_EQ(machine.session.Close(), DPNERR_UNINITIALIZED);
    EXPECT_EQ(machine.session.SendUserData(Bytes("hello")), DPNERR_UNINITIALIZED);
    EXPECT_EQ(machine.session.Join(nobody), S_OK);
    EXPECT_EQ(machine.session.Host(nobody), DPNERR_ALREADYINITIALIZED);
    EXPECT_EQ(machine.session.GetServer(), nullptr);
    EXPECT_EQ(machine.session.GetClient()->EnumHosts("", 0), DPNERR_UNINITIALIZED) << "not created yet";
    EXPECT_EQ(machine.session.Close(), S_OK);

    Talker ship(machine.heard);
    EXPECT_EQ(machine.session.RegisterNetObject(ship), -1) << "without a block of ids";
    EXPECT_EQ(ship.GetSession(), nullptr);
}

TEST(Session, ObjectsSpeakToTheirMirrors) {
    const GUID application = NewApplication();
    Machine host(application), guest(application);
    host.Host();
    Talker ship(host.heard);
    ASSERT_EQ(host.session.RegisterNetObject(ship), 0);
    // Heard without a Poll: registering gives the first notice by itself, with player 0. The 2
    // further down is the guest's player id, which differs from its peer index 1: the index
    // belongs to its block of ids, the player id is what packets are addressed to.
    EXPECT_EQ(host.heard, "(meet 0)");
    EXPECT_TRUE(ship.IsLocal());
    guest.Join();
    EXPECT_EQ(guest.session.GetPeerIndex(), 1);
    EXPECT_TRUE(host.WaitFor("(meet 2)"));

    Talker mirror(guest.heard);
    guest.session.RegisterRemoteObject(0, mirror);
    EXPECT_FALSE(mirror.IsLocal());
    ship.Send(Bytes("turn left"));
    ship.Send(Bytes("turn right"));
    host.session.FlushPacket();
    EXPECT_TRUE(guest.WaitFor("(turn left)(turn right)"));
    mirror.Send(Bytes("a hit"));
    guest.session.FlushPacket();
    EXPECT_TRUE(host.WaitFor("(a hit)"));

    // A frame with more than fits into one packet.
    const std::string large(30000, 'x');
    // Three messages of 30001 bytes make 90003 together, so the frame has to be split.
    for (const char* end : {"1", "2", "3"})
        ship.Send(Bytes(large + end));
    ship.Send(Bytes(large + large));
    ship.Send(Bytes("after"));
    host.session.FlushPacket();
    // The message of 60000 bytes never arrives: x3 is followed directly by "after". One message
    // that is too large is dropped without harm to the next.
    EXPECT_TRUE(guest.WaitFor("x1)("));
    EXPECT_TRUE(guest.WaitFor("x3)(after)"));

    // The ship comes back as a new object, which hears what is still on its way. The old one hears no more.
    std::string heard;
    Talker again(heard);
    ship.Send(Bytes("I am back"));
    host.session.FlushPacket();
    // Sent behind the flushed message, so hearing it means that the earlier one has been handed
    // out too.
    host.session.SendUserData(Bytes("all sent"));
    SleepMilliseconds(200); // the message waits for the guest's main thread
    // Takes the place of mirror at id 0 while the message is still queued. The receiver is looked
    // up at delivery, which is why the new object hears it.
    guest.session.RegisterRemoteObject(0, again);
    EXPECT_TRUE(guest.WaitFor("[host: all sent]"));
    EXPECT_EQ(heard, "(I am back)");
    EXPECT_EQ(mirror.GetSession(), nullptr);
    EXPECT_EQ(guest.session.DetachRemoteObject(0), &again);
    EXPECT_EQ(guest.session.DetachRemoteObject(0), nullptr);
    EXPECT_EQ(host.session.UnregisterNetObject(ship), &ship);
    EXPECT_TRUE(host.WaitFor("(bye)"));
    EXPECT_EQ(host.session.UnregisterNetObject(ship), nullptr);
}

TEST(Session, MessagesForObjectsThatAreGoneAreDropped) {
    const GUID application = NewApplication();
    Machine host(application), guest(application);
    host.Host();
    guest.Join();
    auto ship = std::make_unique<Talker>(host.heard);
    ASSERT_EQ(host.session.RegisterNetObject(*ship), 0);
    Talker mirror(guest.heard);
    guest.session.RegisterRemoteObject(0, mirror);
    mirror.Send(Bytes("too late"));
    guest.session.FlushPacket();
    guest.session.SendUserData(Bytes("all sent"));
    SleepMilliseconds(200); // the message waits for the host's main thread
    // Destroyed without being unregistered, while a message for its id is queued. The destruction
    // itself has to take it out of the session, or Poll would call a dead object.
    ship.reset();
    EXPECT_TRUE(host.WaitFor("[guest: all sent]"));
    EXPECT_EQ(host.heard.find("too late"), std::string::npos);
}

TEST(Session, ABlockHas1024Ids) {
    Machine host(NewApplication());
    host.Host();
    std::vector<std::unique_ptr<N5nNetObject>> objects;
    for (int i = 0; i < 1024; ++i) {
        objects.push_back(std::make_unique<N5nNetObject>());
        ASSERT_EQ(host.session.RegisterNetObject(*objects.back()), i);
    }
    N5nNetObject another;
    EXPECT_EQ(host.session.RegisterNetObject(another), -1);
    objects[500].reset();
    // The ids from 0 to 1023 were all taken, so the freed 500 is the one that can be given.
    EXPECT_EQ(host.session.RegisterNetObject(another), 500);
}

TEST(Session, DataReachesTheOthersAndSaysWhetherTheHostSentIt) {
    const GUID application = NewApplication();
    Machine host(application), first(application), second(application);
    host.Host();
    first.Join();
    second.Join();
    first.session.SendUserData(Bytes("hello"));
    EXPECT_TRUE(host.WaitFor("[guest: hello]"));
    EXPECT_TRUE(second.WaitFor("[guest: hello]"));
    host.session.SendUserData(Bytes("welcome"));
    EXPECT_TRUE(first.WaitFor("[host: welcome]"));
    // The 2 addresses the first guest alone; without a number the data goes to the others.
    second.session.SendUserData(Bytes("psst"), 2);
    second.session.SendUserData(Bytes("done"));
    EXPECT_TRUE(first.WaitFor("[guest: psst][guest: done]"));
    EXPECT_TRUE(host.WaitFor("[guest: done]"));
    EXPECT_EQ(host.heard.find("psst"), std::string::npos);
    EXPECT_EQ(first.heard.find("hello"), std::string::npos) << "its own words";

    host.session.Close();
    EXPECT_TRUE(first.WaitFor("[over]"));
}

TEST(Session, PlayersCannotSpeakForTheHost) {
    const GUID application = NewApplication();
    Machine host(application), guest(application);
    host.Host();
    guest.Join();
    Talker ship(host.heard);
    host.session.RegisterNetObject(ship);

    const auto send = [&](const N5nPacket& packet) {
        guest.session.GetClient()->SendToServer(packet.Bytes(), DPNID_ALL_PLAYERS_GROUP);
    };
    // Both records are the host's to send. Taken at their word, they would give the host another
    // block and announce a player 77.
    send({0, {N5nRecord::IdBlock, NumberBytes(77)}});
    send({0, {N5nRecord::Notice, NumberBytes(77)}});
    N5nPacket posing(0, {N5nRecord::UserData, Bytes("obey")});
    std::vector<BYTE> marked(posing.Bytes().begin(), posing.Bytes().end());
    // The packet now claims to come from the host, yet it must be heard as "guest": the mark isn't
    // believed. As the last one sent, it also shows that the two before it have come in.
    MarkSender(marked, true);
    guest.session.GetClient()->SendToServer(marked, DPNID_ALL_PLAYERS_GROUP);
    EXPECT_TRUE(host.WaitFor("[guest: obey]"));
    EXPECT_EQ(host.session.GetPeerIndex(), 0);
    EXPECT_EQ(host.heard.find("meet 77"), std::string::npos);
}

TEST(Session, DamagedPacketsAreDropped) {
    const GUID application = NewApplication();
    Machine host(application), guest(application);
    host.Host();
    guest.Join();
    Talker ship(host.heard), mirror(guest.heard);
    host.session.RegisterNetObject(ship);
    guest.session.RegisterRemoteObject(0, mirror);

    const N5nPacket noBlock(0, {N5nRecord::IdBlock, NumberBytes(0x7FFFFFFF)});
    host.session.GetServer()->SendTo(noBlock.Bytes(), 2, 0);
    host.session.SendUserData(Bytes("whose?"));
    EXPECT_TRUE(guest.WaitFor("[host: whose?]"));
    EXPECT_EQ(guest.session.GetPeerIndex(), 1) << "no ids begin there";

    // An object message begins with the id in 4 bytes. The first record is for id 0 and says
    // "turn"; the last has an id that no object here has, and no text.
    N5nPacket packet(0, {N5nRecord::ObjectMessage, Bytes(std::string(4, '\0') + "turn")});
    packet.Add({N5nRecord::UserData, Bytes("hello")});
    packet.Add({N5nRecord::ObjectMessage, NumberBytes(0x7FFFFFFF)});
    const MangledBytes sound(packet.Bytes().begin(), packet.Bytes().end());
    ASSERT_EQ(ReadPacket(sound)->size(), 3u);

    // By a guest to the host, and by a host to its guests.
    int sent = 0;
    MangleBytes(sound, [&](const MangledBytes& damaged) {
        const auto records = ReadPacket(damaged);
        std::size_t bytes = N5nPacket::HeaderSize;
        // What ReadPacket accepts must account for every byte: the packet's header, then a header
        // and a payload for each record. A damaged length must neither hide bytes nor reach past
        // the end.
        for (const N5nRecord& record : records.value_or(std::vector<N5nRecord>()))
            bytes += N5nPacket::RecordHeaderSize + record.payload.size();
        EXPECT_TRUE(!records || bytes == damaged.size());
        guest.session.GetClient()->SendToServer(damaged, DPNID_ALL_PLAYERS_GROUP);
        host.session.GetServer()->SendTo(damaged, 2, 0);
        if (++sent % 50 == 0)
            SleepMilliseconds(1);
    });
    guest.session.SendUserData(Bytes("still here"));
    EXPECT_TRUE(host.WaitFor("[guest: still here]"));
    host.session.SendUserData(Bytes("so am I"));
    EXPECT_TRUE(guest.WaitFor("[host: so am I]"));
}

// The main thread makes and deletes objects while messages and newcomers arrive on other threads.
TEST(Session, ObjectsComeAndGoDuringTheTraffic) {
    const GUID application = NewApplication();
    Machine host(application), guest(application);
    host.Host();
    guest.Join();
    std::atomic<bool> ending = false;
    std::thread traffic([&] {
        while (!ending) {
            // 50 messages of 8 bytes each, for ids 0 to 49: the range in which each round's ships
            // are registered.
            N5nPacket packet;
            for (DWORD id = 0; id < 50; ++id) {
                std::vector<BYTE> message = NumberBytes(id);
                message.insert(message.end(), 4, 'x');
                packet.Add({N5nRecord::ObjectMessage, message});
            }
            guest.session.GetClient()->SendToServer(packet.Bytes(), DPNID_ALL_PLAYERS_GROUP);
            SleepMilliseconds(1);
        }
    });
    for (int round = 0; round < 100; ++round) {
        std::vector<std::unique_ptr<Talker>> ships;
        for (int i = 0; i < 50; ++i) {
            ships.push_back(std::make_unique<Talker>(host.heard));
            host.session.RegisterNetObject(*ships.back());
        }
        host.heard.clear();
        SleepMilliseconds(2);
        host.Poll();
    }
    ending = true;
    // The thread uses guest and ending by reference, so it has to be over before they are
    // destroyed.
    traffic.join();
    Talker last(host.heard);
    // The rounds registered 5000 objects. If ids weren't given back, the 1024 of the block would
    // have run out in the 21st round, and this would be -1.
    EXPECT_EQ(host.session.RegisterNetObject(last), 0);
}
