/*
 * Reads what the ships of one type share and owns the type's two scenes. OpenScenes reads them
 * when a ship is to be shown; the main one goes with its last user, while the low-detail one stays
 * until the prototype is destroyed.
 */
#include "objects/flight/ship_prototype.h"

#include "engine/core/ini_cache.h"
#include "engine/render/material.h"
#include "objects/object_loading.h"
#include "platform/files.h"

DynamicShip::Prototype::Prototype(const N5String& file)
    : LiveObject::Prototype(file)
    , folder(GetPathFolder(file)) {
    const auto in = [this](std::string_view name) { return N5String(folder).Append(name); };
    modelPath = ReadModelPath(file, "Ship");
    if (N5String name; IniGetN5String(name, file, "Ship", "LowRes") && !name.IsEmpty())
        lowDetailPath = in(name);

    constexpr float farthest = 10000; // metres: further away is no part of a ship
    N5mVector point;
    // The first number that is missing ends the list, so points must be numbered from 0 without
    // gaps. One that is too far away is skipped and the reading goes on.
    for (int i = 0; IniGetVector(point, file, "Ship", "Point" + std::to_string(i)); ++i)
        if (point.Length() < farthest)
            collisionPoints.Add(point);
    IniGetVector(dimensions, file, "Ship", "Dimentions");

    arcade.Read(in("arcade.ini"));
    arcadePlayer = arcade;
    if (const N5String own = in("arcade-player.ini"); FileExists(own))
        arcadePlayer.Read(own);

    const N5String simulated = in("simulator.ini");
    simulator.Read(simulated);
    IniGetFloat(planeTurnPower, simulated, "Ship", "PlaneTurnPower");
    IniGetVector(dragPoint, simulated, "Ship", "DragPoint");
    IniGetVector(liftPoint, simulated, "Ship", "LiftPoint");
    IniGetVector(velocityFilter, in("physics.ini"), "Ship", "SimArcadeFilter");
}

DynamicShip::Prototype::~Prototype() {
    delete scene;
    delete lowDetailScene;
}

void DynamicShip::Prototype::OpenScenes() {
    if (!lowDetailScene && !lowDetailPath.IsEmpty())
        lowDetailScene = new N5tScene(lowDetailPath.CharPtr(), 0);
    if (scene)
        return;
    auto read = std::make_unique<N5tScene>();
    if (!modelPath.IsEmpty() && read->Open(modelPath.CharPtr(), OpenCompressed))
        CheckModel(*read->firstRoot);
    // An empty scene is kept even after a failed read, so the next ship doesn't try the file
    // again.
    scene = read.release(); // the last: the main thread shows both as soon as there is this one
}

void DynamicShip::Prototype::RemoveSceneUser() {
    // The pointer is cleared before the scene is deleted, so GetScene doesn't hand out one that is
    // being destroyed.
    if (--sceneUsers == 0)
        delete scene.exchange(nullptr);
}
