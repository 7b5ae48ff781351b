/*
 * Takes the goal of each cruiser that has one, moves the cruiser's record to the location named
 * there, and lets the new object arrive with a flash if the goal asks for it.
 */
#include "mission/cruiser_jumps.h"

#include "mission/live_objects.h"
#include "stations/hyper_cruiser.h"
#include "world/world.h"

#include <vector>

void LeadCruisersOn(LiveObjects& objects, const dmWorld& world) {
    // Collected first, because Relocate may create and remove objects, which would change the
    // collection during the walk.
    std::vector<HyperCruiser*> cruisers;
    for (Exterior* exterior : AllCollection<Exterior>::Array)
        if (auto* cruiser = dynamic_cast<HyperCruiser*>(exterior);
            cruiser && cruiser->GetDescription() && !cruiser->IsBeingRemoved())
            cruisers.push_back(cruiser);
    for (HyperCruiser* cruiser : cruisers) {
        const std::optional<HyperCruiser::Goal> goal = cruiser->TakeGoal();
        dmLocation* const location = goal ? world.FindLocation(goal->location.View()) : nullptr;
        if (!location)
            continue;
        dmLocationObject& record = *cruiser->GetDescription();
        objects.Relocate(
            record, {*location, goal->position, goal->onGround, goal->altitude}); // it is another object now
        // Null when nothing shows the record after the move.
        if (auto* arrived = dynamic_cast<HyperCruiser*>(FindObjectByDescription(record));
            arrived && goal->withFlash)
            arrived->Arrive();
    }
}
