#pragma once

#include "engine/sound/sound_buffer.h"

#include <array>
#include <memory>
#include <string>

class ShipTarn;

// What is heard in the player's seat: engines, air and warnings.
class SeatSounds {
public:
    explicit SeatSounds(ShipTarn& ship)
        : ship(ship) {}

    void Load(const std::string& cabinFolder); // nothing without a sound system
    void Update();
    void Silence();

    // id, file, category, flags
#define SEAT_SOUNDS(SOUND)                                                                                   \
    SOUND(PlanetaryEngine, "Vantrel/PlanetaryEngine2", SOUND_ENGINES, SOUND_WHOLE)                           \
    SOUND(OrbitalEngine, "Vantrel/OrbitalEngine", SOUND_ENGINES, 0)                                          \
    SOUND(ManoeuvreUpDown, "Vantrel/maneuverEngineUp_Down", SOUND_ENGINES, 0)                                \
    SOUND(Manoeuvre, "Vantrel/ManeurEngine", SOUND_ENGINES, 0)                                               \
    SOUND(Booster, "Vantrel/booster", SOUND_ENGINES, 0)                                                      \
    SOUND(AtmosphereFire, "Environment/Atmofire", SOUND_EFFECTS, 0)                                          \
    SOUND(FuelEmpty, "Vantrel/FuelEmpty", SOUND_EFFECTS, 0)                                                  \
    SOUND(Alarm, "Vantrel/Alarm", SOUND_EFFECTS, SOUND_ECHO)                                                 \
    SOUND(HeatAlarm, "Vantrel/WeAttacked2", SOUND_EFFECTS, SOUND_ECHO)                                       \
    SOUND(EnergyEmpty, "Vantrel/EnergyEmpty", SOUND_EFFECTS, 0)                                              \
    SOUND(WeaponEmpty, "Vantrel/WeaponEmpty", SOUND_EFFECTS, 0)                                              \
    SOUND(DamagedWeapon, "Weapons/DamagedWeapon", SOUND_EFFECTS, 0)                                          \
    SOUND(SystemDamage, "Explosions/ChangeGeomery", SOUND_EFFECTS, SOUND_WHOLE)                              \
    SOUND(Gear, "Vantrel/TransformVantrel", SOUND_EFFECTS, 0)                                                \
    SOUND(Landing, "Environment/Landing", SOUND_EFFECTS, 0)                                                  \
    SOUND(LandingAtPort, "Environment/Landing2", SOUND_EFFECTS, 0)                                           \
    SOUND(Collision, "Environment/CollisionObjects2", SOUND_EFFECTS, 0)                                      \
    SOUND(ShieldHit, "Environment/ShieldDamaged", SOUND_EFFECTS, 0)                                          \
    SOUND(ShieldHit2, "Environment/ShieldDamaged2", SOUND_EFFECTS, 0)                                        \
    SOUND(InstallSatellite, "Vantrel/InstallSatellite", SOUND_EFFECTS, 0)                                    \
    SOUND(InstallDrill, "Vantrel/InstallDrill", SOUND_EFFECTS, 0)                                            \
    SOUND(Formation, "Environment/Formation2", SOUND_EFFECTS, 0)                                             \
    SOUND(AutopilotFail, "Vantrel/AutopilotFail", SOUND_EFFECTS, 0)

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
    std::array<std::unique_ptr<N5sSoundBuffer>, Count> sounds;
    std::unique_ptr<N5sSoundBuffer> hum; // of the cockpit; null without one
    bool echoes = false;
};
