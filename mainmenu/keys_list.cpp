/*
 * Lists the actions with their key and joystick inputs and lets the player bind new ones. AddRows
 * builds the windows once, and Fill writes the present bindings into the cells. A click on a cell
 * comes back to OnCommand, which remembers the action and calls onClick; the next call of a Bind
 * method then gives that action its input. Refill compares the old cell texts with the new
 * bindings to collect the actions that changed besides, and only then fills the cells again.
 * OnDraw places the rows by the scroll bar.
 */
#include "mainmenu/keys_list.h"

#include "engine/core/game_text.h"
#include "engine/core/string_table.h"
#include "game/input/action_bindings.h"

#include <algorithm>

namespace {

// What the cells send: their action with the bit of their column.
constexpr std::intptr_t KeyCell = 1 << 30, JoystickCell = std::intptr_t(1) << 31;

constexpr float TextInset = 0.012f;        // a part of the screen
constexpr std::size_t LongestRepeated = 8; // letters of an input that stands in a cell twice

const char* ModifierText() { return Localise("menu_redefine_add_special_key_modify"); }
const char* SecondModifierText() { return Localise("menu_redefine_add_special_key_modify2"); }

// These have no key of their own: they are another action's with modifier keys.
struct Combination {
    int action, of;
    bool bothModifiers; // or the second one alone
};
// SelectEnemyCruiser, for one, shows the key of SelectEnemy behind both modifiers,
// SelectAttackEnemy the same key behind the second alone.
constexpr Combination combinations[] = {{Action::SelectAttackEnemy, Action::SelectEnemy, false},
                                        {Action::SelectEnemyCruiser, Action::SelectEnemy, true},
                                        {Action::SelectFriendCruiser, Action::SelectByMouse, false},
                                        {Action::SelectWingLeader, Action::SelectByMouse, true}};

// Null for an action that isn't such a combination.
const Combination* FindCombination(int action) {
    const auto found =
        std::find_if(std::begin(combinations), std::end(combinations),
                     [&](const Combination& combination) { return combination.action == action; });
    return found == std::end(combinations) ? nullptr : found;
}

} // namespace

// Where the parts of a row stand, and how they look.
struct KeysListBox::Columns {
    explicit Columns(MenuBuilder& build)
        : font(build.font) {
        // A number that the layout lacks counts as 20.
        const auto number = [&](const std::string& key) {
            return build.layout.GetNumberOr(20, "list_box_" + key);
        };
        float start = 0;
        for (int i = 0; i < 3; ++i) {
            const float column = number(Numbered("column%d_width", i)),
                        part = number(Numbered("buttons%d_width", i));
            // Centres the part in its column: a part 20 wide in a column of 30 that starts at 0
            // reaches from 5 to 25, and the next column starts at 30.
            left[i] = start + (column - part) / 2;
            right[i] = left[i] + part;
            start += column;
        }
        titleTexture = build.GetTexture("list_box_button_text_texture");
        titlePart = build.layout.GetTextureRectangle("list_box_buttons_text_", titleTexture);
        const std::string cell = "list_box_entare_button_texture_";
        cellTextures = {.normal = build.GetTexture(cell + "out"),
                        .focused = build.GetTexture(cell + "ovr"),
                        .focusedPressed = build.GetTexture(cell + "dwn"),
                        .disabled = build.GetTexture(cell + "out")};
        cellPart = build.layout.GetTextureRectangle("list_box_buttons_entare_", cellTextures.normal);
    }

    // Without top and bottom, which PlaceRow sets before each drawing.
    N5wRectangle GetPlace(int column) const { return {left[column], right[column], 0, 0}; }

    N5fFont* font;
    float left[3], right[3];
    IDirect3DTexture9* titleTexture;
    N5wRectangle titlePart, cellPart;
    N5wStateTextures cellTextures;
};

KeysListBox::KeysListBox(MenuBuilder& build, const N5wListBoxLook& look, ActionBindings& bindings,
                         ClickHandler onClick)
    : N5wTextureText(0, "ListBox", build.layout.GetPlace("List_box_"), look.textureRectangle, look.texture)
    , scrollBar(N5wMakeListScrollBar(GetRectangle(), look))
    , bindings(bindings)
    , onClick(std::move(onClick))
    , rowHeight(build.layout.GetNumberOr(10, "list_box_buttons_height"))
    , rowSpace(build.layout.GetNumberOr(2, "list_box_buttons_space")) {
    // Has to come before Fill, which writes into the cells made here.
    AddRows(build);
    AddChild(scrollBar);
    build.SetScrollBarSounds(*scrollBar);
    Fill();
}

// ---- The rows. They are the same whatever the actions are bound to.

void KeysListBox::AddRows(MenuBuilder& build) {
    const Columns columns(build);
    // A row with Action::None is a heading: it gets a title but no background and no cells, so
    // those pointers must be checked before use. A null title is replaced by a text that means "no
    // description".
    const auto addRow = [&](int action, const char* title, DWORD colour) {
        Row& row = rows.emplace_back(Row{action});
        if (action != Action::None)
            AddAction(row, columns, build.kit.sounds);
        AddTitle(row, columns, title ? title : "Нет описания"_game, colour);
    };
    for (int action = 0; action < Action::Count; ++action) {
        // An action with neither flag gets no row. If it is the first of its group, the heading is
        // left out as well, since the groups are looked at only after this.
        if (!(bindings.GetActionFlags(action) & (Redefinable | ShownFixed)))
            continue;
        for (int group = 0; group < bindings.GetGroupCount(); ++group)
            if (bindings.GetGroupFirstAction(group) == action)
                addRow(Action::None, bindings.GetGroupTitle(group), MenuWhite);
        addRow(action, bindings.GetActionTitle(action), MenuTextColour);
    }
}

void KeysListBox::AddTitle(Row& row, const Columns& columns, const std::string& text, DWORD colour) {
    row.title = new N5wText(0, "Button", columns.GetPlace(0), columns.font, colour, N5wAlign::Start,
                            N5wAlign::Centre, true);
    row.title->textOffset = {TextInset, 0};
    row.title->SetText(text);
    AddChild(row.title);
}

void KeysListBox::AddAction(Row& row, const Columns& columns, MenuSounds& sounds) {
    row.background =
        new N5wTextureText(0, "Button", columns.GetPlace(0), columns.titlePart, columns.titleTexture);
    AddChild(row.background);
    // An action that is only shown keeps its cells, but they are disabled.
    const bool fixed = !(bindings.GetActionFlags(row.action) & Redefinable);
    // The command holds the action in its low bits and the column in bit 30 or 31, so action 5 in
    // the key column sends 5 + 1073741824. Action numbers must stay below bit 30 for OnCommand to
    // get them back. The target is this list.
    const auto addCell = [&](int column, std::intptr_t command) {
        auto* cell = new N5wButtonWithText(0, "Button", columns.GetPlace(column), columns.cellPart,
                                           row.action | command, this, columns.cellTextures, columns.font,
                                           MenuCaptionColours, {0, 0});
        cell->SetStateBit(N5wgWindow::Disabled, fixed);
        AddChild(cell);
        return cell;
    };
    row.key = addCell(1, KeyCell);
    // The joystick cell is given no sounds here.
    row.key->SetSound(0, N5wgWindow::BitSet, &sounds.keyCellFocus);
    row.key->SetSound(1, N5wgWindow::BitCleared, &sounds.keyCellPress);
    row.joystick = addCell(2, JoystickCell);
}

// ---- What the cells say

void KeysListBox::Fill() {
    for (const Row& row : rows)
        if (row.action != Action::None) {
            row.key->SetText(DescribeKey(row.action));
            row.joystick->SetText(DescribeJoystick(row.action));
        }
}

// A combination borrows the key of the other action, but the modifiers are still looked up for the
// action itself.
std::string KeysListBox::DescribeKey(int action) const {
    const Combination* combination = FindCombination(action);
    return AddModifiers(action, bindings.GetShortKeyName(combination ? combination->of : action));
}

std::string KeysListBox::DescribeJoystick(int action) const {
    return AddModifiers(action, bindings.GetControllerName(action));
}

// An action without input stays blank, whatever its flags. With ShownWithModifier, T becomes "T, "
// followed by the modifier's text and T again. An input of more than eight chars, such as
// Backspace with nine, is repeated as three dots.
std::string KeysListBox::AddModifiers(int action, const std::string& input) const {
    if (input.empty())
        return "";
    const std::uint32_t flags = bindings.GetActionFlags(action);
    const std::string again = input.size() > LongestRepeated ? "..." : input;
    std::string text = input;
    if (flags & ShownWithModifier)
        text += ", " + (ModifierText() + again);
    if (flags & ShownWithSecondModifier)
        text += ", " + (SecondModifierText() + again);
    // Put in front at the end, so the modifiers of a combination precede the whole text, the
    // repeated inputs included.
    if (const Combination* combination = FindCombination(action))
        text = (combination->bothModifiers ? ModifierText() : "") + (SecondModifierText() + text);
    return text;
}

// ---- New inputs

void KeysListBox::OnCommand(std::intptr_t command) {
    const int action = static_cast<int>(command & ~(KeyCell | JoystickCell));
    // Clears both columns before one is set, so at most one of the two is waiting: a key can't
    // land in a joystick cell that was clicked last.
    ForgetClicks();
    (command & KeyCell ? keyAction : joystickAction) = action;
    onClick(action, joystickAction >= 0);
}

// Action numbers start at 0, so the mark for no clicked cell has to be negative.
void KeysListBox::ForgetClicks() { keyAction = joystickAction = -1; }

// Without a clicked key cell, or with a negative code, the bindings aren't touched and the result
// is false. After a success the cell stays chosen until ForgetClicks or another click.
bool KeysListBox::BindKey(int scanCode) {
    return Refill(keyAction >= 0 && scanCode >= 0 && bindings.BindKey(scanCode, keyAction), keyAction);
}

// Mouse inputs go to the key column, so they wait for the same click as keys do.
bool KeysListBox::BindMouseEvent(int event, int negative) {
    return Refill(keyAction >= 0 && event >= 0 && bindings.BindMouseEvent(event, keyAction, negative),
                  keyAction);
}

bool KeysListBox::BindJoystickEvent(int event, int negative, int type) {
    return Refill(joystickAction >= 0 && event >= 0 &&
                      bindings.BindJoystickEvent(event, joystickAction, negative, type),
                  joystickAction);
}

// The cells still show the old texts here, which is how a change is noticed: if T moves from one
// action to another, the first one's cell says T while DescribeKey no longer does. Its title then
// joins losers, separated by commas. The owner is left out because its change was wanted,
// combinations because they only mirror another action's key. Calling Fill earlier would make all
// texts equal and leave losers empty. If nothing was bound, losers keeps its earlier content.
bool KeysListBox::Refill(bool changed, int owner) {
    if (!changed)
        return false;
    losers.clear();
    for (const Row& row : rows)
        if (row.action != Action::None && row.action != owner && !FindCombination(row.action) &&
            (row.key->GetText() != DescribeKey(row.action) ||
             row.joystick->GetText() != DescribeJoystick(row.action)))
            losers += (losers.empty() ? "" : ", ") + row.title->GetText();
    Fill();
    return true;
}

// ---- Scrolling

int KeysListBox::OnMouseWheel(int delta) {
    constexpr int rowsOfNotch = 3;
    // A third of the row count, so that a notch covers three rows: 60 rows are passed as 20.
    scrollBar->TurnWheel(delta, static_cast<int>(rows.size()) / rowsOfNotch);
    return 1;
}

// Counts whole rows only: a height of 50 with rows of 10 and spaces of 2 gives 50 / 12, cut to 4.
int KeysListBox::GetVisibleCount() const {
    return static_cast<int>(GetRectangle().Height() / (rowHeight + rowSpace));
}

void KeysListBox::OnDraw() {
    const float height = GetRectangle().Height(), pitch = rowHeight + rowSpace;
    const int count = static_cast<int>(rows.size()), visible = GetVisibleCount();
    scrollBar->speedFactor = 1 / static_cast<float>(count);
    scrollBar->SetThumbSize(height / (static_cast<float>(count) * pitch));

    // With 60 rows and 4 visible there are 57 possible first rows, 0 to 56, and each gets an equal
    // share of the bar: position 0.5 gives 28. Only position 1 would give 57, which the next line
    // cuts to 56. That line also keeps the first row at 0 when all rows fit and the difference is
    // negative.
    const int wanted = static_cast<int>(static_cast<float>(count - visible + 1) * scrollBar->position);
    const int first = std::max(std::min(wanted, count - visible), 0);
    for (int row = 0; row < count; ++row)
        PlaceRow(rows[static_cast<std::size_t>(row)], row - first);
    N5wTextureText::OnDraw();
}

void KeysListBox::PlaceRow(const Row& row, int line) {
    const float pitch = rowHeight + rowSpace, top = pitch * static_cast<float>(line) + rowSpace / 2;
    // A row that would fit only in part is hidden, not cut.
    const bool seen = line >= 0 && line < GetVisibleCount();
    for (N5wWindow* window : {static_cast<N5wWindow*>(row.background), static_cast<N5wWindow*>(row.title),
                              static_cast<N5wWindow*>(row.key), static_cast<N5wWindow*>(row.joystick)}) {
        if (!window)
            continue;
        const N5wRectangle& place = window->GetRectangle();
        window->SetRectangle({place.left, place.right, top, top + rowHeight});
        // Show and Hide are called only when the state changes, though this runs for all rows at
        // each drawing.
        if (seen != window->IsVisible())
            seen ? window->Show() : window->Hide();
    }
}
