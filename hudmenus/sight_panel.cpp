/*
 * Draws what lies over the picture of a flight or a gun post: cursors, corner pictures, bars,
 * lamps, speed, weapons and the list of keys. Draw chooses between the gun post, the view ahead
 * and the bare help. Pictures are drawn at once in the order of the calls, while texts are
 * collected in ShadedTexts and come last, on top. Places are parts of the screen from SightLayout.
 * Many parts also leave their rectangle in readings, which Draw empties at the start, so it holds
 * only what the last call has drawn.
 */
#include "hudmenus/sight_panel.h"

#include "engine/core/string_table.h"
#include "engine/gui/font.h"
#include "engine/render/device.h"
#include "engine/render/texture_loading.h"
#include "game/input/action_bindings.h"
#include "game/profile.h"
#include "game/running_game.h"
#include "hudmenus/flight_menu.h"
#include "player/cabin_digits.h"
#include "player/gun_post.h"
#include "player/marks.h"
#include "player/ship_lamps.h"
#include "player/ship_tarn.h"
#include "ships/ship.h"
#include "weaponry/weapons.h"
#include "windows/word_wrap.h"
#include "world/weapon_info.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <vector>

namespace {

// The place in this list is the index by which DrawCursors picks a picture: the state of the sight
// is used directly, MouseSight and Fall by name. The order has to agree with those.
constexpr const char* CursorFiles[] = {"Hud\\Cursors\\Cur_Normal", "Hud\\Cursors\\Cur_Sight",
                                       "Hud\\Cursors\\Cur_Fired", "Hud\\Cursors\\mouseSight",
                                       "HudElements\\krest"};

constexpr DWORD ValueColour = DevMakeColor(90, 255, 255, 255), DimColour = DevMakeColor(170, 235, 240, 255),
                AlarmColour = DevMakeColor(255, 70, 40, 255), FallColour = DevMakeColor(255, 170, 40, 255);

// The speed begins two lines above its point and the height one line above. Lamps that begin at
// 3.3 lines end at 2.3, which leaves 0.3 of a line free.
constexpr float FlightLines = 3.3f; // lamps, speed and height, with a space

// The keys that a flight needs first.
struct HelpRow {
    int action;
    const char* title = nullptr; // instead of its own
    bool withModifier = false;
    int opposite = Action::None; // in the same row
};
// Rows stand from the top in this order. The first gives one key, a row with true the modifier and
// its key joined by a plus, and the one for rolling both keys with a comma between them. DrawHelp
// packs the lines closer as a list gets longer.
constexpr HelpRow FlightKeys[] = {
    {Action::Engine_Fwd, "hud_help_ahead"},
    {Action::Engine_Rev, "hud_help_back"},
    {Action::Engine_Fwd, "hud_help_orbital_on", true},
    {Action::Engine_Rev, "hud_help_orbital_off", true},
    {Action::Booster},
    {Action::RollLeft, "hud_help_roll", false, Action::RollRight},
    {Action::Left, "hud_help_aside", false, Action::Right},
    {Action::Up, "hud_help_up", false, Action::Down},
    {Action::PrimaryFire},
    {Action::SecondaryFire},
    {Action::NextWeapon},
    {Action::SelectEnemy},
    {Action::SelectByMouse},
    {Action::AutopilotFree},
    {Action::AutopilotFlyToObject},
    {Action::AutopilotFlyInto},
    {Action::AutoLanding},
    {Action::Shassi},
    {Action::UseShield},
    {Action::ExtinguishFire},
    {Action::Phone},
    {Action::NextViewMode},
    {Action::AutoMouseMode},
    {Action::NextHudMode},
    {Action::ShowMissionTasks},
    {Action::QuickSave},
    {Action::MainMenu},
};
constexpr HelpRow GunKeys[] = {
    {Action::AutoMouseMode, "hud_help_guns"},
    {Action::PrimaryFire},
    {Action::SelectEnemy},
    {Action::RadarMode},
    {Action::NextHudMode},
    {Action::QuickSave},
    {Action::MainMenu},
};
// In a turret of his own ship, which he steers from his seat.
constexpr HelpRow TurretKeys[] = {
    {Action::NextViewMode, "hud_help_stick"},
    {Action::NextViewTowerMode},
    {Action::PrimaryFire},
    {Action::SelectEnemy},
    {Action::SelectByMouse},
    {Action::UseShield},
    {Action::ExtinguishFire},
    {Action::Phone},
    {Action::AutoMouseMode},
    {Action::NextHudMode},
    {Action::ShowMissionTasks},
    {Action::QuickSave},
    {Action::MainMenu},
};

std::span<const HelpRow> FindKeys(const RunningGame& game) {
    // The gun post comes first, whatever view the player's ship was left in.
    if (FindGunPost(game.innerObject))
        return GunKeys;
    if (game.playerShip->observerType == ShipTarn::FromTower)
        return TurretKeys;
    return FlightKeys;
}

} // namespace

DWORD GetBarColour(float value) {
    // The clamp lets the value lie outside 0 to 1. A value of 0.25 gives red 255, green 127 and no
    // blue; 0.75 gives red 127, green 255 and blue 40.
    const auto part = [](float colour) { return static_cast<DWORD>(std::clamp(colour, 0.0f, 1.0f) * 255); };
    return DevMakeColor(part(2 - 2 * value), part(2 * value), value > 0.5f ? 40 : 0, 200);
}

SightPanel::SightPanel(RunningGame& game)
    : game(game)
    , quads("Hud")
    , texts(game)
    , figures(game) {
    const DeviceScope scope("Hud");
    for (std::size_t i = 0; i < PictureCount; ++i)
        pictures[i] = LoadTextureFile(("Resources\\" + std::string(CursorFiles[i]) + ".tga").c_str());
}

SightPanel::~SightPanel() {
    // The pictures are held as plain pointers, so nothing else would release them with the panel.
    for (IDirect3DTexture9*& picture : pictures)
        DevReleaseTexture(picture);
}

// With toTheLeft the x is where the text ends: at 0.5 a text 0.1 wide begins at 0.4. The y is its
// top in both cases.
void SightPanel::Write(float x, float y, std::string_view text, DWORD colour, bool toTheLeft) {
    if (game.font)
        texts.Write(toTheLeft ? x - game.font->GetTextWidth(text) : x, y, colour, text);
}

void SightPanel::Draw(const ShipTarn& ship, const UnitTexts& units, bool withBarNames) {
    // Kept for DrawBar, which is called further down and reads it.
    withNames = withBarNames;
    readings.clear();
    DevApplyStagePreset(0);
    DevSetDepthTest(0);
    if (FindGunPost(game.innerObject))
        DrawAtGuns(ship);
    else if (ship.views.IsLookingAhead())
        DrawInFlight(ship, units);
    else // the keys are all that he has asked for
        layout.help.empty() ? DrawHelp() : DrawPictures(layout.help);
    // Nothing that was written shows before this call. It comes after all pictures, so that none
    // of them can cover a text.
    texts.Draw();
    DevSetDepthTest(1);
}

void SightPanel::DrawAtGuns(const ShipTarn& ship) {
    DrawCursors(ship);
    DrawPictures(layout.towerCorners);
    DrawWeapons(ship);
    if (game.showsHudHelp)
        DrawHelp();
}

void SightPanel::DrawInFlight(const ShipTarn& ship, const UnitTexts& units) {
    const float hull = ReadHull(ship), fuel = ship.GetFuel(), booster = ship.GetBoosterCharge(),
                energy = std::clamp(ship.GetWeaponEnergyRatio(), 0.0f, 1.0f);
    // Rounds to the nearest: 0.456 gives 46.
    const auto percent = [](float value) { return static_cast<int>(value * 100 + 0.5f); };

    DrawCursors(ship);
    DrawPictures(layout.corners);
    // Without help pictures in the layout the keys are written as text and take the room of the
    // hull and the booster. With them, all four bars stay and the pictures are added below.
    if (game.showsHudHelp && layout.help.empty()) {
        DrawHelp(); // in the place of the bars on the left
    } else {
        DrawBar(Hull, hull, "hud_sight_hull", percent(hull));
        DrawBar(Booster, booster, "hud_sight_booster", percent(booster));
    }
    DrawBar(Fuel, fuel, "hud_sight_fuel", percent(fuel));
    DrawBar(Energy, energy, "hud_sight_energy", percent(energy));
    if (game.showsHudHelp) {
        DrawPictures(layout.help);
        for (const SightLayout::Picture& lamp : layout.lamps) // to learn what they mean
            DrawPicture(lamp);
    }
    // While the player points and the cabin shows no menu, drawers are open and stand in for
    // speed, height and weapons.
    const bool hasButtons = ship.ShowsCabin() && ship.GetCabin()->ShowsMenu(),
               hasDrawers = IsPointing(game) && !hasButtons;
    if (!hasDrawers) // they say it
        DrawFlight(ship, units);
    DrawLamps(ship);
    // Gives no place when there is no race, and then nothing is added.
    if (const auto place = figures.Write(layout.figures, texts))
        readings.push_back(*place);
}

void SightPanel::DrawCursors(const ShipTarn& ship) {
    const float sightSize = ship.sight.GetWidth(), mouseSize = ship.sight.GetMouseWidth();
    // The ship gives these places in percent of the screen, the quads want parts: 50 becomes 0.5.
    const N5mVector sight = ship.sight.GetScreenPlace() * 0.01f, mouse = ship.GetPointer() * 0.01f;
    quads.Add({sight.x, sight.y, sightSize, sightSize, ship.sight.GetTurn()});
    // One texture serves all that was added before the call, so each cursor needs its own pair of
    // Add and Draw.
    quads.Draw(pictures[static_cast<std::size_t>(ship.sight.GetState())]);
    if (const auto& fall = ship.sight.GetFall()) {
        const ScreenView::Place place = ship.sight.FindPost().Project(*fall);
        // Without depth the point is not in front of the post, and its place on the screen would
        // mean nothing.
        if (place.depth > 0) {
            quads.Add({place.x, place.y, sightSize, sightSize, 0, FallColour});
            quads.Draw(pictures[Fall]);
        }
    }
    if (!SteersByJoystick(game) &&
        ship.IsSteeredByMouse()) { // else the cockpit's windows have a cursor of their own
        quads.Add({mouse.x, mouse.y, mouseSize, mouseSize});
        // A cabin may bring a cursor of its own; the usual one stands in when it has none.
        IDirect3DTexture9* const own = ship.ShowsCabin() ? ship.GetCabin()->GetCursor() : nullptr;
        quads.Draw(own ? own : pictures[MouseSight]);
    }
}

void SightPanel::DrawPicture(const SightLayout::Picture& picture) {
    quads.Add(picture.shape);
    quads.Draw(picture.texture);
}

void SightPanel::DrawPictures(const std::vector<SightLayout::Picture>& shown) {
    for (const SightLayout::Picture& picture : shown)
        DrawPicture(picture);
}

void SightPanel::DrawBar(Bar bar, float value, const char* name, int shown) {
    const SightLayout::Bar& look = layout.bars[static_cast<std::size_t>(bar)];
    if (!look.isThere)
        return;
    DrawPicture(look.groove);
    const ScreenQuads::Shape& whole = look.level.shape;
    ScreenQuads::Shape level = whole;
    // The shape's height is multiplied by Aspect to become a part of the screen, as y is.
    const float height = whole.height * ScreenQuads::Aspect, empty = 1 - value;
    // The level shrinks towards its lower edge. A bar from 0.4 to 0.6 with a value of 0.25 keeps a
    // height of 0.05, and its middle moves down by 0.2 * 0.75 / 2 = 0.075 to 0.575, so it still
    // ends at 0.6. The part of the texture is cut in the same way, so the picture is not squeezed.
    level.height *= value;
    level.y += height * empty / 2;
    level.shown.top += level.shown.height * empty;
    level.shown.height *= value;
    if (layout.tintsBars) {
        level.colour = GetBarColour(value);
        // The ground has the full height whatever the value, and is added before the level so that
        // it lies below it. Both use the level's texture and go out in one Draw.
        ScreenQuads::Shape ground = whole; // or it would be lost over white clouds
        ground.width *= 2;
        ground.height *= 1.05f;
        ground.colour = DevMakeColor(0, 0, 0, 110);
        quads.Add(ground);
    }
    quads.Add(level);
    quads.Draw(look.level.texture);

    // The hull and the booster have their texts end at their points, the others begin there. For
    // the booster and the energy the point is the lower edge of the text, so a line is taken off
    // to get the top.
    const bool toTheLeft = bar == Hull || bar == Booster, standsOnLine = bar == Booster || bar == Energy;
    const float line = game.font ? game.font->GetHeight() : 0, up = standsOnLine ? line : 0;
    // If the two tops are closer than a line, one text moves by what is missing. With a line of
    // 0.04 and tops at 0.30 and 0.33, the upper text of a hull bar goes up to 0.29. For a booster
    // or energy bar the lower one would go down instead.
    float nameTop = look.name.y - up, valueTop = look.value.y - up;
    // Small screens have larger letters: of both texts the one that is farther from the middle gives way.
    if (const float missing = line - std::abs(nameTop - valueTop); missing > 0)
        ((nameTop > valueTop) == standsOnLine ? nameTop : valueTop) += standsOnLine ? missing : -missing;
    if (withNames)
        Write(look.name.x, nameTop, Localise(name), DimColour, toTheLeft);
    Write(look.value.x, valueTop, std::to_string(shown), value < 0.25f ? AlarmColour : ValueColour,
          toTheLeft);

    // The name is measured even when it isn't written, so the place reported does not change with
    // withBarNames. It covers the bar and the name to the side, but only the height of the bar.
    const float nameWidth = game.font ? game.font->GetTextWidth(Localise(name)) : 0;
    const float left = std::min(whole.x - whole.width / 2, look.name.x - (toTheLeft ? nameWidth : 0)),
                right = std::max(whole.x + whole.width / 2, look.name.x + (toTheLeft ? 0 : nameWidth));
    readings.push_back({left, whole.y - height / 2, right - left, height});
}

// In the middle, above the speed, the drawers or the board. Those that would run into the target's picture
// stand above the others.
void SightPanel::DrawLamps(const ShipTarn& ship) {
    constexpr float space = 0.015f, widest = 0.42f; // parts of the screen
    if (!game.font)
        return;
    std::vector<ShipLamp> lamps = FindLitLamps(ship);
    // A lamp that has a picture in the layout is drawn here and leaves the list; the rest are
    // written as words.
    std::erase_if(lamps, [&](const ShipLamp& lamp) { return DrawLampPicture(lamp); });
    const CabinaBase* const cabin = ship.ShowsCabin() ? ship.GetCabin() : nullptr;
    const auto onBoard =
        cabin && !IsPointing(game) ? cabin->FindOnScreen("loadpan") : std::nullopt; // else drawers lie there
    const float line = game.font->GetHeight(), room = onBoard ? 0.9f : widest;
    // While pointing, the words stand one line above their point in the layout. With a board in
    // view they are centred on it, else they stand above speed and height.
    float y = IsPointing(game) ? layout.lampWords.y - line
              : onBoard        ? onBoard->y - line / 2
                               : layout.speeds.y - FlightLines * line;
    if (cabin && cabin->ShowsMenu()) {
        // The damage goes right above the cabin's menu, and the other lamps continue from the line
        // that WriteDamage gives back. With a board but no menu WriteDamage is not called, so the
        // damage stays among the other words.
        const float left = layout.lampWords.x - widest / 2;
        y = WriteDamage(lamps, widest, cabin->FindTop(left, left + widest) - 1.5f * line);
    } else if (!onBoard) {
        WriteDamage(lamps, widest, {});
    }
    // Rows are added upwards from y, so the lower edge of the first one is the lower edge of them
    // all.
    const float middle = onBoard ? onBoard->x : layout.lampWords.x, bottom = y + line;
    const auto getWidth = [&](const ShipLamp& lamp) { return game.font->GetTextWidth(lamp.text) + space; };
    for (auto lamp = lamps.begin(); lamp != lamps.end(); y -= line) {
        auto end = lamp;
        float width = -space;
        // A row takes at least one lamp, even one wider than the room, or the outer loop would
        // never end. With a room of 0.42, texts of 0.1 and 0.15 make 0.265 with the space between
        // them; a third of 0.2 would make 0.48 and begins the next row.
        do
            width += getWidth(*end++);
        while (end != lamps.end() && width + getWidth(*end) < room);
        for (float x = middle - width / 2; lamp != end; ++lamp) {
            Write(x, y, lamp->text, lamp->colour);
            x += getWidth(*lamp);
        }
        // Set again for each row with a higher top, so that after the last one it covers all of
        // them.
        if (cabin)
            boardWords = {middle - room / 2, y, room, bottom - y};
    }
}

// Below everything else: higher up it would lie across the player's own ship.
float SightPanel::WriteDamage(std::vector<ShipLamp>& lamps, float room, std::optional<float> lastLine) {
    // Only the first lamp that is a list is taken. Without one, the line asked for stays free for
    // the other lamps.
    const auto found = std::ranges::find(lamps, true, &ShipLamp::isList);
    if (found == lamps.end())
        return lastLine.value_or(0);
    // Copied first, because erase ends the life of what found points to. Once out of the list,
    // DrawLamps can't write it a second time.
    const ShipLamp damage = *found;
    lamps.erase(found);
    if (IsPointing(game) && !lastLine) // a drawer says it
        return 0;
    constexpr float spare = 1.15f; // so that all lines are about equally long
    // A text 1.0 wide in a room of 0.42 needs three lines of about 0.33. Wrapping at 1.15 times
    // that, 0.38, leaves words some play; the room stays the upper bound.
    const float whole = game.font->GetTextWidth(damage.text), even = whole / std::ceil(whole / room);
    const std::vector<std::string> lines = WrapWords(*game.font, damage.text, std::min(spare * even, room));
    // lastLine is the top of the lowest line, so three lines begin two lines above it. Without it
    // the text begins at the point of the speed and runs down.
    const float height = game.font->GetHeight() * static_cast<float>(lines.size()),
                top = lastLine ? *lastLine + game.font->GetHeight() - height : layout.speeds.y;
    float y = top;
    for (const std::string& line : lines) {
        Write(layout.lampWords.x - game.font->GetTextWidth(line) / 2, y, line, damage.colour);
        y += game.font->GetHeight();
    }
    const float above = lastLine ? 0 : FlightLines * game.font->GetHeight(); // an arrow would stand on them
    readings.push_back({layout.lampWords.x - room / 2, top - above, room, above + height});
    // This is one line above the damage, where DrawLamps puts its first row.
    return top - game.font->GetHeight();
}

bool SightPanel::DrawLampPicture(const ShipLamp& lamp) {
    // A negative number means a lamp without a picture, and it must be tested before it is used as
    // an index.
    if (lamp.picture < 0 || !layout.lamps[static_cast<std::size_t>(lamp.picture)].texture)
        return false;
    // A copy, since the colour of the layout's own picture must stay for the next frame. Only the
    // alpha of the lamp's colour is taken over, so the picture keeps its colours.
    SightLayout::Picture picture = layout.lamps[static_cast<std::size_t>(lamp.picture)];
    picture.shape.colour = DevMakeColor(255, 255, 255, lamp.colour >> 24); // it blinks
    DrawPicture(picture);
    return true;
}

void SightPanel::DrawFlight(const ShipTarn& ship, const UnitTexts& units) {
    const float line = game.font ? game.font->GetHeight() : 0;
    if (!ship.ShowsCabin()) {
        // Name and value have points of their own and are moved up by the same distance, so they
        // stay on one line if the layout has them so.
        const auto write = [&](float up, const char* name, const auto& value) {
            Write(layout.speedNames.x, layout.speedNames.y - up, Localise(name), DimColour, true);
            Write(layout.speeds.x, layout.speeds.y - up, value, ValueColour);
        };
        write(2 * line, "hud_speed", FormatSpeed(GetShownSpeed(ship), units));
        // An unknown height leaves its line empty; the speed stays where it is.
        if (ship.KnowsHeight())
            write(line, "hud_altitude", FormatHeight(ship.altitude, units));
    } else if (ship.GetCabin()->ShowsMenu()) { // it lists the weapons, too
        return;
    }
    DrawWeapons(ship);
}

void SightPanel::DrawWeapons(const ShipTarn& ship) {
    const std::vector<const Weapon*> chosen = ship.triggers.ListWeapons();
    const float line = game.font ? game.font->GetHeight() : 0;
    // The list grows upwards and ends at its point: three weapons with lines of 0.03 begin 0.09
    // above it.
    float y = layout.weapons.y - line * static_cast<float>(chosen.size());
    constexpr float width = 0.15f; // about
    // Reported before the loop, which moves y.
    readings.push_back({layout.weapons.x - width, y, width, layout.weapons.y - y});
    for (const Weapon* weapon : chosen) {
        DrawWeapon(*weapon, y);
        y += line;
    }
}

void SightPanel::DrawWeapon(const Weapon& weapon, float y) {
    const dmWeaponInfo* type = weapon.GetInfo();
    std::string text(type ? type->ShortName.View() : std::string_view());
    if (weapon.UsesAmmo())
        text += "  " + std::to_string(weapon.GetAmmo());
    constexpr float slow = 3; // seconds: a player who presses in vain wants to know why
    // Only a weapon with a reload of three seconds or more gets the note; for faster ones it would
    // flicker.
    const bool isLoading =
        weapon.GetReloadTime() >= slow && weapon.GetReadiness() < 1 && weapon.GetAmmo() > 0;
    // Damage goes before loading, so a broken weapon shows no progress. A readiness of 0.456 is
    // written as 45.
    if (!weapon.IsEnabled())
        text = std::string(Localise("hud_system_broken")) + "  " + text;
    else if (isLoading)
        text = FillIn(Localise("hud_weapon_loads"),
                      std::to_string(static_cast<int>(weapon.GetReadiness() * 100))) +
               "  " + text;
    // Alarm means that it can't fire until it is repaired or filled, the other warning colour that
    // waiting is enough.
    const bool works = weapon.IsEnabled() && (!weapon.UsesAmmo() || weapon.GetAmmo() > 0);
    Write(layout.weapons.x, y, text, !works ? AlarmColour : isLoading ? FallColour : ValueColour, true);
}

void SightPanel::DrawHelp() {
    if (!game.font)
        return;
    const std::span<const HelpRow> rows = FindKeys(game);
    const float line = game.font->GetHeight();
    const float top = 0.02f + 3 * line; // below the messages
    float y = top, left = layout.keyNames.x, right = layout.keyTitles.x;
    // Twenty rows with a line of 0.03 and a room of 0.6 would like 0.036 each but get 0.03, so
    // that the list still ends at the point of the layout. The titles must keep the order of the
    // table, since the rows are only known to fit by their number.
    const float room = layout.keyNames.y - y,
                row = std::min(line * 1.2f, room / static_cast<float>(rows.size()));
    for (const auto& [action, otherTitle, withModifier, opposite] : rows) {
        std::string input = game.actionBindings->GetShortInputName(action);
        const char* const title =
            otherTitle ? Localise(otherTitle) : game.actionBindings->GetActionTitle(action);
        // Tested before the modifier is added, which would make an unbound action look bound. A
        // row left out takes no room, as y moves only after writing.
        if (input.empty() || !title)
            continue;
        if (withModifier)
            input = game.actionBindings->GetShortInputName(Action::ModifyKey) + "+" + input;
        // An opposite action without a key adds nothing, not even the comma.
        if (opposite != Action::None && game.actionBindings->GetInputName(opposite))
            input += ", " + game.actionBindings->GetShortInputName(opposite);
        Write(layout.keyNames.x, y, input, ValueColour, true);
        Write(layout.keyTitles.x, y, title, DimColour);
        // The edges widen with the longest input and title, so the dark ground below fits the rows
        // really written.
        left = std::min(left, layout.keyNames.x - game.font->GetTextWidth(input));
        right = std::max(right, layout.keyTitles.x + game.font->GetTextWidth(title));
        y += row;
    }
    readings.push_back({left, top, right - left, y - top});
    constexpr float edge = 1.7f; // where it fades
    // The ground is larger than the list by the same factor on all sides of its middle, so that
    // the fading part lies outside the text. ShadedTexts draws it below the letters although it is
    // added after them.
    texts.Darken({(left + right) / 2, (top + y) / 2, (right - left) * edge,
                  (y - top) * edge / ScreenQuads::Aspect, 0, DevMakeColor(0, 0, 0, 210)});
}
