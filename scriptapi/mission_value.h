#pragma once

#include "engine/script/handle.h"

class Mission;

// `scenario.mission`: its texts, and the tasks that the player sees.
N5cHandle MakeMissionValue(Mission& mission);
