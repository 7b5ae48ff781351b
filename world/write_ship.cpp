/*
 * Writes a ship's saved members as script text, from flight values to the pilot's tasks. WriteShip
 * and its helpers append to the same storage, so the text follows the order of the calls.
 * Floating-point numbers printed here with Printf go through Finite first, because infinity and
 * NaN would come out as words.
 */
#include "engine/script/vm.h"
#include "world/location.h"
#include "world/ship.h"
#include "world/world.h"
#include "world/writers.h"

#include <mutex>

namespace {

// A member behind a test leaves no line when the test fails, such as TowerAIEnabled while it is
// true; the rest are written every time.
void WriteFlight(TableWriter& lines, const dmShip& ship) {
    if (ship.GodsMode)
        lines.Whole("GodsMode", ship.GodsMode);
    if (ship.FullGM)
        lines.Whole("FullGM", ship.FullGM);
    lines.Text("Owner", ship.Owner);
    lines.Whole("AlwaysInPlayerWorld", ship.AlwaysInPlayerWorld);
    lines.Fixed("Fuel", ship.Fuel);
    if (ship.AdvancedAutopilot)
        lines.Flag("AdvancedAutopilot", true);
    if (ship.OverridePhysics)
        lines.Flag("OverridePhysics", true);
    if (ship.RelaxedNoFuel)
        lines.Flag("RelaxedNoFuel", true);
    lines.Vector("LinearVelocity", ship.LinearVelocity);
    lines.Vector("AngularVelocity", ship.AngularVelocity);
    lines.Whole("DefenceShield", ship.DefenceShield);
    lines.Fixed("Hull", ship.Hull);
    lines.Whole("Burning", ship.Burning);
    lines.Whole("Level", ship.Level);
    if (!ship.DockingObjectName.IsEmpty()) {
        lines.Text("DockingObjectName", ship.DockingObjectName);
        lines.Whole("DockingCheckPoint", ship.DockingCheckPoint);
    }
    if (ship.LeaderWaitPlayer)
        lines.Whole("LeaderWaitPlayer", ship.LeaderWaitPlayer);
    if (ship.FakeFire >= 0.0000005f) // anything less is written as 0
        lines.Fixed("FakeFire", ship.FakeFire);
    if (!ship.TowerAIEnabled)
        lines.Flag("TowerAIEnabled", false);
    if (ship.FakeAtmoFire) {
        lines.Flag("FakeAtmoFire", true);
        lines.Fixed("FakeAtmoFireIntensity", ship.FakeAtmoFireIntensity);
    }
    // The cap keeps the cast to int in range. The fraction is dropped: 3.7 is written as 3 and
    // 5e12 as 1000000000, while 0.9 and NaN fail the test and leave no line.
    if (ship.Overheat >= 1)
        lines.Whole("Overheat", static_cast<int>(std::min(ship.Overheat, 1e9f)));
    if (ship.Disguise)
        lines.Flag("Disguise", true);
    lines.Fixed("Energy", ship.Energy);
}

void WriteCabina(TableWriter& lines, const dmShip& ship) {
    if (ship.CabinaRenderElements.IsEmpty())
        return;
    lines.Key("CabinaRenderElements").WriteChar('{');
    lines.Elements(ship.CabinaRenderElements, ",", [&](const N5String& file) {
        lines.storage.WriteText("\n\t\t\t{'FileName' => ").WriteQuoted(file, '\'', true).WriteChar('}');
    });
    lines.storage.WriteText("\n\t\t},\n");
}

void WriteSystems(TableWriter& lines, const dmShip& ship) {
    lines.Key("Systems").WriteText("{ ");
    lines.Elements(ship.Systems, ", ",
                   [&](char isOff) { lines.storage.WriteText(isOff ? "true" : "false"); });
    lines.storage.WriteText(" },\n");
    lines.Key("SystemTimes").WriteText("{ ");
    // %g keeps six significant digits, so 12.3456789 becomes 12.3457.
    lines.Elements(ship.SystemTimes, ", ", [&](float time) { lines.storage.Printf("%g", Finite(time)); });
    lines.storage.WriteText(" },\n");
}

void WriteEmblems(TableWriter& lines, const dmShip& ship) {
    Storage& storage = lines.storage;
    lines.Key("Emblems").WriteText("{ ");
    const char* separator = "";
    for (const dmShip::Emblem& emblem : ship.Emblems) {
        TArray<N5String> names;
        // Empty variants are dropped: A, none, B gives {'A','B'}, and A alone gives just 'A'
        // without inner braces.
        for (const dmShipInfo::EmblemHandle& variant : emblem.emblems)
            if (variant)
                names.Add(variant->Name);
        // The first variant is required, so an emblem with none, B is skipped whole. The names are
        // tested first, which means index 0 is read only when some variant exists.
        if (names.IsEmpty() || !emblem.emblems[0])
            continue;
        storage.WriteText(separator).WriteText("{ 'Name'=>").WriteText(names.Count() > 1 ? "{" : "");
        lines.Elements(names, ",", [&](const N5String& name) { storage.WriteQuoted(name, '\'', true); });
        storage.WriteText(names.Count() > 1 ? "}" : "");
        storage.Printf(", 'Place'=>%d, 'Number'=>%g }", emblem.Place, Finite(emblem.Number));
        // Set only after an emblem is written, so a skipped one leaves no stray comma.
        separator = ", ";
    }
    storage.WriteText(" },\n");
}

void WriteItems(TableWriter& lines, const char* key, const RecordList<dmItem>& items, bool areCargo) {
    if (items.IsEmpty())
        return;
    lines.Key(key).WriteText("{\n");
    lines.Lines(items, [&](const dmItem& item) {
        TableWriter members(lines.storage, "\t\t\t\t");
        lines.storage.WriteText("\t\t\t{\n");
        members.Text("Name", item.Name);
        // Cargo is kept by amount, upgrades by their Working value; either one is the last member,
        // so it passes a bare line end.
        if (areCargo)
            members.Fixed("Quantity", item.Quantity, "\n");
        else
            members.Whole("Working", item.Working, "\n");
        lines.storage.WriteText("\t\t\t}");
    });
    lines.storage.WriteText("\t\t},\n");
}

// Shared by AI and the lists in AIQueue, which lie one level deeper, hence the indent and the
// closing text as arguments. Takes no lock itself: the caller must hold the VM mutex while script
// values are read.
void WriteTasks(Storage& storage, N5cVM* vm, const TArray<dmShip::AI_Element>& tasks, const char* indent,
                const char* end) {
    const char* separator = "\n\t";
    for (const dmShip::AI_Element& task : tasks) {
        storage.WriteText(separator).WriteText(indent).WriteText("{\n");
        storage.WriteText(indent).WriteText("\t\t'Type' => ").WriteQuoted(task.Type, '\'', true);
        // Gathered apart first, so the Parameters key appears only if there is text for it; a task
        // without parameters, or a ship without a world, gives the Type alone.
        Storage parameters;
        if (task.Parameters && vm)
            StoreScriptValue(*vm, task.Parameters.Get(), parameters);
        if (!parameters.Text().empty())
            storage.WriteText(",\n")
                .WriteText(indent)
                .WriteText("\t\t'Parameters' => ")
                .WriteText(parameters.Text());
        storage.WriteText(end);
        separator = ",\n\t";
    }
}

void WritePilot(TableWriter& lines, const dmShip& ship) {
    Storage& storage = lines.storage;
    const std::lock_guard lock(N5cVM::Mutex()); // the tasks' parameters are script values
    N5cVM* vm = ship.location && ship.location->world ? &ship.location->world->vm : nullptr;
    lines.Key("AI").WriteChar('{');
    WriteTasks(storage, vm, ship.AI, "\t\t", "\n\t\t\t}");
    storage.WriteText("\n\t\t},\n");

    lines.Key("AIQueue").WriteChar('{');
    lines.Elements(ship.AIQueue, ",\n\t", [&](const TArray<dmShip::AI_Element>& tasks) {
        storage.WriteText("\t\t{\n");
        WriteTasks(storage, vm, tasks, "\t\t\t", "\t\n\t\t\t}");
        storage.WriteText("\t\t}\n");
    });
    // No comma here, unlike after the other tables, so WritePilot must stay the last call in
    // WriteShip.
    storage.WriteText("\n\t\t}\n");
}

} // namespace

void WriteShip(Storage& storage, const dmShip& ship) {
    TableWriter lines(storage, "\t\t");
    WriteFlight(lines, ship);
    WriteCabina(lines, ship);
    WriteDamageNodes(storage, ship.DamageNodes);
    WriteSystems(lines, ship);
    WriteEmblems(lines, ship);
    // Written even when there are no engines, while an empty Cargo or Upgrades leaves out its key.
    lines.Key("Engines").WriteText("{\n");
    lines.Lines(std::span(ship.Engines), [&](float engine) { storage.Printf("\t\t\t%f", Finite(engine)); });
    storage.WriteText("\t\t},\n");
    WriteItems(lines, "Cargo", ship.Cargo, true);
    WriteItems(lines, "Upgrades", ship.Upgrades, false);
    WriteWeapons(storage, ship.Weapons, true);
    storage.WriteText("\t\t},\n");
    WritePilot(lines, ship);
}
