#include "engine/script/vm.h"

#include "engine/script/compiler.h"
#include "engine/script/run_guard.h"
#include "engine/script/statement_starts.h"
#include "engine/script/stdlib.h"
#include "engine/script/steps.h"
#include "platform/code_page.h"
#include "platform/files.h"
#include "platform/log.h"
#include "platform/system.h"

#include <algorithm>
#include <atomic>
#include <optional>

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

N5String Describe(const N5cException& error) {
    return error.message + (error.subject.IsEmpty() ? N5String() : ": " + error.subject);
}

void ShowScriptError(const N5cException& error) {
    ShowError("Error in script", Describe(error), error.file, error.line);
}

struct Level { // of runs inside each other
    explicit Level(int& runs)
        : runs(runs) {
        ++runs;
    }
    ~Level() { --runs; }
    int& runs;
};

} // namespace

N5cVM* N5cVM::Instance() { return threadsMachine ? threadsMachine : everybodysMachine.load(); }

N5cVM::N5cVM(Visibility visibility)
    : visibility(visibility)
    , hidden(threadsMachine)
    , values(new ScriptValue[ValueLimit])
    , top(values.get())
    , floor(top)
    , allLocals(new ScriptValue[LocalLimit])
    , nextLocals(allLocals.get())
    , readyLocals(nextLocals)
    , files(std::make_shared<std::multiset<std::string, std::less<>>>()) {
    if (visibility == Visibility::ThisThread) {
        threadsMachine = this;
    } else {
        N5cVM* none = nullptr;
        if (threadsMachine || !everybodysMachine.compare_exchange_strong(none, this))
            throw N5cException("Only one instance of N5cVM is allowed");
    }
#ifndef __SANITIZE_ADDRESS__ // which finds what is used after its end, unless the memory is kept
    ++scriptMemory.machines;
#endif
}

N5cVM::~N5cVM() {
    Forget();
#ifndef __SANITIZE_ADDRESS__
    if (--scriptMemory.machines == 0)
        scriptMemory.ReturnAll();
#endif
    if (visibility == Visibility::ThisThread)
        threadsMachine = hidden;
    else
        everybodysMachine = nullptr;
}

void N5cVM::Clear() {
    const MutexGuard lock(Mutex());
    Forget();
}

void N5cVM::Forget() {
    NameLocals();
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
    storyFiles.clear();
    unsetHandlers.clear();
    declsOnly = false;                        // an error in a saved game may have left it on
    if (visibility == Visibility::Everywhere) // the program's own; a short task leaves them alone
        ClearDeniedIncludes();
    PopValues(0);
    scopes.Clear();
    // A table that holds itself may have kept some code, which the next game must not take for its own.
    files = std::make_shared<std::multiset<std::string, std::less<>>>();
    Reset();
}

// A run that was going on while everything was forgotten ends in an idle machine.
void N5cVM::Reset() {
    PopValues(0);
    floor = values.get();
    lowestScope = 1;
    lowestFrame = 0;
    block = nullptr;
    steps = current = next = nullptr;
}

void N5cVM::PopValuesTo(const ScriptValue* end) {
    while (top > end)
        (--top)->Release();
}

// ---- Errors

int N5cVM::CurrentLine() const { return block ? block->LineOf(PositionOf(DistanceOf(current))) : -1; }

void N5cVM::ReportError(const N5String& message) const {
    ShowScriptError(N5cException(message, CurrentSource(), CurrentLine()));
}

// Of the simple forms `name` and `object.name`; else empty.
std::string N5cVM::CalledName() const {
    const std::vector<std::uint32_t>& words = block->Words();
    const std::uint32_t end = PositionOf(DistanceOf(current));
    std::vector<std::uint32_t> before;
    for (std::uint32_t at = 0; at < end;
         at += ScriptInstructionSize(words.data(), static_cast<std::uint32_t>(words.size()), at))
        before.push_back(at);

    const auto word = [&](std::size_t back) {
        return back <= before.size() ? static_cast<ScriptWord>(words[before[before.size() - back]])
                                     : ScriptWord::Nop;
    };
    const auto text = [&](std::size_t back) {
        const std::uint32_t at = before[before.size() - back];
        return std::string(reinterpret_cast<const char*>(&words[at + 2]), words[at + 1]);
    };
    if (word(1) == ScriptWord::LoadVar && word(2) == ScriptWord::PushString)
        return text(2);
    if (word(1) == ScriptWord::LoadLocal && word(2) == ScriptWord::ValueToScope &&
        word(3) == ScriptWord::LoadVar && word(4) == ScriptWord::PushString &&
        word(5) == ScriptWord::PushString)
        return text(4) + "." + text(5);
    return {};
}

void N5cVM::ThrowCallError(ScriptResult result) const {
    const std::string name = result == ScriptResult::InvalidCall ? CalledName() : std::string();
    if (!name.empty())
        throw N5cException(N5String(ScriptResultMessage(result)) + ": " + name, CurrentSource(),
                           CurrentLine());
    ThrowError(result);
}

std::string N5cVM::CurrentSource() const { return block ? block->SourceName() : std::string(); }

void N5cVM::ThrowError(ScriptResult result) const {
    if (result != ScriptResult::Success)
        throw N5cException(result, CurrentSource(), CurrentLine());
}

void N5cVM::ThrowMemberError(ScriptResult result, N5cResource& name) const {
    if (result == ScriptResult::Success)
        return;
    N5cException error(result, CurrentSource(), CurrentLine());
    name.ToString(error.subject);
    throw error;
}

// Called after every so many jumps backwards and calls. What natives do meanwhile, such as loading a world,
// hardly counts.
void N5cVM::CheckEndless() {
    using Clock = std::chrono::steady_clock;
    constexpr std::chrono::seconds Longest(5), MostAtOnce(1);
    const Clock::time_point now = Clock::now();
    if (endless.checked != Clock::time_point())
        endless.time += std::min<Clock::duration>(now - endless.checked, MostAtOnce);
    endless.checked = now;
    if (endless.time > Longest)
        throw N5cException("endless loop");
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
void N5cVM::Execute(bool showsError) {
    const Level level(runs);
    try {
        if (runs > DeepestRun)
            throw N5cException("stack overflow");
        if (runs == 1)
            endless = {};
        Interpret();
    } catch (N5cException& error) {
        if (error.line < 0 && block && block->HasLines()) {
            error.file = CurrentSource();
            error.line = CurrentLine();
        }
        if (showsError)
            ShowScriptError(error);
        throw;
    } catch (...) {
        const std::string file = block && !block->Name().empty() ? block->Name() : "<unknown>";
        ShowBox(N5String::Format("Unexpected error during script execution\nFile: %s\nLine: %i", file.c_str(),
                                 CurrentLine() + 1));
        throw;
    }
    while (!includes.IsEmpty()) {
        const N5String name = includes.RemoveAt(0);
        AddStoryFile(name.View());
        RunFile(name);
    }
}

bool N5cVM::HoldsFile(std::string_view name) const { return files->contains(name); }

void N5cVM::AddStoryFile(std::string_view name) {
    if (std::ranges::find(storyFiles, name) == storyFiles.end())
        storyFiles.emplace_back(name);
}

// Whatever the script declares is global, wherever it is run from.
void N5cVM::Run(CompiledScript script, std::string_view name, AfterError afterError) {
    const CodeBlockUse program(new N5cCodeBlock(std::move(script), std::string(name), files, scopes));
    scopes.LearnNames();
    const RunGuard run(*this);
    if (scopes.Count() > 1)
        scopes.Enter(GetGlobalTable().Detach(), false);
    if (afterError == AfterError::GoOn)
        return RunStatements(*program.Get(), run);
    GoTo(program.Get(), 0);
    Execute();
}

// Each goes on behind the last one that failed, never before it: so it ends.
void N5cVM::RunStatements(N5cCodeBlock& program, const RunGuard& run) {
    program.isSavedState = true;
    const Level level(runs); // they share the time after which a loop is endless
    endless = {};
    const std::uint32_t outerScopes = scopes.Count(), outerFrames = frames.Count(), below = ValueCount();
    std::optional<StatementStarts> starts;
    StatementStarts::Start start{0, 0};
    const bool isWritten = !IsCompiledScriptFile(program.Name()); // its author wants to know
    for (;;) {
        N5String message;
        try {
            GoTo(&program, start.position);
            return Execute(isWritten);
        } catch (const N5cException& error) {
            if (run.WasCleared())
                throw;
            message = Describe(error);
        }
        NameLocals(); // of the calls that the error ended
        const std::uint32_t behind = frames.Count() > outerFrames ? PositionOf(frames[outerFrames].next)
                                                                  : PositionOf(DistanceOf(current)) + 1;
        Log("%s: line %i is left out: %s", program.Name().c_str(), program.LineOf(behind - 1) + 1,
            message.CharPtr());
        if (!starts)
            starts.emplace(program.Words());
        start = starts->FindNext(std::max(behind, start.position + 1));
        while (frames.Count() > outerFrames)
            DropFrame();
        scopes.CloseTo(outerScopes + start.scopes);
        PopValues(below);
    }
}

void N5cVM::RunString(std::string_view text) {
    const MutexGuard lock(Mutex());
    Run(CompileScript(text), {});
}

void N5cVM::RunFile(std::string_view path, unsigned blockIndex, AfterError afterError) {
    const MutexGuard lock(Mutex());
    const std::optional<std::string> data = ReadWholeFile(path);
    if (!data) {
        const std::string asking = CurrentSource();
        ShowBox(N5String("Error in script: ") + ScriptResultMessage(ScriptResult::FileNotFound) +
                "\nFile: " + path +
                (asking.empty()
                     ? N5String()
                     : "\nAsked for by: " + asking + N5String::Format(", line %i", CurrentLine() + 1)));
        return;
    }
    if (IsCompiledScript(*data)) {
        CompiledScript script;
        try {
            script = ReadCompiledScript(*data, blockIndex);
        } catch (const N5cException&) {
            ShowBox(N5String("This file is damaged and can't be read:\n") + path);
            throw;
        }
        Run(std::move(script), path, afterError);
        return;
    }
    try {
        Run(CompileScript(TextFromEditor(ReadWholeText(path).value_or("")), FullPath(path)), path,
            afterError);
    } catch (const N5cParser::Exception& error) {
        ShowError("Compile error", error.message, path, error.line);
    } catch (const N5cException& error) {
        ShowScriptError(error);
    }
}
