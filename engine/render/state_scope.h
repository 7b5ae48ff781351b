#pragma once

#include "platform/graphics.h"

#include <array>
#include <cstddef>

// Sets states of the device and, when it ends, puts back what they were.
//
//     StateScope states;
//     states.Render(D3DRS_CULLMODE, D3DCULL_NONE);
//     states.Clamp(0);
class StateScope {
public:
    StateScope() = default;
    ~StateScope();
    StateScope(const StateScope&) = delete;
    StateScope& operator=(const StateScope&) = delete;

    void Render(DWORD state, DWORD value);
    void Sampler(DWORD sampler, DWORD state, DWORD value);

    // What passes often ask for.
    enum Depth { DepthOff, DepthTested, DepthWritten };
    void SetDepth(Depth depth);
    void Blend(DWORD source, DWORD destination);
    void Plain(); // triangles from both sides, and without the device's fog
    void Clamp(DWORD sampler);
    void Wrap(DWORD sampler);
    void Filter(DWORD sampler, DWORD filter, DWORD mipFilter);

private:
    struct Slot {
        DWORD sampler; // or RenderState
        DWORD state;
        DWORD before;
    };
    static constexpr DWORD RenderState = ~0u;
    void Keep(DWORD sampler, DWORD state, DWORD before);

    std::array<Slot, 40> slots; // a state that is set twice takes two
    std::size_t count = 0;
};
