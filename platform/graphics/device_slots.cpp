/*
 * Reads a list of device slots into memory and later writes the same values back, so that an
 * effect can change them in between. Save runs first and fills one flat array of words plus
 * separate holders for textures and shaders; Restore walks the same list in the same order and
 * empties the object at the end. Both find a slot's numbers by adding up word counts, so the two
 * walks must agree on how long each slot is.
 */
#include "platform/graphics/device_slots.h"

namespace graphics {

namespace {

// Number of DWORDs a slot takes in the flat array. A constant slot counts registers of four
// floats, so state = 3 gives 12 words; a matrix takes 16. Textures and shaders are held as objects
// and take none, while the remaining kinds are single values.
std::size_t WordsOf(const DeviceSlot& slot) {
    switch (slot.kind) {
    case DeviceSlot::Kind::Transform:
        return 16;
    case DeviceSlot::Kind::VertexConstants:
    case DeviceSlot::Kind::PixelConstants:
        return std::size_t(slot.state) * 4;
    case DeviceSlot::Kind::Texture:
    case DeviceSlot::Kind::VertexShader:
    case DeviceSlot::Kind::PixelShader:
        return 0;
    default:
        return 1;
    }
}

// Writes as many words as WordsOf gives for the slot, so the caller must have made that room
// beforehand. Object kinds fall to the default and write nothing.
void GetSlot(IDirect3DDevice9& device, const DeviceSlot& slot, DWORD* words) {
    switch (slot.kind) {
    case DeviceSlot::Kind::RenderState:
        device.GetRenderState(slot.state, words);
        break;
    case DeviceSlot::Kind::StageState:
        device.GetTextureStageState(slot.place, slot.state, words);
        break;
    case DeviceSlot::Kind::SamplerState:
        device.GetSamplerState(slot.place, slot.state, words);
        break;
    case DeviceSlot::Kind::Transform:
        device.GetTransform(slot.state, reinterpret_cast<D3DMATRIX*>(words));
        break;
    case DeviceSlot::Kind::VertexConstants:
        device.GetVertexShaderConstantF(slot.place, reinterpret_cast<float*>(words), slot.state);
        break;
    case DeviceSlot::Kind::PixelConstants:
        device.GetPixelShaderConstantF(slot.place, reinterpret_cast<float*>(words), slot.state);
        break;
    default:
        break;
    }
}

} // namespace

// The returned count lets a caller step through packed words: a render state, a matrix and two
// registers start at 0, 1 and 17, and end at 25. For a texture or shader slot it sets nothing and
// returns 0.
std::size_t SetSlot(IDirect3DDevice9& device, const DeviceSlot& slot, const DWORD* words) {
    switch (slot.kind) {
    case DeviceSlot::Kind::RenderState:
        device.SetRenderState(slot.state, *words);
        break;
    case DeviceSlot::Kind::StageState:
        device.SetTextureStageState(slot.place, slot.state, *words);
        break;
    case DeviceSlot::Kind::SamplerState:
        device.SetSamplerState(slot.place, slot.state, *words);
        break;
    case DeviceSlot::Kind::Transform:
        device.SetTransform(slot.state, reinterpret_cast<const D3DMATRIX*>(words));
        break;
    case DeviceSlot::Kind::VertexConstants:
        device.SetVertexShaderConstantF(slot.place, reinterpret_cast<const float*>(words), slot.state);
        break;
    case DeviceSlot::Kind::PixelConstants:
        device.SetPixelShaderConstantF(slot.place, reinterpret_cast<const float*>(words), slot.state);
        break;
    default:
        break;
    }
    return WordsOf(slot);
}

void SavedSlots::Save(IDirect3DDevice9& device, const std::vector<DeviceSlot>& wanted) {
    slots = wanted;
    words.clear();
    for (const DeviceSlot& slot : slots) {
        const std::size_t at = words.size();
        // Growing may move the array, so the position is kept as an index and turned into a
        // pointer only afterwards.
        words.resize(at + WordsOf(slot));
        if (slot.kind == DeviceSlot::Kind::Texture) {
            IDirect3DBaseTexture9* texture = nullptr;
            device.GetTexture(slot.place, &texture);
            // COM getters hand over a reference that the receiver must release; the holder takes
            // that one over.
            textures.push_back(Held<IDirect3DBaseTexture9>::Adopt(texture));
        } else if (slot.kind == DeviceSlot::Kind::VertexShader) {
            IDirect3DVertexShader9* shader = nullptr;
            device.GetVertexShader(&shader);
            vertexShader = Held<IDirect3DVertexShader9>::Adopt(shader);
        } else if (slot.kind == DeviceSlot::Kind::PixelShader) {
            IDirect3DPixelShader9* shader = nullptr;
            device.GetPixelShader(&shader);
            pixelShader = Held<IDirect3DPixelShader9>::Adopt(shader);
        } else {
            GetSlot(device, slot, words.data() + at);
        }
    }
}

void SavedSlots::Restore(IDirect3DDevice9& device) {
    std::size_t at = 0;
    // Textures are matched by order alone: the n-th texture slot in the list gets the n-th one
    // held.
    std::size_t texture = 0;
    for (const DeviceSlot& slot : slots) {
        if (slot.kind == DeviceSlot::Kind::Texture)
            device.SetTexture(slot.place, textures[texture++].Get());
        else if (slot.kind == DeviceSlot::Kind::VertexShader)
            device.SetVertexShader(vertexShader.Get());
        else if (slot.kind == DeviceSlot::Kind::PixelShader)
            device.SetPixelShader(pixelShader.Get());
        else
            at += SetSlot(device, slot, words.data() + at);
    }
    *this = {};
}

} // namespace graphics
