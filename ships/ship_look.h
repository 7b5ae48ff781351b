#pragma once

#include "objects/model_animations.h"
#include "objects/rotation_fan.h"
#include "ships/cannon.h"

#include <vector>

// How a ship is seen. All ships of a type share one model: its parts are moved for the moment of drawing.
class ShipLook {
public:
    explicit ShipLook(Ship& ship);

    void Load(const Ship::Prototype& type); // on the loader thread
    void BindModel(N5tNode* model);         // null: there is none any more
    void Update(float time);

    void ShowLights(); // their flashes, after the model
    void Pose();
    void Unpose();

    void PlayGear(bool down); // the animation "Transform", of types that have one
    void SetLightWorking(int index, bool works);

    std::vector<Ship::Cannon> cannons;

private:
    struct Light {
        Ship::Prototype::Light place;
        N5tNode* node = nullptr;
        bool works = true;
        bool lit = false;
        float timer = 0;
    };
    struct Leg {
        Ship::Prototype::Leg type;
        NodePose pose;
    };

    void AddAnimations(const Ship::Prototype& type);

    Ship& ship;
    ModelAnimations animations;
    TArray<RotationFan> fans;
    std::vector<Leg> legs;
    std::vector<Light> lights;
};
