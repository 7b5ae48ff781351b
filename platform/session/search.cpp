/*
 * Sends the question to the ports of the chosen addresses, listens for a while and begins again
 * until the object is destroyed. The constructor starts the thread last, so a name that can't be
 * resolved or a missing socket leaves no thread, and the object converts to false. The destructor
 * joins the thread before it closes the socket.
 */
#include "platform/session/search.h"
#include "platform/session/discovery.h"

#include <array>

HostSearch::HostSearch(const GUID& application, DWORD provider, const std::string& hostName, Found found)
    : application(application)
    , found(std::move(found)) {
    ENetAddress address{};
    if (hostName.empty() || provider == ThisComputerOnly) {
        // Broadcasts don't reach hosts that are open to this computer only.
        enet_address_set_host_ip(&address, "127.0.0.1");
        asked.push_back(address.host);
        if (provider != ThisComputerOnly)
            asked.push_back(ENET_HOST_BROADCAST);
    } else if (enet_address_set_host(&address, hostName.c_str()) == 0) {
        asked.push_back(address.host);
    } else {
        return;
    }

    socket = enet_socket_create(ENET_SOCKET_TYPE_DATAGRAM);
    if (socket == ENET_SOCKET_NULL)
        return;
    enet_socket_set_option(socket, ENET_SOCKOPT_BROADCAST, 1);
    // Listen reads until nothing is left; on a blocking socket it would hang there, and the
    // destructor with it.
    enet_socket_set_option(socket, ENET_SOCKOPT_NONBLOCK, 1);
    thread = std::thread([this] { Run(); });
}

HostSearch::~HostSearch() {
    ending = true;
    if (thread.joinable())
        thread.join();
    if (socket != ENET_SOCKET_NULL)
        enet_socket_destroy(socket);
}

void HostSearch::Run() {
    while (!ending) {
        for (DWORD host : asked)
            Ask(host);
        // Ten waits of 50 ms make 500 ms in silence, less when datagrams arrive. The short waits
        // let the thread notice ending soon.
        for (int i = 0; i < 10 && !ending; ++i)
            Listen(50);
    }
}

void HostSearch::Ask(DWORD host) {
    std::vector<BYTE> question = WriteQuestion(application);
    const ENetBuffer buffer{question.data(), question.size()};
    for (WORD i = 0; i < Ports; ++i) {
        // Runs from 23700 to 23731.
        const ENetAddress address{host, WORD(FirstPort + i)};
        enet_socket_send(socket, &address, &buffer, 1); // where nobody is, nobody answers
    }
}

void HostSearch::Listen(DWORD milliseconds) {
    enet_uint32 condition = ENET_SOCKET_WAIT_RECEIVE;
    if (enet_socket_wait(socket, &condition, milliseconds) != 0 || condition == 0)
        return;
    std::array<BYTE, 2048> datagram;
    ENetBuffer buffer{datagram.data(), datagram.size()};
    ENetAddress from{};
    int size;
    while (!ending && (size = enet_socket_receive(socket, &from, &buffer, 1)) > 0) {
        const auto answer = ReadAnswer({datagram.data(), std::size_t(size)});
        // A host may answer in each round, so found can hear of the same one many times.
        if (answer && answer->guidApplication == application)
            found(*answer, {from.host, from.port});
    }
}
