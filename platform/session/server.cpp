/*
 * Hosts a session: opens a port, admits peers whose hello names the right application, and passes
 * their messages to the handler under a player id. A peer that has connected carries a time stamp
 * in its data; once admitted it has null there and an entry in players, until its disconnect
 * removes the entry. Events come on the ServedHost's thread, while SendTo may be called from
 * others, so playersLock guards the list.
 */
#include "platform/session.h"
#include "platform/session/discovery.h"
#include "platform/session/served_host.h"

#include <enet/time.h>

#include <algorithm>
#include <random>

namespace {

constexpr std::size_t MostPlayers = 64;
constexpr enet_uint32 LongestSilence = 3000; // milliseconds until somebody says who he is

struct Player {
    DPNID id;
    ENetPeer* peer;
};

// Tries the ports in order, so with 23700 taken the next is 23701; null when none of the 32 opens.
// For the network the address stays zero, which ENet takes for all interfaces.
std::unique_ptr<ServedHost> OpenPort(DWORD provider) {
    ENetAddress address{};
    if (provider == ThisComputerOnly)
        enet_address_set_host_ip(&address, "127.0.0.1");
    for (WORD i = 0; i < Ports; ++i) {
        address.port = FirstPort + i;
        auto host = std::make_unique<ServedHost>(&address, MostPlayers);
        if (*host)
            return host;
    }
    return nullptr;
}

GUID MakeInstanceId() {
    std::random_device random;
    return {random(), random(), random(), random()};
}

} // namespace

struct IDirectPlay8Server::Link {
    DPNMESSAGEHANDLER handler;
    DPN_APPLICATION_DESC application;

    mutable std::mutex playersLock; // comes before the host's own
    std::vector<Player> players;
    // Counted up before use, so the first id is 1 and 0 can mean nobody. Close doesn't reset it,
    // so ids go on through later sessions.
    DPNID lastId = 0;

    std::unique_ptr<ServedHost> host; // the last member: its thread ends before the others go

    void OnEvent(ENetEvent& event);
    void OnMessage(ENetPeer* peer, std::span<const BYTE> message);
    void OnLeave(ENetPeer* peer);
    void Admit(ENetPeer* peer);
    void DropSilentPeers();
    void OnStranger(std::span<const BYTE> datagram, ENetAddress from);
    DPNID IdOf(const ENetPeer* peer) const;
};

DPNID IDirectPlay8Server::Link::IdOf(const ENetPeer* peer) const {
    const std::lock_guard guard(playersLock);
    const auto player =
        std::find_if(players.begin(), players.end(), [&](const Player& p) { return p.peer == peer; });
    return player == players.end() ? 0 : player->id;
}

void IDirectPlay8Server::Link::OnEvent(ENetEvent& event) {
    if (event.type == ENET_EVENT_TYPE_CONNECT) {
        WatchPeer(event.peer);
        // The lowest bit is set so that a time of 0 can't pass for null; 4000 is kept as 4001.
        event.peer->data =
            reinterpret_cast<void*>(std::uintptr_t(enet_time_get()) | 1); // null: has been admitted
    } else if (event.type == ENET_EVENT_TYPE_RECEIVE)
        OnMessage(event.peer, {event.packet->data, event.packet->dataLength});
    else if (event.type == ENET_EVENT_TYPE_DISCONNECT)
        OnLeave(event.peer);
}

void IDirectPlay8Server::Link::OnMessage(ENetPeer* peer, std::span<const BYTE> message) {
    if (const DPNID sender = IdOf(peer)) {
        handler({.id = DPN_MSGID_RECEIVE, .player = sender, .data = message});
    } else if (IsHello(message, application.guidApplication)) {
        Admit(peer);
    } else {
        const std::lock_guard guard(host->lock);
        enet_peer_disconnect(peer, 0);
    }
}

void IDirectPlay8Server::Link::Admit(ENetPeer* peer) {
    DPNID id;
    {
        const std::lock_guard guard(playersLock);
        id = ++lastId;
        peer->data = nullptr;
        // Sent before the player is listed, because the client takes its first packet for the
        // reply to its hello; a message from SendTo in that place would make its Join fail.
        host->Send(peer, WriteWelcome());
        players.push_back({id, peer});
    }
    // After playersLock is released, since a handler that calls SendTo locks it again.
    handler({.id = DPN_MSGID_CREATE_PLAYER, .player = id});
}

void IDirectPlay8Server::Link::OnLeave(ENetPeer* peer) {
    const DPNID id = IdOf(peer);
    if (id == 0)
        return;
    // GetClientInfo still knows the player during this call. The entry goes before the next event
    // is served, so a newcomer in the same ENetPeer isn't taken for him.
    handler({.id = DPN_MSGID_DESTROY_PLAYER, .player = id});
    const std::lock_guard guard(playersLock);
    std::erase_if(players, [&](const Player& player) { return player.id == id; });
}

// Else those who only connect would keep the others out.
void IDirectPlay8Server::Link::DropSilentPeers() {
    // Run calls this with the host's lock held. Taking playersLock here would turn the order of
    // the locks round, so the stamp in data tells who isn't admitted yet.
    for (ENetPeer& peer : std::span(host->host->peers, host->host->peerCount)) {
        const auto since = static_cast<enet_uint32>(reinterpret_cast<std::uintptr_t>(peer.data));
        // A stamp of 4001 runs out once the time is past 7001; ENet's macro also copes with a
        // clock that wraps.
        if (since != 0 && peer.state == ENET_PEER_STATE_CONNECTED &&
            ENET_TIME_GREATER(enet_time_get(), since + LongestSilence)) {
            peer.data = nullptr;
            enet_peer_disconnect(&peer, 0);
        }
    }
}

void IDirectPlay8Server::Link::OnStranger(std::span<const BYTE> datagram, ENetAddress from) {
    // Anything but a well-formed question gives an empty optional, which equals no GUID.
    if (ReadQuestion(datagram) == application.guidApplication)
        host->Answer(from, WriteAnswer(application));
}

IDirectPlay8Server::IDirectPlay8Server(DPNMESSAGEHANDLER handler)
    : link(std::make_unique<Link>()) {
    link->handler = std::move(handler);
}

IDirectPlay8Server::~IDirectPlay8Server() { Close(); }

HRESULT IDirectPlay8Server::Host(const DPN_APPLICATION_DESC& application, DWORD provider) {
    if (link->host)
        return DPNERR_ALREADYINITIALIZED;
    // ReadAnswer has the same limits, so clients would drop the answer of a host that exceeds
    // them.
    if (provider >= ServiceProviders || application.sessionName.size() > DPN_MAX_SESSION_NAME ||
        application.applicationData.size() > DPN_MAX_APPLICATION_DATA)
        return E_INVALIDARG;
    link->application = application;
    // Set before Start, because the host's thread reads the application without a lock.
    link->application.guidInstance = MakeInstanceId();
    link->host = OpenPort(provider);
    if (!link->host)
        return E_FAIL;
    link->host->Start([this](ENetEvent& event) { link->OnEvent(event); },
                      [this](auto datagram, ENetAddress from) { link->OnStranger(datagram, from); },
                      [this] { link->DropSilentPeers(); });
    return S_OK;
}

HRESULT IDirectPlay8Server::SendTo(DPNID id, std::span<const BYTE> data) {
    if (!link->host)
        return DPNERR_UNINITIALIZED;
    if (data.size() > DPN_MAX_MESSAGE)
        return E_INVALIDARG;
    const std::lock_guard guard(link->playersLock);
    // The group counts as known even when nobody is in it.
    bool known = id == DPNID_ALL_PLAYERS_GROUP;
    for (const Player& player : link->players) {
        if (id != DPNID_ALL_PLAYERS_GROUP && player.id != id)
            continue;
        known = true;
        link->host->Send(player.peer, data); // to one who is just being lost it may fail
    }
    return known ? S_OK : DPNERR_INVALIDPLAYER;
}

HRESULT IDirectPlay8Server::GetClientInfo(DPNID id) const {
    const std::lock_guard guard(link->playersLock);
    const bool known = std::any_of(link->players.begin(), link->players.end(),
                                   [&](const Player& player) { return player.id == id; });
    return known ? S_OK : DPNERR_INVALIDPLAYER;
}

const GUID& IDirectPlay8Server::GetInstance() const { return link->application.guidInstance; }

void IDirectPlay8Server::Close() {
    if (link->host)
        link->host->Stop(); // a handler that still runs may send
    link->host.reset();
    // Players still listed get no DPN_MSGID_DESTROY_PLAYER, because ServedHost's destructor
    // doesn't call the listener.
    link->players.clear();
}
