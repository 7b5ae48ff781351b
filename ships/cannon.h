#pragma once

#include "engine/render/node_pose.h"
#include "ships/ship_type.h"

// A gun on a tower: the tower turns about its up axis, the barrel rises. It fires the special weapon of its
// own number.
class Ship::Cannon {
public:
    explicit Cannon(const Prototype::CannonPlace& place)
        : place(place) {}

    void BindModel(N5tNode* model); // null: there is none any more

    // By so many radians at a speed of 1. A full circle has no end.
    void TurnTower(float angle);
    void TurnBarrel(float angle); // below 0 it rises
    float GetTowerAngle() const { return towerAngle; }
    float GetBarrelAngle() const { return barrelAngle; }

    // In the ship's frame.
    const N5mVector& GetForward() const { return towerRest.z; } // of the tower at rest
    const N5mMatrix& GetAimMatrix() const { return aim; } // directions into the barrel's frame: Z is ahead
    N5mVector GetAimPoint() const;                        // where the barrel turns

    void SetTowerShown(bool shown) { towerShown = shown; } // not while somebody looks out of it
    void Pose();                                           // for the drawing of the model
    void Unpose();

private:
    void UpdateMatrix();

    const Prototype::CannonPlace place;
    NodePose root, tower, barrel;
    float towerAngle = 0, barrelAngle = 0;
    bool towerShown = true;

    N5mMatrix towerRest; // from the tower into the ship
    N5mVector pivot;     // of the barrel, in the tower
    N5mMatrix aim;
};
