/*
 * Runs compiled scripts that no longer are what the compiler wrote, and checks that they end in a
 * script error at worst. One test changes bytes of a compiled file, another swaps instructions,
 * and both hand each result to ExpectSafe, which runs it in a child process so that a crash or an
 * endless loop ends only the child. The last test fills the stack with parameters and runs in the
 * test's own process.
 */
#include "engine/script/compiler.h"
#include "engine/script/exception.h"
#include "engine/script/instructions.h"
#include "engine/script/stdlib.h"
#include "engine/script/vm.h"
#include "platform/files.h"
#include "platform/system.h"
#include "tests/support/mangler.h"
#include "tests/support/settings.h"

#include <csignal>
#include <gtest/gtest.h>
#include <random>
#include <sys/time.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

// Goes through every kind of statement once, in two frames.
constexpr std::string_view Program = R"(
    var t = { 1, 'k' => 2, 'f' => func (a, 3, _, b = 4) return a + b; | (x, ::rest) return rest; };
    t.k = t.f(1, 3) or -t.k;
    foreach (t as key => value) { if (key == 'k') break; }
    switch (t.k) { case 5: unset t.k; default: isset t.k; }
    on event(e: 'type' => 'x', 'y' => _) : h { unset event; }
    trigger t event { 'type' => 'x', 'y' => 1 } : again;
    trigger event { 'type' => 'x', 'y' => 2 };
    coroutine child(n) yield n;
    coroutine autorun main() {
        call (child, 1);
        sleep (1, 1);
        wait event('type' => 'x') return;
    }
    with (t) { k = 1 :: 2 :: nil; }
)";

constexpr std::string_view Functions = R"(
    function f(a, 3, _, ::rest) return a; | (x, 'y', b = x) return x; | (1, ::_) return 1;
    coroutine c(n, 2, _, m = 1) yield n;
    f(1, 3, 0); f(1, 3, 0, 4, 5, 6); f(2, 'y'); f(1);
    coroutine autorun main() call (c, 1, 2, 0);
    function g(a) { with ({}) { var b = a; if (b) return b; } }
    with ({}) { var d = g(1); }
)";

// A script error counts as a good end here, so N5cException is swallowed; other exceptions get out
// and end the child with a status that ExpectSafe reports. The hook answers message boxes at once,
// as nobody is there to click them. The second Update gives coroutines that yielded or slept in
// the first a chance to go on.
void RunDamaged(const std::string& path) {
    SetMessageBoxHook([](const std::string&, const std::string&, std::uint32_t) { return IDOK; });
    N5cVM vm;
    RegisterStdlib(vm);
    try {
        vm.RunFile(path);
        vm.Update();
        vm.Update();
    } catch (const N5cException&) {
    }
}

// Damage that reading can't see may make other programs of a script, but they run into script errors at
// worst. A changed jump can make an endless one: each runs in a process of its own that is stopped after a
// while.
void ExpectSafe(const std::string& file) {
    ASSERT_TRUE(WriteWholeFile("damaged.n5c", file));
    const pid_t child = fork();
    if (child == 0) {
        // The interval of zero makes the timer fire once, after 50,000 microseconds of processor
        // time. Nothing here handles SIGPROF, so its default action ends the child.
        const itimerval limit{{}, {0, 50'000}}; // of work, however busy the machine is
        setitimer(ITIMER_PROF, &limit, nullptr);
        RunDamaged("damaged.n5c");
        // Leaves without running exit handlers or flushing buffers copied from the parent, which
        // would otherwise print its pending output twice.
        _exit(0);
    }
    int status = 0;
    waitpid(child, &status, 0);
    // Only a death by SIGPROF is taken for an endless script. Any other signal, or an exit code
    // that isn't 0, fails the test and keeps the file for a closer look.
    const bool endless = WIFSIGNALED(status) && WTERMSIG(status) == SIGPROF;
    if (status != 0 && !endless) {
        WriteWholeFile("crash.n5c", file);
        FAIL() << "status " << status << ", see crash.n5c";
    }
}

// Builds a file of one block without debug lines: the four-byte mark, the number of words, then
// the words in the machine's byte order. Three words make 4 + 4 + 12 = 20 bytes.
std::string MakeFile(const ScriptCode& code) {
    const auto count = static_cast<std::uint32_t>(code.size());
    std::string file = "N5C'";
    file.append(reinterpret_cast<const char*>(&count), sizeof count);
    return file.append(reinterpret_cast<const char*>(code.data()), code.size() * sizeof code[0]);
}

} // namespace

TEST(CompiledFile, RunsSafelyWhenItIsDamaged) {
    ASSERT_TRUE(CompileScriptToFile(Program, "program.n5c", 0));
    const std::string sound = ReadWholeFile("program.n5c").value();
    int run = 0;
    MangleBytes(
        {sound.begin(), sound.end()},
        [&](const MangledBytes& copy) {
            const std::string file(copy.begin(), copy.end());
            try {
                ReadCompiledScript(file, 0);
            } catch (const N5cException&) {
                // Being refused by the reader is a good end too, so only copies that it accepts go
                // on to be run.
                return;
            }
            ++run;
            ExpectSafe(file);
        },
        1000);
    // Guards against a test that proves nothing because the reader refused nearly every copy.
    EXPECT_GT(run, 100);
}

// The stack holds what no compiler would put there. TARN_ROUNDS=7000 runs so many.
TEST(CompiledFile, RunsSafelyWithInstructionsInTheWrongPlace) {
    const ScriptCode sound = CompileScript(Functions).code;
    const auto count = static_cast<std::uint32_t>(sound.size());
    std::vector<std::uint32_t> places, plain; // of instructions without operands; all of these
    // Steps from instruction to instruction, so that an operand is never mistaken for one. The
    // condition leaves out the last word, which keeps the End in its place.
    for (std::uint32_t at = 0; at + 1 < count; at += ScriptInstructionSize(sound.data(), count, at))
        if (DescribeScriptWord(sound[at]).operands == ScriptOperands::None)
            places.push_back(at);
    for (std::uint32_t word = 0; word < ScriptWordLimit; ++word)
        if (DescribeScriptWord(word).operands == ScriptOperands::None)
            plain.push_back(word);
    // The fixed seed gives the same programs in each run, so a failure can be repeated.
    std::mt19937 random(1);
    // Stops at the first failure, as a later one would overwrite crash.n5c.
    for (int left = GetTestSetting("TARN_ROUNDS", 200); left > 0 && !HasFailure(); --left) {
        ScriptCode code = sound;
        // Makes one to three changes, which may hit the same place twice. Since words without
        // operands replace only their like, each instruction keeps its position and length, and
        // jumps still land on the start of one.
        for (auto changes = 1 + random() % 3; changes > 0; --changes)
            code[places[random() % places.size()]] = plain[random() % plain.size()];
        ExpectSafe(MakeFile(code));
    }
}

TEST(CompiledFile, EndsWhenItsParametersFillTheStack) {
    // That many parameters with no body between them make a file of 4,800,012 bytes. No child
    // process shields this test: running out of stack has to come back as an exception, or the
    // whole test program dies.
    ScriptCode code(1'200'000, static_cast<std::uint32_t>(ScriptWord::ParamAny));
    code.push_back(static_cast<std::uint32_t>(ScriptWord::End));
    ASSERT_TRUE(WriteWholeFile("full.n5c", MakeFile(code)));
    SetMessageBoxHook([](const std::string&, const std::string&, std::uint32_t) { return IDOK; });
    N5cVM vm;
    EXPECT_THROW(vm.RunFile("full.n5c"), N5cException);
}
