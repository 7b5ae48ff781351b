#pragma once

#include "game/net/client.h"
#include "game/net/net_object.h"
#include "game/net/packet.h"
#include "game/net/server.h"
#include "game/net/task_manager.h"

#include <atomic>
#include <map>
#include <memory>
#include <mutex>
#include <vector>

// The game that several machines play together. Each of them is a client; the hosting one has the server too.
//
// Objects have the same id everywhere: the host gives each peer a block of 1024 ids for its own objects, and
// mirrors of other peers' objects have the ids that these gave them.
class N5nSession {
public:
    static constexpr std::int32_t BlockSize = 1024;
    static constexpr std::int32_t Blocks = INT32_MAX / BlockSize; // for which there are ids

    // User data from the host: a peer's line is cut. Its block follows.
    static constexpr DWORD PeerLeft = 5;

    // The player number goes out with every packet.
    N5nSession(const GUID& application, const std::int32_t* playerNumber);
    ~N5nSession(); // objects that are still registered are left without a session
    N5nSession(const N5nSession&) = delete;
    N5nSession& operator=(const N5nSession&) = delete;

    // Gets object messages and notices. Set before connecting; it outlives the session.
    void SetTaskManager(N5nTaskManager* manager) { taskManager = manager; }

    // These make the transports, which the caller then creates and connects. The owner hears of user data
    // (Received) and the end of the session (SessionEnded), on the threads of the network.
    HRESULT Host(N5nTransportCallback owner);
    HRESULT Join(N5nTransportCallback owner);
    HRESULT Close();

    N5nClient* GetClient() { return client.get(); }
    N5nServer* GetServer() { return server.get(); } // null but on the hosting machine

    // This peer's block, -1 until the host has given it one.
    std::int32_t GetPeerIndex() const { return peerBlock; }

    // At once, in a packet of its own. 0: to all other players. The data begins with a number of 32 bits that
    // says what it is.
    HRESULT SendUserData(std::span<const BYTE> data, DPNID destination = DPNID_ALL_PLAYERS_GROUP);

    // What objects have to say is gathered and leaves once a frame.
    void AppendObjectRecord(std::int32_t id, std::span<const BYTE> message);
    void FlushPacket();

    // -1 while this peer has no block, and when the block is full.
    std::int32_t RegisterNetObject(N5nNetObject& object);
    N5nNetObject* UnregisterNetObject(N5nNetObject& object);

    void RegisterRemoteObject(std::int32_t id, N5nNetObject& object);
    N5nNetObject* DetachRemoteObject(std::int32_t id);

    // Objects of this peer hear of a player at the next poll of the task manager.
    void NotifyAllObjects(DPNID player);

private:
    friend class N5nNetObject;

    HRESULT Open(N5nTransportCallback owner, bool hosting);
    void OnClientEvent(N5nEvent event, const N5nEventData& data);
    void OnServerEvent(N5nEvent event, const N5nEventData& data);
    void ProcessPacket(std::span<const BYTE> packet);
    void AdmitPlayer(DPNID player);
    void TellOfLeaving(DPNID player);
    void Relay(const N5nEventData& data);

    void ProcessObjectMessage(std::int32_t id, std::span<const BYTE> message);
    std::int32_t GetBlock(DPNID player) const; // -1 for a stranger

    bool IsOwn(std::int32_t id) const;
    std::int32_t FreeId() const;
    void Enter(std::int32_t id, N5nNetObject& object);
    void Leave(N5nNetObject& object);
    void ReleaseObjects();

    const GUID application;
    const std::int32_t* playerNumber;
    N5nTaskManager* taskManager = nullptr;
    N5nTransportCallback owner;
    N5nPacket outgoing;

    std::atomic<std::int32_t> peerBlock = -1;

    // Guards what follows. The task manager's lock is taken inside it, those of the transports never.
    mutable std::mutex lock;
    std::map<std::int32_t, N5nNetObject*> objects; // by id, those of all peers
    std::map<DPNID, std::int32_t> blocks;          // on the hosting machine: who got which
    std::int32_t nextBlock = 0;

    std::unique_ptr<N5nServer> server;
    std::unique_ptr<N5nClient> client;
};
