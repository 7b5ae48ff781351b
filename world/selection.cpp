#include "world/selection.h"

#include "world/location_object.h"

namespace {
dmLocationObject* selectedObject = nullptr;
bool pointIsSelected = false;
SelectedWorldPoint point;
} // namespace

void SelectWorldObject(dmLocationObject* object) {
    if (selectedObject)
        selectedObject->flags &= ~dmLocationObject::WorldSelection;
    selectedObject = object;
    pointIsSelected = false;
    if (object)
        object->flags |= dmLocationObject::WorldSelection;
}

void SelectWorldPoint(const TVector<double>& position, float radius, const N5String& name, int hostility) {
    SelectWorldObject(nullptr);
    point = {position, radius, name, hostility};
    pointIsSelected = true;
}

dmLocationObject* GetSelectedWorldObject() { return selectedObject; }

const SelectedWorldPoint* GetSelectedWorldPoint() { return pointIsSelected ? &point : nullptr; }
