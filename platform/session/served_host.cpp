#include "platform/session/served_host.h"
#include "platform/session.h"

#include <enet/time.h>

#include <algorithm>

namespace {

// Datagrams that may be no part of any connection: ENet's hook for them knows nothing but the host.
thread_local const ServedHost::Stranger* strangersListener = nullptr;

int Intercept(ENetHost* host, ENetEvent*) {
    const std::span<const BYTE> datagram(host->receivedData, host->receivedDataLength);
    // No message of ENet's own begins like this.
    if (datagram.size() < 4 || datagram[0] != 0xFF || datagram[1] != 0xFF)
        return 0;
    if (strangersListener && *strangersListener)
        (*strangersListener)(datagram, host->receivedAddress);
    return 1;
}

} // namespace

ServedHost::ServedHost(const ENetAddress* address, std::size_t peers) {
    static const int ready = enet_initialize();
    if (ready != 0)
        return;
    host = enet_host_create(address, peers, 1, 0, 0);
    if (!host)
        return;
    host->maximumPacketSize = DPN_MAX_MESSAGE;
    host->maximumWaitingData = 16 * DPN_MAX_MESSAGE;
    host->intercept = Intercept;
}

void ServedHost::Stop() {
    ending = true;
    if (thread.joinable())
        thread.join();
}

ServedHost::~ServedHost() {
    Stop();
    if (!host)
        return;
    const std::span<ENetPeer> peers(host->peers, host->peerCount);
    for (ENetPeer& peer : peers) {
        if (peer.state == ENET_PEER_STATE_CONNECTED)
            enet_peer_disconnect_later(&peer, 0);
    }
    const auto isThere = [](const ENetPeer& peer) { return peer.state != ENET_PEER_STATE_DISCONNECTED; };
    const enet_uint32 end = enet_time_get() + 500;
    while (std::any_of(peers.begin(), peers.end(), isThere) && ENET_TIME_LESS(enet_time_get(), end)) {
        ENetEvent event;
        if (enet_host_service(host, &event, 20) > 0 && event.type == ENET_EVENT_TYPE_RECEIVE)
            enet_packet_destroy(event.packet);
    }
    // Who is too busy to answer reads it later. Else he would take this one for present until he loses
    // patience.
    for (ENetPeer& peer : peers)
        enet_peer_disconnect_now(&peer, 0);
    enet_host_destroy(host);
}

void ServedHost::Start(Listener newListener, Stranger newStranger, std::function<void()> newPulse) {
    pulse = std::move(newPulse);
    listener = std::move(newListener);
    stranger = std::move(newStranger);
    thread = std::thread([this] { Run(); });
}

void ServedHost::Run() {
    strangersListener = &stranger;
    while (!ending) {
        ENetEvent event;
        bool happened;
        {
            const std::lock_guard guard(lock);
            happened = enet_host_service(host, &event, 0) > 0;
            if (!happened && pulse)
                pulse();
        }
        if (happened) {
            listener(event);
            if (event.type == ENET_EVENT_TYPE_RECEIVE)
                enet_packet_destroy(event.packet);
        } else {
            // Waits without the lock, so that others can send; short, because ENet repeats lost packets in
            // its service only.
            enet_uint32 condition = ENET_SOCKET_WAIT_RECEIVE;
            enet_socket_wait(host->socket, &condition, 5);
        }
    }
}

bool ServedHost::Send(ENetPeer* peer, std::span<const BYTE> data) {
    const std::lock_guard guard(lock);
    ENetPacket* packet = enet_packet_create(data.data(), data.size(), ENET_PACKET_FLAG_RELIABLE);
    if (enet_peer_send(peer, 0, packet) != 0) {
        enet_packet_destroy(packet);
        return false;
    }
    enet_host_flush(host);
    return true;
}

void ServedHost::Answer(ENetAddress to, std::span<const BYTE> datagram) {
    const ENetBuffer buffer{const_cast<BYTE*>(datagram.data()), datagram.size()};
    enet_socket_send(host->socket, &to, &buffer, 1);
}

// A busy computer may stand still for ten seconds, and nobody has left.
void WatchPeer(ENetPeer* peer) {
    constexpr enet_uint32 attempts = 8, patience = 12000, most = 20000; // milliseconds
    enet_peer_timeout(peer, attempts, patience, most);
}
