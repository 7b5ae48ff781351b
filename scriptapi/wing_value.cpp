/*
 * Lets scripts hold a wing of ships and change it. The table WingMembers leads the script's names
 * to the methods of Wing, and N5cWing binds it to a weak reference, so a value doesn't keep its
 * wing alive and turns false when the wing has gone. CreateWing hands a new wing to the mission's
 * tasks, which own it from then on, and gives back such a value.
 */
#include "scriptapi/wing_value.h"

#include "ai/wing.h"
#include "engine/script/live_members.h"
#include "engine/script/storage.h"
#include "engine/script/table.h"
#include "game/running_game.h"
#include "mission/mission.h"
#include "objects/object_value.h"
#include "scriptapi/world_object.h"
#include "world/ship.h"

namespace {

using WingOwner = WeakReference<Wing>;

// Null for what is no object, for an object that has gone and for one that is no ship. It asks the
// owner itself and not GetRecord, so a ship without a location still counts.
dmShip* AsShip(const N5cHandle& value) {
    const auto* object = value.As<ObjectMetatable>();
    return object ? dynamic_cast<dmShip*>(object->owner.Get()) : nullptr;
}

// Each argument is a ship or a table of them.
template <class Act>
void ForEachShip(const CallArguments& arguments, Act act) {
    const auto take = [&act](const N5cHandle& value) {
        if (dmShip* ship = AsShip(value))
            act(*ship);
    };
    for (std::uint32_t i = 0; arguments.Has(i); ++i) {
        const N5cHandle value = arguments.At(i);
        take(value);
        // Tables are opened one level deep: a table within a table is passed over, since it is no
        // ship itself.
        for (std::uint32_t j = 0; value.As<N5cTable>() && j < value.Count(); ++j)
            take(value.ValueAt(j));
    }
}

N5cHandle GetShips(Wing& wing) {
    N5cHandle ships = N5cHandle::New<N5cTable>();
    for (std::size_t i = 0; i < wing.GetPlaceCount(); ++i) {
        const N5cHandle ship = MakeObjectValue(wing.GetRecord(i));
        // A place without a ship gets the number 0 rather than no entry, so that keys match
        // places: with ships in places 0 and 2 of three, the table holds ship, 0, ship.
        ships.MemberByKey(ScriptNumber(static_cast<double>(i))).Set(ship ? ship : ScriptNumber(0));
    }
    return ships;
}

constexpr ScriptMember<WingOwner> WingMembers[] = {
    {.name = "leader",
     .read = ReadLive<[](Wing& wing) { return MakeObjectValue(wing.GetRecord(0)); }>,
     .write = WriteLive<[](Wing& wing, const N5cHandle& value) {
         if (dmShip* ship = AsShip(value))
             wing.SetLeader(*ship);
     }>},
    {.name = "ships", .read = ReadLive<GetShips>},
    {.name = "grouped", .read = ReadLive<[](Wing& wing) { return ScriptNumber(wing.IsGrouped()); }>},
    {.name = "regroup", .call = CallLive<[](Wing& wing, const CallArguments& arguments) {
                            wing.SetFormation(Wing::FindFormation(arguments.Text(0).View()));
                            return N5cHandle();
                        }>},
    {.name = "add", .call = CallLive<[](Wing& wing, const CallArguments& arguments) {
                        ForEachShip(arguments, [&](dmShip& ship) { wing.Add(ship); });
                        return N5cHandle();
                    }>},
    {.name = "remove", .call = CallLive<[](Wing& wing, const CallArguments& arguments) {
                           ForEachShip(arguments, [&](dmShip& ship) { wing.Remove(ship); });
                           return N5cHandle();
                       }>},
    {.name = "has", .call = CallLive<[](Wing& wing, const CallArguments& arguments) {
                        const dmShip* ship = AsShip(arguments.At(0));
                        return ScriptNumber(ship && wing.Has(*ship));
                    }>},
    {.name = "delete", .call = CallLive<[](Wing& wing, const CallArguments&) {
                           wing.Disband();
                           return N5cHandle();
                       }>},
};

class N5cWing final : public N5cBoundObject<WingOwner>, public N5cStorable {
public:
    explicit N5cWing(WingOwner wing)
        : N5cBoundObject(std::move(wing), WingMembers) {}

    bool IsTrue() override { return owner.Get() != nullptr; }
    N5cHandle Clone() override { return N5cHandle::New<N5cWing>(owner); }
    // The text finds the wing again by its id when it is run, so it needs a wing with that id
    // there by then.
    void Store(Storage& storage) override {
        if (owner)
            storage.Printf("scenario.findwing(%u)", owner->id);
        else
            storage.WriteText("0");
    }
};

} // namespace

N5cHandle MakeWingValue(Wing& wing) { return N5cHandle::New<N5cWing>(&wing); }

N5cHandle CreateWing(Mission& mission, const CallArguments& arguments) {
    const N5cHandle ships = arguments.At(0);
    const bool keepsPlaces = arguments.Flag(2);
    // The cast back is sound because the task that went in was made as a Wing in the same
    // statement.
    auto& wing = static_cast<Wing&>(mission.tasks.Insert(
        std::make_unique<Wing>(mission.game, static_cast<std::uint32_t>(arguments.Integer(1)))));
    // A ship that is in the wing already is skipped, and what is no ship is appended as null if
    // places are kept. From a, 0, a, b that makes a, free, b; without the flag it makes a, b.
    for (std::uint32_t i = 0; i < ships.Count(); ++i)
        if (dmShip* ship = AsShip(ships.ValueAt(i)); ship ? !wing.Has(*ship) : keepsPlaces)
            wing.Append(ship);
    return MakeWingValue(wing);
}

// A value comes back even when Find gives null. It is false then, so scripts can test it.
N5cHandle FindWingById(Mission&, const CallArguments& arguments) {
    return N5cHandle::New<N5cWing>(Wing::Find(static_cast<std::uint32_t>(arguments.Integer(0))));
}
