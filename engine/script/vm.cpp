#include "engine/script/vm.h"

#include "engine/script/compiler.h"
#include "engine/script/run_guard.h"
#include "engine/script/stdlib.h"
#include "engine/script/steps.h"
#include "platform/files.h"
#include "platform/system.h"

#include <atomic>

namespace {

std::atomic<N5cVM*> everybodysMachine{nullptr};
thread_local N5cVM* threadsMachine = nullptr;

// Loops of the interpreter stand on the thread's stack: one for each file, handler or native call that runs
// inside another.
constexpr int DeepestRun = 200;

void ShowBox(const N5String& text) { MessageBox(std::string(text), "Error", MB_ICONERROR); }

// Lines count from 0; the player counts from 1.
void ShowError(std::string_view kind, std::string_view message, std::string_view file, int line) {
    ShowBox(N5String(kind) + ": " + message + "\nFile: " + file + N5String::Format("\nLine: %i", line + 1));
}

void ShowScriptError(const N5cException& error) {
    ShowError("Error in script", error.message, error.file, error.line);
}

} // namespace

N5cVM* N5cVM::Instance() { return threadsMachine ? threadsMachine : everybodysMachine.load(); }

N5cVM::N5cVM(Visibility visibility)
    : visibility(visibility)
    , hidden(threadsMachine)
    , values(new N5cResource*[ValueLimit])
    , top(values.get())
    , floor(top)
    , files(std::make_shared<std::multiset<std::string, std::less<>>>()) {
    if (visibility == Visibility::ThisThread) {
        threadsMachine = this;
    } else {
        N5cVM* none = nullptr;
        if (threadsMachine || !everybodysMachine.compare_exchange_strong(none, this))
            throw N5cException("Only one instance of N5cVM is allowed");
    }
#ifndef __SANITIZE_ADDRESS__ // which finds what is used after its end, unless the memory is kept
    scriptMemory.keeps = true;
#endif
    scopes.Enter(new N5cTable, false);
}

N5cVM::~N5cVM() {
    Forget();
    if (visibility == Visibility::ThisThread)
        threadsMachine = hidden;
    else
        everybodysMachine = nullptr;
}

void N5cVM::Clear() {
    const MutexGuard lock(Mutex());
    Forget();
    scopes.Enter(new N5cTable, false);
}

void N5cVM::Forget() {
    ++clearings;
    while (frames.Count() > 0)
        DropFrame();
    coroutines.clear();
    {
        const MutexGuard lock(Mutex());
        posted.clear();
    }
    dispatched.clear();
    includes.Clear();
    declsOnly = false;                        // an error in a saved game may have left it on
    if (visibility == Visibility::Everywhere) // the program's own; a short task leaves them alone
        ClearDeniedIncludes();
    PopValues(0);
    scopes.CloseTo(0);
    Reset();
}

// A run that was going on while everything was forgotten ends in an idle machine.
void N5cVM::Reset() {
    PopValues(0);
    floor = values.get();
    lowestScope = 1;
    lowestFrame = 0;
    block = nullptr;
    current = next = nullptr;
}

void N5cVM::PopValues(std::uint32_t count) {
    while (ValueCount() > count)
        (*--top)->Release();
}

// ---- Errors

int N5cVM::CurrentLine() const {
    return block ? block->LineOf(static_cast<std::uint32_t>(current - block->steps.get())) : -1;
}

std::string N5cVM::CurrentSource() const { return block ? block->SourceName() : std::string(); }

void N5cVM::ThrowError(ScriptResult result) const {
    if (result != ScriptResult::Success)
        throw N5cException(result, CurrentSource(), CurrentLine());
}

// ---- The lock

RecursiveMutex& N5cVM::Mutex() {
    static RecursiveMutex mutex;
    return mutex;
}

static std::vector<int>& HoldsGivenUp() {
    thread_local std::vector<int> holds;
    return holds;
}

void N5cVM::UnlockAll() { HoldsGivenUp().push_back(Mutex().UnlockAll()); }

int N5cVM::RelockAll() {
    std::vector<int>& holds = HoldsGivenUp();
    if (holds.empty())
        return 0;
    const int depth = holds.back();
    holds.pop_back();
    Mutex().LockAgain(depth);
    return depth;
}

// ---- Files and texts

// Runs from `next` on until the program ends or a call with its exit mark set leaves. What went wrong is
// shown here; whoever started the run puts the machine back (RunGuard).
void N5cVM::Execute() {
    struct Level {
        explicit Level(int& runs)
            : runs(runs) {
            ++runs;
        }
        ~Level() { --runs; }
        int& runs;
    } level(runs);

    try {
        if (runs > DeepestRun)
            throw N5cException("stack overflow");
        Interpret();
    } catch (N5cException& error) {
        if (error.line < 0 && block && block->HasLines()) {
            error.file = CurrentSource();
            error.line = CurrentLine();
        }
        ShowScriptError(error);
        throw;
    } catch (...) {
        const std::string file = block && !block->Name().empty() ? block->Name() : "<unknown>";
        ShowBox(N5String::Format("Unexpected error during script execution\nFile: %s\nLine: %i", file.c_str(),
                                 CurrentLine() + 1));
        throw;
    }
    while (!includes.IsEmpty())
        RunFile(includes.RemoveAt(0));
}

bool N5cVM::HoldsFile(std::string_view name) const { return files->contains(name); }

// Whatever the script declares is global, wherever it is run from.
void N5cVM::Run(CompiledScript script, std::string_view name) {
    const CodeBlockUse program(new N5cCodeBlock(std::move(script), std::string(name), files));
    const RunGuard run(*this);
    if (scopes.Count() > 1)
        scopes.Enter(GetGlobalTable().Detach(), false);
    GoTo(program.Get(), 0);
    Execute();
}

void N5cVM::RunString(std::string_view text) {
    const MutexGuard lock(Mutex());
    Run(CompileScript(text), {});
}

void N5cVM::RunFile(std::string_view path, unsigned blockIndex) {
    const MutexGuard lock(Mutex());
    const std::optional<std::string> data = ReadWholeFile(path);
    if (!data) {
        ShowBox(N5String("Error in script: ") + ScriptResultMessage(ScriptResult::FileNotFound) +
                "\nFile: " + path);
        return;
    }
    if (IsCompiledScript(*data)) {
        CompiledScript script;
        try {
            script = ReadCompiledScript(*data, blockIndex);
        } catch (const N5cException& error) {
            ShowError("Error in script", error.message, path, error.line);
            throw;
        }
        Run(std::move(script), path);
        return;
    }
    try {
        Run(CompileScript(ReadWholeText(path).value_or(""), FullPath(path)), path);
    } catch (const N5cParser::Exception& error) {
        ShowError("Compile error", error.message, path, error.line);
    } catch (const N5cException& error) {
        ShowScriptError(error);
    }
}
