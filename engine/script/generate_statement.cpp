/*
 * Turns statement nodes into words for the stack machine, with Generate choosing by kind and
 * calling itself for nested statements. A statement takes off the stack what it has put there, so
 * that loops don't make it grow. Jumps aim at labels, which Place fixes once their position is
 * reached. While a body is generated, an Open entry records the scope, loop, switch or handler
 * around it; a statement that jumps out reads these entries to learn where to go and which scopes
 * to close on the way.
 */
#include "engine/script/assembler.h"

void N5cAssembler::GenerateAll(const Node* first) {
    for (const Node* statement = first; statement; statement = statement->next)
        Generate(*statement);
}

void N5cAssembler::Generate(const Node& node) {
    switch (node.kind) {
    case Syntax::Empty:
        return;
    case Syntax::Block:
        return GenerateBlock(node);
    case Syntax::ExpressionStatement:
        // The value isn't wanted, but if it stayed, each pass of a loop would leave another one
        // behind.
        GenerateValue(*node.first);
        return Emit(ScriptWord::Pop, node);
    case Syntax::Declare:
        GenerateValue(*node.first);
        return EmitDeclare(node.text, node,
                           node.token == TokenKind::Storable      ? 2
                           : node.token == TokenKind::Nonstorable ? 1
                                                                  : 0);
    case Syntax::Assign:
        // The value is evaluated before the target, whose reference then lies on top for Assign.
        GenerateValue(*node.last);
        GenerateValue(*node.first, Access::Write);
        return Emit(ScriptWord::Assign, node);
    case Syntax::If:
        return GenerateIf(node);
    case Syntax::While:
        return GenerateWhile(node);
    case Syntax::Do:
        return GenerateDo(node);
    case Syntax::For:
        return GenerateFor(node);
    case Syntax::Foreach:
        return GenerateForeach(node);
    case Syntax::Switch:
        return GenerateSwitch(node);
    case Syntax::Break:
    case Syntax::Continue:
        return GenerateLeaveLoop(node);
    case Syntax::Return:
        return GenerateReturn(node);
    case Syntax::Yield:
        RequireCoroutine(node, "yield", false);
        GenerateOptional(node.first, node);
        return EmitYield(node);
    case Syntax::Sleep:
        return GenerateSleep(node);
    case Syntax::With:
        return GenerateWith(node);
    case Syntax::Unset:
        return GenerateUnset(node);
    case Syntax::UnsetEvent:
        return GenerateUnsetEvent(node);
    case Syntax::UnsetTrigger:
        EmitString(node.text, node);
        return Emit(ScriptWord::RemoveTrigger, node);
    case Syntax::CallCoroutine:
        return GenerateCallCoroutine(node);
    case Syntax::PostEvent:
        GenerateValue(*node.first);
        return Emit(ScriptWord::PostEvent, node);
    case Syntax::Trigger:
        return GenerateTrigger(node);
    case Syntax::On:
        return GenerateOn(node);
    case Syntax::OnAfter:
        return GenerateAll(node.first);
    case Syntax::Wait:
        return GenerateWait(node);
    case Syntax::EventClause:
        return GenerateEventClause(node);
    default:
        return GenerateFunction(node);
    }
}

void N5cAssembler::GenerateBlock(const Node& node) {
    Emit(ScriptWord::PushScope, node);
    {
        // The entry lasts just as long as the code inside. A jump out of there misses the PopScope
        // below and has to emit one of its own.
        Open scope(*this, {StackInfo::Scope, {}});
        GenerateAll(node.first);
    }
    Emit(ScriptWord::PopScope, node);
}

void N5cAssembler::GenerateIf(const Node& node) {
    Label end;
    const Node* condition = node.first;
    // The children are condition, statement, condition, statement and so on. A single one left at
    // the end is the statement of the last else: a, X, b, Y, Z takes two passes and leaves Z.
    while (condition && condition->next) {
        const Node* statement = condition->next;
        Label otherwise;
        GenerateValue(*condition);
        EmitJump(ScriptWord::JumpIfFalse, otherwise, *condition);
        Generate(*statement);
        condition = statement->next;
        // After the last statement there is nothing to skip, so it simply runs on to the end.
        if (condition)
            EmitJump(ScriptWord::Jump, end, *statement);
        Place(otherwise);
    }
    if (condition)
        Generate(*condition); // the last "else" has none
    Place(end);
}

void N5cAssembler::GenerateWhile(const Node& node) {
    Label top, end;
    Place(top);
    GenerateValue(*node.first);
    EmitJump(ScriptWord::JumpIfFalse, end, node);
    {
        Open loop(*this, {StackInfo::Loop, node.text, &top, &end});
        Generate(*node.last);
    }
    EmitJump(ScriptWord::Jump, top, node);
    Place(end);
}

void N5cAssembler::GenerateDo(const Node& node) {
    Label top, test, end;
    Place(top);
    {
        // Continue goes to the test, not to the top, so the condition is still asked before
        // another pass.
        Open loop(*this, {StackInfo::Loop, node.text, &test, &end});
        Generate(*node.first);
    }
    Place(test);
    GenerateValue(*node.last);
    EmitJump(ScriptWord::JumpIfTrue, top, *node.last);
    Place(end);
}

void N5cAssembler::GenerateFor(const Node& node) {
    const Node& start = *node.first;
    const Node& condition = *start.next;
    const Node& step = *condition.next;
    Label top, next, end;
    // The start runs once and gets no scope of its own: what it declares belongs to the scope
    // around the loop.
    Generate(start);
    Place(top);
    // Without a condition there is no test, and the loop ends only by a jump out of its body.
    if (condition.kind != Syntax::Empty) {
        GenerateValue(condition);
        EmitJump(ScriptWord::JumpIfFalse, end, node);
    }
    {
        // Continue goes to the step, which would otherwise be skipped and the loop might never
        // advance.
        Open loop(*this, {StackInfo::Loop, node.text, &next, &end});
        Generate(*node.last);
    }
    Place(next);
    Generate(step);
    EmitJump(ScriptWord::Jump, top, node);
    Place(end);
}

void N5cAssembler::GenerateForeach(const Node& node) {
    const Node& collection = *node.first;
    const Node& key = *collection.next;
    const Node& value = *key.next;
    Label top, end;
    // The collection is evaluated once, before the scope opens. As each foreach has its own scope,
    // nested ones can use the same two hidden names.
    GenerateValue(collection);
    Emit(ScriptWord::PushScope, node);
    EmitDeclare("foreachval", node);
    EmitNumber(0, node);
    EmitDeclare("foreachindx", node);
    Place(top);
    EmitLoad("foreachval", node);
    EmitLoad("foreachindx", node);
    EmitJump(ScriptWord::ForEachNext, end, node);
    // ForEachNext leaves three things, taken here from the top down: the next index, the key and
    // the value. A key that nobody named still has to be popped to get at the value.
    EmitAssign("foreachindx", node);
    if (key.kind == Syntax::Empty)
        Emit(ScriptWord::Pop, node);
    else
        EmitDeclare(key.text, key);
    EmitDeclare(value.text, value);
    {
        // The scope lies outside the loop: break and continue stay in it, leaving an outer loop closes it.
        Open scope(*this, {StackInfo::Scope, {}});
        Open loop(*this, {StackInfo::Loop, node.text, &top, &end});
        Generate(*node.last);
    }
    EmitJump(ScriptWord::Jump, top, node);
    Place(end);
    Emit(ScriptWord::PopScope, node);
}

void N5cAssembler::GenerateSwitch(const Node& node) {
    const Node* branches = node.first->next;
    std::vector<Label> bodies;
    Label end;
    GenerateValue(*node.first);
    bool hasDefault = false;
    for (const Node* branch = branches; branch; branch = branch->next) {
        // Each branch gets a label, the default too, so that labels and branches stay in step in
        // the second loop. The reference is good only until the next emplace_back, which may move
        // the labels.
        Label& body = bodies.emplace_back();
        if (branch->kind == Syntax::Default) {
            hasDefault = true;
            continue;
        }
        GenerateValue(*branch->first);
        // A failed test leaves the switched value in place for the next one. The Pop behind the
        // loop removes it when no test has matched.
        Emit(ScriptWord::CaseTest, *branch);
        EmitJump(ScriptWord::JumpIfTrue, body, *branch);
    }
    Emit(ScriptWord::Pop, node);
    // This relies on the default being the last branch, since it takes the last label.
    EmitJump(ScriptWord::Jump, hasDefault ? bodies.back() : end, node);
    {
        Open context(*this, {StackInfo::Switch, {}, nullptr, &end});
        auto body = bodies.begin();
        // The bodies follow each other with no jump between them, so one without a break runs on
        // into the next. The first child of a case is its constant, so its statements start at the
        // second.
        for (const Node* branch = branches; branch; branch = branch->next) {
            Place(*body++);
            GenerateAll(branch->kind == Syntax::Default ? branch->first : branch->first->next);
        }
    }
    Place(end);
}

void N5cAssembler::GenerateReturn(const Node& node) {
    // The events have to go before the result is pushed, or these words would pop the result
    // instead.
    for (int clauses = LeaveBody(node); clauses > 0; --clauses)
        Emit(ScriptWord::Pop, node); // their events
    GenerateOptional(node.first, node);
    Emit(ScriptWord::Return, node);
}

void N5cAssembler::GenerateSleep(const Node& node) {
    RequireCoroutine(node, "sleep", false);
    const Node& duration = *node.first;
    const Node& step = *duration.next;
    Label top, end;
    Emit(ScriptWord::PushScope, node);
    {
        Open scope(*this, {StackInfo::Scope, {}});
        EmitNumber(0, node);
        EmitDeclare("__sleep", node);
        // The duration is evaluated once, the step anew in each pass. With a duration of 10 and a
        // step of 4 the counter is 0, 4 and 8 at the three yields and ends the loop at 12. A
        // duration of 0 doesn't yield at all.
        GenerateValue(duration);
        EmitDeclare("__sleept", node);
        Place(top);
        EmitLoad("__sleep", node);
        EmitLoad("__sleept", node);
        Emit(ScriptWord::Less, node);
        EmitJump(ScriptWord::JumpIfFalse, end, node);
        Emit(ScriptWord::PushEmptyList, node);
        EmitYield(node);
        // The optional statement runs after each yield, before the step is added.
        if (step.next)
            Generate(*step.next);
        EmitLoad("__sleep", node);
        GenerateValue(step);
        Emit(ScriptWord::Add, node);
        EmitAssign("__sleep", node);
        EmitJump(ScriptWord::Jump, top, node);
        Place(end);
    }
    Emit(ScriptWord::PopScope, node);
}

void N5cAssembler::GenerateWith(const Node& node) {
    // The object is the innermost scope while the statement runs, so its members can be named
    // directly.
    GenerateValue(*node.first);
    Emit(ScriptWord::ValueToScope, node);
    {
        Open scope(*this, {StackInfo::Scope, {}});
        Generate(*node.last);
    }
    // Right in front of the PopScope it would be `unset object.member`, which asks the object alone.
    if (script.code.back() == static_cast<std::uint32_t>(ScriptWord::Unset))
        Emit(ScriptWord::Nop, node);
    Emit(ScriptWord::PopScope, node);
}

void N5cAssembler::GenerateUnset(const Node& node) {
    const Node& target = *node.first;
    if (target.kind == Syntax::Variable) {
        EmitString(target.text, node);
        return Emit(ScriptWord::Unset, node);
    }
    GenerateValue(*target.last);
    GenerateValue(*target.first);
    Emit(ScriptWord::ValueToScope, node);
    Emit(ScriptWord::Unset, node);
    Emit(ScriptWord::PopScope, node);
}

void N5cAssembler::GenerateUnsetEvent(const Node& node) {
    EmitString(node.text, node);
    Emit(ScriptWord::RemoveEventHandler, node);
    if (!node.text.empty())
        return;
    // The rest of the running handler's body is left out.
    for (std::size_t i = open.size(); i-- > 0;) {
        const StackInfo info = open[i];
        if (info.kind == StackInfo::EventBody)
            return EmitJump(ScriptWord::Jump, *info.end, node);
        // A function, coroutine or handler boundary ends the search, since the code in there
        // doesn't run as part of a body further out.
        if (info.kind != StackInfo::Scope && info.kind != StackInfo::Loop && info.kind != StackInfo::Switch)
            break;
        if (info.kind == StackInfo::Scope)
            Emit(ScriptWord::PopScope, node);
    }
    throw N5cParser::Exception{"unset event; outside event handler", node.line};
}

// Starts a coroutine and resumes it once a frame until it has finished.
void N5cAssembler::GenerateCallCoroutine(const Node& node) {
    const int clauses = RequireCoroutine(node, "call", true);
    Label top, end, finished;
    Emit(ScriptWord::PushScope, node);
    {
        Open scope(*this, {StackInfo::Scope, {}});
        GenerateList(*node.last);
        GenerateValue(*node.first);
        Emit(ScriptWord::Call, node);
        // The coroutine is kept in a variable of this scope, which lets the loop below ask whether
        // it is still going and call it again.
        EmitDeclare("_", node);
        if (clauses > 0) {
            // Other coroutines use the same stack while this one waits, so the events of clauses round the
            // statement can't stay there. A clause goes on with nil, which stands before the first event of
            // the frame it wakes up in.
            EmitLoad("_", node);
            // When the first call has already finished it, there is no yield and the events can
            // stay where they are. This jump therefore passes over both the pops and the nils.
            EmitJump(ScriptWord::JumpIfFalse, finished, node);
            for (int i = 0; i < clauses; ++i)
                Emit(ScriptWord::Pop, node);
        }
        Place(top);
        EmitLoad("_", node);
        EmitJump(ScriptWord::JumpIfFalse, end, node);
        // The first call has done the work of this frame, so the yield comes before the next call.
        // What that call gives back is dropped.
        Emit(ScriptWord::PushEmptyList, node);
        EmitYield(node);
        Emit(ScriptWord::PushEmptyList, node);
        EmitLoad("_", node);
        Emit(ScriptWord::Call, node);
        Emit(ScriptWord::Pop, node);
        EmitJump(ScriptWord::Jump, top, node);
        Place(end);
        // One nil replaces each event popped above, so that the stack is equally deep at
        // `finished` on both ways: with two clauses, two go and two come back.
        for (int i = 0; i < clauses; ++i)
            Emit(ScriptWord::PushEmptyList, node);
        Place(finished);
    }
    EmitString("_", node);
    Emit(ScriptWord::Unset, node);
    Emit(ScriptWord::PopScope, node);
}

void N5cAssembler::GenerateTrigger(const Node& node) {
    Label behind, idle;
    Open context(*this, {StackInfo::Handler, {}});
    EmitString(node.text, node);
    // Running the statement only registers the trigger and jumps past it. The condition and body
    // behind this word run later, and End stops them whether or not the condition held.
    EmitJump(ScriptWord::AddTrigger, behind, node);
    GenerateValue(*node.first);
    EmitJump(ScriptWord::JumpIfFalse, idle, node);
    Generate(*node.last);
    Place(idle);
    Emit(ScriptWord::End, node);
    Place(behind);
}

void N5cAssembler::GenerateOn(const Node& node) {
    Label behind;
    // This entry keeps the handler's code apart from the statements around it, although it stands
    // in the middle of them.
    Open context(*this, {StackInfo::Handler, {}});
    EmitString(node.text, node);
    EmitJump(ScriptWord::AddEventHandler, behind, node);
    GenerateEventClause(*node.first);
    Emit(ScriptWord::End, node);
    Place(behind);
}

// A loop that is left only by break or return.
void N5cAssembler::GenerateWait(const Node& node) {
    RequireCoroutine(node, "wait", false);
    Label top, end;
    Place(top);
    {
        Open loop(*this, {StackInfo::Loop, {}, &top, &end});
        Generate(*node.first);
        // The first child runs before the yield, and the others only once the coroutine has been
        // resumed.
        Emit(ScriptWord::PushEmptyList, node);
        EmitYield(node);
        GenerateAll(node.first->next);
    }
    EmitJump(ScriptWord::Jump, top, node);
    Place(end);
}

// Runs the body once for each event of the frame that matches. Saved games find a handler by its NextEvent,
// so that comes second in the clause.
void N5cAssembler::GenerateEventClause(const Node& node) {
    Label next, bodyEnd, end;
    // Nil stands before the first event. From then on the current event lies here, and NextEvent
    // goes on from it.
    Emit(ScriptWord::PushEmptyList, node);
    Place(next);
    EmitJump(ScriptWord::NextEvent, end, node);
    const Node* field = node.first;
    // The last child is the body, those before it are conditions. A MatchField compares a field
    // with a value, the other kind only asks whether the field is there.
    for (; field != node.last; field = field->next) {
        GenerateValue(*field->first);
        if (field->kind == Syntax::MatchField)
            GenerateValue(*field->last);
        // A failed test goes straight on to the next event. That needs no PopScope, because the
        // scope opens only after all the tests.
        EmitJump(field->kind == Syntax::MatchField ? ScriptWord::MatchEventField : ScriptWord::HasEventField,
                 next, *field);
    }
    Emit(ScriptWord::PushScope, node);
    {
        Open scope(*this, {StackInfo::Scope, {}});
        // The name is declared inside the scope, so each event gets a fresh variable.
        if (!node.text.empty()) {
            Emit(ScriptWord::Dup2, node);
            EmitDeclare(node.text, node);
        }
        Open body(*this, {StackInfo::EventBody, {}, nullptr, &bodyEnd});
        Generate(*node.last);
    }
    Place(bodyEnd);
    Emit(ScriptWord::PopScope, node);
    EmitJump(ScriptWord::Jump, next, node);
    Place(end);
}
