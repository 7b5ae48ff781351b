/*
 * Writes the screen into numbered bitmaps, either one that was asked for or one per call while a
 * film is recorded. StartFilmRecording picks a new folder and switches the clock to a fixed step,
 * SavePictures then takes folder and number from the film's state, and StopFilmRecording gives the
 * clock back.
 */
#include "app/pictures.h"

#include "app/game_app.h"
#include "engine/core/string_table.h"
#include "engine/core/text.h"
#include "engine/render/device.h"
#include "objects/scenario.h"
#include "platform/files.h"
#include "platform/log.h"

#include <algorithm>

namespace {

constexpr char Screenshots[] = ".\\screenshots\\", Films[] = ".\\ScreenShots\\"; // the same folder

std::string PictureName(const std::string& folder, int number) {
    return N5String::Format("%sphoto%04d.bmp", folder.c_str(), number).CharPtr();
}

// Takes the first gap and not the number after the last: with photo0000 and photo0002 there, the
// next one is 1. A folder that doesn't exist yet gives 0.
int FirstFreeNumber(const std::string& folder) {
    int number = 0;
    while (FileExists(PictureName(folder, number)))
        ++number;
    return number;
}

// As the player's file manager writes it.
std::string ShowPath(std::string path) {
    // ".\screenshots\photo0003.bmp" becomes "screenshots/photo0003.bmp".
    std::ranges::replace(path, '\\', '/');
    return path.starts_with("./") ? path.substr(2) : path;
}

// Empty when none can be made.
std::string MakeFilmFolder() {
    CreateFolder(Films);
    for (int number = 0;; ++number) {
        const std::string folder = N5String::Format("%sFilm%04d\\", Films, number).CharPtr();
        const FolderResult result = CreateFolder(folder);
        // Only a name already taken leads to the next number. Any other failure ends the search,
        // which would otherwise never stop where nothing can be written.
        if (result != FolderResult::Existed)
            return result == FolderResult::Created ? folder : "";
    }
}

} // namespace

void SavePictures(GameApp& game) {
    // The request is used up even while a film runs; the film's frame then stands for it and the
    // pager stays quiet.
    const bool asked = std::exchange(game.requests.screenshot, false);
    if (!asked && !game.film.active)
        return;
    const std::string folder = game.film.active ? game.film.folder : Screenshots;
    // A film counts on even when a frame can't be written, so a failure leaves a gap in the
    // numbers and later frames keep their places.
    const int number = game.film.active ? game.film.frame++ : FirstFreeNumber(folder);
    CreateFolder(folder);
    const std::string name = PictureName(folder, number);
    const bool saved = SaveScreenBitmap(name.c_str()) == S_OK;
    if (asked && !game.film.active && game.scenario)
        game.scenario->pager.AddAtOnce(saved ? FillIn(Localise("pager_picture_saved"), ShowPath(name))
                                             : Localise("pager_picture_not_saved"));
}

// Each frame of a film lasts equally long in the game, however long it takes to write.
void GameApp::StartFilmRecording() {
    if (film.active)
        return;
    // The folder comes first: if there is none, neither the film nor the clock has been touched.
    film.folder = MakeFilmFolder();
    if (film.folder.empty()) {
        Log("There is no folder for a film below %s", Films);
        return;
    }
    film.active = true;
    film.frame = 0;
    clock.fixedStepMode = true;
    clock.fixedStep = film.frameLength;
}

void GameApp::StopFilmRecording() {
    if (!film.active)
        return;
    film.active = false;
    film.frame = -1;
    clock.fixedStepMode = false;
}
