/*
 * Two functions that let scripts place and turn things: one puts offsets around a centre, the
 * other finds an orientation between two. Both throw on a wrong count or type of arguments and
 * return new values, leaving those passed in unchanged. Scripts can call them by name once
 * RegisterPlacementNatives has run.
 */
#include "engine/script/native.h"
#include "engine/script/table.h"
#include "engine/script/vectors.h"
#include "mission/placement.h"
#include "scriptapi/scenario_functions.h"

namespace {

// orbital(centre, {offsets}): the offsets as places around a point whose Y axis points away from the planet.
N5cHandle PlaceAround(N5cList& list) {
    const CallArguments arguments(list);
    if (list.Length() != 2)
        throw N5cException("invalid parameter count for orbital");
    const TVector<double>* const centre = arguments.Vector(0);
    if (!centre)
        throw N5cException("invalid parameter #1 type for orbital (vector expected)");
    // One frame, taken at the centre, serves for all offsets, so they keep their arrangement among
    // themselves.
    const N5mMatrix frame = UprightFrame(*centre);
    N5cHandle places = N5cHandle::New<N5cTable>();
    const N5cHandle offsets = arguments.At(1);
    for (std::uint32_t i = 0; i < offsets.Count(); ++i) {
        const N5cVector* const offset = GetScriptVector(offsets.ValueAt(i));
        if (!offset)
            throw N5cException("orbital expects vectors as offsets");
        TVector<double> turned;
        // The offset is turned first and the centre added afterwards. The place keeps its offset's
        // key, so { left = a } comes back as { left = place }.
        places.MemberByKey(offsets.KeyAt(i))
            .Set(N5cHandle::New<N5cVector>(*centre + offset->vector.TransformPoint(turned, frame)));
    }
    return places;
}

// interpolateOrientations(first, second, 0.5)
N5cHandle Interpolate(N5cList& list) {
    constexpr char name[] = "interpolateOrientations";
    const CallArguments arguments(list);
    if (list.Length() != 3)
        throw N5cException("invalid parameter count for interpolateOrientations");
    N5mQuaternion turns[2];
    for (std::uint32_t i = 0; i < 2; ++i) {
        const N5cMatrix* const matrix = AsMatrixValue(arguments.At(i).Get());
        // Refuse must not return, since the matrix is dereferenced next.
        if (!matrix)
            arguments.Refuse(i, name, "class N5mMatrix");
        turns[i].FromMatrix(matrix->matrix);
    }
    N5mQuaternion between;
    N5mQuaternion::Slerp(between, turns[1], turns[0], static_cast<double>(arguments.NeedFloat(2, name)));
    N5mMatrix matrix;
    // Rounding can move a quaternion's length away from 1, and its matrix would then no longer be
    // a pure rotation.
    return N5cHandle::New<N5cMatrix>(between.NormalizeInPlace().ToMatrix(matrix));
}

} // namespace

void RegisterPlacementNatives() {
    RegisterNative("orbital", PlaceAround);
    RegisterNative("interpolateOrientations", Interpolate);
}
