#pragma once

#include "engine/script/call_arguments.h"

class Mission;
class Wing;

// A wing as scripts hold it: its leader, ships and grouped, and regroup, add, remove, has and delete.
N5cHandle MakeWingValue(Wing& wing);

// ---- Functions of `scenario`

// The ships, an id (0 for a free one), whether what is no ship keeps a free place.
N5cHandle CreateWing(Mission& mission, const CallArguments& arguments);
N5cHandle FindWingById(Mission& mission, const CallArguments& arguments);
