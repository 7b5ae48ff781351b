/*
 * Keeps each message twice: whole in messages, and wrapped to LineWidth in lines. Submit prints a
 * typed line, remembers it and hands it to Execute, which offers it to the listeners; ExecuteFile
 * sends the lines of a file the same way. Listeners get the console itself and may call back into
 * it, so Submit and Execute work on copies.
 */
#include "engine/gui/console.h"

#include <algorithm>
#include <cstdio>

namespace {

constexpr int MostOpenFiles = 16;

bool IsBlank(char letter) { return letter == ' ' || (letter >= '\t' && letter <= '\r'); }

// Other players write into the console too.
std::string EscapeMarkup(std::string_view text) {
    std::string escaped;
    for (const char letter : text) {
        if (letter == '&')
            escaped += "&amp;";
        else if (letter == '<')
            escaped += "&lt;";
        else if (letter == '>')
            escaped += "&gt;";
        else
            escaped += letter;
    }
    return escaped;
}

std::string HtmlColour(D3DCOLOR colour) {
    // Room for the #, six digits and the closing null; the mask drops alpha, so 0xFFFF0000 becomes
    // #ff0000.
    char text[8];
    std::snprintf(text, sizeof text, "#%06x", static_cast<unsigned>(colour & 0xFFFFFF));
    return text;
}

} // namespace

// ---- Text

void Console::Print(std::string_view text, int kind, D3DCOLOR colour) {
    while (!text.empty()) {
        const std::string_view line = text.substr(0, text.find('\n'));
        // The last line has no newline to skip, and removing more than is left would be undefined.
        text.remove_prefix(std::min(line.size() + 1, text.size()));
        if (line.empty())
            continue;
        messages.push_back({std::string(line), kind, colour});
        Wrap(messages.back());
    }
}

void Console::Wrap(const Message& message) {
    std::string_view rest = message.text;
    while (!rest.empty()) {
        std::size_t end = 0, blank = std::string_view::npos;
        for (float width = 0; end < rest.size(); ++end) {
            width += GetWidth(rest.substr(end, 1));
            // Noted before the width is tested, so a blank that is itself too wide still ends the
            // line. With LineWidth 10 and letters 1 wide, "hello big world" breaks into "hello
            // big" and "world"; "abcdefghijkl" has no blank and becomes "abcdefghi/" and "jkl".
            if (IsBlank(rest[end]))
                blank = end;
            if (width > LineWidth)
                break;
        }
        if (end == rest.size()) {
            lines.push_back({std::string(rest), message.colour});
            break;
        }
        if (blank != std::string_view::npos) {
            lines.push_back({std::string(rest.substr(0, blank)), message.colour});
            rest.remove_prefix(blank + 1);
            continue;
        }
        while (end > 1 && GetWidth(rest.substr(0, end)) + GetWidth("/") > LineWidth)
            --end;
        // At least one letter is taken, even if it is wider than the line; otherwise rest would
        // never shrink.
        end = std::max<std::size_t>(end, 1);
        lines.push_back({std::string(rest.substr(0, end)) + "/", message.colour});
        rest.remove_prefix(end);
    }
}

void Console::Clear() {
    messages.clear();
    lines.clear();
}

bool Console::WriteLog(std::string_view fileName, LogFormat format) const {
    std::string log;
    if (format == LogFormat::Html)
        log += "<html>\n<head>\n<title>Console Log</title>\n<body style=\"background-color:" +
               HtmlColour(backgroundColour) + "\">\n";
    // Only this format keeps the wrapping, with its added slashes; the others write whole
    // messages.
    if (format == LogFormat::ScreenLines)
        for (const Line& line : lines)
            log += line.text + "\n";
    else
        for (const Message& message : messages)
            log += format == LogFormat::Messages ? message.text + "\n"
                                                 : "<p style=\"color: " + HtmlColour(message.colour) + "\">" +
                                                       EscapeMarkup(message.text) + "</p>\n";
    if (format == LogFormat::Html)
        log += "</body>\n</html>";
    return WriteWholeFile(fileName, log);
}

// ---- Commands

void Console::Submit(std::string_view text, D3DCOLOR colour) {
    const std::string line(text); // the caller's text may be one of ours
    Print(line, TypedText, colour);
    // A repeated line keeps its old place: a, b, a leaves a, b. The position then stands one past
    // the newest entry.
    if (std::find(history.begin(), history.end(), line) == history.end())
        history.push_back(line);
    historyPosition = history.size();
    Execute(line);
}

void Console::ExecuteFile(std::string_view fileName) {
    File file(fileName, "rt");
    if (!file)
        return;
    if (openFiles == MostOpenFiles) { // it executes itself
        Print("Too many files inside each other: " + std::string(fileName), ErrorText, 0xFFFF0000);
        return;
    }
    // Counts files only while their lines run, so it is the depth of nesting: sixteen may be open
    // at once, and files run one after another don't add up.
    ++openFiles;
    for (std::string line; file.ReadLine(line);)
        if (!line.empty())
            Submit(line, inputColour);
    --openFiles;
}

void Console::Execute(std::string_view text) {
    std::vector<std::string> words;
    for (std::size_t at = 0; at < text.size(); ++at) {
        if (IsBlank(text[at]))
            continue;
        if (at == 0 || IsBlank(text[at - 1]))
            words.emplace_back();
        words.back() += text[at];
    }
    const auto takesCommand = [&](Callbacks* listener) { return listener->OnCommand(*this, words); };
    const auto takesLine = [&](Callbacks* listener) { return listener->OnLine(*this, text); };
    const std::vector<Callbacks*> asked = listeners; // they may change the list
    // The first listener to accept ends the search, so their order matters. The whole line is
    // offered only when nobody took the words, which are an empty list for a blank line.
    if (std::none_of(asked.begin(), asked.end(), takesCommand))
        std::any_of(asked.begin(), asked.end(), takesLine);
}
