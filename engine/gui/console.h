#pragma once

#include "engine/core/input_events.h"
#include "engine/gui/font.h"

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// A band across the screen with coloured lines of text above a line to type into. While it is open it has the
// keyboard; the mouse stays with the game. What a typed line means is for derived classes to say.
class Console {
public:
    Console(InputEventSource& input, N5fFont& font); // both outlive it
    virtual ~Console();
    Console(const Console&) = delete;
    Console& operator=(const Console&) = delete;

    // ---- Settings. Colours are D3DCOLORs, 0xAARRGGBB.

    D3DCOLOR backgroundColour = 0, borderColour = 0xFFFFFFFF;
    D3DCOLOR inputColour = 0xFFFFFF66, caretColour = 0xFFFFFFFF;
    float heightFraction = 0.5f; // of the screen
    float lineSpacing = 1.2f;
    int closeKey = 1; // a scan code; Escape empties the line even then

    // ---- Opening and closing

    // From above it slides in, and out again by Close; else it stands at the bottom at once.
    void Activate(bool dropDown);
    void Close();
    void Deactivate(); // at once
    bool IsOpen() const { return open; }

    // ---- Text

    enum Kind { OtherText = -1, TypedText = 1, OutputText = 2, ErrorText = 8 };
    struct Message {
        std::string text;
        int kind;
        D3DCOLOR colour;
    };

    void Print(std::string_view text, int kind, D3DCOLOR colour); // a message for each line
    void Clear();
    const std::vector<Message>& GetMessages() const { return messages; } // for tests

    enum class LogFormat { Messages, ScreenLines, Html };
    bool WriteLog(std::string_view fileName, LogFormat format) const;

    // ---- Commands

    void Submit(std::string_view text, D3DCOLOR colour); // shows, remembers and executes a line
    void ExecuteFile(std::string_view fileName);         // submits all lines of a file

    // Offers the line's words to the listeners, then the whole line, until one of them takes it.
    virtual void Execute(std::string_view text);

    class Callbacks {
    public:
        virtual ~Callbacks() = default;
        virtual bool OnLine(Console& console, std::string_view line) = 0; // true: taken
        virtual bool OnCommand(Console& console, const std::vector<std::string>& words) = 0;
    };
    std::vector<Callbacks*> listeners;

    // ---- A frame

    void Draw(); // last of all, also while it is closed

    int OnInputEvent(std::uint32_t type, std::int32_t index, float value);

private:
    struct Line { // of the screen
        std::string text;
        D3DCOLOR colour;
    };

    // ---- console.cpp
    void Wrap(const Message& message);
    float GetWidth(std::string_view text) const { return font.GetTextWidthScaled(text, font.GetHeight()); }

    // ---- console_input.cpp
    static int InputCallback(std::uint32_t type, std::int32_t index, float value, void* console);
    void OnKeyDown(int scanCode);
    bool IsDown(int scanCode) const { return keysDown[static_cast<std::uint8_t>(scanCode)]; }
    bool IsShiftDown() const;
    bool IsControlDown() const;
    void Insert(std::string_view letters);
    void Recall(std::size_t position);
    void SubmitInput();

    // ---- console_drawing.cpp
    struct Box {
        float left, right, top, bottom; // pixels
    };
    void Slide(float seconds);
    void Scroll();
    void DrawLines(float top, float bottom, float lineHeight);
    void DrawInput(float top, float lineHeight);
    void DrawText(float x, float y, std::string_view text, D3DCOLOR colour);
    void DrawBox(const Box& box, D3DCOLOR colour, D3DCOLOR border);

    static constexpr float LineWidth = 0.97f; // that a line may fill, a part of the screen

    InputEventSource& input;
    N5fFont& font;
    InputEventHandler gameHandler; // while it is open

    std::vector<Message> messages;
    std::vector<Line> lines;
    std::vector<std::string> history;
    std::size_t historyPosition = 0;
    int openFiles = 0; // that are being executed inside each other

    std::string inputLine;
    std::size_t caret = 0;
    std::array<bool, 256> keysDown = {};

    float inputScroll = 0;                   // parts of the screen's width
    float linesScroll = 0;                   // parts of its height, as all heights
    float height = 0;                        // what is seen of the console
    float screenWidth = 0, screenHeight = 0; // pixels
    std::uint32_t lastDraw = 0;              // milliseconds
    bool open = false, fromAbove = false;
    enum class Motion { None, Opening, Closing } motion = Motion::None;

    IDirect3DVertexBuffer9* vertices = nullptr;
};
