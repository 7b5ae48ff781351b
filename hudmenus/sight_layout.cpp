/*
 * Reads the places and pictures of the sight panel from four menus of the flight's layout file,
 * once, in the constructor. All places are turned from the file's pixels into parts of the screen.
 * ReadPicture loads the textures through the cache that the object keeps, and the other readers
 * build on it. The menus are gone when the constructor ends; what the panel draws later is in the
 * public members.
 */
#include "hudmenus/sight_layout.h"

#include "windows/menu_layout.h"

SightLayout::SightLayout() {
    MenuLayout panel("pricel_panel", HudMenuFile), tower("pricel_panel_pko", HudMenuFile),
        keys("help_menu", HudMenuFile, MenuLayout::LikeOurOwn),
        texts("sight", HudMenuFile, MenuLayout::LikeOurOwn);
    corners = ReadCorners(panel);
    towerCorners = ReadCorners(tower);
    // The texts of the bars are counted from this corner of the panel, those of the other menus
    // from the corner of the screen. With a corner at 20, an x of 492 gives 512 of 1024 pixels,
    // which is 0.5.
    const Point corner = {panel.GetNumber("Position_", "on_screen_left"),
                          panel.GetNumber("Position_", "on_screen_top")};
    const auto readPoint = [](MenuLayout& layout, const std::string& prefix, const Point& from = {0, 0}) {
        return Point{(from.x + layout.GetNumber(prefix, "on_screen_x")) / SightScreen.x,
                     (from.y + layout.GetNumber(prefix, "on_screen_y")) / SightScreen.y};
    };
    for (std::size_t i = 0; i < bars.size(); ++i) {
        const std::string name = Numbered("progress_bar%d_", static_cast<int>(i));
        // A bar may consist of texts alone, so a place for its value is enough for it to be there.
        // The groove has its own texture but takes the place of the bar, so the two cover each
        // other.
        bars[i] = {panel.HasElement(name) || panel.Has(name + "text_on_screen_x"), ReadElement(panel, name),
                   ReadPicture(panel, name + "groove_", name), readPoint(panel, name + "text_", corner),
                   readPoint(panel, name + "text_name_", corner)};
    }
    tintsBars = panel.GetNumberOr(0, "progress_bars_tint") != 0;
    for (std::size_t i = 0; i < lamps.size(); ++i)
        lamps[i] = ReadElement(panel, Numbered("static_element%d_", static_cast<int>(i)));
    // The pictures are numbered from 0, and the first number that is missing ends the list. A gap
    // would hide all that follow.
    for (int i = 0; keys.HasElement(Numbered("static_element%d_", i)); ++i) {
        help.push_back(ReadElement(keys, Numbered("static_element%d_", i)));
        // The places of these pictures are counted from an anchor, given in percent of the screen:
        // an x of 50 moves the picture by 0.5.
        const std::string anchor = Numbered("menu_scale%d_", i);
        help.back().shape.x += keys.GetNumber(anchor, "x") * 0.01f;
        help.back().shape.y += keys.GetNumber(anchor, "y") * 0.01f;
    }
    speedNames = readPoint(texts, "text_spd_");
    speeds = readPoint(texts, "text_spd1_");
    lampWords = readPoint(texts, "text_lamps_");
    weapons = readPoint(texts, "text_weapons_");
    figures = readPoint(texts, "text_race_");
    keyNames = readPoint(keys, "text_keys_");
    keyTitles = readPoint(keys, "text_titles_");
}

// With what lies below them, if there is anything.
std::vector<SightLayout::Picture> SightLayout::ReadCorners(MenuLayout& layout) {
    // A panel without a picture stays in the list as an empty one, so there are five entries in
    // any case.
    std::vector<Picture> found{ReadPicture(layout, "", "Position_")};
    for (const char* name : {"Panel_left_up_", "Panel_left_down_", "Panel_right_up_", "Panel_right_down_"})
        found.push_back(ReadPicture(layout, name, std::string(name) + "position_"));
    return found;
}

SightLayout::Picture SightLayout::ReadElement(MenuLayout& layout, const std::string& name) {
    return ReadPicture(layout, name, name);
}

SightLayout::Picture SightLayout::ReadPicture(MenuLayout& layout, const std::string& name,
                                              const std::string& placePrefix) {
    const std::string file = layout.GetText(name + "Texture_name");
    // The empty picture has a null texture, by which SightPanel knows that a lamp has to be shown
    // as a word.
    if (file.empty())
        return {};
    const N5wRectangle sides = layout.GetSides(placePrefix);
    const float left = sides.left / SightScreen.x, right = sides.right / SightScreen.x,
                top = sides.top / SightScreen.y, bottom = sides.bottom / SightScreen.y;
    IDirect3DTexture9* const texture = textures.GetAs(file.c_str(), 0, 1, "./");
    const N5wRectangle part = layout.GetTextureRectangle(placePrefix, texture);
    // A shape has its middle and size, with the height divided by Aspect; users multiply it again
    // to get a part of the screen. The texture is counted from the other end, so a part that
    // begins at 0.25 and is 0.5 high becomes a start of 0.75 and a height of -0.5. DrawBar cuts
    // its level with these two numbers.
    return {texture,
            {(left + right) / 2,
             (top + bottom) / 2,
             right - left,
             (bottom - top) / ScreenQuads::Aspect,
             0,
             0xFFFFFFFF,
             {part.left, 1 - part.top, part.Width(), -part.Height()}}};
}
