/*
 * Builds the list of rooms from the menu's layout and moves it and the picture of the room under
 * the cursor. The constructor makes the windows once; ShowRooms then lays them out for one
 * interior and sets the ways of both slides, Refresh sets the colours, and Update picks the
 * picture and moves the slides. Buttons are numbered by the rooms shown in the menu, not by their
 * index in the record, so FindRoom has to translate between the two. The shade marks the panel's
 * area in the stencil, and the picture is drawn outside those marks.
 */
#include "interiors/room_panel.h"

#include "engine/gui/system.h"
#include "interiors/interior.h"
#include "world/interior.h"
#include "world/station_info.h"

#include <algorithm>

namespace {

constexpr DWORD Nothing = DevMakeColor(255, 255, 255, 0);
constexpr DWORD White = 0xFFFFFFFF, Cyan = DevMakeColor(0, 255, 255, 255),
                Yellow = DevMakeColor(255, 255, 0, 255);

// What a window does with the stencil before it is drawn.
enum Stencil { MarksIt = 1, KeepsOffMarks = 2, IgnoresIt = 3 };

// Called as a window's material hook, with the use in hookValue. MarksIt passes everywhere and
// raises the stencil from 0 to 1. KeepsOffMarks compares with the reference 0, so it draws where
// nothing was marked and leaves the stencil as it is. This needs a stencil of 0 beforehand and the
// marking window drawn first.
int SetStencil(N5wgWindow* window) {
    IDirect3DDevice9& device = *DevGetDevice();
    device.SetRenderState(D3DRS_STENCILENABLE, window->hookValue != IgnoresIt);
    device.SetRenderState(D3DRS_STENCILMASK, 0xFFFFFFFF);
    device.SetRenderState(D3DRS_STENCILWRITEMASK, 0xFFFFFFFF);
    const bool marks = window->hookValue == MarksIt;
    device.SetRenderState(D3DRS_STENCILPASS, marks ? D3DSTENCILOP_INCRSAT : D3DSTENCILOP_KEEP);
    device.SetRenderState(D3DRS_STENCILFUNC, marks ? D3DCMP_ALWAYS : D3DCMP_EQUAL);
    device.SetRenderState(D3DRS_STENCILREF, marks);
    return 1;
}

template <class Window>
Window* AddTo(N5wWindow& parent, Window* window) {
    parent.AddChild(window);
    return window;
}

template <class Window>
Window* WithStencil(Window* window, Stencil use) {
    window->materialHook = SetStencil;
    window->hookValue = use;
    return window;
}

N5wExpertWindow* AddFrame(N5wWindow& page, const char* name, Stencil use) {
    return AddTo(page, WithStencil(new N5wExpertWindow(0, name, {0, 100, 0, 100}, Nothing, nullptr), use));
}

// The keys of its texture begin with the prefix, those of the part that it shows with the prefix and
// "position_".
N5wTextureText* AddPicture(N5wWindow& parent, const char* name, const N5wRectangle& place, MenuKit& kit,
                           MenuLayout& layout, const std::string& prefix = "") {
    IDirect3DTexture9* const texture = kit.GetTexture(layout.GetText(prefix + "texture_name"));
    return AddTo(parent,
                 new N5wTextureText(0, name, place, layout.GetTextureRectangle(prefix + "position_", texture),
                                    texture));
}

// Four pictures serve five states: the one for "dwn" is used twice. The prefix "Button_texture_"
// reads "Button_texture_out" and so on.
N5wStateTextures GetStates(MenuKit& kit, const MenuLayout& layout, const std::string& prefix) {
    const auto get = [&](const char* ending) { return kit.GetTexture(layout.GetText(prefix + ending)); };
    return {get("out"), get("ovr"), get("dwn"), get("dwn"), get("off")};
}

} // namespace

RoomPanel::RoomPanel(MenuKit& kit, N5fFont& font)
    : layout("Infrastructure_Menu", InteriorMenuFile, MenuLayout::LikeOurOwn)
    , infoLayout("info_menu", InteriorMenuFile, MenuLayout::LikeOurOwn)
    , shade(AddFrame(*kit.root, "WriteStencil", MarksIt))
    , info(WithStencil(AddPicture(*kit.root, "Info", {0, 1, 0, 1}, kit, infoLayout), KeepsOffMarks))
    , panel(AddFrame(*kit.root, "Infrastructure", IgnoresIt))
    , panelSlide(*panel)
    , infoSlide(*info, &panelSlide) {
    // On both slides 0 is the first place given to SetWay and 1 the second. The picture begins at
    // 1, hidden behind the panel, and the direction keeps it there until Update finds something to
    // show.
    infoSlide.position = 1;
    infoSlide.direction = 1;
    // It lies inside the info window and slides with it. It has no texture until Update gives it a
    // room's picture.
    picture = AddTo(*info, new N5wTextureText(0, "InfoTexture",
                                              {infoLayout.GetNumberOr(0, "text_field_on_screen_left"),
                                               infoLayout.GetNumberOr(0, "text_field_on_screen_right"),
                                               infoLayout.GetNumberOr(0, "text_field_on_screen_top"),
                                               infoLayout.GetNumberOr(0, "text_field_on_screen_bottom")},
                                              N5wWholeTexture, nullptr));
    const float width = layout.GetNumberOr(0, "width_on_screen");
    AddPicture(*panel, "TopPanel", {0, width, 0, layout.GetNumberOr(0, "Panel_up_height_on_screen")}, kit,
               layout, "top_");
    // The height is provisional: ShowRooms moves this part below the last button, and the roll
    // button, being its child, goes along.
    bottom = AddPicture(*panel, "BottomPanel", {0, width, 0, 1}, kit, layout, "bottom_");
    const N5wStateTextures rollLooks = GetStates(kit, layout, "Button_close_window_Texture_");
    N5wButton* const roll =
        AddTo(*bottom, new N5wButton(0, "Button",
                                     {layout.GetNumberOr(0, "Button_close_window_on_screen_left"),
                                      layout.GetNumberOr(0, "Button_close_window_on_screen_right"),
                                      layout.GetNumberOr(0, "Button_close_window_on_screen_top"),
                                      layout.GetNumberOr(0, "Button_close_window_on_screen_bottom")},
                                     layout.GetTextureRectangle("Button_close_window_", rollLooks.normal),
                                     RollCommand, nullptr, rollLooks));
    MenuBuilder::SetButtonSounds(*roll, kit.sounds);
    const N5wStateTextures looks = GetStates(kit, layout, "Button_texture_");
    const N5wRectangle part = layout.GetTextureRectangle("Button_", looks.normal);
    // The windows are made once and reused for each interior. The command of a button is its
    // number, 0 to 11, which FindRoom takes; RollCommand lies far outside that range.
    for (int i = 0; i < ButtonCount; ++i) {
        N5wButtonWithText*& button = buttons[static_cast<std::size_t>(i)];
        button =
            AddTo(*panel, new N5wButtonWithText(0, ("Infrastructure Button " + std::to_string(i)).c_str(),
                                                {0, 1, 0, 1}, part, i, nullptr, looks, &font, {}));
        MenuBuilder::SetButtonSounds(*button, kit.sounds);
    }
}

void RoomPanel::ShowRooms(const dmInterior& interior) {
    const float width = layout.GetNumberOr(0, "width_on_screen"),
                spacing = layout.GetNumberOr(0, "Buttons_spacing"),
                upper = layout.GetNumberOr(0, "Panel_up_height_on_screen"),
                lower = layout.GetNumberOr(0, "Panel_down_height_on_screen"),
                buttonHeight = layout.GetNumberOr(0, "Buttons_Height_on_screen"),
                margin = (width - layout.GetNumberOr(0, "Buttons_width_on_screen")) / 2;
    int shown = 0;
    // Half a spacing goes above and half below each button. With an upper part of 10, a spacing of
    // 2 and a height of 5, the first button reaches from 11 to 16 and the second from 18 to 23,
    // and y ends at 24, where the lower part begins.
    float y = upper;
    for (N5wButtonWithText* button : buttons)
        button->Hide();
    for (const dmInteriorRoom& room : interior.rooms) {
        // Rooms beyond the twelfth shown get no button. FindRoom must skip the same rooms as this
        // loop, or a button would lead to another room than its text says.
        if (!room.ShowInMenu || shown == ButtonCount)
            continue;
        N5wButtonWithText& button = *buttons[static_cast<std::size_t>(shown++)];
        y += spacing / 2;
        button.SetRectangle({margin, width - margin, y, y + buttonHeight});
        button.SetName(room.typeRoom->Name.CharPtr());
        button.SetText(room.typeRoom->Brand);
        button.Show();
        y += buttonHeight + spacing / 2;
    }

    const float right = 100 - layout.GetNumberOr(0, "Window_offset_x"),
                top = layout.GetNumberOr(0, "Window_offset_y");
    const N5wRectangle place{right - width, right, top, top + y + lower};
    bottom->SetRectangle({0, width, y, y + lower});
    shade->SetRectangle(place);
    // Rolled up, the panel leaves just its lower part in sight. With y at 24, a lower part of 4
    // and a top of 0, the panel reaches from 0 to 28 when open and from -24 to 4 when rolled up,
    // so the roll button can still be reached.
    const float up = place.Height() - lower; // the lower edge stays
    panelSlide.SetWay(place, {place.left, place.right, place.top - up, place.bottom - up});

    // Moved away, the picture's lower edge lies on the panel's lower edge, where the shade's marks
    // hide it. With the panel ending at 28, an offset of 1 and a height of 20, it is seen from 29
    // to 49; away is 21, which puts it from 8 to 28.
    const float infoRight = 100 - infoLayout.GetNumberOr(0, "Window_offset_x"),
                infoTop = place.bottom + infoLayout.GetNumberOr(0, "Window_offset_y"),
                height = infoLayout.GetNumberOr(0, "height_on_screen"),
                away = infoTop - place.bottom + height;
    const N5wRectangle seen{infoRight - infoLayout.GetNumberOr(0, "width_on_screen"), infoRight, infoTop,
                            infoTop + height};
    infoSlide.SetWay(seen, {seen.left, seen.right, seen.top - away, seen.bottom - away});
}

int RoomPanel::FindRoom(const dmInterior& interior, int button) {
    // The number counts down at shown rooms only, because the test of ShowInMenu comes first. If
    // the second of three rooms is not shown, button 1 gives index 2. A negative number never
    // meets 0 and gives -1.
    for (std::uint32_t i = 0; i < interior.rooms.Count(); ++i)
        if (interior.rooms[i].ShowInMenu && button-- == 0)
            return static_cast<int>(i);
    return -1;
}

void RoomPanel::Refresh(const Interior& interior) {
    const dmInterior* const record = interior.GetInteriorRecord();
    for (int i = 0; record && i < ButtonCount; ++i) {
        const int index = FindRoom(*record, i);
        // Buttons are filled from the first, so none after this one has a room either.
        if (index < 0)
            return;
        N5wButtonWithText& button = *buttons[static_cast<std::size_t>(i)];
        const bool current = index == interior.GetCurrentRoomIndex();
        // A closed room keeps its button and is merely disabled. Taking the button away would
        // shift the numbers of those after it.
        button.SetStateBit(N5wgWindow::Disabled, !record->rooms[static_cast<std::uint32_t>(index)].Enable);
        button.textColours = {current ? Cyan : White,
                              Cyan,
                              current ? Cyan : Yellow,
                              current ? Cyan : Yellow,
                              current ? DevMakeColor(255, 127, 127, 255) : DevMakeColor(255, 0, 0, 255),
                              White};
    }
}

int RoomPanel::FindHoveredButton() const {
    // Hidden buttons are passed over, and the active system is tested because there may be none.
    const auto hovered = std::ranges::find_if(buttons, [](N5wButtonWithText* button) {
        return button->IsVisible() && N5wGetActiveSystem() &&
               N5wGetActiveSystem()->GetHoverWindow() == button;
    });
    return hovered == buttons.end() ? -1 : static_cast<int>(hovered - buttons.begin());
}

void RoomPanel::Update(float time, Interior& interior) {
    const dmInterior* const record = interior.GetInteriorRecord();
    // Without a record the button is -1, so the record is not dereferenced in the next line.
    const int button = panel->IsVisible() && record ? FindHoveredButton() : -1;
    const int room = button >= 0 ? FindRoom(*record, button) : -1;
    // Whoever is there sees it, and what hangs on its walls.
    IDirect3DTexture9* const shown =
        room != interior.GetCurrentRoomIndex() ? interior.GetRoomPicture(room) : nullptr;
    infoSlide.direction = shown ? -1.f : 1.f;
    // While the picture slides away it keeps its texture, or it would go blank in full view. The
    // texture is taken off once the slide has reached 1.
    if (shown)
        picture->textures[0] = shown;
    else if (infoSlide.position >= 1)
        picture->textures[0] = nullptr;
    shown || picture->textures[0] ? picture->Show() : picture->Hide();
    panelSlide.Step(time);
    infoSlide.Step(time);
}

// Jumps to the hidden end without sliding, as there is nothing left to show on the way. Call it
// before the interior lets go of its pictures.
void RoomPanel::ForgetPicture() {
    picture->textures[0] = nullptr;
    picture->Hide();
    infoSlide.position = 1;
}

void RoomPanel::Show() {
    // The other windows are children of these three. The slides keep their positions, so a panel
    // that was rolled up comes back rolled up.
    for (N5wWindow* window :
         {static_cast<N5wWindow*>(shade), static_cast<N5wWindow*>(info), static_cast<N5wWindow*>(panel)})
        window->Show();
}

void RoomPanel::Hide() {
    for (N5wWindow* window :
         {static_cast<N5wWindow*>(shade), static_cast<N5wWindow*>(info), static_cast<N5wWindow*>(panel)})
        window->Hide();
}
