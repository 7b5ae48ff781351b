/*
 * Gives scripts the functions that deal with a mission's characters, their talks, the phone,
 * subtitles, the log, sounds and films. GetPeopleMember binds the mission to the table
 * PeopleMembers and looks a key up there first, then among the characters. Functions in the table
 * take either the mission or, by way of With, its CharactersEnum. What belongs to the running
 * game, such as the phone or the subtitles, may be absent, and the functions then pass over it.
 */
#include "engine/script/live_members.h"
#include "game/running_game.h"
#include "interiors/subtitles.h"
#include "mission/mission.h"
#include "people/characters.h"
#include "people/conference.h"
#include "people/dialog.h"
#include "people/direct_phone.h"
#include "people/phone.h"
#include "scriptapi/character_value.h"
#include "scriptapi/scenario_functions.h"

namespace {

// Lets a function that needs just the characters stand in a table whose owner is the mission. It
// dereferences mission.characters unchecked, so that must be set before a script calls in.
template <auto Function>
N5cHandle With(Mission& mission, const CallArguments& arguments) {
    return Function(*mission.characters, arguments);
}

N5cHandle AddCharacter(CharactersEnum& people, const CallArguments& arguments) {
    const N5String name = arguments.NeedText(0, "scenario.addCharacter");
    return N5cHandle::New<CharacterMetatable>(&people.Add(name));
}

N5cHandle DeleteCharacter(CharactersEnum& people, const CallArguments& arguments) {
    const N5String name = arguments.Text(0);
    // A name that isn't found is no error: it goes to KeepAway instead, so a script needn't ask
    // first whether the character exists.
    if (Character* character = people.Find(name))
        people.Remove(*character);
    else
        people.KeepAway(name);
    return {};
}

// Lines, { who, text, sound, video }, and the name of the event at their end.
N5cHandle StartConference(CharactersEnum& people, const CallArguments& arguments) {
    std::vector<Conference::Line> lines;
    const N5cHandle list = arguments.At(0);
    for (std::uint32_t i = 0; i < list.Count(); ++i) {
        const N5cHandle line = list.ValueAt(i);
        // A line may be shorter than four parts. { who, "Hello" } gives the text "Hello" and empty
        // strings for sound and video, because indices 2 and 3 are not below the count of 2.
        const auto part = [&](std::uint32_t index) {
            return index < line.Count() ? line.ValueAt(index).GetString() : N5String();
        };
        lines.push_back({FindCharacterOf(line.ValueAt(0)), {part(1), part(2), part(3)}});
    }
    people.StartConference(std::make_unique<Conference>(people, std::move(lines), arguments.At(1)));
    return {};
}

N5cHandle InitiateDialog(CharactersEnum& people, const CallArguments& arguments) {
    Character* const character = FindCharacterOf(arguments.At(0));
    if (!character)
        throw N5cException("Scenario: invalid function call");
    // An open room comes first, and the phone is then left alone. With neither room nor phone the
    // call does nothing and still succeeds.
    if (DirectPhone* room = people.GetRoom())
        room->TalkTo(*character);
    else if (people.game.phone)
        people.game.phone->Call(character->persona.phone);
    return {};
}

// Change is a pointer to a member function of the phone, so adding and removing share this body.
// Without a phone the call has no effect.
template <auto Change>
N5cHandle ChangePhoneBook(CharactersEnum& people, const CallArguments& arguments) {
    if (people.game.phone)
        ((*people.game.phone).*Change)(arguments.Text(0));
    return {};
}

// Everybody leaves his room. Whoever is reset wholly has no dialog any more either.
template <bool Wholly>
N5cHandle ResetCharacters(CharactersEnum& people, const CallArguments&) {
    for (std::size_t i = 0; i < people.GetCount(); ++i) {
        Character& character = people.At(i);
        Persona& persona = character.persona;
        character.SetProperty("location", ScriptText(""));
        persona.targetPoint.reset();
        persona.focusPoint.reset();
        if (!Wholly)
            continue;
        persona.position = {};
        persona.rotation = 0;
        character.animations.SetState("", true);
        character.SetDialog({});
    }
    // Done after the loop, when each character has already given up his location.
    if (Wholly)
        ClearAllRooms(people.game);
    return {};
}

// ---- Texts, sounds and films

N5cHandle ShowSubtitles(Mission& mission, const CallArguments& arguments) {
    if (mission.game.subtitles)
        mission.game.subtitles->SetText(std::string(arguments.Text(0)));
    // The text comes back even where there are no subtitles to show it.
    return ScriptText(arguments.Text(0));
}

N5cHandle AddToLog(Mission& mission, const CallArguments& arguments) {
    mission.log.push_back(arguments.Text(0));
    return ScriptText(arguments.Text(0));
}

N5cHandle PlaySound(Mission& mission, const CallArguments& arguments) {
    return ScriptNumber(mission.PlaySound(arguments.NeedText(0, "scenario.playSound")));
}

N5cHandle PlayVideo(Mission& mission, const CallArguments& arguments) {
    // The film is queued, and the result is 0 in every case, whereas playSound hands on the number
    // that the mission returns.
    mission.game.QueueVideo(arguments.NeedText(0, "scenario.playVideo").CharPtr());
    return ScriptNumber(0);
}

using PeopleOwner = WeakReference<Mission>;

constexpr ScriptMember<PeopleOwner> PeopleMembers[] = {
    {.name = "addCharacter", .call = CallLive<With<AddCharacter>>},
    {.name = "deleteCharacter", .call = CallLive<With<DeleteCharacter>>},
    {.name = "conference", .call = CallLive<With<StartConference>>},
    {.name = "conferencePlaying", .call = CallLive<With<[](CharactersEnum& people, const CallArguments&) {
                                      return ScriptNumber(people.IsConferencePlaying());
                                  }>>},
    {.name = "inDialog", .call = CallLive<With<[](CharactersEnum& people, const CallArguments&) {
                             return ScriptNumber(people.FindDialog() != nullptr);
                         }>>},
    {.name = "initiateDialog", .call = CallLive<With<InitiateDialog>>},
    {.name = "resetCharacters", .call = CallLive<With<ResetCharacters<false>>>},
    {.name = "clearRooms", .call = CallLive<With<ResetCharacters<true>>>},
    {.name = "subtitles", .call = CallLive<ShowSubtitles>},
    {.name = "log", .call = CallLive<AddToLog>},
    {.name = "playSound", .call = CallLive<PlaySound>},
    {.name = "playVideo", .call = CallLive<PlayVideo>},
    {.name = "addToPhoneBook", .call = CallLive<With<ChangePhoneBook<&PlayerClient::AddToPhoneBook>>>},
    {.name = "removeFromPhoneBook",
     .call = CallLive<With<ChangePhoneBook<&PlayerClient::RemoveFromPhoneBook>>>},
};

} // namespace

ScriptResult GetPeopleMember(Mission& mission, N5cResource& key, N5cHandle& value) {
    const N5cHandle functions = N5cHandle::New<N5cBoundObject<PeopleOwner>>(&mission, PeopleMembers);
    // The functions win over the characters: someone named "log" can't be reached as a member,
    // since the function of that name is found first.
    if (functions->GetMember(key, value, false) == ScriptResult::Success)
        return ScriptResult::Success;
    N5String name;
    if (key.ToString(name) != ScriptResult::Success)
        return ScriptResult::InvalidIndex;
    const CharactersEnum& people = *mission.characters;
    // "Player" stands for the player himself and bypasses the search by name.
    Character* const character = name == "Player" ? &people.GetPlayer() : people.Find(name);
    if (!character)
        return ScriptResult::InvalidIndex;
    value = N5cHandle::New<CharacterMetatable>(character);
    return ScriptResult::Success;
}
