#pragma once

#include "people/answer_digits.h"
#include "people/phone_exchange.h"
#include "people/phrases.h"
#include "people/voice.h"

#include <memory>
#include <vector>

class Character;
class CharactersEnum;
class RunningGame;
class Storage;

// The player's phone. It rings, and picks up by itself when the player doesn't; voices that come are heard,
// and their ends are told to who spoke. The displays read calls from here.
class PlayerClient : public Client {
public:
    PlayerClient(RunningGame& game, CharactersEnum& people);

    std::string_view GetPhoneName() const override; // the player's
    virtual void Update();                          // once a frame

    // ---- What the player does. Client::Call calls somebody.

    void HangUp() override;
    void SelectAnswer(std::size_t index);
    // From 1 on they choose an answer, 0 hangs up. False when there is nothing to do.
    bool TakeDigit(int digit);
    void TakeKey(); // the one for all: picks up, or passes over what is being said, or gives up a call

    // ---- What there is to be seen: GetLine, GetConversation and

    N5String GetPartnerName() const;
    const std::vector<N5String>& GetAnswers() const { return answers; } // from which the player can choose
    // At once, unless the player has just pressed a key for something else.
    bool MayBeAnswered() const;
    int GetDigit(std::size_t answer) const { return digits.GetDigit(answer); } // 0: too many
    std::vector<std::size_t> SortAnswers() const { return digits.SortAnswers(); }
    bool IsBusy() const { return busy; }
    bool OnlyListens() const; // to what others say to each other, which goes on by itself
    bool HasJustEnded() const { return GetLine() == Line::Idle && sinceCall < 1.5f; } // a call
    const N5String& GetVoiceFile() const { return voiceFile; } // of who is heard now; else empty
    Character* GetPartner() const;
    bool videoCall = false; // the cockpit shows the one who speaks
    void EndVideoCall();

    // ---- The phone book: phone names in the order in which they were added

    void AddToPhoneBook(const N5String& phone);
    void RemoveFromPhoneBook(const N5String& phone);
    const std::vector<N5String>& GetPhoneBook() const { return phoneBook; }
    void StorePhoneBook(Storage& storage) const;

    void SayInDialog(const SpokenLine& line); // the player's own part; the dialog hears of its end
    void OfferAnswers(const std::vector<N5String>& texts);

    void OnCallResult(CallResult result) override;
    void OnConnected() override;
    void OnHangUp() override;
    void OnRing(Client& caller) override;
    void OnRingEnd() override;
    void OnMessage(std::string_view text) override;
    void OnVoiceMessage(std::string_view file) override;

private:
    void ForgetAnswers();
    void StopVoice();
    void EndVoice();
    void GiveUpInTime(float time);

    RunningGame& game;
    CharactersEnum& people;
    std::vector<N5String> phoneBook;
    std::vector<N5String> answers;
    AnswerDigits digits;
    float sinceOffer = 0, sinceKey = 100; // seconds

    std::unique_ptr<N5sSoundBuffer> ringTone, busyTone, dialTone; // null without a sound system
    std::unique_ptr<Voice> voice;
    N5String voiceFile;
    bool isOwnVoice = false;
    bool busy = false;
    float untilPickUp = 0;      // seconds, while it rings
    float untilRing = 0;        // seconds until the tone comes again
    float inVain = 0;           // seconds for which nobody has answered
    float sinceVideoCall = 100; // seconds
    float sinceCall = 100;      // seconds
};
