#include "app/input/input_system.h"
#include "engine/gui/check_box.h"
#include "engine/gui/edit_box.h"
#include "engine/gui/expert_window.h"
#include "engine/gui/hint.h"
#include "engine/gui/list_box.h"
#include "engine/gui/progress_bar.h"
#include "engine/gui/system.h"
#include "platform/clock.h"
#include "platform/window.h"
#include "tests/support/drawing.h"
#include "tests/support/effects.h"

namespace {

constexpr DWORD Black = DevMakeColor(0, 0, 0, 255), White = 0xFFFFFFFF,
                Grey = DevMakeColor(150, 160, 180, 255);

class Page : public N5wExpertWindow {
public:
    Page()
        : N5wExpertWindow(0, "Page", {0, 100, 0, 100}, DevMakeColor(20, 30, 60, 255), nullptr) {}
    void OnCommand(std::intptr_t command) override { commands += std::to_string(command) + " "; }

    std::string commands;
};

// A page with every control, worked by the mouse and the keyboard.
class ControlsPage : public Drawing {
protected:
    ControlsPage()
        : Drawing(480, 360) {}

    void SetUp() override {
        Drawing::SetUp();
        UseGameEffects();
        ASSERT_EQ(font.Load({GAME_FOLDER "/Fonts/MainMenu.fnt", "rb"}), S_OK);
        for (Message message; PeekMessage(message);)
            DispatchMessage(message);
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
        system = std::make_unique<N5wgSystem>(cursor.get(), N5wRectangle{0, 100, 0, 100});
        N5wSetActiveSystem(system.get());
        input.SetEventCallback({system->inputCallback, system.get()});
        input.ReadEvents();
        page = new Page;
        system->AddChildUnparented(page);
        N5wSetFocus(page);
    }
    void TearDown() override {
        system.reset();
        cursor.reset();
        textures.clear();
        font.Unload();
        Drawing::TearDown();
    }

    template <class Control>
    Control* Add(Control* control) {
        page->AddChild(control);
        return control;
    }

    Picture Render() {
        DevClear(ClearTarget, 0);
        DevBeginScene();
        system->Render();
        DevEndScene();
        return Read();
    }

    void MoveTo(float x, float y) {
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
    N5InputSystem input{window};
    N5fFont font;
    std::unique_ptr<N5wgCursor> cursor;
    std::unique_ptr<N5wSystem> system;
    Page* page = nullptr;
    std::vector<std::unique_ptr<TestTexture>> textures;
};

// A button on which the mouse has rested.
struct RestedButton : N5wButtonWithText {
    using N5wButtonWithText::N5wButtonWithText;
    void Rest() { hoverStart -= 1000; }
};

} // namespace

TEST_F(ControlsPage, IsDrawnAndSendsWhatTheMouseAndTheKeysDo) {
    const N5wStateColours letters = {White, White, Black, Black, Grey, Grey};
    auto* start = Add(new RestedButton(0, "Start", {5, 30, 10, 19}, Whole, 1, nullptr, look, &font, letters));
    start->SetTooltip(new N5wgHint(Whole, 2, 2, *textures[1], &font, "Begins at once"));
    Add(new N5wRadioButton(0, "Low", {5, 17, 22, 30}, Whole, 2, nullptr, look, &font, letters));
    Add(new N5wRadioButton(0, "High", {18, 30, 22, 30}, Whole, 3, nullptr, look, &font, letters));
    Add(new N5wCheckBox(0, "Sound", {5, 10, 33, 39}, Whole, 10, nullptr, look));
    auto* edit =
        Add(new N5wEditBox(0, "Name", {5, 45, 42, 51}, {1, 39, 1, 7}, &font, White, Whole, *textures[0]));
    auto* list = AddList({50, 95, 10, 45}, 0);
    list->material = N5wMakeMaterial(White);
    list->SetLining(DevMakeColor(60, 80, 120, 255), DevMakeColor(200, 200, 240, 255), 0.005f);
    for (const char* ship : {"Falcon", "Heron", "Kestrel", "Lark", "Merlin", "Osprey", "Raven", "Swift"})
        list->AddItem(ship);
    Add(new N5wProgressBar(0, "Progress", {5, 45, 55, 60}, Whole, *textures[3]))->value = 0.6f;
    Add(new N5wText(0, "Text", {5, 45, 65, 95}, &font, White, N5wAlign::Centre, N5wAlign::Start, true))
        ->SetText("A text that is too long for a single line");
    Add(new N5wTextButton(0, "Leave", {50, 75, 50, 59}, 5, nullptr, &font, White, Black, N5wAlign::Centre,
                          {DevMakeColor(90, 40, 40, 255), DevMakeColor(220, 120, 90, 255), White, White}));
    auto* slider = Add(new N5wScrollBar(0, "Slider", {50, 95, 65, 69}, ScrollBarLook(5)));

    Click(24, 26);
    Click(7, 36);
    Click(60, 26);
    EXPECT_EQ(Commands(), "3 10 20 ");
    EXPECT_EQ(list->GetSelectedText(), "Kestrel");
    MoveTo(20, 45);
    Type({35, 18, 38, 25});
    EXPECT_EQ(edit->GetText(), "HELP");
    Render().SavePng("caret.png");

    MoveTo(81, 67);
    Button(true);
    Render();
    Button(false);
    EXPECT_NEAR(slider->position, (81 - 50 - 4 - 2.5f) / (45 - 8 - 5), 0.001f);
    Click(60, 55);
    EXPECT_EQ(Commands(), "5 ");

    MoveTo(10, 15);
    Render();
    start->Rest();
    const Picture picture = Render();
    picture.SavePng("controls.png");
    const struct {
        UINT x, y;
        D3DCOLOR colour;
        const char* what;
    } points[] = {
        {140, 65, 0x5F7FC0, "the button under the mouse"},
        {20, 10, 0x5F7FC0, "its tooltip"},
        {27, 82, 0x3A4A6E, "the radio button that isn't selected"},
        {90, 82, 0xE0A040, "the selected one"},
        {30, 125, 0xE0A040, "the check box that is on"},
        {136, 207, 0xFFD060, "the end of the progress bar"},
        {420, 102, 0xC8C8F0, "the selected row"},
        {420, 75, 0x3C5078, "another one"},
        {445, 80, 0x3A4A6E, "the list's thumb"},
        {390, 240, 0x3A4A6E, "the slider's"},
        {245, 185, 0x5A2828, "a text button"},
    };
    for (const auto& [x, y, colour, what] : points)
        EXPECT_EQ(picture.At(x, y), colour) << what;
}
