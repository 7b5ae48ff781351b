#pragma once

#include "engine/script/vm.h"

// What a script has left in a global variable for the game to take once. Empty when there is none.
N5cHandle TakeGlobal(N5cVM& vm, const char* name);
// The same for a number; the other one when there is none.
int TakeGlobalNumber(N5cVM& vm, const char* name, int otherwise);
