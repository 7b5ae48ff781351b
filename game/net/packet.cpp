/*
 * Turns records into the bytes of a packet and back. N5nPacket appends records and brings the
 * header's total and count up to date with each one. ReadPacket checks both numbers against what
 * arrived and gives all records or nothing. Numbers are put together byte by byte, so the result
 * doesn't depend on the machine's byte order.
 */
#include "game/net/packet.h"

#include <cstring>

namespace {

// Offsets in bytes from the start of the packet.
enum HeaderPlace { Total = 0, Sender = 4, Count = 8, FromHost = 12 };

void Put(std::span<BYTE> bytes, std::size_t place, DWORD number) {
    for (int i = 0; i < 4; ++i)
        bytes[place + i] = BYTE(number >> 8 * i);
}

} // namespace

// The caller makes sure that four bytes are there. 2C 01 00 00 gives 300.
DWORD NumberAt(std::span<const BYTE> bytes, std::size_t place) {
    DWORD number = 0;
    for (int i = 0; i < 4; ++i)
        number |= DWORD(bytes[place + i]) << 8 * i;
    return number;
}

std::vector<BYTE> NumberBytes(DWORD number) {
    std::vector<BYTE> bytes(4);
    Put(bytes, 0, number);
    return bytes;
}

N5nPacket::N5nPacket() { Clear(); }

N5nPacket::N5nPacket(std::int32_t sender, const N5nRecord& record)
    : N5nPacket() {
    Add(record);
    SetSender(sender);
}

void N5nPacket::Clear() { bytes.assign(HeaderSize, 0); }

// A payload of 4 bytes makes an empty packet grow from 20 to 32 bytes, with a total of 12 and a
// count of 1.
void N5nPacket::Add(const N5nRecord& record) {
    const std::size_t place = bytes.size();
    bytes.resize(place + RecordHeaderSize);
    Put(bytes, place, DWORD(record.payload.size()));
    Put(bytes, place + 4, record.type);
    bytes.insert(bytes.end(), record.payload.begin(), record.payload.end());
    Put(bytes, Total, DWORD(bytes.size() - HeaderSize));
    Put(bytes, Count, NumberAt(bytes, Count) + 1);
}

void N5nPacket::SetSender(std::int32_t number) { Put(bytes, Sender, DWORD(number)); }

// The payloads point into the packet, which must outlive the records.
std::optional<std::vector<N5nRecord>> ReadPacket(std::span<const BYTE> packet) {
    if (packet.size() < N5nPacket::HeaderSize)
        return std::nullopt;
    const DWORD count = NumberAt(packet, Count);
    std::span<const BYTE> rest = packet.subspan(N5nPacket::HeaderSize);
    if (NumberAt(packet, Total) != rest.size())
        return std::nullopt;
    std::vector<N5nRecord> records;
    while (!rest.empty()) {
        if (rest.size() < N5nPacket::RecordHeaderSize)
            return std::nullopt;
        const DWORD size = NumberAt(rest, 0), type = NumberAt(rest, 4);
        rest = rest.subspan(N5nPacket::RecordHeaderSize);
        // The size is compared with what is left after the record's header, so that first and
        // subspan stay within the packet.
        if (size < 4 || size > rest.size()) // every payload begins with a number
            return std::nullopt;
        records.push_back({type, rest.first(size)});
        rest = rest.subspan(size);
    }
    return records.size() == count ? std::optional(std::move(records)) : std::nullopt;
}

// Needs a whole header, which a packet has once ReadPacket accepted it.
bool IsFromHost(std::span<const BYTE> packet) { return NumberAt(packet, FromHost) != 0; }
void MarkSender(std::span<BYTE> packet, bool isHost) { Put(packet, FromHost, isHost); }
