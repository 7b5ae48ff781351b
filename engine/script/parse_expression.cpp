/*
 * Reads expressions by recursive descent and builds syntax nodes from them. Control runs from
 * operator chains through cons lists and prefixes down to postfix forms and primaries, and returns
 * to the top for what stands inside brackets, calls and tables. The readers share one token
 * position: where no expression begins they return null without moving it, and callers that need
 * one wrap the call in Require. Function literals lead into the statement readers, through the
 * same clauses and parameters that named functions use.
 */
#include "engine/script/parser.h"
#include "engine/script/syntax_tree.h"

namespace {

// How strongly an operator binds; 0: it is none.
int StrengthOf(TokenKind kind) {
    // 0 has to stay below the 1 that ParseExpression starts with: this is what ends the loop in
    // ParseChain at a comma, a bracket or an "=".
    switch (kind) {
    case TokenKind::Or:
        return 1;
    case TokenKind::And:
        return 2;
    case TokenKind::Equal:
    case TokenKind::NotEqual:
    case TokenKind::Less:
    case TokenKind::LessEqual:
    case TokenKind::Greater:
    case TokenKind::GreaterEqual:
        return 3;
    case TokenKind::Plus:
    case TokenKind::Minus:
        return 4;
    case TokenKind::Star:
    case TokenKind::Slash:
    case TokenKind::Div:
    case TokenKind::Mod:
        return 5;
    default:
        return 0;
    }
}

// A reserved blob is kept in the code, in memory and in the file.
constexpr double MaxBlobSize = 64 << 20;

} // namespace

N5cSyntaxNode* N5cParser::ParseExpression(N5cSyntaxNode* first) { return ParseChain(1, first); }

// All operators that bind at least as strongly as the weakest one group from the left. What binds more
// strongly on their right has become one operand before it is added.
N5cSyntaxNode* N5cParser::ParseChain(int weakest, N5cSyntaxNode* first) {
    N5cSyntaxNode* left = ParseCons(first);
    if (!left)
        return nullptr;
    N5cSyntaxNode* chain = nullptr;
    for (int strength; (strength = StrengthOf(Current().kind)) >= weakest;) {
        // Made at the first operator only, so a lone operand comes back bare. ParseParameter needs
        // that to recognise a plain Variable.
        if (!chain)
            chain = Add(New(Syntax::Chain), left);
        N5cSyntaxNode* operand = New(Syntax::Operand);
        operand->token = tokens[position++].kind;
        // The right side may take only stronger operators. In a - b * c - d the "-" has strength
        // 4, so ParseChain(5) reads b * c and stops at the second "-", which this loop then adds
        // to the same chain. Passing strength itself would group equal operators from the right.
        Add(chain, Add(operand, Require(ParseChain(strength + 1, nullptr))));
    }
    return chain ? chain : left;
}

N5cSyntaxNode* N5cParser::ParseCons(N5cSyntaxNode* first) {
    if (!first)
        first = ParseUnary();
    if (!first || !At(TokenKind::Cons))
        return first;
    // One flat list holds the elements in text order. They are unaries, so a "+" behind them ends
    // the list and takes all of it as its left operand.
    N5cSyntaxNode* list = Add(New(Syntax::Cons), first);
    while (Skip(TokenKind::Cons))
        Add(list, Require(ParseUnary()));
    return list;
}

N5cSyntaxNode* N5cParser::ParseUnary() {
    // Expressions inside expressions come through here, so counting here and in ParseStatement
    // bounds the parser's own recursion.
    Level level(*this);
    if (At(TokenKind::Isset))
        return ParseIsSet();
    if (!At(TokenKind::Plus) && !At(TokenKind::Minus) && !At(TokenKind::Not))
        return ParsePostfix();
    N5cSyntaxNode* prefix = New(Syntax::Prefix);
    prefix->token = tokens[position++].kind;
    // Prefixes may be stacked, and they bind more strongly than the operators of StrengthOf: -a *
    // b is (-a) * b, while -a.b negates the member.
    return Add(prefix, Require(ParseUnary()));
}

N5cSyntaxNode* N5cParser::ParsePostfix() {
    N5cSyntaxNode* left = ParsePrimary();
    // Each round wraps what has been read so far: a.b(1)[2] is a Member around a Call around a
    // Member. The tree grows higher here without recursion, so it is the limit in Add, not Level,
    // that stops an endless row.
    while (left) {
        if (At(TokenKind::OpenParen)) {
            N5cSyntaxNode* call = Add(New(Syntax::Call), left);
            left = Add(call, ParseParentheses());
        } else if (At(TokenKind::OpenBracket)) {
            N5cSyntaxNode* member = Add(New(Syntax::Member), left);
            ++position;
            N5cSyntaxNode* key = ParseExpression();
            left = Add(member, key ? key : New(Syntax::Nil));
            Take(TokenKind::CloseBracket);
        } else if (At(TokenKind::Dot)) {
            N5cSyntaxNode* member = Add(New(Syntax::Member), left);
            ++position;
            // With a String key, a.b gets the same nodes as a["b"].
            N5cSyntaxNode* key = New(Syntax::String);
            key->text = Take(TokenKind::Identifier).text;
            left = Add(member, key);
        } else
            break;
    }
    return left;
}

N5cSyntaxNode* N5cParser::ParsePrimary() {
    N5cSyntaxNode* node = nullptr;
    switch (Current().kind) {
    case TokenKind::OpenParen:
        return ParseParentheses();
    case TokenKind::OpenBrace:
        return ParseTable();
    case TokenKind::AllocBlob:
        return ParseAllocBlob();
    case TokenKind::Func:
        node = New(Syntax::Function);
        ++position;
        return ParseClauses(node);
    case TokenKind::Cortn:
        node = New(Syntax::Coroutine);
        ++position;
        return ParseClauses(node);
    case TokenKind::Number:
        node = New(Syntax::Number);
        node->number = Current().number;
        break;
    case TokenKind::True:
    case TokenKind::False:
        node = New(Syntax::Number);
        node->number = At(TokenKind::True);
        break;
    case TokenKind::String:
        node = New(Syntax::String);
        node->text = Current().text;
        break;
    case TokenKind::Identifier:
        node = New(Syntax::Variable);
        node->text = Current().text;
        break;
    case TokenKind::Nil:
        node = New(Syntax::Nil);
        break;
    default:
        return nullptr;
    }
    ++position;
    return node;
}

// Nothing, one expression, or a list: what a call takes as its arguments.
N5cSyntaxNode* N5cParser::ParseParentheses() {
    // Made before "(" is taken, to get its line. () gives Nil, (a) gives a itself with no node for
    // the parentheses, and (a, b) gives a List of two.
    N5cSyntaxNode* nothing = New(Syntax::Nil);
    Take(TokenKind::OpenParen);
    N5cSyntaxNode* value = ParseExpression();
    if (value && At(TokenKind::Comma)) {
        value = Add(New(Syntax::List), value);
        while (At(TokenKind::Comma)) {
            const N5cToken& comma = tokens[position++];
            N5cSyntaxNode* item = ParseExpression();
            // The comma is passed as the token found and is never a ")", so this always throws,
            // and Add below gets no null.
            if (!item)
                Expect(TokenKind::CloseParen, comma);
            Add(value, item);
        }
    }
    Take(TokenKind::CloseParen);
    return value ? value : nothing;
}

N5cSyntaxNode* N5cParser::ParseTable() {
    N5cSyntaxNode* table = New(Syntax::Table);
    Take(TokenKind::OpenBrace);
    if (Skip(TokenKind::CloseBrace))
        return table;
    do {
        N5cSyntaxNode* pair = New(Syntax::Pair);
        N5cSyntaxNode* value = Require(ParseExpression());
        if (Skip(TokenKind::Assign) || Skip(TokenKind::Arrow)) {
            N5cSyntaxNode* key = value;
            value = Require(ParseExpression());
            // The value is the first child and the key the second: { a = 1 } gives a Pair of 1 and
            // a, { 1 } a Pair with one child.
            Add(Add(pair, value), key);
        } else
            Add(pair, value);
        Add(table, pair);
    } while (Skip(TokenKind::Comma));
    Take(TokenKind::CloseBrace);
    return table;
}

N5cSyntaxNode* N5cParser::ParseIsSet() {
    N5cSyntaxNode* node = New(Syntax::IsSet);
    Take(TokenKind::Isset);
    return Add(node, ParseVariableOrMember());
}

N5cSyntaxNode* N5cParser::ParseAllocBlob() {
    N5cSyntaxNode* blob = New(Syntax::AllocBlob);
    Take(TokenKind::AllocBlob);
    Take(TokenKind::OpenParen);
    blob->text = Take(TokenKind::String).text;
    Take(TokenKind::Comma);
    const N5cToken& size = Take(TokenKind::Number);
    // The limit itself still passes: 64 << 20 is 67108864, and 67108865 throws.
    if (size.number > MaxBlobSize)
        throw Exception{"blob too large", size.line};
    blob->number = size.number;
    Take(TokenKind::CloseParen);
    return blob;
}

N5cSyntaxNode* N5cParser::ParseInParentheses() {
    Take(TokenKind::OpenParen);
    N5cSyntaxNode* expression = Require(ParseExpression());
    Take(TokenKind::CloseParen);
    return expression;
}

N5cSyntaxNode* N5cParser::ParseVariableOrMember() {
    N5cSyntaxNode* node = ParsePostfix();
    // ParsePostfix gives null only where no primary begins, which an identifier would. So this
    // always throws, and node is not null below.
    if (!node)
        Expect(TokenKind::Identifier, Current());
    // The outermost node decides: f().a is a Member and passes, a.f() is a Call and throws.
    if (node->kind != Syntax::Variable && node->kind != Syntax::Member)
        throw Exception{"variable or member expected", node->line};
    return node;
}

// (PARAMETERS) STATEMENT, and more of them after a "|" each: the first whose parameters match is run.
N5cSyntaxNode* N5cParser::ParseClauses(N5cSyntaxNode* function) {
    // Children come in pairs of Parameters and statement, two clauses making four. AddOrEmpty
    // keeps the pairs whole when a body is an empty block.
    do {
        Add(function, ParseParameters(function->kind));
        AddOrEmpty(function, ParseStatement());
    } while (Skip(TokenKind::Bar));
    return function;
}

N5cSyntaxNode* N5cParser::ParseParameters(Syntax owner) {
    N5cSyntaxNode* parameters = New(Syntax::Parameters);
    Take(TokenKind::OpenParen);
    if (Skip(TokenKind::CloseParen))
        return parameters;
    bool defaultExpected = false;
    do {
        N5cSyntaxNode* parameter = ParseParameter(defaultExpected);
        // A function's defaults go on to its last parameter; a coroutine may mix them.
        if (parameter->kind == Syntax::ParameterDefault && owner == Syntax::Function)
            defaultExpected = true;
        Add(parameters, parameter);
    } while (Skip(TokenKind::Comma));
    Take(TokenKind::CloseParen);
    return parameters;
}

N5cSyntaxNode* N5cParser::ParseParameter(bool defaultExpected) {
    N5cSyntaxNode* parameter = New(Syntax::ParameterAny);
    if (Skip(TokenKind::Underscore))
        return parameter;
    if (Skip(TokenKind::Cons)) {
        parameter->kind = Syntax::ParameterAnyRest;
        if (!Skip(TokenKind::Underscore)) {
            parameter->kind = Syntax::ParameterRest;
            parameter->text = Take(TokenKind::Identifier).text;
        }
        // The ")" is only looked at here, and taken by ParseParameters. It makes a rest parameter
        // the last one.
        Expect(TokenKind::CloseParen, Current());
        return parameter;
    }
    const N5cToken& start = Current();
    N5cSyntaxNode* expression = Require(ParseExpression());
    // In a function (a = 1, b) throws here, at the ")". "_" and rest parameters have returned
    // above, so they may still follow a default.
    if (defaultExpected)
        Expect(TokenKind::Assign, Current());
    if (Skip(TokenKind::Assign)) {
        if (expression->kind != Syntax::Variable)
            throw Exception{"parameter name expected (" + start.Describe() + " found)", start.line};
        parameter->kind = Syntax::ParameterDefault;
        parameter->text = expression->text;
        return Add(parameter, Require(ParseExpression()));
    }
    // A bare n is a name; 5 or n + 1 is a pattern and keeps its expression as a child.
    if (expression->kind == Syntax::Variable) {
        parameter->kind = Syntax::ParameterNamed;
        parameter->text = expression->text;
        return parameter;
    }
    parameter->kind = Syntax::ParameterPattern;
    return Add(parameter, expression);
}
