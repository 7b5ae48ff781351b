#pragma once

#include "platform/clock.h"
#include "platform/code_page.h"
#include "platform/threads.h"
#include "platform/window.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

// True when there is a screen with somebody in front of it. On a screen that nobody watches, set
// TARN_UNATTENDED in the environment.
bool HasDesktop();

// Message boxes, from any thread; they don't need the message loop. Texts are in the game's code page.
// A run without a desktop writes them to the standard error output and gets the first button as the answer.
enum MessageBoxFlags : std::uint32_t {
    MB_OK = 0,
    MB_OKCANCEL = 1,
    MB_YESNOCANCEL = 3,
    MB_YESNO = 4,
    MB_ICONERROR = 0x10,
    MB_ICONQUESTION = 0x20,
    MB_ICONWARNING = 0x30,
    MB_ICONINFORMATION = 0x40,
    MB_SYSTEMMODAL = 0x1000,
};
enum MessageBoxAnswer { IDOK = 1, IDCANCEL = 2, IDYES = 6, IDNO = 7 };
int MessageBox(const std::string& text, const std::string& caption, std::uint32_t flags = MB_OK);

// Answers all boxes in place of the screen until it is replaced; returns the one before. Tests use it.
using MessageBoxHook =
    std::function<int(const std::string& text, const std::string& caption, std::uint32_t flags)>;
MessageBoxHook SetMessageBoxHook(MessageBoxHook hook);

// Hears of each box that the main thread opens, before it stands still until somebody has read it.
void SetMessageBoxListener(std::function<void()> listener);

// What the start-up checks ask about the machine. Measured at the first call; tests write their own. What
// can't be found out counts as plenty.
struct MachineFacts {
    bool hasSessionLayer = true;
    int processorLevel = 6;
    int processorMegahertz = 0;
    std::uint64_t physicalMemory = UINT64_MAX; // bytes
    std::uint64_t freeDiskSpace = UINT64_MAX;  // bytes, where the game stands
};
MachineFacts& Machine();

// Memory that was never used before is slow to use, on virtual machines most of all: a large texture of 25 MB
// takes up to 100 ms there. So the main thread gives none back from now on.
void KeepMemory();
// A thread uses so much for the first time, and then the main thread may have it. For the time of a loading
// screen.
void KeepMemoryReady(int mebibytes);

// The user's documents folder, without a separator at its end.
std::string DocumentsFolder();

// The clipboard, in the game's code page.
std::string ClipboardText();
bool SetClipboardText(const std::string& text); // for tests
