/*
 * Takes the keyboard from the game while the console is open and turns keys into edits of the
 * input line. Activate puts its own callback in place of the game's and keeps that one; Deactivate
 * puts it back. In between, key events end here and others are passed on. The caret must stay
 * between 0 and the length of the line, or inserting throws.
 */
#include "engine/gui/console.h"
#include "engine/gui/keyboard.h"
#include "platform/system.h"

#include <algorithm>

void Console::Activate(bool dropDown) {
    // A second call would store the console's own callback as the game's, and passing on an event
    // would then never end.
    if (open)
        return;
    gameHandler = input.SetEventCallback({InputCallback, this});
    keysDown = {}; // releases since the last time went to the game
    open = true;
    fromAbove = dropDown;
    motion = dropDown ? Motion::Opening : Motion::None;
    height = 0;
}

void Console::Close() {
    // Draw does the sliding, so the keys stay here until it is over.
    if (fromAbove && open)
        motion = Motion::Closing;
    else
        Deactivate();
}

void Console::Deactivate() {
    if (!open)
        return;
    open = false;
    motion = Motion::None;
    input.SetEventCallback(gameHandler);
}

// ---- Keys

int Console::InputCallback(std::uint32_t type, std::int32_t index, float value, void* console) {
    return static_cast<Console*>(console)->OnInputEvent(type, index, value);
}

int Console::OnInputEvent(std::uint32_t type, std::int32_t index, float value) {
    if (type != KeyDown && type != KeyUp)
        return gameHandler.callback ? gameHandler.callback(type, index, value, gameHandler.context) : 0;
    if (type == KeyDown)
        OnKeyDown(index);
    // After OnKeyDown, which thus sees the keys held before this one.
    keysDown[static_cast<std::uint8_t>(index)] = type == KeyDown;
    return 0;
}

bool Console::IsShiftDown() const { return IsDown(42) || IsDown(54); }
bool Console::IsControlDown() const { return IsDown(29) || IsDown(157); }

void Console::OnKeyDown(int scanCode) {
    constexpr int V = 47, insert = 210;
    if ((scanCode == V && IsControlDown()) || (scanCode == insert && IsShiftDown()))
        return Insert(ClipboardText());
    switch (scanCode) {
    case 1: // Escape
        inputLine.clear();
        caret = 0;
        break;
    case 14: // Backspace
        if (caret > 0)
            inputLine.erase(--caret, 1);
        break;
    case 28: // Enter
    case 156:
        SubmitInput();
        break;
    case 199: // Home
        caret = 0;
        break;
    case 201: // Page Up
        // With three lines it goes 0, 2, 1, 0. In an empty history the subtraction wraps, but
        // Recall returns before using it.
        Recall(historyPosition == 0 ? history.size() - 1 : historyPosition - 1);
        break;
    case 203: // Left
        caret -= caret > 0;
        break;
    case 205: // Right
        caret += caret < inputLine.size();
        break;
    case 207: // End
        caret = inputLine.size();
        break;
    case 209: // Page Down
        Recall(historyPosition + 1 < history.size() ? historyPosition + 1 : 0);
        break;
    case 211: // Delete
        if (caret < inputLine.size())
            inputLine.erase(caret, 1);
        break;
    default:
        if (scanCode == closeKey)
            Close();
        else if (const char letter = GetLetterOfKey(scanCode, IsShiftDown()))
            Insert({&letter, 1});
    }
}

void Console::Insert(std::string_view letters) {
    inputLine.insert(caret, letters);
    caret += letters.size();
}

void Console::Recall(std::size_t position) {
    if (history.empty())
        return;
    historyPosition = position;
    inputLine = history[position];
    caret = inputLine.size();
}

void Console::SubmitInput() {
    // Emptied before Submit, so what the line executes finds the input empty and the caret at 0.
    const std::string line = std::exchange(inputLine, "");
    caret = 0;
    if (!line.empty())
        Submit(line, inputColour);
}
