/*
 * Keeps the player's single target, which is either an object with a part or a point, never both.
 * Both public setters go through Select, which moves the flag and replaces all three variables
 * before it tells the listeners, so these can already ask for the new target.
 */
#include "world/selection.h"

#include "world/location_object.h"

#include <optional>

namespace {

dmLocationObject* selectedObject = nullptr;
int selectedPart = -1;
std::optional<SelectedWorldPoint> selectedPoint;

void Select(dmLocationObject* object, int part, std::optional<SelectedWorldPoint> point) {
    // The former target is written to here, so it must still exist when another is selected.
    if (selectedObject)
        selectedObject->flags &= ~dmLocationObject::WorldSelection;
    selectedObject = object;
    selectedPart = part;
    selectedPoint = std::move(point);
    if (object)
        object->flags |= dmLocationObject::WorldSelection;
    const TArray<SelectionListener*>& listeners = AllCollection<SelectionListener>::Array;
    for (std::uint32_t i = 0; i < listeners.Count(); ++i)
        listeners[i]->OnTargetSelected();
}

} // namespace

void SelectWorldObject(dmLocationObject* object, int part) {
    // The last test lets a call with null through while a point is selected, which clears the
    // point.
    if (object != selectedObject || part != selectedPart || selectedPoint)
        Select(object, part, {});
}

void SelectWorldPoint(const TVector<double>& position, float radius, const N5String& name, int hostility) {
    Select(nullptr, -1, SelectedWorldPoint{position, radius, name, hostility});
}

dmLocationObject* GetSelectedWorldObject() { return selectedObject; }

int GetSelectedPart() { return selectedPart; }

const SelectedWorldPoint* GetSelectedWorldPoint() { return selectedPoint ? &*selectedPoint : nullptr; }
