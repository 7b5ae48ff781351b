#pragma once

#include "engine/core/text.h"
#include "people/phrases.h"

class Character;

// How somebody changes from one state of his animations to another.
enum class StateSwitch { WhenReady, AtOnce, Later };

// A line of a dialog as a room plays it.
struct RoomLine {
    SpokenLine line;
    N5String stateBefore{}, stateAfter{}; // of the speaker's animations; may be empty
    StateSwitch switchBefore = StateSwitch::WhenReady, switchAfter = StateSwitch::WhenReady;
};

// A room in which people talk face to face. While the player is in it, whatever is said goes through it
// instead of the phone exchange: CharactersEnum::SetRoom.
//
// To begin a talk a room calls Character::OnRing with the player's phone; the character answers through
// PickUp, which tells him that he is connected: Character::OnConnected begins his dialog.
class DirectPhone {
public:
    virtual ~DirectPhone() = default;

    virtual void TalkTo(Character& character) = 0; // as if the player had clicked him
    virtual void PickUp(Character& character) = 0;
    virtual void ShowText(const N5String& /*text*/) {}

    // ---- A dialog

    virtual void BeginDialog(Character& /*character*/) {}
    // When a sound is over, or cut off, the room calls Character::LetTalk, and when nobody speaks any more
    // Dialog::OnLineOver; for a line without a sound it needn't.
    virtual void Speak(Character& speaker, const RoomLine& line) = 0;
    virtual void ClearAnswers() = 0;
    virtual void AddAnswer(const N5String& text) = 0; // if it is chosen: Dialog::SelectAnswer
    virtual void EndDialog() {}

    // ---- Who is there

    virtual void PlacePerson(Character& /*character*/) {} // his location has changed: he comes or goes
    virtual void RemovePerson(Character& /*character*/) {}
};
