#pragma once

#include "platform/types.h"

#include <array>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <vector>

// Machines that play together: one hosts, the others find it and join. Only the host sees everybody; clients
// talk to the host alone. What is sent arrives whole, once and in order, or the connection ends.
// Messages come on threads of this layer. Their handler may send; to search, to connect and to close is for
// others.

using GUID = std::array<DWORD, 4>;

using DPNID = DWORD; // a player, never 0
constexpr DPNID DPNID_ALL_PLAYERS_GROUP = 0;

constexpr HRESULT DPNERR_ALREADYINITIALIZED = HRESULT(0x80158080);
constexpr HRESULT DPNERR_INVALIDPLAYER = HRESULT(0x80158420);
constexpr HRESULT DPNERR_NOCONNECTION = HRESULT(0x80158490);
constexpr HRESULT DPNERR_UNINITIALIZED = HRESULT(0x80158640);

constexpr DWORD DPN_MAX_MESSAGE = 64 * 1024;    // bytes of one Send
constexpr DWORD DPN_MAX_APPLICATION_DATA = 512; // bytes
constexpr DWORD DPN_MAX_SESSION_NAME = 512;     // letters

// A way to reach others. A provider's place in the list is its index everywhere.
struct DPN_SERVICE_PROVIDER_INFO {
    GUID guid;
    std::string name;
};
const std::vector<DPN_SERVICE_PROVIDER_INFO>& EnumServiceProviders();

struct DPN_APPLICATION_DESC {
    GUID guidInstance{};    // this very session; made by Host
    GUID guidApplication{}; // the game: sessions of other games are never seen
    std::string sessionName{};
    std::vector<BYTE> applicationData{};
};

struct DPNADDRESS {
    DWORD host = 0; // IPv4, in network order
    WORD port = 0;
};

enum DPN_MSGID {
    DPN_MSGID_CREATE_PLAYER,       // server: somebody joined
    DPN_MSGID_DESTROY_PLAYER,      // server: a player left or was lost; still known during this message
    DPN_MSGID_ENUM_HOSTS_RESPONSE, // client: a host answered, again and again while the search goes on
    DPN_MSGID_RECEIVE,
    DPN_MSGID_TERMINATE_SESSION, // the connection or the session is over
};
struct DPNMSG {
    DPN_MSGID id;
    DPNID player = 0;                                  // who joined, left or sent
    std::span<const BYTE> data{};                      // RECEIVE
    const DPN_APPLICATION_DESC* application = nullptr; // ENUM_HOSTS_RESPONSE
    DPNADDRESS address{};                              // ENUM_HOSTS_RESPONSE: for Connect
};
using DPNMESSAGEHANDLER = std::function<void(const DPNMSG&)>;

class IDirectPlay8Client {
public:
    explicit IDirectPlay8Client(DPNMESSAGEHANDLER handler);
    ~IDirectPlay8Client();
    IDirectPlay8Client(const IDirectPlay8Client&) = delete;
    IDirectPlay8Client& operator=(const IDirectPlay8Client&) = delete;

    // Looks for hosts of the application until it is cancelled: everywhere near when the host name is empty,
    // this machine included.
    HRESULT EnumHosts(const GUID& application, DWORD provider, const std::string& hostName);
    void CancelEnumHosts();

    // Waits for the host's answer.
    HRESULT Connect(const GUID& application, const DPNADDRESS& address);
    HRESULT Send(std::span<const BYTE> data);
    void Close();

private:
    struct Link;
    std::unique_ptr<Link> link;
};

class IDirectPlay8Server {
public:
    explicit IDirectPlay8Server(DPNMESSAGEHANDLER handler);
    ~IDirectPlay8Server();
    IDirectPlay8Server(const IDirectPlay8Server&) = delete;
    IDirectPlay8Server& operator=(const IDirectPlay8Server&) = delete;

    HRESULT Host(const DPN_APPLICATION_DESC& application, DWORD provider);
    HRESULT SendTo(DPNID player, std::span<const BYTE> data); // 0: to all players
    HRESULT GetClientInfo(DPNID player) const;                // DPNERR_INVALIDPLAYER when nobody has the id
    const GUID& GetInstance() const;                          // by which searches know the session it hosts
    void Close();

private:
    struct Link;
    std::unique_ptr<Link> link;
};
