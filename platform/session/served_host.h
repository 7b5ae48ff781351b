#pragma once

#include "platform/types.h"

#include <enet/enet.h>

#include <atomic>
#include <functional>
#include <mutex>
#include <span>
#include <thread>

// One end of the line and the thread that serves it. ENet knows no threads: the lock guards all its calls.
class ServedHost {
public:
    using Listener = std::function<void(ENetEvent& event)>; // without the lock
    using Stranger = std::function<void(std::span<const BYTE> datagram, ENetAddress from)>; // with the lock

    // No host when the port is taken.
    ServedHost(const ENetAddress* address, std::size_t peers);
    ~ServedHost(); // tells all peers and gives what is under way a moment to arrive
    ServedHost(const ServedHost&) = delete;
    ServedHost& operator=(const ServedHost&) = delete;

    explicit operator bool() const { return host != nullptr; }

    // The next event, within the time; false when there was none. Before Start only.
    bool Wait(ENetEvent& event, DWORD milliseconds) {
        return enet_host_service(host, &event, milliseconds) > 0;
    }
    // The pulse comes whenever all that has arrived was heard; with the lock.
    void Start(Listener listener, Stranger stranger = {}, std::function<void()> pulse = {});
    void Stop(); // returns when the listener is through

    // Drops the packet when it can't be sent.
    bool Send(ENetPeer* peer, std::span<const BYTE> data);
    void Answer(ENetAddress to, std::span<const BYTE> datagram);

    std::mutex lock;
    ENetHost* host = nullptr;

private:
    void Run();

    Listener listener;
    Stranger stranger;
    std::function<void()> pulse;
    std::atomic<bool> ending = false;
    std::thread thread;
};

// Peers that fall silent are given up after some seconds.
void WatchPeer(ENetPeer* peer);
