#pragma once

// Whatever the player can enter.
class InnerObject {
public:
    virtual ~InnerObject() = default;

    virtual void Render() = 0;
    virtual int UpdatePendingRoom() = 0; // every frame; the frames until the next room is entered
    virtual bool IsRoomActive() const = 0;
    virtual void Leave() = 0;
};
