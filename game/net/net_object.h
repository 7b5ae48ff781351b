#pragma once

#include "platform/session.h"

#include <cstdint>
#include <span>

class N5nSession;

// The network part of an object that exists on several machines. The machine that made it speaks for it; the
// others have mirrors, which listen. All calls come on the main thread.
class N5nNetObject {
public:
    N5nNetObject() = default;
    virtual ~N5nNetObject(); // leaves the session without a word
    N5nNetObject(const N5nNetObject&) = delete;
    N5nNetObject& operator=(const N5nNetObject&) = delete;

    // Something that Send sent on another machine: check it, a stranger may have written it.
    virtual void OnMessage(std::span<const BYTE> message);
    // A player who should hear of this object; 0 for all, when it was just registered.
    virtual void OnNotice(DPNID player);
    // The object is about to lose its id.
    virtual void OnUnregister(DPNID player);

    // To this object on all other machines, together with the next FlushPacket. The message begins with a
    // number of 32 bits that says what it is about.
    void Send(std::span<const BYTE> message);

    bool IsLocal() const { return local; }    // for tests
    std::int32_t GetId() const { return id; } // -1 while it is not registered
    N5nSession* GetSession() const { return session; }

private:
    friend class N5nSession;
    void ForgetSession() {
        local = false;
        id = -1;
        session = nullptr;
    }

    bool local = false;
    std::int32_t id = -1;
    N5nSession* session = nullptr;
};
