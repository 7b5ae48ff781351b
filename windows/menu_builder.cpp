/*
 * Builds menu windows and their controls from a layout file. AddMenuFrame puts a hidden frame
 * under the root; the builder's methods then read texture names, places and captions from the
 * layout by a key prefix, make a control and add it to the parent. A texture is fetched before its
 * rectangle, and before the place where that depends on the picture. Buttons get the kit's root
 * along with their command, and the kit also supplies the sounds. Numbered keys count from 0, and
 * the returned vectors keep that order.
 */
#include "windows/menu_builder.h"

#include "engine/core/string_table.h"
#include "engine/gui/hint.h"
#include "windows/moving_texture.h"
#include "windows/window_helpers.h"

namespace {

constexpr D3DCOLOR OutlineColour = 0xFF36D7E5;
constexpr DWORD PlainColour = DevMakeColor(3, 9, 14, 150); // where a picture is missing

// To be called after the textures are set: a window whose first texture is null gets a plain
// colour, so that it can still be seen.
void ShowWithoutPicture(N5wgWindow& window) {
    if (!window.textures[0])
        window.material = N5wMakeMaterial(PlainColour);
}

} // namespace

// The frame starts hidden, so the caller can fill it first and must show it. The section serves
// both as the part of the layout to read and as the window's name.
N5wExpertWindow* AddMenuFrame(MenuKit& kit, const char* section, const MenuLayoutFile& file) {
    MenuLayout layout(section, file);
    IDirect3DTexture9* const texture = kit.GetTexture(layout.GetText("Texture_name"));
    auto* frame = new N5wExpertWindow(0, section, layout.GetWindowPlace(), MenuWhite, texture,
                                      layout.GetTextureRectangle("Position_", texture));
    ShowWithoutPicture(*frame);
    frame->Hide();
    kit.root->AddChild(frame);
    return frame;
}

// For lists with small rows. It sets fields that FinishList sets too, so it has to come after
// that: the text offset, for example, goes from 3 down to 0.5.
void MenuBuilder::Tighten(N5wListBox& list) {
    list.liningInset = 0.2f;
    list.textOffset = 0.5f;
    list.topMargin = 0.4f;
    list.SetLining(DevMakeColor(164, 229, 201, 20), DevMakeColor(120, 200, 230, 90), 0.003f);
}

// The corners count from the window's own top left, and the fifth point repeats the first to close
// the frame. The size is read now, so the window needs its final size before this call.
void MenuBuilder::Outline(N5wgWindow& window) {
    const float width = window.GetRectangle().Width(), height = window.GetRectangle().Height();
    const N5wLineVertex points[] = {{0, 0, 0, OutlineColour},
                                    {width, 0, 0, OutlineColour},
                                    {width, height, 0, OutlineColour},
                                    {0, height, 0, OutlineColour},
                                    {0, 0, 0, OutlineColour}};
    window.SetLines(points);
}

void MenuBuilder::AddHint(N5wgWindow& control, const std::string& text) {
    const char* const textureKey = "Hint_on_texture_name";
    // A menu file may bring its own look for hints. Having the texture key decides it: without
    // that key, the texture, its rectangle and the border all come from the HUD's file, so the two
    // looks don't mix.
    const bool hasOwn = MenuLayout("Hint", layout.file).Has(textureKey);
    MenuLayout look("Hint", hasOwn ? layout.file : HudMenuFile, MenuLayout::LikeOurOwn);
    const float border = look.GetNumber("Hint_", "on_screen_size");
    IDirect3DTexture9* const texture = kit.GetTexture(look.GetText(textureKey));
    control.SetTooltip(new N5wgHint(look.GetTextureRectangle("Hint_", texture), border, border, texture, font,
                                    Localise(text)));
}

// ---- Pictures

N5wTextureText* MenuBuilder::AddPanel(const char* name, const std::string& prefix,
                                      const std::string& textureKey) {
    // Without a textureKey the key follows from the prefix, so "ramka_" looks for
    // "ramka_texture_name". If the layout lacks the key, the panel uses the section's common
    // Texture_name, with its rectangle still read by the prefix.
    const std::string own = textureKey.empty() ? prefix + "texture_name" : textureKey;
    IDirect3DTexture9* texture = GetTexture(layout.Has(own) ? own : "Texture_name");
    auto* panel = new N5wTextureText(0, name, layout.GetPicturePlace(prefix, texture, &parent),
                                     layout.GetTextureRectangle(prefix, texture), texture);
    ShowWithoutPicture(*panel);
    parent.AddChild(panel);
    return panel;
}

// Prefixes that the layout doesn't have are skipped, so one list can serve menus with different
// panels.
void MenuBuilder::AddPanels(std::initializer_list<const char*> prefixes) {
    for (const char* prefix : prefixes)
        if (layout.HasElement(prefix))
            AddPanel("Window", prefix);
}

void MenuBuilder::AddWindowPanels() {
    // Counts from 0 for each kind and stops at the first gap: with panel0_, panel1_ and panel3_,
    // the last one isn't made. The elements begin again at 0.
    for (const char* kind : {"panel%d_", "element%d_"})
        for (int i = 0; layout.HasElement(Numbered(kind, i)); ++i)
            AddPanel("mapMenuWindow", Numbered(kind, i));
    AddPanels({"panel_name_"});
}

N5wTextureText* MenuBuilder::AddFrame(const std::string& prefix) {
    N5wTextureText* frame = AddPanel("ramka_button0", prefix);
    Outline(*frame);
    return frame;
}

// Entry i belongs to streak_bg<i>_, which AddNamedRows relies on to match backgrounds with labels.
std::vector<N5wTextureText*> MenuBuilder::AddBackgrounds(int count) {
    std::vector<N5wTextureText*> backgrounds;
    for (int i = 0; i < count; ++i)
        backgrounds.push_back(AddPanel("Button", Numbered("streak_bg%d_", i)));
    return backgrounds;
}

// Each odd streak continues the one before it, half a cycle later.
void MenuBuilder::AddStreaks() {
    // Lives across the rounds, so that an odd streak can start where the even one before it ended.
    N5wRectangle place = {};
    for (int i = 0; i < 4; ++i) {
        const std::string prefix = Numbered("streak_menu%d_", i);
        IDirect3DTexture9* streak = GetTexture(prefix + "texture_name");
        IDirect3DTexture9* wave = GetTexture(prefix + "wave_texture_name");
        const N5wRectangle streakPart = layout.GetTextureRectangle(prefix, streak),
                           wavePart = layout.GetTextureRectangle(prefix + "wave_", wave);
        const bool odd = i % 2 != 0;
        const N5wRectangle before = place;
        place = PlaceOnPixels(prefix, streakPart, streak);
        // Keeps the streak's own size but not its own position: after one from 10 to 40, a streak
        // 30 wide goes from 40 to 70, at the same top.
        if (odd)
            place = {before.right, before.right + place.Width(), before.top, before.top + place.Height()};
        const float speed = kit.streakSpeed, delay = odd ? 0.5f : 0;
        // The offset runs from 1 down to -1 and jumps back. At a speed of 0.25 an even streak is
        // at 1 after 0 s and at 0 after 2 s, while an odd one is at 0 and then at 1. The lambda
        // copies speed and delay, because it is still called after this loop has ended.
        auto* window = new MovingTexture<N5wTextureText2TexCoord>(
            "MainMenuStreak", 3,
            [=](double seconds) { return (1 - Fraction(speed * seconds + delay)) * 2 - 1; }, 0, "Streak",
            place, streakPart, wavePart, streak);
        // The constructor takes just the streak's texture; the wave goes into the second place,
        // for which wavePart was given.
        window->textures[1] = wave;
        parent.AddChild(window);
    }
}

void MenuBuilder::AddSettingsLook(const char* panelName, SettingsFrame frame) {
    // Names the common texture outright, so a static_panel_texture_name in the layout has no
    // effect here.
    AddPanel(panelName, "static_panel_", "Texture_name");
    if (frame == WithFrame)
        AddFrame("ramka_");
    AddStreaks();
    AddPanel("streak_button0", "streak_button0_");
}

// ---- Texts

N5wText* MenuBuilder::AddText(const std::string& prefix, const std::string& captionKey, DWORD colour) {
    // A text without a place is still made, but away from the screen, so callers get a valid
    // pointer and the numbering of labels holds. In a layout that isn't in pixels, a caption key
    // is enough to count as seen.
    constexpr N5wRectangle unseen = {-200, -100, -200, -100};
    const bool isSeen = layout.HasElement(prefix) || (!layout.file.inPixels && !captionKey.empty());
    auto* text = new N5wText(0, "Button", isSeen ? layout.GetPlace(prefix) : unseen, font, colour,
                             N5wAlign::Start, N5wAlign::Centre, true);
    const std::string caption = captionKey.empty() ? "" : layout.GetText(captionKey);
    // With no caption the text stays empty, by which AddNamedRows knows an unused row.
    if (!caption.empty())
        text->SetText(Localise(caption));
    parent.AddChild(text);
    return text;
}

// The place is read by "text0_" and the caption by "text0": the two keys differ in the underscore.
std::vector<N5wText*> MenuBuilder::AddLabels(int count) {
    std::vector<N5wText*> labels;
    for (int i = 0; i < count; ++i)
        labels.push_back(AddText(Numbered("text%d_", i), Numbered("text%d", i)));
    return labels;
}

// Makes all rows and then hides the backgrounds of those without a name. Both vectors have count
// entries, so one index fits both.
void MenuBuilder::AddNamedRows(int count) {
    const std::vector<N5wTextureText*> backgrounds = AddBackgrounds(count);
    const std::vector<N5wText*> labels = AddLabels(count);
    for (std::size_t i = 0; i < labels.size(); ++i)
        if (labels[i]->GetText().empty())
            backgrounds[i]->Hide();
}

// ---- Buttons

N5wStateTextures MenuBuilder::GetButtonTextures(const std::string& prefix, const char* fourthTexture) {
    // The pressed state has no texture of its own here. The ending of the disabled texture's key
    // is left to the caller, since menus name it differently.
    return {.normal = GetTexture(prefix + "Texture_out"),
            .focused = GetTexture(prefix + "Texture_ovr"),
            .pressed = nullptr,
            .focusedPressed = GetTexture(prefix + "Texture_dwn"),
            .disabled = GetTexture(prefix + fourthTexture)};
}

template <class Button>
Button* MenuBuilder::MakeButton(const N5wRectangle& place, const N5wRectangle& textureRectangle,
                                const N5wStateTextures& textures, const std::string& captionKey, int command,
                                const N5wPoint& captionOffset) {
    // The common end of buttons with a caption: the text is localised, a missing picture is
    // replaced by a plain colour, and the button joins the parent. Sounds are left to the callers,
    // as they differ by type.
    auto* button = new Button(0, "Button", place, textureRectangle, command, kit.root, textures, font,
                              MenuCaptionColours, captionOffset);
    button->SetText(Localise(layout.GetText(captionKey)));
    ShowWithoutPicture(*button);
    parent.AddChild(button);
    return button;
}

// Bit 0 stands for the focus and bit 1 for being pressed, and a sound belongs to a bit's being set
// or cleared. A null releaseSound means the usual one.
void MenuBuilder::SetButtonSounds(N5wButton& button, MenuSounds& sounds, N5wSound* releaseSound) {
    button.SetSound(0, N5wgWindow::BitSet, &sounds.buttonFocus);
    button.SetSound(1, N5wgWindow::BitSet, &sounds.buttonPress);
    button.SetSound(1, N5wgWindow::BitCleared, releaseSound ? releaseSound : &sounds.buttonRelease);
}

N5wButtonWithText* MenuBuilder::AddButton(const std::string& prefix, const ButtonUse& use,
                                          const char* fourthTexture) {
    const N5wStateTextures textures = GetButtonTextures(prefix, fourthTexture);
    // The part is measured on the normal texture and used for all states, so the other textures
    // need the same arrangement.
    const N5wRectangle part = layout.GetTextureRectangle(prefix, textures.normal);
    auto* button = MakeButton<N5wButtonWithText>(PlaceOnPixels(prefix, part, textures.normal), part, textures,
                                                 prefix + "text", use.command, {0, 0});
    SetButtonSounds(*button, kit.sounds, use.releaseSound);
    return button;
}

std::vector<N5wButtonWithText*> MenuBuilder::AddButtonRow(std::initializer_list<ButtonUse> uses) {
    std::vector<N5wButtonWithText*> buttons;
    // The number of buttons made so far is the next one's number, so the first use reads Button0_
    // and the third Button2_.
    for (const ButtonUse& use : uses)
        buttons.push_back(AddButton(Numbered("Button%d_", static_cast<int>(buttons.size())), use));
    return buttons;
}

// The buttons share the textures, size and first place under "Buttons_" and differ in caption and
// command: with a firstCommand of 100 the third button reads "button2_text" and sends 102.
std::vector<N5wButtonWithText*> MenuBuilder::AddButtonColumn(int count, int firstCommand,
                                                             const char* fourthTexture,
                                                             const N5wPoint& captionOffset) {
    const std::string prefix = "Buttons_";
    const N5wStateTextures textures = GetButtonTextures(prefix, fourthTexture);
    const N5wRectangle part = layout.GetTextureRectangle(prefix, textures.normal);
    // The step is cut to whole pixels, as the first place is, so that the lower buttons stay on
    // pixels too. It counts from top to top, not between the buttons: with a top of 10 and a step
    // of 6 they begin at 10, 16 and 22.
    const float interval = CutToPixels({0, layout.GetNumber(prefix, "Interval")}).y;
    N5wRectangle place = PlaceOnPixels(prefix, part, textures.normal);
    std::vector<N5wButtonWithText*> buttons;
    for (int i = 0; i < count; ++i) {
        buttons.push_back(MakeButton<N5wButtonWithText>(place, part, textures, Numbered("button%d_text", i),
                                                        firstCommand + i, captionOffset));
        SetButtonSounds(*buttons.back(), kit.sounds);
        place.top += interval;
        place.bottom += interval;
    }
    return buttons;
}

// Has no caption and isn't put on pixels. It doesn't go through MakeButton, so it has to add
// itself to the parent.
N5wButton* MenuBuilder::AddPlainButton(const std::string& prefix, int command) {
    const N5wStateTextures textures = GetButtonTextures(prefix, "Texture_prs");
    auto* button =
        new N5wButton(0, "Button", layout.GetPlace(prefix),
                      layout.GetTextureRectangle(prefix, textures.normal), command, kit.root, textures);
    SetButtonSounds(*button, kit.sounds);
    parent.AddChild(button);
    return button;
}

// Switches have textures for off, off with the focus, on, and on with the focus.
N5wStateTextures MenuBuilder::GetSwitchTextures(const std::string& prefix) {
    // The endings mean something else than in GetButtonTextures: Texture_dwn is the switch that is
    // on without the focus, while for buttons it is the pressed one with the focus.
    return {.normal = GetTexture(prefix + "Texture_out"),
            .focused = GetTexture(prefix + "Texture_ovr"),
            .pressed = GetTexture(prefix + "Texture_dwn"),
            .focusedPressed = GetTexture(prefix + "Texture_prs"),
            .disabled = GetTexture(prefix + "Texture_hid")};
}

N5wRadioButton* MenuBuilder::AddRadioButton(const std::string& prefix, int command) {
    const N5wStateTextures textures = GetSwitchTextures(prefix);
    const N5wRectangle part = layout.GetTextureRectangle(prefix, textures.normal);
    auto* button = MakeButton<N5wRadioButton>(PlaceOnPixels(prefix, part, textures.normal), part, textures,
                                              prefix + "text", command, {0, 0});
    // Sounds just for the focus and for being switched on; unlike a check box, it is given none
    // for going off.
    button->SetSound(0, N5wgWindow::BitSet, &kit.sounds.radioFocus);
    button->SetSound(1, N5wgWindow::BitSet, &kit.sounds.radioPress);
    return button;
}

// AddButton puts the button among the parent's children first, because FinishRowButton may ask it
// for the one before.
N5wButtonWithText* MenuBuilder::AddRowButton(int index, const ButtonUse& use, const char* fourthTexture) {
    N5wButtonWithText* const button = AddButton(Numbered("Button%d_", index), use, fourthTexture);
    FinishRowButton(*button, index);
    return button;
}

N5wRadioButton* MenuBuilder::AddRowRadioButton(int index, int command) {
    N5wRadioButton* const button = AddRadioButton(Numbered("Button%d_", index), command);
    FinishRowButton(*button, index);
    return button;
}

void MenuBuilder::FinishRowButton(N5wgWindow& button, int index) {
    // The whole way is cut to pixels, not the single step, so that rounding doesn't add up: a step
    // of 10.4 pixels puts button 3 at 31, where three cut steps would give 30.
    float way = CutToPixels({layout.GetWidth("step_", "button") * static_cast<float>(index), 0}).x;
    const N5wRectangle place = button.GetRectangle();
    // With no step, a button that overlaps its neighbour at the same top moves to the neighbour's
    // right edge: if that one ends at 40 and this one begins at 10, the way is 30. It relies on
    // GetPrevious, so a row must be added in the order of its numbers.
    if (const N5wWindow* const before = index > 0 && way == 0 ? button.GetPrevious() : nullptr;
        before && before->GetRectangle().top == place.top && before->GetRectangle().right > place.left)
        way = before->GetRectangle().right - place.left; // the step was forgotten
    button.SetRectangle({place.left + way, place.right + way, place.top, place.bottom});
    if (const std::string hint = layout.GetText(Numbered("Button%d_hint", index)); !hint.empty())
        AddHint(button, hint);
}

N5wCheckBox* MenuBuilder::AddCheckBox(const std::string& prefix, int command) {
    const N5wStateTextures textures = GetSwitchTextures(prefix);
    const N5wRectangle part = layout.GetTextureRectangle(prefix, textures.normal);
    // Check boxes have no caption here; a label needs a text of its own.
    auto* box = new N5wCheckBox(0, "Button", PlaceOnPixels(prefix, part, textures.normal), part, command,
                                kit.root, textures);
    box->SetSound(0, N5wgWindow::BitSet, &kit.sounds.checkBoxFocus);
    box->SetSound(1, N5wgWindow::BitSet, &kit.sounds.checkBoxPress);
    box->SetSound(1, N5wgWindow::BitCleared, &kit.sounds.checkBoxRelease);
    parent.AddChild(box);
    return box;
}

// ---- Values

N5wProgressBar* MenuBuilder::AddProgressBar(const std::string& prefix) {
    IDirect3DTexture9* texture = GetTexture(prefix + "texture_name");
    // The place depends on both the texture and the parent, so the texture comes first.
    auto* bar = new N5wProgressBar(0, "ProgressBar", layout.GetPicturePlace(prefix, texture, &parent),
                                   layout.GetTextureRectangle(prefix, texture), texture);
    parent.AddChild(bar);
    return bar;
}

N5wScrollBar* MenuBuilder::AddSlider(const std::string& prefix, MenuLayout* looks) {
    // With looks given, texture names and the lengths of thumb and arrows come from there, while
    // the place and all texture rectangles still come from this layout. A menu that borrows a look
    // must therefore bring its own rectangles.
    MenuLayout& from = looks ? *looks : layout;
    const auto texture = [&](const char* ending) { return kit.GetTexture(from.GetText(prefix + ending)); };
    N5wScrollBarLook look = {};
    look.textures = {.normal = texture("buttons_texture_out"),
                     .focused = texture("buttons_texture_ovr"),
                     .focusedPressed = texture("buttons_texture_dwn")};
    look.trackTexture = texture("texture_name");
    look.track = layout.GetTextureRectangle(prefix, look.trackTexture);
    // Both arrows and the thumb are cut from the one button texture; the track has another.
    look.firstArrow = layout.GetTextureRectangle(prefix + "button_left_", look.textures.normal);
    look.lastArrow = layout.GetTextureRectangle(prefix + "button_right_", look.textures.normal);
    look.thumb = layout.GetTextureRectangle(prefix + "scroller_", look.textures.normal);
    look.thumbLength = from.GetNumber(prefix, "scroller_width");
    look.arrowLength = from.GetNumber(prefix, "buttons_width");

    auto* slider = new N5wScrollBar(0, "ScrollBar", layout.GetPlace(prefix), look);
    SetScrollBarSounds(*slider);
    Outline(*slider);
    parent.AddChild(slider);
    return slider;
}

N5wEditBox* MenuBuilder::AddEditBox(const std::string& prefix) {
    IDirect3DTexture9* texture = GetTexture(prefix + "texture_name");
    const N5wRectangle place = layout.GetPlace(prefix);
    // The text gets a strip as high as the font, in the middle of the box: a box 6 high with a
    // strip of 4 leaves a margin of 1 above and below.
    const float height = font->GetHeight() * 100, margin = (place.Height() - height) / 2;
    // The corner is put on pixels in the parent's coordinates and then made relative to the box,
    // as the constructor expects. Aligning the relative corner would miss the pixels whenever the
    // box itself lies between them. The size is left at zero, since just the corner is used.
    const N5wRectangle text = AlignWindowToPixels({place.left + 1, place.top + margin}, {0, 0}, &parent);
    const float left = text.left - place.left, top = text.top - place.top;
    auto* box = new N5wEditBox(0, "ExitBox", place, {left, place.Width() - 1, top, top + height}, font,
                               MenuWhite, layout.GetTextureRectangle(prefix, texture), texture);
    parent.AddChild(box);
    return box;
}

// ---- Lists

N5wListBoxLook MenuBuilder::GetListLook(const std::string& prefix) {
    N5wListBoxLook look = {};
    look.font = font;
    look.texture = GetTexture(prefix + "texture_name");
    look.textureRectangle = layout.GetTextureRectangle(prefix, look.texture);

    N5wScrollBarLook& bar = look.scrollBar;
    // Unlike a slider's, the list's track is cut from the button texture too, so the bar needs no
    // texture besides these three.
    bar.textures = {.normal = GetTexture(prefix + "buttons_texture_out"),
                    .focused = GetTexture(prefix + "buttons_texture_ovr"),
                    .focusedPressed = GetTexture(prefix + "buttons_texture_dwn")};
    bar.firstArrow = layout.GetTextureRectangle(prefix + "button_up_", bar.textures.normal);
    bar.lastArrow = layout.GetTextureRectangle(prefix + "button_down_", bar.textures.normal);
    bar.thumb = layout.GetTextureRectangle(prefix + "scroller_", bar.textures.normal);
    bar.track = layout.GetTextureRectangle(prefix + "scroll_", bar.textures.normal);

    look.scrollBarWidth = layout.GetWidth(prefix, "scroll_bar_width");
    bar.thumbLength = -1; // changes with the number of rows
    bar.arrowLength = layout.GetHeight(prefix, "scroll_bar_button_height");
    // A negative height counts as not given; the arrows are then as long as the bar is wide.
    if (bar.arrowLength < 0)
        bar.arrowLength = look.scrollBarWidth;
    look.scrollBarOffset = layout.GetWidth(prefix, "scroll_offset_x");
    look.scrollBarInset = layout.GetHeight(prefix, "scroll_offset_y");
    return look;
}

// Sliders and lists share this, so that all scroll bars sound alike.
void MenuBuilder::SetScrollBarSounds(N5wScrollTrack& bar) {
    bar.SetSound(N5wScrollTrack::ArrowSound, &kit.sounds.scrollArrow);
    bar.SetSound(N5wScrollTrack::DragSound, &kit.sounds.scrollThumb);
}

// Gives a new list the common look of menus. The list must already have its scroll bar, which is
// used here without a test, and its final size, from which the outline is made.
void MenuBuilder::FinishList(N5wListBox& list) {
    list.textColour = MenuTextColour;
    list.selectedTextColour = MenuSelectedColour;
    list.liningInset = 1;
    list.textOffset = 3;
    list.topMargin = 1.5f;
    list.SetLining(DevMakeColor(164, 229, 201, 51), DevMakeColor(110, 215, 235, 120), 0.016f);
    list.material = N5wMakeMaterial(MenuWhite);
    list.SetSound(N5wListBox::SelectSound, &kit.sounds.listSelect);
    SetScrollBarSounds(*list.scrollBar);
    Outline(list);
}
