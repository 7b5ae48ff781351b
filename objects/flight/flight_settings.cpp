/*
 * Fills the flight values of a ship type from an INI file and looks up lift and drag by angle.
 * Read takes the mass first, because the usual inertia is derived from it, then the engine
 * channels and the lift table. Angles turn from degrees into radians on the way in, so
 * FindLiftDrag expects radians.
 */
#include "objects/flight/flight_settings.h"

#include "engine/core/ini_cache.h"

#include <cstdio>

namespace {

// Indexed by EngineChannel, so the order has to match that enum.
const char* const channelNames[EngineChannelCount] = {
    "FwdPlanetary", "FwdOrbital", "RevPlanetary", "RevOrbital", "PitchUp", "PitchDown", "RollLeft",
    "RollRight",    "YawLeft",    "YawRight",     "Up",         "Down",    "Left",      "Right"};

constexpr float RadiansPerDegree = 0.017453292f;

void ReadEngine(EngineSettings& engine, const N5String& file, const std::string& name) {
    IniGetFloat(engine.maximum, file, "Ship", name + "MaxThrust");
    IniGetFloat(engine.acceleration, file, "Ship", name + "Acceleration");
    IniGetFloat(engine.delay, file, "Ship", name + "Delay");
    IniGetFloat(engine.fuelUse, file, "Ship", name + "FuelUse");
    engine.maximum = std::max(engine.maximum, 0.0f);
}

TArray<LiftDragData> ReadLiftDrag(const N5String& file) {
    TArray<LiftDragData> table;
    std::string text;
    // The next key follows from the rows read so far, so the first gap in the numbering ends the
    // table.
    for (std::string key = "lda0"; IniGetString(text, file, "LiftDrag", key);
         key = "lda" + std::to_string(table.Count())) {
        LiftDragData row;
        if (std::sscanf(text.c_str(), "%f %f %f", &row.angle, &row.lift, &row.drag) != 3) {
            IniNoteMistake(file, "LiftDrag", key, "should be an angle, the lift and the drag");
            break;
        }
        row.angle *= RadiansPerDegree;
        table.Add(row);
    }
    return table;
}

} // namespace

void FlightSettings::Read(const N5String& file) {
    constexpr const char* sections[] = {"Ship", "LiftDrag"};
    IniNoteSections(file, sections);
    IniGetFloat(mass, file, "Ship", "Mass");
    if (mass <= 0)
        mass = 1;
    // A mass of 2 gives 320 about each axis.
    const N5mVector usual = N5mVector{1, 1, 1} * (mass * 160);
    N5mVector moments = usual;
    // One moment that isn't positive discards all three.
    if (IniGetVector(moments, file, "Ship", "InertiaTensor") &&
        std::min({moments.x, moments.y, moments.z}) <= 0)
        moments = usual;
    inertia.Scaling(moments.x, moments.y, moments.z);
    IniGetFloat(afterburnerMultiplier, file, "Ship", "AfterburnMultipier");
    IniGetFloat(afterburnerTime, file, "Ship", "AfterburnTime");
    IniGetFloat(turnFriction, file, "Ship", "TurnFriction");
    IniGetFloat(rollPower, file, "Ship", "RollPower");
    IniGetFloat(rollAtmospherePower, file, "Ship", "RollAtmoPower");
    for (int channel = 0; channel < EngineChannelCount; ++channel)
        ReadEngine(engines[channel], file, std::string("Engine") + channelNames[channel]);
    // Without a readable first row the former table stays.
    if (TArray<LiftDragData> table = ReadLiftDrag(file); !table.IsEmpty())
        liftDrag = std::move(table);
}

LiftDragData FindLiftDrag(const TArray<LiftDragData>& table, float angle) {
    if (table.IsEmpty())
        return {};
    // Written as a negation so that NaN ends here, too.
    if (!(angle >= table[0].angle))
        return table[0];
    for (std::uint32_t i = 0; i + 1 < table.Count(); ++i) {
        const LiftDragData &low = table[i], &high = table[i + 1];
        // Two rows with the same angle never match, which keeps the division below from dividing
        // by zero.
        if (angle < low.angle || angle >= high.angle)
            continue;
        // Between rows at 0 and 0.2, an angle of 0.05 gives 0.25: a quarter of the way from low to
        // high.
        const float part = (angle - low.angle) / (high.angle - low.angle);
        return {angle, low.lift + (high.lift - low.lift) * part, low.drag + (high.drag - low.drag) * part};
    }
    return table[table.Count() - 1];
}
