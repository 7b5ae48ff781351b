/*
 * Edits the text of an N5wEditBox and checks the resulting string, or the picture where scrolling
 * and the caret matter. Most keys go through Type, which releases a key before it presses the
 * next. Where presses overlap or a release is missing, the tests call OnKeyDown and OnKeyUp of the
 * box themselves.
 */
#include "engine/gui/edit_box.h"
#include "tests/gui/controls_page.h"
#include "tests/gui/keys.h"

#include <algorithm>
#include <array>

namespace {

class EditBox : public ControlsSample {
protected:
    void SetUp() override {
        ControlsSample::SetUp();
        box = AddBox();
        MoveTo(20, 15);
    }
    N5wEditBox* AddBox() {
        return Add(
            new N5wEditBox(0, "Name", {10, 50, 10, 20}, {1, 39, 1, 9}, &font, White, Whole, *textures[0]));
    }
    N5wEditBox* box = nullptr;
};

} // namespace

TEST_F(EditBox, IsEditedByKeys) {
    // SetText leaves the caret at the end. In the last case Insert makes letters replace: A, B and
    // C turn XYZ into abc, the next A is appended, and after the second Insert the B pushes in at
    // the front.
    const struct {
        const char* text;
        std::initializer_list<int> keys;
        const char* result;
    } cases[] = {
        {"", {A, B, 2, 11, 57, 52, 71, 181, F1, 41}, "ab10 .7/"},
        {"XY", {Left, A, Right, Right, B}, "XaYb"},
        {"XY", {Home, Backspace, Left, A, End, Delete, B}, "aXYb"},
        {"XYZ", {Left, Backspace}, "XZ"},
        {"XYZ", {Left, Left, Delete}, "XZ"},
        {"XYZ", {Insert, Home, A, B, C, A, Insert, Home, B}, "babca"},
    };
    for (const auto& [text, keys, result] : cases) {
        box->SetText(text);
        Type(keys);
        EXPECT_EQ(box->GetText(), result);
    }
    EXPECT_EQ(box->OnKeyUp(F1, 0), 0) << "for the page";

    box->SetText("");
    for (const int key : {Shift, A})
        box->OnKeyDown(key, 0);
    for (const int key : {Shift, A}) // quick fingers let go of Shift first
        box->OnKeyUp(key, 0);
    box->OnKeyDown(A, 0); // and let go elsewhere
    Type({A});
    EXPECT_EQ(box->GetText(), "Aa");
    for (const int key : {B, A})
        box->OnKeyDown(key, 0);
    for (const int key : {A, B}) // or of the second letter
        box->OnKeyUp(key, 0);
    EXPECT_EQ(box->GetText(), "Aaba");
    // The order of the presses counts, whichever key is let go first: Backspace takes the last
    // letter, then c is added. The second round therefore removes the c of the first and ends in
    // Aabc again.
    for (const auto& released : {std::array{Backspace, C}, std::array{C, Backspace}}) {
        for (const int key : {Backspace, C})
            box->OnKeyDown(key, 0);
        for (const int key : released)
            box->OnKeyUp(key, 0);
        EXPECT_EQ(box->GetText(), "Aabc") << "the wrong letter goes, not the right one";
    }

    // The box holds 126 characters here. A key still counts as handled when there is no room for
    // its letter.
    box->SetText(std::string(200, 'X'));
    box->OnKeyDown(A, 0);
    EXPECT_EQ(box->OnKeyUp(A, 0), 1);
    EXPECT_EQ(box->GetText(), std::string(126, 'X'));
}

TEST_F(EditBox, ShowsThePartAroundTheCaret) {
    std::string letters;
    for (int i = 0; i < 50; ++i)
        letters += char('A' + i % 26);
    const auto look = [&](const std::string& text, std::initializer_list<int> keys) {
        box->SetText(text);
        Type(keys);
        return Render();
    };
    const Picture end = look(letters, {}), start = look(letters, {Home});
    EXPECT_FALSE(start == end);
    EXPECT_EQ(look(letters, {Home, End}), end);
    EXPECT_EQ(look(letters.substr(0, 30), {Home}), start);
    EXPECT_EQ(look("!" + letters, {}), end);

    // Wherever the caret goes, it stays in sight.
    const auto showsCaret = [&] {
        const Picture picture = Render();
        return std::count(picture.pixels.begin(), picture.pixels.end(), 0xFFFF0000) > 0;
    };
    // The text is now "!" and 50 letters, so the caret walks from place 51 down to 1 and back
    // again.
    for (const int key : {Left, Right})
        for (std::size_t i = 0; i < letters.size(); ++i) {
            Type({key});
            EXPECT_TRUE(showsCaret()) << key << " " << i;
        }
}

TEST_F(EditBox, PutsTheCaretWhereItIsClicked) {
    box->SetText("XXXX");
    // The text area is 8 units high, or 0.08 of the screen, and times 100 turns the width back
    // into units. Its left edge is at 11: the box at 10 and an inset of 1.
    const float letter = font.GetCharWidthScaled('X', 0.08f) * 100;
    const struct {
        float x; // in letters
        const char* result;
    } clicks[] = {{0.3f, "aXXXX"}, {0.8f, "XaXXX"}, {2.2f, "XXaXX"}, {3.8f, "XXXXa"}, {5, "XXXXa"}};
    // The caret goes to the nearest gap: 0.3 of a letter is before the first, 0.8 after it, and 5
    // letters are cut to the end at 4.
    for (const auto& [x, result] : clicks) {
        box->SetText("XXXX");
        box->OnLeftButtonDown(11 + x * letter, 15);
        Type({A});
        EXPECT_EQ(box->GetText(), result) << x;
    }
    N5wSetFocus(page); // by the keys
    Button(true);
    EXPECT_EQ(N5wGetFocus(), box);
}
