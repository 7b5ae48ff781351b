/*
 * Moves a ship's three supplies on by one time step: engines drain the fuel, the energy store
 * refills, and the afterburner charges or drains. Fuel and energy are kept here, but the
 * afterburner's charge and switches belong to the ship. Damaged systems slow the refill or shut
 * the afterburner off.
 */
#include "ships/ship_power.h"

#include "ships/ship_type.h"
#include "world/ship.h"

#include <algorithm>

void ShipPower::Update(float time) {
    BurnFuel(time);
    FillEnergy(time);
    ChargeAfterburner(time);
}

void ShipPower::BurnFuel(float time) {
    const dmShip* record = ship.GetShipRecord();
    const float saving = record && record->HasFuelTanks() ? 0.5f : 1;
    constexpr float hour = 3600;
    for (int channel = 0; channel < EngineChannelCount; ++channel) {
        const ShipEngine& engine = ship.GetEngine(channel);
        // At full thrust with fuelUse 1, one engine empties a full store in an hour, or in two
        // with fuel tanks.
        fuel -= engine.GetThrustFraction() * engine.fuelUse * time * saving / hour;
    }
    fuel = std::max(fuel, 0.0f);
}

float ShipPower::GetCapacity() const {
    const dmShip* record = ship.GetShipRecord();
    const auto* type = record ? dynamic_cast<const dmShipInfo*>(record->typeRecord) : nullptr;
    return type ? type->Accumulator : dmShipInfo().Accumulator;
}

void ShipPower::FillEnergy(float time) {
    const auto* type = dynamic_cast<const Ship::Prototype*>(ship.GetPrototype());
    const float capacity = GetCapacity(), low = 0.2f * capacity, high = 0.95f * capacity;
    // Two limits keep the message from repeating: with capacity 100, low begins under 20 and lasts
    // until 95.
    energyLow = energy < low || (energyLow && energy < high); // a station may have filled it
    if (type)
        energy += time * type->energyFillRate * (ship.IsSystemWorking(EnergySystem) ? 1.0f : 0.25f);
    energy = std::min(energy, capacity);
    if (energyLow && energy >= high) {
        energyLow = false;
        ship.OnPowerSystemLoaded();
    }
}

void ShipPower::ChargeAfterburner(float time) {
    const auto* type = dynamic_cast<const Ship::Prototype*>(ship.GetPrototype());
    ship.afterburnerAvailable = ship.IsSystemWorking(FuelSystem);
    float& charge = ship.afterburnerCharge;
    if (!ship.afterburnerAvailable) {
        charge = ship.afterburnerLevel = 0;
        return;
    }
    if (!type)
        return;
    if (!ship.IsAfterburnerOn() || charge <= 0 || ship.GetEngine(FwdOrbital).current >= 0.01f) {
        // It also recharges while switched on, as long as the forward engine's current is at least
        // 0.01.
        charge = std::min(charge + time * type->boosterRefillRate, 1.0f);
        return;
    }
    charge = std::max(charge - time * type->boosterUseRate, 0.0f);
    if (charge == 0)
        ship.SetAfterburner(false);
}
