/*
 * Works list boxes and scroll bars with the mouse and checks the selection, the scroll position
 * from 0 to 1, sounds and pictures. ClickAt turns a height on the page into the index that gets
 * selected, which also tells which rows are in view. A held arrow moves the list once per drawn
 * frame, so tests of scrolling call Render between pressing and releasing the button.
 */
#include "platform/system.h"
#include "tests/gui/controls_page.h"

#include <algorithm>

namespace {

// Rows are 4 units high, ten of them fit.
class Lists : public ControlsSample {
protected:
    void SetUp() override {
        ControlsSample::SetUp();
        list = AddList({10, 60, 10, 50}, 0.04f);
    }
    void AddItems(int count) {
        for (int i = 0; i < count; ++i)
            list->AddItem("row " + std::to_string(i));
    }
    int ClickAt(float y) {
        Click(20, y);
        return list->GetSelection();
    }
    N5wListBox* list = nullptr;
};

// The list spans 10 to 60 across and 10 to 50 down. Its bar is 4 wide, from 56 to 60, and the
// arrows are 4 long, from 10 to 14 and from 46 to 50.
constexpr float ArrowUp = 12, ArrowDown = 48, BarX = 58; // in the middle of the buttons

} // namespace

TEST_F(Lists, SelectTheRowThatIsClicked) {
    std::string heard;
    NotedSound select("select", heard);
    list->SetSound(N5wListBox::SelectSound, &select);
    EXPECT_EQ(ClickAt(12), -1);
    AddItems(3);
    // Row (20 - 10) / 4 = 2.5, cut to 2. A click at 24 gives 3, which three items don't have.
    EXPECT_EQ(ClickAt(20), 2);
    EXPECT_EQ(list->GetSelectedText(), "row 2");
    EXPECT_EQ(N5wGetFocus(), list);
    EXPECT_EQ(ClickAt(24), -1) << "below the last one";
    EXPECT_EQ(list->GetSelectedText(), "");
    EXPECT_EQ(Commands(), "20 20 20 ") << "whatever was hit";
    // Of the three clicks, only the one that hit a row is heard; the sound is stopped before it is
    // played.
    EXPECT_EQ(heard, "select off select ");

    list->topMargin = 3;
    // A gap of 2 units makes rows repeat every 6, starting at 10 + 3 = 13: row 0 covers 13 to 17,
    // row 1 begins at 19, and the gap between them counts as row 0.
    list->SetLining(0, 0, 0.02f);
    EXPECT_EQ(ClickAt(12), -1);
    EXPECT_EQ(ClickAt(14), 0);
    EXPECT_EQ(ClickAt(17.5f), 0) << "between the rows";
    EXPECT_EQ(ClickAt(20), 1);
    list->Clear();
    EXPECT_EQ(list->GetSelection(), -1);

    // The page deletes the list while the list is still handling the click that sent the command,
    // so the list must not use its members after sending.
    page->doomed = list;
    Click(20, 20);
    EXPECT_EQ(page->doomed, nullptr);
}

TEST_F(Lists, ScrollByWheelArrowsAndThumb) {
    AddItems(20);
    const auto top = [&] {
        Render();
        return ClickAt(12);
    };
    const auto hold = [&](float y, int frames) {
        MoveTo(BarX, y);
        Button(true);
        for (int i = 0; i < frames; ++i)
            Render();
        Button(false);
        return list->scrollBar->position;
    };
    EXPECT_EQ(top(), 0);
    InjectInput(InputKind::Mouse, 8, std::uint32_t(-120));
    input.ReadEvents();
    EXPECT_FLOAT_EQ(list->scrollBar->position, 0.5f);
    // Ten of the 20 rows are out of sight, and half of them is 5.
    EXPECT_EQ(top(), 5);
    // Each frame moves by 0.1 / 20 = 0.005, so ten frames add 0.05. The 200 frames below would go
    // back by 1, twice what is left, and stop at 0.
    EXPECT_NEAR(hold(ArrowDown, 10), 0.5f + 10 * 0.1f / 20, 0.0001f);
    EXPECT_NEAR(hold(ArrowUp, 10), 0.5f, 0.0001f);
    EXPECT_EQ(hold(ArrowUp, 200), 0);

    // Half of the rows are seen, so the thumb takes half of the way of 32 units.
    MoveTo(BarX, 22);
    Button(true);
    // The way runs from 14 to 46 and the thumb covers 16 of it, which leaves 16 to move in: 8
    // units are half of that.
    MoveTo(BarX, 30);
    Render();
    EXPECT_NEAR(list->scrollBar->position, 0.5f, 0.0001f);
    MoveTo(80, 100); // anywhere
    Render();
    EXPECT_EQ(list->scrollBar->position, 1);
    Button(false);
    MoveTo(BarX, 20);
    Render();
    EXPECT_EQ(list->scrollBar->position, 1);
    EXPECT_EQ(top(), 10);
    EXPECT_EQ(ClickAt(48), 19) << "the last row is seen whole";

    // A page that closes takes the mouse away.
    MoveTo(BarX, ArrowUp);
    Button(true);
    N5wSetActiveSystem(nullptr);
    Render();
    // The arrow is still pressed. Had the bar kept the mouse, another frame would take 0.005 from
    // the position.
    const float before = list->scrollBar->position;
    Render();
    EXPECT_EQ(list->scrollBar->position, before);
}

TEST_F(Lists, TextsThatAreWrappedCountAsOne) {
    const auto wrapped = [&](const char* text) {
        const int before = list->GetCount();
        list->AddWrappedText(text);
        std::string rows;
        for (int i = before; i < list->GetCount(); ++i)
            rows += "[" + list->GetItem(i)->text + "]";
        return rows;
    };
    const std::string word(8, 'W'), wide(60, 'W'); // two words fit
    const std::string two = word + " " + word;
    EXPECT_EQ(wrapped((two + " " + two + " " + word).c_str()), "[" + two + "][" + two + "][" + word + "]");
    EXPECT_EQ(wrapped((word + " " + wide + " " + word).c_str()),
              "[" + word + "][" + wide + "][" + word + "]");
    EXPECT_EQ(wrapped(" "), "[]");
    EXPECT_EQ(wrapped(""), "");
    EXPECT_EQ(list->GetItem(7), nullptr);
    // The three texts above made 3, 3 and 1 rows, so row 5 belongs to text 1 and row 6 to text 2.
    for (int row = 0; row < 7; ++row)
        EXPECT_EQ(ClickAt(12.0f + 4 * float(row)), row / 3) << row;
    list->SetSelection(1);
    EXPECT_EQ(list->GetSelectedText(), word + " " + wide + " " + word);

    AddItems(13);
    list->scrollBar->position = 1;
    // There are now 20 rows, the last ten in view, and this is the last one. It is text 15, as 3
    // wrapped texts and 13 single ones make 16.
    EXPECT_EQ(ClickAt(48), 15) << "rows above count by their texts";

    std::string shown;
    // The hook takes the place of a real message box, which would wait for somebody to answer. It
    // isn't tied to this test, so the old one is put back afterwards.
    const MessageBoxHook old = SetMessageBoxHook(
        [&](const std::string& text, const std::string&, std::uint32_t) { return shown = text, IDOK; });
    EXPECT_EQ(wrapped(std::string(1023, 'x').c_str()), "");
    SetMessageBoxHook(old);
    EXPECT_FALSE(shown.empty());
}

TEST_F(Lists, CutWhatIsTooLongAtTheScrollBar) {
    list->textOffset = 3;
    const Picture empty = Render();
    list->AddItem(std::string(60, 'W'));
    const Picture full = Render();
    EXPECT_NE(full, empty);
    // The bar begins at 56, which is 268.8 of 480 pixels. The first row reaches from 10 to 14
    // units, or pixel 36 to 50.4.
    for (UINT x = 269; x < 480; ++x) // beyond 56 hundredths
        for (UINT y = 36; y < 51; ++y)
            ASSERT_EQ(full.At(x, y), empty.At(x, y)) << x << " " << y;
}

TEST_F(Lists, ShowTheRowThatIsSelectedForThePlayer) {
    const DWORD red = DevMakeColor(255, 0, 0, 255);
    list->SetLining(0, red, 0);
    // 39.5 units hold 9.875 rows. The row at the lower edge is nearly whole, but must not pass for
    // one that is in full view.
    list->topMargin = 0.5f; // room for nine rows and most of another
    AddItems(40);
    for (const int row : {39, 38, 30, 21, 20, 10, 9, 1, 0}) {
        list->SelectAndShow(row);
        const Picture picture = Render();
        EXPECT_GT(std::count(picture.pixels.begin(), picture.pixels.end(), 0xFFFF0000), 1000) << row;
    }
}

TEST_F(Lists, ColourTheirRows) {
    struct Coloured : N5wListBox {
        using N5wListBox::N5wListBox;
        // The colours arrive filled in with those of the list, so rows left alone here keep them;
        // a selected row 1 stays blue.
        void GetItemColor(int index, bool selected, DWORD&, DWORD& lining) override {
            if (index == 1 && !selected)
                lining = DevMakeColor(255, 0, 0, 255);
        }
    };
    auto* coloured = Add(new Coloured(0, "", {10, 60, 55, 95}, 20, nullptr,
                                      {.font = &font,
                                       .rowHeight = 0.04f,
                                       .texture = nullptr,
                                       .textureRectangle = Whole,
                                       .scrollBar = ScrollBarLook(-1),
                                       .scrollBarWidth = 4}));
    coloured->SetLining(DevMakeColor(0, 255, 0, 255), DevMakeColor(0, 0, 255, 255), 0);
    coloured->liningInset = 5;
    for (int i = 0; i < 3; ++i)
        coloured->AddItem("");
    const auto rows = [&] {
        const Picture picture = Render();
        std::vector<D3DCOLOR> colours;
        // Rows are 14.4 pixels high and start at 198, so the first three points fall into rows 0
        // to 2 and the last one below them, where the page shows through. The inset moves the
        // lining to 15 units, pixel 72, which leaves pixel 60 bare.
        for (const UINT y : {205, 219, 233, 248})
            colours.push_back(picture.At(150, y));
        EXPECT_EQ(picture.At(60, 205), 0x141E3Cu) << "beside the lining";
        return colours;
    };
    EXPECT_EQ(rows(), (std::vector<D3DCOLOR>{0x00FF00, 0xFF0000, 0x00FF00, 0x141E3C}));
    coloured->SetSelection(1);
    EXPECT_EQ(rows()[1], 0x0000FFu);
}

TEST_F(Lists, ScrollBarsSoundWhileTheyAreHeld) {
    std::string heard;
    NotedSound arrow("arrow", heard), drag("drag", heard);
    auto* slider = Add(new N5wScrollBar(0, "", {10, 60, 60, 64}, ScrollBarLook(10)));
    slider->SetSound(N5wScrollTrack::ArrowSound, &arrow);
    slider->SetSound(N5wScrollTrack::DragSound, &drag);
    Click(58, 62); // the right arrow
    Click(40, 62); // the track
    EXPECT_EQ(heard, "arrow on arrow off drag on drag off ");
    heard.clear();
    MoveTo(12, 62);
    Button(true);
    // The arrow is still held and its sound loops, so the slider has to stop it on the way out.
    delete slider;
    EXPECT_EQ(heard, "arrow on arrow off ");
}
