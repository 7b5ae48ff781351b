/*
 * Drives the script console through a simulated keyboard, draws it into a small picture and reads
 * back its messages and files. Keys go to whichever handler is registered: the game's at first,
 * the console's while it is open. Script output is led into the console too, so Run() can submit a
 * command and return what came of it as text. Some tests keep one console from case to case, so
 * the order of their cases matters.
 */
#include "engine/gui/script_console.h"
#include "engine/script/stdlib.h"
#include "engine/script/vm.h"
#include "platform/system.h"
#include "tests/gui/keys.h"
#include "tests/support/drawing.h"

#include <algorithm>

namespace {

// The keyboard and the game that listens to it.
struct Keyboard : InputEventSource {
    Keyboard() { SetEventCallback({HearGame, this}); }
    static int HearGame(std::uint32_t type, std::int32_t, float, void* keyboard) {
        static_cast<Keyboard*>(keyboard)->game += std::to_string(type) + " ";
        // An answer to recognise: when Send() returns 7, the event has reached the game.
        return 7;
    }
    int Send(std::uint32_t type, int key) { return handler.callback(type, key, 0, handler.context); }
    void Type(std::initializer_list<int> keys) {
        for (const int key : keys) {
            Send(KeyDown, key);
            Send(KeyUp, key);
        }
    }
    std::string game; // what it heard
};

class ConsoleTest : public Drawing {
protected:
    ConsoleTest()
        : Drawing(400, 300) {}

    void SetUp() override {
        Drawing::SetUp();
        ASSERT_EQ(font.Load({GAME_FOLDER "/Fonts/font.fnt", "rb"}), S_OK);
        // Written before the console is made, which finds its macros @greet and @long here. A
        // backslash at the end of a line carries the macro on to the next, so @long prints 1 and
        // then 2.
        WriteWholeFile("tarn.ini", "[Console]\ngreet=print('hi');\nlong=print(1);\\\nprint(2);\n");
        machine = std::make_unique<N5cVM>();
        RegisterStdlib(*machine);
        console = std::make_unique<NetScriptConsole>(
            keyboard, font, *machine, [this](auto data) { sent.assign(data.begin(), data.end()); });
        SetPrintConsole(PrintMode::Console, console.get());
    }
    void TearDown() override {
        // The order matters: printing lets go of the console first, then the console goes, and
        // only then the machine and the font that it was given.
        SetPrintConsole(PrintMode::Nowhere);
        console.reset();
        machine.reset();
        DeleteFile("tarn.ini");
        font.Unload();
        Drawing::TearDown();
    }

    // What a command printed: "kind:text" for each message but the command's own.
    std::string Run(const char* command) {
        // Drops the messages, but not a script that an earlier command left unfinished; the next
        // command can still complete it.
        console->Clear();
        console->Submit(command, console->inputColour);
        std::string printed;
        for (const Console::Message& message : console->GetMessages())
            if (message.kind != Console::TypedText)
                printed += std::to_string(message.kind) + ":" + message.text + "\n";
        return printed;
    }
    std::string Typed() const {
        std::string lines;
        for (const Console::Message& message : console->GetMessages())
            if (message.kind == Console::TypedText)
                lines += message.text + "\n";
        return lines;
    }
    std::string Log(Console::LogFormat format) {
        EXPECT_TRUE(console->WriteLog("console.log", format));
        return ReadWholeFile("console.log").value_or("");
    }
    Picture Render() {
        DevClear(ClearTarget, DevMakeColor(0x20, 0x40, 0x60, 255));
        DevBeginScene();
        console->Draw();
        DevEndScene();
        return Read();
    }

    Keyboard keyboard;
    N5fFont font;
    std::unique_ptr<N5cVM> machine;
    std::unique_ptr<NetScriptConsole> console;
    std::string sent;
};

} // namespace

TEST_F(ConsoleTest, ShowsItsLinesAndTheInput) {
    console->backgroundColour = 0x88888888;
    // Opened this way the console is there at once and fills the lower half: of 300 rows, 100
    // shows the game, 150 the border and 170 the background.
    console->Activate(false);
    console->Print("red\n\ngreen", Console::OutputText, 0xFFFF4040);
    console->Print("A long line that has far more words than there is room for on the screen of a small test",
                   Console::OutputText, 0xFF40FF40);
    keyboard.Type({A, B, C, Left});
    const Picture picture = Render();
    picture.SavePng("console.png");
    EXPECT_EQ(picture.At(200, 100), 0x204060u) << "the game above";
    // The background's alpha is 0x88 of 255, about 0.533. For red that gives 0x88 * 0.533 = 73
    // from the console and 0x20 * 0.467 = 15 from the game, together 88 or 0x58.
    EXPECT_EQ(picture.At(300, 170), 0x586776u) << "the game through the background";
    EXPECT_EQ(picture.At(200, 150), 0xFFFFFFu) << "the border";
    const auto has = [&](D3DCOLOR colour) {
        // The pixels are stored with full alpha, so it is added to the colour looked for.
        return std::count(picture.pixels.begin(), picture.pixels.end(), 0xFF000000 | colour) > 0;
    };
    EXPECT_TRUE(has(0xFF4040) && has(0x40FF40) && has(0xFFFF66)) << "in three colours";
}

TEST_F(ConsoleTest, LinesAreBrokenToTheScreen) {
    const auto lines = [&](const std::string& text) {
        console->Clear();
        console->Print(text, Console::OutputText, 0);
        return Log(Console::LogFormat::ScreenLines);
    };
    const std::string half(20, 'W'), longer(40, 'W'); // which doesn't fit
    EXPECT_EQ(lines("\n\na\n\nb c\n"), "a\nb c\n");
    EXPECT_EQ(lines(half + " " + half + "\t" + half), half + "\n" + half + "\n" + half + "\n");
    // As many letters as fit in 0.97, the widest a row may be, rounded down. One more letter has
    // to go to the next row, and the blank before it vanishes in the break.
    const std::string full(std::size_t(0.97f / font.GetCharWidthScaled('W', font.GetHeight())), 'W');
    EXPECT_EQ(lines(full + " W"), full + "\nW\n") << "the blank needs no room";
    const std::string cut = lines(longer + longer);
    std::string joined;
    for (const char letter : cut)
        if (letter == 'W')
            joined += letter;
    EXPECT_EQ(joined, longer + longer) << "no letter is lost";
    EXPECT_EQ(cut.find("/\n"), cut.find('/'));
    // A word too long for a row is cut, with a slash at the end of each row but the last. The
    // check above would also hold with no slash at all, as both searches would then fail alike;
    // this count rules that out.
    EXPECT_EQ(std::count(cut.begin(), cut.end(), '/'), std::count(cut.begin(), cut.end(), '\n') - 1);
    EXPECT_LE(font.GetTextWidthScaled(cut.substr(0, cut.find('\n')), font.GetHeight()), 0.97f);
}

TEST_F(ConsoleTest, TakesTheKeysWhileItIsOpen) {
    SetClipboardText("xyz");
    // The cases build on each other, since Clear() keeps the lines entered before. In the second,
    // Home and Backspace leave "ab" as it is, C makes "cab", the second Left has nowhere to go and
    // X makes "xcab". In the fifth, two steps back from the end reach "xcab", because the "b"
    // entered twice running counts once.
    const struct {
        std::initializer_list<int> keys;
        const char* line; // that Enter submits
    } cases[] = {
        {{A, One, Pad7, Grave}, "a17"}, {{A, B, Home, Backspace, C, Left, Left, X}, "xcab"},
        {{A, Escape, B}, "b"},          {{PageUp}, "b"},
        {{PageUp, PageUp, A}, "xcaba"}, {{PageDown}, "a17"}, // the oldest one
    };
    keyboard.Type({A});
    EXPECT_EQ(std::exchange(keyboard.game, ""), "19 20 ");
    console->Activate(false);
    for (const auto& [keys, line] : cases) {
        console->Clear();
        keyboard.Type(keys);
        // The second Enter finds an empty line and submits nothing.
        keyboard.Type({Enter, Enter});
        EXPECT_EQ(Typed(), std::string(line) + "\n");
    }
    console->Clear();
    // The cursor stands between a and b. Ctrl+V puts "xyz" there, Shift turns 1 and the quote key
    // into ! and \", the number pad still gives 7, and Shift+Insert pastes once more, all of it
    // ahead of the b.
    keyboard.Type({A, B, Left});
    keyboard.Send(KeyDown, Ctrl);
    keyboard.Type({V});
    keyboard.Send(KeyUp, Ctrl);
    keyboard.Send(KeyDown, Shift);
    keyboard.Type({One, Quote, Pad7, X, Insert});
    keyboard.Send(KeyUp, Shift);
    keyboard.Type({Enter});
    EXPECT_EQ(Typed(), "axyz!\"7Xxyzb\n");

    EXPECT_EQ(keyboard.game, "");
    EXPECT_EQ(keyboard.Send(MouseX, 0), 7) << "the mouse stays with the game";
    EXPECT_EQ(std::exchange(keyboard.game, ""), "16 ");

    console->closeKey = Grave;
    keyboard.Type({Grave});
    EXPECT_FALSE(console->IsOpen());
    // The console closes as the key goes down, so the game hears only the release, event 20.
    EXPECT_EQ(keyboard.game, "20 ");
}

TEST_F(ConsoleTest, SlidesInFromAboveAndGivesTheKeysBackAtTheEnd) {
    console->heightFraction = 0.1f;
    console->backgroundColour = 0xFFFF0000;
    // Counts the red rows from row 1 down, near the right edge. A tenth of 300 rows is 30, so 28
    // or more means fully open. The pause gives the slide time to go on between two pictures.
    const auto height = [&] {
        SleepMilliseconds(5);
        const Picture picture = Render();
        UINT rows = 0;
        while (picture.At(390, rows + 1) == 0xFF0000)
            ++rows;
        return rows;
    };
    // Tries the condition at most that many times and stops at the first success.
    const auto comesTrue = [](int tries, auto condition) {
        while (tries > 0 && !condition())
            --tries;
        return tries > 0;
    };
    const auto isSeenOnItsWay = [&] {
        Render();
        console->Activate(true);
        const bool isOnItsWay = height() < 25;
        EXPECT_TRUE(comesTrue(1000, [&] { return height() >= 28; }));
        console->Close();
        // Close() only starts the way back; the console counts as open until it has slid out.
        EXPECT_TRUE(console->IsOpen());
        EXPECT_TRUE(comesTrue(1000, [&] { return height() == 0; }));
        EXPECT_FALSE(console->IsOpen());
        return isOnItsWay;
    };
    EXPECT_TRUE(comesTrue(50, isSeenOnItsWay)) << "a busy machine misses it now and then";
    keyboard.Type({A});
    EXPECT_EQ(keyboard.game, "19 20 ");
}

TEST_F(ConsoleTest, RunsCommandsAndScripts) {
    const std::string help = "2:Supported macros:\n2:  @ - this message\n2:  @help - this message\n"
                             "2:  @save file - save to file\n2:  @run file - execute n5c script\n"
                             "2:  @exec file - execute console script\n2:  @cls - clear console\n"
                             "-1:  @greet\n-1:  @long\n";
    // The last line is left unfinished on purpose: the later commands "4" and "+ 3); " complete it
    // to print(4 + 3); and give 7.
    WriteWholeFile("commands.txt", "print('one');\n\n@greet\nprint(");
    WriteWholeFile("loop.txt", "@exec loop.txt\n");
    WriteWholeFile("say.n5c", "print('from a file');");
    // Answers any message box at once, so that none holds up the run.
    SetMessageBoxHook([](const std::string&, const std::string&, std::uint32_t) { return IDOK; });
    // Kind 2 is ordinary output and 8 an error. Built-in names must match in case, as @HELP shows,
    // while macros from the ini file needn't. After both script errors the next command starts
    // afresh.
    const std::pair<const char*, std::string> cases[] = {
        {"@", help},
        {"@help", help},
        {"@HELP", "8:Unrecognized macro\n"},
        {"@GREET", "2:hi\n"},
        {"@long", "2:1\n2:2\n"},
        {"@run say.n5c", "2:from a file\n"},
        {"@run missing.n5c", "8:File not found: missing.n5c\n"},
        {"@exec commands.txt", "2:one\n2:hi\n"},
        {"4", ""}, // goes on where the file ended
        {"+ 3); ", "2:7\n"},
        {"print(; ", "8:Script parse error at line 1: "},
        {"print(1 / 0);", "8:Script run-time error: "},
        {"print('alive');", "2:alive\n"},
        {"@cls", ""},
    };
    // Only the beginning is compared, as the error texts go on after it. Where nothing is expected
    // the whole output counts, since an empty beginning would fit anything.
    for (const auto& [command, printed] : cases)
        EXPECT_EQ(Run(command).substr(0, printed.empty() ? std::string::npos : printed.size()), printed)
            << command;
    EXPECT_NE(Run("@exec loop.txt").find("loop.txt"), std::string::npos) << "it ends";
    SetMessageBoxHook({});
}

TEST_F(ConsoleTest, SendsLinesToTheOtherPlayers) {
    console->playerName = "Ann";
    EXPECT_EQ(Run("@send hello"), "");
    // The length is given because the text holds zeros: 4 bytes in front, 10 for "Ann: hello" and
    // 1 zero at the end make 15.
    EXPECT_EQ(sent, std::string("\1\0\0\0Ann: hello\0", 15));

    const NetScriptConsole* alone =
        (console = std::make_unique<NetScriptConsole>(keyboard, font, *machine)).get();
    EXPECT_EQ(Run("@send hello"), "8:Unrecognized macro\n");
    // The typed line and the error. Without a function to send with, the console doesn't know
    // @send.
    EXPECT_EQ(alone->GetMessages().size(), 2u);
}

TEST_F(ConsoleTest, SavesItself) {
    console->backgroundColour = 0x88888888;
    console->Print("<script>a && b</script>", Console::OtherText, 0xFF00FF00);
    console->Submit("@save page.html", console->inputColour);
    // The command is in the page it saves, so it is noted before it runs. The background loses its
    // alpha, and the signs that mean something in HTML are escaped.
    EXPECT_EQ(ReadWholeFile("page.html"),
              "<html>\n<head>\n<title>Console Log</title>\n<body style=\"background-color:#888888\">\n"
              "<p style=\"color: #00ff00\">&lt;script&gt;a &amp;&amp; b&lt;/script&gt;</p>\n"
              "<p style=\"color: #ffff66\">@save page.html</p>\n"
              "</body>\n</html>");
    EXPECT_EQ(Log(Console::LogFormat::Messages), "<script>a && b</script>\n@save page.html\n");
}

TEST_F(ConsoleTest, AsksItsListeners) {
    struct Listener : Console::Callbacks {
        bool OnCommand(Console&, const std::vector<std::string>& words) override {
            for (const std::string& word : words)
                heard += "[" + word + "]";
            return takes;
        }
        bool OnLine(Console&, std::string_view line) override {
            heard += "(" + std::string(line) + ")";
            return true;
        }
        bool takes = false;
        std::string heard;
    } first, second;
    Console plain(keyboard, font);
    plain.listeners = {&first, &second};
    // Both listeners get the words first, split at blanks with no empty ones. As neither takes the
    // command, the line follows unsplit; the first listener accepts it there, so the second
    // doesn't hear it.
    plain.Submit(" go  north", 0);
    EXPECT_EQ(first.heard, "[go][north]( go  north)");
    EXPECT_EQ(second.heard, "[go][north]");
    first.takes = true;
    plain.Submit("x", 0);
    EXPECT_EQ(second.heard, "[go][north]");
}
