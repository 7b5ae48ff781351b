#pragma once

#include "platform/session.h"

#include <functional>
#include <span>
#include <string>
#include <vector>

enum class N5nEvent { PlayerConnected = 1, Received = 2, SessionEnded = 3, PlayerLeft = 4 };

struct N5nEventData {
    DPNID player = 0;             // server: who connected, left or sent something
    DPNID destination = 0;        // server: for whom it is; 0 for all others
    std::span<const BYTE> data{}; // what was received
    bool fromHost = false;        // to a session's owner: it came from the player at the hosting machine
};

// Called on the threads of the network.
using N5nTransportCallback = std::function<void(N5nEvent event, const N5nEventData& data)>;

// The ways to reach other machines, as this one knows them.
class N5nServiceProviders {
public:
    HRESULT EnumServiceProviders();
    DWORD GetServiceProviderCount() const { return DWORD(providers.size()); } // 0 before they are listed
    HRESULT GetServiceProviderName(DWORD index, std::string& name, GUID* guid = nullptr) const;

protected:
    std::vector<DPN_SERVICE_PROVIDER_INFO> providers;
};
