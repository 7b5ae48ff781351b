/*
 * Drives the credits and the multiplayer page by clicks and keys. The credits tests write or
 * remove Authors.txt before the menu opens, then judge the page by the white pixels of the drawn
 * picture and by the position of the scroll bar. The multiplayer test reads the messages on its
 * page and what is left in game->requests and game->multiplayer.
 */
#include "engine/gui/edit_box.h"
#include "game/net/session.h"
#include "mainmenu/authors_list.h"
#include "mainmenu/commands.h"
#include "tests/mainmenu/menu_player.h"

// Those who made the game, and those who play it on other machines.

namespace {

class Credits : public MenuPlayer {
protected:
    void Read(const std::string& text) {
        std::filesystem::remove("Authors.txt");
        WriteWholeFile("Authors.txt", text);
        Open(MenuMain);
        Click("Credits");
    }

    // Letters are the only things that are as white as this.
    bool HasLetters(float top, float bottom) {
        const Picture picture = Drawing::Read();
        for (UINT y = UINT(top * float(Height) / 100); y < UINT(bottom * float(Height) / 100); ++y)
            for (UINT x = Width / 8; x < Width * 7 / 8; ++x)
                if (picture.At(x, y) == 0xFFFFFF)
                    return true;
        return false;
    }
};

TEST_F(Credits, RollByWithinTheirList) {
    std::string text;
    for (int i = 0; i < 60; ++i)
        text += "MMMMMMMMMM\n";
    Read(text + "the last line has no end");
    EXPECT_FALSE(Reads("the last line has no end"));

    AuthorsListBox* list = Find<AuthorsListBox>();
    const float top = list->GetScreenPosition().y, bottom = top + list->GetRectangle().Height();
    const float start = list->scrollBar->position;
    // Four pictures of a moving text, 90 ms apart. Letters must stand inside the list and none in
    // the strips at its edges; the range from 0.8 to 1.2 within each edge is left unchecked.
    for (int i = 0; i < 4; ++i) {
        SleepMilliseconds(90);
        Look();
        EXPECT_TRUE(HasLetters(top + 1.2f, bottom - 1.2f));
        EXPECT_FALSE(HasLetters(top - 5, top + 0.8f));
        EXPECT_FALSE(HasLetters(bottom - 0.8f, bottom + 2));
    }
    EXPECT_GT(list->scrollBar->position, start);

    Click("Back");
    Click("Credits"); // from the first line again
    // Not exactly 0, since the list may have rolled a little since it was opened.
    EXPECT_LT(list->scrollBar->position, 0.02f);
}

TEST_F(Credits, MayBeMissing) {
    std::filesystem::remove("Authors.txt");
    Open(MenuMain);
    Click("Credits");
    Look();
    Click("Back");
    EXPECT_TRUE(Sees("New game"));
}

class Multiplayer : public MenuPlayer {
protected:
    void SetName(std::size_t length) { Find<N5wEditBox>()->SetText(std::string(length, 'n')); }
};

TEST_F(Multiplayer, AGameWantsAConnectionAndAName) {
    Open(MenuMultiplayer, "Nobody is there.");
    // A release without a press on this page must not wipe the message.
    LetGoOf(17); // W, by which he flew when the others left
    EXPECT_TRUE(Reads("Nobody is there."));
    EXPECT_TRUE(menu->IsMultiplayerMenuShown());
    Click("Host");
    EXPECT_TRUE(Reads("Choose a connection first."));
    ClickRow(1);
    Click("Join");
    EXPECT_TRUE(Reads("Type a name first."));
    Type(48); // B, while another button is lit
    EXPECT_EQ(Find<N5wEditBox>()->GetText(), "b");
    SetName(32);
    Click("Host");
    EXPECT_TRUE(Reads("A name has 31 letters at most."));
    // Three refusals so far, for no connection, no name and 32 letters, and none may have left a
    // request behind.
    EXPECT_FALSE(game->requests.startWorld);

    SetName(31);
    Click("Join");
    EXPECT_TRUE(game->requests.startWorld && game->requests.leaveMenu);
    EXPECT_EQ(game->multiplayer.mode, MultiplayerState::JoinSession);
    EXPECT_EQ(game->multiplayer.serviceProvider, 1);
    EXPECT_EQ(game->multiplayer.playerName, std::string(31, 'n'));
    EXPECT_EQ(game->requests.startScript, "");
    Click("Host");
    EXPECT_EQ(game->multiplayer.mode, MultiplayerState::HostSession);
    EXPECT_EQ(game->requests.startScript, "Missions\\Saves\\Deathmatch.n5c");
    EXPECT_NE(game->multiplayer.session, nullptr);
    Click("Back");
    // Going back must also drop the session that hosting has made.
    EXPECT_EQ(game->multiplayer.session, nullptr);
    EXPECT_TRUE(Sees("New game"));
}

} // namespace
