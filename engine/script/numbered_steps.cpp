/*
 * Rewrites the program's steps for a body whose variables have places. Write first has Number copy
 * and adapt the steps one by one; those that calculate go through NumberCalculation, and
 * NumberLoad takes a joined step apart when its variables don't fit together. After that Write
 * shortens the ways between steps and joins some, which needs the final kinds of their neighbours.
 * The program's own steps are only read, so a call can go on in them at the same position.
 */
#include "engine/script/body_numbering.h"

// The steps of a numbered body. Each is a copy of the program's, but for those that have to do with the
// function's own variables and scopes.

void BodyNumbering::Write() {
    body->ownSteps.resize(end - entry);
    // A second number for steps that need two, such as the place of the other operand. It waits
    // here because next is still needed as the way on.
    besides.resize(end - entry);
    // Distances are the same in both, so this is where the program's first step would lie.
    body->steps = reinterpret_cast<const ScriptStep*>(
        reinterpret_cast<std::uintptr_t>(body->ownSteps.data()) - entry * sizeof(ScriptStep));
    // Positions that no way leads to have no scope, and their steps stay empty.
    for (std::uint32_t position = entry; position < end; ++position)
        if (ScopeAt(position) != None)
            Number(position);
    // Those that only calculate leave nobody the time to look at the scopes, so they pass over their ends.
    for (ScriptStep& step : body->ownSteps) {
        // Relies on the order of the kinds, as the last loop does: where a new kind is put among
        // them decides whether it is treated here.
        if (step.kind < Kind::LoopWhileOwn || step.kind > Kind::NewFromTimesOwn)
            continue;
        // Only the way is shortened. The skipped step stays for others that lead to it.
        while (OwnStep(PositionOf(step.next)).kind == Kind::Skip)
            step.next = OwnStep(PositionOf(step.next)).next;
        const ScriptStep& next = OwnStep(PositionOf(step.next));
        // For a loop that ends with i = i + 1 and then tests i: operand and result have the same
        // place, and the test is of that place too, so one step does both.
        if (step.kind == Kind::SetToPlusConstant && step.name == step.mode &&
            next.kind == Kind::LoopWhileOwn && next.name == step.name)
            step.kind = Kind::CountWhileOwn;
    }
    // Comes last, since the loop above still reads next as a distance. From here on following
    // holds the way on as an address, and next the second number.
    for (std::uint32_t position = entry; position < end; ++position)
        if (ScriptStep& step = OwnStep(position); step.kind >= Kind::WithOwn && step.kind <= Kind::CloseOwn) {
            step.following = StepAt(body->steps, step.next);
            step.next = besides[position - entry];
        }
}

// The variable alone; what is done with its value follows.
void BodyNumbering::NumberLoad(ScriptStep& step, std::uint32_t position) {
    const Found* found = FoundAt(position);
    // Goes on with the second part instead of behind the whole, so that the parts that were joined
    // run one after the other.
    step.next = step.second;
    if (!found) {
        step.kind = Kind::LoadNamed;
        return;
    }
    // When entered objects lie between, mode tells how many.
    step.kind = found->objects > 0 ? Kind::LoadOwnBehind : Kind::LoadOwn;
    step.mode = static_cast<std::uint16_t>(found->objects);
    step.name = found->place;
}

// A step that stands for several with one variable or two: it stays one where all of them are the function's
// own, or none. Else each part has its own.
void BodyNumbering::NumberCalculation(ScriptStep& step, std::uint32_t position) {
    // In a = b + c, position stands for b, second for c and third for the assignment to a.
    const std::uint32_t second = PositionOf(step.second), third = PositionOf(steps[second].next);
    const bool own = IsOwn(position);
    const bool twoNames =
        steps[second].kind == Kind::WithNamed || steps[second].kind == Kind::JumpUnlessNamed;
    if (FoundAt(position) && !own)
        return NumberLoad(step, position);
    // One of b and c is the function's own and the other isn't, which no joined kind covers.
    if (twoNames && (own ? !IsOwn(second) : FoundAt(second) != nullptr))
        return NumberLoad(step, position);

    switch (step.kind) {
    case Kind::AssignNamedWithConstant:
    case Kind::AssignNamedWithNamed:
    case Kind::DeclareNamedWithConstant:
    case Kind::DeclareNamedWithNamed:
        // None of a, b and c is the function's, so the copy stays as it is.
        if (!own && !FoundAt(third))
            return;
        // One step for everything needs a result that is surely declared by then. SetTo changes
        // nothing when it refuses, so the way below is still open.
        if (own && IsOwn(third) && FoundAt(third)->isDeclared && SetTo(step, position))
            return;
        // The step now only calculates, and the one at third, which is numbered by itself, stores
        // the value.
        step.next = steps[second].next;
        step.kind = twoNames ? Kind::NamedWithNamed : Kind::NamedWithConstant;
        break;
    default:
        break;
    }
    if (!own)
        return;
    step.name = FoundAt(position)->place;
    if (twoNames)
        besides[position - entry] = FoundAt(second)->place;
    // The four kinds that store have become one of the first two, so the last case is the jump
    // with two names.
    step.kind = step.kind == Kind::NamedWithConstant         ? Kind::OwnWithConstant
                : step.kind == Kind::NamedWithNamed          ? Kind::OwnWithOwn
                : step.kind == Kind::NamedJumpUnlessConstant ? Kind::OwnJumpUnlessConstant
                                                             : Kind::OwnJumpUnlessOwn;
}

// The frequent calculations whose operands and result are all the function's own.
bool BodyNumbering::SetTo(ScriptStep& step, std::uint32_t position) {
    const std::uint32_t second = PositionOf(step.second), third = PositionOf(steps[second].next);
    const bool twoNames = steps[second].kind == Kind::WithNamed;
    // A declaration that a loop repeats while its scope stays open meets the place as the round
    // before left it, so it is treated as an assignment.
    const bool isNew = steps[third].kind == Kind::DeclareNamed && !IsRepeated(third);
    switch (static_cast<ScriptWord>(step.mode)) {
    case ScriptWord::Add:
        step.kind = isNew ? Kind::NewFromPlusConstant : Kind::SetToPlusConstant;
        break;
    case ScriptWord::Subtract:
        step.kind = isNew ? Kind::NewFromMinusConstant : Kind::SetToMinusConstant;
        break;
    case ScriptWord::Multiply:
        step.kind = isNew ? Kind::NewFromTimesConstant : Kind::SetToTimesConstant;
        break;
    default:
        return false;
    }
    // The kinds for two variables lie in the same order as those with a constant, so one distance
    // leads from each to its partner.
    if (twoNames)
        step.kind = static_cast<Kind>(static_cast<int>(step.kind) + static_cast<int>(Kind::SetToPlusOwn) -
                                      static_cast<int>(Kind::SetToPlusConstant));
    step.name = FoundAt(position)->place;
    // Overwrites the word, which the switch has read by now. Read has made sure that the place
    // fits into 16 bits.
    step.mode = static_cast<std::uint16_t>(FoundAt(third)->place);
    if (twoNames)
        besides[position - entry] = FoundAt(second)->place;
    return true;
}

// Several blocks that end together have their places side by side.
void BodyNumbering::CloseScopes(ScriptStep& step, std::uint32_t position) {
    const NumberedBody::Scope& innermost = InnermostAt(position);
    if (innermost.isObject) {
        step.kind = Kind::PopScope;
        return;
    }
    std::uint32_t first = innermost.firstPlace;
    const std::uint32_t count = step.kind == Kind::PopScopes ? step.mode : 1;
    std::uint32_t scope = ScopeAt(position);
    // Example: three blocks begin at places 5, 4 and 2, and the innermost has one variable. Then
    // name is 5 + 1 = 6 and first is 2, so 6 - 2 = 4 places are closed at once.
    for (std::uint32_t i = 0; i < count; ++i, scope = body->scopes[scope].outer) {
        // An object in between has to be left by a step of its own. So this one closes the
        // innermost block alone and goes on at second.
        if (body->scopes[scope].isObject) {
            step.next = step.second;
            first = innermost.firstPlace;
            break;
        }
        first = body->scopes[scope].firstPlace;
    }
    step.mode = static_cast<std::uint16_t>(innermost.variables.size());
    step.name = innermost.firstPlace + step.mode;
    besides[position - entry] = step.name - first;
    // Blocks without variables leave nothing to close.
    step.kind = step.name > first ? Kind::CloseOwn : Kind::Skip;
}

void BodyNumbering::Number(std::uint32_t position) {
    // Refers to the copy, so no change below reaches the program's step.
    ScriptStep& step = OwnStep(position) = steps[position];
    const Found* found = FoundAt(position);
    // Without a variable of the function the step stays as it is and goes by the name.
    const auto choose = [&](Kind own, const Found* variable) {
        if (!variable)
            return;
        step.kind = own;
        step.name = variable->place;
        step.mode = static_cast<std::uint16_t>(variable->objects);
    };
    const auto chooseOrSplit = [&](Kind own) {
        // The own kinds take just a place and have no count of objects, so with objects in between
        // the variable is loaded by itself.
        if (found && found->objects > 0)
            NumberLoad(step, position);
        else if (found) {
            step.kind = own;
            step.name = found->place;
        }
    };
    const auto chooseField = [&](Kind own) { // of the variable that is next
        const std::uint32_t object = PositionOf(step.second);
        if (FoundAt(object))
            step.kind = IsOwn(object) ? own : Kind::PushString;
    };

    switch (step.kind) {
    case Kind::PushScope:
    case Kind::PushScopeAndConstant:
    case Kind::PushScopeAndNamed:
        step.kind = Kind::Skip;
        break;
    case Kind::PopScope:
    case Kind::PopScopes:
        CloseScopes(step, position);
        break;
    case Kind::Return:
        step.kind = IsInObject(position) ? Kind::ToNames : Kind::ReturnOwn;
        // The end of the places that are in use at this position.
        step.name = InnermostAt(position).firstPlace +
                    static_cast<std::uint32_t>(InnermostAt(position).variables.size());
        break;

    case Kind::LoadNamed:
    case Kind::ChangeNamed:
    case Kind::CallNamed:
    case Kind::CallNamedWithOne:
        // The variable is loaded from its place, and the parts behind it do the rest.
        if (found)
            NumberLoad(step, position);
        break;
    case Kind::AssignNamed:
        choose(found && found->objects > 0 ? Kind::AssignOwnBehind : Kind::AssignOwn, found);
        break;
    case Kind::DeclareNamed:
        choose(Kind::DeclareOwn, found);
        break;
    case Kind::IsSet:
        choose(found && found->objects > 0 ? Kind::ToNames : Kind::IsSetOwn, found);
        break;
    case Kind::RefNamed:
        choose(Kind::ToNames, found);
        break;
    case Kind::LoadVar: // these stand behind the steps that do their work
    case Kind::LoadVarRef:
        step.kind = Kind::ToNames;
        break;
    case Kind::DeclareVar:
        // Inside an object the program's step stays, matching Follow, which gives such a
        // declaration no place.
        if (!InnermostAt(position).isObject)
            step.kind = Kind::ToNames;
        break;

    case Kind::MemberOfNamed:
        chooseOrSplit(Kind::MemberOfOwn);
        break;
    case Kind::AssignMemberOfNamed:
        chooseOrSplit(Kind::AssignMemberOfOwn);
        break;
    case Kind::FieldOfNamed:
        chooseField(Kind::FieldOfOwn);
        break;
    case Kind::EnterMemberOfNamed:
        chooseField(Kind::EnterMemberOfOwn);
        break;
    case Kind::AssignFieldOfNamed:
        chooseField(Kind::AssignFieldOfOwn);
        break;
    case Kind::WithNamed:
        chooseOrSplit(Kind::WithOwn);
        break;
    case Kind::JumpUnlessNamed:
        chooseOrSplit(Kind::JumpUnlessOwn);
        break;
    case Kind::LoopWhileNamed:
        // The target is the condition. Its step is copied here with its own way on, so another
        // round begins without going back to it.
        if (const std::uint32_t condition = PositionOf(step.target); IsOwn(condition)) {
            step = steps[condition]; // which is done here at once, and there when the loop ends
            NumberCalculation(step, condition);
            // Replaces the kind that NumberCalculation has chosen; what is wanted from there is
            // the place in name.
            step.kind = Kind::LoopWhileOwn;
            // A distance in bytes, as in next: for a condition at 10 it is ten times the size of a
            // step.
            step.second = condition * sizeof(ScriptStep);
            besides[position - entry] = steps[condition].second; // which has the constant
        } else if (FoundAt(condition)) {
            // The variable lies behind objects, so the test isn't done here and the loop just goes
            // back to its condition.
            step.kind = Kind::Loop;
        }
        break;

    case Kind::NamedWithConstant:
    case Kind::NamedWithNamed:
    case Kind::NamedJumpUnlessConstant:
    case Kind::NamedJumpUnlessNamed:
    case Kind::AssignNamedWithConstant:
    case Kind::AssignNamedWithNamed:
    case Kind::DeclareNamedWithConstant:
    case Kind::DeclareNamedWithNamed:
        NumberCalculation(step, position);
        break;
    default:
        break;
    }
}
