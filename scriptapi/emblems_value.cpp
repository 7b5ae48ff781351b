/*
 * These values let scripts read and repaint the emblems of a ship and ask what its type offers.
 * They hold a reference to the ship with a group and a place, and look up the ship's record anew
 * at each use. Writes change the list of emblems in the record first and then the painter of the
 * live ship, if there is one. Reads come from the record alone. A path such as
 * `emblems.stars[2].name` goes through EmblemsMembers and GetPlace to an EmblemPlace, and
 * `emblems.all` leads through AllMembers to what the type has.
 */
#include "engine/script/table.h"
#include "scriptapi/ship_value.h"
#include "ships/ship.h"
#include "ships/ship_emblems.h"

#include <algorithm>

// `ship.emblems`: what is painted on its hull, and what its type has to offer.
//
//   ship.emblems.ensigns[0].name = 'Terna Guard';
//   if (ship.emblems.all.stars('Ace')) ...

namespace {

using Record = dmLocationObject;
using EmblemHandle = dmShipInfo::EmblemHandle;

// The index in this array is the group number that emblems carry in their `group`, so the order
// can't change without changing what scripts reach under each name.
constexpr const char* GroupNames[] = {"ensigns", "stars", "numbers"};

// Gives null when the record's type isn't a ship type, and callers test for that.
const dmShipInfo* GetType(const Record& record) { return dynamic_cast<const dmShipInfo*>(record.typeRecord); }

// Null while the record has no live ship. Callers then change the record alone.
ShipEmblems* FindPainter(const Record& record) {
    Ship* const ship = FindShip(record);
    return ship ? &ship->GetEmblems() : nullptr;
}

// ---- A place on the hull

struct PlaceOwner {
    ObjectReference ship;
    int group;
    int place;

    // An entry belongs to this place if its number fits and its first emblem is of this group.
    // Both are needed: place 0 of the ensigns and place 0 of the stars are two entries with the
    // same Place. An entry without a first emblem isn't found, and a ship that is gone gives -1
    // like an empty place.
    int Find() const {
        const TArray<dmShipEmblem> none;
        const TArray<dmShipEmblem>& worn = ship ? AsShip(*ship).Emblems : none;
        for (std::uint32_t i = 0; i < worn.Count(); ++i)
            if (worn[i].Place == place && !worn[i].emblems.IsEmpty() && worn[i].emblems[0] &&
                worn[i].emblems[0]->group == group)
                return static_cast<int>(i);
        return -1;
    }
    // The pointer leads into the record's array, so it is good only until an entry is added or
    // removed.
    dmShipEmblem* Get() const {
        const int index = Find();
        return index < 0 ? nullptr : &AsShip(*ship).Emblems[static_cast<std::uint32_t>(index)];
    }
};

// An empty place gives an empty text, one emblem its name, and several a table of names in their
// order on the hull. Only a ship that is gone is an error.
ScriptResult ReadNames(PlaceOwner& owner, N5cHandle& value) {
    if (!owner.ship)
        return ScriptResult::InvalidIndex;
    const dmShipEmblem* const worn = owner.Get();
    // It reads through `worn`, so it may be called only once that is known not to be null.
    const auto name = [&](std::uint32_t i) {
        return ScriptText(worn->emblems[i] ? worn->emblems[i]->Name : "");
    };
    if (!worn || worn->emblems.Count() == 1) {
        value = worn ? name(0) : ScriptText("");
        return ScriptResult::Success;
    }
    value = N5cHandle::New<N5cTable>();
    for (std::uint32_t i = 0; i < worn->emblems.Count(); ++i)
        value.As<N5cTable>()->Append(*name(i));
    return ScriptResult::Success;
}

// An empty place reads as 0, the number that a newly painted emblem starts with.
ScriptResult ReadNumber(PlaceOwner& owner, N5cHandle& value) {
    if (!owner.ship)
        return ScriptResult::InvalidIndex;
    const dmShipEmblem* const worn = owner.Get();
    value = FieldToScript(worn ? worn->Number : 0);
    return ScriptResult::Success;
}

// The painter is told the group and the place, not the index, which means nothing once the entry
// has left the record.
void TakeOff(const PlaceOwner& owner) {
    const int index = owner.Find();
    if (index < 0)
        return;
    AsShip(*owner.ship).Emblems.RemoveAt(static_cast<std::uint32_t>(index));
    if (ShipEmblems* painter = FindPainter(*owner.ship))
        painter->TakeOff(owner.group, owner.place);
}

// A name, a table of names that stand side by side, or an empty text for nothing.
ScriptResult WriteNames(PlaceOwner& owner, N5cResource& value) {
    const N5cHandle names(value.Value(), true);
    // A ship that is gone and a record without a ship type are both refused here, so the ship can
    // be used freely below.
    const dmShipInfo* const type = owner.ship ? GetType(*owner.ship) : nullptr;
    if (!type)
        return ScriptResult::InvalidAssignment;
    // All names are checked before anything is changed. One wrong name in a table leaves the hull
    // as it was.
    TArray<EmblemHandle> chosen;
    // The handle is added before it is tested. That does no harm, because a failed test ends the
    // whole write and `chosen` is dropped. A known name of another group fails too: a star can't
    // be put among the ensigns.
    const auto choose = [&](const N5String& name) {
        chosen.Add(type->FindEmblem(name.View()));
        return chosen[chosen.Count() - 1] && chosen[chosen.Count() - 1]->group == owner.group;
    };
    for (std::uint32_t i = 0; i < names.Count(); ++i)
        if (!choose(names.ValueAt(i).GetString()))
            return ScriptResult::InvalidAssignment;
    // The value counts as a single name only if it has no elements. An empty text or an empty
    // table leaves `chosen` empty, which clears the place below.
    if (const N5String name = names.GetString(); names.Count() == 0 && !name.IsEmpty() && !choose(name))
        return ScriptResult::InvalidAssignment;
    if (chosen.IsEmpty()) {
        TakeOff(owner);
        return ScriptResult::Success;
    }
    // A new entry starts with number 0, while one that is there keeps its number and only changes
    // its emblems. Get finds the new entry because its first emblem has just been checked to be of
    // this group.
    TArray<dmShipEmblem>& worn = AsShip(*owner.ship).Emblems;
    if (owner.Find() < 0)
        worn.Add({chosen, owner.place, 0});
    owner.Get()->emblems = chosen;
    if (ShipEmblems* painter = FindPainter(*owner.ship))
        painter->PutOn(*owner.Get());
    return ScriptResult::Success;
}

// A number needs an emblem to belong to, so scripts have to set the name of an empty place first.
ScriptResult WriteNumber(PlaceOwner& owner, N5cResource& value) {
    dmShipEmblem* const worn = owner.Get();
    if (!worn)
        return ScriptResult::InvalidAssignment;
    FieldFromScript(worn->Number, N5cHandle(&value, true));
    if (ShipEmblems* painter = FindPainter(*owner.ship))
        painter->PutOn(*worn);
    return ScriptResult::Success;
}

constexpr ScriptMember<PlaceOwner> PlaceMembers[] = {
    {.name = "name", .read = ReadNames, .write = WriteNames},
    {.name = "number", .read = ReadNumber, .write = WriteNumber},
};

// Stands for the place and not for what is painted there. A script can keep it while the place is
// empty, paint it later, and test it as a condition to learn whether something is there.
class EmblemPlace final : public N5cBoundObject<PlaceOwner> {
public:
    explicit EmblemPlace(PlaceOwner owner)
        : N5cBoundObject(std::move(owner), PlaceMembers) {}
    bool IsTrue() override { return owner.Find() >= 0; }
    N5cHandle Clone() override { return N5cHandle::New<EmblemPlace>(owner); }
};

// ---- What the type offers

struct GroupOwner {
    ObjectReference ship;
    int group;
};

// The emblems of one group that one corporation offers. It keeps the corporation's name and
// searches the type for it at each access.
class CorporationEmblems final : public N5cResource {
public:
    CorporationEmblems(GroupOwner owner, N5String name)
        : owner(std::move(owner))
        , name(std::move(name)) {}

    // The key is 'count' or an index from 0. Anything outside the list ends in InvalidIndex.
    ScriptResult GetMember(N5cResource& key, N5cHandle& value, bool) override {
        const dmShipInfo* const type = owner.ship ? GetType(*owner.ship) : nullptr;
        const N5cHandle handle(&key, true);
        for (std::uint32_t i = 0; type && i < type->corporations.Count(); ++i) {
            if (type->corporations[i].Name != name)
                continue;
            // These are indices into the type's own Emblems, not emblems: if the list is {4, 7},
            // key 1 gives the name of Emblems[7].
            const TArray<unsigned>& emblems = type->corporations[i].emblems[owner.group];
            // A negative index turns into a huge one, -1 into 4294967295, and so fails the range
            // test below. For 'count' the result isn't used, as that key is tested first.
            const auto index = static_cast<std::uint32_t>(WholeNumber(handle.GetNumber()));
            if (handle.GetString() == "count")
                value = ScriptNumber(emblems.Count());
            else if (index < emblems.Count())
                value = ScriptText(type->Emblems[emblems[index]]->Name);
            else
                break;
            return ScriptResult::Success;
        }
        return ScriptResult::InvalidIndex;
    }
    N5cHandle Clone() override { return N5cHandle::New<CorporationEmblems>(owner, name); }

private:
    const GroupOwner owner;
    const N5String name;
};

// Answers in two ways: as a table by the name of a corporation, and as a function that tells
// whether the type has an emblem of that name in this group.
class OfferedEmblems final : public N5cResource {
public:
    explicit OfferedEmblems(GroupOwner owner)
        : owner(std::move(owner)) {}

    ScriptResult GetMember(N5cResource& key, N5cHandle& value, bool) override {
        const dmShipInfo* const type = owner.ship ? GetType(*owner.ship) : nullptr;
        const N5String name = N5cHandle(&key, true).GetString();
        if (!type ||
            std::ranges::none_of(type->corporations, [&](const auto& known) { return known.Name == name; }))
            return ScriptResult::InvalidIndex;
        value = N5cHandle::New<CorporationEmblems>(owner, name);
        return ScriptResult::Success;
    }
    // Gives 1 or 0. A name that belongs to another group gives 0, and so does a ship that is gone.
    ScriptResult Call(N5cList& arguments) override {
        const dmShipInfo* const type = owner.ship ? GetType(*owner.ship) : nullptr;
        const EmblemHandle emblem =
            type ? type->FindEmblem(CallArguments(arguments).Text(0).View()) : EmblemHandle();
        return FinishScriptCall(ScriptResult::Success, ScriptNumber(emblem && emblem->group == owner.group));
    }
    N5cHandle Clone() override { return N5cHandle::New<OfferedEmblems>(owner); }

private:
    const GroupOwner owner;
};

// ---- The way there

template <int Group>
ScriptResult GetPlace(ObjectReference& ship, N5cResource& key, N5cHandle& value) {
    // The place number isn't compared with anything here. Each number gives a value, which is
    // false in a condition as long as nothing is painted there.
    value =
        N5cHandle::New<EmblemPlace>(PlaceOwner{ship, Group, WholeNumber(N5cHandle(&key, true).GetNumber())});
    return ScriptResult::Success;
}

template <int Group>
N5cHandle GetOffered(Record& ship) {
    return N5cHandle::New<OfferedEmblems>(GroupOwner{&ship, Group});
}

// The template argument has to equal the index in GroupNames, here and in EmblemsMembers, or a
// name would lead to another group.
constexpr ObjectMember AllMembers[] = {
    {.name = GroupNames[0], .read = ReadLive<GetOffered<0>>},
    {.name = GroupNames[1], .read = ReadLive<GetOffered<1>>},
    {.name = GroupNames[2], .read = ReadLive<GetOffered<2>>},
};

constexpr ObjectMember EmblemsMembers[] = {
    {.name = GroupNames[0], .index = GetPlace<0>},
    {.name = GroupNames[1], .index = GetPlace<1>},
    {.name = GroupNames[2], .index = GetPlace<2>},
    {.name = "all", .read = ReadLive<[](Record& ship) {
                        return N5cHandle::New<N5cBoundObject<ObjectReference>>(&ship, AllMembers);
                    }>},
};

} // namespace

// Copies no emblems: a value that a script has kept shows later changes to the ship.
N5cHandle MakeEmblemsValue(Record& record) {
    return N5cHandle::New<N5cBoundObject<ObjectReference>>(&record, EmblemsMembers);
}
