/*
 * Runs scripts that include other files and watches two traces: the script variable log, to which
 * each file adds a word, and the error boxes caught by a hook. The fixture writes the files to the
 * current folder before each test. Run empties log first, but the machine stays the same within a
 * test, so files included by one Run still count as included in the next.
 */
#include "engine/core/string_table.h"
#include "engine/script/stdlib.h"
#include "engine/script/storage.h"
#include "engine/script/vm.h"
#include "platform/files.h"
#include "platform/system.h"

#include <gtest/gtest.h>

namespace {

class Include : public testing::Test {
protected:
    Include() {
        RegisterStdlib(vm);
        WriteWholeFile("part.n5c", "log = log + 'part '; function fromPart() { return 'kept '; }");
        WriteWholeFile("late.n5c", "log = log + 'late ';");
        WriteWholeFile("broken.n5c", "log = log + 'broken '; nil + 1; log = log + 'never ';");
        before = SetMessageBoxHook([this](const std::string& text, const std::string&, std::uint32_t) {
            boxes.push_back(text);
            return int(IDOK);
        });
        vm.RunString("log = '';");
    }
    // Runs before the members die, so the hook, which holds this, is gone before boxes is.
    ~Include() override { SetMessageBoxHook(before); }

    std::string Run(const char* script) {
        vm.RunString("log = '';");
        vm.RunString(script);
        return std::string(vm.Variable("log").GetString());
    }

    N5cVM vm;
    std::vector<std::string> boxes;
    MessageBoxHook before;
};

} // namespace

TEST_F(Include, RunsOtherFilesInTheMiddleOfAScript) {
    // The word 'part ' is lost on purpose: log is read as 'a ' before f() runs the file, and the
    // assignment then overwrites what the file added.
    EXPECT_EQ(
        Run("function f() { include('part.n5c'); return 'f '; } log = log + 'a '; log = log + f() + 'b ';"),
        "a f b ");
    EXPECT_EQ(Run("include('part.n5c'); include('part.n5c'); log = log + fromPart();"), "part part kept ");
    // part.n5c was already included by the Run above, so include_once skips it. The scheduled file
    // waits for the end of the script but still runs before RunString returns.
    EXPECT_EQ(Run("include_once('part.n5c'); schedule_exec('late.n5c'); log = log + 'end ';"), "end late ");
    EXPECT_TRUE(boxes.empty());
}

TEST_F(Include, ErrorsInAFileAreShownAndTheCallerGoesOn) {
    EXPECT_EQ(Run("include('broken.n5c'); log = log + 'on ';"), "broken on ");
    ASSERT_FALSE(boxes.empty());
    EXPECT_NE(boxes[0].find("operation is not supported"), std::string::npos) << boxes[0];
    boxes.clear();
    EXPECT_EQ(Run("include('nowhere.n5c'); log = log + 'on ';"), "on ");
    EXPECT_EQ(boxes, std::vector<std::string>{"Error in script: file not found\nFile: nowhere.n5c"});
    boxes.clear();
    ASSERT_TRUE(WriteWholeFile("asking.n5c", "\ninclude('nowhere.n5c');"));
    Run("include('asking.n5c');");
    ASSERT_EQ(boxes.size(), 1u);
    EXPECT_NE(boxes[0].find("asking.n5c, line 2"), std::string::npos) << boxes[0];
}

TEST_F(Include, DeniedFilesStayOutUntilTheMachineIsCleared) {
    EXPECT_EQ(Run("deny_include('part.n5c'); deny_include('part.n5c'); deny_include('it\\'s.n5c');"
                  "include('part.n5c'); include_once('part.n5c');"),
              "");
    Storage storage;
    StoreDeniedIncludes(storage);
    // A file denied twice is stored once, and the quote in a name is escaped so that the stored
    // text can run as a script.
    EXPECT_EQ(storage.Text(), "deny_include('part.n5c');\ndeny_include('it\\'s.n5c');\n");
    vm.Clear();
    RegisterStdlib(vm);
    EXPECT_EQ(Run("include('part.n5c');"), "part ");
}

// Whatever of the last game is still held somewhere.
TEST_F(Include, FilesAreNewToAMachineThatWasCleared) {
    Run("include('part.n5c');");
    // Holds a function of part.n5c across Clear. The file must still count as new afterwards: the
    // first include_once runs it, the second does not.
    const N5cHandle kept(vm.GetGlobalTable().Member("fromPart")->Value(), true);
    vm.Clear();
    RegisterStdlib(vm);
    EXPECT_EQ(Run("include_once('part.n5c'); include_once('part.n5c');"), "part ");
}

TEST_F(Include, LocalisedTextsNeedATableAndOneIdentifier) {
    RegisterLocalstr(vm);
    const auto error = [this](const char* script) {
        try {
            return Run(script);
        } catch (const N5cException& exception) {
            return std::string(exception.message);
        }
    };
    EXPECT_EQ(error("localstr('a');"), "StringTable is not initialized");
    StringTable table;
    // The length is given because the text contains zero bytes; without it the string would end at
    // the first of them.
    WriteWholeFile("script.lng", std::string("\1\0\0\0a\4\0\0\0text\1\0\0\0b", 18));
    table.Load("script.lng");
    EXPECT_EQ(error("log = localstr('a');"), "text");
    EXPECT_EQ(error("localstr('b');"), "invalid localization string");
    EXPECT_EQ(error("localstr('a', 'b');"), "invalid parameter count for localstr");
}
