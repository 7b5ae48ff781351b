#pragma once

#include "platform/input.h"

#include <deque>

// What all devices have in common: the buffer between the events and the reader.
class BufferedDevice : public InputDevice {
public:
    BufferedDevice(InputKind kind, Window& window);
    ~BufferedDevice() override;

    HRESULT Acquire() override;
    void Unacquire() override;
    void LetOut(float x, float y) override;
    HRESULT Read(std::vector<InputRecord>& records) override;
    std::unique_ptr<ForceEffect> CreateRampForce(int, int, std::uint32_t) override { return nullptr; }

    // Takes a record from the player. Under the lock of all devices.
    void Add(std::uint32_t offset, std::uint32_t data);

    void Lose();     // its window went inactive
    void ComeBack(); // the pointer is over the window again

    const InputKind kind;
    Window& window;

private:
    void Stop(bool lost);

    enum { Idle, Acquired, Lost } state = Idle;
    bool isOut = false; // an acquired mouse
    std::deque<InputRecord> waiting;
};

void LoseInput(std::uint32_t windowId); // of all devices of the window
void ReturnMouse(std::uint32_t windowId);

std::unique_ptr<InputDevice> OpenController(Window& window);
void HandleControllerEvent(const union SDL_Event& event);
