/*
 * Fills two windows about the player's ship, one with the state of its systems and one with its
 * weapons. Each constructor builds the controls from the layout and keeps pointers to them;
 * Refresh then reads the ship anew and sets values, texts and states. The rows of systems are
 * copies of the first row, moved down step by step. The weapon slots are cleared at each Refresh
 * and filled again in the order of the ship's weapons.
 */
#include "hudmenus/ship_windows.h"

#include "engine/core/string_table.h"
#include "game/menu_commands.h"
#include "game/running_game.h"
#include "hudmenus/flight_menu.h"
#include "player/ship_tarn.h"
#include "weaponry/rockets.h"
#include "weaponry/weapons.h"

#include <algorithm>

// ---- Systems

namespace {

// The place in this list is the number of the row, which also picks its texts from the layout,
// such as name0_text for the first. A change of the order has to be made there, too.
constexpr int ShownSystems[] = {LifeSystem,     NavigationSystem, EnergySystem,
                                OrbitalEngines, PlanetaryEngines, FuelSystem};

// From red through yellow to green.
void ShowValue(N5wProgressBar& bar, float value) {
    // Outside this range a part of the colour could become negative, which the cast to DWORD can't
    // take.
    value = std::clamp(value, 0.0f, 1.0f);
    const auto part = [](float colour) { return static_cast<DWORD>(std::min(colour, 1.0f) * 255); };
    bar.value = value;
    // Red stays full up to a half and green from a half on: 0.25 gives red 255 and green 127, 0.5
    // gives both in full, 0.75 gives red 127 and green 255.
    bar.bar.material = N5wMakeMaterial(DevMakeColor(part(2 - 2 * value), part(2 * value), 0, 255));
}

} // namespace

ShipStateWindow::ShipStateWindow(FlightMenu& menu)
    : MenuDrawer(menu, "info_menu", HudCommand::ToggleShipState) {
    constexpr float otherRows = 2; // the handle and the heat
    // Without a step in the layout the frame is shared out evenly: six systems and two other rows
    // in a height of 400 give steps of 50.
    const float step = build.layout.Has("progress_bars_step")
                           ? build.layout.GetHeight("progress_bars_", "step")
                           : frame->GetRectangle().Height() / (std::size(ShownSystems) + otherRows);
    for (std::size_t i = 0; i < std::size(ShownSystems); ++i) {
        // Each control is made in the place of the first row and then moved: with a step of 50 the
        // third row lies 100 lower. So each one needs its stepDown.
        const float down = step * static_cast<float>(i);
        const auto stepDown = [&](N5wWindow& window) {
            N5wRectangle place = window.GetRectangle();
            window.SetRectangle({place.left, place.right, place.top + down, place.bottom + down});
        };
        // Layouts may lack one of these or both.
        for (const char* groove : {"panel0_", "groove_"})
            if (build.layout.HasElement(groove))
                stepDown(*build.AddPanel("DamageMenuWindow", groove));
        const Row row{build.AddProgressBar("panel0_progress_bar0_"),
                      build.AddProgressBar("panel0_progress_bar1_"),
                      build.AddText("text0_", Numbered("text%d_text", static_cast<int>(i)))};
        stepDown(*row.energy);
        stepDown(*row.armour);
        stepDown(*row.broken);
        row.broken->colour = DevMakeColor(255, 90, 70, 255);
        stepDown(*build.AddText("name0_", Numbered("name%d_text", static_cast<int>(i))));
        rows.push_back(row);
    }
    build.AddPanels({"panel1_", "panel2_"});
    build.AddText("heat_", "heat_text");
    heat = build.AddProgressBar("panel1_progress_bar_");
}

void ShipStateWindow::Refresh(float seconds) {
    MenuDrawer::Refresh(seconds);
    const ShipTarn& ship = *game.playerShip;
    for (std::size_t i = 0; i < rows.size(); ++i) {
        // The ship tells the damage, the bars show what is left: a damage of 0.3 gives 0.7.
        const float energy = 1 - ship.GetSystemEnergyDamage(ShownSystems[i]),
                    armour = 1 - ship.GetSystemArmourDamage(ShownSystems[i]);
        ShowValue(*rows[i].energy, energy);
        ShowValue(*rows[i].armour, armour);
        // A system counts as broken only when both its energy and its armour are gone, as the
        // larger of them decides. The small bound allows for rounding in the subtraction.
        const bool isBroken = std::max(energy, armour) < 0.00001f;
        isBroken ? rows[i].broken->Show() : rows[i].broken->Hide();
    }
    const float danger = std::clamp(ship.GetAtmosphereHeat(), 0.0f, 1.0f);
    // Here a full bar is bad, so the colour is taken from the opposite value and the length put
    // right afterwards. A heat of 0.8 gets the colour of 0.2, which is red 255 and green 102, and
    // then fills 0.8 of the bar. The other order would lose the length.
    ShowValue(*heat, 1 - danger);
    heat->value = danger;
}

// ---- Weapons

namespace {

// These numbers go straight into the state of a slot's window, which has a texture for each, so
// they can't be renumbered freely.
enum SlotState : DWORD { Ready = 0, Chosen = 1, Empty = 2, Broken = 3, NoWeapon = 4 };

// An empty store goes before damage: a broken launcher without ammunition shows as empty.
SlotState GetSlotState(const Weapon& weapon) {
    if (weapon.UsesAmmo() && weapon.GetAmmo() == 0)
        return Empty;
    return !weapon.IsEnabled() ? Broken : weapon.IsActivated() ? Chosen : Ready;
}

} // namespace

WeaponWindow::WeaponWindow(FlightMenu& menu)
    : MenuWindow(menu, "weapons_primary_menu") {
    build.AddPanels({"primary_", "secondary_"});
    primaryName = build.AddText("text1_");
    primaryStore = build.AddText("text2_");
    secondaryName = build.AddText("text3_");
    secondaryStore = build.AddText("text4_");
    primaryStore->horizontal = secondaryStore->horizontal = N5wAlign::End;
    AddSlots(Guns, "Button2_", 8, "step2");
    AddSlots(Launchers, "Button0_", 8, "step2");
    AddSlots(Torpedoes, "Button1_", 4, "step1");
    readiness = build.AddProgressBar("pb_secondary_");
}

// A row, with a gap in its middle when the layout has one. Launchers may have a second row: then both fill
// from their ends to the middle, as such things hang below wings.
void WeaponWindow::AddSlots(Group group, const std::string& prefix, int count, const char* gapKey) {
    // A group that the layout lacks keeps an empty list of slots. Refresh and FindGroup rely on
    // that.
    MenuLayout& layout = build.layout;
    if (!layout.HasElement(prefix))
        return;
    const N5wStateTextures looks = {.normal = build.GetTexture(prefix + "Texture_out"),
                                    .focused = build.GetTexture(prefix + "Texture_ovr"),
                                    .pressed = build.GetTexture(prefix + "Texture_dwn"),
                                    .focusedPressed = build.GetTexture(prefix + "Texture_prs"),
                                    .disabled = build.GetTexture(prefix + "Texture_hid")};
    const N5wRectangle part = layout.GetTextureRectangle(prefix, looks.normal),
                       first = build.PlaceOnPixels(prefix, part, looks.normal);
    // The layout measures the wide step across the middle, which includes an ordinary one. With a
    // step of 20 and a wide one of 50 the gap is 30, so of eight columns the fifth begins at 80 +
    // 30 = 110.
    const float step = layout.GetWidth(prefix, "step0"),
                gap = layout.Has(prefix + gapKey) ? layout.GetWidth(prefix, gapKey) - step : 0;
    const bool hasTwoRows = group == Launchers && layout.Has(prefix + "step1");
    const float down = hasTwoRows ? layout.GetHeight(prefix, "step1") : 0;
    for (int i = 0; i < (hasTwoRows ? 2 * count : count); ++i) {
        // Numbers 0 to 7 are the upper row and 8 to 15 the lower one. So the first launchers go to
        // the upper left, upper right, lower left and lower right end, and the last to the middle.
        // The table is made for rows of eight.
        static constexpr int fromTheEnds[] = {0, 7, 8, 15, 1, 6, 9, 14, 2, 5, 10, 13, 3, 4, 11, 12};
        const int at = hasTwoRows ? fromTheEnds[i] : i, column = at % count;
        const float x = step * static_cast<float>(column) + (column >= count / 2 ? gap : 0),
                    y = at >= count ? down : 0;
        auto* slot = new N5wTextureWindow(
            0, "Button", {first.left + x, first.right + x, first.top + y, first.bottom + y}, part, looks);
        // The parent gets the window; the list beside it keeps only a plain pointer, in the order
        // of filling.
        build.parent.AddChild(slot);
        slots[group].push_back(slot);
    }
}

// The store is left/most, as 3/8, when the weapon's type knows how much it holds, else just what
// is left. A weapon without ammunition shows the ship's energy for weapons, with the fraction cut:
// 0.757 gives 75%. No weapon empties both texts.
void WeaponWindow::ShowChosen(const Weapon* weapon, N5wText& name, N5wText& store) const {
    const dmWeaponInfo* const type = weapon ? weapon->GetInfo() : nullptr;
    name.SetText(type ? type->ShortName.View() : std::string_view());
    if (!weapon)
        store.SetText("");
    else if (weapon->UsesAmmo() && type && type->NumberMissiles > 0)
        store.SetText(std::to_string(weapon->GetAmmo()) + "/" + std::to_string(type->NumberMissiles));
    else if (weapon->UsesAmmo())
        store.SetText(std::to_string(weapon->GetAmmo()));
    else
        store.SetText(std::to_string(static_cast<int>(game.playerShip->GetWeaponEnergyRatio() * 100)) + "%");
}

// The last one is the next to go.
void WeaponWindow::ShowTorpedoes(const Weapon& launcher) const {
    // With three left in a row of four, the first three slots are lit, and the third is the chosen
    // one if the launcher is activated. The fourth keeps the state NoWeapon that Refresh has given
    // it.
    const auto left = static_cast<std::size_t>(std::max(launcher.GetAmmo(), 0));
    const std::vector<N5wTextureWindow*>& row = slots[Torpedoes];
    for (std::size_t i = 0; i < std::min(left, row.size()); ++i)
        row[i]->state = !launcher.IsEnabled()                     ? Broken
                        : i + 1 == left && launcher.IsActivated() ? Chosen
                                                                  : Ready;
}

// Where the layout has no slots for torpedoes, they stand among the launchers, so they are still
// shown.
WeaponWindow::Group WeaponWindow::FindGroup(const Weapon& weapon) const {
    const bool isTorpedo = !slots[Torpedoes].empty() && dynamic_cast<const Torpedo*>(&weapon);
    return weapon.kind == Weapon::Primary ? Guns : isTorpedo ? Torpedoes : Launchers;
}

void WeaponWindow::Refresh(float) {
    // The loop below touches only the slots it has a weapon for, so those of weapons lost since
    // the last call must be cleared first.
    for (const std::vector<N5wTextureWindow*>& group : slots)
        for (N5wTextureWindow* slot : group)
            slot->state = NoWeapon;
    const Weapons& weapons = game.playerShip->GetWeapons();
    const Weapon* chosen[2] = {};
    std::size_t shown[GroupCount] = {};
    for (int i = 0; i < weapons.Count(); ++i) {
        const Weapon& weapon = weapons[i];
        // This has to come before chosen is used: its two places are for the primary and the
        // secondary kind only.
        if (weapon.kind == Weapon::Special || (weapon.GetInfo() && weapon.GetInfo()->HudIgnore))
            continue;
        // Of several activated weapons of a kind, the first gives its name to the window.
        if (!chosen[weapon.kind] && weapon.IsActivated())
            chosen[weapon.kind] = &weapon;
        // Each group has its own counter, so guns and launchers may be mixed in the ship's list.
        // Weapons beyond the last slot of their group are not shown.
        const Group group = FindGroup(weapon);
        if (group == Torpedoes)
            ShowTorpedoes(weapon);
        else if (shown[group] < slots[group].size())
            slots[group][shown[group]++]->state = GetSlotState(weapon);
    }
    ShowChosen(chosen[Weapon::Primary], *primaryName, *primaryStore);
    ShowChosen(chosen[Weapon::Secondary], *secondaryName, *secondaryStore);
    readiness->value = chosen[Weapon::Secondary] ? chosen[Weapon::Secondary]->GetReadiness() : 0;
}
