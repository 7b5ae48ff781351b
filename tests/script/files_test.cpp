#include "engine/script/compiler.h"
#include "engine/script/stdlib.h"
#include "engine/script/vm.h"
#include "platform/files.h"
#include "platform/system.h"

#include <gtest/gtest.h>

namespace {

class ScriptFiles : public testing::Test {
protected:
    ScriptFiles() {
        RegisterStdlib(vm);
        before = SetMessageBoxHook([this](const std::string& text, const std::string&, std::uint32_t) {
            boxes.push_back(text);
            return int(IDOK);
        });
    }
    ~ScriptFiles() override { SetMessageBoxHook(before); }

    // The boxes that the player sees.
    const std::vector<std::string>& Run(const char* script) {
        boxes.clear();
        WriteWholeFile("run.n5c", script);
        vm.RunFile("run.n5c");
        return boxes;
    }

    N5cVM vm;
    std::vector<std::string> boxes;
    MessageBoxHook before;
};

using Boxes = std::vector<std::string>;

} // namespace

TEST_F(ScriptFiles, TellThePlayerWhatIsWrong) {
    EXPECT_EQ(Run("early = 1;\n\nx = ;"),
              Boxes{"Compile error: expression expected\nFile: run.n5c\nLine: 3"});
    EXPECT_FALSE(vm.GetGlobalTable().HasMember("early")); // nothing was run

    const std::string error = "Error in script: division by zero\nFile: " + FullPath("run.n5c") + "\nLine: 2";
    EXPECT_EQ(Run("early = 1;\nx = 1 / 0;\nlate = 1;"), (Boxes{error, error})); // the script, then the file
    EXPECT_TRUE(vm.GetGlobalTable().HasMember("early"));
    EXPECT_FALSE(vm.GetGlobalTable().HasMember("late"));

    boxes.clear();
    vm.RunFile("missing.n5c");
    EXPECT_EQ(boxes, Boxes{"Error in script: file not found\nFile: missing.n5c"});

    // A file that includes itself comes to an end.
    const std::string overflow =
        "Error in script: stack overflow\nFile: " + FullPath("run.n5c") + "\nLine: 1";
    EXPECT_EQ(Run("include('run.n5c');"), (Boxes{overflow, overflow}));
}

// Variables of the global table are not saved unless they say so, wherever their file is included from.
TEST_F(ScriptFiles, DeclareGlobalsFromAnywhere) {
    WriteWholeFile("part.n5c",
                   "var plain = 1; storable kept = 2; function inPart() { return plain + kept; }");
    Run("function f() { var local = 1; include('part.n5c'); } f(); sum = inPart();");
    EXPECT_EQ(vm.Variable("sum").GetNumber(), 3);
    auto* globals = vm.GetGlobalTable().As<N5cTable>();
    for (std::uint32_t i = 0; i < globals->Count(); ++i) {
        const N5String name = globals->KeyAt(i).GetString();
        EXPECT_EQ(globals->GetPairFlag(i), name == "kept") << name.CharPtr();
    }
}

// Editors save what they like: the game's own letters, or UTF-8 with or without a mark before it.
TEST_F(ScriptFiles, HaveTheLettersOfAnyEditor) {
    const std::string own = "text = '\xCC\xE8\xF0 \x97 \xAB\xC2\xBB';", utf8 = TextToUtf8(own);
    for (const std::string& script : {own, utf8, "\xEF\xBB\xBF" + utf8}) {
        Run(script.c_str());
        EXPECT_EQ(vm.Variable("text").GetString(), "\xCC\xE8\xF0 \x97 \xAB\xC2\xBB") << script;
    }
    Run("text = '\xC5\xB8';"); // a Russian word, and a French letter in UTF-8
    EXPECT_EQ(vm.Variable("text").GetString(), "\xC5\xB8");
    Run("text = 'Caf\xC3\xA9 \xE2\x86\x92';"); // both are missing, each leaves one mark
    EXPECT_EQ(vm.Variable("text").GetString(), "Caf? ?");
}

TEST_F(ScriptFiles, RunOneBlockOfACompiledFile) {
    CompileScriptToFile("which = 'first';", "blocks.n5c", CompileWithDebugLines);
    CompileScriptToFile("which = 'second'; function f() { return which; }", "blocks.n5c", CompileAppending);
    vm.RunFile("blocks.n5c");
    EXPECT_EQ(vm.Variable("which").GetString(), "first");
    EXPECT_FALSE(vm.HoldsFile("blocks.n5c"));
    vm.RunFile("blocks.n5c", 1);
    EXPECT_EQ(vm.Variable("f").Call().GetString(), "second");
    EXPECT_TRUE(vm.HoldsFile("blocks.n5c")); // its function can still run

    EXPECT_THROW(vm.RunFile("blocks.n5c", 2), N5cException);
    EXPECT_EQ(boxes.size(), 1u);
}

TEST_F(ScriptFiles, NoteEachVariableThatNobodyMadeOnce) {
    DeleteFile("script.log");
    Run("x = 1;\nx = nobody + nobody;");
    EXPECT_EQ(ReadWholeText("script.log"),
              FullPath("run.n5c") + " (2) : warning : Uninitialized variable use (nobody)\n");
}
