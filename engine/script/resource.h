#pragma once

#include "engine/core/text.h"
#include "engine/script/exception.h"
#include "engine/script/instructions.h"

#include <cstddef>
#include <cstdint>
#include <new>
#include <utility>

class N5cHandle;
class N5cList;

// The kind of a table key: numbers are found by value, texts byte by byte, all others by their own Equals.
enum class ScriptType : std::uint8_t { Other = 0, Number = 1, String = 2 };

// Script values come and go by the million: the threads that run scripts keep the memory of one for the next.
struct ScriptMemory {
    static constexpr std::size_t Step = 16, Largest = 256;
    struct Block {
        Block* next;
    };

    Block* free[Largest / Step + 1];
    int machines; // that the thread has; without one it keeps nothing

    void* Take(std::size_t size) {
        if (size <= Largest) [[likely]] {
            Block*& first = free[(size + Step - 1) / Step];
            if (first) [[likely]]
                return std::exchange(first, first->next);
        }
        return ::operator new((size + Step - 1) / Step * Step);
    }
    void Give(void* memory, std::size_t size) {
        if (machines > 0 && size <= Largest) [[likely]] {
            Block*& first = free[(size + Step - 1) / Step];
            first = new (memory) Block{first};
        } else {
            ::operator delete(memory);
        }
    }
    void ReturnAll() {
        for (Block*& first : free)
            while (first)
                ::operator delete(std::exchange(first, first->next));
    }
};
inline constinit thread_local ScriptMemory scriptMemory{};

// Everything that a script can hold. A value counts its holders and goes with the last one; a new one has a
// count of 1, which belongs to its maker (N5cHandle::New and N5cHandle's constructor take it over).
//
// A class that scripts may see derives from it, supplies Clone, and overrides the operations that make sense
// for it, most often GetMember, GetMemberRef, Assign and Call. All others refuse with the code that is given
// here.
//
// Arguments are borrowed: keep one by putting it into an N5cHandle. A key or value may be a reference to a
// variable; Value gives what it stands for.
class N5cResource {
public:
    N5cResource() = default;
    N5cResource(const N5cResource&) = delete;
    N5cResource& operator=(const N5cResource&) = delete;
    virtual ~N5cResource() = default;

    // ---- Conversions

    virtual bool IsTrue() { return true; }
    virtual ScriptResult ToNumber(double&) { return ScriptResult::NotSupported; }
    virtual ScriptResult ToString(N5String&) { return ScriptResult::NotSupported; }
    virtual ScriptResult ToList(N5cHandle& list); // a list of this one value

    // ---- Operators. The left operand decides; `right` is null for the sign (ScriptWord::Negate).

    virtual ScriptResult BinaryOp(ScriptWord, N5cResource* /*right*/, N5cHandle& /*result*/) {
        return ScriptResult::NotSupported;
    }

    // Called when the last holder lets go.
    virtual void Destroy() { delete this; }

    // ---- Members. GetMember gives a value, GetMemberRef a place that can be assigned to. With `create` a
    // container makes what is missing.

    virtual ScriptResult GetMember(N5cResource& /*key*/, N5cHandle& /*value*/, bool /*create*/) {
        return ScriptResult::InvalidIndex;
    }
    virtual ScriptResult GetMemberRef(N5cResource& key, N5cHandle& place, bool create) {
        return GetMember(key, place, create);
    }
    virtual ScriptResult RemoveMember(N5cResource& /*key*/) { return ScriptResult::InvalidIndex; }

    // This value is the place: take the new value.
    virtual ScriptResult Assign(N5cResource& /*value*/) { return ScriptResult::InvalidAssignment; }

    // ---- Elements, for foreach and for native code

    virtual std::uint32_t Count() { return 0; }
    virtual ScriptResult GetAt(std::uint32_t /*index*/, N5cHandle& /*key*/, N5cHandle& /*value*/) {
        return ScriptResult::InvalidIndex;
    }

    // ---- Calls. On success exactly one result was pushed: N5cVM::PushResult, or N5cVM::PushEmptyList for
    // none.

    virtual ScriptResult Call(N5cList& /*arguments*/) { return ScriptResult::InvalidCall; }

    virtual N5cHandle Clone() = 0;
    virtual bool Equals(N5cResource& /*other*/) { return false; }
    virtual N5cResource* Value() { return this; } // a reference gives what it refers to
    virtual ScriptType TypeCode() { return ScriptType::Other; }

    // ---- Holders. Natives use N5cHandle instead.

    void AddRef() {
        if (crossesThreads) [[unlikely]]
            AddRefAcrossThreads();
        else
            ++references;
    }
    void Release() {
        if (crossesThreads) [[unlikely]]
            ReleaseAcrossThreads();
        else if (--references == 0)
            Destroy();
    }
    bool HasOneHolder() const { return !crossesThreads && references == 1; }
    bool ReleaseIfOthersHold() { // false: nothing was done
        if (crossesThreads || references == 1)
            return false;
        --references;
        return true;
    }

    // From now on the holders are counted so that several threads may hold the value. N5cVM::PostEvent does
    // this to events that come from other threads, and to everything in them.
    void CrossThreads();

    static void* operator new(std::size_t size) { return scriptMemory.Take(size); }
    static void operator delete(void* memory, std::size_t size) { scriptMemory.Give(memory, size); }

    // The machine's own classes, told apart without a cast.
    enum class Kind : std::uint8_t {
        Other,
        Number,
        String,
        List,
        Table,
        Reference,
        Function,
        Coroutine,
        Native
    };
    Kind GetKind() const { return kind; }

    // Value, without a call for the kinds that stand for themselves.
    N5cResource* Target() { return kind == Kind::Reference || kind == Kind::Other ? Value() : this; }

protected:
    explicit N5cResource(Kind kind)
        : kind(kind) {}

private:
    void AddRefAcrossThreads();
    void ReleaseAcrossThreads();

    std::int32_t references = 1;
    const Kind kind = Kind::Other;
    bool crossesThreads = false;
};

// For values that can say what they are in a message.
class N5cDebugHelper {
public:
    virtual ~N5cDebugHelper() = default;
    virtual N5String Describe() = 0;
    virtual N5String TypeName() = 0; // for debuggers
};

// Lets a value go that was held by another one. However deep values are nested, the thread's stack suffices.
void ReleaseNested(N5cResource* value);

// A readable description of any value.
N5String DescribeValue(N5cResource* value);

// True for nothing at all and for the empty list, which is the language's nil.
bool IsNil(N5cResource* value);
