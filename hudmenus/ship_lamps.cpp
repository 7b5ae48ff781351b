/*
 * Asks the ship for its state and lists the lamps that are lit at this moment. Nothing is kept
 * between calls: even the blinking comes from the clock. The order of the table in FindLitLamps is
 * the order of the result, with the alarms before the plain lamps. The texts handed out are
 * already localised and have passed through the action bindings.
 */
#include "hudmenus/ship_lamps.h"

#include "app/game_app.h"
#include "app/input/action_bindings.h"
#include "engine/core/string_table.h"
#include "engine/render/device.h"
#include "platform/clock.h"
#include "player/ship_tarn.h"
#include "ships/ship_parts.h"
#include "weaponry/launcher.h"

#include <algorithm>
#include <string_view>

namespace {

constexpr DWORD Plain = DevMakeColor(150, 245, 255, 230), Alarm = DevMakeColor(255, 90, 60, 255),
                AlarmOff = DevMakeColor(255, 90, 60, 90);

// Only the first task counts. No task, or one whose type name matches none of these, gives the
// general autopilot text. The table in FindLitLamps calls this even when the lamp is not lit, so
// it has to bear an empty task list.
const char* GetPilotText(const AIShip& pilot) {
    static constexpr std::string_view docking[] = {"Dock", "FlyIntoGate", "LandOnPort"};
    const AIShipTask* const task = pilot.GetTask(0);
    const std::string_view name = task ? task->GetTypeName() : "";
    const bool docks = std::ranges::find(docking, name) != std::end(docking);
    return docks ? "hud_lamp_docking" : name == "Fly" ? "hud_lamp_course" : "hud_lamp_autopilot";
}

// Without a lock, say.
bool IsRefused(const Weapons& weapons) {
    for (int i = 0; i < weapons.Count(); ++i)
        if (weapons[i].kind == Weapon::Secondary && weapons[i].IsActivated())
            return weapons[i].GetState() == Launcher::Refused;
    return false;
}

} // namespace

std::vector<ShipLamp> FindLitLamps(const ShipTarn& ship) {
    constexpr float lowFuel = 0.1f;
    constexpr DWORD blink = 250; // milliseconds
    const Ship::Parts& parts = ship.GetParts();
    // The clock is cut into steps of a quarter of a second, dim on even ones and bright on odd
    // ones: 1000 gives step 4 and is dim, 1250 gives step 5 and is bright. All alarms of a call
    // share this colour and so blink together.
    const DWORD alarm = TickCount() / blink % 2 ? Alarm : AlarmOff;
    const struct {
        bool lit;
        const char* text; // an identifier of the string table
        DWORD colour;
    } lamps[] = {{ship.warnings.IsAlarmed(), "hud_lamp_attack", alarm},
                 {ship.HasBurningFire(), "hud_lamp_fire", alarm},
                 {ship.warnings.IsHot(), "hud_lamp_heat", alarm},
                 {ship.GetFuel() < lowFuel, "hud_lamp_fuel", alarm},
                 {IsRefused(parts.weapons), "hud_lamp_refused", alarm},
                 {parts.pilot.GetTaskCount() > 0, GetPilotText(parts.pilot), Plain},
                 {ship.GetCollidable() != nullptr, "hud_lamp_landed", Plain},
                 {ship.GetGearPosition() < 1, "hud_lamp_gear", Plain},
                 {ship.IsShieldOn(), "hud_lamp_shield", Plain},
                 {ship.IsStealthed(), "hud_lamp_stealth", Plain},
                 {parts.weapons.fireAllPrimary, "hud_lamp_all_guns", Plain},
                 {ship.GetEngine(FwdOrbital).GetThrustFraction() > 0, "hud_lamp_orbital", Plain}};
    // Lamps that are not lit leave no gap, so a lamp's index in the result says nothing about
    // which one it is.
    std::vector<ShipLamp> lit;
    for (const auto& [isLit, text, colour] : lamps)
        if (isLit)
            lit.push_back({ship.app.actionBindings->NameInputsOnButton(Localise(text)), colour});
    return lit;
}
