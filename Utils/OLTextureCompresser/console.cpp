/*
 * Clears the screen by an escape sequence and waits for one byte of input, which a terminal hands
 * over without Enter or echo while the wait lasts.
 */
#include "Utils/OLTextureCompresser/console.h"

#include <cstdio>
#include <termios.h>
#include <unistd.h>

void ClearConsole() {
    if (isatty(STDOUT_FILENO))
        std::fputs("\033[H\033[2J", stdout);
}

void WaitForKey() {
    // A prompt without a line end could otherwise stay in the buffer.
    std::fflush(stdout);
    termios old;
    const bool isTerminal = tcgetattr(STDIN_FILENO, &old) == 0;
    if (isTerminal) {
        termios single = old;
        single.c_lflag &= ~static_cast<tcflag_t>(ICANON | ECHO);
        tcsetattr(STDIN_FILENO, TCSANOW, &single);
    }
    char key;
    if (read(STDIN_FILENO, &key, 1) < 0)
        std::perror("keyboard");
    if (isTerminal)
        tcsetattr(STDIN_FILENO, TCSANOW, &old);
}
