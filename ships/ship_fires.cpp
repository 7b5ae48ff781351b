/*
 * Lights, feeds and puts out the fire, smoke and sparks at the damaged nodes of a ship. An effect
 * reads its look from ini keys; once switched on, it shares an emitter with the ship's list. It
 * may let go at any moment, as the list goes on moving and drawing the emitter until the last
 * particle is gone. A new fire also tells the ship which systems its node carries.
 */
#include "ships/ship_fires.h"

#include "engine/core/ini_cache.h"
#include "objects/physics/body_frame.h"
#include "ships/damage_kinds.h"
#include "ships/ship_parts.h"
#include "world/ship.h"

#include <algorithm>

// ---- All of a ship

std::shared_ptr<FireEmitter> ShipFires::Add(const FlameParams& look) {
    const auto emitter = std::make_shared<FireEmitter>();
    emitter->Setup(look);
    emitters.push_back(emitter);
    return emitter;
}

void ShipFires::Update(float time) {
    // Emitters work in the ship's own space, so the wind of its flight, the opposite of its
    // velocity, is turned into that space.
    const N5mVector air = ToBody(ship.GetOrientation(), -ship.GetVelocity());
    for (const auto& emitter : emitters) {
        emitter->SetDrift(air);
        emitter->Update(time);
    }
    // An enabled emitter may be without particles for a moment, and a disabled one may still have
    // some in the air.
    std::erase_if(emitters,
                  [](const auto& emitter) { return !emitter->IsEnabled() && !emitter->HasParticles(); });
}

void ShipFires::Render() {
    for (const auto& emitter : emitters)
        emitter->Render();
}

// ---- Smoke and sparks

namespace {

struct Particles {
    const char* name; // in the effect's key; the last kind is for all others
    FlameParams::Kind kind;
    float radius, speed;
    float atBirth, atEnd; // metres
    float rate;           // in the unit of the files, where it gives as many particles as any other kind
    const char *texture, *colours;
};
constexpr Particles ParticleKinds[] = {
    {"fire", FlameParams::Smoke, 1, 5, 1.2f, 3, 3, "Resources\\shipFire.tga",
     "Resources\\flame_ship_color.tga"},
    {"smoke", FlameParams::Smoke, 0.5f, 7, 1.75f, 7, 5, "Resources\\smoke.tga", "Resources\\smoke_ages.tga"},
    {"", FlameParams::Sparks, 0.5f, 7, 0.4f, 0.12f, 3, "Resources\\explosion.tga",
     "Resources\\flame_ship_color.tga"},
};

} // namespace

void DamageParticles::Read(const N5String& file, const N5String& section, const N5String& key) {
    // The first name found in the key wins, so one with both "fire" and "smoke" is a fire. The
    // last name is empty and found in any key: there is always a result.
    const Particles& kind = *std::ranges::find_if(ParticleKinds, [&key](const Particles& each) {
        return key.View().find(each.name) != key.View().npos;
    });
    isFire = eatsArmour = &kind == ParticleKinds;
    look = {.kind = kind.kind,
            .direction = {1, 0, 0},
            .spread = kind.radius,
            .size = 100,
            .atBirth = kind.atBirth,
            .atEnd = kind.atEnd,
            .texture = kind.texture,
            .colorTexture = kind.colours};
    float speed = kind.speed, rate = kind.rate;
    IniGetVector(look.emitter, file, section, key + "Emitor");
    IniGetVector(look.direction, file, section, key + "Direction");
    IniGetFloat(rate, file, section, key + "Rate");
    IniGetFloat(speed, file, section, key + "Speed");
    IniGetFloat(look.spread, file, section, key + "Radius");
    std::string texture;
    if (IniGetString(texture, file, section, key + "Texture") && !texture.empty())
        look.texture = texture;
    // What is quick lives longer and grows larger. Sparks only glow on where they are.
    const bool isSmoke = look.kind == FlameParams::Smoke;
    look.lifetime = isFire ? speed / 3 : speed;
    look.speed = isSmoke ? look.lifetime : 1;
    look.size *= isSmoke ? speed / kind.speed : 1;
    constexpr float usual = 60; // at a time
    // Keeps the number in the air steady: smoke with its usual rate 5 and speed 7 lives 7 seconds
    // and gets 60 / 7, about 8.6 a second. At speed 14 it gets half as many, twice as large.
    look.rate = usual * rate / kind.rate / look.lifetime;
}

void DamageParticles::SwitchOn(const N5mVector&) {
    // A fire that was put out still holds its emitter, so it can't be lit again before SwitchOff
    // has dropped that.
    if (emitter || !shown)
        return;
    Ship& ship = static_cast<Ship&>(GetOwnerObject());
    emitter = ship.GetParts().fires.Add(look);
    burningTime = 0;
    if (isFire)
        ship.OnNodeFireStarted(node->GetIndex());
}

void DamageParticles::SwitchOff() {
    if (emitter)
        emitter->SetEnabled(false);
    emitter.reset();
}

// Showing it again lights nothing by itself; that takes another SwitchOn.
void DamageParticles::SetShown(bool on) {
    shown = on;
    if (!on)
        SwitchOff();
}

// ---- Fire

// As long as its navigation works, a ship puts such a fire out by itself.
void DamageParticles::Update(float time) {
    if (!eatsArmour || !IsBurning())
        return;
    constexpr float damage = 1, alarm = 1; // a second; seconds
    Ship& ship = static_cast<Ship&>(GetOwnerObject());
    burningTime += time;
    if (burningTime > alarm && ship.IsSystemWorking(NavigationSystem))
        ship.PutOutFires();
    // With an armour coefficient of 2, half a second of fire wears off 0.25.
    ship.GetParts().damage.Wear(node->GetIndex(), damage * time / ship.GetArmourCoef());
}

void DamageParticles::PutOut() {
    if (isFire && emitter)
        emitter->SetEnabled(false);
}

void DamageFire::Read(const N5String& file, const N5String& section, const N5String& key) {
    // eatsArmour stays false, so Update passes it by, but it still counts as burning and is
    // reported to the ship.
    isFire = true;
    look = FlameParams::Read(std::string(file), std::string(section), std::string(key), false);
}

// ---- The ship's own words

void Ship::OnNodeFireStarted(int node) {
    if (!IsLoaded())
        return;
    // Each system on the node is told of separately. The engines are a range of the enumeration,
    // so its order matters.
    parts->damage.system.GetNode(node).ForEach<DamageShipSystem>([this](const DamageShipSystem& carried) {
        if (carried.GetSystem() == FuelSystem)
            OnFireInFuelLine();
        else if (carried.GetSystem() == LifeSystem)
            OnFireInCabin();
        else if (carried.GetSystem() >= OrbitalEngines && carried.GetSystem() <= LastNamedSystem)
            OnFireInEngines();
    });
}

bool Ship::HasBurningFire() const {
    bool burns = false;
    for (int i = 0; IsLoaded() && i < parts->damage.system.GetNodeCount(); ++i)
        parts->damage.system.GetNode(i).ForEach<DamageParticles>(
            [&](const DamageParticles& fire) { burns |= fire.IsBurning(); });
    return burns;
}

void Ship::PutOutFires() {
    WaitForLoad(); // which may light them
    if (dmShip* record = IsPlayer() ? GetShipRecord() : nullptr)
        record->Burning = false;
    parts->damage.PutOutFires();
}

// A node number out of range, such as -1, is ignored.
void Ship::ShowSystemDamage(int node, bool on) {
    if (node >= 0 && node < parts->damage.system.GetNodeCount())
        parts->damage.system.GetNode(node).ForEach<DamageParticles>(
            [on](DamageParticles& effect) { effect.SetShown(!on); });
}
