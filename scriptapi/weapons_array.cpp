/*
 * Lets scripts read, change and command the weapons of a ship. A Selection holds the ship and a
 * list of filters; indexing by class, number or weapon name yields a new object with one filter
 * more, and Select runs the filters over the ship's record at the moment of use. The chain ends in
 * a value, in a PropertyPlace that takes an assignment or in a FunctionPlace that takes a call.
 * Changes go into the record's slots, and where the ship is live and loaded they are passed on to
 * it too.
 */
#include "engine/script/table.h"
#include "engine/script/vm.h"
#include "mission/live_objects.h"
#include "scriptapi/ship_value.h"
#include "ships/ship.h"
#include "ships/ship_systems.h"
#include "weaponry/weapons.h"
#include "world/world.h"

#include <algorithm>
#include <vector>

// `ship.weapons`: a choice among the ship's weapons, made by indexing again and again, as in
// ship.weapons.primary[0] and ship.weapons['Hornet']. It is worked out whenever it is used.

namespace {

// The position in this list is the class number: FindClass returns it, Weapon::kind is compared
// with it and Add derives port numbers from it. The words are also matched against PortType and
// written into saved games, so neither order nor spelling can change alone.
constexpr const char* ClassNames[] = {"primary", "secondary", "special"};

int FindClass(const N5String& name) {
    const auto* const found =
        std::ranges::find(ClassNames, name.View(), [](const char* n) { return std::string_view(n); });
    return found == std::end(ClassNames) ? -1 : static_cast<int>(found - ClassNames);
}

// `kind` tells which field counts: `number` is a position for Index and a class number for Class,
// while Name uses `name` alone.
struct Filter {
    enum Kind { Index, Class, Name } kind;
    int number = 0;
    N5String name{};
};

class Selection {
public:
    ObjectReference ship;
    std::vector<Filter> filters;

    // Dereferences without a test, so callers must know that the ship exists; GetInfo needs its
    // location as well.
    dmShip& GetRecord() const { return static_cast<dmShip&>(*ship); }
    const dmWeaponInfo* GetInfo(const ShipWeapon& slot) const {
        return dynamic_cast<const dmWeaponInfo*>(
            GetRecord().location->world->FindEquipment(slot.WeaponName.View()));
    }
    Ship* GetLive() const { return FindLoadedShip(GetRecord()); }
    // A weapon is matched to its slot by the slot's address, so a copy of a slot finds nothing.
    // Each call looks the ship up anew, and null is a normal answer.
    Weapon* GetLive(const ShipWeapon& slot) const {
        Ship* const live = GetLive();
        for (int i = 0; live && i < live->GetWeapons().Count(); ++i)
            if (live->GetWeapons()[i].GetSlot() == &slot)
                return &live->GetWeapons()[i];
        return nullptr;
    }

    std::vector<ShipWeapon*> Select() const {
        std::vector<ShipWeapon*> chosen;
        if (!ship || !ship->location)
            return chosen;
        // Each filter thins out what the one before has left, so their order counts. With a
        // secondary and two primaries in the record, primary[0] is the second slot, but
        // [0].primary is nothing, because slot 0 is a secondary.
        for (ShipWeapon& slot : GetRecord().Weapons)
            chosen.push_back(&slot);
        for (const Filter& filter : filters)
            Apply(filter, chosen);
        return chosen;
    }

private:
    int GetClass(const ShipWeapon& slot) const {
        // A live weapon knows its class; for others the port type of the equipment is compared
        // with the class names. The -1 for an unknown class matches no class filter, as those hold
        // 0 to 2.
        if (const Weapon* live = GetLive(slot))
            return live->kind;
        const dmWeaponInfo* const info = GetInfo(slot);
        for (int i = 0; info && i < 3; ++i)
            if (info->PortType.CompareCString(ClassNames[i]) == 0)
                return i;
        return -1;
    }

    void Apply(const Filter& filter, std::vector<ShipWeapon*>& chosen) const {
        if (filter.kind == Filter::Index) {
            // A negative index becomes a huge unsigned number, so one comparison covers both ends:
            // with two weapons, -1 and 2 both leave an empty choice.
            const auto index = static_cast<std::size_t>(filter.number);
            chosen = index < chosen.size() ? std::vector{chosen[index]} : std::vector<ShipWeapon*>();
            return;
        }
        std::erase_if(chosen, [&](const ShipWeapon* slot) {
            return filter.kind == Filter::Class ? GetClass(*slot) != filter.number
                                                : slot->WeaponName != filter.name;
        });
    }
};

// ---- What can be read and assigned

// Whoever repairs it switches its weapon on.
bool IsPortWorking(const Weapon& live, const ShipWeapon& slot) {
    // A weapon whose owner isn't a Ship has no system to ask and counts as working.
    const auto* const ship = dynamic_cast<const Ship*>(&live.GetOwner());
    return !ship || ship->IsSystemWorking(FirstWeaponSlot + slot.PortNumber);
}

// A property without `write` is read-only, and GetMemberRef makes no place for it. `live` is null
// when there is only the record to change.
struct Property {
    const char* name;
    N5cHandle (*read)(const ShipWeapon& slot, const dmWeaponInfo& info);
    void (*write)(ShipWeapon& slot, Weapon* live, const N5cHandle& value) = nullptr;
};

constexpr Property Properties[] = {
    {"name", [](const ShipWeapon& slot, const dmWeaponInfo&) { return ScriptText(slot.WeaponName); }},
    {"missiles", [](const ShipWeapon& slot, const dmWeaponInfo&) { return ScriptNumber(slot.MissilesLeft); },
     [](ShipWeapon& slot, Weapon* live, const N5cHandle& value) {
         // Negative numbers end as 0: assigning -5 stores 0, and the live weapon gets the
         // corrected number from the slot, so the two agree.
         slot.MissilesLeft = std::max(WholeNumber(value.GetNumber()), 0);
         if (live)
             live->SetAmmo(slot.MissilesLeft);
     }},
    {"enabled", [](const ShipWeapon& slot, const dmWeaponInfo&) { return ScriptNumber(slot.Enabled); },
     [](ShipWeapon& slot, Weapon* live, const N5cHandle& value) {
         // The slot keeps what the script asked for even when the port is broken. Assigning 1 then
         // stores true but leaves the live weapon off.
         slot.Enabled = value.GetNumber() != 0;
         if (live)
             live->SetEnabled(slot.Enabled && IsPortWorking(*live, slot));
     }},
    {"masked", [](const ShipWeapon& slot, const dmWeaponInfo&) { return ScriptNumber(slot.Masked); },
     [](ShipWeapon& slot, Weapon* live, const N5cHandle& value) {
         slot.Masked = value.GetNumber() != 0;
         if (live)
             live->SetActivated(slot.Masked);
     }},
    {"activation", [](const ShipWeapon&, const dmWeaponInfo& info) { return ScriptText(info.PortType); }},
    {"description", [](const ShipWeapon&, const dmWeaponInfo& info) { return ScriptText(info.Description); }},
    {"type",
     [](const ShipWeapon&, const dmWeaponInfo& info) {
         constexpr const char* names[] = {"", "Passive", "Active"};
         return ScriptText(names[info.weaponClass]);
     }},
    {"maxLength", [](const ShipWeapon&, const dmWeaponInfo& info) { return FieldToScript(info.MaxLength); }},
    {"reloadTime",
     [](const ShipWeapon&, const dmWeaponInfo& info) { return FieldToScript(info.ReloadTime); }},
    {"damageFactor",
     [](const ShipWeapon&, const dmWeaponInfo& info) { return FieldToScript(info.DamageFactor); }},
};

// The target of an assignment such as ship.weapons.primary.missiles = 10. It keeps the selection
// instead of slots, so the weapons are picked when the value arrives.
class PropertyPlace final : public N5cResource {
public:
    PropertyPlace(Selection selection, const Property& property)
        : selection(std::move(selection))
        , property(property) {}

    ScriptResult Assign(N5cResource& value) override {
        const N5cHandle whole(value.Value(), true);
        const auto* const table = whole.As<N5cTable>();
        const std::uint32_t count = whole.Count();
        // An empty table has no value to give, and count - 1 below would wrap around.
        if (table && count == 0)
            return ScriptResult::InvalidAssignment;
        // A table is dealt out in order and its last value serves the rest: {5, 10} on three
        // weapons gives 5, 10 and 10. A single value goes to all of them.
        std::uint32_t i = 0;
        for (ShipWeapon* slot : selection.Select())
            property.write(*slot, selection.GetLive(*slot),
                           table ? whole.ValueAt(std::min(i++, count - 1)) : whole);
        return ScriptResult::Success;
    }
    N5cHandle Clone() override { return N5cHandle::New<PropertyPlace>(selection, property); }

private:
    const Selection selection;
    const Property& property;
};

// ---- What can be called

template <class Do>
void ForEachLive(const Selection& selection, Do act) {
    for (ShipWeapon* slot : selection.Select())
        if (Weapon* weapon = selection.GetLive(*slot))
            act(*weapon);
}

ScriptResult Attack(const Selection& selection, const CallArguments& arguments) {
    // Without a live ship there is nothing to fire, so the call succeeds before its arguments are
    // looked at.
    if (!selection.GetLive())
        return ScriptResult::Success;
    if (const TVector<double>* point = arguments.Vector(0)) {
        ForEachLive(selection, [&](Weapon& weapon) { weapon.Fire(ShotTarget(*point)); });
        return ScriptResult::Success;
    }
    if (!arguments.At(0).As<ObjectMetatable>())
        throw N5cException("weapon.attack: invalid parameter");
    const dmLocationObject* const target = AsWorldObject(arguments.At(0));
    // Scripts name the target by its record, but weapons need the live object. When none is found
    // the order is dropped quietly, unlike a parameter of the wrong kind, which throws.
    LiveObject* const object = target ? FindObjectByDescription(*target) : nullptr;
    if (!object)
        return ScriptResult::Success;
    ForEachLive(selection, [&](Weapon& weapon) {
        // The weapon is activated just for this order and then gets its former state back. When
        // Fire refuses the object itself, a second try aims at its present position.
        const bool before = weapon.IsActivated();
        weapon.SetActivated(true);
        if (!weapon.Fire(ShotTarget(object))) // not locked on yet
            weapon.Fire(ShotTarget(object->GetPosition()));
        weapon.SetActivated(before);
    });
    return ScriptResult::Success;
}

ScriptResult StopAttack(const Selection& selection, const CallArguments&) {
    ForEachLive(selection, [](Weapon& weapon) { weapon.StopFiring(); });
    return ScriptResult::Success;
}

ScriptResult Refill(const Selection& selection, const CallArguments&) {
    for (ShipWeapon* slot : selection.Select()) {
        const dmWeaponInfo* const info = selection.GetInfo(*slot);
        // Without equipment data the full load is unknown, and the slot ends with 0 missiles.
        slot->MissilesLeft = info ? info->NumberMissiles : 0;
        if (Weapon* weapon = selection.GetLive(*slot))
            weapon->SetAmmo(slot->MissilesLeft);
    }
    return ScriptResult::Success;
}

const Filter* FindLast(const Selection& selection, Filter::Kind kind) {
    // Testing before the decrement lets the unsigned index stop at 0 and copes with an empty list.
    // Going backwards makes the filter added last win.
    for (std::size_t i = selection.filters.size(); i-- > 0;)
        if (selection.filters[i].kind == kind)
            return &selection.filters[i];
    return nullptr;
}

// A name, a class, how many missiles, on which port: each may be missing where the selection says it.
ScriptResult Add(const Selection& selection, const CallArguments& arguments) {
    std::uint32_t count = 0;
    // Numbers are taken off the end until only text is left. add('Hornet', 'secondary', 4, 1)
    // starts with count 4, takes port 1 and then missiles 4, and two texts remain. A single
    // number, as in add('Hornet', 4), is the missiles.
    while (count < 4 && arguments.Has(count))
        ++count;
    const auto isNumber = [&](std::uint32_t index) { return bool(arguments.At(index).As<N5cNumber>()); };
    int port = 0, missiles = -1;
    const bool hasPort = count >= 2 && isNumber(count - 1) && isNumber(count - 2);
    if (hasPort)
        port = arguments.Integer(--count);
    if (count > 0 && isNumber(count - 1))
        missiles = arguments.Integer(--count);

    // Two texts are name and class. A single text is a class if FindClass knows it, otherwise a
    // weapon's name, and the other half comes from the filters: weapons.secondary.add('Hornet')
    // takes class 1 from there.
    int chosenClass = count > 0 ? FindClass(arguments.Text(count >= 2 ? 1 : 0)) : -1;
    const bool hasName = count >= 2 || (count == 1 && chosenClass < 0);
    const Filter *lastClass = FindLast(selection, Filter::Class),
                 *lastName = FindLast(selection, Filter::Name);
    if (chosenClass < 0 && lastClass)
        chosenClass = lastClass->number;
    if (chosenClass < 0 || (!hasName && !lastName))
        return ScriptResult::UnificationFailed;

    ShipWeapon slot;
    slot.WeaponName = hasName ? arguments.Text(0) : lastName->name;
    const dmWeaponInfo* const info = selection.GetInfo(slot);
    if (!info)
        arguments.Refuse(0, "weapons.add", "the name of a weapon");
    // A negative number of missiles counts as not given and leads to the full load.
    slot.MissilesLeft = missiles >= 0 ? missiles : info->NumberMissiles;
    // Without a port this gives -3 for primary, -2 for secondary and -1 for special.
    slot.PortNumber = hasPort ? port : chosenClass - 3; // below 0: the first free one of its class
    Ship* const live = selection.GetLive();
    selection.GetRecord().Weapons.Add(std::move(slot));
    if (live)
        live->ReloadWeapons();
    return ScriptResult::Success;
}

ScriptResult Remove(const Selection& selection, const CallArguments&) {
    Ship* const live = selection.GetLive();
    ShipWeapons& weapons = selection.GetRecord().Weapons;
    for (const ShipWeapon* slot : selection.Select())
        weapons.RemoveAt(static_cast<std::uint32_t>(weapons.IndexOf(slot)));
    if (live)
        live->ReloadWeapons();
    return ScriptResult::Success;
}

struct Function {
    const char* name;
    ScriptResult (*call)(const Selection& selection, const CallArguments& arguments);
};

constexpr Function Functions[] = {
    {"attack", Attack}, {"stopAttack", StopAttack}, {"refill", Refill}, {"add", Add}, {"remove", Remove},
};

// A function looked up but not yet called. A script may keep it, and the weapons are chosen at the
// call, not at the lookup.
class FunctionPlace final : public N5cResource {
public:
    FunctionPlace(Selection selection, const Function& function)
        : selection(std::move(selection))
        , function(function) {}

    ScriptResult Call(N5cList& list) override {
        // The functions go on to use GetRecord and GetInfo, which don't test the ship or its
        // location, so both are tested here.
        if (!selection.ship || !selection.ship->location)
            return ScriptResult::InvalidCall;
        return FinishScriptCall(function.call(selection, CallArguments(list)), {});
    }
    N5cHandle Clone() override { return N5cHandle::New<FunctionPlace>(selection, function); }

private:
    const Selection selection;
    const Function& function;
};

// The result points into the table itself and the places keep it as a reference, so the table must
// outlive them, as the static ones here do.
template <class Table>
auto FindByName(const Table& table, const N5String& name) {
    const auto* const found = std::ranges::find_if(table, [&](const auto& row) { return name == row.name; });
    return found == std::end(table) ? nullptr : found;
}

class N5cWeaponsArray final : public N5cResource, public N5cStorable {
public:
    explicit N5cWeaponsArray(Selection selection)
        : selection(std::move(selection)) {}

    ScriptResult GetMember(N5cResource& key, N5cHandle& value, bool) override {
        if (!selection.ship || !selection.ship->location)
            return ScriptResult::InvalidIndex;
        // The order of these tests is the rule: a number, then the fixed words, and only what is
        // left is a weapon's name. A weapon named like a fixed word can't be reached by name, and
        // a misspelt property is no error here but a choice that is probably empty.
        const N5cHandle handle(key.Value(), true);
        const N5String name = handle.GetString();
        if (handle.As<N5cNumber>())
            value = Narrow({Filter::Index, WholeNumber(handle.GetNumber())});
        else if (name == "count")
            value = ScriptNumber(static_cast<double>(selection.Select().size()));
        else if (const int known = FindClass(name); known >= 0)
            value = Narrow({Filter::Class, known});
        else if (const Function* function = FindByName(Functions, name))
            value = N5cHandle::New<FunctionPlace>(selection, *function);
        else if (const Property* property = FindByName(Properties, name))
            return Read(*property, value);
        else
            value = Narrow({Filter::Name, 0, name});
        return ScriptResult::Success;
    }
    ScriptResult GetMemberRef(N5cResource& key, N5cHandle& place, bool create) override {
        const Property* const property = FindByName(Properties, N5cHandle(key.Value(), true).GetString());
        // What can't be assigned falls back to GetMember, since a class, a number or a name only
        // leads on to a narrower choice.
        if (!property || !property->write || !selection.ship)
            return GetMember(key, place, create);
        place = N5cHandle::New<PropertyPlace>(selection, *property);
        return ScriptResult::Success;
    }
    N5cHandle Clone() override { return N5cHandle::New<N5cWeaponsArray>(selection); }

    void Store(Storage& storage) override {
        if (selection.ship && selection.ship->location &&
            !(selection.ship->flags & dmLocationObject::Ending)) // a saved game doesn't hold it
            StoreChoice(storage);
        else
            storage.WriteText("nil");
    }

private:
    N5cHandle Narrow(Filter filter) const {
        // Works on a copy, so a selection that a script has kept stays as it is while others
        // branch off from it.
        Selection narrower = selection;
        narrower.filters.push_back(std::move(filter));
        return N5cHandle::New<N5cWeaponsArray>(std::move(narrower));
    }

    // One weapon gives its value, several give a table of them.
    ScriptResult Read(const Property& property, N5cHandle& value) const {
        const std::vector<ShipWeapon*> chosen = selection.Select();
        // Serves slots whose equipment isn't found, so that what the slot itself holds, such as
        // the name, can still be read.
        const dmWeaponInfo unknown;
        const auto read = [&](const ShipWeapon& slot) {
            const dmWeaponInfo* const info = selection.GetInfo(slot);
            return property.read(slot, info ? *info : unknown);
        };
        if (chosen.empty())
            return ScriptResult::InvalidIndex;
        if (chosen.size() == 1) {
            value = read(*chosen[0]);
            return ScriptResult::Success;
        }
        value = N5cHandle::New<N5cTable>();
        for (const ShipWeapon* slot : chosen)
            value.As<N5cTable>()->Append(*read(*slot));
        return ScriptResult::Success;
    }

    // Writes the chain in the order of its filters, because another order could choose other
    // weapons: class 0 followed by index 1 ends in .weapons['primary'][1]. The choice is saved,
    // not the slots it gives at present.
    void StoreChoice(Storage& storage) const {
        storage.WriteText("scenario.findObject(").WriteQuoted(selection.ship->Name.View(), '"', true);
        storage.WriteText(").weapons");
        for (const Filter& filter : selection.filters)
            if (filter.kind == Filter::Index)
                storage.Printf("[%i]", filter.number);
            else if (filter.kind == Filter::Class)
                storage.Printf("['%s']", ClassNames[filter.number]);
            else
                storage.WriteText("[").WriteQuoted(filter.name.View(), '"', true).WriteText("]");
    }

    const Selection selection;
};

} // namespace

// Starts without filters, which selects all weapons of the ship.
N5cHandle MakeWeaponsValue(dmLocationObject& record) {
    return N5cHandle::New<N5cWeaponsArray>(Selection{&record, {}});
}
