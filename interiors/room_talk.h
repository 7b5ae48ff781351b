#pragma once

#include "interiors/talk_camera.h"
#include "interiors/talk_window.h"
#include "people/direct_phone.h"
#include "people/voice.h"

#include <memory>
#include <optional>

class InteriorRoom;

// How people talk in a room: who speaks is shown, heard and read, moves as he should, and waits for the
// player's answer. Whatever is missing (his model, his voice, a state of his animations) is left out.
class RoomTalk final : public DirectPhone {
public:
    explicit RoomTalk(InteriorRoom& room);
    ~RoomTalk() override;

    bool IsTalking() const { return partner != nullptr; }
    bool HasJustTalked() const { return sinceTalk < 1.5f; } // a key may have been meant as an answer
    void TakeDigit(int digit); // from 1 on: chooses the answer that it stands for
    void ChooseAnswer();       // the one that was clicked
    void PassLine();           // on to its next page, or to what is said next
    void Skip();               // to the next choice
    void Leave();              // without a word
    bool IsCameraMoving() const { return camera.IsMoving(); }
    std::optional<N5mVector> GetWayToSpeaker() const; // from the eye to the head that was looked at last

    void Update(float time);

    // ---- For the people

    void TalkTo(Character& character) override;
    void PickUp(Character& character) override;
    void ShowText(const N5String& text) override;
    void BeginDialog(Character& character) override;
    void Speak(Character& speaker, const RoomLine& line) override;
    void ClearAnswers() override { window.ClearAnswers(); }
    void AddAnswer(const N5String& text) override { window.AddAnswer(text); }
    void EndDialog() override;
    void PlacePerson(Character& character) override;
    void RemovePerson(Character& character) override;

private:
    // A line that is being spoken.
    struct Phrase {
        Character* speaker;
        RoomLine line;
        enum Stage { TakesPose, IsHeard } stage;
        float patience; // seconds to wait for the pose
        std::unique_ptr<Voice> voice{};
    };
    void SelectAnswer(int index);
    void StartVoice();
    void EndPhrase();
    SpokenLine CutOff(); // without a word to the dialog
    void ShowPicture(float part) const;
    void LookAt(Character& character);
    bool IsPlayer(const Character& character) const;
    N5String GetShownName(const Character& character) const;

    InteriorRoom& room;
    TalkCamera camera;
    TalkWindow window;
    Character* partner = nullptr;  // in the dialog
    float sinceTalk = 10;          // seconds
    WeakReference<Character> seen; // who is looked at
    std::optional<Phrase> phrase;
    struct Pose {
        WeakReference<Character> who;
        N5String before;
    };
    std::vector<Pose> speakers; // who stand as such until the dialog ends
};
