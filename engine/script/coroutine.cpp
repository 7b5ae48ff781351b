/*
 * Gives scripts their hold on coroutines: reading a member such as `fork` yields a proxy that
 * holds the coroutine, and the work is done when that proxy is called. Creating makes an instance
 * from a definition and switches the machine into it; calling the instance later resumes it. A
 * saved game goes through Recreate, which finds handlers and the place to go on by the ordinals of
 * their instructions and gives up when one can't be found.
 */
#include "engine/script/coroutine.h"

#include "engine/script/code_words.h"
#include "engine/script/vm.h"

static N5cHandle Argument(const N5cList& arguments, std::uint32_t index) {
    return N5cHandle(arguments.At(index), true);
}

// `instance.fork` and the others, until they are called.
class N5cCoroutineProxy final : public N5cResource {
public:
    enum class Member { Create, Recreate, Fork };

    // Holds a handle, so the coroutine outlives a script that keeps just the member.
    N5cCoroutineProxy(N5cCoroutine& owner, Member member)
        : coroutine(&owner, true)
        , member(member) {}

    ScriptResult Call(N5cList& arguments) override {
        N5cVM& vm = *N5cVM::Instance();
        auto& owner = static_cast<N5cCoroutine&>(*coroutine);
        switch (member) {
        case Member::Create:
            return Create(vm, owner, arguments);
        // A misfit is reported and answered with an empty list, yet counts as Success, so the
        // script that restores the game isn't stopped by it.
        case Member::Recreate:
            if (const N5cHandle instance = Recreate(owner, arguments)) {
                if (Argument(arguments, SavedLive).GetNumber() != 0)
                    vm.AddLiveCoroutine(static_cast<N5cCoroutine&>(*instance));
                vm.PushResult(instance);
            } else { // the others of a saved game go on
                vm.ReportError("coroutine " + Argument(arguments, SavedName).GetString() +
                               " doesn't fit its declaration any more");
                vm.PushEmptyList();
            }
            return ScriptResult::Success;
        // Puts the coroutine itself on the live list, not a new instance. A string as first
        // argument renames it beforehand.
        case Member::Fork:
            if (arguments.Head() && arguments.Head()->TypeCode() == ScriptType::String)
                arguments.Head()->ToString(owner.name);
            vm.AddLiveCoroutine(owner);
            vm.PushEmptyList();
            return ScriptResult::Success;
        }
        return ScriptResult::InvalidCall;
    }
    N5cHandle Clone() override {
        return N5cHandle::New<N5cCoroutineProxy>(static_cast<N5cCoroutine&>(*coroutine), member);
    }

    // When no instance can be made, for instance because the arguments don't fit, nothing is
    // switched in and the caller gets the reason.
    static ScriptResult Create(N5cVM& vm, N5cCoroutine& definition, N5cList& arguments) {
        N5cHandle instance;
        const ScriptResult result = vm.MakeInstance(definition, arguments, instance);
        if (result == ScriptResult::Success)
            vm.SwitchIn(static_cast<N5cCoroutine&>(*instance), N5cVM::Leaves::Instance);
        return result;
    }

private:
    // The order of the arguments to `recreate`; whatever writes the saved call has to keep to it.
    enum { SavedName, SavedLive, SavedScopes, SavedTriggers, SavedHandlers, SavedYields };

    static N5cHandle Recreate(const N5cCoroutine& definition, const N5cList& arguments);
    static bool RestoreHandlers(const N5cCoroutine& instance, const N5cHandle& saved, N5cTable& scope,
                                ScriptWord word);

    const N5cHandle coroutine;
    const Member member;
};

namespace {

// The ordinal comes from a script, so it may be anything. Written this way round, the test turns
// away NaN as well as negative numbers, and the upper bound keeps the cast in range: there can't
// be more instructions than words. A fraction is cut off, 2.7 counts as 2.
std::optional<std::uint32_t> FindPlace(const N5cCoroutine& instance, ScriptWord word, double ordinal) {
    if (!(ordinal >= 0 && ordinal < instance.Block()->Words().size()))
        return std::nullopt;
    return FindCodeWord(instance.Block()->Words(), instance.Entry(), word,
                        static_cast<std::uint32_t>(ordinal));
}

} // namespace

// A saved handler is an ordinal, with its name in front when it has one.
bool N5cCoroutineProxy::RestoreHandlers(const N5cCoroutine& instance, const N5cHandle& saved, N5cTable& scope,
                                        ScriptWord word) {
    const bool trigger = word == ScriptWord::AddTrigger;
    N5String name;
    // The values "open", 0, 2 make a handler "open" from ordinal 0 and an unnamed one from ordinal
    // 2, because the name is used up by the first ordinal behind it.
    for (std::uint32_t i = 0; i < saved.Count(); ++i) {
        const N5cHandle value = saved.ValueAt(i);
        if (value->TypeCode() == ScriptType::String) {
            name = value.GetString();
            continue;
        }
        // With the instruction found at word 40, a trigger is entered at 42 and an event handler
        // at 39.
        const auto place = FindPlace(instance, word, value.GetNumber());
        if (!place)
            return false;
        // A trigger begins behind its instruction, an event handler with the nil in front of its first event.
        (trigger ? scope.triggers : scope.eventHandlers)
            .Add({instance.Block(), trigger ? *place + 2 : *place - 1, std::exchange(name, {})});
    }
    return true;
}

// A running instance as a saved game describes it; empty when that doesn't fit the declaration.
N5cHandle N5cCoroutineProxy::Recreate(const N5cCoroutine& definition, const N5cList& arguments) {
    if (!definition.block)
        return {};
    auto* instance = new N5cCoroutine(Argument(arguments, SavedName).GetString());
    // Owned by the handle from here on, so that the early returns below let go of a half-built
    // instance.
    N5cHandle made(instance, false);
    instance->declaration = definition.declaration;
    // Has to come before any FindPlace, which reads the instance's block and counts from its
    // entry. It also sets the position to the entry, which stays so when there were no yields.
    instance->SetBody(definition.parameters, definition.block, definition.entry);
    // As a mere definition it would start yet another instance when called, instead of going on.
    instance->state = N5cCoroutine::State::Running;

    // Scopes, triggers and handlers are parallel lists: element i of the other two belongs to
    // scope i. Scopes that are no tables are taken over without handlers.
    const N5cHandle scopes = Argument(arguments, SavedScopes);
    for (std::uint32_t i = 0; i < scopes.Count(); ++i) {
        const N5cHandle scope = scopes.ValueAt(i);
        instance->scopes.push_back(scope);
        auto* table = scope.As<N5cTable>();
        if (table && !(RestoreHandlers(*instance, Argument(arguments, SavedTriggers).ValueAt(i), *table,
                                       ScriptWord::AddTrigger) &&
                       RestoreHandlers(*instance, Argument(arguments, SavedHandlers).ValueAt(i), *table,
                                       ScriptWord::NextEvent)))
            return {};
    }

    // One that had not run yet begins at its beginning.
    if (const double yields = Argument(arguments, SavedYields).GetNumber(); yields != 0) {
        // Yields count from 1, ordinals from 0. After 3 yields, ordinal 2 is looked up; with that
        // Yield at word 50, the instance goes on at 51.
        const auto place = FindPlace(*instance, ScriptWord::Yield, yields - 1);
        if (!place)
            return {};
        instance->position = *place + 1;
    }
    return made;
}

// Entry and position start out equal; the entry stays as the base for counting ordinals while the
// position moves on.
void N5cCoroutine::SetBody(ScriptParameters bodyParameters, CodeBlockUse bodyBlock, std::uint32_t bodyEntry) {
    parameters = std::move(bodyParameters);
    block = std::move(bodyBlock);
    entry = position = bodyEntry;
}

// A definition counts as alive, so its "dead" is 0; it turns 1 with Finish. Each read of the other
// members makes a new proxy.
ScriptResult N5cCoroutine::GetMember(N5cResource& key, N5cHandle& member, bool) {
    using Member = N5cCoroutineProxy::Member;
    N5String name;
    key.ToString(name);
    if (name == "dead")
        member = N5cHandle::New<N5cNumber>(IsAlive() ? 0 : 1);
    else if (name == "create")
        member = N5cHandle::New<N5cCoroutineProxy>(*this, Member::Create);
    else if (name == "recreate")
        member = N5cHandle::New<N5cCoroutineProxy>(*this, Member::Recreate);
    else if (name == "fork")
        member = N5cHandle::New<N5cCoroutineProxy>(*this, Member::Fork);
    else
        return ScriptResult::InvalidIndex;
    return ScriptResult::Success;
}

// A definition starts a new instance with the arguments. A running instance is resumed and the
// arguments are ignored. One that is finished, or that is in the middle of running, can't be
// entered.
ScriptResult N5cCoroutine::Call(N5cList& arguments) {
    N5cVM& vm = *N5cVM::Instance();
    if (state == State::Definition)
        return N5cCoroutineProxy::Create(vm, *this, arguments);
    if (state == State::Finished || runs)
        return ScriptResult::InvalidCall;
    vm.SwitchIn(*this, N5cVM::Leaves::Value);
    return ScriptResult::Success;
}

N5String N5cCoroutine::Describe() {
    N5String text = "<coroutine";
    if (!name.IsEmpty())
        text += " " + name;
    if (state == State::Running)
        text += "running";
    else if (state == State::Finished)
        text += "finished";
    return text + ">";
}
