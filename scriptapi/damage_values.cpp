#include "scriptapi/damage_values.h"

#include "scriptapi/ship_value.h"
#include "ships/ship.h"
#include "world/station.h"

namespace {

using Record = dmLocationObject;

constexpr std::uint32_t MostNodes = 1000; // of any model

TArray<DamageNode>* GetNodes(Record& record) {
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

template <float DamageNode::*Value, void (Ship::*Set)(int, float)>
ScriptResult WriteNode(NodeOwner& owner, N5cResource& value) {
    DamageNode* const node = owner.Get();
    if (!node)
        return ScriptResult::InvalidAssignment;
    const auto damage = static_cast<float>(N5cHandle(&value, true).GetNumber());
    if (Ship* ship = FindLoadedShip(*owner.object))
        (ship->*Set)(static_cast<int>(owner.index), damage);
    else
        node->*Value = damage;
    return ScriptResult::Success;
}

constexpr ScriptMember<NodeOwner> NodeMembers[] = {
    {.name = "armour",
     .read = ReadNode<&DamageNode::Armour>,
     .write = WriteNode<&DamageNode::Armour, &Ship::SetNodeArmourDamage>},
    {.name = "energyArmour",
     .read = ReadNode<&DamageNode::EnergyArmour>,
     .write = WriteNode<&DamageNode::EnergyArmour, &Ship::SetNodeEnergyDamage>},
};

constexpr ObjectMember DamagesMembers[] = {
    {.name = "count", .read = ReadLive<[](Record& record) {
                          const Ship* const ship = FindLoadedShip(record);
                          return ScriptNumber(ship ? ship->GetDamageNodeCount() : 0);
                      }>},
};

class DamagesMetatable final : public N5cBoundObject<ObjectReference> {
public:
    explicit DamagesMetatable(ObjectReference object)
        : N5cBoundObject(std::move(object), DamagesMembers) {}

    ScriptResult GetMember(N5cResource& key, N5cHandle& value, bool create) override {
        if (Find(key))
            return N5cBoundObject::GetMember(key, value, create);
        const auto index = static_cast<std::uint32_t>(WholeNumber(N5cHandle(&key, true).GetNumber()));
        value = N5cHandle::New<N5cBoundObject<NodeOwner>>(NodeOwner{owner, index}, NodeMembers);
        return ScriptResult::Success;
    }
    N5cHandle Clone() override { return N5cHandle::New<DamagesMetatable>(owner); }
};

} // namespace

std::optional<N5cHandle> MakeDamagesValue(Record& record) {
    if (!GetNodes(record))
        return {};
    return N5cHandle::New<DamagesMetatable>(&record);
}

void RepairAllNodes(Record& record) {
    TArray<DamageNode>* const nodes = GetNodes(record);
    if (!nodes)
        return;
    Ship* const ship = FindLoadedShip(record);
    for (int i = 0; ship && i < ship->GetDamageNodeCount(); ++i) {
        ship->SetNodeArmourDamage(i, 0);
        ship->SetNodeEnergyDamage(i, 0);
    }
    for (DamageNode& node : *nodes)
        node = {};
}
