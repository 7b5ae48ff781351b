/*
 * Turns what happens to a ship into messages spoken by the on-board computer and lines on the
 * scenario's pager. The handlers choose a message or text and, where it tells of a state, a
 * condition that says whether it still holds. Say and AddToPager pass that condition through
 * WhileHere, so that it turns false once the ship is gone. The computer, the scenario and the key
 * bindings may each be absent; then that output is left out or the text goes out as it stands.
 */
#include "player/speaking_ship.h"

#include "ai/ai_ship.h"
#include "engine/core/string_table.h"
#include "game/input/action_bindings.h"
#include "game/running_game.h"
#include "objects/artificial_object.h"
#include "objects/object_reference.h"
#include "objects/scenario.h"
#include "ships/ship_docking.h"
#include "stations/station_kinds.h"
#include "weaponry/weapon.h"
#include "weaponry/weapons.h"
#include "world/location_object.h"
#include "world/selection.h"
#include "world/ship.h"
#include "world/weapon_info.h"

#include <algorithm>
#include <optional>
#include <string_view>

SpeakingShip::SpeakingShip(RunningGame& game)
    : Ship(game)
    , app(game) {}

// What a message tells of, and whether that is on or off then; none for what has happened.
SpeakingShip::Condition SpeakingShip::FindState(Message message) const {
    using Computer = OnBoardComputer;
    // Each pair shares one test. With the shield on, ShieldOn holds, while ShieldOff expects
    // false, gets true and so no longer holds.
    static constexpr struct {
        Message on, off;
        bool (*isOn)(const SpeakingShip& ship);
    } states[] = {
        {Computer::ShieldOn, Computer::ShieldOff, [](auto& ship) { return ship.IsShieldOn(); }},
        {Computer::StealthOn, Computer::StealthOff, [](auto& ship) { return ship.IsStealthed(); }},
        {Computer::ShassiOn, Computer::ShassiOff, [](auto& ship) { return ship.IsGearLowered(); }},
        {Computer::AutopilotOn, Computer::AutopilotOff, [](auto& ship) { return !ship.GetAI().IsIdle(); }}};
    // The condition holds a bare pointer to the ship, so it must not leave this class without
    // WhileHere round it.
    for (const auto& [on, off, isOn] : states)
        if (message == on || message == off)
            return [this, isOn, expected = message == on] { return isOn(*this) == expected; };
    // Relies on the fire messages standing together in the enumeration. They share one test, so
    // each of them holds as long as anything burns.
    if (message >= Computer::FineInEngines && message <= Computer::FireInFuelLine)
        return [this] { return HasBurningFire(); };
    return {};
}

// A condition given by the caller goes before the one FindState knows for the message.
void SpeakingShip::Say(Message message, const Condition& isTrue) const {
    if (app.onBoardComputer)
        app.onBoardComputer->Say(message, WhileHere(isTrue ? isTrue : FindState(message)));
}

// False without a computer too, so pager texts that ask here first are then left out as well.
bool SpeakingShip::CanSay(Message message) const {
    return app.onBoardComputer && app.onBoardComputer->CanSay(message);
}

static std::string WithInputs(const RunningGame& app, const char* textId) {
    const std::string text = Localise(textId);
    return app.actionBindings ? app.actionBindings->NameInputs(text) : text;
}

void SpeakingShip::AddToPager(std::string_view text, const Condition& isTrue) const {
    if (app.scenario)
        app.scenario->pager.Add(text, Pager::News, WhileHere(isTrue));
}

// An empty condition must stay empty: wrapped, it would look like a real one and throw when
// called.
SpeakingShip::Condition SpeakingShip::WhileHere(const Condition& isTrue) const {
    if (!isTrue)
        return {};
    // The weak reference is tested first, because the inner condition mostly uses the bare pointer
    // to the ship.
    return [ship = WeakReference<const SpeakingShip>(this), isTrue] { return ship && isTrue(); };
}

void SpeakingShip::ShowOnPager(const char* textId, const Condition& isTrue) const {
    AddToPager(WithInputs(app, textId), isTrue);
}

void SpeakingShip::Answer(const char* textId) const {
    if (app.scenario)
        app.scenario->pager.AddAtOnce(WithInputs(app, textId));
}

void SpeakingShip::ShowDanger(const char* textId) const {
    if (app.scenario)
        app.scenario->pager.Warn(WithInputs(app, textId));
}

// ---- What breaks

namespace {

// What he does without as long as one of these systems doesn't work.
struct Break {
    // Both ends belong to the range; a row for a single system has the same one twice.
    int first, last;
    std::optional<OnBoardComputer::Message> message;
    // Null where the computer only speaks.
    const char* textId;
};
// Rows must stay in rising order of their last system, since OnSystemDamaged finds them by binary
// search.
constexpr Break Breaks[] = {
    {EnergySystem, EnergySystem, OnBoardComputer::ShieldDamaged, "pager_broken_energy"},
    {FuelSystem, FuelSystem, OnBoardComputer::BoosterDamaged, "pager_broken_fuel"},
    {AutopilotSystem, AutopilotSystem, {}, "pager_onAutopilotDamaged"},
    {NavigationSystem, NavigationSystem, OnBoardComputer::RadarDamaged, "pager_broken_navigation"},
    {LifeSystem, LifeSystem, OnBoardComputer::DamageLifeSystem, nullptr},
    {ShassiSystem, ShassiSystem, OnBoardComputer::ShassiDamaged, "pager_broken_gear"},
    {OrbitalEngines, OrbitalEngines, OnBoardComputer::DamageOrbitalEngines, "pager_broken_orbital"},
    {PlanetaryEngines, PlanetaryEngines, OnBoardComputer::DamagePlanetaryEngines, "pager_broken_planetary"},
    {FirstManoeuvreEngine, LastNamedSystem, OnBoardComputer::DamageOrientEngines, "pager_broken_manoeuvres"},
};

} // namespace

void SpeakingShip::OnSystemDamaged(int system) {
    // Finds the first row whose last system isn't below this one. Any of the manoeuvre engines
    // thus leads to the last row, as all rows before it end lower.
    const Break& found = *std::ranges::lower_bound(Breaks, system, {}, &Break::last);
    // Holds until every system of the row works again: with two manoeuvre engines broken, mending
    // one doesn't end the message.
    const auto isBroken = [this, found] {
        int next = found.first;
        while (next <= found.last && IsSystemWorking(next))
            ++next;
        return next <= found.last;
    };
    // In arcade mode broken manoeuvre engines are still spoken of, but get no line on the pager.
    const bool isMissed = found.first != FirstManoeuvreEngine || GetPhysicsMode() != PhysicsMode::Arcade;
    // CanSay has to be asked before Say below, which changes its answer. A row without a message
    // has nothing to ask and is shown each time.
    if (found.textId && isMissed && (!found.message || CanSay(*found.message))) // once for each break
        ShowOnPager(found.textId, isBroken);
    if (found.message)
        Say(*found.message, isBroken);
}

void SpeakingShip::OnWeaponDamaged(const Weapon& weapon) {
    const dmWeaponInfo* const type = weapon.GetInfo();
    const ShipWeapon* const slot = weapon.GetSlot();
    if (!type || !slot)
        return;
    // Looks the port up again instead of keeping the weapon, which may be gone by then. An empty
    // port, another type or a working weapon ends the text.
    const auto isStillBroken = [this, type, port = slot->PortNumber] {
        const Weapon* const now = GetWeapons().FindByDescription(port); // he may have bought another one
        return now && now->GetInfo() == type && !now->IsEnabled();
    };
    const char* const text = weapon.kind == Weapon::Secondary ? "pager_broken_launcher" : "pager_broken_gun";
    AddToPager(FillIn(Localise(text), type->ShortName.CharPtr()), isStillBroken);
}

// At once: whoever has found it himself would read it too late.
void SpeakingShip::ShowWayOut(const char* textId, int action) const {
    // Without a name for the key the advice would be of no use, so nothing is shown.
    const char* const input = app.actionBindings ? app.actionBindings->GetInputName(action) : nullptr;
    if (input && app.scenario)
        app.scenario->pager.AddAtOnce(FillIn(Localise(textId), input));
}

// It may cool down and heat up again and again.
void SpeakingShip::OnOverheatDanger() {
    // The warning appears only when the computer may speak again, which keeps it from flickering
    // with the heat. It must be asked before Say.
    if (CanSay(OnBoardComputer::DangerOverheating))
        ShowDanger("pager_heat_danger");
    Say(OnBoardComputer::DangerOverheating);
}

// ---- Stations

void SpeakingShip::ShowOf(const Exterior& station, const char* textId, const Condition& isTrue) const {
    // A station without a record has no name to fill in and is passed over.
    if (const dmLocationObject* record = station.GetDescription())
        AddToPager(FillIn(Localise(textId), record->Name.CharPtr()), isTrue);
}

// Compares only the station's address, so a condition may call it without touching the station
// itself.
bool SpeakingShip::IsFreeToDock(const Exterior& station) const {
    const ShipDocking& docking = GetDocking();
    return docking.GetSite() == &station && !docking.HoldsShip() && !docking.IsLeaving();
}

void SpeakingShip::OnStationNear(const Exterior& station) {
    const dmLocationObject *const record = station.GetDescription(), *const target = GetSelectedWorldObject();
    const AIShipTask* const task = GetAI().GetTask(0);
    // With the station itself selected only a "Dock" task counts as flown; with another target or
    // none, any task does.
    const bool isHunting = target && target->Hostility == Enemy,
               isFlown = task && (target != record || std::string_view(task->GetTypeName()) == "Dock");
    if (record && !isHunting && !isFlown) // past it, or in
        ShowOf(station, "pager_docking_near", [this, &station] { return IsFreeToDock(station); });
}

void SpeakingShip::OnWayTaken(const Exterior& station) {
    // Held weakly, as here the station is asked without first checking that it is still the
    // docking site.
    ShowOf(station, "pager_docking_taken", [this, taken = WeakReference<const Exterior>(&station)] {
        return taken && !taken->IsFreeFor(*this);
    });
}

void SpeakingShip::OnWayFree(const Exterior& station) {
    // The order matters: the station is only asked while it is still the ship's docking site.
    ShowOf(station, "pager_docking_free",
           [this, &station] { return IsFreeToDock(station) && station.IsFreeFor(*this); });
}

void SpeakingShip::OnDockingRefused(DockingFault fault) {
    // Whatever the chain doesn't name is shown as turning, so a new kind of fault needs a line of
    // its own here.
    ShowOnPager(fault == DockingFault::LeftOut       ? "pager_docking_left_out"
                : fault == DockingFault::TooFast     ? "pager_docking_too_fast"
                : fault == DockingFault::NotStraight ? "pager_docking_not_straight"
                : fault == DockingFault::TiltedLeft  ? "pager_docking_tilted_left"
                : fault == DockingFault::TiltedRight ? "pager_docking_tilted_right"
                : fault == DockingFault::TooSlow     ? "pager_docking_too_slow"
                                                     : "pager_docking_turning",
                [this] { return GetDocking().GetCheckPoint() <= 0; }); // until he starts again
}

void SpeakingShip::OnDockingStarted() {
    ShowOnPager("pager_docking_started", [this] { return GetDocking().IsOnItsWay(); });
}

void SpeakingShip::OnWaitingInDock() { ShowWayOut("pager_docked", Action::Engine_Fwd); }
// A working autopilot takes off without being asked; otherwise the pager names the key for it.
void SpeakingShip::OnWaitingOnPad() {
    if (IsSystemWorking(AutopilotSystem))
        GetAI().AddTask("TakeOff");
    else
        ShowWayOut("pager_on_pad", Action::Up);
}

// ---- The autopilot

// A reflex, and getting out of the way, are over before anybody could say so.
void SpeakingShip::OnAutopilotEngaged() {
    const AIShipTask* task = GetAI().GetTask(0);
    // Being engaged without any task is announced like an order.
    if (!task || (!task->IsRefusable() && std::string_view(task->GetTypeName()) != "BreakUp")) {
        Say(OnBoardComputer::AutopilotOn);
        // Set only for what was announced; OnOrdersDone measures from here how long the order
        // lasted.
        engagedAt = app.clock.gameTime;
    }
    Ship::OnAutopilotEngaged();
}

// It has let go by itself. What stands on the ground has no dock that takes him in.
void SpeakingShip::OnOrdersDone() {
    // Either says that the autopilot is off or, close above a target on the ground, tells how
    // things stand for landing there.
    constexpr double near = 5000; // metres
    const dmLocationObject* const target = GetSelectedWorldObject();
    // Stays null without a target, without a live object for it, or when that is of another kind;
    // all three lead to the plain text.
    const auto* const object =
        target ? dynamic_cast<const ArtificialObject*>(FindObjectByDescription(*target)) : nullptr;
    if (GetCollidable() || GetDocking().HoldsShip())
        return;
    const dmShip* const record = GetShipRecord();
    // An order to a point has nothing to do with the selected target, even if that happens to be
    // near.
    const bool wasElsewhere = record && !record->AI.IsEmpty() && record->AI[0].Type == "Fly"; // to a point
    if (wasElsewhere || !IsSystemWorking(AutopilotSystem) || !object || !object->IsOnGround() ||
        (object->GetPosition() - GetPosition()).Length() >= near) {
        constexpr double moment = 1; // second: what ends sooner was refused, and says why
        // Engaged at 100.0 and done at 100.8 shows nothing; done at 101.5 it does.
        if (app.scenario && app.clock.gameTime - engagedAt > moment)
            app.scenario->pager.AddAtOnce(Localise("pager_autopilot_off")); // he may be in a fight
        return;
    }
    // An enemy goes before a landing fault, so above one the lack of air isn't mentioned.
    ShowOnPager(target->Hostility == Enemy                                       ? "pager_above_enemy"
                : GetAI().FindLandingFault() == AIShip::LandingFault::WithoutAir ? "pager_landing_without_air"
                                                                                 : "pager_above_target",
                [this, target] {
                    // The target's record is only compared, never read. Another selection, a new
                    // task or arrival ends the text.
                    return target == GetSelectedWorldObject() && GetAI().GetTaskCount() == 0 &&
                           !GetCollidable() && !GetDocking().HoldsShip();
                });
}

void SpeakingShip::OnAutopilotReleased() {
    Ship::OnAutopilotReleased();
    // FindState gives this message its condition: it no longer holds once the autopilot has a new
    // task.
    if (!GetDocking().IsOnItsWay()) // else the station flies
        Say(OnBoardComputer::AutopilotOff);
}
