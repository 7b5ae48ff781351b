/*
 * Turns the whole text into tokens, then parses them into a tree. The small steps that the
 * expression and statement readers are built from are here too: testing and taking tokens,
 * throwing on a wrong one, making nodes and linking them. The tokens do not change during parsing,
 * so a reference from Take holds until the next Parse.
 */
#include "engine/script/parser.h"

#include "engine/script/lexer.h"
#include "engine/script/syntax_tree.h"

#include <algorithm>
#include <new>

N5cSyntaxNode* N5cParser::Parse(std::string_view text) {
    tokens.clear();
    position = 0;
    ScriptLexer lexer(text, unescaped);
    do
        tokens.push_back(lexer.Next());
    while (tokens.back().kind != TokenKind::End);

    N5cSyntaxNode* root = ParseStatementList();
    if (!At(TokenKind::End))
        throw Exception{"unexpected token " + Current().Describe(), Current().line};
    return root;
}

bool N5cParser::Skip(TokenKind kind) {
    if (!At(kind))
        return false;
    ++position;
    return true;
}

void N5cParser::Expect(TokenKind kind, const N5cToken& found) {
    if (found.kind != kind)
        throw Exception{N5cTokenKindName(kind) + (" expected (" + found.Describe()) + " found)", found.line};
}

const N5cToken& N5cParser::Take(TokenKind kind) {
    Expect(kind, Current());
    return tokens[position++];
}

std::string_view N5cParser::TakeLabel() {
    return Skip(TokenKind::Colon) ? Take(TokenKind::Identifier).text : std::string_view();
}

N5cSyntaxNode* N5cParser::New(Syntax kind) {
    auto* node = new (nodes.allocate(sizeof(N5cSyntaxNode), alignof(N5cSyntaxNode))) N5cSyntaxNode;
    node->kind = kind;
    node->line = Current().line;
    return node;
}

N5cSyntaxNode* N5cParser::Add(N5cSyntaxNode* parent, N5cSyntaxNode* child) {
    // Height is one above the tallest child at the time of adding, so a child must be complete
    // before it is added. A child of height 999 passes, one of 1000 throws.
    if (child->height >= MaxLevels)
        throw Exception{"nested too deeply", child->line};
    parent->height = std::max<std::uint16_t>(parent->height, child->height + 1);
    child->previous = parent->last;
    (parent->last ? parent->last->next : parent->first) = child;
    parent->last = child;
    return parent;
}

N5cSyntaxNode* N5cParser::AddOrEmpty(N5cSyntaxNode* parent, N5cSyntaxNode* child) {
    return Add(parent, child ? child : New(Syntax::Empty));
}

N5cSyntaxNode* N5cParser::Require(N5cSyntaxNode* expression) const {
    if (!expression)
        throw Exception{"expression expected", Current().line};
    return expression;
}

N5cParser::Level::Level(N5cParser& parser)
    : parser(parser) {
    // A throw here leaves the count as it was, since the destructor does not run for an object
    // whose constructor threw.
    if (parser.levels >= MaxLevels)
        throw Exception{"nested too deeply", parser.Current().line};
    ++parser.levels;
}
