/*
 * Moves the player between the rooms of an object and out of it. Every request ends in GoToRoom,
 * which either leaves it to UpdatePendingRoom for some frames or closes the present room and then
 * opens the next one or takes the exit. An open room belongs to the game as a task, and only a
 * weak reference is kept here, so it is tested before each use. Render also enters the interior,
 * which attaches the menu.
 */
#include "interiors/interior.h"

#include "engine/render/device.h"
#include "engine/render/texture_loading.h"
#include "engine/script/vm.h"
#include "engine/sound/sound_system.h"
#include "game/running_game.h"
#include "interiors/interior_menu.h"
#include "interiors/room.h"
#include "objects/scenario.h"
#include "player/gun_post.h"
#include "player/ship_tarn.h"
#include "ships/ship.h"
#include "world/interior.h"
#include "world/station_info.h"

#include <algorithm>

namespace {

bool LeadsOutside(const dmRoom& room) {
    return room.Model.IsEmpty() || room.Name.View().find("Exit") != std::string_view::npos;
}

std::string NameRoom(const dmInterior& interior, const dmRoom& room) {
    // Interior "Port" and room "Bar" give "Port_Bar".
    return std::string(interior.Name) + "_" + std::string(room.Name);
}

void FillEnergy(ShipTarn* ship) {
    if (ship && ship->IsLoaded())
        ship->FillWeaponEnergy();
}

} // namespace

Interior::Interior()
    : game(*RunningGame::Get()) {}

// The object goes with the player in it: he finds himself outside.
Interior::~Interior() {
    ForgetPlayer();
    ReleasePictures();
}

void Interior::ForgetPlayer() {
    CloseRoom();
    Leave();
    // Another object may have become the inner one by now, and then its transition is left alone.
    if (game.innerObject == this) {
        game.innerObject = nullptr;
        game.requests.finishInteriorTransition = game.inGame;
    }
}

void Interior::SetDescription(dmLocationObject* record) { description = dynamic_cast<dmInterior*>(record); }

dmInteriorRoom* Interior::GetCurrentRoomRecord() const {
    // Checked at each call, since the record can go or be replaced while the index stays.
    return description && currentRoom >= 0 && currentRoom < GetRoomCount()
               ? &description.Get()->rooms[static_cast<std::uint32_t>(currentRoom)]
               : nullptr;
}

int Interior::GetRoomCount() const {
    return description ? static_cast<int>(description.Get()->rooms.Count()) : 0;
}

int Interior::FindRoom(std::string_view name) const {
    for (int i = 0; i < GetRoomCount(); ++i)
        if (description.Get()->rooms[static_cast<std::uint32_t>(i)].typeRoom->Name == name)
            return i;
    return -1;
}

// ---- Inside

bool Interior::Enter() {
    if (inside)
        return true;
    if (!game.playerShip)
        return false;
    inside = true;
    if (game.interiorMenu)
        game.interiorMenu->Attach(*this);
    return true;
}

void Interior::Leave() {
    // The flag falls before the menu is told, and a second call does nothing.
    if (std::exchange(inside, false) && game.interiorMenu)
        game.interiorMenu->Detach(*this);
}

bool Interior::IsRoomActive() const { return room && !room.Get()->IsHidden(); }

void Interior::Render() {
    // Called for every picture; after the first success it returns at once.
    Enter();
    if (room)
        room.Get()->RenderAndPick();
}

void Interior::UpdateInside() {
    const bool isInFilm = game.film.active || (room && room.Get()->film.WillEnd());
    if (!inside || isInFilm || !game.interiorMenu)
        return;
    game.interiorMenu->Render(!room || room.Get()->IsFree());
    DevSetDepthTest(1);
}

void Interior::HideMenuPanels() {
    if (game.interiorMenu)
        game.interiorMenu->HidePanels();
}
void Interior::ShowMenuPanels() {
    if (game.interiorMenu)
        game.interiorMenu->ShowPanels();
}

IDirect3DTexture9* Interior::GetRoomPicture(int index) {
    // With 15 rooms, those from index 12 on have no picture, as the array ends there.
    if (index < 0 || index >= std::min(GetRoomCount(), static_cast<int>(PictureCount)))
        return nullptr;
    const dmRoom& type = *description.Get()->rooms[static_cast<std::uint32_t>(index)].typeRoom;
    IDirect3DTexture9*& picture = pictures[static_cast<std::size_t>(index)];
    // Loaded when first asked for and kept until the interior goes. A load that gave null is tried
    // again at the next call.
    if (!picture && !type.InfoPicture.IsEmpty()) {
        const DeviceScope scope(description.Get()->Name.CharPtr());
        picture = LoadTextureFileAs(type.InfoPicture.CharPtr(), 0, 1);
    }
    return picture;
}

void Interior::ReleasePictures() {
    for (IDirect3DTexture9*& picture : pictures)
        DevReleaseTexture(picture);
}

void Interior::WelcomePlayer() {
    if (const dmInterior* record = description.Get(); record && !record->EnterToRoomOnTakeOn.IsEmpty())
        EnterRoomByName(record->EnterToRoomOnTakeOn.CharPtr(), true, false);
}

GunPost* Interior::GetGunPost() const { return dynamic_cast<GunPost*>(room.Get()); }

// ---- From room to room

void Interior::EnterRoomByName(const char* name, bool withLoadingScreen, bool force) {
    if (const int index = FindRoom(name); index >= 0) {
        // GoToRoom reads this flag, so it has to run at once, with delay 0: after a wait the flag
        // would be false again and the screen would fade.
        isUnseen = !withLoadingScreen;
        GoToRoom(index, 0, !force);
        isUnseen = false;
    }
}

void Interior::RestoreRoom(const char* name) {
    if (const int index = FindRoom(name); index >= 0) {
        isUnseen = restoring = true;
        GoToRoom(index, 0, false);
        isUnseen = restoring = false;
    }
}

int Interior::UpdatePendingRoom() {
    // A delay of 2 gives 1 at the first call; the second call gives 0 and enters the room.
    if (pendingDelay > 0 && --pendingDelay == 0)
        GoToRoom(pendingRoom, 0, pendingOnlyIfEnabled);
    return pendingDelay;
}

void Interior::GoToRoom(int index, int delay, bool onlyIfEnabled) {
    if (index < 0 || index >= GetRoomCount() || (game.playerShip && game.playerShip->views.ShowsFilm()))
        return;
    // There is one waiting request, so a later one replaces it.
    if (delay > 0) {
        pendingDelay = delay;
        pendingRoom = index;
        pendingOnlyIfEnabled = onlyIfEnabled;
        return;
    }
    // From here on a waiting request is dropped, even if this one is refused below.
    pendingDelay = 0;
    if (game.scenario && game.scenario->IsPlayerSentOn()) // the room's script would no longer find him there
        return;
    FillEnergy(game.playerShip);
    const dmInteriorRoom& record = description.Get()->rooms[static_cast<std::uint32_t>(index)];
    // The index alone isn't enough: it stays when a room is closed, and that room may be opened
    // again.
    if ((index == currentRoom && room) || (onlyIfEnabled && !record.Enable))
        return;
    CloseRoom();
    currentRoom = index;
    if (!isUnseen)
        game.FadeToBlack();
    if (LeadsOutside(*record.typeRoom))
        TakeExit(record);
    else
        OpenRoom(record);
    game.requests.finishInteriorTransition = true;
}

void Interior::CloseRoom() {
    if (game.interiorMenu)
        game.interiorMenu->CloseShop(); // it is this room's
    // The task has to be taken from the game, since clearing the weak reference would not end the
    // room.
    if (room)
        game.RemoveTask(room.Get());
    room = {};
}

void Interior::OpenRoom(const dmInteriorRoom& record) {
    const dmRoom& type = *record.typeRoom;
    if (N5sSystem* sounds = N5sSystem::Get())
        sounds->SetPaused(true); // until the first picture
    const InteriorRoom::Plan plan{NameRoom(*description.Get(), type), std::string(type.Model),
                                  std::string(type.Animation),        *this,
                                  type.CompressTextures != 0,         restoring};
    std::unique_ptr<InteriorRoom> made = InteriorRoom::Create(type.RoomType, plan);
    // The reference is taken before the game gets the ownership, and Begin comes last, so that
    // GetCurrentRoom already finds this room while it begins.
    room = made.get();
    game.AddTask(made.release());
    room.Get()->Begin(plan);
    if (game.playerShip)
        game.playerShip->PutOutFires();
    if (game.interiorMenu)
        game.interiorMenu->UpdateRoomButtons();
}

void Interior::TakeExit(const dmInteriorRoom& record) {
    const dmRoom& type = *record.typeRoom;
    const N5cHandle event = MakeEvent("RoomEnter");
    event.Member("name").Set(N5String(NameRoom(*description.Get(), type)));
    Leave();
    currentRoom = -1;
    if (game.playerShip)
        game.playerShip->CenterCursor();
    game.vm->PostEvent(event);
    LaunchPlayer(!type.WithoutExitFilm, type.ClearInnerObject != 0);
    // Only after LaunchPlayer, which still finds this object as the inner one; if something else
    // has taken its place meanwhile, that stays.
    if (type.ClearInnerObject && game.innerObject == this)
        game.innerObject = nullptr;
}

void Interior::LaunchPlayer(bool, bool) {
    if (game.playerShip)
        game.playerShip->SetCollidable(nullptr);
}
