/*
 * Turns the player's keys into shots: it keeps which triggers are held, moves the choice from
 * weapon to weapon, and tells the ship's weapons to fire or stop. Hold records a trigger that Fire
 * reads later, together with the sight. OnEmptied likewise leaves a flag, and Change then goes on
 * to the next weapon. What is chosen lives in the activation state of the weapons themselves, so
 * there is no second list to keep in step. LockOn gives the launchers their target from the
 * surroundings passed to it.
 */
#include "player/triggers.h"

#include "game/running_game.h"
#include "objects/multitarget_object.h"
#include "objects/object_reference.h"
#include "player/aimed_part.h"
#include "player/gun_post.h"
#include "player/ship_tarn.h"
#include "player/sight.h"
#include "player/surroundings.h"
#include "weaponry/rockets.h"
#include "weaponry/weapons.h"
#include "world/selection.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace {

// A weapon without a type record still counts as a choice; only a record can take it out.
bool IsChoice(const Weapon& weapon, Weapon::Kind kind) {
    const dmWeaponInfo* type = weapon.GetInfo();
    return weapon.kind == kind && !(type && type->HudIgnore);
}

// The next one that the test accepts, round the list; -1 when there is none but the one to start at.
template <class Test>
int FindNext(int count, int start, int step, Test test) {
    // Adding count before the second remainder keeps backward steps in range: with 4 entries, from
    // 0 by -1, the remainder -1 becomes 3. With steps of 1 or -1 the start itself is left out.
    for (int i = 1; i < count; ++i)
        if (const int at = ((start + i * step) % count + count) % count; test(at))
            return at;
    return -1;
}

} // namespace

// ---- Choosing

bool Triggers::CanChoose() const {
    // In a turret nothing can be chosen: there Fire goes by the tower's index.
    return ship.GetWeapons().Count() > 0 && ship.observerType != ShipTarn::FromTower;
}

void Triggers::ChoosePrimary(int step) {
    if (!CanChoose())
        return;
    Weapons& weapons = ship.GetWeapons();
    std::vector<Weapon*> ports;
    std::vector<Weapon*> chosen;
    for (int i = 0; i < weapons.Count(); ++i) {
        Weapon& weapon = weapons[i];
        if (weapon.port < 0)
            continue;
        // The table is indexed by port and grows as needed. Ports without a weapon stay null,
        // which the steps below must test for. Weapons with a negative port enter neither the
        // table nor the chosen ones.
        ports.resize(std::max(ports.size(), static_cast<std::size_t>(weapon.port) + 1));
        ports[static_cast<std::size_t>(weapon.port)] = &weapon;
        if (weapon.kind == Weapon::Primary && weapon.IsActivated())
            chosen.push_back(&weapon);
    }
    if (chosen.empty())
        return;

    const int count = static_cast<int>(ports.size());
    // Forward starts from the last chosen weapon in the list, backward from the first, so that a
    // pair is stepped over whole: from ports 0 and 1, a step of 1 tries port 2 first.
    const int from = step > 0 ? chosen.back()->port : chosen.front()->port;
    const int next = FindNext(count, from, step, [&](int port) {
        const Weapon* weapon = ports[static_cast<std::size_t>(port)];
        return weapon && IsChoice(*weapon, Weapon::Primary);
    });
    if (next < 0)
        return;
    // Deactivate before activating, for the new pair may overlap the old one: with just two ports,
    // a step on from 1 wraps to 0 and takes 1 as its neighbour again.
    for (Weapon* weapon : chosen)
        weapon->SetActivated(false);
    ports[static_cast<std::size_t>(next)]->SetActivated(true);
    // The neighbour lies in the direction of the step and does not wrap: with 4 ports, reaching
    // port 3 by a step of 1 activates 3 alone.
    const int neighbour = next + step;
    if (neighbour >= 0 && neighbour < count && ports[static_cast<std::size_t>(neighbour)])
        ports[static_cast<std::size_t>(neighbour)]->SetActivated(true);
}

void Triggers::ChooseSecondary(int step) {
    if (!CanChoose())
        return;
    Weapons& weapons = ship.GetWeapons();
    const int count = weapons.Count();
    const auto isChosen = [&](int i) {
        return weapons[i].kind == Weapon::Secondary && weapons[i].IsActivated();
    };
    // Indices run over the whole weapon list, and the tests pick out the secondary ones. Without a
    // chosen one, or without another to go to, nothing changes.
    int chosen = 0;
    while (chosen < count && !isChosen(chosen))
        ++chosen;
    if (chosen == count)
        return;
    const int next =
        FindNext(count, chosen, step, [&](int i) { return IsChoice(weapons[i], Weapon::Secondary); });
    if (next < 0)
        return;
    weapons[chosen].SetActivated(false);
    weapons[next].SetActivated(true);
}

// One or two primary weapons and one secondary one may stay as they are.
void Triggers::ChooseAtStart() {
    Weapons& weapons = ship.GetWeapons();
    const auto count = [&](Weapon::Kind kind) {
        int active = 0;
        for (int i = 0; i < weapons.Count(); ++i)
            active += weapons[i].kind == kind && weapons[i].IsActivated();
        return active;
    };
    const int primaries = count(Weapon::Primary);
    const bool keepsPrimary = primaries == 1 || primaries == 2,
               keepsSecondary = count(Weapon::Secondary) == 1;
    // Special weapons are all switched on, and a kind whose count does not fit is cleared
    // entirely, so that the second pass starts that kind from nothing.
    for (int i = 0; i < weapons.Count(); ++i) {
        Weapon& weapon = weapons[i];
        if (weapon.kind == Weapon::Special)
            weapon.SetActivated(true);
        else if (weapon.kind == Weapon::Primary ? !keepsPrimary : !keepsSecondary)
            weapon.SetActivated(false);
    }
    bool needsPrimary = !keepsPrimary, needsSecondary = !keepsSecondary;
    for (int i = 0; i < weapons.Count(); ++i) {
        // The exchange is reached only for a weapon of the right kind and lowers the flag there,
        // so this runs for the first primary weapon alone.
        if (weapons[i].kind == Weapon::Primary && std::exchange(needsPrimary, false)) {
            weapons[i].SetActivated(true);
            if (i + 1 < weapons.Count())
                weapons[i + 1].SetActivated(true);
        }
        if (weapons[i].kind == Weapon::Secondary && std::exchange(needsSecondary, false))
            weapons[i].SetActivated(true);
    }
}

// ---- Keys

// An empty launcher passes the trigger on.
void Triggers::Hold(Weapon::Kind kind, bool held) {
    (kind == Weapon::Primary ? primary : secondary) = held;
    // Only a press of the secondary trigger goes on from here. The flag stays set after a switch,
    // so the next Fire already addresses the newly chosen launcher.
    if (!secondary || kind != Weapon::Secondary)
        return;
    const Weapons& weapons = ship.GetWeapons();
    for (int i = 0; i < weapons.Count(); ++i) {
        const Weapon& weapon = weapons[i];
        if (weapon.kind == Weapon::Secondary && weapon.IsActivated() && weapon.UsesAmmo() &&
            weapon.GetAmmo() == 0)
            return ChooseSecondary(1);
    }
}

void Triggers::LetGo() {
    primary = secondary = false;
    allLasers = allKinetics = allEnergy = false;
    ship.GetWeapons().StopAll();
}

bool Triggers::FireCounterMissile() {
    Weapons& weapons = ship.GetWeapons();
    for (int i = 0; i < weapons.Count(); ++i) {
        Weapon& weapon = weapons[i];
        if (!weapon.GetInfo() || weapon.GetInfo()->SubType != "CounterMissiles" ||
            (weapon.UsesAmmo() && weapon.GetAmmo() == 0))
            continue;
        // The flag is raised for this one call, and activation is not touched, so the player's
        // choice stays. True tells that a launcher was found, not what Fire did with it.
        weapon.firesUnchosen = true;
        weapon.Fire({});
        weapon.StopFiring();
        weapon.firesUnchosen = false;
        return true;
    }
    return false;
}

void Triggers::LockOn(const std::vector<Candidate>& surroundings) {
    Weapons& weapons = ship.GetWeapons();
    const Sight::Post post = ship.sight.FindPost();
    const bool aimsAtPart = GetAimedPart() != MultitargetObject::None;
    // Screen places run from 0 to 1, so the tests on x and y ask whether the point is within the
    // picture; a depth above 0 puts it ahead. Reach is twice the greatest range of the secondary
    // weapons.
    const auto isInReach = [&](const Candidate& candidate) {
        const ScreenView::Place place = post.Project(candidate.position);
        return place.depth > 0 && std::abs(place.x - 0.5f) <= 0.5f && std::abs(place.y - 0.5f) <= 0.5f &&
               (candidate.position - post.place).Length() <
                   static_cast<double>(2 * weapons.GetMaxRange(Weapon::Secondary));
    };
    bool locks = false;
    for (const Candidate& candidate : surroundings) {
        const Mark& mark = candidate.mark;
        const bool isTarget =
            aimsAtPart ? mark.sort == Mark::ChosenPart : mark.sort == Mark::WholeObject && mark.selected;
        // From any post but the helm no candidate passes, which ends in stopping the lock below.
        if (!post.isHelm || !isTarget || mark.side != Enemy || mark.hidden || mark.turnedAway ||
            !mark.object || !IsMadeFor(*mark.object) || !isInReach(candidate))
            continue;
        weapons.SetTargetAll(const_cast<LiveObject*>(mark.object));
        locks |= weapons.StartLockSecondary();
    }
    if (!locks)
        weapons.StopLockSecondary(false);
}

// They lock on to it from the beginning.
void Triggers::OnTargetSelected() {
    if (!ship.IsLoading()) // on another thread, which makes them
        ship.GetWeapons().StopLockSecondary(true);
}

// Others may fire, too: then what he has chosen stays.
void Triggers::OnEmptied(const Weapon& weapon) {
    // A weapon that fired without being chosen runs dry without consequences here.
    if (!weapon.IsActivated())
        return;
    if (weapon.kind == Weapon::Primary)
        primaryRanDry = true;
    if (weapon.kind == Weapon::Secondary) {
        // The trigger is lifted too, so the next launcher stays quiet until Hold sets it again.
        secondary = false;
        secondaryRanDry = true;
    }
}

std::vector<const Weapon*> Triggers::ListWeapons() const {
    std::vector<const Weapon*> list;
    const auto add = [&](const Weapon& weapon) {
        // Weapons that share a type record are one sort, and the first of them stands for the
        // rest.
        if (std::ranges::find(list, weapon.GetInfo(), &Weapon::GetInfo) == list.end())
            list.push_back(&weapon);
    };
    if (const GunPost* const tower = FindGunPost(ship.app.innerObject)) {
        std::ranges::for_each(tower->GetGuns(), [&](const Weapon* gun) { add(*gun); });
        return list;
    }
    const Weapons& weapons = ship.GetWeapons();
    const bool inTurret = ship.observerType == ShipTarn::FromTower;
    // Away from a turret, chosen primary weapons are listed before secondary ones, so GetGun,
    // which takes the front, returns a launcher only when no primary weapon is chosen.
    for (const Weapon::Kind kind : {Weapon::Primary, Weapon::Secondary, Weapon::Special})
        for (int i = 0; i < weapons.Count(); ++i)
            if (const Weapon& weapon = weapons[i];
                weapon.kind == kind && (kind == Weapon::Special) == inTurret &&
                (inTurret ? weapon.specialIndex == ship.currentTowerIndex : weapon.IsActivated()))
                add(weapon);
    return list;
}

const Weapon* Triggers::GetGun() const {
    const std::vector<const Weapon*> weapons = ListWeapons();
    return weapons.empty() ? nullptr : weapons.front();
}

const Weapon* Triggers::GetLauncher() const {
    const Weapons& weapons = ship.GetWeapons();
    for (int i = 0; i < weapons.Count(); ++i)
        if (weapons[i].kind == Weapon::Secondary && weapons[i].IsActivated())
            return &weapons[i];
    return nullptr;
}

const Weapon* Triggers::GetGuidedLauncher() const {
    return dynamic_cast<const GuidedRocketLauncher*>(GetLauncher());
}

bool Triggers::IsMadeFor(const LiveObject& target) const {
    const dmLocationObject* const record = target.GetDescription();
    // Without a record the mask is empty and the answer is false. What is neither ship nor station
    // counts as ground.
    const unsigned sort = !record                               ? 0u
                          : record->kind == ObjectKind::Ship    ? +dmWeaponInfo::Vantrels
                          : record->kind == ObjectKind::Station ? +dmWeaponInfo::Stations
                                                                : +dmWeaponInfo::Ground;
    const Weapon* const launcher = GetLauncher();
    return launcher && launcher->GetInfo() && (launcher->GetInfo()->TargetType & sort);
}

// ---- A frame

void Triggers::Change() {
    // Each flag is lowered as it is read, so one emptying causes one switch. The kind is stopped
    // first, while the old weapon is still the activated one.
    if (std::exchange(primaryRanDry, false)) {
        ship.GetWeapons().StopKind(Weapon::Primary);
        ChoosePrimary(1);
    }
    if (std::exchange(secondaryRanDry, false)) {
        ship.GetWeapons().StopKind(Weapon::Secondary);
        ChooseSecondary(1);
    }
}

// Those that shields hold off are lasers when they hit at once, else energy weapons; all others are kinetic.
bool Triggers::MayFireUnchosen(const Weapon& weapon) const {
    const dmWeaponInfo* type = weapon.GetInfo();
    if (!type || !IsChoice(weapon, Weapon::Primary))
        return false;
    constexpr float none = 0.00001f;
    // A factor of 0 makes a weapon kinetic; a factor of 1 makes it a laser with speed 0 and an
    // energy weapon with speed 500.
    if (type->ShieldDamageFactor <= none)
        return allKinetics;
    return type->Speed < none ? allLasers : allEnergy;
}

// Missiles fly to what is selected, everything else goes straight ahead.
ShotTarget Triggers::GetSecondaryTarget(const Sight& sight) const {
    const dmLocationObject* const selected = GetSelectedWorldObject();
    // A selection without a live object at the moment falls back to the sight's far target.
    if (LiveObject* const object = selected ? FindObjectByDescription(*selected) : nullptr)
        return ShotTarget(object, GetAimedPart());
    return sight.GetFarTarget();
}

void Triggers::Fire(const Sight& sight) {
    Weapons& weapons = ship.GetWeapons();
    const bool allowed = ship.MayFire();
    if (ship.observerType == ShipTarn::FromTower) {
        // In a turret either trigger fires, and only the special weapons of this tower are
        // addressed.
        if (allowed && IsHeld())
            weapons.Fire(sight.GetTarget(), Weapon::Special, ship.currentTowerIndex);
        else
            weapons.StopSpecial(ship.currentTowerIndex);
        return;
    }

    // A weapon is told to stop only when no key holds it: some would begin anew.
    for (int i = 0; i < weapons.Count(); ++i) {
        Weapon& weapon = weapons[i];
        if (weapon.kind != Weapon::Primary)
            continue;
        // Worked out anew in each call, so letting go of a class key ends its fire here.
        // Activation is not tested at this point: with the primary trigger held, Fire is called on
        // each primary weapon.
        weapon.firesUnchosen = MayFireUnchosen(weapon);
        if (allowed && (weapon.firesUnchosen || primary))
            weapon.Fire(sight.GetTarget());
        else
            weapon.StopFiring();
    }
    if (secondary && allowed)
        weapons.Fire(GetSecondaryTarget(sight), Weapon::Secondary);
    else
        weapons.StopKind(Weapon::Secondary);
}
