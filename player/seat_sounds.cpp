/*
 * Plays the loops and the single sounds of the player's seat. Load makes one buffer for each
 * Sound, and Update then sets the loops from the ship's state: thrust, afterburner, heat, fuel and
 * warnings. SetLevel, Play and SetEcho skip empty buffers, so they may be called before Load or
 * without a sound system.
 */
#include "player/seat_sounds.h"

#include "engine/sound/sound_system.h"
#include "game/running_game.h"
#include "player/ship_tarn.h"
#include "ships/ship_type.h"

#include <algorithm>
#include <cmath>

void SeatSounds::Load(const std::string& cabinFolder) {
    if (!N5sSystem::Get())
        return;
    struct Row {
        const char* file;
        int category, flags;
    };
    // Expands the list in the header, so these rows and the enum Sound share one order, and a
    // row's index is its Sound.
    static constexpr Row rows[] = {
#define SOUND(name, file, category, flags) {file, category, flags},
        SEAT_SOUNDS(SOUND)
#undef SOUND
    };
    std::array<std::string, Count> files;
    std::ranges::transform(rows, files.begin(),
                           [](const Row& row) { return std::string("Sound/") + row.file; });
    // These four files come from the ship's type and replace those of the list, while category and
    // flags stay as listed.
    if (const Ship::Prototype* const type = ship.GetType()) {
        files[PlanetaryEngine] = type->engineSound;
        files[OrbitalEngine] = type->orbitalSound;
        files[ManoeuvreUpDown] = type->verticalSound;
        files[Manoeuvre] = type->manoeuvreSound;
    }
    for (std::size_t i = 0; i < Count; ++i)
        sounds[i] =
            std::make_unique<N5sSoundBuffer>(SoundParameters{files[i], rows[i].category, rows[i].flags});
    if (!cabinFolder.empty())
        hum = std::make_unique<N5sSoundBuffer>(
            SoundParameters{cabinFolder + "\\ambient_00.wav", SOUND_EFFECTS, 0});
}

void SeatSounds::Play(Sound sound) {
    N5sSoundBuffer* buffer = sounds[sound].get();
    // A sound that is still going is left to end, so quick repeats do not start it anew.
    if (!buffer || buffer->IsPlaying())
        return;
    buffer->Rewind();
    buffer->Play();
}

void SeatSounds::SetLevel(N5sSoundBuffer* buffer, float level) {
    if (!buffer)
        return;
    // Levels up to 0.00001 count as silence and stop the buffer; above that, 1.7 is cut to 1.
    if (level > 0.00001f) {
        buffer->SetVolume(std::min(level, 1.0f));
        buffer->Play(true);
    } else if (buffer->IsPlaying()) {
        buffer->Stop();
    }
}

void SeatSounds::Silence() {
    for (const auto& sound : sounds)
        SetLevel(sound.get(), 0);
    SetLevel(hum.get(), 0);
}

void SeatSounds::SilenceAlarms() {
    for (const Sound sound : {FuelEmpty, Alarm, HeatAlarm})
        SetLevel(sound, 0);
}

void SeatSounds::UpdateEngines() {
    // Several engines share one loop, and the strongest sets its level: thrusts of 0.25 and 0.09
    // have the roots 0.5 and 0.3, so the level is 0.5.
    float orbital = 0, planetary = 0, upDown = 0, manoeuvre = 0;
    for (int channel = 0; channel < EngineChannelCount; ++channel) {
        float& level = channel == EngineUp || channel == EngineDown ? upDown
                       : channel >= PitchUp && channel <= YawRight  ? manoeuvre
                       : IsOrbitalEngineChannel(channel)            ? orbital
                                                                    : planetary;
        // Else nobody would hear them at half their thrust.
        level = std::max(level, std::sqrt(ship.GetEngine(channel).GetThrustFraction()));
    }
    SetLevel(OrbitalEngine, orbital);
    SetLevel(PlanetaryEngine, planetary);
    SetLevel(ManoeuvreUpDown, upDown);
    SetLevel(Manoeuvre, manoeuvre);
    SetLevel(Booster, ship.GetAfterburnFraction());
}

void SeatSounds::SetEcho(bool on) {
    // Update calls this each frame, but the buffers are touched only when the state changes.
    if (std::exchange(echoes, on) == on)
        return;
    for (const Sound sound : {Alarm, HeatAlarm})
        if (sounds[sound])
            on ? sounds[sound]->SetEcho(50, 50, 500, 500) : sounds[sound]->SetEcho(0, 0, 0, 0);
}

// Unlike Silence, this lets single sounds such as Landing or Gear play to their end.
void SeatSounds::LeaveSeat() {
    for (const Sound sound :
         {OrbitalEngine, PlanetaryEngine, ManoeuvreUpDown, Manoeuvre, Booster, AtmosphereFire})
        SetLevel(sound, 0);
    SilenceAlarms();
    SetLevel(hum.get(), 0);
}

void SeatSounds::Update() {
    if (ship.app.innerObject) // the player walks about, and the engines stay as they were when he docked
        return LeaveSeat();
    SetEcho(ship.ShowsCabin());
    SetLevel(hum.get(), 0.5f);
    UpdateEngines();
    SetLevel(AtmosphereFire, 0.5f * std::min(ship.GetAtmosphereHeat(), 1.0f));
    const float fuel = ship.GetFuel();
    // At 0.03 it sounds; once the fuel is gone it is silent again.
    SetLevel(FuelEmpty, fuel > 0.00001f && fuel < 0.05f ? 1 : 0);
    SetLevel(Alarm, ship.warnings.IsAlarmed() ? 1 : 0);
    SetLevel(HeatAlarm, ship.warnings.IsHot() ? Buzzer::Volume : 0); // the same file
}
