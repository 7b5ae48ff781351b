/*
 * Lets tests work a page of controls as a player would: injected mouse and keyboard records are
 * read by the input system, whose callback passes them to the GUI system and so to the page. SetUp
 * builds textures, cursor, system and page in this order, because later ones refer to earlier
 * ones. The helpers that inject also read the events, so their effects are there on return.
 * Commands gather as text on the page until a test takes them.
 */
#pragma once

#include "engine/gui/expert_window.h"
#include "engine/gui/list_box.h"
#include "game/input/input_system.h"
#include "platform/window.h"
#include "tests/gui/screen.h"
#include "tests/support/effects.h"

inline constexpr DWORD Black = DevMakeColor(0, 0, 0, 255), White = 0xFFFFFFFF,
                       Grey = DevMakeColor(150, 160, 180, 255);

class CommandPage : public N5wExpertWindow {
public:
    CommandPage()
        : N5wExpertWindow(0, "Page", {0, 100, 0, 100}, DevMakeColor(20, 30, 60, 255), nullptr) {}
    void OnCommand(std::intptr_t command) override {
        commands += std::to_string(command) + " ";
        // The member is emptied before the window is deleted, so a further command sent by the
        // destructor finds null and can't delete it twice.
        delete std::exchange(doomed, nullptr);
    }
    void OnFocusLost() override { delete std::exchange(doomedByFocus, nullptr); }

    std::string commands;
    N5wWindow* doomed = nullptr; // by the next command
    N5wWindow* doomedByFocus = nullptr;
};

// Several sounds can write to one string, which then shows their order: a looped start and a stop
// of "drag" read "drag on drag off ". The string belongs to the test and must outlive the sound.
class NotedSound : public N5wSound {
public:
    NotedSound(const char* name, std::string& heard)
        : name(name)
        , heard(heard) {}
    void Play(bool loop) override { heard += name + (loop ? " on " : " "); }
    void Stop() override { heard += name + " off "; }
    void Rewind() override {}

private:
    std::string name;
    std::string& heard;
};

// A page with every control, worked by the mouse and the keyboard.
class ControlsSample : public Screen {
protected:
    struct System : N5wgSystem {
        using N5wgSystem::N5wgSystem;
        bool TakesKeys() const override { return takesKeys; }
        bool takesKeys = true;
    };

    ControlsSample()
        : Screen(480, 360) {}

    void SetUp() override {
        Drawing::SetUp();
        UseGameEffects();
        ASSERT_EQ(font.Load({GAME_FOLDER "/Fonts/MainMenu.fnt", "rb"}), S_OK);
        for (Message message; PeekMessage(message);)
            DispatchMessage(message);
        // The index decides the use: 0 to 4 are the states of a control, 3 is also the cursor, 5
        // the track of scroll bars and the ground of lists.
        for (const D3DCOLOR colour : {0xFF3A4A6E, 0xFF5F7FC0, 0xFFE0A040, 0xFFFFD060, 0xFF505050, 0xFF182238})
            textures.push_back(std::make_unique<TestTexture>(4, 4, std::vector<D3DCOLOR>{colour}));
        look = {.normal = *textures[0],
                .focused = *textures[1],
                .pressed = *textures[2],
                .focusedPressed = *textures[3],
                .disabled = *textures[4]};

        input.SetMouseSensitivity(3); // a record's unit is one of the GUI
        input.Acquire();
        cursor = std::make_unique<N5wgCursor>(*textures[3], 2.0f, 3.0f);
        system = std::make_unique<System>(cursor.get(), N5wRectangle{0, 100, 0, 100});
        N5wSetActiveSystem(system.get());
        input.SetEventCallback({system->inputCallback, system.get()});
        input.ReadEvents();
        OpenPage();
    }
    void OpenPage() {
        page = new CommandPage;
        system->AddChildUnparented(page);
        N5wSetFocus(page);
    }
    void TearDown() override {
        // The system goes first, as it was given a plain pointer to the cursor, which in turn was
        // made from a texture.
        system.reset();
        cursor.reset();
        textures.clear();
        Screen::TearDown();
    }

    template <class Control>
    Control* Add(Control* control) {
        page->AddChild(control);
        return control;
    }

    void MoveTo(float x, float y) {
        // The mouse reports distances, so the way from the present position is sent, cut to whole
        // units: from 14 to 17.5 sends 3 and ends at 17. A way to the left or up is negative and
        // wraps in the unsigned record.
        const N5wPoint from = system->GetCursorPosition();
        InjectInput(InputKind::Mouse, 0, std::uint32_t(int(x - from.x)));
        InjectInput(InputKind::Mouse, 4, std::uint32_t(int(y - from.y)));
        input.ReadEvents();
    }
    void Button(bool down) {
        InjectInput(InputKind::Mouse, 12, down ? InputPressed : 0);
        input.ReadEvents();
    }
    void Click(float x, float y) {
        MoveTo(x, y);
        Button(true);
        Button(false);
    }
    void Type(std::initializer_list<int> keys) {
        for (const int key : keys) {
            InjectInput(InputKind::Keyboard, std::uint32_t(key), InputPressed);
            InjectInput(InputKind::Keyboard, std::uint32_t(key), 0);
        }
        input.ReadEvents();
    }
    std::string Commands() { return std::exchange(page->commands, ""); }

    // With a thumbLength of -1, as AddList passes it, the thumb takes the same share of the track
    // as the visible rows have of all rows.
    N5wScrollBarLook ScrollBarLook(float thumbLength) const {
        return {.firstArrow = Whole,
                .lastArrow = Whole,
                .thumb = Whole,
                .track = Whole,
                .textures = look,
                .arrowLength = 4,
                .thumbLength = thumbLength,
                .trackTexture = *textures[5]};
    }
    // Row heights are fractions of the page's 100 units, so 0.04 gives rows of 4 units. A click on
    // the list sends command 20.
    N5wListBox* AddList(const N5wRectangle& place, float rowHeight) {
        return Add(new N5wListBox(0, "List", place, 20, nullptr,
                                  {.font = &font,
                                   .rowHeight = rowHeight,
                                   .texture = *textures[5],
                                   .textureRectangle = Whole,
                                   .scrollBar = ScrollBarLook(-1),
                                   .scrollBarWidth = 4}));
    }

    static constexpr N5wRectangle Whole = {0, 1, 0, 1};
    N5wStateTextures look;
    Window window{"", 320, 200, false};
    // Declared after the window, since members are built in this order and the constructor takes
    // the window.
    N5InputSystem input{window};
    std::unique_ptr<N5wgCursor> cursor;
    CommandPage* page = nullptr;
    std::vector<std::unique_ptr<TestTexture>> textures;
};
