/*
 * Fills a ship from its script parameters. ReadShip goes through the members and hands lists to
 * the helpers; those for tasks, items and emblems append, so reading the same table twice would
 * double them. Members fetched with FindMember or ReadOptional may be missing; those fetched with
 * TakeMember or ReadRequired are added to the table as 0 when they are. The ship's type record has
 * to be set first, since emblems are looked up in it.
 */
#include "engine/script/table.h"
#include "world/read_damage.h"
#include "world/read_values.h"
#include "world/read_weapons.h"
#include "world/readers.h"
#include "world/ship.h"
#include "world/world.h"

namespace {

void ReadTasks(const N5cHandle& list, TArray<dmShip::AI_Element>& tasks) {
    ReadElements(list, [&](const N5cHandle& element, const N5cHandle&) {
        // A fresh task for each element, so a missing Type isn't taken over from the one before.
        dmShip::AI_Element task;
        ReadOptional(element, "Type", task.Type);
        task.Parameters = FindMember(element, "Parameters");
        tasks.Add(task);
    });
}

void ReadItems(const dmWorld& world, const N5cHandle& list, RecordList<dmItem>& items) {
    ReadElements(list, [&](const N5cHandle& element, const N5cHandle&) {
        dmItem& item = items.Add();
        ReadOptional(element, "Name", item.Name);
        item.typeRecord = world.FindEquipment(item.Name);
        ReadOptional(element, "Working", item.Working);
    });
}

void ReadCargo(const dmWorld& world, const N5cHandle& list, RecordList<dmItem>& cargo) {
    // ReadItems adds one item per element, so positions in the list and the cargo differ by this
    // number. With 2 items there already and 3 in the list, items 2 to 4 take their quantities
    // from elements 0 to 2.
    const std::uint32_t first = cargo.Count();
    ReadItems(world, list, cargo);
    for (std::uint32_t i = first; i < cargo.Count(); ++i)
        ReadOptional(list.ValueAt(i - first), "Quantity", cargo[i].Quantity);
}

void ReadEmblems(const N5cHandle& list, dmShip& ship) {
    // Stands in for a ship without a dmShipInfo record, so that FindEmblem can still be called and
    // each name still adds an entry.
    static const dmShipInfo unknownType;
    const auto* type = dynamic_cast<const dmShipInfo*>(ship.typeRecord);
    ReadElements(list, [&](const N5cHandle& element, const N5cHandle&) {
        dmShip::Emblem emblem;
        TArray<N5String> names;
        ReadVariants(TakeMember(element, "Name"), names);
        for (const N5String& name : names)
            emblem.emblems.Add((type ? *type : unknownType).FindEmblem(name));
        ReadRequired(element, "Place", emblem.Place);
        ReadOptional(element, "Number", emblem.Number);
        ship.Emblems.Add(emblem);
    });
}

void ReadDocking(const N5cHandle& parameters, dmShip& ship) {
    if (!ReadOptional(parameters, "DockingObjectName", ship.DockingObjectName))
        return;
    ship.DockingObjectName = ship.DockingObjectName.Substring(0, dmShip::DockingNameLength);
    // Required once a docking object is named, and not asked for otherwise; a missing one reads as
    // 0.
    ReadRequired(parameters, "DockingCheckPoint", ship.DockingCheckPoint);
}

} // namespace

void ReadShip(dmWorld& world, const N5cHandle& parameters, dmShip& ship) {
    ReadOptional(parameters, "AdvancedAutopilot", ship.AdvancedAutopilot);
    ReadOptional(parameters, "Energy", ship.Energy);
    ReadOptional(parameters, "TowerAIEnabled", ship.TowerAIEnabled);
    ReadOptional(parameters, "RelaxedNoFuel", ship.RelaxedNoFuel);
    ReadOptional(parameters, "OverridePhysics", ship.OverridePhysics);
    ReadOptional(parameters, "Disguise", ship.Disguise);
    ReadOptional(parameters, "AlwaysInPlayerWorld", ship.AlwaysInPlayerWorld);
    ReadOptional(parameters, "Burning", ship.Burning);
    ReadOptional(parameters, "DefenceShield", ship.DefenceShield);
    ReadRequired(parameters, "Hull", ship.Hull);
    ReadOptional(parameters, "FakeFire", ship.FakeFire);
    ReadElements(TakeMember(parameters, "CabinaRenderElements"),
                 [&](const N5cHandle& element, const N5cHandle&) {
                     N5String file;
                     ReadOptional(element, "FileName", file);
                     ship.CabinaRenderElements.Add(file);
                 });
    ReadDamageNodes(TakeMember(parameters, "DamageNodes"), ship.DamageNodes);
    ReadElements(TakeMember(parameters, "Systems"), [&](const N5cHandle& element, const N5cHandle&) {
        // Compared without cutting to a whole number: 0.5 counts as true here, though a bool read
        // by TakeValue would be false.
        ship.Systems.Add(element.GetNumber() != 0);
    });
    ReadList(TakeMember(parameters, "SystemTimes"), ship.SystemTimes);
    ReadOptional(parameters, "Level", ship.Level);
    ReadOptional(parameters, "LeaderWaitPlayer", ship.LeaderWaitPlayer);
    ReadDocking(parameters, ship);
    ReadOptional(parameters, "Overheat", ship.Overheat);
    // Engines are taken by position, from the first EngineCount values of the table. Without the
    // table none of them changes.
    if (const N5cHandle engines = FindMember(parameters, "Engines"))
        for (std::uint32_t i = 0; i < dmShip::EngineCount; ++i)
            TakeValue(engines.ValueAt(i), ship.Engines[i]);
    ReadOptional(parameters, "LinearVelocity", ship.LinearVelocity);
    ReadOptional(parameters, "AngularVelocity", ship.AngularVelocity);
    ReadOptional(parameters, "GodsMode", ship.GodsMode);
    ReadOptional(parameters, "FullGM", ship.FullGM);
    ReadOptional(parameters, "FakeAtmoFire", ship.FakeAtmoFire);
    ReadOptional(parameters, "FakeAtmoFireIntensity", ship.FakeAtmoFireIntensity);
    ReadOptional(parameters, "Owner", ship.Owner);
    ReadTasks(FindMember(parameters, "AI"), ship.AI);
    ReadElements(FindMember(parameters, "AIQueue"), [&](const N5cHandle& element, const N5cHandle&) {
        // Add returns the index of a new empty list, and the tasks are read straight into it, so
        // the queue is a list of task lists.
        ReadTasks(element, ship.AIQueue[ship.AIQueue.Add({})]);
    });
    ReadOptional(parameters, "Fuel", ship.Fuel);
    ReadWeapons(FindMember(parameters, "Weapons"), ship.Weapons, true);
    ReadItems(world, FindMember(parameters, "Upgrades"), ship.Upgrades);
    // Cargo is read like the upgrades, with a quantity for each item on top.
    ReadCargo(world, FindMember(parameters, "Cargo"), ship.Cargo);
    ReadEmblems(TakeMember(parameters, "Emblems"), ship);
}
