#pragma once

#include <cstdint>
#include <memory>
#include <string>

class LiveObject;
class N5nSession;
class N5nTaskManager;

// The game's part in a session with other machines. Without one there is no session.
struct MultiplayerState {
    MultiplayerState();
    ~MultiplayerState();

    // What the menu asked for. The type is another thing: it says what the machines have in common.
    enum Mode { NoSession = 0, HostSession = 1, JoinSession = 2 } mode = NoSession;
    enum Type { SharedWorld = 0, MultiMonitor = 1 };
    int type = SharedWorld;
    int serviceProvider = 0;
    std::string playerName;  // for the others, 31 letters at most
    std::string menuMessage; // why the session is over: the next menu opens with it
    std::int32_t playerNumber = 0;

    std::unique_ptr<N5nTaskManager> manager; // outlives the session
    std::unique_ptr<N5nSession> session;
    bool IsGuest() const; // another machine hosts the session
    bool IsFurtherMonitor() const { return type == MultiMonitor && IsGuest(); }
    LiveObject* followedObject = nullptr; // the host's ship, which a further monitor shows
};
