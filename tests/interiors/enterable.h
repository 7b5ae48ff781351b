#pragma once

#include "app/game_app.h"
#include "interiors/interior.h"
#include "stations/station_kinds.h"
#include "world/world.h"

// A station that can be entered, without the way to its dock.
struct Harbour : Exterior, Interior {
    explicit Harbour(GameApp& app)
        : Exterior(app) {
        app.AddTask(this);
        InitFromDescription(app.world->FindObject("Harbour"));
        SetDescription(app.world->FindObject("Harbour"));
        app.innerObject = this;
    }
    ~Harbour() override { Unload(); }
};
