#pragma once

#include "engine/script/token.h"

#include <cstddef>
#include <cstdint>
#include <deque>
#include <memory_resource>
#include <string>
#include <string_view>
#include <vector>

struct N5cSyntaxNode;
enum class Syntax : std::uint8_t;

// Script text to syntax tree, by recursive descent with one token of look-ahead. The tree and its texts live
// as long as the parser and the source text.
class N5cParser {
public:
    // Whatever is wrong with a script's text, its meaning included: the code generator throws it too.
    struct Exception {
        std::string message;
        std::int32_t line; // counts from 0
    };

    // How many constructs may stand inside each other. No script comes near, a saved game may; a text made to
    // overflow the stack ends here.
    static constexpr int MaxLevels = 1000;

    // The Block of all statements; nothing for a text without any.
    N5cSyntaxNode* Parse(std::string_view text);

private:
    // These return nothing, and take nothing, where no such thing begins. An empty block is taken and gives
    // nothing: like a lone semicolon it ends the list it stands in.
    N5cSyntaxNode* ParseStatementList();
    N5cSyntaxNode* ParseStatement();
    N5cSyntaxNode* ParseIf();
    N5cSyntaxNode* ParseWhile();
    N5cSyntaxNode* ParseDo();
    N5cSyntaxNode* ParseFor();
    N5cSyntaxNode* ParseForeach();
    N5cSyntaxNode* ParseLoopVariable();
    N5cSyntaxNode* ParseSwitch();
    N5cSyntaxNode* ParseBranch(N5cSyntaxNode* branch);
    N5cSyntaxNode* ParseLeaveLoop(Syntax kind);
    N5cSyntaxNode* ParseLeaveBody(Syntax kind);
    N5cSyntaxNode* ParseSleep();
    N5cSyntaxNode* ParseWith();
    N5cSyntaxNode* ParseUnset();
    N5cSyntaxNode* ParseCallStatement();
    N5cSyntaxNode* ParseTrigger();
    N5cSyntaxNode* ParseOn();
    N5cSyntaxNode* ParseWait();
    N5cSyntaxNode* ParseEventClauses(N5cSyntaxNode* parent);
    N5cSyntaxNode* ParseEventClause(N5cSyntaxNode* labelled = nullptr);
    N5cSyntaxNode* ParseEventField();
    N5cSyntaxNode* ParseSimpleStatement();
    bool AtDeclaration() const;
    N5cSyntaxNode* ParseDeclaration();
    N5cSyntaxNode* ParseAssignment();
    N5cSyntaxNode* ParseAssignedValue(N5cSyntaxNode* target);

    N5cSyntaxNode* ParseNamedFunction();
    N5cSyntaxNode* ParseNamedCoroutine();
    N5cSyntaxNode* ParseClauses(N5cSyntaxNode* function);
    N5cSyntaxNode* ParseParameters(Syntax owner);
    N5cSyntaxNode* ParseParameter(bool defaultExpected);

    // The first operand may have been read already.
    N5cSyntaxNode* ParseExpression(N5cSyntaxNode* first = nullptr);
    N5cSyntaxNode* ParseChain(int weakest, N5cSyntaxNode* first);
    N5cSyntaxNode* ParseCons(N5cSyntaxNode* first);
    N5cSyntaxNode* ParseUnary();
    N5cSyntaxNode* ParsePostfix();
    N5cSyntaxNode* ParsePrimary();
    N5cSyntaxNode* ParseParentheses();
    N5cSyntaxNode* ParseTable();
    N5cSyntaxNode* ParseIsSet();
    N5cSyntaxNode* ParseAllocBlob();

    N5cSyntaxNode* Require(N5cSyntaxNode* expression) const; // throws when there is none
    N5cSyntaxNode* ParseInParentheses();
    N5cSyntaxNode* ParseVariableOrMember();

    const N5cToken& Current() const { return tokens[position]; }
    bool At(TokenKind kind) const { return Current().kind == kind; }
    bool Skip(TokenKind kind); // true when it stood here
    static void Expect(TokenKind kind, const N5cToken& found);
    const N5cToken& Take(TokenKind kind); // Expect, then on to the next token
    std::string_view TakeLabel();         // [ ":" LABEL ]

    N5cSyntaxNode* New(Syntax kind);                                 // on the current token's line
    N5cSyntaxNode* Add(N5cSyntaxNode* parent, N5cSyntaxNode* child); // returns the parent
    N5cSyntaxNode* AddOrEmpty(N5cSyntaxNode* parent, N5cSyntaxNode* child);

    // Counts the levels that the parser stands deep in the text, so that no text overflows the stack.
    struct Level {
        explicit Level(N5cParser& parser);
        ~Level() { --parser.levels; }
        N5cParser& parser;
    };

    std::vector<N5cToken> tokens; // the last one is the end
    std::size_t position = 0;
    int levels = 0;
    std::deque<std::string> unescaped; // texts of string constants that differ from their source
    std::pmr::monotonic_buffer_resource nodes;
};
