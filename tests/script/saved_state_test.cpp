/*
 * Runs scripts in one machine, saves that machine as text, loads the text into a new machine and
 * compares how the two go on. Game ties this together: its constructor writes the declarations to
 * world.n5c, Start begins a new game, Save takes the text, Load runs it elsewhere, and Play
 * gathers what is printed, frame by frame. The files have fixed names and the print console is set
 * through a free function, so the tests end one Game before they build the next. The last test
 * looks at the text of single values instead.
 */
#include "engine/script/compiler.h"
#include "engine/script/print.h"
#include "engine/script/stdlib.h"
#include "engine/script/storage.h"
#include "engine/script/vectors.h"
#include "engine/script/vm.h"
#include "platform/files.h"
#include "platform/system.h"

#include <gtest/gtest.h>

#include <set>

namespace {

// A game whose scripts run, are saved as text and go on from that text in a new machine.
class Game : N5cPrintConsole {
public:
    // The declarations are only written here, not run, because Start and Load run them in
    // different ways.
    explicit Game(const std::string& declarations)
        : vm(N5cVM::Visibility::ThisThread) {
        SetPrintConsole(PrintMode::Console, this);
        RegisterStdlib(vm);
        RegisterVectorsLibrary(vm);
        WriteWholeFile("world.n5c", declarations);
    }
    // Turns printing off whoever set it last, so a Game that ended after a newer one was built
    // would silence the newer one.
    ~Game() { SetPrintConsole(PrintMode::Nowhere); }

    void Start(const char* script) {
        vm.RunFile("world.n5c");
        vm.RunString(script);
    }

    // Puts a line before the saved text that includes world.n5c for its declarations alone and
    // then returns to full mode for the text itself. With asText the file holds the source,
    // otherwise its compiled form, and both go through the same RunFile.
    void Load(const std::string& saved, bool asText = false) {
        const std::string whole =
            "__decls_only('decls_only'); include('world.n5c'); __decls_only('full');\n" + saved;
        // ASSERT_TRUE returns from Load alone, so if the file can't be made the calling test still
        // goes on, with a machine into which nothing was loaded.
        ASSERT_TRUE(asText ? WriteWholeFile("saved.n5c", whole)
                           : CompileScriptToFile(whole, "saved.n5c", CompileWithDebugLines));
        // GoOn keeps the statements behind a failing one running, so that one bad entry doesn't
        // cost the rest of a saved game.
        vm.RunFile("saved.n5c", 0, N5cVM::AfterError::GoOn);
    }

    std::string Save() {
        Storage storage;
        vm.StoreVariables(storage);
        return storage.Text();
    }

    // What the scripts print in so many frames. Within a frame the order of coroutines is left open.
    std::vector<std::multiset<std::string>> Play(int frames) {
        // Frames are counted from this call, so the results of two machines can be compared
        // directly.
        printed.clear();
        for (int i = 0; i < frames; ++i) {
            // The set has to be there before Update, as Print adds to the last one. A frame that
            // prints nothing leaves an empty set.
            printed.emplace_back();
            vm.Update();
        }
        return printed;
    }

    N5cVM vm;

private:
    void Print(const N5String& text) override {
        // Until the first frame is played there is no set to add to, so what Start or Load prints
        // is dropped.
        if (!printed.empty())
            printed.back().emplace(text);
    }

    std::vector<std::multiset<std::string>> printed;
};

} // namespace

TEST(SavedState, ScriptsGoOnWhereTheyStood) {
    // With three places leg is 3 after the first round and 6 after the second, so leg > 5 first
    // holds in the second. With a single place it takes six rounds.
    const std::string world = R"(
        coroutine patrol(ship, places) {
            var leg = 0;
            on event('type' => 'Hit') : hit { print(ship, ' hit at ', leg); }
            var unused = func () { return 1; };
            while (true) {
                foreach (places as place) {
                    leg = leg + 1;
                    print(ship, ' to ', place);
                    yield;
                }
                trigger leg > 5 do : tired { print(ship, ' is tired'); unset trigger tired; }
                sleep (2, 1);
            }
        }
        coroutine autorun clock() {
            var seconds = 0;
            while (true) { seconds = seconds + 1; yield; print('tick ', seconds); yield seconds; }
        }
    )";
    // Held is reached in two ways, through a storable variable and as a running coroutine, but
    // Ship only as a running one.
    const char* start = R"(
        var storable world = { 'name' => 'it\'s "far"\n', 3 => { 0.1, -5, vector(1, 2.5, -3) },
                               'empty' => {}, 'list' => (1::2::nil)::'a'::nil, 'call' => print };
        var storable nothing = nil;
        var storable native = print;
        var forgotten = 5;
        var storable held = patrol.create('Held', { 'Moon' });
        patrol.create('Ship', { 'Earth', 'Mars', 'Venus' }).fork();
        held.fork();
    )";
    // Saving after 0 to 15 frames catches the coroutines at different places: within the foreach,
    // asleep, or between the two yields of clock.
    for (int frames = 0; frames < 16; ++frames) {
        SCOPED_TRACE(frames);
        std::string saved;
        std::vector<std::multiset<std::string>> later;
        {
            Game game(world);
            game.Start(start);
            game.Play(frames);
            // Raised between the last frame and the save, so an event that still waits for its
            // handlers would have to be in the text too.
            game.vm.RunString("trigger event { 'type' => 'Hit' };");
            saved = game.Save();
            later = game.Play(12);
        }
        Game again(world);
        again.Load(saved);
        // Compared before the first frame, since playing would change the state that the text
        // describes.
        EXPECT_EQ(again.Save(), saved);
        EXPECT_EQ(again.Play(12), later);
    }
}

// Instances with names of their own, those of declarations that are gone, and one whose script was changed.
TEST(SavedState, OneCoroutineSpoilsNoOther) {
    const std::string world = "coroutine worker() { while (true) { yield; print('work'); } }"
                              "coroutine changed() { yield; yield; yield; }";
    std::string saved;
    {
        Game game(world);
        // The coroutine inner is declared by this script and not in world.n5c, so nothing declares
        // it when the text is loaded.
        game.Start("worker().fork('guard');"
                   "function start() { coroutine autorun inner() { while (true) yield; } } start();"
                   "changed().fork(); worker().fork();");
        game.Play(2);
        saved = game.Save();
    }
    // The saved instance of changed stood at one of its yields, a place that the empty body here
    // no longer has.
    Game again("coroutine worker() { while (true) { yield; print('work'); } } coroutine changed() {}");
    again.Load(saved);
    // Two workers were running, one called guard and one without a name, and each prints once in a
    // frame. A count of 1 would mean that one was lost.
    EXPECT_EQ(again.Play(1).front().count("work"), 2u);
}

namespace {
std::string savedWithin;
// As a plain function it can't capture the test's Game, so it finds the machine through Instance
// and leaves the text in savedWithin.
N5cHandle SaveWithin(N5cList&) {
    Storage storage;
    N5cVM::Instance()->StoreVariables(storage);
    savedWithin = storage.Text();
    return {};
}
} // namespace

TEST(SavedState, ACoroutineThatSavesGoesOnFromItsLastYield) {
    const std::string world =
        "coroutine mission(goal) { var leg = 1; yield; print(goal, leg); save(); yield; }";
    {
        Game game(world);
        RegisterNative("save", SaveWithin);
        game.Start("mission('Mars').fork();");
        game.Play(1);
    }
    Game again(world);
    // The repeated step calls save() again, so this machine has to know the native too.
    RegisterNative("save", SaveWithin);
    again.Load(savedWithin);
    // The text was taken after the print, but the coroutine goes on from the yield before it, so
    // goal and leg are printed once more as Mars1.
    EXPECT_EQ(again.Play(1).front().count("Mars1"), 1u);
}

// Wherever it stands, and however deep in it something goes wrong.
TEST(SavedState, AStatementThatFailsSpoilsNoOther) {
    // Answers message boxes with IDOK in place of a player, so that a failing script doesn't hold
    // up the test. The hook from before is put back at the end.
    const MessageBoxHook before =
        SetMessageBoxHook([](const std::string&, const std::string&, std::uint32_t) { return int(IDOK); });
    for (const bool asText : {false, true})
        for (const std::string wrong : {"nobody()", "fails(1)", "print.x", "(1 :: fails(2) :: nil)"}) {
            SCOPED_TRACE(wrong);
            Game game("function fails(x) { var y = { 'x' => x }; with (y) { foreach (y as z) nobody(z); } }");
            // The entries x and z begin as 0 and become 1 only if the with around the failing y
            // goes on to its end. If place were still open afterwards, x = 0 would undo that. The
            // entries d and e stand behind the failing c, one in the same table and one in the
            // table around it.
            game.Load("var first = " + wrong + ";\n" + wrong +
                          ";\nplace = { 'x' => 0, 'z' => 0 }; with (place) { x = 1; y = " + wrong +
                          "; z = 1; }\nwith (" + wrong +
                          ") { x = 0; }\nplace['made'] = { 'a' => 1, 'b' => { 'c' => " + wrong +
                          ", 'd' => 1 }, 'e' => 1 };\nunset place['z'][" + wrong +
                          "];\n{ var inner = " + wrong + "; place['last'] = 1; }",
                      asText);
            for (const char* kept : {"x", "z", "made.a", "made.b.d", "made.e", "last"}) {
                game.vm.RunString(std::string("var kept = place.") + kept + ";");
                EXPECT_EQ(game.vm.Variable("kept").GetNumber(), 1) << kept;
            }
        }
    SetMessageBoxHook(before);
}

// Scripts that begin a game may still use what stands earlier in the same table.
TEST(SavedState, NamesInTablesHideNothing) {
    const std::string world = "coroutine patrol(orders) { while (true) yield; }";
    std::string saved;
    {
        Game game(world);
        // The keys vector and patrol are also names of what makes the values behind them, so a key
        // that is already set must not hide them.
        game.Start(
            "var place = vector(1, 2, 3); var guard = patrol.create('Guard', 'stay');"
            "var storable orders = { 'vector' => 1, 'patrol' => { 'vector' => place, 'last' => place },"
            " 'guard' => guard };");
        saved = game.Save();
    }
    for (const bool asText : {false, true}) {
        Game again(world);
        again.Load(saved, asText);
        EXPECT_EQ(again.Save(), saved);
        // The other way round, speed does mean the entry before it: 40 * 2 gives 80.
        again.Load("var own = { 'speed' => 40, 'ship' => { 'most' => speed * 2 } };", asText);
        again.vm.RunString("var most = own.ship.most;");
        EXPECT_EQ(again.vm.Variable("most").GetNumber(), 80);
    }
}

// Started by stop_all and saved before its first step.
TEST(SavedState, AMissionThatIsAboutToStart) {
    const std::string world = "coroutine mission(goal) { print('go to ', goal); yield; print('done'); }"
                              "coroutine autorun others() { while (true) { yield; print('other'); } }";
    std::string saved;
    {
        Game game(world);
        game.Start("stop_all(mission, 'Mars');");
        saved = game.Save();
    }
    Game again(world);
    again.Load(saved);
    EXPECT_EQ(again.Save(), saved);
    // The first frame runs up to the yield, the second prints the rest and the third has nothing
    // left. No 'other' appears, so what stop_all has stopped stays stopped after loading.
    const std::vector<std::multiset<std::string>> expected = {{"go to Mars"}, {"done"}, {}};
    EXPECT_EQ(again.Play(3), expected);
}

// What lies too deep is lost, but the game loads.
TEST(SavedState, LongChainsOfTables) {
    std::string saved;
    {
        Game game("");
        game.Start("var storable orders = nil;"
                   "for (i = 0; i < 5000; i = i + 1) orders = { 'number' => i, 'next' => orders };");
        saved = game.Save();
    }
    Game again("");
    again.Load(saved);
    again.vm.RunString("length = 0; while (orders) { length = length + 1; orders = orders.next; }");
    // Each round lays a new table around the last, so length counts from the outermost one, and
    // the depth that is lost lies at the inner end.
    EXPECT_GT(again.vm.Variable("length").GetNumber(), 400);
}

TEST(SavedState, ValuesHaveOneTextEach) {
    // A plain number keeps sixteen digits, a part of a quaternion six. A native function becomes
    // nil within a table and no text at all by itself, while a function of a script becomes one
    // that reports an error when it is called.
    const struct {
        const char* expression;
        const char* text;
    } cases[] = {
        {"1 / 3", "0.3333333333333333"},
        {"'it\\'s \\\"far\\\"\\n'", "'it\\'s \\\"far\\\"\\n'"},
        {"{ 'a' => 1, 2 => 'b' }", "{ 'a' => 1, 2 => 'b' }"},
        {"{}", "{  }"},
        {"nil", "nil"},
        {"1::2::nil", "1::2::nil"},
        {"(1::nil)::nil::2::nil", "(1::nil)::nil::2::nil"},
        {"{ print }", "{ 0 => nil }"},
        {"print", ""},
        {"func () { return 1; }", "func () { error('Storing functions is not supported!'); }"},
        {"cortn () { yield; }", "func () { error('Storing coroutines is not supported!'); }"},
        {"quaternion(1, 2, 3, 1/3)", "quaternion(1,2,3,0.333333)"},
        {"matrix()", "matrix(1,0,0,0,1,0,0,0,1,0,0,0)"},
    };
    Game game("");
    for (const auto& [expression, text] : cases) {
        game.vm.RunString(std::string("var value = ") + expression + ";");
        Storage storage;
        StoreScriptValue(game.vm, game.vm.Variable("value").Get(), storage);
        EXPECT_EQ(storage.Text(), text);
    }
    Storage storage;
    game.vm.RunString("value = {}; value['self'] = value;");
    // Given a name, the value is written as a whole assignment. The table within itself becomes
    // nil, or the text would have no end.
    StoreScriptValue(game.vm, game.vm.Variable("value").Get(), storage, "x", true);
    EXPECT_EQ(storage.Text(), "x = { 'self' => nil };\n");
    game.vm.RunString("value['self'] = nil;"); // or it would hold itself for ever
}
