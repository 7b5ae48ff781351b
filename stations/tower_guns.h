#pragma once

#include "engine/core/text.h"
#include "engine/core/weak.h"

#include "engine/render/node_pose.h"
#include "objects/multitarget_object.h"
#include "weaponry/shot_target.h"
#include "weaponry/turret.h"

#include <vector>

class Weapon;

// A turret on the hull of a cruiser. Its place in the model is a node that turns about its own Z, with
// barrels in it that look along their -X and rise about their Y. A weapon that belongs to no such turret has
// a tower of its own, which never moves.
//
//   [Cannons]
//   Cannon1Tower=turret1
//   Cannon1Barrel=turret1 barrels
//   Cannon1TowerMaxAngle=3.1416     radians to each side; half a turn has no end
//   Cannon1BarrelMaxAngle=1.4
//   Cannon1TargetType=0             1: no stations, 2: no ships, 3: neither
//   Cannon1MainCaliber=0            1: its loss is told as that of a weapon
//   Cannon1PositionX=0              where it stands while there is no model, as a vector of three keys
//   Cannon1DirectionX=0             the X axis of its barrels there
//   Cannon1UpX=0                    their Z axis
class TowerGuns : public WeakTarget {
public:
    struct Cannon {
        N5String tower, barrel;
        float towerMaxAngle = 0, barrelMaxAngle = 0;
        N5mVector position, direction{0, 0, 1}, up{0, 1, 0};
        int targetType = 0;
        bool mainCaliber = false;

        static bool Read(Cannon& cannon, const N5String& file, int number); // false: there is none
    };

    struct Manner {
        float missesShips = 0, missesOthers = 0; // metres at most, to each side
        float ahead = 0.5f; // a gun without a turret fires at what is so far ahead: the cosine of the angle
    };

    TowerGuns(LiveObject& owner, const Cannon* cannon, Manner manner);

    // Picks a target when it has none, turns, and fires when that makes sense.
    void Update(float time);
    void StopFiring();
    void ForgetTarget() { target = {}; }
    LiveObject* GetTarget() const { return target; }

    void BindModel(N5tNode* model); // null: there is none any more
    void Pose();
    void Unpose();
    void MountWeapons(); // when the model has no place for them

    TVector<double> GetPosition() const;
    float GetRadius() const;
    bool IsDestroyed() const;
    bool IsMainCaliber() const { return hasCannon && cannon.mainCaliber; }
    const Cannon& GetCannon() const { return cannon; }

    // ---- Somebody sits at its guns: it isn't drawn, and does nothing by itself

    void SetManned(bool on);
    bool IsManned() const { return manned; }
    void TurnByHand(float right, float up); // seconds at full speed
    N5mMatrix GetAim() const;               // from the barrels, which look along -X, into the owner's frame

    std::vector<Weapon*> weapons; // at least one, of the owner's set

private:
    bool TurnsRound() const { return cannon.towerMaxAngle >= 3.1405928f; } // without an end
    bool Takes(const LiveObject& object) const;
    void ChooseTarget();
    void Attack(const LiveObject& object, float time);
    N5mVector GetBarrel() const; // in the owner's frame
    bool Aim(const N5mVector& direction, float time);

    LiveObject& owner;
    const Cannon cannon;
    const bool hasCannon;
    const Manner manner;
    NodePose tower, barrels;
    N5mMatrix rest;       // from the tower's node into the model; stays when the model goes
    N5mMatrix barrelRest; // from the barrels' node into the tower's
    bool manned = false;
    TurretAxis yaw, pitch;
    LiveObjectPointer target;
    int part = ShotTarget::WholeObject;
    float targetTime = 0, waited = 0; // seconds, with the target and since the last search
};
