/*
 * Covers the way from the command line to the first frame: what the machine must have, how a start
 * fails or is ended, and how the game's folder is laid out. Start collects the text of message
 * boxes in said, works inside a freshly laid out game and afterwards puts the current folder, the
 * hook and the machine's facts back. Its tests change the machine, the settings or the folder,
 * call SystemCheck or RunProgram, and judge by the result and by said.
 */
#include "app/command_line.h"
#include "app/system_check.h"
#include "platform/system.h"
#include "tests/support/player.h"

#include <csignal>

namespace {

// What the program said in its message boxes.
class Start : public testing::Test {
protected:
    void SetUp() override {
        // The hook refers to this fixture, so TearDown has to put the former one back before the
        // fixture dies.
        before = SetMessageBoxHook([this](const std::string& text, const std::string&, std::uint32_t) {
            said += TextToUtf8(text) + "\n";
            return int(IDOK);
        });
        // Lays the folder game into the current one, hence before the step into it.
        LayOutGame();
        std::filesystem::current_path("game");
        ForgetMessages();
    }
    void TearDown() override {
        std::filesystem::current_path("..");
        SetMessageBoxHook(before);
        Machine() = facts;
        OverrideLocalVideoMemory(0);
    }

    // Asks for one thing that the machine has enough of, and for one that it lacks.
    template <class Fact>
    void ExpectLimit(Fact MachineFacts::*fact, Fact least, const std::string& complaint) {
        // Tries the limit itself and one below it: 700 megahertz pass, 699 don't. The facts are
        // then put back, so that the next limit is missed for its own reason alone.
        Machine().*fact = least;
        EXPECT_TRUE(SystemCheck()) << said;
        Machine().*fact = least - 1;
        EXPECT_FALSE(SystemCheck());
        EXPECT_NE(said.find(complaint), said.npos) << said;
        Machine() = facts;
        said.clear();
    }

    const MachineFacts facts = Machine();
    std::string said;
    MessageBoxHook before;
};

} // namespace

TEST_F(Start, TellsWhatTheMachineLacks) {
    ExpectLimit(&MachineFacts::processorLevel, 6, "Необходим процессор не менее Pentium2");
    // Both the member and the limit must give the same Fact, hence the casts to std::uint64_t.
    ExpectLimit(&MachineFacts::freeDiskSpace, std::uint64_t(100'000'000), "Требуется 100 мегабайт");
    ExpectLimit(&MachineFacts::processorMegahertz, 700, "не менее 700 МГ");
    ExpectLimit(&MachineFacts::physicalMemory, std::uint64_t(256'000'000), "недостаточно системной памяти");
}

TEST_F(Start, EndsWithAMessageWhenItCannotGoOn) {
    const struct {
        const char* name;
        std::function<void()> spoil;
        int exitCode;
        const char* message;
    } cases[] = {
        {"little video memory", [] { OverrideLocalVideoMemory(59'999'999); }, 1, "текстурной памяти"},
        {"a full disk in fullscreen mode",
         [] {
             WriteProfileString("Profiles/Pilot/Settings.ini", "Video", "Fullscreen", "1");
             Machine().freeDiskSpace = 0;
         },
         1, "Требуется 100 мегабайт"},
        {"a foreign folder", [] { std::filesystem::remove("english.lng"); }, 1, "english.lng is missing"},
    };
    // The loop puts nothing back: the video memory is still overridden when the disk fills up, and
    // the disk is still full when english.lng goes. The order of the cases matters, since each
    // message has to come through in spite of the earlier faults.
    for (const auto& now : cases) {
        said.clear();
        now.spoil();
        EXPECT_EQ(RunProgram("", [] { ADD_FAILURE() << "the game runs"; }), now.exitCode) << now.name;
        EXPECT_NE(said.find(now.message), said.npos) << now.name << ": " << said;
        EXPECT_EQ(DevGetDevice(), nullptr) << now.name;
    }

    said.clear();
    const NamedMutex runningCopy("Orvanthe_Already_Present");
    // Just one message, though english.lng is still gone: a running copy ends the start before
    // that is noticed.
    EXPECT_EQ(RunProgram(""), 0);
    EXPECT_EQ(said, "Programm already run\n");
}

// Settings that were damaged by hand must not lock a player out.
TEST_F(Start, NeedsNoSensibleSizeInTheSettings) {
    for (const char* width : {"0", "-640", "999999999", "wide", "2560"}) {
        WriteProfileString("Profiles/Pilot/Settings.ini", "Video", "ScreenWidth", width);
        // Stays 0, and fails the check below, if no frame is reached.
        UINT seen = 0;
        EXPECT_EQ(RunProgram("",
                             [&] {
                                 seen = DevGetPresentParameters().BackBufferWidth;
                                 GameApp::Get()->requests.quit = true;
                             }),
                  0);
        EXPECT_EQ(seen, 1024u) << width;
    }
    EXPECT_EQ(said, "");
}

// The system asks for it, as when somebody closes the window.
TEST_F(Start, MayBeEndedDuringTheIntro) {
    LinkContent("Resources/Video");
    std::jthread system([](const std::stop_token& isOver) { // at once, if the program can't start
        while (!DevGetDevice() && !isOver.stop_requested())
            SleepMilliseconds(10);
        // The thread's destructor asks it to stop. A signal raised after the program's end could
        // take the test process with it.
        if (isOver.stop_requested())
            return;
        SleepMilliseconds(300);
        std::raise(SIGTERM);
    });
    EXPECT_EQ(RunProgram("", [] { ADD_FAILURE() << "the game runs"; }), 0);
    EXPECT_EQ(said, "");
}

// Whoever starts tests among the sources has such a folder there.
TEST(LaidOutGame, ReplacesNoOtherFolderOfItsName) {
    const std::filesystem::path start = std::filesystem::current_path();
    std::filesystem::create_directories("sources/game/Resources");
    WriteWholeFile("sources/game/notes.txt", "mine");
    std::filesystem::current_path("sources");
    // LayOutGame ends the process it is called in, so it runs in a child; the folder is then
    // looked at from the surviving parent.
    EXPECT_EXIT(LayOutGame(), testing::ExitedWithCode(1), "in another folder");
    EXPECT_EQ(ReadWholeFile("game/notes.txt"), "mine");
    std::filesystem::current_path(start);
}

// What is new comes over what somebody has played with, but for what is his.
TEST(Content, IsLaidOutAroundThePlayersFiles) {
    namespace fs = std::filesystem;
    const auto layOut = [](const std::string& limit) {
        // The limit is set in the shell that starts the script, which inherits it. Settings.ini
        // with its 5000 bytes is larger than one block, while the other files fit.
        return std::system((limit + "bash '" CONTENT_FOLDER "/lay_out.sh' made laid").c_str());
    };
    fs::remove_all("made");
    fs::remove_all("laid");
    fs::create_directories("made/Profiles/Pilot");
    WriteWholeFile("made/World.n5c", "old");
    WriteWholeFile("made/Profiles/Pilot/Settings.ini", "first");
    WriteWholeFile("made/Settings.ini", std::string(5000, ' '));
    EXPECT_NE(layOut("ulimit -f 1; "), 0) << "the disk is full in the middle of it";
    EXPECT_FALSE(fs::exists("laid/Profiles")) << "he may play before it is made up for";
    EXPECT_EQ(layOut(""), 0);
    EXPECT_EQ(fs::file_size("laid/Settings.ini"), 5000u);
    WriteWholeFile("made/World.n5c", "new");
    WriteWholeFile("laid/Profiles/Pilot/Settings.ini", "mine");
    // Now the file is missing because the player removed it. After the broken run it had to be
    // made up for; this time it mustn't come back.
    fs::remove("laid/Settings.ini");
    EXPECT_EQ(layOut(""), 0);
    EXPECT_EQ(ReadWholeFile("laid/World.n5c"), "new");
    EXPECT_EQ(ReadWholeFile("laid/Profiles/Pilot/Settings.ini"), "mine");
    EXPECT_FALSE(fs::exists("laid/Settings.ini"));
}

TEST(CommandLine, IsReadAsAWhole) {
    // The first load counts wherever it stands, and what follows its space is the save's name,
    // even another load. PLANET counts only when it stands alone, and Load with a capital isn't
    // load.
    const struct {
        const char* line;
        bool recordFilm;
        int loadPageMode;
        const char* save;
    } cases[] = {
        {"", false, Menu::SavedGames, ""},
        {"PLANET", false, Menu::PlanetTest, ""},
        {"planet x", false, Menu::SavedGames, ""},
        {"RecordFilm", true, Menu::SavedGames, ""},
        {"load My save", false, Menu::StartSave, "My save"},
        {"please load it, load", false, Menu::StartSave, "it, load"},
        {"Load it", false, Menu::SavedGames, ""},
        {"load", false, Menu::StartSave, ""},
    };
    for (const auto& now : cases) {
        const CommandLine read(now.line);
        EXPECT_EQ(read.recordFilm, now.recordFilm) << now.line;
        EXPECT_EQ(read.loadPageMode, now.loadPageMode) << now.line;
        EXPECT_EQ(read.saveToStart, now.save) << now.line;
    }
}
