#pragma once

#include "platform/session.h"

#include <enet/enet.h>

#include <atomic>
#include <functional>
#include <string>
#include <thread>
#include <vector>

// Asks for hosts every now and then, on a thread of its own, as long as it lives.
class HostSearch {
public:
    using Found = std::function<void(const DPN_APPLICATION_DESC&, const DPNADDRESS&)>;

    // An empty host name asks the whole neighbourhood.
    HostSearch(const GUID& application, DWORD provider, const std::string& hostName, Found found);
    ~HostSearch();
    HostSearch(const HostSearch&) = delete;
    HostSearch& operator=(const HostSearch&) = delete;

    explicit operator bool() const { return thread.joinable(); } // false: it could not begin

private:
    void Run();
    void Ask(DWORD host);
    void Listen(DWORD milliseconds);

    const GUID application;
    const Found found;
    std::vector<DWORD> asked; // addresses
    ENetSocket socket = ENET_SOCKET_NULL;
    std::atomic<bool> ending = false;
    std::thread thread;
};
