#pragma once

#include "engine/core/matrix.h"
#include "engine/core/quaternion.h"
#include "engine/core/task.h"
#include "objects/physics/collidable.h"
#include "platform/types.h"

#include <array>
#include <cmath>

class Domna;
class N5tNode;

// The piece that breaks off a dome. It falls, slides down the roof, and lies where it comes to rest. It moves
// in the dome's own frame, which turns with the planet: four points, held apart, are the body.
class DomnaPart : public N5aTask, public Collidable {
public:
    DomnaPart(Domna& dome, const N5mVector& position, const N5mQuaternion& orientation);

    void LeaveDome() { dome = nullptr; } // it goes with it
    void SetModel(N5tNode* node) { model = node; }

    const N5mVector& GetPosition() const { return position; } // metres, in the dome's frame
    const N5mQuaternion& GetOrientation() const { return orientation; }
    void Draw(DWORD flags); // with the dome's world matrix

    void Update() override;
    bool GetBounds(TVector<double>& centre, double& radius) const override;
    bool TestSegment(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                     CollisionKinds kinds) override;
    bool TestSphere(const Sweep& sweep, SweepHit& hit) override; // pilots fly round it

private:
    static constexpr int PointCount = 4;

    struct Touch {
        int count = 0;
        bool onDome = false;
    };
    void Fall(float time);
    Touch MeetGround(float time);
    void HoldTogether();
    void FindPose();
    bool LiesStill(const Touch& touch, float time);

    Domna* dome;
    N5tNode* model = nullptr; // the dome's
    std::array<N5mVector, PointCount> points, before;
    N5mVector position;
    N5mQuaternion orientation;
    float lastStep = 0;          // seconds
    float stillFor = 0;          // seconds
    float touching = 0;          // seconds, all together
    float sinceDust = HUGE_VALF; // seconds
};
