/*
 * Keeps texts as rows, shows those that fit and reports clicks as a command. Wrapped rows share
 * one index, which is what selection compares, while the scroll position works on rows.
 * GetVisibleRows does the layout for both drawing and clicks, so a click hits what is seen. Rows
 * are laid out in parts of the screen, windows in hundredths of it, which explains the many
 * factors of 100 and 0.01.
 */
#include "engine/gui/list_box.h"

#include "engine/core/game_text.h"
#include "engine/gui/text_place.h"
#include "platform/system.h"

#include <algorithm>

namespace {

constexpr float Rounding = 0.00001f; // far less than a pixel
constexpr std::size_t TooLongToWrap = 1023;

} // namespace

N5wVerticalScrollBar* N5wMakeListScrollBar(const N5wRectangle& place, const N5wListBoxLook& look) {
    // A copy, because the look belongs to the caller and the thumb length may be filled in here.
    N5wScrollBarLook scrollBar = look.scrollBar;
    if (scrollBar.thumbLength < 0)
        scrollBar.thumbLength = look.scrollBarWidth;
    const float right = place.Width() + look.scrollBarOffset;
    return new N5wVerticalScrollBar(
        0, "VerticalScrollBar",
        {right - look.scrollBarWidth, right, look.scrollBarInset, place.Height() - look.scrollBarInset},
        scrollBar);
}

N5wListBox::N5wListBox(int identifier, const char* name, const N5wRectangle& place, std::intptr_t command,
                       N5wWindow* target, const N5wListBoxLook& look)
    : N5wTextureText(identifier, name, place, look.textureRectangle, look.texture)
    , scrollBar(N5wMakeListScrollBar(place, look))
    , command(command)
    , target(target)
    , font(look.font)
    , rowHeight(look.rowHeight)
    , textWidth(place.Width() - look.scrollBarWidth) {
    material = {}; // the background shows when the owner gives it a colour
    AddChild(scrollBar);
}

// ---- The list

void N5wListBox::Append(std::string_view text, bool continues) {
    // A continuation takes the index of the row before it: a plain text, one wrapped into two rows
    // and another plain one get 0, 1, 1, 2.
    const int next = items.empty() ? 0 : items.back().index + 1;
    items.push_back({std::string(text), continues ? next - 1 : next, continues});
}

void N5wListBox::AddItem(std::string_view text) { Append(text, false); }

bool N5wListBox::HasRoomFor(std::string_view text) const {
    return font->GetTextWidthScaled(text, GetTextSize()) <= GetRoomForText();
}

void N5wListBox::AddWrappedText(std::string_view text) {
    if (text.size() >= TooLongToWrap) {
        const char* const message = "Ошибка распределения памяти для ListBox'а"_game;
        MessageBox(message, message);
        return;
    }
    const float size = GetTextSize();
    // One row for each pass; an empty text adds none. With room for "one two", the text "one two
    // three" gives the row "one two", and the rest, " three", goes into the next pass.
    for (bool continues = false; !text.empty(); continues = true) {
        // Skips spaces, then finds the next one. Both searches are limited to the text's size, so
        // the end of the text also ends a word. The result is above 0 for a text that isn't empty,
        // so each pass removes something.
        const auto endOfWord = [&](std::size_t from) {
            return std::min(text.find(' ', std::min(text.find_first_not_of(' ', from), text.size())),
                            text.size());
        };
        std::size_t end = endOfWord(0); // a word that is too wide has a row of its own
        while (end < text.size()) {
            const std::size_t longer = endOfWord(end);
            if (font->GetTextWidthScaled(text.substr(0, longer), size) > GetRoomForText())
                break;
            end = longer;
        }
        // Drops the one space at which the text was broken; GetSelectedText puts it back.
        const std::size_t start = text.front() == ' ' ? 1 : 0;
        Append(text.substr(start, end - start), continues);
        text.remove_prefix(end);
    }
}

void N5wListBox::Clear() {
    items.clear();
    selection = -1;
}

const N5wListBox::Item* N5wListBox::GetItem(int row) const {
    return row >= 0 && row < GetCount() ? &items[static_cast<std::size_t>(row)] : nullptr;
}

void N5wListBox::SelectAndShow(int index) {
    selection = index;
    // The first row with this index, so a wrapped text is shown from its beginning.
    const auto row =
        std::find_if(items.begin(), items.end(), [&](const Item& i) { return i.index == index; });
    // The list is as far through its way as the row is through the list: then the row is in sight.
    if (row != items.end() && items.size() > 1)
        scrollBar->position = static_cast<float>(row - items.begin()) / static_cast<float>(items.size() - 1);
}

std::string N5wListBox::GetSelectedText() const {
    std::string text;
    for (const Item& item : items)
        if (item.index == selection)
            text += (item.continues ? " " : "") + item.text;
    return text;
}

// ---- Rows

std::vector<N5wListBox::Row> N5wListBox::GetVisibleRows(float& visiblePart) const {
    const float size = GetTextSize(), room = GetRectangle().Height() * 0.01f - topMargin * 0.02f;
    std::vector<Row> rows;
    // Starts at minus one spacing, so that the first row begins at 0 and spaces lie only between
    // rows.
    float content = -spacing;
    for (const Item& item : items) {
        const auto lines = 1 + std::count(item.text.begin(), item.text.end(), '\n');
        rows.push_back({&item, content + spacing, size * static_cast<float>(lines), 0, 0});
        content = rows.back().top + rows.back().height;
    }
    // Above 1 when the rows need less than the room; an empty list gives 1 and avoids the
    // division.
    visiblePart = content > 0 ? room / content : 1;

    // From the first one that begins below the upper edge, as many as are seen whole.
    const float hidden = (content - room) * scrollBar->position - Rounding;
    const auto first =
        std::find_if(rows.begin(), rows.end(), [&](const Row& row) { return row.top >= hidden; });
    const float top = first == rows.end() ? 0 : first->top;
    const auto last = std::find_if(
        first, rows.end(), [&](const Row& row) { return row.top - top + row.height > room + Rounding; });
    // The tail goes first: erasing from the front would make the iterator to the tail invalid.
    rows.erase(last, rows.end());
    rows.erase(rows.begin(), first);
    for (Row& row : rows)
        row.top -= top;
    return rows;
}

// ---- Drawing

void N5wListBox::SetLining(DWORD colour, DWORD selectedColour, float newSpacing) {
    liningColour = colour;
    selectedLiningColour = selectedColour;
    spacing = newSpacing;
    // Without this effect DrawLining does nothing, so a list has no lining until SetLining is
    // called.
    liningEffect.reset(LoadEffect("N5wLining"));
    liningQuad.Fill(N5wMakeQuad(N5wUnitSquare, N5wWholeTexture));
}

void N5wListBox::OnDraw() {
    N5wTextureText::OnDraw();
    float visiblePart;
    std::vector<Row> rows = GetVisibleRows(visiblePart);
    for (Row& row : rows) {
        const bool selected = row.item->index == selection;
        row.colour = selected ? selectedTextColour : textColour;
        row.liningColour = selected ? selectedLiningColour : liningColour;
        // Gets the colours by reference after the defaults are set, so an override needs to touch
        // only those it wants to change.
        GetItemColor(row.item->index, selected, row.colour, row.liningColour);
        DrawLining(row);
    }
    // Linings are drawn through an effect, so the stages are set up once after the last of them
    // and before the first text.
    DevApplyStagePreset(0);
    for (const Row& row : rows)
        DrawRowText(row);
    DrawLines();

    // One row's share of the list; the lower limit of 1 avoids dividing by zero when it is empty.
    scrollBar->speedFactor = 1 / static_cast<float>(std::max(GetCount(), 1));
    scrollBar->SetThumbSize(visiblePart);
}

void N5wListBox::DrawLining(const Row& row) {
    if (!liningEffect)
        return;
    N5wSetMaterial(liningEffect.get(), N5wMakeMaterial(row.liningColour));
    liningEffect->SetTexture("Texture0", nullptr);
    const float width = GetRectangle().Width(), height = GetRectangle().Height();
    N5mMatrix place; // in the unit square
    // Sizes become fractions of the box: a row 0.05 high in a box 50 high is 5 / 50, a tenth of
    // the unit square.
    place.Scaling(1 - 2 * liningInset / width, row.height * 100 / height, 1);
    place.t = {liningInset / width, (topMargin + row.top * 100) / height, 0};
    DevPushWorldMatrix(place, 1);
    liningQuad.DrawTriangles(liningEffect.get());
    DevPopWorldMatrix();
}

// The text as far as the scroll bar.
std::string N5wListBox::CutToRoom(std::string_view text) const {
    const float size = GetTextSize(), room = GetRoomForText();
    std::string cut;
    float width = 0;
    for (const char letter : text) {
        // A new line starts again at width 0, so each line of an item is cut by itself.
        width = letter == '\n' ? 0 : width + font->GetCharWidthScaled(letter, size);
        if (width <= room)
            cut += letter;
    }
    return cut;
}

void N5wListBox::DrawRowText(const Row& row) {
    const std::string text = CutToRoom(row.item->text);
    N5wPoint corner = GetScreenPosition();
    corner.x += textOffset;
    const float y = topMargin * 0.01f + row.top;
    if (rowHeight > 0) {
        font->DrawTextScaled(corner.x * 0.01f, corner.y * 0.01f + y, rowHeight, row.colour, text);
    } else {
        const N5wPoint place = N5wToTextPlace(corner);
        font->DrawText(place.x, place.y + y, row.colour, text);
    }
}

// ---- The mouse

// Whoever clicks between two rows means the nearer one.
void N5wListBox::OnLeftButtonDown(float, float y) {
    // Brings the mouse into the units of Row::top, measured from below the top margin. Half the
    // spacing on each side of a row closes the gaps between them.
    const float mouse = (y - GetScreenPosition().y - topMargin) * 0.01f, gap = spacing / 2;
    // A click that hits no row clears the selection, and the command is still sent.
    selection = -1;
    float visiblePart;
    for (const Row& row : GetVisibleRows(visiblePart))
        if (row.top - gap < mouse && mouse < row.top + row.height + gap)
            selection = row.item->index;
    if (selection >= 0 && selectSound) {
        selectSound->Stop();
        selectSound->Rewind();
        selectSound->Play();
    }
    // A change of focus runs code of other windows, which may delete this list. The weak reference
    // then becomes null and no member is touched any more.
    const WeakReference<N5wListBox> self = this;
    N5wSetFocus(FindKeyOwner(this));
    if (self)
        N5wSendCommand(*this, target, command);
}

int N5wListBox::OnMouseWheel(int delta) {
    scrollBar->TurnWheel(delta, GetCount());
    return 1;
}
