#pragma once

#include "engine/core/all_collection.h"
#include "engine/core/text.h"
#include "engine/core/vector.h"

class dmLocationObject;

// The one target of the player in the world: an object, one of its parts, or a bare point in space.

// Null: nothing. Parts have the numbers that the live object gives them; -1 is all of it.
void SelectWorldObject(dmLocationObject* object, int part = -1);
void SelectWorldPoint(const TVector<double>& position, float radius, const N5String& name, int hostility);

dmLocationObject* GetSelectedWorldObject(); // null while a point is selected
int GetSelectedPart();

struct SelectedWorldPoint {
    TVector<double> position;
    float radius = 0;
    N5String name;
    int hostility = 0;
};
// Null while there is none.
const SelectedWorldPoint* GetSelectedWorldPoint();

// Is told of every other target, also when it is none: the one before may have been deleted.
class SelectionListener : public AllCollection<SelectionListener> {
public:
    virtual void OnTargetSelected() = 0;

protected:
    ~SelectionListener() = default;
};
