/*
 * Plays animations side by side, on the room's model or on one opened for the purpose, until each
 * has finished. Play adds an entry only when its animation could be loaded; Update advances the
 * entries, takes out the finished ones and then posts their events.
 */
#include "interiors/room_animations.h"

#include "engine/script/storage.h"
#include "engine/script/vm.h"
#include "game/running_game.h"
#include "interiors/room.h"

#include <utility>

bool RoomAnimations::Play(const N5String& file, const N5String& model) {
    auto added = std::make_unique<Playing>(file, model);
    if (!model.IsEmpty())
        added->scene.Open(model.CharPtr(), OpenCompressed);
    auto targets = std::make_shared<N5skHash>();
    // Entries are held by pointer, so the address of this scene stays the same when the list grows
    // or shrinks.
    targets->AddScene(model.IsEmpty() ? &room.scene : &added->scene);
    if (!added->animator.Load(file.CharPtr(), std::move(targets)))
        return false;
    playing.push_back(std::move(added));
    return true;
}

void RoomAnimations::Update() {
    std::vector<std::unique_ptr<Playing>> over;
    for (auto& one : playing) {
        one->animator.Advance();
        if (one->animator.IsFinished())
            over.push_back(std::move(one));
    }
    std::erase(playing, nullptr);
    // The list holds no nulls any more when the events go out, and the finished entries live on
    // here while their names are read.
    for (const auto& one : over) {
        const N5cHandle event = MakeEvent("RoomAnimationFinished");
        event.Member("name").Set(one->file);
        event.Member("model").Set(one->model);
        room.game.vm->PostEvent(event);
    }
}

void RoomAnimations::Write(Storage& storage) const {
    const char* separator = "";
    // The exchange gives an empty separator for the first entry and a comma from the second on, so
    // none is left over at the end.
    for (const auto& one : playing)
        storage.WriteText(std::exchange(separator, ", "))
            .WriteText("{ ")
            .WriteQuoted(one->file, '\'', true)
            .WriteText(", ")
            .WriteQuoted(one->model, '\'', true)
            .WriteText(" }");
}

void RoomAnimations::Draw(DWORD flags, DrawExtra extra) const {
    for (const auto& one : playing)
        if (one->scene.firstRoot)
            one->scene.firstRoot->Draw(flags | DrawUnculled, extra);
}
