#pragma once

class GunPost;

// Whatever the player can enter.
class InnerObject {
public:
    virtual ~InnerObject() = default;

    virtual void Render() = 0;
    virtual int UpdatePendingRoom() = 0; // every frame; the frames until the next room is entered
    virtual bool IsRoomActive() const = 0;
    virtual void Leave() = 0;
    virtual void WelcomePlayer() {}                         // who has just docked
    virtual GunPost* GetGunPost() const { return nullptr; } // that he is at
};
