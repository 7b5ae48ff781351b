#pragma once

#include "ai/attack_table.h"

#include <array>
#include <memory>
#include <string>
#include <vector>

class DiscreteAttack;

// One of the moves that an attack is made of. It works on the ship of its attack.
class AttackManeur {
public:
    explicit AttackManeur(DiscreteAttack& attack)
        : attack(attack) {}
    virtual ~AttackManeur() = default;
    AttackManeur(const AttackManeur&) = delete;
    AttackManeur& operator=(const AttackManeur&) = delete;

    virtual bool Start() = 0; // false: not in this situation
    virtual bool Step() = 0;  // a frame of it; true when it is over
    virtual void Finish() {}  // takes back what it has set
    virtual void Drop() {}    // the pilot has another plan and simply goes on

protected:
    friend class AttackManeurs;

    DiscreteAttack& attack;
    const AttackTable::ManeurOptions* options = nullptr; // of the pilot's level; null: he doesn't fly it
    float lastTime = 0;                                  // of the attack, when it started or ended
    float repeatDelay = 0, maxDuration = 0;              // seconds, drawn at each start
};

std::unique_ptr<AttackManeur> MakeManeur(ManeurKind kind, DiscreteAttack& attack);

// Starts, steps and ends the moves of an attack as its table says.
class AttackManeurs {
public:
    explicit AttackManeurs(DiscreteAttack& attack);

    // What the pilot's level says of each, while a table is used. The first time all of them may start.
    void UseLevel(const AttackTable* table, int pilotLevel);

    void Step(float now); // seconds since the attack began
    void DropAll();
    void FinishAll();

    std::string GetNames() const; // of those that run: "short attack+twist"

private:
    AttackManeur& Get(ManeurKind kind) const { return *maneurs[static_cast<std::size_t>(kind)]; }
    bool MustEvadeMissile(float now);
    void Begin(ManeurKind kind, float now);
    void End(AttackManeur& maneur, float now);
    void Choose(float now);

    DiscreteAttack& attack;
    std::array<std::unique_ptr<AttackManeur>, ManeurCount> maneurs;
    std::vector<ManeurKind> running; // in the order in which they were started
    const AttackTable* table = nullptr;
    int pilotLevel = 0;
    bool begun = false;
    bool wasHunted = false;   // by guided missiles, in the frame before
    float missileAgility = 0; // how much the agility of a missile discourages its target
};
