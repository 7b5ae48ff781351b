#pragma once

class ArtificialObject;
class ShipTarn;
struct dmItem;

bool CanBeInstalled(const dmItem& item); // somewhere: plain cargo can't

// Equipment that the player's ship leaves behind. Null when this isn't the place or the moment for it.

// Beside the ship, far from any ground.
ArtificialObject* InstallObject(ShipTarn& ship, const dmItem& item);

// On the ground of a deposit over which the ship hovers.
ArtificialObject* InstallOnDeposit(ShipTarn& ship, ArtificialObject& deposit, const dmItem& item);
