/*
 * Counts the holders of values that several threads share, releases nested values without deep
 * recursion, and turns values and result codes into text. CrossThreads switches a value and what
 * it holds to atomic counting; from then on AddRef and Release take the paths defined here.
 * ReleaseNested and DescribeValue keep their state per thread, so that calls made from inside
 * themselves find it.
 */
#include "engine/script/resource.h"

#include "engine/script/function.h"
#include "engine/script/print.h"
#include "engine/script/table.h"

#include <algorithm>
#include <atomic>
#include <vector>

const char* ScriptResultMessage(ScriptResult result) {
    switch (result) {
    case ScriptResult::Success:
        return "success";
    case ScriptResult::NotSupported:
        return "operation is not supported";
    case ScriptResult::DivisionByZero:
        return "division by zero";
    case ScriptResult::InvalidIndex:
        return "invalid index operation";
    case ScriptResult::InvalidCall:
        return "invalid function call";
    case ScriptResult::UnificationFailed:
        return "unification failed";
    case ScriptResult::UndefinedClass:
        return "undefined class";
    case ScriptResult::InvalidAssignment:
        return "invalid assignment";
    case ScriptResult::FileNotFound:
        return "file not found";
    case ScriptResult::NoConversion:
        break;
    }
    return "unknown error";
}

ScriptResult N5cResource::ToList(N5cHandle& list) {
    list = N5cHandle::New<N5cList>(this, nullptr);
    return ScriptResult::Success;
}

void N5cResource::AddRefAcrossThreads() {
    // Relaxed order is enough: whoever adds a holder already is one, so the count can't reach zero
    // meanwhile.
    std::atomic_ref(references).fetch_add(1, std::memory_order_relaxed);
}

void N5cResource::ReleaseAcrossThreads() {
    // fetch_sub gives the count from before, so 1 means the last holder. The acquire and release
    // order lets it see what other threads wrote before they let go.
    if (std::atomic_ref(references).fetch_sub(1, std::memory_order_acq_rel) == 1)
        Destroy();
}

// Call it before another thread holds the value, because the flag and the count up to here are not
// atomic.
void N5cResource::CrossThreads() {
    std::vector<N5cResource*> found{this};
    while (!found.empty()) {
        N5cResource* value = found.back();
        found.pop_back();
        if (!value || value->crossesThreads)
            continue;
        // Marked before its contents are queued, so that values holding each other don't keep the
        // loop going.
        value->crossesThreads = true;
        if (value->kind == Kind::Reference) {
            found.push_back(value->Value());
        } else if (value->kind == Kind::List) {
            found.push_back(static_cast<N5cList*>(value)->Head());
            found.push_back(static_cast<N5cList*>(value)->Tail());
        } else if (value->kind == Kind::Table) {
            static_cast<N5cTable*>(value)->CollectHeld(found);
        }
    }
}

void ReleaseNested(N5cResource* value) {
    using Kind = N5cResource::Kind;
    if (value->GetKind() == Kind::Number || value->GetKind() == Kind::String) {
        value->Release();
        return;
    }
    constexpr int Deepest = 100;
    thread_local int depth = 0;
    thread_local std::vector<N5cResource*> later;
    // In a chain of 250 values the 101st arrives at depth 100 and waits. The outermost call
    // releases it at depth 1, and the 201st waits next.
    if (depth >= Deepest) {
        later.push_back(value);
        return;
    }
    ++depth;
    value->Release();
    if (depth == 1)
        while (!later.empty()) {
            N5cResource* next = later.back();
            // Taken off first, because Release may add to the same vector.
            later.pop_back();
            next->Release();
        }
    --depth;
}

N5String DescribeValue(N5cResource* value) {
    thread_local std::vector<N5cResource*> described;
    constexpr std::size_t Deepest = 100;
    if (described.size() > Deepest || std::find(described.begin(), described.end(), value) != described.end())
        return "..."; // it may hold itself
    described.push_back(value);
    // Takes the entry off on each way out, an exception included.
    struct Leave {
        ~Leave() { described.pop_back(); }
    } leave;

    if (auto* helper = dynamic_cast<N5cDebugHelper*>(value))
        return helper->Describe();
    std::string text;
    PrintValue(value, text);
    return text;
}

bool IsNil(N5cResource* value) {
    if (!value)
        return true;
    value = value->Value();
    return value->GetKind() == N5cResource::Kind::List && static_cast<N5cList*>(value)->IsEmpty();
}
