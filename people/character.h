#pragma once

#include "engine/core/weak.h"
#include "people/complex_animation.h"
#include "people/persona.h"
#include "people/phone_exchange.h"
#include "people/phrases.h"

#include <deque>
#include <span>

class Character;
class CharactersEnum;
class DirectPhone;

// Somebody as scripts hold him: events carry such values. The scripts' library sets it.
inline N5cHandle (*characterValueMaker)(Character& character) = nullptr;

// Somebody whom the story knows. He stands in rooms, has a phone, and talks: by himself, in phrases that
// scripts ask for, or in a dialog with the player.
//
// Outside of rooms his lines go over the phone. One with a sound holds back those behind it until the other
// side has heard it.
class Character : public Client, public WeakTarget {
public:
    Character(CharactersEnum& people, const N5String& name);
    ~Character() override;

    Persona persona;
    bool SetProperty(const N5String& property, const N5cHandle& value); // of the persona; false without it

    ComplexAnimation animations; // moved by the room in which he is
    Phrases phrases;
    N5cHandle holoModels, holoAnimations, emblems; // as scripts gave them; may be empty
    N5String GetHoloModel() const { return GetHoloEntry(holoModels); }
    N5String GetHoloAnimation() const { return GetHoloEntry(holoAnimations); }

    // ---- His dialog: a table, or the name of the global variable that holds it, or will

    void SetDialog(const N5cHandle& value); // 0 for none
    const N5cHandle& GetDialog() const { return dialog; }
    const N5String& GetDialogName() const { return dialogName; }
    bool HasDialog() const { return bool(dialog); }
    void NoteMissingDialog() const; // to be called where it would be heard

    // ---- Calls

    void Dial(const Character& other);
    void DialAndTrack(Character& other); // again and again until he answers
    void ClearTrackedPartner() { tracked = {}; }
    void EndTalk();
    // A call without a dialog goes on at once, with what was still to be said, so the script that leads it
    // can.
    void ResumeCall(Character& other, std::deque<SpokenLine> unsaid);

    CharactersEnum& GetPeople() const { return people; }
    DirectPhone* GetRoom() const; // where everybody talks; null outside
    Character* GetPartner() const;
    bool IsTalking() const { return talking; }
    bool CanTalk() const { return canTalk; } // nothing of his is being heard
    bool HasMoreToSay() const { return !lines.empty(); }
    void LetTalk() { canTalk = talking; }

    // ---- Lines

    void SayPhrase(const N5String& key, std::span<const N5String> parameters);
    void SayNext(SpokenLine line);
    void Speak(const SpokenLine& line); // at once

    void Update(float time);
    void Store(Storage& storage) const;
    void StoreCall(Storage& storage) const; // whom he is calling, after everybody is there again

    std::string_view GetPhoneName() const override { return persona.phone; }
    void PickUp() override;
    void HangUp() override;
    void OnCallResult(CallResult result) override;
    void OnConnected() override;
    void OnHangUp() override;
    void OnRing(Client& caller) override;
    void OnVoiceMessage(std::string_view file) override;

private:
    N5cHandle FindDialog() const; // by its name
    bool StoreResumedCall(Storage& storage) const;
    N5String GetHoloEntry(const N5cHandle& list) const;

    CharactersEnum& people;
    N5cHandle dialog;
    N5String dialogName;
    std::deque<SpokenLine> lines;
    SpokenLine last; // of this call, which may still be heard or read
    WeakReference<Character> tracked;
    float untilDial = 0; // seconds, for the tracked one
    float untilLine = 0; // seconds: what he has said in a room is being read
    bool talking = false, canTalk = false;
};
