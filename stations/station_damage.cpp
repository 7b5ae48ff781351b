/*
 * Carries out the visible side of damage on large hulls: fires and smoke that keep burning,
 * explosions, dark lamps and broken guns. Read takes the settings of an effect from the
 * description and has to come before SwitchOn, which builds an emitter from them. The emitter's
 * existence is the only sign that fire or smoke is on, and Update and Render use it without a
 * test, so they may be called only in between SwitchOn and SwitchOff.
 */
#include "stations/station_damage.h"

#include "effects/mega_explosion.h"
#include "engine/core/ini_cache.h"
#include "engine/render/node.h"
#include "objects/artificial_object.h"
#include "objects/game_scene.h"
#include "objects/physics/body_frame.h"
#include "ships/ship_explosion.h"
#include "stations/hull_lights.h"
#include "weaponry/weapons.h"

#include <algorithm>

void StationParticles::SwitchOn(const N5mVector&) {
    // Switching on again keeps the emitter that is burning, so further hits don't start the fire
    // afresh.
    if (emitter)
        return;
    emitter = std::make_shared<FireEmitter>();
    emitter->Setup(look);
}

void StationFire::Read(const N5String& file, const N5String& section, const N5String& key) {
    look = FlameParams::Read(std::string(file), std::string(section), std::string(key), true);
}

// ---- Clouds

void StationSmoke::Read(const N5String& file, const N5String& section, const N5String& key) {
    const auto number = [&](float& value, const char* name) {
        IniGetFloat(value, file, section, key + name);
    };
    number(params.lifetime, "LifeTime");
    number(params.speed, "Velocity");
    number(params.size, "Size");
    number(params.spin, "AngularVelocity");
    number(params.radius, "Radius");
    number(params.cone, "Angle");
    number(params.speedVariance, "VelocityRandRange");
    number(period, "Freq");
    IniGetVector(place.axis, file, section, key + "Axis");
    IniGetVector(place.position, file, section, key + "Position");
    IniGetVector(place.normal, file, section, key + "Normal");
    IniGetString(texture, file, section, key + "Texture");
    if (texture.empty())
        texture = "Resources\\geyser00.tga";
}

void StationSmoke::SwitchOn(const N5mVector&) {
    if (emitter)
        return;
    emitter = std::make_unique<PuffEmitter>(PuffCloud::Smoke, params, place, period, texture.c_str(), true);
    if (!GetOwnerObject().IsLoaded()) // it was hit long ago
        emitter->FillUp();
}

// ---- Parts

// An object that is only being loaded lost it long ago.
void StationPart::SwitchOn(const N5mVector& hitPoint) {
    auto* const station = dynamic_cast<ArtificialObject*>(&GetOwnerObject());
    if (!station || !station->IsLoaded() || !station->GetModelNode())
        return;
    constexpr float outside = 10, speed = 30; // metres, metres per second
    // The blast is moved 10 metres farther out from the origin of the station's frame, along the
    // line through the hit. A hit at (30, 0, 40), 50 metres out, gives (36, 0, 48), 60 metres out.
    const N5mVector place = hitPoint + WithLength(hitPoint, outside);
    MegaExplosion::Start(station->game,
                         station->GetPosition() + Widen(ToWorld(station->GetOrientation(), place)),
                         node->radius);
    // The explosion doesn't depend on the pieces: a model without that node still gets it.
    if (part)
        BreakObject(*station, *part, speed, false);
}

// ---- Lights

void StationLight::Read(const N5String& file, const N5String& section, const N5String& key) {
    auto* const hull = dynamic_cast<LitHull*>(&GetOwnerObject());
    ReadIndex(light, hull ? hull->GetHullLights().GetCount() : 0, file, section, key);
}

void StationLight::Light(bool works) const {
    // An owner that isn't a LitHull has no lamps, and nothing happens.
    if (auto* hull = dynamic_cast<LitHull*>(&GetOwnerObject()))
        hull->GetHullLights().SetWorking(light, works);
}

// ---- Guns

// Some descriptions give the number only with the first level.
int ReadBrokenWeapon(DamageSystem::Node& node, const Weapons& weapons, const N5String& file,
                     const N5String& section, const N5String& key) {
    int weapon = 0;
    const auto read = [&](const N5String& name) {
        return DamageSystem::Effect::ReadIndex(weapon, weapons.Count(), file, section, name);
    };
    if (!read(key)) {
        const std::string name(key);
        // Without "Effect" in the key, find gives npos, with which the second substr would throw;
        // the minimum makes it the end of the key. So Node2Effect0 is tried again as
        // Node2damage1Effect0, and a key without the word gets damage1 at its end.
        const std::size_t effect = std::min(name.find("Effect"), name.size());
        read(name.substr(0, effect) + "damage1" + name.substr(effect));
    }
    // A node that carries a system keeps that kind, even if the effect breaks a gun as well.
    if (node.kind != DamageSystem::Node::CarriesSystem)
        node.kind = DamageSystem::Node::CarriesWeapon;
    constexpr int most = 1000; // or its system's number would not fit
    return std::min(weapon, most);
}
