#pragma once

#include "engine/gui/check_box.h"
#include "engine/gui/edit_box.h"
#include "engine/gui/expert_window.h"
#include "engine/gui/list_box.h"
#include "engine/gui/progress_bar.h"
#include "windows/menu_kit.h"
#include "windows/menu_layout.h"

#include <initializer_list>

// Colours of the menu's texts.
inline constexpr DWORD MenuTextColour = DevMakeColor(41, 252, 235, 255);
inline constexpr DWORD MenuSelectedColour = DevMakeColor(213, 255, 255, 255);
inline constexpr DWORD MenuWhite = 0xFFFFFFFF;
inline constexpr N5wStateColours MenuCaptionColours = {
    DevMakeColor(92, 168, 236, 255),  DevMakeColor(213, 255, 255, 255), DevMakeColor(213, 255, 255, 255),
    DevMakeColor(255, 255, 255, 255), DevMakeColor(108, 120, 135, 255), DevMakeColor(255, 255, 255, 255)};

// The frame of a window in a menu whose layout counts in pixels, hidden at first.
N5wExpertWindow* AddMenuFrame(MenuKit& kit, const char* section, const MenuLayoutFile& file);

// Makes the elements of a page or a window from its section of the layout file and adds them to its window,
// one above the other in the order of the calls.
//
//   MenuBuilder build(kit, "audio", page);
//   build.AddSettingsLook("OptionsMenu");
//   build.AddButtonRow({{CancelAudio, &kit.sounds.cancel}, {ConfirmAudio, &kit.sounds.ok}});
//   auto* volume = build.AddSlider("Scroll_bar0_");
//
// A prefix is what the element's keys begin with. All windows belong to the page, which outlives the pointers
// that are given here. Texts are identifiers of the string table.
class MenuBuilder {
public:
    MenuBuilder(MenuKit& kit, const MenuLayout& layout, N5wWindow& parent)
        : kit(kit)
        , layout(layout)
        , parent(parent)
        , font(&kit.font) {}

    // ---- Pictures

    // Without a key of its own the texture is the one of the prefix, or that of the whole window.
    N5wTextureText* AddPanel(const char* name, const std::string& prefix, const std::string& textureKey = {});
    void AddPanels(std::initializer_list<const char*> prefixes); // as many as the layout has
    void AddWindowPanels(); // "panel0_", "element0_" and so on, with "panel_name_" for the title
    N5wTextureText* AddFrame(const std::string& prefix);    // a panel with an outline
    std::vector<N5wTextureText*> AddBackgrounds(int count); // "streak_bg0_" and so on
    void AddStreaks();                                      // four of them, with a wave running over them
    // What all pages with settings have: the panel, perhaps a frame, the streaks and the title.
    enum SettingsFrame { WithoutFrame, WithFrame };
    void AddSettingsLook(const char* panelName, SettingsFrame frame = WithoutFrame);

    // ---- Texts

    // Without a caption key, or when the layout has no such key, the text is empty. One without a place isn't
    // seen, but in the main menu's file a caption may leave its place to the one before it.
    N5wText* AddText(const std::string& prefix, const std::string& captionKey = {},
                     DWORD colour = MenuTextColour);
    std::vector<N5wText*> AddLabels(int count); // "text0_" and so on, with the captions "text0"
    void AddNamedRows(int count);               // labels on backgrounds, which are hidden without a caption

    // ---- Buttons

    struct ButtonUse {
        int command;
        N5wSound* releaseSound = nullptr; // null: the common one
    };
    // The fourth texture shows the disabled button.
    N5wButtonWithText* AddButton(const std::string& prefix, const ButtonUse& use,
                                 const char* fourthTexture = "Texture_prs");
    // "Button0_" and so on.
    std::vector<N5wButtonWithText*> AddButtonRow(std::initializer_list<ButtonUse> uses);
    // One below the other, with consecutive commands. Captions are moved by parts of the screen.
    std::vector<N5wButtonWithText*> AddButtonColumn(int count, int firstCommand, const char* fourthTexture,
                                                    const N5wPoint& captionOffset = {0, 0});
    N5wButton* AddPlainButton(const std::string& prefix, int command); // without caption
    N5wRadioButton* AddRadioButton(const std::string& prefix, int command);
    // Of a row, "Button0_" and so on, each a "step_button" further than its own place, with a hint.
    N5wButtonWithText* AddRowButton(int index, const ButtonUse& use, const char* fourthTexture);
    N5wRadioButton* AddRowRadioButton(int index, int command);
    N5wCheckBox* AddCheckBox(const std::string& prefix, int command);

    // ---- Values

    N5wProgressBar* AddProgressBar(const std::string& prefix);
    // Textures and widths may stand in another section.
    N5wScrollBar* AddSlider(const std::string& prefix, MenuLayout* looks = nullptr);
    N5wEditBox* AddEditBox(const std::string& prefix);

    // ---- Lists

    // A list box or a class derived from it, whose constructor may want more.
    template <class List, class... Arguments>
    List* AddList(const std::string& prefix, int command, Arguments&&... arguments) {
        const N5wListBoxLook look = GetListLook(prefix);
        auto* list = new List(0, "ListBox", layout.GetPicturePlace(prefix, look.texture, &parent), command,
                              kit.root, look, std::forward<Arguments>(arguments)...);
        parent.AddChild(list);
        FinishList(*list);
        return list;
    }
    N5wListBoxLook GetListLook(const std::string& prefix);
    void SetScrollBarSounds(N5wScrollTrack& bar);

    // A text where the mouse rests on a control. Controls that come later lie over it.
    void AddHint(N5wgWindow& control, const std::string& text);

    // The line round frames and lists.
    static void Outline(N5wgWindow& window);
    static void Tighten(N5wListBox& list); // with less air than the main menu's
    static void SetButtonSounds(N5wButton& button, MenuSounds& sounds, N5wSound* releaseSound = nullptr);

    // ---- For elements of other kinds

    IDirect3DTexture9* GetTexture(const std::string& key) { return kit.GetTexture(layout.GetText(key)); }
    N5wRectangle PlaceOnPixels(const std::string& prefix, const N5wRectangle& textureRectangle,
                               IDirect3DTexture9* texture) {
        return layout.GetPixelPlace(prefix, textureRectangle, texture, &parent);
    }

    MenuKit& kit;
    MenuLayout layout;
    N5wWindow& parent;
    N5fFont* font; // of all texts

private:
    N5wStateTextures GetButtonTextures(const std::string& prefix, const char* fourthTexture);
    N5wStateTextures GetSwitchTextures(const std::string& prefix);
    template <class Button>
    Button* MakeButton(const N5wRectangle& place, const N5wRectangle& textureRectangle,
                       const N5wStateTextures& textures, const std::string& captionKey, int command,
                       const N5wPoint& captionOffset);
    void FinishRowButton(N5wgWindow& button, int index);
    void FinishList(N5wListBox& list);
};
