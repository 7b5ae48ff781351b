#include "app/game_app.h"
#include "app/loading_screen.h"
#include "app/place_saving.h"
#include "app/screen_shot_maker.h"
#include "engine/core/string_table.h"
#include "engine/render/device.h"
#include "engine/script/compiler.h"
#include "engine/script/parser.h"
#include "engine/script/storage.h"
#include "engine/sound/sound_system.h"
#include "game/hud.h"
#include "game/save_picture.h"
#include "game/saved_file.h"
#include "interiors/interior.h"
#include "mainmenu/page.h"
#include "objects/scenario.h"
#include "platform/background.h"
#include "platform/files.h"
#include "platform/log.h"
#include "player/ship_tarn.h"
#include "ships/ship_docking.h"
#include "world/location.h"
#include "world/location_system.h"
#include "world/station_info.h"
#include "world/world.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <ctime>
#include <limits>

// A saved game is a compiled script that runs after the world's: the game's state, then what the list of
// saved games shows, then a picture, then a sum. It is written beside the old one, which is replaced when all
// has gone well. The main thread only collects what goes into it: compiling takes time, and a disk may take
// seconds.

namespace {

std::tm GetLocalTime() {
    const std::time_t now = std::time(nullptr);
    std::tm local{};
    localtime_r(&now, &local);
    return local;
}

// "Mission 3 (The Storm)": a short name and one in brackets. Without brackets both are the whole.
struct MissionTitle {
    explicit MissionTitle(std::string_view title)
        : shortName(title.substr(0, title.find('('))) {
        for (const char letter : title.substr(std::min(shortName.size() + 1, title.size())))
            if (letter != ')')
                name += letter;
        shortName.erase(shortName.find_last_not_of(' ') + 1);
        if (name.empty())
            name = shortName;
    }
    std::string GetTag() const {
        constexpr std::string_view word = "Mission";
        return shortName.find(word) != std::string::npos ? "M" + shortName.substr(word.size()) : "";
    }
    std::string shortName, name;
};

std::string Write(const std::tm& time, const char* format) {
    char text[40];
    return {text, std::strftime(text, sizeof text, format, &time)};
}

std::string MakeFileName(const std::string& tag, const std::tm& time) {
    std::string name = tag + Write(time, "_%y%m%d_%H%M%S");
    std::ranges::replace(name, ':', '-');
    for (const char letter : {',', '/', '\\'})
        std::ranges::replace(name, letter, '_');
    std::erase(name, ' ');
    return name;
}

std::string WriteState(GameApp& game) {
    Storage storage;
    if (game.playerShip)
        game.playerShip->SaveView(storage);
    if (game.hudMenu)
        game.hudMenu->WriteSave(storage);
    SavePlace(game, storage);
    // What the ship's record says of its place is the running game's again afterwards.
    dmLocationObject* const record = game.world->FindObject(game.playerObjectName);
    const std::array place = {record->Latitude, record->Longitude, record->Altitude};
    game.world->Save(storage);
    if (game.scenario)
        game.scenario->WriteSave(storage);
    record->Latitude = place[0];
    record->Longitude = place[1];
    record->Altitude = place[2];
    return storage.Text();
}

std::string WriteHeader(const GameApp& game, const SaveOrder& order, const MissionTitle& title,
                        const std::tm& time) {
    const dmLocationObject* record = game.world->FindObject(game.playerObjectName);
    const dmLocation* location = record->location;
    const auto* place = dynamic_cast<const LiveObject*>(game.GetCurrentInterior());
    const dmLocationObject* base = place ? place->GetDescription() : nullptr;
    const std::string description =
        order.comment + (order.comment.empty() ? "" : ", ") + title.shortName +
        Write(time, ", %a, %-d %b %Y, %-H:%M:%S");
    return WriteSaveHeader({
        .automatic = order.automatic,
        .quick = order.quick,
        .ignoreInMenu = order.ignoreInMenu,
        .description = description,
        .system = std::string(location->system->Text),
        .planet = std::string(location->Text),
        .base = base && base->typeRecord ? std::string(base->typeRecord->Description) : "",
        .missionName = title.name,
    });
}

void CapturePicture(GameApp& game) {
    const std::lock_guard lock(game.loadingLock);
    game.capturingSavePicture = true;
    game.screenShotMaker->Capture([&] { game.Render(); });
    game.capturingSavePicture = false;
}

struct SavedGame {
    std::string path; // without ".n5c"
    std::string state, header, picture;
    bool asText;
    std::shared_ptr<IDirect3DSurface9> screen; // for the picture that lies beside it; may be null
};

// All blocks. False when they could not be written: the old file stays.
bool WriteBlocks(const SavedGame& game) {
    const std::string target = game.path + ".n5c";
    const auto compile = [&](const std::string& text, N5cBlobMap* blobs = nullptr) {
        return CompileScriptBlock(text, target, CompileWithDebugLines, blobs);
    };
    std::string bytes = compile(game.state) + compile(game.header);
    N5cBlobMap blobs;
    const std::string frame =
        compile("var ScreenShot=__alloc_blob('screen'," + std::to_string(game.picture.size()) + ");", &blobs);
    const std::size_t position = bytes.size() + blobs.PositionAt(0);
    bytes += frame;
    bytes.replace(position, game.picture.size(), game.picture);
    bytes += MakeStateSum(bytes);
    return WriteWholeFile(target, bytes);
}

// On a thread of its own, which touches nothing else of the game.
bool Write(const SavedGame& game) {
    try {
        const bool written =
            WriteBlocks(game) && (!game.asText || WriteWholeFile(game.path + "_text.n5c", game.state));
        if (written && game.screen) // last: it takes the most room
            D3DXSaveSurfaceToFile((game.path + ".bmp").c_str(), D3DXIFF_BMP, game.screen.get());
        return written;
    } catch (const N5cParser::Exception& error) {
        Log("%s.n5c: line %i: %s", game.path.c_str(), error.line + 1, error.message.c_str());
        return false;
    }
}

} // namespace

// Where the player looks.
void GameApp::TellOfSave(const SaveNews& news) {
    savedAt = news.saved ? clock.gameTime : -std::numeric_limits<double>::infinity();
    if (!news.saved)
        PlayRefusal();
    if (menu)
        menu->ForEachPage([&](MenuPage& page) { page.OnGameSaved(news.saved, Localise(news.text)); });
    else if (scenario && news.saved)
        scenario->pager.Add(Localise(news.text), Pager::Remark);
    else if (scenario)
        scenario->pager.AddAtOnce(Localise(news.text)); // a moment later it may be possible
}

// It has a frame's time to be drawn, or the game would halt.
void GameApp::HandOverSavePicture() {
    if (awaitedSavePicture)
        awaitedSavePicture->set_value(ReadSavePicture(screenShotMaker->GetPicture()));
    awaitedSavePicture.reset();
}

void GameApp::TellOfWrittenSaves() {
    HandOverSavePicture();
    while (!savesUnderWay.empty() &&
           savesUnderWay.front().wait_for(std::chrono::seconds(0)) == std::future_status::ready) {
        TellOfSave(savesUnderWay.front().get());
        savesUnderWay.pop_front();
    }
}

bool GameApp::WaitForSaves() {
    HandOverSavePicture();
    bool saved = true;
    for (; !savesUnderWay.empty(); savesUnderWay.pop_front()) {
        const SaveNews news = savesUnderWay.front().get();
        TellOfSave(news);
        saved = saved && news.saved;
    }
    return saved;
}

void GameApp::SaveGame(const SaveOrder& order) {
    if (multiplayer.session || !world || !world->FindObject(playerObjectName))
        return;
    if (!world->KeepsPlace(*world->FindObject(playerObjectName)))
        return TellOfSave({false, "pager_not_saved"});
    if (!CanSave() || (playerShip && playerShip->GetDocking().IsOnItsWay()))
        return TellOfSave({false, "pager_cannot_save_now"});

    WaitForModels(); // while it loads, an object changes its record
    HandOverSavePicture();
    CapturePicture(*this);
    const std::tm time = GetLocalTime();
    const MissionTitle title(scenario ? scenario->GetMissionTitle() : N5String());
    const bool isNamed = !order.name.empty();
    SavedGame save{.path = profile.GetFolder() + (isNamed ? order.name : MakeFileName(title.GetTag(), time)),
                   .state = WriteState(*this),
                   .header = WriteHeader(*this, order, title, time),
                   .picture = {}, // follows
                   .asText = order.format == SaveAsText,
                   .screen = isNamed ? nullptr : DevCopyScreen()};
    const std::shared_future<SaveNews> before =
        savesUnderWay.empty() ? std::shared_future<SaveNews>() : savesUnderWay.back();
    savesUnderWay.push_back(
        std::async(std::launch::async, [isAutomatic = order.automatic, before, save = std::move(save),
                                        picture = awaitedSavePicture.emplace().get_future()]() mutable {
            LetOtherThreadsFirst();
            if (before.valid()) // it may be the same file
                before.wait();
            save.picture = picture.get();
            return !Write(save)  ? SaveNews{false, "pager_not_saved"}
                   : isAutomatic ? SaveNews{true, "pager_autosave"}
                                 : SaveNews{true, "pager_save"};
        }));
}
