/*
 * Puts a whole peer of a network session into one object, so that a test can run a host and its
 * guests side by side. What the session's callback reports is queued as tasks, and Poll hands
 * these to ProcessTask, which writes them into heard; Talkers can write there too. The tests then
 * wait for strings in that record.
 */
#pragma once

#include "game/net/session.h"
#include "platform/clock.h"

#include <gtest/gtest.h>

#include <functional>
#include <string>

inline std::vector<BYTE> Bytes(const std::string& text) { return {text.begin(), text.end()}; }
inline std::string Text(std::span<const BYTE> bytes) { return {bytes.begin(), bytes.end()}; }

// A machine that takes part in a session, and what its main thread heard.
class Machine : public N5nTaskManager {
public:
    explicit Machine(const GUID& application)
        : session(application, &number) {
        session.SetTaskManager(this);
    }

    void Host() {
        ASSERT_EQ(session.Host(Owner()), S_OK);
        session.GetServer()->Create();
        ASSERT_EQ(session.GetServer()->Host("arena", 0, Bytes("rules")), S_OK);
        // The host joins its own session as a client, and so gets a peer index like any guest.
        Connect();
    }
    void Join() {
        ASSERT_EQ(session.Join(Owner()), S_OK);
        Connect();
    }

    // Polls before it looks, so a condition that polling fulfils is seen at once. The unsigned
    // difference stays right when the tick count wraps; after 60000 ms it gives up.
    bool WaitUntil(const std::function<bool()>& condition) {
        for (const std::uint32_t begin = TickCount(); TickCount() - begin < 60000; SleepMilliseconds(2)) {
            Poll();
            if (condition())
                return true;
        }
        return false;
    }
    // Cuts the record off behind the match, so successive calls check an order: with "[a][b]",
    // waiting for [b] leaves nothing, and [a] would then time out.
    bool WaitFor(const std::string& line) {
        return WaitUntil([&] {
            const std::size_t at = heard.find(line);
            if (at != std::string::npos)
                heard.erase(0, at + line.size());
            return at != std::string::npos;
        });
    }

    // The session is given the address of number, which is therefore declared before it: made
    // earlier and destroyed later.
    std::int32_t number = 0;
    std::string heard;
    N5nSession session;

protected:
    bool ProcessTask(const N5nTask& task) override {
        heard += task.kind == N5nTask::SessionEnd ? "[over]" : "[" + Text(task.data) + "]";
        return true;
    }

private:
    N5nTransportCallback Owner() {
        return [this](N5nEvent event, const N5nEventData& data) {
            if (event == N5nEvent::SessionEnded)
                Add({N5nTask::SessionEnd, {}});
            else
                Add({N5nTask::UserData, Bytes((data.fromHost ? "host: " : "guest: ") + Text(data.data))});
        };
    }

    void Connect() {
        N5nClient& client = *session.GetClient();
        ASSERT_EQ(client.Create(), S_OK);
        ASSERT_EQ(client.EnumHosts("", 0), S_OK);
        ASSERT_TRUE(WaitUntil([&] { return client.GetFoundHostCount() > 0; }));
        std::string name;
        std::vector<BYTE> rules;
        ASSERT_EQ(client.GetFoundHostName(0, name, &rules), S_OK);
        EXPECT_EQ(name + Text(rules), "arenarules");
        EXPECT_EQ(client.Connect(1), E_INVALIDARG);
        ASSERT_EQ(client.Connect(0), S_OK);
        // Objects can be registered once the index is no longer negative, since their ids come
        // from the peer's block.
        ASSERT_TRUE(WaitUntil([&] { return session.GetPeerIndex() >= 0; }));
    }
};

// An object that notes what it hears in its machine's record.
class Talker : public N5nNetObject {
public:
    explicit Talker(std::string& heard)
        : heard(heard) {}
    void OnMessage(std::span<const BYTE> message) override { heard += "(" + Text(message) + ")"; }
    void OnNotice(DPNID player) override { heard += "(meet " + std::to_string(player) + ")"; }
    void OnUnregister(DPNID) override { heard += "(bye)"; }

private:
    std::string& heard;
};
