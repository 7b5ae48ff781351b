#include "hudmenus/ship_windows.h"

#include "engine/core/string_table.h"
#include "game/menu_commands.h"
#include "game/running_game.h"
#include "hudmenus/flight_menu.h"
#include "player/ship_tarn.h"
#include "weaponry/weapons.h"

#include <algorithm>

// ---- Systems

namespace {

constexpr int ShownSystems[] = {LifeSystem,     NavigationSystem, EnergySystem,
                                OrbitalEngines, PlanetaryEngines, FuelSystem};

// From red through yellow to green.
void ShowValue(N5wProgressBar& bar, float value) {
    value = std::clamp(value, 0.0f, 1.0f);
    const auto part = [](float colour) { return static_cast<DWORD>(std::min(colour, 1.0f) * 255); };
    bar.value = value;
    bar.bar.material = N5wMakeMaterial(DevMakeColor(part(2 - 2 * value), part(2 * value), 0, 255));
}

} // namespace

ShipStateWindow::ShipStateWindow(FlightMenu& menu)
    : MenuDrawer(menu, "info_menu", HudCommand::ToggleShipState) {
    const float step = build.layout.GetHeight("progress_bars_", "step");
    for (std::size_t i = 0; i < std::size(ShownSystems); ++i) {
        const float down = step * static_cast<float>(i);
        const auto stepDown = [&](N5wWindow& window) {
            N5wRectangle place = window.GetRectangle();
            window.SetRectangle({place.left, place.right, place.top + down, place.bottom + down});
        };
        for (const char* groove : {"panel0_", "panel1_"})
            stepDown(*build.AddPanel("DamageMenuWindow", groove));
        const Row row{build.AddProgressBar("panel0_progress_bar0_"),
                      build.AddProgressBar("panel0_progress_bar1_"),
                      build.AddText("text_broken_", "text_broken")};
        stepDown(*row.energy);
        stepDown(*row.armour);
        stepDown(*row.broken);
        row.broken->colour = DevMakeColor(255, 90, 70, 255);
        stepDown(*build.AddText("text0_", Numbered("text%d_text", static_cast<int>(i))));
        rows.push_back(row);
    }
    build.AddPanel("DamageMenuWindow", "panel2_");
    build.AddText("heat_", "heat_text");
    heat = build.AddProgressBar("panel1_progress_bar_");
}

void ShipStateWindow::Refresh(float seconds) {
    MenuDrawer::Refresh(seconds);
    const ShipTarn& ship = *game.playerShip;
    for (std::size_t i = 0; i < rows.size(); ++i) {
        const float energy = 1 - ship.GetSystemEnergyDamage(ShownSystems[i]),
                    armour = 1 - ship.GetSystemArmourDamage(ShownSystems[i]);
        ShowValue(*rows[i].energy, energy);
        ShowValue(*rows[i].armour, armour);
        const bool isBroken = std::max(energy, armour) < 0.00001f;
        isBroken ? rows[i].broken->Show() : rows[i].broken->Hide();
    }
    const float danger = std::clamp(ship.GetAtmosphereHeat(), 0.0f, 1.0f);
    ShowValue(*heat, 1 - danger);
    heat->value = danger;
}

// ---- Weapons

namespace {

enum SlotState : DWORD { Ready = 0, Chosen = 1, Empty = 2, Broken = 3, NoWeapon = 4 };

SlotState GetSlotState(const Weapon& weapon) {
    if (weapon.UsesAmmo() && weapon.GetAmmo() == 0)
        return Empty;
    return !weapon.IsEnabled() ? Broken : weapon.IsActivated() ? Chosen : Ready;
}

} // namespace

WeaponWindow::WeaponWindow(FlightMenu& menu)
    : MenuWindow(menu, "weapons_primary_menu")
    , primaryName(build.AddText("text1_"))
    , primaryStore(build.AddText("text2_"))
    , secondaryName(build.AddText("text3_"))
    , secondaryStore(build.AddText("text4_")) {
    primaryStore->horizontal = secondaryStore->horizontal = N5wAlign::End;
    constexpr int slotCount = 8;
    for (int kind : {Weapon::Primary, Weapon::Secondary}) {
        const std::string prefix = Numbered("Button%d_", kind);
        const N5wStateTextures looks = {.normal = build.GetTexture(prefix + "Texture_out"),
                                        .focused = build.GetTexture(prefix + "Texture_ovr"),
                                        .pressed = build.GetTexture(prefix + "Texture_dwn"),
                                        .focusedPressed = build.GetTexture(prefix + "Texture_prs"),
                                        .disabled = build.GetTexture(prefix + "Texture_hid")};
        const N5wRectangle part = build.layout.GetTextureRectangle(prefix, looks.normal);
        N5wRectangle place = build.PlaceOnPixels(prefix, part, looks.normal);
        const float step = build.layout.GetWidth(prefix, "step0");
        for (int i = 0; i < slotCount; ++i) {
            auto* slot = new N5wTextureWindow(0, "Button", place, part, looks);
            build.parent.AddChild(slot);
            slots[kind].push_back(slot);
            place.left += step;
            place.right += step;
        }
    }
    build.AddPanel("WeaponSecondaryMenu", "secondary_");
    readiness = build.AddProgressBar("pb_secondary_");
}

void WeaponWindow::ShowChosen(const Weapon* weapon, N5wText& name, N5wText& store) const {
    const dmWeaponInfo* const type = weapon ? weapon->GetInfo() : nullptr;
    name.SetText(type ? type->Name.View() : std::string_view());
    if (!weapon)
        store.SetText("");
    else if (weapon->UsesAmmo())
        store.SetText(std::to_string(weapon->GetAmmo()));
    else
        store.SetText(std::to_string(static_cast<int>(game.playerShip->GetWeaponEnergyRatio() * 100)) + " %");
}

void WeaponWindow::Refresh(float) {
    const Weapons& weapons = game.playerShip->GetWeapons();
    const Weapon* chosen[2] = {};
    std::size_t shown[2] = {};
    for (int i = 0; i < weapons.Count(); ++i) {
        const Weapon& weapon = weapons[i];
        if (weapon.kind == Weapon::Special || (weapon.GetInfo() && weapon.GetInfo()->HudIgnore))
            continue;
        if (!chosen[weapon.kind] && weapon.IsActivated())
            chosen[weapon.kind] = &weapon;
        if (shown[weapon.kind] < slots[weapon.kind].size())
            slots[weapon.kind][shown[weapon.kind]++]->state = GetSlotState(weapon);
    }
    for (std::size_t kind = 0; kind < std::size(slots); ++kind)
        for (std::size_t i = shown[kind]; i < slots[kind].size(); ++i)
            slots[kind][i]->state = NoWeapon;
    ShowChosen(chosen[Weapon::Primary], *primaryName, *primaryStore);
    ShowChosen(chosen[Weapon::Secondary], *secondaryName, *secondaryStore);
    readiness->value = chosen[Weapon::Secondary] ? chosen[Weapon::Secondary]->GetReadiness() : 0;
}
