#include "tests/net/machine.h"

#include <csignal>
#include <cstdlib>
#include <sys/wait.h>
#include <unistd.h>

namespace {

constexpr const char* ApplicationVariable = "TEST_NET_APPLICATION";

// This program again, playing the guest below.
class OtherProcess {
public:
    explicit OtherProcess(const GUID& application) {
        char text[64];
        std::snprintf(text, sizeof text, "%u %u %u %u", application[0], application[1], application[2],
                      application[3]);
        setenv(ApplicationVariable, text, 1);
        id = fork();
        if (id == 0) {
            execl("/proc/self/exe", "test", "--gtest_also_run_disabled_tests",
                  "--gtest_filter=OtherSide.DISABLED_Guest", nullptr);
            _exit(127);
        }
    }
    ~OtherProcess() { Kill(); }
    void Kill() {
        if (id > 0) {
            kill(id, SIGKILL);
            waitpid(id, nullptr, 0);
        }
        id = -1;
    }

private:
    pid_t id;
};

} // namespace

// Announces its ship and lets it speak until the process is killed.
TEST(OtherSide, DISABLED_Guest) {
    const char* text = std::getenv(ApplicationVariable);
    GUID application{};
    ASSERT_TRUE(text && std::sscanf(text, "%u %u %u %u", &application[0], &application[1], &application[2],
                                    &application[3]) == 4);
    Machine guest(application);
    guest.Join();
    Ship ship(guest.heard);
    const std::int32_t id = guest.session.RegisterNetObject(ship);
    guest.session.SendUserData(Bytes("ship " + std::to_string(id)));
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
        const std::int32_t id = player * N5nSession::BlockSize;
        OtherProcess guest(application);
        ASSERT_TRUE(host.WaitFor("[guest: ship " + std::to_string(id) + "]"));
        Ship mirror(host.heard);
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
