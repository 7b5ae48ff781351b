#pragma once

#include "platform/types.h"

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

// What machines tell each other. All numbers are 32 bits wide, little-endian:
//
//   header    bytes of all records, sender number, number of records, 1 from the host's own player, 0
//   records   size of the payload, type, payload
//
// The payload of user data and of object messages begins with a number that says what it is about: the kind
// of the data, the id of the object.
struct N5nRecord {
    enum Type : DWORD { UserData = 0, IdBlock = 1, ObjectMessage = 2, Notice = 3 };
    DWORD type;
    std::span<const BYTE> payload;
};

class N5nPacket {
public:
    static constexpr std::size_t HeaderSize = 20;
    static constexpr std::size_t RecordHeaderSize = 8;
    static constexpr std::size_t Capacity = 51200; // with the header

    N5nPacket();
    N5nPacket(std::int32_t sender, const N5nRecord& record);

    bool HasRoom(std::size_t payload) const { return bytes.size() + RecordHeaderSize + payload <= Capacity; }
    void Add(const N5nRecord& record);
    void Clear();
    bool IsEmpty() const { return bytes.size() == HeaderSize; }

    void SetSender(std::int32_t number);
    std::span<const BYTE> Bytes() const { return bytes; }

private:
    std::vector<BYTE> bytes;
};

// Nothing when sizes and number of the records don't match what arrived.
std::optional<std::vector<N5nRecord>> ReadPacket(std::span<const BYTE> packet);

// Who sent a sound packet: the host writes it into what it passes on.
bool IsFromHost(std::span<const BYTE> packet);
void MarkSender(std::span<BYTE> packet, bool isHost);

DWORD NumberAt(std::span<const BYTE> bytes, std::size_t place);
std::vector<BYTE> NumberBytes(DWORD number);
