#pragma once

#include "world/ship.h"

class N5cList;

// What a script tells a pilot: a task's name and what it needs to know, in the order in which
// docs/missions.md lists it. Throws for an unknown name, and for objects that have gone.
dmShipTask MakePilotTask(N5cList& arguments);
