/*
 * Reads attack tables from pilot files and answers which moves a pilot should fly. The constructor
 * reads the stimuli first, because the conditions of all rules keep pointers to them, then the
 * table's own rules and weapon strategy, and at last the levels, which build on that strategy. In
 * a fight, SelectManeurs evaluates the conditions against an AttackSituation, while GetLevel
 * supplies the options of the moves. GetAttackTable keeps what it has read until the program ends,
 * so callers may hold pointers into a table.
 */
#include "ai/attack_table.h"

#include "ai/pilot_levels.h"
#include "engine/script/table.h"
#include "engine/script/values.h"
#include "platform/log.h"
#include "world/read_values.h"

#include <algorithm>
#include <deque>
#include <iterator>
#include <map>
#include <string>

namespace {

// The order must be that of ManeurKind: the index of a name is cast to the kind when rules are
// read, and the kind is the index when a name is asked for.
constexpr const char* ManeurNames[ManeurCount] = {"flee",   "turn",    "strife",  "stop", "short attack",
                                                  "attack", "missile", "torpedo", "twist"};

struct NamedQuantity {
    std::string_view name;
    AttackTable::Quantity quantity;
};
constexpr NamedQuantity Quantities[] = {
    {"d", &AttackSituation::d}, {"to", &AttackSituation::to}, {"so", &AttackSituation::so},
    {"m", &AttackSituation::m}, {"fr", &AttackSituation::fr}, {"wd", &AttackSituation::wd},
};

using BoolVar = AttackTable::BoolVar;
struct NamedComparison {
    std::string_view name;
    BoolVar::Comparison comparison;
};
constexpr NamedComparison Comparisons[] = {
    {"<", BoolVar::Less},         {">", BoolVar::Greater},
    {"<=", BoolVar::LessOrEqual}, {">=", BoolVar::GreaterOrEqual},
    {"=", BoolVar::Equal},        {"==", BoolVar::Equal},
    {"<>", BoolVar::NotEqual},    {"!=", BoolVar::NotEqual},
};

// Scripts write a row of values as a table or as a list.
std::vector<N5cHandle> GetItems(const N5cHandle& value) {
    // Stays empty for a plain word or number. ReadCondition relies on that to tell a single name
    // from a group.
    std::vector<N5cHandle> items;
    if (const auto* list = value.As<N5cList>()) {
        for (std::uint32_t i = 0; i < list->Length(); ++i)
            items.emplace_back(list->At(i), true);
    } else if (value.As<N5cTable>()) {
        for (std::uint32_t i = 0; i < value.Count(); ++i)
            items.push_back(value.ValueAt(i));
    }
    return items;
}

BoolVar ReadStimulus(const N5String& name, const N5cHandle& value) {
    BoolVar stimulus;
    stimulus.name = name;
    const std::vector<N5cHandle> items = GetItems(value);
    if (items.size() < 3) {
        NoteMistake(value, "two sides with a sign between them");
        return stimulus;
    }
    // A side that is a number goes into the constant and yields null, which Evaluate takes as "use
    // the constant". So `d`, `<`, 500 becomes left = d, right = null, constant = 500, and at a
    // distance of 320 it holds. Only strings are looked up as quantities, so a number in quotes is
    // reported as a mistake.
    const auto readSide = [&](const N5cHandle& side) -> AttackTable::Quantity {
        if (!side.As<N5cString>()) {
            stimulus.constant = static_cast<float>(side.GetNumber());
            return nullptr;
        }
        const N5String word = side.GetString();
        const auto* found = std::ranges::find(Quantities, word.View(), &NamedQuantity::name);
        if (found == std::end(Quantities)) {
            NoteMistake(side, "a number or what a pilot sees, such as 'd'");
            return nullptr;
        }
        return found->quantity;
    };
    stimulus.left = readSide(items[0]);
    stimulus.right = readSide(items[2]);
    const N5String sign = items[1].GetString();
    const auto* found = std::ranges::find(Comparisons, sign.View(), &NamedComparison::name);
    // With an unknown sign the comparison stays Unknown, and the stimulus is never true.
    if (found != std::end(Comparisons))
        stimulus.comparison = found->comparison;
    else
        NoteMistake(items[1], "a sign such as '<'");
    return stimulus;
}

void ReadStrategy(const N5cHandle& table, WeaponStrategy& strategy) {
    ReadOptional(table, "Distance", strategy.distance);
    ReadOptional(table, "MissAngle", strategy.missAngle);
    ReadOptional(table, "Speed", strategy.speed);
    ReadOptional(table, "Size", strategy.size);
    ReadOptional(table, "RefreshTime", strategy.refreshTime);
    ReadOptional(table, "WeaponSpeed", strategy.weaponSpeed);
    ReadOptional(table, "Step", strategy.step);
}

AttackTable::ManeurOptions ReadOptions(const N5cHandle& table) {
    AttackTable::ManeurOptions options;
    ReadOptional(table, "StartDistance", options.StartDistance);
    ReadOptional(table, "FinishDistance", options.FinishDistance);
    ReadOptional(table, "RepeatTime", options.RepeatTime);
    // The lower bound starts as a copy of the upper one, so it has to be set between the two
    // reads. RepeatTime 8 alone gives a fixed delay of 8; with a RepeatTimeMin of 4, each start
    // draws one between 4 and 8.
    options.RepeatTimeMin = options.RepeatTime;
    ReadOptional(table, "RepeatTimeMin", options.RepeatTimeMin);
    ReadOptional(table, "MaximumTime", options.MaximumTime);
    options.MaximumTimeMin = options.MaximumTime;
    ReadOptional(table, "MaximumTimeMin", options.MaximumTimeMin);
    ReadOptional(table, "Simultaneous", options.Simultaneous);
    // Below 0 a move could never start, not even alone, since AttackManeurs::Choose compares this
    // with the number of moves that run.
    options.Simultaneous = std::clamp(options.Simultaneous, 0, 100);
    return options;
}

} // namespace

const char* GetManeurName(ManeurKind kind) { return ManeurNames[static_cast<std::size_t>(kind)]; }

// ---- Reading

AttackTable::Condition AttackTable::ReadCondition(const N5cHandle& value) const {
    Condition condition;
    const std::vector<N5cHandle> items = GetItems(value);
    if (!items.empty()) {
        const N5String first = items[0].GetString();
        const auto operation = first == "and"   ? Condition::And
                               : first == "or"  ? Condition::Or
                               : first == "not" ? Condition::Not
                                                : Condition::Leaf;
        // A group without a leading word means "and", and then its first item is a condition too.
        // `near`, `inAiView` gives two children under And; `or`, `near`, `inAiView` gives the same
        // two under Or, as the loop skips the word.
        condition.operation = operation == Condition::Leaf ? Condition::And : operation;
        for (std::size_t i = operation == Condition::Leaf ? 0 : 1; i < items.size(); ++i)
            condition.children.push_back(ReadCondition(items[i]));
        return condition;
    }
    const N5String word = value.GetString();
    if (word == "inTargetView")
        condition.flag = &AttackSituation::inTargetView;
    else if (word == "inAiView")
        condition.flag = &AttackSituation::inAiView;
    else
        for (const BoolVar& stimulus : stimuli) // the last one of a name counts
            if (stimulus.name == word)
                condition.stimulus = &stimulus;
    // An unknown name leaves a leaf that never holds. Under "not" it therefore always holds.
    if (!condition.flag && !condition.stimulus)
        NoteMistake(value, "one of the table's stimuli");
    return condition;
}

std::vector<AttackTable::Rule> AttackTable::ReadRules(const N5cHandle& transitions) const {
    std::vector<Rule> read;
    // The condition is the key of an element and the moves are its value. The rules keep the order
    // in which they arrive here, and that order matters, since SelectManeurs takes the first that
    // holds. A rule whose moves are all unknown stays in the list and still hides those behind it.
    ReadElements(transitions, [&](const N5cHandle& moves, const N5cHandle& condition) {
        Rule rule{ReadCondition(condition), {}};
        for (const N5cHandle& item : GetItems(moves)) {
            const N5String name = item.GetString();
            const auto* found = std::ranges::find(ManeurNames, name.View());
            if (found != std::end(ManeurNames))
                rule.maneurs.push_back(static_cast<ManeurKind>(found - ManeurNames));
            else
                NoteMistake(item, "a move");
        }
        read.push_back(std::move(rule));
    });
    return read;
}

AttackTable::Level AttackTable::ReadLevel(const N5cHandle& table, const WeaponStrategy& strategy) const {
    Level level;
    // The level starts with the table's strategy, and its own WeaponStrategy then replaces single
    // values of it.
    level.strategy = strategy;
    level.rules = ReadRules(FindMember(table, "Transitions"));
    ReadOptional(table, "RefreshTime", level.RefreshTime);
    ReadOptional(table, "MissFactor", level.MissFactor);
    ReadOptional(table, "SpeedLimit", level.SpeedLimit);
    ReadStrategy(FindMember(table, "WeaponStrategy"), level.strategy);
    for (std::size_t i = 0; i < ManeurCount; ++i) {
        const N5cHandle number = N5cHandle::New<N5cNumber>(static_cast<double>(i));
        // Options may stand under the move's name or its number, such as 4 for "short attack". The
        // name wins if both are there.
        if (const N5cHandle options = FindMember(table, ManeurNames[i]))
            level.maneurs[i] = ReadOptions(options);
        else if (table.HasKey(number))
            level.maneurs[i] = ReadOptions(table.MemberByKey(number));
    }
    return level;
}

AttackTable::AttackTable(const N5cHandle& table) {
    const N5cHandle stimulus = FindMember(table, "Stimulus");
    ReadElements(stimulus, [&](const N5cHandle& value, const N5cHandle& key) {
        const N5String name = key.GetString();
        BeingRead::Note(stimulus, name.CharPtr(), value);
        const BeingRead reading(value);
        stimuli.push_back(ReadStimulus(name, value));
    });
    rules = ReadRules(FindMember(table, "Transitions"));
    WeaponStrategy strategy;
    ReadStrategy(FindMember(table, "WeaponStrategy"), strategy);
    // Every other key is a level, whatever it is called, and its place among them is its number:
    // with `Stimulus`, `Novice`, `Ace` in this order, Novice is level 0 and Ace level 1.
    for (std::uint32_t i = 0; i < table.Count(); ++i) {
        const N5String key = table.KeyAt(i).GetString();
        if (key == "Stimulus" || key == "Transitions" || key == "WeaponStrategy")
            continue;
        const N5cHandle level = table.ValueAt(i);
        BeingRead::Note(table, key.CharPtr(), level);
        const BeingRead reading("level", key);
        levels.push_back(ReadLevel(level, strategy));
    }
}

// ---- Asking

bool AttackTable::BoolVar::Evaluate(const AttackSituation& situation) const {
    const float a = left ? situation.*left : constant, b = right ? situation.*right : constant;
    switch (comparison) {
    case Less:
        return a < b;
    case Greater:
        return a > b;
    case LessOrEqual:
        return a <= b;
    case GreaterOrEqual:
        return a >= b;
    case Equal:
        // Exact equality suits `m`, which holds the small whole number of a move; a measured
        // distance will hardly ever meet it.
        return a == b;
    case NotEqual:
        return a != b;
    case Unknown:
        break;
    }
    return false;
}

bool AttackTable::Condition::Evaluate(const AttackSituation& situation) const {
    const auto holds = [&](const Condition& child) { return child.Evaluate(situation); };
    switch (operation) {
    case Leaf:
        return stimulus ? stimulus->Evaluate(situation) : flag && situation.*flag;
    case And:
        // A group without children holds under And, but not under Or or Not. Not looks at its
        // first child alone.
        return std::ranges::all_of(children, holds);
    case Or:
        return std::ranges::any_of(children, holds);
    case Not:
        return !children.empty() && !holds(children[0]);
    }
    return false;
}

const AttackTable::Level* AttackTable::GetLevel(int pilotLevel) const {
    if (levels.empty())
        return nullptr;
    // With three levels, 7 becomes 2 and -1 becomes 0. An empty list has to be turned away before,
    // as the upper bound would be -1.
    return &levels[static_cast<std::size_t>(std::clamp(pilotLevel, 0, static_cast<int>(levels.size()) - 1))];
}

const std::vector<ManeurKind>* AttackTable::SelectManeurs(int pilotLevel,
                                                          const AttackSituation& situation) const {
    const auto index = static_cast<std::size_t>(std::max(pilotLevel, 0));
    // A level's rules replace the table's and are not added to them. Unlike in GetLevel, a number
    // past the end isn't pulled back: with three levels, pilot 7 has the options of level 2 but
    // follows the table's rules.
    const std::vector<Rule>& asked =
        index < levels.size() && !levels[index].rules.empty() ? levels[index].rules : rules;
    const auto found =
        std::ranges::find_if(asked, [&](const Rule& rule) { return rule.condition.Evaluate(situation); });
    // Null means that no rule holds. A rule that holds but names no moves gives an empty list
    // instead; either way Choose starts nothing.
    return found != asked.end() ? &found->maneurs : nullptr;
}

// ---- The files

static constexpr const char* TableNames[] = {"AttackTable_Default", "AttackTable_Tower",
                                             "AttackTable_Cruiser", "AttackTable_Ground"};

// What the file includes may have the table that was meant: then nothing is missing.
static void NoteUnknownTables(const N5cHandle& globals, std::string_view file) {
    for (std::uint32_t i = 0; i < globals.Count(); ++i)
        if (const std::string name(globals.KeyAt(i).GetString());
            name.starts_with("AttackTable_") && std::ranges::find(TableNames, name) == std::end(TableNames))
            LogOnce(std::string(PilotFileName(file)) + ": nothing reads '" + name + "'");
}

static std::deque<AttackTable> ReadAttackTables(std::string_view file) {
    // A deque, because it can grow without moving its elements: an AttackTable can be neither
    // copied nor moved, and its conditions point into its own stimuli.
    std::deque<AttackTable> tables;
    ReadPilotFile(file, [&](const N5cHandle& globals) {
        NoteUnknownTables(globals, file);
        // The order of TableNames must be that of AttackTable::Target, which GetAttackTable uses
        // as the index. A name that the file lacks still takes its place, as a table without
        // levels.
        for (const char* name : TableNames) {
            const N5cHandle table = FindMember(globals, name);
            const BeingRead reading("table", name);
            tables.emplace_back(table);
        }
    });
    while (tables.size() < std::size(TableNames)) // without a file nobody attacks
        tables.emplace_back(N5cHandle());
    return tables;
}

const AttackTable& GetAttackTable(AttackTable::Target target, std::string_view file) {
    static std::map<std::string, std::deque<AttackTable>, std::less<>> known;
    auto found = known.find(file);
    if (found == known.end())
        found = known.emplace(file, ReadAttackTables(file)).first;
    const AttackTable& table = found->second[target];
    // Without levels UseLevel leaves each move without options, and so none is ever started.
    if (!table.GetLevel(0))
        LogOnce(std::string(PilotFileName(file)) + ": " + TableNames[target] +
                " is missing: pilots hang still before such targets");
    return table;
}
