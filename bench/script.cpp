// The script machine beside Lua 5.4: the same programs, in milliseconds. Without the program lua5.4 there is
// nothing to compare with, and Lua's column stays empty.

#include "engine/script/compiler.h"
#include "engine/script/stdlib.h"
#include "engine/script/vm.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <functional>
#include <string>

namespace {

// A benchmark in both languages. With updates at 0 the script itself is timed. Otherwise the
// script only prepares the ground, and that many calls of Update, or rounds of resuming in Lua,
// are timed after it.
struct Program {
    const char* name;
    const char* script;
    const char* lua;
    int updates; // frames that are timed in place of the script itself
};

// The Lua texts end up between double quotes on a shell command line, so they use single quotes
// and avoid characters that the shell would expand, such as $. A program with updates has to leave
// its coroutines in a global table named all, because RunLua appends a loop over that table.
const Program Programs[] = {
    {"counting over globals", "i = 0; while (i < 3000000) { i = i + 1; }",
     "i = 0; while i < 3000000 do i = i + 1 end", 0},
    {"recursive function",
     "function fib(n) { if (n < 2) { return n; } return fib(n - 1) + fib(n - 2); } fib(27);",
     "function fib(n) if n < 2 then return n end return fib(n - 1) + fib(n - 2) end fib(27)", 0},
    {"table by text key",
     "t = { 'speed' => 0, 'range' => 1 };"
     "for (i = 0; i < 1000000; i = i + 1) { t.speed = t.speed + t.range; t['range'] = t['speed'] - i; }",
     "t = { speed = 0, range = 1 }; i = 0;"
     "while i < 1000000 do t.speed = t.speed + t.range; t['range'] = t['speed'] - i; i = i + 1 end",
     0},
    {"string building",
     "for (n = 0; n < 300; n = n + 1) { s = ''; for (i = 0; i < 1000; i = i + 1) { s = s + i + ','; } }",
     "n = 0; while n < 300 do s = ''; i = 0; while i < 1000 do s = s .. i .. ','; i = i + 1 end n = n + 1 "
     "end",
     0},
    {"10,000 coroutines, 20 frames",
     "coroutine walk(step) { var x = 0; while (1) { x = x + step; yield; } }"
     "for (i = 0; i < 10000; i = i + 1) { walk(i).fork(); }",
     "function walk(step) local x = 0; while true do x = x + step; coroutine.yield() end end "
     "all = {}; for i = 1, 10000 do all[i] = coroutine.create(walk); coroutine.resume(all[i], i) end",
     20},
    {"locals in nested blocks",
     "function run() { var sum = 0; for (var i = 0; i < 1000000; i = i + 1)"
     "{ var a = i + 1; { var b = a * 2; { var c = b - a; sum = sum + c; } } } return sum; } run();",
     "function run() local sum = 0; local i = 0; while i < 1000000 do "
     "local a = i + 1; do local b = a * 2; do local c = b - a; sum = sum + c end end i = i + 1 end return "
     "sum end run()",
     0},
    {"calls with two arguments",
     "function add(a, b) { return a + b; } s = 0; for (i = 0; i < 1000000; i = i + 1) { s = add(s, i); }",
     "function add(a, b) return a + b end s = 0; i = 0; while i < 1000000 do s = add(s, i); i = i + 1 end",
     0},
    {"array writes and reads",
     "t = {}; for (i = 0; i < 1000000; i = i + 1) { t[i] = i; } s = 0;"
     "for (i = 0; i < 1000000; i = i + 1) { s = s + t[i]; }",
     "t = {}; i = 0; while i < 1000000 do t[i] = i; i = i + 1 end s = 0; i = 0;"
     "while i < 1000000 do s = s + t[i]; i = i + 1 end",
     0},
    {"foreach",
     "t = {}; for (i = 0; i < 1000; i = i + 1) { t[i] = i; } s = 0;"
     "for (n = 0; n < 1000; n = n + 1) { foreach (t as k => v) { s = s + v; } }",
     "t = {}; i = 0; while i < 1000 do t[i] = i; i = i + 1 end s = 0; n = 0;"
     "while n < 1000 do for k, v in pairs(t) do s = s + v end n = n + 1 end",
     0},
    {"methods and natives",
     "ship = { 'fuel' => 0, 'burn' => func (n) { fuel = fuel + n; return fuel; } }; x = 0;"
     "for (i = 0; i < 500000; i = i + 1) { ship.burn(1); x = abs(i); }",
     "ship = { fuel = 0 }; function ship:burn(n) self.fuel = self.fuel + n; return self.fuel end i = 0; abs "
     "= math.abs;"
     "while i < 500000 do ship:burn(1); x = abs(i); i = i + 1 end",
     0},
};

// Of the processor, as os.clock of Lua gives it.
double Milliseconds(const std::function<void()>& run) {
    const std::clock_t start = std::clock();
    run();
    return static_cast<double>(std::clock() - start) * 1000 / CLOCKS_PER_SEC;
}

// A new machine for each call, so that globals and coroutines of an earlier round can't change
// this one.
double RunOurs(const Program& program) {
    N5cVM vm;
    RegisterStdlib(vm);
    // Compiling is timed alone and then taken off the time of RunString: 250 ms with 2 ms of
    // compiling count as 248. Lua needs no such step, because its clock starts inside a chunk that
    // is already compiled.
    const double compiling = Milliseconds([&] { CompileScript(program.script); });
    const double script = Milliseconds([&] { vm.RunString(program.script); });
    if (program.updates == 0)
        return script - compiling;
    // The sum over the frames, not the mean of one. RunString has already started the coroutines
    // by now, and its own time is dropped.
    return Milliseconds([&] {
        for (int i = 0; i < program.updates; ++i)
            vm.Update();
    });
}

// Less than 0 when Lua isn't there.
double RunLua(const Program& program) {
    std::string text = program.lua;
    // With updates the clock starts behind the program, so that creating the coroutines isn't
    // counted; otherwise it starts in front of it. The spaces at the joints keep the pieces apart
    // as separate statements.
    if (program.updates > 0)
        text += " t0 = os.clock() for frame = 1, " + std::to_string(program.updates) +
                " do for i = 1, #all do coroutine.resume(all[i]) end end";
    else
        text = "t0 = os.clock() " + text;
    // If lua5.4 is missing, the shell's complaint goes to /dev/null and nothing is printed; fscanf
    // then finds no number and the result stays -1.
    const std::string command = "lua5.4 -e \"" + text + " print((os.clock() - t0) * 1000)\" 2>/dev/null";
    FILE* pipe = popen(command.c_str(), "r");
    double milliseconds = -1;
    if (pipe && std::fscanf(pipe, "%lf", &milliseconds) != 1)
        milliseconds = -1;
    // pclose waits for the child to end, so one run doesn't overlap the next.
    if (pipe)
        pclose(pipe);
    return milliseconds;
}

} // namespace

int main() {
    std::printf("%-32s %10s %10s %8s\n", "", "here", "Lua 5.4", "times");
    for (const Program& program : Programs) {
        // In turn, so that a busy machine slows both.
        double ours = RunOurs(program), lua = RunLua(program);
        // Seven rounds with the first, of which the smallest time counts. A single failed run of
        // Lua gives -1, which min then keeps, so the row shows a dash.
        for (int i = 0; i < 6; ++i) {
            ours = std::min(ours, RunOurs(program));
            lua = std::min(lua, RunLua(program));
        }
        // Above 1 the machine here is the slower one: 30 ms against 20 ms prints 1.50x.
        if (lua < 0)
            std::printf("%-32s %8.1fms %10s\n", program.name, ours, "-");
        else
            std::printf("%-32s %8.1fms %8.1fms %7.2fx\n", program.name, ours, lua, ours / lua);
    }
}
