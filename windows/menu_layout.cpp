/*
 * Turns the numbers of one section of a layout file into places in percent of the screen and into
 * parts of textures. The constructor settles which file is read, the scale and the window's
 * corner, and the getters build on these. A number that is missing may come from the game's own
 * file, from the size of the other rectangle or from the element read before, depending on the
 * file and the kind of gaps. Because of the last, getters change the state they share, and
 * elements have to be asked for in the order in which they inherit.
 */
#include "windows/menu_layout.h"

#include "engine/core/ini_cache.h"
#include "engine/core/string_table.h"
#include "engine/render/device.h"
#include "windows/window_helpers.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

std::string Join(std::string_view prefix, std::string_view ending) {
    return std::string(prefix).append(ending);
}

constexpr std::string_view OnScreen = "on_screen_", OnTexture = "on_texture_";

bool ReadNumber(float& value, const char* file, std::string_view section, std::string_view key) {
    constexpr float most = 10000;
    float found = 0;
    // The value stays untouched on failure, which lets callers put their default or an earlier
    // number in it first. The negated comparison also turns down NaN.
    if (!MenuIniFloat(found, file, section, key) || !(std::abs(found) <= most))
        return false;
    value = found;
    return true;
}

// In texels; 0 without a texture.
N5wPoint GetSize(IDirect3DTexture9* texture) {
    TextureLevelDesc size = {};
    if (!texture || DevGetTextureLevelDesc(size, texture, 0) != 0)
        return {0, 0};
    return {static_cast<float>(size.width), static_cast<float>(size.height)};
}

// Of a part of a texture in texels, which may be mirrored.
N5wPoint GetPixels(const N5wRectangle& part, const N5wPoint& texels = {1, 1}) {
    // Parts in texels need no second argument. A fraction needs the texture's size: 0.25 of 256
    // texels is 64 pixels before the zoom.
    const float zoom = GetLayoutZoom();
    return {std::abs(part.Width()) * texels.x * zoom, std::abs(part.Height()) * texels.y * zoom};
}

bool IsInTexels(const N5wRectangle& part) {
    // Fractions of a texture end at 1, so a single edge beyond that marks the whole part as
    // texels.
    return std::max({part.left, part.right, part.top, part.bottom}) > 1;
}

// A window of which hardly anything would be seen, because it was made for a wider screen, say.
N5wRectangle MoveOntoScreen(N5wRectangle place) {
    const auto move = [](float& start, float& end) {
        const float length = end - start;
        // At least half of the length on the screen is enough to stay. From 90 to 130 only 10 of
        // 40 are seen, so it moves to 60 to 100. One longer than the screen starts at 0.
        if (std::min(end, 100.0f) - std::max(start, 0.0f) >= length / 2)
            return;
        start = start < 0 ? 0 : std::max(100 - length, 0.0f);
        end = start + length;
    };
    move(place.left, place.right);
    move(place.top, place.bottom);
    return place;
}

constexpr std::string_view Stretched[] = {"communicator_menu", "weapons_primary_menu"};

bool IsStretched(std::string_view section) {
    return std::ranges::find(Stretched, section) != std::end(Stretched);
}

// Some drawers have the anchor of the ship's systems, if they name none.
std::string_view FindAnchorSection(std::string_view section) {
    return section == "automatic_pilot_menu" || IsStretched(section) ? "info_menu" : section;
}

} // namespace

const MenuLayoutFile& FindInteriorFile(const char* section) {
    std::string own;
    return IniGetString(own, InteriorMenuFile.name, section, "Position_on_screen_left") ? InteriorMenuFile
                                                                                        : HudMenuFile;
}

std::string Numbered(std::string_view key, int index) {
    return FillIn(std::string(key), std::to_string(index));
}

MenuLayout::MenuLayout(const char* section, const MenuLayoutFile& file, Gaps gaps)
    : file(file)
    , section(section)
    , gaps(gaps)
    , source(file.name) {
    if (!file.inPixels)
        return;
    std::string found;
    const bool isWindow = IniFindValue(file.own, section, "Position_on_screen_left", found);
    // The game's own file replaces the source as a whole if the section is missing, or if only the
    // own file describes a usable window. HasWindow works with unscaled numbers and can therefore
    // run before the unit is set.
    if (gaps == LikeTheOneBefore && (!IniHasSection(source, section) || (isWindow && !HasWindow()))) {
        source = file.own;
        // HasWindow has left numbers of the rejected file here, which later gaps would inherit.
        lastNumbers.clear();
    }
    UINT width = 0, height = 0;
    DevGetBackBufferSize(width, height);
    unit = {GetLayoutZoom() * 100 / static_cast<float>(width),
            GetLayoutZoom() * 100 / static_cast<float>(height)};
    // Reading the corner also records it as the last left and top, so a first element that names
    // no place begins at the corner itself.
    if (!file.fromWindow)
        corner = {GetNumber("Position_", "on_screen_left"), GetNumber("Position_", "on_screen_top")};
}

bool MenuLayout::FindNumber(float& value, std::string_view key) const {
    // Here the own file fills gaps key by key, while the source stays the same.
    return ReadNumber(value, source, section, key) ||
           (gaps == LikeOurOwn && ReadNumber(value, file.own, section, key));
}

float MenuLayout::GetNumber(std::string_view prefix, std::string_view ending) {
    // Stored by the ending alone, so prefixes share it: if "Button0_" has a left of 40 and
    // "Button1_" has none, the second gets 40 too.
    float& value = lastNumbers[std::string(ending)];
    FindNumber(value, Join(prefix, ending));
    return value;
}

float MenuLayout::GetWidth(std::string_view prefix, std::string_view ending) {
    return GetNumber(prefix, ending) * unit.x;
}
float MenuLayout::GetHeight(std::string_view prefix, std::string_view ending) {
    return GetNumber(prefix, ending) * unit.y;
}

float MenuLayout::GetNumberOr(float defaultValue, std::string_view key) const {
    // Unlike GetNumber this neither uses nor changes the last numbers.
    FindNumber(defaultValue, key);
    return defaultValue;
}

std::string MenuLayout::GetText(std::string_view key) const {
    std::string text;
    MenuIniString(text, source, section, key);
    if (text.empty() && gaps == LikeOurOwn)
        MenuIniString(text, file.own, section, key);
    return text;
}

bool MenuLayout::HasElement(std::string_view prefix) const {
    // One side will do, as ReadSides can complete the others.
    return std::ranges::any_of(std::array{"left", "right", "top", "bottom"},
                               [&](const char* side) { return Has(Join(prefix, OnScreen) + side); });
}

// In pixels an element is as large as its part of the texture: from one side and that follows the other side.
N5wRectangle MenuLayout::ReadSides(std::string_view prefix, std::string_view kind,
                                   std::string_view otherKind) {
    N5wRectangle sides;
    const auto read = [&](float& start, float& end, const char* first, const char* last) {
        // Both references are held across a second insertion, so the container must keep them
        // valid. FindNumber writes through them, and a side that isn't found keeps the earlier
        // element's number.
        float &lastStart = lastNumbers[Join(kind, first)], &lastEnd = lastNumbers[Join(kind, last)];
        const bool hasStart = FindNumber(lastStart, Join(prefix, kind) + first),
                   hasEnd = FindNumber(lastEnd, Join(prefix, kind) + last);
        float otherStart = 0, otherEnd = 0;
        // With one side given, the length comes from the other rectangle: a left of 50 and a
        // texture part from 0 to 64 make the right 114. The result is stored and can be inherited
        // as well.
        if (file.inPixels && hasStart != hasEnd && FindNumber(otherStart, Join(prefix, otherKind) + first) &&
            FindNumber(otherEnd, Join(prefix, otherKind) + last)) {
            const float length = std::abs(otherEnd - otherStart);
            // A length up to 1 is a fraction of the texture and says nothing about pixels.
            if (length > 1)
                hasStart ? lastEnd = lastStart + length : lastStart = lastEnd - length;
        }
        start = lastStart;
        end = lastEnd;
    };
    read(sides.left, sides.right, "left", "right");
    read(sides.top, sides.bottom, "top", "bottom");
    return sides;
}

N5wRectangle MenuLayout::GetSides(std::string_view prefix) { return ReadSides(prefix, OnScreen, OnTexture); }

N5wRectangle MenuLayout::GetPlace(std::string_view prefix) {
    const N5wRectangle sides = GetSides(prefix);
    // Sides count from the same origin as the window's corner, which is taken off first. With a
    // corner at 100, a side at 292 and 1920 pixels without zoom, the result is 10 percent.
    return {(sides.left - corner.x) * unit.x, (sides.right - corner.x) * unit.x,
            (sides.top - corner.y) * unit.y, (sides.bottom - corner.y) * unit.y};
}

float MenuLayout::GetAnchor(std::string_view key) const {
    float anchor = file.anchor;
    // The section's own key comes first, then the section it borrows from, and the file's common
    // anchor stays if neither has one.
    if (!FindNumber(anchor, key))
        ReadNumber(anchor, source, FindAnchorSection(section), key);
    return anchor;
}

bool MenuLayout::HasWindow() {
    constexpr float least = 16, widest = 1024, highest = 768; // pixels
    const N5wRectangle place = GetSides("Position_"), part = GetTexturePart("Position_");
    const bool byTexture = IsInTexels(part) && !IsStretched(section); // which may be mirrored
    // Sizes on the screen keep their sign, so a window whose right lies before its left fails the
    // test below.
    const float width = byTexture ? std::abs(part.Width()) : place.Width(),
                height = byTexture ? std::abs(part.Height()) : place.Height();
    return std::min(width, height) >= least && width <= widest && height <= highest;
}

N5wRectangle MenuLayout::GetWindowPlace() {
    const N5wRectangle sides = GetSides("Position_"), part = GetTexturePart("Position_");
    // The anchor is in percent already and only the offset is scaled: an anchor of 50 and a left
    // of -128 on 1024 pixels without zoom give 37.5.
    const N5wPoint start = {GetAnchor("menu_scale_x") + sides.left * unit.x,
                            GetAnchor("menu_scale_y") + sides.top * unit.y};
    if (IsInTexels(part) && !IsStretched(section))
        return MoveOntoScreen(AlignWindowToPixels(start, GetPixels(part), nullptr));
    // Only the corner is aligned here; the size is added afterwards from the sides on the screen.
    const N5wRectangle place = AlignWindowToPixels(start, {0, 0}, nullptr);
    return MoveOntoScreen(
        {place.left, place.left + sides.Width() * unit.x, place.top, place.top + sides.Height() * unit.y});
}

N5wRectangle MenuLayout::GetPicturePlace(std::string_view prefix, IDirect3DTexture9* texture,
                                         const N5wWindow* parent) {
    // A part given in fractions has no size in pixels of its own, so such a picture fills the
    // sides on the screen.
    return file.inPixels && IsInTexels(GetTexturePart(prefix))
               ? GetPixelPlace(prefix, GetTextureRectangle(prefix, texture), texture, parent)
               : GetPlace(prefix);
}

N5wRectangle MenuLayout::GetTexturePart(std::string_view prefix) {
    const N5wRectangle part = ReadSides(prefix, OnTexture, OnScreen);
    // A part with no extent either way stands for the whole texture, in fractions.
    const bool isNamed = part.Width() != 0 || part.Height() != 0;
    return isNamed ? part : N5wRectangle{0, 1, 0, 1};
}

N5wRectangle MenuLayout::GetTextureRectangle(std::string_view prefix, IDirect3DTexture9* texture) {
    N5wRectangle part = GetTexturePart(prefix);
    // The size is 0 without a texture, and the check keeps the division from it.
    if (const N5wPoint size = GetSize(texture); size.x > 0 && IsInTexels(part))
        part = {part.left / size.x, part.right / size.x, part.top / size.y, part.bottom / size.y};
    // The vertical axis is turned over: 64 to 128 of 256 texels is 0.25 to 0.5 and becomes 0.75 to
    // 0.5.
    return {part.left, part.right, 1 - part.top, 1 - part.bottom};
}

N5wRectangle MenuLayout::GetPixelPlace(std::string_view prefix, const N5wRectangle& textureRectangle,
                                       IDirect3DTexture9* texture, const N5wWindow* parent) {
    const N5wRectangle place = GetPlace(prefix);
    // A right side in the file means that the element's size is meant as written, unless it comes
    // out empty or reversed. Otherwise just the left and top are used, with the size of the
    // texture part.
    if (file.inPixels && !file.fromWindow && Has(Join(prefix, "on_screen_right")) && place.Width() > 0 &&
        place.Height() > 0)
        return place;
    const N5wRectangle part = GetTexturePart(prefix); // says it also when there is no such file
    return AlignWindowToPixels(
        {place.left, place.top},
        IsInTexels(part) ? GetPixels(part) : GetPixels(textureRectangle, GetSize(texture)), parent);
}
