/*
 * Carries the engine's own vectors and matrices to and from the four-number forms that an effect's
 * virtual methods take. A setter widens its input into a temporary and calls the virtual overload
 * of the same name. A getter reads into a wide temporary and narrows it only after the read
 * succeeded, so a failed read leaves the caller's values as they were. The file also logs the
 * parameters that an effect lists as empty.
 */
#include "engine/render/effect.h"

#include "engine/render/device.h"
#include "platform/log.h"

#include <utility>
#include <vector>

// The forms that take the engine's own vectors and matrices: each is the same call with the fourth numbers
// added or left out.

namespace {

// The fourth column is lost here. A matrix that needs it, such as a perspective projection, can't
// be rebuilt from the result.
N5mMatrix Narrow(const D3DMATRIX& matrix) {
    N5mMatrix narrow;
    for (unsigned row = 0; row < 4; ++row)
        narrow.Row(row) = {matrix.m[row][0], matrix.m[row][1], matrix.m[row][2]};
    return narrow;
}

std::vector<D3DMATRIX> Expand(const N5mMatrix* matrices, unsigned count) {
    std::vector<D3DMATRIX> wide;
    for (unsigned i = 0; i < count; ++i)
        wide.push_back(DevExpandMatrix(matrices[i]));
    return wide;
}

// Reads `count` values of the wide kind and hands over each one.
template <class Wide, class Read, class Store>
bool ReadArray(unsigned count, Read read, Store store) {
    std::vector<Wide> wide(count);
    if (!read(wide.data()))
        return false;
    for (unsigned i = 0; i < count; ++i)
        store(i, wide[i]);
    return true;
}

} // namespace

void N5xEffect::SetMatrix(EffectParameter parameter, const N5mMatrix& value) {
    SetMatrix(parameter, DevExpandMatrix(value));
}

void N5xEffect::SetMatrixTranspose(EffectParameter parameter, const N5mMatrix& value) {
    SetMatrixTranspose(parameter, DevExpandMatrix(value));
}

void N5xEffect::SetVectorArray(EffectParameter parameter, const N5mVector* values, unsigned count, float w) {
    std::vector<D3DXVECTOR4> wide;
    // One w serves the whole array: (1, 2, 3) and (4, 5, 6) with w 0 go out as (1, 2, 3, 0) and
    // (4, 5, 6, 0).
    for (unsigned i = 0; i < count; ++i)
        wide.push_back({values[i].x, values[i].y, values[i].z, w});
    SetVectorArray(parameter, wide.data(), count);
}

void N5xEffect::SetMatrixArray(EffectParameter parameter, const N5mMatrix* values, unsigned count) {
    // The expanded vector is a temporary that lives until this call returns, so its data must not
    // be kept beyond it.
    SetMatrixArray(parameter, Expand(values, count).data(), count);
}

void N5xEffect::SetMatrixTransposeArray(EffectParameter parameter, const N5mMatrix* values, unsigned count) {
    SetMatrixTransposeArray(parameter, Expand(values, count).data(), count);
}

bool N5xEffect::GetVector(EffectParameter parameter, N5mVector& value) const {
    // Read as an array of one, so this succeeds only for an effect that overrides the wide
    // GetVectorArray.
    return GetVectorArray(parameter, &value, 1);
}

bool N5xEffect::GetMatrix(EffectParameter parameter, N5mMatrix& value) const {
    // Not initialised: it holds numbers only when the read below returns true.
    D3DMATRIX wide;
    const bool read = GetMatrix(parameter, wide);
    if (read)
        value = Narrow(wide);
    return read;
}

bool N5xEffect::GetMatrixTranspose(EffectParameter parameter, N5mMatrix& value) const {
    D3DMATRIX wide;
    const bool read = GetMatrixTranspose(parameter, wide);
    if (read)
        value = Narrow(wide);
    return read;
}

bool N5xEffect::GetVectorArray(EffectParameter parameter, N5mVector* values, unsigned count) const {
    return ReadArray<D3DXVECTOR4>(
        count, [&](D3DXVECTOR4* wide) { return GetVectorArray(parameter, wide, count); },
        [&](unsigned i, const D3DXVECTOR4& wide) {
            values[i] = {wide.x, wide.y, wide.z};
        });
}

bool N5xEffect::GetMatrixArray(EffectParameter parameter, N5mMatrix* values, unsigned count) const {
    return ReadArray<D3DMATRIX>(
        count, [&](D3DMATRIX* wide) { return GetMatrixArray(parameter, wide, count); },
        [&](unsigned i, const D3DMATRIX& wide) { values[i] = Narrow(wide); });
}

bool N5xEffect::GetMatrixTransposeArray(EffectParameter parameter, N5mMatrix* values, unsigned count) const {
    return ReadArray<D3DMATRIX>(
        count, [&](D3DMATRIX* wide) { return GetMatrixTransposeArray(parameter, wide, count); },
        [&](unsigned i, const D3DMATRIX& wide) { values[i] = Narrow(wide); });
}

void N5xEffect::NoteEmptyParameters() {
    // The flag is set before the list is made, so later calls return at once, even when other
    // parameters are empty by then.
    if (std::exchange(isNoted, true))
        return;
    for (const std::string& parameter : ListEmptyParameters())
        LogOnce("Effect " + std::string(name) + ": nothing fills its parameter '" + parameter + "'");
}
