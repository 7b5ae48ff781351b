#pragma once

#include "engine/core/weak.h"
#include "objects/inner_object.h"

#include <array>
#include <string_view>

class dmInterior;
class dmLocationObject;
class RunningGame;
class IDirect3DTexture9;
class InteriorRoom;
struct dmInteriorRoom;

// The rooms of a station, a port or a cruiser, of which the player sees one at a time: a second base of the
// object that he enters.
//
//   class Port : public Exterior, public Interior { ... };
//   Interior::SetDescription(record);         // with InitFromDescription
//
// The game's inner object is drawn by Render: then its menu shows the rooms, and GoToRoom enters them. A room
// whose name contains "Exit", or one without a model, leads outside: LaunchPlayer.
class Interior : public InnerObject {
public:
    Interior();
    ~Interior() override; // wherever the player is in it, he is outside afterwards
    Interior(const Interior&) = delete;
    Interior& operator=(const Interior&) = delete;

    void SetDescription(dmLocationObject* record);
    dmInterior* GetInteriorRecord() const { return description.Get(); } // null when there are no rooms

    // ---- Where the player is

    void Render() override;
    void UpdateInside(); // the menu over the picture
    bool IsInside() const { return inside; }
    bool IsRoomActive() const override;
    InteriorRoom* GetCurrentRoom() const { return room.Get(); } // null outside
    dmInteriorRoom* GetCurrentRoomRecord() const;
    int GetCurrentRoomIndex() const { return currentRoom; } // -1: none

    bool Enter(); // shows the menu; false without a ship
    void Leave() override;
    void WelcomePlayer() override;
    GunPost* GetGunPost() const override;

    // ---- Rooms, by their place in the record

    int GetRoomCount() const;
    // After so many frames; 0 at once.
    virtual void GoToRoom(int index, int delay, bool onlyIfEnabled);
    int UpdatePendingRoom() override;
    virtual void EnterRoomByName(const char* name, bool withLoadingScreen, bool force);
    virtual void RestoreRoom(const char* name); // as a saved game left it

    // ---- The menu's panels, while somebody talks

    void HideMenuPanels();
    void ShowMenuPanels();

    // A picture for the menu; null when the room has none.
    IDirect3DTexture9* GetRoomPicture(int index);

protected:
    // The player has taken an exit: the ship leaves by itself, or stays docked. Without a film he may still
    // count as being inside.
    virtual void LaunchPlayer(bool withFilm, bool leavesInterior);

    RunningGame& game;

private:
    static constexpr std::size_t PictureCount = 12; // rooms with a picture

    int FindRoom(std::string_view name) const;
    void CloseRoom();
    void OpenRoom(const dmInteriorRoom& record);
    void TakeExit(const dmInteriorRoom& record);
    void ForgetPlayer();
    void ReleasePictures();

    WeakReference<dmInterior> description;
    WeakReference<InteriorRoom> room;
    bool inside = false;
    bool restoring = false; // both only during a call
    bool isUnseen = false;  // no loading screen
    int currentRoom = -1;
    int pendingRoom = -1;
    int pendingDelay = 0; // frames
    bool pendingOnlyIfEnabled = true;
    std::array<IDirect3DTexture9*, PictureCount> pictures = {};
};
