#pragma once

// What a live object is beside its own class. They are asked for with dynamic_cast.

class Exterior { // the outside of something that can be entered
public:
    virtual ~Exterior() = default;
};

class Port { // ships dock at it
public:
    virtual ~Port() = default;
};

class Deposit { // metal in the ground
public:
    virtual ~Deposit() = default;
};
