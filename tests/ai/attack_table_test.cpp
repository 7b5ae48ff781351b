/*
 * Checks how a script table for pilots is read: which rule is chosen in a situation, what a level
 * takes from its own part and from the shared one, and what is logged about misspelt entries. The
 * first two tests run script text in a machine of their own and turn the chosen moves into names
 * to compare. The last one writes script files, loads them through GetAttackTable and compares
 * what reaches stderr.
 */
#include "ai/attack_table.h"
#include "engine/script/vm.h"
#include "platform/files.h"

#include <gtest/gtest.h>

#include <string>

namespace {

// What a table's rules choose, as names.
std::string Choose(const AttackTable& table, const AttackSituation& situation, int level = 0) {
    // A null pointer means that no rule was found and becomes "nothing", which keeps it apart from
    // a rule with an empty list, which gives "". Several moves are joined, as in "turn+flee".
    const std::vector<ManeurKind>* found = table.SelectManeurs(level, situation);
    std::string names = found ? "" : "nothing";
    for (const ManeurKind kind : found ? *found : std::vector<ManeurKind>())
        names += (names.empty() ? "" : "+") + std::string(GetManeurName(kind));
    return names;
}

class Tables : public testing::Test {
protected:
    // The text is run as an assignment to the global 'table' and fetched from there, so each call
    // replaces the value of the one before.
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
    // A stimulus without an entry, such as 'unknown', doesn't hold, nor does one whose sign can't
    // be read. A list with nothing after its word still has an answer: 'and' holds, 'or' doesn't.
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
        // 'always' compares 0 with 0 and so holds in each case; 'flee' can only come out because
        // the rule written first wins. The expected answer is 'flee' alone, without the
        // 'somersault' beside it.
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

// Levels count from 0 in the order in which they are written, here 'low' and then 'high'. The
// entries beside them are shared, and a level falls back on them for what it doesn't say itself.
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
    // 'low' gives only 'RepeatTime', so the minimum becomes the same 5; 'high' names a minimum of
    // its own for 'MaximumTime' and gets that 1.
    EXPECT_EQ(strife(0).RepeatTimeMin, 5) << "the number of a move is as good as its name";
    EXPECT_EQ(strife(1).MaximumTimeMin, 1);
    EXPECT_FALSE(table.GetLevel(1)->maneurs[0]) << "a move without an entry is never flown";
    EXPECT_EQ(table.GetLevel(7), table.GetLevel(1));
    EXPECT_EQ(table.GetLevel(0)->strategy.step, 7);
    // The strategy is merged number by number: 'low' has its own step of 7 and still gets the
    // shared size of 2.
    EXPECT_EQ(table.GetLevel(0)->strategy.size, 2);
    EXPECT_EQ(table.GetLevel(1)->strategy.step, 4);
    const char* const chosen[] = {"turn", "flee", "flee"};
    for (int level = 0; level < 3; ++level)
        EXPECT_EQ(Choose(table, {}, level), chosen[level]);
    EXPECT_EQ(Read("{}").GetLevel(0), nullptr);
}

// A pilot would only hang still.
TEST(AttackTables, MistakesInThemAreNamedWithTheirPlace) {
    // Each case below swaps one piece of this table. The last swaps a piece for itself, so its
    // null line asks that the table as it stands logs nothing.
    const std::string right = "'Stimulus' => { 'near' => { 'd', '<', 900 } }, "
                              "'Transitions' => { ('and', 'near', ('not', 'inAiView')) => { 'attack' } }, "
                              "'pilot' => { 'MissFactor' => 2, 'attack' => { 'MaximumTime' => 9 } }";
    const struct {
        const char *wrong, *instead, *line;
    } cases[] = {
        {"{ 'attack' }", "{ 'atack' }", "'Transitions': 'atack' should be a move"},
        {"'and', 'near'", "'and', 'neer'", "'Transitions': 'neer' should be one of the table's stimuli"},
        {"'<'", "'less'", "'Stimulus': 'near': 'less' should be a sign such as '<'"},
        {"{ 'd',", "{ 'dist',", "'near': 'dist' should be a number or what a pilot sees, such as 'd'"},
        {"'attack' => {", "'atack' => {", "level 'pilot': nothing reads 'atack'"},
        {"'MaximumTime'", "'MaximmTime'", "level 'pilot': nothing reads 'MaximmTime' of 'attack'"},
        {"'near' => { 'd', '<', 900 }", "'near' => { 'd', '<', 900 }", nullptr},
    };
    int number = 0;
    for (const auto& [wrong, instead, line] : cases) {
        std::string text = right;
        // Only the first occurrence is swapped. Each 'wrong' must stand in the table word for
        // word, since replace throws when find has found nothing.
        text.replace(text.find(wrong), std::string_view(wrong).size(), instead);
        const std::string file = "pilots" + std::to_string(++number) + ".n5c";
        WriteWholeFile(file, "AttackTable_Default = { " + text + " };");
        testing::internal::CaptureStderr();
        GetAttackTable(AttackTable::Default, file);
        const std::string place = file + ": table 'AttackTable_Default': ";
        const std::string log = testing::internal::GetCapturedStderr();
        if (line)
            EXPECT_TRUE(log.starts_with(place) && log.find(line) != log.npos) << line << "\n" << log;
        else
            EXPECT_EQ(log, "");
    }
    WriteWholeFile("misnamed.n5c", "AttackTable_Grund = { " + right + " };");
    testing::internal::CaptureStderr();
    // The second call must add nothing to the log, as each line is expected once.
    for (int i = 0; i < 2; ++i)
        GetAttackTable(AttackTable::Ground, "misnamed.n5c");
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "misnamed.n5c: nothing reads 'AttackTable_Grund'\n"
              "misnamed.n5c: AttackTable_Ground is missing: pilots hang still before such targets\n");
}
