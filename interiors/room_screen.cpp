/*
 * Plays films from a script's description on one surface of the room's model. The constructor
 * reads them into a list. Update then moves the time on within the current film and derives the
 * frame from it. When the film's length is reached, ChooseNext draws the next film by the weights
 * of the one that ended. Draw turns the frame number into a cut of the texture and hands it to the
 * screen surface.
 */
#include "interiors/room_screen.h"

#include "engine/core/random.h"
#include "engine/script/vm.h"
#include "game/running_game.h"
#include "interiors/room.h"
#include "interiors/screen_surface.h"
#include "world/read_values.h"

#include <algorithm>

namespace {

struct Film {
    N5cHandle description;
    IDirect3DTexture9* texture; // of the room's model
    bool isFilm;
    float frameTime; // seconds
    int stills;      // shown one after the other, when it is no film
    int side;
    // Indexed like the list of films: the second weight belongs to the second film.
    std::vector<float> transitions; // the weight of each film to come next

    int GetFrameCount() const { return side * side; }
    // With a side of 4 and 0.1 seconds a frame, a film lasts 1.6 seconds; three stills of 0.1
    // seconds last 0.3.
    float GetLength() const { return frameTime * static_cast<float>(isFilm ? GetFrameCount() : stills); }
};

class RoomScreen final : public RoomObject {
public:
    RoomScreen(InteriorRoom& room, const N5String& name, const N5cHandle& description);

    void Update() override;
    void Draw(DWORD flags, DrawExtra extra) override;

private:
    IDirect3DTexture9* FindTexture(const N5cHandle& film) const;
    void ChooseNext();
    int PickFrame(const Film& film) const { return RandomNumber() % film.GetFrameCount(); }

    const ScreenSurface screen;
    std::vector<Film> films;
    std::size_t current = 0;
    float time = 0; // seconds in the film
    int frame = 0;
};

RoomScreen::RoomScreen(InteriorRoom& room, const N5String& name, const N5cHandle& description)
    : RoomObject(room, name)
    , screen(room.scene, description.Count() > 2 ? description.ValueAt(2).GetString() : N5String()) {
    int usualSide = 1;
    if (description.Count() > 1)
        TakeValue(description.ValueAt(1), usualSide);
    ReadElements(description.Count() > 0 ? description.ValueAt(0) : N5cHandle(), [&](const N5cHandle& entry,
                                                                                     const N5cHandle&) {
        Film film{entry, FindTexture(entry), FindMember(entry, "type").GetString() == "film", 0, 1, usualSide,
                  {}};
        ReadOptional(entry, "param0", film.frameTime);
        ReadOptional(entry, "param1", film.stills);
        ReadOptional(entry, "dimentions", film.side);
        ReadElements(FindMember(entry, "transitions"), [&](const N5cHandle& weight, const N5cHandle&) {
            film.transitions.push_back(static_cast<float>(weight.GetNumber()));
        });
        // Frame numbers are divided by the side and times by the frame time, so neither may be
        // zero. Missing entries keep the values set above: the usual side, one still, and a frame
        // time that is raised to 0.01 here.
        film.side = std::clamp(film.side, 1, 64);
        film.frameTime = std::max(film.frameTime, 0.01f);
        film.stills = std::max(film.stills, 1);
        films.push_back(std::move(film));
    });
}

IDirect3DTexture9* RoomScreen::FindTexture(const N5cHandle& film) const {
    return room.scene.Textures().GetAs(FindMember(film, "texture").GetString().CharPtr(), 0, 1, "./");
}

void RoomScreen::ChooseNext() {
    const std::vector<float>& weights = films[current].transitions;
    const float chance = RandomFraction();
    float sum = 0;
    std::size_t next = 0;
    // Weights of 0.2, 0.5 and 0.3 with a chance of 0.6 give the sums 0.2 and 0.7, so the second
    // film follows. If no sum exceeds the chance, or there are no weights, the first film does.
    // Weights beyond the number of films are ignored.
    for (std::size_t i = 0; i < std::min(weights.size(), films.size()); ++i)
        if ((sum += weights[i]) > chance) {
            next = i;
            break;
        }
    current = next;
    films[current].texture = FindTexture(films[current].description); // scripts may have changed it
    frame = films[current].isFilm ? 0 : PickFrame(films[current]);
}

void RoomScreen::Update() {
    if (films.empty())
        return;
    const float before = time;
    time += room.game.clock.frameTime;
    if (const float length = films[current].GetLength(); time >= length) {
        // What is left over counts for the next film, but no more than one frame of the old one,
        // so that a long pause doesn't swallow its beginning.
        time = std::min(time - length, films[current].frameTime);
        ChooseNext();
        return;
    }
    const Film& film = films[current];
    // Stills change when the step does: at 2 seconds each, going from 3.9 to 4.1 takes the step
    // from 1 to 2 and picks another frame, which may be the same one again.
    const int step = static_cast<int>(time / film.frameTime);
    if (film.isFilm)
        frame = std::min(step, film.GetFrameCount() - 1);
    else if (step != static_cast<int>(before / film.frameTime))
        frame = PickFrame(film);
}

void RoomScreen::Draw(DWORD flags, DrawExtra) {
    if (flags != 0 || films.empty())
        return;
    const Film& film = films[current];
    const float part = 1 / static_cast<float>(film.side);
    N5mMatrix cut;
    cut.x = {part, 0, 0};
    cut.y = {0, part, 0};
    // The third row shifts the coordinates. Frame 5 of a side of 4 is in column 1 and row 1: it
    // starts at 0.25 across and at 1 - 2 * 0.25 = 0.5.
    cut.z = {static_cast<float>(frame % film.side) * part,
             1 - static_cast<float>(frame / film.side + 1) * part, 1};
    screen.Draw(film.texture, cut);
}

} // namespace

std::unique_ptr<RoomObject> MakeRoomScreen(InteriorRoom& room, const N5String& name,
                                           const N5String& variable) {
    return std::make_unique<RoomScreen>(room, name, FindRoomVariable(room, variable));
}
