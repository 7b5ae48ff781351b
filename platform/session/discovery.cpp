/*
 * Turns questions, answers, hellos and welcomes into bytes and back. Each begins with a DWORD for
 * its kind, and a reader takes the fields in the order in which the writer put them. Readers take
 * the fields first and judge once at the end, through Reader::IsComplete.
 */
#include "platform/session/discovery.h"

#include "platform/bytes.h"

#include <algorithm>

namespace {

// The first two bytes tell these datagrams from those of connections.
enum Kind : DWORD { Question = 0x0151FFFF, Answer = 0x0141FFFF, Hello = 0x0148FFFF, Welcome = 0x0157FFFF };

ByteWriter BeginDatagram(Kind kind) { return std::move(ByteWriter() << DWORD(kind)); }

template <class Bytes>
void AddBlock(ByteWriter& writer, const Bytes& block) {
    (writer << DWORD(block.size())).Append(block);
}

class Reader : public ByteReader {
public:
    // The base is built before sound, so the kind is taken off the front ahead of any field.
    Reader(std::span<const BYTE> bytes, Kind kind)
        : ByteReader(bytes)
        , sound(UInt32() == kind) {}
    GUID Id() {
        GUID id;
        for (DWORD& word : id)
            word = UInt32();
        return id;
    }
    template <class Bytes>
    Bytes Block(DWORD limit) {
        const DWORD size = UInt32();
        // After a wrong kind or a size over the limit the block takes 0 bytes, so a false length
        // of 0xFFFFFFFF allocates nothing.
        sound &= size <= limit;
        const std::span<const BYTE> block = Take(sound ? size : 0);
        return Bytes(block.begin(), block.end());
    }
    // Bytes left over count as a fault too: a question has 4 + 16 = 20 bytes, and one of 21 is
    // refused.
    bool IsComplete() const { return sound && !Overrun() && Left() == 0; }

private:
    bool sound;
};

} // namespace

std::vector<BYTE> WriteQuestion(const GUID& application) {
    return (BeginDatagram(Question) << application).bytes;
}

std::optional<GUID> ReadQuestion(std::span<const BYTE> datagram) {
    Reader reader(datagram, Question);
    const GUID application = reader.Id();
    return reader.IsComplete() ? std::optional(application) : std::nullopt;
}

std::vector<BYTE> WriteAnswer(const DPN_APPLICATION_DESC& application) {
    ByteWriter writer = BeginDatagram(Answer);
    writer << application.guidInstance << application.guidApplication;
    AddBlock(writer, application.sessionName);
    AddBlock(writer, application.applicationData);
    return writer.bytes;
}

std::optional<DPN_APPLICATION_DESC> ReadAnswer(std::span<const BYTE> datagram) {
    Reader reader(datagram, Answer);
    DPN_APPLICATION_DESC application;
    application.guidInstance = reader.Id();
    application.guidApplication = reader.Id();
    application.sessionName = reader.Block<std::string>(DPN_MAX_SESSION_NAME);
    application.applicationData = reader.Block<std::vector<BYTE>>(DPN_MAX_APPLICATION_DATA);
    const std::string& name = application.sessionName;
    // Where char is signed, 0xC3 would be -61 without the cast, below the space, and names beyond
    // ASCII would be refused.
    const bool readable = std::none_of(name.begin(), name.end(), [](char c) { return BYTE(c) < ' '; });
    return reader.IsComplete() && readable ? std::optional(application) : std::nullopt;
}

std::vector<BYTE> WriteHello(const GUID& application) { return (BeginDatagram(Hello) << application).bytes; }

bool IsHello(std::span<const BYTE> message, const GUID& application) {
    Reader reader(message, Hello);
    // The id must be read before IsComplete is asked, else its 16 bytes would still be left.
    return reader.Id() == application && reader.IsComplete();
}

std::vector<BYTE> WriteWelcome() { return BeginDatagram(Welcome).bytes; }

bool IsWelcome(std::span<const BYTE> message) { return Reader(message, Welcome).IsComplete(); }
