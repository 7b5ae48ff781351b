/*
 * Builds the game's content files from a content folder, with the making steps spread over rows
 * that run at the same time. Inside a row the steps go one after another, so a step that needs
 * another's files must stand after it in the same row; between rows there is no order. Once the
 * rows have ended, the plain files are copied a second time. A step that throws ends the program
 * with a message and exit code 1.
 */
#include "content/make/steps.h"

#include <cstdio>
#include <functional>
#include <future>

int main(int count, char** words) {
    if (count != 3) {
        std::fputs("usage: make_content CONTENT_FOLDER GAME_FOLDER\n", stderr);
        return 2;
    }
    const Path content = words[1], game = words[2];
    // Each row works alone, while the others do.
    const std::function<void()> rows[] = {
        [&] {
            CopyFiles(content, game);
            MakeLanguage(content, game);
            MakeFonts(content, game);
            MakeEffects(content, game);
        },
        [&] {
            MakeTextures(game);
            MakeAsteroidTextures(game);
            MakeModels(game);
            MakeBallField(game);
        },
        [&] {
            // MakeMenuLayouts looks for picture files below the game folder and throws if one is
            // missing, so it has to follow MakeMenuPictures in this row.
            MakeMenuPictures(content, game);
            MakeHudMenuPictures(game);
            MakeMenuLayouts(content, game);
        },
        [&] { MakeMenuSounds(game); },
        [&] { MakeMusic(game); },
        [&] {
            MakeEffectTextures(game);
            MakeExplosionSounds(game);
            MakeEmblems(game);
            MakeHudPictures(game);
            MakeStarCharts(content, game);
            MakeCabinPictures(game);
            MakeRadarPictures(game);
            MakeCabinInstruments(content, game);
        },
        [&] { MakeCabinSurfaces(game); },
        [&] {
            MakeSeatSounds(game);
            MakeWeaponSounds(game);
        },
        [&] {
            MakeComputerVoice(content, game);
            MakeVoices(content, game);
            MakePeople(game);
            MakeMovements(game);
        },
        [&] {
            MakeSky(game);
            MakeHyperspace(game);
            MakeTrees(game);
            MakeClouds(game);
        },
        [&] {
            MakeRooms(content, game);
            MakeCruiserRooms(content, game);
            MakeRoomThings(game);
            MakeBottleRoom(game);
            MakeRoomPictures(game);
            MakeNews(content, game);
        },
        [&] { MakePlanets(game); },
        [&] { MakeMoons(game); },
        [&] { MakeGiants(game); },
        [&] { MakeGroundLayers(game); },
        [&] { MakeRelief(game); },
        [&] { MakePlanetLayers(game); },
        [&] { MakeBillows(game); },
    };
    try {
        std::vector<std::future<void>> work;
        for (const auto& row : rows)
            work.push_back(std::async(std::launch::async, row));
        // get() rethrows what its row threw, so the first failed row in this order is reported.
        // The other futures then block until their rows end, and no thread outlives content and
        // game, which the rows hold by reference.
        for (std::future<void>& row : work)
            row.get();
        CopyFiles(content, game); // an author's own file wins over one that is made
    } catch (const std::exception& error) {
        std::fprintf(stderr, "content: %s\n", error.what());
        return 1;
    }
    return 0;
}
