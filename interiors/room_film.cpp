/*
 * Plays an animation over the people and things of a room, if wanted with a camera, a sound and
 * timed texts. Play gathers the targets and loads everything; from then on Apply moves the film
 * before each picture, and Update restarts or ends it afterwards. The animator is the mark of a
 * playing film: without it both do nothing. Stop drops all but the reel, which Finish still needs
 * for the name in its event.
 */
#include "interiors/room_film.h"

#include "engine/core/string_table.h"
#include "engine/script/storage.h"
#include "engine/script/vm.h"
#include "game/running_game.h"
#include "interiors/room.h"
#include "objects/scenario.h"
#include "platform/bytes.h"
#include "platform/files.h"
#include "world/read_values.h"

#include <cstring>
#include <utility>

// ---- Beginning

void RoomFilm::Play(const Reel& newReel) {
    Stop();
    reel = newReel;
    auto targets = std::make_shared<N5skHash>();
    room.people.PrepareForFilm(*targets);
    for (std::size_t i = 0; i < room.objects.GetCount(); ++i)
        if (N5tScene* scene = room.objects[i].GetAnimatedScene())
            targets->AddScene(scene);
    // If the model can't be opened, camera stays null, as Stop left it, and the film runs with the
    // player's eye.
    if (!reel.cameraModel.IsEmpty() && cameraScene.Open(reel.cameraModel.CharPtr())) {
        targets->AddScene(&cameraScene);
        camera = !reel.cameraName.IsEmpty()   ? cameraScene.FindView(reel.cameraName.CharPtr())
                 : !cameraScene.views.empty() ? cameraScene.views[0].get()
                                              : nullptr;
    }
    auto loaded = std::make_unique<N5skAnimator>("anim", 0);
    // The animator is still null here, so Finish only posts the event and restarts the people; no
    // sound has begun.
    if (!loaded->Load(reel.animation.CharPtr(), std::move(targets)))
        return Finish();
    animator = std::move(loaded);
    texts = ReadTexts(reel.animation);
    if (reel.sound.IsEmpty())
        return;
    sound = std::make_unique<N5sSoundBuffer>(SoundParameters{std::string(reel.sound), SOUND_SPEECH, 0});
    sound->Play();
}

// Beside the film, with the ending "tlt": texts and the seconds at which they are shown.
std::vector<RoomFilm::Text> RoomFilm::ReadTexts(const N5String& film) {
    // The last three characters of the film's name are replaced: "talk.abc" leads to "talk.tlt".
    constexpr std::uint32_t most = 128, longest = 511;
    std::vector<Text> found;
    if (film.Length() <= 3)
        return found;
    const std::optional<std::string> bytes =
        ReadWholeFile(std::string(film.Substring(0, film.Length() - 3)) + "tlt");
    if (!bytes)
        return found;
    ByteReader reader(*bytes);
    reader.Skip(4);
    const std::uint32_t count = std::min(reader.UInt32(), most);
    for (std::uint32_t i = 0; i < count; ++i) {
        Text text{};
        if (const auto time = reader.Take(sizeof text.time); time.size() == sizeof text.time)
            std::memcpy(&text.time, time.data(), sizeof text.time);
        // All letters are taken even when the id is cut to 511, so that the next text is read from
        // its true beginning.
        const auto letters = reader.Take(reader.UInt32());
        // A file that breaks off keeps the texts read before the break.
        if (reader.Overrun())
            break;
        text.id = std::string_view(reinterpret_cast<const char*>(letters.data()),
                                   std::min<std::size_t>(letters.size(), longest));
        found.push_back(std::move(text));
    }
    return found;
}

// ---- In saved games

void RoomFilm::Write(Storage& storage) const {
    if (!IsPlaying() || !reel.loops)
        return;
    const char* separator = "";
    for (const N5String* text :
         {&reel.animation, &reel.cameraModel, &reel.cameraName, &reel.sound, &reel.name})
        storage.WriteText(std::exchange(separator, ", ")).WriteQuoted(*text, '\'', true);
}

// Expects the five texts in the order in which Write puts them; with any other count no film
// begins.
void RoomFilm::GoOn(const N5cHandle& saved) {
    TArray<N5String> parts;
    ReadList(saved, parts);
    if (parts.Count() == 5)
        Play({parts[0], parts[1], parts[2], parts[3], parts[4], true});
}

// ---- The end

void RoomFilm::Stop() {
    // The animator goes before cameraScene, which is among its targets, and camera points into
    // that scene too.
    animator.reset();
    sound.reset();
    texts.clear();
    camera = nullptr;
    cameraScene.Clear();
}

void RoomFilm::Finish() {
    Stop();
    const N5cHandle event = MakeEvent("RoomFilmFinished");
    if (!reel.name.IsEmpty())
        event.Member("name").Set(reel.name);
    room.game.vm->PostEvent(event);
    room.people.RestartAnimations();
}

void RoomFilm::SetTime(float seconds) {
    if (sound)
        sound->SetPosition(seconds);
}

// ---- A frame

void RoomFilm::Update() {
    if (!IsPlaying() || !animator->IsFinished())
        return;
    if (!reel.loops)
        return Finish();
    animator->Restart();
    if (sound)
        sound->SetPosition(0);
}

void RoomFilm::Apply() {
    if (!IsPlaying())
        return;
    // Texts appear only while the film follows its sound. One for second 2.5 waits at position 2.5
    // and goes to the pager at 2.6. It is then erased, even without a scenario, and a loop doesn't
    // bring it back.
    const bool followsSound = sound && sound->IsPlaying() && !room.game.film.recordsMission;
    const float position = followsSound ? sound->GetPosition() : 0;
    animator->SetFixedTime(followsSound ? position : -1);
    animator->Advance();
    std::erase_if(texts, [&](const Text& text) {
        if (!followsSound || text.time >= static_cast<double>(position))
            return false;
        if (room.game.scenario)
            room.game.scenario->pager.Add(Localise(text.id));
        return true;
    });
}
