#pragma once

#include "engine/render/resource_cache.h"
#include "objects/flight/dynamic_ship.h"
#include "objects/flight/flight_settings.h"

#include <atomic>

// A type of ship: its model and how it flies. The description file names the model; beside it stand
//   arcade.ini         all ships in the arcade mode
//   arcade-player.ini  what is different for the player's ship
//   simulator.ini      the simulator mode
//   physics.ini        what both modes share
class DynamicShip::Prototype : public LiveObject::Prototype {
public:
    explicit Prototype(const N5String& file);
    ~Prototype() override;

    // Puts models where they are wanted: the first ship that comes to be seen has the model read, and the
    // last one that goes has it forgotten. Ships are counted on the main thread, before the loader is asked.
    void AddSceneUser() { ++sceneUsers; }
    void RemoveSceneUser();
    void OpenScenes(); // on the loader thread
    N5tScene* GetScene() const { return scene; }
    N5tScene* GetLowDetailScene() const { return lowDetailScene; }

    const N5String folder;
    N5String modelPath;
    N5String lowDetailPath; // empty for none

    TArray<N5mVector> collisionPoints;
    N5mVector dimensions;
    FlightSettings arcade;
    FlightSettings arcadePlayer;
    FlightSettings simulator;

    // ---- For the simulator mode
    N5mVector velocityFilter{1, 1, 1}; // what the body's axes keep of the velocity in a twentieth of a second
    float planeTurnPower = 0.5f;
    N5mVector dragPoint{0, 0, -8};
    N5mVector liftPoint{0, 0, 1};

    ResourceCache resources; // of the cockpit

protected:
    virtual void CheckModel(N5tNode& /*model*/) const {} // it was read: the log tells what it lacks

private:
    std::atomic<N5tScene*> scene = nullptr; // without nodes when its file can't be read
    std::atomic<N5tScene*> lowDetailScene = nullptr;
    int sceneUsers = 0;
};
