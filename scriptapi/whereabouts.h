#pragma once

#include "engine/core/quaternion.h"
#include "engine/core/weak.h"
#include "engine/script/handle.h"
#include "mission/mission.h"

#include <string>

class dmLocation;
class dmLocationObject;

// Where something is for scripts: everybody asks here. A jump takes the player on with the next frame, but
// for whatever runs until then he is there already. Nothing there has come to life yet, and its ground counts
// as level.
struct Whereabouts {
    dmLocation* location = nullptr;
    TVector<double> position; // metres from its centre
    N5mQuaternion orientation;
    bool onGround = false;
    bool isAhead = false;             // a player on his way
    dmLocationObject* port = nullptr; // on which he arrives
    dmLocationObject* dock = nullptr; // in which he does

    dmLocationObject* GetHostAhead() const { return port ? port : dock; }
    bool RestsAhead() const { return isAhead && (onGround || GetHostAhead()); }
};
Whereabouts Locate(const dmLocationObject& record);
Whereabouts LocatePlayer(const Mission& mission);       // nowhere without a ship
PlayerJump* FindJumpOf(const dmLocationObject& record); // to lead him elsewhere; null for all who are there

// What is asked of the scene around a player on his way waits until he is there: the last one goes. It stands
// for the function that the expression names.
class N5cOnArrival final : public N5cResource {
public:
    N5cOnArrival(WeakReference<Mission> mission, std::string expression, Errand::Reach reach)
        : mission(std::move(mission))
        , expression(std::move(expression))
        , reach(reach) {}
    ScriptResult Call(N5cList& arguments) override;
    N5cHandle Clone() override { return N5cHandle::New<N5cOnArrival>(mission, expression, reach); }

private:
    const WeakReference<Mission> mission;
    const std::string expression;
    const Errand::Reach reach;
};

// What a member has become is so at the end of his way, too. Nothing happens when he is on none.
void TakeAlong(Mission& mission, const char* member, const N5cHandle& value, Errand::Reach reach);
