// Runs scripts and compares what they print with what their comments promise:
//
//     print(3 + 4);       // expect: 7
//     x = 1 / 0;          // error: division by zero
//     // frames: 3        (frames that pass after the script has run)
//
// Takes files, folders, and pages of documentation, whose examples it runs. Each script runs in a fresh
// machine. Printed lines and errors come in the order of their comments; an error's line must be the line of
// its comment.

#include "engine/script/compiler.h"
#include "engine/script/print.h"
#include "engine/script/stdlib.h"
#include "engine/script/vectors.h"
#include "engine/script/vm.h"
#include "platform/files.h"
#include "platform/system.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <sstream>

namespace {

struct Transcript : N5cPrintConsole {
    std::vector<std::string> lines;

    void Print(const N5String& text) override {
        std::istringstream printed{std::string(text)};
        for (std::string line; std::getline(printed, line);)
            lines.push_back(line);
    }
};

// The promised lines, and how many frames are to pass.
int ReadPromises(const std::string& script, std::vector<std::string>& promised) {
    int frames = 0, number = 0;
    std::istringstream source(script);
    for (std::string line; std::getline(source, line);) {
        ++number;
        const auto after = [&](std::string_view mark) {
            const std::size_t at = line.find(mark);
            return at == std::string::npos ? std::string() : line.substr(at + mark.size());
        };
        if (line.find("// expect:") != std::string::npos)
            promised.push_back(after("// expect: "));
        else if (const std::string error = after("// error: "); !error.empty())
            promised.push_back("error in line " + std::to_string(number) + ": " + error);
        else if (const std::string count = after("// frames: "); !count.empty())
            frames = std::stoi(count);
    }
    return frames;
}

// "Error in script: MESSAGE\nFile: FILE\nLine: LINE" as the transcript has it.
std::string Shorten(const std::string& box) {
    const std::size_t message = box.find(": ") + 2, line = box.rfind("Line: ");
    if (line == std::string::npos)
        return "error: " + box.substr(message);
    return "error in line " + box.substr(line + 6) + ": " + box.substr(message, box.find('\n') - message);
}

bool RunScript(const std::string& path) {
    std::vector<std::string> promised;
    const int frames = ReadPromises(ReadWholeText(path).value_or(""), promised);

    Transcript transcript;
    SetPrintConsole(PrintMode::Console, &transcript);
    SetMessageBoxHook([&](const std::string& text, const std::string&, std::uint32_t) {
        // The player sees an error of a file twice: when it stops the script and when it stops the file.
        const std::string line = Shorten(text);
        if (transcript.lines.empty() || transcript.lines.back() != line)
            transcript.lines.push_back(line);
        return IDOK;
    });
    {
        N5cVM vm;
        RegisterStdlib(vm);
        RegisterVectorsLibrary(vm);
        vm.RunFile(path);
        for (int i = 0; i < frames; ++i)
            vm.Update();
    }
    if (transcript.lines == promised)
        return true;

    std::printf("FAILED %s\n", path.c_str());
    for (std::size_t i = 0; i < std::max(promised.size(), transcript.lines.size()); ++i) {
        const std::string want = i < promised.size() ? promised[i] : "(nothing)";
        const std::string got = i < transcript.lines.size() ? transcript.lines[i] : "(nothing)";
        std::printf("%s %-40s %s\n", want == got ? "  " : "->", want.c_str(), got.c_str());
    }
    return false;
}

// The examples of a page, each in a file of its own in the current folder.
std::vector<std::string> UnpackExamples(const std::filesystem::path& page) {
    const std::string text = ReadWholeText(page.string()).value_or(""), begin = "```n5c\n", end = "```";
    std::vector<std::string> scripts;
    for (std::size_t at = 0; (at = text.find(begin, at)) != std::string::npos;) {
        at += begin.size();
        const std::size_t size = text.find(end, at) - at;
        scripts.push_back(page.stem().string() + "_" + std::to_string(scripts.size() + 1) + ".n5c");
        WriteWholeFile(scripts.back(), std::string_view(text).substr(at, size));
        at += size;
    }
    return scripts;
}

std::vector<std::string> FindScripts(const std::filesystem::path& path) {
    if (path.extension() == ".md")
        return UnpackExamples(path);
    if (!std::filesystem::is_directory(path))
        return {path.string()};
    std::vector<std::string> scripts;
    for (const auto& entry : std::filesystem::directory_iterator(path))
        if (entry.path().extension() == ".n5c")
            scripts.push_back(entry.path().string());
    std::sort(scripts.begin(), scripts.end());
    return scripts;
}

} // namespace

int main(int count, char** arguments) {
    int failed = 0, run = 0;
    for (int i = 1; i < count; ++i)
        for (const std::string& script : FindScripts(arguments[i])) {
            ++run;
            failed += !RunScript(script);
        }
    std::printf("%d scripts, %d failed\n", run, failed);
    return failed > 0 || run == 0;
}
