/*
 * Joins the words after the program's name, converted from UTF-8, into RunProgram's command line.
 */
#include "app/entry.h"
#include "platform/code_page.h"

int main(int count, char** words) {
    std::string commandLine;
    for (int i = 1; i < count; ++i)
        commandLine += (i > 1 ? " " : "") + TextFromUtf8(words[i]);
    return RunProgram(commandLine);
}
