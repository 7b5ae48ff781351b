#pragma once

#include "engine/core/quaternion.h"
#include "engine/core/vector.h"

// A collidable whose parts turn, each by itself. Who stands on one goes along, and who is in their way is
// pushed.
class TurningGround {
public:
    struct Turn {
        TVector<double> middle;
        N5mQuaternion turn;
    };
    // Of the part beside a place, in the last so many seconds. False when there is none.
    virtual bool FindTurn(const TVector<double>& place, double seconds, Turn& turn) = 0;

protected:
    ~TurningGround() = default;
};
