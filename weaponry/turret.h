#pragma once

#include "engine/render/node_pose.h"
#include "objects/object_pointer.h"

#include <functional>
#include <numbers>

class LiveObject;
class N5String;
class Weapons;

constexpr float SafeRange = 0.8f; // of the range of guns: what flies away is still reached

// One of the two ways in which a gun turns: at a radian a second at most, and softly.
struct TurretAxis {
    float angle = 0, velocity = 0, wanted = 0; // radians
    float haste = 4; // per second, of the way that is left: the more, the closer it follows what moves on

    void Turn(float time, float low, float high);
};

// A gun that turns by itself: on weapon towers and on armed vehicles. It turns about the Z axis of its owner
// and raises its barrels, which look along -Y at rest, towards Z.
//
// The model's node "HorizontalRotation00" turns about its own Z axis, "VerticalRotation00" inside it rises
// about its own. All weapons are mounted on the first one, and the guns among them rise with the barrels.
class Turret {
public:
    struct Limits { // radians
        float lowest = 0, highest = std::numbers::pi_v<float> / 2;
        float left = -3 * std::numbers::pi_v<float>, right = 3 * std::numbers::pi_v<float>;
    };

    Turret(LiveObject& owner, Weapons& weapons)
        : owner(owner)
        , weapons(weapons) {}

    static constexpr const char* MountNode = "HorizontalRotation00";

    Limits limits;
    float missFactor = 0; // metres by which it misses at most, to each side

    // The best target in reach: a near one, and one that it hardly has to turn for. Null when there is none.
    LiveObject* FindTarget(float reach, const std::function<bool(LiveObject&)>& accepts) const;

    // Aims, and fires as soon as that makes sense; otherwise it holds its fire.
    void Attack(const LiveObject& target);
    void Turn(float time); // in each frame, whether it has a target or not

    float GetRange() const;      // metres, of the current weapon
    N5mVector GetBarrel() const; // which way it looks, in its owner's frame

    void Pose(N5tNode& model); // for the drawing of the model; mounts the weapons
    void Unpose();

private:
    TVector<double> AimAhead(const LiveObject& target, float distance) const;

    LiveObject& owner;
    Weapons& weapons;
    TurretAxis azimuth, elevation;
    NodePose base, barrels;
};

// The live object of a name, as saved games keep a target. Null when there is none, or no name.
LiveObject* FindSavedTarget(const N5String& name);
