/*
 * Declares the functions that make pilots' tasks. AIShipTaskMaker is a function type, not a
 * pointer, so each name listed here is a function with that signature, to be defined once in a
 * source file.
 */
#pragma once

#include "ai/ai_ship_task.h"

// The tasks of pilots, each in a file of its own.

using AIShipTaskMaker = std::unique_ptr<AIShipTask>(std::uint32_t priority, AIShipTaskEvents* listener);

AIShipTaskMaker MakeFly, MakeFlyPath, MakeFlyToObject, MakeFlyBy, MakeLeave, MakeFollow, MakeStop,
    MakeFlyIntoGate;
AIShipTaskMaker MakeTakeOff, MakeCrash, MakeBreakUp, MakeTempShip, MakeComposite, MakeAvoidCollision;
AIShipTaskMaker MakeDock, MakeAutoLanding, MakeLandOnObject, MakeLandOnPort, MakeBombing;
AIShipTaskMaker MakeAntiRocket, MakeAntiTail, MakeWatchTarget;
AIShipTaskMaker MakeDiscreteAttack, MakeDefend, MakeRocketAttack, MakePassiveAttack, MakeWingMember,
    MakeRacing, MakeFootball;
