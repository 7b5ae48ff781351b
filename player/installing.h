#pragma once

#include <string>

class ArtificialObject;
class ShipTarn;
struct dmItem;

bool CanBeInstalled(const dmItem& item); // somewhere: plain cargo can't

// Equipment that the player's ship leaves behind. Null when this isn't the place or the moment for it.

// Beside the ship, far from any ground.
ArtificialObject* InstallObject(ShipTarn& ship, const dmItem& item);

// On the ground of a deposit over which the ship hovers or stands.
ArtificialObject* InstallOnDeposit(ShipTarn& ship, ArtificialObject& deposit, const dmItem& item);

// What the player must do before anything can be installed there. Without a deposit nothing can be.
std::string ExplainInstalling(const ShipTarn& ship, const ArtificialObject* deposit);
