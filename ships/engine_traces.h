#pragma once

// The light that engines leave behind. Its length follows the details that the player has chosen: after a
// change every ship makes its own anew.
void RecreateAllShipTraces();
