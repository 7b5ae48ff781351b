/*
 * Declares the sounds of the player's seat, whose one list, SEAT_SOUNDS, yields both the enum
 * Sound and the table of files that Load reads. The ship calls Load when the seat is taken, Update
 * each frame and Play for single events. The levels of the loops are set only inside the class;
 * from outside they can merely be silenced.
 */
#pragma once

#include "engine/sound/sound_buffer.h"

#include <array>
#include <memory>
#include <string>

class ShipTarn;

// What is heard in the player's seat: engines, air and warnings.
class SeatSounds {
public:
    // Only stores the reference, because ShipTarn passes itself while it is still being
    // constructed.
    explicit SeatSounds(ShipTarn& ship)
        : ship(ship) {}

    // Needs the ship's type to be set already, as some of the files are taken from it.
    void Load(const std::string& cabinFolder); // nothing without a sound system
    void Update();
    // Stops the single sounds and the hum too. A later Update would start the loops again, so
    // ShipTarn no longer calls that once it is destroyed.
    void Silence();
    // Holds only until the next Update if the cause of an alarm lasts.
    void SilenceAlarms();

    // id, file, category, flags
#define SEAT_SOUNDS(SOUND)                                                                                   \
    SOUND(PlanetaryEngine, "FX/Vantrel/PlanetaryEngine2.ogg", SOUND_ENGINES, SOUND_WHOLE)                    \
    SOUND(OrbitalEngine, "FX/Vantrel/OrbitalEngine.ogg", SOUND_ENGINES, 0)                                   \
    SOUND(ManoeuvreUpDown, "FX/Vantrel/maneuverEngineUp_Down.ogg", SOUND_ENGINES, 0)                         \
    SOUND(Manoeuvre, "FX/Vantrel/ManeurEngine.ogg", SOUND_ENGINES, 0)                                        \
    SOUND(Booster, "FX/Vantrel/booster.ogg", SOUND_ENGINES, 0)                                               \
    SOUND(AtmosphereFire, "FX/Environment/Atmofire.ogg", SOUND_EFFECTS, 0)                                   \
    SOUND(FuelEmpty, "FX/Vantrel/FuelEmpty.ogg", SOUND_EFFECTS, 0)                                           \
    SOUND(Alarm, "alarm_00.wav", SOUND_EFFECTS, SOUND_ECHO)                                                  \
    SOUND(HeatAlarm, "FX/Vantrel/WeAttacked2.ogg", SOUND_EFFECTS, SOUND_ECHO)                                \
    SOUND(EnergyEmpty, "FX/Vantrel/EnergyEmpty.ogg", SOUND_EFFECTS, 0)                                       \
    SOUND(WeaponEmpty, "FX/Vantrel/WeaponEmpty.ogg", SOUND_EFFECTS, 0)                                       \
    SOUND(DamagedWeapon, "FX/Weapons/DamagedWeapon.ogg", SOUND_EFFECTS, 0)                                   \
    SOUND(SystemDamage, "FX/Explosions/ChangeGeomery.ogg", SOUND_EFFECTS, SOUND_WHOLE | SOUND_OUTSIDE)       \
    SOUND(Gear, "FX/Vantrel/TransformVantrel.ogg", SOUND_EFFECTS, 0)                                         \
    SOUND(Landing, "FX/Environment/Landing.ogg", SOUND_EFFECTS, 0)                                           \
    SOUND(LandingAtPort, "FX/Environment/Landing2.ogg", SOUND_EFFECTS, 0)                                    \
    SOUND(Collision, "FX/Environment/CollisionObjects2.ogg", SOUND_EFFECTS, SOUND_OUTSIDE)                   \
    SOUND(ShieldHit, "FX/Environment/ShieldDamaged.ogg", SOUND_EFFECTS, SOUND_OUTSIDE)                       \
    SOUND(ShieldHit2, "FX/Environment/ShieldDamaged2.ogg", SOUND_EFFECTS, SOUND_OUTSIDE)                     \
    SOUND(InstallSatellite, "FX/Vantrel/InstallSatellite.ogg", SOUND_EFFECTS, 0)                             \
    SOUND(InstallDrill, "FX/Vantrel/InstallDrill.ogg", SOUND_EFFECTS, 0)                                     \
    SOUND(Formation, "FX/Environment/Formation2.ogg", SOUND_EFFECTS, 0)                                      \
    SOUND(AutopilotFail, "FX/Vantrel/AutopilotFail.ogg", SOUND_EFFECTS, 0)

    // Each row of the list becomes one enumerator, so Count is the number of rows and the size of
    // the array below. Rows may be moved freely, since the code goes by name.
    enum Sound {
#define SOUND(name, file, category, flags) name,
        SEAT_SOUNDS(SOUND)
#undef SOUND
            Count
    };
    void Play(Sound sound); // from its beginning

private:
    void SetLevel(Sound sound, float level) { SetLevel(sounds[sound].get(), level); }
    static void SetLevel(N5sSoundBuffer* buffer, float level); // loops while it is above 0
    void UpdateEngines();
    void LeaveSeat();
    void SetEcho(bool on); // of the cockpit's walls

    ShipTarn& ship;
    // Indexed by Sound and owned here; null until Load has run.
    std::array<std::unique_ptr<N5sSoundBuffer>, Count> sounds;
    std::unique_ptr<N5sSoundBuffer> hum; // of the cockpit; null without one
    // The state SetEcho was last given, by which it notices a change.
    bool echoes = false;
};
