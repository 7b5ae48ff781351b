#pragma once

#include "app/game_app.h"
#include "interiors/interior.h"
#include "stations/station_kinds.h"
#include "world/world.h"

// A station that can be entered, without the way to its dock.
struct Harbour : Exterior, Interior {
    explicit Harbour(GameApp& app, const char* name = "Harbour")
        : Exterior(app) {
        app.AddTask(this);
        InitFromDescription(app.world->FindObject(name));
        SetDescription(app.world->FindObject(name));
        app.innerObject = this;
    }
    ~Harbour() override { Unload(); }
};
