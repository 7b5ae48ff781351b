#pragma once

#include "engine/script/handle.h"

class Mission;
class dmRace;

// A race: false and without members once it was stopped, or when there is none.
N5cHandle MakeRaceValue(Mission& mission, dmRace* record);
const dmRace* AsRace(const N5cHandle& value); // null for any other value, too
