/*
 * Turns expression nodes into words for a stack machine: operands come first, then the word that
 * consumes them. GenerateValue picks the code by the kind of node and calls itself for the parts;
 * an expression leaves one value on the stack, so expressions nest freely. The access asked for is
 * handed down through members and calls to the load at the bottom, which then gives either a value
 * or a reference. Members, tables and some tests open a scope for a moment, and the same construct
 * has to close it again.
 */
#include "engine/script/assembler.h"

void N5cAssembler::GenerateValue(const Node& node, Access access) {
    switch (node.kind) {
    case Syntax::Variable:
        EmitString(node.text, node);
        return Emit(access == Access::Read ? ScriptWord::LoadVar : ScriptWord::LoadVarRef, node);
    case Syntax::Member:
        EnterMember(node, access);
        return Emit(ScriptWord::PopScope, node);
    case Syntax::Call:
        return GenerateCall(node, access);
    case Syntax::List:
        return GenerateList(node);
    case Syntax::Table:
        return GenerateTable(node);
    case Syntax::Nil:
        return Emit(ScriptWord::PushEmptyList, node);
    case Syntax::Number:
        return EmitNumber(node.number, node);
    case Syntax::String:
        return EmitString(node.text, node);
    case Syntax::Prefix:
        return GeneratePrefix(node);
    case Syntax::Chain:
        // Each further operand is joined to the result so far, so a chain groups from the left: 10
        // - 4 - 3 becomes 10, 4, Subtract, 3, Subtract and gives 3.
        GenerateValue(*node.first);
        for (const Node* operand = node.first->next; operand; operand = operand->next)
            GenerateOperand(*operand);
        return;
    case Syntax::Cons:
        // This one groups from the right. The last operand is the tail, and each earlier one is
        // put in front of it: for a, b, c the order is c, b, Cons, a, Cons.
        GenerateValue(*node.last);
        for (const Node* head = node.last->previous; head; head = head->previous) {
            GenerateValue(*head);
            Emit(ScriptWord::Cons, node);
        }
        return;
    case Syntax::IsSet:
        return GenerateIsSet(node);
    case Syntax::AllocBlob:
        return GenerateAllocBlob(node);
    default:
        return GenerateFunction(node);
    }
}

void N5cAssembler::GenerateOptional(const Node* node, const Node& parent) {
    if (node)
        GenerateValue(*node);
    else
        Emit(ScriptWord::PushEmptyList, parent);
}

// Leaves the table open as the innermost scope, for a call of the member or a PopScope.
void N5cAssembler::EnterMember(const Node& member, Access access) {
    // The key goes below the object, because ValueToScope takes the object from the top and the
    // load then finds the key. It is also evaluated before the table is open, so its names aren't
    // looked up in there. The object gets the same access: to write a.b.c, a.b has to be a
    // reference too.
    GenerateValue(*member.last);
    GenerateValue(*member.first, access);
    Emit(ScriptWord::ValueToScope, member);
    Emit(access == Access::Read ? ScriptWord::LoadLocal : ScriptWord::LoadLocalRef, member);
}

void N5cAssembler::GenerateCall(const Node& node, Access access) {
    const Node& callee = *node.first;
    // The arguments are evaluated before the callee, so Call finds the callee on top of their
    // list.
    GenerateValue(*node.last);
    if (callee.kind != Syntax::Member) {
        GenerateValue(callee, access);
        return Emit(ScriptWord::Call, node);
    }
    EnterMember(callee, access);
    // The object stays the innermost scope during the call and is closed only afterwards.
    Emit(ScriptWord::Call, node);
    Emit(ScriptWord::PopScope, node);
}

void N5cAssembler::GenerateList(const Node& node) {
    Emit(ScriptWord::PushEmptyList, node);
    // Cons adds at the front, so the items are generated from last to first. Side effects of a
    // later item therefore happen before those of an earlier one.
    for (const Node* item = node.last; item; item = item->previous) {
        GenerateValue(*item);
        Emit(ScriptWord::Cons, node);
    }
}

void N5cAssembler::GenerateTable(const Node& node) {
    // The entries are declared in a new scope, which ScopeToValue then turns into the table. Their
    // expressions run while that scope is the innermost one.
    Emit(ScriptWord::PushScope, node);
    for (const Node* pair = node.first; pair; pair = pair->next) {
        GenerateValue(*pair->first);
        GenerateOptional(pair->first->next, *pair);
        Emit(ScriptWord::DeclareVar, *pair);
        EmitOperand(0, *pair);
    }
    Emit(ScriptWord::ScopeToValue, node);
}

void N5cAssembler::GeneratePrefix(const Node& node) {
    GenerateValue(*node.first);
    if (node.token == TokenKind::Minus)
        Emit(ScriptWord::Negate, node);
    else if (node.token == TokenKind::Not)
        Emit(ScriptWord::Not, node);
}

// The left operand is on the stack already.
void N5cAssembler::GenerateOperand(const Node& node) {
    // Both have to be caught before the right operand is generated below, since they may skip it.
    if (node.token == TokenKind::And)
        return GenerateLazyOperand(node, ScriptWord::JumpIfFalse);
    if (node.token == TokenKind::Or)
        return GenerateLazyOperand(node, ScriptWord::JumpIfTrue);
    GenerateValue(*node.first);
    switch (node.token) {
    case TokenKind::Equal:
        return Emit(ScriptWord::Equal, node);
    case TokenKind::NotEqual:
        Emit(ScriptWord::Equal, node);
        return Emit(ScriptWord::Not, node);
    case TokenKind::Less:
        return Emit(ScriptWord::Less, node);
    case TokenKind::LessEqual:
        return Emit(ScriptWord::LessOrEqual, node);
    case TokenKind::Greater:
        return Emit(ScriptWord::Greater, node);
    case TokenKind::GreaterEqual:
        return Emit(ScriptWord::GreaterOrEqual, node);
    case TokenKind::Plus:
        return Emit(ScriptWord::Add, node);
    case TokenKind::Minus:
        return Emit(ScriptWord::Subtract, node);
    case TokenKind::Star:
        return Emit(ScriptWord::Multiply, node);
    case TokenKind::Slash:
        return Emit(ScriptWord::Divide, node);
    case TokenKind::Div:
        return Emit(ScriptWord::IntegerDivide, node);
    default:
        return Emit(ScriptWord::Remainder, node);
    }
}

// The result is the operand that decided it, not 0 or 1.
void N5cAssembler::GenerateLazyOperand(const Node& node, ScriptWord jump) {
    // The jump uses up the copy, so the left value is still there as the result when it is taken.
    // Otherwise that value is popped and the right operand takes its place. Either way exactly one
    // value is on the stack at the label.
    Label decided;
    Emit(ScriptWord::Dup, node);
    EmitJump(jump, decided, node);
    Emit(ScriptWord::Pop, node);
    GenerateValue(*node.first);
    Place(decided);
}

void N5cAssembler::GenerateIsSet(const Node& node) {
    const Node& operand = *node.first;
    if (operand.kind == Syntax::Variable) {
        EmitString(operand.text, node);
        return Emit(ScriptWord::IsSet, node);
    }
    // A member is asked for by opening its object as a scope, with the key left below for IsSet.
    GenerateValue(*operand.last);
    GenerateValue(*operand.first);
    Emit(ScriptWord::ValueToScope, node);
    Emit(ScriptWord::IsSet, node);
    Emit(ScriptWord::PopScope, node);
}

void N5cAssembler::GenerateAllocBlob(const Node& node) {
    auto size = static_cast<std::uint32_t>(node.number);
    Emit(ScriptWord::PushString, node);
    script.code.push_back(size);
    // The offset is in bytes and must be taken behind the size word but before the room is added:
    // with 10 words ahead, the two new ones make 12, so the data starts at 48.
    if (blobs)
        blobs->records.push_back(
            {std::string(node.text), static_cast<std::uint32_t>(script.code.size() * 4), size});
    // The room is rounded up to whole words and filled with zeros: 5 bytes take 2 words, 8 bytes
    // also 2, and 0 bytes none.
    script.code.resize(script.code.size() + (size + 3) / 4);
}

void N5cAssembler::GenerateFunction(const Node& node) {
    bool coroutine = node.kind == Syntax::Coroutine;
    if (!coroutine)
        Emit(ScriptWord::NewFunction, node);
    else {
        if (node.text.empty())
            Emit(ScriptWord::PushEmptyList, node);
        else
            EmitString(node.text, node);
        Emit(ScriptWord::NewCoroutine, node);
    }
    // The children alternate between a parameter list and its body. Each pair adds one body to the
    // function that waits on the stack.
    for (const Node* parameters = node.first; parameters;) {
        const Node* body = parameters->next;
        int count = 0;
        for (const Node* parameter = parameters->first; parameter; parameter = parameter->next, ++count)
            GenerateParameter(*parameter);
        // The count lies above the parameters, so that the next word knows how many of them to
        // take.
        EmitNumber(count, *parameters);
        // The machine enters the body behind this jump.
        Label behind;
        Emit(coroutine ? ScriptWord::SetCoroutineBody : ScriptWord::AddFunctionBody, *parameters);
        EmitJump(ScriptWord::Jump, behind, *parameters);
        {
            // This entry separates the body from the code around it: an `unset event` in here
            // doesn't reach a handler outside the function.
            Open context(*this, {coroutine ? StackInfo::Coroutine : StackInfo::Function, {}});
            Generate(*body);
        }
        // A body that runs off its end returns an empty list.
        Emit(ScriptWord::PushEmptyList, *body);
        Emit(ScriptWord::Return, *body);
        Place(behind);
        parameters = body->next;
    }
    // Without a name the function stays on the stack as the value of the expression. A named one
    // is declared instead and leaves nothing.
    if (node.text.empty())
        return;
    if (node.token != TokenKind::Autorun)
        return EmitDeclare(node.text, node);
    EmitString(node.text, node);
    Emit(ScriptWord::DeclareCoroutineVar, node);
}

void N5cAssembler::GenerateParameter(const Node& node) {
    // Whatever the kind, a parameter adds one to the count in GenerateFunction. A default value is
    // pushed before its name, so the name is on top.
    switch (node.kind) {
    case Syntax::ParameterNamed:
        EmitString(node.text, node);
        return Emit(ScriptWord::ParamRequired, node);
    case Syntax::ParameterPattern:
        GenerateValue(*node.first);
        return Emit(ScriptWord::ParamPattern, node);
    case Syntax::ParameterDefault:
        GenerateValue(*node.first);
        EmitString(node.text, node);
        return Emit(ScriptWord::ParamOptional, node);
    case Syntax::ParameterRest:
        EmitString(node.text, node);
        return Emit(ScriptWord::ParamRest, node);
    case Syntax::ParameterAnyRest:
        return Emit(ScriptWord::ParamAnyRest, node);
    default:
        return Emit(ScriptWord::ParamAny, node);
    }
}
