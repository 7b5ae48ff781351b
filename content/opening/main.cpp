/*
 * Paints the sky once and makes from it the icon, two still pictures and three films in the game's
 * Resources folder. The first exception ends the run with 1, and files finished before it stay; a
 * wrong number of arguments gives 2.
 */
#include "content/opening/opening.h"

#include <cstdio>

int main(int count, char** words) {
    if (count != 3) {
        std::fputs("usage: make_opening CONTENT_FOLDER GAME_FOLDER\n", stderr);
        return 2;
    }
    try {
        const std::string fontFile = FindFontFile(words[1], "Fonts/MainMenu.fnt");
        const Path resources = Path(words[2]) / "Resources";
        const Canvas sky = PaintMenuSky();
        MakeIcon(fontFile, sky, resources / "Icon.bmp");
        MakeStartPicture(fontFile, sky, resources / "StartImage.bmp");
        MakeLoadingPicture(fontFile, sky, resources / "start_splash_00.tga");
        MakeFirstCard(fontFile, sky, resources / "Video" / "Kesta_Eng.avi");
        MakeSecondCard(fontFile, sky, resources / "Video" / "Veldhorn.avi");
        MakeTitleCard(fontFile, sky, resources / "Video" / "OL_Intro_full_indeo_v2_sfx.avi");
    } catch (const std::exception& error) {
        std::fprintf(stderr, "opening: %s\n", error.what());
        return 1;
    }
    return 0;
}
