/*
 * Searches for hosts, connects to one and carries messages both ways over DirectPlay. After
 * Create, EnumHosts starts a search whose answers reach AddHost through OnMessage, on the
 * transport's threads; Connect then takes an index into that list. The list is shared with those
 * threads under foundLock. Received data and the end of the session go straight to the callback,
 * on the thread that brought them.
 */
#include "game/net/client.h"
#include "game/net/packet.h"

N5nClient::N5nClient(const GUID& application, N5nTransportCallback callback)
    : application(application)
    , callback(std::move(callback)) {}

N5nClient::~N5nClient() { Close(); }

HRESULT N5nClient::Create() {
    if (!client)
        client = std::make_unique<IDirectPlay8Client>([this](const DPNMSG& message) { OnMessage(message); });
    return S_OK;
}

HRESULT N5nClient::EnumHosts(const std::string& hostName, DWORD provider) {
    if (!client)
        return DPNERR_UNINITIALIZED;
    // The old search stops before the list is emptied, so that its answers don't mix with the new
    // ones.
    client->CancelEnumHosts();
    {
        const std::lock_guard guard(foundLock);
        found.clear();
    }
    return client->EnumHosts(application, provider, hostName);
}

DWORD N5nClient::GetFoundHostCount() const {
    const std::lock_guard guard(foundLock);
    return DWORD(found.size());
}

HRESULT N5nClient::GetFoundHostName(DWORD index, std::string& name,
                                    std::vector<BYTE>* applicationData) const {
    const std::lock_guard guard(foundLock);
    if (index >= found.size())
        return E_INVALIDARG;
    name = found[index].application.sessionName;
    if (applicationData)
        *applicationData = found[index].application.applicationData;
    return S_OK;
}

bool N5nClient::IsFoundHost(DWORD index, const GUID& instance) const {
    const std::lock_guard guard(foundLock);
    return index < found.size() && found[index].application.guidInstance == instance;
}

HRESULT N5nClient::Connect(DWORD index) {
    if (!client)
        return DPNERR_UNINITIALIZED;
    client->CancelEnumHosts();
    // Nobody else changes the list now.
    return index < found.size() ? client->Connect(application, found[index].address) : E_INVALIDARG;
}

HRESULT N5nClient::SendToServer(std::span<const BYTE> data, DPNID destination) {
    if (!client)
        return DPNERR_UNINITIALIZED;
    // The destination goes in front as four bytes, 05 00 00 00 for player 5. N5nServer::OnMessage
    // takes them off again.
    std::vector<BYTE> message = NumberBytes(destination);
    message.insert(message.end(), data.begin(), data.end());
    return client->Send(message);
}

void N5nClient::Close() {
    if (client)
        client->Close();
    // Once the transport is gone no thread can reach the list, so it is cleared without the lock.
    // A second Close, as from the destructor, finds nothing left to do.
    client.reset();
    found.clear();
    providers.clear();
}

void N5nClient::OnMessage(const DPNMSG& message) {
    if (message.id == DPN_MSGID_RECEIVE)
        callback(N5nEvent::Received, {.data = message.data});
    else if (message.id == DPN_MSGID_TERMINATE_SESSION)
        callback(N5nEvent::SessionEnded, {});
    else if (message.id == DPN_MSGID_ENUM_HOSTS_RESPONSE)
        AddHost(*message.application, message.address);
}

void N5nClient::AddHost(const DPN_APPLICATION_DESC& host, const DPNADDRESS& address) {
    const std::lock_guard guard(foundLock);
    // A host that answers again is known by its instance and not added twice, so the indexes
    // already given out stay valid.
    for (const FoundHost& known : found) {
        if (known.application.guidInstance == host.guidInstance)
            return;
    }
    found.push_back({host, address});
}
