/*
 * Hosts a session over DirectPlay and sends to its players. Create comes before Host. OnMessage,
 * on the transport's threads, keeps the list of players and hands arrivals, departures and data to
 * the callback, which decides what is passed on. SendTo reads the same list, so playersLock guards
 * it.
 */
#include "game/net/server.h"
#include "game/net/packet.h"

N5nServer::N5nServer(const GUID& application, N5nTransportCallback callback)
    : application(application)
    , callback(std::move(callback)) {}

N5nServer::~N5nServer() { Close(); }

void N5nServer::Create() {
    if (!server)
        server = std::make_unique<IDirectPlay8Server>([this](const DPNMSG& message) { OnMessage(message); });
}

HRESULT N5nServer::Host(const std::string& sessionName, DWORD provider,
                        std::span<const BYTE> applicationData) {
    if (!server)
        return DPNERR_UNINITIALIZED;
    return server->Host({.guidApplication = application,
                         .sessionName = sessionName.substr(0, DPN_MAX_SESSION_NAME),
                         .applicationData = {applicationData.begin(), applicationData.end()}},
                        provider);
}

HRESULT N5nServer::SendTo(std::span<const BYTE> data, DPNID destination, DPNID sender) {
    if (!server)
        return DPNERR_UNINITIALIZED;
    // The transport can reach one player or all at once, but leaving somebody out takes a loop:
    // with players 3, 5 and 9 and sender 5, the data goes to 3 and 9.
    if (destination != DPNID_ALL_PLAYERS_GROUP || sender == 0)
        return server->SendTo(destination, data);
    const std::lock_guard guard(playersLock);
    for (DPNID player : players) {
        if (player != sender)
            server->SendTo(player, data);
    }
    return S_OK;
}

// Without a server every player counts as invalid.
bool N5nServer::IsInvalidPlayer(DPNID player) const {
    return !server || server->GetClientInfo(player) == DPNERR_INVALIDPLAYER;
}

GUID N5nServer::GetInstance() const { return server ? server->GetInstance() : GUID(); }

void N5nServer::Close() {
    if (server)
        server->Close();
    // The transport's threads are gone after this, so the list is cleared without the lock.
    server.reset();
    players.clear();
    providers.clear();
}

void N5nServer::OnMessage(const DPNMSG& message) {
    if (message.id == DPN_MSGID_CREATE_PLAYER && !IsInvalidPlayer(message.player)) {
        {
            // The lock ends before the callback, which may call SendTo; that can take the same
            // lock, and a std::mutex can't be taken twice by one thread.
            const std::lock_guard guard(playersLock);
            players.push_back(message.player);
        }
        callback(N5nEvent::PlayerConnected, {.player = message.player});
    } else if (message.id == DPN_MSGID_DESTROY_PLAYER) {
        {
            const std::lock_guard guard(playersLock);
            std::erase(players, message.player);
        }
        callback(N5nEvent::PlayerLeft, {.player = message.player});
    } else if (message.id == DPN_MSGID_RECEIVE && message.data.size() >= 4) {
        // The first four bytes are the destination that SendToServer put there. Of 36 bytes, 32 go
        // on as the packet; messages too short for a destination are dropped.
        callback(N5nEvent::Received, {.player = message.player,
                                      .destination = NumberAt(message.data, 0),
                                      .data = message.data.subspan(4)});
    }
}
