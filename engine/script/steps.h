#pragma once

#include "engine/script/instructions.h"

// What the interpreter runs: the words of a program, read once. A program has a step for each of its words,
// so that positions mean the same in both, and one behind the last.
//
// Frequent sequences are one step. The steps of their later words stay in place: for jumps that go there, and
// for the cases that the sequence leaves to them. Then its first part is done alone, and `second` is next.
#define SCRIPT_SEQUENCES(X)                                                                                  \
    X(Loop)                     /* a Jump back */                                                            \
    X(LoopIfTrue)               /* a JumpIfTrue back */                                                      \
    X(OpenTable)                /* a PushScope whose scope becomes a value; mode 1 outside of functions */   \
    X(CallWith)                 /* a Call with so many arguments on the stack, the first on top */           \
    X(Skip)                     /* made the list for such a call */                                          \
    X(LoadNamed)                /* PushString, LoadVar */                                                    \
    X(RefNamed)                 /* PushString, LoadVarRef */                                                 \
    X(ChangeNamed)              /* the same in front of a member, so that the value will do */               \
    X(AssignNamed)              /* PushString, LoadVarRef, Assign */                                         \
    X(DeclareNamed)             /* PushString, DeclareVar */                                                 \
    X(CallNamed)                /* LoadNamed, CallWith */                                                    \
    X(CallNamedWithOne)         /* LoadNamed, Call */                                                        \
    X(MemberOf)                 /* ValueToScope, LoadLocal, PopScope */                                      \
    X(MemberRefOf)              /* ValueToScope, LoadLocalRef, PopScope */                                   \
    X(ChangeMemberOf)           /* the same in front of another member */                                    \
    X(AssignMember)             /* ValueToScope, LoadLocalRef, PopScope, Assign */                           \
    X(MemberOfNamed)            /* LoadNamed, MemberOf */                                                    \
    X(FieldOfNamed)             /* PushString, MemberOfNamed */                                              \
    X(EnterMemberOfNamed)       /* PushString, LoadNamed, ValueToScope, LoadLocal: a method is called */     \
    X(AssignMemberOfNamed)      /* ChangeNamed, AssignMember */                                              \
    X(AssignFieldOfNamed)       /* PushString, AssignMemberOfNamed */                                        \
    X(WithConstant)             /* PushNumber, an operator */                                                \
    X(WithNamed)                /* LoadNamed, an operator */                                                 \
    X(NamedWithConstant)        /* LoadNamed, WithConstant */                                                \
    X(NamedWithNamed)           /* LoadNamed, WithNamed */                                                   \
    X(JumpUnless)               /* a comparison, JumpIfFalse */                                              \
    X(JumpUnlessConstant)       /* PushNumber, JumpUnless */                                                 \
    X(JumpUnlessNamed)          /* LoadNamed, JumpUnless */                                                  \
    X(NamedJumpUnlessConstant)  /* LoadNamed, JumpUnlessConstant */                                          \
    X(NamedJumpUnlessNamed)     /* LoadNamed, JumpUnlessNamed */                                             \
    X(AssignNamedWithConstant)  /* NamedWithConstant, AssignNamed */                                         \
    X(AssignNamedWithNamed)     /* NamedWithNamed, AssignNamed */                                            \
    X(DeclareNamedWithConstant) /* NamedWithConstant, DeclareNamed */                                        \
    X(DeclareNamedWithNamed)    /* NamedWithNamed, DeclareNamed */                                           \
    X(PushScopeAndConstant)     /* PushScope, DeclareNamedWithConstant */                                    \
    X(PushScopeAndNamed)        /* PushScope, DeclareNamedWithNamed */                                       \
    X(PopScopes)                /* several PopScope */                                                       \
    X(LoopWhileNamed)           /* Loop, NamedJumpUnlessConstant */                                          \
    /* The same for variables that have a numbered place in the call that runs. */                           \
    X(LoadOwn)                                                                                               \
    X(LoadOwnBehind) /* of objects that may have a member of this name */                                    \
    X(AssignOwn)                                                                                             \
    X(AssignOwnBehind)                                                                                       \
    X(DeclareOwn)                                                                                            \
    X(IsSetOwn)                                                                                              \
    X(MemberOfOwn)                                                                                           \
    X(FieldOfOwn)                                                                                            \
    X(EnterMemberOfOwn)                                                                                      \
    X(AssignMemberOfOwn)                                                                                     \
    X(AssignFieldOfOwn)                                                                                      \
    X(WithOwn)                                                                                               \
    X(OwnWithConstant)                                                                                       \
    X(OwnWithOwn)                                                                                            \
    X(JumpUnlessOwn)                                                                                         \
    X(LoopWhileOwn)                                                                                          \
    X(OwnJumpUnlessConstant)                                                                                 \
    X(OwnJumpUnlessOwn)                                                                                      \
    /* The result of a calculation with an own variable goes to another one, or to a new one. */             \
    X(SetToPlusConstant)                                                                                     \
    X(SetToMinusConstant)                                                                                    \
    X(SetToTimesConstant)                                                                                    \
    X(SetToPlusOwn)                                                                                          \
    X(SetToMinusOwn)                                                                                         \
    X(SetToTimesOwn)                                                                                         \
    X(NewFromPlusConstant)                                                                                   \
    X(NewFromMinusConstant)                                                                                  \
    X(NewFromTimesConstant)                                                                                  \
    X(NewFromPlusOwn)                                                                                        \
    X(NewFromMinusOwn)                                                                                       \
    X(NewFromTimesOwn)                                                                                       \
    X(CountWhileOwn) /* SetToPlusConstant, LoopWhileOwn with the same variable */                            \
    X(CloseOwn)      /* PopScope or PopScopes */                                                             \
    X(ReturnOwn)                                                                                             \
    X(ToNames) /* from here on the call needs names */                                                       \
    X(Refuse)  /* no instruction begins here */

enum class ScriptStepKind : std::uint16_t {
#define SCRIPT_STEP(word, name, operands, stack) name = word,
    SCRIPT_INSTRUCTIONS(SCRIPT_STEP)
#undef SCRIPT_STEP
        FirstSequence = ScriptWordLimit,
#define SCRIPT_STEP(name) name,
    SCRIPT_SEQUENCES(SCRIPT_STEP)
#undef SCRIPT_STEP
        Count
};

class N5cResource;

struct ScriptStep {
    ScriptStepKind kind = ScriptStepKind::Refuse;
    std::uint16_t mode = 0; // an operand, the word that a sequence is about, or where its result goes
    // Distances in bytes from the first step, which saves the interpreter a multiplication.
    union {
        std::uint32_t next = 0;
        std::uint32_t count; // of places; that step goes on at `following`, and so do those with
        std::uint32_t right; // the place of the other operand
    };
    std::uint32_t second = 0;
    union {
        std::uint32_t target = 0; // of a jump
        std::uint32_t name;       // the number of a variable's name, or of its place
        std::uint32_t hint;       // where a table had the member last
    };
    union {
        N5cResource* constant = nullptr; // held by the block
        double number;
        // Of steps with own variables that let nobody else run: without a sum the processor is there sooner.
        const ScriptStep* following;
    };
};

inline const ScriptStep* StepAt(const ScriptStep* first, std::uint32_t distance) {
    return reinterpret_cast<const ScriptStep*>(reinterpret_cast<const char*>(first) + distance);
}

inline std::uint32_t PositionOf(std::uint32_t distance) { return distance / sizeof(ScriptStep); }
