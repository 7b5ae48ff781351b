/*
 * Works out which lamps are lit for the pilot at this moment. FindLitLamps builds a table of
 * conditions from the ship's state, keeps the rows that hold in their order, and puts the damage
 * last. Its helpers choose the texts for the autopilot, a launcher that refuses and broken
 * systems; they give identifiers of the string table, except for NameDamage, which gives finished
 * text. Nothing is kept between calls.
 */
#include "player/ship_lamps.h"

#include "ai/ai_ship.h"
#include "engine/core/string_table.h"
#include "engine/render/device.h"
#include "game/input/action_bindings.h"
#include "game/running_game.h"
#include "player/ship_tarn.h"
#include "ships/ship.h"
#include "weaponry/launcher.h"
#include "weaponry/weapons.h"

#include <algorithm>
#include <cmath>
#include <string_view>

namespace {

// Alarm and AlarmOff differ only in the last argument; FindLitLamps swaps them to make a lamp
// blink.
constexpr DWORD Plain = DevMakeColor(150, 245, 255, 230), Alarm = DevMakeColor(255, 90, 60, 255),
                AlarmOff = DevMakeColor(255, 90, 60, 90);

struct PilotLamp {
    const char* text;
    int picture;
};
PilotLamp GetPilotLamp(const AIShip& pilot) {
    // This runs even when there is no task. The general autopilot text then comes out, but
    // FindLitLamps lights that lamp only while there are tasks.
    const AIShipTask* const task = pilot.GetTask(0);
    const std::string_view name = task ? task->GetTypeName() : "";
    if (name == "Dock" || name == "LandOnPort")
        return {"hud_lamp_docking", 1};
    if (name == "LandOnObject")
        return {"hud_lamp_landing", 1};
    // Tasks without a text of their own share the general one; FlyIntoGate still gets the same
    // picture as docking.
    return name == "Fly" ? PilotLamp{"hud_lamp_course", 2}
                         : PilotLamp{"hud_lamp_autopilot", name == "FlyIntoGate" ? 1 : 0};
}

// Smoke says that something is damaged, this what it is: what is broken, or the part that is worst off.
// Empty when all is well.
std::string NameDamage(const ShipTarn& ship) {
    struct System {
        // Both ends are included; equal ones stand for a single system.
        int first, last;
        const char* name;
    };
    static constexpr System systems[] = {// by how much a fight suffers
                                         {PlanetaryEngines, PlanetaryEngines, "hud_system_planetary"},
                                         {FirstManoeuvreEngine, LastNamedSystem, "hud_system_manoeuvres"},
                                         {AutopilotSystem, AutopilotSystem, "hud_menu_orders"},
                                         {EnergySystem, EnergySystem, "hud_system_energy"},
                                         {FuelSystem, FuelSystem, "hud_system_fuel"},
                                         {OrbitalEngines, OrbitalEngines, "hud_system_orbital"},
                                         {NavigationSystem, NavigationSystem, "hud_system_navigation"},
                                         {ShassiSystem, ShassiSystem, "hud_system_gear"},
                                         {LifeSystem, LifeSystem, "hud_system_life"}};
    std::vector<const char*> broken;
    const char* worst = nullptr;
    float most = 0;
    for (const auto& [first, last, name] : systems)
        for (int system = first; system <= last; ++system) {
            const float damage = ship.GetSystemArmourDamage(system);
            // The first broken system ends its row, so a group such as the manoeuvre engines is
            // named once, however many of them fail.
            if (!ship.IsSystemWorking(system)) {
                broken.push_back(name);
                break;
            }
            // The >= lets a smoking system pass even with damage 0, and gives a tie to the later
            // one: of 0.6, 0.6 and 0.55 the second is named.
            if (damage >= most && (damage > 0.5f || ship.IsSystemSmoking(system))) {
                worst = name;
                most = damage;
            }
        }
    // The part that is worst off counts only when nothing is broken outright.
    if (broken.empty())
        return worst ? FillIn(Localise("hud_lamp_damaged"), Localise(worst)) : "";
    constexpr std::size_t named = 3; // the others would need the whole width of the picture
    std::string names;
    for (std::size_t i = 0; i < std::min(broken.size(), named); ++i)
        names += (i > 0 ? ", " : "") + std::string(Localise(broken[i]));
    // With five broken rows, three are named and the number 2 goes into this text.
    if (broken.size() > named)
        names += " " + FillIn(Localise("hud_lamp_more_broken"), std::to_string(broken.size() - named));
    return FillIn(Localise("hud_lamp_broken"), names);
}

const char* NameRefusal(Launcher::Refusal refusal) {
    switch (refusal) {
    case Launcher::Refusal::None:
        return nullptr;
    case Launcher::Refusal::NoTarget:
        return "hud_lamp_no_target";
    case Launcher::Refusal::TooFar:
        return "hud_lamp_too_far";
    case Launcher::Refusal::NoLock:
        return "hud_lamp_no_lock";
    case Launcher::Refusal::NoEnemy:
        return "hud_lamp_no_enemy";
    case Launcher::Refusal::Behind:
        return "hud_lamp_behind";
    case Launcher::Refusal::TooMany:
        return "hud_lamp_too_many";
    case Launcher::Refusal::NoGround:
        return "hud_lamp_no_ground";
    case Launcher::Refusal::TooHigh:
        return "hud_lamp_too_high";
    }
    // Reached only by a value that has no case above.
    return nullptr;
}

// Why the chosen launcher has just refused; null when it hasn't.
const char* FindRefusal(const ShipTarn& ship) {
    const Weapon* const chosen = ship.triggers.GetLauncher();
    // Tested before the cast, so the lamp for a broken launcher also covers a chosen weapon that
    // is not a Launcher.
    if (chosen && !chosen->IsEnabled())
        return ship.triggers.IsLaunching() ? "hud_lamp_launcher_broken" : nullptr;
    // Null also when nothing is chosen, since a dynamic_cast of a null pointer gives null.
    const auto* const launcher = dynamic_cast<const Launcher*>(chosen);
    return launcher ? NameRefusal(launcher->GetRefusal()) : nullptr;
}

} // namespace

std::vector<ShipLamp> FindLitLamps(const ShipTarn& ship) {
    constexpr float lowFuel = 0.1f;
    const AIShip& ai = ship.GetAI();
    const PilotLamp pilot = GetPilotLamp(ai);
    const char* const refusal = FindRefusal(ship);
    const double time = ship.app.clock.gameTime;
    // Goes by the fraction of the game time: 12.3 gives Alarm, 12.7 gives AlarmOff. Lamps that
    // blink do so together, and stand still when that clock does.
    const DWORD blinking = time - std::floor(time) < 0.5 ? Alarm : AlarmOff; // once a second
    // The order of the rows is the order of the lamps. A picture is -1 or below LampPictureCount,
    // so a new one means raising that too.
    const struct {
        bool lit;
        const char* text; // an identifier of the string table
        DWORD colour;
        int picture;
    } lamps[] = {{ship.warnings.IsAlarmed(), "hud_lamp_attack", blinking, 3},
                 {ship.HasBurningFire(), "hud_lamp_fire", Alarm, 4},
                 {ship.warnings.IsHot(), "hud_lamp_heat", blinking, -1},
                 {ship.GetFuel() < lowFuel, "hud_lamp_fuel", blinking, 10},
                 {refusal != nullptr, refusal, Alarm, 11},
                 {ship.warnings.IsInOwnBlast(), "hud_lamp_blast", Alarm, -1},
                 {ai.GetTaskCount() > 0, pilot.text, Plain, pilot.picture},
                 {ship.GetCollidable() != nullptr, "hud_lamp_landed", Plain, 9},
                 {ship.GetGearPosition() < 1, "hud_lamp_gear", Plain, 5},
                 {ship.IsShieldOn(), "hud_lamp_shield", Plain, 7},
                 {ship.IsStealthed(), "hud_lamp_stealth", Plain, 12},
                 {ship.GetWeapons().fireAllPrimary, "hud_lamp_all_guns", Plain, 6},
                 {ship.GetEngine(FwdOrbital).GetThrustFraction() > 0, "hud_lamp_orbital", Plain, 8}};
    std::vector<ShipLamp> lit;
    // Only lit rows reach Localise. The row of the refusal relies on this, as its text is null
    // while nothing is refused.
    for (const auto& [isLit, text, colour, picture] : lamps)
        if (isLit)
            lit.push_back({ship.app.actionBindings->NameInputsOnButton(Localise(text)), colour, picture});
    // This text is already localised, so it is passed on as it is.
    if (const std::string damage = NameDamage(ship); !damage.empty())
        lit.push_back({damage, Alarm, -1, true});
    return lit;
}
