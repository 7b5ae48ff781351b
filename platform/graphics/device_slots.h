#pragma once

#include "platform/graphics.h"
#include "platform/graphics/held.h"

#include <compare>
#include <vector>

namespace graphics {

// A place in the device's state that an effect sets and puts back.
struct DeviceSlot {
    enum class Kind : std::uint8_t {
        RenderState,
        StageState,
        SamplerState,
        Texture,
        Transform,
        VertexShader,
        PixelShader,
        VertexConstants,
        PixelConstants,
    };

    Kind kind;
    DWORD place = 0; // stage, sampler, or first register
    DWORD state = 0; // the state's number, or how many registers

    auto operator<=>(const DeviceSlot&) const = default;
};

// What was in a list of slots.
class SavedSlots {
public:
    void Save(IDirect3DDevice9& device, const std::vector<DeviceSlot>& slots);
    void Restore(IDirect3DDevice9& device);

private:
    std::vector<DeviceSlot> slots;
    std::vector<DWORD> words; // of all that are numbers, one behind the other
    std::vector<Held<IDirect3DBaseTexture9>> textures;
    Held<IDirect3DVertexShader9> vertexShader;
    Held<IDirect3DPixelShader9> pixelShader;
};

// Sets a slot that holds numbers; returns how many words it took.
std::size_t SetSlot(IDirect3DDevice9& device, const DeviceSlot& slot, const DWORD* words);

} // namespace graphics
