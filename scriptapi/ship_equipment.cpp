/*
 * Lets scripts read and change the engines, systems, upgrades and cargo of a ship. The Make
 * functions at the end wrap the ship's record in a bound object; for systems, upgrades and cargo
 * its GetMember tries the fixed member table first and then takes the key as a system, an upgrade
 * or a position in the cargo. Engines and systems ask the live ship and fall back on the record.
 * Upgrades and cargo are kept in lists of the record, and a switched upgrade is also reported to
 * the live ship. The objects hold references and no copies, so a value kept by a script shows
 * later changes.
 */
#include "objects/flight/engine.h"
#include "scriptapi/ship_value.h"
#include "ships/ship.h"
#include "world/world.h"

// What is built into a ship and what it carries. The record keeps it; a live ship has the first word.

namespace {

using Record = dmLocationObject;

N5String GetKeyText(N5cResource& key) { return N5cHandle(&key, true).GetString(); }

// ---- The two main engines

Ship* FindThrottles(const Record& record) { // which the next ship takes over
    // Unlike FindLoadedShip this also accepts a ship that is being replaced, since its thrust
    // passes to the next one. A ship that is still not loaded after the wait counts as none, and
    // the callers turn to the record.
    Ship* const ship = FindShip(record);
    if (ship)
        ship->WaitForLoad();
    return ship && ship->IsLoaded() ? ship : nullptr;
}

// Both sources hold a fraction of the full thrust, so a script sees the same scale whether the
// ship is live or not.
template <int Channel>
N5cHandle GetThrust(Record& record) {
    const Ship* const ship = FindThrottles(record);
    return ScriptNumber(static_cast<double>(ship ? ship->GetEngine(Channel).GetThrustFraction()
                                                 : AsShip(record).Engines[Channel]));
}

template <int Channel>
void SetThrust(Record& record, const N5cHandle& value) {
    // The script gives a fraction, but a live engine keeps the thrust itself: 0.5 with a maximum
    // of 2000 sets current to 1000. The record takes the 0.5 as it is, and just when there is no
    // live ship. The value is not clamped here.
    const auto thrust = value.GetFloat();
    if (Ship* ship = FindThrottles(record))
        ship->GetEngine(Channel).current = thrust * ship->GetEngine(Channel).maximum;
    else
        AsShip(record).Engines[Channel] = thrust;
}

constexpr ObjectMember EngineMembers[] = {
    {.name = "planetary",
     .read = ReadLive<GetThrust<FwdPlanetary>>,
     .write = WriteLive<SetThrust<FwdPlanetary>>},
    {.name = "orbital", .read = ReadLive<GetThrust<FwdOrbital>>, .write = WriteLive<SetThrust<FwdOrbital>>},
};

// ---- Systems

struct SystemOwner {
    // The object and a number are kept, not the live ship, because that may come and go between
    // two accesses. The reference can be empty, so it is tested before each use.
    ObjectReference object;
    std::uint32_t id;
};

// The live ship is asked whether the system works, and the answer is turned round; in the record a
// nonzero entry means damaged. The list may be shorter than the number of systems: with 3 entries,
// system 5 counts as undamaged.
ScriptResult IsDamaged(SystemOwner& owner, N5cHandle& value) {
    if (!owner.object)
        return ScriptResult::InvalidIndex;
    const dmShip& record = AsShip(*owner.object);
    const Ship* const ship = FindLoadedShip(record);
    value = ScriptNumber(ship ? !ship->IsSystemWorking(static_cast<int>(owner.id))
                              : owner.id < record.Systems.Count() && record.Systems[owner.id]);
    return ScriptResult::Success;
}

// Finds its source as IsDamaged does, but in the list SystemTimes, where a missing entry reads as
// 0.
ScriptResult GetTime(SystemOwner& owner, N5cHandle& value) {
    if (!owner.object)
        return ScriptResult::InvalidIndex;
    const dmShip& record = AsShip(*owner.object);
    const Ship* const ship = FindLoadedShip(record);
    value = ScriptNumber(static_cast<double>(ship ? ship->GetSystemTime(static_cast<int>(owner.id))
                                             : owner.id < record.SystemTimes.Count()
                                                 ? record.SystemTimes[owner.id]
                                                 : 0));
    return ScriptResult::Success;
}

constexpr ScriptMember<SystemOwner> SystemMembers[] = {
    {.name = "damaged", .read = IsDamaged},
    {.name = "time", .read = GetTime},
};

// Assigning switches it off and on: ship.systems.fuel = 1
class N5cShipSystem final : public N5cBoundObject<SystemOwner> {
public:
    explicit N5cShipSystem(SystemOwner owner)
        : N5cBoundObject(std::move(owner), SystemMembers) {}

    // An unknown name is no error here: the call succeeds and leaves the value as it came.
    ScriptResult GetMember(N5cResource& key, N5cHandle& value, bool create) override {
        return Find(key) ? N5cBoundObject::GetMember(key, value, create) : ScriptResult::Success; // nil
    }
    ScriptResult Assign(N5cResource& value) override {
        if (!owner.object)
            return ScriptResult::InvalidAssignment;
        dmShip& record = AsShip(*owner.object);
        // Nonzero means off, so assigning 1 switches the system off and 0 switches it on.
        const bool off = N5cHandle(&value, true).GetNumber() != 0;
        if (Ship* ship = FindLoadedShip(record)) {
            // A live ship takes the switch alone; the record's entry stays as it was.
            ship->SetSystemSwitchedOff(static_cast<int>(owner.id), off);
            return ScriptResult::Success;
        }
        // The list is filled with zeros up to the system's place, which leaves those between
        // undamaged. With 2 entries and system 4, three zeros are added before entry 4 is written.
        while (record.Systems.Count() <= owner.id)
            record.Systems.Add(0);
        record.Systems[owner.id] = off;
        return ScriptResult::Success;
    }
    // The copy refers to the same system of the same ship; it is no snapshot.
    N5cHandle Clone() override { return N5cHandle::New<N5cShipSystem>(owner); }
};

constexpr ObjectMember SystemsMembers[] = {
    {.name = "count", .read = ReadLive<[](Record& record) {
                          // Weapons are counted as systems after the named ones. Were
                          // LastNamedSystem 9, a ship with 4 weapons would have 14.
                          return ScriptNumber(LastNamedSystem + 1 + AsShip(record).Weapons.Count());
                      }>},
};

class N5cShipSystems final : public N5cBoundObject<ObjectReference> {
public:
    explicit N5cShipSystems(ObjectReference object)
        : N5cBoundObject(std::move(object), SystemsMembers) {}

    ScriptResult GetMember(N5cResource& key, N5cHandle& value, bool create) override {
        if (Find(key))
            return N5cBoundObject::GetMember(key, value, create);
        // The name is turned into a number here, once, and tested before the cast to unsigned.
        // Whether the ship still exists is not asked until the system is read or assigned.
        const int id = SystemNameToId(GetKeyText(key).View());
        if (id == NoSystem)
            return ScriptResult::InvalidIndex;
        value = N5cHandle::New<N5cShipSystem>(SystemOwner{owner, static_cast<std::uint32_t>(id)});
        return ScriptResult::Success;
    }
    N5cHandle Clone() override { return N5cHandle::New<N5cShipSystems>(owner); }
};

// ---- Items in a list of the record

int FindItem(const RecordList<dmItem>& items, const N5String& type) {
    // The name of the type record is compared, not the item's own; items without a type record are
    // passed over. Of several matches the first one counts, and -1 means none.
    for (std::uint32_t i = 0; i < items.Count(); ++i)
        if (items[i].typeRecord && items[i].typeRecord->Name == type)
            return static_cast<int>(i);
    return -1;
}

// This appends without looking for an equal item, so cargo added twice makes two entries. The item
// keeps a pointer to the type, which has to outlive it.
dmItem& AddItem(RecordList<dmItem>& items, dmEquipmentInfo& type, float quantity) {
    dmItem& item = items.Add();
    item.Name = type.Name;
    item.Quantity = quantity;
    item.typeRecord = &type;
    return item;
}

// ---- Upgrades

void ApplyUpgrade(const dmShip& record, const dmItem& item) {
    // Of the upgrade classes just Stealth has an effect on the live ship here; the others change
    // nothing but the record. An item without a type record gives null in the cast and is ignored.
    const auto* const type = dynamic_cast<const dmUpgradeInfo*>(item.typeRecord);
    Ship* const ship = FindShip(record);
    if (type && ship && type->UpgradeClass == "Stealth")
        ship->SetStealth(item.Working);
}

void SwitchUpgrade(const dmShip& record, dmItem& item, bool on) {
    // The flag has to be set first, because ApplyUpgrade reads it from the item.
    item.Working = on;
    ApplyUpgrade(record, item);
}

N5cHandle AddUpgrade(Record& record, const CallArguments& arguments) {
    dmShip& ship = AsShip(record);
    auto* const type =
        dynamic_cast<dmUpgradeInfo*>(record.location->world->FindEquipment(arguments.Text(0).View()));
    // An unknown name and the name of other equipment both end here, as the cast gives null for
    // either.
    if (!type)
        throw N5cException("Invalid upgrade name");
    // An upgrade the ship already has is switched on again instead of being added twice. Both
    // branches yield the item in the list itself, so the switch changes the record and not a copy.
    const int known = FindItem(ship.Upgrades, type->Name);
    SwitchUpgrade(ship,
                  known >= 0 ? ship.Upgrades[static_cast<std::uint32_t>(known)]
                             : AddItem(ship.Upgrades, *type, 1),
                  true);
    return {};
}

// Switching off comes first: once the item is gone, nothing would tell the live ship to end its
// stealth.
void DropUpgrade(dmShip& ship, std::uint32_t index) {
    SwitchUpgrade(ship, ship.Upgrades[index], false);
    ship.Upgrades.RemoveAt(index);
}

// A name that is not in the list is no error; the result tells whether something was removed.
N5cHandle RemoveUpgrade(Record& record, const CallArguments& arguments) {
    const int index = FindItem(AsShip(record).Upgrades, arguments.Text(0));
    if (index >= 0)
        DropUpgrade(AsShip(record), static_cast<std::uint32_t>(index));
    return ScriptNumber(index >= 0);
}

N5cHandle ClearUpgrades(Record& record, const CallArguments&) {
    // The items go one by one from the front, so that each is switched off on the live ship. Index
    // 0 is right every time, as the rest moves up.
    while (!AsShip(record).Upgrades.IsEmpty())
        DropUpgrade(AsShip(record), 0);
    return ScriptNumber(0);
}

constexpr ObjectMember UpgradesMembers[] = {
    {.name = "add", .call = CallLive<AddUpgrade>},
    {.name = "remove", .call = CallLive<RemoveUpgrade>},
    {.name = "clear", .call = CallLive<ClearUpgrades>},
    {.name = "has", .call = CallLive<[](Record& record, const CallArguments& arguments) {
                        // This tells whether the upgrade is in the list, even if it is switched
                        // off.
                        return ScriptNumber(FindItem(AsShip(record).Upgrades, arguments.Text(0)) >= 0);
                    }>},
};

// Upgrades by their names. Assigning switches one on or off.
struct UpgradeOwner {
    // The name is kept and not the index, since indices shift: when the first of two upgrades is
    // removed, the second moves from 1 to 0.
    ObjectReference object;
    N5String name;
};

// The upgrade is searched for again at the moment of writing. If the ship or the upgrade has gone,
// the assignment is refused; it never adds one.
ScriptResult WriteUpgrade(UpgradeOwner& owner, N5cResource& value) {
    const int index = owner.object ? FindItem(AsShip(*owner.object).Upgrades, owner.name) : -1;
    if (index < 0)
        return ScriptResult::InvalidAssignment;
    SwitchUpgrade(AsShip(*owner.object), AsShip(*owner.object).Upgrades[static_cast<std::uint32_t>(index)],
                  N5cHandle(&value, true).GetNumber() != 0);
    return ScriptResult::Success;
}

constexpr ScriptMember<UpgradeOwner> UpgradePlace{.name = "", .write = WriteUpgrade};

class N5cUpgrades final : public N5cBoundObject<ObjectReference> {
public:
    explicit N5cUpgrades(ObjectReference object)
        : N5cBoundObject(std::move(object), UpgradesMembers) {}

    ScriptResult GetMember(N5cResource& key, N5cHandle& value, bool create) override {
        // The names of the functions win over upgrades of the same name. An empty reference also
        // goes to the base class, so the ship may be used freely below.
        if (Find(key) || !owner)
            return N5cBoundObject::GetMember(key, value, create);
        const RecordList<dmItem>& upgrades = AsShip(*owner).Upgrades;
        const int index = FindItem(upgrades, GetKeyText(key));
        if (index < 0)
            return ScriptResult::InvalidIndex;
        value = ScriptNumber(upgrades[static_cast<std::uint32_t>(index)].Working);
        return ScriptResult::Success;
    }
    // For an upgrade in the list the script gets a place to assign to, and the assignment then
    // runs through WriteUpgrade. Functions and unknown names take the way of plain reading, which
    // refuses the unknown ones.
    ScriptResult GetMemberRef(N5cResource& key, N5cHandle& place, bool create) override {
        const N5String name = GetKeyText(key);
        if (Find(key) || !owner || FindItem(AsShip(*owner).Upgrades, name) < 0)
            return GetMember(key, place, create);
        place = N5cHandle::New<N5cBoundMember<UpgradeOwner>>(UpgradeOwner{owner, name}, UpgradePlace);
        return ScriptResult::Success;
    }
    N5cHandle Clone() override { return N5cHandle::New<N5cUpgrades>(owner); }
};

// ---- Cargo

struct CargoOwner {
    // This is a position, not an item: when item 0 is removed, the owner of index 1 reads what was
    // item 2 before.
    ObjectReference object;
    std::uint32_t index;
};

template <auto Field>
ScriptResult ReadCargo(CargoOwner& owner, N5cHandle& value) {
    // The index was valid when the value was made, but the cargo may have shrunk since, so it is
    // tested at each read.
    if (!owner.object || owner.index >= AsShip(*owner.object).Cargo.Count())
        return ScriptResult::InvalidIndex;
    value = FieldToScript(AsShip(*owner.object).Cargo[owner.index].*Field);
    return ScriptResult::Success;
}

constexpr ScriptMember<CargoOwner> ItemMembers[] = {
    {.name = "name", .read = ReadCargo<&dmItem::Name>},
    {.name = "quantity", .read = ReadCargo<&dmItem::Quantity>},
};

N5cHandle AddCargo(Record& record, const CallArguments& arguments) {
    // Unknown goods are ignored without an error, unlike an unknown upgrade. Without a second
    // argument the quantity is 1.
    if (dmEquipmentInfo* type = FindGoods(*record.location->world, arguments.Text(0)))
        AddItem(AsShip(record).Cargo, *type, arguments.Float(1, 1));
    return {};
}

N5cHandle RemoveCargo(Record& record, const CallArguments& arguments) {
    RecordList<dmItem>& cargo = AsShip(record).Cargo;
    const int index = FindItem(cargo, arguments.Text(0));
    // The whole entry goes, whatever its quantity, and that quantity is the result. If nothing
    // matches, the result is an empty handle, which a script can tell from a quantity of 0.
    return index < 0 ? N5cHandle()
                     : ScriptNumber(
                           static_cast<double>(cargo.RemoveAt(static_cast<std::uint32_t>(index))->Quantity));
}

constexpr ObjectMember CargoMembers[] = {
    {.name = "add", .call = CallLive<AddCargo>},
    {.name = "remove", .call = CallLive<RemoveCargo>},
    {.name = "count",
     .read = ReadLive<[](Record& record) { return ScriptNumber(AsShip(record).Cargo.Count()); }>},
};

class CargoMetatable final : public N5cBoundObject<ObjectReference> {
public:
    explicit CargoMetatable(ObjectReference object)
        : N5cBoundObject(std::move(object), CargoMembers) {}

    ScriptResult GetMember(N5cResource& key, N5cHandle& value, bool create) override {
        if (Find(key))
            return N5cBoundObject::GetMember(key, value, create);
        // A key that is no member is read as a number, and positions count from 0.
        const auto index = static_cast<std::uint32_t>(WholeNumber(N5cHandle(&key, true).GetNumber()));
        if (!owner || index >= AsShip(*owner).Cargo.Count())
            return ScriptResult::InvalidIndex;
        value = N5cHandle::New<N5cBoundObject<CargoOwner>>(CargoOwner{owner, index}, ItemMembers);
        return ScriptResult::Success;
    }
    N5cHandle Clone() override { return N5cHandle::New<CargoMetatable>(owner); }
};

} // namespace

// Two fixed names are enough for the engines, so the plain bound object serves; the other three
// need classes that look up keys.
N5cHandle MakeEnginesValue(Record& record) {
    return N5cHandle::New<N5cBoundObject<ObjectReference>>(&record, EngineMembers);
}
N5cHandle MakeSystemsValue(Record& record) { return N5cHandle::New<N5cShipSystems>(&record); }
N5cHandle MakeUpgradesValue(Record& record) { return N5cHandle::New<N5cUpgrades>(&record); }
N5cHandle MakeCargoValue(Record& record) { return N5cHandle::New<CargoMetatable>(&record); }
