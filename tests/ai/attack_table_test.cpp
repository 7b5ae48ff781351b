#include "ai/attack_table.h"
#include "engine/script/vm.h"

#include <gtest/gtest.h>

#include <string>

namespace {

// What a table's rules choose, as names.
std::string Choose(const AttackTable& table, const AttackSituation& situation, int level = 0) {
    const std::vector<ManeurKind>* found = table.SelectManeurs(level, situation);
    std::string names = found ? "" : "nothing";
    for (const ManeurKind kind : found ? *found : std::vector<ManeurKind>())
        names += (names.empty() ? "" : "+") + std::string(GetManeurName(kind));
    return names;
}

class Tables : public testing::Test {
protected:
    AttackTable Read(const char* text) {
        vm.RunString(std::string("table = ") + text + ";");
        return AttackTable(vm.GetGlobalTable().Member("table"));
    }
    N5cVM vm{N5cVM::Visibility::ThisThread};
};

} // namespace

// Each rule is asked alone: 'flee' when it holds, 'stop' when it doesn't.
TEST_F(Tables, JudgeTheSituation) {
    const AttackSituation situation{
        .d = 400, .to = -0.5f, .so = 1, .m = 6, .wd = 1, .inTargetView = false, .inAiView = true};
    const struct {
        const char* condition;
        bool holds;
    } cases[] = {
        {"'near'", true},
        {"'far'", false},
        {"'turned round'", true}, // 500 > d
        {"'two numbers'", false}, // both sides share the right one
        {"'missile before'", true},
        {"'bad sign'", false},
        {"'unknown'", false},
        {"'inAiView'", true},
        {"'inTargetView'", false},
        {"('and', 'near', 'inAiView')", true},
        {"('near', 'inTargetView')", false}, // a list without a word asks for all
        {"{'or', 'far', 'inAiView'}", true}, // a table does as well
        {"('not', 'inAiView', 'far')", false},
        {"('and', 'near', ('not', ('or', 'far', 'inTargetView')))", true},
        {"'and' :: nil", true},
        {"'or' :: nil", false},
    };
    for (const auto& [condition, holds] : cases) {
        const AttackTable table =
            Read((std::string("{'Transitions' => {") + condition +
                  " => {'flee', 'somersault'}, 'always' => {'stop'}}, 'Stimulus' => {"
                  "'near' => {'d', '<', 500}, 'far' => ('d', '>=', 500), "
                  "'turned round' => {500, '>', 'd'}, 'two numbers' => {300, '<', 500}, "
                  "'missile before' => {'m', '=', 6}, 'bad sign' => {'d', '~', 400}, "
                  "'always' => {0, '==', 0}}}")
                     .c_str());
        EXPECT_EQ(Choose(table, situation), holds ? "flee" : "stop") << condition;
    }
}

TEST_F(Tables, TellWhatEachLevelCanDo) {
    const AttackTable table =
        Read("{ 'low' => { 'Transitions' => { 'always' => { 'turn' } }, 2 => { 'RepeatTime' => 5 }, "
             "'WeaponStrategy' => { 'Step' => 7 } }, "
             "'high' => { 'strife' => { 'MaximumTime' => 3, 'MaximumTimeMin' => 1 }, 'MissFactor' => 2 }, "
             "'WeaponStrategy' => { 'Step' => 4, 'Size' => 2 }, "
             "'Transitions' => { 'always' => { 'flee' } }, 'Stimulus' => { 'always' => { 0, '==', 0 } } }");
    const auto strife = [&](int level) {
        return *table.GetLevel(level)->maneurs[static_cast<std::size_t>(ManeurKind::Strife)];
    };
    EXPECT_EQ(strife(0).RepeatTimeMin, 5) << "the number of a move is as good as its name";
    EXPECT_EQ(strife(1).MaximumTimeMin, 1);
    EXPECT_FALSE(table.GetLevel(1)->maneurs[0]) << "a move without an entry is never flown";
    EXPECT_EQ(table.GetLevel(7), table.GetLevel(1));
    EXPECT_EQ(table.GetLevel(0)->strategy.step, 7);
    EXPECT_EQ(table.GetLevel(0)->strategy.size, 2);
    EXPECT_EQ(table.GetLevel(1)->strategy.step, 4);
    const char* const chosen[] = {"turn", "flee", "flee"};
    for (int level = 0; level < 3; ++level)
        EXPECT_EQ(Choose(table, {}, level), chosen[level]);
    EXPECT_EQ(Read("{}").GetLevel(0), nullptr);
}
