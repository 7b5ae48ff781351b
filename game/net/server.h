#pragma once

#include "game/net/transport.h"

#include <memory>
#include <mutex>
#include <string>
#include <vector>

// The hosting machine's end of all lines.
class N5nServer : public N5nServiceProviders {
public:
    N5nServer(const GUID& application, N5nTransportCallback callback);
    ~N5nServer();

    void Create(); // before all else

    // The application data reaches whoever finds the session.
    HRESULT Host(const std::string& sessionName, DWORD provider, std::span<const BYTE> applicationData = {});

    // To one player, or to all (0) but the sender (0: nobody).
    HRESULT SendTo(std::span<const BYTE> data, DPNID destination, DPNID sender);
    bool IsInvalidPlayer(DPNID player) const;
    GUID GetInstance() const; // of its session, see N5nClient::IsFoundHost
    void Close();

private:
    void OnMessage(const DPNMSG& message);

    const GUID application;
    const N5nTransportCallback callback;

    std::mutex playersLock;
    std::vector<DPNID> players;

    std::unique_ptr<IDirectPlay8Server> server; // the last member: its threads end before the others go
};
