/*
 * Turns a script value into readable text and sends finished texts to a console, to standard
 * output or nowhere. PrintValue makes a Printer for one call; it appends to the caller's string
 * and calls itself for list elements, keys and members. PrintText goes by the last
 * SetPrintConsole, and before the first one it drops its texts.
 */
#include "engine/script/print.h"

#include "engine/script/values.h"

#include <algorithm>
#include <cstdio>
#include <vector>

namespace {

PrintMode printMode = PrintMode::Nowhere;
// Borrowed: nothing here deletes it, so it must live until another one is set.
N5cPrintConsole* printConsole = nullptr;

class Printer {
public:
    explicit Printer(std::string& text)
        : text(text) {}

    void Print(N5cResource* value, int depth) {
        if (!value)
            return;
        // Lists are not entered in open, so a list that is its own element stops going deeper
        // here, at 1000 levels.
        if (levels == Deepest) {
            text += "...";
            return;
        }
        ++levels;
        PrintContent(value->Value(), depth);
        --levels;
    }

private:
    void PrintContent(N5cResource* value, int depth) {
        if (auto* printable = dynamic_cast<N5cPrintable*>(value)) {
            if (printable->Print(text))
                PrintMembers(*value, depth);
            return;
        }
        switch (value->GetKind()) {
        case N5cResource::Kind::Number:
        case N5cResource::Kind::String: {
            N5String content;
            value->ToString(content);
            text += content.View();
            break;
        }
        case N5cResource::Kind::List:
            PrintList(*static_cast<N5cList*>(value), depth);
            break;
        case N5cResource::Kind::Function:
            text += "<function>";
            break;
        default:
            PrintMembers(*value, depth);
        }
    }

    void PrintList(N5cList& list, int depth) {
        N5cList* cell = &list;
        // Each element stands one space further in. At depth 1, the numbers 1 and 2 before an
        // empty cell give " 1::  2::nil"; a chain that ends in null gets no nil.
        for (; cell && cell->Head(); cell = cell->Tail()) {
            text.append(depth, ' ');
            Print(cell->Head(), ++depth);
            if (cell->Tail())
                text += "::";
        }
        if (cell)
            text += "nil";
    }

    void PrintMembers(N5cResource& value, int depth) {
        // Only values whose listing is still under way are in open, so one that occurs twice side
        // by side is listed twice.
        if (std::ranges::count(open, &value) > 0) {
            text += "..."; // it holds itself
            return;
        }
        open.push_back(&value);
        text += "{\n";
        text.append(depth, ' ');
        const std::uint32_t count = value.Count();
        for (std::uint32_t i = 0; i < count; ++i) {
            N5cHandle key, member;
            value.GetAt(i, key, member);
            Print(key.Get(), depth + 1);
            text += " => ";
            Print(member.Get(), depth + 1);
            text += i + 1 < count ? ",\n" : "\n";
        }
        text += "}\n";
        open.pop_back();
    }

    static constexpr int Deepest = 1000; // values inside each other

    std::string& text;
    int levels = 0;
    std::vector<N5cResource*> open;
};

} // namespace

void PrintValue(N5cResource* value, std::string& text, int depth) { Printer(text).Print(value, depth); }

void SetPrintConsole(PrintMode mode, N5cPrintConsole* console) {
    printMode = mode;
    printConsole = console;
}

void PrintText(const N5String& text) {
    // In Console mode without a console the text is dropped, as the second test fails too.
    if (printMode == PrintMode::Console && printConsole)
        printConsole->Print(text);
    else if (printMode == PrintMode::StandardOutput)
        std::printf("%s\n", text.CharPtr());
}
