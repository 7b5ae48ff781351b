#pragma once

#include "game/hud.h"
#include "objects/multitarget_object.h"

#include <optional>

// The part of the selected cruiser or port at which the player aims. Parts belong to larger parts, as turrets
// to a deck: keys go from one to the next beside it, into a part and out again.
class ChosenPart {
public:
    void Ask(HUD::PartStep step) { asked = step; }
    void Set(int part);
    int Get() const { return index; } // MultitargetObject::None: it is the whole object

    // Once a frame with the parts of what is selected; null when it has none. True when another one is
    // chosen.
    bool Update(const MultitargetObject* parts);

private:
    int Find(const MultitargetObject& parts, HUD::PartStep step) const;

    int index = MultitargetObject::None;
    const dmLocationObject* owner = nullptr; // only compared
    std::optional<HUD::PartStep> asked;
};

// Those of the selected object; null when it has none, or hides them.
const MultitargetObject* FindSelectedParts();
