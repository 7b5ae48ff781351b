/*
 * Tests the compiler from the side of its source text: how it is cut into constants and operators,
 * which message and line an error gets, how deep it may nest, and which line each instruction is
 * given. Sources that compile are compared through ListCode, and refused ones through ErrorOf,
 * which turns the parser's exception into text.
 */
#include "tests/compiler/listing.h"

#include <gtest/gtest.h>

namespace {

// "line: message" with lines from 0, or nothing for a text that compiles.
std::string ErrorOf(std::string_view source) {
    try {
        CompileScript(source);
        return {};
    } catch (const N5cParser::Exception& error) {
        return std::to_string(error.line) + ": " + error.message;
    }
}

std::string Repeat(std::string_view text, int times) {
    std::string all;
    while (times-- > 0)
        all += text;
    return all;
}

} // namespace

TEST(Text, IsCutIntoTheRightConstants) {
    struct {
        std::string_view expression;
        std::string_view words;
    } const cases[] = {
        {"5-3", "5 3 Subtract"},
        {"2e-x", "2 'x' LoadVar Subtract"},
        {"1.5e-1", "0.15"},
        {"3e+021", "3e+21"},
        {"1e999 > 4", "inf 4 Greater"},
        {R"("a'b" + 'c"d')", R"('a'b' 'c"d' Add)"},
        {R"('\'\"\\\a\b\f\n\r\t\v|\q|')", "''\"\\\a\b\f\n\r\t\v||'"},
        {"'\xE0\n\xFF'", "'\xE0\n\xFF'"},
        {"a /*/ & /* b \n /* c */ d // e\r\n", "'a' LoadVar Dup JumpIfFalse:a Pop 'd' LoadVar a>"},
        {"class2 <> _Var", "'class2' LoadVar '_Var' LoadVar Equal Not"},
    };
    // The value is computed before its target is loaded, so each listing ends with the same four
    // words.
    for (const auto& [expression, words] : cases)
        EXPECT_EQ(ListCode(CompileScript("x = " + std::string(expression) + ";").code),
                  std::string(words) + " 'x' LoadVarRef Assign End");
}

TEST(Text, ThatIsNoScriptIsRefusedWithItsLine) {
    struct {
        std::string_view source;
        std::string_view error;
    } const cases[] = {
        {"x = 1;\ny = #;", "1: unknown token '#'"},
        {"x = 1;\n'a\nb", "1: nonterminated string constant"},
        {"x = 1;\n/* a\nb", "2: end of comment expected"},
        {"x = 'a\nb' + \n new;", "2: (new) OOP is no longer supported"},
        {"x = y = 1;", "0: ; expected (= found)"},
        {"x += 1;", "0: ; expected (+= found)"},
        {"if (\n) x();", "1: expression expected"},
        {"x = {1,\n};", "1: expression expected"},
        {"f(1,\n);", "0: ) expected (, found)"},
        {"var x;", "0: assignment expected"},
        {"var 5 = 1;", "0: id expected (number(5.000000) found)"},
        {"call ();", "0: term expected (')' found)"},
        {"x();\n; y();", "1: unexpected token ;"},
        {"{ x(); ; }", "0: } expected (; found)"},
        {"function f(a = 1, b) {}", "0: = expected () found)"},
        {"function f(a, , b) {}", "0: expression expected"},
        {"on event(e) x(); event(f)\ny();", "1: event expected (EOF found)"},
        {"unset f(x);", "0: variable or member expected"},
        {"isset 'x';", "0: variable or member expected"},
        {"x = __alloc_blob('b', 4000000000);", "0: blob too large"},

        {"break;", "0: break outside a loop"},
        {"while (1)\nbreak a;", "1: break to undefined label"},
        {"while (1) f = func () { continue; };", "0: continue outside a loop"},
        {"while (1) on event() break;", "0: break inside event handler"},
        {"function f() trigger x do return;", "0: return inside event handler"},
        {"return;", "0: return outside a function"},
        {"yield;", "0: yield outside a coroutine"},
        {"coroutine c() { f = func () yield;; }", "0: yield outside a coroutine"},
        {"coroutine c() wait event() sleep (1, 1);", "0: sleep inside event handler"},
        {"coroutine c() on event() call(f);", "0: call inside event handler"},
        {"coroutine c() trigger x do wait event() {}", "0: wait inside event handler"},
        {"on event() f = func () { unset event; };", "0: unset event; outside event handler"},
    };
    for (const auto& [source, error] : cases)
        EXPECT_EQ(ErrorOf(source), error) << source;
}

// Each of these grows one part of the grammar until it would overflow the stack or take for ever.
TEST(Text, MayBeLongButNotDeep) {
    constexpr int Many = 50'000;
    // None of these texts is ever closed, so an error is certain. What counts is that the parser
    // comes back with one and doesn't run out of stack. The message depends on the piece and is
    // left open.
    for (std::string_view piece : {"(", "{", "x = {", "-", "x[", "f(", "func () ", "isset ", "if (x) ", "do ",
                                   "while (x) ", "with (x) ", "wait ", "trigger x do ", "function f() "})
        EXPECT_NE(ErrorOf(Repeat(piece, Many)), "") << piece;
    // A chain of members counts as nesting although it has no brackets.
    EXPECT_EQ(ErrorOf("x = a" + Repeat(".b", Many) + ";"), "0: nested too deeply");

    // From here on the texts are as long but must compile: lists, operators in a row and chains of
    // else may not use up depth with their length.
    EXPECT_EQ(ErrorOf("x = 1" + Repeat("::1", Many) + "::nil;"), "");
    EXPECT_EQ(ErrorOf("x = 1" + Repeat("+ 1 and 2", Many) + ";"), "");
    EXPECT_EQ(ErrorOf("x = {1" + Repeat(", 1 => 'a'", Many) + "};"), "");
    EXPECT_EQ(ErrorOf(Repeat("if (x) f(); else ", Many) + "f();"), "");
    // Sixty functions inside each other are still allowed. A parser that read each body twice
    // would double its work at each level and never finish.
    EXPECT_EQ(ErrorOf(Repeat("f(func () { ", 60) + "x();" + Repeat("});", 60)), "");
}

TEST(Text, LendsItsLinesToTheWords) {
    CompiledScript script = CompileScript("x = 1\n + y;\n\nf('a\n',\n3);", "mission.n5c");
    EXPECT_EQ(script.lines->source, "mission.n5c");
    // Finds the first instruction of that kind. It steps over operands, since a length or a
    // character could have the same number, and relies on the word being there.
    auto lineOf = [&](ScriptWord word) {
        std::uint32_t at = 0, size = static_cast<std::uint32_t>(script.code.size());
        while (script.code[at] != static_cast<std::uint32_t>(word))
            at += ScriptInstructionSize(script.code.data(), size, at);
        return script.lines->LineOf(at);
    };
    EXPECT_EQ(lineOf(ScriptWord::PushNumber), 0);
    EXPECT_EQ(lineOf(ScriptWord::Add), 1);
    EXPECT_EQ(lineOf(ScriptWord::Assign), 0);
    EXPECT_EQ(lineOf(ScriptWord::Call), 3);
    // End comes from no line of the source, hence -1.
    EXPECT_EQ(lineOf(ScriptWord::End), -1);
}
