#include "ships/engine_traces.h"

void RecreateAllShipTraces() {} // no ship leaves any yet
