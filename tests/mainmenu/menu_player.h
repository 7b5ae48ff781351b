#pragma once

#include "app/game_app.h"
#include "app/sound/sound_system.h"
#include "engine/core/string_table.h"
#include "engine/gui/button.h"
#include "engine/gui/list_box.h"
#include "engine/gui/system.h"
#include "mainmenu/menu.h"
#include "platform/clock.h"
#include "platform/system.h"
#include "tests/mainmenu/find_control.h"
#include "tests/support/drawing.h"

#include <filesystem>

// A player in front of the menu, who sees captions and has a mouse and a keyboard. The game's real content is
// there, and a folder of its own for what the player changes.
class MenuPlayer : public Drawing {
protected:
    explicit MenuPlayer(UINT width = 1024, UINT height = 768)
        : Drawing(width, height) {}

    void SetUp() override {
        std::filesystem::remove_all("Profiles");
        std::filesystem::remove("Settings.ini");
        for (const char* name :
             {"Resources", "Fonts", "FX", "Sound", "english.lng", "Authors.txt", "World.n5c", "tarn.ini"}) {
            std::filesystem::remove(name);
            std::filesystem::create_symlink(std::string(GAME_FOLDER "/") + name, name);
        }
        for (const std::string name : {"MainMenu.ini", "MainMenu_800.ini"})
            std::filesystem::copy_file(GAME_FOLDER "/" + name, name,
                                       std::filesystem::copy_options::overwrite_existing);
        Drawing::SetUp();
        SetEffectFolder("FX\\N5DI\\");
        messageBoxes =
            SetMessageBoxHook([](const std::string& text, const std::string& caption, std::uint32_t) {
                ADD_FAILURE() << caption << ": " << text;
                return int(IDOK);
            });
        texts.Load("english.lng");
        game = std::make_unique<GameApp>();
        game->savesFolder = ".\\Profiles\\";
        game->profileName = "Pilot";
        CreateFolder("Profiles");
        CreateFolder("Profiles/Pilot");
    }

    void TearDown() override {
        menu.reset();
        game.reset();
        ReleaseAllEffects();
        SetMessageBoxHook(messageBoxes);
        Drawing::TearDown();
    }

    void Open(MenuStart start, const char* message = nullptr) {
        menu.reset();
        menu = std::make_unique<Menu>(*game, start, message);
    }

    void Look() { // for a frame
        DevBeginScene();
        menu->Frame();
        DevEndScene();
    }

    // ---- What the player sees. Null when it isn't shown.

    template <class Control, class Test>
    Control* Find(Test test) {
        return ::FindControl<Control>(menu->GetSystem(), test);
    }
    template <class Control>
    Control* Find() {
        return Find<Control>([](Control&) { return true; });
    }
    N5wButtonWithText* FindButton(const std::string& caption) {
        return ::FindButton(menu->GetSystem(), caption);
    }
    N5wControl* FindControl(int command) {
        return Find<N5wControl>([&](N5wControl& control) { return control.command == command; });
    }
    // What stands right of a text, in the same row.
    template <class Control>
    Control* FindBeside(const std::string& label) {
        N5wText* text = Find<N5wText>([&](N5wText& line) { return line.GetText() == label; });
        return !text ? nullptr : Find<Control>([&](Control& control) {
            const N5wPoint from = text->GetScreenPosition(), at = control.GetScreenPosition();
            const float middle = at.y + control.GetRectangle().Height() / 2 - from.y;
            return &control != static_cast<N5wWindow*>(text) && at.x >= from.x && middle > 0 &&
                   middle < text->GetRectangle().Height();
        });
    }
    bool Sees(const std::string& caption) { return FindButton(caption) != nullptr; }
    bool Reads(const std::string& text) {
        return Find<N5wText>([&](N5wText& line) { return line.GetText() == text; }) != nullptr;
    }

    // ---- What the player does

    void PointAt(N5wWindow& window, float partX = 0.5f, float partY = 0.5f) {
        const N5wPoint corner = window.GetScreenPosition(), now = menu->GetSystem()->GetCursorPosition();
        const N5wRectangle& place = window.GetRectangle();
        Send(MouseX, 0, corner.x + place.Width() * partX - now.x);
        Send(MouseY, 0, corner.y + place.Height() * partY - now.y);
    }
    void Press() {
        Send(MousePressed, std::int32_t(TickCount()));
        Send(0, std::int32_t(TickCount()));
    }
    void Click(N5wWindow* window, float partX = 0.5f, float partY = 0.5f) {
        ASSERT_TRUE(window);
        PointAt(*window, partX, partY);
        Press();
        Look();
    }
    void Drag(N5wWindow* slider, float partX) { // from its middle
        ASSERT_TRUE(slider);
        PointAt(*slider);
        Send(MousePressed, std::int32_t(TickCount()));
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
        const float step = GetRowHeight() + 1.6f;
        PointAt(*list, 0.3f,
                (1.5f + step * static_cast<float>(row) + GetRowHeight() / 2) / list->GetRectangle().Height());
        while (times-- > 0)
            Press();
        Look();
    }
    void Type(int scanCode) {
        Send(KeyDown, scanCode);
        Send(KeyUp, scanCode);
        Look();
    }

    std::unique_ptr<GameApp> game;
    std::unique_ptr<Menu> menu;

private:
    void Send(std::uint32_t type, std::int32_t index, float value = 0) {
        N5wSystem::OnInputEvent(type, index, value, menu->GetSystem());
    }

    float GetRowHeight() const {
        N5fFont font;
        font.Load({Width > 800 ? "Fonts\\MainMenu.fnt" : "Fonts\\MainMenu_800.fnt", "rb"});
        return font.GetHeight() * 100;
    }

    N5sSystem sounds{IDirectSound8::Pulled};
    StringTable texts;
    MessageBoxHook messageBoxes;
};
