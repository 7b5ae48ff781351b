#include "platform/system.h"

#include <gtest/gtest.h>
#include <SDL2/SDL.h>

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
    EXPECT_EQ(TakeMessages(), "16:0 18:7 ");
    EXPECT_FALSE(window);
    EXPECT_NE(window.Handle(), nullptr) << "the graphics device still draws into it";
    EXPECT_EQ(told, (std::vector<std::uint32_t>{WM_CREATE, WM_USER, WM_CLOSE, WM_CLOSE, WM_DESTROY}));
}

TEST(Window, TellsKeysAndTheSystemsWishToEnd) {
    Window window("", 320, 200, false);
    TakeMessages();
    SDL_Event key{};
    key.type = SDL_KEYDOWN;
    key.key.windowID = SDL_GetWindowID(window.Handle());
    for (int code : {SDLK_ESCAPE, SDLK_SPACE, SDLK_a, SDLK_F5}) {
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
    EXPECT_FALSE(AnswerDesktop());
    EXPECT_EQ(TakeMessages(), "256:27 256:32 256:65 16:0 ");
    EXPECT_FALSE(window);
}

TEST(MessageBox, IsAnsweredWithoutADesktop) {
    if (HasDesktop())
        GTEST_SKIP() << "it would wait for somebody";
    testing::internal::CaptureStderr();
    EXPECT_EQ(MessageBox("\xCD\xE5\xF2", "Error"), IDOK); // "Нет" in the game's code page
    EXPECT_EQ(MessageBox("Save?", "", MB_YESNO | MB_ICONQUESTION), IDYES);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "Error: Нет\nSave?\n");

    std::string heard;
    MessageBoxHook before =
        SetMessageBoxHook([&](const std::string& text, const std::string& caption, std::uint32_t) {
            heard = caption + "/" + text;
            return int(IDNO);
        });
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
    EXPECT_EQ(TextFromUtf8("a\xF0\x9F\x9A\x80z\xD0"), "a?z?") << "a rocket and half a letter";
}

TEST(Machine, KnowsItsClipboardAndMeetsTheGamesNeeds) {
    ASSERT_TRUE(SetClipboardText("\xCF\xF3\xF1\xEA 1"));
    EXPECT_EQ(ClipboardText(), "\xCF\xF3\xF1\xEA 1");
    EXPECT_GE(Machine().processorMegahertz, 700);
    EXPECT_GE(Machine().physicalMemory, 256000000u);
}
