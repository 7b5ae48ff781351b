#pragma once

#include "engine/script/function.h"

#include <vector>

// A script body that runs a little, yields, and is resumed later: once a frame when it is in the machine's
// live list, or by a call. What a declaration makes is a definition; starting it makes a running instance
// with scopes of its own.
//
// Scripts reach it through the members "create", "recreate", "fork" and "dead".
class N5cCoroutine final : public N5cResource, public N5cDebugHelper {
public:
    enum class State { Definition = 0, Running = 1, Finished = 2 };

    explicit N5cCoroutine(N5String name = {})
        : N5cResource(Kind::Coroutine)
        , name(std::move(name))
        , declaration(this->name)
        , value(N5cHandle::New<N5cList>()) {}

    void SetBody(ScriptParameters bodyParameters, CodeBlockUse bodyBlock, std::uint32_t bodyEntry);

    State GetState() const { return state; }
    bool IsAlive() const { return state != State::Finished; }
    void Finish() {
        state = State::Finished;
        scopes.clear();
    }

    const N5String& Name() const { return name; }
    void SetName(N5String text) { name = std::move(text); }

    // The variable that its declaration made. An instance may have got another name.
    const N5String& Declaration() const { return declaration; }

    // ---- Where it stands, for saved games

    const CodeBlockUse& Block() const { return block; }
    std::uint32_t Entry() const { return entry; }       // the first word of the body
    std::uint32_t Position() const { return position; } // where it goes on
    const std::vector<N5cHandle>& Scopes() const { return scopes; }

    // ---- As every value

    bool IsTrue() override { return IsAlive(); }
    ScriptResult GetMember(N5cResource& key, N5cHandle& member, bool create) override;
    ScriptResult Call(N5cList& arguments) override;
    N5cHandle Clone() override { return N5cHandle(this, true); }
    bool Equals(N5cResource& other) override { return other.Value() == this; }
    N5String Describe() override;
    N5String TypeName() override { return "coroutine"; }

private:
    friend class N5cVM;
    friend class N5cCoroutineProxy;

    ScriptParameters parameters;
    CodeBlockUse block;
    std::uint32_t entry = 0;
    std::uint32_t position = 0;
    std::vector<N5cHandle> scopes; // as they were at its last yield, also while it runs
    N5String name;
    N5String declaration;
    N5cHandle value;
    State state = State::Definition;
    bool runs = false;
};
