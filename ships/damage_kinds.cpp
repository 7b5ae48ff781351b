/*
 * Says what damage does to a ship: it puts systems out of order, breaks off parts and puts out
 * lights. ShipDamageKinds pairs the names of effects with the classes that carry them out. Such an
 * effect reads its settings in Read, and SwitchOn and SwitchOff then change the state kept in the
 * ship's parts. News for scripts, explosions and flying pieces are left out while a ship is being
 * loaded.
 */
#include "ships/damage_kinds.h"

#include "effects/mega_explosion.h"
#include "engine/core/ini_cache.h"
#include "engine/render/nodes.h"
#include "engine/script/vm.h"
#include "objects/game_scene.h"
#include "objects/physics/body_frame.h"
#include "ships/ship_events.h"
#include "ships/ship_parts.h"

#include <algorithm>

// The table is static, so the span stays valid after the return. Kinds may share a class, as the
// systems do.
std::span<const DamageSystem::EffectKind> ShipDamageKinds() {
    constexpr auto system = DamageSystem::Create<DamageShipSystem>;
    static constexpr DamageSystem::EffectKind kinds[] = {
        {"diffuse", DamageSystem::Create<SwitchDiffuseTexture>},
        {"bump", DamageSystem::Create<SwitchBumpTexture>},
        {"switch", DamageSystem::Create<SwitchModel>},
        {"part", DamageSystem::Create<ExplodePart>},
        {"sparcles", DamageSystem::Create<DamageParticles>},
        {"smoke", DamageSystem::Create<DamageParticles>},
        {"fire", DamageSystem::Create<DamageFire>},
        {"light", DamageSystem::Create<DamageLight>},
        {"energy", system},
        {"fuel", system},
        {"autopilot", system},
        {"navigation", system},
        {"life", system},
        {"shassi", system},
        {"orbitalengines", system},
        {"planetaryengines", system},
        {"engine_", system},
        {"weaponslot", system},
    };
    return kinds;
}

// The cast isn't checked: the effects here must belong to a ship.
static Ship& GetShip(const DamageSystem::Effect& effect) {
    return static_cast<Ship&>(effect.GetOwnerObject());
}

// ---- Systems

void DamageShipSystem::Read(const N5String& file, const N5String& section, const N5String& key) {
    constexpr std::string_view before = "Effect";
    // The system's name is what follows the last "Effect" in the key: a key that ends in
    // "Effectfuel" gives "fuel".
    const std::string_view name = key.View().substr(key.View().rfind(before) + before.size());
    system = SystemNameToId(name);
    if (system == NoSystem)
        IniNoteMistake(file, section, key.View().substr(0, key.View().rfind(before) + before.size()),
                       "names no system with '" + std::string(name) + "'");
    if (system < FirstWeaponSlot)
        return;
    // For a weapon the name gives no more than the first slot. Which one is meant is read as an
    // index, so slot 2 becomes FirstWeaponSlot + 2. Without a type there are no ports to choose
    // from.
    const Ship::Prototype* const type = GetShip(*this).GetType();
    int slot = 0;
    ReadIndex(slot, type ? static_cast<int>(type->ports.size()) : 0, file, section, key);
    system = FirstWeaponSlot + std::clamp(slot, 0, MostWeaponSlots);
}

// The damage that a ship is loaded with isn't.
static bool IsNews(Ship& ship) { return ship.IsLoaded() && ship.GetParts().damage.isNews; }

void DamageShipSystem::SwitchOn(const N5mVector&) {
    Ship& ship = GetShip(*this);
    // Set before the question of news, so that damage from a saved state counts too but posts no
    // event.
    ship.GetParts().systems.SetDamaged(system, true);
    if (!IsNews(ship) || system == NoSystem)
        return;
    const N5cHandle event = MakeShipEvent("ShipSystemDamaged", ship);
    event.Member("system").Set(SystemIdToKey(system));
    // Scripts get the slot counted from 0, next to the key of the system.
    if (system >= FirstWeaponSlot)
        event.Member("slot").Set(system - FirstWeaponSlot);
    AddAttacker(event, ship.GetParts().damage.lastAttacker);
    N5cVM::Instance()->PostEvent(event);
}

void DamageShipSystem::SwitchOff() { GetShip(*this).GetParts().systems.SetDamaged(system, false); }

// ---- Parts

// The model can say what breaks. Else it is the node, as it looks while it is intact.
N5tNode* ExplodePart::FindPart() const {
    N5tNode *const named = FindNamedPart(), *const node = GetModelNode();
    if (named || !node)
        return named;
    const auto* shapes = dynamic_cast<const N5tSwitch*>(node->firstChild);
    N5tNode* const intact = shapes ? shapes->firstChild : nullptr;
    // The way down is node, switch, first shape, first child of that shape. If a step is missing,
    // the whole node breaks off.
    return intact && intact->firstChild ? intact->firstChild : node;
}

void ExplodePart::SwitchOn(const N5mVector& hitPoint) {
    Ship& ship = GetShip(*this);
    // Set first, since the model changes even when nothing is seen to explode.
    ship.GetParts().damage.isReshaped = true;
    if (!IsNews(ship) || !part)
        return;
    constexpr float speed = 30, size = 6; // metres per second, metres
    // The hit point is in the ship's frame. It is turned into the world's directions and then
    // added to the ship's position in double precision.
    const TVector<double> place = ship.GetPosition() + Widen(ToWorld(ship.GetOrientation(), hitPoint));
    MegaExplosion::Start(ship.game, place, size, ship.GetVelocity());
    ship.ThrowPieces(part, speed);
}

void ExplodePart::SwitchOff() { GetShip(*this).GetParts().damage.isReshaped = true; }

// ---- Lights

void DamageLight::Read(const N5String& file, const N5String& section, const N5String& key) {
    const Ship::Prototype* const type = GetShip(*this).GetType();
    ReadIndex(light, type ? static_cast<int>(type->lights.size()) : 0, file, section, key);
}

// Damage switched on means a light switched off, hence the reversed values.
void DamageLight::SwitchOn(const N5mVector&) { Light(false); }
void DamageLight::SwitchOff() { Light(true); }
void DamageLight::Light(bool works) { GetShip(*this).GetParts().look.SetLightWorking(light, works); }
