/*
 * Lets scripts read and set the damage of single nodes of ships, stations and ports. A script
 * value holds a reference to the object and an index, and finds the node anew at each access,
 * after waiting for a live object to load. Writes go to the live object if it takes them and
 * otherwise to the record, while reads come from the record.
 */
#include "scriptapi/damage_values.h"

#include "mission/live_objects.h"
#include "scriptapi/ship_value.h"
#include "ships/ship.h"
#include "stations/cruiser.h"
#include "stations/port.h"
#include "world/station.h"

namespace {

using Record = dmLocationObject;

// Bounds how far a script's index can make the array grow in NodeOwner::Get.
constexpr std::uint32_t MostNodes = 1000; // of any model

TArray<DamageNode>* GetNodes(Record& record) {
    if (LiveObject* live = FindObjectByDescription(record))
        live->WaitForLoad(); // which gives the record its nodes
    if (auto* ship = dynamic_cast<dmShip*>(&record))
        return &ship->DamageNodes;
    if (auto* station = dynamic_cast<dmStation*>(&record))
        return &station->DamageNodes;
    auto* const port = dynamic_cast<dmPort*>(&record);
    return port ? &port->DamageNodes : nullptr;
}

struct NodeOwner {
    ObjectReference object;
    std::uint32_t index;

    // Makes the node if the record has too few: index 5 in an array of 2 adds 4 empty ones. The
    // pointer is good only until the array grows again, so it is fetched for each access and not
    // kept. Null if the object is gone, has no nodes or the index is out of range.
    DamageNode* Get() const {
        TArray<DamageNode>* const nodes = object && index < MostNodes ? GetNodes(*object) : nullptr;
        while (nodes && nodes->Count() <= index)
            nodes->Add({});
        return nodes ? &(*nodes)[index] : nullptr;
    }
};

template <float DamageNode::*Value>
ScriptResult ReadNode(NodeOwner& owner, N5cHandle& value) {
    const DamageNode* const node = owner.Get();
    if (!node)
        return ScriptResult::InvalidIndex;
    value = ScriptNumber(node->*Value);
    return ScriptResult::Success;
}

// Of what lives and is loaded. False where the record has to take the damage.
bool SetLiveNode(const Record& record, int node, float DamageNode::*layer, float damage) {
    // The layer is told apart by comparing member pointers, as ships and cruisers have separate
    // setters for armour and energy armour. A port takes the pointer itself.
    const bool isArmour = layer == &DamageNode::Armour;
    if (Ship* ship = FindLoadedShip(record)) {
        isArmour ? ship->SetNodeArmourDamage(node, damage) : ship->SetNodeEnergyDamage(node, damage);
        return true;
    }
    LiveObject* const live = FindObjectByDescription(record);
    if (!live || !live->IsLoaded())
        return false;
    if (auto* cruiser = dynamic_cast<Cruiser*>(live))
        return isArmour ? cruiser->SetNodeArmour(node, damage) : cruiser->SetNodeEnergyArmour(node, damage);
    auto* const port = dynamic_cast<Port*>(live);
    return port && port->armour.SetDamage(node, layer, damage);
}

// Counts the nodes of the live object, not those of the record, so it is 0 where nothing live is
// found, even if the record has some.
int CountLiveNodes(const Record& record) {
    if (const Ship* ship = FindLoadedShip(record))
        return ship->GetDamageNodeCount();
    const LiveObject* const live = FindObjectByDescription(record);
    if (const auto* cruiser = dynamic_cast<const Cruiser*>(live))
        return cruiser->GetDamageNodeCount();
    const auto* const port = dynamic_cast<const Port*>(live);
    return port && port->IsLoaded() ? port->armour.GetNodeCount() : 0;
}

template <float DamageNode::*Value>
ScriptResult WriteNode(NodeOwner& owner, N5cResource& value) {
    DamageNode* const node = owner.Get();
    if (!node)
        return ScriptResult::InvalidAssignment;
    const float damage = N5cHandle(&value, true).GetFloat();
    // Get has already waited for loading, so a live object is ready to take the damage here. The
    // record is written only when none did.
    if (!SetLiveNode(*owner.object, static_cast<int>(owner.index), Value, damage))
        node->*Value = damage;
    return ScriptResult::Success;
}

constexpr ScriptMember<NodeOwner> NodeMembers[] = {
    {.name = "armour", .read = ReadNode<&DamageNode::Armour>, .write = WriteNode<&DamageNode::Armour>},
    {.name = "energyArmour",
     .read = ReadNode<&DamageNode::EnergyArmour>,
     .write = WriteNode<&DamageNode::EnergyArmour>},
};

constexpr ObjectMember DamagesMembers[] = {
    {.name = "count", .read = ReadLive<[](Record& record) { return ScriptNumber(CountLiveNodes(record)); }>},
};

class DamagesMetatable final : public N5cBoundObject<ObjectReference> {
public:
    explicit DamagesMetatable(ObjectReference object)
        : N5cBoundObject(std::move(object), DamagesMembers) {}

    ScriptResult GetMember(N5cResource& key, N5cHandle& value, bool create) override {
        // Named members come first, and any other key is read as a number.
        if (Find(key))
            return N5cBoundObject::GetMember(key, value, create);
        // A negative number wraps to a huge index, -1 to 4294967295, which NodeOwner::Get turns
        // down.
        const auto index = static_cast<std::uint32_t>(WholeNumber(N5cHandle(&key, true).GetNumber()));
        value = N5cHandle::New<N5cBoundObject<NodeOwner>>(NodeOwner{owner, index}, NodeMembers);
        return ScriptResult::Success;
    }
    N5cHandle Clone() override { return N5cHandle::New<DamagesMetatable>(owner); }
};

} // namespace

std::optional<N5cHandle> MakeDamagesValue(Record& record) {
    // An object without nodes gets no value at all, rather than one with a count of 0.
    if (!GetNodes(record))
        return {};
    return N5cHandle::New<DamagesMetatable>(&record);
}

void RepairAllNodes(Record& record) {
    TArray<DamageNode>* const nodes = GetNodes(record);
    if (!nodes)
        return;
    // Zero damage is a whole node, so both layers of every live node are set to 0.
    for (int i = CountLiveNodes(record); i-- > 0;)
        for (const auto layer : {&DamageNode::Armour, &DamageNode::EnergyArmour})
            SetLiveNode(record, i, layer, 0);
    // The record is reset as well, since its nodes may outnumber the live ones, or there may be no
    // live object.
    for (DamageNode& node : *nodes)
        node = {};
}
