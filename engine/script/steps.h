#pragma once

#include "engine/script/instructions.h"

// What the interpreter runs: the words of a program, read once. A program has a step for each of its words,
// so that positions mean the same in both, and one behind the last.
//
// Frequent sequences are one step. The steps of their later words stay in place, for jumps that go there.
#define SCRIPT_SEQUENCES(X)                                                                                  \
    X(LoadNamed)          /* PushString, LoadVar */                                                          \
    X(RefNamed)           /* PushString, LoadVarRef */                                                       \
    X(AssignNamed)        /* PushString, LoadVarRef, Assign */                                               \
    X(DeclareNamed)       /* PushString, DeclareVar */                                                       \
    X(MemberOf)           /* ValueToScope, LoadLocal, PopScope */                                            \
    X(MemberRefOf)        /* ValueToScope, LoadLocalRef, PopScope */                                         \
    X(AssignMember)       /* ValueToScope, LoadLocalRef, PopScope, Assign */                                 \
    X(WithConstant)       /* PushNumber, an operator */                                                      \
    X(JumpUnless)         /* a comparison, JumpIfFalse */                                                    \
    X(JumpUnlessConstant) /* PushNumber, a comparison, JumpIfFalse */                                        \
    X(Refuse)             /* no instruction begins here */

enum class ScriptStepKind : std::uint16_t {
#define SCRIPT_STEP(word, name, operands, stack) name = word,
    SCRIPT_INSTRUCTIONS(SCRIPT_STEP)
#undef SCRIPT_STEP
        FirstSequence = ScriptWordLimit,
#define SCRIPT_STEP(name) name,
    SCRIPT_SEQUENCES(SCRIPT_STEP)
#undef SCRIPT_STEP
};

class N5cResource;

struct ScriptStep {
    ScriptStepKind kind = ScriptStepKind::Refuse;
    std::uint16_t mode = 0;          // an operand, or the word that a sequence is about
    std::uint32_t next = 0;          // the position to go on at
    std::uint32_t target = 0;        // of a jump
    N5cResource* constant = nullptr; // held
};
