/*
 * Looks for hosts and keeps one connection to a chosen host, passing what arrives to the handler.
 * Answers to a search come on the HostSearch's thread, messages and the end of the session on the
 * ServedHost's. Connect joins on the caller's thread, a hello against a welcome, and starts the
 * host's thread once that has succeeded.
 */
#include "platform/session.h"
#include "platform/session/discovery.h"
#include "platform/session/search.h"
#include "platform/session/served_host.h"

const std::vector<DPN_SERVICE_PROVIDER_INFO>& EnumServiceProviders() {
    static const std::vector<DPN_SERVICE_PROVIDER_INFO> providers = {
        {{0x7461726E, 0, 0, 1}, "This computer"},
        {{0x7461726E, 0, 0, 2}, "Network"},
    };
    // A row's index is the provider number that EnumHosts takes, so the rows, their order and both
    // constants change together.
    static_assert(ThisComputerOnly == 0 && ServiceProviders == 2);
    return providers;
}

struct IDirectPlay8Client::Link {
    DPNMESSAGEHANDLER handler;
    ENetPeer* server = nullptr;
    std::unique_ptr<HostSearch> search;
    std::unique_ptr<ServedHost> host; // the last members: their threads end before the others go

    bool Join(const GUID& application, const DPNADDRESS& address);
    void OnEvent(ENetEvent& event);
};

namespace {

constexpr DWORD LongestWait = 5000; // milliseconds for each step of joining

} // namespace

// Two waits of 5000 ms each mean that a failure may take 10 seconds. Runs before Start, while no
// other thread serves the host.
bool IDirectPlay8Client::Link::Join(const GUID& application, const DPNADDRESS& address) {
    const ENetAddress to{address.host, address.port};
    server = enet_host_connect(host->host, &to, 1, 0);
    ENetEvent event;
    if (!server || !host->Wait(event, LongestWait) || event.type != ENET_EVENT_TYPE_CONNECT)
        return false;
    WatchPeer(server);
    if (!host->Send(server, WriteHello(application)) || !host->Wait(event, LongestWait) ||
        event.type != ENET_EVENT_TYPE_RECEIVE)
        return false;
    const bool welcome = IsWelcome({event.packet->data, event.packet->dataLength});
    enet_packet_destroy(event.packet);
    return welcome;
}

void IDirectPlay8Client::Link::OnEvent(ENetEvent& event) {
    // The span points into the packet, which ServedHost::Run destroys after this returns; a
    // handler that keeps the data must copy it.
    if (event.type == ENET_EVENT_TYPE_RECEIVE)
        handler({.id = DPN_MSGID_RECEIVE, .data = {event.packet->data, event.packet->dataLength}});
    else if (event.type == ENET_EVENT_TYPE_DISCONNECT)
        handler({.id = DPN_MSGID_TERMINATE_SESSION});
}

IDirectPlay8Client::IDirectPlay8Client(DPNMESSAGEHANDLER handler)
    : link(std::make_unique<Link>()) {
    link->handler = std::move(handler);
}

IDirectPlay8Client::~IDirectPlay8Client() { Close(); }

HRESULT IDirectPlay8Client::EnumHosts(const GUID& application, DWORD provider, const std::string& hostName) {
    if (provider >= ServiceProviders)
        return E_INVALIDARG;
    // Ends the old search's thread first, so none of its answers can come in among the new ones.
    link->search.reset();
    auto found = [this](const DPN_APPLICATION_DESC& host, const DPNADDRESS& address) {
        link->handler({.id = DPN_MSGID_ENUM_HOSTS_RESPONSE, .application = &host, .address = address});
    };
    link->search = std::make_unique<HostSearch>(application, provider, hostName, found);
    return *link->search ? S_OK : E_FAIL;
}

void IDirectPlay8Client::CancelEnumHosts() { link->search.reset(); }

HRESULT IDirectPlay8Client::Connect(const GUID& application, const DPNADDRESS& address) {
    if (link->host)
        return DPNERR_ALREADYINITIALIZED;
    link->host = std::make_unique<ServedHost>(nullptr, 1);
    if (!*link->host || !link->Join(application, address)) {
        // A host left here would make the next Connect return DPNERR_ALREADYINITIALIZED.
        link->host.reset();
        return DPNERR_NOCONNECTION;
    }
    link->host->Start([this](ENetEvent& event) { link->OnEvent(event); });
    return S_OK;
}

HRESULT IDirectPlay8Client::Send(std::span<const BYTE> data) {
    if (!link->host)
        return DPNERR_NOCONNECTION;
    if (data.size() > DPN_MAX_MESSAGE)
        return E_INVALIDARG;
    return link->host->Send(link->server, data) ? S_OK : DPNERR_NOCONNECTION;
}

void IDirectPlay8Client::Close() {
    link->search.reset();
    if (link->host)
        link->host->Stop(); // a handler that still runs may send
    // Comes after Stop, because reset empties the pointer before the destructor would join the
    // thread, and a handler's Send goes through that pointer.
    link->host.reset();
}
