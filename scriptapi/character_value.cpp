/*
 * Gives scripts their hold on a character: a value with a weak reference to him, whose members are
 * looked up first among his persona's properties and then in a fixed table of members. Entries of
 * that table are small handlers, wrapped by templates, that act on the live character or on the
 * phone or room he talks through. Since the reference is weak, a script may keep the value after
 * he is gone, and the members defined here check for that before they touch him. Assigning to a
 * persona property goes through a separate place object, so that SetProperty can turn the value
 * down.
 */
#include "scriptapi/character_value.h"

#include "engine/script/live_members.h"
#include "engine/script/table.h"
#include "game/running_game.h"
#include "people/characters.h"
#include "people/direct_phone.h"
#include "people/phone.h"
#include "world/mistakes.h"

#include <vector>

namespace {

using Owner = WeakReference<Character>;

// ---- How he moves

constexpr ScriptMember<Owner> AnimationMembers[] = {
    {.name = "state",
     .read = ReadLive<[](Character& one) { return ScriptText(one.animations.GetState()); }>,
     .write = WriteLive<[](Character& one, const N5cHandle& value) {
         one.animations.SetState(value.GetString());
     }>},
    {.name = "stateImmidate", // at once
     .read = ReadLive<[](Character& one) { return ScriptText(one.animations.GetState()); }>,
     .write = WriteLive<[](Character& one, const N5cHandle& value) {
         one.animations.SetState(value.GetString(), true);
     }>},
};

// A table that is assigned to it holds his animations.
class CharAnimMetatable final : public N5cBoundObject<Owner> {
public:
    explicit CharAnimMetatable(const Owner& character)
        : N5cBoundObject(character, AnimationMembers) {}
    // Assigning a table to the member feeds it to his existing animations; the value itself isn't
    // kept here. The reading guard needs its name, because it has to live until Read is done.
    ScriptResult Assign(N5cResource& value) override {
        if (!owner)
            return ScriptResult::InvalidAssignment;
        const BeingRead reading(std::string(owner->persona.name) + "'s animations");
        owner->animations.Read(N5cHandle(value.Value(), true));
        return ScriptResult::Success;
    }
    N5cHandle Clone() override { return N5cHandle::New<CharAnimMetatable>(owner); }
};

// ---- Tables of animations, as ComplexAnimation reads them

N5cHandle MakeName(std::size_t number) { return ScriptText("a" + std::to_string(number)); }

// Builds a table with one entry per argument, named a0, a1 and so on. Slot 0 of an entry holds the
// animation, and fill adds numbers under the names of the entries that may follow it. With no
// arguments the table is empty and fill is never called.
template <class Fill>
N5cHandle MakeStream(const CallArguments& arguments, Fill fill) {
    // Counted before any entry is made, since fill needs the total for its shares or to wrap
    // around. Counting stops at the first argument that is missing.
    std::uint32_t count = 0;
    while (arguments.Has(count))
        ++count;
    const N5cHandle stream = N5cHandle::New<N5cTable>();
    for (std::uint32_t i = 0; i < count; ++i) {
        const N5cHandle entry = N5cHandle::New<N5cTable>();
        entry.MemberByKey(ScriptNumber(0)).Set(arguments.At(i));
        fill(entry, i, count);
        stream.MemberByKey(MakeName(i)).Set(entry);
    }
    return stream;
}

// All of them by chance.
N5cHandle MixAnimations(Character&, const CallArguments& arguments) {
    return MakeStream(arguments, [](const N5cHandle& entry, std::uint32_t, std::uint32_t count) {
        // With four animations each entry gets a0 to a3 at 0.25, its own name among them, so an
        // animation may follow itself and the shares add up to 1.
        for (std::uint32_t i = 0; i < count; ++i)
            entry.MemberByKey(MakeName(i)).Set(1 / static_cast<float>(count));
    });
}

// One after the other, then again.
N5cHandle ChainAnimations(Character&, const CallArguments& arguments) {
    return MakeStream(arguments, [](const N5cHandle& entry, std::uint32_t i, std::uint32_t count) {
        // With three animations a0 leads to a1, a1 to a2 and a2 back to a0, as (2 + 1) % 3 is 0. A
        // single animation leads to itself.
        entry.MemberByKey(MakeName((i + 1) % count)).Set(1);
    });
}

// ---- Talking

N5cHandle SayPhrase(Character& one, const CallArguments& arguments) {
    // The first argument is the phrase, and those after it, up to the first gap, are its
    // parameters. Each of them has to be a text.
    std::vector<N5String> parameters;
    for (std::uint32_t i = 1; arguments.Has(i); ++i)
        parameters.push_back(arguments.NeedText(i, "say"));
    one.SayPhrase(arguments.Text(0), parameters);
    return {};
}

// Somebody, or his phone's name.
Character* FindCallee(Character& one, const CallArguments& arguments) {
    // A character value wins; only when the argument isn't one is its text looked up as a phone's
    // name. The result may be null, and the callers then do nothing.
    Character* const named = FindCharacterOf(arguments.At(0));
    return named ? named : one.GetPeople().FindByPhone(arguments.Text(0));
}

N5cHandle Call(Character& one, const CallArguments& arguments) {
    if (const Character* callee = FindCallee(one, arguments))
        one.Dial(*callee);
    return {};
}

// Differs from call in that the partner is tracked as well, until hangUp clears him.
N5cHandle Dial(Character& one, const CallArguments& arguments) {
    if (Character* callee = FindCallee(one, arguments))
        one.DialAndTrack(*callee);
    return {};
}

// With whom, then the lines that he hasn't said yet, each { text, sound, video }.
N5cHandle ResumeCall(Character& one, const CallArguments& arguments) {
    std::deque<SpokenLine> lines;
    for (std::uint32_t i = 1; arguments.Has(i); ++i) {
        const N5cHandle line = arguments.At(i);
        // A line may be shorter than three entries: one that holds only a text gets an empty sound
        // and an empty video.
        const auto part = [&](std::uint32_t index) {
            return index < line.Count() ? line.ValueAt(index).GetString() : N5String();
        };
        lines.push_back({part(0), part(1), part(2)});
    }
    // The lines are handed over only if somebody is found; otherwise they are dropped with the
    // call.
    if (Character* callee = FindCallee(one, arguments))
        one.ResumeCall(*callee, std::move(lines));
    return {};
}

// Null while the player talks with somebody else, whose answers are none of his.
PlayerClient* FindPhoneOfPlayer(const Character& one) {
    PlayerClient* const phone = one.GetPeople().game.phone.get();
    // The player himself counts as being on the line whenever there is a phone at all, whoever the
    // peer is.
    const bool isOnTheLine = phone && (phone->GetPeer() == &one || &one == &one.GetPeople().GetPlayer());
    return isOnTheLine ? phone : nullptr;
}

// A room comes before the phone: while he is in one, the phone's answers stay as they are.
// AddAnswer chooses in the same order, so both work on the same list.
N5cHandle ClearAnswers(Character& one, const CallArguments&) {
    if (DirectPhone* room = one.GetRoom())
        room->ClearAnswers();
    else if (PlayerClient* const phone = FindPhoneOfPlayer(one))
        phone->OfferAnswers({});
    return {};
}

N5cHandle AddAnswer(Character& one, const CallArguments& arguments) {
    const N5String text = arguments.NeedText(0, "addToList");
    if (DirectPhone* room = one.GetRoom())
        room->AddAnswer(text);
    else if (PlayerClient* const phone = FindPhoneOfPlayer(one)) {
        // The phone takes its answers as a whole list, so the present ones are copied, the new one
        // goes to the end and all are offered again.
        std::vector<N5String> answers = phone->GetAnswers();
        answers.push_back(text);
        phone->OfferAnswers(answers);
    }
    return {};
}

// Do and Ask turn a plain function of a character into a script handler that ignores its
// arguments. The function is a template argument, so a lambda given here can't capture anything.
// Do returns an empty value, Ask the answer as a number, 1 or 0 for a bool.
template <auto Action>
N5cHandle Do(Character& one, const CallArguments&) {
    Action(one);
    return {};
}
template <auto Question>
N5cHandle Ask(Character& one, const CallArguments&) {
    return ScriptNumber(Question(one));
}

// ---- Tables that scripts gave, shared with them

template <N5cHandle Character::*Table>
ScriptResult ReadTable(Owner& owner, N5cHandle& value) {
    if (!owner)
        return ScriptResult::InvalidIndex;
    // A table that was never set reads as 0 instead of failing, so that scripts can test for it.
    value = (*owner).*Table ? (*owner).*Table : ScriptNumber(0);
    return ScriptResult::Success;
}
// The field holds on to the script's own table, not a copy, so later changes by the script show
// here too. A value without entries empties the field, and ReadTable then gives 0 again.
template <N5cHandle Character::*Table>
ScriptResult WriteTable(Owner& owner, N5cResource& value) {
    if (!owner)
        return ScriptResult::InvalidAssignment;
    (*owner).*Table = value.Value()->Count() > 0 ? N5cHandle(value.Value(), true) : N5cHandle();
    return ScriptResult::Success;
}
// Ignore reports success, so a script that assigns to a retired member runs on; Refuse makes the
// same assignment an error.
ScriptResult Ignore(Owner&, N5cResource&) { return ScriptResult::Success; }
ScriptResult Refuse(Owner&, N5cResource&) { return ScriptResult::InvalidAssignment; }

constexpr ScriptMember<Owner> CharacterMembers[] = {
    {.name = "animations",
     .read = ReadLive<[](Character& one) { return N5cHandle::New<CharAnimMetatable>(&one); }>},
    {.name = "dialog",
     .read = ReadLive<[](Character& one) { return one.HasDialog() ? one.GetDialog() : ScriptNumber(0); }>,
     .write = WriteLive<[](Character& one, const N5cHandle& value) { one.SetDialog(value); }>},
    {.name = "dialogName", .read = ReadLive<[](Character& one) { return ScriptText(one.GetDialogName()); }>},
    {.name = "phrases",
     .write = WriteLive<[](Character& one, const N5cHandle& value) { one.phrases.Add(value); }>},
    {.name = "fullHoloModels",
     .read = ReadTable<&Character::holoModels>,
     .write = WriteTable<&Character::holoModels>},
    {.name = "fullHoloAnimations",
     .read = ReadTable<&Character::holoAnimations>,
     .write = WriteTable<&Character::holoAnimations>},
    {.name = "emblems", .read = ReadTable<&Character::emblems>, .write = WriteTable<&Character::emblems>},

    {.name = "inConversation", .call = CallLive<Ask<[](Character& one) { return one.IsTalking(); }>>},
    {.name = "canTalk", .call = CallLive<Ask<[](Character& one) { return one.CanTalk(); }>>},
    {.name = "ring",
     .call = CallLive<Ask<[](Character& one) { return one.GetLine() == Client::Line::Called; }>>},
    {.name = "say", .call = CallLive<SayPhrase>},
    {.name = "call", .call = CallLive<Call>},
    {.name = "dial", .call = CallLive<Dial>},
    {.name = "resumeCall", .call = CallLive<ResumeCall>},
    {.name = "hangUp", .call = CallLive<Do<[](Character& one) {
                           // The tracked partner is cleared before the line is closed, but kept
                           // while a conference plays.
                           if (!one.GetPeople().IsConferencePlaying()) // which waits for him
                               one.ClearTrackedPartner();
                           one.HangUp();
                       }>>},
    {.name = "pickUp", .call = CallLive<Do<[](Character& one) { one.PickUp(); }>>},
    {.name = "clearList", .call = CallLive<ClearAnswers>},
    {.name = "addToList", .call = CallLive<AddAnswer>},
    {.name = "clearTargetPoint",
     .call = CallLive<Do<[](Character& one) { one.persona.targetPoint.reset(); }>>},
    {.name = "clearFocusPoint", .call = CallLive<Do<[](Character& one) { one.persona.focusPoint.reset(); }>>},
    {.name = "delete", .call = CallLive<Do<[](Character& one) { one.GetPeople().Remove(one); }>>},
    {.name = "concurrent", .call = CallLive<MixAnimations>},
    {.name = "sequential", .call = CallLive<ChainAnimations>},

    // What old scripts still say, without any effect.
    {.name = "hasShip", .read = ReadLive<[](Character&) { return ScriptNumber(0); }>, .write = Ignore},
    {.name = "holoModel", .write = Ignore},
    {.name = "holoAnimation", .write = Ignore},
    {.name = "tv_animations", .write = Refuse},
    {.name = "dialog2", .write = Refuse},
};

// ---- His persona's properties, under their own names

class CharacterProperty final : public N5cResource {
public:
    CharacterProperty(Owner owner, N5String name)
        : owner(std::move(owner))
        , name(std::move(name)) {}
    // The character is looked up at the moment of assignment, not when the place was made, so he
    // may have gone in between. That, or a value that SetProperty turns down, makes the assignment
    // invalid.
    ScriptResult Assign(N5cResource& value) override {
        return owner && owner->SetProperty(name, N5cHandle(&value, true)) ? ScriptResult::Success
                                                                          : ScriptResult::InvalidAssignment;
    }
    N5cHandle Clone() override { return N5cHandle::New<CharacterProperty>(owner, name); }

private:
    const Owner owner;
    const N5String name;
};

} // namespace

CharacterMetatable::CharacterMetatable(Character* character)
    : N5cBoundObject(character, CharacterMembers) {}

// The persona is asked first, so a property hides an entry of CharacterMembers that has the same
// name. Only a name that the persona has no value for goes on to the table.
ScriptResult CharacterMetatable::GetMember(N5cResource& key, N5cHandle& value, bool create) {
    N5String name;
    if (!owner || key.ToString(name) != ScriptResult::Success)
        return ScriptResult::InvalidIndex;
    value = owner->persona.Get(name);
    return value ? ScriptResult::Success : N5cBoundObject::GetMember(key, value, create);
}

// Chooses in the same order as GetMember, so that reading and assigning a name reach the same
// thing. A property is given out as a place with its name rather than as its value, because a
// change has to go through SetProperty.
ScriptResult CharacterMetatable::GetMemberRef(N5cResource& key, N5cHandle& place, bool create) {
    N5String name;
    if (!owner || key.ToString(name) != ScriptResult::Success)
        return ScriptResult::InvalidIndex;
    if (!owner->persona.Get(name))
        return N5cBoundObject::GetMemberRef(key, place, create);
    place = N5cHandle::New<CharacterProperty>(owner, name);
    return ScriptResult::Success;
}

// Only the test for equality is supported. A missing right side is unequal, not an error.
ScriptResult CharacterMetatable::BinaryOp(ScriptWord word, N5cResource* right, N5cHandle& result) {
    if (word != ScriptWord::Equal)
        return ScriptResult::NotSupported;
    result = ScriptNumber(right && Equals(*right));
    return ScriptResult::Success;
}

// Two values are equal when they refer to the same character, even if they were made separately;
// names aren't compared.
bool CharacterMetatable::Equals(N5cResource& other) {
    const auto* character = dynamic_cast<CharacterMetatable*>(other.Value());
    return character && character->owner == owner;
}

// The copy refers to the same character; he himself isn't doubled.
N5cHandle CharacterMetatable::Clone() { return N5cHandle::New<CharacterMetatable>(owner.Get()); }

// Saved as script text, not as data: a character named Anna becomes scenario.addCharacter('Anna'),
// and one who is gone becomes 0.
void CharacterMetatable::Store(Storage& storage) {
    if (owner)
        // His name may also be that of one of the scenario's functions.
        storage.WriteText("scenario.addCharacter(")
            .WriteQuoted(owner->persona.name, '\'', true)
            .WriteText(")");
    else
        storage.WriteText("0");
}

// Also null if the value once held a character who has gone since.
Character* FindCharacterOf(const N5cHandle& value) {
    const auto* character = value.As<CharacterMetatable>();
    return character ? character->owner.Get() : nullptr;
}
