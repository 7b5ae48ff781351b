/*
 * Reads statements: the first token picks the reader, and what begins with no keyword is tried as
 * a declaration, an assignment or an expression. Each reader makes its node, takes its tokens in
 * the order of the grammar and adds the parts as children. What a child means depends on its
 * place, so optional parts that are left out are mostly filled with an Empty node through
 * AddOrEmpty. Lists and switch branches run until ParseStatement returns null, and their caller
 * then checks that the right token stands there. Labels and names go into the node's text, not
 * among its children.
 */
#include "engine/script/parser.h"
#include "engine/script/syntax_tree.h"

N5cSyntaxNode* N5cParser::ParseStatementList() {
    N5cSyntaxNode* list = New(Syntax::Block);
    while (N5cSyntaxNode* statement = ParseStatement())
        Add(list, statement);
    return list->first ? list : nullptr;
}

N5cSyntaxNode* N5cParser::ParseStatement() {
    Level level(*this);
    switch (Current().kind) {
    case TokenKind::OpenBrace: {
        ++position;
        // The list stops at the first token that begins no statement; unless that is the "}", Take
        // throws.
        N5cSyntaxNode* block = ParseStatementList();
        Take(TokenKind::CloseBrace);
        return block;
    }
    case TokenKind::Function:
        return ParseNamedFunction();
    case TokenKind::Coroutine:
        return ParseNamedCoroutine();
    case TokenKind::If:
        return ParseIf();
    case TokenKind::While:
        return ParseWhile();
    case TokenKind::Do:
        return ParseDo();
    case TokenKind::For:
        return ParseFor();
    case TokenKind::Foreach:
        return ParseForeach();
    case TokenKind::Switch:
        return ParseSwitch();
    case TokenKind::Break:
        return ParseLeaveLoop(Syntax::Break);
    case TokenKind::Continue:
        return ParseLeaveLoop(Syntax::Continue);
    case TokenKind::Return:
        return ParseLeaveBody(Syntax::Return);
    case TokenKind::Yield:
        return ParseLeaveBody(Syntax::Yield);
    case TokenKind::Sleep:
        return ParseSleep();
    case TokenKind::With:
        return ParseWith();
    case TokenKind::Unset:
        return ParseUnset();
    case TokenKind::Call:
        return ParseCallStatement();
    case TokenKind::Trigger:
        return ParseTrigger();
    case TokenKind::On:
        return ParseOn();
    case TokenKind::Wait:
        return ParseWait();
    default:
        return ParseSimpleStatement();
    }
}

N5cSyntaxNode* N5cParser::ParseNamedFunction() {
    N5cSyntaxNode* function = New(Syntax::Function);
    Take(TokenKind::Function);
    function->text = Take(TokenKind::Identifier).text;
    return ParseClauses(function);
}

N5cSyntaxNode* N5cParser::ParseNamedCoroutine() {
    N5cSyntaxNode* coroutine = New(Syntax::Coroutine);
    Take(TokenKind::Coroutine);
    // Autorun is marked in token, as text is needed for the name.
    if (Skip(TokenKind::Autorun))
        coroutine->token = TokenKind::Autorun;
    coroutine->text = Take(TokenKind::Identifier).text;
    return ParseClauses(coroutine);
}

// A chain of "else if" is one node: as long as the text likes.
N5cSyntaxNode* N5cParser::ParseIf() {
    N5cSyntaxNode* node = New(Syntax::If);
    while (Skip(TokenKind::If)) {
        // Children alternate between condition and statement, and a final "else" adds one
        // statement more: if (a) X else if (b) Y else Z gives a, X, b, Y, Z. An odd count thus
        // means there is an "else", which holds only because an empty body still gets a node.
        Add(node, ParseInParentheses());
        AddOrEmpty(node, ParseStatement());
        if (!Skip(TokenKind::Else))
            return node;
    }
    return AddOrEmpty(node, ParseStatement());
}

N5cSyntaxNode* N5cParser::ParseWhile() {
    N5cSyntaxNode* loop = New(Syntax::While);
    Take(TokenKind::While);
    Add(loop, ParseInParentheses());
    loop->text = TakeLabel();
    return AddOrEmpty(loop, ParseStatement());
}

N5cSyntaxNode* N5cParser::ParseDo() {
    N5cSyntaxNode* loop = New(Syntax::Do);
    Take(TokenKind::Do);
    // The body comes first and the condition second, the reverse of ParseWhile. No semicolon is
    // taken behind the condition.
    AddOrEmpty(loop, ParseStatement());
    Take(TokenKind::While);
    Add(loop, ParseInParentheses());
    loop->text = TakeLabel();
    return loop;
}

N5cSyntaxNode* N5cParser::ParseFor() {
    N5cSyntaxNode* loop = New(Syntax::For);
    Take(TokenKind::For);
    Take(TokenKind::OpenParen);
    // There are always four children: start, condition, step and body. for (;;) begins with three
    // Empty nodes, so the body stays the fourth.
    AddOrEmpty(loop, ParseAssignment());
    Take(TokenKind::Semicolon);
    AddOrEmpty(loop, ParseExpression());
    Take(TokenKind::Semicolon);
    AddOrEmpty(loop, ParseAssignment());
    Take(TokenKind::CloseParen);
    loop->text = TakeLabel();
    return AddOrEmpty(loop, ParseStatement());
}

N5cSyntaxNode* N5cParser::ParseForeach() {
    N5cSyntaxNode* loop = New(Syntax::Foreach);
    Take(TokenKind::Foreach);
    Take(TokenKind::OpenParen);
    Add(loop, Require(ParseExpression()));
    Take(TokenKind::As);
    // Holds the key's place when only a value is named, so the children are always collection,
    // key, value and statement. That the first name was a key shows only at the "=>".
    N5cSyntaxNode* key = New(Syntax::Empty);
    N5cSyntaxNode* value = ParseLoopVariable();
    if (Skip(TokenKind::Arrow)) {
        key = value;
        value = ParseLoopVariable();
    }
    Add(Add(loop, key), value);
    Take(TokenKind::CloseParen);
    loop->text = TakeLabel();
    return AddOrEmpty(loop, ParseStatement());
}

N5cSyntaxNode* N5cParser::ParseLoopVariable() {
    if (!At(TokenKind::String)) // a quoted name is a name too
        Expect(TokenKind::Identifier, Current());
    // ParsePrimary takes just this one token. In a.b the "." is left over, and the next Take in
    // ParseForeach throws. A quoted name comes out as a String node, a bare one as a Variable.
    return ParsePrimary();
}

N5cSyntaxNode* N5cParser::ParseSwitch() {
    N5cSyntaxNode* node = New(Syntax::Switch);
    Take(TokenKind::Switch);
    Add(node, ParseInParentheses());
    Take(TokenKind::OpenBrace);
    while (At(TokenKind::Case)) {
        N5cSyntaxNode* branch = New(Syntax::Case);
        ++position;
        // The value goes in before ParseBranch adds the statements, so it is always the first
        // child of a Case. In "case 1: case 2:" the first Case has nothing but its value.
        Add(node, ParseBranch(Add(branch, Require(ParseExpression()))));
    }
    // "default" can stand only once and only last, since a "}" must follow its statements.
    if (At(TokenKind::Default)) {
        N5cSyntaxNode* branch = New(Syntax::Default);
        ++position;
        Add(node, ParseBranch(branch));
    }
    Take(TokenKind::CloseBrace);
    return node;
}

N5cSyntaxNode* N5cParser::ParseBranch(N5cSyntaxNode* branch) {
    Take(TokenKind::Colon);
    while (N5cSyntaxNode* statement = ParseStatement())
        Add(branch, statement);
    return branch;
}

N5cSyntaxNode* N5cParser::ParseLeaveLoop(Syntax kind) {
    N5cSyntaxNode* node = New(kind);
    ++position;
    if (At(TokenKind::Identifier))
        node->text = Take(TokenKind::Identifier).text;
    Take(TokenKind::Semicolon);
    return node;
}

N5cSyntaxNode* N5cParser::ParseLeaveBody(Syntax kind) {
    N5cSyntaxNode* node = New(kind);
    ++position;
    if (N5cSyntaxNode* value = ParseExpression())
        Add(node, value);
    Take(TokenKind::Semicolon);
    return node;
}

N5cSyntaxNode* N5cParser::ParseSleep() {
    N5cSyntaxNode* node = New(Syntax::Sleep);
    Take(TokenKind::Sleep);
    Take(TokenKind::OpenParen);
    Add(node, Require(ParseExpression()));
    Take(TokenKind::Comma);
    Add(node, Require(ParseExpression()));
    Take(TokenKind::CloseParen);
    // A semicolon leaves two children, a statement makes three. sleep(1, 2) {} has three as well,
    // the last one Empty.
    return Skip(TokenKind::Semicolon) ? node : AddOrEmpty(node, ParseStatement());
}

N5cSyntaxNode* N5cParser::ParseWith() {
    N5cSyntaxNode* node = New(Syntax::With);
    Take(TokenKind::With);
    Add(node, ParseInParentheses());
    return AddOrEmpty(node, ParseStatement());
}

N5cSyntaxNode* N5cParser::ParseUnset() {
    N5cSyntaxNode* node = New(Syntax::Unset);
    Take(TokenKind::Unset);
    if (Skip(TokenKind::Event)) {
        node->kind = Syntax::UnsetEvent;
        // The name is optional for an event but required for a trigger.
        if (At(TokenKind::Identifier))
            node->text = Take(TokenKind::Identifier).text;
    } else if (Skip(TokenKind::Trigger)) {
        node->kind = Syntax::UnsetTrigger;
        node->text = Take(TokenKind::Identifier).text;
    } else
        Add(node, ParseVariableOrMember());
    Take(TokenKind::Semicolon);
    return node;
}

N5cSyntaxNode* N5cParser::ParseCallStatement() {
    N5cSyntaxNode* node = New(Syntax::CallCoroutine);
    Take(TokenKind::Call);
    Take(TokenKind::OpenParen);
    if (Skip(TokenKind::CloseParen))
        throw Exception{"term expected (')' found)", Current().line};
    Add(node, Require(ParseExpression()));
    // The arguments get a List even when there are none or just one, unlike in ParseParentheses,
    // where a single value stays bare.
    N5cSyntaxNode* arguments = New(Syntax::List);
    while (Skip(TokenKind::Comma))
        Add(arguments, Require(ParseExpression()));
    Add(node, arguments);
    Take(TokenKind::CloseParen);
    Take(TokenKind::Semicolon);
    return node;
}

// trigger event EVENT;                       posts it now
// trigger CONDITION do [: LABEL] STATEMENT
// trigger CONDITION event EVENT [: LABEL];
N5cSyntaxNode* N5cParser::ParseTrigger() {
    N5cSyntaxNode* trigger = New(Syntax::Trigger);
    Take(TokenKind::Trigger);
    N5cSyntaxNode* condition = At(TokenKind::Event) ? nullptr : Require(ParseExpression());
    N5cSyntaxNode* post = New(Syntax::PostEvent);
    if (Skip(TokenKind::Event)) {
        Add(post, Require(ParseExpression()));
        // Only a trigger with a condition can carry a label: "trigger event E : L;" throws at the
        // colon.
        if (condition)
            trigger->text = TakeLabel();
        Take(TokenKind::Semicolon);
        // Without a condition the PostEvent is the whole statement, and the Trigger node stays out
        // of the tree.
        return condition ? Add(Add(trigger, condition), post) : post;
    }
    Take(TokenKind::Do);
    trigger->text = TakeLabel();
    // The condition is not null here: it is null only in front of "event", and that form has
    // returned above.
    return AddOrEmpty(Add(trigger, condition), ParseStatement());
}

N5cSyntaxNode* N5cParser::ParseOn() {
    N5cSyntaxNode* node = New(Syntax::On);
    Take(TokenKind::On);
    if (!At(TokenKind::Event)) {
        // The statement becomes the first child and one or more clauses follow it, while a plain
        // On has a clause as its child.
        node->kind = Syntax::OnAfter;
        AddOrEmpty(node, ParseStatement());
        return ParseEventClauses(node);
    }
    // The node is passed along so that a label behind the clause's ")" ends up in the On, not in
    // the clause.
    Add(node, ParseEventClause(node));
    if (At(TokenKind::Event)) { // a handler has one clause: the error stands behind the second
        ParseEventClause();
        Expect(TokenKind::Event, Current());
    }
    return node;
}

N5cSyntaxNode* N5cParser::ParseWait() {
    N5cSyntaxNode* node = New(Syntax::Wait);
    Take(TokenKind::Wait);
    // Empty keeps the first place, so the clauses begin at the second child, as they do in
    // OnAfter.
    AddOrEmpty(node, At(TokenKind::Event) ? nullptr : ParseStatement());
    return ParseEventClauses(node);
}

N5cSyntaxNode* N5cParser::ParseEventClauses(N5cSyntaxNode* parent) {
    do
        Add(parent, ParseEventClause());
    while (At(TokenKind::Event));
    return parent;
}

// event ([VARIABLE [:]] [KEY => VALUE, ...]) STATEMENT, with a label before the statement where one may stand
N5cSyntaxNode* N5cParser::ParseEventClause(N5cSyntaxNode* labelled) {
    N5cSyntaxNode* clause = New(Syntax::EventClause);
    Take(TokenKind::Event);
    Take(TokenKind::OpenParen);
    if (At(TokenKind::Identifier)) {
        // The token behind the name decides: in (e) and (e: "k" => 1) e is the variable, in (k =>
        // 1) k already begins the first field.
        TokenKind after = tokens[position + 1].kind; // there is at least the end
        if (after == TokenKind::Colon || after == TokenKind::CloseParen) {
            clause->text = Take(TokenKind::Identifier).text;
            Skip(TokenKind::Colon);
        }
    }
    if (!At(TokenKind::CloseParen)) {
        do
            Add(clause, ParseEventField());
        while (Skip(TokenKind::Comma));
    }
    Take(TokenKind::CloseParen);
    if (labelled)
        labelled->text = TakeLabel();
    // The statement is the last child, behind however many fields there are.
    return AddOrEmpty(clause, ParseStatement());
}

N5cSyntaxNode* N5cParser::ParseEventField() {
    N5cSyntaxNode* field = New(Syntax::HasField);
    N5cSyntaxNode* key = Require(ParseExpression());
    Take(TokenKind::Arrow);
    if (!Skip(TokenKind::Underscore)) {
        field->kind = Syntax::MatchField;
        Add(field, Require(ParseExpression()));
    }
    // The value stands before the key, as in a table's Pair. With "_" the key is the only child.
    return Add(field, key);
}

// An assignment or an expression. Which one is known behind its first operand, so that is read once: reading
// it again for the other would double the time with every function that stands inside another.
N5cSyntaxNode* N5cParser::ParseSimpleStatement() {
    N5cSyntaxNode* statement = nullptr;
    if (AtDeclaration())
        statement = ParseDeclaration();
    else {
        // Made before the first operand is read, to get the line the statement starts on. An
        // assignment leaves it unused.
        N5cSyntaxNode* expressionStatement = New(Syntax::ExpressionStatement);
        // Null also where a prefix or isset begins; ParseExpression then starts afresh from the
        // same token.
        N5cSyntaxNode* first = ParsePostfix();
        if (first && At(TokenKind::Assign))
            statement = ParseAssignedValue(first);
        else if (N5cSyntaxNode* expression = ParseExpression(first))
            statement = Add(expressionStatement, expression);
        else
            return nullptr;
    }
    // Taken here and not in the declaration and assignment readers, because the last head of a
    // "for" ends with a ")".
    Take(TokenKind::Semicolon);
    return statement;
}

bool N5cParser::AtDeclaration() const {
    return At(TokenKind::Var) || At(TokenKind::Storable) || At(TokenKind::Nonstorable);
}

// (var | storable | nonstorable | var storable | var nonstorable) NAME = VALUE
N5cSyntaxNode* N5cParser::ParseDeclaration() {
    TokenKind word = tokens[position++].kind;
    // The second word replaces "var", so "var storable x = 1" and "storable x = 1" give the same
    // node.
    if (word == TokenKind::Var && (At(TokenKind::Storable) || At(TokenKind::Nonstorable)))
        word = tokens[position++].kind;
    std::string_view name = Take(TokenKind::Identifier).text;
    if (!Skip(TokenKind::Assign))
        throw Exception{"assignment expected", Current().line};
    N5cSyntaxNode* node = New(Syntax::Declare);
    node->token = word;
    node->text = name;
    return Add(node, Require(ParseExpression()));
}

// For the heads of "for": nothing where something else stands.
N5cSyntaxNode* N5cParser::ParseAssignment() {
    if (AtDeclaration())
        return ParseDeclaration();
    std::size_t start = position;
    N5cSyntaxNode* target = ParsePostfix();
    if (target && At(TokenKind::Assign))
        return ParseAssignedValue(target);
    // Going back makes the Take that follows in ParseFor report the first token: for (f(); ...)
    // fails at f, not behind the call.
    position = start;
    return nullptr;
}

N5cSyntaxNode* N5cParser::ParseAssignedValue(N5cSyntaxNode* target) {
    Take(TokenKind::Assign);
    N5cSyntaxNode* node = New(Syntax::Assign);
    // An expression does not take in an "=", so a = b = 1 throws at the second one.
    return Add(Add(node, target), Require(ParseExpression()));
}
