/*
 * Leads a scripted talk line by line: Next takes up a line, and Update waits until it has been
 * heard or read. A character first has to reach the player (Calls), then says his line (Speaks)
 * and ends the call; the player's own lines go straight to his phone. `next` is one past the
 * current line, so GetLine may only be used once Next has taken a line.
 */
#include "people/conference.h"

#include "engine/script/storage.h"
#include "engine/script/vm.h"
#include "game/running_game.h"
#include "people/characters.h"
#include "people/phone.h"

#include <utility>

Conference::Conference(CharactersEnum& people, std::vector<Line> lines, const N5cHandle& event)
    : people(people)
    , lines(std::move(lines))
    , event(event) {}

void Conference::Next() {
    speaker = {};
    voice.reset();
    PlayerClient& phone = *people.game.phone;
    if (next == lines.size())
        return Finish();
    // Counted up before the speaker is looked for, so the line of somebody who is gone is passed
    // over and not tried again.
    ++next;
    Character* const character = lines[next - 1].speaker.Get();
    if (!character)
        return; // the next line's turn comes in the next frame
    const SpokenLine& line = GetLine();
    if (character == &people.GetPlayer()) {
        phone.Say(line.text);
        phone.videoCall = true;
        silence = line.GetReadingTime();
        if (!line.sound.IsEmpty())
            voice = std::make_unique<Voice>(FindVoiceFile(line.sound));
        state = PlayerSpeaks;
        return;
    }
    speaker = character;
    character->DialAndTrack(people.GetPlayer());
    state = Calls;
}

void Conference::Update(float time) {
    silence -= time;
    switch (state) {
    case Begins:
        return Next();
    case Calls:
        if (!speaker)
            return Next();
        if (people.GetRoom() || !speaker->CanTalk()) // face to face he talks of something else
            return;
        people.game.phone->videoCall = true;
        speaker->SayNext(GetLine());
        // Only a line without sound is timed; one with a sound is over when he can talk again.
        silence = GetLine().sound.IsEmpty() ? GetLine().GetReadingTime() : 0;
        state = Speaks;
        return;
    case Speaks: // until it was heard, or somebody has hung up
        if (speaker && speaker->IsTalking() &&
            (!speaker->CanTalk() || speaker->HasMoreToSay() || silence > 0))
            return;
        if (speaker)
            speaker->EndTalk();
        return Next();
    case PlayerSpeaks:
        if (voice ? voice->HasEnded() : silence <= 0)
            Next();
        return;
    case Over:
        return;
    }
}

void Conference::Finish() {
    state = Over;
    people.game.phone->EndVideoCall();
    if (!event)
        return;
    const N5cHandle message = MakeEvent("Conference");
    message.Member("name").Set(event);
    N5cVM::Instance()->PostEvent(message);
}

void Conference::End() {
    if (speaker) {
        // Cleared first, or he would go on dialling the player.
        speaker->ClearTrackedPartner();
        speaker->EndTalk();
    }
    voice.reset();
    Finish();
}

// The line that is being said comes again.
void Conference::Store(Storage& storage) const {
    if (state == Over)
        return;
    storage.WriteText("scenario.conference({");
    const char* separator = "";
    // With `next` at 3 the lines from index 2 on are written; before the first line, all of them.
    for (std::size_t i = next > 0 ? next - 1 : 0; i < lines.size(); ++i) {
        const Character* const character = lines[i].speaker.Get();
        if (!character)
            continue;
        // The exchange gives an empty separator once and a comma from then on, so skipped speakers
        // leave no stray comma.
        storage.WriteText(std::exchange(separator, ",")).WriteText(" { ");
        if (character == &people.GetPlayer()) // whatever he is called now
            storage.WriteText("scenario.Player");
        else
            storage.WriteText("scenario.addCharacter(")
                .WriteQuoted(character->persona.name, '\'', true)
                .WriteText(")");
        const SpokenLine& line = lines[i].line;
        for (const N5String* part : {&line.text, &line.sound, &line.video})
            storage.WriteText(", ").WriteQuoted(*part, '\'', true);
        storage.WriteText(" }");
    }
    storage.WriteText(" }");
    if (event) {
        storage.WriteText(", ");
        StoreScriptValue(*N5cVM::Instance(), event.Get(), storage);
    }
    storage.WriteText(");\n");
}
