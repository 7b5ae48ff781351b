/*
 * Keeps track of the part of a selected object that the player aims at, and steps from part to
 * part. The selection itself holds the part's number; AimAtPart reads it through GetAimedPart,
 * lets FindPart choose the neighbour and selects the same object again with the new number.
 */
#include "player/aimed_part.h"

#include "objects/live_object.h"
#include "objects/multitarget_object.h"
#include "objects/object_reference.h"
#include "world/selection.h"

// Null when the selected object has none, or hides them. Those of a gate are only its two sides.
static const MultitargetObject* FindSelectedParts() {
    const dmLocationObject* const selected = GetSelectedWorldObject();
    if (!selected || !selected->ShowHudType || selected->kind == ObjectKind::Gate)
        return nullptr;
    LiveObject* const object = FindObjectByDescription(*selected);
    return object ? object->GetMultitarget() : nullptr;
}

int GetAimedPart() {
    const int part = GetSelectedPart();
    const MultitargetObject* const parts = part != MultitargetObject::None ? FindSelectedParts() : nullptr;
    // A number beyond the object's parts counts as none, so FindPart can use the result as an
    // index.
    return parts && part < parts->GetTargetCount() ? part : MultitargetObject::None;
}

bool AimAtPart(PartStep step) {
    const MultitargetObject* const parts = FindSelectedParts();
    if (!parts || parts->GetTargetCount() == 0)
        return false;
    SelectWorldObject(GetSelectedWorldObject(), FindPart(*parts, GetAimedPart(), step));
    return true;
}

int FindPart(const MultitargetObject& parts, int from, PartStep step) {
    using enum PartStep;
    // With nothing aimed at, Inner enters at part 0 and the other steps change nothing.
    if (from == MultitargetObject::None)
        return step == Inner ? 0 : from;
    const int parent = parts.GetTargetSystem(from);
    if (step == Outer)
        return parent;
    const int wanted = step == Inner ? from : parent, count = parts.GetTargetCount();
    // Goes once round the ring without from itself. With 4 parts and from = 1, Previous tries 0,
    // 3, 2, and the other steps 2, 3, 0. Without a match the aim stays.
    for (int i = 1; i < count; ++i)
        if (const int at = (step == Previous ? from - i + count : from + i) % count;
            parts.GetTargetSystem(at) == wanted)
            return at;
    return from;
}
