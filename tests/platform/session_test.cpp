#include "platform/clock.h"
#include "platform/session.h"
#include "platform/session/discovery.h"
#include "platform/threads.h"
#include "tests/support/mangler.h"
#include "tests/support/other_process.h"

#include <enet/enet.h>
#include <gtest/gtest.h>

#include <mutex>

namespace {

// Keeps what a session tells, for a test that waits for it.
class Record {
public:
    DPNMESSAGEHANDLER Handler() {
        return [this](const DPNMSG& message) {
            const std::lock_guard guard(lock);
            if (message.id == DPN_MSGID_ENUM_HOSTS_RESPONSE)
                hosts.push_back({*message.application, message.address});
            else
                lines.push_back(Line(message));
            changed.Set();
        };
    }

    bool Wait(const std::string& line) {
        return WaitUntil([&] {
            const auto found = std::find(lines.begin(), lines.end(), line);
            const bool is = found != lines.end();
            if (is)
                lines.erase(lines.begin(), found + 1);
            return is;
        });
    }

    bool WaitForHost(const std::string& name, DPNADDRESS& address) {
        return WaitUntil([&] {
            for (const auto& [application, from] : hosts) {
                address = from;
                if (application.sessionName == name)
                    return true;
            }
            return false;
        });
    }

    // Looks again after each message, and once in a while without one.
    template <class Condition>
    bool WaitUntil(Condition condition) {
        for (const std::uint32_t begin = TickCount(); TickCount() - begin < 60000; changed.Wait(100)) {
            const std::lock_guard guard(lock);
            if (condition())
                return true;
        }
        return false;
    }

private:
    static std::string Line(const DPNMSG& message) {
        static const char* const names[] = {"joined", "left", "", "got", "over"};
        std::string line = names[message.id];
        if (message.player)
            line += " " + std::to_string(message.player);
        if (message.id == DPN_MSGID_RECEIVE)
            line += ": " + std::string(message.data.begin(), message.data.end());
        return line;
    }

    std::mutex lock;
    Event changed;
    std::vector<std::string> lines;
    std::vector<std::pair<DPN_APPLICATION_DESC, DPNADDRESS>> hosts;
};

std::vector<BYTE> Bytes(const std::string& text) { return {text.begin(), text.end()}; }

} // namespace

// The other side of the tests below: joins the session and answers until it is killed.
TEST(OtherSide, DISABLED_Guest) {
    Record record;
    IDirectPlay8Client client(record.Handler());
    ASSERT_EQ(client.EnumHosts(OtherProcess::GivenApplication(), 1, ""), S_OK);
    DPNADDRESS address;
    ASSERT_TRUE(record.WaitForHost("arena", address));
    ASSERT_EQ(client.Connect(OtherProcess::GivenApplication(), address), S_OK);
    ASSERT_TRUE(record.Wait("got: who are you"));
    client.Send(Bytes("the guest"));
    SleepMilliseconds(60000);
}

TEST(OtherSide, DISABLED_Host) {
    Record record;
    IDirectPlay8Server server(record.Handler());
    ASSERT_EQ(server.Host({.guidApplication = OtherProcess::GivenApplication(), .sessionName = "arena"}, 0),
              S_OK);
    ASSERT_TRUE(record.Wait("joined 1"));
    server.SendTo(1, Bytes("welcome"));
    SleepMilliseconds(60000);
}

TEST(Session, ProcessesFindEachOtherAndTalk) {
    const GUID application = NewApplication();
    Record hostRecord, clientRecord;
    IDirectPlay8Server server(hostRecord.Handler());
    ASSERT_EQ(server.Host({.guidApplication = application, .sessionName = "arena"}, 1), S_OK);
    OtherProcess guest("OtherSide.DISABLED_Guest", application);
    ASSERT_TRUE(hostRecord.Wait("joined 1"));

    // The host's own machine joins like any other.
    IDirectPlay8Client client(clientRecord.Handler());
    ASSERT_EQ(client.EnumHosts(application, 1, ""), S_OK);
    DPNADDRESS address;
    ASSERT_TRUE(clientRecord.WaitForHost("arena", address));
    client.CancelEnumHosts();
    EXPECT_EQ(client.Connect(NewApplication(), address), DPNERR_NOCONNECTION) << "another game";
    ASSERT_EQ(client.Connect(application, address), S_OK);
    ASSERT_TRUE(hostRecord.Wait("joined 2"));
    EXPECT_EQ(server.GetClientInfo(2), S_OK);
    EXPECT_EQ(server.GetClientInfo(3), DPNERR_INVALIDPLAYER);

    const std::string large(51204, 'x');
    EXPECT_EQ(server.SendTo(DPNID_ALL_PLAYERS_GROUP, Bytes("who are you")), S_OK);
    EXPECT_TRUE(hostRecord.Wait("got 1: the guest"));
    EXPECT_TRUE(clientRecord.Wait("got: who are you"));
    EXPECT_EQ(client.Send(Bytes(large)), S_OK);
    EXPECT_TRUE(hostRecord.Wait("got 2: " + large));

    server.Close();
    EXPECT_TRUE(clientRecord.Wait("over"));
    EXPECT_EQ(client.Send(Bytes("hello?")), DPNERR_NOCONNECTION);
}

TEST(Session, SurvivorsNoticeADeath) {
    const GUID application = NewApplication(), otherApplication = NewApplication();
    Record hostRecord, clientRecord;
    IDirectPlay8Server server(hostRecord.Handler());
    ASSERT_EQ(server.Host({.guidApplication = application, .sessionName = "arena"}, 1), S_OK);
    OtherProcess guest("OtherSide.DISABLED_Guest", application);
    OtherProcess host("OtherSide.DISABLED_Host", otherApplication);
    IDirectPlay8Client client(clientRecord.Handler());
    ASSERT_EQ(client.EnumHosts(otherApplication, 0, ""), S_OK);
    DPNADDRESS address;
    ASSERT_TRUE(clientRecord.WaitForHost("arena", address));
    ASSERT_EQ(client.Connect(otherApplication, address), S_OK);
    EXPECT_TRUE(clientRecord.Wait("got: welcome"));
    ASSERT_TRUE(hostRecord.Wait("joined 1"));

    guest.Kill();
    host.Kill();
    EXPECT_TRUE(hostRecord.Wait("left 1"));
    EXPECT_TRUE(hostRecord.WaitUntil([&] {
        return server.SendTo(1, Bytes("gone?")) == DPNERR_INVALIDPLAYER;
    })) << "forgotten as soon as all was told";
    EXPECT_TRUE(clientRecord.Wait("over"));
}

TEST(Session, LosesNobodyWhoseComputerStandsStill) {
    const GUID application = NewApplication();
    Record hostRecord;
    IDirectPlay8Server server(hostRecord.Handler());
    ASSERT_EQ(server.Host({.guidApplication = application, .sessionName = "arena"}, 1), S_OK);
    OtherProcess guest("OtherSide.DISABLED_Guest", application);
    ASSERT_TRUE(hostRecord.Wait("joined 1"));
    guest.StandStill(true);
    SleepMilliseconds(8000);
    guest.StandStill(false);
    SleepMilliseconds(1000);
    EXPECT_EQ(server.SendTo(1, Bytes("still there?")), S_OK);
}

// Else he would see a player who has left until he loses patience with him.
TEST(Session, HearsAGoodbyeAsSoonAsItHasTime) {
    const GUID application = NewApplication();
    Record hostRecord, clientRecord;
    Event isBusy, hasClosed(Event::Manual);
    const DPNMESSAGEHANDLER note = hostRecord.Handler();
    IDirectPlay8Server server([&](const DPNMSG& message) {
        if (message.id == DPN_MSGID_RECEIVE) {
            isBusy.Set();
            hasClosed.Wait(30000);
        }
        note(message);
    });
    ASSERT_EQ(server.Host({.guidApplication = application, .sessionName = "arena"}, 1), S_OK);
    IDirectPlay8Client client(clientRecord.Handler());
    ASSERT_EQ(client.EnumHosts(application, 1, ""), S_OK);
    DPNADDRESS address;
    ASSERT_TRUE(clientRecord.WaitForHost("arena", address));
    ASSERT_EQ(client.Connect(application, address), S_OK);
    client.Send(Bytes("wait"));
    ASSERT_TRUE(isBusy.Wait(30000));
    client.Send(Bytes("and hear this later"));
    client.Close();
    const std::uint32_t closed = TickCount();
    hasClosed.Set();
    EXPECT_TRUE(hostRecord.Wait("left 1"));
    EXPECT_LT(TickCount() - closed, 4000u) << "milliseconds: his patience is longer";
}

// Each of them keeps a place until the host loses patience.
TEST(Session, ThoseWhoSayNothingKeepNobodyOut) {
    const GUID application = NewApplication();
    Record hostRecord, clientRecord;
    IDirectPlay8Server server(hostRecord.Handler());
    ASSERT_EQ(server.Host({.guidApplication = application, .sessionName = "arena"}, 1), S_OK);
    IDirectPlay8Client client(clientRecord.Handler());
    ASSERT_EQ(client.EnumHosts(application, 1, ""), S_OK);
    DPNADDRESS address;
    ASSERT_TRUE(clientRecord.WaitForHost("arena", address));
    client.CancelEnumHosts();

    ENetHost* silent = enet_host_create(nullptr, 64, 1, 0, 0);
    ASSERT_TRUE(silent);
    ENetAddress target{};
    enet_address_set_host_ip(&target, "127.0.0.1");
    target.port = address.port;
    for (int i = 0; i < 64; ++i)
        enet_host_connect(silent, &target, 1, 0);
    HRESULT joined = E_FAIL;
    for (int tries = 0; tries < 40 && joined != S_OK; ++tries) {
        for (ENetEvent event; enet_host_service(silent, &event, 50) > 0;) {
        }
        joined = client.Connect(application, address);
    }
    EXPECT_EQ(joined, S_OK);
    enet_host_destroy(silent);
}

TEST(Session, DropsDamagedDatagrams) {
    const DPN_APPLICATION_DESC application{{1, 2, 3, 4}, {5, 6, 7, 8}, "arena", {9, 0, 0, 0}};
    const std::vector<BYTE> sound = WriteAnswer(application);
    ASSERT_EQ(ReadAnswer(sound)->sessionName, "arena");
    ASSERT_EQ(ReadAnswer(sound)->applicationData, application.applicationData);
    for (std::size_t size = 0; size < sound.size(); ++size)
        EXPECT_FALSE(ReadAnswer({sound.data(), size})) << size;
    MangleBytes(sound, [](const MangledBytes& damaged) {
        if (const auto read = ReadAnswer(damaged)) {
            EXPECT_LE(read->sessionName.size(), DPN_MAX_SESSION_NAME);
        }
        EXPECT_FALSE(IsHello(damaged, {}));
        EXPECT_FALSE(ReadQuestion(damaged));
    });
}
