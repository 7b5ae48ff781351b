#pragma once

#include "engine/gui/console.h"
#include "engine/script/print.h"
#include "platform/types.h"

#include <functional>
#include <span>

class N5cVM;

// A command line for scripts. Typed lines are gathered and run when one ends with ";". A line with an "@" in
// front is a command or a macro of the section "Console" of tarn.ini; "@help" lists them. What scripts print
// is shown here once SetPrintConsole says so.
class ScriptConsole : public Console, public N5cPrintConsole {
public:
    ScriptConsole(InputEventSource& input, N5fFont& font, N5cVM& machine);

    void Execute(std::string_view line) override;
    void RunText(std::string_view script);         // and shows its errors
    void Run(const std::function<void()>& script); // shows what goes wrong

    using Console::Print;
    void Print(const N5String& text) override;

private:
    struct Macro {
        std::string name, text;
    };

    void ReadMacros();
    void ExecuteCommand(std::string_view command);
    void RunFile(std::string_view fileName);
    void RunMacro(std::string_view name);
    void PrintHelp();
    void PrintError(std::string_view text);

    N5cVM& machine;
    std::string pending; // lines that wait for a ";"
    std::vector<Macro> macros;
};

// Also sends lines to the other players, by "@send ".
class NetScriptConsole : public ScriptConsole {
public:
    // Sends user data to all peers.
    using Sender = std::function<void(std::span<const BYTE>)>;
    enum UserData : DWORD { ChatLine = 1 }; // the first four bytes; then a text with its end

    NetScriptConsole(InputEventSource& input, N5fFont& font, N5cVM& machine, Sender sendToPeers = {});

    void Execute(std::string_view line) override;

    std::string playerName;

private:
    Sender sendToPeers; // empty: nobody is there
};
