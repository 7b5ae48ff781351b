#pragma once

#include "engine/core/text.h"
#include "weaponry/weapons.h"

#include <array>
#include <optional>
#include <string_view>
#include <vector>

class N5cHandle;

// What an attacking pilot sees in a frame, in the words of attack tables.
struct AttackSituation {
    float d = 0;     // metres to the target's surface
    float to = 0;    // how much the target faces him, as a cosine
    float so = 0;    // how much he faces the target
    float m = 0;     // the manoeuvre that was started last
    float fr = 0.3f; // a fixed number
    float wd = 0;    // 1 within the range of the primary weapons
    bool inTargetView = false;
    bool inAiView = false;
};

// The moves of an attack. Tables know them by name.
enum class ManeurKind { Flee, Turn, Strife, Stop, ShortAttack, Attack, Missile, Torpedo, Twist, Count };
constexpr std::size_t ManeurCount = static_cast<std::size_t>(ManeurKind::Count);

// How pilots fight one kind of targets: which moves they fly in which situation, for how long, and when they
// fire. docs/pilots.md tells how a table is written.
class AttackTable {
public:
    enum Target {
        Default,
        Tower,
        Cruiser,
        Ground
    }; // ships, gun towers, other things in space, on the ground

    using Quantity = float AttackSituation::*;

    // A named comparison, such as `near = d < 500`. Its sides share one number.
    struct BoolVar {
        enum Comparison { Less, Greater, LessOrEqual, GreaterOrEqual, Equal, NotEqual, Unknown };

        N5String name;
        Quantity left = nullptr, right = nullptr; // null: the number
        Comparison comparison = Unknown;
        float constant = 0;

        bool Evaluate(const AttackSituation& situation) const;
    };

    struct Condition {
        enum Operation { Leaf, And, Or, Not };

        Operation operation = Leaf;
        const BoolVar* stimulus = nullptr; // of a leaf: one of these two, or neither, which is never true
        bool AttackSituation::*flag = nullptr;
        std::vector<Condition> children;

        bool Evaluate(const AttackSituation& situation) const;
    };

    struct Rule {
        Condition condition;
        std::vector<ManeurKind> maneurs;
    };

    struct ManeurOptions {
        float StartDistance = 0; // metres; each move has its own use for them
        float FinishDistance = 0;
        float RepeatTime = 0, RepeatTimeMin = 0;   // seconds before it may start again: something in between
        float MaximumTime = 0, MaximumTimeMin = 0; // seconds that it lasts at most
        int Simultaneous = 0;                      // how many others may run when it starts
    };

    // What pilots of one level can do.
    struct Level {
        std::array<std::optional<ManeurOptions>, ManeurCount> maneurs; // they don't fly the others
        float RefreshTime = 10;                                        // seconds until they think again
        float MissFactor = 0;                                          // degrees
        float SpeedLimit = 1;                                          // near the target
        std::vector<Rule> rules;                                       // in place of the table's
        WeaponStrategy strategy;
    };

    explicit AttackTable(const N5cHandle& table);
    AttackTable(const AttackTable&) = delete;
    AttackTable& operator=(const AttackTable&) = delete;

    // Pilots beyond the last level are as good as that one; only the moves they choose are the table's own.
    // Null when the table has no levels.
    const Level* GetLevel(int pilotLevel) const;
    // What the first rule that holds says; null when none does.
    const std::vector<ManeurKind>* SelectManeurs(int pilotLevel, const AttackSituation& situation) const;

private:
    Condition ReadCondition(const N5cHandle& value) const;
    std::vector<Rule> ReadRules(const N5cHandle& transitions) const;
    Level ReadLevel(const N5cHandle& table, const WeaponStrategy& strategy) const;

    std::vector<BoolVar> stimuli; // rules point at them
    std::vector<Rule> rules;
    std::vector<Level> levels;
};

// The table of an AI file; without a name that of AI\vantrels.n5c. A file is read once.
const AttackTable& GetAttackTable(AttackTable::Target target, std::string_view file);

const char* GetManeurName(ManeurKind kind);
