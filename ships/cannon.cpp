/*
 * Turns a gun's tower and barrel, works out where it aims and lays the angles on the model.
 * BindModel has to come first, because it finds the nodes and the tower's rest position on which
 * the aim is built. Pose and Unpose belong around the drawing.
 */
#include "ships/cannon.h"

#include "engine/render/node.h"
#include "objects/physics/body_frame.h"

#include <algorithm>
#include <numbers>

namespace {

constexpr float Circle = 2 * std::numbers::pi_v<float>;

// Less than a full circle stops at its ends. A full one wraps: 3.3 becomes about -2.98. One circle
// is the most it corrects.
float Limit(float angle, float low, float high, float range) {
    if (range < Circle - 0.001f)
        return std::clamp(angle, low, high);
    return angle < low ? angle + Circle : angle > high ? angle - Circle : angle;
}

} // namespace

void Ship::Cannon::BindModel(N5tNode* model) {
    const auto find = [model](const N5String& name) {
        return model && !name.IsEmpty() ? model->FindByName(name.CharPtr()) : nullptr;
    };
    root.node = find(place.root);
    tower.node = find(place.tower);
    barrel.node = find(place.barrel);
    towerRest = ComputeNodeWorldTransform(tower.node);
    N5mMatrix toTower;
    N5mMatrix::Inverse(toTower, towerRest);
    // Without a barrel this is the tower's own origin.
    pivot = (ComputeNodeWorldTransform(barrel.node ? barrel.node : tower.node) * toTower).t;
    UpdateMatrix();
}

void Ship::Cannon::TurnTower(float angle) {
    const float half = place.towerRange / 2;
    towerAngle = Limit(towerAngle + angle * place.towerSpeed, -half, half, place.towerRange);
    UpdateMatrix();
}

void Ship::Cannon::TurnBarrel(float angle) {
    barrelAngle = Limit(barrelAngle + angle * place.barrelSpeed, -place.barrelRange, 0, place.barrelRange);
    UpdateMatrix();
}

void Ship::Cannon::UpdateMatrix() {
    N5mMatrix turn, rise;
    N5mMatrix toTower;
    N5mMatrix::Inverse(toTower, towerRest);
    // The aim turns directions, so the offset must go. The turns are undone in reverse: rest,
    // tower, barrel.
    toTower.t = {};
    aim = toTower * turn.RotationY(-towerAngle) * rise.RotationX(-barrelAngle);
}

N5mVector Ship::Cannon::GetAimPoint() const {
    N5mMatrix turn;
    N5mVector point = pivot;
    return point.TransformPointSelf(turn.RotationY(towerAngle)).TransformPointSelf(towerRest);
}

void Ship::Cannon::Pose() {
    if (!tower.node)
        return;
    N5mMatrix turn, rise;
    turn.RotationY(towerAngle);
    rise.RotationX(barrelAngle);
    barrel.Apply(rise);
    // Without a barrel the tower takes the rise too.
    tower.Apply(barrel.node ? turn : turn * rise);
    root.Apply(turn);
    if (!towerShown) // else it is for others to say: it may have been lost
        tower.node->enabled = 0;
}

void Ship::Cannon::Unpose() {
    if (!tower.node)
        return;
    tower.node->enabled = 1;
    root.Restore();
    tower.Restore();
    barrel.Restore();
}
