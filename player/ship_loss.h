#pragma once

class ShipTarn;

// The player reads what has just destroyed his ship.
void TellWhyItIsLost(const ShipTarn& ship);
