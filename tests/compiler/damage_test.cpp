#include "engine/script/compiler.h"
#include "engine/script/exception.h"
#include "engine/script/stdlib.h"
#include "engine/script/vm.h"
#include "platform/files.h"
#include "platform/system.h"
#include "tests/support/mangler.h"

#include <csignal>
#include <gtest/gtest.h>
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

} // namespace

// Damage that reading can't see may make other programs of a script, but they run into script errors at
// worst. A changed jump can make an endless one: each runs in a process of its own that is stopped after a
// while.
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
                return;
            }
            ++run;
            ASSERT_TRUE(WriteWholeFile("damaged.n5c", file));
            const pid_t child = fork();
            if (child == 0) {
                const itimerval limit{{}, {0, 50'000}};
                setitimer(ITIMER_REAL, &limit, nullptr);
                RunDamaged("damaged.n5c");
                _exit(0);
            }
            int status = 0;
            waitpid(child, &status, 0);
            const bool endless = WIFSIGNALED(status) && WTERMSIG(status) == SIGALRM;
            if (status != 0 && !endless) {
                WriteWholeFile("crash.n5c", file);
                FAIL() << "status " << status << ", see crash.n5c";
            }
        },
        1000);
    EXPECT_GT(run, 100);
}
