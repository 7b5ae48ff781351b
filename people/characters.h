#pragma once

#include "engine/script/handle.h"
#include "people/character.h"

#include <deque>
#include <memory>
#include <vector>

class Conference;
class Dialog;
class DirectPhone;
class RunningGame;

// Everybody whom the story of a running game knows, and their talks. The first is the player himself: others
// call him by his phone, the game's PlayerClient.
class CharactersEnum {
public:
    explicit CharactersEnum(RunningGame& game);
    ~CharactersEnum();

    std::size_t GetCount() const { return people.size(); }
    Character& At(std::size_t index) const { return *people[index]; }
    Character& GetPlayer() const { return *people[0]; }
    Character* Find(std::string_view name) const; // letter case counts, as for phones
    Character* FindByPhone(std::string_view phone) const;
    Character* FindOwner(const Client* phone) const;

    Character& Add(const N5String& name); // or the one who is there already
    void Remove(Character& character);    // everybody but the player
    void KeepAway(const N5String& name);  // a saved game forgets whom its scripts make by this name

    void Update(float time); // seconds since the last frame

    // ---- Talks with the player, one at a time

    Dialog* FindDialog() const { return dialog.get(); }
    void OnConnected(Character& character); // begins his dialog if he has one

    // Calls in which people say one thing after the other: see Conference. One begins when those before it
    // have ended.
    void StartConference(std::unique_ptr<Conference> conference);
    bool IsConferencePlaying() const { return !conferences.empty(); }
    void EndConferences();

    // The room in which all of them talk from now on; null when the player leaves it.
    void SetRoom(DirectPhone* newRoom);
    DirectPhone* GetRoom() const { return room; }

    void Store(Storage& storage) const;      // everybody
    void StoreTalks(Storage& storage) const; // what the saved game interrupts

    RunningGame& game;

private:
    std::vector<std::unique_ptr<Character>> people;
    std::vector<N5String> removed; // who is kept away
    std::unique_ptr<Dialog> dialog;
    std::deque<std::unique_ptr<Conference>> conferences;
    DirectPhone* room = nullptr;
};
