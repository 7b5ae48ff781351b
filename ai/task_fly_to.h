#pragma once

#include "ai/adv_point.h"
#include "ai/ai_ship_task.h"
#include "ai/drive.h"

// Flies somewhere. From space it goes down into the air above its aim, and from the air straight up into
// space before it goes on.
class TaskFlyTo : public AIShipTask {
public:
    using AIShipTask::AIShipTask;

protected:
    // Where the ship flies for a point: above one on the ground or, by up to so many metres, in a hill.
    TVector<double> FindPlace(AdvPoint& point, float over) const;

    // A frame's steering. True: it is there, and nothing was steered.
    bool SteerToPoint(const TVector<double>& target, const Arrival& arrival);

    // Nothing is on the straight way there, and no planet either.
    bool IsWayFree(const N5mVector& offset);

    Drive drive{*this};
};
