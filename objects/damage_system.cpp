/*
 * Builds nodes with graded effects from an ini section and keeps them in step with each node's
 * condition. ReadNodes creates the nodes, BindModel ties them to parts of the owner's model, and
 * SetCondition switches effects on and off as thresholds are crossed. The calls of a frame reach
 * only effects that are on, while binding and unbinding reach them all. BeginRender and EndRender
 * belong in pairs around the drawing, since the second puts back the shape and textures that the
 * first let the effects change.
 */
#include "objects/damage_system.h"

#include "engine/core/ini_cache.h"
#include "engine/render/node.h"
#include "objects/damage_effects.h"
#include "objects/live_object.h"
#include "objects/named_parts.h"
#include "world/damage_node.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <string>

LiveObject& DamageSystem::Effect::GetOwnerObject() const { return node->system.owner; }
N5tNode* DamageSystem::Effect::GetModelNode() const { return node->modelNode; }

// True says only that the key was there: an index out of range is noted in the log and still
// handed back.
bool DamageSystem::Effect::ReadIndex(int& index, int count, const N5String& file, const N5String& section,
                                     const N5String& key) {
    if (!IniGetInt(index, file, section, key))
        return false;
    if (index < 0 || index >= count)
        IniNoteMistake(file, section, key, "counts from 0 and should be below " + std::to_string(count));
    return true;
}

// ---- Reading

void DamageSystem::ReadNodes(const N5String& newFile, const N5String& newSection,
                             std::span<const EffectKind> kinds) {
    file = newFile;
    section = newSection;
    nodes.clear();
    N5mVector place;
    for (std::string prefix = "Node0"; IniGetVector(place, file, section, prefix + "Position");
         prefix = "Node" + std::to_string(nodes.size())) {
        // Each node has its own allocation, so the pointers that effects keep to it stay good
        // while the list grows.
        Node& node = *nodes.emplace_back(std::make_unique<Node>(*this));
        node.position = node.localPosition = place;
        IniGetFloat(node.radius, file, section, prefix + "Radius");
        IniGetBool(node.followsModel, file, section, prefix + "Binded");
        IniGetN5String(node.modelNodeName, file, section, prefix + "Model");
        ReadLevel(node, node.destroyedLevel, file, section, prefix, kinds);
        float threshold = 0;
        for (std::string level = prefix + "Damage0"; IniGetFloat(threshold, file, section, level);
             level = prefix + "Damage" + std::to_string(node.levels.size())) {
            // The level is in its place before its effects are read; the reference to it holds
            // only until the next push_back.
            node.levels.push_back({threshold, {}});
            ReadLevel(node, node.levels.back(), file, section, level, kinds);
        }
    }
}

void DamageSystem::ReadLevel(Node& node, Level& level, const N5String& file, const N5String& section,
                             const std::string& prefix, std::span<const EffectKind> kinds) {
    constexpr const char* separators = " ,\t\r\n";
    const std::string list = IniGetText(file, section, prefix + "Effect");
    for (std::size_t start = list.find_first_not_of(separators); start != list.npos;
         start = list.find_first_not_of(separators, start)) {
        // The last name has no separator after it, so the end of the list stands in: "smoke light"
        // gives 0 to 5, then 6 to 11.
        const std::size_t end = std::min(list.find_first_of(separators, start), list.size());
        const std::string name = list.substr(start, end - start);
        start = end;
        const auto kind = std::ranges::find_if(
            kinds, [&](const EffectKind& candidate) { return name.starts_with(candidate.name); });
        std::unique_ptr<Effect> effect = kind != kinds.end() ? kind->create() : nullptr;
        if (!effect) {
            IniNoteMistake(file, section, prefix + "Effect", "names no effect with '" + name + "'");
            continue;
        }
        effect->node = &node;
        // The key takes the whole listed name, not the kind's, so smoke1 and smoke2 each have
        // parameters of their own.
        effect->Read(file, section, prefix + "Effect" + name);
        (effect->IsSystemEffect() ? node.destroyedLevel : level).effects.push_back(std::move(effect));
    }
}

// ---- The condition

int DamageSystem::Node::GetIndex() const {
    const auto found = std::ranges::find(system.nodes, this, &std::unique_ptr<Node>::get);
    return static_cast<int>(found - system.nodes.begin());
}

void DamageSystem::Node::SetCondition(float newCondition, const N5mVector& hitPoint) {
    // No threshold compares greater than NaN, so letting it through would switch on every level.
    if (std::isnan(newCondition))
        return;
    // Finds the first level not yet reached; its index is the number of active ones, which is why
    // thresholds must ascend. With 0.4 and 0.7, a condition of 0.5 gives 1, and exactly 0.7 gives
    // 2.
    const auto higher =
        std::ranges::find_if(levels, [&](const Level& level) { return level.threshold > newCondition; });
    const auto active = static_cast<unsigned>(higher - levels.begin());
    const bool wasDestroyed = IsDestroyed();
    condition = newCondition; // before the effects, which may damage the owner again
    const unsigned before = std::exchange(activeLevels, active);

    if (IsDestroyed() != wasDestroyed)
        for (const auto& effect : destroyedLevel.effects)
            wasDestroyed ? effect->SwitchOff() : effect->SwitchOn(hitPoint);
    // The number of active levels is up to date even here; only the effects of the levels are held
    // back.
    if (!system.applyEffects)
        return;
    // At most one of these two loops runs. Going from 3 levels to 1 switches off levels 1 and 2;
    // going from 0 to 2 switches on levels 0 and 1.
    for (unsigned i = active; i < before; ++i)
        for (const auto& effect : levels[i].effects)
            effect->SwitchOff();
    for (unsigned i = before; i < active; ++i)
        for (const auto& effect : levels[i].effects)
            effect->SwitchOn(hitPoint);
}

// ---- Searching. A node without a size never draws a hit from another one.

int DamageSystem::FindNearestNode(const N5mVector& point) const {
    int nearest = 0;
    float least = std::numeric_limits<float>::infinity();
    for (int i = 0; i < GetNodeCount(); ++i) {
        const Node& node = GetNode(i);
        // Distance counts less for a large node: with radius 4 at distance 6 the measure is 3,
        // which beats radius 1 at distance 4.
        const float measure = (point - node.position).Length() / std::sqrt(node.radius);
        if (measure < least) {
            least = measure;
            nearest = i;
        }
    }
    return nearest;
}

int DamageSystem::FindNearestNodeIf(const N5mVector& point,
                                    const std::function<bool(const Node&)>& accepts) const {
    struct {
        int index = -1;
        float distance = std::numeric_limits<float>::infinity();
    } accepted, any;
    for (int i = 0; i < GetNodeCount(); ++i) {
        const float distance = (point - GetNode(i).position).Length();
        if (distance < any.distance)
            any = {i, distance};
        // Plain distance here, without the radius. The predicate is asked only about nodes nearer
        // than the best one accepted so far.
        if (distance < accepted.distance && accepts(GetNode(i)))
            accepted = {i, distance};
    }
    return std::max(accepted.index >= 0 ? accepted.index : any.index, 0);
}

// ---- Every frame. Effects may repair or destroy their own node meanwhile.

template <class Do>
void DamageSystem::ForEachActive(Do action) const {
    for (const auto& node : nodes) {
        // The count is read again at each step, because an action may change the node's condition
        // and with it the active levels.
        for (unsigned i = 0; applyEffects && i < node->activeLevels; ++i)
            for (const auto& effect : node->levels[i].effects)
                action(*effect);
        if (node->IsDestroyed())
            for (const auto& effect : node->destroyedLevel.effects)
                action(*effect);
    }
}

template <class Do>
void DamageSystem::ForEachEffect(Do action) {
    for (const auto& node : nodes)
        node->ForEach<Effect>(action);
}

bool DamageSystem::HasLost(const N5mVector& point) const {
    bool isLost = false;
    ForEachActive([&, nearest = FindNearestNode(point)](const Effect& effect) {
        isLost |= effect.node->GetIndex() == nearest && dynamic_cast<const BreakPart*>(&effect);
    });
    return isLost;
}

void DamageSystem::Update(float time) {
    ForEachActive([time](Effect& effect) { effect.Update(time); });
}
void DamageSystem::BeginRender() {
    ShapeModel(true);
    ForEachActive([](Effect& effect) { effect.BeginRender(); });
}
void DamageSystem::Cover(IDirect3DTexture9*& place, IDirect3DTexture9* texture,
                         const IDirect3DTexture9* from) {
    // Only the first cover of a place records what belongs there. If a second effect covers it
    // again, `from` is still compared with the original texture, not with the first cover.
    const IDirect3DTexture9* const own = covered.try_emplace(&place, place).first->second;
    if (own && (!from || own == from))
        place = texture;
}
void DamageSystem::EndRender() {
    // The map is emptied as well, so the next frame records the textures afresh.
    for (const auto& [place, own] : std::exchange(covered, {}))
        *place = own;
    ShapeModel(false);
}
void DamageSystem::Render() {
    ForEachActive([](Effect& effect) { effect.Render(); });
}

void DamageSystem::ShapeModel(bool damaged) const {
    // Users may nest: only the change from 0 to 1 shapes the model, and only the one from 1 to 0
    // restores it. Each call with true therefore needs one with false.
    shapes += damaged ? 1 : -1;
    if (shapes == (damaged ? 1 : 0))
        ForEachActive([damaged](const Effect& effect) { effect.ShapeModel(damaged); });
}

DamageSystem::Shape::Shape(const LiveObject& object)
    : system(object.GetDamageSystem()) {
    if (system)
        system->ShapeModel(true);
}

DamageSystem::Shape::~Shape() {
    if (system)
        system->ShapeModel(false);
}

void DamageSystem::UpdateNodePositions() {
    for (const auto& node : nodes) {
        // Starts from the place in the ini file each time, or the transforms would add up from
        // frame to frame.
        node->position = node->localPosition;
        if (node->followsModel && node->modelNode)
            node->position.TransformPointSelf(ComputeNodeWorldTransform(node->modelNode));
    }
}

// ---- The model

void DamageSystem::BindModel() {
    N5tNode* const root = owner.GetModelNode();
    bool isComplete = true;
    for (const auto& node : nodes) {
        const bool belongsToPart = root && !node->modelNodeName.IsEmpty();
        node->modelNode = belongsToPart ? root->FindByName(node->modelNodeName.CharPtr()) : nullptr;
        isComplete &= !belongsToPart || node->modelNode;
    }
    // Parts can be missing only where there is a root, so it isn't null here.
    if (!isComplete)
        NoteMissingParts(*root, file, {{{section.CharPtr(), "NodeModel"}}});
    // Comes after the loop, so that effects find the model nodes of all nodes set.
    ForEachEffect([](Effect& effect) { effect.BindModel(); });
}

void DamageSystem::UnbindModel() {
    // Effects let go first, while their model nodes can still be reached.
    ForEachEffect([](Effect& effect) { effect.UnbindModel(); });
    for (const auto& node : nodes)
        node->modelNode = nullptr;
}

unsigned DamageSystem::GetMaxActiveLevel() const {
    unsigned most = 0;
    for (const auto& node : nodes)
        most = std::max(most, node->activeLevels);
    return most;
}

bool DamageSystem::IsAnyDestroyed() const {
    return std::ranges::any_of(nodes, [](const auto& node) { return node->IsDestroyed(); });
}

float GetDamageFraction(const DamageNode& taken, float energyArmour, float armour) {
    // Once the armour is hit, the energy armour counts as used up. With 100 and 50, 60 taken from
    // the energy armour gives 60 / 150 = 0.4, and 20 taken from the armour gives 120 / 150 = 0.8.
    const float damage = taken.Armour > 0.000001f ? energyArmour + taken.Armour : taken.EnergyArmour;
    const float whole = energyArmour + armour;
    if (whole <= 0)
        return damage > 0 ? 1 : 0;
    return damage / whole;
}
