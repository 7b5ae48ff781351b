/*
 * Checks the arguments of functions and records edits that wrap both results of "?:" in Value_ and
 * turn a "++" or "--" behind a variable into a call of Step_. GuardFunctions supplies the text of
 * those helpers, which Compilation puts in front of the source. Nothing is rewritten here: the
 * edits refer to offsets in the original text and take effect in ApplyEdits, so each scan still
 * sees the original tokens.
 */
#include "platform/graphics/high_level_source.h"

#include <algorithm>

// The compiler behind crashes on a few faults of a source: an argument without a name, and "?:" or a "++"
// behind a value whose types don't go together, as of any misspelt name. Arguments are checked here. The
// other two are led through small functions, where the same fault is an ordinary one.

namespace graphics {

std::string GuardFunctions() {
    std::string text;
    // Overloads for scalars and vectors, such as "float2 Value_(float2 v) { return v; }". Bools
    // get no Step_, as there is no counting with them. It all stays in one line, so that the lines
    // of the source don't shift.
    for (const char* type : {"float", "int", "bool"})
        for (const char* size : {"", "2", "3", "4"}) {
            const std::string name = std::string(type) + size;
            text += name + " Value_(" + name + " v) { return v; } ";
            if (*type != 'b')
                text += name + " Step_(inout " + name + " v, int s) { " + name +
                        " old = v; v += s; return old; } ";
        }
    return text;
}

// Takes the reader by value: the caller's one stays at the "(" and can skip the whole block
// afterwards.
void CheckArguments(SourceReader reader) {
    reader.Expect("(");
    if (reader.At(")") || (reader.At("void") && reader.Peek(1).text == ")"))
        return;
    do {
        int names = 0;
        // "float x" gives 2 names and "in float x" 3, while "float" alone gives 1 and is refused.
        for (; reader.Peek().kind == SourceToken::Kind::Name; ++names)
            reader.Next();
        if (names < 2)
            reader.Fail("expected the type and name of an argument");
        while (!reader.At(",") && !reader.At(")")) {
            if (reader.AtEnd())
                reader.Fail("expected ')'");
            // Brackets are skipped as a whole, so the commas in "float4 c = float4(0, 0, 0, 1)"
            // don't start a new argument.
            reader.At("[") || reader.At("(") || reader.At("{") ? reader.SkipBlock() : void(reader.Next());
        }
    } while (reader.Take(","));
}

void HighLevelSource::GuardFunction(std::size_t begin, std::size_t end) {
    for (std::size_t i = begin + 1; i < end; ++i) {
        // Signs come as single characters, so "++" is two tokens whose offsets differ by 1; "a +
        // +b" is none. The second sign is skipped along with the first.
        if (tokens[i].text == "?")
            GuardChoice(i);
        else if ((tokens[i].text == "+" || tokens[i].text == "-") && tokens[i + 1].text == tokens[i].text &&
                 tokens[i + 1].offset == tokens[i].offset + 1)
            GuardStep(begin, i++);
    }
}

// "a ? b : c" becomes "a ? Value_(b) : Value_(c)".
void HighLevelSource::GuardChoice(std::size_t question) {
    SourceReader reader(tokens, question + 1);
    const auto insert = [&](const char* inserted) {
        edits.push_back({reader.Peek().offset, reader.Peek().offset, inserted});
    };
    insert("Value_(");
    // Counts inner "?" whose ":" is still to come. In "a ? b ? c : d : e" the first ":" belongs to
    // the inner choice and the second ends the first result, which gives "a ? Value_(b ? c : d) :
    // Value_(e)". The inner choice is wrapped when GuardFunction reaches its own "?".
    int inner = 0;
    for (bool second = false;;) {
        if (reader.At(":") && inner == 0 && !second) {
            insert(")");
            reader.Next();
            insert("Value_(");
            second = true;
            continue;
        }
        const bool ends = reader.At(")") || reader.At("]") || reader.At("}") || reader.At(";") ||
                          reader.At(",") || (reader.At(":") && inner == 0);
        if (ends && second) {
            insert(")");
            return;
        }
        if (ends || reader.AtEnd())
            reader.Fail("expected ':'");
        inner += reader.At("?");
        inner -= reader.At(":");
        reader.At("(") || reader.At("[") || reader.At("{") ? reader.SkipBlock() : void(reader.Next());
    }
}

// "a.b[c]++" becomes "Step_(a.b[c], 1)". In front of a value it is left alone.
void HighLevelSource::GuardStep(std::size_t function, std::size_t sign) {
    const SourceToken& next = tokens[sign + 2];
    if (next.kind == SourceToken::Kind::Name || next.kind == SourceToken::Kind::Number || next.text == "(")
        return;
    std::size_t start = sign - 1;
    // Walks back to the start of the variable. For "a.b[c]++" it passes "[c]", finds b, steps over
    // the dot and stops at a, which has no dot in front. Something like "f(x)++" ends at a ")" and
    // is refused.
    for (;; --start) {
        int open = 0;
        for (; tokens[start].text == "]" || open > 0; --start) {
            open += tokens[start].text == "]";
            open -= tokens[start].text == "[";
            if (start == 0)
                break;
        }
        if (tokens[start].kind != SourceToken::Kind::Name)
            throw SourceFault{tokens[sign].line, "only variables can be changed"};
        if (start < 2 || tokens[start - 1].text != ".")
            break;
        --start;
    }
    // Constants may be hidden by a variable of the function.
    const std::string_view name = tokens[start].text;
    bool isConstant = std::any_of(variables.begin(), variables.end(),
                                  [&](const SourceVariable& v) { return v.constant.name == name; });
    // A name right behind another name, as in "float x", is a declaration that hides the constant;
    // "return x" and "else x" look alike but declare nothing.
    for (std::size_t i = function + 1; i < start; ++i)
        isConstant &= tokens[i].text != name || tokens[i - 1].kind != SourceToken::Kind::Name ||
                      tokens[i - 1].text == "return" || tokens[i - 1].text == "else";
    if (isConstant)
        throw SourceFault{tokens[sign].line, "'" + std::string(name) + "' cannot be changed"};
    // Step_ returns the old value, so the expression keeps the result that it had with the sign
    // behind it.
    edits.push_back({tokens[start].offset, tokens[start].offset, "Step_("});
    edits.push_back(
        {tokens[sign].offset, tokens[sign].offset + 2, tokens[sign].text == "+" ? ", 1)" : ", -1)"});
}

} // namespace graphics
