#pragma once

#include "platform/session.h"

#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <random>
#include <string>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>
#include <utility>

// For tests that need a second machine: this program again, playing one of its disabled tests, with the
// application that both sides belong to.
class OtherProcess {
public:
    OtherProcess(const std::string& test, const GUID& application) {
        char text[64];
        std::snprintf(text, sizeof text, "%u %u %u %u", application[0], application[1], application[2],
                      application[3]);
        setenv(Variable, text, 1);
        const std::string filter = "--gtest_filter=" + test;
        id = fork();
        if (id == 0) {
            prctl(PR_SET_PDEATHSIG, SIGKILL); // it doesn't outlive this one
            execl("/proc/self/exe", "test", "--gtest_also_run_disabled_tests", filter.c_str(), nullptr);
            _exit(127);
        }
    }
    ~OtherProcess() { Kill(); }
    OtherProcess(const OtherProcess&) = delete;
    OtherProcess& operator=(const OtherProcess&) = delete;

    void StandStill(bool on) { kill(id, on ? SIGSTOP : SIGCONT); }
    int Wait() { // for its end; 0 when its tests have passed
        int status = -1;
        waitpid(std::exchange(id, -1), &status, 0);
        return status;
    }
    void Kill() {
        if (id > 0) {
            kill(id, SIGKILL);
            waitpid(id, nullptr, 0);
        }
        id = -1;
    }

    // What the other side was given.
    static GUID GivenApplication() {
        GUID id{};
        if (const char* text = std::getenv(Variable))
            std::sscanf(text, "%u %u %u %u", &id[0], &id[1], &id[2], &id[3]);
        return id;
    }

private:
    static constexpr const char* Variable = "TEST_SESSION_APPLICATION";
    pid_t id;
};

// Tests that run at the same time don't find each other.
inline GUID NewApplication() {
    std::random_device random;
    return {random(), random(), random(), random()};
}
