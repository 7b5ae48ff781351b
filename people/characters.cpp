/*
 * Owns the people of a story and passes the frame's time to them, to the one dialog that may run
 * with the player, and to a queue of conferences. OnConnected makes the dialog for a character on
 * the player's line; Update drives it and drops it once it is over. Only the conference at the
 * front gets time, and the next moves up when that one has ended. The player is made first and
 * stays at index 0, on which GetPlayer and Remove rely.
 */
#include "people/characters.h"

#include "engine/core/ini_cache.h"
#include "engine/script/storage.h"
#include "game/running_game.h"
#include "people/conference.h"
#include "people/dialog.h"
#include "people/direct_phone.h"
#include "people/phone.h"

#include <algorithm>

namespace {

// In a session players have names of their own.
N5String FindPlayerName(const RunningGame& game) {
    int isMultiplayer = 0;
    std::string name;
    IniGetInt(isMultiplayer, game.settingsPath, "Multiplayer", "Multiplayer");
    if (isMultiplayer)
        IniGetString(name, game.settingsPath, "Multiplayer", "PlayerName");
    return name.empty() ? "Player" : N5String(name);
}

} // namespace

CharactersEnum::CharactersEnum(RunningGame& game)
    : game(game) {
    Character& player = *people.emplace_back(std::make_unique<Character>(*this, FindPlayerName(game)));
    std::string phone(player.persona.name);
    // His phone is his name with ASCII letters in capitals: "Player" gets "PLAYER".
    std::ranges::transform(phone, phone.begin(),
                           [](char c) { return c >= 'a' && c <= 'z' ? char(c - 'a' + 'A') : c; });
    player.persona.phone = phone;
}

CharactersEnum::~CharactersEnum() = default;

// ---- Who is who

Character* CharactersEnum::Find(std::string_view name) const {
    const auto found =
        std::ranges::find_if(people, [&](const auto& one) { return one->persona.name == name; });
    return found == people.end() ? nullptr : found->get();
}

Character* CharactersEnum::FindByPhone(std::string_view phone) const {
    // An empty number matches nobody, or the first person without a phone would be found.
    const auto found = std::ranges::find_if(
        people, [&](const auto& one) { return !phone.empty() && one->persona.phone == phone; });
    return found == people.end() ? nullptr : found->get();
}

Character* CharactersEnum::FindOwner(const Client* phone) const {
    // The player is called by the game's phone, which is a client apart from his Character, so it
    // has to be mapped to him here.
    if (phone && phone == game.phone.get())
        return &GetPlayer();
    const auto found = std::ranges::find_if(people, [&](const auto& one) { return one.get() == phone; });
    return found == people.end() ? nullptr : found->get();
}

Character& CharactersEnum::Add(const N5String& name) {
    if (Character* known = Find(name))
        return *known;
    std::erase(removed, name);
    // People lie behind pointers, so references to them stay good when the vector grows.
    Character& added = *people.emplace_back(std::make_unique<Character>(*this, name));
    if (game.exchange)
        game.exchange->AddClient(added);
    return added;
}

void CharactersEnum::Remove(Character& character) {
    const auto found = std::ranges::find(people, &character, &std::unique_ptr<Character>::get);
    if (found == people.end() || found == people.begin())
        return;
    if (room)
        room->RemovePerson(character);
    if (game.phone)
        game.phone->RemoveFromPhoneBook(character.persona.phone);
    const std::unique_ptr<Character> last = std::move(*found); // who hears of his end finds him no more
    people.erase(found);
    // After the erase, since KeepAway ignores a name that Find still knows. The name itself lives
    // in `last` until this method returns.
    KeepAway(last->persona.name);
}

void CharactersEnum::KeepAway(const N5String& name) {
    // In alphabetical order: a loaded game hears of them in another one.
    const auto place = std::ranges::lower_bound(removed, name.View(), {}, &N5String::View);
    if (!Find(name) && (place == removed.end() || *place != name))
        removed.insert(place, name);
}

// ---- Talks

void CharactersEnum::Update(float time) {
    // By index, since iterators would be lost if somebody were added during an update.
    for (std::size_t i = 0; i < people.size(); ++i)
        people[i]->Update(time);
    if (dialog) {
        dialog->Update(time);
        if (dialog->IsOver()) {
            Character* const next = game.phone ? game.phone->GetPartner() : nullptr;
            // Asked before the reset, as IsOf needs the old dialog. OnConnected has to come after
            // it, as it makes no dialog while there is one.
            const bool hasWaited = next && next->IsTalking() && !dialog->IsOf(*next);
            dialog.reset();
            if (hasWaited) // since he took the line from the other one
                OnConnected(*next);
        }
    }
    if (!conferences.empty()) {
        conferences.front()->Update(time);
        if (conferences.front()->IsOver())
            conferences.pop_front();
    }
}

void CharactersEnum::OnConnected(Character& character) {
    // Somebody who calls for the front conference says its line there and doesn't begin his own
    // dialog.
    const bool isAnnounced = !room && !conferences.empty() && conferences.front()->IsCalling(character);
    if (!dialog && character.HasDialog() && !isAnnounced && character.GetPartner() == &GetPlayer())
        dialog = std::make_unique<Dialog>(*this, character);
}

void CharactersEnum::StartConference(std::unique_ptr<Conference> conference) {
    // Without a phone the conference is dropped, and its event never comes.
    if (!game.phone)
        return;
    conferences.push_back(std::move(conference));
    if (conferences.size() == 1)
        conferences.front()->Update(0); // it calls before others do
}

void CharactersEnum::EndConferences() {
    for (; !conferences.empty(); conferences.pop_front())
        conferences.front()->End();
}

void CharactersEnum::SetRoom(DirectPhone* newRoom) {
    // All talks end while `room` is still the old one: Dialog::End closes the room's side only if
    // the two match.
    EndConferences();
    if (dialog)
        dialog->End();
    if (game.phone)
        game.phone->HangUp();
    room = newRoom;
}

// ---- Saved games

void CharactersEnum::Store(Storage& storage) const {
    for (const auto& character : people)
        character->Store(storage);
    for (const N5String& name : removed)
        if (!Find(name)) // somebody may have taken the name since
            storage.WriteText("scenario.deleteCharacter(").WriteQuoted(name, '\'', true).WriteText(");\n");
    if (game.phone)
        game.phone->StorePhoneBook(storage);
}

// Who is on the line calls first, or another one would take it.
void CharactersEnum::StoreTalks(Storage& storage) const {
    const Character* const partner = game.phone ? game.phone->GetPartner() : nullptr;
    const auto isInConference = [&](const Character& character) {
        return !conferences.empty() && conferences.front()->IsCalling(character);
    };
    const auto storeConferences = [&] {
        for (const auto& conference : conferences)
            conference->Store(storage);
    };
    // With A on the line for himself the order is A, the others, the conferences. If nobody is on
    // the line, or A calls for the front conference, the conferences come first and A isn't stored
    // on his own.
    const bool conferencesFirst = !partner || isInConference(*partner);
    if (conferencesFirst)
        storeConferences();
    else
        partner->StoreCall(storage);
    for (const auto& character : people)
        if (character.get() != partner && !isInConference(*character))
            character->StoreCall(storage);
    if (!conferencesFirst)
        storeConferences();
}
