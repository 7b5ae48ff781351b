#pragma once

#include "world/location_object.h"

class dmBall : public dmLocationObject {
public:
    dmBall()
        : dmLocationObject(ObjectKind::Ball) {}

    N5mVector Velocity;
    N5String Field; // the name of the field it is played on
    float Inertia = 0;
    float Interval = 0;
};

class dmFootballField : public dmLocationObject {
public:
    dmFootballField()
        : dmLocationObject(ObjectKind::FootballField) {}

    N5mVector Dimensions;
    float GateWidth = 0;
    N5String GateModel;
};
