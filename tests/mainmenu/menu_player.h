/*
 * Runs the menu for tests and feeds it events of mouse and keyboard. SetUp lays out the files,
 * starts the drawing and creates the game; a test must then call Open before it acts or draws,
 * since the helpers use menu. A click finds a window, turns its place into mouse moves and draws a
 * frame in which the menu can answer. Pauses between presses are only added to their times, so
 * nobody waits.
 */
#pragma once

#include "app/game_app.h"
#include "engine/core/string_table.h"
#include "engine/gui/system.h"
#include "engine/sound/sound_system.h"
#include "mainmenu/menu.h"
#include "platform/clock.h"
#include "platform/system.h"
#include "tests/mainmenu/menu_view.h"
#include "tests/support/drawing.h"
#include "tests/support/game_files.h"

#include <filesystem>

// A player in front of the menu, who sees captions and has a mouse and a keyboard. The game's real content is
// there, and a folder of its own for what the player changes.
class MenuPlayer : public Drawing, public MenuView {
protected:
    explicit MenuPlayer(UINT width = 1024, UINT height = 768)
        : Drawing(width, height) {}

    void SetUp() override {
        std::filesystem::remove_all("Profiles");
        std::filesystem::remove("Settings.ini");
        for (const char* name :
             {"Resources", "Fonts", "FX", "Sound", "english.lng", "Authors.txt", "World.n5c", "tarn.ini"}) {
            std::filesystem::remove_all(name);
            LinkContent(name);
        }
        // Copied and not linked, and fresh for each test, because tests write into these two.
        for (const std::string name : {"MainMenu.ini", "MainMenu_800.ini"})
            std::filesystem::copy_file(GAME_FOLDER "/" + name, name,
                                       std::filesystem::copy_options::overwrite_existing);
        Drawing::SetUp();
        SetEffectFolder("FX\\N5DI\\");
        // A box would wait for a click that nobody makes. Here it fails the test and answers OK.
        // The hook set before is kept for TearDown.
        messageBoxes =
            SetMessageBoxHook([](const std::string& text, const std::string& caption, std::uint32_t) {
                ADD_FAILURE() << caption << ": " << text;
                return int(IDOK);
            });
        texts.Load("english.lng");
        game = std::make_unique<GameApp>();
        game->profile.savesFolder = ".\\Profiles\\";
        game->profile.name = "Pilot";
        CreateFolder("Profiles");
        CreateFolder("Profiles/Pilot");
    }

    void TearDown() override {
        // Both are declared before sounds and texts and would outlive them if left to the
        // destructor. The menu was built on the game, so it goes first.
        menu.reset();
        game.reset();
        ReleaseAllEffects();
        SetMessageBoxHook(messageBoxes);
        Drawing::TearDown();
    }

    void Open(MenuStart start, const char* message = nullptr) {
        // Lets the old menu go before the new one is built; the assignment alone would keep both
        // for a moment.
        menu.reset();
        menu = std::make_unique<Menu>(*game, start, message);
    }

    void Look() { // for a frame
        DevBeginScene();
        menu->Frame();
        DevEndScene();
    }

    // ---- What the player does

    void PointAt(N5wWindow& window, float partX = 0.5f, float partY = 0.5f) {
        // Mouse events carry distances and not places. With the cursor at 40 and a window at 20
        // that is 10 wide, its middle is reached with 20 + 5 - 40 = -15.
        const N5wPoint corner = window.GetScreenPosition(), now = menu->GetSystem()->GetCursorPosition();
        const N5wRectangle& place = window.GetRectangle();
        Send(MouseX, 0, corner.x + place.Width() * partX - now.x);
        Send(MouseY, 0, corner.y + place.Height() * partY - now.y);
    }
    void Press(std::int32_t pause = 0) { // in milliseconds, since the last one
        // Adds up, so later presses keep their distance from this one. The event of type 0 lets go
        // of the button.
        later += pause;
        Send(MousePressed, std::int32_t(TickCount()) + later);
        Send(0, std::int32_t(TickCount()) + later);
    }
    void Click(N5wWindow* window, float partX = 0.5f, float partY = 0.5f) {
        // Leaves this helper but not the test that called it.
        ASSERT_TRUE(window);
        PointAt(*window, partX, partY);
        Press(1000); // not the second half of a double click
        Look();
    }
    void Drag(N5wWindow* slider, float partX) { // from its middle
        ASSERT_TRUE(slider);
        PointAt(*slider);
        Send(MousePressed, std::int32_t(TickCount()));
        // Moves while the button is down, and a frame is drawn before it is let go.
        PointAt(*slider, partX);
        Look();
        Send(0, std::int32_t(TickCount()));
        Look();
    }
    void Click(const std::string& caption) {
        N5wButtonWithText* button = FindButton(caption);
        ASSERT_TRUE(button) << caption;
        Click(button);
    }
    void ClickRow(int row, int times = 1) {
        N5wListBox* list = Find<N5wListBox>();
        ASSERT_TRUE(list && row < list->GetCount());
        const N5wPoint place = GetRowPlace(*list, row), corner = list->GetScreenPosition();
        PointAt(*list, (place.x - corner.x) / list->GetRectangle().Width(),
                (place.y - corner.y) / list->GetRectangle().Height());
        // No pause between the presses, so two of them make a double click.
        while (times-- > 0)
            Press();
        Look();
    }
    void Type(int scanCode) {
        Send(KeyDown, scanCode);
        LetGoOf(scanCode);
    }
    void LetGoOf(int scanCode) {
        Send(KeyUp, scanCode);
        Look();
    }

    std::unique_ptr<GameApp> game;
    std::unique_ptr<Menu> menu;

private:
    std::int32_t later = 0; // milliseconds that nobody waits for
    void Send(std::uint32_t type, std::int32_t index, float value = 0) {
        N5wSystem::OnInputEvent(type, index, value, menu->GetSystem());
    }

    N5wWindow* GetScreen() override { return menu->GetSystem(); }

    N5sSystem sounds{IDirectSound8::Pulled};
    StringTable texts;
    MessageBoxHook messageBoxes;
};
