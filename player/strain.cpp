/*
 * Works out how strongly the cockpit trembles. Update lets the shares of guns and engines rise and
 * die away with time, and GetStrength adds them to what meteors, heat and shaking give at that
 * moment.
 */
#include "player/strain.h"

#include "game/running_game.h"
#include "player/ship_tarn.h"
#include "stations/meteors.h"

#include <algorithm>

void Strain::Update(float time) {
    // In 0.1 seconds half is lost; a frame longer than 0.2 would go below 0 without the limit.
    weapons = std::max(weapons - 5 * weapons * time, 0.0f);

    float now = 0, strongest = 0;
    for (int channel = 0; channel < EngineChannelCount; ++channel) {
        const float fraction = ship.GetEngine(channel).GetThrustFraction();
        now += fraction;
        strongest = std::max(strongest, fraction);
    }
    constexpr float most = 0.001f, rise = 0.001f, fall = 0.0005f; // the last two for each second
    if (now > thrust)
        engines = std::min({engines + rise * time, 0.5f * now / strongest, most});
    else
        engines = std::max(engines - fall * time, 0.0f);
    // Stored last, since the comparison above needs the sum of the frame before.
    thrust = now;
}

float Strain::GetStrength() const {
    const Meteors* const meteors = ship.app.FindTask<Meteors>();
    return 0.02f * (meteors ? meteors->GetShake() : 0) + 0.002f * ship.GetAtmosphereHeat() +
           0.001f * ship.GetAtmoFire() + 0.01f * ship.views.shake + weapons + engines;
}
