#pragma once

#include "content/make/distance_field.h"
#include "content/make/skeleton.h"
#include "content/make/wardrobe.h"

// A dressed body without head and hands, as a field of distances. It stands with its arms and legs spread, so
// that they touch nothing, and is then folded into the pose in which the bones hold it.

// A place follows two bones, the first one so much.
struct Joint {
    skeleton::Bone first, second;
    float part = 1;
};

// Something long and round that belongs to one side of the body.
struct LimbFrame {
    N5mVector start, along, out; // out: away from the body. Ahead is y.

    // How far it is along, out and ahead.
    N5mVector Measure(const N5mVector& at) const {
        const float x = at.x - start.x, z = at.z - start.z;
        return {x * along.x + z * along.z, x * out.x + z * out.z, at.y - start.y};
    }
};

// How high a place of the trunk is, along a cloth that lies over the shoulders.
float ClothHeight(const N5mVector& at);

class Figure {
public:
    explicit Figure(const Outfit& outfit)
        : outfit(outfit) {}

    float Measure(const N5mVector& at) const; // the distance from him
    bool IsShoe(const N5mVector& at) const;
    Joint JointOf(const N5mVector& at) const;
    static N5mVector Fold(const N5mVector& at, const Joint& joint, bool isDirection);

    // Of the right ones: places on the left are mirrored before.
    static const LimbFrame Arm, Leg;
    static constexpr float Elbow = 0.2662f, Knee = 0.3803f, Sole = 0.8603f, BootTop = 0.63f,
                           TrouserEnd = 0.812f; // how far along

    // Of places on the surface, how much they belong to an arm or a leg.
    float ArmPart(const N5mVector& at) const;
    static float LegPart(const N5mVector& at);

private:
    float MeasureTrunk(const N5mVector& at, float wider) const;
    float MeasureArm(const N5mVector& at) const;
    float MeasureLeg(const N5mVector& at) const;
    float MeasureShoe(const N5mVector& at) const;

    const Outfit& outfit;
};

// The ends of sleeves, trousers, boots and the top.
MeshShape MakeHems(const Figure& figure, const Outfit& outfit);
