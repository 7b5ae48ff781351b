#pragma once

#include "engine/core/arrays.h"
#include "engine/script/code_words.h"
#include "engine/script/coroutine.h"
#include "engine/script/native.h"
#include "engine/script/scope_stack.h"
#include "engine/script/table.h"
#include "platform/threads.h"

#include <chrono>
#include <memory>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

class ScriptArgumentWalk;
class Storage;
struct CompiledScript;
struct ScriptStep;

N5cHandle MakeEvent(const char* type); // a table, to be completed and posted

// The script machine. Scripts run on the thread that made it; PostEvent alone may be called from any thread.
//
// A variable is looked up from the innermost scope outwards, through the callers' scopes too, down to the
// global table.
class N5cVM {
public:
    // The machine of this thread if it has one of its own, else the program's. Null when there is none.
    static N5cVM* Instance();

    // A machine for one short task (an effect file, a test) can be made beside the program's: only the thread
    // that made it sees it, for as long as it lives.
    enum class Visibility { Everywhere, ThisThread };

    // There is one machine for everybody; a second one throws.
    explicit N5cVM(Visibility visibility = Visibility::Everywhere);
    ~N5cVM();
    N5cVM(const N5cVM&) = delete;
    N5cVM& operator=(const N5cVM&) = delete;

    // ---- Running scripts. Errors are shown to the player in a message box. All of it may be called while
    // another script runs, which then goes on as if nothing had been there.

    // Runs a source file, or one block of a compiled file. After an error in a source file it returns as
    // usual; an error in a compiled file is thrown on, or costs only the statement that failed, with a line
    // in the log. Scripts that go on are saved games: the keys of their tables may be any words, so members
    // of a table that is being made hide no variable there.
    enum class AfterError { Throw, GoOn };
    void RunFile(std::string_view path, unsigned block = 0, AfterError afterError = AfterError::Throw);

    // Throws N5cParser::Exception for a text that does not compile, N5cException for an error while it ran.
    void RunString(std::string_view text);

    // Runs the file's first block as soon as the script that runs now has ended.
    void QueueInclude(const N5String& name) { includes.Add(name); }

    // True while anything that came from a file of this name can still run.
    bool HoldsFile(std::string_view name) const;

    // The files of the story, each where it ran first: a mission's, and what scripts include.
    const std::vector<std::string>& StoryFiles() const { return storyFiles; }
    void AddStoryFile(std::string_view name);

    // Forgets everything: variables, natives, coroutines, events.
    void Clear();

    // ---- Events

    // Queues an event for the next Update. By convention it is a table with a member "type". An empty handle
    // does nothing. From any thread.
    void PostEvent(const N5cHandle& event);

    // The frame's step: hands the events that were posted since the last one to all triggers and event
    // handlers, then resumes every live coroutine. Script errors end here.
    void Update();

    // Writes the storable globals, the events that are waiting and the live coroutines as a script.
    void StoreVariables(Storage& storage);

    // Global handlers and triggers that a file has declared and that were unset since. A saved game, which
    // runs the file again, unsets them anew.
    void StoreUnsetHandlers(Storage& storage) const;
    enum class Handlers { Events, Triggers };
    void UnsetHandler(Handlers kind, std::string_view file, const HandlerName& name);
    void UnsetHandler(Handlers kind, std::string_view file, std::uint32_t ordinal); // among all of its kind
    void ForgetHandlersOf(std::string_view file); // before it runs again: they would all be there twice

    // ---- Variables

    N5cHandle GetGlobalTable() { return N5cHandle(&scopes.Globals(), true); }
    N5cHandle GetScopeTable() {
        NameLocals();
        return N5cHandle(&scopes.Innermost(), true);
    }

    // The variable as a place that can be assigned to. Made in the innermost scope when no scope has it.
    N5cHandle FindVariable(N5cResource& name);
    N5cHandle Variable(const char* name);

    // Its value as a script reads it: a variable that no scope has is made too, and noted in "script.log".
    N5cHandle ReadVariable(N5cResource& name);

    // ---- For natives and for the Call of a value

    void PushResult(N5cHandle result); // an empty handle counts as nil
    void PushEmptyList();

    // Success does nothing; anything else becomes a script error at the current line.
    void ThrowError(ScriptResult result) const;

    // Shows an error at the current line and goes on.
    void ReportError(const N5String& message) const;

    // ---- Coroutines

    const std::vector<N5cHandle>& LiveCoroutines() const { return coroutines; }
    void AddLiveCoroutine(N5cCoroutine& instance) { coroutines.emplace_back(&instance, true); }

    // Puts a new instance into the live list: its first step runs in the next Update.
    ScriptResult ScheduleCoroutine(N5cCoroutine& definition, N5cList& arguments);

    const std::vector<N5cHandle>& PostedEvents() const { return posted; }

    // While it is on, `coroutine autorun` declares without starting.
    void SetDeclsOnly(bool on) { declsOnly = on; }

    // ---- The lock. Whatever runs scripts holds it, and PostEvent takes it. Loaders that read script tables
    // outside of a run hold it too: std::lock_guard lock(N5cVM::Mutex());

    static RecursiveMutex& Mutex();
    static void Lock() { Mutex().lock(); }
    static void Unlock() { Mutex().unlock(); }

    // Lets the others in while this thread waits for one of them, however often it holds the lock, and takes
    // it back. Scripts and their values must be left alone in between.
    static void UnlockAll();
    static int RelockAll(); // how often it is held again
    struct LetOthersIn {
        LetOthersIn() { UnlockAll(); }
        ~LetOthersIn() { RelockAll(); }
        LetOthersIn(const LetOthersIn&) = delete;
        LetOthersIn& operator=(const LetOthersIn&) = delete;
    };

private:
    friend class N5cHandle;
    friend class N5cFunction;
    friend class N5cCoroutine;
    friend class N5cCoroutineProxy;

    // What a call leaves on the value stack when its body returns or yields.
    enum class Leaves : std::uint8_t { Value, Instance, Nothing };

    // A call that runs, and how everything stood before it.
    struct RetAddr {
        N5cResource* callee; // held; a function or coroutine
        N5cCodeBlock* block;
        const ScriptStep* steps;
        ScriptValue* locals;
        ScriptValue* values; // behind the last one that the caller had
        std::uint32_t next;  // the distance of the step to go on at
        std::uint32_t scopes;
        bool exit; // the interpreter loop ends with this call
        Leaves leaves;
    };

    // A walk along the handlers of a table. Handlers come and go meanwhile: all walks are told.
    struct HandlerWalk {
        N5cTable* table;
        TArray<N5cTable::EventHandler> N5cTable::*list;
        std::uint32_t position;
        bool removed; // the handler that runs is gone
        HandlerWalk* outer;
    };
    using HandlerList = TArray<N5cTable::EventHandler> N5cTable::*;

    class RunGuard;

    // ---- interpreter.cpp
    void Interpret();
    int CurrentLine() const; // from 0; -1 when it isn't known
    std::string CurrentSource() const;
    void Need(std::uint32_t values) const;
    void ThrowCallError(ScriptResult result) const;
    void ThrowMemberError(ScriptResult result, N5cResource& name) const;
    std::string CalledName() const;
    void CheckEndless();

    bool IsReady(const N5cFunction::Body& body) const;
    ScriptValue Operate(ScriptWord word, ScriptValue left, ScriptValue right) const;

    // ---- variables.cpp. A name comes as its number and its text; values that are given are held for the
    // caller.
    static ScriptValue Held(ScriptValue value) {
        value.Hold();
        return value;
    }
    std::uint32_t NumberOf(N5cResource& name);
    bool HasMember(std::uint32_t objects, N5cResource& name) const;
    std::uint32_t FindGlobal(std::uint32_t name, N5cResource& text);
    ScriptValue Lookup(std::uint32_t name, N5cResource& text);
    ScriptValue LoadVariable(std::uint32_t name, N5cResource& text);
    ScriptValue MakeVariable(std::uint32_t name, N5cResource& text);
    ScriptValue LoadMember(ScriptValue object, ScriptValue key);
    ScriptValue LoadForChange(std::uint32_t name, N5cResource& text);
    N5cHandle FindPlace(N5cResource& name, bool values);
    void AssignVariable(std::uint32_t name, N5cResource& text, ScriptValue value);
    void AssignMember(ScriptValue object, ScriptValue key, ScriptValue value);
    enum DeclarationMode : std::uint32_t { Var, Nonstorable, Storable };
    void DeclareVariable(std::uint32_t name, ScriptValue text, ScriptValue value, std::uint32_t mode);
    void DeclareVariable(ScriptValue text, ScriptValue value, std::uint32_t mode);
    bool IsSet(ScriptValue name, bool memberOnly);
    void Unset(ScriptValue name, bool memberOnly);
    void WarnUninitialized(N5cResource& name) const;
    void NoteMisspelled(std::uint32_t name, N5cResource& text);
    void PopScope();

    // ---- locals.cpp
    void PrepareCall(N5cFunction::Body& body);
    bool HasRoomFor(std::size_t places) {
        return places <= static_cast<std::size_t>(readyLocals - nextLocals) || MakeRoomFor(places);
    }
    bool MakeRoomFor(std::size_t places);
    bool AsksCallers(const NumberedBody& body);
    // Whoever looks at scopes, opens one or asks for a variable by its name calls it first.
    void NameLocals() {
        if (locals)
            NameAllLocals();
    }
    void NameAllLocals();
    void OpenScopes(const NumberedBody& body, std::uint32_t innermost, ScriptValue* places,
                    std::span<const ScopeStack::Entered>& objects);

    // ---- calls.cpp
    std::uint32_t DistanceOf(const ScriptStep* step) const;
    void GoTo(N5cCodeBlock* newBlock, std::uint32_t position);
    void GoToNumbered(const N5cFunction::Body& body);
    void PushFrame(N5cResource* callee, Leaves leaves, std::uint32_t below);
    void DropFrame();
    bool LeaveCall(bool finished);
    void MakeParameter(ScriptWord kind);
    ScriptParameters TakeParameters();
    void CallValues(std::uint32_t count, bool mayBeList);
    void EnterPlain(N5cResource* callee, N5cFunction::Body& body, std::uint32_t count);
    bool EnterFunction(N5cFunction& function, const ScriptArgumentWalk& arguments, std::uint32_t below,
                       bool mayNumber);
    void EnterNumbered(N5cFunction& function, const N5cFunction::Body& body,
                       const ScriptArgumentWalk& arguments, std::uint32_t below);
    ScriptResult CallFunction(N5cFunction& function, N5cList& arguments);
    ScriptResult MakeInstance(N5cCoroutine& definition, N5cList& arguments, N5cHandle& instance);
    void SwitchIn(N5cCoroutine& instance, Leaves leaves);
    void SwitchOut(N5cCoroutine& instance, std::uint32_t below);
    void StartDeclared(ScriptValue value, ScriptValue name);
    N5cHandle CallValue(N5cResource& callee, N5cList& arguments, bool newScope);
    std::uint32_t CoroutineScopes() const;

    // ---- vm.cpp
    void Execute(bool showsError = true);
    void Run(CompiledScript script, std::string_view name, AfterError afterError = AfterError::Throw);
    void RunStatements(N5cCodeBlock& program, const RunGuard& run);

    // ---- events.cpp
    void AddHandler(HandlerList list, const N5cHandle& name, std::uint32_t entry);
    void RemoveHandler(HandlerList list, const N5String& name);
    void RemoveHandlerAt(N5cTable& table, HandlerList list, std::uint32_t position);
    struct UnsetHandlerOf {
        HandlerList list;
        std::string file;
        HandlerName name;
        bool operator==(const UnsetHandlerOf&) const = default;
    };
    static UnsetHandlerOf Identify(HandlerList list, const N5cTable::EventHandler& handler);
    void RunEventHandlers(std::uint32_t lowest);
    void RunHandlers(HandlerList list, std::uint32_t lowest);
    void RunHandlersOf(N5cTable& table, HandlerList list);
    void DropFinished();
    N5cResource* NextEvent(ScriptValue previous);

    void Forget();
    void Reset();
    std::uint32_t ValueCount() const { return static_cast<std::uint32_t>(top - values.get()); }
    void PopValues(std::uint32_t count) { PopValuesTo(values.get() + count); }
    void PopValuesTo(const ScriptValue* end);

    static constexpr std::uint32_t ValueLimit = 1 << 20, FrameLimit = 20000, LocalLimit = 1 << 18;

    const Visibility visibility;
    N5cVM* const hidden; // the one that this thread saw before
    const std::thread::id thread = std::this_thread::get_id();

    std::unique_ptr<ScriptValue[]> values; // held
    ScriptValue* top;                      // behind the last value
    ScriptValue* floor;                    // a run leaves what lies below it alone
    ScopeStack scopes;
    std::uint32_t lowestScope = 1; // a run closes no scope and leaves no call below these
    std::uint32_t lowestFrame = 0;
    ScriptRow<RetAddr> frames{FrameLimit};

    // Variables of functions, until somebody asks for them by name. Those that nobody uses hold nothing.
    std::unique_ptr<ScriptValue[]> allLocals;
    ScriptValue* locals = nullptr; // of the call that runs; null when its variables have names
    ScriptValue* nextLocals;       // of the next call
    ScriptValue* readyLocals;      // behind the last one that was ever in use

    N5cCodeBlock* block = nullptr;
    const ScriptStep* steps = nullptr;   // of the block, or of the numbered body that runs
    const ScriptStep* current = nullptr; // the instruction that runs
    const ScriptStep* next = nullptr;
    int runs = 0; // interpreter loops inside each other

    // How long the outermost run has gone on.
    struct {
        std::chrono::steady_clock::time_point checked;
        std::chrono::steady_clock::duration time{};
    } endless;
    static constexpr std::uint32_t EndlessCheck = 1 << 20; // jumps backwards and calls

    std::uint32_t clearings = 0; // scripts that ran before a Clear don't go on

    std::vector<N5cHandle> coroutines;
    std::vector<N5cHandle> posted, dispatched;
    std::uint32_t lastEvent = 0;
    HandlerWalk* walk = nullptr;
    TArray<N5String> includes;
    std::shared_ptr<std::multiset<std::string, std::less<>>> files; // that code blocks came from
    std::vector<std::string> storyFiles;
    std::vector<UnsetHandlerOf> unsetHandlers;
    bool declsOnly = false;
};
