/*
 * Carries a dialog between the player and the people of a room. Speak takes a line and may wait
 * for the speaker's pose, StartVoice makes it heard and read, Update notices its end, and
 * EndPhrase reports that to the dialog, which decides what follows. The player's choices and his
 * impatience go to the same dialog. At most one phrase exists at a time, and a partner is set for
 * as long as the talk lasts.
 */
#include "interiors/room_talk.h"

#include "engine/core/string_table.h"
#include "engine/script/vm.h"
#include "game/running_game.h"
#include "interiors/interior.h"
#include "interiors/room.h"
#include "objects/scenario.h"
#include "people/characters.h"
#include "people/dialog.h"
#include "people/phone.h"

#include <algorithm>

namespace {

constexpr char SpeakerState[] = "Dialog"; // of somebody's animations, unless his line names another

// The mark between pages means nothing in the history: "One|two" becomes "One two".
std::string JoinPages(std::string_view text) {
    std::string joined(text);
    std::ranges::replace(joined, '|', ' ');
    return joined;
}

} // namespace

RoomTalk::RoomTalk(InteriorRoom& room)
    : room(room)
    , camera(room.camera)
    , window(room.game.interiorMenu.get(), room.game.font.get()) {}

RoomTalk::~RoomTalk() {
    CharactersEnum* const people = room.GetStoryPeople();
    // Another room may have taken over these people already, and then its entry has to stay.
    if (people && people->GetRoom() == this)
        people->SetRoom(nullptr);
    // A move that is cut short would leave the global at some value in between.
    if (camera.IsMoving())
        ShowPicture(1);
}

// ---- The player's side

void RoomTalk::TalkTo(Character& character) {
    // One talk at a time, and only with somebody who has a dialog and a place among the people of
    // this room.
    if (!character.HasDialog() || partner || !room.game.phone || !room.people.Find(character))
        return;
    room.camera.GoTo(character.persona.targetPoint.value_or(room.camera.eye));
    LookAt(character);
    character.OnRing(*room.game.phone);
}

void RoomTalk::ChooseAnswer() { SelectAnswer(window.GetChosenAnswer()); }

void RoomTalk::TakeDigit(int digit) {
    const int answer = window.FindAnswer(digit);
    const Dialog* const dialog = room.GetStoryPeople() ? room.GetStoryPeople()->FindDialog() : nullptr;
    // A digit without an answer hurries the dialog on while it may be interrupted. Otherwise
    // SelectAnswer drops the negative index.
    if (answer < 0 && dialog && dialog->MayBeInterrupted())
        return Skip(); // the answers come at once
    SelectAnswer(answer);
}

void RoomTalk::SelectAnswer(int index) {
    Dialog* const dialog = room.GetStoryPeople() ? room.GetStoryPeople()->FindDialog() : nullptr;
    if (!dialog || index < 0 || !dialog->MayBeAnswered())
        return;
    window.OnChosen(index);
    dialog->SelectAnswer(index);
}

void RoomTalk::PassLine() {
    Dialog* const dialog = room.GetStoryPeople() ? room.GetStoryPeople()->FindDialog() : nullptr;
    // As long as the window has a page to turn, that is all that happens; the line itself goes on.
    if (!dialog || !dialog->MayBeInterrupted() || window.TurnPage())
        return;
    if (phrase)
        EndPhrase();
    dialog->PassLine();
}

// A choice is the first answer, unless there was no time to read it: he wanted to hear the rest sooner.
void RoomTalk::Skip() {
    Dialog* const dialog = room.GetStoryPeople() ? room.GetStoryPeople()->FindDialog() : nullptr;
    if (!dialog)
        return;
    if (dialog->IsWaitingForAnswer()) {
        // With a reading time of 4 seconds, a skip after 2 does nothing, and one after 5 takes the
        // first answer.
        if (dialog->GetWaitingTime() >= window.GetReadingTime())
            dialog->SelectAnswer(0);
        return;
    }
    if (phrase)
        EndPhrase();
    dialog->Skip();
}

void RoomTalk::Leave() {
    // Without a dialog to end, the window and the camera still have to be given back.
    if (Dialog* const dialog = room.GetStoryPeople() ? room.GetStoryPeople()->FindDialog() : nullptr)
        dialog->End();
    else
        EndDialog();
}

// ---- The dialog

void RoomTalk::PickUp(Character& character) { character.OnConnected(); }

void RoomTalk::ShowText(const N5String& text) {
    window.ShowText(text, SpokenLine{text, {}, {}}.GetReadingTime());
}

void RoomTalk::BeginDialog(Character& character) {
    partner = &character;
    sinceTalk = 0;
    room.interior.HideMenuPanels();
    room.game.ShowLetterbox();
    // The player can't turn the camera during the talk; EndDialog gives him his control back.
    room.camera.control = 0;
    LookAt(character);
    window.ShowSpeaker(GetShownName(character));
    window.Open();
}

void RoomTalk::EndDialog() {
    // The partner is cleared first, so that a second call, even one that comes back by way of
    // EndPhrase, does nothing.
    if (!std::exchange(partner, nullptr))
        return;
    if (phrase)
        EndPhrase();
    // From the newest entry to the oldest. Whoever has been given another state than that of a
    // speaker meanwhile keeps it.
    for (; !speakers.empty(); speakers.pop_back()) // his last pose counts
        if (const auto& [who, before] = speakers.back();
            who && who.Get()->animations.GetRequestedState() == SpeakerState)
            who.Get()->animations.SetState(before);
    window.Close();
    room.game.HideLetterbox();
    room.interior.ShowMenuPanels();
    room.camera.control = RoomCamera::Turns;
    camera.ShowRoom();
}

bool RoomTalk::IsPlayer(const Character& character) const {
    return room.GetStoryPeople() && &character == &room.GetStoryPeople()->GetPlayer();
}

N5String RoomTalk::GetShownName(const Character& character) const {
    const Persona& persona = character.persona;
    return IsPlayer(character) ? N5String() : persona.firstName + " " + persona.lastName;
}

void RoomTalk::LookAt(Character& character) {
    // Remembered even if he has no model here; GetWayToSpeaker then finds nobody and returns
    // nothing.
    seen = &character;
    if (const RoomPeople::Person* person = room.people.Find(character))
        camera.ShowSpeaker(person->GetHead());
}

std::optional<N5mVector> RoomTalk::GetWayToSpeaker() const {
    const RoomPeople::Person* const person = seen ? room.people.Find(*seen.Get()) : nullptr;
    return person ? std::optional(person->GetHead() - room.GetCurrentEyePosition()) : std::nullopt;
}

// ---- One line

void RoomTalk::Speak(Character& speaker, const RoomLine& line) {
    // While the player speaks, the camera stays on the one it showed before.
    const bool isPlayer = IsPlayer(speaker);
    if (!isPlayer)
        LookAt(speaker);
    if (room.game.scenario && !line.line.text.IsEmpty()) { // the room shows it larger
        const std::string name = isPlayer ? Localise("hud_info_you") : std::string(speaker.persona.firstName);
        room.game.scenario->pager.AddToHistory((name.empty() ? "" : name + ": ") + JoinPages(line.line.text));
    }
    // Not EndPhrase: the dialog would take the old line for finished and go on, though the new one
    // has just come.
    if (phrase)
        CutOff();

    RoomLine spoken = line;
    if (spoken.stateBefore.IsEmpty() && !isPlayer) {
        spoken.stateBefore = SpeakerState;
        // His former state is noted when he first takes the speaker's one. On his next lines he
        // has it already, so it isn't noted as his own.
        if (speaker.animations.GetRequestedState() != SpeakerState) {
            speakers.push_back({&speaker, speaker.animations.GetRequestedState()});
            spoken.switchBefore = StateSwitch::AtOnce; // the picture changes as well, to his face
        }
    }
    constexpr float patience = 0.5f; // he finds it while he speaks, too
    phrase.emplace(Phrase{&speaker, spoken, Phrase::TakesPose, patience});
    ComplexAnimation& animations = speaker.animations;
    // False as well for animations that lack the state: there is nothing to wait for.
    const bool changes =
        animations.HasState(spoken.stateBefore) && animations.GetState() != spoken.stateBefore;
    // Nobody sees a transition of someone who has no model in the room.
    const bool atOnce = spoken.switchBefore == StateSwitch::AtOnce || !room.people.Find(speaker);
    if (changes)
        animations.SetState(spoken.stateBefore, atOnce);
    else if (animations.GetState() == spoken.stateBefore)
        animations.Stay();
    // What remains is a line with sound whose pose is on its way; Update starts its voice.
    if (!changes || atOnce || spoken.line.sound.IsEmpty()) // whoever reads doesn't wait for the pose
        StartVoice();
}

void RoomTalk::StartVoice() {
    const SpokenLine& line = phrase->line.line;
    phrase->stage = Phrase::IsHeard;
    window.ShowSpeaker(GetShownName(*phrase->speaker)); // till now the last one's words stood there
    if (!line.sound.IsEmpty())
        phrase->voice = std::make_unique<Voice>(FindVoiceFile(line.sound, "\""));
    if (RoomPeople::Person* person = room.people.Find(*phrase->speaker);
        person && person->mouth && phrase->voice && !line.video.IsEmpty())
        person->mouth->Load(std::string(line.video), std::string(person->character.persona.lipSync));
    // The text lasts as long as the voice, or as long as reading takes if there is none.
    if (!line.text.IsEmpty())
        window.ShowText(line.text, phrase->voice ? phrase->voice->GetLength() : line.GetReadingTime());
    // A line that stays in the phrase from here on has a voice, which Update relies on. A silent
    // one ends at once, and EndPhrase gives the dialog its reading time to wait instead. The
    // phrase is gone after this call.
    if (!phrase->voice)
        EndPhrase();
}

// The only way in which a line ends, unless another one takes its place.
void RoomTalk::EndPhrase() {
    // Taken before CutOff, which destroys the phrase that points to him.
    const Character& speaker = *phrase->speaker;
    const SpokenLine line = CutOff();
    if (speaker.HasMoreToSay())
        return;
    // A silent line of 3 seconds reports 3, one with a sound reports 0, since its time has passed
    // already.
    if (Dialog* dialog = room.GetStoryPeople() ? room.GetStoryPeople()->FindDialog() : nullptr)
        dialog->OnLineOver(line.sound.IsEmpty() ? line.GetReadingTime() : 0);
}

SpokenLine RoomTalk::CutOff() {
    // Moved out and cleared before anybody is told, so that whatever LetTalk sets off doesn't find
    // the old phrase still there.
    const Phrase ended = std::move(*phrase);
    phrase.reset();
    ended.speaker->LetTalk();
    if (RoomPeople::Person* person = room.people.Find(*ended.speaker); person && person->mouth)
        person->mouth->Stop();
    if (const N5String& after = ended.line.stateAfter; !after.IsEmpty()) {
        if (ended.line.switchAfter == StateSwitch::Later)
            ended.speaker->animations.SetStateLater(after);
        else
            ended.speaker->animations.SetState(after, ended.line.switchAfter == StateSwitch::AtOnce);
    }
    return ended.line.line;
}

void RoomTalk::ShowPicture(float part) const { room.game.vm->GetGlobalTable().Member("blur").Set(part); }

void RoomTalk::Update(float time) {
    sinceTalk = IsTalking() ? 0 : sinceTalk + time;
    if (camera.IsMoving()) {
        const float part = camera.Update(time);
        ShowPicture(room.film.GetCamera() ? 1 : part); // which has an eye of its own
    }
    window.Update(time);
    if (!phrase)
        return;
    if (phrase->stage == Phrase::TakesPose) {
        phrase->patience -= time;
        // Whichever comes first. With pictures of 0.1 seconds, a pose that is never reached delays
        // the voice by about five of them.
        if (phrase->patience <= 0 || phrase->speaker->animations.GetState() == phrase->line.stateBefore)
            StartVoice();
    } else if (phrase->voice->HasEnded()) {
        EndPhrase();
    }
}

// ---- Who is there

void RoomTalk::PlacePerson(Character& character) { room.people.Place(character); }

void RoomTalk::RemovePerson(Character& character) {
    // The phrase and the partner are plain pointers to him, so both have to go before he does. He
    // is removed last, because ending a phrase still looks for his model to stop the mouth.
    if (phrase && phrase->speaker == &character)
        EndPhrase();
    if (partner == &character)
        EndDialog();
    room.people.Remove(character);
}
