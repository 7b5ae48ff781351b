/*
 * Decides in each frame which moves of an attack run. Step first checks for a newly aimed missile,
 * whose evasion displaces whatever runs; then it steps the running moves, or asks the table for
 * new ones when there are none. UseLevel has to come before, since moves without options are never
 * started. Starts, ends and delays are all measured on the clock that callers pass as `now`.
 */
#include "ai/attack_maneurs.h"

#include "ai/discrete_attack.h"
#include "engine/core/ini_cache.h"
#include "engine/core/random.h"
#include "objects/game_scene.h"
#include "ships/ship.h"

#include <algorithm>
#include <limits>

AttackManeurs::AttackManeurs(DiscreteAttack& attack)
    : attack(attack) {
    for (std::size_t i = 0; i < ManeurCount; ++i)
        maneurs[i] = MakeManeur(static_cast<ManeurKind>(i), attack);
}

void AttackManeurs::UseLevel(const AttackTable* newTable, int newLevel) {
    table = newTable;
    pilotLevel = newLevel;
    const AttackTable::Level* level = table ? table->GetLevel(pilotLevel) : nullptr;
    for (std::size_t i = 0; i < ManeurCount; ++i)
        maneurs[i]->options = level && level->maneurs[i] ? &*level->maneurs[i] : nullptr;
    if (std::exchange(begun, true))
        return;
    IniGetFloat(missileAgility, attack.GetShip().game.settingsPath, "Attack", "MissileManeurabilityCoef");
    for (const auto& maneur : maneurs) {
        maneur->repeatDelay = maneur->options ? maneur->options->RepeatTime : 0;
        // Puts the last use one delay into the past. With a RepeatTime of 8 a move may start at
        // 0.02, as 8.02 is more than 8.
        maneur->lastTime = -maneur->repeatDelay;
    }
}

// A missile has just been aimed at the ship. The more agile it is, the less there is to gain.
bool AttackManeurs::MustEvadeMissile(float now) {
    constexpr float degrees = 57.2957763671875f;
    const Ship& ship = attack.GetShip();
    const bool isHunted = ship.HasGuidedMissiles();
    const AttackManeur& evasion = Get(ManeurKind::Missile);
    // wasHunted changes before the other tests, so each hunt gets one draw at most. A turn rate of
    // 0.5 and a coefficient of 0.01 set the bar at about 0.29: a draw of 0.5 passes, 0.2 doesn't.
    return !std::exchange(wasHunted, isHunted) && isHunted &&
           RandomFraction() > ship.GetMissileTurnRate() * degrees * missileAgility && evasion.options &&
           now - evasion.lastTime > evasion.repeatDelay;
}

void AttackManeurs::Begin(ManeurKind kind, float now) {
    const auto draw = [](float least, float most) { return least + RandomFraction() * (most - least); };
    AttackManeur& maneur = Get(kind);
    maneur.repeatDelay = draw(maneur.options->RepeatTimeMin, maneur.options->RepeatTime);
    maneur.maxDuration = draw(maneur.options->MaximumTimeMin, maneur.options->MaximumTime);
    maneur.lastTime = now;
    running.push_back(kind);
    attack.situation.m = static_cast<float>(kind);
}

void AttackManeurs::End(AttackManeur& maneur, float now) {
    maneur.Finish();
    maneur.lastTime = now;
}

void AttackManeurs::Step(float now) {
    if (MustEvadeMissile(now)) {
        for (const ManeurKind kind : running)
            End(Get(kind), now);
        running.clear();
        Get(ManeurKind::Missile).Start();
        Begin(ManeurKind::Missile, now);
    }
    if (running.empty())
        return Choose(now);
    for (std::size_t i = 0; i < running.size();) {
        AttackManeur& maneur = Get(running[i]);
        // While a move runs, lastTime is its start; End overwrites it, so the repeat delay counts
        // from the end. Started at 10 with a maxDuration of 5, a move ends in the first frame
        // after 15.
        if (!maneur.Step() && now - maneur.lastTime <= maneur.maxDuration) {
            ++i;
            continue;
        }
        End(maneur, now);
        running.erase(running.begin() + static_cast<std::ptrdiff_t>(i));
    }
}

void AttackManeurs::Choose(float now) {
    const std::vector<ManeurKind>* wanted =
        table ? table->SelectManeurs(pilotLevel, attack.situation) : nullptr;
    if (!wanted)
        return;
    int most = std::numeric_limits<int>::max(); // that all of those that run allow beside them
    for (const ManeurKind kind : *wanted) {
        AttackManeur& maneur = Get(kind);
        const int count = static_cast<int>(running.size());
        if (!maneur.options || maneur.options->Simultaneous < count ||
            now - maneur.lastTime <= maneur.repeatDelay || !maneur.Start())
            continue;
        Begin(kind, now);
        most = std::min(most, maneur.options->Simultaneous);
        // The next move would have count + 1 others beside it. If the first one allows 1, a second
        // may join it; if it allows 0, the choice ends there.
        if (most < count + 1)
            return;
    }
}

void AttackManeurs::DropAll() {
    for (const ManeurKind kind : running)
        Get(kind).Drop();
    running.clear();
}

void AttackManeurs::FinishAll() {
    for (const ManeurKind kind : running)
        Get(kind).Finish();
    running.clear();
}

std::string AttackManeurs::GetNames() const {
    std::string names;
    for (const ManeurKind kind : running) {
        if (!names.empty())
            names += "+";
        names += kind == ManeurKind::Missile ? "anti-missile" : GetManeurName(kind);
    }
    return names;
}
