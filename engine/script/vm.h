#pragma once

#include "engine/core/arrays.h"
#include "engine/script/coroutine.h"
#include "engine/script/native.h"
#include "engine/script/table.h"
#include "platform/threads.h"

#include <atomic>
#include <string_view>

class Storage;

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
    // usual; an error in a compiled file is thrown on.
    void RunFile(std::string_view path, unsigned block = 0);

    // Throws N5cParser::Exception for a text that does not compile, N5cException for an error while it ran.
    void RunString(std::string_view text);

    // Runs the file's first block as soon as the script that runs now has ended.
    void QueueInclude(const N5String& name) { includes.Add(name); }

    // True while anything that came from a file of this name can still run.
    bool HoldsFile(std::string_view name) const;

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

    // ---- Variables

    N5cHandle GetGlobalTable() const { return N5cHandle(scopes[0], true); }
    N5cHandle GetScopeTable() const { return N5cHandle(scopes[scopes.Count() - 1], true); }

    // The variable as a place that can be assigned to. Made in the innermost scope when no scope has it.
    N5cHandle FindVariable(N5cResource& name);
    N5cHandle Variable(const char* name);

    // ---- For natives and for the Call of a value

    void PushResult(const N5cHandle& result); // an empty handle counts as nil
    void PushResult(N5cResource* result) { PushResult(N5cHandle(result, true)); }
    void PushEmptyList();

    // Success does nothing; anything else becomes a script error at the current line.
    void ThrowError(ScriptResult result) const;

    // Where the running script stands, for messages: "file (line)".
    N5String CurrentPlace() const;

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

    // A call: what runs, and how everything stood before it.
    struct RetAddr {
        N5cCodeBlock* block; // one use
        N5cResource* callee; // held; null for a nested file or text
        std::uint32_t position;
        std::uint32_t scopes;
        std::uint32_t values;
        bool exit; // the interpreter loop ends with this call
        Leaves leaves;
    };

    // The event handler or trigger that runs. Removing one moves the others up: all walks are told.
    struct HandlerWalk {
        N5cTable* table;
        TArray<N5cTable::EventHandler>* list;
        std::uint32_t next;
        bool running;
        HandlerWalk* outer;
    };

    class RunGuard;

    void Execute();
    void Run(N5cCodeBlock* block, bool cleanUp);
    void PushFrame(N5cResource* callee);
    bool PopFrame();
    void Restore(const RetAddr& frame);
    void RunEventHandlers(bool allScopes);
    void RunHandlers(std::uint32_t lowestScope, TArray<N5cTable::EventHandler> N5cTable::*list);

    TArrayInc<N5cResource*, 64, 2> scopes; // the first is the global table
    std::vector<N5cHandle> coroutines;
    std::vector<N5cHandle> posted, dispatched;
    TArray<N5String> includes;
    bool declsOnly = false;
};
