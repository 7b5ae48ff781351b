/*
 * Keeps the state of one ship's moving and blinking parts and lends it to the model for drawing.
 * Loading takes places and node names from the type; binding then looks those names up in the
 * model, so it has to follow each load. Updates advance the clocks. Posing moves the nodes and
 * needs its counterpart after the drawing, or the next ship drawn with the model would start from
 * moved parts.
 */
#include "ships/ship_look.h"

#include "engine/core/random.h"
#include "engine/render/node.h"
#include "objects/game_scene.h"
#include "objects/physics/body_frame.h"
#include "ships/ship_parts.h"

ShipLook::ShipLook(Ship& ship)
    : ship(ship) {
    animations.manager = &ship.game;
}

void ShipLook::Load(const Ship::Prototype& type) {
    cannons.clear();
    for (const Ship::Prototype::CannonPlace& place : type.cannons)
        cannons.emplace_back(place);
    legs.clear();
    for (const Ship::Prototype::Leg& leg : type.legs)
        legs.push_back({leg, {}});
    lights.clear();
    const float phase = RandomFraction(); // the same for all lights of a ship
    // Each light starts dark and working: what SetLightWorking set before a load is forgotten.
    for (const Ship::Prototype::Light& light : type.lights)
        lights.push_back({.place = light, .timer = phase});
    AddAnimations(type);
}

void ShipLook::AddAnimations(const Ship::Prototype& type) {
    using Action = Ship::Prototype::Action;
    animations.Clear();
    for (const Ship::Prototype::Animation& source : type.animations) {
        auto animation = std::make_unique<ModelAnimations::Animation>(source.name, source.length,
                                                                      ModelAnimations::HoldAtEnd);
        for (const Action& action : source.actions)
            if (action.kind == Action::Rotate)
                animation->AddAction(std::make_unique<ModelAnimations::RotateAction>(
                    action.from, action.to, action.nodeName, action.axis, action.angle));
            else
                animation->AddAction(std::make_unique<ModelAnimations::MoveAction>(
                    action.from, action.to, action.nodeName, action.axis));
        animations.Add(std::move(animation));
    }
}

void ShipLook::BindModel(N5tNode* model) {
    fans.Clear();
    if (model) {
        FindRotationFans(*model, fans, "RotationFan");
        animations.BindNodes(*model);
    }
    // No model or an empty name gives null. A light without a node keeps its place relative to the
    // ship itself.
    const auto find = [model](const N5String& name) {
        return model && !name.IsEmpty() ? model->FindByName(name.CharPtr()) : nullptr;
    };
    for (Ship::Cannon& cannon : cannons)
        cannon.BindModel(model);
    for (Leg& leg : legs)
        leg.pose.node = find(leg.type.nodeName);
    for (Light& light : lights)
        light.node = find(light.place.nodeName);
}

void ShipLook::Update(float time) {
    animations.Update();
    for (RotationFan& fan : fans)
        fan.Advance(time);
    constexpr float dark = 1.2f, bright = 0.06f; // seconds
    for (Light& light : lights) {
        light.timer += time;
        // The rest is carried over, so frame length doesn't shift the rhythm: a dark light at 1.25
        // s lights up with 0.05 s already counted. One call switches at most once; after a long
        // frame the next calls catch up.
        if (light.timer > (light.lit ? bright : dark)) {
            light.timer -= light.lit ? bright : dark;
            light.lit = !light.lit;
        }
    }
}

void ShipLook::PlayGear(bool down) {
    auto* gear = dynamic_cast<ModelAnimations::Animation*>(animations.Find("Transform"));
    // Starts from where the gear is now, so an order reversed halfway turns the movement round
    // without a jump.
    if (gear)
        gear->PlayRange(gear->GetTime(), down ? gear->GetDefaultLength() : 0, -1);
}

void ShipLook::SetLightWorking(int index, bool works) {
    if (index >= 0 && index < static_cast<int>(lights.size()))
        lights[static_cast<std::size_t>(index)].works = works;
}

void ShipLook::ShowLights() {
    constexpr int redLamp = 1; // among the sprites of the settings
    for (const Light& light : lights) {
        if (!light.lit || !light.works)
            continue;
        N5mVector place = light.place.position;
        if (light.node)
            place.TransformPointSelf(ComputeNodeWorldTransform(light.node));
        ship.AddFlash(ship.GetPosition() + Widen(ToWorld(ship.GetOrientation(), place)),
                      light.place.intensity, redLamp);
    }
}

// ---- The parts of the model. They are put back in the opposite order.

void ShipLook::Pose() {
    for (Ship::Cannon& cannon : cannons)
        cannon.Pose();
    const float raised = ship.GetGearPosition();
    for (Leg& leg : legs) {
        N5mMatrix motion;
        // At gear position 0 the motion is none; at 0.5 a leg with closed = 2 that shifts goes 1
        // along z, and others turn about y by half their closed angle.
        const float way = leg.type.closed * raised;
        leg.pose.Apply(leg.type.shifts ? motion.TranslationXYZ(0, 0, way) : motion.RotationY(way));
    }
    for (RotationFan& fan : fans)
        fan.Apply();
    animations.ApplyAll();
}

void ShipLook::Unpose() {
    animations.RestoreAll();
    // The unsigned index is tested before it is lowered: three fans give 2, 1, 0, and none skips
    // the loop.
    for (std::uint32_t i = fans.Count(); i-- > 0;)
        fans[i].Restore();
    for (std::size_t i = legs.size(); i-- > 0;)
        legs[i].pose.Restore();
    for (std::size_t i = cannons.size(); i-- > 0;)
        cannons[i].Unpose();
}
