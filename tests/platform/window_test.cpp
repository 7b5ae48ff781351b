/*
 * Drives windows, keys, message boxes, text conversion and the clipboard through the platform's
 * Windows-like interface, with SDL beneath it. Messages are posted, or pushed into SDL as events,
 * then taken and dispatched by TakeMessages, whose record is compared with the expected one. Cases
 * that depend on the desktop skip themselves where it doesn't fit, and those that change the
 * process's processors run in child processes.
 */
#include "platform/system.h"

#include <cstdlib>
#include <gtest/gtest.h>
#include <sched.h>
#include <SDL2/SDL.h>
#include <unistd.h>

// Empties the queue and dispatches what it finds. Only codes from WM_CLOSE (16) up are noted, as
// "code:first ", which leaves out creation, painting and activation; a quit with code 7 reads
// "18:7 ".
static std::string TakeMessages() {
    std::string codes;
    for (Message message; PeekMessage(message);) {
        if (message.code >= WM_CLOSE)
            codes += std::to_string(message.code) + ":" + std::to_string(message.first) + " ";
        DispatchMessage(message);
    }
    return codes;
}

TEST(Window, LivesFromItsFirstMessageToItsLast) {
    std::vector<std::uint32_t> told;
    bool keepOpen = true;
    // Returning true for WM_CLOSE keeps the window open. The procedure refers to told and
    // keepOpen, which are declared first so that they outlive the window.
    Window window("The game", 640, 480, false, [&](const Message& message) {
        if (message.code != WM_PAINT && message.code != WM_ACTIVATE)
            told.push_back(message.code);
        if (message.code == WM_DESTROY)
            PostQuitMessage(7);
        return message.code == WM_CLOSE && keepOpen;
    });
    ASSERT_TRUE(window);
    EXPECT_EQ(window.Width(), 640);
    EXPECT_EQ(window.Height(), 480);

    PostMessage(window, WM_USER, 1, 2);
    PostMessage(window, WM_CLOSE);
    TakeMessages();
    EXPECT_TRUE(window) << "the procedure kept it open";
    keepOpen = false;
    PostMessage(window, WM_CLOSE);
    PostMessage(window, WM_USER); // reaches nobody
    // Dispatching the close destroys the window, whose procedure then posts the quit. The WM_USER
    // behind it would have read "1024:0 ", but is dropped with its window.
    EXPECT_EQ(TakeMessages(), "16:0 18:7 ");
    EXPECT_FALSE(window);
    EXPECT_NE(window.Handle(), nullptr) << "the graphics device still draws into it";
    EXPECT_EQ(told, (std::vector<std::uint32_t>{WM_CREATE, WM_USER, WM_CLOSE, WM_CLOSE, WM_DESTROY}));
}

TEST(Window, TellsKeysAndTheSystemsWishToEnd) {
    Window window("", 320, 200, false);
    // Drops the messages of opening, which would mix with those of the keys.
    TakeMessages();
    SDL_Event key{};
    key.type = SDL_KEYDOWN;
    key.key.windowID = SDL_GetWindowID(window.Handle());
    for (int code : {SDLK_ESCAPE, SDLK_SPACE, SDLK_a, SDLK_F5}) {
        // Letters arrive as capitals (97 becomes 65), and F5 yields no message. The second event,
        // marked as a repeat, yields none either.
        key.key.keysym.sym = code;
        key.key.repeat = 0;
        SDL_PushEvent(&key);
        key.key.repeat = 1;
        SDL_PushEvent(&key);
    }
    SDL_Event quit{};
    quit.type = SDL_QUIT;
    EXPECT_TRUE(AnswerDesktop());
    SDL_PushEvent(&quit);
    // The wish to quit makes this false and also closes the window, which adds the "16:0" after
    // the keys.
    EXPECT_FALSE(AnswerDesktop());
    EXPECT_EQ(TakeMessages(), "256:27 256:32 256:65 16:0 ");
    EXPECT_FALSE(window);
}

TEST(Window, OutlivesAQuestionAboutAnotherThatIsGone) {
    // The window comes first because SDL has no current video driver until video is started, and a
    // null name can't become a string.
    const Window window("", 320, 200, false);
    if (std::string(SDL_GetCurrentVideoDriver()) != "x11")
        GTEST_SKIP() << "nobody ends the program for it";
    void* const x11 = SDL_LoadObject("libX11.so.6");
    const auto open = reinterpret_cast<void* (*)(const char*)>(SDL_LoadFunction(x11, "XOpenDisplay"));
    const auto close = reinterpret_cast<int (*)(void*)>(SDL_LoadFunction(x11, "XCloseDisplay"));
    // Mapping an unknown window is an error that the server reports later. Xlib's default handler
    // ends the process on it, and a handler serves all connections, so reaching the end of the
    // test is the proof.
    const auto show = reinterpret_cast<int (*)(void*, unsigned long)>(SDL_LoadFunction(x11, "XMapWindow"));
    void* const display = open(nullptr);
    ASSERT_NE(display, nullptr);
    show(display, 1); // no window has this number
    close(display);   // not before everything is answered
}

// These are the processors that the calling thread may run on, which can be fewer than the machine
// has.
static cpu_set_t ListProcessors() {
    cpu_set_t usable;
    CPU_ZERO(&usable);
    sched_getaffinity(0, sizeof usable, &usable);
    return usable;
}

// Ends this process, with the number of threads that a software renderer is told to take; 0: as it likes.
[[noreturn]] static void OpenWindowWith(int processors, const char* chosen) {
    const cpu_set_t all = ListProcessors();
    cpu_set_t some;
    CPU_ZERO(&some);
    for (int i = 0; i < CPU_SETSIZE && CPU_COUNT(&some) < processors; ++i)
        if (CPU_ISSET(i, &all))
            CPU_SET(i, &some);
    sched_setaffinity(0, sizeof some, &some);
    constexpr const char* setting = "LP_NUM_THREADS";
    // A value from the tester's own environment would pass for a chosen one. Processors and
    // variable are both settled before the window opens, and the variable is read again
    // afterwards.
    unsetenv(setting);
    if (chosen)
        setenv(setting, chosen, 1);
    const Window window("", 320, 200, false);
    const char* const threads = std::getenv(setting);
    _exit(threads ? std::atoi(threads) : 0);
}

TEST(Window, LeavesTheGameOneOfTheProcessorsThatItMayUse) {
    GTEST_FLAG_SET(death_test_style, "threadsafe"); // each in a process that has no window yet
    // One processor leaves the variable unset, four without a choice give 4 - 1 = 3, and a choice
    // of 2 stays as it is.
    constexpr struct {
        int processors;
        const char* chosen;
        int threads;
    } cases[] = {{1, nullptr, 0}, {4, nullptr, 3}, {4, "2", 2}};
    const cpu_set_t all = ListProcessors();
    for (const auto& [processors, chosen, threads] : cases) {
        if (processors > CPU_COUNT(&all))
            continue;
        EXPECT_EXIT(OpenWindowWith(processors, chosen), testing::ExitedWithCode(threads), "")
            << processors << " processors";
    }
}

TEST(MessageBox, IsAnsweredWithoutADesktop) {
    if (HasDesktop())
        GTEST_SKIP() << "it would wait for somebody";
    testing::internal::CaptureStderr();
    EXPECT_EQ(MessageBox("\xCD\xE5\xF2", "Error"), IDOK); // "Нет" in the game's code page
    // An empty caption drops the ": " from the output too.
    EXPECT_EQ(MessageBox("Save?", "", MB_YESNO | MB_ICONQUESTION), IDYES);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "Error: Нет\nSave?\n");

    std::string heard;
    MessageBoxHook before =
        SetMessageBoxHook([&](const std::string& text, const std::string& caption, std::uint32_t) {
            heard = caption + "/" + text;
            return int(IDNO);
        });
    // Asked from another thread, since the hook must hold for all of them. The wait finishes the
    // writing of heard before it is read, and the former hook returns before heard goes out of
    // scope.
    Thread([] { EXPECT_EQ(MessageBox("text", "caption", MB_YESNO), IDNO); }).Ended().Wait();
    SetMessageBoxHook(before);
    EXPECT_EQ(heard, "caption/text");
}

TEST(CodePage, GoesBothWays) {
    std::string all;
    for (int code = 1; code < 256; code++) {
        if (code != 0x98) // the one letter that the code page leaves open
            all += static_cast<char>(code);
    }
    EXPECT_EQ(TextFromUtf8(TextToUtf8(all)), all);
    EXPECT_EQ(TextToUtf8("\xB8\x98\xB9"), "ё?№");
    // The four bytes of the rocket become a single question mark, and the cut-off letter another.
    EXPECT_EQ(TextFromUtf8("a\xF0\x9F\x9A\x80z\xD0"), "a?z?") << "a rocket and half a letter";
}

TEST(Machine, KnowsItsClipboardAndMeetsTheGamesNeeds) {
    ASSERT_TRUE(SetClipboardText("\xCF\xF3\xF1\xEA 1"));
    EXPECT_EQ(ClipboardText(), "\xCF\xF3\xF1\xEA 1");
    EXPECT_GE(Machine().processorMegahertz, 700);
    EXPECT_GE(Machine().physicalMemory, 256000000u);
}
