#pragma once

class Ship;

// What a live object is beside its own class. They are asked for with dynamic_cast.

class Exterior { // the outside of something that can be entered
public:
    virtual ~Exterior() = default;

    virtual bool IsLandingManual() const { return false; } // the pilot did it by hand
};

class Port { // ships dock at it
public:
    virtual ~Port() = default;

    virtual void RegisterLandedShip(Ship& /*ship*/) {}
};
