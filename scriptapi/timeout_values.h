#pragma once

#include "engine/script/handle.h"

class Mission;
class STimeout;
class ScriptTimer;

// A timeout goes on without its values; a timer ends with its value.
N5cHandle MakeTimeoutValue(STimeout& timeout);
N5cHandle MakeTimerValue(Mission& mission, double time);
