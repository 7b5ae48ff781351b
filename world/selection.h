#pragma once

#include "engine/core/text.h"
#include "engine/core/vector.h"

class dmLocationObject;

// The one target of the player in the world: an object or a bare point in space.

void SelectWorldObject(dmLocationObject* object); // null: nothing
void SelectWorldPoint(const TVector<double>& position, float radius, const N5String& name, int hostility);

dmLocationObject* GetSelectedWorldObject(); // null while a point is selected

struct SelectedWorldPoint {
    TVector<double> position;
    float radius = 0;
    N5String name;
    int hostility = 0;
};
// Null while there is none.
const SelectedWorldPoint* GetSelectedWorldPoint();
