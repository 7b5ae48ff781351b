#pragma once

#include "game/net/transport.h"

#include <memory>
#include <mutex>
#include <string>
#include <vector>

// A player's line to the host of a session.
class N5nClient : public N5nServiceProviders {
public:
    N5nClient(const GUID& application, N5nTransportCallback callback);
    ~N5nClient();

    HRESULT Create(); // before all else

    // Looks for hosts until it connects or closes: everywhere near when the host name is empty. What was
    // found keeps its index until the next search.
    HRESULT EnumHosts(const std::string& hostName, DWORD provider);
    DWORD GetFoundHostCount() const;
    HRESULT GetFoundHostName(DWORD index, std::string& name,
                             std::vector<BYTE>* applicationData = nullptr) const;
    bool IsFoundHost(DWORD index, const GUID& instance) const; // others may have the same name

    HRESULT Connect(DWORD index); // waits for the host's answer, some seconds at most
    HRESULT SendToServer(std::span<const BYTE> data, DPNID destination); // 0: to all others
    void Close();

private:
    struct FoundHost {
        DPN_APPLICATION_DESC application;
        DPNADDRESS address;
    };
    void OnMessage(const DPNMSG& message);
    void AddHost(const DPN_APPLICATION_DESC& host, const DPNADDRESS& address);

    const GUID application;
    const N5nTransportCallback callback;

    mutable std::mutex foundLock;
    std::vector<FoundHost> found;

    std::unique_ptr<IDirectPlay8Client> client; // the last member: its threads end before the others go
};
