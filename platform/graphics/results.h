#pragma once

#include "platform/graphics/held.h"
#include "platform/graphics_types.h"

namespace graphics {

// What calls that ask for something answer: the value, or that there is no place for it.

template <typename Value>
HRESULT Give(const Value& value, Value* place) {
    if (!place)
        return D3DERR_INVALIDCALL;
    *place = value;
    return D3D_OK;
}

// Together with a count.
template <typename Object, typename Interface>
HRESULT Give(const Held<Object>& object, Interface** place) {
    if (!place)
        return D3DERR_INVALIDCALL;
    *place = object.Counted();
    return D3D_OK;
}

} // namespace graphics
