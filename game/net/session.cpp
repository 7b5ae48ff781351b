/*
 * Runs one machine's part in a session. Every machine has a client and the host a server as well,
 * so the host's own player takes the same way as the guests. What a client sends reaches the
 * server, where Relay checks it and passes it on; at the other end ProcessPacket hands the records
 * to the owner, the task manager or the objects. Ids are dealt out in blocks, one for each player,
 * and id / BlockSize tells who speaks for an object. The objects and blocks are used from several
 * threads, under lock.
 */
#include "game/net/session.h"

#include "game/net/ship_messages.h"
#include "platform/log.h"

// The number is read through the pointer at each send, so it may change during the session and
// must outlive it.
N5nSession::N5nSession(const GUID& application, const std::int32_t* playerNumber)
    : application(application)
    , playerNumber(playerNumber) {}

N5nSession::~N5nSession() {
    Close();
    // Close returns early when there is no client, so the objects are released here in any case.
    ReleaseObjects();
}

HRESULT N5nSession::Open(N5nTransportCallback newOwner, bool hosting) {
    if (client)
        return DPNERR_ALREADYINITIALIZED;
    owner = std::move(newOwner);
    client = std::make_unique<N5nClient>(
        application, [this](N5nEvent event, const N5nEventData& data) { OnClientEvent(event, data); });
    if (hosting)
        server = std::make_unique<N5nServer>(
            application, [this](N5nEvent event, const N5nEventData& data) { OnServerEvent(event, data); });
    return S_OK;
}

HRESULT N5nSession::Host(N5nTransportCallback newOwner) { return Open(std::move(newOwner), true); }
HRESULT N5nSession::Join(N5nTransportCallback newOwner) { return Open(std::move(newOwner), false); }

HRESULT N5nSession::Close() {
    if (!client)
        return DPNERR_UNINITIALIZED;
    // Their threads may still call this session until both are closed.
    client->Close();
    if (server)
        server->Close();
    client.reset();
    server.reset();

    ReleaseObjects();
    // The next session starts afresh: blocks count from 0 again, and records that were not yet
    // sent are dropped.
    peerBlock = -1;
    nextBlock = 0;
    blocks.clear();
    outgoing.Clear();
    return S_OK;
}

// Sending

HRESULT N5nSession::SendUserData(std::span<const BYTE> data, DPNID destination) {
    if (!client)
        return DPNERR_UNINITIALIZED;
    // ReadPacket on the other side would reject the whole packet for a shorter payload.
    if (data.size() < 4)
        return E_INVALIDARG;
    // User data leaves at once in a packet of its own, so it can overtake object messages that
    // wait for FlushPacket.
    const N5nPacket packet(*playerNumber, {N5nRecord::UserData, data});
    return client->SendToServer(packet.Bytes(), destination);
}

void N5nSession::AppendObjectRecord(std::int32_t id, std::span<const BYTE> message) {
    std::vector<BYTE> payload = NumberBytes(DWORD(id));
    payload.insert(payload.end(), message.begin(), message.end());
    // A full packet is sent to make room. The second test then fails only for a message that
    // doesn't fit an empty packet: 51200 less 20 for the header, 8 for the record and 4 for the id
    // leaves 51168 bytes.
    if (!outgoing.HasRoom(payload.size()))
        FlushPacket();
    if (outgoing.HasRoom(payload.size()))
        outgoing.Add({N5nRecord::ObjectMessage, payload});
    else
        Log("A message of %zu bytes is too long for the network", message.size());
}

void N5nSession::FlushPacket() {
    if (outgoing.IsEmpty())
        return;
    outgoing.SetSender(*playerNumber);
    if (client)
        client->SendToServer(outgoing.Bytes(), DPNID_ALL_PLAYERS_GROUP);
    // Emptied even without a client, so that records don't pile up.
    outgoing.Clear();
}

// Receiving, on the client's thread

void N5nSession::OnClientEvent(N5nEvent event, const N5nEventData& data) {
    if (event == N5nEvent::Received)
        ProcessPacket(data.data);
    else if (event == N5nEvent::SessionEnded)
        owner(event, data);
}

void N5nSession::ProcessPacket(std::span<const BYTE> packet) {
    const std::optional<std::vector<N5nRecord>> records = ReadPacket(packet);
    if (!records)
        return;
    for (const N5nRecord& record : *records) {
        // ReadPacket let no payload through with fewer than four bytes.
        const DWORD number = NumberAt(record.payload, 0);
        switch (record.type) {
        case N5nRecord::UserData:
            owner(N5nEvent::Received, {.data = record.payload, .fromHost = IsFromHost(packet)});
            break;
        case N5nRecord::IdBlock:
            // A block out of range is ignored, and peerBlock stays as it was.
            if (number < DWORD(Blocks))
                peerBlock = std::int32_t(number);
            break;
        case N5nRecord::ObjectMessage:
            ProcessObjectMessage(std::int32_t(number), record.payload.subspan(4));
            break;
        case N5nRecord::Notice:
            NotifyAllObjects(number);
            break;
        }
    }
}

void N5nSession::ProcessObjectMessage(std::int32_t id, std::span<const BYTE> message) {
    // This isn't the main thread, where objects expect their calls, so the message is queued for
    // the task manager. Messages for unknown ids are dropped. The lock is held from the search
    // until the message is queued.
    const std::lock_guard guard(lock);
    const auto object = objects.find(id);
    if (object != objects.end() && message.size() >= 4 && taskManager)
        taskManager->Add({*object->second, message});
}

// Hosting, on the server's thread

void N5nSession::OnServerEvent(N5nEvent event, const N5nEventData& data) {
    if (event == N5nEvent::PlayerConnected)
        AdmitPlayer(data.player);
    else if (event == N5nEvent::Received)
        Relay(data);
    else if (event == N5nEvent::PlayerLeft)
        TellOfLeaving(data.player);
}

// Whoever was killed or has lost the line can't say good-bye.
void N5nSession::TellOfLeaving(DPNID player) {
    std::int32_t block;
    {
        const std::lock_guard guard(lock);
        // A player without a block leaves without a message. Erasing the block also means that the
        // others are told only once.
        const auto found = blocks.find(player);
        if (found == blocks.end())
            return;
        block = found->second;
        blocks.erase(found);
    }
    std::vector<BYTE> message = NumberBytes(PeerLeft);
    const std::vector<BYTE> number = NumberBytes(DWORD(block));
    message.insert(message.end(), number.begin(), number.end());
    // The payload is PeerLeft followed by the block, 8 bytes in all. Marked as the host's, it
    // reaches each owner with fromHost set.
    const N5nPacket packet(0, {N5nRecord::UserData, message});
    std::vector<BYTE> bytes(packet.Bytes().begin(), packet.Bytes().end());
    MarkSender(bytes, true);
    server->SendTo(bytes, DPNID_ALL_PLAYERS_GROUP, 0);
}

void N5nSession::AdmitPlayer(DPNID player) {
    std::int32_t block;
    {
        const std::lock_guard guard(lock);
        // Blocks only count up until Close, so a newcomer never gets the ids of somebody who left.
        // The first player has block 0 and the ids from 0 to BlockSize - 1.
        block = nextBlock++;
        blocks[player] = block;
    }
    const N5nPacket itsBlock(0, {N5nRecord::IdBlock, NumberBytes(DWORD(block))});
    server->SendTo(itsBlock.Bytes(), player, 0);
    // The block went to the newcomer alone; this goes to everybody, so that their objects can make
    // themselves known to the new player.
    const N5nPacket notice(0, {N5nRecord::Notice, NumberBytes(player)});
    server->SendTo(notice.Bytes(), DPNID_ALL_PLAYERS_GROUP, 0);
}

// Players speak to each other's objects and games, but not in the name of others. Id blocks and notices are
// for the host alone to send.
void N5nSession::Relay(const N5nEventData& data) {
    const std::optional<std::vector<N5nRecord>> records = ReadPacket(data.data);
    if (!records)
        return;
    // An unknown player gets -1, which matches no speaker's block.
    const std::int32_t block = GetBlock(data.player);
    for (const N5nRecord& record : *records) {
        if (record.type != N5nRecord::UserData && record.type != N5nRecord::ObjectMessage)
            return;
        const std::optional<std::int32_t> speaker = FindSpeaker(record);
        // Block 2 speaks for the ids from 2 * BlockSize to 3 * BlockSize - 1. Negative ids are
        // tested separately, because division rounds towards zero and -1 could pass for block 0.
        // One wrong record stops the whole packet.
        if (speaker && (*speaker < 0 || *speaker / BlockSize != block))
            return;
    }
    std::vector<BYTE> packet(data.data.begin(), data.data.end());
    // Overwrites whatever the sender put there. The peerBlock is that of this machine's own
    // client; while it is still -1 it would equal the block of an unknown player, hence the first
    // test.
    MarkSender(packet, block >= 0 && block == peerBlock);
    server->SendTo(packet, data.destination, data.player);
}

std::int32_t N5nSession::GetBlock(DPNID player) const {
    const std::lock_guard guard(lock);
    const auto block = blocks.find(player);
    return block != blocks.end() ? block->second : -1;
}
