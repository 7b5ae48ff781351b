/*
 * Keeps the index of the part that is aimed at and moves it among the parts of the selected
 * object. Ask only stores a step; Update carries it out once, after dropping a choice that
 * belonged to another object and bringing the index into range.
 */
#include "hudmenus/chosen_part.h"

#include "objects/live_object.h"
#include "objects/object_reference.h"
#include "world/selection.h"

#include <utility>

void ChosenPart::Set(int part) {
    index = part;
    // Noted here, or the next Update would see a new selection and drop the part.
    owner = GetSelectedWorldObject();
    asked.reset();
}

bool ChosenPart::Update(const MultitargetObject* parts) {
    const int before = index;
    const std::optional<HUD::PartStep> step = std::exchange(asked, std::nullopt);
    const int count = parts ? parts->GetTargetCount() : 0;
    if (const dmLocationObject* selected = GetSelectedWorldObject();
        selected != std::exchange(owner, selected))
        index = MultitargetObject::None;
    if (count == 0)
        index = MultitargetObject::None;
    else if (index >= count)
        index = 0;
    if (step && count > 0)
        index = Find(*parts, *step);
    return index != before;
}

int ChosenPart::Find(const MultitargetObject& parts, HUD::PartStep step) const {
    using enum HUD::PartStep;
    if (index == MultitargetObject::None)
        return step == Inner ? 0 : index;
    const int parent = parts.GetTargetSystem(index);
    if (step == Outer)
        return parent;
    const int wanted = step == Inner ? index : parent, count = parts.GetTargetCount();
    // The search wraps round: one back from 0 of 5 is 4. When nothing fits, the index stays.
    for (int i = 1; i < count; ++i)
        if (const int at = (step == Previous ? index - i + count : index + i) % count;
            parts.GetTargetSystem(at) == wanted)
            return at;
    return index;
}

const MultitargetObject* FindSelectedParts() {
    const dmLocationObject* const selected = GetSelectedWorldObject();
    if (!selected || !selected->ShowHudType)
        return nullptr;
    LiveObject* const object = FindObjectByDescription(*selected);
    return object ? object->GetMultitarget() : nullptr;
}
