/*
 * Runs the player's end of phone calls: tones, voices, answers and the phone book. The exchange
 * changes the line and reports it through the On... methods, while Update counts the seconds that
 * decide when to ring, pick up or give up. Input arrives through TakeDigit and TakeKey and goes to
 * the dialog if there is one, otherwise to the line. A voice that ends by itself is reported to
 * the dialog or the peer; one that is stopped is not.
 */
#include "people/phone.h"

#include "engine/core/ini_cache.h"
#include "engine/script/storage.h"
#include "engine/sound/sound_system.h"
#include "game/input/action_bindings.h"
#include "game/running_game.h"
#include "objects/flight/dynamic_ship.h"
#include "people/characters.h"
#include "people/dialog.h"

#include <algorithm>

namespace {

// Tones are null without a sound system, so Begin and End both accept that.
void Begin(N5sSoundBuffer* tone, bool loop) {
    if (!tone)
        return;
    tone->Rewind();
    tone->Play(loop);
}

void End(N5sSoundBuffer* tone) {
    if (tone && tone->IsPlaying())
        tone->Stop();
}

} // namespace

PlayerClient::PlayerClient(RunningGame& game, CharactersEnum& people)
    : game(game)
    , people(people) {
    if (!N5sSystem::Get())
        return;
    const std::string folder = IniGetText(game.settingsPath, "Phone", "PathToSounds", "Sound\\Phone");
    const auto load = [&](const char* file) {
        return std::make_unique<N5sSoundBuffer>(SoundParameters{folder + file, SOUND_EFFECTS, SOUND_ECHO});
    };
    ringTone = load("\\ringin.wav");
    busyTone = load("\\busy_01.wav");
    dialTone = load("\\Horn_00.wav");
}

std::string_view PlayerClient::GetPhoneName() const { return people.GetPlayer().GetPhoneName(); }

void PlayerClient::Update() {
    const float time = game.clock.frameTime;
    sinceVideoCall = videoCall ? 0 : sinceVideoCall + time;
    // Counts only while the line is idle, so it tells how long ago the last call ended.
    sinceCall = GetLine() == Line::Idle ? sinceCall + time : 0;
    sinceOffer += time;
    sinceKey += time;
    if (voice && voice->HasEnded())
        EndVoice();
    GiveUpInTime(time);
    // Asked afresh, since giving up above may have changed the line.
    if (GetLine() != Line::Called)
        return;
    untilRing -= time;
    if (untilRing <= 0) {
        constexpr float pause = 5;
        // The pause follows the tone: one of 2 seconds would come every 7. OnRing sets the wait to
        // 0, so the first tone starts with the next update.
        untilRing = pause + (ringTone ? ringTone->GetLength() : 0);
        Begin(ringTone.get(), false);
    }
    untilPickUp -= time;
    if (untilPickUp <= 0)
        PickUp();
}

// Somebody who is called and doesn't want to talk says nothing.
void PlayerClient::GiveUpInTime(float time) {
    constexpr float patience = 6; // seconds
    // A callee who refuses drops his peer while the caller's line stays at Calling. The peer no
    // longer pointing back is therefore the only sign of a refusal.
    const bool isRefused = GetLine() == Line::Calling && GetPeer()->GetPeer() != this;
    inVain = isRefused || busy ? inVain + time : 0;
    if (inVain > patience)
        HangUp();
}

// ---- The player

void PlayerClient::HangUp() {
    Client::HangUp();
    // The exchange tells only the other side that ringing is over, so a call refused here has to
    // silence its own tone.
    OnRingEnd();
}

void PlayerClient::SelectAnswer(std::size_t index) {
    Dialog* const dialog = people.FindDialog();
    if (index >= answers.size())
        return;
    digits.OnChosen(index);
    sinceKey = 0;
    if (dialog) {
        dialog->SelectAnswer(static_cast<int>(index));
    } else { // a script offered them
        // A copy, because the next line empties the list that holds the text.
        const N5String text = answers[index];
        OfferAnswers({});
        Say(text);
    }
}

bool PlayerClient::TakeDigit(int digit) {
    if (digit == 0 && GetLine() != Line::Idle) {
        HangUp();
        return true;
    }
    const int answer = digits.FindAnswer(digit);
    // A digit without an answer works like the one key while the dialog may be interrupted.
    if (const Dialog* dialog = people.FindDialog();
        answer < 0 && dialog && GetLine() == Line::Connected && dialog->MayBeInterrupted()) {
        TakeKey(); // the answers come at once
        return true;
    }
    if (answer < 0)
        return false;
    // The digit of an answer counts as used even when it comes too early, so it does nothing else
    // either.
    if (MayBeAnswered())
        SelectAnswer(static_cast<std::size_t>(answer));
    return true;
}

bool PlayerClient::MayBeAnswered() const {
    constexpr float glimpse = 0.1f; // seconds: nobody reads sooner
    return !answers.empty() && sinceOffer > glimpse && sinceKey > Dialog::Reaction;
}

void PlayerClient::OfferAnswers(const std::vector<N5String>& texts) {
    answers = texts;
    sinceOffer = 0;
    const std::size_t keys = game.actionBindings ? game.actionBindings->FindFreeDigits().size() : 10;
    // Ten free digits leave nine for answers. With none free, the maximum keeps the unsigned
    // subtraction at 0 instead of wrapping round.
    digits.Offer(answers, std::max<std::size_t>(keys, 1) - 1); // the last one hangs up
}

void PlayerClient::ForgetAnswers() {
    OfferAnswers({});
    digits.Forget();
}

void PlayerClient::TakeKey() {
    sinceKey = 0;
    Dialog* const dialog = people.FindDialog();
    if (GetLine() == Line::Called) {
        PickUp();
    } else if (GetLine() == Line::Connected && dialog) {
        if (dialog->IsWaitingForAnswer())
            return;
        // Stopped without a report, so the dialog moves on once, through Skip, and a voice that
        // Skip may start isn't cut off.
        StopVoice();
        dialog->Skip();
    } else if (GetLine() != Line::Idle || busy) {
        HangUp();
    }
}

bool PlayerClient::OnlyListens() const { return people.IsConferencePlaying(); }

Character* PlayerClient::GetPartner() const { return people.FindOwner(GetPeer()); }

N5String PlayerClient::GetPartnerName() const {
    const Character* const partner = GetPartner();
    // Falls back step by step: full name, script name, and for a peer without a character his
    // phone name.
    if (!partner)
        return GetPeer() ? N5String(GetPeer()->GetPhoneName()) : N5String();
    const Persona& persona = partner->persona;
    const N5String full = persona.firstName + (persona.lastName.IsEmpty() ? "" : " ") + persona.lastName;
    return full.IsEmpty() ? persona.name : full;
}

// ---- The phone book

void PlayerClient::AddToPhoneBook(const N5String& phone) {
    if (std::ranges::find(phoneBook, phone) == phoneBook.end())
        phoneBook.push_back(phone);
}

void PlayerClient::RemoveFromPhoneBook(const N5String& phone) { std::erase(phoneBook, phone); }

void PlayerClient::StorePhoneBook(Storage& storage) const {
    for (const N5String& phone : phoneBook)
        storage.WriteText("scenario.addToPhoneBook(").WriteQuoted(phone, '\'', true).WriteText(");\n");
}

// ---- Calls

void PlayerClient::OnCallResult(CallResult result) {
    // Ends the tone of an earlier attempt. NobodyThere starts no new one.
    End(busyTone.get());
    inVain = 0;
    busy = result == Busy;
    if (result == Dialled)
        Begin(dialTone.get(), true);
    else if (busy)
        Begin(busyTone.get(), true);
}

void PlayerClient::OnRing(Client&) {
    // The refused caller isn't told and goes on waiting.
    if (const DynamicShip* ship = game.GetPlayer(); ship && ship->IsLost())
        return HangUp();
    End(busyTone.get()); // and with it the patience for that
    busy = false;
    constexpr float longest = 1.5f, afterVideoCall = 5; // seconds
    untilPickUp = longest;
    untilRing = 0;
    // Within 5 seconds of a video call, or during one, the phone picks up at once instead of after
    // 1.5 seconds.
    if (sinceVideoCall < afterVideoCall || videoCall)
        PickUp();
}

void PlayerClient::OnRingEnd() { End(ringTone.get()); }

void PlayerClient::OnConnected() {
    End(dialTone.get());
    StopVoice(); // the last words of who was on the line before
    ForgetAnswers();
}

void PlayerClient::OnHangUp() {
    End(dialTone.get());
    End(busyTone.get());
    StopVoice();
    ForgetConversation(); // the next call doesn't begin with its end
    ForgetAnswers();
    busy = false;
    // Comes last, when nothing of the old call is left in this object.
    game.OnCallEnded();
}

// Somebody who says something and hangs up at once is heard, but nobody reads it before the next call.
void PlayerClient::OnMessage(std::string_view text) {
    // Text still queued when the peer hangs up arrives on an idle line and is dropped here.
    // OnVoiceMessage has no such check, so his voice plays.
    if (GetLine() == Line::Connected)
        Client::OnMessage(text);
}

// The last line may have been the player's own, with nobody on the phone any more.
void PlayerClient::EndVideoCall() {
    videoCall = false;
    if (GetLine() == Line::Idle)
        ForgetConversation();
}

// ---- Voices

void PlayerClient::StopVoice() {
    voice.reset();
    voiceFile = "";
}

void PlayerClient::OnVoiceMessage(std::string_view file) {
    // An empty name only reports that a voice was heard to its end, which the player's phone has
    // no use for.
    if (file.empty())
        return;
    voice = std::make_unique<Voice>(FindVoiceFile(file));
    voiceFile = file;
    isOwnVoice = false;
}

void PlayerClient::SayInDialog(const SpokenLine& line) {
    if (!line.text.IsEmpty())
        Say(line.text);
    if (line.sound.IsEmpty())
        return;
    voice = std::make_unique<Voice>(FindVoiceFile(line.sound));
    isOwnVoice = true;
}

void PlayerClient::EndVoice() {
    // Cleared before anybody is told, because the dialog may start its next line from OnLineOver.
    // StopVoice leaves isOwnVoice alone, so it still tells whose voice this was.
    StopVoice();
    if (!isOwnVoice)
        SendVoice("");
    else if (Dialog* dialog = people.FindDialog())
        dialog->OnLineOver();
}
