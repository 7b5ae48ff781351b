/*
 * Keeps what weapons share: their slot and type, the mount, the leave to fire, energy and states.
 * Load copies switches and figures from the slot and the type; BindToModel works out the mount
 * from the local one, and MoveMount carries it further. A kind asks Weapon::Fire for leave,
 * HasEnergy before a shot and DrainEnergy after it, and calls Update in each frame so that timed
 * states end. The owner, the clock and the energy are reached through set, which must be in place
 * before they are asked for.
 */
#include "weaponry/weapon.h"

#include "engine/render/device.h"
#include "engine/render/resource_cache.h"
#include "engine/script/vm.h"
#include "objects/game_scene.h"
#include "objects/live_object.h"
#include "objects/multitarget_object.h"
#include "objects/object_value.h"
#include "objects/physics/body_frame.h"
#include "weaponry/weapons.h"

#include <algorithm>

TVector<double> ShotTarget::ResolvePoint() const {
    LiveObject* const aim = object;
    if (!aim)
        return point;
    MultitargetObject* const parts = part != WholeObject ? aim->GetMultitarget() : nullptr;
    // A part that the object doesn't have falls back to the object's position, as WholeObject
    // does.
    return parts && part >= 0 && part < parts->GetTargetCount() ? parts->GetTargetPoint(part).position
                                                                : aim->GetPosition();
}

Weapon::~Weapon() {
    if (model)
        ResourceCache::Instance().ReleaseModel(model);
}

LiveObject& Weapon::GetOwner() const { return set->owner; }
bool Weapon::IsRemote() const { return set->remote; }
float Weapon::GetFrameTime() const { return set->owner.game.clock.frameTime; }

// ---- Loading

void Weapon::Load(ShipWeapon& newSlot, const dmWeaponInfo& type, bool sounds) {
    withSounds = sounds;
    slot = &newSlot;
    info = &type;
    enabled = newSlot.Enabled;
    activated = newSlot.Masked;
    damageFactor = type.DamageFactor;
    energyUse = type.EnergyUse;
    if (kind != Secondary || type.CanonModel.IsEmpty())
        return;
    model = ResourceCache::Instance().AcquireModel(type.CanonModel.CharPtr());
    if (model)
        CollectRocketNodes(*model);
}

void Weapon::CollectRocketNodes(N5tNode& from) {
    // What hangs below a rocket belongs to it and isn't searched. The order in which the nodes are
    // found is the order in which they vanish.
    if (from.name.Substring(0, 6).CompareCString("rocket") == 0) {
        rocketNodes.push_back(&from);
        return;
    }
    for (N5tNode* child = from.firstChild; child; child = child->next)
        CollectRocketNodes(*child);
}

// ---- The mount

void Weapon::BindToModel(N5tNode* ownerModel) {
    if (!ownerModel) {
        node = nullptr;
        return;
    }
    // The node is looked up once and kept. Before another model is bound, null must be passed, or
    // the node would still be that of the old one.
    if (!node && !nodeName.IsEmpty())
        node = ownerModel->FindByName(nodeName.CharPtr());
    // Starts afresh each time, or the motions of earlier frames would add up.
    mount = localMount;
    if (node)
        MoveMount(ComputeNodeWorldTransform(node));
}

void Weapon::MoveMount(const N5mMatrix& motion) {
    mount.origin.TransformPointSelf(motion);
    mount.direction.TransformDirection(mount.direction, motion);
    mount.matrix.MultiplySelf(motion);
    mount.matrix.t = {};
}

void Weapon::UpdateMount(const N5mVector& position, const N5mQuaternion& orientation) {
    N5mMatrix turn;
    orientation.ToMatrix(turn);
    mount.origin = ToWorld(orientation, localMount.origin) + position;
    mount.direction = ToWorld(orientation, localMount.direction);
    mount.matrix = localMount.matrix * turn;
}

std::size_t Weapon::GetFiredRocketNodes() const {
    const auto left = static_cast<std::size_t>(std::max(GetAmmo(), 0));
    // With 4 nodes and 1 rocket left, 3 are gone and the next one leaves from index 3. More
    // ammunition than nodes hides none.
    return left < rocketNodes.size() ? rocketNodes.size() - left : 0;
}

N5mVector Weapon::GetMuzzlePoint() const {
    // Without ammunition the index below would be one past the last node.
    if (rocketNodes.empty() || GetAmmo() <= 0)
        return mount.origin;
    N5mVector muzzle = ComputeNodeWorldTransform(rocketNodes[GetFiredRocketNodes()]).t;
    return muzzle.TransformPointSelf(mount.matrix) + mount.origin;
}

void Weapon::DrawModel() {
    if (!model || !enabled)
        return;
    const std::size_t fired = GetFiredRocketNodes();
    for (std::size_t i = 0; i < fired; ++i)
        rocketNodes[i]->enabled = 0;
    N5mMatrix place = mount.matrix;
    place.t = mount.origin;
    DevPushWorldMatrix(place, 1);
    model->Draw();
    DevPopWorldMatrix();
    // The nodes are hidden for this one drawing only, and the count is worked out anew for the
    // next.
    for (std::size_t i = 0; i < fired; ++i)
        rocketNodes[i]->enabled = 1;
}

// ---- Firing

bool Weapon::Fire(const ShotTarget& aim) {
    // Kept even when the order is refused.
    lastAim = aim;
    if (!enabled) {
        GetOwner().OnDisabledWeaponFire(*this);
        return false;
    }
    return activated || firesUnchosen || kind == Special || (kind == Primary && set->fireAllPrimary);
}

void Weapon::SetEnabled(bool on) {
    if (set->remote)
        return;
    enabled = on;
    if (!on)
        StopFiring();
    if (ShipWeapon* record = GetSlot())
        record->Enabled = on;
}

void Weapon::SetActivated(bool on) {
    if (set->remote || activated == on)
        return;
    StopLock(true);
    activated = on;
    if (!on && !set->fireAllPrimary)
        StopFiring();
    if (ShipWeapon* record = GetSlot())
        record->Masked = on;
}

void Weapon::ComplainEmpty(int emptyState) {
    GetOwner().OnWeaponEmpty(*this);
    SetStateFor(emptyState, 0.6f);
}

void Weapon::NotifyFired() {
    // Counted before the listeners are told, so that they read this shot's own number.
    ++shotCount;
    if (fireListener)
        fireListener->OnWeaponFired(*this);
    if (set->events)
        set->events->OnWeaponFired(*set, *this);
}

void Weapon::OnFired() {
    ShipWeapon* const record = GetSlot();
    if (!set->remote && record && record->MissilesLeft > 0)
        --record->MissilesLeft;
    LiveObject& owner = GetOwner();
    dmLocationObject* const carrier = owner.GetDescription();
    if (kind == Primary || !carrier || carrier->kind != ObjectKind::Ship)
        return;
    owner.OnWeaponFired(*this);
    const N5cHandle event = MakeEvent("SecondaryFired");
    event.Member("ship").Set(MakeObjectValue(carrier));
    event.Member("weapon").Set(record ? record->WeaponName : N5String());
    N5cVM::Instance()->PostEvent(event);
}

float Weapon::GetMass() const {
    const dmWeaponInfo* type = GetInfo();
    return type ? type->Mass + type->ItemMass * static_cast<float>(GetAmmo()) : 0;
}

// ---- Energy

bool Weapon::HasEnergy(float seconds) const {
    // A weapon that uses 30 a second needs more than 30 to work for one second; exactly 30 isn't
    // enough.
    return set->remote || !set->energySource || seconds * energyUse < *set->energySource;
}

void Weapon::DrainEnergy(float seconds) {
    if (set->remote || !set->energySource)
        return;
    constexpr float flat = 0.05f;
    const float before = *set->energySource;
    *set->energySource = std::max(before - seconds * energyUse, 0.0f);
    // Only the crossing is reported: the owner hears of a fall from 0.06 to 0.04, but not of one
    // from 0.04 to 0.
    if (before > flat && *set->energySource <= flat)
        GetOwner().OnPowerSystemFlat();
}

// ---- States

void Weapon::Update() {
    if (stateTimer <= 0)
        return;
    stateTimer -= GetFrameTime();
    if (stateTimer <= 0) {
        state = stateAfterwards;
        stateTimer = -1;
    }
}

void Weapon::SetState(int newState) {
    // The timed state will end in newState anyway, so it may run its time. Any other new state
    // ends it at once.
    if (stateTimer > 0 && stateAfterwards == newState)
        return;
    state = newState;
    stateTimer = -1;
}

void Weapon::SetStateFor(int newState, float seconds) {
    // While a timed state runs, a new one takes over its remaining time and its way back: with 0.2
    // of 0.6 seconds left, it shows for 0.2. Otherwise a passing state would be remembered as the
    // one to return to.
    if (stateTimer <= 0) {
        stateAfterwards = state;
        stateTimer = seconds > 0 ? seconds : -1;
    }
    state = newState;
}
