#pragma once

#include "objects/inner_object.h"
#include "player/screen_view.h"

#include <vector>

class Port;
class Weapon;

// Where the player mans guns outside of his ship.
class GunPost {
public:
    virtual ScreenView GetOutsideView() const = 0; // of the space around the player's ship
    virtual double GetFieldOfView() const = 0;
    virtual TVector<double> GetPlace() const = 0;
    virtual std::vector<Weapon*> GetGuns() const = 0;
    virtual const Weapon* GetGun() const = 0; // the first; null when there is none
    virtual Port* GetPort() const = 0;        // that it belongs to

protected:
    ~GunPost() = default;
};

// Null when he isn't at one, and outside.
inline GunPost* FindGunPost(const InnerObject* place) { return place ? place->GetGunPost() : nullptr; }
