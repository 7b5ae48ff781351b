/*
 * Tests the machine where its lifetime, its threads and its stack are strained: values that run
 * scripts while they die, scripts that clear the machine they run in, events posted by other
 * threads, and values nested hundreds of thousands deep. Native functions and destructors reach
 * the machine through N5cVM::Instance, while the tests drive it with RunString, PostEvent and
 * Update.
 */
#include "engine/script/stdlib.h"
#include "engine/script/vm.h"
#include "platform/system.h"

#include <gtest/gtest.h>
#include <thread>

namespace {

std::vector<std::pair<int, int>> seen; // thread, number

N5cHandle Note(N5cList& arguments) {
    seen.emplace_back(N5cHandle(arguments.At(0), true).GetNumber(),
                      N5cHandle(arguments.At(1), true).GetNumber());
    return {};
}

// Called from a running script, so the machine is emptied beneath its caller. Setting fresh
// afterwards shows that the cleared machine can run scripts at once.
N5cHandle ClearMachine(N5cList&) {
    N5cVM::Instance()->Clear();
    N5cVM::Instance()->RunString("fresh = 1;");
    return {};
}

// Uses the machine while it dies, as an object of the game does that tells scripts about its end.
class LastWords final : public N5cResource {
public:
    ~LastWords() override {
        if (N5cVM* vm = N5cVM::Instance()) {
            vm->Variable("said").Set(vm->Variable("said").GetNumber() + 1);
            vm->RunString("function f(a, b) { var c = a + b; return c; } sum = f(1, 2);");
        }
    }
    // Hands out the same object, so that a copied value does not add another death to the count in
    // said.
    N5cHandle Clone() override { return N5cHandle(this, true); }
};

} // namespace

// Wherever the machine lets it go: from a variable, an argument, a scope that closes, or with everything.
TEST(Machine, ValuesMayUseItWhileTheyDie) {
    N5cVM vm;
    RegisterNative("make", [](N5cList&) { return N5cHandle::New<LastWords>(); });
    // Seven objects die: the old value of x, the unused result, y, the one in the table z, the
    // argument of the first g, and b in both calls. n is 100 + 5 + 5.
    vm.RunString("said = 0; x = make(); x = 1; make(); { var y = make(); { var z = { make() }; } }"
                 "function g(a) { var b = make(); return 5; } n = 100 + g(make()) + g(2);");
    EXPECT_EQ(vm.Variable("said").GetNumber(), 7);
    EXPECT_EQ(vm.Variable("n").GetNumber(), 110);
    vm.RunString("kept = make(); ");
    vm.Clear();
    // The old count of 7 went with the other variables, so the death of kept counts from 0 again.
    EXPECT_EQ(vm.Variable("said").GetNumber(), 1);
}

// Wherever their bodies come to lie in memory: so many that some lie as they do in the program.
TEST(Machine, GivesTheVariablesOfEachBodyTheirNames) {
    constexpr int Functions = 20, Bodies = 100;
    std::string script = "sum = 0;";
    for (int function = 0; function < Functions; ++function) {
        for (int body = 0; body < Bodies; ++body) {
            const std::string number = std::to_string(body);
            script += (body == 0 ? "function f(" : "| (") + number + ") { var own = " + number + ";";
            // Filler that gives the bodies different lengths: body 5 of function 3 gets 15 % 13 =
            // 2 extra statements.
            for (int i = body * function % 13; i > 0; --i)
                script += "own = own + 0;";
            script += "return get_var('own'); }";
        }
        // Has to follow its own function, as the next one defines f anew. Each loop adds 0 to 99,
        // which is 4950, and 20 of them make 99000.
        script += "for (i = 0; i < " + std::to_string(Bodies) + "; i = i + 1) sum = sum + f(i);";
    }
    N5cVM vm;
    RegisterStdlib(vm);
    vm.RunString(script);
    EXPECT_EQ(vm.Variable("sum").GetNumber(), Functions * Bodies * (Bodies - 1) / 2);
}

TEST(Machine, EventsOfSeveralThreadsArriveOnceAndInOrder) {
    constexpr int Threads = 4, Events = 500;
    N5cVM vm;
    RegisterNative("note", Note);
    vm.RunString(
        "on event(e: 'type' => 'count') { for (i = 0; i < 20; i = i + 1) {} note(e.thread, e.info.n); }");
    seen.clear();

    std::vector<std::thread> posters;
    for (int thread = 0; thread < Threads; ++thread)
        posters.emplace_back([&vm, thread] {
            for (int n = 0; n < Events; ++n) {
                const N5cHandle event = N5cHandle::New<N5cTable>(), info = N5cHandle::New<N5cTable>();
                info.Member("n").Set(n);
                event.Member("type").Set("count");
                event.Member("thread").Set(thread);
                event.Member("info").Set(info);
                vm.PostEvent(event);
            }
        });
    // Handlers run on this thread while the posters are still posting, so just this thread touches
    // seen. The loop ends only when no event was lost.
    while (seen.size() < std::size_t{Threads} * Events)
        vm.Update();
    for (std::thread& poster : posters)
        poster.join();
    // An event delivered twice could still be waiting; this update would bring it out and make the
    // count wrong.
    vm.Update();

    ASSERT_EQ(seen.size(), std::size_t{Threads} * Events);
    // The next number due from each thread. Events of different threads may mix, but those of one
    // thread must arrive as 0, 1, 2 and so on.
    int next[Threads] = {};
    for (const auto& [thread, number] : seen)
        EXPECT_EQ(number, next[thread]++);
}

TEST(Machine, LetsOthersInWhileItWaits) {
    N5cVM vm;
    const MutexGuard once(N5cVM::Mutex()), twice(N5cVM::Mutex());
    {
        // Has to let go of both levels of the mutex: if one stayed held, the join could wait
        // forever for a thread that wants it. The depth must be 2 again afterwards.
        const N5cVM::LetOthersIn waiting;
        std::thread([&vm] { vm.PostEvent(N5cHandle::New<N5cTable>()); }).join();
    }
    EXPECT_EQ(vm.PostedEvents().size(), 1u);
    EXPECT_EQ(N5cVM::Mutex().Depth(), 2);
    EXPECT_EQ(N5cVM::RelockAll(), 0);
}

TEST(Machine, OneOfAThreadHidesTheProgramsFromIt) {
    N5cVM vm;
    EXPECT_THROW(N5cVM(), N5cException);
    std::thread([&vm] {
        {
            // Allowed beside vm because it is visible to this thread alone. When it dies, the
            // thread sees vm again, and its x never reaches vm.
            N5cVM own(N5cVM::Visibility::ThisThread);
            own.RunString("x = 1;");
            EXPECT_EQ(N5cVM::Instance(), &own);
        }
        EXPECT_EQ(N5cVM::Instance(), &vm);
    }).join();
    EXPECT_FALSE(vm.GetGlobalTable().HasMember("x"));
}

// A menu's script may load another game.
TEST(Machine, ClearEndsTheScriptThatAskedForIt) {
    N5cVM vm;
    RegisterNative("clear", ClearMachine);
    // clear() is called in the middle of an expression, inside a `with` and a function. Neither
    // the coroutine nor the handler may go on to set late.
    vm.RunString("function f() { with ({ 'a' => 1 }) { return 1 + clear(); } }"
                 "coroutine autorun c() { yield; f(); late = 1; }"
                 "on event() { f(); late = 1; }");
    vm.PostEvent(N5cHandle::New<N5cTable>());
    vm.Update();
    vm.Update();
    EXPECT_TRUE(vm.GetGlobalTable().HasMember("fresh"));
    EXPECT_FALSE(vm.GetGlobalTable().HasMember("late"));
    EXPECT_TRUE(vm.LiveCoroutines().empty());
}

TEST(Machine, ClearEndsTheDeclarationsOfASavedGame) {
    N5cVM vm;
    vm.SetDeclsOnly(true); // as an error in its scripts leaves it
    vm.Clear();
    vm.RunString("coroutine autorun patrol() { yield; }");
    EXPECT_EQ(vm.LiveCoroutines().size(), 1u);
}

// Values may lie as deep in each other as they like.
TEST(Machine, LetsDeepValuesGo) {
    N5cVM vm;
    // t nests through table values and l through list tails. Letting go of either by plain
    // recursion would need stack for 200000 levels.
    vm.RunString("t = {}; l = nil; for (i = 0; i < 200000; i = i + 1) { t = { 'in' => t }; l = i :: l; } t = "
                 "0; l = 0;");
    EXPECT_EQ(vm.Variable("i").GetNumber(), 200000);
}

TEST(Machine, LetsDeepEventsOfOtherThreadsGo) {
    N5cHandle list = N5cHandle::New<N5cList>(nullptr, nullptr);
    for (int i = 0; i < 1'000'000; ++i)
        list = N5cHandle::New<N5cList>(list.operator->(), nullptr);
    N5cVM vm;
    // The exchange empties list here, so the posted event alone keeps the million levels alive,
    // and they are released when vm ends.
    std::thread([&] { vm.PostEvent(std::exchange(list, {})); }).join();
    EXPECT_FALSE(list) << "the machine ends with the last holder";
}

TEST(Machine, AnEventThatLiesTooDeepIsPostedOnce) {
    N5cVM vm;
    // This list nests through its heads. The same value is triggered twice before an update, and
    // the handler must hear it once despite its depth.
    vm.RunString("heard = 0; l = nil; for (i = 0; i < 300000; i = i + 1) l = l :: nil;"
                 "on event() heard = heard + 1; trigger event l; trigger event l;");
    vm.Update();
    EXPECT_EQ(vm.Variable("heard").GetNumber(), 1);
}
