/*
 * Lets a person talk, by phone or in a room, and writes him out as script for saved games. SayNext
 * queues lines; Update takes the next one when canTalk is set and untilLine has run out, and Speak
 * sends it. A line with a sound clears canTalk until OnVoiceMessage gets an empty name.
 * OnConnected opens a talk and OnHangUp throws away what is left of it. A tracked partner is
 * dialled from Update until a talk with him begins.
 */
#include "people/character.h"

#include "engine/script/storage.h"
#include "engine/script/values.h"
#include "engine/script/vm.h"
#include "game/running_game.h"
#include "people/characters.h"
#include "people/dialog.h"
#include "people/direct_phone.h"
#include "people/phone.h"
#include "platform/log.h"
#include "world/read_values.h"

#include <algorithm>
#include <utility>

Character::Character(CharactersEnum& people, const N5String& name)
    : people(people) {
    persona.name = name;
}

Character::~Character() { ForgetReferences(); }

bool Character::SetProperty(const N5String& property, const N5cHandle& value) {
    const N5String before = persona.name;
    const bool found = persona.Set(property, value);
    people.KeepAway(before);
    if ((property == "location" || property == "model") && GetRoom())
        GetRoom()->PlacePerson(*this);
    return found;
}

N5String Character::GetHoloEntry(const N5cHandle& list) const {
    // A negative index turns into a huge one, so the one comparison rules it out as well.
    const auto index = static_cast<std::uint32_t>(persona.holoModelIndex);
    return index < list.Count() ? list.ValueAt(index).GetString() : N5String();
}

void Character::SetDialog(const N5cHandle& value) {
    dialog = {};
    // The place in the old dialog goes, too, even if the new value is the same dialog.
    dialogName = persona.dialogNode = "";
    // An empty value or a number, such as the 0 that Store writes, means no dialog.
    if (!value || value.As<N5cNumber>())
        return;
    if (!value.As<N5cString>()) {
        dialog = value;
        return;
    }
    dialogName = value.GetString();
    // This may find nothing yet: Update tries again as long as the name has no dialog.
    dialog = FindDialog();
}

N5cHandle Character::FindDialog() const {
    const MutexGuard scripts(N5cVM::Mutex()); // loaders read tables, too
    return dialogName.IsEmpty() ? N5cHandle()
                                : FindMember(N5cVM::Instance()->GetGlobalTable(), dialogName.CharPtr());
}

void Character::NoteMissingDialog() const {
    // The dialog can be empty though the script has it, as ResumeCall takes it away for a while,
    // so the name is looked up again.
    if (!dialogName.IsEmpty() && !dialog && !FindDialog())
        LogOnce(std::string(persona.name) + " can't talk: there is no dialog called '" +
                std::string(dialogName) + "'");
}

// ---- Calls

DirectPhone* Character::GetRoom() const { return people.GetRoom(); }

Character* Character::GetPartner() const {
    return GetRoom() ? &people.GetPlayer() : people.FindOwner(GetPeer());
}

void Character::Dial(const Character& other) { Call(other.persona.phone); }

void Character::DialAndTrack(Character& other) {
    tracked = &other;
    untilDial = 0;
    if (!GetRoom()) // else as soon as the player is outside again
        Dial(other);
}

void Character::EndTalk() { HangUp(); }

void Character::ResumeCall(Character& other, std::deque<SpokenLine> unsaid) {
    if (GetRoom())
        return;
    const N5cHandle next = std::exchange(dialog, {}); // for another call
    Dial(other);
    // A resumed call doesn't wait for an answer: if it still rings, the phone is picked up for the
    // other.
    if (GetPeer() && GetLine() == Line::Calling)
        GetPeer()->PickUp();
    dialog = next;
    if (talking)
        lines = std::move(unsaid);
}

void Character::PickUp() {
    if (DirectPhone* room = GetRoom())
        room->PickUp(*this);
    else
        Client::PickUp();
}

void Character::HangUp() {
    // In a room they can talk with no line open; then there is no call to end, and the talk is
    // cleared directly.
    if (GetRoom() && GetLine() == Line::Idle)
        OnHangUp();
    else
        Client::HangUp();
}

void Character::OnCallResult(CallResult result) {
    // Frees the line, since Update dials a tracked partner again only from Line::Idle.
    if (result == Busy)
        HangUp();
}

void Character::OnRing(Client& caller) {
    NoteMissingDialog();
    if (!HasDialog())
        return HangUp();
    if (GetRoom() && caller.GetPeer() == this) // there they talk without it
        caller.Client::HangUp();
    PickUp();
}

void Character::OnConnected() {
    talking = canTalk = true;
    // Only a talk with the tracked one ends the tracking; other calls leave it on.
    if (Character* partner = GetPartner(); partner && tracked == partner)
        tracked = {};
    NoteMissingDialog();
    people.OnConnected(*this);
}

void Character::OnHangUp() {
    talking = canTalk = false;
    untilLine = 0;
    // Unsaid lines and the last one belong to this talk; a later one must not begin with them.
    lines.clear();
    last = {};
}

// A character hears a voice in no time; an empty name says that his own has been heard.
void Character::OnVoiceMessage(std::string_view file) {
    if (!file.empty())
        return SendVoice("");
    if (!talking)
        return;
    canTalk = true;
    // The voice has been heard, so a saved call repeats just the text of the line.
    last.sound = last.video = "";
    if (!GetRoom() && !persona.defaultStillVideo.IsEmpty())
        SendVideo(persona.defaultStillVideo);
    if (Dialog* dialog = people.FindDialog(); dialog && dialog->IsOf(*this))
        dialog->OnLineOver();
}

// ---- Lines

void Character::SayPhrase(const N5String& key, std::span<const N5String> parameters) {
    if (talking)
        SayNext(phrases.Choose(key, parameters));
}

void Character::SayNext(SpokenLine line) {
    if (!line.text.IsEmpty() || !line.sound.IsEmpty())
        lines.push_back(std::move(line));
}

void Character::Speak(const SpokenLine& line) {
    if (DirectPhone* room = GetRoom()) {
        room->Speak(*this, {line}); // cuts off what he was saying, which lets him talk
        // With a sound the next line waits until that has been heard, without one until there was
        // time to read the text.
        canTalk = line.sound.IsEmpty();
        untilLine = canTalk ? line.GetReadingTime() : 0;
        return;
    }
    if (!line.text.IsEmpty())
        Say(line.text);
    if (!line.sound.IsEmpty()) {
        SendVoice(line.sound);
        canTalk = false;
    }
    if (const N5String& video = line.video.IsEmpty() ? persona.defaultTalkingVideo : line.video;
        !video.IsEmpty())
        SendVideo(video);
}

void Character::Update(float time) {
    if (!dialog && !dialogName.IsEmpty())
        dialog = FindDialog();
    untilLine -= time;
    if (canTalk && untilLine <= 0 && !lines.empty()) {
        // Moved out and popped first, so that the line lasts even if Speak leads to something that
        // clears the queue.
        const SpokenLine line = std::move(lines.front());
        lines.pop_front();
        last = line;
        Speak(line);
    }
    untilDial -= time;
    // A phone that was hung up while it rang leaves the caller waiting, and his line busy.
    if (GetLine() == Line::Calling && GetPeer()->GetPeer() != this) {
        constexpr float patience = 10; // seconds
        HangUp();
        // HangUp is there to free the line, and without a wait the test below could dial again at
        // once.
        untilDial = patience;
    }
    if (tracked && !GetRoom() && GetLine() == Line::Idle && untilDial <= 0)
        Dial(*tracked);
}

// ---- Saved games

void Character::Store(Storage& storage) const {
    N5cVM& vm = *N5cVM::Instance();
    const auto store = [&](const char* name, const N5cHandle& value) {
        if (value)
            StoreScriptValue(vm, value.Get(), storage, name, true);
    };
    if (this == &people.GetPlayer()) // whatever he is called now
        storage.WriteText("with (scenario.Player) {\n");
    else
        storage.WriteText("with (scenario.addCharacter(")
            .WriteQuoted(persona.name, '\'', true)
            .WriteText(")) {\n");
    phrases.Store(storage);
    store("fullHoloModels", holoModels);
    store("fullHoloAnimations", holoAnimations);
    store("emblems", emblems);
    // A dialog with a name is saved by that name, one without as a value.
    if (dialogName.IsEmpty())
        store("dialog", dialog ? dialog : N5cHandle::New<N5cNumber>(0));
    else
        storage.WriteText("dialog = ").WriteQuoted(dialogName, '\'', true).WriteText(";\n");
    persona.Store(storage); // after the dialog, in which it keeps a place
    storage.WriteText("animations.state = ")
        .WriteQuoted(animations.GetRequestedState(), '\'', true)
        .WriteText(";\n}\n");
}

// The line that is being said comes again.
bool Character::StoreResumedCall(Storage& storage) const {
    const Character* const partner = talking && !GetRoom() ? GetPartner() : nullptr;
    if (partner != &people.GetPlayer() || partner->persona.phone.IsEmpty())
        return false;
    const auto begin = [&](const char* function) -> Storage& {
        return storage.WriteText("scenario.addCharacter(")
            .WriteQuoted(persona.name, '\'', true)
            .WriteText(function);
    };
    begin(").resumeCall(").WriteQuoted(partner->persona.phone, '\'', true);
    const auto store = [&](const SpokenLine& line) {
        if (line.text.IsEmpty() && line.sound.IsEmpty())
            return;
        // The first part opens the braces and the others follow commas: text 'Hi' with sound 'a'
        // and no video gives , { 'Hi', 'a', '' }.
        const char* separator = ", { ";
        for (const N5String* part : {&line.text, &line.sound, &line.video})
            storage.WriteText(std::exchange(separator, ", ")).WriteQuoted(*part, '\'', true);
        storage.WriteText(" }");
    };
    store(last);
    std::ranges::for_each(lines, store);
    storage.WriteText(");\n");
    for (const N5String& answer : people.game.phone->GetAnswers())
        begin(").addToList(").WriteQuoted(answer, '\'', true).WriteText(");\n");
    return true;
}

// Who is cut off while he talks with the player calls again, too.
void Character::StoreCall(Storage& storage) const {
    const Dialog* const dialog = people.FindDialog();
    // Such a talk is saved as a new call to the player, not line by line.
    const bool isCutOff = dialog && dialog->IsOf(*this) && talking && !GetRoom(); // he may just have hung up
    if (!isCutOff && StoreResumedCall(storage))
        return;
    // Otherwise only someone he is still trying to reach is dialled, and there may be nobody.
    const Character* const other = isCutOff ? &people.GetPlayer() : tracked.Get();
    if (other && other->persona.phone.Length() > 0)
        storage.WriteText("scenario.addCharacter(")
            .WriteQuoted(persona.name, '\'', true)
            .WriteText(").dial(")
            .WriteQuoted(other->persona.phone, '\'', true)
            .WriteText(");\n");
}
