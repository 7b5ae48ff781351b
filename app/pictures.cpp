#include "app/pictures.h"

#include "app/game_app.h"
#include "engine/render/device.h"
#include "platform/files.h"

#include <cstdio>

namespace {

std::string PictureName(const std::string& folder, int number) {
    char name[32];
    std::snprintf(name, sizeof name, "photo%04d.bmp", number);
    return folder + name;
}

int FirstFreeNumber(const std::string& folder) {
    int number = 0;
    while (FileExists(PictureName(folder, number)))
        ++number;
    return number;
}

} // namespace

void SavePictures(GameApp& game) {
    const bool asked = std::exchange(game.requests.screenshot, false);
    if (!asked && !game.film.active)
        return;
    const std::string folder = game.film.active ? game.film.folder : ".\\screenshots\\";
    const int number = game.film.active ? game.film.frame++ : FirstFreeNumber(folder);
    CreateFolder(folder);
    SaveScreenBitmap(PictureName(folder, number).c_str());
}
