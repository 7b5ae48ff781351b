#include "platform/session/discovery.h"

#include <algorithm>

namespace {

// The first two bytes tell these datagrams from those of connections.
enum Kind : DWORD { Question = 0x0151FFFF, Answer = 0x0141FFFF, Hello = 0x0148FFFF, Welcome = 0x0157FFFF };

class Writer {
public:
    explicit Writer(Kind kind) { Number(kind); }
    void Number(DWORD number) {
        for (int shift = 0; shift < 32; shift += 8)
            bytes.push_back(BYTE(number >> shift));
    }
    void Id(const GUID& id) {
        for (DWORD word : id)
            Number(word);
    }
    template <class Bytes>
    void Block(const Bytes& block) {
        Number(DWORD(block.size()));
        bytes.insert(bytes.end(), block.begin(), block.end());
    }
    std::vector<BYTE> bytes;
};

// Reads zeros behind the end and remembers it.
class Reader {
public:
    Reader(std::span<const BYTE> bytes, Kind kind)
        : bytes(bytes) {
        if (Number() != kind)
            sound = false;
    }
    DWORD Number() {
        const std::span<const BYTE> four = Take(4);
        return four.empty() ? 0 : DWORD(four[0] | four[1] << 8 | four[2] << 16) | DWORD(four[3]) << 24;
    }
    GUID Id() {
        GUID id;
        for (DWORD& word : id)
            word = Number();
        return id;
    }
    template <class Bytes>
    Bytes Block(DWORD limit) {
        const DWORD size = Number();
        if (size > limit)
            sound = false;
        const std::span<const BYTE> block = Take(sound ? size : 0);
        return Bytes(block.begin(), block.end());
    }
    bool IsComplete() const { return sound && bytes.empty(); }

private:
    std::span<const BYTE> Take(std::size_t size) {
        if (size > bytes.size()) {
            sound = false;
            return {};
        }
        const std::span<const BYTE> taken = bytes.first(size);
        bytes = bytes.subspan(size);
        return taken;
    }
    std::span<const BYTE> bytes;
    bool sound = true;
};

} // namespace

std::vector<BYTE> WriteQuestion(const GUID& application) {
    Writer writer(Question);
    writer.Id(application);
    return writer.bytes;
}

std::optional<GUID> ReadQuestion(std::span<const BYTE> datagram) {
    Reader reader(datagram, Question);
    const GUID application = reader.Id();
    return reader.IsComplete() ? std::optional(application) : std::nullopt;
}

std::vector<BYTE> WriteAnswer(const DPN_APPLICATION_DESC& application) {
    Writer writer(Answer);
    writer.Id(application.guidInstance);
    writer.Id(application.guidApplication);
    writer.Block(application.sessionName);
    writer.Block(application.applicationData);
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
    const bool readable = std::none_of(name.begin(), name.end(), [](char c) { return BYTE(c) < ' '; });
    return reader.IsComplete() && readable ? std::optional(application) : std::nullopt;
}

std::vector<BYTE> WriteHello(const GUID& application) {
    Writer writer(Hello);
    writer.Id(application);
    return writer.bytes;
}

bool IsHello(std::span<const BYTE> message, const GUID& application) {
    Reader reader(message, Hello);
    return reader.Id() == application && reader.IsComplete();
}

std::vector<BYTE> WriteWelcome() { return Writer(Welcome).bytes; }

bool IsWelcome(std::span<const BYTE> message) { return Reader(message, Welcome).IsComplete(); }
