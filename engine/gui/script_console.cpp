/*
 * Runs what the player types, either as a console command after "@" or as script text for the
 * virtual machine. Script lines collect in pending until one ends with a semicolon, while commands
 * leave pending alone. Scripts from lines, macros and files all pass through Run, which turns
 * script errors into red lines. NetScriptConsole takes out "@send " lines before the rest goes the
 * usual way.
 */
#include "engine/gui/script_console.h"

#include "engine/script/parser.h"
#include "engine/script/vm.h"

#include <algorithm>

namespace {

constexpr D3DCOLOR White = 0xFFFFFFFF, Red = 0xFFFF0000;

// The part behind the beginning, if the text has it.
std::optional<std::string_view> After(std::string_view beginning, std::string_view text) {
    // An empty rest differs from no match: a lone "@" gives an empty command, which prints the
    // help.
    if (!text.starts_with(beginning))
        return {};
    return text.substr(beginning.size());
}

} // namespace

ScriptConsole::ScriptConsole(InputEventSource& input, N5fFont& font, N5cVM& machine)
    : Console(input, font)
    , machine(machine) {
    ReadMacros();
}

// "name=text"; a text that ends with a backslash goes on with the next entry.
void ScriptConsole::ReadMacros() {
    const std::vector<std::string> entries = ReadProfileSection(".\\tarn.ini", "Console");
    for (std::size_t i = 0; i < entries.size(); ++i) {
        const std::size_t equals = entries[i].find('=');
        if (equals == std::string::npos)
            continue;
        Macro macro = {entries[i].substr(0, equals), entries[i].substr(equals + 1)};
        // The entry that follows is taken whole, even if it has an equals sign, and is not read as
        // a macro of its own. "a=x;\" followed by "y;" makes the macro "a" with the text "x;y;".
        while (macro.text.ends_with('\\')) {
            macro.text.pop_back();
            if (i + 1 < entries.size())
                macro.text += entries[++i];
        }
        macros.push_back(std::move(macro));
    }
}

void ScriptConsole::Execute(std::string_view line) {
    if (const auto command = After("@", line))
        return ExecuteCommand(*command);
    pending += line;
    // Blanks after the semicolon don't matter. Only the newest line is looked at, so an empty line
    // never starts what is pending.
    const std::size_t last = line.find_last_not_of(" \t\n\v\f\r");
    // Pending is emptied before the script runs, so a script that fails is not put in front of the
    // next line.
    if (last != std::string_view::npos && line[last] == ';')
        RunText(std::exchange(pending, ""));
}

// ---- Commands

void ScriptConsole::ExecuteCommand(std::string_view command) {
    // The space belongs to the prefix: "save" without a file name matches nothing here and is
    // looked up as a macro. Built-in names come first, so a macro called "cls" or "help" can't be
    // reached.
    if (const auto file = After("save ", command))
        WriteLog(*file, LogFormat::Html);
    else if (command == "cls")
        Clear();
    else if (command == "help" || command.empty())
        PrintHelp();
    else if (const auto commands = After("exec ", command))
        ExecuteFile(*commands);
    else if (const auto script = After("run ", command))
        RunFile(*script);
    else
        RunMacro(command);
}

void ScriptConsole::PrintHelp() {
    for (const char* line : {"Supported macros:", "  @ - this message", "  @help - this message",
                             "  @save file - save to file", "  @run file - execute n5c script",
                             "  @exec file - execute console script", "  @cls - clear console"})
        Print(line, OutputText, White);
    for (const Macro& macro : macros)
        Print("  @" + macro.name, OtherText, White);
}

void ScriptConsole::RunFile(std::string_view fileName) {
    if (FileExists(fileName))
        Run([&] { machine.RunFile(fileName); });
    else
        PrintError("File not found: " + std::string(fileName));
}

void ScriptConsole::RunMacro(std::string_view name) {
    const N5String wanted = name;
    // With two macros of the same name, the earlier entry wins.
    const auto macro = std::find_if(macros.begin(), macros.end(), [&](const Macro& candidate) {
        return wanted.CompareCString(candidate.name.c_str()) == 0;
    });
    if (macro != macros.end())
        RunText(macro->text);
    else
        PrintError("Unrecognized macro");
}

// ---- Scripts

void ScriptConsole::RunText(std::string_view script) {
    Run([&] { machine.RunString(script); });
}

void ScriptConsole::Run(const std::function<void()>& script) {
    // Only the two script errors are caught; other exceptions reach the caller. Their lines count
    // from 0, so 1 is added for the player.
    try {
        script();
    } catch (const N5cParser::Exception& error) {
        PrintError("Script parse error at line " + std::to_string(error.line + 1) + ": " + error.message);
    } catch (const N5cException& error) {
        PrintError("Script run-time error: " + std::string(error.message) + " at line " +
                   std::to_string(error.line + 1));
    }
}

void ScriptConsole::Print(const N5String& text) { Print(text, OutputText, White); }
void ScriptConsole::PrintError(std::string_view text) { Print(text, ErrorText, Red); }

// ---- Other players

NetScriptConsole::NetScriptConsole(InputEventSource& input, N5fFont& font, N5cVM& machine, Sender sendToPeers)
    : ScriptConsole(input, font, machine)
    , sendToPeers(std::move(sendToPeers)) {}

void NetScriptConsole::Execute(std::string_view line) {
    const auto text = After("@send ", line);
    // Without a sender, "@send" is treated like any other command and ends in the macro lookup.
    if (!text || !sendToPeers)
        return ScriptConsole::Execute(line);
    // Four bytes of header, then "name: text" and a zero that is counted in the size: "hi" from
    // "P1" makes 4 + 6 + 1 = 11 bytes. The sender gets a view of this local string, valid only
    // during the call.
    std::string data = {ChatLine, 0, 0, 0};
    data.append(playerName).append(": ").append(*text).append(1, '\0');
    sendToPeers({reinterpret_cast<const BYTE*>(data.data()), data.size()});
}
